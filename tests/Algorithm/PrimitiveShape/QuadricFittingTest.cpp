/*
 * Checks that fitting a quadric recovers a sphere and a cylinder from sampled points with normals,
 * and that equations without a usable standard form are refused. Samples are fitted to ten
 * coefficients and then converted to eigenvalues, constant, rotation and centre, from which size
 * and position are read back.
 */
#include "norvane/Algorithm/PrimitiveShape/QuadricFitting.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "tests/support/ShapeSamples.h"

namespace {

struct StandardForm {
    double eigenvalues[3], constant, rotation[9], centre[3];
};

bool FitStandardForm(const ShapeSample& sample, StandardForm& form)
{
    QuadricFitting fitter;
    fitter.SetData(sample.points.data(), sample.normals.data(), sample.points.size());
    double smallest = 0.0, coefficients[10];
    return fitter.AlgebraicFit(smallest, coefficients) && std::abs(smallest) < 1e-9 &&
           QuadricFitting::ConvertToStandardEqu(coefficients, 1, form.eigenvalues, form.constant,
                                                form.rotation, form.centre);
}

TEST(QuadricFitting, SphereAndCylinderInStandardForm)
{
    ShapeSampler sampler(1);
    StandardForm form;
    ASSERT_TRUE(FitStandardForm(sampler.sample({0.5, {1, 2, -3}}, std::numbers::pi, 200), form));
    // In centred form a sphere obeys eigenvalue * r² + constant = 0, so this quotient is r² = 0.5²
    // = 0.25 at any scale of the equation.
    for (const double eigenvalue : form.eigenvalues)
        EXPECT_NEAR(-form.constant / eigenvalue, 0.25, 1e-9);
    EXPECT_NEAR(std::hypot(form.centre[0] - 1, form.centre[1] - 2, form.centre[2] + 3), 0.0, 1e-9);

    const auto cylinder = MakeCylinder({1, 2, -3}, {1, 1, 0}, 0.5, 2.0);
    ASSERT_TRUE(FitStandardForm(sampler.sample(cylinder, 200), form));
    const RyGePoint3d centre = {form.centre[0], form.centre[1], form.centre[2]};
    // The centre may slide along the axis, so only its distance from the axis is checked.
    EXPECT_NEAR((centre - cylinder.axisPoint).crossProduct(cylinder.axis).length(), 0.0, 1e-6);
    for (int k = 0; k < 3; ++k) {
        // The eigenvectors are the columns of the rotation. Their sign is arbitrary, hence the
        // absolute value below.
        const RyGeVector3d v = {form.rotation[k], form.rotation[3 + k], form.rotation[6 + k]};
        const bool alongAxis = std::abs(v.dotProduct(cylinder.axis)) > 0.5;
        // Across the axis the quotient is 1 / r² = 4; along it the surface does not bend, which
        // gives 0.
        EXPECT_NEAR(form.eigenvalues[k] / -form.constant, alongAxis ? 0.0 : 4.0, 1e-6);
    }
}

TEST(QuadricFitting, NoStandardForm)
{
    // The first has no real point, as a sum of squares plus 1 is never 0. The second has a linear
    // term where the square is missing, so no centre exists.
    const double imaginary[10] = {1, 1, 1, 0, 0, 0, 0, 0, 0, 1},
                 paraboloid[10] = {1, 1, 0, 0, 0, 0, 0, 0, -0.5};
    StandardForm form;
    for (const double* coefficients : {imaginary, paraboloid}) {
        EXPECT_FALSE(QuadricFitting::ConvertToStandardEqu(coefficients, 1, form.eigenvalues, form.constant,
                                                          form.rotation, form.centre));
    }
}

}  // namespace
