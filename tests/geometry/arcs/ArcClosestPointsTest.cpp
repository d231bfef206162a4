/*
 * Checks the nearest points between arcs of ellipses or circles and points, lines and other arcs,
 * as well as perpendicular feet and the way back from a projection. Random arcs are compared with
 * a plain search over many angles, once near the origin and once millions of units away, where
 * rounding is coarser. Tables of cases worked out by hand cover ties, open ends, and flat, tiny
 * and huge shapes. Generators have fixed seeds, so the index shown on a failure leads back to the
 * same arc.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "tests/support/RandomArcs.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
constexpr RyGeVector3d xAxis = {1, 0, 0}, yAxis = {0, 1, 0}, zAxis = {0, 0, 1};
// At about 5e6 neighbouring doubles lie some 1e-9 apart, which is why tests out here allow a few
// times that as rounding.
constexpr RyGePoint3d farOut = {5e6, -4.9e6, 300};

// Centred on the origin, with the point (a cos t, b sin t) at parameter t. Either radius may be
// zero, which flattens the ellipse to a segment or a point.
RyGeImpEllipArc3d EllipseInPlane(double a, double b, double from = 0.0, double to = 2 * pi)
{
    return {{}, xAxis, yAxis, a, b, from, to};
}

TEST(ArcClosestPoints, OfAPointAgreeWithSampling)
{
    for (const RyGePoint3d& near : {RyGeOrigin3d, farOut}) {
        const double rounding = near == farOut ? 4e-9 : 1e-12;
        RandomArcs random{std::mt19937(1)};
        for (int i = 0; i < 1000; ++i) {
            const ArcWithPoints sample = random.next(near);
            const auto& [arc, centre, u, v, a, b, from, to] = sample;
            // One of seven is used in each round: two at random, one on the full ellipse but
            // perhaps outside the arc, the centre, one along either axis, and the centre of
            // curvature at the vertex on u. At that last one several feet merge, which is hard for
            // a root search.
            const RyGePoint3d points[] = {near + random.vector(1.0),
                                          near + random.vector(9.0),
                                          sample.pointAt(random.between(-pi, pi)),
                                          centre,
                                          centre + random.between(-2.0, 2.0) * u,
                                          centre + random.between(-2.0, 2.0) * v,
                                          centre + (a * a - b * b) / a * u};
            const RyGePoint3d& p = points[i % std::size(points)];
            const CurvePoint closest = arc.getClosestPointToPoint(p);
            const double expected =
                SmallestOf([&](double angle) { return sample.pointAt(angle).distanceTo(p); }, from, to);
            SCOPED_TRACE(i);
            EXPECT_NEAR(closest.point.distanceTo(p), expected, rounding + 1e-8);
            // The sampled distance can't be below the true one, so the answer may exceed it by
            // rounding alone. The check before is wider, as the samples may miss the exact
            // minimum.
            EXPECT_LE(closest.point.distanceTo(p), expected + rounding);
            EXPECT_TRUE(closest.parameter >= arc.startParam() && closest.parameter <= arc.endParam());
            // Exact, since the point has to be the one that belongs to the returned parameter.
            EXPECT_EQ(closest.point, arc.evalPoint(closest.parameter));
        }
    }
}

TEST(ArcClosestPoints, OfAPointInKnownCases)
{
    struct Case {
        const char* what;
        RyGeImpEllipArc3d arc;
        RyGePoint3d point;
        double param, distance;
    };
    // For the point (2, 0) beside the ellipse of radii 3 and 1, the foot has cos t = 3 * 2 / (9 -
    // 1) = 0.75. It lies at (2.25, 0.661), and the squared distance is 0.0625 + 0.4375 = 0.5.
    // Where several places are equally near, the table expects the smallest parameter, as for the
    // centre of a circle, which gives the start of the arc.
    const Case cases[] = {
        {"quarter circle", EllipseInPlane(2, 2, 0, pi / 2), {3, 3, 0}, pi / 4, std::sqrt(18.0) - 2},
        {"equally far from both ends", EllipseInPlane(2, 2, 0, pi / 2), {-3, -3, 0}, 0, std::sqrt(34.0)},
        {"centre of a circle", EllipseInPlane(2, 2, 1, 2), {0, 0, 0}, 1, 2},
        {"beside the long axis", EllipseInPlane(3, 1), {2, 0, 0}, std::acos(0.75), std::sqrt(0.5)},
        {"general position", EllipseInPlane(5, 2), {4, 3, 0}, 0.8171850, 1.6465689},
        {"lower half only", EllipseInPlane(5, 2, pi, 2 * pi), {1, 0.5, 0}, 4.9654948, 2.4492832},
        {"above the vertex", EllipseInPlane(2, 1), {0, 0.5, 0}, pi / 2, 0.5},
        {"vertex across", EllipseInPlane(2, 1, pi, 2 * pi), {0, 0.5, 0}, 1.5 * pi, 1.5},
        {"end closer than the vertex across",
         EllipseInPlane(2, 1, pi / 2 + 0.3, 2.5 * pi - 0.3),
         {0, 0.5, 0},
         pi / 2 + 0.3,
         std::hypot(2 * std::sin(0.3), std::cos(0.3) - 0.5)},
        {"flat", EllipseInPlane(2, 0), {0.5, 0.3, 0}, std::acos(0.25), 0.3},
        {"flat, beyond its end", EllipseInPlane(0, 2, 0, pi), {0, 3, 0}, pi / 2, 1},
        {"a point", EllipseInPlane(0, 0, 1, 2), {3, 4, 0}, 1, 5},
        {"tiny", EllipseInPlane(2e-6, 1e-6), {3e-6, 0, 0}, 0, 1e-6},
        {"huge", EllipseInPlane(2e9, 1e9), {0, 5, 0}, pi / 2, 1e9 - 5},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const CurvePoint closest = c.arc.getClosestPointToPoint(c.point);
        EXPECT_NEAR(closest.parameter, c.param, 2e-6);
        // The tolerance grows with the distance, as the cases reach from 1e-6 to 1e9. The lower
        // bound keeps it from shrinking to nothing.
        EXPECT_NEAR(closest.point.distanceTo(c.point), c.distance, 1e-7 * std::max(1e-6, c.distance));
    }
}

TEST(ArcClosestPoints, OfALineAgreeWithSampling)
{
    for (const RyGePoint3d& near : {RyGeOrigin3d, farOut}) {
        RandomArcs random{std::mt19937(2)};
        for (int i = 0; i < 300; ++i) {
            const ArcWithPoints sample = random.next(near);
            const RyGeVector3d normal = sample.u.crossProduct(sample.v);
            // In the plane of the arc, beside it, across it, and at right angles.
            RyGePoint3d origin = near + random.vector(4.0);
            RyGeVector3d direction = random.vector(4.0);
            // Taking away the part along the normal turns the line parallel to the plane of the
            // arc. Rounds with i % 4 == 0 also move its origin into that plane, and those with i %
            // 8 == 3 set the line upright on it.
            if (i % 4 < 2) direction -= direction.dotProduct(normal) * normal;
            if (i % 4 == 0) origin -= (origin - sample.centre).dotProduct(normal) * normal;
            if (i % 4 == 3 && i % 8 == 3) direction = normal;
            // Goes through three combinations of the two flags, in a rhythm of 3 that mixes with
            // the rhythm of 4 and 8 above.
            const RyGeImpLinearEnt3d line(origin, direction, i % 3 != 0, i % 3 == 1);

            const CurvePointPair pair = sample.arc.getClosestPointsToCurve(line);
            const double expected =
                SmallestOf([&](double angle) { return line.distanceToPoint(sample.pointAt(angle)); },
                           sample.from, sample.to, 2000);
            SCOPED_TRACE(i);
            EXPECT_LE(pair.distance(), expected + 1e-8);
            EXPECT_NEAR(pair.distance(), expected, 1e-6);
            EXPECT_EQ(pair.onThis.point, sample.arc.evalPoint(pair.onThis.parameter));
            EXPECT_EQ(pair.onOther.point, line.evalPoint(pair.onOther.parameter));
            EXPECT_TRUE(sample.arc.isOnAtParam(pair.onThis.parameter));
            // Asking from the line's side has to give exactly the same distance.
            EXPECT_EQ(line.distanceToCurve(sample.arc), pair.distance());
        }
    }
}

TEST(ArcClosestPoints, OfTwoArcsAgreeWithSampling)
{
    for (const RyGePoint3d& near : {RyGeOrigin3d, farOut}) {
        RandomArcs random{std::mt19937(3)};
        int missed = 0;
        for (int i = 0; i < 200; ++i) {
            const bool areCircles = i % 4 != 0;
            const ArcWithPoints a = random.next(near, areCircles, areCircles);
            const ArcWithPoints b = random.next(near + 2.0 * random.vector(1.0), areCircles, areCircles);
            // Samples the first arc only; the distance to the second comes from its own point
            // query, so an error there would show up here as well.
            const double expected = SmallestOf(
                [&](double angle) { return b.arc.distanceToPoint(a.pointAt(angle)); }, a.from, a.to);
            const CurvePointPair pair = a.arc.getClosestPointsToCurve(b.arc);
            SCOPED_TRACE(i);
            if (areCircles) {
                EXPECT_LE(pair.distance(), expected + 1e-8);
            } else {
                // Pairs of ellipses that end in a worse place than the samples are counted and
                // judged together after the loop, whereas each pair of circles is judged at once.
                missed += pair.distance() > expected + 1e-8;
            }
            EXPECT_GE(pair.distance(), expected - 1e-6);
            EXPECT_TRUE(a.arc.isOnAtParam(pair.onThis.parameter) &&
                        b.arc.isOnAtParam(pair.onOther.parameter));
        }
        EXPECT_EQ(missed, 0);
    }

    // An ellipse and a circle that cross on either side of an axis that they share.
    const auto circle = [](double x, double radius) {
        return RyGeCircularArc3d({x, 0, 0}, {0, 0, 1}, xAxis, radius, 0, 2 * pi);
    };
    // Putting y * y = 4 - 16 * x * x into the circle leaves x = 0 or x = 0.2. They meet at (0, 2)
    // and (0.2, 1.83) and at the mirrored points, so two crossings lie close together on either
    // side.
    EXPECT_NEAR(EllipseInPlane(0.5, 2).distanceToCurve(circle(-1.5, 2.5)), 0.0, 1e-9);
    EXPECT_NEAR(EllipseInPlane(1, 2).distanceToCurve(circle(-2.5, 3)), 0.0, 1e-9);
    // A small circle that crosses an ellipse without axes in common.
    const RyGeImpEllipArc3d ellipse({-0.5, 0.365, 0}, {-0.8749, 0.4844, 0}, {-0.4844, -0.8749, 0}, 0.8148,
                                    1.3678, 0, 2 * pi);
    const RyGeCircularArc3d small({-0.2173, -0.4559, 0}, {0, 0, 1}, {-0.9696, -0.2448, 0}, 0.1284, 0, 2 * pi);
    EXPECT_NEAR(ellipse.distanceToCurve(small), 0.0, 1e-9);
}

// The parameter goes in as the start and comes out as the foot nearest to it along the arc. A foot
// is any place where the arc is perpendicular to the way to the point, so it may also be the
// farthest one, as on the far side. Without a foot the call returns false and leaves the start as
// it was.
TEST(ArcClosestPoints, PerpendicularFootNearestToTheStart)
{
    struct Case {
        const char* what;
        RyGeImpEllipArc3d arc;
        RyGePoint3d point;
        double start;
        std::optional<double> foot;
    };
    // The point (2, 0) has feet at 0, pi and 0.7227 on either side of 0. From 6.2 the nearest is
    // 0, reached across the seam of the closed ellipse; an arc from 0.3 to 6.2 has no such way
    // round. A point above an ellipse still gets a foot, but one above a circle gets none.
    const Case cases[] = {
        {"ellipse", EllipseInPlane(3, 1), {2, 0, 0}, 0.1, 0.0},
        {"next one", EllipseInPlane(3, 1), {2, 0, 0}, 0.7, 0.7227342},
        {"far side", EllipseInPlane(3, 1), {2, 0, 0}, 3.0, pi},
        {"across the start", EllipseInPlane(3, 1), {2, 0, 0}, 6.2, 0.0},
        {"centre of an ellipse", EllipseInPlane(3, 1), {0, 0, 0}, 1.4, pi / 2},
        {"above an ellipse", EllipseInPlane(3, 1), {2, 0, 5}, 0.7, 0.7227342},
        {"not across an open end", EllipseInPlane(3, 1, 0.3, 6.2), {3.5, -0.3, 0}, 0.4, 3.1253769},
        {"between the feet", EllipseInPlane(3, 1, 0.1, 0.2), {2, 0, 0}, 0.15, {}},
        {"circle", EllipseInPlane(2, 2), {1, 1, 0}, 1.0, pi / 4},
        {"far side of a circle", EllipseInPlane(2, 2), {1, 1, 0}, 3.0, 1.25 * pi},
        {"only foot on an arc", EllipseInPlane(2, 2, 0, 1), {1, 1, 0}, 3.0, pi / 4},
        {"centre of a circle", EllipseInPlane(2, 2), {0, 0, 0}, 1.0, {}},
        {"above a circle", EllipseInPlane(2, 2), {1, 1, 1}, 1.0, {}},
        {"far out", {farOut, xAxis, {0, 0.6, 0.8}, 2, 2}, farOut + RyGeVector3d{3, 1.8, 2.4}, 1.0, pi / 4},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        double param = c.start;
        EXPECT_EQ(c.arc.getPerpendicularFoot(c.point, param), c.foot.has_value());
        // The remainder takes off whole turns, so 0 and 2 pi count as the same foot.
        EXPECT_NEAR(std::remainder(param - c.foot.value_or(c.start), 2 * pi), 0.0, 1e-7);
    }
}

TEST(ArcClosestPoints, WayBackFromAProjection)
{
    RandomArcs random{std::mt19937(4)};
    for (int i = 0; i < 100; ++i) {
        const ArcWithPoints sample = random.next({});
        const RyGePlane plane(RyGeOrigin3d + random.vector(1.0), random.vector(1.0));
        const RyGeVector3d direction = random.vector(1.0);
        const double param = random.between(sample.arc.startParam(), sample.arc.endParam());
        // Projects a known point of the arc onto the plane, so the search has to lead back to the
        // same place.
        const RyGePoint3d source = sample.arc.evalPoint(param),
                          landing = source.projectAlong(plane, direction);
        const std::optional<CurvePoint> found =
            sample.arc.pointFromProjection(landing, plane, direction, {.pointTol = 1e-8});
        ASSERT_TRUE(found) << i;
        EXPECT_NEAR(found->point.distanceTo(source), 0.0, 1e-7) << i;
        // One unit further along the plane no point of the arc lands, and the search must say so
        // instead of returning the nearest.
        EXPECT_FALSE(sample.arc.pointFromProjection(landing + plane.uAxis(), plane, direction));

        // Coordinates of some millions are rounded to 1e-9.
        const RyGeVector3d far = {500000.0, 5200000.0, 300.0};
        RyGeImpEllipArc3d farArc = sample.arc;
        farArc.translateBy(far);
        // Plane and arc are moved by the same vector, so the geometry stays the same and only the
        // rounding grows.
        const RyGePlane farPlane(plane.origin() + far, PlaneNormal(plane));
        const RyGePoint3d farLanding = farArc.evalPoint(param).projectAlong(farPlane, direction);
        EXPECT_TRUE(farArc.pointFromProjection(farLanding, farPlane, direction)) << i;
        EXPECT_FALSE(farArc.pointFromProjection(farLanding + plane.uAxis(), farPlane, direction)) << i;
    }
    const RyGePlane wall({}, yAxis);
    // Seen along y, the ellipse shrinks to a segment in the wall, where one landing point belongs
    // to two points of the arc. Along x, the direction runs within the wall, so the projection
    // never meets it.
    EXPECT_FALSE(EllipseInPlane(2, 1).pointFromProjection({1, 0, 0}, wall, yAxis)) << "flattened";
    EXPECT_FALSE(EllipseInPlane(2, 1).pointFromProjection({1, 0, 0}, wall, xAxis)) << "never lands";
}

TEST(ArcClosestPoints, QueriesLeaveNoLinks)
{
    const RyGeCircularArc3d circle({1, 2, 3}, zAxis, xAxis, 2.0, 0.0, 4.0);
    const RyGeImpEllipArc3d ellipse = EllipseInPlane(3, 1);
    double sum = 0.0;
    // The many queries run on the same two objects, so anything that a query attached to them
    // would still be there at the end. The sum makes use of the results.
    for (int i = 0; i < 500000; ++i)
        sum += circle.distanceToPoint({1e-3 * i, 1, 1}) + ellipse.distanceToPoint({1e-5 * i, 1, 1});
    sum += circle.distanceToCurve(ellipse) + ellipse.distanceToCurve(RyGeSegment3d({0, 0, 1}, {1, 1, 2}));
    EXPECT_TRUE(std::isfinite(sum));
    EXPECT_EQ(RyGeObjectLink::linksOf(circle), nullptr);
    EXPECT_EQ(RyGeObjectLink::linksOf(ellipse), nullptr);
}

}  // namespace
