/*
 * Builds a piece of land from random numbers: first a grid of heights, then what stands on it, and
 * last the places to scan from. The constructor fixes this order, because things ask heightAt for
 * the ground below them, and stations keep clear of the boxes that things leave in taken_.
 * Whatever adds surfaces to the world ends with a call of own, which gives them one number, so
 * that thingOf leads from a surface back to its thing. The draws share one sequence, so one that
 * is added or moved changes what follows it.
 */
#include "tests/support/Outdoors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double pi = std::numbers::pi;

/// How far the hollow below a car or a rail reaches up.
constexpr double clearance = 0.25;

}  // namespace

// Rounds the side up to whole steps and adds a column for the far border: 60 m give 120 steps and
// 121 columns. Rows run along y, so column c of row r is at r * columns_ + c.
HeightMap::HeightMap(double side, const std::function<double(double x, double y)>& height)
    : columns_(static_cast<std::size_t>(std::ceil(side / step_)) + 1)
{
    heights_.reserve(columns_ * columns_);
    for (std::size_t row = 0; row < columns_; ++row) {
        for (std::size_t column = 0; column < columns_; ++column)
            heights_.push_back(height(step_ * static_cast<double>(column), step_ * static_cast<double>(row)));
    }
}

double HeightMap::at(double x, double y) const
{
    // Just less than the last column, so that the neighbours low[1] and high[1] still exist: with
    // 121 columns the limit is 119.999, the place 119 and its neighbour 120. Places off the land
    // get the height at its border.
    const double last = static_cast<double>(columns_) - 1.001;
    const double column = std::clamp(x / step_, 0.0, last), row = std::clamp(y / step_, 0.0, last);
    const auto place = static_cast<std::size_t>(row) * columns_ + static_cast<std::size_t>(column);
    const double alongX = column - std::floor(column), alongY = row - std::floor(row);
    const double* low = &heights_[place];
    const double* high = low + columns_;
    return std::lerp(std::lerp(low[0], low[1], alongX), std::lerp(high[0], high[1], alongX), alongY);
}

BBox HeightMap::box() const
{
    const double side = step_ * static_cast<double>(columns_ - 1);
    const auto [low, high] = std::ranges::minmax(heights_);
    return {{0, 0, low}, {side, side, high}};
}

// The largest steps along x and along y may come from different places, but count as if they met
// at one: 0.3 m and 0.4 m within half a metre give 0.5 / 0.5, a slope of 1.
double HeightMap::steepest() const
{
    double alongX = 0.0, alongY = 0.0;
    for (std::size_t i = 0; i + columns_ + 1 < heights_.size(); ++i) {
        // The last height of a row is followed by the first of the next row, which is no
        // neighbour.
        if ((i + 1) % columns_ != 0) alongX = std::max(alongX, std::abs(heights_[i + 1] - heights_[i]));
        alongY = std::max(alongY, std::abs(heights_[i + columns_] - heights_[i]));
    }
    return std::hypot(alongX, alongY) / step_;
}

// Members are made in the order of the class, so makeGround can read land_ and side_ and set the
// width and bend of the road. If those were declared after ground_, they would fall back to their
// defaults afterwards. things_ and taken_ don't exist yet while it runs.
Outdoors::Outdoors(Land land, double side, unsigned seed, bool isLevel)
    : RandomScene(97 * seed + static_cast<unsigned>(land)),
      land_(land),
      side_(side),
      ground_(makeGround(isLevel))
{
    // The function holds its own copy of the heights, so it doesn't refer back to this object.
    place.world.addGround([ground = ground_](double x, double y) { return ground.at(x, y); }, ground_.box(),
                          ground_.steepest());
    own(Kind::ground);
    place.sight = 120.0;
    switch (land) {
        case Land::village:
            settle(between(24.0, 34.0));
            break;
        case Land::town:
            settle(between(18.0, 24.0));
            break;
        case Land::city:
            buildCity();
            break;
        case Land::motorway:
            buildMotorway();
            break;
        case Land::fields:
            growFields();
            break;
        case Land::wood:
            growWood();
            break;
        case Land::quarry:
            digQuarry();
            break;
        case Land::lane:
            growLane();
            break;
    }
    addStations();
}

// Only a lane has a bend. Elsewhere bend_ stays 0 and this is the middle for every y, so the code
// for the other lands can use 0.5 * side_.
double Outdoors::roadAt(double y) const
{
    return 0.5 * side_ + bend_ * std::sin(y / bendLength_ + bendStart_);
}

HeightMap Outdoors::makeGround(bool isLevel)
{
    // A tilt, long waves and small bumps.
    const double steepest = land_ == Land::city ? 3.0 : land_ == Land::wood ? 22.0 : 10.0;
    const bool isSteep = land_ == Land::village && happens(0.25);
    const double tilt = std::tan((isSteep      ? between(10.0, 18.0)
                                  : isCutOut() ? between(20.0, 30.0)
                                               : between(0.0, steepest)) *
                                 pi / 180.0);
    const double downhill = between(0.0, 2.0 * pi), lengthX = between(8.0, 20.0),
                 lengthY = between(6.0, 16.0);
    const double waveX = between(0.0, land_ == Land::city ? 0.3 : 1.5);
    const double waveY = land_ == Land::city ? 0.0 : between(0.0, 1.0);
    const double bumps = land_ == Land::wood ? between(0.0, 0.25) : land_ == Land::city ? 0.0 : 0.03;
    const double startX = between(0.0, 6.0), startY = between(0.0, 6.0);
    const auto hills = [=](double x, double y) {
        if (isLevel)
            return 300.0 + 0.1 * std::sin(x / lengthX) + 0.03 * std::sin(1.1 * x) * std::sin(0.9 * y);
        return 300.0 + tilt * (std::cos(downhill) * x + std::sin(downhill) * y) +
               waveX * std::sin(x / lengthX + startX) + waveY * std::sin(y / lengthY + startY) +
               bumps * std::sin(1.1 * x + startY) * std::sin(0.9 * y + startX);
    };
    // halfRoad_ and bend_ keep their zeros here, so roadAt gives the straight middle line and
    // roadWidth gives 0. The same holds for a quarry.
    if (land_ == Land::wood || isCutOut()) return HeightMap(side_, hills);

    if (land_ == Land::quarry) {
        const double step = between(5.0, 12.0), bench = between(14.0, 28.0), first = 0.25 * side_;
        // How far a face reaches along x while it rises by one step: 10 m at 60 degrees take 5.8
        // m.
        const double face = step / std::tan(between(60.0, 74.0) * pi / 180.0);
        const double swing = between(1.0, 5.0), length = between(4.0, 10.0);
        const int steps = 2 + static_cast<int>(random_() % 3);
        return HeightMap(side_, [=](double x, double y) {
            const double into = x - first + swing * std::sin(y / length);
            double height = 296.0 + 0.02 * x + 0.05 * std::sin(2.0 * x) * std::sin(1.7 * y);
            // A face adds nothing before its foot, a part of the step on its slope and the whole
            // step behind it. With steps of 10 m, faces 5 m deep and benches of 20 m, a place 27.5
            // m in gets 10 m from the first face, 5 m from the second, which starts at 25 m, and
            // nothing from a third.
            for (int i = 0; i < steps; ++i)
                height += step * std::clamp((into - i * (bench + face)) / face, 0.0, 1.0);
            return height;
        });
    }

    // A road runs evenly, through cuttings and over embankments.
    const bool isMotorway = land_ == Land::motorway;
    halfRoad_ = isMotorway            ? 13.5
                : land_ == Land::city ? between(6.0, 9.0)
                : land_ == Land::lane ? between(2.0, 4.0)
                                      : between(3.5, 5.0);
    // roadAt reads these three, so they must be set before the road's ends are worked out below.
    if (land_ == Land::lane) {
        bend_ = between(0.0, 0.1 * side_);
        bendLength_ = between(0.13, 0.32) * side_;
        bendStart_ = between(0.0, 2.0 * pi);
    }
    const double lift = isMotorway && !isLevel ? (happens(0.5) ? 1.0 : -1.0) * between(3.0, 8.0) : 0.0;
    const double bank = isMotorway ? 1.0 / 1.6 : 0.5, verge = 1.5;
    const double start = hills(roadAt(0.0), 0.0) + lift, end = hills(roadAt(side_), side_) + lift;
    // The ground may differ from the road by nothing on the road and its verge, and by more the
    // farther away it is. Where the land lies 5 m above a motorway, whose bank rises 1 m in 1.6 m,
    // the cutting ends 8 m beyond the verge. The function refers to this object, which works
    // because HeightMap calls it at once and doesn't keep it.
    return HeightMap(side_, [=, this](double x, double y) {
        const double road = std::lerp(start, end, y / side_), natural = hills(x, y);
        const double most = bank * std::max(0.0, std::abs(x - roadAt(y)) - halfRoad_ - verge);
        return std::clamp(natural, road - most, road + most);
    });
}

void Outdoors::addStations()
{
    constexpr double eyes = 1.7, free = 2.0;
    const int count = 3 + static_cast<int>(random_() % 3);
    for (int i = 0; i < count; ++i) {
        const double reach = (i == 0 ? 0.2 : 0.35) * side_;
        RyGePoint3d station;
        // On crowded land every try can fail. The last one is then used as it is, so the search
        // ends.
        for (int tries = 0; tries < 200; ++tries) {
            station = {0.5 * side_ + between(-reach, reach), 0.5 * side_ + between(-reach, reach), 0.0};
            const bool isFree = std::ranges::none_of(taken_, [&](const BBox& box) {
                return station.x > box.minimum.x - free && station.x < box.maximum.x + free &&
                       station.y > box.minimum.y - free && station.y < box.maximum.y + free;
            });
            if (isFree) break;
        }
        station.z = heightAt(station.x, station.y) + eyes;
        place.stations.push_back(station);
    }
    constexpr double onRoof = 2.6, margin = 3.0;
    const auto onRoad = [&](double y) {
        const double x = roadAt(y) + 0.5 * halfRoad_;
        return RyGePoint3d{x, y, heightAt(x, y) + onRoof};
    };
    place.way = {onRoad(margin), onRoad(side_ - margin)};
    place.target = place.stations.back();
}

// resize fills only the new places, so surfaces that have an owner keep it. The call must follow
// the last surface of a thing: left out, they would go to the next thing.
void Outdoors::own(Kind kind)
{
    things_.resize(static_cast<std::size_t>(place.world.size()), {kind, thingCount_});
    ++thingCount_;
}

// Cuts the house to the land and drops it if less than 4 m remain either way, before anything is
// added, so it takes no number. City blocks need this, as they reach over the border.
void Outdoors::addHouse(RyGePoint2d low, RyGePoint2d high, double eaves, double rise)
{
    constexpr double overhang = 0.4, least = 4.0;
    low = {std::max(low.x, 0.0), std::max(low.y, 0.0)};
    high = {std::min(high.x, side_), std::min(high.y, side_)};
    if (high.x - low.x < least || high.y - low.y < least) return;
    // The walls end at one height, measured from the ground in the middle, and start half a metre
    // below the lowest corner, so they reach into the ground at all four on a slope.
    const double top = heightAt(0.5 * (low.x + high.x), 0.5 * (low.y + high.y)) + eaves;
    const double foot = std::min(
        {heightAt(low.x, low.y), heightAt(low.x, high.y), heightAt(high.x, low.y), heightAt(high.x, high.y)});
    const BBox walls = {{low.x, low.y, foot - 0.5}, {high.x, high.y, top}};
    place.world.addBox(walls.minimum, walls.maximum);
    taken_.push_back(walls);
    if (rise > 0.0) {
        const bool isAlongY = high.y - low.y > high.x - low.x;
        const double half = 0.5 * (isAlongY ? high.x - low.x : high.y - low.y);
        const double length = (isAlongY ? high.y - low.y : high.x - low.x) + 2.0 * overhang;
        // The roof keeps its slope beyond the walls, so its edge is lower than they are. With half
        // a width of 4 m and a rise of 3 m the edge is 0.3 m below their top, and the roof climbs
        // 3.3 m over 4.4 m: a slope of 0.75 that passes through the top of the walls.
        const double edge = top - overhang * rise / half, up = top + rise - edge, out = half + overhang;
        const RyGePoint3d first = {low.x - overhang, low.y - overhang, edge};
        const RyGePoint3d last = {high.x + overhang, high.y + overhang, edge};
        const RyGeVector3d along = isAlongY ? RyGeVector3d{0, length, 0} : RyGeVector3d{length, 0, 0};
        const RyGeVector3d across = isAlongY ? RyGeVector3d{out, 0, 0} : RyGeVector3d{0, out, 0};
        place.world.addRectangle(first, across + RyGeVector3d{0, 0, up}, along);
        place.world.addRectangle(last, RyGeVector3d{0, 0, up} - across, -1.0 * along);
    }
    own(Kind::house);
}

// The stem starts 1 m in the ground and ends at 0.7 of the height, inside the crown, which starts
// at 0.3. At 10 m the crown reaches 2.2 m to each side, in a wood 1.5 m. Only the stem goes into
// taken_, so a station may stand under the leaves.
void Outdoors::addTree(double x, double y, double height, double density)
{
    const double ground = heightAt(x, y), crown = (land_ == Land::wood ? 0.15 : 0.22) * height;
    const double firstLeaves = 0.3 * height, stem = 0.1 + 0.01 * height;
    place.world.addCylinder({x, y, ground - 1.0}, {0, 0, 1.0 + 0.7 * height}, stem);
    place.world.addCrown(
        {{x - crown, y - crown, ground + firstLeaves}, {x + crown, y + crown, ground + height}}, density);
    taken_.push_back({{x - stem, y - stem, ground}, {x + stem, y + stem, ground}});
    own(Kind::tree);
}

void Outdoors::addBush(double x, double y, double height, double radius)
{
    const double ground = heightAt(x, y);
    place.world.addCrown(
        {{x - radius, y - radius, ground - 0.2 * height}, {x + radius, y + radius, ground + height}}, 3.0);
    own(Kind::low);
}

// Parts are given along the car from its middle, and turned only when their corners are made. Both
// use the ground at the middle, so they fit together on a slope too.
void Outdoors::addCar(double x, double y, bool isAlongX)
{
    const auto addPart = [&](double from, double to, double width, double low, double high) {
        const double ground = heightAt(x, y), half = 0.5 * width;
        const RyGePoint3d along = {x + from, y - half, ground + low},
                          across = {x - half, y + from, ground + low};
        const RyGePoint3d alongEnd = {x + to, y + half, ground + high};
        const RyGePoint3d acrossEnd = {x + half, y + to, ground + high};
        place.world.addBox(isAlongX ? along : across, isAlongX ? alongEnd : acrossEnd);
        taken_.push_back(isAlongX ? BBox{along, alongEnd} : BBox{across, acrossEnd});
    };
    addPart(-2.2, 2.2, 1.8, clearance, 0.9);
    addPart(-1.8, 0.9, 1.6, 0.9, 1.45);
    own(Kind::car);
}

void Outdoors::addLorry(double x, double y)
{
    const double ground = heightAt(x, y);
    place.world.addBox({x - 1.25, y - 6.0, ground + 2.0 * clearance}, {x + 1.25, y + 6.0, ground + 3.8});
    own(Kind::car);
}

// Splits the row into equal parts of at most 3 m, each at the height of the ground at its own
// middle: 20 m become 7 parts of 2.86 m. Together they are one thing.
void Outdoors::addRow(double x, double width, double from, double to, double low, double high, double density)
{
    constexpr double longest = 3.0;
    const double count = std::ceil((to - from) / longest), length = (to - from) / count;
    // y gathers rounding errors and could end just below the limit, which would add a part too
    // many. Half a part less rules that out.
    for (double y = from; y < to - 0.5 * length; y += length) {
        const double ground = heightAt(x, y + 0.5 * length);
        const BBox part = {{x - 0.5 * width, y, ground + low}, {x + 0.5 * width, y + length, ground + high}};
        if (density > 0.0) {
            place.world.addHedge(part, density);
        } else {
            place.world.addBox(part.minimum, part.maximum);
        }
        taken_.push_back(part);
    }
    own(Kind::low);
}

/// Streets with a row of plots on either side.
void Outdoors::settle(double plot)
{
    constexpr double verge = 1.5, sideStreet = 7.0;
    for (const double aside : {-1.0, 1.0}) {
        double from = halfRoad_ + verge;
        // A row is built while its middle is on the land, and a side street follows each second
        // row. With plots of 20 m and a half road of 4 m, rows start 5.5, 25.5 and 52.5 m from the
        // middle.
        for (int row = 0; from + 0.5 * plot < 0.5 * side_; ++row) {
            for (double y = 0.5 * plot; y < side_; y += plot)
                settlePlot({0.5 * side_ + aside * (from + 0.5 * plot), y}, plot);
            from += plot + (row % 2 == 1 ? sideStreet : 0.0);
        }
        for (double y = between(3.0, 15.0); y < side_ - 3.0; y += between(6.0, 40.0))
            addCar(0.5 * side_ + aside * (halfRoad_ - 1.0), y, false);
    }
}

void Outdoors::settlePlot(const RyGePoint2d& middle, double plot)
{
    constexpr double leafyHedge = 4.0;
    if (happens(0.1)) return;
    const RyGePoint2d centre = {middle.x + between(-2.0, 2.0), middle.y + between(-2.0, 2.0)};
    // Taking 6 m off the plot leaves room for the shift: on 18 m a house is at most 12 m long and,
    // moved by 2 m, ends 1 m inside the plot. Below 16 m the upper limit would fall under the
    // lower one.
    const double width = between(8.0, 11.0), length = between(10.0, std::min(15.0, plot - 6.0));
    const RyGeVector2d half =
        happens(0.5) ? RyGeVector2d{0.5 * width, 0.5 * length} : RyGeVector2d{0.5 * length, 0.5 * width};
    const bool isFlat = land_ == Land::town && happens(0.35);
    const double roof = isFlat ? 0.0 : between(2.5, 4.5);
    const double walls = isFlat ? between(6.0, 15.0) : between(3.0, 6.5);
    addHouse({centre.x - half.x, centre.y - half.y}, {centre.x + half.x, centre.y + half.y}, walls, roof);
    const double corner = 0.5 * plot;
    if (happens(0.7)) {
        // Drawn before the call, because C++ doesn't fix the order in which arguments are worked
        // out, and the same seed could give another tree with another compiler.
        const double density = between(0.4, 1.0), height = between(4.0, 12.0);
        addTree(middle.x + corner - 3.0, middle.y + corner - 3.0, height, density);
    }
    if (happens(0.4)) addCar(middle.x - corner + 3.0, middle.y + corner - 2.0, true);
    if (happens(0.4)) {
        addRow(middle.x + corner - 0.5, 0.8, middle.y - 0.4 * plot, middle.y + 0.4 * plot, 0.0,
               between(1.2, 2.0), leafyHedge);
    }
}

void Outdoors::buildCity()
{
    const double street = 2.0 * halfRoad_, block = between(45.0, 70.0), first = between(-block, 0.0);
    // One street falls on the road of makeGround: the fourth column of blocks starts at its right
    // edge, and the third ends a street's width before that, at its left edge.
    for (double x = 0.5 * side_ + halfRoad_ - 3.0 * (block + street); x < side_; x += block + street) {
        for (double y = first; y < side_; y += block + street)
            buildBlock({x, y}, block);
    }
}

/// Houses around a yard, with cars and trees along the streets.
void Outdoors::buildBlock(const RyGePoint2d& corner, double side)
{
    constexpr double deep = 12.0, inside = 3.0;
    // addHouse cuts houses at the border, but cars and trees aren't cut, so they are left out
    // there.
    const auto isHere = [&](double x, double y) {
        return x > inside && x < side_ - inside && y > inside && y < side_ - inside;
    };
    const auto addHouses = [&](double from, double to, const auto& boxOf) {
        while (to - from > 8.0) {
            // A rest of less than 24 m becomes one house. Otherwise at most 16 m are taken, so at
            // least 8 m remain: 45 m can become 13, 12 and 20 m.
            const double end = to - from < 24.0 ? to : from + between(10.0, 16.0);
            const auto [low, high] = boxOf(from, end);
            const bool isWanted = happens(0.94);
            const double height = between(11.0, 19.0), rise = happens(0.5) ? 3.5 : 0.0;
            if (isWanted) addHouse(low, high, height, rise);
            from = end;
        }
    };
    using Corners = std::pair<RyGePoint2d, RyGePoint2d>;
    for (const double x : {corner.x, corner.x + side - deep}) {
        addHouses(corner.y, corner.y + side,
                  [&](double from, double to) { return Corners{{x, from}, {x + deep, to}}; });
    }
    // Shorter by the depth of the other two rows, so that no corner is built twice.
    for (const double y : {corner.y, corner.y + side - deep}) {
        addHouses(corner.x + deep, corner.x + side - deep,
                  [&](double from, double to) { return Corners{{from, y}, {to, y + deep}}; });
    }
    const double middle = 0.5 * side;
    if (isHere(corner.x + middle, corner.y + middle) && happens(0.8))
        addTree(corner.x + middle, corner.y + middle, between(6.0, 12.0), 0.6);
    // A car is 4.4 m long, so steps of 6.2 m leave 1.8 m between two in a line.
    for (double along = 3.0; along < side; along += 6.2) {
        for (const double x : {corner.x - 2.2, corner.x + side + 2.2}) {
            const double y = corner.y + along;
            if (!isHere(x, y)) continue;
            if (happens(0.5)) {
                addCar(x, y, false);
            } else if (happens(0.15)) {
                addTree(x, y, between(5.0, 9.0), 0.6);
            }
        }
        if (happens(0.5) && isHere(corner.x + along, corner.y - 2.2))
            addCar(corner.x + along, corner.y - 2.2, true);
    }
}

void Outdoors::buildMotorway()
{
    const double middle = 0.5 * side_;
    for (const double rail : {-halfRoad_, -1.0, 1.0, halfRoad_})
        addRow(middle + rail, 0.1, 0.0, side_, 0.45, 0.75, 0.0);
    // A lorry is 12 m long, which is also the least step, so two in one lane don't overlap.
    for (double y = between(5.0, 25.0); y < side_ - 8.0; y += between(12.0, 25.0)) {
        const double lane = (happens(0.5) ? -1.0 : 1.0) * (happens(0.5) ? 4.5 : 8.5);
        if (happens(0.25)) {
            addLorry(middle + lane, y);
        } else {
            addCar(middle + lane, y, false);
        }
    }
    if (happens(0.5)) {
        addRow(middle + halfRoad_ + 1.2, 0.2, 0.05 * side_, 0.95 * side_, 0.0, between(2.5, 4.0), 0.0);
    }
    for (int i = 0; i < side_ * side_ / 1500.0; ++i) {
        const double x = between(0.0, side_), y = between(0.0, side_), height = between(4.0, 14.0);
        // The tallest trees, 14 m, have crowns of 3.1 m, so none hangs over the road.
        if (std::abs(x - middle) > halfRoad_ + 6.0) addTree(x, y, height, 0.6);
    }
}

void Outdoors::growFields()
{
    for (int i = 0; i < side_ * side_ / 2500.0; ++i) {
        const double density = between(0.4, 1.0), height = between(5.0, 14.0);
        const double y = between(0.0, side_), x = between(0.0, side_);
        addTree(x, y, height, density);
    }
    if (isCutOut()) return;
    for (int i = 0; i < 3; ++i) {
        const double y = between(0.1, 0.9) * side_;
        for (double x = 0.0; x < side_; x += 2.0) {
            // With a radius of 1.4 m, bushes end just short of the road. At steps of 2 m they
            // overlap into a hedge, with gaps where the chance fails.
            if (happens(0.9) && std::abs(x - 0.5 * side_) > halfRoad_ + 1.5) {
                const double height = between(1.3, 2.5), aside = between(-0.3, 0.3);
                addBush(x, y + aside, height, 1.4);
            }
        }
    }
    const double x = 0.5 * side_ + halfRoad_ + between(5.0, 0.25 * side_), y = between(0.2, 0.7) * side_;
    if (happens(0.6)) addHouse({x, y}, {x + 12.0, y + between(15.0, 30.0)}, 5.0, 3.0);
}

void Outdoors::growWood()
{
    // Trees move by up to 1 m each way from a grid, so neighbours keep at least 2 m between their
    // middles even with the least gap of 4 m.
    const double gap = between(4.0, 7.0), clearing = between(0.0, 0.3) * side_;
    const double density = happens(0.5) ? between(0.35, 0.7) : between(0.2, 0.45);
    for (double y = 0.0; y < side_; y += gap) {
        for (double x = clearing; x < side_; x += gap) {
            if (happens(0.1)) continue;
            const double height = between(14.0, 25.0), asideY = between(-1.0, 1.0),
                         asideX = between(-1.0, 1.0);
            addTree(x + asideX, y + asideY, height, density);
            if (happens(0.15)) {
                const double radius = between(0.8, 1.6), low = between(0.8, 2.5), aside = between(-2.0, 2.0);
                addBush(x + 0.5 * gap, y + aside, low, radius);
            }
        }
    }
}

void Outdoors::digQuarry()
{
    // The first face starts at about a quarter of the side, so lorries stay below it, within the
    // first fifth.
    for (int i = 0; i < 4; ++i) {
        const double y = between(0.05, 0.95) * side_, x = between(0.03, 0.2) * side_;
        addLorry(x, y);
    }
    for (int i = 0; i < side_ * side_ / 3000.0; ++i) {
        const double height = between(3.0, 10.0), y = between(0.0, side_), x = between(0.8, 1.0) * side_;
        addTree(x, y, height, 0.7);
    }
}

/// Between hedges or crops.
void Outdoors::growLane()
{
    hasHedges_ = happens(0.5);
    const double height = between(1.6, 3.0), width = hasHedges_ ? 2.0 : between(18.0, 26.0), step = 2.0;
    // Each piece of 2 m takes the place of the road at its own middle, so the rows follow a bend
    // in small jumps. With a half road of 3 m, a hedge 2 m wide reaches from 3 to 5 m. Each piece
    // is a thing of its own.
    for (double y = 0.0; y < side_; y += step) {
        for (const double aside : {-1.0, 1.0}) {
            const double x = roadAt(y + 0.5 * step) + aside * (halfRoad_ + 0.5 * width);
            addRow(x, width, y, y + step, 0.0, height * between(0.9, 1.1), 4.0);
        }
    }
    if (!hasHedges_) return;
    for (int i = 0; i < side_ * side_ / 2000.0; ++i) {
        const double x = between(0.0, side_), y = between(0.0, side_), tall = between(4.0, 12.0);
        if (std::abs(x - roadAt(y)) > halfRoad_ + 4.0) addTree(x, y, tall, 0.6);
    }
}
