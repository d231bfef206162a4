/*
 * Checks lines, rays and segments: evaluation, splitting, distances, intersections, overlaps and
 * merging. An entity is an origin, a direction and an interval of parameters that may be open at
 * either end, so a segment between two points runs from 0 to 1. Results are compared with values
 * worked out by hand, with a plain numerical search or with exact whole numbers. Many cases lie
 * millions of units from the origin, where rounding of the coordinates is far larger than near it.
 */
#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/lines/Lines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "norvane/geometry/kernel/RyGeMatrix3d.h"
#include "norvane/geometry/lines/LinearEntityPairs.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

void ExpectNear(const RyGePoint3d& a, const RyGePoint3d& b, double within = 1e-12)
{
    EXPECT_NEAR(a.x, b.x, within);
    EXPECT_NEAR(a.y, b.y, within);
    EXPECT_NEAR(a.z, b.z, within);
}

/// The lowest value of a convex function, found without derivatives.
template <class Function>
double LowestOf(Function f, double low, double high)
{
    for (int i = 0; i < 100; ++i) {
        // Drops the third beyond the higher of the two probes, where a convex function can't have
        // its minimum. After 100 rounds (2/3)^100 of the range is left, so even 2000 shrinks to
        // about 5e-15.
        const double a = low + (high - low) / 3.0, b = high - (high - low) / 3.0;
        (f(a) < f(b) ? high : low) = f(a) < f(b) ? b : a;
    }
    return f(0.5 * (low + high));
}

// Starts from a fixed seed, so each test that makes one sees the same points in every run. The
// braces make x, y and z be drawn in that order.
struct RandomPoints {
    std::mt19937 engine{7};
    std::uniform_real_distribution<double> coordinate{-1.0, 1.0};

    RyGePoint3d operator()() { return {coordinate(engine), coordinate(engine), coordinate(engine)}; }
};

TEST(Lines, KindsFollowTheStoredCode)
{
    const RyGeLine3d line;
    const RyGeSegment2d segment;
    struct Case {
        const RyGeImpEntity3d& entity;
        bool signedKinds;
        std::vector<int> kinds;
    };
    // Without signed kinds a segment in the plane can't be told from a line in space. With them
    // the negative code of the plane entity gives it kinds of its own.
    const Case cases[] = {{line, false, {1, 15, 21, 67}},
                          {line, true, {1, 15, 19, 21, 67}},
                          {segment, false, {1, 15, 21, 67}},
                          {segment, true, {0, 14, 20, 22, 67}}};
    for (const Case& c : cases) {
        // Tries all numbers below 80, so a kind that isn't listed must be denied as well.
        for (int kind = 0; kind < 80; ++kind)
            EXPECT_EQ(c.entity.isKindOf(kind, c.signedKinds),
                      std::count(c.kinds.begin(), c.kinds.end(), kind) == 1)
                << kind;
    }
    EXPECT_EQ(line.type(false), 21);
    EXPECT_EQ(segment.type(true), 22);
}

TEST(Lines, ValuesAreIndependent)
{
    std::vector<RyGeSegment2d> segments;
    // The vector grows many times on the way, so the segments are moved around in memory and must
    // come out unharmed.
    for (int i = 0; i < 100; ++i)
        segments.emplace_back(RyGePoint2d{0.0, 0.0}, RyGePoint2d{double(i), 0.0});
    const RyGeSegment2d copy = segments[3];
    // The copy taken above must keep its length of 3, and the changed segment its code for the
    // plane.
    segments[3].set({5.0, 5.0}, {6.0, 7.0});
    EXPECT_EQ(RyGeCurveLength(copy), 3.0);
    EXPECT_EQ(segments[3].typeCode(), -22);
    ExpectNear(segments[3].evalPoint(1.0), {6.0, 7.0, 0.0});
    EXPECT_EQ(RyGeCurveLength(segments[99]), 99.0);
    EXPECT_TRUE(segments[99].isEqualTo(*CopyOf<RyGeImpCurve3d>(segments[99])));
    // A vector moves its elements when it grows only if that can't throw; otherwise it copies them
    // where it can.
    EXPECT_TRUE(std::is_nothrow_move_constructible_v<RyGeSegment2d>);
}

TEST(Lines, ReversedAndSplitSegmentsKeepTheirPoints)
{
    RyGeImpLinearEnt3d segment({1, 2, 3}, {2, 0, 0}, true, true);
    // The cut is at 1 + 0.25 * 2 = 1.5, and both pieces run from 0 to 1 again.
    const auto [first, second] = segment.splitAtParam(0.25);
    ASSERT_TRUE(first && second);
    ExpectNear(first->evalPoint(1.0), {1.5, 2, 3});
    ExpectNear(second->evalPoint(1.0), {3, 2, 3});
    // A cut at the very end would leave an empty piece, and one at an undefined parameter has no
    // place, so neither gives any pieces.
    EXPECT_FALSE(segment.splitAtParam(0.0).first);
    EXPECT_FALSE(segment.splitAtParam(nan).first);

    segment.reverseParam();
    ExpectNear(segment.evalPoint(0.0), {3, 2, 3});
    ExpectNear(segment.evalPoint(1.0), {1, 2, 3});

    RyGeImpLinearEnt3d ray({0, 0, 0}, {1, 0, 0}, true, false);
    // The ray covers the same points afterwards, but is now open at the lower end of its
    // parameters instead of the upper.
    ray.reverseParam();
    EXPECT_TRUE(ray.isOn({5, 0, 0}));
    EXPECT_FALSE(ray.isOn({-1, 0, 0}));
    // A line without arguments is the x axis. Cut at 2, it falls into two rays, each open on its
    // own side.
    const auto [toMiddle, fromMiddle] = RyGeLine3d().splitAtParam(2.0);
    EXPECT_TRUE(toMiddle->isOn({-9, 0, 0}) && !toMiddle->isOn({3, 0, 0}));
    EXPECT_TRUE(fromMiddle->isOn({3, 0, 0}) && !fromMiddle->isOn({-9, 0, 0}));
    EXPECT_EQ(toMiddle->type(true), EntityKind::ray);
}

TEST(Lines, LengthAndEquality)
{
    const RyGeImpLinearEnt3d segment({1, 2, 3}, {2, 0, 0}, true, true);
    // The direction has length 2, so a length of 1 is half a unit of parameter. Going backwards
    // gives -0.5, which isn't cut off at the start of the segment.
    EXPECT_EQ(segment.paramAtLength(0.0, 1.0, true), 0.5);
    EXPECT_EQ(segment.paramAtLength(0.0, 1.0, false), -0.5);
    // Without a direction no length can be covered, so the parameter stays where it began.
    EXPECT_EQ(RyGeImpLinearEnt3d({}, {}, true, true).paramAtLength(0.3, 1.0, true), 0.3);

    // The same points with a direction of another length.
    RyGeImpLinearEnt3d other({1, 2, 3}, {4, 0, 0}, true, true);
    // Parameters up to 0.5 with a direction of 4 reach from 1 to 3, just as 1 with a direction of
    // 2. That is equivalent but not equal, as the same parameter gives different points.
    other.setInterval(RyGeInterval(0.0, 0.5));
    EXPECT_FALSE(segment.isEqualTo(other));
    EXPECT_TRUE(segment.isEquivalentTo(other));

    const std::unique_ptr<RyGeImpEntity3d> point = RyGeSegment2d({1, 1}, {1, 1}).getDegenerateEntity();
    ASSERT_TRUE(point);
    // The negative code shows that the point still belongs to the plane.
    EXPECT_EQ(point->typeCode(), -4);
    EXPECT_FALSE(segment.isDegenerate());
}

TEST(Lines, DistancesAgreeWithASearchAlongTheLines)
{
    RandomPoints next;
    for (int i = 0; i < 100; ++i) {
        const RyGeSegment3d a(next(), next()), b(next(), next());
        const RyGePoint3d p = next();
        const double toPoint = LowestOf([&](double t) { return a.evalPoint(t).distanceTo(p); }, 0.0, 1.0);
        EXPECT_NEAR(a.distanceToPoint(p), toPoint, 1e-7);
        // The carrier has no ends, so the search runs over a long stretch far beyond the segment.
        EXPECT_NEAR(a.carrier().distanceToPoint(p),
                    LowestOf([&](double t) { return a.evalPoint(t).distanceTo(p); }, -1e3, 1e3), 1e-6);

        // The smallest distance from a point of one segment to the other is itself convex along
        // the first, so one search may be nested in the other.
        const auto fromA = [&](double s) {
            return LowestOf([&](double t) { return a.evalPoint(s).distanceTo(b.evalPoint(t)); }, 0.0, 1.0);
        };
        const CurvePointPair pair = a.getClosestPointsToCurve(b);
        EXPECT_NEAR(pair.distance(), LowestOf(fromA, 0.0, 1.0), 1e-6);
        // The parameters and the points of the answer are given separately and must belong
        // together.
        ExpectNear(a.evalPoint(pair.onThis.parameter), pair.onThis.point);
        ExpectNear(b.evalPoint(pair.onOther.parameter), pair.onOther.point);
        EXPECT_TRUE(a.isOnAtParam(pair.onThis.parameter) && b.isOnAtParam(pair.onOther.parameter));
    }
}

TEST(Lines, PerpendicularFootLiesWithinTheSegment)
{
    const RyGeImpLinearEnt3d segment({0, 0, 0}, {2, 0, 0}, true, true);
    double param = 7.0;
    // The foot would be at parameter 2.5, beyond the end. The call fails and leaves the parameter
    // untouched.
    EXPECT_FALSE(segment.getPerpendicularFoot({5, 1, 0}, param));
    EXPECT_EQ(param, 7.0);
    EXPECT_TRUE(segment.getPerpendicularFoot({1, 1, 0}, param));
    EXPECT_EQ(param, 0.5);
}

TEST(Lines, CommonPointOfTwoSegments)
{
    const RyGeSegment3d a({0, 0, 0}, {2, 0, 0});
    struct Case {
        const char* what;
        RyGeSegment3d b;
        bool meet;
    };
    // Touching in one point counts as meeting, also where both lie in one line. Which point of an
    // overlap is given isn't fixed here, only that both segments contain it.
    const Case cases[] = {
        {"crossing", {{1, -1, 0}, {1, 1, 0}}, true},
        {"crossing beyond the end", {{3, -1, 0}, {3, 1, 0}}, false},
        {"passing above", {{1, -1, 1}, {1, 1, 1}}, false},
        {"end to end in one line", {{2, 0, 0}, {5, 0, 0}}, true},
        {"overlapping", {{1, 0, 0}, {3, 0, 0}}, true},
        {"overlapping, other way round", {{3, 0, 0}, {1, 0, 0}}, true},
        {"inside", {{0.5, 0, 0}, {1, 0, 0}}, true},
        {"apart in one line", {{3, 0, 0}, {4, 0, 0}}, false},
        {"parallel", {{0, 1, 0}, {2, 1, 0}}, false},
        {"a point beside", {{1, 1, 0}, {1, 1, 0}}, false},
        {"a point on it", {{1, 0, 0}, {1, 0, 0}}, true},
        {"undefined", {{nan, 0, 0}, {1, 1, 0}}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // Both orders are tried, because the answer must not depend on which segment comes first.
        for (const bool swapped : {false, true}) {
            // A mark to show that the point isn't written when there is no common one.
            RyGePoint3d point = {9, 9, 9};
            EXPECT_EQ(swapped ? RyGeLinearEntIntersect(c.b, a, point) : RyGeLinearEntIntersect(a, c.b, point),
                      c.meet);
            if (c.meet) {
                EXPECT_TRUE(a.isOn(point) && c.b.isOn(point));
            } else {
                ExpectNear(point, {9, 9, 9});
            }
        }
    }
    RyGePoint3d point;
    EXPECT_TRUE(
        RyGeLinearEntIntersect(RyGeLine3d({1, 1, 1}, {2, 2, 2}), RyGeLine3d({3, 3, 3}, {0, 0, 0}), point));
    // Both are the same line, so any of its points would be common; the one given is the origin of
    // the first.
    ExpectNear(point, {1, 1, 1});
}

TEST(Lines, CrossingsInThePlaneSurviveSurveyCoordinates)
{
    RandomPoints next;
    int crossings = 0;
    for (int i = 0; i < 2000; ++i) {
        // Both ends of each segment lie on different sides of the other one, seen in whole millimetres.
        const auto millimetres = [&next] { return std::llround(next().x * 1e4); };
        long long x[4], y[4];
        for (int k = 0; k < 4; ++k) {
            x[k] = millimetres();
            y[k] = millimetres();
        }
        // On which side of the line from a to b the point p lies: 1, -1, or 0 if it is on the
        // line.
        const auto side = [&](int a, int b, int p) {
            const long long cross = (x[b] - x[a]) * (y[p] - y[a]) - (y[b] - y[a]) * (x[p] - x[a]);
            return (cross > 0) - (cross < 0);
        };
        // Where an end lies exactly on the other line, rounding of the coordinates could decide
        // either way.
        if (side(0, 1, 2) == 0 || side(0, 1, 3) == 0 || side(2, 3, 0) == 0 || side(2, 3, 1) == 0) continue;
        const bool cross = side(0, 1, 2) != side(0, 1, 3) && side(2, 3, 0) != side(2, 3, 1);
        // The same points in metres, far from the origin. Near 5.4e6 neighbouring doubles are
        // about 1e-9 apart, so a millimetre stays clear of rounding but a tight fixed tolerance
        // doesn't.
        const auto at = [&](int k) { return RyGePoint2d{350000.0 + 1e-3 * x[k], 5400000.0 + 1e-3 * y[k]}; };
        RyGePoint3d point;
        EXPECT_EQ(RyGeLinearEntIntersect(RyGeSegment2d(at(0), at(1)), RyGeSegment2d(at(2), at(3)), point),
                  cross);
        crossings += cross;
    }
    // Makes sure that a fair share of the random pairs did cross.
    EXPECT_GT(crossings, 200);
}

TEST(Lines, AShortSegmentLiesOnALongOneFarFromTheOriginToo)
{
    for (int i = 0; i < 1000; ++i) {
        const RyGePoint3d point = {500000, 5200000, 0};
        const RyGeVector3d along = {std::cos(0.01 * i), std::sin(0.01 * i), 0};
        // The short segment lies from 17 back to 16 of 18 and runs the other way. The directions
        // go more than once round the circle, so that the ends are rounded in many ways.
        const RyGeSegment3d whole(point, point + 18 * along), part(point + 17 * along, point + 16 * along);
        IntersectionRecordList list;
        whole.getIntersectionsWithCurve(part, {0, 0, 1}, list);
        EXPECT_EQ(list.overlapCount(), 1) << i;
        // The list is used again and must hold only the overlap of this query, not that of the one
        // before as well.
        part.getIntersectionsWithCurve(whole, {0, 0, 1}, list);
        EXPECT_EQ(list.overlapCount(), 1) << i;
    }
}

TEST(Lines, PointsLieOnTheirSegmentFarFromTheOriginToo)
{
    RandomPoints next;
    const RyGeVector3d far = {5e6, -4.9e6, 300};
    for (int i = 0; i < 1000; ++i) {
        // A point of two segments that cross there.
        const RyGePoint3d point = next() + far;
        const RyGeVector3d u = next().asVector(), v = next().asVector();
        // The segment is four times u long and the point lies one u from its start, at parameter
        // 0.25.
        const RyGeSegment3d segment(point - u, point + 3 * u), other(point - 0.7 * v, point + 1.1 * v);
        const RyGeVector3d aside = u.perpendicularVector();
        EXPECT_TRUE(segment.isOn(point));
        // The allowance for rounding at this distance must stay below 1e-7, or points beside the
        // segment would count as on it.
        EXPECT_FALSE(segment.isOn(point + 1e-7 * aside));
        double param = 0.0;
        EXPECT_TRUE(segment.getPerpendicularFoot(point + aside, param));
        // An error in position becomes one in the parameter divided by the length, so short
        // segments get more room.
        EXPECT_NEAR(param, 0.25, 1e-8 / u.length());
        RyGePoint3d crossing;
        EXPECT_TRUE(RyGeLinearEntIntersect(segment, other, crossing));
        EXPECT_TRUE(segment.isOnWithinBounds(point + 3 * u));

        // End to end, where rounding leaves a gap or an overlap.
        const RyGeVector3d d = {9000.1, -5000.7, 7000.3};
        // 0.3 * d + 0.7 * d need not equal d exactly, so the two ends differ by rounding. They
        // must still meet, yet not count as overlapping.
        const RyGeSegment3d first(point, point + d), second(point + 0.3 * d + 0.7 * d, point + 2 * d);
        EXPECT_TRUE(RyGeLinearEntIntersect(first, second, crossing));
        EXPECT_FALSE(RyGeLinearEntOverlap(first, second));

        // Short segments of one line and of one plane, whose directions are rounded as well.
        const RyGeSegment3d before(point - u, point), after(point, point + 2 * u);
        EXPECT_TRUE(RyGeLinearEntIsColinear(before, after));
        EXPECT_TRUE(RyGeLinearEntOverlap(segment, after));
        EXPECT_EQ(before.joinWith(after)->type(false), EntityKind::linearEntity);
        // A tilt of 1e-6 is small but real, and must not be taken for rounding. The same goes for
        // the plane below.
        EXPECT_FALSE(RyGeLinearEntIsColinear(before, {point, u + 1e-6 * aside, true, true}));
        // The normal is perpendicular to u and v and the plane holds a point of the first segment,
        // so it holds the second one too.
        const RyGeImpPlanarEnt plane(point + u, u.crossProduct(v));
        EXPECT_TRUE(RyGeLinearEntIsOnPlane(other, plane));
        EXPECT_FALSE(RyGeLinearEntIsOnPlane({point, v + 1e-6 * PlaneNormal(plane), true, true}, plane));
    }
    // The origin of the line is rounded, not the point.
    const RyGeSegment3d home({5e6, 1e6, 0}, {0, 0.1, 0});
    // The points run from x = 500000 down to about 5000, towards the far end of a segment that
    // starts at 5e6.
    for (double t = 0.9; t < 1.0; t += 0.001)
        EXPECT_TRUE(home.isOn({5e6 * (1 - t), 1e6 * (1 - t) + 0.1 * t, 0})) << t;
}

TEST(Lines, UndefinedAndExtremeInput)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    const RyGeSegment3d usual({0, 0, 0}, {3, 3, 0});
    // A value that vanishes beside 1, one whose square overflows, and those that aren't finite.
    const double values[] = {0.0, 1e-300, 1e300, infinity, -infinity, nan};
    for (const double x : values) {
        for (const double y : values) {
            SCOPED_TRACE(testing::Message() << x << ", " << y);
            // Lies one unit above the usual segment for any x and y, so the two can't meet.
            const RyGeSegment3d odd({x, 1, 1}, {y, 2, 1});
            RyGePoint3d point;
            EXPECT_FALSE(RyGeLinearEntIntersect(odd, usual, point));
            EXPECT_FALSE(RyGeLinearEntIntersect(usual, odd, point));
            // Written as a denial, because an undefined distance is allowed here and compares
            // false.
            EXPECT_FALSE(usual.distanceToCurve(odd) < 1.0);
            EXPECT_FALSE(usual.isOn({x, y, 1}));
        }
        // Each of these is at or next to the start, beyond the end, or not finite, so there is
        // nothing to cut.
        EXPECT_FALSE(usual.splitAtParam(x).first);
    }
    for (const double x : {infinity, -infinity, nan}) {
        // A length that isn't finite leads nowhere, and the starting parameter comes back.
        EXPECT_EQ(usual.paramAtLength(0.3, x, true), 0.3);
        EXPECT_FALSE(RyGeLine3d().isOnAtParam(x));
        double param = 0.3;
        EXPECT_FALSE(RyGeLine3d().getPerpendicularFoot({x, 1, 1}, param));
    }
}

TEST(Lines, QueriesLeaveNoLinks)
{
    const RyGeSegment3d segment({0, 0, 0}, {1, 2, 3}), other({1, 0, 0}, {0, 2, 3});
    double sum = 0.0;
    // Queries on constant objects must not attach anything to them. A link left by each call would
    // pile up over a million rounds.
    for (int i = 0; i < 1000000; ++i)
        sum += segment.distanceToPoint({1e-3 * i, 1, 1});
    sum += segment.distanceToCurve(other);
    // Uses the sum, so the results of the calls aren't simply thrown away.
    EXPECT_TRUE(std::isfinite(sum));
    EXPECT_EQ(RyGeObjectLink::linksOf(segment), nullptr);
    EXPECT_EQ(RyGeObjectLink::linksOf(other), nullptr);
}

TEST(Lines, OverlapAndMerge)
{
    const RyGeSegment3d a({0, 0, 0}, {4, 0, 0});
    // The second segment runs from 6 back to 1. The shared piece follows the direction of the
    // first and so starts at 1 and ends at 4.
    const std::optional<RyGeImpLinearEnt3d> piece =
        RyGeLinearEntOverlap(a, RyGeSegment3d({6, 0, 0}, {1, 0, 0}));
    ASSERT_TRUE(piece);
    const auto [interval, start, end] = piece->getIntervalWithEnds();
    ExpectNear(start, {1, 0, 0});
    ExpectNear(end, {4, 0, 0});
    // A single common point is no overlap, though it does count as an intersection.
    EXPECT_FALSE(RyGeLinearEntOverlap(a, RyGeSegment3d({4, 0, 0}, {5, 0, 0})));
    // Neither the gap between the segments nor their opposite directions matter for lying in one
    // line.
    EXPECT_TRUE(RyGeLinearEntIsColinear(a, RyGeSegment3d({9, 0, 0}, {8, 0, 0})));

    RyGeImpLinearEnt3d merged({0, 0, 0}, {1, 0, 0}, true, true);
    // The same stretch is given in both directions. From 3 to 2 the call returns false, from 2 to
    // 3 true, and in the end the merged segment spans the gap and runs from 0 to 3.
    EXPECT_FALSE(MergeColinearSegments(merged, RyGeSegment3d({3, 0, 0}, {2, 0, 0})));
    EXPECT_TRUE(MergeColinearSegments(merged, RyGeSegment3d({2, 0, 0}, {3, 0, 0})));
    EXPECT_EQ(RyGeCurveLength(merged), 3.0);
}

}  // namespace
