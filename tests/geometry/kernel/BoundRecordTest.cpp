/*
 * Checks bound records, which are built here as points, axis-parallel boxes or a base corner with
 * up to three edges. Tables of chosen cases cover containment and separation with touching, flat
 * and undefined input, and a separate calculation with separating axes judges random pairs. Curves
 * given by formulas are turned into sample lists, and the bounds computed from those are compared
 * with the formulas.
 */
#include "norvane/geometry/kernel/BoundRecord.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <random>

#include "norvane/geometry/kernel/RyGeMatrix3d.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double tol = 1e-10;

BoundRecord Point(const RyGePoint3d& p)
{
    BoundRecord r;
    InitBoundRecordAsPoint(r, 3, &p.x);
    return r;
}

BoundRecord Box(const RyGePoint3d& a, const RyGePoint3d& b)
{
    BoundRecord r;
    InitBoundRecordAsBox(r, 3, &a.x, &b.x);
    return r;
}

BoundRecord Parallelepiped(const RyGePoint3d& base, const std::vector<RyGeVector3d>& edges)
{
    // There is room for three edges at most. The pointers lead into the caller's vectors, whose x,
    // y and z are read as three doubles in a row.
    const double* pointers[3];
    std::transform(edges.begin(), edges.end(), pointers, [](const RyGeVector3d& e) { return &e.x; });
    BoundRecord r;
    InitBoundRecord(r, 3, &base.x, static_cast<int>(edges.size()), pointers);
    return r;
}

bool Contains(const BoundRecord& r, const RyGePoint3d& p, double within = tol)
{
    return r.contains(&p.x, within);
}

TEST(BoundRecord, ContainsPointOrRay)
{
    const BoundRecord box = Box({1, 0, 1}, {0, 1, 0});
    const BoundRecord skewed = Parallelepiped({0, 0, 0}, {{1, 0, 0}, {0, 1, 0}, {1, 0, 1}});
    const BoundRecord sheet = Parallelepiped({0, 0, 0}, {{2, 0, 0}, {0, 2, 0}});
    const double nan = std::numeric_limits<double>::quiet_NaN();
    // The ray runs from p towards greater x. At y = z = 0.5 the skewed record covers x from 0.5 to
    // 1.5, so a ray from 0.4 meets it and one from 1.6 does not. Boxes ignore the tolerance: 1 +
    // 1e-15 is outside although tol is 1e-10.
    const struct {
        const char* what;
        const BoundRecord& record;
        RyGePoint3d p;
        bool inside, rayMeets;
    } cases[] = {
        {"corner of a box", box, {1, 1, 1}, true, true},
        {"boxes are exact", box, {1 + 1e-15, 0, 0}, false, false},
        {"box ahead of the ray", box, {-5, 0.5, 0.5}, false, true},
        {"in a skewed record", skewed, {1.4, 0.5, 0.5}, true, true},
        {"beside a skewed record", skewed, {0.4, 0.5, 0.5}, false, true},
        {"behind a skewed record", skewed, {1.6, 0.5, 0.5}, false, false},
        {"in a sheet", sheet, {1, 1, 1e-12}, true, true},
        {"above a sheet", sheet, {1, 1, 0.5}, false, false},
        {"not a number", skewed, {1, nan, 0.5}, false, false},
        {"not a number in a sheet", sheet, {1, 1, nan}, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(Contains(c.record, c.p), c.inside);
        EXPECT_EQ(c.record.containsBySimplex(DoubleVector(&c.p.x, 3), tol), c.rayMeets);
    }
}

TEST(BoundRecord, PointsAndBoxesDisjoint)
{
    const BoundRecord unit = Box({0, 0, 0}, {1, 1, 1});
    const BoundRecord rod = Parallelepiped({-1, -1, -1}, {{3, 3, 3}});
    // The rod is the diagonal from (-1, -1, -1) to (2, 2, 2). Points count as the same when 1e-11
    // apart but not when 1e-9 apart, while two boxes are compared exactly.
    const struct {
        const char* what;
        BoundRecord a, b;
        bool disjoint;
    } cases[] = {
        {"touching boxes", unit, Box({1, 0, 0}, {2, 1, 1}), false},
        {"boxes hardly apart", unit, Box({1 + 1e-15, 0, 0}, {2, 1, 1}), true},
        {"rod through a box", unit, rod, false},
        {"rod beside a box", Box({2, 0, 0}, {3, 1, 1}), rod, true},
        {"point in a box", unit, Point({0.5, 0.5, 0.5}), false},
        {"point on a rod", Point({1, 1, 1}), rod, false},
        {"point beside a rod", rod, Point({1, 1, 1.1}), true},
        {"same point", Point({1, 2, 3}), Point({1, 2, 3 + 1e-11}), false},
        {"two points", Point({1, 2, 3}), Point({1, 2, 3 + 1e-9}), true},
        {"point as a box", Box({1, 1, 1}, {1, 1, 1}), rod, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(BoundRecord::isDisjoint(c.a, c.b, tol), c.disjoint) << c.what;
        EXPECT_EQ(BoundRecord::isDisjoint(c.b, c.a, tol), c.disjoint) << c.what;
    }
}

/// How far two parallelepipeds are apart along the best axis of all that can separate them; negative when
/// they overlap.
double Gap(const BoundRecord& a, const BoundRecord& b)
{
    const auto edge = [](const BoundRecord& r, int k) {
        return RyGeVector3d{r.edges[k % 3][0], r.edges[k % 3][1], r.edges[k % 3][2]};
    };
    // Two parallelepipeds are apart exactly when one of 15 axes separates them: three face normals
    // of each, and nine products of an edge of one with an edge of the other.
    std::vector<RyGeVector3d> axes;
    for (int i = 0; i < 3; ++i) {
        axes.push_back(edge(a, i).crossProduct(edge(a, i + 1)));
        axes.push_back(edge(b, i).crossProduct(edge(b, i + 1)));
        for (int j = 0; j < 3; ++j)
            axes.push_back(edge(a, i).crossProduct(edge(b, j)));
    }
    double widest = -std::numeric_limits<double>::infinity();
    for (RyGeVector3d& axis : axes) {
        axis.normalizeInPlace();
        const auto range = [&](const BoundRecord& r) {
            const double start = axis.dotProduct({r.lower[0], r.lower[1], r.lower[2]});
            // An edge that points along the axis moves the upper end, index 1, and one against it
            // moves the lower. From start 1, edges of 2 and -3 give -2 to 3.
            std::array<double, 2> ends = {start, start};
            for (int k = 0; k < 3; ++k)
                ends[axis.dotProduct(edge(r, k)) > 0.0] += axis.dotProduct(edge(r, k));
            return ends;
        };
        // Which difference is the gap depends on which body comes first; both are negative where
        // the two ranges overlap.
        widest = std::max({widest, range(b)[0] - range(a)[1], range(a)[0] - range(b)[1]});
    }
    return widest;
}

TEST(BoundRecord, ParallelepipedsDisjointExactlyWhenAnAxisSeparatesThem)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    int apart = 0, together = 0, wrong = 0;
    for (int i = 0; i < 20000; ++i) {
        // Whole numbers make many edges parallel or coplanar, where the exchange steps have ties.
        const bool whole = i % 2 == 0;
        // The size of b runs from 0.01 to 100. Its offset below grows with it, so that both
        // outcomes stay frequent.
        const double sizeOfB = whole ? 2.0 : std::pow(10.0, 2 * unit(random));
        const auto vector = [&](double size) {
            const RyGeVector3d v = {size * unit(random), size * unit(random), size * unit(random)};
            return whole ? RyGeVector3d{std::round(v.x), std::round(v.y), std::round(v.z)} : v;
        };
        const BoundRecord a = Parallelepiped({}, {vector(2), vector(2), vector(2)});
        const BoundRecord b = Parallelepiped(RyGePoint3d() + vector(1 + 0.5 * sizeOfB),
                                             {vector(sizeOfB), vector(sizeOfB), vector(sizeOfB)});
        const double gap = Gap(a, b);
        // Pairs that just touch are left out, as rounding and tol would decide them.
        if (std::abs(gap) < 1e-6) continue;
        (gap > 0.0 ? apart : together)++;
        wrong += BoundRecord::isDisjoint(a, b, tol) != (gap > 0.0);
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(apart, 3000);
    EXPECT_GT(together, 3000);
}

TEST(BoundRecord, TransformKeepsABoxOnlyAlongTheAxes)
{
    // The first matrix flips x and doubles y; the second is a quarter turn about z that takes (x,
    // y) to (-y, x).
    DoubleMatrix mirror(3, 3), turn(3, 3);
    mirror(0, 0) = -1.0;
    mirror(1, 1) = 2.0;
    mirror(2, 2) = 1.0;
    turn(0, 1) = -1.0;
    turn(1, 0) = turn(2, 2) = 1.0;

    BoundRecord r = Box({0, 0, 0}, {1, 1, 3});
    // The measure is the square of the longest edge, here 3 * 3.
    EXPECT_EQ(r.extentMeasure(), 9.0);
    r.transformBy(mirror);
    ASSERT_TRUE(r.isBox());
    EXPECT_TRUE(Contains(r, {-1, 2, 3}));
    EXPECT_FALSE(Contains(r, {0.1, 0, 0}));
    r.transformBy(turn);
    // The record now spans x from -2 to 0 and y from -1 to 0. Its faces still lie along the axes,
    // yet the turn leaves it with three edges.
    EXPECT_EQ(r.edges.size(), 3);
    EXPECT_EQ(r.extentMeasure(), 9.0);
    EXPECT_TRUE(Contains(r, {-1, -0.5, 1}));
    EXPECT_FALSE(Contains(r, {-1, 0.5, 1}));
}

struct Curve {
    std::function<RyGePoint3d(double)> point;
    std::function<RyGeVector3d(double)> derivative;
};

// Spreads steps + 1 samples evenly over t from 0 to 1. Derivatives are with respect to t, so the
// spacing handed to ComputeOrientedBounds must be 1 / steps.
SampleList Sample(const Curve& curve, int steps)
{
    SampleList list(6);
    for (int i = 0; i <= steps; ++i) {
        const double t = static_cast<double>(i) / steps;
        const RyGePoint3d p = curve.point(t);
        const RyGeVector3d d = curve.derivative(t);
        list.insertAfterCurrent(std::array{p.x, p.y, p.z, d.x, d.y, d.z});
    }
    return list;
}

TEST(ComputeOrientedBounds, EncloseTheCurveBetweenItsSamples)
{
    const Curve arc = {[](double t) { return RyGePoint3d{5e5 + std::cos(3 * t), std::sin(3 * t), 2.0}; },
                       [](double t) { return RyGeVector3d{-3 * std::sin(3 * t), 3 * std::cos(3 * t), 0.0}; }};
    const Curve helix = {
        [](double t) { return RyGePoint3d{std::cos(20 * t), std::sin(20 * t), 5 * t}; },
        [](double t) { return RyGeVector3d{-20 * std::sin(20 * t), 20 * std::cos(20 * t), 5}; }};
    for (const Curve& curve : {arc, helix}) {
        BoundRecord r;
        int steps = 8;
        // A false result means the samples are too coarse, so their number is doubled until the
        // bounds are accepted, with 512 steps as the last try.
        for (; steps < 1000; steps *= 2) {
            const SampleList list = Sample(curve, steps);
            if (ComputeOrientedBounds(list, 3, 0, list.tail(), 1.0 / steps, r, 0.0)) break;
        }
        ASSERT_LT(steps, 1000);
        // Most of these points lie between samples, where a bound drawn around the samples alone
        // could miss the curve.
        for (int i = 0; i <= 1000; ++i)
            ASSERT_TRUE(Contains(r, curve.point(i / 1000.0), 1e-9)) << i;
        EXPECT_LT(r.extentMeasure(), 40.0);
    }
}

TEST(ComputeOrientedBounds, StraightLineHasOneEdgeThatGrowsAtBothEnds)
{
    const Curve line = {[](double t) { return RyGePoint3d{1, 2 + 4 * t, 3}; },
                        [](double) { return RyGeVector3d{0, 4, 0}; }};
    const SampleList list = Sample(line, 8);
    BoundRecord r;
    ASSERT_TRUE(ComputeOrientedBounds(list, 3, 0, list.tail(), 0.125, r, 0.5));
    ASSERT_EQ(r.edges.size(), 1);
    // The line is 4 long. The 0.5 adds 2 at both ends, which makes 8, and the factor 1.02 makes
    // 8.16, so y = 0 is reached although the line starts at y = 2.
    EXPECT_NEAR(std::sqrt(r.extentMeasure()), 2 * 4 * 1.02, 1e-12);
    EXPECT_TRUE(Contains(r, {1, 0, 3}));

    ASSERT_TRUE(ComputeOrientedBounds(list, 3, 0, 0, 0.125, r, 0.0));  // a single sample
    EXPECT_FALSE(BoundRecord::isDisjoint(r, Point({1, 2, 3}), tol));
}

TEST(ComputeOrientedBounds, SamplesThatAreNotFiniteEndInABox)
{
    // Both sample counts hit the infinite y exactly, since 4 / 8 and 512 / 1024 are both 0.5.
    const Curve broken = {[](double t) {
                              return RyGePoint3d{
                                  t, t == 0.5 ? std::numeric_limits<double>::infinity() : 2 * t, 0};
                          },
                          [](double) { return RyGeVector3d{1, 2, 0}; }};
    BoundRecord r;
    const SampleList few = Sample(broken, 8), many = Sample(broken, 1024);
    EXPECT_FALSE(ComputeOrientedBounds(few, 3, 0, few.tail(), 1.0 / 8, r, 0.0));
    // Few samples are refused, but 1024 are accepted with a box that leaves the infinite value
    // out. It is 1 by 2, so its measure is 2 * 2.
    ASSERT_TRUE(ComputeOrientedBounds(many, 3, 0, many.tail(), 1.0 / 1024, r, 0.0));
    EXPECT_TRUE(Contains(r, {1, 2, 0}));
    EXPECT_EQ(r.extentMeasure(), 4.0);
}

}  // namespace
