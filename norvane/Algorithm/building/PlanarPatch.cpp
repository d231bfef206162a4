/*
 * Turns the cloud behind a handle into a patch, or into nothing when the spacing or the plane
 * fails. The spacings come from the cloud before strays are dropped; the plane is fitted to the
 * kept points only.
 */
#include "norvane/Algorithm/building/PlanarPatch.h"

#include "norvane/core/data/PointAccess.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/operations/DataAccess.h"

namespace Norvane::Ko::detail {

namespace {

std::vector<RyGePoint3d> PointsWithoutStrays(PCDataBase& data)
{
    const BBox box = BoxWithoutStrays(data);
    const PointAccess reader(data);
    std::vector<RyGePoint3d> points;
    points.reserve(reader.size());
    for (std::size_t i = 0; i < reader.size(); ++i) {
        const RyGePoint3d p = reader[i];
        if (box.contains(p)) points.push_back(p);
    }
    return points;
}

}  // namespace

std::optional<PlanarPatch> ReadPlanarPatch(PCDataHandle& handle, std::size_t spacingSamples)
{
    PCDataBase* data = GetPCData(handle);
    PlanarPatch patch;
    patch.spacing = SpacingInBuilding(data, spacingSamples);
    // Negated, so that NaN is refused along with zero and negative values.
    if (!(patch.spacing > 0.0)) return {};
    patch.largestSpacing = LargestSpacingInBuilding(*data, patch.spacing);
    patch.points = PointsWithoutStrays(*data);
    FitPlaneToPoints(patch.plane, patch.points, patch.points.size());
    // A normal of zero length counts as no plane.
    if (!(patch.plane.normal.lengthSquared() > 0.0)) return {};
    return patch;
}

}  // namespace Norvane::Ko::detail
