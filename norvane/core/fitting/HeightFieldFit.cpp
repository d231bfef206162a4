#include "norvane/core/fitting/HeightFieldFit.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

namespace {

constexpr int coefficientCount = 6;

/// Solves the normal equations `matrix` x = `rhs`; all zero when they are singular but for rounding.
void SolveNormalEquations(double* matrix, const double* rhs, double* x)
{
    constexpr double largestInflation = 1e12;
    double diagonal[coefficientCount];
    for (int i = 0; i < coefficientCount; ++i)
        diagonal[i] = matrix[i * coefficientCount + i];
    std::fill_n(x, coefficientCount, 0.0);
    if (!TryInvertMatrix(matrix, coefficientCount)) return;
    for (int i = 0; i < coefficientCount; ++i) {
        // How much the other coefficients blur this one: 1 when they are independent, whatever the scale.
        const double inflation = diagonal[i] * matrix[i * coefficientCount + i];
        if (!(inflation > 0.0 && inflation < largestInflation)) return;
    }
    MultiplyMatrices(matrix, rhs, x, coefficientCount, coefficientCount, 1);
}

/// Fits the surface over the plane of `out`. Its mean squared distance from the points, along the normal.
double FitOverPlane(HeightFieldRecord& out, std::span<const RyGePoint3d> points)
{
    double matrix[coefficientCount * coefficientCount] = {}, rhs[coefficientCount] = {}, squares = 0.0;
    for (const RyGePoint3d& p : points) {
        const auto [u, v] = out.frame.project(p);
        const double w = out.frame.height(p);
        const double row[coefficientCount] = {u * u, v * v, u * v, u, v, 1.0};
        for (int j = 0; j < coefficientCount; ++j) {
            for (int k = 0; k < coefficientCount; ++k)
                matrix[j * coefficientCount + k] += row[j] * row[k];
            rhs[j] += row[j] * w;
        }
        squares += w * w;
    }
    double x[coefficientCount];
    SolveNormalEquations(matrix, rhs, x);
    out.a = x[0], out.b = x[1], out.c = x[2], out.d = x[3], out.e = x[4], out.f = x[5];
    return (squares - std::inner_product(x, x + coefficientCount, rhs, 0.0)) /
           static_cast<double>(points.size());
}

/// The points that lie nearer to the tangent plane at `centre` than they do on average: the near half of a
/// pipe or a ball, the near side of a thin wall.
std::vector<RyGePoint3d> NearSide(const RyGePoint3d& centre, std::span<const RyGePoint3d> points)
{
    // The few nearest points tell the tangent plane roughly, those then found near it tell it well.
    constexpr std::size_t fewPoints = 15;
    constexpr int rounds = 3;
    std::vector<RyGePoint3d> side(points.begin(), points.end());
    if (side.size() <= fewPoints) return side;
    std::ranges::nth_element(side, side.begin() + fewPoints, {},
                             [&](const RyGePoint3d& p) { return (p - centre).lengthSquared(); });
    side.resize(fewPoints);
    std::vector<double> heights(points.size());
    for (int round = 0; round < rounds && !side.empty(); ++round) {
        PlaneFitRecord tangent;
        FitPlane(tangent, side.data(), side.size());
        std::ranges::transform(points, heights.begin(), [&](const RyGePoint3d& p) {
            return std::abs((p - centre).dotProduct(tangent.normal));
        });
        const double mean =
            std::accumulate(heights.begin(), heights.end(), 0.0) / static_cast<double>(points.size());
        side.clear();
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (heights[i] <= mean) side.push_back(points[i]);
        }
    }
    return side;
}

/// Fits the surface over the plane that lies best in the points.
double FitOverOwnPlane(HeightFieldRecord& out, const RyGePoint3d& centre, std::span<const RyGePoint3d> points)
{
    PlaneFitRecord plane;
    FitPlane(plane, points.data(), points.size());
    out.frame = PlaneFrame(centre, plane.normal);
    return points.size() < coefficientCount ? 0.0 : FitOverPlane(out, points);
}

}  // namespace

void FitLocalHeightField(HeightFieldRecord& out, const RyGePoint3d& centre, const RyGePoint3d* points,
                         std::size_t n, const RyGeVector3d* normal)
{
    out = {};
    const std::span around(points, n);
    if (n == 0) return;
    if (normal != nullptr) {
        out.frame = PlaneFrame(centre, *normal);
        if (n >= coefficientCount) FitOverPlane(out, around);
        return;
    }
    // As a share of the extent. Pipes and balls seen from all sides lie above; most other surfaces lie below,
    // and needn't be fitted twice.
    constexpr double mostOff = 0.03;
    // The near half of normal noise still has 0.44 times its deviation, that of an edge half.
    constexpr double clearlyNearer = 0.35;
    const double meanSquare = FitOverOwnPlane(out, centre, around);
    double squaredExtent = 0.0;
    for (const RyGePoint3d& p : around)
        squaredExtent = std::max(squaredExtent, (p - centre).lengthSquared());
    if (!(meanSquare > mostOff * mostOff * squaredExtent)) return;
    HeightFieldRecord nearSide;
    const std::vector<RyGePoint3d> side = NearSide(centre, around);
    if (side.size() >= coefficientCount &&
        FitOverOwnPlane(nearSide, centre, side) < clearlyNearer * clearlyNearer * meanSquare)
        out = nearSide;
}

void ComputePrincipalCurvatures(HeightFieldRecord& record)
{
    const double d = record.d, e = record.e;
    const double W = std::sqrt(1.0 + d * d + e * e);
    double first[4] = {1.0 + d * d, d * e, d * e, 1.0 + e * e};
    const double second[4] = {2.0 * record.a / W, record.c / W, record.c / W, 2.0 * record.b / W};
    double shape[4], curvatures[2], vectors[4];
    TryInvertMatrix(first, 2);
    MultiplyMatrices(first, second, shape, 2, 2, 2);
    SymmetricEigenDecompose(shape, 2, curvatures, vectors, 1e-12);

    const int larger = curvatures[1] > curvatures[0] ? 1 : 0, smaller = 1 - larger;
    const auto directionOf = [&](int k) {
        return (vectors[k] * record.frame.u + vectors[2 + k] * record.frame.v).normalized();
    };
    record.k1 = curvatures[larger];
    record.k2 = curvatures[smaller];
    record.dir1 = directionOf(larger);
    record.dir2 = directionOf(smaller);
}

}  // namespace Norvane::Ko::detail
