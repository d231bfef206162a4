#include "norvane/core/data/ScannedSurface.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <tuple>
#include <utility>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/HeightFieldFit.h"
#include "norvane/core/neighbours/PointTree.h"

namespace Norvane::Ko::detail {

namespace {

/// For each point the first of those with which it is merged, mostly itself.
std::vector<std::uint32_t> MergeCrowds(const std::vector<Point3d>& points, double spacing)
{
    // An even surface hardly ever has more points in a cube with sides of one spacing.
    constexpr std::size_t most = 3;
    std::vector<std::uint32_t> firsts(points.size());
    std::iota(firsts.begin(), firsts.end(), 0U);
    if (!(spacing > 0.0)) return firsts;
    using Cube = std::tuple<double, double, double>;  // whole numbers of any size
    std::vector<std::pair<Cube, std::uint32_t>> cubes;
    cubes.reserve(points.size());
    for (const std::uint32_t i : firsts) {
        const RyGeVector3d d = ToRyGePoint3d(points[i]) - ToRyGePoint3d(points.front());
        cubes.push_back(
            {{std::floor(d.x / spacing), std::floor(d.y / spacing), std::floor(d.z / spacing)}, i});
    }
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

ScannedSurface::ScannedSurface(const std::vector<Point3d>& points, double spacing)
    : radius_(reach * spacing), placeOfPoint_(MergeCrowds(points, spacing))
{
    std::vector<RyGePoint3d> places;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint3d p = ToRyGePoint3d(points[i]);
        std::uint32_t& place = placeOfPoint_[i];
        if (place == i) {
            place = static_cast<std::uint32_t>(places.size());
            places.push_back(p);
            counts_.push_back(1);
        } else {
            place = placeOfPoint_[place];
            places[place] += 1.0 / ++counts_[place] * (p - places[place]);
        }
    }
    index_.emplace(&places);
}

Curvatures ScannedSurface::curvaturesAt(std::size_t place)
{
    const RyGePoint3d& centre = index_->tree().point(place);
    around_.clear();
    if (radius_ > 0.0) {
        index_->tree().forEachWithin(centre, radius_, [&](std::size_t i, const RyGePoint3d& p) {
            if (i != place) around_.push_back({p, static_cast<double>(counts_[i])});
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
    for (const std::size_t place : index_->spatialOrder()) {
        if (ticker.tick(done++)) return {};
        found[place] = curvaturesAt(place);
    }
    return found;
}

}  // namespace Norvane::Ko::detail
