#include "norvane/core/data/SurfaceNoise.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <initializer_list>

#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

namespace {

/// What neighbourhoods of one size look like: medians over the scan.
struct Neighbourhoods {
    /// Standard deviation across the plane through them.
    double thickness;
    /// The same as a share of their radius.
    double relativeThickness;
    /// Their extent across that plane, as a share of the smaller one along it; both squared.
    double flatness;
};

Neighbourhoods LookAt(std::size_t pointCount, const FindNearestPoints& findNearest, std::size_t count)
{
    constexpr std::size_t samples = 200;
    std::vector<double> thicknesses, relative, flatness;
    std::vector<RyGePoint3d> nearest;
    // Regular steps could follow the lines of a scan, from edge to edge.
    for (const std::uint32_t draw : FirstDraws<samples>()) {
        findNearest(draw % pointCount, count, nearest);
        if (nearest.empty()) continue;  // the disk failed
        const RyGePoint3d p = nearest.front();
        RyGeVector3d sum;
        for (const RyGePoint3d& neighbour : nearest)
            sum += neighbour - p;
        const RyGePoint3d centre = p + 1.0 / static_cast<double>(count) * sum;
        Scatter scatter;
        for (const RyGePoint3d& neighbour : nearest)
            scatter.add(neighbour - centre);
        double squares[3], directions[9];
        SymmetricEigenDecompose(scatter.matrix().data(), 3, squares, directions,
                                SpreadTolerance(scatter.xx + scatter.yy + scatter.zz));
        std::ranges::sort(squares);
        const double radius = centre.distanceTo(nearest.back());
        // Points in one place have no thickness.
        if (!(squares[1] > 0.0 && radius > 0.0)) continue;
        thicknesses.push_back(std::sqrt(std::max(squares[0], 0.0) / static_cast<double>(count - 3)));
        relative.push_back(thicknesses.back() / radius);
        flatness.push_back(squares[0] / squares[1]);
    }
    if (thicknesses.empty()) return {0.0, 0.0, 0.0};
    return {MedianOf(thicknesses), MedianOf(relative), MedianOf(flatness)};
}

/// How many neighbours give normals that are right to some degrees, when `count` of them are so flat. More
/// take longer and blur narrow surfaces.
std::size_t FewestForNormals(double flatness, std::size_t count)
{
    // The latter in radians: nearly all normals are then right to 10 degrees.
    constexpr double flatEnough = 0.33, deviation = 0.06;
    const double n = static_cast<double>(count);
    // The flatness falls as fast as the number of points grows.
    const double fewest = std::max(flatness * n / flatEnough, std::sqrt(flatness * n) / deviation);
    return std::clamp(static_cast<std::size_t>(fewest), SurfaceNoise().neighbours, count);
}

}  // namespace

SurfaceNoise EstimateSurfaceNoise(std::size_t pointCount, const FindNearestPoints& findNearest)
{
    constexpr std::size_t leastShare = 10;
    constexpr double thin = 0.12, flat = 0.35, steady = 1.25;
    double lastThickness = 0.0;
    for (const std::size_t count : {10, 30, 100, 300}) {
        if (pointCount <= leastShare * count) break;
        const Neighbourhoods found = LookAt(pointCount, findNearest, count);
        if (lastThickness == 0.0) {
            if (found.relativeThickness <= thin) break;
        } else if (found.flatness <= flat && found.thickness <= steady * lastThickness) {
            // What is no surface gets the thicker, the farther one looks.
            return {FewestForNormals(found.flatness, count), found.thickness};
        }
        lastThickness = found.thickness;
    }
    return {};
}

}  // namespace Norvane::Ko::detail
