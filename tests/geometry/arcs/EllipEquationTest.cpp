/*
 * Solves equations in the cosine and sine of an angle and checks the roots in two ways. A table of
 * equations with known angles is compared position by position, so the order of the roots counts
 * as well as their values. Random equations have no known answers: there the sign changes around
 * the circle give a lower bound for the number of roots, and each root is put back into the
 * equation.
 */
#include "norvane/geometry/arcs/EllipEquation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;

double ValueOf(const EllipEquation& e, double angle)
{
    const double c = std::cos(angle), s = std::sin(angle);
    return e[0] * c * c + e[1] * c * s + e[2] * s * s + e[3] * c + e[4] * s + e[5];
}

TEST(EllipEquation, KnownRootsInOrder)
{
    struct Case {
        const char* what;
        EllipEquation equation;
        std::vector<double> roots;
    };
    // The angles share no common range: -pi / 3 and 4 * pi / 3 stand in one list. An equation that
    // holds at every angle has to give no roots, just like one that holds at none.
    const Case cases[] = {
        {"cos = 0", {0, 0, 0, 1, 0, 0}, {pi / 2, -pi / 2}},
        {"cos = -1", {0, 0, 0, 1, 0, 1}, {pi}},
        {"cos = 1", {0, 0, 0, 1, 0, -1}, {0}},
        {"cos = 2", {0, 0, 0, 1, 0, -2}, {}},
        {"cos squared = 1/4", {1, 0, 0, 0, 0, -0.25}, {pi / 3, -pi / 3, 4 * pi / 3, 2 * pi / 3}},
        {"half a turn, which has no tangent", {1, 0, 0, 1, 0, 0}, {pi, -pi / 2, pi / 2}},
        {"nothing to solve", {}, {}},
        {"always true", {1, 0, 1, 0, 0, -1}, {}},
        {"never true", {1, 0, 1, 0, 0, 1}, {}},
        {"undefined", {std::nan(""), 0, 0, 1, 0, 0}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const DoubleVector roots = SolveEllipEquation(c.equation, 1e-12);
        ASSERT_EQ(roots.size(), int(c.roots.size()));
        for (int i = 0; i < roots.size(); ++i)
            EXPECT_NEAR(roots[i], c.roots[i], 1e-12);
    }
}

TEST(EllipEquation, FindsEveryChangeOfSign)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coefficient(-1.0, 1.0);
    for (int i = 0; i < 2000; ++i) {
        EllipEquation equation;
        for (double& c : equation)
            c = coefficient(engine);
        int changes = 0;
        constexpr int steps = 2000;
        for (int k = 0; k < steps; ++k) {
            // Two roots within one step leave the sign as it was, so this count can fall short of
            // the roots.
            changes += (ValueOf(equation, 2 * pi * k / steps) > 0.0) !=
                       (ValueOf(equation, 2 * pi * (k + 1) / steps) > 0.0);
        }
        const DoubleVector roots = SolveEllipEquation(equation, 1e-12);
        EXPECT_GE(roots.size(), changes) << i;
        // A quadratic in cosine and sine has at most four zeros in a turn.
        EXPECT_LE(roots.size(), 4) << i;
        for (const double root : roots)
            EXPECT_NEAR(ValueOf(equation, root), 0.0, 1e-14) << i;
    }
}

}  // namespace
