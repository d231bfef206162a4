/*
 * Samples a parabola into polylines that remember parameters and derivatives, and checks how long
 * this knowledge survives. Splitting keeps it, while moving a point discards the derivatives. The
 * second test compares addresses to see when the cache hands out the same samples again and when
 * it builds others.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "norvane/geometry/splines/RyGeImpAugPolyline3d.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

namespace {

/// (t, t^2) from -2 to 2.
RyGeImpNurbCurve3d Parabola()
{
    // The middle point is where the end tangents meet: from (2, 4) with slope 4, y falls to -4 at
    // x = 0. The knots from -2 to 2 make the parameter equal x.
    const RyGePoint3d points[] = {{-2, 4, 0}, {0, -4, 0}, {2, 4, 0}};
    return {2, RyGeKnotVector({-2, -2, -2, 2, 2, 2}), points};
}

}  // namespace

TEST(AugPolyline, KeepsWhatItWasSampledFrom)
{
    const RyGeImpNurbCurve3d parabola = Parabola();
    RyGeImpAugPolyline3d polyline(parabola, -1, 2, 0.01);
    const auto expectSamples = [](const RyGeImpAugPolyline3d& samples) {
        for (int i = 0; i < samples.controlPointCount(); ++i) {
            const double t = samples.paramAt(i);
            EXPECT_LE(samples.controlPointAt(i).distanceTo({t, t * t, 0}), 0.01);
            EXPECT_LE((samples.firstDerivativeAt(i) - RyGeVector3d{1, 2 * t, 0}).length(), 1e-9);
            EXPECT_LE((samples.secondDerivativeAt(i) - RyGeVector3d{0, 2, 0}).length(), 1e-9);
        }
    };
    expectSamples(polyline);
    EXPECT_LE(polyline.distanceToPoint({0.3, 0.09, 0}), 0.01);
    EXPECT_TRUE(polyline.isKindOf(EntityKind::polyline, true));

    const auto [first, second] = polyline.splitAtParam(0.7);
    ASSERT_TRUE(first && second);
    // The cast is unchecked and relies on both parts being of the sampled type.
    expectSamples(static_cast<RyGeImpAugPolyline3d&>(*first));
    expectSamples(static_cast<RyGeImpAugPolyline3d&>(*second));
    EXPECT_EQ(first->getInterval().upper, 0.7);
    EXPECT_EQ(second->getInterval().upper, 2);

    // The old derivatives don't fit the moved point. The parameters become lengths along the
    // polyline, starting at 0.
    polyline.setControlPointAt(2, {9, 9, 9});
    EXPECT_FALSE(polyline.hasDerivatives());
    EXPECT_EQ(polyline.getInterval().lower, 0);
    EXPECT_NEAR(polyline.endParam(), RyGeCurveLength(polyline), 1e-12);
    EXPECT_TRUE(polyline.splitAtParam(1).first);

    // A part stays the same part.
    polyline = RyGeImpAugPolyline3d(parabola, -1, 2, 0.01);
    polyline.setInterval({-0.5, 0.5});
    polyline.setControlPointAt(polyline.controlPointCount() - 1, {9, 9, 9});
    EXPECT_EQ(polyline.getInterval().lower, -0.5);
    EXPECT_EQ(polyline.getInterval().upper, 0.5);
}

TEST(CachedCurveSamples, LastAsLongAsTheCurveStaysTheSame)
{
    RyGeImpNurbCurve3d parabola = Parabola();
    // The cache may replace its samples on a later call, so the count is copied now and the
    // pointer is fetched again below.
    const RyGeImpAugPolyline3d* samples = &CachedCurveSamples(parabola, -2, 2, 0.01);
    const int count = samples->controlPointCount();
    EXPECT_EQ(&CachedCurveSamples(parabola, -2, 2, 0.1), samples);
    EXPECT_LT(CachedCurveSamples(parabola, -2, 1, 0.1).controlPointCount(), count);
    EXPECT_GT(CachedCurveSamples(parabola, -2, 2, 1e-4).controlPointCount(), count);

    samples = &CachedCurveSamples(parabola, -2, 2, 1e-4);
    // A rotation keeps the shape, so the stored samples are turned along with the curve.
    parabola.rotateBy(0.5, {0, 0, 1}, {1, 1, 0});
    EXPECT_EQ(&CachedCurveSamples(parabola, -2, 2, 1e-4), samples);
    EXPECT_LE(samples->controlPointAt(3).distanceTo(parabola.evalPoint(samples->paramAt(3))), 1e-12);

    parabola.scaleBy(0.5, {0, 0, 0});
    const RyGeImpAugPolyline3d& smaller = CachedCurveSamples(parabola, -2, 2, 1e-4);
    EXPECT_LE(smaller.controlPointAt(3).distanceTo(parabola.evalPoint(smaller.paramAt(3))), 1e-12);
    // Changing the shape makes the samples stale; the curve starts at its first control point.
    parabola.setControlPointAt(0, {9, 9, 9});
    EXPECT_EQ(CachedCurveSamples(parabola, -2, 2, 1e-4).controlPointAt(0), (RyGePoint3d{9, 9, 9}));
}
