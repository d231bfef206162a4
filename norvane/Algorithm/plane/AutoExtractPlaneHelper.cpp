/*
 * Runs a PlaneSearch with the distance allowed for points on a plane and, for a seed or with
 * `refine`, tests the result for flatness. Both ways share `isFlat`, which fits a TangentPlane to
 * the points found and compares its error with the planar tolerance. That tolerance must be set
 * first: it starts at 0, and the comparison is strict.
 */
#include "norvane/Algorithm/plane/AutoExtractPlaneHelper.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/Algorithm/plane/PlaneSearch.h"
#include "norvane/Algorithm/plane/TangentPlane.h"

namespace Norvane::Ko {

void AutoExtractPlaneHelper::SetCoplanarTol(double degrees)
{
    // An angle of 90 degrees gives 2 * tan(45 degrees) = 2.
    coplanar_ = 2.0 * std::tan(degrees * std::numbers::pi / 180.0 / 2.0);
}

bool AutoExtractPlaneHelper::isFlat(const PlaneInfo& plane) const
{
    return TangentPlane(plane.points).GetMeanSquareError() < flatness_;
}

ErrorCode AutoExtractPlaneHelper::ExtractPlane(PCDataBase& data, std::vector<PlaneInfo>& planes,
                                               Progress& progress, bool refine, std::size_t minPoints) const
{
    // Among what is left for wider cells, small planes would be clutter.
    constexpr double worthwhile = 1000.0;
    const double minSize = refine ? static_cast<double>(minPoints) : 0.0;
    planes.clear();
    const ErrorCode code = detail::PlaneSearch(data, {.distance = onPlane_})
                               .findAll(minSize, std::max(minSize, worthwhile), planes, progress);
    // This comes before the code is looked at, so the planes of a cancelled search are filtered as
    // well.
    if (refine) std::erase_if(planes, [this](const PlaneInfo& plane) { return !isFlat(plane); });
    return code;
}

ErrorCode AutoExtractPlaneHelper::ExtractPlane(PCDataBase& data, const RyGePoint3d& seed,
                                               PlaneInfo& plane) const
{
    const ErrorCode code = detail::PlaneSearch(data, {.distance = onPlane_}).findAt(seed, plane);
    return code == ErrorCode::Success && !isFlat(plane) ? ErrorCode::Failed : code;
}

}  // namespace Norvane::Ko
