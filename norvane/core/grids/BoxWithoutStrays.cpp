/*
 * A box is found in two passes. A thinned sample, trimmed at both ends of each axis, gives a rough
 * box of where most points lie; this is widened, and then every point inside it counts towards the
 * exact result.
 */
#include "norvane/core/grids/BoxWithoutStrays.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <tuple>
#include <vector>

#include "norvane/core/data/PointAccess.h"

namespace Norvane::Ko::detail {

namespace {

/// Of points in one place, where scanners put what they missed, it holds only one.
std::vector<RyGePoint3d> SampleOf(const PointAccess& points)
{
    constexpr std::size_t sampleSize = 10000;
    std::vector<RyGePoint3d> sample;
    // The step keeps the sample to at most 10000 points: 25000 points give a step of 3 and 8334
    // candidates.
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / sampleSize) {
        const RyGePoint3d p = points[i];
        if (std::isfinite(p.x + p.y + p.z)) sample.push_back(p);
    }
    // Sorting by all coordinates makes equal points neighbours, the only repeats that `unique`
    // removes.
    std::ranges::sort(sample, {}, [](const RyGePoint3d& p) { return std::tuple(p.x, p.y, p.z); });
    const auto repeated = std::ranges::unique(sample);
    sample.erase(repeated.begin(), repeated.end());
    return sample;
}

/// The box of the sample without one in `oneIn` points at either end of each axis.
BBox BoxOfMost(std::vector<RyGePoint3d> sample, std::size_t oneIn)
{
    BBox box;
    if (sample.empty()) return box;
    // A sample of 5000 with `oneIn` 1000 leaves out 5 at each end; below 1000 nothing is left out.
    // `oneIn` must be at least 2, or the index runs past the end.
    const std::size_t leftOut = sample.size() / oneIn;
    for (double RyGePoint3d::* axis : {&RyGePoint3d::x, &RyGePoint3d::y, &RyGePoint3d::z}) {
        std::ranges::sort(sample, {}, axis);
        box.minimum.*axis = sample[leftOut].*axis;
        box.maximum.*axis = sample[sample.size() - 1 - leftOut].*axis;
    }
    return box;
}

}  // namespace

BBox BoxWithoutStrays(PCDataBase& data, const StrayPoints& strays)
{
    const PointAccess points(data);
    BBox surroundings = BoxOfMost(SampleOf(points), strays.oneIn);
    const RyGeVector3d sides = surroundings.sides();
    // The longest side sets the margin for all axes, so a thin wall doesn't get a thin margin.
    surroundings.grow(strays.distance * std::max({sides.x, sides.y, sides.z}));

    BBox box;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint3d p = points[i];
        if (surroundings.contains(p)) box.enclose(p);
    }
    return box;
}

}  // namespace Norvane::Ko::detail
