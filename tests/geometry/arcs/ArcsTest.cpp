/*
 * Checks elliptical and circular arcs on their own: how they are built, evaluated, reversed,
 * transformed, measured, bounded, sampled, split and compared. Most expectations come from a
 * second source, such as formulas worked out by hand, finite differences, the elliptic integrals
 * of the standard library or a search along a random sample that keeps its own way to compute
 * points. Parameters are angles, and many tests ask that a point keeps its angle through a change
 * and that angles a full turn apart are treated alike. Flat, pointlike, infinite and undefined
 * arcs follow, where the calls must come back with a defined answer or at least come back.
 */
#include "norvane/geometry/arcs/Arcs.h"

#include <gtest/gtest.h>

#include <limits>

#include "norvane/geometry/arcs/ArcIntersections.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/PlaneIntersections.h"
#include "tests/support/RandomArcs.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double nan = std::numeric_limits<double>::quiet_NaN();
constexpr RyGeVector3d xAxis = {1, 0, 0}, yAxis = {0, 1, 0}, zAxis = {0, 0, 1};
constexpr RyGePoint3d farOut = {5e6, -4.9e6, 300};

// The angle 0 is on the x axis at a and pi/2 is on the y axis at b, whichever of the two is
// longer. Expected points and parameters below are read off from this.
RyGeImpEllipArc3d EllipseInPlane(double a, double b, double from = 0.0, double to = 2 * pi)
{
    return {{}, xAxis, yAxis, a, b, from, to};
}

void ExpectNear(const RyGePoint3d& a, const RyGePoint3d& b, double within = 1e-12)
{
    EXPECT_NEAR(a.x, b.x, within);
    EXPECT_NEAR(a.y, b.y, within);
    EXPECT_NEAR(a.z, b.z, within);
}

TEST(Arcs, WrappersAndKinds)
{
    const RyGeCircularArc3d arc({1, 2, 3}, zAxis, xAxis, 2.0, 0.5, 1.5);
    EXPECT_EQ(arc.minorAxis(), yAxis);
    // With the flag true, more general kinds are accepted too; with false only the exact kind is,
    // which is why 11 passes here and fails in the next line.
    EXPECT_TRUE(arc.isKindOf(17, false) && arc.isKindOf(11, true) && arc.isKindOf(15, true));
    EXPECT_FALSE(arc.isKindOf(11, false));
    // The arc ends at 1.5, shortly before pi/2, so this also shows that evaluation is not limited
    // to the interval.
    ExpectNear(arc.evalPoint(pi / 2), {1, 4, 3});
    EXPECT_EQ(RyGeCurveLength(arc), 2.0);

    const RyGeCircularArc2d circle({1, 2}, 3);
    EXPECT_TRUE(circle.isKindOf(10, true) && circle.isKindOf(14, true) && circle.isKindOf(0, true));
    EXPECT_FALSE(circle.isKindOf(15, true));
    // The entity inside the planar wrapper reports the code of the wrapper with a minus sign, so
    // it can be told from one made in space.
    EXPECT_EQ(CopyOf<RyGeImpEntity3d>(circle)->typeCode(), -10);
    EXPECT_NEAR(RyGeCurveLength(circle), 6 * pi, 1e-12);
}

TEST(Arcs, DataMakesTheSamePointsHoweverItIsGiven)
{
    // The length 5 of the axis is dropped, the negative radius turns the axis round and becomes 2,
    // and the end 1, lying below the start 5, moves up by a full turn to about 7.28.
    const RyGeImpEllipArc3d wrapped({}, 5.0 * xAxis, yAxis, -2.0, 1.0, 5.0, 1.0);
    EXPECT_EQ(wrapped.majorAxis(), -xAxis);
    EXPECT_EQ(wrapped.majorRadius(), 2.0);
    EXPECT_EQ(wrapped.endParam(), 1.0 + 2 * pi);
    ExpectNear(wrapped.evalPoint(0), {-2, 0, 0});

    // Axes askew describe an ellipse just as well.
    const RyGeVector3d u = RyGeVector3d{1, 2, 0}.normalized(), v = RyGeVector3d{1, 0, 1}.normalized();
    // The stored axes have to be at right angles, so they differ from the given ones. The loop
    // checks that each parameter still leads to the point that the given axes describe.
    const RyGeImpEllipArc3d askew({1, 1, 1}, u, v, 3.0, 1.5, -1.0, 2.0);
    EXPECT_NEAR(askew.majorAxis().dotProduct(askew.minorAxis()), 0.0, 1e-15);
    for (double t = -1.0; t < 2.0; t += 0.1)
        ExpectNear(askew.evalPoint(t), RyGePoint3d{1, 1, 1} + 3 * std::cos(t) * u + 1.5 * std::sin(t) * v);
    // Both axes coincide, so the arc is flat: 3 * cos(t) + 4 * sin(t) swings between -5 and 5
    // along x. The nearest point to (0, 7, 0) is the origin, 7 away.
    const RyGeImpEllipArc3d inLine({}, xAxis, xAxis, 3, 4);
    ExpectNear(inLine.evalPoint(0), {3, 0, 0});
    ExpectNear(inLine.evalPoint(pi / 2), {4, 0, 0});
    EXPECT_NEAR(inLine.distanceToPoint({0, 7, 0}), 7.0, 1e-12);
}

TEST(Arcs, EvaluationAndReversal)
{
    RandomArcs random{std::mt19937(1)};
    for (int i = 0; i < 50; ++i) {
        const ArcWithPoints sample = random.next({});
        RyGeImpEllipArc3d arc = sample.arc;
        const double start = arc.startParam(), end = arc.endParam(), t = random.between(start, end);
        std::array<RyGeVector3d, 3> derivs;
        const RyGePoint3d point = arc.evalPointAndDerivs(t, derivs);
        // The step is a compromise: the error of the differences shrinks with h * h, but rounding
        // in the second one is divided by h * h = 1e-8 and grows.
        constexpr double h = 1e-4;
        const RyGePoint3d before = arc.evalPoint(t - h), behind = arc.evalPoint(t + h);
        EXPECT_NEAR((0.5 / h * (behind - before) - derivs[0]).length(), 0.0, 1e-7);
        EXPECT_NEAR((1.0 / (h * h) * ((behind - point) + (before - point)) - derivs[1]).length(), 0.0, 1e-6);
        // Differentiating cosine and sine twice only changes their sign, so the third derivative
        // is exactly the opposite of the first.
        EXPECT_EQ(derivs[2], -derivs[0]);
        EXPECT_NEAR(std::remainder(arc.paramOf(point) - t, 2 * pi), 0.0, 1e-12);

        arc.reverseParam();
        // Reversal keeps the interval and mirrors the parameters in it, so what was at t is now at
        // start + end - t.
        ExpectNear(arc.evalPoint(start + end - t), point);
        arc.reverseParam();
        EXPECT_TRUE(arc.isEqualTo(sample.arc));
    }
}

TEST(Arcs, PointsLieOnTheirArcFarFromTheOriginToo)
{
    RandomArcs random{std::mt19937(5)};
    for (int i = 0; i < 300; ++i) {
        const ArcWithPoints sample = random.next(i % 2 == 0 ? farOut : RyGeOrigin3d);
        const RyGePoint3d point = sample.pointAt(random.between(sample.from, sample.to));
        double param;
        EXPECT_TRUE(sample.arc.isOn(point));
        EXPECT_TRUE(sample.arc.isOnWithParam(point, param));
        EXPECT_NEAR(sample.arc.evalPoint(param).distanceTo(point), 0.0, 1e-8);
        // The tolerance has to absorb the rounding at coordinates in the millions, about 1e-9, and
        // yet reject a point lifted 1e-7 out of the plane.
        EXPECT_FALSE(sample.arc.isOn(point + 1e-7 * sample.arc.normal()));
        // The ends are the places where rounding could push a point just outside the interval.
        EXPECT_TRUE(sample.arc.isOnWithinBounds(sample.pointAt(sample.from)));
        EXPECT_TRUE(sample.arc.isOnWithinBounds(sample.pointAt(sample.to)));
    }
    EXPECT_FALSE(EllipseInPlane(2, 1).isOn({infinity, 0, 0}));
    EXPECT_EQ(IntersectEllipArcLine(EllipseInPlane(2, 1), RyGeLine3d({infinity, 0, 0}, {0, 0, 0})).count, 0);
}

TEST(Arcs, AnyTransformKeepsEveryPointAtItsParameter)
{
    RandomArcs random{std::mt19937(2)};
    for (int i = 0; i < 100; ++i) {
        const ArcWithPoints sample = random.next({});
        RyGeMatrix3d matrix =
            RyGeMatrix3d::makeRotation(1.0, random.vector(1), RyGeOrigin3d + random.vector(1));
        // The runs take turns: a plain rotation, a rotation with a scaling by -2.5, which also
        // mirrors, and a matrix with random entries.
        if (i % 3 == 1) matrix.multiply(matrix, RyGeMatrix3d::makeScaling(-2.5, {1, 2, 3}));
        if (i % 3 == 2) {
            // Fills the three upper rows, k / 4 being the row and k % 4 the column, so the shift
            // is random too.
            for (int k = 0; k < 12; ++k)
                matrix(k / 4, k % 4) = random.between(-2, 2);
        }
        RyGeImpEllipArc3d arc = sample.arc;
        arc.transformBy(matrix);
        for (int k = 0; k <= 10; ++k) {
            const double t = std::lerp(arc.startParam(), arc.endParam(), k / 10.0);
            // The random matrix shears the axes out of their right angle. New ones must be found,
            // but the point at t has to be the image of the old point at the same t.
            ExpectNear(arc.evalPoint(t), matrix * sample.arc.evalPoint(t), 1e-11);
        }
        // Rotation and uniform scaling keep a circle round; the random matrix turns it into an
        // ellipse.
        EXPECT_EQ(IsCircular(arc), sample.a == sample.b && i % 3 != 2);
        const RyGePoint3d p = RyGeOrigin3d + random.vector(3);
        const double expected =
            SmallestOf([&](double angle) { return (matrix * sample.pointAt(angle)).distanceTo(p); },
                       sample.from, sample.to);
        EXPECT_NEAR(arc.distanceToPoint(p), expected, 1e-7);
    }
    RyGeImpEllipArc3d circle = EllipseInPlane(2, 2);
    // Scaling by zero draws the circle together into the fixed point (1, 1, 1), which must then be
    // recognised as a position.
    circle.scaleBy(0.0, {1, 1, 1});
    ExpectNear(circle.evalPoint(1), {1, 1, 1});
    EXPECT_EQ(circle.getDegenerateEntity()->typeCode(), EntityKind::position);

    RyGeCircularArc2d followed({0, 0}, 2);
    // The point on the curve keeps its parameter and not its place, so it moves along with later
    // changes of the circle. After the reversal pi/2 means the former 2 * pi - pi/2, at the bottom
    // of the circle, hence (5, -2, 0).
    RyGeImpPointOnCurve3d follower(followed, pi / 2);
    ExpectNear(follower.point3d(), {0, 2, 0});
    followed.translateBy({5, 0, 0});
    ExpectNear(follower.point3d(), {5, 2, 0});
    followed.reverseParam();
    ExpectNear(follower.point3d(), {5, -2, 0});
    double curvature;
    EXPECT_TRUE(follower.curvature(curvature));
    EXPECT_NEAR(curvature, 0.5, 1e-12);
}

TEST(Arcs, ParametersMoveByFullTurns)
{
    // The range of one turn starts a little below zero, somewhere between -0.2 and -0.1. Noise
    // around the angle 0 thus stays close to 0 and does not jump to 2 * pi.
    EXPECT_NEAR(NormalizeEllipAngle(2 * pi - 0.1), -0.1, 1e-15);
    EXPECT_EQ(NormalizeEllipAngle(-0.1), -0.1);
    EXPECT_EQ(NormalizeEllipAngle(-0.2), 2 * pi - 0.2);
    EXPECT_EQ(NormalizeEllipAngle(2 * pi), 0.0);

    const RyGeImpEllipArc3d quarter = EllipseInPlane(2, 2, 0, pi / 2);
    // The flags extend the interval to a full turn, the first one by moving the start back from
    // the end, the second by moving the end on from the start.
    EXPECT_EQ(quarter.getInterval(true).lower, pi / 2 - 2 * pi);
    EXPECT_EQ(quarter.getInterval(false, true).upper, 2 * pi);
    // Full turns are removed to get as close to the quarter from 0 to pi/2 as possible, also when
    // the result stays off the arc. The last case is a tie: 1.25 * pi is 0.75 * pi past the end,
    // and a turn lower 0.75 * pi before the start, and the lower one is taken.
    struct Case {
        double param, nearest;
        bool isOn;
    };
    for (const Case& c : {Case{1.0, 1.0, true},
                          {1.0 - 6 * pi, 1.0, true},
                          {1.0 + 2e6 * pi, 1.0, true},
                          {2.0, 2.0, false},
                          {2.0 + 8 * pi, 2.0, false},
                          {-1.0 - 8 * pi, -1.0, false},
                          {1.25 * pi, -0.75 * pi, false}})
    {
        EXPECT_NEAR(NearestEllipArcParam(quarter, c.param), c.nearest, 1e-9) << c.param;
        EXPECT_EQ(quarter.isOnAtParam(c.param), c.isOn) << c.param;
    }
    EXPECT_TRUE(quarter.isOnAtParam(-1e-11)) << "as good as the start";
    // The foot of this point is the centre, which has no direction, so the answer is fixed at
    // zero.
    EXPECT_EQ(quarter.paramOf({0, 0, 5}), 0.0) << "above the centre";
}

TEST(Arcs, IntervalBetweenTwoOfItsPoints)
{
    struct Case {
        RyGePoint3d from, to;
        double start, end;
    };
    // Points a hair off the x axis have angles just below or above zero. They must not add or lose
    // a turn: the second case stays a quarter, and in the third the end goes up to 2 * pi.
    const double noise = 1e-12;
    // The end always follows the start, so from (0, -2) to (0, 2) is 1.5 * pi to 2.5 * pi. Equal
    // points mean the whole circle and not an empty arc.
    const Case cases[] = {
        {{2, 0, 0}, {0, 2, 0}, 0, pi / 2},           {{2, -noise, 0}, {0, 2, 0}, 0, pi / 2},
        {{0, 2, 0}, {2, noise, 0}, pi / 2, 2 * pi},  {{-2, 0, 0}, {2, 0, 0}, pi, 2 * pi},
        {{0, -2, 0}, {0, 2, 0}, 1.5 * pi, 2.5 * pi}, {{0, 2, 0}, {0, 2, 0}, pi / 2, 2.5 * pi}};
    for (const Case& c : cases) {
        for (const bool reversed : {false, true}) {
            RyGeImpEllipArc3d arc = EllipseInPlane(2, 2, 0, 1);
            if (reversed) arc.reverseParam();
            SetEllipArcIntervalByPoints(arc, c.from, c.to);
            const auto [interval, start, end] = arc.getIntervalWithEnds();
            ExpectNear(start, c.from, 1e-11);
            ExpectNear(end, c.to, 1e-11);
            const double sweep = c.end - c.start;
            const bool isFullTurn = sweep > 1.99 * pi;
            // A reversed circle gets from one point to the other the long way round, so a quarter
            // becomes three quarters. A full turn stays one in both directions.
            EXPECT_NEAR(interval.upper - interval.lower, reversed && !isFullTurn ? 2 * pi - sweep : sweep,
                        1e-12);
            // The start is compared only for the circle that was not reversed, since the other one
            // counts its angles differently.
            EXPECT_TRUE(reversed || std::abs(interval.lower - c.start) < 1e-12);
        }
    }
}

TEST(Arcs, LengthsAgreeWithEllipticIntegrals)
{
    struct Case {
        double a, b;
    };
    // The sizes range from thousandths to tens of thousands, so lengths are divided by a length of
    // the ellipse itself before they are compared. The nearly round case has a k close to zero.
    for (const Case& c : {Case{2, 1}, {5, 0.1}, {1, 1 + 1e-6}, {3e-3, 1e-3}, {2e4, 1e4}}) {
        // E is measured from the end of the short axis.
        const double longer = std::max(c.a, c.b), shorter = std::min(c.a, c.b);
        const double k = std::sqrt(1 - shorter * shorter / (longer * longer));
        const RyGeImpEllipArc3d ellipse = EllipseInPlane(c.a, c.b);
        const double quarter = longer * std::comp_ellint_2(k);
        EXPECT_NEAR(ellipse.length(0, 2 * pi) / quarter, 4.0, 1e-8);
        // With the longer radius along x, the short axis ends at pi/2, otherwise at 0. The partial
        // integral agrees with the length only when it starts there.
        const double from = c.a > c.b ? pi / 2 : 0.0;
        EXPECT_NEAR(ellipse.length(from, from + 0.7) / longer, std::ellint_2(k, 0.7), 1e-8);
        EXPECT_NEAR(ellipse.paramAtLength(0, quarter, true), pi / 2, 1e-6);
        EXPECT_NEAR(ellipse.paramAtLength(pi, quarter, false), pi / 2, 1e-6);
        const double turn = ellipse.length(0, 2 * pi);
        // A length of exactly one turn, or of more, ends at the end of the interval and does not
        // start over at 0.
        EXPECT_EQ(ellipse.paramAtLength(0, turn, true), 2 * pi);
        EXPECT_EQ(ellipse.paramAtLength(0, 3 * turn, true), 2 * pi);
    }
    const RyGeImpEllipArc3d circle = EllipseInPlane(2, 2);
    EXPECT_NEAR(circle.length(0, 2 * pi), 4 * pi, 1e-12);
    EXPECT_NEAR(circle.length(0, pi), 2 * pi, 1e-12);
    EXPECT_NEAR(circle.length(1.5 * pi, 0.5 * pi), 2 * pi, 1e-12);
    EXPECT_EQ(circle.length(1, 1), 0.0);
    EXPECT_NEAR(circle.paramAtLength(1, 1, false), 0.5, 1e-12);
    // Going backwards from the start of a closed circle continues from its end. The length 1 on
    // the radius 2 is an angle of 0.5, so this arrives at 2 * pi - 0.5.
    EXPECT_NEAR(circle.paramAtLength(0, 1, false), 2 * pi - 0.5, 1e-12);

    double area = 0.0;
    EXPECT_TRUE(EllipseInPlane(2, 1).chordArea(0, pi / 2, area));
    // A quarter of the ellipse has the area pi * 2 * 1 / 4 = 1.5707963, and the triangle below the
    // chord takes away 1.
    EXPECT_NEAR(area, 0.5707963, 1e-7);
    EXPECT_TRUE(EllipseInPlane(2, 1).chordArea(0, 2 * pi, area));
    EXPECT_NEAR(area, 2 * pi, 1e-12);
    // 6.3 is slightly more than a full turn of about 6.2832, for which there is no area.
    EXPECT_FALSE(EllipseInPlane(2, 1).chordArea(0, 6.3, area));
}

TEST(Arcs, BoundsAreTight)
{
    for (const RyGePoint3d& near : {RyGeOrigin3d, farOut}) {
        RandomArcs random{std::mt19937(3)};
        for (int i = 0; i < 100; ++i) {
            const ArcWithPoints sample = random.next(near);
            for (const bool oriented : {false, true}) {
                const RyGeImpBoundBlock3d block = sample.arc.boundBlock(oriented);
                const auto& [side1, side2, side3] = block.sides();
                EXPECT_EQ(block.isBox(), !oriented);
                // The points touch all faces. A flat block has two of them less.
                for (const RyGeVector3d& side : {side1, side2, side3}) {
                    const double size = side.length();
                    // An arc is flat, so an oriented block is almost without thickness in one
                    // direction. Dividing by such a size would give no useful coordinate.
                    if (size < 1e-6) continue;
                    const auto along = [&](double angle) {
                        return (sample.pointAt(angle) - block.base()).dotProduct(side) / size;
                    };
                    const double lowest = SmallestOf(along, sample.from, sample.to, 100);
                    const double highest =
                        -SmallestOf([&](double angle) { return -along(angle); }, sample.from, sample.to, 100);
                    // The block leaves a margin of 1e-8 before each face. The limits accept the
                    // rounding at the distant place but neither a missing margin nor one twice as
                    // wide.
                    EXPECT_NEAR(lowest, 1e-8, 5e-9) << i;
                    EXPECT_NEAR(highest, size - 1e-8, 5e-9) << i;
                }
            }
        }
    }
    // An ellipse without a second radius is a line, and its ends must still lie within the block.
    const RyGeImpBoundBlock3d flat = EllipseInPlane(2, 0).boundBlock(false);
    EXPECT_TRUE(flat.isOn({-2, 0, 0}) && flat.isOn({2, 0, 0}));
}

TEST(Arcs, ChordsOfSamplesStayWithinTheTolerance)
{
    const RyGeImpEllipArc3d circle = EllipseInPlane(1, 1);
    // A chord over an angle d strays from the unit circle by 1 - cos(d / 2). For 0.001 this allows
    // d = 0.0894, so a turn needs 71 chords and 72 samples.
    EXPECT_EQ(circle.sampleByChordTolerance(0, 2 * pi, 0.001).size(), 72u);
    // This tolerance would take about 70000 chords, so the number is limited to 1500.
    EXPECT_EQ(circle.sampleByChordTolerance(0, 2 * pi, 1e-9).size(), 1501u);
    EXPECT_EQ(circle.sampleByChordTolerance(0, 2 * pi, -1).size(), 34u);
    // No step can be derived from these tolerances, nor from the ellipse of size zero below, and
    // 64 chords are used instead.
    for (const double undefined : {0.0, nan})
        EXPECT_EQ(circle.sampleByChordTolerance(0, 2 * pi, undefined).size(), 65u);
    EXPECT_EQ(EllipseInPlane(0, 0).sampleByChordTolerance(0, 2 * pi, 0.1).size(), 65u);

    RyGeImpEllipArc3d arc = EllipseInPlane(1, 5, 0.5, 3);
    arc.reverseParam();
    // The samples run against the parameter, from 3 down to 0.5, while the derivatives stay those
    // of the arc and are not turned round.
    const std::vector<CurveSample> samples = arc.sampleByChordTolerance(3, 0.5, 0.01);
    EXPECT_NEAR(samples.back().parameter, 0.5, 1e-12);
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const CurveSample& sample = samples[i];
        std::array<RyGeVector3d, 2> derivs;
        ExpectNear(sample.point, arc.evalPointAndDerivs(sample.parameter, derivs));
        EXPECT_NEAR((sample.firstDerivative - derivs[0]).length(), 0.0, 1e-12);
        EXPECT_NEAR((sample.secondDerivative - derivs[1]).length(), 0.0, 1e-12);
        if (i == 0) continue;
        const RyGeSegment3d chord(samples[i - 1].point, sample.point);
        // An ellipse is a stretched circle, so between two samples it strays farthest from the
        // chord at the middle parameter. Testing that one point is enough.
        const double middle = 0.5 * (samples[i - 1].parameter + sample.parameter);
        EXPECT_LE(chord.distanceToPoint(arc.evalPoint(middle)), 0.01);
    }
}

TEST(Arcs, DegenerateArcs)
{
    // The start and end are those of the segment that replaces the arc; for a position only the
    // start is used.
    struct Case {
        const char* what;
        RyGeImpEllipArc3d arc;
        int kind;  // 0: a proper arc
        RyGePoint3d start, end;
    };
    // A flat arc is replaced by all it covers and not by the stretch between its ends. From pi/6
    // to pi the height 2 * sin(t) starts at 1, rises to 2 and falls to 0, so the segment goes from
    // 0 to 2. Its direction need not be that of the arc: the upper half starts at x = 1, but its
    // segment starts at -1.
    const Case cases[] = {
        {"proper", EllipseInPlane(2, 1, 0, 0.1), 0, {}, {}},
        {"point", EllipseInPlane(0, 0), EntityKind::position, {}, {}},
        {"no length", EllipseInPlane(2, 2, 0, 1e-12), EntityKind::position, {2, 0, 0}, {}},
        {"upper half, flat", EllipseInPlane(1, 0, 0, pi), EntityKind::segment, {-1, 0, 0}, {1, 0, 0}},
        {"around the vertex, flat",
         EllipseInPlane(0, 2, pi / 6, pi),
         EntityKind::segment,
         {0, 0, 0},
         {0, 2, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::unique_ptr<RyGeImpEntity3d> entity = c.arc.getDegenerateEntity();
        // A proper arc has no such entity and yields null, which is compared as the kind 0.
        ASSERT_EQ(entity ? entity->typeCode() : 0, c.kind);
        EXPECT_TRUE(!entity || entity->isOn(c.start));
        if (c.kind != EntityKind::segment) continue;
        const auto [interval, start, end] = static_cast<const RyGeImpCurve3d&>(*entity).getIntervalWithEnds();
        ExpectNear(start, c.start);
        ExpectNear(end, c.end);
    }
    EXPECT_EQ(RyGeCircularArc2d({1, 2}, 0).getDegenerateEntity()->typeCode(), -EntityKind::position2d);
}

TEST(Arcs, EqualitySplitsAndOverlaps)
{
    const RyGeImpEllipArc3d ellipse = EllipseInPlane(2, 1);
    RyGeImpEllipArc3d other = ellipse;
    EXPECT_TRUE(ellipse.isEqualTo(other));
    other.reverseParam();
    EXPECT_FALSE(ellipse.isEqualTo(other));
    EXPECT_FALSE(ellipse.isEqualTo(EllipseInPlane(2, 1, 0, 0))) << "same ends, but no length";
    EXPECT_FALSE(ellipse.isEqualTo(EllipseInPlane(2, 1.1)));

    // The parameter lies a turn too high and is brought back to 1 before the split.
    const auto [first, second] = ellipse.splitAtParam(1 + 2 * pi);
    ASSERT_TRUE(first && second);
    EXPECT_TRUE(first->isEqualTo(EllipseInPlane(2, 1, 0, 1)));
    EXPECT_TRUE(second->isEqualTo(EllipseInPlane(2, 1, 1, 2 * pi)));
    // A split at an end would leave a part without length, so it yields nothing, just like an
    // undefined parameter.
    for (const double param : {0.0, 2 * pi, nan, infinity})
        EXPECT_FALSE(ellipse.splitAtParam(param).first);
    EXPECT_FALSE(EllipseInPlane(2, 1, 0, 1).splitAtParam(2).first);

    EXPECT_TRUE(ellipse.isClosed());
    EXPECT_FALSE(EllipseInPlane(2, 1, 0, 6.28).isClosed());
    double period;
    // With true the question is about the whole ellipse that carries the arc, with false about the
    // arc itself, which covers just a part of the turn.
    EXPECT_TRUE(EllipseInPlane(2, 1, 0, 1).isPeriodic(period, true));
    EXPECT_FALSE(EllipseInPlane(2, 1, 0, 1).isPeriodic(period, false));

    // The same ellipse, with its axes exchanged, at survey coordinates.
    const RyGeImpEllipArc3d a(farOut, xAxis, yAxis, 2, 1, 0, pi), b(farOut, yAxis, xAxis, 1, 2, 0, pi);
    bool sameDirection;
    EXPECT_TRUE(a.overlapsCurve(b, sameDirection));
    EXPECT_FALSE(sameDirection);
    EXPECT_FALSE(a.overlapsCurve(RyGeImpEllipArc3d(farOut, yAxis, xAxis, 1, 2.1), sameDirection));
    IntersectionRecordList shared;
    EXPECT_TRUE(FindCurveOverlaps(a, b, shared));
    ASSERT_EQ(shared.overlapCount(), 1);
    EXPECT_NEAR(shared.getOverlap(0).onThis.lower, 0.0, 1e-9);
    EXPECT_NEAR(shared.getOverlap(0).onThis.upper, pi / 2, 1e-9);
}

// Most results are ignored here, because the point is that searches and loops end for each pair of
// odd values, including those that overflow when squared.
TEST(Arcs, UndefinedAndExtremeInputComesBackAtOnce)
{
    const RyGeImpEllipArc3d usual = EllipseInPlane(3, 1), circle = EllipseInPlane(2, 2);
    const double values[] = {0.0, 1e-300, 1e300, infinity, -infinity, nan};
    for (const double v : values) {
        for (const double w : values) {
            SCOPED_TRACE(testing::Message() << v << ", " << w);
            const RyGeImpEllipArc3d odd[] = {{{v, w, 0}, xAxis, yAxis, 2, 1},
                                             {{}, {v, 1, 0}, {0, w, 1}, 2, 1},
                                             {{}, xAxis, yAxis, v, w},
                                             {{}, xAxis, yAxis, 2, 1, v, w}};
            const RyGePoint3d p = {v, w, 1};
            double param = v;
            for (const RyGeImpEllipArc3d* arc : {&usual, &circle, &odd[0], &odd[1], &odd[2], &odd[3]}) {
                // Written as a negation because comparisons with an undefined value are false: it
                // holds for undefined ends but fails for reversed ones.
                EXPECT_FALSE(arc->endParam() < arc->startParam());
                arc->getClosestPointToPoint(p);
                arc->getPerpendicularFoot(p, param);
                arc->isOnWithinBounds(p);
                arc->extremeParamAlong({v, w, 1}, param);
                arc->length(v, w);
                arc->paramAtLength(v, w, true);
                arc->splitAtParam(v);
                arc->boundBlock(true);
                arc->boundBlock(false);
                arc->sampleByChordTolerance(v, w, v);
                arc->getDegenerateEntity();
                arc->getClosestPointsToCurve(RyGeSegment3d(p, {1, 1, 1}));
                arc->getClosestPointsToCurve(usual);
                IntersectEllipArcLine(*arc, RyGeSegment3d(p, {1, 1, 0}));
                IntersectEllipArcs(*arc, circle);
                IntersectEllipArcPlane(*arc, RyGePlane(p, {v, w, 1}));
                EXPECT_FALSE(arc->isOn({nan, v, w}));
            }
        }
        // The whole ellipse covers each finite parameter, even 1e300, once full turns are removed.
        EXPECT_EQ(usual.isOnAtParam(v), std::isfinite(v));
    }
    EXPECT_EQ(usual.getClosestPointToPoint({nan, 0, 0}).parameter, 0.0);
    const RyGeImpEllipArc3d endlesslyFar({infinity, 0, 0}, xAxis, yAxis, 2, 1);
    EXPECT_EQ(endlesslyFar.makeOffsetCurve(1e300, zAxis).entity, nullptr);
    RyGeImpEllipArc3d arc = EllipseInPlane(2, 1, 1, 2);
    // An interval with an undefined end is refused as a whole, so the start does not move to 0
    // either.
    arc.setInterval(RyGeInterval(0.0, nan));
    EXPECT_EQ(arc.startParam(), 1.0);
}

}  // namespace
