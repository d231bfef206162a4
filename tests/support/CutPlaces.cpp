/*
 * Builds the surfaces of one random place, together with scanner positions, a path and a cutting
 * plane that follow from the same drawn sizes. The constructor hands over to one maker per shape,
 * which fills `place` and sets the plane; several draw a profile as an outline and let extrude()
 * sweep it. Afterwards the constructor numbers the sides, unless the maker has done so. `sides`
 * goes by label, so surfaces must be added in the order in which their sides are listed. The order
 * of the random draws matters as well: it decides what a seed gives.
 */
#include "tests/support/CutPlaces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

#include "tests/support/Rooms.h"

namespace {

constexpr double pi = std::numbers::pi;

}  // namespace

std::string_view NameOf(CutShape shape)
{
    // In the order of the enumerators, whose values are the indices.
    constexpr std::array<std::string_view, 7> names = {"room", "tunnel", "road",     "facade",
                                                       "tank", "steel",  "conductor"};
    return names[static_cast<std::size_t>(shape)];
}

CutPlace::CutPlace(CutShape shape, unsigned seed) : RandomScene(seed)
{
    switch (shape) {
        case CutShape::room:
            makeRoom(seed);
            break;
        case CutShape::tunnel:
            makeTunnel();
            break;
        case CutShape::road:
            makeRoad();
            break;
        case CutShape::facade:
            makeFacade();
            break;
        case CutShape::tank:
            makeTank();
            break;
        case CutShape::steelProfile:
            makeSteelProfile();
            break;
        case CutShape::powerLine:
            makePowerLine();
            break;
    }
    // Only the power line joins surfaces into sides. Elsewhere each surface is a side of its own.
    if (!sides.empty()) return;
    sides.resize(static_cast<std::size_t>(place.world.size()));
    std::iota(sides.begin(), sides.end(), 0);
}

void CutPlace::extrude(const std::vector<RyGePoint3d>& outline, const RyGeVector3d& way)
{
    // An outline of n points gives n - 1 sides and isn't closed: a closed one has to repeat its
    // first point. Written as i + 1, the condition also holds for an empty outline, where size() -
    // 1 would wrap around.
    for (std::size_t i = 0; i + 1 < outline.size(); ++i)
        place.world.addRectangle(outline[i], outline[i + 1] - outline[i], way);
}

void CutPlace::makeRoom(unsigned seed)
{
    // Of the 8 kinds, 0 and 4 are stairs and 1 is a storey; the other five are single rooms.
    const unsigned kind = random_() % 8;
    if (kind % 4 == 0) return makeStairs();
    if (kind == 1) return makeStorey(seed);
    place = Rooms({}, seed).place;
    const RyGePoint3d station = place.stations.front();
    if (random_() % 2 == 0) {
        point = {station.x, station.y, between(0.2, 2.2)};
        unitNormal = {0, 0, 1};
    } else {
        // At least 0.3 away from the station along both axes, so that neither upright plane goes
        // through the scanner.
        point = station + RyGeVector3d{between(0.3, 0.8), between(0.3, 0.8), 0.0};
        unitNormal = random_() % 2 == 0 ? RyGeVector3d{1, 0, 0} : RyGeVector3d{0, 1, 0};
    }
}

void CutPlace::makeStairs()
{
    const double rise = between(0.15, 0.2), tread = between(0.24, 0.32), width = between(1.0, 2.0);
    const double landing = between(1.5, 3.0), headroom = 2.6;
    // From the ceiling down to the lower landing, up the steps, along the upper landing and up
    // again. The ceiling itself stays open.
    std::vector<RyGePoint3d> outline = {{-landing, 0, headroom}, {-landing, 0, 0}};
    RyGePoint3d step;
    for (int steps = static_cast<int>(between(10.0, 21.0)); steps > 0; --steps) {
        outline.push_back(step);
        // Each round adds the foot and the top of a riser; the tread follows as the line to the
        // next foot.
        outline.push_back(step += {0, 0, rise});
        step.x += tread;
    }
    // The loop has moved one tread beyond the last riser. Ten steps of 0.3 leave step.x at 3.0
    // with that riser at 2.7, so a landing of 2.0 ends at 4.7.
    const RyGePoint3d end = {step.x - tread + landing, 0, step.z};
    outline.insert(outline.end(), {end, end + RyGeVector3d{0, 0, headroom}});
    extrude(outline, {0, width, 0});
    for (const double wall : {0.0, width})
        place.world.addRectangle({-landing, wall, 0}, {end.x + landing, 0, 0}, {0, 0, end.z + headroom});

    // What one sees from below, the other one doesn't.
    const double middle = between(0.4, 0.6) * width, eye = 1.6;
    place.stations = {{-0.5 * landing, middle, eye}, {end.x - 0.5 * landing, middle, end.z + eye}};
    place.fitsOneTripod = false;
    place.way = place.stations;
    place.target = {0.4 * end.x, middle, 0.4 * end.z};
    // Upright and along the flight, so that the section shows the steps in profile.
    point = {0, between(0.2, 0.8) * width, 0};
    unitNormal = {0, 1, 0};
}

void CutPlace::makeStorey(unsigned seed)
{
    const Rooms rooms({.columns = 5, .rows = 3 + static_cast<int>(seed % 2), .furnished = false}, seed);
    place = rooms.place;
    const auto count = static_cast<double>(place.stations.size());
    // Grows with the stations, so that a larger storey isn't scanned more thinly: 10 of them give
    // 200'000 and 500'000.
    size = {20'000 * count, 50'000 * count};
    // Above all doors and windows, where nothing but the walls is cut.
    point = {0, 0, 2.25};
    unitNormal = {0, 0, 1};
}

void CutPlace::makeTunnel()
{
    const double radius = between(2.3, 5.5), length = between(15.0, 40.0);
    const RyGeVector3d way = {0, length, 0};
    // The floor is a chord below the axis, and `half` is half its length: a radius of 5 with the
    // floor at -3 gives 4.
    const double floor = -between(0.3, 0.7) * radius, half = std::sqrt(radius * radius - floor * floor);
    place.world.addCylinder({0, 0, 0}, way, radius);
    const double walkway = between(0.7, 1.2), height = between(0.2, 0.9);
    // Where the top of the walkway meets the round wall, by the same formula: 0.5 above that floor
    // it is sqrt(25 - 6.25), or about 4.33.
    const double edge = half - walkway, wall = std::sqrt(radius * radius - std::pow(floor + height, 2));
    extrude({{-half, 0, floor}, {edge, 0, floor}, {edge, 0, floor + height}, {wall, 0, floor + height}}, way);

    for (const double share : {0.5, 0.2, 0.8})
        place.stations.push_back({between(-0.5, 0.3) * half, share * length, floor + 1.7});
    place.way = {RyGePoint3d{-0.2 * half, 1.0, floor + 2.0},
                 RyGePoint3d{-0.2 * half, length - 1.0, floor + 2.0}};
    place.target = {half, 0.5 * length + 0.5, floor + 0.5};
    // Beyond the middle station, which would otherwise lie in the plane.
    point = {0, 0.5 * length + between(0.5, 2.0), 0};
    unitNormal = {0, 1, 0};
    // Holds even for the shortest tunnel: of 15, the plane leaves at least 7.5 - 2.0 = 5.5 to the
    // nearer end.
    sameWithin = 5.0;
}

void CutPlace::makeRoad()
{
    const double half = between(3.0, 6.0), length = between(20.0, 50.0), slope = between(0.02, 0.03);
    // The road falls from its middle to both gutters: 5.0 at a slope of 0.02 puts them at -0.1.
    const double kerb = between(0.06, 0.15), pavement = between(1.5, 3.0), gutter = -slope * half;
    const double top = gutter + kerb, outside = half + pavement, back = top + 0.02 * pavement;
    // Seven points make six sides, as the crown at 0 splits the carriageway in two.
    extrude({{-outside, 0, back},
             {-half, 0, top},
             {-half, 0, gutter},
             {0, 0, 0},
             {half, 0, gutter},
             {half, 0, top},
             {outside, 0, back}},
            {0, length, 0});
    const double beside = half + 0.5 * pavement;
    place.stations = {{beside, 0.5 * length, top + 1.8},
                      {-beside, 0.3 * length, top + 1.8},
                      {beside, 0.8 * length, top + 1.8}};
    place.way = {RyGePoint3d{0.5 * half, 1.0, 2.3}, RyGePoint3d{0.5 * half, length - 1.0, 2.3}};
    place.target = {half, 0.5 * length + 1.0, gutter};
    // At least 1.0 past the station at half the length, to keep it out of the plane.
    point = {0, 0.5 * length + between(1.0, 4.0), 0};
    unitNormal = {0, 1, 0};
}

void CutPlace::makeFacade()
{
    const double length = between(10.0, 20.0), height = between(6.0, 12.0);
    const bool hasPilasters = random_() % 2 == 0;
    const double away = between(5.0, 10.0);
    if (hasPilasters) {
        std::vector<RyGePoint3d> outline = {{0, 0, 0}};
        const double step = between(0.04, 0.2), width = between(0.3, 0.8), distance = between(2.0, 4.0);
        // Leaves more than a metre of plain wall after the last pilaster. With a length of 12, a
        // distance of 3 and a width of 0.5 they start at 3, 6.5 and 10; the next would start at
        // 13.5.
        for (double y = distance; y + width + 1.0 < length; y += distance + width) {
            outline.insert(outline.end(), {{0, y, 0}, {step, y, 0}, {step, y + width, 0}, {0, y + width, 0}});
        }
        outline.push_back({0, length, 0});
        extrude(outline, {0, 0, height});
        // Pilasters show in a level section, the plinth and cornices below only in an upright one.
        point = {0, 0, between(1.0, 3.0)};
        unitNormal = {0, 0, 1};
    } else {
        const double plinth = between(0.03, 0.1), cornice = between(0.1, 0.3), eaves = between(0.2, 0.5);
        const double storey = between(2.8, 4.0), thick = between(0.1, 0.3);
        // From the ground up. The lower cornice ends at 4.3 at most and the eaves start at 5.7 at
        // least, so the outline never turns back on itself.
        extrude({{plinth, 0, 0},
                 {plinth, 0, 0.6},
                 {0, 0, 0.6},
                 {0, 0, storey},
                 {cornice, 0, storey},
                 {cornice, 0, storey + thick},
                 {0, 0, storey + thick},
                 {0, 0, height - 0.3},
                 {eaves, 0, height - 0.3},
                 {eaves, 0, height}},
                {0, length, 0});
        point = {0, 0.5 * length + between(0.3, 2.0), 1.0};
        unitNormal = {0, 1, 0};
    }
    place.world.addRectangle({0, -2.0, 0}, {away + 3.0, 0, 0}, {0, length + 4.0, 0});
    for (const double share : {0.5, 0.1, 0.9})
        place.stations.push_back({away, share * length, 1.7});
    place.way = {RyGePoint3d{0.6 * away, 0.0, 2.0}, RyGePoint3d{0.6 * away, length, 2.0}};
    place.target = {0, 0.5 * length + 0.5, 1.0};
}

void CutPlace::makeTank()
{
    const double radius = between(1.0, 8.0), height = between(3.0, 8.0), away = radius + between(3.0, 8.0);
    place.world.addCylinder({0, 0, 0}, {0, 0, height}, radius);
    place.world.addCone({0, 0, height}, {0, 0, 0.2 * radius}, radius, 0.0);
    const double ground = away + 5.0;
    place.world.addRectangle({-ground, -ground, 0}, {2.0 * ground, 0, 0}, {0, 2.0 * ground, 0});
    const double start = between(0.0, 2.0 * pi);
    for (int i = 0; i < 4; ++i) {
        const double turn = start + i * pi / 2.0;
        place.stations.push_back({away * std::cos(turn), away * std::sin(turn), 1.7});
    }
    place.way = {RyGePoint3d{-away, -away, 1.7}, RyGePoint3d{away, -away, 1.7}};
    place.target = {radius * std::cos(start), radius * std::sin(start), 1.2};
    if (random_() % 2 == 0) {
        // Stays half a metre inside the cylinder, so the section is one circle without the cone or
        // the ground.
        point = {0, 0, between(0.5, height - 0.5)};
        unitNormal = {0, 0, 1};
    } else {
        point = {0, 0, 1.0};
        // A quarter turn from the first station, so the plane holds the axis and the first and
        // third stations.
        const double turn = start + pi / 2.0;
        unitNormal = {std::cos(turn), std::sin(turn), 0};
        // The plane goes through the tip of the cone, so this one surface gives two lines that
        // meet in a corner.
        bends = 1;
    }
}

void CutPlace::makeSteelProfile()
{
    const double height = between(0.2, 0.4), width = between(0.15, 0.3), length = between(1.5, 3.0);
    const double flange = between(0.012, 0.025), web = between(0.008, 0.015);
    const double x = width / 2.0, y = height / 2.0, inner = y - flange, side = web / 2.0;
    // The last point repeats the first, which closes the profile: 13 points, 12 sides.
    extrude({{-x, -y, 0},
             {x, -y, 0},
             {x, -inner, 0},
             {side, -inner, 0},
             {side, inner, 0},
             {x, inner, 0},
             {x, y, 0},
             {-x, y, 0},
             {-x, inner, 0},
             {-side, inner, 0},
             {-side, -inner, 0},
             {-x, -inner, 0},
             {-x, -y, 0}},
            {0, 0, length});
    // In radians. The first two are nearly opposite each other, as are the last two, so even two
    // stations see both flanks.
    for (const double turn : {0.6, 3.8, 2.4, 5.5}) {
        const double away = between(1.5, 2.5);
        place.stations.push_back({away * std::cos(turn), away * std::sin(turn), 0.5 * length});
    }
    place.way = {RyGePoint3d{-1.5, -1.0, 0.5 * length}, RyGePoint3d{1.5, -1.0, 0.5 * length}};
    place.target = {0, 0, 0.5 * length};
    size = {20'000, 100'000};
    point = {0, 0, between(0.3, 0.7) * length};
    unitNormal = {0, 0, 1};
}

void CutPlace::makePowerLine()
{
    // As wide as the beam of a scanner: that is how often it is hit.
    constexpr double width = 0.1;
    const double span = between(60.0, 120.0), gap = between(3.0, 5.0), low = between(9.0, 14.0);
    const double rise = between(-2.0, 2.0), sag = span * between(0.015, 0.03);
    // A parabola through both ends: from 10 with a rise of 2 and a sag of 2 it passes 10 + 1 - 2 =
    // 9 halfway.
    const auto height = [&](double share) { return low + rise * share - 4.0 * sag * share * (1.0 - share); };
    place.world.addRectangle({-12, 0, 0}, {24, 0, 0}, {0, span, 0});
    // The ground was added first. From here on, each surface needs its entry in the same order.
    sides = {0};
    // It is too flat for an arc. So many lines stay within a centimetre of it.
    const int lines = static_cast<int>(std::ceil(std::sqrt(sag / 0.02)));
    constexpr int strips = 60;
    for (int wire = -1; wire <= 1; ++wire) {
        for (int i = 0; i < strips; ++i) {
            const double from = static_cast<double>(i) / strips, to = static_cast<double>(i + 1) / strips;
            place.world.addRectangle({wire * gap - 0.5 * width, from * span, height(from)}, {width, 0, 0},
                                     {0, (to - from) * span, height(to) - height(from)});
            // Multiplied before the whole-number division, which spreads the strips evenly over
            // the lines. With 10 lines, strip 13 of the middle wire gets 1 + 10 + 130 / 60 = 13.
            sides.push_back(1 + (wire + 1) * lines + i * lines / strips);
        }
    }
    place.stations = {{7.0, 0.5 * span, 1.8}, {-6.0, 0.2 * span, 1.8}, {7.0, 0.8 * span, 1.8}};
    place.way = {RyGePoint3d{6.0, 0.0, 2.3}, RyGePoint3d{6.0, span, 2.3}};
    // Picks one of the three wires at -gap, 0 or gap; the plane runs upright along its middle.
    point = {(static_cast<int>(random_() % 3) - 1) * gap, 0.5 * span, 5.0};
    unitNormal = {1, 0, 0};
}
