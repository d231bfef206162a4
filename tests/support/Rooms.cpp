/*
 * Builds a random building in `place.world` and records beside it what a test may compare with:
 * faces, openings, levels, furniture, tripod stations and a trolley's way. The constructor draws
 * one plan for all storeys, then adds each room as six faces, a station, doors, windows and
 * furniture, and at last the way, the beams and the view. Doors and windows find their wall by its
 * place among the six faces, so that order is fixed. `taken_` collects the places to keep free in
 * the current room, so furniture has to come last there. All sizes come from one random engine, so
 * moving a draw changes everything after it.
 */
#include "tests/support/Rooms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>
#include <utility>

namespace {

// Lower than the lowest room (2.35) and than the underside of any beam (2.15), so a door always
// fits below both.
constexpr double doorWidth = 0.9, doorHeight = 2.05;
/// From the end of a row to the middle of the door to the next one.
constexpr double doorToNextRow = 0.8;

// Keeps furniture away from a tripod or a door.
BBox Around(const RyGePoint3d& p, double distance)
{
    BBox box{p, p};
    box.grow(distance);
    return box;
}

}  // namespace

// Needs at least one row, column and storey, as it reads the first and last of each.
Rooms::Rooms(const RoomsLike& like, unsigned seed) : RandomScene(seed)
{
    const Plan plan = drawPlan(like);
    // Any row would do, for all have the same lengths in another order.
    length = plan.rows.front().rooms.back().high;
    depth = plan.rows.back().y.high;
    innerWall = plan.wall;
    // Settled before the storeys, since `addWindows` reads it for each room in front.
    isGlazed_ = like.view == View::lawn && oneIn(2);
    if (isGlazed_) {
        besideGlass_ = oneIn(2) ? 0.0 : 0.5;
        belowGlass_ = oneIn(2) ? 0.05 : 0.9;
    }
    for (int storey = 0; storey < like.storeys; ++storey) {
        // With rooms 2.5 high and slabs of 0.3, the second storey has its floor at 2.8 and its
        // ceiling at 5.3.
        const double floor = storey * (plan.height + plan.slab);
        levels.insert(levels.end(), {floor, floor + plan.height});
        addStorey(plan, floor, like.furnished);
    }
    // Each room adds one station, so this holds just for a building of a single room.
    place.fitsOneTripod = place.stations.size() == 1;
    addWay(plan);
    // In the corner of the first room at low y and high x, 1.2 above the floor.
    place.target = {plan.rows.front().rooms.front().high, 0.0, 1.2};
    if (like.beams && oneIn(2)) {
        // Steps from floor to floor, six faces to a room, with the ceiling next to each. Either
        // all rooms get beams or none.
        for (std::size_t room = 0; room < faces.size(); room += 6)
            addBeams(faces[room], faces[room + 1]);
    }
    addView(like.view);
}

Rooms::Plan Rooms::drawPlan(const RoomsLike& like)
{
    Plan plan;
    // Drawn before any line of rooms, because `putInLine` leaves this much between them.
    plan.wall = between(0.1, 0.25);
    plan.slab = between(0.25, 0.35);
    plan.height = between(2.35, 3.1);
    const auto drawSizes = [&](int count) {
        std::vector<double> sizes(static_cast<std::size_t>(count));
        std::ranges::generate(sizes, [&] { return between(like.shortest, like.longest); });
        return sizes;
    };
    // Sizes 4 and 3 with a wall of 0.2 become 0 to 4 and 4.2 to 7.2.
    const auto putInLine = [&](const std::vector<double>& sizes) {
        std::vector<Stretch> line;
        for (double low = 0.0; const double size : sizes) {
            line.push_back({low, low + size});
            low += size + plan.wall;
        }
        return line;
    };
    // All rows share these lengths. Shuffling keeps their sum, so every row ends at the same outer
    // wall.
    std::vector<double> lengths = drawSizes(like.columns);
    for (const Stretch& y : putInLine(drawSizes(like.rows))) {
        // The doors of a row lie on one line, 30 to 70 percent across it.
        plan.rows.push_back({y, y.low + between(0.3, 0.7) * (y.high - y.low), putInLine(lengths)});
        // The next row has its walls elsewhere.
        std::ranges::shuffle(lengths, random_);
    }
    return plan;
}

void Rooms::addWay(const Plan& plan)
{
    // Cupboards stand at the wall at low y.
    constexpr double height = 1.4, fromWall = 0.6, fromCupboards = 1.1;
    for (const Row& row : plan.rows) {
        // Cupboards and shelves reach at most 0.01 + 0.9 = 0.91 from the wall at low y, so 1.1
        // passes in front of them. Lower pieces end below the way: boxes on a table reach 0.75 +
        // 0.4 = 1.15 at most.
        const double front = row.y.low + fromCupboards, back = row.y.high - fromWall;
        // Enters on the line of the doors, goes once around the room back to where it came in, and
        // then crosses straight to the far side, where the next room's door is on the same line.
        const auto passRoom = [&](double from, double to) {
            for (const auto& [x, y] : {std::pair(from, row.doors),
                                       {from, back},
                                       {to, back},
                                       {to, front},
                                       {from, front},
                                       {from, row.doors},
                                       {to, row.doors}})
                place.way.push_back({x, y, height});
        };
        // From one row to the next it goes through the door at their low ends.
        std::vector<Stretch> rooms = row.rooms;
        const bool goesBack = (&row - plan.rows.data()) % 2 == 0;
        if (goesBack) std::ranges::reverse(rooms);
        for (const auto& [low, high] : rooms) {
            const double near = low + fromWall, far = high - fromWall;
            goesBack ? passRoom(far, near) : passRoom(near, far);
        }
    }
}

void Rooms::addStorey(const Plan& plan, double floor, bool furnished)
{
    for (std::size_t row = 0; row < plan.rows.size(); ++row) {
        const auto& [y, doors, rooms] = plan.rows[row];
        for (std::size_t column = 0; column < rooms.size(); ++column) {
            const Stretch x = rooms[column];
            const BBox room = {{x.low, y.low, floor}, {x.high, y.high, floor + plan.height}};
            // Forgets the room before and keeps a lane 0.8 wide free along the line of the doors,
            // from wall to wall.
            taken_ = {{{x.low, doors - 0.4, floor}, {x.high, doors + 0.4, floor + plan.height}}};
            // The number of its first face leads `addDoors` and `addWindows` to the walls, so the
            // room comes before them.
            const std::size_t firstFace = addRoom(room);
            addStation(room);
            addDoors(plan, row, column, firstFace);
            addWindows(plan, row, column, firstFace);
            if (furnished) furnish(room);
        }
    }
}

// The order has to match `xLow` to `yHigh`. Walls have their first side along the floor and their
// second upwards, which `cut` relies on to place openings.
std::size_t Rooms::addRoom(const BBox& room)
{
    const RyGePoint3d& low = room.minimum;
    const RyGeVector3d sides = room.sides(), x = {sides.x, 0, 0}, y = {0, sides.y, 0}, z = {0, 0, sides.z};
    const std::size_t first = faces.size();
    addFace(low, x, y);
    addFace(low + z, x, y);
    addFace(low, y, z);
    addFace(low + x, y, z);
    addFace(low, x, z);
    addFace(low + y, x, z);
    return first;
}

// Starts with its own index as the plane and takes over that of the first earlier face in the same
// plane, if there is one. Normals may point either way. All floors of a storey thus share one
// number, while the two sides of a wall, at least 0.1 apart, do not.
void Rooms::addFace(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
{
    Face face = {place.world.addRectangle(corner, side1, side2), faces.size(), corner, side1, side2};
    const auto inOnePlane = std::ranges::find_if(faces, [&](const Face& other) {
        return std::abs(face.normal().dotProduct(other.normal())) > 0.9999 &&
               std::abs(face.normal().dotProduct(face.corner - other.corner)) < 1e-6;
    });
    if (inOnePlane != faces.end()) face.plane = inOnePlane->plane;
    faces.push_back(face);
}

void Rooms::addStation(const BBox& room)
{
    // People put a tripod anywhere but at a wall, and often in the middle.
    const bool inMiddle = oneIn(4);
    // Shares of the room's sides; the height below is in absolute units above the floor.
    const double low = inMiddle ? 0.49 : 0.25, high = inMiddle ? 0.51 : 0.75;
    const RyGeVector3d sides = room.sides();
    // Braces evaluate the draws from left to right, so a seed gives the same point with any
    // compiler.
    const RyGePoint3d station = room.minimum + RyGeVector3d{between(low, high) * sides.x,
                                                            between(low, high) * sides.y, between(1.3, 1.7)};
    place.stations.push_back(station);
    taken_.push_back(Around(station, 0.4));
}

void Rooms::addDoors(const Plan& plan, std::size_t row, std::size_t column, std::size_t firstFace)
{
    // Both sides of a wall get the door; one of them its sides.
    const auto add = [&](std::size_t wall, double middle, const RyGeVector3d& depth) {
        // `middle` counts from the corner of the wall along its lower side.
        const double half = doorWidth / 2.0;
        cut({firstFace + wall, middle - half, middle + half, 0.0, doorHeight}, depth);
        const Face& face = faces[firstFace + wall];
        taken_.push_back(Around(face.corner + middle / face.side1.length() * face.side1, doorWidth));
    };
    // Measured from the row's own wall, as openings are. Neighbours in a row get the same value,
    // so the holes on both sides of their wall meet.
    const double besideRow = plan.rows[row].doors - plan.rows[row].y.low;
    // The side towards low x or y gets the depth, reaching back through the wall to the room
    // before; the other side is only cut.
    if (column > 0) add(xLow, besideRow, {-plan.wall, 0, 0});
    if (column + 1 < plan.rows[row].rooms.size()) add(xHigh, besideRow, {});
    // Rows are joined only by their first rooms. These all start at x = 0, so the doors match
    // although the rooms differ in length.
    if (column > 0) return;
    if (row > 0) add(yLow, doorToNextRow, {0, -plan.wall, 0});
    if (row + 1 < plan.rows.size()) add(yHigh, doorToNextRow, {});
}

void Rooms::addWindows(const Plan& plan, std::size_t row, std::size_t column, std::size_t firstFace)
{
    // Windows go only into outer walls and doors only into inner ones, so no wall gets more than
    // one opening.
    const auto add = [&](std::size_t wall, const RyGeVector3d& outwards, bool isGlazed = false) {
        const double wallLength = faces[firstFace + wall].side1.length();
        if (isGlazed) {
            cut({firstFace + wall, besideGlass_, wallLength - besideGlass_, belowGlass_, between(2.0, 2.2)},
                outerWall * outwards);
            return;
        }
        // At most 0.6 of the wall, and at least 0.4 from its ends: a window 2 wide in a wall of 4
        // has its middle between 1.4 and 2.6. Walls have to be at least 2 long, or the ranges
        // could turn round.
        const double width = between(0.8, std::min(2.0, 0.6 * wallLength));
        const double middle = between(0.4 + width / 2.0, wallLength - 0.4 - width / 2.0);
        cut({firstFace + wall, middle - width / 2.0, middle + width / 2.0, between(0.7, 1.0),
             between(2.0, 2.2)},
            outerWall * outwards);
    };
    // Each room in front has a window; the other outer walls get one half of the time.
    if (row == 0) add(yLow, {0, -1, 0}, isGlazed_);
    if (row + 1 == plan.rows.size() && oneIn(2)) add(yHigh, {0, 1, 0});
    if (column == 0 && oneIn(2)) add(xLow, {-1, 0, 0});
    if (column + 1 == plan.rows[row].rooms.size() && oneIn(2)) add(xHigh, {1, 0, 0});
}

void Rooms::cut(const Opening& opening, const RyGeVector3d& depth)
{
    // A door between rooms is listed twice, once for each side of the wall.
    openings.push_back(opening);
    const Face& face = faces[opening.face];
    const double wallLength = face.side1.length(), height = face.side2.length();
    // The world takes shares of the sides: from 1 to 1.9 in a wall of 4 becomes 0.25 to 0.475.
    place.world.cutOpening(face.label, {opening.from / wallLength, opening.low / height},
                           {opening.to / wallLength, opening.high / height});
    if (depth.length() == 0.0) return;
    const RyGeVector3d along = (opening.to - opening.from) / wallLength * face.side1;
    const RyGeVector3d up = {0, 0, opening.high - opening.low};
    const RyGePoint3d corner =
        face.corner + opening.from / wallLength * face.side1 + RyGeVector3d{0, 0, opening.low};
    // Two upright sides, then the lower and the upper one. They are in the world but not among
    // `faces`, which keeps six to a room.
    place.world.addRectangle(corner, depth, up);
    place.world.addRectangle(corner + along, depth, up);
    place.world.addRectangle(corner, along, depth);
    place.world.addRectangle(corner + up, along, depth);
}

void Rooms::furnish(const BBox& room)
{
    enum Kind { table, chest, cupboard, shelves, barrel, steps };
    // Tables and chests stand twice, so each comes up in two draws of eight, the others in one.
    constexpr std::array kinds = {table, table, chest, chest, cupboard, shelves, barrel, steps};
    const RyGeVector3d sides = room.sides();
    // A room of 4 by 5 gets 2 to 7 pieces.
    const int pieces = static_cast<int>(between(2.0, 4.0 + sides.x * sides.y / 5.0));
    // The limit on tries ends the search in a crowded room, which then has fewer pieces.
    for (int tries = 0, placed = 0; tries < 20 * pieces && placed < pieces; ++tries) {
        const Kind kind = kinds[random_() % kinds.size()];
        const bool isTall = kind == cupboard || kind == shelves;
        const double width = between(0.5, 1.8), deep = between(0.4, 0.9);
        // Tall pieces stay below 2.15, where the lowest beams end. Steps rise 0.6 for each 1 of
        // width.
        const double height = isTall ? between(1.6, 2.1) : kind == steps ? 0.6 * width : between(0.4, 1.1);
        // Also keeps the ranges of the draws below from turning round.
        if (width + 0.1 > sides.x || deep + 0.1 > sides.y) continue;
        // Tall pieces stand at the wall at low y, where `addWay` keeps clear of them.
        const double gap = isTall ? 0.01 : between(0.05, sides.y - deep);
        const RyGePoint3d low = room.minimum + RyGeVector3d{between(0.05, sides.x - width - 0.05), gap, 0.0};
        const BBox piece{low, low + RyGeVector3d{width, deep, height}};
        // A distance of 0 means that the boxes touch or overlap.
        if (std::ranges::any_of(taken_, [&](const BBox& box) { return box.distanceTo(piece) == 0.0; }))
            continue;
        taken_.push_back(piece);
        furniture.push_back(piece);
        ++placed;
        switch (kind) {
            case table:
                addTable(piece);
                break;
            case shelves:
                addShelves(piece);
                break;
            case steps:
                addSteps(piece);
                break;
            case barrel:
                addBarrel(piece);
                break;
            case chest:
            case cupboard:
                addBox(piece);
        }
    }
}

/// With up to three boxes on it.
void Rooms::addTable(const BBox& piece)
{
    constexpr double under = 0.72, top = 0.75, fromEdge = 0.05;
    const RyGePoint3d& low = piece.minimum;
    const auto [width, deep, height] = piece.sides();
    addBox({low + RyGeVector3d{0, 0, under}, low + RyGeVector3d{width, deep, top}});
    for (const double x : {fromEdge, width - fromEdge}) {
        for (const double y : {fromEdge, deep - fromEdge})
            place.world.addCylinder(low + RyGeVector3d{x, y, 0.0}, {0, 0, under}, 0.02);
    }
    const double room = width / 3.0;
    // Half a third of slack stops it after three places, even if rounding leaves `x` just short of
    // the width.
    for (double x = 0.0; x + 0.5 * room < width; x += room) {
        if (oneIn(2)) continue;
        const RyGePoint3d corner = low + RyGeVector3d{x, fromEdge, top};
        // Narrower than its third and no deeper than the margins allow, so boxes stay apart and on
        // the table.
        addBox({corner, corner + RyGeVector3d{between(0.5, 0.9) * room, between(0.15, deep - 2.0 * fromEdge),
                                              between(0.1, 0.4)}});
    }
}

/// Open to high y.
void Rooms::addShelves(const BBox& piece)
{
    constexpr double thickness = 0.02;
    const RyGePoint3d &low = piece.minimum, &high = piece.maximum;
    // The back, at the wall, then the two sides; the boards fit between those.
    addBox({low, {high.x, low.y + thickness, high.z}});
    addBox({low, {low.x + thickness, high.y, high.z}});
    addBox({{high.x - thickness, low.y, low.z}, high});
    const double step = between(0.25, 0.45);
    for (double z = low.z + 0.1; z < high.z; z += step)
        addBox({{low.x + thickness, low.y, z}, {high.x - thickness, high.y, z + thickness}});
}

/// Upwards to high x.
void Rooms::addSteps(const BBox& piece)
{
    const RyGePoint3d &low = piece.minimum, &high = piece.maximum;
    // The rise is drawn first and then adjusted to a whole number of steps. A piece 1.5 wide and
    // 0.9 high with a drawn rise of 0.18 gets 5 steps, each 0.3 deep.
    const double count = std::round((high.z - low.z) / between(0.15, 0.2));
    const double tread = (high.x - low.x) / count, rise = (high.z - low.z) / count;
    // Each step is a box down to the floor, so the stairs are solid.
    for (double step = 0.0; step < count; ++step)
        addBox({{low.x + step * tread, low.y, low.z},
                {low.x + (step + 1.0) * tread, high.y, low.z + (step + 1.0) * rise}});
}

void Rooms::addBarrel(const BBox& piece)
{
    const auto [width, deep, height] = piece.sides();
    // The largest circle that fits, set towards the low corner: 1.2 by 0.8 gives a radius of 0.4.
    const double radius = 0.5 * std::min(width, deep);
    const RyGePoint3d middle = piece.minimum + RyGeVector3d{radius, radius, 0.0};
    place.world.addCylinder(middle, {0, 0, height}, radius);
    place.world.addDisc(middle + RyGeVector3d{0, 0, height}, {0, 0, 1}, radius);
}

void Rooms::addBox(const BBox& box)
{
    const RyGeVector3d sides = box.sides(), x = {sides.x, 0, 0}, y = {0, sides.y, 0}, z = {0, 0, sides.z};
    // The first of six labels in a row. The loop counts on in the order low x, high x, low y, high
    // y, low z, high z, which has to be the world's own.
    int label = place.world.addBox(box.minimum, box.maximum);
    for (const auto& [across, side1, side2] : {std::tuple{x, y, z}, {y, x, z}, {z, x, y}}) {
        for (const RyGePoint3d& corner : {box.minimum, box.minimum + across})
            furnitureSides.push_back({label++, 0, corner, side1, side2});
    }
}

void Rooms::addBeams(const Face& floor, const Face& ceiling)
{
    // Cupboards end below them.
    constexpr double highestCupboard = 2.15;
    // Rooms are at least 2.35 high, so at least 0.2 is left for the beams.
    const double headroom = ceiling.corner.z - floor.corner.z - highestCupboard;
    const double height = std::min(headroom, between(0.15, 0.5)), width = between(0.1, 0.3);
    const int count = static_cast<int>(1 + random_() % 3);
    const RyGeVector3d along = ceiling.side2, across = ceiling.side1.normalized();
    // Evenly spaced middles: three beams in a room 4 long lie at 1, 2 and 3.
    const double step = ceiling.side1.length() / (count + 1);
    for (int i = 1; i <= count; ++i) {
        const RyGePoint3d corner = ceiling.corner + (i * step - 0.5 * width) * across;
        place.world.addBox(corner - RyGeVector3d{0, 0, height}, corner + width * across + along);
    }
}

void Rooms::addView(View view)
{
    if (view == View::nothing) return;
    constexpr double reach = 50.0;
    // A flat may lie high above the street.
    const double ground = oneIn(2) ? -0.3 : between(-9.0, -3.0);
    // From the ground outside up to the highest ceiling, so `levels`, `length` and `depth` have to
    // be known by now.
    const BBox building = {{0, 0, ground}, {length, depth, levels.back()}};
    const RyGeVector3d x = {length + 2.0 * reach, 0, 0}, y = {0, depth + 2.0 * reach, 0};
    // Reaches beyond the houses, whose far sides are at most 20 + 10 = 30 away.
    place.world.addRectangle({-reach, -reach, ground}, x, y);
    if (view == View::trees) addTrees(building, ground);
    if (view == View::houses) addHouses(building, ground);
}

void Rooms::addTrees(const BBox& building, double ground)
{
    constexpr int count = 25;
    constexpr double nearest = 3.0;
    BBox garden = building;
    garden.grow(25.0);
    for (int i = 0; i < count; ++i) {
        const double trunk = between(0.5, 4.0), crown = between(0.6, 2.5);
        const RyGePoint3d foot = {between(garden.minimum.x, garden.maximum.x),
                                  between(garden.minimum.y, garden.maximum.y), ground};
        // Measured from the edge of the crown, so no tree comes nearer than 3. Feet drawn inside
        // the building are dropped too, and fewer than 25 trees may stand.
        if (building.distanceTo(foot) < nearest + crown) continue;
        place.world.addCylinder(foot, {0, 0, trunk}, 0.15);
        // The crown hangs 0.2 of its radius below the top of the trunk, so no gap shows: trunk 3
        // and crown 2 put its middle at 4.6 and its lowest point at 2.6.
        place.world.addSphere(foot + RyGeVector3d{0, 0, trunk + 0.8 * crown}, crown);
    }
}

void Rooms::addHouses(const BBox& building, double ground)
{
    constexpr double deep = 10.0, overlap = 15.0;
    const auto [low, high] = building;
    const auto distance = [&] { return between(10.0, 20.0); };
    // At least 1 above the highest ceiling and 7 above the ground, drawn anew for each house.
    const auto top = [&] { return std::max(high.z, ground + 6.0) + between(1.0, 6.0); };
    const double left = low.x - distance(), right = high.x + distance();
    const double front = low.y - distance(), back = high.y + distance();
    // Each house runs 15 past the building at both ends.
    place.world.addBox({left - deep, low.y - overlap, ground}, {left, high.y + overlap, top()});
    place.world.addBox({right, low.y - overlap, ground}, {right + deep, high.y + overlap, top()});
    place.world.addBox({low.x - overlap, front - deep, ground}, {high.x + overlap, front, top()});
    place.world.addBox({low.x - overlap, back, ground}, {high.x + overlap, back + deep, top()});
}
