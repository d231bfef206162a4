/*
 * Checks how a knot vector groups nearly equal knots, finds the stretch that holds a parameter and
 * splits in two. The three share one rule: knots closer than a tolerance count as one, so
 * stretches between them have no length and must not be chosen or created.
 */
#include "norvane/geometry/splines/RyGeKnotVector.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace Norvane::Ko::detail;

namespace {

std::vector<double> Values(const RyGeKnotVector& knots)
{
    return {knots.begin(), knots.end()};
}

TEST(RyGeKnotVector, GroupsOfEqualKnots)
{
    const RyGeKnotVector knots({0, 0, 0, 1, 2, 2, 2});
    EXPECT_EQ(knots.multiplicityAt(1), 3);
    EXPECT_EQ(knots.multiplicityAt(3), 1);
    // There are seven knots, so index 7 is past the end and counts none instead of failing.
    EXPECT_EQ(knots.multiplicityAt(7), 0);
    EXPECT_EQ(knots.multiplicityOf(2 + 5e-10), 3);
    EXPECT_EQ(knots.multiplicityOf(1.5), 0);
    EXPECT_EQ(knots.numIntervals(), 2);
    EXPECT_EQ(knots.getDistinctKnots(), (std::vector<double>{0, 1, 2}));
    // Degree 2 needs three equal knots at both ends, which are there; degree 3 would need four.
    EXPECT_TRUE(knots.isClamped(2));
    EXPECT_FALSE(knots.isClamped(3));
    // The first argument raises the multiplicity of each group by one: 3, 1, 3 becomes 4, 2, 4.
    EXPECT_EQ(Values(RyGeKnotVector(1, knots)), (std::vector<double>{0, 0, 0, 0, 1, 1, 2, 2, 2, 2}));

    // 0 and 0.25 lie within 0.5 and merge, and the group takes the value of its last knot, 0.25. 1
    // is 0.75 further on and starts a new group.
    const std::vector<KnotGroup> groups = GroupKnots(std::vector<double>{0, 0.25, 1, 3}, 0.5);
    ASSERT_EQ(groups.size(), 3u);
    EXPECT_EQ(groups[0].value, 0.25);
    EXPECT_EQ(groups[0].multiplicity, 2);
    EXPECT_EQ(groups[2].value, 3);

    // A difference of exactly the tolerance makes knots neither equal nor distinct.
    const RyGeKnotVector close({0, 0.5, 1}, 0.5);
    EXPECT_EQ(close.multiplicityAt(1), 1);
    EXPECT_EQ(close.numIntervals(), 0);
    EXPECT_EQ(RyGeKnotVector().numIntervals(), 0);
}

TEST(RyGeKnotVector, FindsTheStretchOfAParameter)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    struct Case {
        const char* what;
        std::vector<double> knots;
        int order;
        double t;
        int span;
    };
    // The span is the index of the knot that begins the stretch. A parameter on an inner knot
    // belongs to the stretch after it, but at or behind the end the last stretch with a length is
    // taken: for 0, 3, 7, 7 and t = 7 that is 1, not the empty stretch at 2.
    const Case cases[] = {
        {"first", {0, 0, 0, 1, 2, 2, 2}, 3, 0.5, 2},
        {"on a knot", {0, 0, 0, 1, 2, 2, 2}, 3, 1, 3},
        {"at the end", {0, 0, 0, 1, 2, 2, 2}, 3, 2, 3},
        {"far behind", {0, 0, 0, 1, 2, 2, 2}, 3, infinity, 3},
        {"far before", {0, 0, 0, 1, 2, 2, 2}, 3, -infinity, 2},
        {"inner knot twice", {0, 0, 0, 1, 1, 2, 2, 2}, 3, 1, 4},
        {"first stretch without length", {0, 1, 2, 2, 3, 4, 5}, 3, -1, 3},
        {"vertices of a polyline", {0, 3, 7, 7}, 1, 7, 1},
        {"no stretch with a length", {2, 2, 2}, 1, 2, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(RyGeKnotVector(c.knots).findSpan(c.order, c.t), c.span);
    }
}

TEST(RyGeKnotVector, Splits)
{
    const RyGeKnotVector knots({0, 0, 0, 0, 1, 2, 2, 2, 2});
    // All three parameters count as the knot 1, so both halves get exactly 1 four times. Inserting
    // 1 - 5e-10 as a new knot would leave a tiny stretch beside it.
    for (const double t : {1.0, 1.0 - 5e-10, 1.0 + 5e-10}) {
        const auto [first, second] = knots.split(t, 4);
        EXPECT_EQ(Values(first), (std::vector<double>{0, 0, 0, 0, 1, 1, 1, 1})) << t;
        EXPECT_EQ(Values(second), (std::vector<double>{1, 1, 1, 1, 2, 2, 2, 2})) << t;
    }
    const auto [first, second] = knots.split(1.5, 4);
    EXPECT_EQ(Values(first), (std::vector<double>{0, 0, 0, 0, 1, 1.5, 1.5, 1.5, 1.5}));
    EXPECT_EQ(second.length(), 8);
}

}  // namespace
