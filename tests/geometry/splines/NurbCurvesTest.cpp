/*
 * Checks NURBS curves in space against independent calculations: De Casteljau's construction,
 * B-splines from their definition, dense samples, finite differences and shapes with known
 * answers. The helpers at the top build the curves, and the tests evaluate, measure, search, cut,
 * join, reverse and refine them. Tests that change a curve mostly keep the original and compare
 * the two over the parameters where they must agree. The curves take three forms, clamped,
 * unclamped and periodic, with or without weights. Random curves come from an engine with a fixed
 * seed, so the order of the draws within a test decides which curves it sees.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = 3.14159265358979323846;
constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double undefined = std::numeric_limits<double>::quiet_NaN();

// Repeats each end knot once per point, which makes a single polynomial from 0 to 1. Four points
// give the knots {0, 0, 0, 0, 1, 1, 1, 1} and degree 3. No points give degree -1 and no knots,
// which a test below uses to get an empty curve.
RyGeImpNurbCurve3d Bezier(const std::vector<RyGePoint3d>& points, const std::vector<double>& weights = {})
{
    std::vector<double> knots(2 * points.size(), 0.0);
    std::fill(knots.begin() + points.size(), knots.end(), 1.0);
    return {static_cast<int>(points.size()) - 1, RyGeKnotVector(knots), points, weights};
}

/// De Casteljau's construction.
RyGePoint3d BezierPoint(std::vector<RyGePoint3d> points, double t)
{
    // Each pass puts every point between itself and its successor, so the last point has no
    // partner and is dropped. For bend at 0.5 the passes give (0.5, 1), (2, 2.5), (3.5, 1.5), then
    // (1.25, 1.75), (2.75, 2), then (2, 1.875). The formula also holds for t outside 0 to 1, but
    // it needs at least one point.
    for (; points.size() > 1; points.pop_back()) {
        for (std::size_t i = 0; i + 1 < points.size(); ++i)
            points[i] += t * (points[i + 1] - points[i]);
    }
    return points[0];
}

const std::vector<RyGePoint3d> bend = {{0, 0, 0}, {1, 2, 0}, {3, 3, 0}, {4, 0, 0}};

/// The sum of control points times their B-splines, which are calculated by their definition.
RyGePoint3d SplinePoint(int degree, const std::vector<double>& knots, const std::vector<RyGePoint3d>& points,
                        double t)
{
    // Repeated knots make both the numerator's term and the denominator vanish; the definition
    // counts such a term as zero, where plain division would give a value that is no number.
    const auto ratio = [](double a, double b) { return b == 0.0 ? 0.0 : a / b; };
    std::vector<double> basis;
    // The intervals are open at their upper end, so at the last knot all functions are zero.
    // Parameters passed in must therefore stay below the end of the curve.
    for (std::size_t i = 0; i + 1 < knots.size(); ++i)
        basis.push_back(t >= knots[i] && t < knots[i + 1] ? 1.0 : 0.0);
    for (int p = 1; p <= degree; ++p) {
        // Going upwards lets the pass work in place: basis[i + 1] still has the lower degree when
        // basis[i] is replaced. Each pass leaves one valid entry less, so 8 knots start with 7
        // entries and end with 5 at degree 2, one for each of 5 points.
        for (std::size_t i = 0; i + p + 1 < knots.size(); ++i)
            basis[i] = ratio(t - knots[i], knots[i + p] - knots[i]) * basis[i] +
                       ratio(knots[i + p + 1] - t, knots[i + p + 1] - knots[i + 1]) * basis[i + 1];
    }
    RyGeVector3d sum;
    // Entries of basis behind the last point are leftovers of lower degrees and must not be added.
    for (std::size_t i = 0; i < points.size(); ++i)
        sum += basis[i] * points[i].asVector();
    return RyGeOrigin3d + sum;
}

/// From the X axis counterclockwise.
RyGeImpNurbCurve3d UnitCircle()
{
    // This is the cosine of 45 degrees, the weight that turns a quadratic over a right angle into
    // a circular arc. Halfway through the first quarter, x is (0.25 + 0.5 w) / (0.5 + 0.5 w) =
    // 0.7071. Each quarter takes one unit of the parameter, so the whole circle runs from 0 to 4.
    const double w = std::sqrt(0.5);
    return {2, RyGeKnotVector({0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}),
            std::vector<RyGePoint3d>{{1, 0, 0},
                                     {1, 1, 0},
                                     {0, 1, 0},
                                     {-1, 1, 0},
                                     {-1, 0, 0},
                                     {-1, -1, 0},
                                     {0, -1, 0},
                                     {1, -1, 0},
                                     {1, 0, 0}},
            std::vector<double>{1, w, 1, w, 1, w, 1, w, 1}};
}

RyGeImpNurbCurve3d PeriodicCurve()
{
    // One knot more than there are points is the periodic form; a clamped quadratic with four
    // points would need seven knots. The parameter repeats after 5, and the last interval, from 3
    // to 5, is twice as long as the others.
    return {2, RyGeKnotVector({0, 1, 2, 3, 5}),
            std::vector<RyGePoint3d>{{2, 0, 0}, {0, 2, 1}, {-2, 0, 0}, {0, -2, 1}}};
}

// Every point and weight is drawn from the one engine, so another draw in the middle of a test
// changes all curves that follow it.
struct RandomCurves {
    std::mt19937 engine{3};
    std::uniform_real_distribution<double> coordinate{-1.0, 1.0};

    // Elements in braces are evaluated from left to right, so the coordinates are drawn in a fixed
    // order. As arguments in parentheses they would not be.
    RyGePoint3d point() { return {coordinate(engine), coordinate(engine), coordinate(engine)}; }
    /// With inner knots that repeat, up to a corner.
    RyGeImpNurbCurve3d curve(int degree, bool isRational)
    {
        // For degree 3 the knots become -1 four times, 0, 0.5 twice, 1.25, 2 three times and 3
        // four times: 15 knots, hence 11 points. Tests rely on the range from -1 to 3 and on these
        // inner knots.
        RyGeKnotVector knots(std::vector<double>(degree + 1, -1.0));
        knots.append(std::vector<double>{0, 1.25});
        // Index degree + 2 is that of 1.25, behind the first knots and 0, so 0.5 goes in front of
        // it and the knots keep ascending.
        knots.insertAt(degree + 2, 0.5, std::min(degree, 2));
        // As many equal knots as the degree allow a corner at 2, which happens for the degrees 1
        // to 3. Higher degrees stay smooth there.
        knots.append(std::vector<double>(std::min(degree, 3), 2.0));
        knots.append(std::vector<double>(degree + 1, 3.0));
        std::vector<RyGePoint3d> points;
        std::vector<double> weights;
        for (int i = 0; i < knots.length() - degree - 1; ++i) {
            points.push_back(point());
            // Weights lie between 0.5 and 2.5. Being positive, they keep the denominator of the
            // curve away from zero.
            if (isRational) weights.push_back(1.5 + coordinate(engine));
        }
        return {degree, knots, points, weights};
    }
};

// Samples 101 parameters, both ends included. Where the curves may differ at an end, as at a jump,
// the range passed in has to stop short of it.
double LargestGap(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, double from, double to)
{
    double largest = 0.0;
    for (int i = 0; i <= 100; ++i) {
        // std::lerp returns exactly the upper end for i = 100, so rounding cannot push the last
        // sample past the range.
        const double t = std::lerp(from, to, i / 100.0);
        const double gap = a.evalPoint(t).distanceTo(b.evalPoint(t));
        largest = gap <= largest ? largest : gap;
    }
    return largest;
}

TEST(NurbCurves, EvaluatesABezierCurve)
{
    const RyGeImpNurbCurve3d curve = Bezier(bend);
    EXPECT_TRUE(curve.evalPoint(0.5).isEqualTo({2, 1.875, 0}));
    EXPECT_EQ(curve.evalPoint(1.0), bend.back());
    // The parameters -0.5 and 1.5 lie outside the range, where the curve has to go on as the same
    // polynomial.
    for (const double t : {-0.5, 0.0, 0.3, 0.9, 1.5})
        EXPECT_TRUE(curve.evalPoint(t).isEqualTo(BezierPoint(bend, t))) << t;

    // The record counts the point itself among the known values, so two derivatives make three. At
    // 0 the first derivative is 3 (P1 - P0) = (3, 6, 0) and the second is 6 (P2 - 2 P1 + P0) = (6,
    // -6, 0).
    RyGeCurveEvalRecord at;
    at.moveTo(0.0);
    curve.evaluate(2, at);
    EXPECT_EQ(at.known, 3);
    EXPECT_EQ(at.derivatives[0], (RyGeVector3d{3, 6, 0}));
    EXPECT_EQ(at.derivatives[1], (RyGeVector3d{6, -6, 0}));

    std::array<RyGeVector3d, 5> derivs;
    // Filled with ones so that the zeros expected below have to be written by the call. A cubic
    // has no fourth or fifth derivative, and its third is 6 (P3 - 3 P2 + 3 P1 - P0) = (-12, -18,
    // 0).
    derivs.fill({1, 1, 1});
    curve.evalPointAndDerivs(0.5, derivs);
    EXPECT_TRUE(derivs[2].isEqualTo({-12, -18, 0}));
    EXPECT_EQ(derivs[3], RyGeZeroVector3d);
    EXPECT_EQ(derivs[4], RyGeZeroVector3d);

    double curvature;
    ASSERT_TRUE(RyGeImpPointOnCurve3d(curve, 0.5).curvature(curvature));
    // The expected value is the usual formula, the length of the cross product of the first two
    // derivatives over the cube of the speed.
    EXPECT_NEAR(curvature, derivs[0].crossProduct(derivs[1]).length() / std::pow(derivs[0].length(), 3),
                1e-12);
}

// Compares each derivative with the central difference of the one below it, starting from the
// points. That covers polynomial and rational curves, since even degrees get weights.
TEST(NurbCurves, DerivativesAreThoseOfThePoints)
{
    RandomCurves random;
    for (int degree = 1; degree <= 9; ++degree) {
        const RyGeImpNurbCurve3d curve = random.curve(degree, degree % 2 == 0);
        // All of these are at least 0.1 away from a knot, so t - h and t + h lie on the same
        // polynomial. Across a knot the higher derivatives may jump and the differences would mean
        // nothing.
        for (const double t : {-0.6, 0.2, 0.7, 1.6, 2.9}) {
            constexpr double h = 1e-4;
            std::array<RyGeVector3d, 3> before, at, behind;
            const RyGePoint3d from = curve.evalPointAndDerivs(t - h, before);
            const RyGePoint3d to = curve.evalPointAndDerivs(t + h, behind);
            curve.evalPointAndDerivs(t, at);
            // Makes the bounds relative to the size of the derivatives, which grow with the
            // degree. The bounds also widen with the order, since every further derivative is
            // larger and less exact.
            const double scale = 1.0 + at[0].length() + at[1].length() + at[2].length();
            EXPECT_LT((0.5 / h * (to - from) - at[0]).length(), 1e-5 * scale);
            EXPECT_LT((0.5 / h * (behind[0] - before[0]) - at[1]).length(), 1e-4 * scale);
            EXPECT_LT((0.5 / h * (behind[1] - before[1]) - at[2]).length(), 1e-3 * scale);
        }
    }
}

TEST(NurbCurves, FormsOfTheData)
{
    EXPECT_TRUE(RyGeImpNurbCurve3d().evalPoint(0.25).isEqualTo({0.25, 0, 0}));

    const std::vector<double> weights = {1, 2, 2, 1};
    RyGeImpNurbCurve3d rational = Bezier(bend, weights);
    // The control point comes back as it was given, not multiplied by its weight of 2.
    EXPECT_EQ(rational.controlPointAt(1), bend[1]);
    EXPECT_TRUE(rational.isRational());
    // Three weights for four points do not match, and the curve is then built without weights
    // instead of being refused.
    EXPECT_FALSE(Bezier(bend, {1, 2, 2}).isRational());
    rational.setControlPointAt(1, {5, 5, 5});
    EXPECT_EQ(rational.controlPointAt(1), (RyGePoint3d{5, 5, 5}));

    // Ends that don't repeat: the curve is the sum of its B-splines as far as they add up to one.
    const std::vector<RyGePoint3d> points = {{0, 0, 0}, {1, 2, 1}, {3, 3, -1}, {4, 0, 2}, {6, 1, 0}};
    // Eight knots for five points of degree 2, so the curve runs from knots[2] to knots[5]; for
    // the first vector that is from 2 to 5. The others repeat a knot inside or at an end of that
    // range.
    const std::vector<double> knotVectors[] = {{0, 1, 2, 3, 4, 5, 6, 7},
                                               {0, 1, 2, 2, 4, 5, 6, 7},
                                               {0, 1, 2, 3, 5, 5, 6, 7},
                                               {0, 1, 1, 3, 4, 5, 5, 5}};
    for (const std::vector<double>& knots : knotVectors) {
        const RyGeImpNurbCurve3d curve(2, RyGeKnotVector(knots), points);
        // The constructor has brought the ends to full multiplicity, yet the range and the shape
        // must remain those of the knots that were passed in.
        EXPECT_TRUE(curve.knots().isClamped(2));
        EXPECT_EQ(curve.startParam(), knots[2]);
        EXPECT_EQ(curve.endParam(), knots[5]);
        // Stops before the end because SplinePoint is zero there. Steps of 0.125 are exact in
        // binary, so t meets the whole knots without drift.
        for (double t = knots[2]; t < knots[5]; t += 0.125)
            EXPECT_TRUE(curve.evalPoint(t).isEqualTo(SplinePoint(2, knots, points, t))) << t;
    }
}

// Data that do not fit leave a new curve empty, and an existing one as it was. An empty curve
// still has to answer every question asked here.
TEST(NurbCurves, RefusesDataThatDoNotMatch)
{
    // The last field is the number of points taken from the common list, so that it can be set
    // against the number of knots.
    struct Case {
        const char* what;
        int degree;
        std::vector<double> knots;
        std::size_t points;
    };
    // Four points of degree 3 need 8 knots when clamped and 5 when periodic, so 6 fit neither
    // form. The last case has the count of the periodic form, but two intervals are too few for
    // degree 3.
    const Case cases[] = {
        {"too few knots", 3, {0, 0, 0, 0, 1, 1}, 4},
        {"negative degree", -1, {0, 1}, 2},
        {"nothing", 1, {}, 0},
        {"knots descend", 1, {0, 0, 2, 1, 1}, 3},
        {"a knot is no number", 1, {0, 0, undefined, 1, 1}, 3},
        {"a knot is infinite", 1, {0, 0, 1, infinity}, 2},
        {"no range", 1, {1, 1, 1, 1}, 2},
        {"period shorter than the degree", 3, {0, 1, 2}, 2},
    };
    const std::vector<RyGePoint3d> points = {{1, 1, 1}, {2, 1, 1}, {3, 1, 1}, {4, 1, 1}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::span<const RyGePoint3d> some = std::span(points).first(c.points);
        const RyGeImpNurbCurve3d empty(c.degree, RyGeKnotVector(c.knots), some);
        EXPECT_EQ(empty.controlPointCount(), 0);
        EXPECT_EQ(empty.evalPoint(0.5), RyGeOrigin3d);
        EXPECT_TRUE(empty.isDegenerate());
        EXPECT_EQ(empty.getClosestPointToPoint({1, 2, 3}).point, RyGeOrigin3d);
        EXPECT_EQ(RyGeCurveLength(empty), 0.0);
        EXPECT_EQ(empty.splitAtParam(0.0).first, nullptr);
        // There is no result to compare; the call just has to return for a curve without points.
        empty.boundBlock(false);

        RyGeImpNurbCurve3d curve = Bezier(bend);
        // A refused set must not leave a half-changed curve behind, which the comparison with a
        // fresh one shows.
        EXPECT_FALSE(curve.set(c.degree, RyGeKnotVector(c.knots), some));
        EXPECT_TRUE(curve.isEqualTo(Bezier(bend)));
    }
}

TEST(NurbCurves, ACircleIsExact)
{
    // The second place, 100 away from the origin, brings more rounding into the coordinates. The
    // allowance for the radius grows with it by 1e-15 times the distance, here 1e-13.
    const RyGeVector3d moves[] = {{0, 0, 0}, {100, 0, 0}};
    for (const RyGeVector3d& move : moves) {
        RyGeImpNurbCurve3d circle = UnitCircle();
        circle.translateBy(move);
        const RyGePoint3d centre = RyGeOrigin3d + move;
        const RyGeImpBoundBlock3d box = circle.boundBlock(false), oriented = circle.boundBlock(true);
        for (int i = 0; i <= 1000; ++i) {
            const RyGePoint3d p = circle.evalPoint(0.004 * i);
            EXPECT_NEAR(p.distanceTo(centre), 1.0, 1e-12 + 1e-15 * move.length());
            // No tolerance at all for the box along the axes: it must hold even the rounded
            // points. The oriented one is allowed 1e-8.
            EXPECT_TRUE(RyGeBoundBlockContainsPoint(box, p, 0.0));
            EXPECT_TRUE(RyGeBoundBlockContainsPoint(oriented, p, 1e-8));
        }
        EXPECT_NEAR(RyGeCurveLength(circle), 2 * pi, 1e-8);
        EXPECT_TRUE(circle.closestPointToPoint(centre + RyGeVector3d{3, 4, 0})
                        .isEqualTo(centre + RyGeVector3d{0.6, 0.8, 0}));
        // All points of the circle are equally near to the centre, so the test asks for the
        // distance and leaves open which point is found.
        EXPECT_NEAR(circle.distanceToPoint(centre), 1.0, 1e-12);
        RyGeImpPlanarEnt plane;
        EXPECT_TRUE(circle.isPlanar(plane));
        EXPECT_TRUE(circle.isClosed());
        // The double knots at 1, 2 and 3 would allow corners at degree 2, but the arcs meet
        // smoothly and so these are no breaks.
        EXPECT_TRUE(circle.getBreakParams().empty());

        double area, highest;
        // From 0 to 2 the curve is half a circle and its chord a diameter, which enclose pi / 2.
        // The sign is left open. The next call asks for 5, past the end at 4, and has to fail.
        ASSERT_TRUE(circle.chordArea(0, 2, area));
        EXPECT_NEAR(std::abs(area), pi / 2, 1e-9);
        EXPECT_FALSE(circle.chordArea(0, 5, area));
        ASSERT_TRUE(circle.extremeParamAlong({3, 4, 0}, highest));
        EXPECT_TRUE(circle.evalPoint(highest).isEqualTo(centre + RyGeVector3d{0.6, 0.8, 0}, {1e-8}));
    }
}

TEST(NurbCurves, BoundBlockHoldsEveryWave)
{
    // The loop below adds a 0 and a 62 of its own, which completes four equal knots at either end.
    // That gives 69 knots for 65 points of degree 3.
    std::vector<double> knots = {0, 0, 0};
    std::vector<RyGePoint3d> points;
    for (int i = 0; i <= 64; ++i)
        points.push_back({i / 8.0, std::sin(i * pi / 4), 0});
    for (int i = 0; i <= 62; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), {62, 62, 62});
    const RyGeImpNurbCurve3d wave(3, RyGeKnotVector(knots), points);
    for (const bool oriented : {false, true}) {
        const RyGeImpBoundBlock3d block = wave.boundBlock(oriented);
        for (int i = 0; i <= 10000; ++i)
            ASSERT_TRUE(RyGeBoundBlockContainsPoint(block, wave.evalPoint(0.0062 * i), 1e-12)) << i;
        RyGePoint3d min, max;
        RyGeBoundBlockGetMinMax(block, min, max);
        // The control points lie between -1 and 1, so a height below 3 shows that the block is
        // close to the curve and not just large enough to hold it.
        EXPECT_LT(max.y - min.y, 3.0);
    }
}

TEST(NurbCurves, LengthAndBack)
{
    const RyGeImpNurbCurve3d segment(1, RyGeKnotVector({0, 0, 1, 1}),
                                     std::vector<RyGePoint3d>{{0, 0, 0}, {3, 4, 0}});
    EXPECT_NEAR(segment.length(0, 1), 5.0, 1e-12);
    // Going backwards gives a negative length, while infinite limits are cut to the range of the
    // curve and a limit that is no number gives 0.
    EXPECT_NEAR(segment.length(1, 0), -5.0, 1e-12);
    EXPECT_NEAR(segment.length(-infinity, infinity), 5.0, 1e-12);
    EXPECT_EQ(segment.length(undefined, 1), 0.0);
    EXPECT_EQ(segment.paramAtLength(0, 5, true), 1.0);
    // The segment is only 5 long. A length of 6 cannot be reached, and the answer is 0, not the
    // end of the curve.
    EXPECT_EQ(segment.paramAtLength(0, 6, true), 0.0);

    // A point with little weight is passed at great speed.
    for (const double weight : {1e-2, 1e-4}) {
        // The speed at the start is 3 times the ratio of the first two weights times the distance
        // of their points. With 1e-4 that is 3e4 times 2.24, about 67000, although the control
        // points are only a few units apart.
        const RyGeImpNurbCurve3d steep = Bezier(bend, {weight, 1, 1, weight});
        double sum = 0.0;
        RyGePoint3d last = steep.evalPoint(0.0);
        constexpr int steps = 200000;
        for (int i = 1; i <= steps; ++i) {
            // The two substitutions crowd the samples at both ends, where the curve is fast. x
            // runs from -1 to 1 and the parameter from 0.5 - 0.5 to 0.5 + 0.5, both with vanishing
            // slope at the ends. Even steps would make chords there too long for the bound of
            // 1e-7.
            const double x = -std::cos(pi * i / steps);
            const RyGePoint3d next = steep.evalPoint(0.5 + 0.25 * x * (3 - x * x));
            sum += last.distanceTo(next);
            last = next;
        }
        EXPECT_NEAR(steep.length(0, 1), sum, 1e-7) << weight;
    }

    const RyGeImpNurbCurve3d periodic = PeriodicCurve();
    const double turn = periodic.length(0, 5);
    // Past the period the curve starts again, so the stretch from 5 to 6 is that from 0 to 1. From
    // -1 to 13 it is 14 units, three turns less the missing piece from 13 to 14, which is that
    // from 3 to 4.
    EXPECT_NEAR(periodic.length(4, 6), periodic.length(4, 5) + periodic.length(0, 1), 1e-9);
    EXPECT_NEAR(periodic.length(-1, 13), 3 * turn - periodic.length(3, 4), 1e-8);
    // The length leads to 6, and the answer is brought back into the period as 1.
    const double param = periodic.paramAtLength(4, periodic.length(4, 6), true);
    EXPECT_NEAR(param, 1.0, 1e-8);
}

TEST(NurbCurves, ChordsOfSamplesStayWithinTheTolerance)
{
    constexpr double tolerance = 1e-3;
    const RyGeImpNurbCurve3d circle = UnitCircle();
    // Sampled from the greater parameter to the smaller one, so the parameters have to descend and
    // the given limits have to be met exactly.
    const std::vector<CurveSample> samples = circle.sampleByChordTolerance(3.7, 0.2, tolerance);
    EXPECT_EQ(samples.front().point, circle.evalPoint(3.7));
    EXPECT_EQ(samples.back().point, circle.evalPoint(0.2));
    // A chord over the angle a strays by 1 - cos(a / 2) from the unit circle, so 1e-3 allows about
    // 0.089 radians. The three and a half quarters here need about 62 chords; 130 leaves room for
    // about twice as many.
    EXPECT_LT(samples.size(), 130u);
    for (std::size_t i = 1; i < samples.size(); ++i) {
        // The middle of a chord is its point nearest to the centre, so its distance from the
        // origin shows the largest error of that chord.
        const RyGeVector3d middle = 0.5 * (samples[i].point.asVector() + samples[i - 1].point.asVector());
        EXPECT_GT(middle.length(), 1.0 - tolerance);
        EXPECT_LT(samples[i].parameter, samples[i - 1].parameter);
    }
    // Here the parameter is not brought back into the period: the samples go on to 6, so that they
    // stay in order across the seam at 5.
    EXPECT_EQ(PeriodicCurve().sampleByChordTolerance(4, 6, tolerance).back().parameter, 6.0);
}

TEST(NurbCurves, ClosestPointsBeatAllSamples)
{
    RandomCurves random;
    for (int degree = 1; degree <= 5; ++degree) {
        const RyGeImpNurbCurve3d curve = random.curve(degree, degree % 2 == 1);
        constexpr int steps = 4000;
        std::vector<RyGePoint3d> samples;
        for (int i = 0; i <= steps; ++i)
            samples.push_back(curve.evalPoint(std::lerp(-1.0, 3.0, double(i) / steps)));
        for (int i = 0; i < 40; ++i) {
            const RyGePoint3d point = random.point();
            double smallest = infinity;
            for (const RyGePoint3d& sample : samples)
                smallest = std::min(smallest, sample.distanceTo(point));
            // The result may not be farther away than any of the 4001 samples, apart from
            // rounding. Its point must also be exactly the one the curve gives for its parameter.
            const CurvePoint closest = curve.getClosestPointToPoint(point);
            EXPECT_LE(closest.point.distanceTo(point), smallest + 1e-10);
            EXPECT_EQ(closest.point, curve.evalPoint(closest.parameter));

            double param;
            // The index goes up to 3907 and stays within the samples. The points are picked at
            // many places, so some lie near the inner knots.
            const RyGePoint3d on = samples[100 * i + 7];
            ASSERT_TRUE(curve.isOnWithParam(on, param));
            EXPECT_TRUE(curve.evalPoint(param).isEqualTo(on));
            EXPECT_FALSE(curve.isOn(on + RyGeVector3d{0, 0, 1e-6}) && degree > 1);
        }
    }

    // Coordinates of a map are rounded more than the tolerance.
    RyGeImpNurbCurve3d onMap = random.curve(3, true);
    // Around 5e6 neighbouring doubles are about 9.3e-10 apart, so a point calculated from the
    // curve may miss it by that much and still has to count as lying on it.
    onMap.translateBy({5e5, 5e6, 100});
    for (double t = -1.0; t <= 3.0; t += 0.01)
        EXPECT_TRUE(onMap.isOn(onMap.evalPoint(t))) << t;

    RyGeImpNurbCurve3d part = Bezier(bend);
    // The interval limits the closest point, which stops at 0.5, but not paramOf, which finds the
    // end of the whole curve at 1.
    part.setInterval({0.25, 0.5});
    EXPECT_EQ(part.getClosestPointToPoint({4, 0, 0}).parameter, 0.5);
    EXPECT_NEAR(part.paramOf({4, 0, 0}), 1.0, 1e-9);
}

TEST(NurbCurves, ExtremesFeetAndClosestPairsOnManyPolynomials)
{
    // A wave along the X axis, with a crest at every other polynomial.
    constexpr int waves = 60;
    std::vector<double> knots(3, 0.0);
    std::vector<RyGePoint3d> points = {{0, 0, 0}};
    for (int i = 0; i < 2 * waves; ++i) {
        // Zero is in the list three times already, so only the knots 1 to 119 are added: with the
        // ends 125 knots for 122 points of degree 2.
        if (i > 0) knots.push_back(i);
        // With x halfway between neighbouring knots, x equals the parameter all along the curve.
        // The crests grow by 0.01 for each i, so the highest is the last, near 118.5, where y is
        // 0.75 * 2.18 - 0.25 = 1.385.
        points.push_back({i + 0.5, i % 2 == 0 ? 1.0 + 0.01 * i : -1.0, 0});
    }
    points.push_back({2.0 * waves, 0, 0});
    knots.insert(knots.end(), 3, 2.0 * waves);
    const RyGeImpNurbCurve3d wave(2, RyGeKnotVector(knots), points);

    double highest, foot = 31.4;
    ASSERT_TRUE(wave.extremeParamAlong({0, 1, 0}, highest));
    double highestSample = 0.0;
    for (int i = 0; i <= 100000; ++i)
        highestSample = std::max(highestSample, wave.evalPoint(2e-5 * waves * i).y);
    EXPECT_NEAR(wave.evalPoint(highest).y, highestSample, 1e-7);

    // foot goes in as 31.4 and comes back as the parameter found. The wave has many feet, and the
    // one wanted is the one close to the value passed in.
    ASSERT_TRUE(wave.getPerpendicularFoot({31, 2, 0}, foot));
    RyGeVector3d velocity;
    const RyGePoint3d onWave = wave.evalPointAndDerivs(foot, {&velocity, 1});
    EXPECT_NEAR((RyGePoint3d{31, 2, 0} - onWave).dotProduct(velocity), 0.0, 1e-9);
    EXPECT_NEAR(foot, 31.4, 1.0);

    // A line at the height 2 above the wave and in the same plane, so its distance is 2 less the
    // highest crest.
    const RyGeImpLinearEnt3d above({0, 2, 0}, {1, 0, 0}, false, false);
    EXPECT_NEAR(wave.distanceToCurve(above), 2.0 - highestSample, 1e-7);
    RyGeImpNurbCurve3d other = wave;
    // The slight turn and the offset along Z make the gap to the copy vary from crest to crest, so
    // one pair has to be found among many that are nearly as close.
    other.rotateBy(0.01, {0, 0, 1}, {});
    other.translateBy({0.3, 2, 0.5});
    const CurvePointPair pair = wave.getClosestPointsToCurve(other);
    double smallest = infinity;
    for (int i = 0; i <= 4000; ++i)
        smallest = std::min(smallest, wave.distanceToPoint(other.evalPoint(5e-4 * waves * i)));
    EXPECT_LE(pair.distance(), smallest + 1e-9);
    EXPECT_EQ(pair.onOther.point, other.evalPoint(pair.onOther.parameter));
    // The parameter highest can serve as x of the centre because the two are equal on this wave.
    // The wave stays outside the circle, so the distance is that to the centre less the radius of
    // 1.
    const RyGeCircularArc3d arc({highest, 4, 0}, {0, 0, 1}, {1, 0, 0}, 1.0, 0.0, 2 * pi);
    EXPECT_NEAR(arc.distanceToCurve(wave), wave.distanceToPoint(arc.centre()) - 1.0, 1e-9);
}

TEST(NurbCurves, OtherKnotsKeepTheShape)
{
    RandomCurves random;
    for (int degree = 1; degree <= 4; ++degree) {
        const RyGeImpNurbCurve3d curve = random.curve(degree, degree % 2 == 0);
        RyGeImpNurbCurve3d refined = curve;
        refined.insertKnot(0.25);
        // Asks for more knots than can be: the multiplicity stops at the degree plus one. At -1 it
        // is already there, and 7 and a value that is no number have no place on the curve, so
        // these calls add nothing.
        refined.insertKnot(1.0, 9);
        refined.insertKnot(0.5 + 5e-10, 1);
        refined.insertKnot(-1.0, 2);
        refined.insertKnot(7.0);
        refined.insertKnot(undefined);
        EXPECT_EQ(refined.knots().multiplicityOf(1.0), degree + 1);
        EXPECT_EQ(refined.knots().multiplicityOf(-1.0), degree + 1);
        EXPECT_LT(LargestGap(curve, refined, -1, 3), 1e-12);

        // The values 5e-10 beside the knot at 0.5 would leave pieces with a tiny first or last
        // interval. The bounds here are therefore wider than those for inserted knots.
        for (const double t : {0.4, 0.5, 0.5 + 5e-10, 0.5 - 5e-10, 2.0, 2.9}) {
            SCOPED_TRACE(t);
            const auto [first, second] = curve.splitAtParam(t);
            ASSERT_TRUE(first && second);
            EXPECT_LT(LargestGap(curve, *first, -1, t), 1e-6);
            EXPECT_LT(LargestGap(curve, *second, t, 3), 1e-6);
            EXPECT_TRUE(first->evalPoint(t).isEqualTo(second->evalPoint(t), {1e-7}));
        }
        RyGeImpNurbCurve3d trimmed = curve;
        trimmed.trimKnots(0.1, 2.5);
        EXPECT_EQ(trimmed.knotRange().lower, 0.1);
        EXPECT_EQ(trimmed.knotRange().upper, 2.5);
        EXPECT_LT(LargestGap(curve, trimmed, 0.1, 2.5), 1e-12);
        // A range that descends or has an end that is no number must leave the trimmed curve as it
        // is.
        trimmed.trimKnots(2.0, 1.0);
        trimmed.trimKnots(undefined, 1.0);
        EXPECT_EQ(trimmed.knotRange().upper, 2.5);
    }

    // Where nothing has to change nothing is rounded.
    RyGeImpNurbCurve3d cubic(
        3, RyGeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}),
        std::vector<RyGePoint3d>{{0.1, 0, 0}, {1, 2, 0}, {3, 3, 0}, {4, 0, 0}, {5, 0.7, 0}});
    // The first half has the knots 0 four times, 1 and 1.5 four times, hence 5 points. The second
    // has 1.5 and 2 four times each, hence 4.
    const auto [first, second] = cubic.splitAtParam(1.5);
    EXPECT_EQ(static_cast<RyGeImpNurbCurve3d&>(*first).controlPointCount(), 5);
    EXPECT_EQ(static_cast<RyGeImpNurbCurve3d&>(*second).controlPointCount(), 4);
    EXPECT_EQ(first->evalPoint(0.0), cubic.controlPointAt(0));
    EXPECT_EQ(second->evalPoint(2.0), cubic.controlPointAt(4));
    // A cut at the start would leave a piece without length, so there are no halves, just as for
    // an infinite parameter.
    EXPECT_EQ(cubic.splitAtParam(0.0).first, nullptr);
    EXPECT_EQ(cubic.splitAtParam(infinity).first, nullptr);
    cubic.insertKnot(0.5);
    // A knot between 0 and 1 blends the points 1 to 3 and moves the old point 3 to index 4. Its
    // coordinates are copied, so the comparison is exact.
    EXPECT_EQ(cubic.controlPointAt(4), (RyGePoint3d{4, 0, 0}));
}

TEST(NurbCurves, AHigherDegreeKeepsTheShape)
{
    RyGeImpNurbCurve3d cubic(3, RyGeKnotVector({0, 0, 0, 0, 1, 2, 2, 2, 2}),
                             std::vector<RyGePoint3d>{{0, 0, 0}, {1, 2, 0}, {3, 3, 1}, {4, 0, 0}, {6, 1, 0}});
    cubic.elevateDegree(1);
    // Each distinct knot gets one more copy, so the curve stays as smooth at 1 as the cubic was.
    // The 12 knots at degree 4 belong to 12 - 5 = 7 points.
    EXPECT_EQ(std::vector<double>(cubic.knots().begin(), cubic.knots().end()),
              (std::vector<double>{0, 0, 0, 0, 0, 1, 1, 2, 2, 2, 2, 2}));
    EXPECT_EQ(cubic.controlPointCount(), 7);
    EXPECT_EQ(cubic.endPoint(), (RyGePoint3d{6, 1, 0}));

    RandomCurves random;
    for (int degree = 1; degree <= 5; ++degree) {
        for (const bool isRational : {false, true}) {
            SCOPED_TRACE(degree);
            const RyGeImpNurbCurve3d curve = random.curve(degree, isRational);
            RyGeImpNurbCurve3d raised = curve;
            raised.elevateDegree(3);
            EXPECT_EQ(raised.degree(), degree + 3);
            EXPECT_LT(LargestGap(curve, raised, -1, 3), 1e-12);
        }
    }
    // The periodic form has to survive this too: its shape is compared over the whole period.
    RyGeImpNurbCurve3d loop = PeriodicCurve();
    loop.elevateDegree(1);
    EXPECT_LT(LargestGap(PeriodicCurve(), loop, 0, 5), 1e-12);
}

TEST(NurbCurves, RemovesOnlyKnotsThatTheShapeDoesNotNeed)
{
    RandomCurves random;
    const RyGeImpNurbCurve3d curve = random.curve(3, true);
    RyGeImpNurbCurve3d other = curve;
    other.insertKnot(0.75, 2);
    // Two knots were added and three are removed. The third call finds none left at 0.75 and must
    // do nothing.
    for (int i = 0; i < 3; ++i)
        other.removeKnot(0.75);
    EXPECT_TRUE(other.isEqualTo(curve, {1e-9, 1e-9}));
    // The first four belong to the curve and cannot go without changing it; the last two are not
    // among its knots. All of them have to be ignored.
    for (const double needed : {-1.0, 0.0, 0.5, 3.0, 7.0, undefined})
        other.removeKnot(needed);
    EXPECT_EQ(other.knots().length(), curve.knots().length());

    // Of six equal knots, four are enough for a cubic that jumps.
    std::vector<RyGePoint3d> points = bend;
    // Between six equal knots two points have no influence at degree 3. These are the two at (9,
    // 9, 9), so the curve never shows them and they can go together with two of the knots.
    points.insert(points.end(), {{9, 9, 9}, {9, 9, 9}, {5, 0, 0}, {6, 1, 0}, {7, 1, 0}, {8, 0, 0}});
    RyGeImpNurbCurve3d jump(3, RyGeKnotVector({0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2}), points);
    jump.removeKnot(1.0);
    EXPECT_EQ(jump.knots().multiplicityOf(1.0), 4);
    // The comparison ends at 0.999 because at 1 the curve already takes its point from the second
    // piece, (5, 0, 0), which the next line checks.
    EXPECT_LT(LargestGap(jump, Bezier(bend), 0.0, 0.999), 1e-12);
    EXPECT_EQ(jump.evalPoint(1.0), (RyGePoint3d{5, 0, 0}));
}

TEST(NurbCurves, JoinsTwoCurves)
{
    // Starts at (4, 0, 0), where bend ends, so two cubics can share that point: 4 + 4 - 1 = 7.
    // With a jump both points stay and there are 8.
    const std::vector<RyGePoint3d> behind = {{4, 0, 0}, {5, -3, 0}, {7, 0, 2}, {8, 1, 0}};
    struct Case {
        const char* what;
        RyGeImpNurbCurve3d first, second;
        int degree, pointCount;
    };
    // A curve of lower degree is raised to the degree of the other, so the result always has
    // degree 3. With weights in both, 3 meets 2 at the joint, and one curve's weights have to be
    // scaled before the point can be shared.
    const Case cases[] = {
        {"two cubics", Bezier(bend), Bezier(behind), 3, 7},
        {"a jump", Bezier(bend), Bezier({{5, 0, 0}, {6, 0, 1}, {7, 0, 0}, {8, 0, 0}}), 3, 8},
        {"a quadratic first", Bezier({{0, 0, 0}, {1, 1, 0}, {4, 0, 0}}), Bezier(behind), 3, 7},
        {"a line behind", Bezier(bend), Bezier({{4, 0, 0}, {5, 5, 5}}), 3, 7},
        {"weights behind", Bezier(bend), Bezier(behind, {2, 1, 3, 1}), 3, 7},
        {"weights in front", Bezier(bend, {1, 2, 1, 3}), Bezier(behind), 3, 7},
        {"weights in both", Bezier(bend, {1, 2, 1, 3}), Bezier(behind, {2, 1, 3, 1}), 3, 7},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        RyGeImpNurbCurve3d joined = c.first;
        ASSERT_TRUE(joined.joinNurbs(c.second));
        EXPECT_EQ(joined.degree(), c.degree);
        EXPECT_EQ(joined.controlPointCount(), c.pointCount);
        EXPECT_TRUE(RyGeIntervalEquals(joined.getInterval(), {0.0, 2.0}));
        EXPECT_LT(LargestGap(c.first, joined, 0.0, 0.999), 1e-12);
        // The second curve starts where the first one ends, at 1. For t = 0 this also checks that
        // at a jump the joint belongs to the second curve.
        for (const double t : {0.0, 0.2, 0.7, 1.0})
            EXPECT_TRUE(joined.evalPoint(1.0 + t).isEqualTo(c.second.evalPoint(t))) << t;
    }

    RyGeImpNurbCurve3d part = Bezier(bend);
    part.setInterval({0.25, 0.5});
    RyGeImpNurbCurve3d twice = part;
    // The argument is the very curve that is changed, so joining must not read from it what it has
    // already overwritten. The second piece adds its 0.25 to the end at 0.5, hence 0.75.
    ASSERT_TRUE(twice.joinNurbs(twice));
    EXPECT_TRUE(twice.startPoint().isEqualTo(part.startPoint()));
    EXPECT_TRUE(twice.endPoint().isEqualTo(part.endPoint()));
    EXPECT_NEAR(twice.endParam(), 0.75, 1e-15);
    // A periodic curve has no end to join at, so joinNurbs refuses it. joinWith still gives a
    // result, then a composite curve in place of a single NURBS curve.
    EXPECT_FALSE(part.joinNurbs(PeriodicCurve()));

    EXPECT_EQ(Bezier(bend).joinWith(Bezier(behind))->type(false), EntityKind::nurbCurve);
    EXPECT_EQ(Bezier(bend).joinWith(PeriodicCurve())->type(false), EntityKind::compositeCurve);
}

TEST(NurbCurves, PointsLieOnTheirCurveAtAnySize)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<double> param(0.0, 1.0);
    for (const double offset : {0.0, 5.2e6}) {
        for (const double size : {1e-3, 1.0, 1e3, 1e5}) {
            RyGeImpNurbCurve3d circle = UnitCircle(), cubic = Bezier(bend);
            for (RyGeImpNurbCurve3d* curve : {&circle, &cubic}) {
                // Scaled about the origin first and moved afterwards; in the other order the
                // offset would grow with the size.
                curve->transformBy(RyGeMatrix3d::makeScaling(size, {0, 0, 0}));
                curve->translateBy({offset, 0.1 * offset, 0});
                int denied = 0;
                for (int i = 0; i < 200; ++i)
                    denied += !curve->isOn(curve->evalPoint(curve->endParam() * param(random)));
                EXPECT_EQ(denied, 0) << offset << ", " << size;
            }
        }
    }
}

TEST(NurbCurves, OrientedBoundBlocksHoldTheWholeCurve)
{
    RandomCurves random;
    for (int i = 0; i < 300; ++i) {
        // Seven random points make a curve of degree 6 that turns in all directions, so no axis of
        // the block is given in advance.
        std::vector<RyGePoint3d> points(7);
        std::ranges::generate(points, [&] { return random.point(); });
        const RyGeImpNurbCurve3d curve = Bezier(points);
        const RyGeImpBoundBlock3d block = curve.boundBlock(true);
        int outside = 0;
        for (int k = 0; k <= 100; ++k)
            outside += !block.isOn(curve.evalPoint(0.01 * k));
        EXPECT_EQ(outside, 0) << i;
    }
}

TEST(NurbCurves, FarFromTheOriginRoundingDoesNoHarm)
{
    const RyGeVector3d far = {500000.1, 5200000.3, 300.7};
    // Takes its curve by value, so the curve passed in stays near the origin for comparison.
    const auto moved = [&](RyGeImpNurbCurve3d curve) {
        curve.translateBy(far);
        return curve;
    };
    // The second curve starts one rounding beside the end of the first one.
    std::vector<RyGePoint3d> behind = {moved(Bezier(bend)).endPoint()};
    // The gap is one step of a double, about 5.8e-11 at this place. It must count as no gap: 4
    // points and a quadratic raised to 4 points share one, which makes 7, where a jump would give
    // 8.
    behind[0].x = std::nextafter(behind[0].x, infinity);
    behind.insert(behind.end(), {behind[0] + RyGeVector3d{1, 1, 0}, behind[0] + RyGeVector3d{2, 0, 0}});
    RyGeImpNurbCurve3d joined = moved(Bezier(bend));
    ASSERT_TRUE(joined.joinNurbs(Bezier(behind)));
    EXPECT_EQ(joined.controlPointCount(), 7);

    RandomCurves random;
    for (int i = 0; i < 200; ++i) {
        RyGeImpNurbCurve3d refined = moved(random.curve(1 + i % 5, i % 2 == 0));
        const int knotCount = refined.knots().length();
        // The range ends at 3, so the knots run from 0.15 to about 2.84 and stay clear of both
        // ends.
        const double knot = refined.endParam() * (0.05 + 0.9 * i / 200);
        refined.insertKnot(knot);
        // The inserted knot is not needed by the shape, but the points that show this are rounded
        // at the size of the offset. Too strict a comparison would keep the knot and the count
        // would differ.
        refined.removeKnot(knot);
        EXPECT_EQ(refined.knots().length(), knotCount) << i;
    }

    RyGeImpNurbCurve3d unwrapped = moved(PeriodicCurve());
    unwrapped.insertKnot(0.3);
    // Opening the curve rounds its points as well, and closing it again requires that the ends
    // still count as meeting smoothly.
    EXPECT_TRUE(unwrapped.setPeriodic(false));
    EXPECT_TRUE(unwrapped.setPeriodic(true));

    // A curve of a few millimetres has its length, as exactly as its coordinates are known.
    RyGeImpNurbCurve3d tiny = Bezier(bend);
    tiny.transformBy(RyGeMatrix3d::makeScaling(1e-3, {0, 0, 0}));
    EXPECT_NEAR(moved(tiny).length(0.0, 1.0), tiny.length(0.0, 1.0), 1e-8);
    EXPECT_EQ(moved(tiny).startPoint(), moved(tiny).controlPointAt(0));
    EXPECT_EQ(moved(tiny).endPoint(), moved(tiny).controlPointAt(3));
}

TEST(NurbCurves, ACubicAlongTwoTangents)
{
    struct Case {
        const char* what;
        RyGeVector3d startTangent, endTangent;
        double reach;
    };
    // From the origin to (2, 2, 0).
    const Case cases[] = {
        {"the lines meet within the tangents", {4, 0, 0}, {0, 4, 0}, 0.32},
        {"they meet beyond both", {1, 0, 0}, {0, 0.5, 0}, 1.28},
        {"they meet behind both", {-1, 0, 0}, {0, -1, 0}, 4.0},
        {"only one leads there", {-1, 0, 0}, {0, 1, 0}, 0.64},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const RyGeImpNurbCurve3d curve({0, 0, 0}, c.startTangent, {2, 2, 0}, c.endTangent, 3.0, 5.0);
        EXPECT_TRUE(RyGeIntervalEquals(curve.getInterval(), {3.0, 5.0}));
        EXPECT_TRUE(curve.controlPointAt(1).isEqualTo(RyGeOrigin3d + c.reach * c.startTangent));
        EXPECT_TRUE(curve.controlPointAt(2).isEqualTo(RyGePoint3d{2, 2, 0} - c.reach * c.endTangent));
    }
}

TEST(NurbCurves, DerivativesAsCurves)
{
    // The default curve is a line of degree 1, so its derivative is constant: degree 0 with a
    // single point that holds the direction.
    const RyGeImpNurbCurve3d direction = RyGeImpNurbCurve3d().getDerivativeCurve(1);
    EXPECT_EQ(direction.degree(), 0);
    EXPECT_EQ(direction.controlPointCount(), 1);
    EXPECT_EQ(direction.evalPoint(0.5), (RyGePoint3d{1, 0, 0}));
    EXPECT_EQ(Bezier(bend).getDerivativeCurve(4).degree(), 1);
    // Without points the curve is empty, and so is its derivative.
    EXPECT_EQ(Bezier({}).getDerivativeCurve(1).controlPointCount(), 0);

    RandomCurves random;
    for (const RyGeImpNurbCurve3d& curve : {random.curve(4, false), PeriodicCurve()}) {
        for (int order = 0; order <= std::min(curve.degree(), 3); ++order) {
            const RyGeImpNurbCurve3d derivative = curve.getDerivativeCurve(order);
            for (const double t : {0.1, 0.7, 1.9, 2.4}) {
                std::array<RyGeVector3d, 4> expected;
                // The point goes into the first entry and the derivatives into the three behind
                // it, so the index into expected is the order. That is why the order stops at 3.
                expected[0] = curve.evalPointAndDerivs(t, std::span(expected).subspan(1)).asVector();
                EXPECT_TRUE(derivative.evalPoint(t).isEqualTo(RyGeOrigin3d + expected[order], {1e-9, 1e-9}));
            }
        }
    }
}

TEST(NurbCurves, PeriodicCurves)
{
    const RyGeImpNurbCurve3d curve = PeriodicCurve();
    double period;
    ASSERT_TRUE(curve.isPeriodic(period, false));
    EXPECT_EQ(period, 5.0);
    EXPECT_TRUE(curve.isClosed());
    // All of these are 4.5 plus a multiple of the period; 999.5, for example, is 4.5 + 199 * 5.
    for (const double t : {-0.5, 4.5, 9.5, 1e3 - 0.5})
        EXPECT_TRUE(curve.evalPoint(t).isEqualTo(curve.evalPoint(4.5))) << t;
    // It runs on smoothly.
    std::array<RyGeVector3d, 1> end, start;
    // Takes the derivative from either side of the seam, from below at the end and from above at
    // the start.
    curve.evalPointBelow(5, end);
    curve.evalPointAbove(0, start);
    EXPECT_TRUE(end[0].isEqualTo(start[0], {1e-10, 1e-10}));

    RyGeImpNurbCurve3d open = curve;
    ASSERT_TRUE(open.setPeriodic(false));
    EXPECT_TRUE(open.knots().isClamped(2));
    EXPECT_LT(LargestGap(curve, open, 0, 5), 1e-12);
    ASSERT_TRUE(open.setPeriodic(true));
    EXPECT_TRUE(open.isEqualTo(curve));

    RyGeImpNurbCurve3d refined = curve;
    refined.insertKnot(4.5);
    // The parameter 5 is the seam itself. A knot there must neither open the curve nor disturb the
    // turns before and after.
    refined.insertKnot(5.0);
    EXPECT_TRUE(refined.isPeriodic(period, false));
    EXPECT_LT(LargestGap(curve, refined, -5, 10), 1e-12);
    // Three equal knots at degree 2 are more than the periodic form keeps. The curve becomes an
    // open one, so it is compared over a single period and no longer from -5 to 10.
    refined.insertKnot(2.0, 3);
    EXPECT_FALSE(refined.isPeriodic(period, false));
    EXPECT_LT(LargestGap(curve, refined, 0, 5), 1e-12);

    RyGeImpNurbCurve3d part = curve;
    part.setInterval({0, 5});
    EXPECT_TRUE(part.isPeriodic(period, false));
    // An interval shorter than the period ends the periodic behaviour, but it hides the rest
    // without cutting it: the knots still reach 5 and the shape is there from 0 to 5.
    part.setInterval({1, 2});
    EXPECT_FALSE(part.isPeriodic(period, false));
    EXPECT_EQ(part.knotRange().upper, 5.0);
    EXPECT_LT(LargestGap(curve, part, 0, 5), 1e-12);

    RyGeImpNurbCurve3d moved = curve;
    // The first point acts on both sides of the seam, so the curve stays closed when it is moved.
    moved.setControlPointAt(0, {9, 9, 9});
    EXPECT_TRUE(moved.startPoint().isEqualTo(moved.endPoint()));
    // The last point may be the first one again.
    const RyGeImpNurbCurve3d repeated(
        2, RyGeKnotVector({0, 1, 2, 3, 5}),
        std::vector<RyGePoint3d>{{2, 0, 0}, {0, 2, 1}, {-2, 0, 0}, {0, -2, 1}, {2, 0, 0}});
    EXPECT_TRUE(repeated.isEqualTo(curve));

    RyGeImpNurbCurve3d notSmooth = UnitCircle();
    // After these moves the curve leaves (1, 0, 0) along Y but arrives there from (2, -1, 0) at a
    // slant. The ends still meet, but with a corner, so the periodic form is refused and the 9
    // points stay.
    notSmooth.setControlPointAt(1, {1, 2, 0});
    notSmooth.setControlPointAt(7, {2, -1, 0});
    EXPECT_FALSE(notSmooth.setPeriodic(true));
    EXPECT_EQ(notSmooth.controlPointCount(), 9);
}

TEST(NurbCurves, Reverses)
{
    RandomCurves random;
    const RyGeImpNurbCurve3d curves[] = {random.curve(3, true), PeriodicCurve()};
    for (const RyGeImpNurbCurve3d& curve : curves) {
        RyGeImpNurbCurve3d reversed = curve;
        reversed.reverseParam();
        const double sum = curve.startParam() + curve.endParam();
        for (int i = 0; i <= 100; ++i) {
            const double t = std::lerp(curve.startParam(), curve.endParam(), i / 100.0);
            // The range keeps its limits while the curve runs backwards in it. For the random
            // curve from -1 to 3 the sum is 2, so the new point at 0 is the old one at 2.
            EXPECT_TRUE(reversed.evalPoint(t).isEqualTo(curve.evalPoint(sum - t), {1e-9})) << t;
        }
        reversed.reverseParam();
        EXPECT_TRUE(reversed.isEqualTo(curve));
    }
    RyGeImpNurbCurve3d part = Bezier(bend);
    part.setInterval({0.25, 0.5});
    const RyGePoint3d start = part.startPoint();
    part.reverseParam();
    EXPECT_TRUE(part.endPoint().isEqualTo(start));
}

TEST(NurbCurves, Shape)
{
    // (t, t^2, t^3)
    const RyGeImpNurbCurve3d twisted = Bezier({{0, 0, 0}, {1.0 / 3, 0, 0}, {2.0 / 3, 1.0 / 3, 0}, {1, 1, 1}});
    RyGeImpPlanarEnt plane;
    RyGeImpLinearEnt3d line;
    EXPECT_FALSE(twisted.isPlanar(plane));
    // Asked a second time, the curve has to give the same answer as before.
    EXPECT_FALSE(twisted.isPlanar(plane));
    RyGeImpNurbCurve3d projected = twisted;
    // Without z the curve is the parabola (t, t^2, 0), flat but not straight. Taking away x and y
    // instead leaves a piece of the Z axis.
    projected.transformBy(RyGeMatrix3d::makeParallelProjection({{}, RyGeVector3d{0, 0, 1}}, {0, 0, 1}));
    EXPECT_TRUE(projected.isPlanar(plane));
    EXPECT_FALSE(projected.isLinear(line));
    projected = twisted;
    projected.transformBy(RyGeMatrix3d::makeParallelProjection({{}, RyGeVector3d{1, 0, 0}}, {1, 0, 0}));
    projected.transformBy(RyGeMatrix3d::makeParallelProjection({{}, RyGeVector3d{0, 1, 0}}, {0, 1, 0}));
    EXPECT_TRUE(projected.isLinear(line));
    EXPECT_TRUE(Bezier({{1, 1, 0}, {2, 2, 0}, {4, 4, 0}}, {1, 5, 2}).isLinear(line));

    EXPECT_FALSE(twisted.isDegenerate());
    // The first two points coincide, so the speed is zero at the start although the curve has a
    // length.
    EXPECT_TRUE(Bezier({{0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}}).isDegenerate());
    RyGeImpNurbCurve3d part = twisted;
    // An interval without extent reduces the curve to a single point, which must still have a
    // bound block.
    part.setInterval({0.5, 0.5});
    EXPECT_EQ(part.getDegenerateEntity()->type(true), EntityKind::position);
    EXPECT_TRUE(RyGeBoundBlockContainsPoint(part.boundBlock(false), part.startPoint(), 1e-8));

    const RyGeImpNurbCurve3d corner(
        2, RyGeKnotVector({0, 0, 0, 1, 1, 2, 2, 2}),
        std::vector<RyGePoint3d>{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 1}});
    // At 1 the direction changes from X to Y, a real corner, so the curve falls into two
    // components.
    EXPECT_EQ(corner.getBreakParams(), (std::vector<double>{1.0}));
    EXPECT_EQ(corner.getComponentCurves().size(), 2u);
    const RyGeImpNurbCurve3d slower(
        2, RyGeKnotVector({0, 0, 0, 1, 1, 2, 2, 2}),
        std::vector<RyGePoint3d>{{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 2, 0}, {4, 0, 0}});
    // Here the direction stays along X but the speed drops from 2 * 2 = 4 to 2 * 1 = 2. That is a
    // break of the parameter, not of the shape, so there are no components.
    EXPECT_EQ(slower.getBreakParams(), (std::vector<double>{1.0}));
    EXPECT_TRUE(slower.getComponentCurves().empty());

    EXPECT_FALSE(Bezier(bend, {1, 2, 2, 1}).isEqualTo(Bezier(bend, {1, 2, 2.1, 1})));
    // Equal weights of 1 give the same shape as none, yet a rational curve does not count as equal
    // to one without weights.
    EXPECT_FALSE(Bezier(bend, {1, 1, 1, 1}).isEqualTo(Bezier(bend)));
}

// Runs each operation with huge, infinite and undefined parameters in all pairs. Most results are
// ignored: the calls have to return, without endless steps through periods or samples.
TEST(NurbCurves, ParametersWithoutAPlaceReturnAtOnce)
{
    const RyGeImpNurbCurve3d curves[] = {Bezier(bend), UnitCircle(), PeriodicCurve()};
    const double params[] = {0.0, -0.0, 1e-300, 1e18, -1e300, infinity, -infinity, undefined};
    for (const RyGeImpNurbCurve3d& original : curves) {
        for (const double t : params) {
            SCOPED_TRACE(t);
            const RyGePoint3d p = original.evalPoint(t);
            // A parameter that is not finite must not yield a believable point. For finite ones
            // any point passes, since a cubic at -1e300 exceeds the range of a double.
            EXPECT_TRUE(std::isfinite(t) || !std::isfinite(p.x));
            original.isOnAtParam(t);
            original.getClosestPointToPoint({t, 0, 0});
            original.splitAtParam(t);
            for (const double u : params) {
                // A new copy for each pair, because the calls that trim, set the interval and
                // insert knots change the curve.
                RyGeImpNurbCurve3d curve = original;
                double area;
                curve.length(t, u);
                curve.paramAtLength(t, u, true);
                curve.sampleByChordTolerance(t, u, 0.01);
                curve.chordArea(t, u, area);
                curve.boundBlockOverInterval({t, u}, false);
                curve.trimKnots(t, u);
                curve.setInterval({t, u});
                // Whatever pair was passed in, the curve must keep a finite interval in ascending
                // order, on which the start point below depends.
                EXPECT_TRUE(std::isfinite(curve.startParam()) && curve.startParam() <= curve.endParam());
                curve.insertKnot(t, 3);
                EXPECT_TRUE(std::isfinite(curve.startPoint().x));
            }
        }
    }
}

}  // namespace
