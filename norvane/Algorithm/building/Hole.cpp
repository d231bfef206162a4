#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/building/HolePoints.h"
#include "norvane/Algorithm/building/HoleRectangle.h"
#include "norvane/Algorithm/building/Panes.h"
#include "norvane/Algorithm/building/PlanarPatch.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/CellRaster.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

namespace {

void WriteRectangle(const detail::HoleRectangle& rectangle, const detail::PlaneFrame& frame,
                    HoleInfoResult& result)
{
    result.center = ToPoint2d(rectangle.centre);
    result.width = rectangle.width;
    result.height = rectangle.height;
    result.axis1 = {rectangle.axis.x, rectangle.axis.y, 0.0};
    result.axis2 = {-rectangle.axis.y, rectangle.axis.x, 0.0};
    frame.writeTransform(result.toWorld);
}

}  // namespace

ErrorCode ExtractHole(PCDataHandle& handle, const HoleInfoOption& option, HoleInfoResult& result,
                      IProgressCallback* callback)
{
    constexpr std::size_t spacingSamples = 200;
    detail::RequestFrame request(callback, "Hole reconstruction");
    if (!(option.cellFactor > 0.0) || !std::isfinite(option.cellFactor)) return ErrorCode::InvalidInput;
    const std::optional<detail::PlanarPatch> patch = detail::ReadPlanarPatch(handle, spacingSamples);
    if (!patch) return ErrorCode::Failed;

    const detail::PlaneFrame frame(patch->plane.centre, patch->plane.normal);
    request.progress().setProgress(0.5);
    if (request.isCancelled()) return ErrorCode::Cancelled;
    const std::vector<RyGePoint3d> surface =
        frame.lift(detail::WithoutPanes(frame.project(patch->points), patch->paneCell()));
    const double cellSize = option.cellFactor * patch->spacing;
    double widestGap = patch->widestGap();
    // A single empty cell is no hole, but cells far smaller than the spacing are nearly all empty.
    if (2.0 * cellSize > patch->spacing) widestGap = std::max(widestGap, 2.0 * cellSize);
    const std::vector<RyGePoint3d> rim =
        detail::RimInBetterGrid(surface, frame, [&](const std::vector<RyGePoint2d>& points) {
            return detail::FindHolePoints(points, cellSize, widestGap);
        });
    if (request.isCancelled()) return ErrorCode::Cancelled;
    if (rim.empty()) return ErrorCode::Failed;
    result.points = ToPoint3dVector(rim);
    const std::optional<detail::HoleRectangle> rectangle =
        detail::FitHoleRectangle(frame.project(rim), patch->largestSpacing);
    if (!rectangle) return ErrorCode::Failed;
    WriteRectangle(*rectangle, frame, result);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
