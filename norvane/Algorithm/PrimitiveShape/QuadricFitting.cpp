/*
 * Keeps views of a fitter's points and normals, fits a general quadric to the points and turns its
 * ten coefficients to principal axes. The fit stores mixed and linear terms halved, in the order
 * in which the conversion reads them. New data discards the estimated normals and the refinement
 * flag, so it has to be set before a fit.
 */
#include "norvane/Algorithm/PrimitiveShape/QuadricFitting.h"

#include <algorithm>
#include <cmath>

#include "norvane/core/data/NormalEstimation.h"
#include "norvane/core/numeric/MatrixRoutines.h"

using namespace Norvane::Ko::detail;

bool QuadricFitting::SetData(const RyGePoint3d* points, const RyGeVector3d* normals, std::size_t count, int)
{
    points_ = {points, count};
    givenNormals_ = {normals, normals == nullptr ? 0 : count};
    estimatedNormals_.clear();
    fitted = false;
    return true;
}

std::span<const RyGeVector3d> QuadricFitting::normals()
{
    if (!givenNormals_.empty()) return givenNormals_;
    // Differing sizes mark normals not yet estimated. The resize below makes them equal whatever
    // the estimate gave, so it runs once per data set.
    if (estimatedNormals_.size() != points_.size()) {
        EstimateNormalsViaPCData({points_.begin(), points_.end()}, estimatedNormals_);
        estimatedNormals_.resize(points_.size());
    }
    return estimatedNormals_;
}

bool QuadricFitting::AlgebraicFit(double& smallestEigenvalue, double coefficients[10]) const
{
    constexpr int n = 10;
    double matrix[n * n] = {}, eigenvalues[n], vectors[n * n];
    for (const auto& [x, y, z] : points_) {
        const double row[n] = {x * x,       y * y,   z * z,   2.0 * y * z, 2.0 * x * z,
                               2.0 * x * y, 2.0 * x, 2.0 * y, 2.0 * z,     1.0};
        for (int i = 0; i < n; ++i) {
            for (int j = 0; j < n; ++j)
                matrix[i * n + j] += row[i] * row[j];
        }
    }
    if (!SymmetricEigenDecompose(matrix, n, eigenvalues, vectors, 1e-8)) return false;
    // For a unit vector c, the squared left sides add up to c'Mc, which is least at the
    // eigenvector of the smallest eigenvalue. Eigenvectors are columns, hence the stride of n
    // below.
    const auto k = std::min_element(eigenvalues, eigenvalues + n) - eigenvalues;
    smallestEigenvalue = eigenvalues[k];
    for (int i = 0; i < n; ++i)
        coefficients[i] = vectors[i * n + k];
    return true;
}

bool QuadricFitting::ConvertToStandardEqu(const double coefficients[10], int, double eigenvalues[3],
                                          double& constant, double rotation[9], double centre[3])
{
    // Shares of the largest eigenvalue and of the linear part below which a direction counts as missing.
    constexpr double negligible = 1e-12;
    const double* c = coefficients;
    double quadratic[9] = {c[0], c[5], c[4], c[5], c[1], c[3], c[4], c[3], c[2]};
    if (!SymmetricEigenDecompose(quadratic, 3, eigenvalues, rotation, 1e-12)) return false;
    const double scale =
        std::max({std::abs(eigenvalues[0]), std::abs(eigenvalues[1]), std::abs(eigenvalues[2])});

    constant = c[9];
    std::fill_n(centre, 3, 0.0);
    for (int k = 0; k < 3; ++k) {
        const double g = rotation[k] * c[6] + rotation[3 + k] * c[7] + rotation[6 + k] * c[8];
        if (std::abs(eigenvalues[k]) <= negligible * scale) {
            // A linear term with no square to absorb it belongs to a paraboloid.
            if (std::abs(g) > negligible) return false;
            eigenvalues[k] = 0.0;
            continue;
        }
        // Completes the square: u^2 - 6u + 5 has eigenvalue 1 and g = -3, so t = 3 and the
        // constant becomes 5 - 9 = -4, that is (u - 3)^2 = 4.
        const double t = -g / eigenvalues[k];
        constant += t * g;
        for (int i = 0; i < 3; ++i)
            centre[i] += t * rotation[3 * i + k];
    }
    // On the first axis u^2 = -constant / e0 mustn't be negative; a zero e0 passes before it could
    // divide.
    return eigenvalues[0] == 0.0 || !(-constant / eigenvalues[0] < 0.0);
}
