#include "norvane/Algorithm/lidar/GroundSurfaces.h"

#include <cmath>
#include <cstddef>

#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/fitting/PlaneSums.h"

namespace Norvane::Ko::detail {

namespace {

using Place = ScanTile::Place;
using Voxel = ScanTile::Voxel;

struct Layers {
    int first, last;
};

/// The lowest voxels with points on top of each other in a column that has some. Only the first of them when
/// they reach up to the top of the tile.
Layers LowestRun(ScanTile& tile, int i, int j)
{
    const auto isEmpty = [&](int k) {
        const Voxel* voxel = tile.at({i, j, k});
        return voxel == nullptr || voxel->points.empty();
    };
    int first = 0;
    while (isEmpty(first))
        ++first;
    int end = first + 1;
    while (end < tile.layers() && !isEmpty(end))
        ++end;
    return {first, end == tile.layers() ? first : end - 1};
}

/// The plane around a voxel with points if the ground can start there: at the foot of its column, flat, and
/// without anything on it.
bool FindGroundSeedPlane(ScanTile& tile, const Place& place, PlaneFitRecord& plane)
{
    constexpr double largestResidual = 0.01, leastUpward = 0.7;
    const Layers run = LowestRun(tile, place.i, place.j);
    if (tile.heightOf(run.first) > groundZone || place.k > run.last || run.last - run.first >= 2)
        return false;

    std::vector<RyGePoint3d> points;
    for (int k = run.first; k <= run.last; ++k) {
        for (const int p : tile.at({place.i, place.j, k})->points)
            points.push_back(tile.points()[p]);
    }
    FitPlaneToPoints(plane, points, points.size());
    return plane.residual <= largestResidual && std::abs(plane.normal.z) >= leastUpward;
}

/// A surface that takes up one voxel after the other.
class GroundSurface {
public:
    GroundSurface(ScanTile& tile, const PlaneFitRecord& seed)
        : tile_(tile), centre_(seed.centre), normal_(seed.normal)
    {
    }

    /// Takes the points near the plane. True when these are most of the voxel, which is then used up.
    bool take(Voxel& voxel)
    {
        constexpr double thickness = 0.1;
        const std::size_t sizeBefore = region_.size();
        for (const int p : voxel.points) {
            const RyGePoint3d& point = tile_.points()[p];
            if (!(std::abs((point - centre_).dotProduct(normal_)) < thickness)) continue;
            region_.push_back(p);
            sums_.add(point);
        }
        if (2 * (region_.size() - sizeBefore) <= voxel.points.size()) return false;
        voxel.points.clear();
        voxel.isVisited = true;
        followPoints();
        return true;
    }

    std::vector<int>& region() { return region_; }

private:
    void followPoints()
    {
        constexpr std::size_t pointsBetweenFits = 20;
        if (region_.size() - lastFitSize_ <= pointsBetweenFits) return;
        sums_.fit(centre_, normal_);
        lastFitSize_ = region_.size();
    }

    ScanTile& tile_;
    RyGePoint3d centre_;
    RyGeVector3d normal_;
    std::vector<int> region_;
    PlaneSums sums_;
    std::size_t lastFitSize_ = 0;
};

/// Grows a surface from voxel to voxel, each time as far as it goes before the next neighbour is tried: the
/// plane is then that of the points close by. False after a cancel.
bool GrowGroundSurface(ScanTile& tile, const Place& seed, GroundSurface& surface, const Progress& progress)
{
    static const std::vector<Place> steps = StepsWithin(2);
    struct Stop {
        Place place;
        std::size_t nextStep = 0;
    };
    std::vector<Stop> path = {{seed}};
    for (std::size_t tries = 0; !path.empty(); ++tries) {
        if (tries % 4096 == 0 && progress.isCancelled()) return false;
        Stop& stop = path.back();
        if (stop.nextStep == steps.size()) {
            path.pop_back();
            continue;
        }
        const Place place = stop.place + steps[stop.nextStep++];
        Voxel* voxel = tile.unvisitedAt(place);
        if (voxel != nullptr && surface.take(*voxel)) path.push_back({place});
    }
    return true;
}

}  // namespace

ErrorCode GrowGroundSurfaces(ScanTile& tile, std::vector<std::vector<int>>& surfaces, Progress& progress)
{
    constexpr std::size_t tooFewPoints = 4;
    ProgressTicker ticker(progress, tile.voxels().size());
    std::size_t done = 0;
    for (Voxel& voxel : tile.voxels()) {
        if (ticker.tick(done++)) return ErrorCode::Cancelled;
        if (voxel.isVisited || voxel.points.size() <= tooFewPoints) continue;
        voxel.isVisited = true;
        PlaneFitRecord plane;
        if (!FindGroundSeedPlane(tile, voxel.place, plane)) continue;
        GroundSurface surface(tile, plane);
        if (!GrowGroundSurface(tile, voxel.place, surface, progress)) return ErrorCode::Cancelled;
        surfaces.push_back(std::move(surface.region()));
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
