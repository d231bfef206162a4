/*
 * Integrates functions over a range by three methods and compares the results with known values.
 * IntegrateFunction and the extrapolated trapezoid rule return a value with a converged flag,
 * while the piecewise Romberg method returns a bare number. Counting lambdas show that smooth
 * functions stay cheap and that hopeless ones come to an end.
 */
#include "norvane/geometry/numeric/NumericIntegration.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

using namespace Norvane::Ko::detail;

namespace {

using std::numbers::e;
using std::numbers::pi;
const double nan = std::numeric_limits<double>::quiet_NaN();

// Speed of the point (2 cos t, sin t), so the integral over a full turn is the perimeter of an
// ellipse with half axes 2 and 1.
double EllipseSpeed(double t)
{
    return std::hypot(2 * std::sin(t), std::cos(t));
}
constexpr double ellipseLength = 9.688448220547675;

TEST(IntegrateFunction, KnownIntegrals)
{
    // The peak has the antiderivative 100 * atan(100 * x), hence 200 * atan(100). The corner is
    // two triangles, 0.045 + 0.245 = 0.29.
    const struct {
        const char* what;
        NmFunc::Function f;
        double a, b, expected;
        int mostCalls;
    } cases[] = {
        {"square", [](double x) { return x * x; }, 0, 1, 1.0 / 3, 24},
        {"backwards", [](double x) { return x * x; }, 1, 0, -1.0 / 3, 24},
        {"ellipse", EllipseSpeed, 0, 2 * pi, ellipseLength, 400},
        {"peak", [](double x) { return 1 / (1e-4 + x * x); }, -1, 1, 200 * std::atan(100), 1500},
        {"corner", [](double x) { return std::abs(x - 0.3); }, 0, 1, 0.29, 1000},
        {"cancels out", [](double x) { return std::sin(x); }, 0, 2 * pi, 0, 1000},
        {"nothing", [](double) { return 0.0; }, 0, 1, 0, 24},
        {"empty range", [](double x) { return x; }, 1, 1, 0, 24},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        int calls = 0;
        const Integral integral =
            IntegrateFunction([&](double x) { return ++calls, c.f(x); }, c.a, c.b, 1e-10);
        EXPECT_TRUE(integral.converged);
        // The allowed error is absolute up to a value of 1 and relative above it.
        EXPECT_NEAR(integral.value, c.expected, 1e-9 * std::max(1.0, std::abs(c.expected)));
        EXPECT_LE(calls, c.mostCalls);
    }
    // A loose tolerance is kept all the same.
    EXPECT_NEAR(IntegrateFunction([](double) { return 10.0; }, 0, 1, 0.1).value, 10.0, 1e-12);
}

TEST(IntegrateFunction, SaysWhereItGaveUpAndKeepsTheValue)
{
    // Seven steps of width 1/7 add up to 14.5 / 7; the eighth value serves just x = 1, where the
    // index becomes 7.
    const auto steps = [](double x) {
        const double values[] = {1, 3, 0.5, 2, 4, 1.5, 2.5, 2.5};
        return values[static_cast<int>(7 * x)];
    };
    const Integral integral = IntegrateFunction(steps, 0, 1, 1e-10);
    EXPECT_FALSE(integral.converged);
    EXPECT_NEAR(integral.value, 14.5 / 7, 1e-8);
    // The position must lie on a multiple of 1/7, where the steps meet.
    EXPECT_NEAR(7 * integral.failPosition, std::round(7 * integral.failPosition), 1e-6);

    int calls = 0;
    const auto bad = [&](double) { return ++calls, nan; };
    EXPECT_FALSE(IntegrateFunction(bad, 0, 1, 1e-10).converged);
    EXPECT_FALSE(
        IntegrateFunction(EllipseSpeed, 0, std::numeric_limits<double>::infinity(), 1e-10).converged);
    EXPECT_FALSE(IntegrateTrapezoidExtrapolated(bad, 0, 1, 1e-10).converged);
    // There is no flag here, so NaN values show up as a result of 0.
    EXPECT_EQ(IntegrateRombergPieces(bad, 0, 1, 0.1, false, 1e-10), 0.0);
    EXPECT_LE(calls, 100);

    // Noise that no refinement removes comes to an end.
    const auto scatter = [](double x) { return std::sin(1e9 * x * x); };
    const Integral noise = IntegrateFunction([&](double x) { return ++calls, scatter(x); }, 0, 1, 1e-10);
    EXPECT_FALSE(noise.converged);
    EXPECT_NEAR(noise.value, 0.0, 0.1);
    // The counter was not reset, so it still includes the calls made with bad.
    EXPECT_LE(calls, 600000);
}

TEST(IntegrateTrapezoidExtrapolated, SmoothFunctionsWithTheSignOfTheDirection)
{
    int calls = 0;
    const auto f = [&](double x) { return ++calls, std::exp(x); };
    EXPECT_NEAR(IntegrateTrapezoidExtrapolated(f, 0, 1, 1e-12).value, e - 1, 1e-14);
    // These are the ends of 32 equal intervals, so halving the intervals reuses the points already
    // evaluated.
    EXPECT_EQ(calls, 33);  // six refinements
    EXPECT_NEAR(IntegrateTrapezoidExtrapolated(f, 1, 0, 1e-12).value, 1 - e, 1e-14);
}

TEST(IntegrateRombergPieces, WalksFromTheSteepEnd)
{
    const auto steep = [](double x) { return 1 / (x + 1e-4); };
    const auto mirrored = [&](double x) { return steep(1 - x); };
    const double expected = std::log(1.0001 / 1e-4);
    // The flag tells that the steep end is the upper limit b, also when the range runs backwards.
    // Steps that are zero, negative, NaN or longer than the range must give the same integral.
    for (const double step : {0.0, -1.0, 1e-5, 0.3, 5.0, nan}) {
        EXPECT_NEAR(IntegrateRombergPieces(steep, 0, 1, step, false, 1e-10), expected, 1e-7) << step;
        EXPECT_NEAR(IntegrateRombergPieces(mirrored, 0, 1, step, true, 1e-10), expected, 1e-7) << step;
        EXPECT_NEAR(IntegrateRombergPieces(steep, 1, 0, step, true, 1e-10), -expected, 1e-7) << step;
    }
    EXPECT_NEAR(IntegrateRombergPieces([](double x) { return x * x; }, 0, 1, 0, false, 1e-10), 1.0 / 3, 1e-8);
}

}  // namespace
