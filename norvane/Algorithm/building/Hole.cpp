#include <algorithm>
#include <cmath>
#include <vector>

#include "norvane/Algorithm/building/HolePoints.h"
#include "norvane/Algorithm/building/HoleRectangle.h"
#include "norvane/Algorithm/building/Panes.h"
#include "norvane/Algorithm/building/PlanarPatch.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/CellRaster.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/PointSpacing.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

namespace {

/// Wider gaps between the points are openings; 0 where all are spread evenly.
double WidestGap(PCDataBase& data, const detail::PlanarPatch& patch)
{
    // A scanner close to a slab sets its points in circles, which lie much farther apart than the points in
    // them. Where it set lines, their distance is known.
    constexpr double betweenCircles = 6.0;
    if (!(patch.widestGap() > 0.0)) return 0.0;
    // Off the plane lie strays, and what else is in the room.
    constexpr double farInMedians = 5.0, farInSpacings = 0.5;
    const auto distanceOf = [&](const RyGePoint3d& p) {
        return std::abs((p - patch.plane.centre).dotProduct(patch.plane.normal));
    };
    std::vector<double> distances(patch.points.size());
    std::ranges::transform(patch.points, distances.begin(), distanceOf);
    const double reach =
        farInMedians * detail::MedianOf(std::move(distances)) + farInSpacings * patch.spacing;
    const detail::PointSpacing spacing(data, detail::SpacingBy::five,
                                       [&](const RyGePoint3d& p) { return distanceOf(p) <= reach; });
    if (spacing.isInLines()) return patch.widestGap();
    return std::max(patch.widestGap(), betweenCircles * spacing.across(detail::PointSpacing::nearlyAll));
}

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
    double widestGap = WidestGap(*GetPCData(handle), *patch);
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
