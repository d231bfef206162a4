/*
 * Checks where arcs meet planes, lines, other arcs and their own offsets, and which side codes are
 * reported there. Random arcs are compared with an independent count: a function that is zero on
 * the other shape is followed along the arc and its sign changes are counted. Tables of cases
 * worked out by hand cover touching, missing, flat and coinciding shapes. Further tests repeat the
 * work at coordinates in the millions, where rounding decides whether two close points are told
 * apart. Several tests swap the two arcs, because the result must not depend on which one comes
 * first.
 */
#include "norvane/geometry/arcs/ArcIntersections.h"

#include <gtest/gtest.h>

#include <limits>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/PlaneIntersections.h"
#include "tests/support/RandomArcs.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
constexpr RyGeVector3d xAxis = {1, 0, 0}, yAxis = {0, 1, 0}, zAxis = {0, 0, 1};
constexpr RyGePoint3d farOut = {5e6, -4.9e6, 300};

// Parameters are angles from the x axis towards the y axis, so a point at angle t is centre +
// radius * (cos t, sin t, 0). The expected points in the tables rely on this: angle 0 is (radius,
// 0, 0), and 0 to pi is the upper half.
RyGeImpEllipArc3d Circle(double radius, const RyGePoint3d& centre = {}, double from = 0.0, double to = 2 * pi)
{
    return {centre, xAxis, yAxis, radius, radius, from, to};
}

/// How often a function changes its sign on the way along the arc.
int SignChangesAlong(const ArcWithPoints& sample, const std::function<double(const RyGePoint3d&)>& f)
{
    // Two changes within one of the 3000 steps cancel out and are not counted. The count therefore
    // fits arcs that really cross, but says nothing reliable about ones that merely touch.
    constexpr int steps = 3000;
    int changes = 0;
    for (int i = 0; i < steps; ++i) {
        // Zero counts as not positive, so a sample exactly on the other shape yields one change
        // between its neighbours and not two.
        const auto isPositiveAt = [&](int k) {
            return f(sample.pointAt(std::lerp(sample.from, sample.to, double(k) / steps))) > 0.0;
        };
        changes += isPositiveAt(i) != isPositiveAt(i + 1);
    }
    return changes;
}

/// The points lie on the arc, which is tested without it.
void ExpectOnArc(const ArcWithPoints& sample, const ArcCrossings& crossings, double within)
{
    for (int i = 0; i < crossings.count; ++i) {
        const RyGePoint3d& p = crossings.points[i];
        // The smallest distance is searched over the sample's own range of angles, so a point on
        // the full ellipse but beyond the ends of the arc fails as well.
        EXPECT_LE(SmallestOf([&](double angle) { return sample.pointAt(angle).distanceTo(p); }, sample.from,
                             sample.to),
                  within);
    }
}

TEST(ArcIntersections, CrossingsAgreeWithSigns)
{
    for (const RyGePoint3d& near : {RyGeOrigin3d, farOut}) {
        const double rounding = near == farOut ? 1e-8 : 2e-8;
        // The generator starts from the same seed at both places, so the origin and the distant
        // point are tested with the same sequence of random numbers.
        RandomArcs random{std::mt19937(1)};
        int found = 0;
        for (int i = 0; i < 300; ++i) {
            SCOPED_TRACE(i);
            const bool inPlane = i % 2 == 0;
            const ArcWithPoints a = random.next(near, inPlane), b = random.next(near, inPlane, true);

            const RyGePlane plane(near + random.vector(1.0), random.vector(1.0));
            const ArcCrossings withPlane = IntersectEllipArcPlane(a.arc, plane);
            EXPECT_EQ(withPlane.count, SignChangesAlong(a, [&](const RyGePoint3d& p) {
                          return SignedDistanceToPlane(plane, p);
                      }));
            ExpectOnArc(a, withPlane, rounding);

            // A line in the plane of the arc.
            const RyGeVector3d direction = random.between(-1, 1) * a.u + random.between(-1, 1) * a.v;
            // This vector lies in the plane of the arc at right angles to the line. Its dot
            // product with p - origin therefore changes its sign exactly where the arc passes to
            // the other side of the line.
            const RyGeVector3d across = a.u.crossProduct(a.v).crossProduct(direction);
            const RyGePoint3d origin = a.centre + random.between(-3, 3) * a.u;
            const RyGeImpLinearEnt3d line(origin, direction, false, false);
            const ArcCrossings withLine = IntersectEllipArcLine(a.arc, line);
            EXPECT_EQ(withLine.count, SignChangesAlong(a, [&](const RyGePoint3d& p) {
                          return across.dotProduct(p - origin);
                      }));
            ExpectOnArc(a, withLine, rounding);
            // The sign count and the check against the arc do not show that a point is on the
            // line, so that is tested separately.
            for (int k = 0; k < withLine.count; ++k)
                EXPECT_LE(line.distanceToPoint(withLine.points[k]), rounding);

            found += withPlane.count + withLine.count;

            // Arcs in two different random planes would hardly ever meet, so pairs of arcs are
            // tried only in the runs where they share a plane.
            if (!inPlane) continue;
            const ArcWithPoints c = random.next(near, true, true);
            const ArcCrossings withArc = IntersectEllipArcs(b.arc, c.arc);
            ExpectOnArc(b, withArc, rounding);
            ExpectOnArc(c, withArc, rounding);
            RyGeImpEllipArc3d wholeCircle = c.arc;
            // The sign function below knows the circle but not the ends of the arc. It would also
            // count crossings in the part that the arc leaves out, so the count is compared for
            // the full turn, while the arc itself only has its points checked.
            wholeCircle.resetInterval();
            EXPECT_EQ(
                IntersectEllipArcs(b.arc, wholeCircle).count,
                SignChangesAlong(b, [&](const RyGePoint3d& p) { return p.distanceTo(c.centre) - c.a; }));
            found += withArc.count;
        }
        // Guards against a test that passes because hardly anything crosses: the checks on points
        // do nothing when the count is zero.
        EXPECT_GT(found, 300);
    }
}

TEST(ArcIntersections, OfALine)
{
    // The points must be given in the order in which they are reported, because they are compared
    // index by index.
    struct Case {
        const char* what;
        RyGeImpEllipArc3d arc;
        RyGeImpLinearEnt3d line;
        std::vector<RyGePoint3d> points;
        bool isTangent = false;
    };
    // Both flags false make the line endless in both directions. The case "through the circle"
    // needs this: from (0, 1, 1) along z it meets the circle at (0, 1, 0), one unit behind its
    // origin.
    const auto line = [](const RyGePoint3d& origin, const RyGeVector3d& direction) {
        return RyGeImpLinearEnt3d(origin, direction, false, false);
    };
    // The crossing farther along the line comes first: from (-2, 0, 0) along x that is (1, 0, 0),
    // and with the direction turned round it is (-1, 0, 0). The aslant line gets to the circle by
    // one step back, (1, 2, 3) - (1, 1, 3) = (0, 1, 0). The flat ellipse runs along the x axis
    // from 2 to -2 and back, so it passes x = 1 twice, at angles pi/3 and -pi/3, which is reported
    // as one tangent point.
    const Case cases[] = {
        {"through the centre", Circle(1), line({-2, 0, 0}, xAxis), {{1, 0, 0}, {-1, 0, 0}}},
        {"the other way", Circle(1), line({2, 0, 0}, -xAxis), {{-1, 0, 0}, {1, 0, 0}}},
        {"touching", Circle(1), line({-2, 1, 0}, xAxis), {{0, 1, 0}}, true},
        {"touching where the arc is missing", Circle(1, {}, pi, 2 * pi), line({-2, 1, 0}, xAxis), {}},
        {"passing by", Circle(1), line({-2, 2, 0}, xAxis), {}},
        {"below the upper half", Circle(1, {}, 0, pi), line({0, -0.5, 0}, xAxis), {}},
        {"segment that ends before", Circle(1), RyGeSegment3d({-2, 0, 0}, {-1.1, 0, 0}), {}},
        {"segment from inside", Circle(1), RyGeSegment3d({0, 0, 0}, {0, 5, 0}), {{0, 1, 0}}},
        {"above the plane", Circle(1), line({0, 0, 1}, xAxis), {}},
        {"along the axis", Circle(1), line({0, 0, 1}, zAxis), {}},
        {"through the disc", Circle(1), line({0.5, 0, 1}, zAxis), {}},
        {"through the circle", Circle(1), line({0, 1, 1}, zAxis), {{0, 1, 0}}},
        {"through the circle, aslant", Circle(1), line({1, 2, 3}, {1, 1, 3}), {{0, 1, 0}}},
        {"segment above the circle", Circle(1), RyGeSegment3d({0, 1, 1}, {0, 1, 2}), {}},
        {"no direction", Circle(1), line({1, 0, 0}, {}), {}},
        {"flat ellipse", {{}, xAxis, yAxis, 2, 0}, line({1, 1, 0}, yAxis), {{1, 0, 0}}, true},
        {"tiny", Circle(1e-6), line({0, 0, 0}, yAxis), {{0, 1e-6, 0}, {0, -1e-6, 0}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const ArcCrossings crossings = IntersectEllipArcLine(c.arc, c.line);
        EXPECT_EQ(crossings.isTangent, c.isTangent);
        // Stops the test before the loop would read past the end of the expected points.
        ASSERT_EQ(crossings.count, int(c.points.size()));
        for (int i = 0; i < crossings.count; ++i)
            EXPECT_NEAR(crossings.points[i].distanceTo(c.points[i]), 0.0, 1e-9);
    }
}

TEST(ArcIntersections, OfTwoCircles)
{
    // Unit circles with centres 1 apart meet at x = 0.5, so y is plus or minus sqrt(1 - 0.25).
    const double h = std::sqrt(0.75);
    struct Case {
        const char* what;
        RyGeImpEllipArc3d a, b;
        std::vector<RyGePoint3d> points;
        bool isTangent = false;
    };
    // Coinciding circles give no points, since they share a stretch and not single places, but two
    // halves of one circle share just their ends. The parallel at height 0.8 with radius 0.6 lies
    // on the unit sphere, as 0.36 + 0.64 = 1, and so meets the meridian at y = 0.6 and -0.6. The
    // linked circle passes through the plane of the first at x = 0.5 and x = 1.5, inside and
    // outside of it, without touching it.
    const Case cases[] = {
        {"crossing", Circle(1), Circle(1, {1, 0, 0}), {{0.5, -h, 0}, {0.5, h, 0}}},
        {"touching", Circle(1), Circle(1, {2, 0, 0}), {{1, 0, 0}}, true},
        {"touching inside", Circle(2), Circle(1, {1, 0, 0}), {{2, 0, 0}}, true},
        {"apart", Circle(1), Circle(1, {3, 0, 0}), {}},
        {"one inside the other", Circle(2), Circle(0.5, {1, 0, 0}), {}},
        {"concentric", Circle(2), Circle(1), {}},
        {"the same", Circle(1), Circle(1), {}},
        {"two halves", Circle(1, {}, 0, pi), Circle(1, {}, pi, 2 * pi), {{1, 0, 0}, {-1, 0, 0}}},
        {"one above the other", Circle(1), Circle(1, {0, 0, 1}), {}},
        {"great circles", Circle(1), {{}, yAxis, zAxis, 1, 1}, {{0, 1, 0}, {0, -1, 0}}},
        {"parallel and meridian",
         Circle(0.6, {0, 0, 0.8}),
         {{}, yAxis, zAxis, 1, 1},
         {{0, 0.6, 0.8}, {0, -0.6, 0.8}}},
        {"linked", Circle(1), {{1, 0, 0}, xAxis, zAxis, 0.5, 0.5}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        for (const bool swapped : {false, true}) {
            const ArcCrossings crossings =
                swapped ? IntersectEllipArcs(c.b, c.a) : IntersectEllipArcs(c.a, c.b);
            EXPECT_EQ(crossings.isTangent, c.isTangent);
            ASSERT_EQ(crossings.count, int(c.points.size()));
            for (int i = 0; i < crossings.count; ++i) {
                // The order of two points may change when the circles are swapped, so each is
                // looked up among the expected ones.
                const auto isThere = [&](const RyGePoint3d& p) { return crossings.points[i].isEqualTo(p); };
                EXPECT_TRUE(std::any_of(c.points.begin(), c.points.end(), isThere)) << i;
            }
            // Without this, one expected point reported twice would pass: the count would be right
            // and both lookups would succeed.
            EXPECT_TRUE(crossings.count < 2 || !crossings.points[0].isEqualTo(crossings.points[1]));
        }
    }
}

TEST(ArcIntersections, OfASmallCircleWithANearlyStraightArc)
{
    // It runs along the x axis of the small circle, up to 1e-4 away from it.
    const RyGePoint3d centre = {500000, 5200000, 300};
    const RyGeImpEllipArc3d small = Circle(1, centre);
    const double radius = 5000;
    // The centre is 5000 below the small circle and angle 0 points up, so the arc passes through
    // the centre of the small one. Its ends at angles of 0.001 lie about 5 to each side, well
    // beyond the two crossings.
    const RyGeImpEllipArc3d flat(centre + RyGeVector3d{0, -radius, 0}, yAxis, xAxis, radius, radius, -0.001,
                                 0.001);
    for (const bool swapped : {false, true}) {
        const ArcCrossings crossings =
            swapped ? IntersectEllipArcs(flat, small) : IntersectEllipArcs(small, flat);
        ASSERT_EQ(crossings.count, 2);
        for (const RyGePoint3d& point : crossings.points) {
            EXPECT_NEAR(std::abs(point.x - centre.x), 1.0, 1e-7);
            // At a distance x from its top the arc has dropped by about x * x / (2 * radius),
            // which is 1 / 10000 = 1e-4 at x = 1.
            EXPECT_NEAR(point.y - centre.y, -1.0 / (2 * radius), 1e-8);
        }
    }
}

TEST(ArcIntersections, OfLargeCircles)
{
    // Circles on the sides of a triangle: all of them pass through its foot of the altitude.
    std::mt19937 random(5);
    std::uniform_real_distribution<double> coordinate(-4e5, 4e5);
    int missed = 0;
    for (int i = 0; i < 2000; ++i) {
        // Braces evaluate their values from left to right, so x is drawn before y and the sequence
        // of triangles does not depend on the order of evaluation.
        const auto next = [&] { return RyGePoint3d{coordinate(random), coordinate(random), 0.0}; };
        const RyGePoint3d apex = next(), left = next(), right = next();
        // The side is the diameter, so by the theorem of Thales the circle passes through each
        // point that sees the side at a right angle.
        const auto circleOver = [](const RyGePoint3d& p, const RyGePoint3d& q) {
            return Circle(0.5 * p.distanceTo(q), p + 0.5 * (q - p));
        };
        // The two circles share the apex and the foot of the altitude on the opposite side, hence
        // two crossings. The flatter the triangle, the closer these come together, and one pair in
        // 2000 may be too close to be told apart.
        missed += IntersectEllipArcs(circleOver(apex, left), circleOver(apex, right)).count != 2;
    }
    EXPECT_LE(missed, 1);
}

TEST(ArcIntersections, OfTouchingCirclesAtSurveyCoordinates)
{
    const RyGePoint3d centre = {500000.3, 5400000.7, 0};
    for (int i = 0; i < 1000; ++i) {
        const RyGeVector3d direction = {std::cos(0.1 * i), std::sin(0.1 * i), 0};
        for (const double radius : {0.5, 0.99, 1.01, 1.5, -0.8}) {  // a negative one touches from outside
            // The centre is moved so that both circles pass through centre + direction. With
            // radius 0.5 it moves by 0.5 and the circle touches from inside, with 1.5 it moves
            // back by 0.5 and the circle encloses the first, and with -0.8 it moves by 1.8 and the
            // two touch from outside.
            const RyGePoint3d other = centre + (1.0 - radius) * direction;
            const ArcCrossings crossings =
                IntersectEllipArcs(Circle(1, centre), Circle(std::abs(radius), other));
            // Near 5.4e6 neighbouring doubles are about 1e-9 apart, so touching circles may come
            // out as crossing slightly. One or two points are accepted, but never none.
            ASSERT_GE(crossings.count, 1) << i << ", " << radius;
            // Where circles touch, a tiny error in the distance of the centres shifts the
            // crossings sideways by about its square root, which explains the wide limit.
            EXPECT_LT(crossings.points[0].distanceTo(centre + direction), 0.01);
        }
    }
}

TEST(ArcIntersections, OfCirclesAroundOneChord)
{
    std::mt19937 random(12);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    const auto vector = [&] {
        return RyGeVector3d{coordinate(random), coordinate(random), coordinate(random)};
    };
    for (const double size : {1.0, 1e3, 1e5, 1e7}) {
        int missed = 0;
        for (int i = 0; i < 5000; ++i) {
            // Nearly equal circles close to each other, and a small one with a large one.
            const RyGeVector3d chord = vector().normalized();
            const RyGePoint3d middle = RyGePoint3d{500000, 5200000, 300} + size * vector();
            const double half = size * (0.1 + std::abs(coordinate(random)));
            // The circle passes through middle + half * chord and middle - half * chord, whatever
            // its plane: its centre is set aside at right angles to the chord and its radius is
            // the hypotenuse of aside and half. Each call draws a new direction, so two circles
            // usually lie in different planes but share both ends of the chord.
            const auto circle = [&](double aside) {
                const RyGeVector3d towards = chord.crossProduct(vector()).normalized();
                return RyGeCircularArc3d(middle + aside * towards, chord.crossProduct(towards), chord,
                                         std::hypot(aside, half), 0, 2 * pi);
            };
            // Even runs keep the centres within 0.02 * size of the middle, so both radii are close
            // to half. Odd runs let them go up to the full size, which makes the radii differ
            // widely.
            const double aside = i % 2 == 0 ? 0.02 * size : size;
            const auto a = circle(aside * coordinate(random)), b = circle(aside * coordinate(random));
            missed += IntersectEllipArcs(a, b).count != 2;
        }
        EXPECT_EQ(missed, 0) << size;
    }
}

TEST(ArcIntersections, APointCrossesNothing)
{
    // The point lies on the unit circle, so the distance alone would suggest a hit. The two
    // normals put its plane parallel and at right angles to that of the circle.
    for (const RyGeVector3d& normal : {RyGeVector3d{0, 0, 1}, RyGeVector3d{1, 0, 0}}) {
        const RyGeCircularArc3d point({1, 0, 0}, normal, {0, 1, 0}, 0, 0, 2 * pi);
        EXPECT_EQ(IntersectEllipArcs(point, Circle(1, RyGeOrigin3d)).count, 0);
        EXPECT_EQ(IntersectEllipArcs(Circle(1, RyGeOrigin3d), point).count, 0);
    }
}

TEST(ArcIntersections, CodesTellTheSides)
{
    using namespace IntersectionCode;
    IntersectionRecordList list;
    // Upwards through the right half of a counterclockwise circle, from the inside.
    const RyGeImpLinearEnt3d upwards({0.6, 0, 0}, yAxis, true, false);
    ASSERT_TRUE(FindArcIntersections(Circle(1), upwards, zAxis, list));
    ASSERT_EQ(list.recordCount(), 1);
    const IntersectionRecord record = list.getRecord(0);
    EXPECT_NEAR(record.paramThis, std::acos(0.6), 1e-12);
    EXPECT_NEAR(record.paramOther, 0.8, 1e-12);
    // At (0.6, 0.8) the circle runs along (-0.8, 0.6) and the line along (0, 1). Their cross
    // product is -0.8, negative for the circle, and positive when taken from the line. Looking
    // from the other side, with -zAxis, swaps the signs.
    EXPECT_EQ(record.codeThis, crossingNegative);
    EXPECT_EQ(record.codeOther, crossingPositive);
    FindArcIntersections(Circle(1), upwards, -zAxis, list);
    EXPECT_EQ(list.getRecord(0).codeThis, crossingPositive);

    // A contact code tells on which side of the other curve this one lies. A counterclockwise
    // circle has its inside on the left, so the smaller of two nested circles gets left and the
    // larger gets right, while circles side by side both get right.
    struct Contact {
        const char* what;
        RyGeImpEllipArc3d b;
        int codeOfA, codeOfB;
    };
    RyGeImpEllipArc3d reversed = Circle(0.9, {0.1, 0, 0});
    // Run clockwise, the inner circle has its outside on the left. This changes the code of the
    // circle around it and leaves its own as it was.
    reversed.reverseParam();
    const Contact contacts[] = {
        {"outside", Circle(1, {2, 0, 0}), contactOnRight, contactOnRight},
        {"inside", Circle(0.9, {0.1, 0, 0}), contactOnRight, contactOnLeft},
        {"around", Circle(3, {-2, 0, 0}), contactOnLeft, contactOnRight},
        {"inside, clockwise", reversed, contactOnLeft, contactOnLeft},
    };
    for (const Contact& c : contacts) {
        SCOPED_TRACE(c.what);
        ASSERT_TRUE(FindArcIntersections(Circle(1), c.b, zAxis, list));
        // The list still held the records of the call before, so a count of one also shows that
        // each call starts with an empty list.
        ASSERT_EQ(list.recordCount(), 1);
        EXPECT_EQ(list.getRecord(0).codeThis, c.codeOfA);
        EXPECT_EQ(list.getRecord(0).codeOther, c.codeOfB);
    }
    // The line runs upwards through both points at x = 1, with the circle on its left.
    ASSERT_TRUE(FindArcIntersections(Circle(1), RyGeLine3d({1, 0, 0}, {1, 1, 0}), zAxis, list));
    EXPECT_EQ(list.getRecord(0).codeThis, contactOnLeft);
    EXPECT_EQ(list.getRecord(0).codeOther, contactOnRight);

    // A part of the same circle is reported as an overlap and not as a record. The call after it
    // finds nothing and must clear that overlap too.
    EXPECT_TRUE(FindArcIntersections(Circle(1), Circle(1, {}, 1, 2), zAxis, list));
    EXPECT_EQ(list.overlapCount(), 1);
    EXPECT_FALSE(FindArcIntersections(Circle(1), Circle(2), zAxis, list));
    EXPECT_TRUE(list.isEmpty());
}

TEST(ArcIntersections, OffsetsCrossThemselvesWhereTwoNormalsMeet)
{
    // Positive offsets go inwards. Each record is a place where the offset meets itself, so it
    // belongs to two parameters of the ellipse.
    struct Case {
        double a, b, offset;
        int records;
    };
    // An offset inside a 3 x 2 ellipse has corners from the smallest radius of curvature, 4/3, up to 2.
    for (const Case& c : {Case{3, 2, 1.3, 0},
                          {3, 2, 1.6, 2},
                          {2, 3, 1.6, 2},
                          {3, 2, 2, 1},
                          {3, 2, 2.5, 0},
                          {3, 2, 4, 2},
                          {3, 2, -1.6, 0},
                          {2, 2, 1.6, 0}})
    {
        SCOPED_TRACE(testing::Message() << c.a << ", " << c.b << ", " << c.offset);
        for (const bool reversed : {false, true}) {
            // The turn starts at 1 so that the seam does not fall on an end of an axis, where the
            // normals for the offset 2 start.
            RyGeImpEllipArc3d ellipse({}, xAxis, yAxis, c.a, c.b, 1.0, 1.0 + 2 * pi);
            if (reversed) ellipse.reverseParam();
            IntersectionRecordList list;
            EXPECT_EQ(FindArcOffsetSelfIntersections(ellipse, ellipse.normal(), c.offset, list),
                      c.records > 0);
            EXPECT_EQ(list.recordCount(), c.records);
            for (int i = 0; i < list.recordCount(); ++i) {
                const auto [point, first, second, codeThis, codeOther, tolerance] = list.getRecord(i);
                for (const double param : {first, second}) {
                    RyGeVector3d velocity;
                    const RyGePoint3d source = ellipse.evalPointAndDerivs(param, {&velocity, 1});
                    // The point must be the offset of both parameters: at the right distance and
                    // at right angles to the curve. Comparing with the signed offset works because
                    // the case with a negative one expects no records.
                    EXPECT_NEAR(source.distanceTo(point), c.offset, 1e-12);
                    EXPECT_NEAR((point - source).dotProduct(velocity), 0.0, 1e-12);
                }
                // Excludes the trivial answer in which both parameters name the same place, also
                // when they differ by a full turn.
                EXPECT_GT(std::abs(std::remainder(first - second, 2 * pi)), 0.1);
            }
        }
    }
}

}  // namespace
