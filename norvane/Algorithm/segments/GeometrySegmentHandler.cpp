#include "norvane/Algorithm/segments/GeometrySegmentHandler.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "norvane/core/data/ValueConversions.h"

using namespace Norvane::Ko;

namespace {

/// The indices of all points, by the residuals of their normals and then by index.
std::vector<std::size_t> FlattestFirst(const PCDataBase& data)
{
    std::vector<double> residuals(data.size());
    for (std::size_t i = 0; i < residuals.size(); ++i) {
        const double residual = data.fitResidualAt(i);
        residuals[i] = std::isnan(residual) ? std::numeric_limits<double>::infinity() : residual;
    }
    std::vector<std::size_t> order(data.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return residuals[i]; });
    return order;
}

/// Normals without length enclose no angle with any other.
bool NormalsWithinAngle(const RyGeVector3d& a, const RyGeVector3d& b, double cosine)
{
    // Parallel normals enclose an angle of 0 whatever rounding makes of them.
    constexpr double rounding = 1e-14;
    const double lengths = std::sqrt(a.lengthSquared() * b.lengthSquared());
    return lengths > 0.0 && std::abs(a.dotProduct(b)) >= (cosine - rounding) * lengths;
}

}  // namespace

ErrorCode GeometrySegmentHandler::GrowRegionsByNormals(PCDataBase& data, double angle,
                                                       std::vector<detail::Region>& regions,
                                                       Progress& progress)
{
    std::vector<RyGeVector3d> normals(data.size());
    for (std::size_t i = 0; i < normals.size(); ++i)
        normals[i] = ToRyGeVector3d(data.normalAt(i));
    const auto findNeighbours = [&](std::size_t i, std::vector<std::size_t>& neighbours) {
        neighbours.clear();
        data.getKNNOfIndex(i, neighbours);
    };
    const auto isSmooth = [&, cosine = std::cos(angle)](std::size_t i, std::size_t j) {
        return NormalsWithinAngle(normals[i], normals[j], cosine);
    };
    return detail::GrowRegions(FlattestFirst(data), findNeighbours, isSmooth, regions, progress);
}
