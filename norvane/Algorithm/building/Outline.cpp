#include <algorithm>
#include <iterator>

#include "norvane/Algorithm/building/LevelledCloud.h"
#include "norvane/Algorithm/building/OutlineGridPoints.h"
#include "norvane/Algorithm/plane/BoundarySegments.h"
#include "norvane/Algorithm/plane/BoundaryTrace.h"
#include "norvane/Algorithm/plane/OutlineRegularizer.h"
#include "norvane/Algorithm/plane/PolygonRim.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/PlanSpacing.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

struct Outline {
    /// With its origin at the height of the lowest point.
    PlaneFrame frame;
    std::vector<RyGePoint2d> boundary, polygon;
    /// Whether the polygon goes around everything, and not only around a shed beside the building.
    bool isPolygonWhole = false;
    std::vector<RyGeSegment2d> sides;
};

/// The cloud as seen from above, without stray points.
std::vector<RyGePoint2d> ProjectCloudTo2d(const LevelledCloud& cloud)
{
    std::vector<RyGePoint2d> projected;
    projected.reserve(cloud.data->size());
    for (const Point3d& p : cloud.data->getPoints()) {
        if (cloud.box.contains(ToRyGePoint3d(p))) projected.push_back({p.x, p.y});
    }
    return projected;
}

/// Whether enough of all boundary points make a polygon, or lie near it.
bool AreEnough(const std::vector<RyGePoint2d>& some, const std::vector<RyGePoint2d>& all)
{
    return static_cast<double>(some.size()) >= 0.05 * static_cast<double>(all.size());
}

/// Whether the polygon only runs along walls and back: it is no wider than `width` on average.
bool IsBand(const std::vector<RyGePoint2d>& polygon, double width)
{
    double around = polygon.back().distanceTo(polygon.front());
    for (std::size_t i = 1; i < polygon.size(); ++i)
        around += polygon[i - 1].distanceTo(polygon[i]);
    return AreaWithin(polygon) < 0.5 * around * width;
}

/// The closest polygon around the points; empty when there is none. With few neighbours, it turns back where
/// a piece of wall is missing.
std::vector<RyGePoint2d> TracePolygon(const std::vector<RyGePoint2d>& points, double cellSize)
{
    constexpr std::size_t fewestPoints = 4;
    if (points.size() < fewestPoints) return {};
    std::vector<RyGePoint2d> polygon, band;
    for (const std::size_t neighbours : {5, 10, 15, 20, 25}) {
        if (!TraceBoundaryPolygon(points, neighbours, polygon) || !AreEnough(polygon, points)) continue;
        if (!IsBand(polygon, cellSize)) return polygon;
        if (band.empty()) band = polygon;
    }
    return band;
}

double DistanceFromEdge(const RyGePoint2d& p, const RyGePoint2d& start, const RyGePoint2d& end)
{
    const RyGeVector2d edge = end - start;
    const double length = edge.length();
    if (!(length > 0.0)) return p.distanceTo(start);
    const double place = (p - start).dotProduct(edge) / (length * length);
    return p.distanceTo(start + std::clamp(place, 0.0, 1.0) * edge);
}

/// All points within `radius` of `centre`, and some more.
void FindAround(const KNNProducer& index, const RyGePoint2d& centre, double radius,
                std::vector<Neighbour>& found)
{
    constexpr std::size_t usually = 16, growth = 4;
    for (std::size_t count = usually;; count *= growth) {
        index.findNearest({centre.x, centre.y, 0.0}, count, found);
        if (found.size() < count || found.back().squaredDistance > radius * radius) return;
    }
}

/// Edge by edge of the polygon, the points near it.
std::vector<RyGePoint2d> PointsNearPolygon(const std::vector<RyGePoint2d>& points,
                                           const std::vector<RyGePoint2d>& polygon, double distance)
{
    const KNNProducer index(&points);
    std::vector<char> isTaken(points.size());
    std::vector<Neighbour> around;
    std::vector<RyGePoint2d> near;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const RyGePoint2d &start = polygon[i], &end = polygon[(i + 1) % polygon.size()];
        const RyGeVector2d half = 0.5 * (end - start);
        FindAround(index, start + half, half.length() + distance, around);
        std::ranges::sort(around, {}, &Neighbour::index);
        for (const Neighbour& neighbour : around) {
            const RyGePoint2d& p = points[neighbour.index];
            if (isTaken[neighbour.index] != 0 || !(DistanceFromEdge(p, start, end) < distance)) continue;
            isTaken[neighbour.index] = 1;
            near.push_back(p);
        }
    }
    return near;
}

/// Finds boundary points and a polygon through them. When larger cells don't help either, the polygon stays
/// empty.
ErrorCode TraceBuildingOutline(const std::vector<RyGePoint2d>& points, double spacing, Outline& outline,
                               Progress& progress)
{
    constexpr double largestDistance = 2.0;  // spacings
    outline.isPolygonWhole = false;
    for (const double cellSizeInSpacings : {6.0, 8.0, 10.0, 12.0}) {
        outline.boundary.clear();
        Progress stage(progress, 0.25);
        const double cellSize = cellSizeInSpacings * spacing;
        const ErrorCode code = BuildingOutlineGridPoints(points, spacing, cellSize, outline.boundary, stage);
        if (code != ErrorCode::Success) return code;
        outline.polygon = TracePolygon(outline.boundary, cellSize);
        if (outline.polygon.empty()) continue;
        std::vector<RyGePoint2d> near =
            PointsNearPolygon(outline.boundary, outline.polygon, largestDistance * spacing);
        outline.isPolygonWhole = 2 * near.size() > outline.boundary.size();
        if (AreEnough(near, outline.boundary)) outline.boundary = std::move(near);
        break;
    }
    return ErrorCode::Success;
}

/// With a larger one, there would be too few boundary points to make out the sides of a rectangle: each cell
/// gives one.
double LargestSpacing(const std::vector<RyGePoint2d>& plan)
{
    constexpr double fewestSpacings = 80.0;
    const auto [left, right] = std::ranges::minmax(plan, {}, &RyGePoint2d::x);
    const auto [bottom, top] = std::ranges::minmax(plan, {}, &RyGePoint2d::y);
    return std::min(right.x - left.x, top.y - bottom.y) / fewestSpacings;
}

/// How far a side may stray from the boundary.
constexpr double widthOfSide = 6.0;  // spacings

/// Finds straight sides that go on over gaps of up to `widestGap` spacings between boundary points.
ErrorCode FindSides(double spacing, double widestGap, double angleTolerance, Outline& outline,
                    Progress& progress)
{
    constexpr std::size_t fewestSides = 4;
    constexpr double betweenPoints = 3.0;
    const BoundarySegmentOption option = {.spacing = betweenPoints * spacing,
                                          .pointsOfLine = PointsOfLine::connected,
                                          .widthFactor = widthOfSide / betweenPoints,
                                          .minInliers = 5,
                                          .neighbourCount = 5,
                                          .widestGap = widestGap / betweenPoints};
    outline.sides = ExtractBoundarySegments(outline.boundary, option);
    if (outline.sides.size() < fewestSides) return ErrorCode::Failed;
    // Boundary points lie so far apart that sides end well before their corner.
    return RegularizeOutline(outline.sides, 2.0 * spacing, angleTolerance, progress);
}

/// Whether the sides are a closed chain around what the polygon encloses.
bool GoAround(const std::vector<RyGeSegment2d>& sides, const std::vector<RyGePoint2d>& polygon,
              double spacing)
{
    constexpr double largestDifference = 0.1, rounding = 1e-3;
    const double gap = sides.back().endPoint().distanceTo(sides.front().startPoint());
    if (gap > rounding * spacing) return false;
    std::vector<RyGePoint2d> corners;
    std::ranges::transform(sides, std::back_inserter(corners), &RyGeSegment2d::startPoint);
    const double area = AreaWithin(polygon);
    return std::abs(AreaWithin(corners) - area) <= largestDifference * area;
}

/// Finds the sides, and sees to it that they go around a polygon that does.
ErrorCode FindClosedSides(double spacing, double angleTolerance, Outline& outline, Progress& progress)
{
    constexpr double overBushes = 90.0, overMissingPoints = 30.0;
    const ErrorCode code = FindSides(spacing, overBushes, angleTolerance, outline, progress);
    if (code != ErrorCode::Success || !outline.isPolygonWhole ||
        GoAround(outline.sides, outline.polygon, spacing))
        return code;
    // Two short sides in line may have passed for one, across the bay between them.
    if (FindSides(spacing, overMissingPoints, angleTolerance, outline, DummyProgress::instance()) ==
            ErrorCode::Success &&
        GoAround(outline.sides, outline.polygon, spacing))
        return ErrorCode::Success;
    outline.sides.clear();
    for (const auto& side : SidesOfPolygon(outline.polygon, widthOfSide * spacing))
        outline.sides.emplace_back(side->StartPoint(), side->EndPoint());
    return ErrorCode::Success;
}

ErrorCode GenerateOutlineWorker(PCDataBase& data, double spacing, const OutlineOption& option,
                                Outline& outline, Progress& progress)
{
    LevelledCloud cloud;
    Progress stage(progress, 0.2);
    ErrorCode code = RotateCloudToUp(data, ToRyGeVector3d(option.upDirection), cloud, stage);
    if (code != ErrorCode::Success) return code;
    outline.frame = cloud.frame;
    outline.frame.origin += cloud.box.minimum.z * cloud.frame.w;

    progress.createSubProgress(0.6, stage);
    const std::vector<RyGePoint2d> plan = ProjectCloudTo2d(cloud);
    code = TraceBuildingOutline(plan, spacing, outline, stage);
    if (code != ErrorCode::Success) return code;
    // Without walls, the rim lies where points are farthest apart, and the gaps between them looked like it.
    if (const PlanSpacing density(plan, spacing); density.isSparseAt(outline.boundary)) {
        constexpr double betweenRows = 1.7;
        spacing = std::max(spacing, std::min(betweenRows * density.whereSparse(), LargestSpacing(plan)));
        progress.createSubProgress(0.1, stage);
        code = TraceBuildingOutline(plan, spacing, outline, stage);
        if (code != ErrorCode::Success) return code;
    }
    progress.createSubProgress(0.2, stage);
    code = FindClosedSides(spacing, option.regularizationTolerance, outline, stage);
    if (code == ErrorCode::Success && outline.polygon.empty())
        std::ranges::transform(outline.sides, std::back_inserter(outline.polygon),
                               &RyGeSegment2d::startPoint);
    return code;
}

void WriteResult(const Outline& outline, OutlineResult& result)
{
    result.boundaryPoints = ToPoint3dVector(outline.frame.lift(outline.boundary));
    result.outlinePoints = ToPoint3dVector(outline.frame.lift(outline.polygon));
    outline.frame.writeTransform(result.toWorld);
    result.outlineCurves.clear();
    for (const RyGeSegment2d& side : outline.sides) {
        const RyGePoint2d start = side.startPoint(), end = side.endPoint();
        result.outlineCurves.push_back({CurveRecord2d::line, start.x, start.y, end.x, end.y});
    }
}

}  // namespace

ErrorCode GenerateOutline(PCDataHandle& handle, const OutlineOption& option, OutlineResult& result,
                          IProgressCallback* callback)
{
    RequestFrame frame(callback, "Generate Outline");
    PCDataBase* data = GetPCData(handle);
    const double spacing = SpacingInBuilding(data);
    if (!(spacing > 0.0)) return ErrorCode::Failed;
    Outline outline;
    const ErrorCode code = GenerateOutlineWorker(*data, spacing, option, outline, frame.progress());
    if (code == ErrorCode::Success) WriteResult(outline, result);
    return code;
}

}  // namespace Norvane::Ko
