/*
 * Measures how well planes, cylinders, cones, spheres and tori are recognised in generated scans
 * of a room whose true surfaces are known. PickedRoom takes the scan, maps its points back to the
 * room and chooses a point on each surface that has enough of them. The judging functions walk
 * these picks and run an operation on the scan's own coordinates. Check turns the fitted shapes
 * back into room coordinates and compares them with the truth, while the rows on wrong kinds and
 * on bends judge the returned code or type directly. An index means the same point in scan.points,
 * scan.labels and points, which is what ties an answer to its truth.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/DataAccess.h"
#include "tests/support/TankRoom.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;
using Kind = TankRoom::Kind;
using Surface = TankRoom::Surface;

// Multiply by it to get radians, divide by it to print degrees.
constexpr double degree = std::numbers::pi / 180.0;

/// A scan of a room in a plant, with one pick on each surface that the scan shows.
struct PickedRoom {
    // The pointer leads into room.surfaces of the same PickedRoom, so a pick must not outlive that
    // room.
    struct Pick {
        const Surface* surface;
        std::size_t point;
    };

    // Members are set up in the order of their declaration: the scan needs the room's place, and
    // the data needs the scan's points. Keep that order when moving them. random_ is seeded before
    // the body runs, so pickOn can already draw from it.
    PickedRoom(ScanKind kind, unsigned seed)
        : room(seed),
          scan(TakeScan(room.place, kind, seed, {150'000, 600'000})),
          data(scan.points),
          random_(seed)
    {
        // Merged scans are off by up to so much, too.
        constexpr double registration = 0.003;
        // In room units, like the noise. Check adds it to each length it compares, and in part to
        // the angles.
        slack = registration + scan.noise;
        for (const RyGePoint3d& p : ToRyGePoint3dVector(scan.points))
            points.push_back(scan.toPlace(ToPoint3d(p)));
        // A surface without a pick is left out of picks, so no row judges it, neither as right nor
        // as wrong.
        for (const Surface& surface : room.surfaces) {
            if (const auto point = pickOn(surface)) picks.push_back({&surface, *point});
        }
    }

    TankRoom room;
    Scan scan;
    TestData data;
    /// What a person cuts out who means this surface: its points, and those in the air next to them.
    std::vector<Point3d> cutOut(const Surface& surface)
    {
        // In room units, because it is compared with distances between the mapped points and not
        // between those of the scan.
        constexpr double near = 0.03;
        std::vector<Point3d> cut;
        std::vector<std::size_t> around;
        // The neighbours are searched in the scan's coordinates, which the data holds, but
        // measured in the room's. Being among the nearest is not enough: in a sparse region the
        // nearest point of the surface may still be far off.
        const auto isNextToIt = [&](std::size_t i) {
            GetPCData(data.handle)->getKNN(scan.points[i], around, false);
            return std::ranges::any_of(around, [&](std::size_t k) {
                return scan.labels[k] == surface.label && points[k].distanceTo(points[i]) < near;
            });
        };
        for (std::size_t i = 0; i < points.size(); ++i) {
            const int label = scan.labels[i];
            // The label is tested first, so the costly neighbour search runs just for points in
            // the air. Points of other surfaces are never taken, however close they are.
            if (label == surface.label || (label == Scan::inTheAir && isNextToIt(i)))
                cut.push_back(scan.points[i]);
        }
        return cut;
    }

    /// In the coordinates of the room.
    std::vector<RyGePoint3d> points;
    std::vector<Pick> picks;
    /// How far the points of a surface may be off together.
    double slack = 0.0;

private:
    /// People click well inside of what they mean.
    std::optional<std::size_t> pickOn(const Surface& surface)
    {
        // Also keeps the remainder by own.size() below from dividing by zero.
        constexpr std::size_t fewest = 150;
        constexpr int tries = 6;
        std::vector<std::size_t> own;
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (scan.labels[i] == surface.label) own.push_back(i);
        }
        if (own.size() < fewest) return std::nullopt;
        // The radius around a pick that should hold nothing foreign. It shrinks on thin things: a
        // pipe of radius 0.05 gets 0.035, one of radius 0.2 gets 0.06.
        const double inside = surface.kind == Kind::plane ? 0.1 : std::min(0.06, 0.7 * surface.radius);
        std::optional<std::size_t> best;
        // Starts above any possible count, so the first try is always accepted and best is set
        // whenever the loop is reached.
        std::ptrdiff_t fewestOthers = std::numeric_limits<std::ptrdiff_t>::max();
        // Each try scans all points, so the search ends early at a point with no foreign
        // neighbours. Otherwise the least disturbed of the six wins, and the earlier one on a tie.
        for (int i = 0; i < tries && fewestOthers > 0; ++i) {
            const std::size_t point = own[random_() % own.size()];
            std::ptrdiff_t others = 0;
            for (std::size_t k = 0; k < points.size(); ++k) {
                others += scan.labels[k] != surface.label && points[k].distanceTo(points[point]) < inside;
            }
            if (others < fewestOthers) {
                fewestOthers = others;
                best = point;
            }
        }
        return best;
    }

    std::mt19937 random_;
};

/// Says what is wrong with an answer; nothing when it is right.
class Check {
public:
    // Complaints pile up in why_ and are never cleared, so each answer needs a Check of its own.
    explicit Check(const PickedRoom& room) : room_(room) {}

    std::string of(const Surface& truth, const Plane& plane, const RyGePoint3d&)
    {
        angle("tilt", room_.scan.toPlace(plane.normal), truth.axis, degree);
        // The distance of the found centre from the true plane, measured along the true normal.
        // Where the centre lies within the plane does not matter.
        length("off", truth.axis.dotProduct(room_.scan.toPlace(plane.centre) - truth.point), 0.0, 0.003);
        return why_.str();
    }
    std::string of(const Surface& truth, const Cylinder& cylinder, const RyGePoint3d& pick)
    {
        // Results come in the scan's units; dividing by the scale brings a length back to those of
        // the room.
        length("radius", cylinder.radius / room_.scan.scale, truth.radius);
        // The foot of the pick on the true axis. The axes are compared here, near the pick,
        // because a small tilt would grow into a large offset at a distant axisPoint.
        const RyGePoint3d middle = truth.point + truth.axis.dotProduct(pick - truth.point) * truth.axis;
        const RyGeVector3d axis = room_.scan.toPlace(cylinder.axis);
        const RyGeVector3d off = middle - room_.scan.toPlace(cylinder.axisPoint);
        // Taking away the part along the found axis leaves the shortest distance to it, so
        // axisPoint may lie anywhere on that axis.
        length("axis off", (off - off.dotProduct(axis) * axis).length(), 0.0, 0.05 * truth.radius);
        angle("axis", axis, truth.axis, 2.0 * degree);
        return why_.str();
    }
    std::string of(const Surface& truth, const Cone& cone, const RyGePoint3d& pick)
    {
        angle("axis", room_.scan.toPlace(cone.axis), truth.axis, 3.0 * degree);
        if (std::abs(cone.halfAngle - truth.halfAngle) > 3.0 * degree + turn())
            why_ << "half angle " << cone.halfAngle / degree << " for " << truth.halfAngle / degree << ' ';
        // An apex may slide along the axis while the angle makes up for it, so the radius at the
        // height of the pick is compared as well. With a half angle of 30 degrees and a pick 0.5
        // from the apex along the axis, it is about 0.289.
        const double radius = std::tan(cone.halfAngle) *
                              std::abs((pick - room_.scan.toPlace(cone.apex)).dotProduct(truth.axis));
        length("radius", radius,
               std::tan(truth.halfAngle) * std::abs((pick - truth.point).dotProduct(truth.axis)));
        return why_.str();
    }
    std::string of(const Surface& truth, const Sphere& sphere, const RyGePoint3d&)
    {
        length("radius", sphere.radius / room_.scan.scale, truth.radius);
        length("centre off", room_.scan.toPlace(sphere.centre).distanceTo(truth.point), 0.0,
               0.05 * truth.radius);
        return why_.str();
    }
    std::string of(const Surface& truth, const Torus& torus, const RyGePoint3d&)
    {
        length("radius", torus.minorRadius / room_.scan.scale, truth.radius);
        length("bend", torus.majorRadius / room_.scan.scale, truth.majorRadius);
        // Its pipes hold the ring at both ends: with a larger radius the centre moves away from them.
        length("centre off", room_.scan.toPlace(torus.centre).distanceTo(truth.point), 0.0,
               std::numbers::sqrt2 * 0.05 * truth.majorRadius);
        angle("axis", room_.scan.toPlace(torus.axis), truth.axis, 3.0 * degree);
        return why_.str();
    }

private:
    /// How far noise may turn a surface.
    double turn() const { return 1.5 * room_.slack; }
    // Without a limit of its own, a length may be off by five percent plus the slack: for a radius
    // of 0.2 and a slack of 0.005 that is 0.015.
    void length(const char* what, double found, double wanted) { length(what, found, wanted, 0.05 * wanted); }
    void length(const char* what, double found, double wanted, double most)
    {
        // Written as a negated comparison so that a NaN counts as wrong; with a plain > it would
        // pass.
        if (!(std::abs(found - wanted) <= most + room_.slack))
            why_ << what << ' ' << found << " for " << wanted << ' ';
    }
    void angle(const char* what, const RyGeVector3d& found, const RyGeVector3d& wanted, double most)
    {
        // An axis or a normal may point either way, hence the absolute value. Rounding can lift
        // the product of two unit vectors just above 1, where acos would give NaN.
        const double angle = std::acos(std::min(1.0, std::abs(found.dotProduct(wanted))));
        // With a slack of 0.005, turn() adds 0.0075 radians, so a limit of 1 degree becomes about
        // 1.43.
        if (!(angle <= most + turn())) why_ << what << ' ' << angle / degree << " degrees ";
    }

    const PickedRoom& room_;
    std::ostringstream why_;
};

/// Judges one answer for each surface of a kind.
template <class Result, class Operation>
void JudgePicks(PickedRoom& room, Kind kind, const Operation& operation, Judgement& judgement)
{
    // The operation gets the pick in the scan's coordinates, the check the same point in the
    // room's.
    for (const auto& [surface, point] : room.picks) {
        if (surface->kind != kind) continue;
        Result result;
        const ErrorCode code = operation(room.scan.points[point], result);
        // An empty text means right. The result is looked at only after a success.
        const std::string why =
            code == ErrorCode::Success ? Check(room).of(*surface, result, room.points[point]) : "failed";
        judgement.right(why.empty(), std::string(surface->name) + ": " + why);
    }
}

// Judges operations that get no pick but just the cut-out points of one surface. The pick still
// matters to the check, which compares cylinders and cones near it.
template <class Result, class Operation>
void JudgeCuts(PickedRoom& room, Kind kind, const Operation& operation, Judgement& judgement)
{
    for (const auto& [surface, point] : room.picks) {
        if (surface->kind != kind) continue;
        TestData cut(room.cutOut(*surface));
        Result result;
        const ErrorCode code = operation(cut.handle, result);
        const std::string why =
            code == ErrorCode::Success ? Check(room).of(*surface, result, room.points[point]) : "failed";
        judgement.right(why.empty(), std::string(surface->name) + ": " + why);
    }
}

// Result must be named by the caller, since it cannot be deduced from a generic Operation.
template <class Result, class Operation>
AccuracyTable::Row<PickedRoom> PropagateRow(const char* name, Kind kind, Operation operation)
{
    // The row is run after this function has returned, so it holds its arguments by value. The
    // inner lambda lives only during the call and may refer to them.
    return {name, [=](PickedRoom& room, Judgement& judgement) {
                const auto propagate = [&](const Point3d& pick, Result& result) {
                    return operation(room.data.handle, pick, QuadricOption(), result);
                };
                JudgePicks<Result>(room, kind, propagate, judgement);
            }};
}

// Taking a plain function pointer lets Result and Option be deduced from its signature, so callers
// name neither.
template <class Result, class Option>
AccuracyTable::Row<PickedRoom> ExtractRow(const char* name, Kind kind,
                                          ErrorCode (*operation)(PCDataHandle&, const Option&, Result&,
                                                                 IProgressCallback*))
{
    return {name, [=](PickedRoom& room, Judgement& judgement) {
                const auto extract = [&](PCDataHandle& data, Result& result) {
                    return operation(data, Option(), result, nullptr);
                };
                JudgeCuts<Result>(room, kind, extract, judgement);
            }};
}

// Drops the progress callback, so that these functions fit the four arguments that PropagateRow
// passes.
template <class Result>
auto WithoutCallback(ErrorCode (*operation)(PCDataHandle&, Point3d, const QuadricOption&, Result&,
                                            IProgressCallback*))
{
    return [=](PCDataHandle& data, const Point3d& pick, const QuadricOption& option, Result& result) {
        return operation(data, pick, option, result, nullptr);
    };
}

// PropagatePlane takes one argument more than its siblings, so WithoutCallback does not fit it.
ErrorCode PickPlane(PCDataHandle& data, const Point3d& pick, const QuadricOption& option, Plane& result)
{
    return PropagatePlane(data, pick, option, {}, result, nullptr);
}

/// A pipe or an elbow is no plane.
void JudgeCurved(PickedRoom& room, Judgement& judgement)
{
    for (const auto& [surface, point] : room.picks) {
        const std::string name = surface->name;
        if (name != "pipe" && name != "elbow") continue;
        Plane plane;
        const ErrorCode code = PickPlane(room.data.handle, room.scan.points[point], {}, plane);
        // Only the code Failed is right here; a success or any other error counts against the
        // operation.
        judgement.right(code == ErrorCode::Failed, name + " is a plane");
    }
}

/// Hosts ask for each kind to learn what is there. Nothing but an elbow is two, a cylinder as well.
void JudgeOtherKinds(PickedRoom& room, Judgement& judgement)
{
    for (const auto& [surface, point] : room.picks) {
        // The result is taken by value and serves to select the type; its content is not judged.
        const auto judge = [&, surface = surface, point = point](Kind kind, const char* name, auto operation,
                                                                 auto result) {
            // Returning without a judgement leaves the pair out of the score. The exception is
            // one-sided: an elbow may pass as a cylinder, but a pipe must not pass as a torus.
            if (kind == surface->kind || (kind == Kind::cylinder && surface->kind == Kind::torus)) return;
            const ErrorCode code =
                operation(room.data.handle, room.scan.points[point], QuadricOption(), result, nullptr);
            judgement.right(code == ErrorCode::Failed, std::string(surface->name) + " is a " + name);
        };
        judge(Kind::cylinder, "cylinder", PropagateCylinder, Cylinder());
        judge(Kind::cone, "cone", PropagateCone, Cone());
        judge(Kind::sphere, "ball", PropagateSphere, Sphere());
        judge(Kind::torus, "ring", PropagateTorus, Torus());
    }
}

/// Which ways the surface may be said to bend at a point.
std::vector<PrimitiveSurfaceType> BendsAt(const Surface& surface, const RyGePoint3d& p)
{
    // Cylinders and cones both end in the default, as each bends in one direction only.
    switch (surface.kind) {
        case Kind::plane:
            return {PrimitiveSurfaceType::Flat};
        case Kind::sphere:
            return {PrimitiveSurfaceType::Dome};
        case Kind::torus:
            break;
        default:
            return {PrimitiveSurfaceType::Cylindrical};
    }
    // Outside an elbow is a dome and inside a saddle; between them it bends in one direction only.
    constexpr double between = 0.3;
    const RyGeVector3d v = p - surface.point;
    // The distance from the ring's axis, less that of the pipe's centre line. For a major radius
    // of 0.3 and a pipe of 0.1, a point 0.38 from the axis gives 0.08, above 0.03, and is a dome;
    // 0.25 gives a saddle; at 0.31 all three answers are accepted.
    const double outwards = (v - v.dotProduct(surface.axis) * surface.axis).length() - surface.majorRadius;
    if (outwards > between * surface.radius) return {PrimitiveSurfaceType::Dome};
    if (outwards < -between * surface.radius) return {PrimitiveSurfaceType::Saddle};
    return {PrimitiveSurfaceType::Dome, PrimitiveSurfaceType::Saddle, PrimitiveSurfaceType::Cylindrical};
}

void JudgeBends(PickedRoom& room, Judgement& judgement)
{
    // People mean a patch about as wide as a hand, or as the thing that they pick; it must hold some points.
    constexpr double hand = 0.1, spacings = 4.0, patchOfRadius = 10.0;
    // Indexed by the value of the type, so the order must follow that of the enumerators.
    static constexpr std::array names = {"unknown", "flat", "dome", "cylindrical", "saddle"};
    const double spacing = room.data.handle.getDensity(1000, 5) / room.scan.scale;
    for (const auto& [surface, point] : room.picks) {
        // A plane has no radius to limit the patch, so it gets the full hand.
        const double wanted = surface->kind == Kind::plane ? hand : std::min(hand, surface->radius);
        // The patch is worked out in room units and scaled back for the call. A pipe of radius
        // 0.05 with points 0.02 apart needs 0.08 to hold four spacings, so 0.008 times the scale
        // is passed; with points 0.005 apart its own 0.05 decides.
        const double radius = room.scan.scale * std::max(wanted, spacings * spacing) / patchOfRadius;
        PrimitiveSurfaceType type{};
        QuadricShapeExtract(room.data.handle, room.scan.points[point], radius, {}, type, nullptr, nullptr);
        const std::vector<PrimitiveSurfaceType> right = BendsAt(*surface, room.points[point]);
        judgement.right(std::ranges::find(right, type) != right.end(),
                        std::string(surface->name) + " is " + names[static_cast<std::size_t>(type)]);
    }
}

}  // namespace

void AddShapeRows(AccuracyTable& table)
{
    const std::vector indoors = {ScanKind::oneTripod,     ScanKind::severalTripods, ScanKind::thinnedTo1,
                                 ScanKind::thinnedTo2,    ScanKind::thinnedTo5,     ScanKind::inLines,
                                 ScanKind::handHeld,      ScanKind::depthCamera,    ScanKind::mixedPixels,
                                 ScanKind::mapWithMisses, ScanKind::millimetres};
    table.add<PickedRoom>(
        indoors,
        {PropagateRow<Plane>("PropagatePlane", Kind::plane, PickPlane),
         {"PropagatePlane on pipes", JudgeCurved},
         PropagateRow<Cylinder>("PropagateCylinder", Kind::cylinder, WithoutCallback(PropagateCylinder)),
         PropagateRow<Cone>("PropagateCone", Kind::cone, WithoutCallback(PropagateCone)),
         PropagateRow<Sphere>("PropagateSphere", Kind::sphere, WithoutCallback(PropagateSphere)),
         PropagateRow<Torus>("PropagateTorus", Kind::torus, WithoutCallback(PropagateTorus)),
         {"Propagate…, other kinds", JudgeOtherKinds},
         {"QuadricShapeExtract", JudgeBends},
         ExtractRow("ExtractPlane", Kind::plane, ExtractPlane),
         ExtractRow("ExtractCylinder", Kind::cylinder, ExtractCylinder),
         ExtractRow("ExtractCylinder_Multiple", Kind::cylinder, ExtractCylinder_Multiple),
         ExtractRow("ExtractCone", Kind::cone, ExtractCone),
         ExtractRow("ExtractSphere", Kind::sphere, ExtractSphere),
         ExtractRow("ExtractTorus", Kind::torus, ExtractTorus)});
}
