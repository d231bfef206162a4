/*
 * Minimizes functions of several variables inside a box, first along one direction and then with
 * conjugate gradients over the whole box. Most cases use a bowl, the squared distance from a
 * chosen place, because its minimum inside the bounds can be written down directly. Both searches
 * take the start in x and leave the end there, with the value reached in fMin.
 */
#include "norvane/geometry/numeric/NmFuncN.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

using namespace Norvane::Ko::detail;

namespace {

constexpr double tol = 1e-10;
const double infinity = std::numeric_limits<double>::infinity();

/// The squared distance from `place`.
NmFuncNC1 Bowl(const DoubleVector& place, const DoubleVector& lower, const DoubleVector& upper)
{
    // The lambdas copy the place, so the returned function stays valid after the arguments are
    // gone.
    return {[=](const DoubleVector& x) { return (x - place).dot(x - place); },
            [=](const DoubleVector& x) { return 2.0 * (x - place); }, lower, upper};
}

TEST(NmFuncN, MinimumAlongADirection)
{
    using enum LineSearchResult;
    // The length of d does not limit the search: with 0.1 it still travels from 0 to the bound at
    // 1. Along a bound, the part of d that points out of the box is dropped, so (-1, 1) from (0,
    // 0.5) slides straight up to (0, 0.75).
    const struct {
        const char* what;
        DoubleVector place, x, d;
        LineSearchResult result;
        DoubleVector end;
    } cases[] = {
        {"inside", {0.25, 0.5}, {0, 0.5}, {1, 0}, foundMinimum, {0.25, 0.5}},
        {"beyond the bounds", {3, 0.5}, {0, 0.5}, {0.1, 0}, reachedBounds, {1, 0.5}},
        {"uphill", {0.25, 0.5}, {0.5, 0.5}, {1, 0}, noDecrease, {0.5, 0.5}},
        {"out of the bounds", {-1, 0.5}, {0, 0.5}, {-1, 0}, noDirection, {0, 0.5}},
        {"along a bound", {-1, 0.75}, {0, 0.5}, {-1, 1}, foundMinimum, {0, 0.75}},
        {"no direction", {1, 1}, {0, 0}, {tol, tol}, noDirection, {0, 0}},
        {"start outside", {0.25, 0.5}, {-5, 0.5}, {1, 0}, foundMinimum, {0.25, 0.5}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const NmFuncNC1 bowl = Bowl(c.place, {0, 0}, {1, 1});
        const NmFuncN withoutGradient(bowl.f, {0, 0}, {1, 1});
        // The cast gives both list entries the same pointer type, so one loop covers the function
        // with and without a gradient.
        for (const NmFuncN* function : {&withoutGradient, static_cast<const NmFuncN*>(&bowl)}) {
            DoubleVector x = c.x, d = c.d;
            double fMin;
            EXPECT_EQ(function->minimize(x, d, fMin, tol), c.result);
            // Near the minimum the value grows with the square of the distance, so 1e-6 in place
            // matches 1e-12 in value.
            EXPECT_LT((x - c.end).maxAbs(), 1e-6);
            EXPECT_NEAR(fMin, bowl.f(x), 1e-12);
        }
    }
}

TEST(MinimizeConjugateGradient, WhereTwoCurvesMeet)
{
    const auto distance = [](const DoubleVector& x) {  // from (s, s^2) to (t, 1 - t)
        return DoubleVector{x[0] - x[1], x[0] * x[0] - 1 + x[1]};
    };
    const NmFuncNC1 function([&](const DoubleVector& x) { return distance(x).dot(distance(x)); },
                             [&](const DoubleVector& x) {
                                 const DoubleVector d = distance(x);
                                 // By the chain rule, s moves the two components by 1 and 2s, and
                                 // t moves them by -1 and 1.
                                 return DoubleVector{2 * d[0] + 4 * d[1] * x[0], 2 * d[1] - 2 * d[0]};
                             },
                             {0, 0}, {1, 1});
    DoubleVector x = {0.2, 0.9};
    double fMin;
    ASSERT_TRUE(MinimizeConjugateGradient(function, x, fMin, tol));
    // The curves meet where s^2 = 1 - s, which gives s = (sqrt(5) - 1) / 2, and t is the same.
    EXPECT_NEAR(x[0], 0.6180339887, 1e-8);
    EXPECT_NEAR(x[1], 0.6180339887, 1e-8);
    EXPECT_LT(fMin, 1e-16);
}

TEST(MinimizeConjugateGradient, ClosestPlaceInsideTheBounds)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-3, 3);
    for (int i = 0; i < 300; ++i) {
        const int n = 1 + i % 6;
        const auto anywhere = [&](double) { return unit(random); };
        const DoubleVector place = DoubleVector(n).apply(anywhere);
        const bool bounded = i % 2 == 0;
        DoubleVector lower(n), upper(n), x = DoubleVector(n).apply(anywhere);
        lower.assign(n, bounded ? -1.0 : -infinity);
        upper.assign(n, bounded ? 1.0 : infinity);
        double fMin;
        ASSERT_TRUE(MinimizeConjugateGradient(Bowl(place, lower, upper), x, fMin, tol)) << i;
        // The bowl is a sum of one term per coordinate, so each can be clamped alone: a place of
        // 2.4 gives 1 with bounds and stays 2.4 without.
        for (int k = 0; k < n; ++k)
            EXPECT_NEAR(x[k], std::max(lower[k], std::min(place[k], upper[k])), 1e-8) << i;
    }
}

TEST(MinimizeConjugateGradient, ComesToAnEndWithoutNumbers)
{
    const double nan = std::numeric_limits<double>::quiet_NaN();
    for (const double badTol : {0.0, -1.0, nan, tol}) {
        DoubleVector x = {0.5, 0.5};
        double fMin;
        EXPECT_FALSE(MinimizeConjugateGradient(Bowl({nan, 0}, {0, 0}, {1, 1}), x, fMin, badTol));
        // The result is ignored because a bad tolerance may count as failure; what matters is that
        // the search ends with finite numbers.
        MinimizeConjugateGradient(Bowl({1, 2}, {-infinity, -infinity}, {infinity, infinity}), x, fMin,
                                  badTol);
        EXPECT_TRUE(x.isFinite());
    }
}

}  // namespace
