/*
 * Builds a house out of labelled rectangles and measures how well planes found in it match its
 * faces. The constructor adds rooms, tables, an outer shell and clutter, shuffles the scene and
 * then gathers the points of the faces by label. CompareFaces() takes the finished house and
 * judges planes by angle, offset and shared points; its result runs parallel to the faces.
 */
#include "tests/support/House.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "norvane/core/data/ValueConversions.h"

using namespace Norvane::Ko;

House::House(double spacing, int columns, int rows) : scene_(spacing, 0.003)
{
    // Rooms count along columns, then rows, then storeys. With 2 x 2 rooms, room 5 has column 1,
    // row 0 and storey 1, so its low corner is (5.35, 0.2, 3.25). The small shifts by room number
    // keep neighbours out of a common plane.
    for (int room = 0; room < 2 * columns * rows; ++room) {
        const int column = room % columns, row = room / columns % rows, storey = room / (columns * rows);
        const RyGePoint3d low = {5.2 * column + 0.03 * room, 4.2 * row + 0.04 * room,
                                 3.0 * storey + 0.05 * room};
        addRoom(low, low + RyGeVector3d{4.8, 3.9, 2.5 - 0.1 * (room % 4)});
        if (room < 6) addTable(low + RyGeVector3d{1.0, 1.0, 0.74});
    }
    const RyGePoint3d top = {5.2 * columns + 0.5, 4.2 * rows + 0.6, 6.4};
    addRoom({-0.4, -0.4, -0.3}, top);
    scene_.addClutter(scene_.size() / 50, {0, 0, 0}, top);
    // Faces keep indices into the scene, so they are collected after the order is final. Legs and
    // clutter are not entered in faceOfLabel_, so their points are skipped.
    scene_.shuffle();
    for (std::size_t i = 0; i < scene_.size(); ++i) {
        const auto face = faceOfLabel_.find(scene_.labels()[i]);
        if (face != faceOfLabel_.end()) faces_[face->second].points.push_back(i);
    }
}

void House::addRoom(const RyGePoint3d& low, const RyGePoint3d& high)
{
    const RyGeVector3d x = {high.x - low.x, 0, 0}, y = {0, high.y - low.y, 0}, z = {0, 0, high.z - low.z};
    addWall(low, x, z);
    addWall(low + y, x, z);
    addWall(low, y, z);
    addWall(low + x, y, z);
    for (const RyGePoint3d& corner : {low, low + z}) {
        addPiece(corner, x, y);
        faces_.push_back({corner, {0, 0, 1}, {}});
    }
}

/// In four pieces around an opening in the middle.
void House::addWall(const RyGePoint3d& corner, const RyGeVector3d& along, const RyGeVector3d& up)
{
    // The opening spans 40 to 60 % of the length and 30 to 70 % of the height: in a wall 4.8 long
    // and 2.5 high, 1.92 to 2.88 along and 0.75 to 1.75 up.
    const RyGeVector3d side = 0.4 * along, opening = 0.2 * along, sill = 0.3 * up, lintel = 0.7 * up;
    addPiece(corner, side, up);
    addPiece(corner + side + opening, side, up);
    addPiece(corner + side, opening, sill);
    addPiece(corner + side + lintel, opening, up - lintel);
    faces_.push_back({corner, along.crossProduct(up).normalized(), {}});
}

void House::addTable(const RyGePoint3d& corner)
{
    addPiece(corner, {1.2, 0, 0}, {0, 1.0, 0});
    faces_.push_back({corner, {0, 0, 1}, {}});
    for (const double x : {0.05, 1.15})
        scene_.addCylinder(corner + RyGeVector3d{x, 0.1, -0.7}, {0, 0, 0.7}, 0.03);
}

/// A piece of the face that is added next.
void House::addPiece(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
{
    // The size is the index that the face will get, so its pieces must be added before its
    // push_back, with no other face pushed in between.
    faceOfLabel_[scene_.addRectangle(corner, side1, side2)] = faces_.size();
}

namespace {

double DistanceFrom(const House::Face& face, const RyGePoint3d& p)
{
    return std::abs((p - face.corner).dotProduct(face.normal));
}

double DegreesBetween(const House::Face& face, const Plane& plane)
{
    // Opposite normals give the same angle. Both must have unit length; rounding can still lift
    // the sine above 1, where asin() would return NaN.
    const double sine = ToRyGeVector3d(plane.normal).crossProduct(face.normal).length();
    return std::asin(std::min(sine, 1.0)) * 180.0 / std::numbers::pi;
}

/// The points of a face that are on no other one.
std::vector<RyGePoint3d> OwnPoints(const House& house, const House::Face& face, double distance)
{
    std::vector<RyGePoint3d> points;
    for (const std::size_t i : face.points) {
        const RyGePoint3d& p = house.scene().points()[i];
        // The planes of other faces count without bounds, so a point near the extension of a
        // distant wall is left out too.
        const bool isShared = std::ranges::any_of(house.faces(), [&](const House::Face& other) {
            return &other != &face && DistanceFrom(other, p) <= distance;
        });
        if (!isShared) points.push_back(p);
    }
    return points;
}

/// Which part of `points` the plane has.
double ShareOf(std::vector<Point3d> planePoints, const std::vector<RyGePoint3d>& points)
{
    // Points are matched by exact coordinates, so the planes must carry them unchanged. If
    // `points` is empty, the share is 0 / 0, which is NaN.
    const auto place = [](const Point3d& p) { return std::tuple(p.x, p.y, p.z); };
    std::ranges::sort(planePoints, {}, place);
    const auto taken = std::ranges::count_if(points, [&](const RyGePoint3d& p) {
        return std::ranges::binary_search(planePoints, place(ToPoint3d(p)), {}, place);
    });
    return static_cast<double>(taken) / static_cast<double>(points.size());
}

}  // namespace

std::vector<FoundFace> CompareFaces(const House& house, const std::vector<Plane>& planes, double distance)
{
    constexpr double farthest = 0.01, widestAngle = 0.5;
    std::vector<FoundFace> result;
    for (const House::Face& face : house.faces()) {
        FoundFace& found = result.emplace_back();
        for (const Plane& plane : planes) {
            const double angle = DegreesBetween(face, plane),
                         offset = DistanceFrom(face, ToRyGePoint3d(plane.centre));
            if (angle > widestAngle || offset > farthest) continue;
            ++found.times;
            found.angle = angle;
            found.offset = offset;
            found.share = ShareOf(plane.points, OwnPoints(house, face, distance));
        }
    }
    return result;
}
