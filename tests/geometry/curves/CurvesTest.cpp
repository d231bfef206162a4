/*
 * Tests what curves have in common: sampling, length, closest points, bounds, area and overlaps,
 * largely on curves given by formulas. Random curves from fixed seeds are compared with
 * brute-force searches; such a search can only overestimate a minimum, so results are held tightly
 * from above and, if at all, loosely from below. Other checks use shapes whose answers follow from
 * a short calculation. Infinite, undefined and motionless input is covered too, where a call has
 * to return instead of searching on.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/curves/ClosestPoints.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "tests/support/FormulaCurve.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = 3.14159265358979323846;
constexpr double infinity = std::numeric_limits<double>::infinity();

FormulaCurve Helix()
{
    // Position first, then three derivatives. The speed is sqrt(1 + 0.25) everywhere, which makes
    // lengths easy to predict.
    return {[](double t) -> std::array<RyGeVector3d, 4> {
                const double c = std::cos(t), s = std::sin(t);
                return {{{c, s, t / 2}, {-s, c, 0.5}, {-c, -s, 0}, {s, -c, 0}}};
            },
            0.0, 2.0 * pi};
}

/// In the plane z = 0.
FormulaCurve Ellipse(double a, double b, double from = 0.0, double to = 2.0 * pi, RyGeVector3d centre = {})
{
    // The last value is the period: 2 pi from a full turn on, 0 for a shorter piece, which
    // therefore doesn't wrap around.
    return {[=](double t) -> std::array<RyGeVector3d, 4> {
                const RyGeVector3d x = {a * std::cos(t), b * std::sin(t), 0};
                const RyGeVector3d v = {-a * std::sin(t), b * std::cos(t), 0};
                // Two differentiations of sine and cosine only flip the sign, and the centre
                // counts for the position alone.
                return {centre + x, v, -x, -v};
            },
            from, to, to - from >= 2.0 * pi ? 2.0 * pi : 0.0};
}

/// x, y and z are polynomials of the third degree.
FormulaCurve Cubic(const std::array<RyGeVector3d, 4>& c, double from, double to)
{
    // The coefficients are captured by value because the formula is used after this call has
    // returned.
    return {[c](double t) -> std::array<RyGeVector3d, 4> {
                return {c[0] + t * (c[1] + t * (c[2] + t * c[3])), c[1] + t * (2 * c[2] + 3 * t * c[3]),
                        2 * c[2] + 6 * t * c[3], 6 * c[3]};
            },
            from, to};
}

struct RandomCurves {
    std::mt19937 engine;
    std::uniform_real_distribution<double> coordinate{-1.0, 1.0};

    // Braces fix the order of the three draws from left to right. As arguments in parentheses they
    // could be drawn in another order by another compiler, giving other curves.
    RyGeVector3d vector() { return {coordinate(engine), coordinate(engine), coordinate(engine)}; }
    FormulaCurve cubic() { return Cubic({vector(), 2 * vector(), 2 * vector(), 2 * vector()}, -1.0, 1.0); }
};

/// Found by looking everywhere.
template <class Distance>
double SmallestAlong(const RyGeImpCurve3d& curve, Distance distance)
{
    // Both ends are tried, 4001 points in all, so the interval has to be finite. A distance that
    // is not a number is passed over, since std::min then keeps its first argument.
    constexpr int steps = 4000;
    const RyGeInterval interval = curve.getInterval();
    double smallest = infinity;
    for (int i = 0; i <= steps; ++i)
        smallest =
            std::min(smallest,
                     distance(curve.evalPoint(std::lerp(interval.lower, interval.upper, double(i) / steps))));
    return smallest;
}

TEST(Curves, ChordsOfSamplesStayWithinTheTolerance)
{
    const FormulaCurve helix = Helix();
    const std::vector<CurveSample> samples = helix.sampleByChordTolerance(0.5, 6, 1e-3);
    EXPECT_EQ(samples.front().parameter, 0.5);
    EXPECT_EQ(samples.back().parameter, 6.0);
    // The helix has curvature 0.8, so a chord of length 0.1 strays by about 0.8 * 0.01 / 8 =
    // 0.001. A length of 6.15 then needs some 62 chords, and 100 leaves room without allowing
    // waste.
    EXPECT_LT(samples.size(), 100u);
    for (std::size_t i = 1; i < samples.size(); ++i) {
        const RyGeSegment3d chord(samples[i - 1].point, samples[i].point);
        for (const double fraction : {0.25, 0.5, 0.75})
            EXPECT_LT(chord.distanceToPoint(helix.evalPoint(
                          std::lerp(samples[i - 1].parameter, samples[i].parameter, fraction))),
                      1e-3);
    }
    // A line needs no more than its ends, however close the chords are to come.
    EXPECT_EQ(RyGeSegment3d({0, 0, 0}, {3, 1, 2}).sampleByChordTolerance(0, 1, 0.0).size(), 2u);
    EXPECT_EQ(RyGeLine3d().sampleByChordTolerance(0, infinity, 0.1).size(), 2u);
}

TEST(Curves, LengthAndBack)
{
    const FormulaCurve helix = Helix();
    // 2 pi times the speed sqrt(1.25); walked backwards, the length is negative.
    EXPECT_NEAR(helix.length(0, 2 * pi), 7.0248147, 1e-7);
    EXPECT_NEAR(helix.length(2 * pi, 0), -7.0248147, 1e-7);
    EXPECT_NEAR(helix.paramAtLength(0, 3.5124074, true), pi, 1e-7);
    // The flag sets the direction and a negative length reverses it, so this line and the next
    // both step back by 1 / sqrt(1.25), about 0.894.
    EXPECT_NEAR(helix.paramAtLength(pi, 1.0, false), pi - 1.0 / std::sqrt(1.25), 1e-9);
    EXPECT_NEAR(helix.paramAtLength(pi, -1.0, true), pi - 1.0 / std::sqrt(1.25), 1e-9);
    EXPECT_FALSE(helix.isClosed());

    const FormulaCurve ellipse = Ellipse(2, 1);
    const double turn = ellipse.length(0, 2 * pi);
    EXPECT_NEAR(turn, 9.6884482, 1e-6);
    EXPECT_NEAR(ellipse.paramAtLength(0, turn / 4, true), pi / 2, 1e-9);
    // A closed curve goes on round, so 2.25 turns end where a quarter does. Exactly one turn has
    // to give 2 pi, not 0.
    EXPECT_NEAR(ellipse.paramAtLength(0, 2.25 * turn, true), pi / 2, 1e-8);
    EXPECT_EQ(ellipse.paramAtLength(0, turn, true), 2 * pi);
    EXPECT_TRUE(ellipse.isClosed());

    // There is nothing at that length.
    for (const double length : {10.0, -0.1, 1e300, infinity, std::nan("")})
        EXPECT_EQ(helix.paramAtLength(0, length, true), 0.0) << length;
    // A curve that stands still has no length to walk along, so the start comes back.
    EXPECT_EQ(Cubic({}, 0, 1).paramAtLength(0.3, 1.0, true), 0.3);

    // All the way to the end, along a curve that begins at rest and becomes fast.
    const FormulaCurve fast = Cubic({{{}, {}, {}, {1e5, 0, 0}}}, 0, 1);
    EXPECT_NEAR(fast.paramAtLength(0, 1e5, true), 1.0, 1e-12);
    // x is 1e5 times the cube of t, so an eighth of the length is reached at half the range.
    EXPECT_NEAR(fast.paramAtLength(0, 1e5 / 8, true), 0.5, 1e-12);
}

TEST(Curves, OneSidedEvaluation)
{
    const FormulaCurve line = Cubic({{{}, {1, 0, 0}, {}, {}}}, -10, 10);
    // On this line x equals the parameter and shows how far it was moved: to the neighbouring
    // double, but at 0 by 1e-20.
    EXPECT_LT(line.evalPointBelow(1.0, {}).x, 1.0);
    EXPECT_EQ(line.evalPointBelow(1.0, {}).x, std::nextafter(1.0, 0.0));
    EXPECT_EQ(line.evalPointAbove(1.0, {}).x, std::nextafter(1.0, 2.0));
    EXPECT_EQ(line.evalPointAbove(0.0, {}).x, 1e-20);
    std::array<RyGeVector3d, 5> derivs;
    Helix().evalPointAndDerivs(0.0, derivs);
    // The array holds derivatives without the point, so index 2 is the third one. The formula
    // supplies no more than three, and the fifth has to come out as zero.
    EXPECT_EQ(derivs[2], (RyGeVector3d{0, -1, 0}));
    EXPECT_EQ(derivs[4], RyGeZeroVector3d);
}

TEST(Curves, ClosestPointAgreesWithSampling)
{
    RandomCurves next{std::mt19937(1)};
    for (int i = 0; i < 40; ++i) {
        const FormulaCurve curve = next.cubic();
        const RyGePoint3d p = RyGeOrigin3d + next.vector();
        EXPECT_NEAR(curve.distanceToPoint(p),
                    SmallestAlong(curve, [&](const RyGePoint3d& q) { return q.distanceTo(p); }), 2e-3);
        EXPECT_LE(curve.distanceToPoint(p),
                  SmallestAlong(curve, [&](const RyGePoint3d& q) { return q.distanceTo(p); }) + 1e-12);

        const RyGeSegment3d segment(RyGeOrigin3d + next.vector(), RyGeOrigin3d + next.vector());
        const double toSegment =
            SmallestAlong(curve, [&](const RyGePoint3d& q) { return segment.distanceToPoint(q); });
        EXPECT_NEAR(curve.distanceToCurve(segment), toSegment, 2e-3);
        EXPECT_LE(segment.distanceToCurve(curve), toSegment + 1e-12);

        RyGePlane plane(RyGeOrigin3d + next.vector(), next.vector());
        // Limits the plane to a small patch, so that the closest point may also lie on an edge or
        // at a corner.
        plane.setUVIntervals({RyGeInterval(-0.5, 0.5), RyGeInterval(0.0, 0.3)});
        const double toPlane =
            SmallestAlong(curve, [&](const RyGePoint3d& q) { return plane.distanceToPoint(q); });
        EXPECT_NEAR(curve.distanceToSurface(plane), toPlane, 2e-3);
        EXPECT_LE(curve.distanceToSurface(plane), toPlane + 1e-12);
    }
    // Seen from infinity no point is nearer than another; the start of the curve is expected.
    EXPECT_EQ(Helix().getClosestPointToPoint({infinity, 0, 0}).parameter, 0.0);
}

TEST(Curves, ClosestPairAgreesWithSampling)
{
    const FormulaCurve parabola = Cubic({{{}, {1, 0, 0}, {0, 1, 0}, {}}}, 0, 1);
    const FormulaCurve other = Cubic({{{3, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}}, -1, 2);
    const CurvePointPair pair = parabola.getClosestPointsToCurve(other);
    // From the end (1, 1, 0) of the parabola, the squared distance to (3, t, t^2) is 4 + (t - 1)^2
    // + t^4. It is smallest where 2 t^3 + t = 1, at t = 0.58975.
    EXPECT_NEAR(pair.distance(), 2.0710561, 1e-6);
    EXPECT_EQ(pair.onThis.parameter, 1.0);
    EXPECT_NEAR(pair.onOther.parameter, 0.5897545, 1e-4);

    // The ellipse is closest just before its end.
    const FormulaCurve ellipse = Ellipse(2, 1), circle = Ellipse(0.1, 0.1, 0, 2 * pi, {3, -0.1, 0});
    // The distance to a circle from outside is that to its centre less the radius, 0.1.
    EXPECT_NEAR(ellipse.distanceToCurve(circle), ellipse.distanceToPoint({3, -0.1, 0}) - 0.1, 1e-9);

    RandomCurves next{std::mt19937(2)};
    int missed = 0;
    for (int i = 0; i < 60; ++i) {
        const FormulaCurve a = next.cubic(), b = next.cubic();
        double smallest = infinity;
        for (double s = -1.0; s <= 1.0; s += 0.01) {
            for (double t = -1.0; t <= 1.0; t += 0.01)
                smallest = std::min(smallest, a.evalPoint(s).distanceTo(b.evalPoint(t)));
        }
        const CurvePointPair found = a.getClosestPointsToCurve(b);
        EXPECT_EQ(found.onOther.point, b.evalPoint(found.onOther.parameter));
        // Adds 1 when the grid beats the result by more than rounding, so a failure tells how many
        // pairs went wrong.
        missed += found.distance() > smallest + 1e-9;
    }
    EXPECT_EQ(missed, 0);

    // Two curves that meet at 0, and come close once more.
    const FormulaCurve a = Cubic({{{0, -1, 0}, {2, -2, -2}, {1, 2, 0}, {0, -1, 0}}}, -1, 1);
    const FormulaCurve b = Cubic({{{0, -1, 0}, {0, 0, -1}, {2, -1, 0}, {0, -2, 0}}}, -1, 1);
    EXPECT_NEAR(a.distanceToCurve(b), 0.0, 1e-9);

    // Two that cross close to a place where they only come near each other.
    const FormulaCurve c = Cubic({{{-0.7, 0.8, 0}, {0.4, 0.8, 0}, {1, -0.6, 0}, {-1, 1.8, 0}}}, -1, 1);
    const FormulaCurve d = Cubic({{{-0.1, -0.8, 0}, {0, 0.2, 0}, {0, -0.4, 0}, {-1, -1.4, 0}}}, -1, 1);
    EXPECT_NEAR(c.distanceToCurve(d), 0.0, 1e-9);

    // One that is far smaller than the other.
    const RyGePoint3d points[] = {{1002, 0, 0}, {1002, -2, 0}, {1001, -3, 0}, {1003, -2, 0}};
    const RyGeImpEllipArc3d large({}, {1, 0, 0}, {0, 1, 0}, 1000, 1000);
    // The first point given is 2 outside the circle of radius 1000, so the smaller expected
    // distance belongs to a place further along.
    EXPECT_NEAR(RyGeImpNurbCurve3d(points).distanceToCurve(large), 1.752252, 1e-6);
}

TEST(Curves, PerpendicularFootNearestToTheStart)
{
    const FormulaCurve ellipse = Ellipse(3, 1);
    struct Case {
        double start, foot;
    };
    // The difference from (2, 0) is perpendicular to the ellipse where sin t * (6 - 8 cos t) = 0:
    // at 0, pi, and where cos t = 0.75, which is 0.7227342 and its mirror image. Each start has to
    // lead to the nearest of these, not to the closest point.
    for (const Case& c :
         {Case{0.1, 0.0}, {0.7, 0.7227342}, {3.0, pi}, {5.5, 2 * pi - 0.7227342}, {6.2, 2 * pi}})
    {
        double param = c.start;
        EXPECT_TRUE(ellipse.getPerpendicularFoot({2, 0, 0}, param));
        // Compared up to full turns, since 0 and 2 pi are the same place.
        EXPECT_NEAR(std::remainder(param - c.foot, 2 * pi), 0.0, 1e-6) << c.start;
    }
    double param = 0.3;
    EXPECT_FALSE(Ellipse(3, 1, 0.1, 0.2).getPerpendicularFoot({2, 0, 0}, param));
    // Without a foot the parameter is left untouched.
    EXPECT_EQ(param, 0.3);
    FormulaCurve helix = Helix();
    // The search starts at 0.3, left over from above. The point lies on the curve itself, where
    // the distance vanishes and has no direction to test.
    EXPECT_TRUE(helix.getPerpendicularFoot(helix.evalPoint(2.0), param));
    EXPECT_NEAR(param, 2.0, 1e-9);
    // At 5e6 neighbouring doubles are about 1e-9 apart, so tolerances have to allow for the size
    // of the coordinates.
    helix.translateBy({5e6, -4.9e6, 300});
    for (const double t : {0.7, 1.9, 2.8}) {
        // Twice the radius at the same angle and height: the offset (cos t, sin t, 0) is
        // perpendicular to the tangent, so t is a foot.
        const RyGePoint3d beside = {5e6 + 2 * std::cos(t), -4.9e6 + 2 * std::sin(t), 300 + t / 2};
        EXPECT_TRUE(helix.getPerpendicularFoot(beside, param = t)) << t;
        EXPECT_NEAR(param, t, 1e-8);
    }

    // A cusp, where the curve stands still, is no foot.
    const FormulaCurve cusp = Cubic({{{}, {}, {1, 0, 0}, {0, 1, 0}}}, -0.5, 2.0);
    EXPECT_TRUE(cusp.getPerpendicularFoot({3, 0.5, 0}, param = 0.1));
    // Perpendicularity to (t^2, t^3) gives t times this polynomial. The factor t is the cusp at 0,
    // close to the start of 0.1, and the result has to be a root of the rest.
    EXPECT_NEAR(3 * std::pow(param, 4) + 2 * param * param - 1.5 * param - 6, 0.0, 1e-9);

    // Where only the pace changes there may be one.
    const RyGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {4, 0, 0}};
    const RyGeImpNurbCurve3d line(1, RyGeKnotVector({0, 0, 1, 2, 2}), points);
    // The speed jumps from 1 to 3 at the inner knot, just where the foot of x = 1 lies.
    EXPECT_TRUE(line.getPerpendicularFoot({1, 1, 0}, param = 0.3));
    EXPECT_NEAR(param, 1.0, 1e-9);

    // Seen along the z axis the helix is a circle.
    EXPECT_NEAR(ProjectedFootInSpan(Helix(), {2, 2, -5}, 0.0, 2.0, {0, 0, 1}, 1e-10), pi / 4, 1e-9);
    // The foot at pi / 4, about 0.785, lies before this span, so its nearer end is returned.
    EXPECT_EQ(ProjectedFootInSpan(Helix(), {2, 2, -5}, 1.0, 2.0, {0, 0, 1}, 1e-10), 1.0);
}

TEST(Curves, BoundBlockHoldsTheCurve)
{
    RandomCurves next{std::mt19937(3)};
    for (int i = 0; i < 20; ++i) {
        const FormulaCurve curve = next.cubic();
        for (const bool oriented : {true, false}) {
            const RyGeImpBoundBlock3d block = curve.boundBlock(oriented);
            EXPECT_EQ(block.isBox(), !oriented);
            // Each point counts 1 inside the block and 0 outside, so a smallest value of 1 means
            // that no sample is outside.
            EXPECT_EQ(SmallestAlong(curve, [&](const RyGePoint3d& p) { return block.isOn(p) ? 1.0 : 0.0; }),
                      1.0);
            EXPECT_TRUE(block.isEqualTo(curve.boundBlock(oriented)));
        }
    }
    // One that goes on outwards at its start and turns back before the next sample.
    const FormulaCurve hook =
        Cubic({{{0.68, 0.55, -0.15}, {1.4, -0.53, 0.26}, {-1.26, 1.91, -0.09}, {-1.51, 1.16, -1.75}}}, -1, 1);
    const RyGeImpBoundBlock3d aroundHook = hook.boundBlock(true);
    EXPECT_EQ(SmallestAlong(hook, [&](const RyGePoint3d& p) { return aroundHook.isOn(p) ? 1.0 : 0.0; }), 1.0);
    // A curve that is not defined everywhere.
    const FormulaCurve root(
        [](double t) { return std::array<RyGeVector3d, 4>{{{t, std::sqrt(t), 0}, {1, 0, 0}}}; }, -1.0, 1.0);
    // For negative t the square root is not a number; the block still has to hold the defined
    // half.
    EXPECT_TRUE(root.boundBlock(true).isOn({0.5, std::sqrt(0.5), 0}));
}

TEST(Curves, AreaOfAClosedCurveWithoutCorners)
{
    const RyGeImpEllipArc3d ellipse({}, {1, 0, 0}, {0, 1, 0}, 3, 1);
    const CurveOffset offset = ellipse.makeOffsetCurve(-0.5, {0, 0, 1});
    double area;
    ASSERT_TRUE(static_cast<RyGeImpCurve3d&>(*offset.entity).chordArea(0, 2 * pi, area));
    // Moving a smooth convex outline outwards by d adds d times its length plus pi d^2 to the
    // area, here with d = 0.5. The sign depends on the sense of rotation, hence abs.
    EXPECT_NEAR(std::abs(area), 3 * pi + 0.5 * ellipse.length(0, 2 * pi) + 0.25 * pi, 1e-7);
}

TEST(Curves, AreasInKilometresAtSurveyCoordinates)
{
    std::mt19937 engine(5);
    std::uniform_real_distribution<double> coordinate(-0.01, 0.01);
    const RyGeKnotVector knots(std::vector<double>{0, 0, 0, 0, 0.5, 1.2, 1.9, 2.1, 2.1, 2.1, 2.1});
    for (int i = 0; i < 500; ++i) {
        std::vector<RyGePoint3d> points;
        for (int k = 0; k < 7; ++k)
            points.push_back({coordinate(engine), coordinate(engine), 0});
        // Closes the curve, so that the chord has no length and the area is that of the whole
        // loop.
        points.back() = points.front();
        RyGeImpNurbCurve3d curve(3, knots, points);
        double expected, area;
        ASSERT_TRUE(curve.chordArea(0, 2.1, expected));
        curve.translateBy({500, 5400, 0});
        ASSERT_TRUE(curve.chordArea(0, 2.1, area)) << i;
        // Products of the moved coordinates reach 500 * 5400 = 2.7 million, where doubles are
        // about 5e-10 apart. Areas summed from them directly would miss this tolerance.
        ASSERT_NEAR(std::abs(area), std::abs(expected), 1e-11);
    }
}

TEST(Curves, SharedStretchesOfClosedCurves)
{
    struct Case {
        const char* what;
        FormulaCurve a, b;
        // Stretches are in multiples of pi; touches counts single shared points apart from them.
        std::vector<std::pair<double, double>> onA, onB;
        int touches;
    };
    const auto arc = [](double from, double to) { return Ellipse(2, 1, from * pi, to * pi); };
    // In the case with one end each way, the arcs share 0.5 to 1 and meet again where 0 and 2 pi
    // coincide, which makes one touch.
    const Case cases[] = {
        {"the same", arc(0, 2), arc(0, 2), {{0, 2}}, {{0, 2}}, 0},
        {"inside", arc(0, 1.5), arc(0.5, 1), {{0.5, 1}}, {{0.5, 1}}, 0},
        {"around", arc(0.5, 1), arc(0, 1.5), {{0.5, 1}}, {{0.5, 1}}, 0},
        {"behind", arc(0, 1), arc(0.5, 1.5), {{0.5, 1}}, {{0.5, 1}}, 0},
        {"end to end", arc(0, 1), arc(1, 1.5), {}, {}, 1},
        {"two halves", arc(0, 1), arc(1, 2), {}, {}, 2},
        {"one end each way", arc(0, 1), arc(0.5, 2), {{0.5, 1}}, {{0.5, 1}}, 1},
        {"apart", arc(0, 0.5), arc(1, 1.5), {}, {}, 0},
        {"all around", arc(0.5, 1), arc(0, 2), {{0.5, 1}}, {{0.5, 1}}, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        IntersectionRecordList shared;
        EXPECT_EQ(FindCurveOverlaps(c.a, c.b, shared), !c.onA.empty() || c.touches > 0);
        EXPECT_EQ(shared.recordCount(), c.touches);
        // Has to stop the test on a mismatch, because the loop uses the same index for the
        // expected stretches.
        ASSERT_EQ(shared.overlapCount(), int(c.onA.size()));
        for (int i = 0; i < shared.overlapCount(); ++i) {
            const OverlapRecord overlap = shared.getOverlap(i);
            EXPECT_NEAR(overlap.onThis.lower, c.onA[i].first * pi, 1e-9);
            EXPECT_NEAR(overlap.onThis.upper, c.onA[i].second * pi, 1e-9);
            EXPECT_NEAR(overlap.onOther.lower, c.onB[i].first * pi, 1e-9);
            EXPECT_NEAR(overlap.onOther.upper, c.onB[i].second * pi, 1e-9);
        }
    }
}

TEST(Curves, CurvatureAndRefinement)
{
    const FormulaCurve circle = Ellipse(2, 2);
    const RyGeImpPointOnCurve3d point(circle, 1.0);
    double curvature;
    RyGeVector3d normal;
    EXPECT_TRUE(point.curvatureAndNormal(curvature, normal));
    EXPECT_NEAR(curvature, 0.5, 1e-12);
    // The normal is not a unit vector here: it has length 2 and reaches from the point to the
    // centre.
    EXPECT_NEAR((normal + point.point3d().asVector()).length(), 0.0, 1e-12);
    const FormulaCurve still = Cubic({}, 0, 1);
    EXPECT_FALSE(RyGeImpPointOnCurve3d(still).curvature(curvature));

    const RyGePoint3d p = {3, 3, 7};
    EXPECT_NEAR(RefineClosestPointParam(circle, p, 1.0, RyGeInterval(0.0, 2.0), 1e-10), pi / 4, 1e-7);
    // The unrestricted answer pi / 4 lies below this interval, so its lower end is expected.
    EXPECT_NEAR(RefineClosestPointParam(circle, p, 1.5, RyGeInterval(1.0, 2.0), 1e-10), 1.0, 1e-7);
}

TEST(Curves, UndefinedInputComesBackAtOnce)
{
    const double nan = std::nan("");
    const FormulaCurve helix = Helix();
    RyGePlane halfPlane;
    UVIntervals bounds;
    bounds.u.boundedBelow = true;
    halfPlane.setUVIntervals(bounds);
    // No results are compared; what counts is that each call returns.
    for (const double x : {0.0, 1e300, infinity, -infinity, nan}) {
        SCOPED_TRACE(x);
        // x is a coordinate of the first curve and the end of the range of the second, which may
        // thus be empty, endless or reversed.
        const FormulaCurve odd = Cubic({{{x, 0, 0}, {0, x, 0}, {1, 0, x}, {}}}, 0, 1),
                           endless = Ellipse(2, 1, 0, x);
        double param = x;
        helix.getPerpendicularFoot({x, 1, 1}, param);
        helix.getClosestPointToPoint({x, 1, 1});
        helix.evalPointAbove(x, {});
        helix.length(0.0, x);
        helix.paramAtLength(x, 1.0, true);
        for (const FormulaCurve* curve : {&odd, &endless}) {
            helix.distanceToCurve(*curve);
            curve->distanceToCurve(RyGeSegment3d({x, 0, 0}, {1, 1, 1}));
            curve->distanceToSurface(RyGePlane({x, 0, 0}, {1, 1, 1}));
            curve->distanceToSurface(halfPlane);
            curve->boundBlock(true);
            curve->length(0.0, 1.0);
        }
    }
}

TEST(Curves, PointsBeyondEitherCurveAreRemoved)
{
    const auto sameOnBoth = [](double x) { return PointPair{{x, 0, 0}, {x, 0, 0}}; };
    std::vector<PointPair> pairs = {sameOnBoth(0.5), sameOnBoth(1.0), sameOnBoth(1.5), sameOnBoth(5.0)};
    // The segments share x from 0.8 to 2, so 0.5 misses the second and 5.0 the first. The rest
    // keep their order.
    KeepPointsOnBothCurves(RyGeSegment3d({0, 0, 0}, {2, 0, 0}), RyGeSegment3d({0.8, 0, 0}, {9, 0, 0}), pairs);
    ASSERT_EQ(pairs.size(), 2u);
    EXPECT_EQ(pairs[0].onThis.x, 1.0);
    EXPECT_EQ(pairs[1].onThis.x, 1.5);
}

TEST(Curves, CommonPlaneWithACircle)
{
    const RyGeVector3d up = {0, 0, 1}, x = {1, 0, 0};
    const RyGeCircularArc3d circle({1, 2, 3}, up, x, 2, 0, 6);
    RyGePlane plane;
    // Another centre and an opposite normal still mean the same plane, z = 3; the next circle is
    // parallel to it at z = 4.
    EXPECT_TRUE(CommonPlaneOfCurves(circle, RyGeCircularArc3d({7, 2, 3}, -up, x, 1, 0, 6), plane));
    EXPECT_FALSE(CommonPlaneOfCurves(circle, RyGeCircularArc3d({1, 2, 4}, up, x, 2, 0, 6), plane));
    EXPECT_TRUE(CommonPlaneOfCurves(RyGeLine3d({9, 9, 3}, {8, 7, 3}), circle, plane));
    EXPECT_NEAR(plane.distanceToPoint({0, 0, 5}), 2.0, 1e-12);
    EXPECT_FALSE(CommonPlaneOfCurves(circle, RyGeLine3d({9, 9, 3}, {8, 7, 4}), plane));
}

TEST(Curves, CommonPlaneOfLines)
{
    RyGePlane plane;
    const RyGeLine3d xAxis;
    // The lines meet at (1, 0, 0) and span the plane y = z.
    EXPECT_TRUE(CommonPlaneOfCurves(xAxis, RyGeLine3d({1, 0, 0}, {1, 1, 1}), plane));
    EXPECT_NEAR(plane.distanceToPoint({5, 3, 3}), 0.0, 1e-12);
    EXPECT_TRUE(CommonPlaneOfCurves(xAxis, RyGeLine3d({0, 0, 2}, {1, 0, 2}), plane));
    EXPECT_NEAR(plane.distanceToPoint({5, 0, 9}), 0.0, 1e-12);
    // A line paired with itself fits many planes, so the check asks only that the chosen one
    // contains the line.
    EXPECT_TRUE(CommonPlaneOfCurves(xAxis, xAxis, plane));
    EXPECT_NEAR(plane.distanceToPoint({7, 0, 0}), 0.0, 1e-12);
    // These two neither meet nor run parallel, so no plane holds both.
    EXPECT_FALSE(CommonPlaneOfCurves(xAxis, RyGeLine3d({0, 0, 1}, {0, 1, 1}), plane));
}

}  // namespace
