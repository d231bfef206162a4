/*
 * Scores the plane functions of the library against simulated indoor scans whose surfaces are
 * known. A scene takes a scan of generated rooms and keeps a label for each point; the judges run
 * a function on that scan, trace its answer back to the labels or the room's geometry, and hand
 * verdicts with a short text to a Judgement. Comparisons are mostly made in the coordinates of the
 * place, reached through toPlace, while rims are compared in the scan's own units. AddPlaneRows at
 * the end ties each judge to a named row, with furnished rooms for most functions and a bare
 * ceiling for ExtractBoundary.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <random>
#include <string>
#include <utility>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/Algorithm/plane/BoundaryPolygons.h"
#include "norvane/api/Planes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Rooms.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;

constexpr double degree = std::numbers::pi / 180.0;

// Both groups of rows in AddPlaneRows run on these kinds, so a kind added here reaches the
// furnished rooms and the bare ceilings alike.
const std::vector indoors = {ScanKind::oneTripod,     ScanKind::severalTripods, ScanKind::thinnedTo1,
                             ScanKind::thinnedTo2,    ScanKind::thinnedTo5,     ScanKind::inLines,
                             ScanKind::handHeld,      ScanKind::depthCamera,    ScanKind::mixedPixels,
                             ScanKind::mapWithMisses, ScanKind::millimetres};

/// How exact an answer can be.
struct Exactness {
    // In radians, and in metres of the place, not in units of the scan.
    double angle, distance;

    // The limits widen with the noise of the scan: noise of 0.002 allows 1.5 degrees and 0.012 +
    // 0.004 = 0.016 m, noise of 0.005 allows 3 degrees and 0.022 m.
    explicit Exactness(const Scan& scan)
        : angle((scan.noise > 0.004 ? 3.0 : 1.5) * degree), distance(0.012 + 2.0 * scan.noise)
    {
    }
};

/// The angle between two unit directions, whichever way they point.
double AngleBetween(const RyGeVector3d& a, const RyGeVector3d& b)
{
    // Rounding can lift the product of two unit vectors just above 1, where acos gives NaN, hence
    // the minimum. The absolute value makes opposite directions equal, so the result lies between
    // 0 and a right angle.
    return std::acos(std::min(1.0, std::abs(a.dotProduct(b))));
}

/// A room, a flat or an office.
struct FurnishedRooms {
    // The seed picks the layout as well as its details: seed 7 gives 7 % 3 = 1, the two by two
    // rooms. Each member is built from those before it, as the scan needs the rooms, and the data
    // and the exactness need the scan.
    FurnishedRooms(ScanKind kind, unsigned seed)
        : rooms(std::array{RoomsLike{}, RoomsLike{.columns = 2, .rows = 2},
                           RoomsLike{.shortest = 6, .longest = 14}}[seed % 3],
                seed),
          scan(TakeScan(rooms.place, kind, seed)),
          data(scan.points),
          exactness(scan),
          random(seed),
          counts(static_cast<std::size_t>(rooms.place.world.size()))
    {
        // A ray that hit nothing is left out of `seen` and of the lookup. Other negative labels
        // stay in both but belong to no surface, so they raise the limit in isLarge without adding
        // to any count.
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            const int label = scan.labels[i];
            if (label == Scan::missed) continue;
            ++seen;
            if (label >= 0) ++counts[static_cast<std::size_t>(label)];
            const Point3d& p = scan.points[i];
            surfaces_.push_back({{p.x, p.y, p.z}, label});
        }
        // labelOf searches by halving, which needs this order. Pairs compare by coordinates first,
        // so sorting whole pairs also sorts their keys.
        std::ranges::sort(surfaces_);
    }

    /// On which surface a point of an answer lies.
    int labelOf(const Point3d& p) const
    {
        // Points are matched by exactly equal coordinates. This works because it is asked in the
        // scan's own coordinates, before toPlace; a point that an answer has moved or rounded
        // counts as being in the air. Of several points at one position the smallest label is
        // returned.
        const std::array key = {p.x, p.y, p.z};
        const auto found =
            std::ranges::lower_bound(surfaces_, key, {}, &std::pair<std::array<double, 3>, int>::first);
        return found != surfaces_.end() && found->first == key ? found->second : Scan::inTheAir;
    }
    /// Of floors, ceilings and walls those that a host needs: with a hundredth of the points.
    bool isLarge(std::size_t count) const { return count >= std::max<std::size_t>(500, seen / 100); }
    // The face must carry a label of zero or more, since the label is the index.
    std::size_t countOn(const Rooms::Face& face) const
    {
        return counts[static_cast<std::size_t>(face.label)];
    }

    // Runs the extraction on the first call and keeps the answer, so judging planes and judging
    // rims of one scene costs a single run. The reference stays valid as long as the scene does.
    const PlaneResult& planesWithRims()
    {
        if (!planesWithRims_) {
            AutoPlaneOption option = defaultAutoPlaneOption();
            // JudgeRims reads the curves and the closed flag of this same answer.
            option.secondBoundaryFlag = true;
            AutoExtractPlane(data.handle, option, planesWithRims_.emplace(), nullptr);
        }
        return *planesWithRims_;
    }
    // Kept in the same way, here for the planes and the edges of the precise extraction.
    const PlaneResult& polyhedron()
    {
        if (!polyhedron_)
            AutoExtractPlane_Precise(data.handle, defaultAutoPlanePreciseOption(), polyhedron_.emplace(),
                                     nullptr);
        return *polyhedron_;
    }

    // The order of these members is the order in which the constructor fills them. Moving `scan`
    // above `rooms`, or `exactness` above `scan`, would read a member that isn't built yet.
    Rooms rooms;
    Scan scan;
    TestData data;
    Exactness exactness;
    // Seeded with the scene, so a scene built again from the same seed gives the same sequence of
    // picks. Drawing from it is one reason why JudgePicks takes a scene it can change.
    std::mt19937 random;
    /// Points on each surface, and in all.
    std::vector<std::size_t> counts;
    // A hundredth of this is the limit in isLarge: 200,000 seen points ask for 2,000 on a surface,
    // and below 50,000 the limit stays at 500.
    std::size_t seen = 0;

private:
    // Coordinates in the scan with their label, sorted once the constructor is done.
    std::vector<std::pair<std::array<double, 3>, int>> surfaces_;
    // Empty until the first judge asks for them.
    std::optional<PlaneResult> planesWithRims_, polyhedron_;
};

/// Which surfaces a plane of the answer took its points from.
struct PlaneParts {
    // Looks up each point by its scan coordinates and only then moves it to the place. Centre and
    // normal are moved as well, so everything kept here compares directly with the faces of the
    // rooms.
    PlaneParts(const FurnishedRooms& scene, const Plane& plane)
        : centre(scene.scan.toPlace(plane.centre)),
          normal(scene.scan.toPlace(plane.normal)),
          counts(scene.counts.size())
    {
        for (const Point3d& p : plane.points) {
            const int label = scene.labelOf(p);
            // Such a point is missing from `points` and `counts` but still part of `size`, so it
            // lowers every share.
            if (label < 0) continue;
            const RyGePoint3d place = scene.scan.toPlace(p);
            ++counts[static_cast<std::size_t>(label)];
            // The normal of the true surface at that point, not that of the plane found.
            // JudgePlanes tells false planes by comparing the two.
            points.push_back({place, scene.rooms.place.world.normalAt(label, place)});
        }
        size = plane.points.size();
    }

    // The share is taken of all points of the plane, also of those without a surface: of 1,000
    // points with 200 in the air it can reach 0.8 at most. An empty plane gives 0 instead of a
    // division by zero.
    template <class Test>
    double shareOf(const Test& test) const
    {
        return static_cast<double>(std::ranges::count_if(points, test)) /
               static_cast<double>(std::max<std::size_t>(size, 1));
    }

    struct Part {
        RyGePoint3d position;
        /// Of the surface.
        RyGeVector3d normal;
    };
    RyGePoint3d centre;
    RyGeVector3d normal;
    // Indexed by label, like the counts of the scene.
    std::vector<std::size_t> counts;
    std::vector<Part> points;
    // All points of the plane, which can be more than `points` holds.
    std::size_t size = 0;
};

/// A place in the coordinates of a face: along both of its sides.
RyGePoint2d OnFace(const FurnishedRooms& scene, const Rooms::Face& face, const Point3d& p)
{
    // With the sides at right angles, a point within the face gets values from 0 to the length of
    // each side. Noise can push a point slightly below 0 or beyond the end.
    const RyGeVector3d offset = scene.scan.toPlace(p) - face.corner;
    return {offset.dotProduct(face.side1.normalized()), offset.dotProduct(face.side2.normalized())};
}

/// How many points the largest piece of a face holds. What furniture hides may cut it into several, and each
/// of them is a plane.
double PointsInLargestPiece(const FurnishedRooms& scene, const Rooms::Face& face, double gap)
{
    using Cell = std::pair<int, int>;
    // Points per square of the face, `gap` wide. Squares without points have no entry, and those
    // are what separates the pieces.
    std::map<Cell, std::size_t> cells;
    for (std::size_t i = 0; i < scene.scan.points.size(); ++i) {
        if (scene.scan.labels[i] != face.label) continue;
        const RyGePoint2d p = OnFace(scene, face, scene.scan.points[i]);
        // floor and not a plain cast, because casting rounds towards zero: with a gap of 0.3, -0.1
        // belongs in cell -1, while a cast would merge it into cell 0.
        ++cells[{static_cast<int>(std::floor(p.x / gap)), static_cast<int>(std::floor(p.y / gap))}];
    }
    std::size_t largest = 0;
    while (!cells.empty()) {
        std::size_t size = 0;
        // Floods one piece from any cell that is left. Taking a cell out of the map marks it as
        // visited, so each is counted once and the outer loop ends when none remain.
        for (std::vector<Cell> open = {cells.begin()->first}; !open.empty();) {
            const auto [x, y] = open.back();
            open.pop_back();
            const auto cell = cells.extract({x, y});
            // Either no points fell there or the cell was counted already.
            if (cell.empty()) continue;
            size += cell.mapped();
            // Cells that touch only at a corner belong together too. Points less than `gap` apart
            // along both sides therefore always share a piece, while an empty strip twice as wide
            // as the gap always cuts.
            for (const int dx : {-1, 0, 1}) {
                for (const int dy : {-1, 0, 1})
                    open.emplace_back(x + dx, y + dy);
            }
        }
        largest = std::max(largest, size);
    }
    // Zero for a face without points. IsFound divides by this, so it must only be asked about
    // faces that hold some.
    return static_cast<double>(largest);
}

/// What tells a plane of its size.
struct Measure {
    /// The widest gap within one piece.
    double gap;
    /// The smallest share of its points that lie on the face. Along its edges are some of what it meets
    /// there.
    double own;
};
// An empty strip of 0.1 m cuts a side of furniture in two but leaves a wall in one piece, as no
// whole cell of 0.3 m fits into it.
constexpr Measure ofRooms = {0.3, 0.8}, ofFurniture = {0.05, 0.6};

/// Whether one of the planes is a face: exact, with most of its points, and few of others.
bool IsFound(const FurnishedRooms& scene, const Rooms::Face& face, const std::vector<PlaneParts>& planes,
             const Measure& measure, std::string& why)
{
    // Two thirds of the largest piece, not of the whole face.
    constexpr double most = 0.66;
    const std::size_t label = static_cast<std::size_t>(face.label);
    // Only the plane holding the most points of this face is judged. On a tie the first one is
    // taken.
    const auto best =
        std::ranges::max_element(planes, {}, [&](const PlaneParts& plane) { return plane.counts[label]; });
    // Without any plane there is nothing to measure, and `why` stays as it was.
    if (best == planes.end()) return false;
    // This can exceed 1. If a face of 10,000 points is cut into pieces of 6,000 and 4,000 and one
    // plane takes both, the share is 1.67 and counts as found.
    const double share =
        static_cast<double>(best->counts[label]) / PointsInLargestPiece(scene, face, measure.gap);
    const RyGeVector3d normal = face.normal();
    const auto offFace = [&](const RyGePoint3d& p) { return std::abs(normal.dotProduct(p - face.corner)); };
    // Counts by position and direction, not by label, so points of another surface that continues
    // the face in the same plane don't spoil it. With noise of 0.002 they may lie up to 0.048 m
    // off.
    const double pure = best->shareOf([&](const PlaneParts::Part& part) {
        return AngleBetween(part.normal, normal) < 0.01 &&
               offFace(part.position) < 3.0 * scene.exactness.distance;
    });
    // The middle of its points on the face, seen from the plane.
    RyGeVector3d sum;
    double count = 0.0;
    // Averages over every point of the face in the scan, not just those the plane took, so a plane
    // fitted to a skewed part shows up as an offset. Deviations to both sides cancel, because the
    // absolute value is taken after summing.
    for (std::size_t i = 0; i < scene.scan.points.size(); ++i) {
        if (scene.scan.labels[i] != face.label) continue;
        sum += scene.scan.toPlace(scene.scan.points[i]) - best->centre;
        ++count;
    }
    const double angle = AngleBetween(best->normal, normal),
                 off = std::abs(sum.dotProduct(best->normal)) / count;
    // Written whether or not the face is found. The caller uses it only for a failure.
    why += std::to_string(std::lround(100.0 * share)) + " % in one plane, " +
           std::to_string(std::lround(100.0 * pure)) + " % its own, " +
           std::to_string(angle / degree).substr(0, 4) + " degrees and " +
           std::to_string(std::lround(1000.0 * off)) + " mm off";
    return share > most && pure > measure.own && angle < scene.exactness.angle &&
           off < scene.exactness.distance;
}

/// Right: every floor, ceiling and wall that holds a hundredth of the points, every side of furniture with a
/// quarter of that and `fewestOfFurniture`, and no false plane as large as a wall.
void JudgePlanes(const FurnishedRooms& scene, const std::vector<Plane>& planes, Judgement& judgement,
                 double fewestOfFurniture = 500.0)
{
    // A plane passes as real if more than this share of its points lie on surfaces that run its
    // way.
    constexpr double mostly = 0.6;
    // The faces of a room come in sixes in this order, so face 13 is the ceiling of the third
    // room, as 13 % 6 is 1. JudgeEdges steps by the same six, and BareCeiling takes its ceiling
    // from index 1.
    constexpr std::array names = {"floor", "ceiling", "wall", "wall", "wall", "wall"};
    // Labels are looked up once for each plane here, since every expected face is then compared
    // with all of them.
    std::vector<PlaneParts> parts;
    for (const Plane& plane : planes)
        parts.emplace_back(scene, plane);
    // Gathers all failures, so that a scene gets one verdict which names each of them. Empty means
    // right.
    std::string wrong;
    const auto expect = [&](const Rooms::Face& face, const Measure& measure, const std::string& name) {
        std::string why;
        if (IsFound(scene, face, parts, measure, why)) return;
        wrong += std::string(wrong.empty() ? "" : ", ") + name + " of " +
                 std::to_string(scene.countOn(face)) + " points: " + why;
    };
    for (std::size_t i = 0; i < scene.rooms.faces.size(); ++i) {
        const Rooms::Face& face = scene.rooms.faces[i];
        if (scene.isLarge(scene.countOn(face))) expect(face, ofRooms, names[i % 6]);
    }
    for (const Rooms::Face& side : scene.rooms.furnitureSides) {
        // Two limits apply to furniture. With 200,000 seen points a side needs 500 in all to pass
        // isLarge, and its largest piece must also reach `fewestOfFurniture`, since a side cut
        // into scraps can't be expected as a plane.
        const double count = PointsInLargestPiece(scene, side, ofFurniture.gap);
        if (count >= fewestOfFurniture && scene.isLarge(4 * scene.countOn(side)))
            expect(side, ofFurniture, "furniture");
    }
    for (const PlaneParts& plane : parts) {
        // Looks the other way round, from the planes to the surfaces: a plane laid across
        // furniture or through the air has few points whose surface faces its way. Only planes
        // large enough to pass for a wall are blamed.
        const double along = plane.shareOf([&](const PlaneParts::Part& part) {
            return AngleBetween(part.normal, plane.normal) < 2.0 * scene.exactness.angle;
        });
        if (!scene.isLarge(plane.size) || along > mostly) continue;
        wrong += std::string(wrong.empty() ? "" : ", ") + "false plane of " + std::to_string(plane.size) +
                 " points";
    }
    judgement.right(wrong.empty(), wrong);
}

// The option is a copy, so clearing useDirection here leaves the caller's own untouched.
void JudgeDetectPlanes(const FurnishedRooms& scene, PlaneDetectOption option, Judgement& judgement)
{
    option.useDirection = false;
    PlaneResult result;
    // Filled by the call but not judged; the row is about the planes alone.
    std::vector<PlaneEdge> edges;
    PCDataHandle handle = scene.data.handle;
    DetectPlanes(handle, option, result, edges, nullptr);
    JudgePlanes(scene, result.planes, judgement);
}

/// Where two faces of a room meet, in steps of a hand's breadth.
struct Corner {
    // `step` divides the edge into places, and `around` is how far from it a point may lie and
    // still show that its face is visible there.
    static constexpr double step = 0.1, around = 0.2;

    // Finds the edge from the exact geometry of the faces and then keeps the places along it where
    // the scan saw both. Two faces that share no edge leave the length at 0 and the list empty.
    Corner(const FurnishedRooms& scene, const Rooms::Face& a, const Rooms::Face& b)
    {
        // Of the sides of one face that which lies in the other.
        const RyGeVector3d normal = b.normal();
        const auto isOnOther = [&](const RyGePoint3d& p) {
            return std::abs(normal.dotProduct(p - b.corner)) < 1e-6;
        };
        // The four sides of face `a`, each as a starting corner and a direction.
        for (const auto& [from, side] : {std::pair{a.corner, a.side1},
                                         {a.corner, a.side2},
                                         {a.corner + a.side1, a.side2},
                                         {a.corner + a.side2, a.side1}})
        {
            // Both ends have to lie in the plane of `b`; a side that merely touches it with one
            // end is not the edge. The tolerance can be this small because no scanned point is
            // involved.
            if (isOnOther(from) && isOnOther(from + side))
                start = from, along = side.normalized(), length = side.length();
        }
        // Rounded up so that a remainder gets its own step: 3.25 m makes 33 steps.
        const auto steps = static_cast<std::size_t>(std::ceil(length / step));
        std::array<std::vector<bool>, 2> seen = {std::vector<bool>(steps), std::vector<bool>(steps)};
        for (std::size_t i = 0; i < scene.scan.points.size(); ++i) {
            const int label = scene.scan.labels[i];
            if (label != a.label && label != b.label) continue;
            const RyGeVector3d offset = scene.scan.toPlace(scene.scan.points[i]) - start;
            const double place = offset.dotProduct(along);
            // Drops points before the start or past the end first, as `place` becomes an index on
            // the next line. What is left of the offset without its part along the edge is the
            // distance from it.
            if (place < 0.0 || place >= length || (offset - place * along).length() > around) continue;
            // The comparison serves as index: 0 for face `a`, 1 for face `b`. A point 0.47 m along
            // marks step 4.
            seen[label == b.label][static_cast<std::size_t>(place / step)] = true;
        }
        // An edge hidden on one side can't be asked of the answer. A step that counts is
        // represented by its middle, so step 4 stands at 0.45 m.
        for (std::size_t i = 0; i < steps; ++i) {
            if (seen[0][i] && seen[1][i])
                places.push_back(start + (static_cast<double>(i) + 0.5) * step * along);
        }
    }

    RyGePoint3d start;
    RyGeVector3d along;
    double length = 0.0;
    /// Steps at which both faces can be seen.
    std::vector<RyGePoint3d> places;
};

/// Right: most of what can be seen of each edge between large faces of a room.
void JudgeEdges(const FurnishedRooms& scene, const std::vector<Segment3dRecord>& edges, Judgement& judgement)
{
    // Of 40 places 27 are enough, with 0.675, and 26 are not.
    constexpr double most = 0.66;
    constexpr std::size_t fewestPlaces = 5;
    // With noise of 0.002 this is 0.03 + 0.016 = 0.046 m.
    const double near = 0.03 + scene.exactness.distance;
    // A place is met if some segment runs nearly the same way and passes close by. The sideways
    // distance is held to `near`, while the whole distance may reach 0.2 m, so a segment that
    // stops a little short of the place still counts.
    const auto isOnEdge = [&](const RyGePoint3d& p, const RyGeVector3d& direction) {
        return std::ranges::any_of(edges, [&](const Segment3dRecord& edge) {
            const RyGePoint3d start = scene.scan.toPlace(edge.start);
            const RyGeVector3d way = scene.scan.toPlace(edge.end) - start;
            const double place = std::clamp((p - start).dotProduct(way) / way.lengthSquared(), 0.0, 1.0);
            // Taking out the part along the true edge separates a segment that lies beside it from
            // one that merely ends too early.
            const RyGeVector3d off = p - (start + place * way),
                               across = off - off.dotProduct(direction) * direction;
            return AngleBetween(way.normalized(), direction) < 2.0 * scene.exactness.angle &&
                   across.length() < near && off.length() < Corner::around;
        });
    };
    const std::vector<Rooms::Face>& faces = scene.rooms.faces;
    for (std::size_t room = 0; room < faces.size(); room += 6) {
        // Pairs are formed within one room only, and with j above i each pair comes up once.
        for (std::size_t i = room; i < room + 6; ++i) {
            for (std::size_t j = i + 1; j < room + 6; ++j) {
                const bool areLarge =
                    scene.isLarge(scene.countOn(faces[i])) && scene.isLarge(scene.countOn(faces[j]));
                // Below 0.1 radians, nearly 6 degrees, the faces are parallel, like floor and
                // ceiling, and have no edge in common.
                if (!areLarge || AngleBetween(faces[i].normal(), faces[j].normal()) < 0.1) continue;
                const Corner corner(scene, faces[i], faces[j]);
                // With less than half a metre visible the edge is passed over without a verdict,
                // neither right nor wrong.
                if (corner.places.size() < fewestPlaces) continue;
                const auto found = std::ranges::count_if(
                    corner.places, [&](const RyGePoint3d& p) { return isOnEdge(p, corner.along); });
                const double share = static_cast<double>(found) / static_cast<double>(corner.places.size());
                // One verdict for each edge, unlike JudgePlanes with its one for the scene.
                judgement.right(share > most, "edge of " + std::to_string(corner.length).substr(0, 4) +
                                                  " m: " + std::to_string(std::lround(100.0 * share)) +
                                                  " % of " + std::to_string(corner.places.size()) +
                                                  " places");
            }
        }
    }
}

/// Right: three axes along the walls and upwards, and a centre within the building.
void JudgeAxes(const FurnishedRooms& scene, Judgement& judgement)
{
    PrincipalAxisResult axes;
    PCDataHandle handle = scene.data.handle;
    if (EstimatePrincipalAxis(handle, axes, nullptr) != ErrorCode::Success)
        return judgement.right(false, "failed");
    // Each axis is measured against the nearest axis of the place, so neither their order nor
    // their sign matters, and the worst of the three decides: 0.4, 0.9 and 0.3 degrees count as
    // 0.9.
    double worst = 0.0;
    for (const Vector3d& axis : {axes.firstAxis, axes.secondAxis, axes.thirdAxis}) {
        const RyGeVector3d direction = scene.scan.toPlace(axis);
        worst =
            std::max(worst, std::min({AngleBetween(direction, {1, 0, 0}), AngleBetween(direction, {0, 1, 0}),
                                      AngleBetween(direction, {0, 0, 1})}));
    }
    const bool isWithin = scene.rooms.place.world.box().contains(scene.scan.toPlace(axes.centre));
    judgement.right(worst < scene.exactness.angle && isWithin,
                    std::to_string(worst / degree) + " degrees off" + (isWithin ? "" : ", centre outside"));
}

using Polygon = std::vector<RyGePoint2d>;

// Sums the signed triangles between the origin and each side, so the direction of travel only
// changes the sign, which is dropped. The last corner joins the first. A rectangle of 2 by 3 from
// the origin gives 0 + 3 + 3 + 0 = 6. The outline must not cross itself, or parts would cancel.
double AreaOf(const Polygon& polygon)
{
    double area = 0.0;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGePoint2d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        area += 0.5 * (a.x * b.y - a.y * b.x);
    }
    return std::abs(area);
}

// Counts how many sides a ray from `p` towards larger x crosses; an odd number means inside.
bool Contains(const Polygon& polygon, const RyGePoint2d& p)
{
    bool isInside = false;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGePoint2d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        // One strict comparison for both ends counts a corner shared by two sides only once where
        // the outline passes through, and skips level sides, which would divide by zero.
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) / (b.y - a.y) * (b.x - a.x))
            isInside = !isInside;
    }
    return isInside;
}

// Distance to the outline, also for a point inside. Without any corners it is infinite, so nothing
// is near an empty rim.
double DistanceTo(const Polygon& polygon, const RyGePoint2d& p)
{
    double nearest = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGePoint2d& a = polygon[i];
        const RyGeVector2d side = polygon[(i + 1) % polygon.size()] - a;
        // Clamping keeps the nearest point on the side itself. The tiny lower bound covers sides
        // of no length, which arise where one curve ends at the start of the next: 0 / 1e-300 is
        // 0, and the distance to the corner remains.
        const double place =
            std::clamp((p - a).dotProduct(side) / std::max(side.lengthSquared(), 1e-300), 0.0, 1.0);
        nearest = std::min(nearest, p.distanceTo(a + place * side));
    }
    return nearest;
}

/// Lines and arcs as a polygon.
Polygon PolygonAlong(const std::vector<CurveRecord2d>& curves)
{
    // The curves are strung together in the order given, and a gap between two of them is bridged
    // by a straight side.
    constexpr int steps = 20;
    Polygon polygon;
    for (const CurveRecord2d& curve : curves) {
        if (curve.kind == CurveRecord2d::line) {
            polygon.insert(polygon.end(), {{curve.d0, curve.d1}, {curve.d2, curve.d3}});
            continue;
        }
        // For an arc, d0 and d1 are the centre, d2 and d3 the angles of start and end, and d4 the
        // radius. The flag sets the direction, 1 for growing angles and 0 for falling ones. From
        // 350 to 10 degrees the difference is -340, which flag 1 turns into 20 and flag 0 leaves
        // alone.
        double sweep = std::fmod(curve.d3 - curve.d2, 2.0 * std::numbers::pi);
        if (curve.flag == 1 && sweep < 0.0) sweep += 2.0 * std::numbers::pi;
        if (curve.flag == 0 && sweep > 0.0) sweep -= 2.0 * std::numbers::pi;
        // Includes both ends, so an arc adds 21 corners.
        for (int i = 0; i <= steps; ++i) {
            const double angle = curve.d2 + sweep * i / steps;
            polygon.push_back({curve.d0 + curve.d4 * std::cos(angle), curve.d1 + curve.d4 * std::sin(angle)});
        }
    }
    return polygon;
}

/// Right: a closed rim around nearly all points of each large plane, and around little else.
void JudgeRims(FurnishedRooms& scene, Judgement& judgement)
{
    constexpr double most = 0.9;
    for (const Plane& plane : scene.planesWithRims().planes) {
        if (!scene.isLarge(plane.points.size())) continue;
        // The frame is stored row by row, four values to a row. Columns 0 and 1 are the axes of
        // the plane and column 3 is its origin.
        const auto column = [&](int i) {
            return RyGeVector3d{plane.frame[i], plane.frame[4 + i], plane.frame[8 + i]};
        };
        const RyGeVector3d x = column(0), y = column(1), origin = column(3);
        Polygon points;
        for (const Point3d& p : plane.points) {
            // The points stay in the scan's coordinates here, since the curves are given in this
            // frame. Lengths therefore need the scale of the scan.
            const RyGeVector3d offset = ToRyGePoint3d(p).asVector() - origin;
            points.push_back({offset.dotProduct(x), offset.dotProduct(y)});
        }
        const Polygon hull = detail::ConvexHull(points), rim = PolygonAlong(plane.curves);
        // Ten centimetres in units of the scan; a scale of 1000 would make it 100.
        const double near = 0.1 * scene.scan.scale;
        std::size_t inside = 0, count = 0;
        // Looks at no more than 3,000 points, spread evenly through the list: 10,000 points give a
        // stride of 1 + 3 = 4 and 2,500 checks. Points just outside the rim count as inside.
        for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / 3000, ++count)
            inside += Contains(rim, points[i]) || DistanceTo(rim, points[i]) < near;
        // The area goes into the text only and doesn't affect the verdict.
        const double share = static_cast<double>(inside) / static_cast<double>(count),
                     area = AreaOf(rim) / AreaOf(hull);
        // Without this a rim far too large would pass, as it surely surrounds all the points.
        const bool staysNear = std::ranges::all_of(
            rim, [&](const RyGePoint2d& p) { return Contains(hull, p) || DistanceTo(hull, p) < 2.0 * near; });
        judgement.right(plane.closed == 1 && share > most && staysNear,
                        std::to_string(points.size()) + " points" + (plane.closed ? "" : ", open") +
                            (staysNear ? "" : ", leaves the points") + ", " +
                            std::to_string(std::lround(100.0 * share)) + " % inside, " +
                            std::to_string(std::lround(100.0 * area)) + " % of the hull");
        // Draws a plane after something was judged wrong, and only while there is no picture yet,
        // so later failures don't replace the first.
        if (judgement.rightCount < judgement.count && judgement.picture.empty()) {
            judgement.draw([&](Sketch& sketch) {
                sketch.points(points, "silver");
                sketch.path(rim, "red");
            });
        }
    }
}

/// Right: the plane of a picked wall, floor or ceiling, with points along a rim as wide as what can be seen
/// of it.
void JudgePicks(FurnishedRooms& scene, Judgement& judgement)
{
    constexpr int picks = 6;
    constexpr double fromSide = 0.3, most = 0.75;
    const std::vector<Rooms::Face>& faces = scene.rooms.faces;
    // Counts accepted picks only, and draws again otherwise. The scan must therefore hold points
    // on some face of a room, at least 0.3 m from all of its sides, for the loop to end.
    for (int pick = 0; pick < picks;) {
        const std::size_t index = scene.random() % scene.scan.points.size();
        const auto face = std::ranges::find(faces, scene.scan.labels[index], &Rooms::Face::label);
        // Points on furniture and rays without a hit have no face of a room, so they are drawn
        // again.
        if (face == faces.end()) continue;
        const Point3d& picked = scene.scan.points[index];
        const RyGePoint2d place = OnFace(scene, *face, picked);
        if (std::min({place.x, place.y, face->side1.length() - place.x, face->side2.length() - place.y}) <
            fromSide)
            continue;
        // Counted before the call, so a failed extraction uses up its pick and the loop still
        // moves on.
        ++pick;

        Plane plane;
        PCDataHandle handle = scene.data.handle;
        if (ExtractContiguousPlane(handle, picked, defaultPlaneOption(), plane, nullptr) !=
            ErrorCode::Success)
        {
            judgement.right(false, "failed");
            continue;
        }
        // How far the plane and its rim reach along the sides of the face.
        BBox own, all, rim;
        // `own` spans the visible part of the picked face, and `all` also that of other faces in
        // the same plane. The answer has to cover the first and may spread over the second, as
        // nothing in a plane tells where one such face ends.
        for (std::size_t i = 0; i < scene.scan.points.size(); ++i) {
            const auto other = std::ranges::find(faces, scene.scan.labels[i], &Rooms::Face::label);
            if (other == faces.end() || other->plane != face->plane) continue;
            const RyGePoint2d p = OnFace(scene, *face, scene.scan.points[i]);
            all.enclose({p.x, p.y, 0});
            if (other == face) own.enclose({p.x, p.y, 0});
        }
        for (const Point3d& corner : plane.boundaryPoints) {
            const RyGePoint2d p = OnFace(scene, *face, corner);
            rim.enclose({p.x, p.y, 0});
        }
        const double angle = AngleBetween(scene.scan.toPlace(plane.normal), face->normal());
        const double off =
            std::abs(face->normal().dotProduct(scene.scan.toPlace(plane.centre) - face->corner));
        // Leaves room for a coarse rim: 0.15 m and 3 % of the longer side, so 0.30 m for a wall of
        // 5 m.
        all.grow(0.15 + 0.03 * std::max(all.sides().x, all.sides().y));
        // The overlap of rim and face along one axis, compared with the extent of the face. A face
        // from 0 to 4 and a rim from 0.5 to 4.2 overlap by 3.5, which is more than the 3 needed.
        // What sticks out adds nothing here and is left to `staysOn`.
        const auto covers = [&](double RyGePoint3d::* axis) {
            return std::min(rim.maximum.*axis, own.maximum.*axis) -
                       std::max(rim.minimum.*axis, own.minimum.*axis) >
                   most * (own.maximum.*axis - own.minimum.*axis);
        };
        const bool isPlane = angle < scene.exactness.angle && off < scene.exactness.distance;
        const bool isWide = covers(&RyGePoint3d::x) && covers(&RyGePoint3d::y);
        const bool staysOn = all.contains(rim.minimum) && all.contains(rim.maximum);
        judgement.right(isPlane && isWide && staysOn,
                        std::to_string(angle / degree).substr(0, 4) + " degrees, " +
                            std::to_string(std::lround(1000.0 * off)) + " mm off" + (isWide ? "" : ", part") +
                            (staysOn ? "" : ", too wide"));
    }
}

/// The ceiling of an empty room, cut out of its scan with the rays that hit nothing.
struct BareCeiling {
    // The scan can't be taken in the initialiser list, because the target in `rooms.place` has to
    // be set first and TakeScan reads it.
    BareCeiling(ScanKind kind, unsigned seed)
        : rooms({.shortest = 3, .longest = 10, .furnished = false}, seed), ceiling(rooms.faces[1])
    {
        // The middle of the ceiling.
        rooms.place.target = ceiling.corner + 0.5 * ceiling.side1 + 0.5 * ceiling.side2;
        scan = TakeScan(rooms.place, kind, seed);
        std::vector<Point3d> points;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            // Keeps the misses beside the ceiling's own points, but only the latter enter `plan`,
            // which shapes the hull.
            if (scan.labels[i] != ceiling.label && scan.labels[i] != Scan::missed) continue;
            points.push_back(scan.points[i]);
            if (scan.labels[i] == ceiling.label) plan.push_back(planOf(scan.points[i]));
        }
        // The outline to compare with comes from the points seen, not from the true ceiling, so a
        // method isn't blamed for parts that the scan didn't reach.
        hull = detail::ConvexHull(plan);
        data.emplace(points);
    }

    // Drops the height, so the ceiling is compared as a plan in metres whatever the units of the
    // scan. It needs `scan` to be filled.
    RyGePoint2d planOf(const Point3d& p) const
    {
        const RyGePoint3d place = scan.toPlace(p);
        return {place.x, place.y};
    }

    Rooms rooms;
    Rooms::Face ceiling;
    Scan scan;
    Polygon plan, hull;
    // Optional because its points are picked out only in the body of the constructor.
    std::optional<TestData> data;
};

/// Right: a polygon as large as the ceiling, or points all along its sides and nowhere else.
void JudgeBoundary(BareCeiling& scene, BoundaryMethod method, Judgement& judgement)
{
    // A hull of 20 square metres accepts a polygon between 18.6 and 20.8.
    constexpr double most = 0.9, smallest = 0.93, largest = 1.04;
    PlaneBoundary boundary;
    const ErrorCode code = ExtractBoundary(scene.data->handle, {method}, boundary, nullptr);
    Polygon rim;
    for (const Point3d& p : boundary.boundaryPoints)
        rim.push_back(scene.planOf(p));
    // Apart from Grid, the boundary points are read as the corners of a polygon in order, so its
    // area can be compared. For Grid no order is assumed and each point is judged for itself.
    if (method != BoundaryMethod::Grid) {
        const double area = AreaOf(rim) / AreaOf(scene.hull);
        judgement.right(code == ErrorCode::Success && area > smallest && area < largest,
                        std::to_string(std::lround(100.0 * area)) + " % of the area");
    } else {
        const double step = 0.05;
        BBox box;
        for (const RyGePoint2d& p : scene.hull)
            box.enclose({p.x, p.y, 0});
        // A twentieth of the shorter side, but at least 0.1 m: 0.2 m for a ceiling 4 m wide.
        const double near = std::max(0.1, 0.05 * std::min(box.sides().x, box.sides().y));
        double on = 0.0, met = 0.0, steps = 0.0;
        for (const RyGePoint2d& p : rim)
            on += DistanceTo(scene.hull, p) < near;
        // Walks along the hull in steps of 5 cm and asks for a boundary point near each. The count
        // before shows that the points keep to the rim, this one that they leave no part of it
        // out; either alone could be met by a poor answer.
        for (std::size_t i = 0; i < scene.hull.size(); ++i) {
            const RyGePoint2d& corner = scene.hull[i];
            const RyGeVector2d side = scene.hull[(i + 1) % scene.hull.size()] - corner;
            // `steps` grows with `at`, so it ends up as the number of places tested on all sides
            // together.
            for (double at = 0.5 * step; at < side.length(); at += step, ++steps) {
                const RyGePoint2d p = corner + at / side.length() * side;
                met += std::ranges::any_of(
                    rim, [&](const RyGePoint2d& q) { return p.distanceTo(q) < 2.0 * near; });
            }
        }
        // An answer without points gives 0 and so fails, instead of dividing by zero.
        on /= std::max(1.0, static_cast<double>(rim.size()));
        judgement.right(code == ErrorCode::Success && on > most && met > most * steps,
                        std::to_string(std::lround(100.0 * on)) + " % of the points on the rim, and " +
                            std::to_string(std::lround(100.0 * met / steps)) + " % of that");
    }
    // Drawn for right answers too, unlike the rims in JudgeRims.
    judgement.draw([&](Sketch& sketch) {
        sketch.points(scene.plan, "silver");
        if (method == BoundaryMethod::Grid)
            sketch.points(rim, "red");
        else
            sketch.path(rim, "red");
    });
}

}  // namespace

// The one function here that other code can call; all else is local to this unit.
void AddPlaneRows(AccuracyTable& table)
{
    table.add<FurnishedRooms>(
        indoors, {
                     {"AutoExtractPlane",
                      [](FurnishedRooms& scene, Judgement& judgement) {
                          JudgePlanes(scene, scene.planesWithRims().planes, judgement);
                      }},
                     {"AutoExtractPlane_Precise, planes",
                      [](FurnishedRooms& scene, Judgement& judgement) {
                          // It leaves out small planes, and points along edges don't count.
                          constexpr double fewest = 1000.0;
                          JudgePlanes(scene, scene.polyhedron().planes, judgement, fewest);
                      }},
                     {"DetectPlanes, relative distance",
                      [](FurnishedRooms& scene, Judgement& judgement) {
                          PlaneDetectOption option;
                          // Leaves the rest of the option at its defaults, whereas the row below
                          // passes a distance of its own.
                          option.useAbsoluteDistance = false;
                          JudgeDetectPlanes(scene, option, judgement);
                      }},
                     {"DetectPlanes, 1 cm",
                      [](FurnishedRooms& scene, Judgement& judgement) {
                          // Three deviations, where these are more.
                          const double distance = std::max(0.01, 3.0 * scene.scan.noise);
                          // The distance is in metres and the scale turns it into units of the
                          // scan. Noise of 0.002 keeps it at 0.01, noise of 0.005 raises it to
                          // 0.015.
                          JudgeDetectPlanes(scene, defaultPlaneDetectOption({}, scene.scan.scale * distance),
                                            judgement);
                      }},
                     {"AutoExtractPlane_Precise, edges",
                      [](FurnishedRooms& scene, Judgement& judgement) {
                          JudgeEdges(scene, scene.polyhedron().edges, judgement);
                      }},
                     {"EstimatePrincipalAxis",
                      [](FurnishedRooms& scene, Judgement& judgement) { JudgeAxes(scene, judgement); }},
                     {"rims of planes", JudgeRims},
                     {"ExtractContiguousPlane", JudgePicks},
                 });
    // Makes one judge for each method. The method is captured by value, since the parameter is
    // gone by the time the row runs.
    const auto boundary = [](BoundaryMethod method) {
        return
            [method](BareCeiling& scene, Judgement& judgement) { JudgeBoundary(scene, method, judgement); };
    };
    table.add<BareCeiling>(indoors, {{"ExtractBoundary, lines and arcs", boundary(BoundaryMethod::Grid)},
                                     {"ExtractBoundary, with bays", boundary(BoundaryMethod::ConcaveHull)},
                                     {"ExtractBoundary, convex", boundary(BoundaryMethod::ConvexHull)}});
}
