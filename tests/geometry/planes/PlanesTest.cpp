/*
 * Tests planes with and without bounds: normals, parameters, borders, closest points,
 * intersections, coplanarity, and planes and lines fitted to points. Simple cases have answers
 * that can be worked out by hand, while random ones use fixed seeds and check properties that hold
 * for the numbers drawn, or a second, slower calculation. Some tests reuse an output variable
 * across calls to show what a failed call does to it. Bounds are given in the plane's u and v
 * parameters, so their size in space depends on the axes.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/kernel/PointSetStatistics.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/GlobalPlanesAndAxes.h"
#include "norvane/geometry/planes/PlaneIntersections.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;

namespace {

void ExpectNear(const RyGePoint3d& a, const RyGePoint3d& b, double within = 1e-12)
{
    EXPECT_NEAR(a.x, b.x, within);
    EXPECT_NEAR(a.y, b.y, within);
    EXPECT_NEAR(a.z, b.z, within);
}

// Takes the plane by value, so the caller's plane keeps its bounds. The limits are parameters:
// this is a unit square only if the axes are perpendicular and of length 1.
RyGePlane Square(RyGePlane plane = RyGePlane())
{
    plane.setUVIntervals({RyGeInterval(0.0, 1.0), RyGeInterval(0.0, 1.0)});
    return plane;
}

TEST(Planes, NormalFollowsReversalAndMirroring)
{
    EXPECT_EQ(PlaneNormal(RyGePlane(0, 0, 0, 5)), RyGeZeroVector3d);
    // 2z - 10 = 0 is the plane z = 5. The normal is scaled to length 1, so z = 7 is 2 away, not 2
    // * 7 - 10 = 4.
    RyGePlane plane(0.0, 0.0, 2.0, -10.0);
    ExpectNear(plane.origin(), {0, 0, 5});
    EXPECT_EQ(PlaneNormal(plane), (RyGeVector3d{0, 0, 1}));
    EXPECT_EQ(SignedDistanceToPlane(plane, {3, 4, 7}), 2.0);
    plane.reverseNormal();
    EXPECT_EQ(SignedDistanceToPlane(plane, {3, 4, 7}), -2.0);
    SetPlaneOriginNormal(plane, {1, 2, 3}, {0, 3, 4});
    EXPECT_NEAR((PlaneNormal(plane) - RyGeVector3d{0, 0.6, 0.8}).length(), 0.0, 1e-15);

    // A point in front of the plane stays in front of it.
    const RyGePlane mirror({0, 0, 1}, {1, 2, 3});
    const RyGePoint3d inFront = {4, 5, 6};
    const double distance = SignedDistanceToPlane(plane, inFront);
    // Mirroring changes handedness, so the cross product of two mirrored axes points opposite to
    // the mirrored normal. Comparing signed distances would reveal a normal that ended up on the
    // wrong side.
    plane.mirror(mirror);
    EXPECT_NEAR(SignedDistanceToPlane(plane, RyGeMatrix3d::makeMirroring(mirror) * inFront), distance, 1e-12);
    EXPECT_TRUE(plane.isKindOf(24, true) && plane.isKindOf(25, true) && plane.isKindOf(28, false));
    EXPECT_FALSE(plane.isKindOf(25, false));
}

TEST(Planes, MatrixBuilders)
{
    const RyGePlane ground;
    ExpectNear(RyGeMatrix3d::makeMirroring(ground) * RyGePoint3d{1, 2, 3}, {1, 2, -3});
    ExpectNear(RyGeMatrix3d::makeParallelProjection(ground, {1, 0, 1}) * RyGePoint3d{0, 0, 1}, {-1, 0, 0});

    const RyGePlane slope({1, 2, 3}, {1, -2, 2});
    const RyGePoint3d p = {7, -4, 9};
    // With x = 7 and y = -4, the plane equation 6 + 12 + 2(z - 3) = 0 gives z = -6. Projecting
    // along z leaves x and y alone.
    const RyGePoint3d onSlope = RyGeMatrix3d::makeParallelProjection(slope, {0, 0, 1}) * p;
    EXPECT_NEAR(SignedDistanceToPlane(slope, onSlope), 0.0, 1e-12);
    ExpectNear(onSlope, {p.x, p.y, onSlope.z});
    ExpectNear(p.projectAlong(slope, {0, 0, 1}), onSlope);
}

TEST(Planes, ParametersOfSkewedAxes)
{
    RyGePlane plane;
    // These axes are neither perpendicular nor of unit length, so both parameters must be solved
    // for together. The offset of 5 below is perpendicular to the plane and has to drop out.
    plane.set({1, 1, 1}, {2, 0, 0}, {3, 0.5, 0});
    const RyGePoint2d uv = plane.paramOf(plane.evalPoint(-0.7, 4.0) + RyGeVector3d{0, 0, 5});
    EXPECT_NEAR(uv.x, -0.7, 1e-12);
    EXPECT_NEAR(uv.y, 4.0, 1e-12);

    // (1, 1, 1) + (2, 0, 0) + (3, 0.5, 0) is (6, 1.5, 1). The point refers to the plane instead of
    // copying it, so it follows when the plane moves.
    RyGeImpPointOnSurface point(plane, {1, 1});
    ExpectNear(point.point3d(), {6, 1.5, 1});
    plane.translateBy({0, 0, 1});
    ExpectNear(point.point3d(), {6, 1.5, 2});
    ExpectNear(RyGeImpPointOnSurface().point3d(), {0, 0, 0});
    ExpectNear(RyGeStaticZXPlane.evalPoint(1, 1), {-1, 0, 1});
    ExpectNear(RyGeGlobalYAxis2d.evalPoint(2), {0, 2, 0});
    EXPECT_EQ(RyGeGlobalYAxis2d.typeCode(), -EntityKind::line2d);
}

TEST(Planes, BoundaryRunsCounterClockwise)
{
    const auto sides = Square().getBoundaryCurves();
    for (int i = 0; i < 4; ++i) {
        ASSERT_TRUE(sides[i] && sides[(i + 1) % 4]);
        ExpectNear(sides[i]->getIntervalWithEnds().end, sides[(i + 1) % 4]->getIntervalWithEnds().start);
    }
    RyGePlane halfPlane;
    UVIntervals bounds;
    bounds.u.boundedBelow = true;
    halfPlane.setUVIntervals(bounds);
    // A null entry stands for a missing bound. Without limits on v there are no sides 0 and 2, and
    // without an upper limit on u no side 1; side 3 is the lower limit of u.
    const auto edge = halfPlane.getBoundaryCurves();
    EXPECT_TRUE(!edge[0] && !edge[1] && !edge[2] && edge[3]);
}

TEST(Planes, ClosestPointStaysWithinBounds)
{
    EXPECT_EQ(RyGePlane().distanceToPoint({1, 2, -5}), 5.0);
    ExpectNear(Square().closestPointToPoint({2, 0.5, 1}), {1, 0.5, 0});
    ExpectNear(Square().closestPointToPoint({0.2, 0.5, 1}), {0.2, 0.5, 0});
    EXPECT_TRUE(Square().isOn({1.0 + 1e-11, 0.5, 0}));
    EXPECT_FALSE(Square().isOn({1.0 + 1e-9, 0.5, 0}));
}

TEST(Planes, ClosestPointOfTheBorder)
{
    EXPECT_EQ(RyGePlane().closestBoundaryPointToPoint({1, 2, 3}), std::nullopt);
    // The side x = 1 is 0.1 away from (0.9, 0.5) and the others at least 0.5, so the result moves
    // outward although the point projects into the square.
    ExpectNear(Square().closestBoundaryPointToPoint({0.9, 0.5, 1}).value(), {1, 0.5, 0});

    // The inside is closer.
    const RyGeCircularArc3d hoop({0.5, 0.6, 0}, {0, 0, 1}, {1, 0, 0}, 0.25, 0, 6);
    // The circle lies within the square, but here only the border counts. Its centre is 0.4 below
    // the side y = 1 and its radius is 0.25, which leaves 0.15; the other sides are at least 0.25
    // away.
    const std::optional<PointPair> pair = Square().closestBoundaryPointToCurve(hoop);
    ASSERT_TRUE(pair);
    ExpectNear(pair->onThis, {0.5, 1, 0});
    ExpectNear(pair->onOther, {0.5, 0.85, 0});
}

TEST(Planes, CrossingOfALine)
{
    const RyGePlane ground;
    RyGePoint3d point = {9, 9, 9};
    EXPECT_TRUE(IntersectPlaneLine(ground, RyGeSegment3d({1, 2, -1}, {1, 4, 1}), point));
    ExpectNear(point, {1, 3, 0});
    // The segment stops at z = 1, so the call fails, yet it still writes the point where the
    // extended segment meets the plane. Only the return value tells whether they cross.
    EXPECT_FALSE(IntersectPlaneLine(ground, RyGeSegment3d({5, 5, 2}, {5, 5, 1}), point));
    ExpectNear(point, {5, 5, 0});
    // A parallel line has no such point, and the earlier value stays.
    EXPECT_FALSE(IntersectPlaneLine(ground, RyGeLine3d({0, 0, 1}, {1, 0, 1}), point));
    ExpectNear(point, {5, 5, 0});
    EXPECT_FALSE(IntersectPlaneLine(Square(), RyGeLine3d({2, 0, 1}, {2, 0, 2}), point));
}

TEST(Planes, IntersectionOfUnboundedPlanes)
{
    std::mt19937 engine(3);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    const auto next = [&] {
        return RyGeVector3d{coordinate(engine), coordinate(engine), coordinate(engine)};
    };
    for (int i = 0; i < 300; ++i) {
        const RyGePlane a(RyGeOrigin3d + next(), next()), b(RyGeOrigin3d + next(), next());
        RyGeImpLinearEnt3d line;
        ASSERT_TRUE(IntersectPlanes(a, b, line));
        for (const double t : {0.0, 1.0, -3.0}) {
            EXPECT_NEAR(SignedDistanceToPlane(a, line.evalPoint(t)), 0.0, 1e-10);
            EXPECT_NEAR(SignedDistanceToPlane(b, line.evalPoint(t)), 0.0, 1e-10);
        }
        // The line's origin is its closest point to the origin of the first plane, hence the right
        // angle.
        EXPECT_NEAR((line.origin() - a.origin()).dotProduct(line.direction()), 0.0, 1e-10);
    }
    RyGeImpLinearEnt3d line({7, 7, 7}, {1, 1, 1}, false, false);
    EXPECT_FALSE(IntersectPlanes(RyGePlane(), RyGePlane(0, 0, 1, -1), line));
    ExpectNear(line.origin(), {7, 7, 7});
}

TEST(Planes, IntersectionWithinBounds)
{
    const auto sharedWith = [](const RyGePlane& bounded, const RyGePlane& other) {
        RyGeImpLinearEnt3d line;
        EXPECT_TRUE(IntersectPlanes(bounded, other, line));
        return line.getIntervalWithEnds();
    };
    const IntervalWithEnds across = sharedWith(Square(), RyGePlane(1, 0, 0, -0.5));
    ExpectNear(across.start, {0.5, 0, 0});
    ExpectNear(across.end, {0.5, 1, 0});
    const IntervalWithEnds diagonal = sharedWith(Square(), RyGePlane(1, -1, 0, 0));
    EXPECT_NEAR(diagonal.start.distanceTo(diagonal.end), std::sqrt(2.0), 1e-12);
    const IntervalWithEnds edge = sharedWith(Square(), RyGePlane(1, 0, 0, 0));
    EXPECT_NEAR(edge.start.distanceTo(edge.end), 1.0, 1e-12);

    // Two squares that share half an edge-to-edge line.
    RyGePlane upright;
    // This square covers y from 0.5 to 1.5 at x = 0.5 and passes through z = 0 halfway up. The
    // flat one ends at y = 1, so they share y from 0.5 to 1.
    upright.set({0.5, 0.5, -0.5}, {0, 1, 0}, {0, 0, 1});
    const IntervalWithEnds half = sharedWith(Square(), Square(upright));
    EXPECT_NEAR(half.start.distanceTo(half.end), 0.5, 1e-12);

    RyGePlane halfPlane;
    UVIntervals bounds;
    bounds.v.boundedBelow = true;
    halfPlane.setUVIntervals(bounds);
    const IntervalWithEnds ray = sharedWith(halfPlane, RyGePlane(1, 0, 0, -0.5));
    EXPECT_TRUE(ray.interval.boundedBelow && !ray.interval.boundedAbove);
    ExpectNear(ray.start, {0.5, 0, 0});

    RyGeImpLinearEnt3d line;
    // x + y = 0 meets the square in (0, 0) alone, which has no length. Lying along an edge, as
    // above, does count.
    EXPECT_FALSE(IntersectPlanes(Square(), RyGePlane(1, 1, 0, 0), line)) << "touches a corner";
    EXPECT_FALSE(IntersectPlanes(Square(), RyGePlane(1, 0, 0, -2), line)) << "passes by";
}

TEST(Planes, ClosestPairsAgreeWithSteppingBackAndForth)
{
    std::mt19937 engine(4);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    const auto next = [&] {
        return RyGeVector3d{coordinate(engine), coordinate(engine), coordinate(engine)};
    };
    const auto rectangle = [&] {
        RyGePlane plane(RyGeOrigin3d + 2.0 * next(), next());
        // Both intervals contain 0, so the stepping below, which begins at evalPoint(0, 0), starts
        // on the rectangle.
        plane.setUVIntervals({RyGeInterval(-0.8, 0.3), RyGeInterval(0.0, 0.9)});
        return plane;
    };
    // Between convex sets, each step from one to the closest point of the other comes nearer to the answer.
    const auto distanceByStepping = [](const auto& a, const auto& b) {
        RyGePoint3d onA = a.evalPoint(0.0, 0.0), onB;
        // Stepping is slow when the two are almost parallel, hence the many rounds. Both points
        // stay on their own sets, so the distance can come out too large but, apart from rounding,
        // not too small.
        for (int i = 0; i < 3000; ++i) {
            onB = b.closestPointToPoint(onA);
            onA = a.closestPointToPoint(onB);
        }
        return onA.distanceTo(onB);
    };
    for (int i = 0; i < 40; ++i) {
        const RyGePlane a = rectangle(), b = rectangle();
        const PointPair pair = a.getClosestPointsToSurface(b);
        EXPECT_TRUE(a.isOn(pair.onThis) && b.isOn(pair.onOther));
        // The direct result may therefore be smaller than the stepped one by up to 1e-3, but
        // larger only by rounding.
        EXPECT_NEAR(pair.distance(), distanceByStepping(a, b), 1e-3);
        EXPECT_LE(pair.distance(), distanceByStepping(a, b) + 1e-9);

        const RyGeSegment3d segment(RyGeOrigin3d + next(), RyGeOrigin3d + next());
        EXPECT_LE(a.distanceToCurve(segment), distanceByStepping(a, segment) + 1e-9);
        EXPECT_NEAR(segment.distanceToSurface(a), distanceByStepping(a, segment), 1e-3);
    }
    const RyGePlane ground, above(0, 0, 1, -3);
    EXPECT_EQ(ground.distanceToSurface(above), 3.0);
    EXPECT_EQ(ground.distanceToSurface(RyGePlane(1, 0, 0, -7)), 0.0);
    EXPECT_EQ(ground.distanceToCurve(RyGeLine3d({0, 0, 2}, {1, 5, 2})), 2.0);

    // Tilted planes, which no parallel line hits exactly.
    for (int i = 0; i < 100; ++i) {
        const RyGePlane plane(RyGeOrigin3d + next(), next());
        const RyGePoint3d above = plane.origin() + 0.5 * PlaneNormal(plane);
        // Rounding keeps this sum from being exactly perpendicular to the normal. Taken literally,
        // the endless line would then cross the plane far away and give 0, so nearly parallel has
        // to count as parallel.
        const RyGeVector3d along = plane.uAxis() + 0.7 * plane.vAxis();
        EXPECT_NEAR(plane.distanceToCurve(RyGeLine3d(above, above + along)), 0.5, 1e-12);
    }

    // A strip through which the other plane runs from end to end.
    RyGePlane strip;
    strip.setUVIntervals({RyGeInterval(0.0, 1.0), RyGeInterval()});
    EXPECT_EQ(strip.distanceToSurface(RyGePlane(1, 0, 0, -0.5)), 0.0);
}

TEST(Planes, ClosestPointsBesideCornersAndAboveStrips)
{
    RyGePlane strip;
    UVIntervals bounds;
    bounds.u = RyGeInterval(-3.0, 3.0);
    strip.setUVIntervals(bounds);

    // The polyline comes closest to a side of the strip shortly before it turns.
    const RyGePoint3d vertices[] = {{-51.7, 0, 22.2}, {5.5, 0, 4.2}, {5, 0, 4.4}};
    // The closest point lies on the first leg near x = 4.43, about 4.76 from (3, 0, 0). The last
    // two vertices are 4.89 and 4.83 away, so looking at vertices alone would give too much.
    EXPECT_NEAR(strip.distanceToCurve(RyGeImpPolyline3d(vertices)),
                RyGeSegment3d(vertices[0], vertices[1]).distanceToPoint({3, 0, 0}), 1e-9);

    // An endless line along the middle of the strip.
    EXPECT_NEAR(strip.distanceToCurve(RyGeLine3d({1, 0, 2}, {1, 1, 2})), 2.0, 1e-12);
}

TEST(Planes, AnArcThatReachesThroughMeetsThePlane)
{
    // A little of the arc, near its end, lies behind the plane.
    const RyGeVector3d a = {-0.88547063110081647, -0.46469534262559808, 0.0};
    const RyGeVector3d b = {0.21458894675781032, -0.40889630836259394, 0.88699232969446584};
    const RyGeImpEllipArc3d arc({-0.81799600144819062, 0.054509575997751636, -0.038513147067528841}, a, b,
                                0.82378331549531936, 0.94494330748408395, 0.44774191564659371,
                                6.183260705993038);
    const RyGePlane plane(RyGePoint3d{-0.11076872988856312, 0.70055932567278201, -0.8623261325379824},
                          RyGeVector3d{0.015791637410931859, -0.020309457818486441, -0.99966902028171345});
    // An arc with points on both sides of the plane must cross it, so both queries have to find
    // the crossing itself and not settle for the small distance of some nearby point.
    EXPECT_LT(plane.distanceToCurve(arc), 1e-12);
    EXPECT_LT(arc.distanceToSurface(plane), 1e-12);
}

TEST(Planes, CoplanarityFarFromTheOrigin)
{
    RyGePlane plane({1, 2, 3}, {1, 1, 1}), reversed = plane;
    reversed.reverseNormal();
    EXPECT_TRUE(ArePlanesCoplanar(plane, reversed));
    RyGePlane shifted = plane;
    shifted.translateBy(1e-3 * PlaneNormal(plane));
    EXPECT_FALSE(ArePlanesCoplanar(plane, shifted));
    // The extra 1e-13 turns the normal by about 5e-14. That has to pass as rounding, even with the
    // two origins 3e6 lengths of the u axis apart.
    const RyGePlane far(plane.evalPoint(3e6, 0.0), {1, 1, 1 + 1e-13});
    EXPECT_TRUE(ArePlanesCoplanar(plane, far));

    // The plane x + y + z = 0 through points that are rounded.
    for (int i = 0; i < 100; ++i) {
        const RyGePoint3d a = {5e6 + 0.1 * i, -4.9e6 - 0.3 * i, -1e5 + 0.2 * i},
                          b = {5e6 - 0.7 * i, -4.9e6 + 0.4 * i, -1e5 + 0.3 * i};
        // Doubles near 5e6 are about 9e-10 apart, so the coordinates of a and b add up to 0 only
        // roughly, and the tolerance has to grow with them. It must still refuse a shift of 1e-7
        // in z, which is about 6e-8 from the plane.
        EXPECT_TRUE(RyGePlane(a, {1, 1, 1}).isOn(b));
        EXPECT_FALSE(RyGePlane(a, {1, 1, 1}).isOn({b.x, b.y, b.z + 1e-7}));
        EXPECT_TRUE(ArePlanesCoplanar(RyGePlane(a, {1, 1, 1}), RyGePlane(b, {1, 1, 1})));
    }
}

TEST(Planes, ALineBesideThemFarFromTheOrigin)
{
    std::mt19937 engine(5);
    std::uniform_real_distribution<double> random(-1.0, 1.0);
    const auto vector = [&] { return RyGeVector3d{random(engine), random(engine), random(engine)}; };
    const RyGePoint3d origin = {512345.678, 5234567.891, 87};
    for (int i = 0; i < 100; ++i) {
        const RyGeVector3d normal = vector().normalized(), along = normal.crossProduct(vector()).normalized();
        // Both points are rounded.
        const RyGePoint3d from = origin + 2.0 * normal, to = from + 1.5 * along;
        // Rounding near 5e6 moves the points by up to about 1e-9, which over a length of 1.5 tilts
        // the line a little. Followed for billions of units it would reach the plane, but the
        // expected answer is the offset of 2.
        const RyGeImpLinearEnt3d line(from, to - from, false, false);
        EXPECT_NEAR(line.distanceToSurface(RyGePlane(origin, normal)), 2.0, 1e-6);
    }
}

TEST(PointSets, PlaneAndLineThroughNoisyPoints)
{
    std::mt19937 engine(11);
    std::uniform_real_distribution<double> along(-50.0, 50.0), noise(-1e-4, 1e-4);
    RyArray<RyGePoint3d> onLine, onPlane;
    for (int i = 0; i < 1000; ++i) {
        const RyGePoint3d p = {1e5 + noise(engine), 2e5 + noise(engine), 50 + noise(engine)};
        onLine.append(p + along(engine) / 3.0 * RyGeVector3d{1, 2, 2});
        onPlane.append(p + along(engine) * RyGeVector3d{1, 0, 0} + along(engine) * RyGeVector3d{0, 0.6, 0.8});
    }
    RyGeImpLinearEnt3d line;
    // Noise of 1e-4 per axis moves a point by at most 1.7e-4, so 5e-4 accepts the fit and 1e-6
    // refuses it.
    EXPECT_TRUE(FitLineToPoints(onLine, line, 5e-4));
    EXPECT_FALSE(FitLineToPoints(onLine, line, 1e-6));
    EXPECT_LT(line.direction().crossProduct({1, 2, 2}).length() / 3.0, 1e-5);
    RyGePlane plane;
    EXPECT_TRUE(IsPointSetPlanar(onPlane, plane, 5e-4));
    EXPECT_NEAR(std::abs(PlaneNormal(plane).dotProduct({0, -0.8, 0.6})), 1.0, 1e-9);
    EXPECT_FALSE(IsPointSetPlanar(onPlane, plane, 1e-6));

    EXPECT_FALSE(IsPointSetPlanar(RyArray<RyGePoint3d>(), plane, 1.0));

    // Hardly off a line, in a tilted plane.
    const RyGeMatrix3d tilt = RyGeMatrix3d::makeRotation(1.0, {1, 2, 3}, {});
    RyArray<RyGePoint3d> flat;
    for (int i = 0; i <= 20; ++i)
        flat.append(tilt * RyGePoint3d{5000.0 * i, 0.01 * i * (20 - i), 0});
    // The points span 100000 in one direction and only 1 in the other, reached at i = 10 with 0.01
    // * 10 * 10. The normal still has to be right to 1e-9.
    EXPECT_TRUE(IsPointSetPlanar(flat, plane, 1e-10));
    EXPECT_LT(PlaneNormal(plane).crossProduct(tilt * RyGeVector3d{0, 0, 1}).length(), 1e-9);

    // (0, 0, 1), (1, 0, 1), (0, 1, 1) and a point above them, each times its weight.
    RyArray<RyGePoint3d> weighted;
    RyArray<double> weights;
    const RyGePoint3d points[] = {{0, 0, 1}, {2, 0, 2}, {0, 3, 3}, {4, 4, 4}};
    for (const RyGePoint3d& p : points) {
        weighted.append(p);
        weights.append(p.z);
    }
    // Divided by their weights, (2, 0, 2), (0, 3, 3) and (4, 4, 4) become (1, 0, 1), (0, 1, 1) and
    // (1, 1, 1), all in z = 1. Undivided, the four points share no plane.
    EXPECT_TRUE(IsWeightedPointSetPlanar(weighted, weights, plane, 1e-10));
    EXPECT_NEAR(plane.distanceToPoint({7, 8, 1}), 0.0, 1e-12);
    // A weight of 0 leaves nothing to divide by, so the set is refused, and the plane keeps its
    // earlier value z = 1.
    weights[3] = 0.0;
    EXPECT_FALSE(IsWeightedPointSetPlanar(weighted, weights, plane, 1e-10));
    EXPECT_NEAR(plane.distanceToPoint({7, 8, 1}), 0.0, 1e-12);
    // The huge tolerance makes sure that the NaN, not the distance of the points, causes the
    // refusal.
    onPlane[5].x = std::numeric_limits<double>::quiet_NaN();
    EXPECT_FALSE(FitLineToPoints(onPlane, line, 1e9));
}

}  // namespace
