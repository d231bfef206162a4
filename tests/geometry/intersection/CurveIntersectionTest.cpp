/*
 * Tests the search for places where two curves meet, where a curve crosses itself and where its
 * offset does. Helpers build splines with even knots, circles as rational splines and chains of
 * short chords; CountCrossings gets an independent count from such chains, against which the
 * records for random splines are held. Other tests use shapes whose answer follows by calculation.
 * They look for misses and for duplicates alike, above all where curves touch, are nearly
 * straight, stand still, close or lie far from the origin. The results go into an
 * IntersectionRecordList, which many tests use again for the next search.
 */
#include "norvane/geometry/intersection/CurveIntersection.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>
#include <memory>
#include <numbers>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/intersection/CurvePairSolver.h"
#include "norvane/geometry/intersection/RyGeImpCurveCurveInt3d.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr RyGeVector3d up = {0.0, 0.0, 1.0};

// Knots for a spline that begins and ends in its outer control points, with a parameter from 0 to
// count - degree. For count 7 and degree 3 they are 0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4: the loop adds
// 0 to 4, and each end gets three more, which makes count + degree + 1 = 11.
RyGeKnotVector EvenKnots(int count, int degree)
{
    std::vector<double> knots(degree, 0.0);
    for (int i = 0; i <= count - degree; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), degree, count - degree);
    return RyGeKnotVector(std::move(knots));
}

RyGeImpNurbCurve3d Spline(const std::vector<RyGePoint3d>& points)
{
    // A spline needs at least one control point more than its degree, so three points give degree
    // 2 and two points a straight line. From four points on it is cubic.
    const int degree = std::min<int>(3, static_cast<int>(points.size()) - 1);
    return {degree, EvenKnots(static_cast<int>(points.size()), degree), points};
}

/// y = x^2 for x from -2 to 2, which is the parameter.
RyGeImpNurbCurve3d Parabola()
{
    // Evenly spaced control points make x equal to the parameter. With u = (x + 2) / 4, y is 4(1 -
    // u)^2 - 8u(1 - u) + 4u^2 = 4(1 - 2u)^2, which is x^2.
    return {2, RyGeKnotVector({-2, -2, -2, 2, 2, 2}),
            std::vector<RyGePoint3d>{{-2, 4, 0}, {0, -4, 0}, {2, 4, 0}}};
}

TEST(CurveIntersection, ParabolaAndLines)
{
    struct Crossing {
        double x;
        int codeThis, codeOther;
    };
    struct Case {
        const char* what;
        double slope, height;
        std::vector<Crossing> crossings;
    };
    // At x = -1 the parabola falls through the level line and gets code 4, at 1 it rises through
    // it and gets 8; the line gets the opposite code each time. The places of the flat case solve
    // x^2 = slope * x + height, so they add up to the slope: 1.0235 + 1.2197 = 2.2432.
    const Case cases[] = {
        {"level", 0.0, 1.0, {{-1, 4, 8}, {1, 8, 4}}},
        {"touching", 0.0, 0.0, {{0, 16, 32}}},
        {"below", 0.0, -0.001, {}},
        {"flat", 2.2431866524563917, -1.2483517544541365, {{1.0235125688, 4, 8}, {1.2196740837, 8, 4}}},
    };
    const RyGeImpNurbCurve3d parabola = Parabola();
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const RyGeLine3d line({0, c.height, 0}, {1, c.height + c.slope, 0});
        IntersectionRecordList list;
        const bool isFound = IntersectCurvesGeneric(parabola, parabola.getInterval(), line,
                                                    line.getInterval(), up, list, {1e-7, 1e-12});
        EXPECT_EQ(isFound, !c.crossings.empty());
        ASSERT_EQ(list.recordCount(), static_cast<int>(c.crossings.size()));
        for (const Crossing& expected : c.crossings) {
            // The records may come in either order, so each expected crossing is looked up among
            // them. Exactly one must fit, which together with the count above rules out a place
            // found twice and another one missed.
            int matches = 0;
            for (int i = 0; i < list.recordCount(); ++i) {
                const IntersectionRecord record = list.getRecord(i);
                matches += std::abs(record.paramThis - expected.x) < 1e-6 &&
                           record.codeThis == expected.codeThis && record.codeOther == expected.codeOther &&
                           line.evalPoint(record.paramOther).distanceTo(record.point) < 1e-7;
            }
            EXPECT_EQ(matches, 1) << expected.x;
        }
    }
}

TEST(CurveIntersection, FlatCurvesCrossTwice)
{
    // y = bend x^2 / 2 on 100 units, and the chord between two of its places, which goes on beyond them.
    for (const double bend : {1e-6, 1e-4, 1e-2}) {
        // With x = 100u, y is 5000 * bend * u^2 = bend * x^2 / 2, and x is the parameter again.
        const RyGeImpNurbCurve3d curve(
            2, RyGeKnotVector({0, 0, 0, 100, 100, 100}),
            std::vector<RyGePoint3d>{{0, 0, 0}, {50, 0, 0}, {100, 5000 * bend, 0}});
        for (const auto& [first, second] : {std::pair(1.0, 99.0), {20.0, 21.0}, {30.0, 55.0}, {0.5, 10.0}}) {
            const auto on = [&](double x) { return RyGePoint3d{x, 0.5 * bend * x * x, 0}; };
            const RyGeVector3d way = on(second) - on(first);
            // The chord begins 0.3 of its length before the first place and goes on five lengths
            // beyond the second, so both crossings are well inside it. For bend 1e-6 between 20
            // and 21 the curve is at most bend / 8 = 1.25e-7 away from the chord.
            const RyGeSegment3d chord(on(first) - 0.3 * way, on(second) + 5.0 * way);
            SCOPED_TRACE(testing::Message() << "bend " << bend << " at " << first << " and " << second);
            IntersectionRecordList list;
            curve.getIntersectionsWithCurve(chord, up, list);
            ASSERT_EQ(list.recordCount(), 2);
            // The braces matter: minmax over a list returns values, whereas the form with two
            // arguments would return references to temporaries that are gone after this line.
            const auto [low, high] = std::minmax({list.getRecord(0).paramThis, list.getRecord(1).paramThis});
            // The chord and the curve meet at an angle of about bend * (second - first) / 2, which
            // is 5e-7 in the flattest case. An error of 0.01 along the curve is a distance of
            // merely 5e-9 there.
            EXPECT_NEAR(low, first, 0.01);
            EXPECT_NEAR(high, second, 0.01);
        }
    }
}

TEST(CurveIntersection, TheNormalTellsThePlaneOfCurvesTooStraightForIt)
{
    const RyGeMatrix3d tilt = RyGeMatrix3d::makeRotation(1, {1, 2, 3}, {});
    for (const double rise : {1e-4, 1e-2, 1.0}) {
        SCOPED_TRACE(rise);
        // The smallest rise is 1e-4 on a length of 60000, so little that the points hardly tell in
        // which plane the curve bends. The side of the offset has to come from the normal that is
        // passed in.
        const RyGePoint3d points[] = {{0, 0, 0}, {30000, 0, 0}, {60000, rise, 0}, {90000, 3 * rise, 0}};
        RyGeImpNurbCurve3d curve(points);
        RyGeSegment3d across({50000, 11000, 0}, {51000, 13000, 0});
        curve.transformBy(tilt);
        across.transformBy(tilt);
        // The offset lies 12000 to the left of the curve, and the segment leads from 11000 to
        // 13000 beside it, so they cross once, about halfway along the segment.
        const RyGeImpOffsetCurve3d offset(curve, tilt * up, 12000);
        IntersectionRecordList list;
        offset.getIntersectionsWithCurve(across, tilt * up, list);
        ASSERT_EQ(list.recordCount(), 1);
        EXPECT_EQ(list.getRecord(0).codeThis, IntersectionCode::crossingPositive);
    }
}

/// Quarter by quarter, from an angle on.
RyGeImpNurbCurve3d SplineCircle(const RyGePoint3d& centre, double radius, double from)
{
    std::vector<RyGePoint3d> points;
    std::vector<double> weights;
    for (int i = 0; i <= 8; ++i) {
        // The remainder gives the last point the very angle of the first, so the circle closes
        // without a rounding error. Odd points are the corners of the square around the circle;
        // their weight is the cosine of 45 degrees.
        const double angle = from + 0.25 * std::numbers::pi * (i % 8), weight = i % 2 ? std::sqrt(0.5) : 1.0;
        // Dividing by the weight moves the corners out to sqrt(2) times the radius and leaves the
        // points between them on the circle.
        points.push_back(centre + radius / weight * RyGeVector3d{std::cos(angle), std::sin(angle), 0});
        weights.push_back(weight);
    }
    // The double inner knots separate the quarters: each of them takes one unit of the parameter.
    return {2, RyGeKnotVector({0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}), points, weights};
}

TEST(CurveIntersection, SplinesThatTouch)
{
    std::mt19937 engine(2);
    const auto between = [&engine](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(engine);
    };
    for (int i = 0; i < 500; ++i) {
        const double radius = between(1, 20), other = between(0.1, 0.8) * radius, angle = between(0, 7);
        // Odd rounds put the second circle outside the first one, even rounds inside it. As it has
        // at most 0.8 of the radius, the two never coincide, and there is one place of contact.
        const double apart = i % 2 ? radius + other : radius - other;
        const RyGePoint3d centre = {between(-20, 20), between(-20, 20), 0};
        const RyGeVector3d way = {std::cos(angle), std::sin(angle), 0};
        const RyGeImpNurbCurve3d a = SplineCircle(centre, radius, between(0, 7));
        IntersectionRecordList list;
        a.getIntersectionsWithCurve(SplineCircle(centre + apart * way, other, between(0, 7)), up, list);
        ASSERT_EQ(list.recordCount(), 1) << i;
        // Contacts have higher codes than crossings, as with 16 and 32 against 4 and 8 in the
        // table for the parabola. The bound thus accepts a contact on either side and rejects a
        // crossing.
        EXPECT_GE(list.getRecord(0).codeThis, IntersectionCode::contactOnLeft) << i;
    }
}

TEST(CurveIntersection, ARoundingTouchesTheBendThatItLiesIn)
{
    // At x = 0.4 the parabola has the slope 0.8, so (-0.8, 1) is square to it and points into the
    // bend.
    const RyGeVector3d inwards = RyGeVector3d{-0.8, 1, 0}.normalized();
    const RyGePoint3d centre = RyGePoint3d{0.4, 0.16, 0} + 0.06 * inwards;
    // The arc measures its angle from -inwards, so it touches at angle 0, inside its range from
    // -0.5 to 1. Its radius of 0.06 is far smaller than that of the bend, about 1.05, so it leaves
    // the parabola on both sides and doesn't meet it again.
    const RyGeCircularArc3d rounding(centre, up, -inwards, 0.06, -0.5, 1);
    IntersectionRecordList list;
    Parabola().getIntersectionsWithCurve(rounding, up, list);
    ASSERT_EQ(list.recordCount(), 1);
    EXPECT_NEAR(list.getRecord(0).paramThis, 0.4, 1e-4);
}

TEST(CurveIntersection, UnboundedLinesTouchCurvesInMillimetres)
{
    std::mt19937 engine(3);
    std::uniform_real_distribution<double> coordinate(-20'000, 20'000), turn(0, 7);
    for (int i = 0; i < 50; ++i) {
        const double radius = std::abs(coordinate(engine)) + 1000, angle = turn(engine);
        const RyGePoint3d centre = {coordinate(engine), coordinate(engine), 0};
        const RyGeVector3d way = {std::cos(angle), std::sin(angle), 0}, along = 3000 * up.crossProduct(way);
        const RyGePoint3d contact = centre + radius * way;
        IntersectionRecordList list;
        // The line is given by two points 3000 to either side of the contact but goes on beyond
        // them, so its parameter has no bounds to start a search from.
        SplineCircle(centre, radius, turn(engine))
            .getIntersectionsWithCurve(RyGeLine3d(contact - along, contact + along), up, list);
        ASSERT_EQ(list.recordCount(), 1) << i;
        // A contact is poorly fixed along the line: with a radius of 1000 the circle is 0.01^2 /
        // 2000 = 5e-8 away from it at a distance of 0.01, and less for larger radii.
        EXPECT_LT(list.getRecord(0).point.distanceTo(contact), 0.01) << i;
    }
}

TEST(CurveIntersection, LongCurves)
{
    std::vector<RyGePoint3d> wave;
    for (int i = 0; i <= 64; ++i)
        wave.push_back({i / 8.0, std::sin(2.0 * std::numbers::pi * i / 8.0), 0.0});
    // The control points describe eight periods of a sine with eight steps each. The cubic spline
    // flattens it to about 0.9, still well above 0.5, so the line crosses it twice in each period.
    const RyGeImpNurbCurve3d curve = Spline(wave);
    const RyGeLine3d line({0, 0.5, 0}, {1, 0.5, 0});
    IntersectionRecordList list;
    IntersectCurvesGeneric(curve, curve.getInterval(), line, line.getInterval(), up, list, RyGeDefaultTol);
    EXPECT_EQ(list.recordCount(), 16);

    // A circle that is as good as that line here.
    const double radius = 1e4;
    const RyGeImpEllipArc3d circle({4, 0.5 - radius, 0}, {1, 0, 0}, {0, 1, 0}, radius, radius);
    // The circle has its top at (4, 0.5) and drops by 4^2 / (2 * radius) = 0.0008 towards the ends
    // of the wave, so the number of crossings stays. It is 16 and not 32 because a search replaces
    // what the list held.
    curve.getIntersectionsWithCurve(circle, up, list);
    EXPECT_EQ(list.recordCount(), 16);
}

TEST(CurveIntersection, ALoopCrossesItself)
{
    // (t^2 - 1, t^3 - t)
    const RyGeImpNurbCurve3d loop(
        3, RyGeKnotVector({-1.5, -1.5, -1.5, -1.5, 1.5, 1.5, 1.5, 1.5}),
        std::vector<RyGePoint3d>{{1.25, -1.875, 0}, {-1.75, 3.875, 0}, {-1.75, -3.875, 0}, {1.25, 1.875, 0}});
    IntersectionRecordList list;
    // Both coordinates are zero for t = -1 and t = 1, so the loop crosses itself in the origin.
    // The record carries the smaller parameter as its own and the larger one as the other.
    ASSERT_TRUE(FindOffsetSelfIntersections(loop, loop.getInterval(), up, list, RyGeDefaultTol));
    ASSERT_EQ(list.recordCount(), 1);
    EXPECT_LT(list.getRecord(0).point.distanceTo(RyGeOrigin3d), 1e-10);
    EXPECT_NEAR(list.getRecord(0).paramThis, -1.0, 1e-10);
    EXPECT_NEAR(list.getRecord(0).paramOther, 1.0, 1e-10);
    // The interval leaves out -1. One pass through the origin alone is no crossing.
    EXPECT_FALSE(FindOffsetSelfIntersections(loop, {-0.9, 1.5}, up, list, RyGeDefaultTol));
    // Parts that have a stretch in common.
    ASSERT_TRUE(loop.getSelfIntersections({-1.5, 0.5}, {-0.5, 1.5}, up, list));
    ASSERT_EQ(list.recordCount(), 1);
    EXPECT_NEAR(list.getRecord(0).paramThis, -1.0, 1e-10);
    // The first part contains -1, but the second one ends at 0.9 before it gets to 1. The stretch
    // from -0.2 to 0.2 that they share yields no record either.
    EXPECT_FALSE(loop.getSelfIntersections({-1.5, 0.2}, {-0.2, 0.9}, up, list));

    // Its halves meet end to end, which isn't all.
    RyGeImpNurbCurve3d before = loop, behind = loop;
    // Both halves keep the parameters of the whole loop. They still cross in the origin and also
    // join at t = 0, in (-1, 0), where one continues the other; that place has a code of its own.
    before.setInterval({-1.5, 0.0});
    behind.setInterval({0.0, 1.5});
    ASSERT_TRUE(before.getIntersectionsWithCurve(behind, up, list));
    ASSERT_EQ(list.recordCount(), 2);
    EXPECT_NEAR(list.getRecord(0).paramThis, -1.0, 1e-10);
    EXPECT_NEAR(list.getRecord(0).paramOther, 1.0, 1e-10);
    EXPECT_EQ(list.getRecord(1).codeThis, IntersectionCode::stretchEnd);
    EXPECT_LT(list.getRecord(1).point.distanceTo({-1, 0, 0}), 1e-10);

    // A line through the crossing meets it on both ways.
    ASSERT_TRUE(loop.getIntersectionsWithCurve(RyGeLine3d({0, 0, 0}, {0, 1, 0}), up, list));
    // Both records have the same point and the same place on the line. They differ by 2 in the
    // parameter of the loop, which must keep them from being merged.
    ASSERT_EQ(list.recordCount(), 2);
    EXPECT_NEAR(std::abs(list.getRecord(0).paramThis - list.getRecord(1).paramThis), 2.0, 1e-10);
}

/// Crossings of two chains of chords.
int CountCrossings(const std::vector<RyGePoint3d>& a, const std::vector<RyGePoint3d>& b, bool isSameCurve)
{
    // True if r is to the left of the line from p to q. A point exactly on the line counts as not
    // left, so a chain that passes through a line at one of its own corners is counted once. The
    // coordinate z is ignored.
    const auto side = [](const RyGePoint3d& p, const RyGePoint3d& q, const RyGePoint3d& r) {
        return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x) > 0.0;
    };
    int count = 0;
    for (std::size_t i = 1; i < a.size(); ++i) {
        // Within one curve this takes each pair of chords once and leaves out neighbours, which
        // share a corner and would be compared without meaning.
        for (std::size_t j = isSameCurve ? i + 2 : 1; j < b.size(); ++j) {
            count += side(a[i - 1], a[i], b[j - 1]) != side(a[i - 1], a[i], b[j]) &&
                     side(b[j - 1], b[j], a[i - 1]) != side(b[j - 1], b[j], a[i]);
        }
    }
    return count;
}

std::vector<RyGePoint3d> Chords(const RyGeImpCurve3d& curve)
{
    std::vector<RyGePoint3d> points;
    // The samples have to be so close that the chords cross as often as the curve does; that makes
    // the count a fair expectation for the splines here.
    for (const CurvePoint& sample : curve.samplePoints(1000))
        points.push_back(sample.point);
    return points;
}

TEST(CurveIntersection, AllCrossingsOfRandomSplinesAndNoneTwice)
{
    struct Case {
        const char* what;
        double size;
        RyGePoint3d place;
        RyGeVector3d normal;
    };
    const Case cases[] = {
        {"near the origin", 1.0, {}, {0, 0, 1}},
        {"small", 0.001, {}, {0, 0, 1}},
        {"large", 1000.0, {}, {0, 0, 1}},
        {"survey coordinates", 10.0, {500000, 5200000, 300}, {0, 0, 1}},
        {"in a slanting plane", 1.0, {1, 2, 3}, {1, 2, 3}},
    };
    std::mt19937 random;
    // Dividing by 2^32 gives numbers from 0 to just below 1. The standard fixes the output of the
    // generator but not that of its distributions, so these curves are the same with each library.
    const auto fraction = [&random] { return static_cast<double>(random()) / 4294967296.0; };
    for (const Case& c : cases) {
        const RyGeVector3d u = c.normal.perpendicularVector().normalized();
        // The vectors u and v span the plane and form a right-handed system with the normal.
        const RyGeVector3d v = c.normal.normalized().crossProduct(u);
        int wrong = 0, crossings = 0;
        for (int run = 0; run < 40; ++run) {
            std::vector<RyGePoint3d> flat[2], placed[2];
            for (int k = 0; k < 2; ++k) {
                for (int i = 0; i < 10; ++i) {
                    // Each point is kept twice: flat in the unit square for counting chords, and
                    // scaled, turned and moved for the search. That changes no number of
                    // crossings, and the count stays free of the rounding at large coordinates.
                    flat[k].push_back({fraction(), fraction(), 0.0});
                    placed[k].push_back(c.place + c.size * flat[k].back().x * u +
                                        c.size * flat[k].back().y * v);
                }
            }
            const RyGeImpNurbCurve3d a = Spline(placed[0]), b = Spline(placed[1]);
            const auto chordsA = Chords(Spline(flat[0])), chordsB = Chords(Spline(flat[1]));
            IntersectionRecordList list;
            IntersectCurvesGeneric(a, a.getInterval(), b, b.getInterval(), c.normal, list, RyGeDefaultTol);
            const int expected = CountCrossings(chordsA, chordsB, false);
            crossings += expected;
            wrong += list.recordCount() != expected;
            // This search overwrites the list, so the comparison for the two curves has to come
            // before it.
            FindOffsetSelfIntersections(a, a.getInterval(), c.normal, list, RyGeDefaultTol);
            wrong += list.recordCount() != CountCrossings(chordsA, chordsA, true);
        }
        // Keeps the test from passing on nothing: curves that don't meet would agree with an
        // expectation of zero.
        EXPECT_GT(crossings, 100) << c.what;
        EXPECT_EQ(wrong, 0) << c.what;
    }
}

TEST(CurveIntersection, SharpTurnsBesideACommonEnd)
{
    std::mt19937 engine(5);
    std::uniform_real_distribution<double> coordinate(-5.0, 5.0), size(-4.0, -1.0);
    const auto point = [&] { return RyGePoint3d{coordinate(engine), coordinate(engine), 0.0}; };
    for (int i = 0; i < 50; ++i) {
        // The last control point but one is 0.0001 to 0.1 away from the end. The curve leaves
        // there along a very short leg, so it turns sharply just before the point that it shares
        // with the other one.
        const RyGePoint3d end = point(),
                          beside = end + std::pow(10.0, size(engine)) * RyGeVector3d{0.6, 0.8, 0};
        const RyGeImpNurbCurve3d a = Spline({point(), point(), beside, end});
        const RyGeImpNurbCurve3d b = Spline({end, point(), point(), point()});
        IntersectionRecordList list;
        IntersectCurvesGeneric(a, a.getInterval(), b, b.getInterval(), up, list, RyGeDefaultTol);
        // Four control points make one cubic piece with a parameter from 0 to 1, so the first
        // curve ends at 1 where the second begins at 0. Other crossings are allowed; this one must
        // not get lost beside them.
        EXPECT_TRUE(list.hasRecord(end, 1.0, 0.0, {1e-7})) << i;
    }
}

TEST(CurveIntersection, ACurveThatStandsStillMeetsItself)
{
    std::mt19937 engine(11);
    std::uniform_real_distribution<double> coordinate(-5.0, 5.0);
    constexpr int count = 8;
    for (int i = 0; i < 60; ++i) {
        std::vector<RyGePoint3d> points;
        for (int k = 0; k < count; ++k)
            points.push_back({coordinate(engine), coordinate(engine), 0.0});
        // Where control points coincide: at either end or inside.
        const int still = std::array{0, 3, count - 2}[i % 3], degree = 2 + i / 30;
        points[still + 1] = points[still];
        const RyGeImpNurbCurve3d curve(degree, EvenKnots(count, degree), points);
        const std::vector<RyGePoint3d> chords = Chords(curve);
        const int crossings = CountCrossings(chords, chords, true);
        IntersectionRecordList list;
        // A curve against itself coincides everywhere. The records must be just its true
        // crossings, the same as from the search within one curve below.
        curve.getIntersectionsWithCurve(curve, up, list);
        EXPECT_EQ(list.recordCount(), crossings) << i;
        curve.getSelfIntersections(curve.getInterval(), curve.getInterval(), up, list);
        EXPECT_EQ(list.recordCount(), crossings) << i;
    }
}

/// The chords of the offset of each stretch of a curve.
std::vector<std::vector<RyGePoint3d>> ChordsBeside(const RyGeImpCurve3d& curve, double distance)
{
    std::vector<std::vector<RyGePoint3d>> chains;
    const std::vector<double> ends = curve.getStretches();
    for (std::size_t i = 1; i < ends.size(); ++i) {
        chains.emplace_back();
        constexpr int steps = 1000;
        for (int k = 0; k < steps; ++k) {
            RyGeVector3d tangent;
            // Samples lie in the middle of each step and so avoid the ends of a stretch, where the
            // derivative may be zero and the normal has no direction.
            const RyGePoint3d p =
                curve.evalPointAndDerivs(std::lerp(ends[i - 1], ends[i], (k + 0.5) / steps), {&tangent, 1});
            // A positive distance is to the left of the direction of travel. Each stretch gets its
            // own chain, so the jump of the offset at a corner isn't mistaken for a chord.
            chains.back().push_back(p + distance * up.crossProduct(tangent).normalized());
        }
    }
    return chains;
}

TEST(CurveIntersection, TheOffsetOfACurveThatStandsStillMeetsItself)
{
    std::mt19937 engine(5);
    std::uniform_real_distribution<double> coordinate(-5.0, 5.0);
    constexpr int count = 7;
    int crossings = 0;
    for (int i = 0; i < 60; ++i) {
        std::vector<RyGePoint3d> points;
        for (int k = 0; k < count; ++k)
            points.push_back({coordinate(engine), coordinate(engine), 0.0});
        const int degree = 2 + i % 2, still = std::array{0, 3, count - 2}[i / 20];
        points[still + 1] = points[still];
        // Two equal inner control points stop a curve of degree 2, but a cubic needs three: here
        // the points 2, 3 and 4 coincide.
        if (degree == 3 && still == 3) points[still - 1] = points[still];
        const RyGeImpNurbCurve3d curve(degree, EvenKnots(count, degree), points);
        constexpr double distance = 0.05;
        const auto chains = ChordsBeside(curve, distance);
        int expected = 0;
        for (std::size_t a = 0; a < chains.size(); ++a) {
            for (std::size_t b = a; b < chains.size(); ++b)
                expected += CountCrossings(chains[a], chains[b], a == b);
        }
        IntersectionRecordList list;
        curve.getOffsetSelfIntersections(distance, up, list);
        EXPECT_EQ(list.recordCount(), expected) << i;
        crossings += expected;
    }
    EXPECT_GT(crossings, 60);

    // A spline may be nothing but corners, too.
    const std::vector<RyGePoint3d> triangle = {{0, 0, 0}, {4, 0, 0}, {1, 3, 0}, {0, 0, 0}};
    IntersectionRecordList list;
    // The triangle runs counterclockwise, so 0.2 to the left is inside it. The shifted sides are
    // too long there and cross near each corner, including the one where the spline closes.
    RyGeImpNurbCurve3d(1, EvenKnots(4, 1), triangle).getOffsetSelfIntersections(0.2, up, list);
    EXPECT_EQ(list.recordCount(), 3);
}

TEST(CurveIntersection, CoordinatesWithoutASquareMeetNothing)
{
    // The square of 1e200 is beyond the range of a double and becomes infinite, so distances can't
    // be calculated. The search has to come back without a result instead of running on.
    for (const double coordinate : {1e200, 1e300, std::numeric_limits<double>::infinity()}) {
        const RyGeImpNurbCurve3d curve = Spline({{-0.3, 0.8, -0.8},
                                                 {-0.4, 1.0, 0.7},
                                                 {-0.7, coordinate, -0.7},
                                                 {0.5, -0.8, 0.5},
                                                 {0.8, -0.8, 0.5},
                                                 {-0.9, 0.2, -0.7}});
        IntersectionRecordList list;
        EXPECT_FALSE(curve.getIntersectionsWithCurve(curve, up, list));
    }
}

TEST(CurveIntersection, EveryClassOfCurves)
{
    struct Case {
        const char* what;
        std::shared_ptr<RyGeImpCurve3d> a, b;
        int records, overlaps;
    };
    const auto segment = [](const RyGePoint3d& from, const RyGePoint3d& to) {
        return std::make_shared<RyGeSegment3d>(from, to);
    };
    const auto circle = [](const RyGePoint3d& centre, double radius) {
        return std::make_shared<RyGeImpEllipArc3d>(centre, RyGeVector3d{1, 0, 0}, RyGeVector3d{0, 1, 0},
                                                   radius, radius);
    };
    const RyGeKnotVector corner({0, 0, 1, 2, 2});
    const auto bent = std::make_shared<RyGeImpNurbCurve3d>(
        1, corner, std::vector<RyGePoint3d>{{0, 0, 0}, {4, 4, 0}, {8, 0, 0}});
    const std::vector<RyGePoint3d> wavePoints = {{0, 0, 0}, {1, 1, 0}, {2, -1, 1}, {3, 1, 0}, {4, 0, 0}};
    // Fitted through points that don't lie in one plane; the two parts cut from it below share the
    // piece between a third and two thirds.
    const RyGeImpNurbCurve3d wave{RyGeImpFitData3d(wavePoints)};
    const double third = wave.getInterval().upper / 3.0;
    const double half = std::sqrt(0.5);
    // With the middle weight sqrt(0.5) this is an exact quarter of the circle of radius 5, so the
    // two coincide over its whole length although their parameters differ.
    const auto quarter = std::make_shared<RyGeImpNurbCurve3d>(
        2, RyGeKnotVector({0, 0, 0, 1, 1, 1}), std::vector<RyGePoint3d>{{5, 0, 0}, {5, 5, 0}, {0, 5, 0}},
        std::vector<double>{1, half, 1});
    // Places on one straight line, each rounded at coordinates of several millions. The segments
    // from 0 to 2.3 and from 1.1 to 7 share the stretch from 1.1 to 2.3, which has to come out as
    // one overlap in spite of the rounding.
    const auto far = [](double x) { return RyGePoint3d{500000 + x, 5200000 + 3 * x, 300}; };
    // The counts are those of distinct places. Where a curve has a corner or closes, two of its
    // stretches reach the same point, which must give one record: the diagonal through the closed
    // triangle meets it at (0, 0) and (2, 2), hence 2.
    const Case cases[] = {
        {"segments", segment({0, 0, 0}, {2, 2, 0}), segment({0, 2, 0}, {2, 0, 0}), 1, 0},
        {"segments side by side", segment({0, 0, 0}, {2, 0, 0}), segment({0, 1, 0}, {2, 1, 0}), 0, 0},
        {"a shared stretch far from the origin", segment(far(0), far(2.3)), segment(far(1.1), far(7)), 0, 1},
        {"segment and circle", segment({-9, 0, 0}, {9, 0, 0}), circle({0, 0, 0}, 5), 2, 0},
        {"circles", circle({0, 0, 0}, 5), circle({6, 0, 0}, 5), 2, 0},
        {"touching circles", circle({0, 0, 0}, 5), circle({10, 0, 0}, 5), 1, 0},
        {"splines that touch where one closes",
         std::make_shared<RyGeImpNurbCurve3d>(SplineCircle({0, 0, 0}, 5, 0)),
         std::make_shared<RyGeImpNurbCurve3d>(SplineCircle({3, 0, 0}, 2, 2)), 1, 0},
        {"through the corner where a spline closes",
         std::make_shared<RyGeImpNurbCurve3d>(
             1, RyGeKnotVector({0, 0, 1, 2, 3, 3}),
             std::vector<RyGePoint3d>{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 0}}),
         segment({-1, -1, 0}, {9, 9, 0}), 2, 0},
        {"circle and ellipse", circle({0, 0, 0}, 2),
         std::make_shared<RyGeImpEllipArc3d>(RyGePoint3d{}, RyGeVector3d{1, 0, 0}, RyGeVector3d{0, 1, 0}, 3.0,
                                             1.0),
         4, 0},
        {"parts of one spline", wave.splitAtParam(2.0 * third).first, wave.splitAtParam(third).second, 0, 1},
        {"a circle and a spline along it", circle({0, 0, 0}, 5), quarter, 0, 1},
        {"through a corner", bent, segment({4, -1, 0}, {4, 9, 0}), 1, 0},
        {"beside it", bent, segment({0, 3, 0}, {8, 3, 0}), 2, 0},
        {"corners and a polyline", bent,
         std::make_shared<RyGeImpPolyline3d>(std::vector<RyGePoint3d>{{0, 3, 0}, {8, 3, 0}, {8, 9, 0}}), 2,
         0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // Each pair is searched in both orders, since the work may be passed on to either class.
        // The counts must agree, and the first parameter must belong to the curve that was asked.
        for (const auto& [a, b] : {std::pair(c.a, c.b), std::pair(c.b, c.a)}) {
            IntersectionRecordList list;
            EXPECT_EQ(a->getIntersectionsWithCurve(*b, up, list), c.records + c.overlaps > 0);
            ASSERT_EQ(list.recordCount(), c.records);
            EXPECT_EQ(list.overlapCount(), c.overlaps);
            // A search that had the curves exchanged must switch the flag off again; otherwise the
            // caller would read the two parameters the wrong way round.
            EXPECT_FALSE(list.swapFlag());
            for (int i = 0; i < list.recordCount(); ++i) {
                const IntersectionRecord record = list.getRecord(i);
                EXPECT_LT(a->evalPoint(record.paramThis).distanceTo(record.point), 1e-8);
                EXPECT_LT(b->evalPoint(record.paramOther).distanceTo(record.point), 1e-8);
            }
        }
    }
}

TEST(CurveIntersection, AtSurveyCoordinatesAsAtTheOrigin)
{
    // Curves in a tilted plane, and a circle that touches the first one on its outer side.
    const RyGeVector3d x = RyGeVector3d{2, 1, 2}.normalized(), y = RyGeVector3d{-2, 2, 1}.normalized();
    const RyGeVector3d normal = x.crossProduct(y);
    std::mt19937 engine(8);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    for (int i = 0; i < 30; ++i) {
        std::vector<RyGePoint3d> first, second;
        for (std::vector<RyGePoint3d>* points : {&first, &second}) {
            for (int k = 0; k < 6; ++k)
                points->push_back(RyGeOrigin3d + coordinate(engine) * x + coordinate(engine) * y);
        }
        std::vector<int> codes[2];
        // The value also serves as the index into the codes, 0 near the origin and 1 far away. The
        // same control points are used for both.
        for (const bool isFar : {false, true}) {
            RyGeImpNurbCurve3d a = Spline(first), b = Spline(second);
            if (isFar) {
                a.translateBy({500000.1, 5200000.3, 300.7});
                b.translateBy({500000.1, 5200000.3, 300.7});
            }
            IntersectionRecordList list;
            a.getIntersectionsWithCurve(b, normal, list);
            for (int k = 0; k < list.recordCount(); ++k)
                codes[isFar].push_back(list.getRecord(k).codeThis);

            RyGeVector3d derivatives[2];
            const RyGePoint3d touched = a.evalPointAndDerivs(1.3, derivatives);
            const RyGeVector3d along = derivatives[0].normalized();
            RyGeVector3d outwards = normal.crossProduct(along);
            // The second derivative points to the side to which the curve bends. The circle goes
            // to the other side, so that near the contact it curves away and doesn't cross.
            if (outwards.dotProduct(derivatives[1]) > 0.0) outwards = -outwards;
            constexpr double radius = 0.2;
            const RyGeImpEllipArc3d circle(touched + radius * outwards, along, outwards, radius, radius);
            a.getIntersectionsWithCurve(circle, normal, list);
            int contacts = 0;
            // The circle may meet the curve elsewhere, so just the records near the contact are
            // counted.
            for (int k = 0; k < list.recordCount(); ++k)
                contacts += list.getRecord(k).point.distanceTo(touched) < 0.001;
            EXPECT_EQ(contacts, 1) << i << (isFar ? " far" : "");
        }
        // Compares the codes in their order, so moving the curves must change neither the kind of
        // a place nor its rank in the list.
        EXPECT_EQ(codes[0], codes[1]) << i;
    }
}

TEST(CurveIntersection, WhereAClosedCurveClosesIsOnePlace)
{
    constexpr double turn = 2 * std::numbers::pi;
    const RyGeImpEllipArc3d circle({}, {1, 0, 0}, {0, 1, 0}, 1, 1, 0, turn);
    // Both run through the start of the circle; the second one starts there, too.
    const RyGeImpEllipArc3d ellipse({1, 0.4, 0}, {1, 0, 0}, {0, 1, 0}, 0.3, 0.4, 0, turn);
    const RyGeImpEllipArc3d turned({1, 0.4, 0}, {0, -1, 0}, {1, 0, 0}, 0.4, 0.3, 0, turn);
    // Both describe the same ellipse, whose lowest point is (1, 0). It is passed at three quarters
    // of the way by the first and is the start and end of the second. Either way it is one place,
    // and the ellipse leaves the unit circle at one more.
    for (const RyGeImpEllipArc3d& other : {ellipse, turned}) {
        IntersectionRecordList list;
        EXPECT_TRUE(other.getIntersectionsWithCurve(circle, up, list));
        EXPECT_EQ(list.recordCount(), 2);
        EXPECT_TRUE(circle.getIntersectionsWithCurve(other, up, list));
        EXPECT_EQ(list.recordCount(), 2);
    }
}

TEST(CurveIntersection, ASplineWithCornersCrossesItself)
{
    // A pentagram.
    std::vector<RyGePoint3d> points;
    for (int i = 0; i <= 5; ++i) {
        // Steps of 144 degrees lead to every other corner of a regular pentagon. The sixth point
        // is the first again after two turns.
        const double turn = 0.8 * std::numbers::pi * i;
        points.push_back({std::cos(turn), std::sin(turn), 0.0});
    }
    const RyGeImpNurbCurve3d star(1, RyGeKnotVector({0, 0, 1, 2, 3, 4, 5, 5}), points);
    IntersectionRecordList list;
    EXPECT_TRUE(star.getOffsetSelfIntersections(0.0, up, list));
    // Five sides cross in five places, the corners of the inner pentagon, 0.382 from the centre.
    // The tips, at a distance of 1, must not be reported, nor the one where the star closes.
    ASSERT_EQ(list.recordCount(), 5);
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR(list.getRecord(i).point.distanceTo(RyGeOrigin3d), 0.3819660113, 1e-9);
    EXPECT_TRUE(star.getIntersectionsWithCurve(star, up, list));
    EXPECT_EQ(list.recordCount(), 5);
}

TEST(CurveIntersection, FlatCurvesStayTogetherAtTheEndOfAnInterval)
{
    // They cross half a unit before the first one begins.
    const RyGeSegment3d level({0, 0, 0}, {1, 0, 0});
    const RyGeLine3d rising({0, 5e-7, 0}, {1, 1.5e-6, 0});
    CurveAt a = {level, {}}, b = {rising, {}};
    double s = 0.0, t = 0.0;
    // The lines would meet at x = -0.5, outside the first interval. At its end x = 0 they are 5e-7
    // apart, within the tolerance of 1e-5, so the solver must settle there rather than give up.
    ASSERT_TRUE(SolveCurvePairInBox(a, b, 2, {0.0, 1.0}, {-1.0, 1.0}, 1, s, t, 1e-5));
    EXPECT_LT(level.evalPoint(s).distanceTo(rising.evalPoint(t)), 1e-5);
}

TEST(CurveIntersection, AnOffsetCrossesItselfWhereTheCurveIsTooNarrow)
{
    // The offsets of a parabola by 1 meet on its axis, at the two points whose normals are as long.
    IntersectionRecordList list;
    ASSERT_TRUE(Parabola().getOffsetSelfIntersections(1.0, up, list, {1e-9, 1e-12}));
    ASSERT_EQ(list.recordCount(), 1);
    // The normal at x meets the axis at x^2 + 0.5 after a length of sqrt(x^2 + 0.25). That length
    // is 1 for x^2 = 0.75, which puts the crossing at a height of 1.25.
    const double x = std::sqrt(0.75);
    EXPECT_NEAR(list.getRecord(0).paramThis, -x, 1e-8);
    EXPECT_NEAR(list.getRecord(0).paramOther, x, 1e-8);
    EXPECT_LT(list.getRecord(0).point.distanceTo({0, 1.25, 0}), 1e-8);
    // To the other side, outside the bend, the offsets from both arms move apart.
    EXPECT_FALSE(Parabola().getOffsetSelfIntersections(-1.0, up, list));

    // Once in every other bend of a wave.
    constexpr int bends = 22;
    std::vector<RyGePoint3d> points;
    std::vector<double> knots = {0, 0};
    for (int i = 0; i <= bends + 1; ++i)
        points.push_back({1.0 * i, i % 2 == 0 ? -1.0 : 1.0, 0});
    for (int i = 0; i <= bends; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), 2, bends);
    const RyGeImpNurbCurve3d wave(2, RyGeKnotVector(knots), points);
    // At its tips the wave has a radius of 0.25, smaller than the distance of 0.5. The offset
    // therefore crosses itself in the bends that open to its side, 11 of the 22.
    ASSERT_TRUE(wave.getOffsetSelfIntersections(0.5, up, list));
    EXPECT_EQ(list.recordCount(), bends / 2);
}

TEST(CurveIntersection, AnOffsetSwingsAroundAHairpinInNextToNoTime)
{
    const std::vector<RyGePoint3d> points = {{0, 0, 0}, {5, 0, 0}, {6, 0.01, 0}, {0, 0.01, 0}};
    const RyGeImpNurbCurve3d hairpin(points);
    // The curve goes out along x and returns 0.01 higher, turning left, so -1 puts the offset on
    // the outside. Around the tip it is nearly a half circle of radius 1, passed within a tiny
    // range of the parameter.
    const RyGeImpOffsetCurve3d offset(hairpin, up, -1.0);
    double tip = 0.0;
    ASSERT_TRUE(hairpin.extremeParamAlong({1, 0, 0}, tip));
    // Half a unit beyond the tip the half circle is sqrt(1 - 0.25) = sqrt(0.75) above and below
    // it. The tolerance of 0.02 below allows for the width of the hairpin.
    const double x = hairpin.evalPoint(tip).x + 0.5;
    IntersectionRecordList list;
    offset.getIntersectionsWithCurve(RyGeSegment3d({x, -3, 0}, {x, 3, 0}), up, list);
    ASSERT_EQ(list.recordCount(), 2);
    for (int i = 0; i < 2; ++i)
        EXPECT_NEAR(std::abs(list.getRecord(i).point.y), std::sqrt(0.75), 0.02);
}

TEST(CurveIntersection, ObjectFollowsItsCurves)
{
    // Owned by a pointer so that the curve can be destroyed while the objects that refer to it
    // live on.
    auto a = std::make_unique<RyGeImpNurbCurve3d>(Parabola());
    const RyGeLine3d line({0, 1, 0}, {1, 1, 0});
    RyGeImpCurveCurveInt3d both(*a, line);
    EXPECT_EQ(both.getRecords().recordCount(), 2);
    EXPECT_TRUE(both.isOn({1, 1, 0}, {1e-7, 1e-12}));
    const RyGeImpCurveCurveInt3d copy = both;
    // The lowest point is now at y = 2, above the line at y = 1. After the next move the curve is
    // y = x^2 - 3 and meets the line at x = -2 and 2; the copy made before both moves must see
    // this as well.
    a->translateBy({0, 2, 0});
    EXPECT_EQ(both.getRecords().recordCount(), 0);
    a->translateBy({0, -5, 0});
    EXPECT_NEAR(copy.getRecords().getRecord(1).point.x, 2.0, 1e-9);
    // With one curve gone there is nothing left to intersect, and both the object and its copy
    // must answer with an empty list.
    a.reset();
    EXPECT_TRUE(both.getRecords().isEmpty());
    EXPECT_TRUE(copy.getRecords().isEmpty());
}

TEST(CurveIntersection, WhereProlongedCurvesMeet)
{
    const RyGeSegment3d east({0, 0, 0}, {3, 0, 0}), north({5, 2, 0}, {5, 6, 0}),
        parallel({9, 1, 0}, {12, 1, 0});
    // The two numbers choose the ends to prolong: 1 is the end of the first segment and 0 the
    // start of the second. East goes on from x = 3 to 5, which is 5/3 of its length, and north
    // goes back from y = 2 to 0.
    const auto corner = IntersectExtendedCurves(east, north, 1.0, 0.0, up);
    ASSERT_TRUE(corner);
    EXPECT_LT(corner->onThis.point.distanceTo({5, 0, 0}), 1e-12);
    EXPECT_NEAR(corner->onThis.parameter, 5.0 / 3.0, 1e-12);
    EXPECT_FALSE(IntersectExtendedCurves(east, parallel, 1.0, 0.0, up));
    // In this order north is prolonged upwards from (5, 6) and east backwards from (0, 0), so they
    // move apart, although their full lines do meet.
    EXPECT_FALSE(IntersectExtendedCurves(north, east, 1.0, 0.0, up));
}

}  // namespace
