#include "tests/support/Rooms.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double outerWall = 0.35, doorWidth = 0.9, doorHeight = 2.05;

/// Sizes of rooms in a row, with a wall between each two.
struct Row {
    std::vector<double> low, high;
    double wall = 0.0;
};

BBox Around(const RyGePoint3d& p, double distance)
{
    BBox box{p, p};
    box.grow(distance);
    return box;
}

}  // namespace

Rooms::Rooms(const RoomsLike& like, unsigned seed) : random_(seed)
{
    const auto rowOf = [&](int count) {
        Row row;
        row.wall = between(0.1, 0.25);
        for (double at = 0.0; count > 0; --count) {
            row.low.push_back(at);
            row.high.push_back(at + between(like.shortest, like.longest));
            at = row.high.back() + row.wall;
        }
        return row;
    };
    const Row x = rowOf(like.columns), y = rowOf(like.rows);
    const double slab = between(0.25, 0.35), height = between(2.35, 3.1);
    const double doorOfRow = y.low[0] + between(0.3, 0.7) * (y.high[0] - y.low[0]);
    const auto last = [](int count) { return static_cast<std::size_t>(count) - 1; };
    place.way = {RyGePoint3d{x.low[0] + 0.5, doorOfRow, 1.4},
                 RyGePoint3d{x.high[last(like.columns)] - 0.5, doorOfRow, 1.4}};

    for (int storey = 0; storey < like.storeys; ++storey) {
        const double floor = storey * (height + slab), ceiling = floor + height;
        levels.insert(levels.end(), {floor, ceiling});
        for (std::size_t j = 0; j < y.low.size(); ++j) {
            for (std::size_t i = 0; i < x.low.size(); ++i) {
                const BBox room{{x.low[i], y.low[j], floor}, {x.high[i], y.high[j], ceiling}};
                const RyGeVector3d sides = room.sides();
                const std::size_t first = addRoom(room.minimum, room.maximum);

                // People put a tripod anywhere but at a wall, and often in the middle.
                const bool inMiddle = random_() % 4 == 0;
                const double low = inMiddle ? 0.49 : 0.25, high = inMiddle ? 0.51 : 0.75;
                const RyGePoint3d station =
                    room.minimum + RyGeVector3d{between(low, high) * sides.x, between(low, high) * sides.y,
                                                between(1.3, 1.7)};
                place.stations.push_back(station);
                taken_ = {Around(station, 0.4)};

                const auto open = [&](std::size_t wall, double middle, double width, double sill, double head,
                                      const RyGeVector3d& depth) {
                    const Opening opening = {first + wall, middle - width / 2.0, middle + width / 2.0, sill,
                                             head};
                    cut(opening, depth);
                    if (sill > 0.0) return;
                    const Face& face = faces[opening.face];
                    const RyGePoint3d threshold = face.corner + middle / face.side1.length() * face.side1;
                    taken_.push_back(Around(threshold, width));
                };
                // Both sides of a wall get the door; one of them its sides.
                const double door = j == 0 ? doorOfRow - y.low[0] : 0.5 * sides.y;
                if (i > 0) open(xLow, door, doorWidth, 0.0, doorHeight, {-x.wall, 0, 0});
                if (i + 1 < x.low.size()) open(xHigh, door, doorWidth, 0.0, doorHeight, {});
                if (j > 0 && i == 0) open(yLow, 0.8, doorWidth, 0.0, doorHeight, {0, -y.wall, 0});
                if (j + 1 < y.low.size() && i == 0) open(yHigh, 0.8, doorWidth, 0.0, doorHeight, {});
                const auto window = [&](std::size_t wall, double length, const RyGeVector3d& outwards) {
                    const double width = between(0.8, std::min(2.0, 0.6 * length));
                    const double middle = between(0.2 + width / 2.0, length - 0.2 - width / 2.0);
                    open(wall, middle, width, between(0.7, 1.0), between(2.0, 2.2), outerWall * outwards);
                };
                if (j == 0) window(yLow, sides.x, {0, -1, 0});
                if (j + 1 == y.low.size() && random_() % 2 == 0) window(yHigh, sides.x, {0, 1, 0});
                if (i + 1 == x.low.size() && random_() % 2 == 0) window(xHigh, sides.y, {1, 0, 0});

                if (j == 0) {
                    taken_.push_back({{room.minimum.x, doorOfRow - 0.4, floor},
                                      {room.maximum.x, doorOfRow + 0.4, ceiling}});
                }
                if (like.furnished) furnish(room);
            }
        }
    }
    place.target = RyGePoint3d{x.high[0], y.low[0], 1.2};
}

std::size_t Rooms::addRoom(const RyGePoint3d& low, const RyGePoint3d& high)
{
    const RyGeVector3d x = {high.x - low.x, 0, 0}, y = {0, high.y - low.y, 0}, z = {0, 0, high.z - low.z};
    const std::size_t first = faces.size();
    addFace(low, x, y);
    addFace(low + z, x, y);
    addFace(low, y, z);
    addFace(low + x, y, z);
    addFace(low, x, z);
    addFace(low + y, x, z);
    return first;
}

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

void Rooms::cut(const Opening& opening, const RyGeVector3d& depth)
{
    openings.push_back(opening);
    const Face& face = faces[opening.face];
    const double length = face.side1.length(), height = face.side2.length();
    place.world.cutOpening(face.label, {opening.from / length, opening.low / height},
                           {opening.to / length, opening.high / height});
    if (depth.length() == 0.0) return;
    const RyGeVector3d along = (opening.to - opening.from) / length * face.side1;
    const RyGeVector3d up = {0, 0, opening.high - opening.low};
    const RyGePoint3d corner =
        face.corner + opening.from / length * face.side1 + RyGeVector3d{0, 0, opening.low};
    place.world.addRectangle(corner, depth, up);
    place.world.addRectangle(corner + along, depth, up);
    place.world.addRectangle(corner, along, depth);
    place.world.addRectangle(corner + up, along, depth);
}

void Rooms::furnish(const BBox& room)
{
    const RyGeVector3d sides = room.sides();
    World& world = place.world;
    const int pieces = static_cast<int>(between(2.0, 4.0 + sides.x * sides.y / 5.0));
    for (int tries = 0, placed = 0; tries < 20 * pieces && placed < pieces; ++tries) {
        double width = between(0.5, 1.8), depth = between(0.4, 0.9), height = between(0.4, 1.1);
        const int kind = static_cast<int>(random_() % 4);
        const double gap = kind == 1 ? 0.01 : between(0.05, sides.y - depth);  // cupboards stand at a wall
        if (kind == 1) height = between(1.6, 2.1);
        if (width + 0.1 > sides.x || gap + depth > sides.y) continue;
        const RyGePoint3d low = room.minimum + RyGeVector3d{between(0.05, sides.x - width - 0.05), gap, 0.0};
        const BBox piece{low, low + RyGeVector3d{width, depth, height}};
        if (std::ranges::any_of(taken_, [&](const BBox& box) { return box.distanceTo(piece) == 0.0; }))
            continue;
        taken_.push_back(piece);
        ++placed;
        if (kind == 0) {
            world.addBox({low.x, low.y, low.z + 0.72}, piece.minimum + RyGeVector3d{width, depth, 0.75});
            for (const double x : {0.05, width - 0.05}) {
                for (const double y : {0.05, depth - 0.05})
                    world.addCylinder(low + RyGeVector3d{x, y, 0.0}, {0, 0, 0.72}, 0.02);
            }
        } else if (kind == 3) {
            const double radius = 0.5 * std::min(width, depth);
            world.addCylinder(low + RyGeVector3d{radius, radius, 0.0}, {0, 0, height}, radius);
            world.addDisc(low + RyGeVector3d{radius, radius, height}, {0, 0, 1}, radius);
        } else {
            world.addBox(piece.minimum, piece.maximum);
        }
    }
}
