#include "norvane/core/fitting/LeastSquares.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Norvane::Ko::detail {
namespace {

constexpr double tolerance = 1e-8;

TEST(LeastSquares, FitsACurve)
{
    // y = 2 exp(-0.5 t), with parameters for which the first full step overshoots.
    double last[2] = {};
    const auto residuals = [&](std::span<const double> x, std::span<double> out) {
        last[0] = x[0], last[1] = x[1];
        for (std::size_t i = 0; i < out.size(); ++i) {
            const double t = static_cast<double>(i);
            out[i] = x[0] * std::exp(-x[1] * t) - 2.0 * std::exp(-0.5 * t);
        }
        return true;
    };
    double x[2] = {1.0, 3.0};
    ASSERT_TRUE(MinimiseSquares(residuals, 10, tolerance, x));
    EXPECT_NEAR(x[0], 2.0, 1e-7);
    EXPECT_NEAR(x[1], 0.5, 1e-7);
    EXPECT_EQ(last[0], x[0]);
    EXPECT_EQ(last[1], x[1]);
}

TEST(LeastSquares, StepsBackFromWhereThereAreNoResiduals)
{
    // The minimum of (sqrt(x) - 0.1)^2; the first step from 4 leads below 0.
    const auto residuals = [](std::span<const double> x, std::span<double> out) {
        if (x[0] < 0.0) return false;
        out[0] = std::sqrt(x[0]) - 0.1;
        return true;
    };
    double x[1] = {4.0};
    ASSERT_TRUE(MinimiseSquares(residuals, 1, tolerance, x));
    EXPECT_NEAR(x[0], 0.01, 1e-6);
}

TEST(LeastSquares, NoAnswer)
{
    const auto constant = [](std::span<const double>, std::span<double> out) { return out[0] = 1.0, true; };
    const auto none = [](std::span<const double>, std::span<double>) { return false; };
    double x[2] = {1.0, 1.0};
    EXPECT_FALSE(MinimiseSquares(constant, 1, tolerance, x)) << "fewer residuals than parameters";
    EXPECT_FALSE(MinimiseSquares(none, 5, tolerance, x));
}

}  // namespace
}  // namespace Norvane::Ko::detail
