/*
 * Builds the straight outline of a plane in the 2D coordinates of its frame. Boundary points close
 * to known edges are dropped and sides are fitted to the others; edges and sides together are then
 * made into a chain. The rectangle around them takes its place if that fails or the chain holds
 * too little of the plane. The result goes back into the plane as 3D intervals and 2D lines.
 */
#include "norvane/Algorithm/plane/StraightOutline.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/plane/BoundarySegments.h"
#include "norvane/Algorithm/plane/GridOutlinePoints.h"
#include "norvane/Algorithm/plane/OutlineRectangle.h"
#include "norvane/Algorithm/plane/OutlineRegularizer.h"
#include "norvane/Algorithm/plane/PolygonRim.h"
#include "norvane/core/grids/CellRaster.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

using Segments = std::vector<RyGeSegment2d>;

Segments ProjectEdges(const std::vector<LineInterval>& edges, const PlaneFrame& frame)
{
    Segments projected;
    for (const LineInterval& edge : edges)
        projected.emplace_back(frame.project(edge.start), frame.project(edge.end));
    return projected;
}

/// The points along the straight sides.
std::vector<RyGePoint3d> FindRim(const std::vector<RyGePoint3d>& points, const PlaneFrame& frame,
                                 double spacing)
{
    constexpr double cellFactor = 4.0;
    return RimInBetterGrid(points, frame, [&](std::vector<RyGePoint2d> projected) {
        return GridOutlinePoints(std::move(projected), spacing, cellFactor);
    });
}

/// The edges tell where the rim is better than the points beside them.
void RemovePointsNearSegments(const Segments& segments, double distance, std::vector<RyGePoint2d>& points)
{
    // Without segments, all points stay.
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

// Needs at least one side. The end of the last side comes first, so that an open chain counts with
// both its ends; in a closed one it coincides with the first start and adds no area.
double AreaWithin(const Segments& sides)
{
    std::vector<RyGePoint2d> corners = {sides.back().endPoint()};
    for (const RyGeSegment2d& side : sides)
        corners.push_back(side.startPoint());
    return detail::AreaWithin(corners);
}

/// Whether a chain holds most of the plane's area, or is nearer to it than the rectangle. Where a side is
/// missing, it may turn back to a piece that it has just passed.
bool GoesAround(const Segments& chain, const Segments& rectangle, std::vector<RyGePoint2d> points,
                double spacing)
{
    constexpr double smallestShare = 0.7, pointsPerCell = 16.0, widestCell = 50.0;  // in spacings
    // The sum isn't finite as soon as one coordinate isn't, so one test covers both.
    std::erase_if(points, [](const RyGePoint2d& p) { return !std::isfinite(p.x + p.y); });
    const double held = AreaWithin(chain), most = AreaWithin(rectangle);
    // Sized for about 16 points per cell if they filled the rectangle: 1600 points on an area of
    // 100 give cells of side 1.
    const double cellSize =
        std::min(widestCell * spacing, std::sqrt(pointsPerCell * most / static_cast<double>(points.size())));
    // A rectangle without area gives size 0, with which no raster can be laid, so the chain is
    // kept. The negation also catches NaN.
    if (!(cellSize > 0.0)) return true;
    const CellRaster raster(points, cellSize, 1);
    // Points fill half of the cells along the rim.
    const std::vector<char> isOuter = raster.outerCells();
    // An estimate of the area that the points cover: if 36 of 100 occupied cells are outer ones,
    // 82 count.
    double cells = 0.0;
    for (int i = 0; i < raster.cellCount(); ++i)
        cells += raster.isOccupied(i) ? 1.0 - 0.5 * isOuter[i] : 0.0;
    const double area = cells * raster.cellSize() * raster.cellSize();
    // The second test compares ratios, held / area with area / most. For an area of 10, a chain of
    // 6 fails the first test but wins against a rectangle of 20, as 120 >= 100; against one of 15
    // it loses, as 90 < 100.
    return held >= smallestShare * area || held * most >= area * area;
}

/// The rectangle around the rim and the edges, which have no points of the rim beside them.
Segments RectangleAround(std::vector<RyGePoint2d> rim, const Segments& edges, const Segments& sides)
{
    for (const RyGeSegment2d& edge : edges)
        rim.insert(rim.end(), {edge.startPoint(), edge.endPoint()});
    return OutlineToOrientedRectangle(rim, sides);
}

// The frame of the plane must be set before. Outline and curves get one entry per side, in the
// same order.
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

}  // namespace

void ExtractStraightOutline(PlaneInfo& plane, double spacing, bool asRectangle)
{
    constexpr double edgeFactor = 5.0, angleTolerance = 5.0;
    const PlaneFrame frame(plane.centre, plane.normal);
    plane.frame = frame;
    plane.boundaryPoints = FindRim(plane.points, frame, spacing);

    const Segments edges = ProjectEdges(plane.edges, frame);
    std::vector<RyGePoint2d> rim = frame.project(plane.boundaryPoints);
    RemovePointsNearSegments(edges, edgeFactor * spacing, rim);
    Segments sides = edges;
    std::ranges::move(FindSides(rim, spacing), std::back_inserter(sides));
    // A single side stays as it is, and without sides the outline becomes empty.
    if (sides.size() > 1) {
        // Must come before the chain is made, which changes `sides` in place. `rim` is used up
        // here.
        Segments rectangle = RectangleAround(std::move(rim), edges, sides);
        // When a rectangle is wanted, the chain isn't even tried.
        const bool isChain =
            !asRectangle && RegularizeOutline(sides, spacing, angleTolerance, DummyProgress::instance()) ==
                                ErrorCode::Success;
        if (!isChain || !GoesAround(sides, rectangle, frame.project(plane.points), spacing))
            sides = std::move(rectangle);
    }
    SetOutline(plane, sides);
}

}  // namespace Norvane::Ko
