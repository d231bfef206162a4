/*
 * Checks the real roots that findRoots reports, first against a table and then against random
 * polynomials whose roots are chosen beforehand. Coefficients start with the constant term, so an
 * index is also a power of x. FromRoots and Product build the polynomials by multiplication, which
 * gives the expected roots without solving anything. The last test works out trimming, evaluation,
 * derivative and root bound on small numbers.
 */
#include "norvane/geometry/numeric/Polynomial.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>
#include <vector>

namespace {

/// The product of (x - root) for all roots.
DoubleVector FromRoots(const std::vector<double>& roots)
{
    DoubleVector c = {1.0};
    for (const double root : roots) {
        // Relies on a new vector starting at zero. Multiplying by root 2 turns {-1, 1} into {2,
        // -3, 1}: c[0] gives 2 at place 0 and -1 at place 1, c[1] takes 2 more from place 1 and
        // puts 1 at place 2.
        DoubleVector next(c.size() + 1);
        for (int i = 0; i < c.size(); ++i) {
            next[i] -= root * c[i];
            next[i + 1] += c[i];
        }
        c = next;
    }
    return c;
}

DoubleVector Product(const DoubleVector& a, const DoubleVector& b)
{
    // Degrees add up, so two quadratics with 3 coefficients each need 5 places.
    DoubleVector c(a.size() + b.size() - 1);
    for (int i = 0; i < a.size(); ++i) {
        for (int j = 0; j < b.size(); ++j)
            c[i + j] += a[i] * b[j];
    }
    return c;
}

TEST(Polynomial, RootsFromTheOutsideInwards)
{
    // Roots are compared by position, so {1, 3, 2} asks for both outer roots before the one
    // between them. A multiple root is listed once.
    const struct {
        const char* what;
        DoubleVector coefficients;
        std::vector<double> roots;
    } cases[] = {
        {"constant", {3}, {}},
        {"no coefficients", {}, {}},
        {"linear", {3, -2}, {1.5}},
        {"quadratic", {2, -3, 1}, {1, 2}},
        {"quadratic below zero", {2, 3, 1}, {-2, -1}},
        {"quadratic that loses digits", {1e-9, -1, 1}, {1.000000001e-9, 1 - 1.000000001e-9}},
        {"double root", {1, -2, 1}, {1}},
        {"quadratic without roots", {1, 0, 1}, {}},
        {"cubic", {-6, 11, -6, 1}, {1, 3, 2}},
        {"one real root", {-1, 0, 0, 1}, {1}},
        {"vanishing cubic term", {2, -3, 1, 1e-13}, {1, 2}},
        {"triple root", FromRoots({1, 1, 1}), {1}},
        {"two double roots", FromRoots({1, 1, 2, 2}), {1, 2}},
        {"root between two pairs", Product({-2, 1}, Product({2, 2, 1}, {26, -10, 1})), {2}},
        {"roots far apart", FromRoots({-1e5, 1e-3, 2}), {-1e5, 2, 1e-3}},
        {"too large", {1e300, 1, 1, 1, 1e-3}, {}},
        {"not a number", {1, std::numeric_limits<double>::quiet_NaN(), 1, 1}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const DoubleVector roots = Polynomial(c.coefficients).findRoots();
        // A wrong count has to stop the test here, because the loop indexes both lists. Its
        // tolerance is relative, so a root of 0 in the table would have to be met exactly.
        ASSERT_EQ(roots.size(), static_cast<int>(c.roots.size()));
        for (int i = 0; i < roots.size(); ++i)
            EXPECT_NEAR(roots[i], c.roots[i], 1e-7 * std::abs(c.roots[i]));
    }
}

TEST(Polynomial, EveryRootOfRandomPolynomialsAndNothingElse)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(-3, 3), height(0.1, 3);
    for (int i = 0; i < 10000; ++i) {
        const int degree = 3 + i % 4;
        std::vector<double> expected;
        // Draws again until the roots lie at least 0.05 apart; roots that nearly coincide react
        // too strongly to rounding for the 1e-7 below.
        while (static_cast<int>(expected.size()) < degree) {
            const double root = place(random);
            bool apart = true;
            for (const double other : expected)
                apart = apart && std::abs(root - other) >= 0.05;
            if (apart) expected.push_back(root);
        }
        // Since i / 4 moves on once per round of degrees, each degree meets each possible number
        // of pairs: degree 6 gets 0 to 3. A pair replaces two of the real roots, so the degree
        // stays.
        const int pairs = i / 4 % (degree / 2 + 1);
        expected.resize(degree - 2 * pairs);
        DoubleVector coefficients = FromRoots(expected);
        for (int k = 0; k < pairs; ++k) {
            // This factor is (x - a)^2 + b^2. With b at least 0.1 it stays above zero and adds no
            // real root.
            const double a = place(random), b = height(random);
            coefficients = Product(coefficients, {a * a + b * b, -2 * a, 1});
        }
        std::sort(expected.begin(), expected.end());
        DoubleVector roots = Polynomial(coefficients).findRoots();
        std::sort(roots.begin(), roots.end());
        ASSERT_EQ(roots.size(), static_cast<int>(expected.size())) << i;
        for (int k = 0; k < roots.size(); ++k)
            EXPECT_NEAR(roots[k], expected[k], 1e-7) << i;
    }
}

TEST(Polynomial, Parts)
{
    Polynomial p({1, -4, 0, 2, 1e-9});
    // The leading 1e-9 lies below the 1e-8 and goes, which leaves 1 - 4x + 2x^3. At 2 that is 1 -
    // 8 + 16 = 9, and its derivative -4 + 6x^2 is 20.
    p.trimDegree(1e-8);
    EXPECT_EQ(p.degree(), 3);
    EXPECT_EQ(p.evaluate(2), 9);
    EXPECT_EQ(p.derivative().evaluate(2), 20);
    EXPECT_EQ(p.rootBound(), 2);
    EXPECT_EQ(Polynomial({7}).derivative().evaluate(2), 0);
    EXPECT_EQ(Polynomial({7}).rootBound(), 0);
}

}  // namespace
