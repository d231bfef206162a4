/*
 * Checks bound blocks, which are a base point with three side vectors: fitting one to points,
 * growing, transforming, clipping lines and keeping one with a curve. Fitted blocks are judged by
 * sorted side lengths and by corners, so the order and direction of their sides are left open.
 * Flat, single-point and undefined input is covered too, as are coordinates in the millions.
 */
#include "norvane/geometry/kernel/BoundBlock.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/geometry/kernel/RyGeMatrix3d.h"
#include "norvane/geometry/lines/Lines.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

void ExpectNear(const RyGeVector3d& a, const RyGeVector3d& b, double within = 1e-12)
{
    EXPECT_NEAR((a - b).length(), 0.0, within);
}

std::array<double, 3> SortedLengths(const RyGeBoundBlock3d& block)
{
    std::array<double, 3> lengths;
    std::transform(block.sides().begin(), block.sides().end(), lengths.begin(),
                   [](const RyGeVector3d& side) { return side.length(); });
    std::sort(lengths.begin(), lengths.end());
    return lengths;
}

TEST(BoundBlock, OfALatticeFarFromTheOrigin)
{
    // Doubles near 5400000 are about 1e-9 apart, so the limits of 1e-6 below leave room for
    // rounding but not for a badly turned block.
    const RyGeMatrix3d place = RyGeMatrix3d::makeTranslation({500000, 5400000, 300})
                                   .productOf(RyGeMatrix3d::makeRotation(0.7, {1, 2, 3}, {}));
    RyArray<RyGePoint3d> points;
    for (int i = 0; i <= 20; ++i) {
        for (int j = 0; j <= 10; ++j) {
            for (int k = 0; k <= 5; ++k)
                points.append(place * RyGePoint3d{0.2 * i, 0.2 * j, 0.2 * k});
        }
    }
    const RyGeBoundBlock3d block = createBoundBlock3d(points);
    const auto lengths = SortedLengths(block);
    EXPECT_NEAR(lengths[0], 1.0, 1e-6);
    EXPECT_NEAR(lengths[1], 2.0, 1e-6);
    EXPECT_NEAR(lengths[2], 4.0, 1e-6);
    for (int corner = 0; corner < 8; ++corner) {
        const RyGePoint3d expected =
            place * RyGePoint3d{corner & 1 ? 4.0 : 0.0, corner & 2 ? 2.0 : 0.0, corner & 4 ? 1.0 : 0.0};
        double nearest = 1e9;
        for (int k = 0; k < 8; ++k) {
            RyGePoint3d p = block.base();
            // Bit i of k adds side i, so k = 5 is the base plus sides 0 and 2.
            for (int i = 0; i < 3; ++i) {
                if (k >> i & 1) p += block.sides()[i];
            }
            nearest = std::min(nearest, p.distanceTo(expected));
        }
        EXPECT_LT(nearest, 1e-6);
    }
}

TEST(BoundBlock, OfFewPoints)
{
    struct Case {
        std::vector<RyGePoint3d> points;
        std::array<double, 3> lengths;
    };
    // The third set lies along (2, 1, 2), whose length is 3. The last is a line far out, at a y
    // that a double can't hold exactly, and its thin sides must still be zero.
    const Case cases[] = {{{}, {0, 0, 0}},
                          {{{5, 6, 7}}, {0, 0, 0}},
                          {{{1, 1, 1}, {3, 2, 3}, {2, 1.5, 2}}, {0, 0, 3}},
                          {{{0, 0, 0}, {2, 0, 0}, {0, 1, 0}, {2, 1, 0}}, {0, 1, 2}},
                          {{{0, 5700000.1, 0}, {2, 5700000.1, 0}, {1, 5700000.1, 0}}, {0, 0, 2}}};
    for (const Case& c : cases) {
        RyArray<RyGePoint3d> points;
        for (const RyGePoint3d& p : c.points)
            points.append(p);
        const RyGeBoundBlock3d block = createBoundBlock3d(points);
        const auto lengths = SortedLengths(block);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(lengths[i], c.lengths[i], 1e-12);
        if (c.points.size() == 1) ExpectNear(block.base().asVector(), c.points[0].asVector());
    }
}

TEST(BoundBlock, OfUndefinedPointsHasNoSize)
{
    // 1e300 is finite, but its square overflows, so it has to end like the infinite values.
    for (const double x : {std::nan(""), HUGE_VAL, -HUGE_VAL, 1e300}) {
        RyArray<RyGePoint3d> points;
        for (const double y : {1.0, x, 2.0})
            points.append({y, 0, y});
        const RyGeBoundBlock3d block = createBoundBlock3d(points);
        EXPECT_EQ(block.base(), RyGeOrigin3d) << x;
        EXPECT_EQ(SortedLengths(block)[2], 0.0) << x;
        EXPECT_FALSE(block.isOn({x, 0, x}));
    }
}

TEST(BoundBlock, GrowsOnEverySide)
{
    RyGeImpBoundBlock3d flat({0, 0, 0}, {{{2, 0, 0}, {0, 3, 0}, {}}});
    RyGeBoundBlockExtend(flat, 0.5);
    // The empty third side becomes (0, 0, -1), so the base moves up to z = 0.5 and the block
    // reaches down to -0.5.
    ExpectNear(flat.base().asVector(), {-0.5, -0.5, 0.5});
    ExpectNear(flat.sides()[0], {3, 0, 0});
    ExpectNear(flat.sides()[1], {0, 4, 0});
    ExpectNear(flat.sides()[2], {0, 0, -1});

    // The box of a vertical line.
    RyGeImpBoundBlock3d pole({0, 0, 0}, {0, 0, 5});
    RyGeBoundBlockExtend(pole, 0.5);
    EXPECT_TRUE(pole.isOn({0, 0, 2}) && pole.isOn({0.4, -0.4, 5.4}));
    EXPECT_FALSE(pole.isOn({0.6, 0, 2}));
}

TEST(BoundBlock, StaysABoxOnlyAlongTheAxes)
{
    RyGeImpBoundBlock3d box({1, 5, 0}, {3, 2, 4});
    // Scaling by -1 swaps the ends: x from 1 to 3 becomes -3 to -1, and the base must again be the
    // smallest corner.
    box.scaleBy(-1.0, {});
    EXPECT_TRUE(box.isBox());
    ExpectNear(box.base().asVector(), {-3, -5, -4});
    ExpectNear(box.sides()[1], {0, 3, 0});
    box.rotateBy(std::acos(-1.0) / 4.0, {0, 0, 1}, {});
    EXPECT_FALSE(box.isBox());
    // The side (2, 0, 0) turned by 45 degrees has x = 2 * cos(45°), about 1.414.
    EXPECT_NEAR(box.sides()[0].x, std::sqrt(2.0), 1e-12);
    EXPECT_TRUE(box.isOn(box.base() + 0.5 * (box.sides()[0] + box.sides()[1] + box.sides()[2])));
}

TEST(BoundBlock, ClipsEveryLineThroughIt)
{
    std::mt19937 engine(5);
    std::uniform_real_distribution<double> inside(0.1, 0.9), direction(-1.0, 1.0), away(-50.0, 50.0);
    const RyGeImpBoundBlock3d unitBox({0, 0, 0}, RyGePoint3d{1, 1, 1});
    // Zero on the surface of the unit box, positive inside and negative outside.
    const auto depth = [](const RyGePoint3d& p) {
        return std::min({p.x, p.y, p.z, 1.0 - p.x, 1.0 - p.y, 1.0 - p.z});
    };
    for (int i = 0; i < 100000; ++i) {
        const RyGeVector3d d = {direction(engine), direction(engine), direction(engine)};
        // The line passes through a point at least 0.1 inside the box, so clipping must succeed
        // however far away p is.
        const RyGePoint3d p = RyGePoint3d{inside(engine), inside(engine), inside(engine)} + away(engine) * d;
        RyGeImpLinearEnt3d part;
        ASSERT_TRUE(ClipLinearEntToBoundBlock(unitBox, RyGeLine3d(p, p + d), part, 1e-10));
        ASSERT_NEAR(depth(part.evalPoint(0.0)), 0.0, 1e-9);
        ASSERT_NEAR(depth(part.evalPoint(1.0)), 0.0, 1e-9);
    }
    RyGeImpLinearEnt3d part;
    EXPECT_FALSE(ClipLinearEntToBoundBlock(unitBox, RyGeLine3d({2, 0, 0}, {2, 1, 0}), part, 1e-10));
    EXPECT_TRUE(
        ClipLinearEntToBoundBlock(unitBox, RyGeSegment3d({0.5, 0.5, 0.5}, {9, 0.5, 0.5}), part, 1e-10));
    // From x = 0.5 the segment leaves the box at x = 1.
    EXPECT_NEAR(RyGeCurveLength(part), 0.5, 1e-12);
}

TEST(BoundBlock, KeptWithACurveUntilItIsModified)
{
    RyGeSegment3d segment({0, 0, 0}, {1, 0, 0});
    auto kept = std::make_unique<RyGeIntervalBoundBlock>(segment.boundBlock(true), segment.getInterval());
    const RyGeIntervalBoundBlock& borrowed = *kept;
    LinkObjects(segment, *kept, RelationRule::boundBlockOfCurve);
    // The curve holds on to the block, which keeps borrowed valid.
    EXPECT_FALSE(ReleaseIfUnowned(std::move(kept)));
    segment.translateBy({0, 0, 7});
    EXPECT_TRUE(borrowed.boundBlock().isOn({0.5, 0, 7}));
    // A translation carries the block along, but new end points cut the link, so borrowed must not
    // be used after this.
    segment.setSegment({0, 0, 0}, {5, 5, 5});
    EXPECT_EQ(FindLink(segment, RelationRule::boundBlockOfCurve), nullptr);
}

}  // namespace
