/*
 * Sorts points into cubes, names the lowest index of each crowd of four or more, then walks the
 * points in order to average each crowd into one place and turn those indices into place numbers.
 */
#include "norvane/core/data/MergedCrowds.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>
#include <tuple>
#include <utility>

namespace Norvane::Ko::detail {

namespace {

/// For each point the first of those with which it is merged, mostly itself.
std::vector<std::uint32_t> MergeCrowds(const std::vector<RyGePoint3d>& points, double cubeSide)
{
    constexpr std::size_t most = 3;
    std::vector<std::uint32_t> firsts(points.size());
    std::iota(firsts.begin(), firsts.end(), 0U);
    if (!(cubeSide > 0.0)) return firsts;
    using Cube = std::tuple<double, double, double>;  // whole numbers of any size
    std::vector<std::pair<Cube, std::uint32_t>> cubes;
    cubes.reserve(points.size());
    for (const std::uint32_t i : firsts) {
        // Rounding down, unlike a cast, keeps -0.5 and 0.5 sides from the first point in different
        // cubes.
        const RyGeVector3d d = points[i] - points.front();
        cubes.push_back(
            {{std::floor(d.x / cubeSide), std::floor(d.y / cubeSide), std::floor(d.z / cubeSide)}, i});
    }
    // Equal cubes sort by index, so a run begins with its lowest point, as the constructor needs.
    std::ranges::sort(cubes);
    for (std::size_t begin = 0, end = 0; begin < cubes.size(); begin = end) {
        while (end < cubes.size() && cubes[end].first == cubes[begin].first)
            ++end;
        if (end - begin <= most) continue;
        for (std::size_t k = begin; k < end; ++k)
            firsts[cubes[k].second] = cubes[begin].second;
    }
    return firsts;
}

}  // namespace

MergedCrowds::MergedCrowds(const std::vector<RyGePoint3d>& points, double cubeSide)
    : placeOfPoint(MergeCrowds(points, cubeSide))
{
    for (std::size_t i = 0; i < points.size(); ++i) {
        std::uint32_t& place = placeOfPoint[i];
        if (place == i) {
            place = static_cast<std::uint32_t>(places.size());
            places.push_back(points[i]);
            counts.push_back(1);
        } else {
            // The first of a crowd has a lower index, so its entry already holds a place number.
            place = placeOfPoint[place];
            // Running mean: 0, 3 and 6 give 0, 1.5, then 3.
            places[place] += 1.0 / ++counts[place] * (points[i] - places[place]);
        }
    }
}

}  // namespace Norvane::Ko::detail
