/*
 * Splits a search node over nine samples of a line and checks that the halves share the middle
 * sample. Then samples and nodes go through one map into the plane, and the bound and cone set on
 * the upper half beforehand must still fit.
 */
#include "norvane/geometry/intersection/CurveSearchNode.h"

#include <gtest/gtest.h>

#include <array>

using namespace Norvane::Ko::detail;

namespace {

TEST(CurveSearchNode, HalvesAndTheirBoundsFollowTheSamples)
{
    // A line along (1, 1, 0), sampled at nine places.
    SampleList samples;
    for (int i = 0; i <= 8; ++i)
        samples.insertAfterCurrent(std::array{0.5 * i, 0.5 * i, 3.0, 1.0, 1.0, 0.0});
    CurveSearchNode root;
    root.range = RyGeInterval(0, 4);
    root.first = 0;
    root.last = samples.tail();
    root.middle = samples.middleNode(root.first, root.last);

    CurveSearchNode& upper = root.upperHalf();
    EXPECT_EQ(upper.range.lower, 2);
    EXPECT_EQ(upper.first, 4);
    EXPECT_EQ(upper.last, 8);
    EXPECT_EQ(root.lowerHalf().last, 4);
    EXPECT_EQ(&root.upperHalf(), &upper);
    ASSERT_TRUE(ComputeOrientedBounds(samples, 3, upper.first, upper.last, 0.5, upper.bound, 0.0));
    upper.monotone = BuildTangentCone(samples, 3, upper.first, upper.last, upper.cone);
    upper.boundValid = true;

    // Drops z and adds 10 to x, so sample 4 goes from (2, 2, 3) to (12, 2).
    DoubleMatrix flatten(2, 3);
    flatten(0, 0) = flatten(1, 1) = 1.0;
    const DoubleVector offset = {10, 0};
    samples.transformAll(flatten, offset);
    root.transformAll(flatten, offset);
    for (int i = upper.first; i <= upper.last; ++i)
        EXPECT_TRUE(upper.bound.contains(samples.node(i).data(), 1e-9));
    // Sample 0 lands on (10, 0), short of the upper half that starts at (12, 2).
    EXPECT_FALSE(upper.bound.contains(samples.node(0).data(), 1e-9));
    EXPECT_TRUE(upper.monotone);
    EXPECT_TRUE(upper.cone.containsDirection({1, 1}, 1e-9));
}

}  // namespace
