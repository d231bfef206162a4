/*
 * Fits a height field to the places around one place of the merged scan and takes the principal
 * curvatures from that fit. The constructor fills `scan_` before it builds `index_` on its places,
 * so the two members must stay declared in that order. `curvatures` repeats the fit for every
 * place; all fits share the buffer `around_`, so calls on one object must not overlap.
 */
#include "norvane/core/data/ScannedSurface.h"

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/HeightFieldFit.h"
#include "norvane/core/neighbours/PointTree.h"

namespace Norvane::Ko::detail {

ScannedSurface::ScannedSurface(const std::vector<Point3d>& points, double spacing)
    : radius_(reach * spacing), scan_(ToRyGePoint3dVector(points), spacing), index_(&scan_.places)
{
}

Curvatures ScannedSurface::curvaturesAt(std::size_t place)
{
    const RyGePoint3d& centre = index_.tree().point(place);
    around_.clear();
    if (radius_ > 0.0) {
        index_.tree().forEachWithin(centre, radius_, [&](std::size_t i, const RyGePoint3d& p) {
            // The centre itself is left out. A place that stands for 5 merged points enters with
            // weight 5.
            if (i != place) around_.push_back({p, static_cast<double>(scan_.counts[i])});
        });
    }
    HeightFieldRecord field;
    FitLocalHeightField(field, centre, around_, nullptr);
    ComputePrincipalCurvatures(field);
    const RyGeVector3d& w = field.frame.w;
    return {field.k1, field.k2, {static_cast<float>(w.x), static_cast<float>(w.y), static_cast<float>(w.z)}};
}

std::vector<Curvatures> ScannedSurface::curvatures(Progress& progress)
{
    std::vector<Curvatures> found(size());
    ProgressTicker ticker(progress, size());
    std::size_t done = 0;
    for (const std::size_t place : index_.spatialOrder()) {
        if (ticker.tick(done++)) return {};
        // Stored by place, so the visiting order doesn't show in the result.
        found[place] = curvaturesAt(place);
    }
    return found;
}

}  // namespace Norvane::Ko::detail
