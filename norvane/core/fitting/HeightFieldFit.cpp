#include "norvane/core/fitting/HeightFieldFit.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <vector>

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
double FitOverPlane(HeightFieldRecord& out, std::span<const MergedPoint> points)
{
    // Sums of u^i v^j over the points, which the normal equations hold several times.
    double s40 = 0.0, s31 = 0.0, s22 = 0.0, s13 = 0.0, s04 = 0.0, s30 = 0.0, s21 = 0.0, s12 = 0.0, s03 = 0.0;
    double s20 = 0.0, s11 = 0.0, s02 = 0.0, s10 = 0.0, s01 = 0.0, total = 0.0;
    double rhs[coefficientCount] = {}, squares = 0.0;
    for (const auto& [p, count] : points) {
        const auto [u, v] = out.frame.project(p);
        const double w = out.frame.height(p);
        const double cu = count * u, cv = count * v, cuu = cu * u, cuv = cu * v, cvv = cv * v;
        const double uu = u * u, uv = u * v, vv = v * v;
        s40 += cuu * uu, s31 += cuu * uv, s22 += cuu * vv, s13 += cuv * vv, s04 += cvv * vv;
        s30 += cuu * u, s21 += cuu * v, s12 += cvv * u, s03 += cvv * v;
        s20 += cuu, s11 += cuv, s02 += cvv, s10 += cu, s01 += cv, total += count;
        rhs[0] += cuu * w, rhs[1] += cvv * w, rhs[2] += cuv * w;
        rhs[3] += cu * w, rhs[4] += cv * w, rhs[5] += count * w;
        squares += count * w * w;
    }
    double matrix[coefficientCount * coefficientCount] = {
        s40, s22, s31, s30, s21, s20,    //
        s22, s04, s13, s12, s03, s02,    //
        s31, s13, s22, s21, s12, s11,    //
        s30, s12, s21, s20, s11, s10,    //
        s21, s03, s12, s11, s02, s01,    //
        s20, s02, s11, s10, s01, total,  //
    };
    double x[coefficientCount];
    SolveNormalEquations(matrix, rhs, x);
    out.a = x[0], out.b = x[1], out.c = x[2], out.d = x[3], out.e = x[4], out.f = x[5];
    return (squares - std::inner_product(x, x + coefficientCount, rhs, 0.0)) / total;
}

/// The points that lie nearer to the tangent plane at `centre` than they do on average: the near half of a
/// pipe or a ball, the near side of a thin wall.
std::vector<MergedPoint> NearSide(const RyGePoint3d& centre, std::span<const MergedPoint> points)
{
    // The few nearest points tell the tangent plane roughly, those then found near it tell it well.
    constexpr std::size_t fewPoints = 15;
    constexpr int rounds = 3;
    std::vector<MergedPoint> side(points.begin(), points.end());
    if (side.size() <= fewPoints) return side;
    std::ranges::nth_element(side, side.begin() + fewPoints, {},
                             [&](const MergedPoint& p) { return (p.position - centre).lengthSquared(); });
    side.resize(fewPoints);
    std::vector<double> heights(points.size());
    for (int round = 0; round < rounds && !side.empty(); ++round) {
        PlaneFitRecord tangent;
        FitPlane(tangent, side);
        double sum = 0.0, total = 0.0;
        for (std::size_t i = 0; i < points.size(); ++i) {
            heights[i] = std::abs((points[i].position - centre).dotProduct(tangent.normal));
            sum += points[i].count * heights[i];
            total += points[i].count;
        }
        side.clear();
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (heights[i] <= sum / total) side.push_back(points[i]);
        }
    }
    return side;
}

/// Fits the surface over the plane that lies best in the points.
double FitOverOwnPlane(HeightFieldRecord& out, const RyGePoint3d& centre, std::span<const MergedPoint> points)
{
    PlaneFitRecord plane;
    FitPlane(plane, points);
    out.frame = PlaneFrame(centre, plane.normal);
    return points.size() < coefficientCount ? 0.0 : FitOverPlane(out, points);
}

}  // namespace

void FitLocalHeightField(HeightFieldRecord& out, const RyGePoint3d& centre, const RyGePoint3d* points,
                         std::size_t n, const RyGeVector3d* normal)
{
    std::vector<MergedPoint> single;
    single.reserve(n);
    for (const RyGePoint3d& p : std::span(points, n))
        single.push_back({p});
    FitLocalHeightField(out, centre, single, normal);
}

void FitLocalHeightField(HeightFieldRecord& out, const RyGePoint3d& centre,
                         std::span<const MergedPoint> points, const RyGeVector3d* normal)
{
    out = {};
    if (points.empty()) return;
    if (normal != nullptr) {
        out.frame = PlaneFrame(centre, *normal);
        if (points.size() >= coefficientCount) FitOverPlane(out, points);
        return;
    }
    // As a share of the extent. Pipes and balls seen from all sides lie above; most other surfaces lie below,
    // and needn't be fitted twice.
    constexpr double mostOff = 0.03;
    // The near half of normal noise still has 0.44 times its deviation, that of an edge half.
    constexpr double clearlyNearer = 0.35;
    const double meanSquare = FitOverOwnPlane(out, centre, points);
    double squaredExtent = 0.0;
    for (const MergedPoint& p : points)
        squaredExtent = std::max(squaredExtent, (p.position - centre).lengthSquared());
    if (!(meanSquare > mostOff * mostOff * squaredExtent)) return;
    HeightFieldRecord nearSide;
    const std::vector<MergedPoint> side = NearSide(centre, points);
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
