#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/building/ClosedGaps.h"
#include "norvane/Algorithm/building/FacadeOpenings.h"
#include "norvane/Algorithm/building/Panes.h"
#include "norvane/Algorithm/building/PlanarPatch.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Makes the normal of a nearly upright or level surface exactly that.
RyGeVector3d SnappedNormal(RyGeVector3d normal)
{
    constexpr double nearlyUpright = 0.08, nearlyLevel = 0.996;
    const double slope = std::abs(normal.z);
    if (slope > nearlyLevel) return {0, 0, 1};
    if (slope < nearlyUpright) normal.z = 0.0;
    return normal.normalized();
}

/// The first axis is level. The second one points up, or along +Y on a level surface.
PlaneFrame FrameOfFacade(const RyGePoint3d& origin, const RyGeVector3d& normal)
{
    PlaneFrame frame;
    frame.origin = origin;
    frame.w = normal;
    const bool isLevel = normal.z == 1.0;
    frame.u = normal.crossProduct(isLevel ? RyGeVector3d{0, 1, 0} : RyGeVector3d{0, 0, 1}).normalized();
    frame.v = frame.u.crossProduct(normal).normalized();
    return frame;
}

struct Facade {
    PlaneFrame frame;
    PlanarCells cells;
    /// Around the wall and its openings.
    std::vector<RyGePoint2d> rim;
    FacadeLines lines;
    std::vector<FacadeOpening> openings;
};

/// Searches the wall in square cells, where gaps up to `widestGap` between the points are no openings.
ErrorCode SearchInCells(const std::vector<RyGePoint2d>& points, double cellSize, double widestGap,
                        Facade& facade, Progress& progress)
{
    const ErrorCode code = facade.cells.build(points, cellSize, 0, progress);
    if (code != ErrorCode::Success) return code;
    PlanarCells wall;
    wall.build(CloseGaps(points, cellSize, widestGap / cellSize), cellSize, 0, DummyProgress::instance());
    const std::vector<FacadeEdgePoint> edgePoints = FindFacadeEdgePoints(wall);
    for (const FacadeEdgePoint& p : edgePoints) {
        if (!facade.cells.isEmpty(p.column, p.row)) facade.rim.push_back(p.position);
    }
    facade.lines = FindFacadeLines(edgePoints, cellSize);
    if (facade.lines.verticals.empty() || facade.lines.horizontals.empty()) return ErrorCode::Failed;
    facade.openings = FindFacadeOpenings(wall, edgePoints, facade.lines);
    return ErrorCode::Success;
}

/// Adds a line unless there is one within a cell.
void AddLine(double line, double cellSize, std::vector<double>& lines)
{
    if (std::ranges::none_of(lines, [&](double other) { return std::abs(other - line) <= cellSize; }))
        lines.insert(std::ranges::upper_bound(lines, line), line);
}

/// Adds those of other openings that touch none of the facade's, and the lines along them. Gaps between
/// sparse points are narrower than openings.
void AddOpeningsApart(const std::vector<FacadeOpening>& others, Facade& facade)
{
    const std::vector<FacadeOpening> known = facade.openings;
    const double cellSize = facade.cells.cellSize(), narrowest = 3.0 * cellSize;
    for (const FacadeOpening& opening : others) {
        const auto& [low, high] = opening;
        const bool isApart = std::ranges::none_of(known, [&](const FacadeOpening& other) {
            return other.low.x <= high.x && low.x <= other.high.x && other.low.y <= high.y &&
                   low.y <= other.high.y;
        });
        if (!isApart || high.x - low.x < narrowest || high.y - low.y < narrowest) continue;
        facade.openings.push_back(opening);
        for (const RyGePoint2d& corner : {low, high}) {
            AddLine(corner.x, cellSize, facade.lines.verticals);
            AddLine(corner.y, cellSize, facade.lines.horizontals);
        }
    }
}

ErrorCode ExtractFacadeWorker(const PlanarPatch& patch, const ExtractFacadeOption& option, Facade& facade,
                              Progress& progress)
{
    const RyGeVector3d normal = SnappedNormal(patch.plane.normal);
    facade.frame = FrameOfFacade(ToRyGePoint3d(option.origin), normal);
    facade.frame.origin += facade.frame.height(patch.plane.centre) * normal;
    const std::vector<RyGePoint2d> points =
        WithoutPanes(facade.frame.project(patch.points), patch.paneCell());
    progress.setProgress(0.5);

    Progress stage(progress, 0.3);
    const double cellSize = option.cellFactor * patch.spacing;
    // A single empty cell makes no opening of a narrow piece of wall.
    const double widestGap = std::max(patch.widestGap(), 2.0 * cellSize);
    const ErrorCode code = SearchInCells(points, cellSize, widestGap, facade, stage);
    if (code != ErrorCode::Success) return code;
    progress.setProgress(0.9);
    // Small openings only show in smaller cells, in which some of the others would be lost.
    constexpr double smaller = 0.7;
    Facade inDetail;
    if (SearchInCells(points, smaller * cellSize, patch.widestGap(), inDetail, DummyProgress::instance()) ==
        ErrorCode::Success)
        AddOpeningsApart(inDetail.openings, facade);
    // Where a line of the scanner runs off the end of the wall, the corner beyond it is open to one side.
    std::erase_if(facade.openings, [&](const FacadeOpening& opening) {
        const RyGeVector2d sides = opening.high - opening.low;
        return std::min(sides.x, sides.y) < patch.widestGap();
    });
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Success;
}

void WriteResult(const Facade& facade, HoleInfoResult& result)
{
    const auto toWorld = [&](double x, double y) { return ToPoint3d(facade.frame.lift(RyGePoint2d{x, y})); };
    const RyGePoint2d &low = facade.cells.low(), &high = facade.cells.high();
    result.axis1 = ToVector3d(facade.frame.u);
    result.axis2 = ToVector3d(facade.frame.v);
    result.points.clear();
    for (const RyGePoint2d& p : facade.rim)
        result.points.push_back(toWorld(p.x, p.y));
    result.verticalLinePoints.clear();
    for (const double x : facade.lines.verticals)
        result.verticalLinePoints.push_back(toWorld(x, low.y));
    result.horizontalLinePoints.clear();
    for (const double y : facade.lines.horizontals)
        result.horizontalLinePoints.push_back(toWorld(low.x, y));
    result.maxCorner = ToPoint2d(high);
    result.minCorner = ToPoint2d(low);
    result.extentU = high.x - low.x;
    result.extentV = high.y - low.y;
    for (const FacadeOpening& opening : facade.openings) {
        result.openingMin.push_back(ToPoint2d(opening.low));
        result.openingMax.push_back(ToPoint2d(opening.high));
    }
    facade.frame.writeTransform(result.toWorld);
}

}  // namespace

ErrorCode ExtractFacade(PCDataHandle& handle, const ExtractFacadeOption& option, HoleInfoResult& result,
                        IProgressCallback* callback)
{
    constexpr std::size_t spacingSamples = 1000;
    RequestFrame frame(callback, "Facade extraction");
    if (!(option.cellFactor > 0.0) || !std::isfinite(option.cellFactor)) return ErrorCode::InvalidInput;
    const std::optional<PlanarPatch> patch = ReadPlanarPatch(handle, spacingSamples);
    if (!patch) return ErrorCode::Failed;
    Facade facade;
    const ErrorCode code = ExtractFacadeWorker(*patch, option, facade, frame.progress());
    if (code == ErrorCode::Success) WriteResult(facade, result);
    return code;
}

}  // namespace Norvane::Ko
