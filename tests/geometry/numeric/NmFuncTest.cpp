/*
 * Finds roots and minima of functions of one variable, with and without a derivative. Tables of
 * awkward functions check single roots, minima and the list of roots in an interval, and random
 * functions add cases whose answers are known by construction. Counters inside the lambdas limit
 * how many evaluations a search may spend. Searches write their result through a reference, so
 * many checks concern what that variable holds after success or failure.
 */
#include "norvane/geometry/numeric/NmFunc.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>

namespace {

using std::numbers::pi;
const double infinity = std::numeric_limits<double>::infinity();
const double nan = std::numeric_limits<double>::quiet_NaN();

TEST(NmFunc, FindsARootOnlyWhereTheSignChanges)
{
    const NmFunc::Function line = [](double x) { return x - 1.0; };
    const NmFunc::Function one = [](double) { return 1.0; };
    // The steep case defeats a plain Newton step: at 0 the derivative is about 1.1e-8, so the step
    // would jump some 1.4e8 away, far out of the range. In the flat case a value of 1e-12 still
    // lies 0.004 from the root, while 1e-60 lies 1e-12 from it. The last case has numbers of
    // opposite sign at the two ends and NaN everywhere between, so looking at the ends alone does
    // not reveal it.
    const struct {
        const char* what;
        NmFunc::Function f, df;
        double a, b, tol;
        bool found;
        double root;
    } cases[] = {
        {"inside", line, one, 0, 3, 1e-12, true, 1},
        {"at the lower end", line, one, 1, 3, 1e-12, true, 1},
        {"at the upper end", line, one, 0, 1, 1e-12, true, 1},
        {"beside", line, one, 2, 3, 1e-12, false, 0},
        {"without tolerance", line, one, 0, 3, 0, true, 1},
        {"far away", [](double x) { return x - 123456789.1; }, one, -1e21, 1e21, 0, true, 123456789.1},
        {"steep", [](double x) { return std::atan(1e9 * (x - 0.3)); },
         [](double x) { return 1e9 / (1 + 1e18 * (x - 0.3) * (x - 0.3)); }, 0, 1, 1e-12, true, 0.3},
        {"flat", [](double x) { return std::pow(x - 0.3, 5); },
         [](double x) { return 5 * std::pow(x - 0.3, 4); }, 0, 1, 1e-60, true, 0.3},
        {"infinite range", line, one, -infinity, infinity, 1e-12, false, 0},
        {"range not a number", line, one, nan, 3, 1e-12, false, 0},
        {"value not a number", [](double x) { return x == 0 || x == 1 ? x - 0.5 : nan; }, one, 0, 1, 1e-12,
         false, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // No case has its root at -7, so a failed search that writes to its argument shows up
        // below.
        double x = -7.0, newton = -7.0;
        EXPECT_EQ(NmFunc(c.f).findRootBetween(x, c.a, c.b, c.tol), c.found);
        EXPECT_EQ(NmFuncC1(c.f, c.df, c.a, c.b).findRoot(newton, c.tol), c.found);
        EXPECT_NEAR(x, c.found ? c.root : -7.0, 1e-11);
        EXPECT_NEAR(newton, c.found ? c.root : -7.0, 1e-11);
    }
}

TEST(NmFuncC1, ARootThatOnlyTouchesZeroIsNoChangeOfSign)
{
    // The values at the ends are 1 and 4, both positive, so the zero between them goes unreported
    // and x keeps its 5.
    const NmFuncC1 square([](double x) { return x * x; }, [](double x) { return 2 * x; }, -1, 2);
    double x = 5.0;
    EXPECT_FALSE(square.findRoot(x, 1e-12));
    EXPECT_EQ(x, 5.0);
}

struct Valley {
    const char* what;
    std::function<double(double)> f, df;  // with the minimum at 0
};

// The wave has its next crests at pi on either side, beyond the widest bracket of 3, so the
// bracket holds a single valley. The kink has a derivative that jumps from -1 to 1 without passing
// zero.
const Valley valleys[] = {
    {"parabola", [](double x) { return x * x; }, [](double x) { return 2 * x; }},
    {"catenary", [](double x) { return std::cosh(x); }, [](double x) { return std::sinh(x); }},
    {"lopsided", [](double x) { return std::exp(x) - x; }, [](double x) { return std::exp(x) - 1; }},
    {"wave", [](double x) { return -std::cos(x); }, [](double x) { return std::sin(x); }},
    {"kink", [](double x) { return std::abs(x); }, [](double x) { return x < 0 ? -1.0 : 1.0; }},
};

TEST(NmFunc, MinimumInAnyBracket)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> width(0.1, 3.0), unit(0, 1);
    constexpr double tol = 1e-12;
    for (const Valley& valley : valleys) {
        SCOPED_TRACE(valley.what);
        for (int i = 0; i < 300; ++i) {
            // The place and the two widths are drawn one after the other, so the minimum can sit
            // close to one end of the bracket.
            const double place = 10 * unit(random) - 5, a = place - width(random), c = place + width(random);
            int calls = 0;
            const auto f = [&](double x) { return ++calls, valley.f(x - place); };
            const auto df = [&](double x) { return ++calls, valley.df(x - place); };
            // The start may be higher than one of the ends, as the bracket promises only that the
            // minimum lies between a and c.
            const double start = a + (c - a) * unit(random);

            double b = start, fMin;
            EXPECT_TRUE(NmFunc(f).minimize(a, b, c, fMin, tol));
            // Without a derivative the place is known less well than the value: for the parabola,
            // 2e-6 beside the minimum the value has risen by 4e-12, which is 4 * tol.
            EXPECT_NEAR(b, place, 2e-6);
            EXPECT_NEAR(fMin, valley.f(0), 4 * tol);
            EXPECT_LE(calls, 100);

            calls = 0;
            // The start is restored inside the call, since b holds the previous result. The count
            // now includes evaluations of both the function and its derivative.
            EXPECT_TRUE(NmFuncC1(f, df, a, c).minimizeInInterval(b = start, fMin, tol));
            EXPECT_NEAR(b, place, 1e-9);
            EXPECT_LE(calls, 60);
        }
    }
}

TEST(NmFuncC1, MinimumIsNeverHigherThanTheStart)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(0, 1);
    for (int i = 0; i < 1000; ++i) {
        const double p = 6 * unit(random), q = 6 * unit(random), start = 6 * unit(random) - 3;
        // Two waves of different length give several valleys, so which one is found is left open;
        // the result just may not lie above the start.
        const NmFuncC1 hills([&](double x) { return std::cos(4 * x + p) + std::cos(2.3 * x + q); },
                             [&](double x) { return -4 * std::sin(4 * x + p) - 2.3 * std::sin(2.3 * x + q); },
                             -3, 3);
        double x = start, fMin;
        ASSERT_TRUE(hills.minimizeInInterval(x, fMin, 1e-16));
        EXPECT_LE(fMin, hills.f(start) + 1e-15);
        // A minimum is either exactly at a bound or at a place where the slope vanishes.
        EXPECT_TRUE(std::abs(x) == 3 || std::abs(hills.df(x)) < 1e-10) << x;
    }
}

TEST(NmFunc, MinimumAtAnEnd)
{
    const auto identity = [](double x) { return x; };
    const auto one = [](double) { return 1.0; };
    // The function rises throughout, so the minimum is the lower end itself, and it must be
    // returned exactly, not merely approached.
    double b = 1.0, fMin;
    EXPECT_TRUE(NmFunc(identity).minimize(0, b, 2, fMin, 1e-10));
    EXPECT_EQ(b, 0.0);
    EXPECT_EQ(fMin, 0.0);
    EXPECT_TRUE(NmFuncC1(identity, one).minimize(-1, b = 0, 2, fMin, 1e-10));
    EXPECT_EQ(b, -1.0);
    EXPECT_FALSE(NmFunc([](double) { return nan; }).minimize(0, b, 2, fMin, 1e-10));
    EXPECT_FALSE(NmFuncC1(identity, one).minimize(0, b, nan, fMin, 1e-10));
}

TEST(NmFuncC1, AllRootsOnce)
{
    const auto power = [](std::vector<double> c) {  // polynomial with ascending coefficients
        return [c](double x) {
            double value = 0.0;
            // Horner's scheme starts at the highest coefficient: {0.02, -0.3, 1} at 0.1 goes 1,
            // -0.2, 0, so 0.1 is a root.
            for (auto i = c.rbegin(); i != c.rend(); ++i)
                value = value * x + *i;
            return value;
        };
    };
    // With two roots in one piece, the ends have the values 0.02 and 0.72, and comparing signs
    // there would miss both. The case that is flat at both ends runs from -0.5 to 25.5 with zero
    // slope at 0 and pi / 2, so a Newton step cannot start from either end.
    const struct {
        const char* what;
        NmFuncC1 function;
        int pieces;
        std::vector<double> roots;
    } cases[] = {
        {"wave",
         {[](double x) { return std::sin(x); }, [](double x) { return std::cos(x); }, 0, 10},
         10,
         {0, pi, 2 * pi, 3 * pi}},
        {"beside a root at the end",
         {[](double x) { return std::sin(x); }, [](double x) { return std::cos(x); }, 0, 5.3},
         1,
         {0, pi}},
        {"two in one piece", {power({0.02, -0.3, 1}), power({-0.3, 2}), 0, 1}, 1, {0.1, 0.2}},
        {"three in one piece",
         {power({-0.14, 0.83, -1.6, 1}), power({0.83, -3.2, 3}), 0, 1},
         1,
         {0.4, 0.5, 0.7}},
        {"in the middle of the piece", {power({-0.5, 1}), power({1}), 0, 1}, 1, {0.5}},
        {"where pieces meet", {power({-0.5, 1}), power({1}), 0, 1}, 2, {0.5}},
        {"at both ends", {power({0, -1, 1}), power({-1, 2}), 0, 1}, 3, {0, 1}},
        {"touching at an end", {power({0, 0, -0.75, 1}), power({0, -1.5, 3}), 0, 1}, 1, {0, 0.75}},
        {"beside a place where it touches", {power({0, 0, -0.1, 1}), power({0, -0.2, 3}), 0, 1}, 1, {0, 0.1}},
        {"flat at both ends, with opposite signs",
         {[](double x) { return std::pow(1 + 8 * std::pow(std::sin(x), 2), 1.5) - 1.5; },
          [](double x) { return 12 * std::sqrt(1 + 8 * std::pow(std::sin(x), 2)) * std::sin(2 * x); }, 0,
          pi / 2},
         1,
         {std::asin(std::sqrt((std::pow(1.5, 2.0 / 3.0) - 1) / 8))}},
        {"none", {power({1, 0, 1}), power({0, 2}), -1, 1}, 5, {}},
        {"no pieces", {power({-0.5, 1}), power({1}), 0, 1}, 0, {}},
        {"empty interval", {power({-0.5, 1}), power({1}), 1, 0}, 4, {}},
        {"infinite interval", {power({-0.5, 1}), power({1}), 0, infinity}, 4, {}},
        {"not a number", {[](double) { return nan; }, power({1}), 0, 1}, 4, {}},
        {"wrong derivative", {power({1}), power({1e300}), 0, 1}, 4, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<double> roots = c.function.findAllRoots(c.pieces, 10.0);
        // The sizes must match before the loop indexes both lists. This also catches a root
        // reported twice, such as 0.5 where two pieces meet, and the loop then expects ascending
        // order.
        ASSERT_EQ(roots.size(), c.roots.size());
        for (std::size_t i = 0; i < roots.size(); ++i)
            EXPECT_NEAR(roots[i], c.roots[i], 1e-7);
    }
}

TEST(NmFuncC1, FindsWhereTheFunctionOnlyTouchesZero)
{
    const NmFuncC1 square([](double x) { return (x - 0.3) * (x - 0.3); },
                          [](double x) { return 2 * (x - 0.3); }, 0, 1);
    const std::vector<double> roots = square.findAllRoots(1, 1.0);
    // Rounding can make one touching place look like several roots, so their number is left open.
    ASSERT_FALSE(roots.empty());
    for (const double root : roots)
        EXPECT_NEAR(root, 0.3, 2e-8);
}

TEST(NmFuncC1, RootsOfRandomFunctions)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(0, 1);
    for (int i = 0; i < 2000; ++i) {
        // One root in some of the pieces.
        std::vector<double> expected;
        for (int piece = 0; piece < 18; ++piece) {
            // Roots stay 0.05 away from the borders of their piece, so neighbours are at least 0.1
            // apart and the list is already ascending.
            if (unit(random) < 0.2) expected.push_back(piece + 0.05 + 0.9 * unit(random));
        }
        int calls = 0;
        const auto f = [&](double x) {
            ++calls;
            // Without roots the empty product is 1, so the function has no zero and the result
            // must be empty.
            double product = 1.0;
            for (const double root : expected)
                product *= x - root;
            return product;
        };
        const auto df = [&](double x) {
            double sum = 0.0;
            for (std::size_t k = 0; k < expected.size(); ++k) {
                // The product rule leaves out one factor per term: for roots 1 and 3 at x = 2 the
                // terms are -1 and 1, and the slope is 0.
                double product = 1.0;
                for (std::size_t j = 0; j < expected.size(); ++j)
                    product *= j == k ? 1.0 : x - expected[j];
                sum += product;
            }
            return sum;
        };
        const std::vector<double> roots = NmFuncC1(f, df, 0, 18).findAllRoots(18, 1e-10);
        ASSERT_EQ(roots.size(), expected.size()) << i;
        for (std::size_t k = 0; k < roots.size(); ++k)
            EXPECT_NEAR(roots[k], expected[k], 1e-11);
        EXPECT_LE(calls, 300);
    }
}

}  // namespace
