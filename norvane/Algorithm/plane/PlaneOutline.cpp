/*
 * Gives planes their rims. Modes 0 to 2 go straight to `ExtractPlaneBoundary`; 3 and 4 pick rim
 * points, drop those beside known edges, seek straight sides in the rest and join them with the
 * edges into a chain or a rectangle. That happens in the 2D coordinates of one frame, through
 * which the result is lifted back. The edges must be in the plane beforehand to count.
 */
#include "norvane/Algorithm/plane/PlaneOutline.h"

#include <algorithm>

#include "norvane/Algorithm/plane/BoundarySegments.h"
#include "norvane/Algorithm/plane/GridOutlinePoints.h"
#include "norvane/Algorithm/plane/OutlineRectangle.h"
#include "norvane/Algorithm/plane/OutlineRegularizer.h"
#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

using Segments = std::vector<RyGeSegment2d>;

// An end that lies a little off the plane loses that offset here, so the outline later lies in the
// plane even where the edge did not.
Segments ProjectEdges(const std::vector<LineInterval>& edges, const PlaneFrame& frame)
{
    Segments projected;
    for (const LineInterval& edge : edges)
        projected.emplace_back(frame.project(edge.start), frame.project(edge.end));
    return projected;
}

/// The points along the straight sides. A side at 45 degrees to the cells that are searched leaves no trace
/// in them; cells turned by as much see it best.
std::vector<RyGePoint3d> FindRim(const std::vector<RyGePoint3d>& points, const PlaneFrame& frame,
                                 double spacing)
{
    constexpr double cellFactor = 4.0;
    const PlaneFrame turned = frame.diagonal();
    std::vector<RyGePoint2d> rim = GridOutlinePoints(frame.project(points), spacing, cellFactor);
    std::vector<RyGePoint2d> rimInTurned = GridOutlinePoints(turned.project(points), spacing, cellFactor);
    // The frame that yields more points wins, and the upright one on a tie: 40 against 55 takes
    // the turned cells. Each result is lifted by its own frame, so callers needn't know which one
    // it was.
    return rim.size() >= rimInTurned.size() ? frame.lift(rim) : turned.lift(rimInTurned);
}

/// The edges tell where the rim is better than the points beside them.
void RemovePointsNearSegments(const Segments& segments, double distance, std::vector<RyGePoint2d>& points)
{
    std::erase_if(points, [&](const RyGePoint2d& p) {
        return std::ranges::any_of(segments, [&](const RyGeSegment2d& segment) {
            return segment.distanceToPoint({p.x, p.y, 0.0}) < distance;
        });
    });
}

Segments FindSides(const std::vector<RyGePoint2d>& rim, double spacing)
{
    BoundarySegmentOption option;
    option.spacing = spacing;
    option.pointsOfLine = PointsOfLine::alongLine;
    option.minInliers = 10;
    option.neighbourCount = 10;
    return ExtractBoundarySegments(rim, option);
}

/// The rectangle around the rim and the edges, which have no points of the rim beside them.
Segments RectangleAround(std::vector<RyGePoint2d> rim, const Segments& edges, const Segments& sides)
{
    // Both ends are enough: a rectangle that holds them holds the whole edge between them.
    for (const RyGeSegment2d& edge : edges)
        rim.insert(rim.end(), {edge.startPoint(), edge.endPoint()});
    return OutlineToOrientedRectangle(rim, sides);
}

// Reads `plane.frame`, which must be set before. Each side gives one entry in 3D to the outline
// and one in 2D to the curves, at the same index.
void SetOutline(PlaneInfo& plane, const Segments& sides)
{
    plane.outline.clear();
    plane.curves.clear();
    for (const RyGeSegment2d& side : sides) {
        const RyGePoint2d start = side.startPoint(), end = side.endPoint();
        plane.outline.push_back({plane.frame->lift(start), plane.frame->lift(end), 0.0, 1.0, {}, {}});
        plane.curves.push_back(std::make_unique<LinePrimitive>(start, end));
    }
}

void ExtractLineOutline(PlaneInfo& plane, double spacing, bool asRectangle)
{
    constexpr double edgeFactor = 5.0, angleTolerance = 5.0;
    const PlaneFrame frame(plane.centre, plane.normal);
    plane.frame = frame;
    plane.boundaryPoints = FindRim(plane.points, frame, spacing);

    const Segments edges = ProjectEdges(plane.edges, frame);
    std::vector<RyGePoint2d> rim = frame.project(plane.boundaryPoints);
    // Thins out only this copy; `boundaryPoints` keeps the whole rim. With a spacing of 0.02,
    // points less than 0.1 from an edge go.
    RemovePointsNearSegments(edges, edgeFactor * spacing, rim);
    Segments sides = edges;
    std::ranges::move(FindSides(rim, spacing), std::back_inserter(sides));
    if (sides.size() > 1) {
        // The rectangle is also what remains when no chain comes about, so mode 4 may end in one.
        const bool isChain =
            !asRectangle && RegularizeOutline(sides, spacing, angleTolerance, DummyProgress::instance()) ==
                                ErrorCode::Success;
        if (!isChain) sides = RectangleAround(std::move(rim), edges, sides);
    }
    SetOutline(plane, sides);
}

}  // namespace

ErrorCode ExtractPlaneBoundaryByMethod(PlaneInfo& plane, double spacing, int mode)
{
    constexpr int rectangle = 3, chain = 4;
    switch (mode) {
        case 0:
            return ExtractPlaneBoundary(plane, BoundaryMethod::Grid);
        case 1:
            return ExtractPlaneBoundary(plane, BoundaryMethod::ConvexHull);
        case 2:
            return ExtractPlaneBoundary(plane, BoundaryMethod::ConcaveHull);
        case rectangle:
        case chain:
            ExtractLineOutline(plane, spacing, mode == rectangle);
            return ErrorCode::Success;
        default:
            return ErrorCode::Failed;
    }
}

ErrorCode ExtractPlaneBoundaries(std::vector<PlaneInfo>& planes, double spacing, int mode, Progress& progress)
{
    ProgressTicker ticker(progress, planes.size());
    // One success is enough and later failures don't undo it. Without planes the result stays
    // `Failed`.
    ErrorCode result = ErrorCode::Failed;
    for (std::size_t i = 0; i < planes.size(); ++i) {
        // Planes before this one keep their new rims on cancelling.
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        if (ExtractPlaneBoundaryByMethod(planes[i], spacing, mode) == ErrorCode::Success)
            result = ErrorCode::Success;
    }
    return result;
}

}  // namespace Norvane::Ko
