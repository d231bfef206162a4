#include <algorithm>
#include <limits>
#include <numbers>
#include <numeric>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricSurfacePropagate.h"
#include "norvane/Algorithm/PrimitiveShape/ShapeResults.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Whether the very point of the scan that was picked lies on the surface. A stray point next to a wall isn't
/// part of the wall, although the search starts from its neighbours.
bool HoldsPick(PCDataBase& data, const Point3d& pick, const Primitive& surface, double distance)
{
    std::vector<std::size_t> nearest;
    data.getKNN(pick, nearest, true);
    return !nearest.empty() && DistanceFrom(surface, ToRyGePoint3d(data.pointAt(nearest.front()))) < distance;
}

/// Whether the surface bends, for sure and as walls don't. A strip of any pipe, and a patch of any ball, lies
/// near enough to a plane.
bool IsBent(const SurfaceRegion& region)
{
    // Uneven walls turn by a few degrees, and a strip of an 8 inch pipe 2 mm high by more than 20.
    constexpr double leastTurn = 20.0 * std::numbers::pi / 180.0;
    // Noise alone looks so much better, with three more numbers, once in a thousand times.
    constexpr double byChance = 6.0;
    const auto bending = BendingOf(region);
    return bending && bending->turn > leastTurn && bending->significance > byChance;
}

/// Whether the region turns by so little of a ball or cylinder that it is a wall. Without noise, a few points
/// of the next wall make it fit a huge one.
bool IsAllButFlat(double radius, const SurfaceRegion& region)
{
    constexpr double leastTurn = 0.003;
    const RyGePoint3d& first = region.points.front();
    return std::ranges::all_of(
        region.points, [&](const RyGePoint3d& p) { return p.distanceTo(first) < leastTurn * radius; });
}

// A kind that is told by fewer numbers is the right one unless another fits better by more than chance.
constexpr double byMoreThanChance = 1.05, aboutAsWell = 0.98;

/// Patches of anything round fit balls.
bool IsBall(const SpherePrimitive& sphere, const SurfaceRegion& region)
{
    CylinderPrimitive cylinder;
    ConePrimitive cone;
    TorusPrimitive torus;
    return !FitsBetter(cylinder, sphere, region, byMoreThanChance) &&
           !FitsBetter(cone, sphere, region, byMoreThanChance) && !FitsBetter(torus, sphere, region);
}

/// Masts and chimneys, which narrow a little, are cylinders as well as cones, and pipes that sag are no
/// rings.
bool IsPipe(const CylinderPrimitive& cylinder, const SurfaceRegion& region)
{
    constexpr double widestOfMasts = 5.0 * std::numbers::pi / 180.0;
    SpherePrimitive sphere;
    ConePrimitive cone;
    return !FitsBetter(sphere, cylinder, region, byMoreThanChance) &&
           !(FitsBetter(cone, cylinder, region, byMoreThanChance) && cone.shape.halfAngle > widestOfMasts);
}

/// A cone that fits hardly better than a cylinder or a ball is one of them.
bool IsCone(const ConePrimitive& cone, const SurfaceRegion& region)
{
    CylinderPrimitive cylinder;
    SpherePrimitive sphere;
    TorusPrimitive torus;
    return !FitsBetter(cylinder, cone, region, aboutAsWell) &&
           !FitsBetter(sphere, cone, region, aboutAsWell) && !FitsBetter(torus, cone, region);
}

/// A ring that fits hardly better than a cylinder or a cone is one of them.
bool IsRing(const TorusPrimitive& torus, const SurfaceRegion& region)
{
    CylinderPrimitive cylinder;
    ConePrimitive cone;
    return !FitsBetter(cylinder, torus, region, aboutAsWell) && !FitsBetter(cone, torus, region, aboutAsWell);
}

/// Whether a ball fits better around the pick. Together with a strip of its tank, the round head of
/// one fits a cylinder that leans.
bool IsRoundHead(CylinderPrimitive cylinder, const SurfaceRegion& region, const RyGePoint3d& pick)
{
    constexpr std::size_t enough = 100;
    std::vector<std::size_t> order(region.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](std::size_t i) { return region.points[i].distanceTo(pick); });
    order.resize(std::min(order.size(), enough));
    SurfaceRegion around;
    for (const std::size_t i : order)
        around.append(region, i);
    SpherePrimitive sphere;
    return FitRegion(cylinder, around) && FitsBetter(sphere, cylinder, around, 1.0);
}

/// Whether a surface took only a part of what is there, so that neighbours lie off it all along a border.
bool IsPartOfMore(PCDataBase& data, const Primitive& surface, const SurfaceRegion& region)
{
    // On a pipe it is at most one neighbour in 50, and along an edge at least one in 15.
    constexpr double mostOff = 0.035;
    constexpr double nearlyAll = 3.75;  // in mean distances, which are three standard deviations
    const double mean = SumOfDistances(surface, region.points) / static_cast<double>(region.size());
    return FreePoints(data).shareOff(region, surface, nearlyAll * mean) > mostOff;
}

/// Whether a thin cylinder grew along the edge of two walls. Pipes that few lines of points show look alike,
/// but end where they are seen to end.
bool IsEdge(PCDataBase& data, const CylinderPrimitive& cylinder, const SurfaceRegion& region,
            const SurfaceRegion& start)
{
    const auto looksLikeEdge = [](const CylinderPrimitive& fitted, const SurfaceRegion& points) {
        return IsEdge(fitted, fitted.shape.axisPoint, fitted.shape.axis, points);
    };
    // From an edge it grows only a little, and that may look round.
    CylinderPrimitive first = cylinder;
    return (looksLikeEdge(cylinder, region) || (FitRegion(first, start) && looksLikeEdge(first, start))) &&
           IsPartOfMore(data, cylinder, region);
}

/// False for a wall that fits a curved surface, as any wall does when that is huge, for the edge of two
/// walls, which fits a thin one, and for what is clearly a surface of another kind.
bool IsOfItsKind(PCDataBase& data, const Primitive& surface, const QuadricSurfacePropagate& propagation,
                 const RyGePoint3d& pick)
{
    constexpr std::size_t enough = 400;
    const SurfaceRegion region = ExcerptOf(propagation.region(), enough);
    // From a pipe, a plane may have grown over what lies beside it.
    if (surface.Identifier() == Primitive::planeKind) return !IsBent(propagation.start()) && !IsBent(region);
    const bool mayBeLow = surface.Identifier() == Primitive::cylinderKind;
    const double lowest = mayBeLow ? LowestCylinder(data) : std::numeric_limits<double>::infinity();
    if (!IsClearlyCurved(surface, region, lowest)) return false;
    if (const auto* sphere = dynamic_cast<const SpherePrimitive*>(&surface))
        return !IsAllButFlat(sphere->shape.radius, region) && IsBall(*sphere, region);
    if (const auto* cylinder = dynamic_cast<const CylinderPrimitive*>(&surface)) {
        // A short piece of the rings that scanners draw on a ceiling fits a strip of one.
        const bool isLarge = propagation.region().size() > enough;
        // Noise alone, about a flat surface, looks like a thin one.
        return cylinder->shape.radius >= ReachOfNoise(data) &&
               !IsAllButFlat(cylinder->shape.radius, region) &&
               (isLarge || LiesAround(*cylinder, region.points, leastTurnOfCylinder)) &&
               IsPipe(*cylinder, region) && !IsRoundHead(*cylinder, region, pick) &&
               !IsEdge(data, *cylinder, region, propagation.start());
    }
    if (const auto* cone = dynamic_cast<const ConePrimitive*>(&surface))
        return IsCone(*cone, region) && !IsEdge(*cone, cone->shape.apex, cone->shape.axis, region);
    const auto* torus = dynamic_cast<const TorusPrimitive*>(&surface);
    return torus == nullptr || IsRing(*torus, region);
}

/// Fits `surface` to what lies on one surface of its kind with the point of the scan nearest to `seed`.
ErrorCode PropagateSurface(RequestFrame& frame, PCDataHandle& handle, const Point3d& seed,
                           const QuadricOption& option, Primitive& surface)
{
    // No surface depends on the sides of the normals, which take longer to agree upon than a surface to grow.
    PCDataBase* data = frame.prepare(handle, 0.4);
    if (data == nullptr) return ErrorCode::Failed;
    const std::size_t nearest = data->getNearestPointIndex(seed);
    if (nearest >= data->size()) return ErrorCode::Failed;

    const float tolerance = DistanceTolerance(*data, option);
    const auto minSupport = static_cast<std::size_t>(option.minSupport);
    QuadricSurfacePropagate propagation(
        {&surface, {tolerance, option.normalThreshold, minSupport, option.computeExtent}, minSupport});
    Progress growth(frame.progress(), 0.45);
    std::unique_ptr<PrimitiveShape> shape;
    const ErrorCode code = propagation.Propagate(data, nearest, shape, growth);
    const bool isFound = code == ErrorCode::Success && HoldsPick(*data, seed, surface, tolerance) &&
                         IsOfItsKind(*data, surface, propagation, ToRyGePoint3d(data->pointAt(nearest)));
    return isFound ? ErrorCode::Success : ErrorCode::Failed;
}

template <class Surface, class Result>
ErrorCode Propagate(const char* stage, PCDataHandle& data, const Point3d& seed, const QuadricOption& option,
                    Surface surface, Result& result, IProgressCallback* callback)
{
    RequestFrame frame(callback, stage);
    const ErrorCode code = PropagateSurface(frame, data, seed, option, surface);
    if (code == ErrorCode::Success) result = ToResult(surface.shape);
    return code;
}

}  // namespace

ErrorCode PropagateCylinder(PCDataHandle& data, Point3d seed, const QuadricOption& option, Cylinder& result,
                            IProgressCallback* callback)
{
    return Propagate("Cylinder propagating", data, seed, option, CylinderPrimitive(), result, callback);
}

ErrorCode PropagateCone(PCDataHandle& data, Point3d seed, const QuadricOption& option, Cone& result,
                        IProgressCallback* callback)
{
    return Propagate("Cone propagating", data, seed, option, ConePrimitive(), result, callback);
}

ErrorCode PropagateSphere(PCDataHandle& data, Point3d seed, const QuadricOption& option, Sphere& result,
                          IProgressCallback* callback)
{
    return Propagate("Sphere propagating", data, seed, option, SpherePrimitive(), result, callback);
}

ErrorCode PropagateTorus(PCDataHandle& data, Point3d seed, const QuadricOption& option, Torus& result,
                         IProgressCallback* callback)
{
    return Propagate("Torus propagating", data, seed, option, TorusPrimitive(), result, callback);
}

ErrorCode PropagatePlane(PCDataHandle& data, Point3d seed, const QuadricOption& option,
                         const PlaneOption& planeOption, Plane& result, IProgressCallback* callback)
{
    // Hosts number the hulls the other way round here.
    BoundaryMethod rim = BoundaryMethod::Grid;
    if (planeOption.boundaryMethod == BoundaryMethod::ConcaveHull) rim = BoundaryMethod::ConvexHull;
    if (planeOption.boundaryMethod == BoundaryMethod::ConvexHull) rim = BoundaryMethod::ConcaveHull;
    return Propagate("Plane propagating", data, seed, option, PlanePrimitive(rim), result, callback);
}

}  // namespace Norvane::Ko
