#include "norvane/core/fitting/HeightFieldFit.h"

#include <algorithm>
#include <cmath>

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

}  // namespace

void FitLocalHeightField(HeightFieldRecord& out, const RyGePoint3d& centre, const RyGePoint3d* points,
                         std::size_t n, const RyGeVector3d* normal)
{
    out = {};
    if (n == 0) return;
    PlaneFitRecord plane;
    if (normal == nullptr) {
        FitPlane(plane, points, n);
        normal = &plane.normal;
    }
    out.frame = PlaneFrame(centre, *normal);
    if (n < coefficientCount) return;

    double matrix[coefficientCount * coefficientCount] = {}, rhs[coefficientCount] = {};
    for (std::size_t i = 0; i < n; ++i) {
        const auto [u, v] = out.frame.project(points[i]);
        const double w = out.frame.height(points[i]);
        const double row[coefficientCount] = {u * u, v * v, u * v, u, v, 1.0};
        for (int j = 0; j < coefficientCount; ++j) {
            for (int k = 0; k < coefficientCount; ++k)
                matrix[j * coefficientCount + k] += row[j] * row[k];
            rhs[j] += row[j] * w;
        }
    }
    double x[coefficientCount];
    SolveNormalEquations(matrix, rhs, x);
    out.a = x[0], out.b = x[1], out.c = x[2], out.d = x[3], out.e = x[4], out.f = x[5];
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
