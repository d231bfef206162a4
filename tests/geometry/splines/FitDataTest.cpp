/*
 * Checks the data from which cubic spline curves are fitted: points, a parameter for each,
 * optional tangents and corners. The first tests edit and transform the data alone; the later ones
 * build curves from it, compare them with known results, then change the curves and look at the
 * fit data they carry. Refitting from that data has to give the same curve again, which is why
 * several tests build a second one from it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "norvane/geometry/kernel/RyGeMatrix3d.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

namespace {

using enum KnotParametrization;

// The chords are 4, 9, 1 and 5 long, which gives chord length parameters 0, 4, 13, 14, 19. Three
// of them have whole square roots: 2, 3 and 1.
const std::vector<RyGePoint3d> zigzag = {{0, 0, 0}, {4, 0, 0}, {4, 9, 0}, {5, 9, 0}, {9, 9, 3}};
constexpr RyGeTol nearly{1e-9, 1e-9};

std::vector<double> ParamsOf(const RyGeImpSplineEnt3d& spline)
{
    return {spline.knots().begin(), spline.knots().end()};
}

/// A polynomial of degree 3 and its derivative.
RyGePoint3d CubicAt(double t)
{
    return {t, t * t - 2 * t, t * t * t};
}
RyGeVector3d CubicTangentAt(double t)
{
    return {1, 2 * t - 2, 3 * t * t};
}

RyGeImpFitData3d CubicData(const std::vector<double>& params)
{
    std::vector<RyGePoint3d> points;
    for (const double t : params)
        points.push_back(CubicAt(t));
    RyGeImpFitData3d data(points);
    data.setFitParams(params);
    return data;
}

// Looks only at the distance to the curve, so it says nothing about the order or the parameters of
// the points.
void ExpectPasses(const RyGeImpNurbCurve3d& curve, const std::vector<RyGePoint3d>& points)
{
    for (const RyGePoint3d& point : points)
        EXPECT_LT(curve.distanceToPoint(point), 1e-9) << point.x << " " << point.y << " " << point.z;
}

TEST(FitData, Parametrisations)
{
    EXPECT_EQ(ParamsOf(RyGeImpFitData3d(zigzag)), (std::vector<double>{0, 4, 13, 14, 19}));
    EXPECT_EQ(ParamsOf(RyGeImpFitData3d(zigzag, squareRootOfChord)),
              (std::vector<double>{0, 2, 5, 6, 6 + std::sqrt(5.0)}));
    EXPECT_EQ(ParamsOf(RyGeImpFitData3d(zigzag, uniform)), (std::vector<double>{0, 1, 2, 3, 4}));

    RyGeImpFitData3d data(zigzag);
    EXPECT_FALSE(data.setFitParams(std::vector<double>{1, 2, 3}));
    // Parameters may not decrease, though equal neighbours are accepted further down. A refused
    // call leaves the data as it was.
    EXPECT_FALSE(data.setFitParams(std::vector<double>{1, 2, 3, 5, 4}));
    EXPECT_EQ(data.parametrization(), chordLength);

    struct Case {
        std::vector<double> params;
        KnotParametrization expected;
    };
    // The first two cases are chord lengths doubled, and roots doubled and shifted by 1, so scale
    // and start don't matter there. Uniform is stricter: even steps of 2 count as custom.
    for (const Case& c : {Case{{0, 8, 26, 28, 38}, chordLength},
                          {{1, 5, 11, 13, 13 + std::sqrt(20.0)}, squareRootOfChord},
                          {{0, 1, 2, 3, 4}, uniform},
                          {{0, 2, 4, 6, 8}, custom}})
        EXPECT_EQ(DetectKnotParametrization(zigzag, c.params), c.expected);
    const std::vector<RyGePoint3d> unit = {{0, 0, 0}, {1, 0, 0}};
    // With a single chord of length 1 all three rules give the same step, so the preferred one
    // decides, by default chord length.
    EXPECT_EQ(DetectKnotParametrization(unit, std::vector<double>{2, 3}), chordLength);
    EXPECT_EQ(DetectKnotParametrization(unit, std::vector<double>{2, 3}, uniform), uniform);
    EXPECT_FALSE(DetectKnotParametrization(unit, std::vector<double>{2}));
}

TEST(FitData, EditsKeepCornersAndParametersWithTheirPoints)
{
    RyGeImpFitData3d data(zigzag);
    data.setFitParams(std::vector<double>{0, 1, 2, 3, 5});
    // The indices are sorted, repeats are removed, and the two ends, 0 and 4, are dropped because
    // a corner needs a curve on both sides.
    data.setCornerIndices({3, 0, 1, 3, 4});
    EXPECT_EQ(data.cornerIndices(), (std::vector<int>{1, 3}));
    data.insertPointAt(2, {4, 3, 0});
    EXPECT_EQ(data.cornerIndices(), (std::vector<int>{1, 4}));
    // The new point is 3 along a chord of 9, so its parameter is a third of the way from 1 to 2.
    EXPECT_NEAR(data.knots()[2], 1.0 + 1.0 / 3.0, 1e-15);
    data.removePointAt(1);
    EXPECT_EQ(data.cornerIndices(), (std::vector<int>{3}));
    // The copy pushes the corner from 3 to 4, and removing it brings the corner back to the same
    // point, whose parameter is still 3.
    data.insertPointAt(3, data.controlPointAt(2));
    data.removeCoincidentPoints();
    EXPECT_EQ(data.cornerIndices(), (std::vector<int>{3}));
    EXPECT_EQ(data.knots().length(), data.controlPointCount());
    EXPECT_EQ(data.knots()[3], 3.0);
}

TEST(FitData, TangentsFollowATransform)
{
    const RyGeMatrix3d twice = RyGeMatrix3d::makeScaling(2.0, RyGeOrigin3d);
    // A tangent is a derivative by the parameter. Doubling the points doubles chord length
    // parameters, so 3 stays 3; roots grow by sqrt(2), giving 2 * 3 / sqrt(2); uniform parameters
    // don't change, giving 6.
    for (const auto& [parametrization, length] :
         {std::pair{chordLength, 3.0}, {squareRootOfChord, 3.0 * std::sqrt(2.0)}, {uniform, 6.0}})
    {
        RyGeImpFitData3d data(zigzag, parametrization);
        data.setStartTangent({0, 3, 0});
        RyGeImpNurbCurve3d expected{data};
        data.transformBy(twice);
        EXPECT_NEAR(data.startTangent().y, length, 1e-12);
        EXPECT_EQ(data.endTangent(), RyGeZeroVector3d);
        EXPECT_EQ(data.controlPointAt(1), (RyGePoint3d{8, 0, 0}));

        const RyGeImpNurbCurve3d curve{data};
        expected.transformBy(twice);
        EXPECT_TRUE(curve.controlPointAt(1).isEqualTo(expected.controlPointAt(1)));
    }
}

TEST(FitData, TwoPointsARoundingApartAreOne)
{
    for (const RyGeVector3d& move : {RyGeVector3d{}, RyGeVector3d{412345, 5512345, 0}}) {
        std::vector<RyGePoint3d> points = zigzag;
        for (RyGePoint3d& point : points)
            point += move;
        const RyGeImpNurbCurve3d expected{RyGeImpFitData3d(points)};
        for (int i = 0; i < static_cast<int>(points.size()); ++i) {
            SCOPED_TRACE(i);
            std::vector<RyGePoint3d> clicks = points;
            // The extra point is 1e-8 from its neighbour. Kept as a point of its own, it would add
            // a tiny chord whose direction is arbitrary and could bend the curve.
            clicks.insert(clicks.begin() + i, points[i] + RyGeVector3d{-6e-9, 8e-9, 0});
            const RyGeImpNurbCurve3d curve{RyGeImpFitData3d(clicks)};
            const RyGeInterval interval = curve.getInterval();
            for (int k = 0; k <= 20; ++k)
                EXPECT_LT(expected.distanceToPoint(
                              curve.evalPoint(std::lerp(interval.lower, interval.upper, k / 20.0))),
                          1e-7);
        }
    }
}

TEST(FitData, ACurveThroughTwoPoints)
{
    const std::vector<RyGePoint3d> points = {{0, 0, 0}, {3, 0, 0}};
    const RyGeImpNurbCurve3d straight{RyGeImpFitData3d(points)};
    EXPECT_TRUE(straight.controlPointAt(1).isEqualTo({1, 0, 0}));
    EXPECT_TRUE(straight.controlPointAt(2).isEqualTo({2, 0, 0}));

    RyGeImpFitData3d data(points);
    data.setStartTangent({0, 1, 0});
    const RyGeImpNurbCurve3d bent(data);
    // The parameters run from 0 to 3, so the second control point is the start plus 3 / 3 times
    // the tangent. The free end has no second derivative, which puts the third halfway between its
    // neighbours: (0, 1, 0) and (3, 0, 0) give (1.5, 0.5, 0).
    EXPECT_TRUE(bent.controlPointAt(1).isEqualTo({0, 1, 0}));
    EXPECT_TRUE(bent.controlPointAt(2).isEqualTo({1.5, 0.5, 0}));
}

TEST(FitData, ACubicPolynomialIsFoundAgain)
{
    const std::vector<double> params = {-1, 0, 0.25, 2, 3};
    RyGeImpFitData3d ends = CubicData(params), everywhere = ends;
    ends.setStartTangent(CubicTangentAt(-1));
    ends.setEndTangent(CubicTangentAt(3));
    std::vector<RyGeVector3d> tangents;
    for (const double t : params)
        tangents.push_back(CubicTangentAt(t));
    ASSERT_TRUE(everywhere.setTangents(tangents));

    for (const RyGeImpFitData3d& data : {ends, everywhere}) {
        RyGeImpNurbCurve3d curve(data);
        // Five points and two end tangents need 5 + 2 control points. With a tangent at each point
        // there are two conditions per point, so 10.
        EXPECT_EQ(curve.controlPointCount(), data.tangents().empty() ? 7 : 10);
        for (const double t : {-1.0, -0.3, 0.1, 1.0, 2.9, 3.0})
            EXPECT_TRUE(curve.evalPoint(t).isEqualTo(CubicAt(t), nearly)) << t;

        // Other knots give other fit data for the same curve.
        curve.insertKnot(1.0);
        curve.trimKnots(-0.5, 2.5);
        ASSERT_TRUE(curve.hasFitData());
        const RyGeImpNurbCurve3d again(*curve.fitData());
        for (const double t : {-0.5, 0.1, 1.5, 2.5})
            EXPECT_TRUE(again.evalPoint(t).isEqualTo(CubicAt(t), nearly)) << t;
        curve.elevateDegree(1);
        EXPECT_FALSE(curve.hasFitData());
    }
}

TEST(FitData, TheCurveIsSmoothAndEndsStraight)
{
    const RyGeImpNurbCurve3d curve{RyGeImpFitData3d(zigzag)};
    for (const double knot : {4.0, 13.0, 14.0}) {
        std::array<RyGeVector3d, 2> before, behind;
        curve.evalPointBelow(knot, before);
        curve.evalPointAbove(knot, behind);
        // Index 1 holds the second derivative, which has to agree on both sides of an inner knot.
        // At the free ends it is 0.
        EXPECT_TRUE(before[1].isEqualTo(behind[1], {1e-6, 1e-6}));
    }
    for (const double end : {0.0, 19.0}) {
        std::array<RyGeVector3d, 2> derivs;
        curve.evalPointAndDerivs(end, derivs);
        EXPECT_LT(derivs[1].length(), 1e-12);
    }
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(curve.evalPoint(curve.fitData()->knots()[i]).isEqualTo(zigzag[i]));
}

TEST(FitData, PointsThatRepeatDoNoHarm)
{
    const RyGePoint3d p = {1, 2, 3};
    const RyGeImpNurbCurve3d point{RyGeImpFitData3d(std::vector<RyGePoint3d>(4, p))};
    EXPECT_EQ(point.controlPointCount(), 4);
    EXPECT_EQ(point.startPoint(), p);
    EXPECT_EQ(RyGeImpNurbCurve3d(RyGeImpFitData3d()).controlPointCount(), 0);

    std::vector<RyGePoint3d> repeated = zigzag;
    repeated.insert(repeated.begin() + 2, 3, zigzag[1]);
    ExpectPasses(RyGeImpNurbCurve3d(RyGeImpFitData3d(repeated)), zigzag);
    for (const KnotParametrization parametrization : {chordLength, uniform}) {
        RyGeImpFitData3d corner({std::vector<RyGePoint3d>{p, p, {2, 3, 4}, {5, 5, 5}}}, parametrization);
        // The corner sits on the copy of the first point. Once the two are merged it falls on the
        // end of the curve and must not split off an empty piece.
        corner.setCornerIndices({1});
        ExpectPasses(RyGeImpNurbCurve3d(corner), {p, {2, 3, 4}, {5, 5, 5}});
    }
    RyGeImpFitData3d sameParams(zigzag);
    ASSERT_TRUE(sameParams.setFitParams(std::vector<double>{0, 1, 1, 2, 3}));
    // Two points share the parameter 1, where the curve can be in only one place, so the later
    // one, zigzag[2], is left out.
    ExpectPasses(RyGeImpNurbCurve3d(sameParams), {zigzag[0], zigzag[1], zigzag[3], zigzag[4]});
}

TEST(FitData, AToleranceSmoothsTheCurve)
{
    std::vector<RyGePoint3d> noisy;
    for (int i = 0; i <= 20; ++i)
        noisy.push_back({static_cast<double>(i), i % 2 == 0 ? 0.0 : 0.05, 0.0});
    const RyGeImpNurbCurve3d exact{RyGeImpFitData3d(noisy)};
    // The points alternate between y = 0 and y = 0.05, so a tolerance of 0.06 allows the straight
    // line y = 0. Point 9 is then 0.05 off, while the fit data keeps it unchanged.
    RyGeImpFitData3d data(noisy, chordLength, {0.06, 1e-12});
    data.setStartTangent({1, 0, 0});
    data.setEndTangent({1, 0, 0});
    const RyGeImpNurbCurve3d smooth(data);
    EXPECT_NEAR(smooth.distanceToPoint(noisy[9]), 0.05, 1e-3);
    EXPECT_LT(RyGeCurveLength(smooth), 20.0001);
    // Passing through all points takes at least 20 * sqrt(1 + 0.05 * 0.05), about 20.025.
    EXPECT_GT(RyGeCurveLength(exact), 20.02);
    EXPECT_EQ(smooth.fitData()->controlPointAt(9), noisy[9]);
}

TEST(FitData, ReversesWithTheCurve)
{
    RyGeImpFitData3d data(zigzag);
    data.setStartTangent({0, 1, 0});
    const RyGeImpNurbCurve3d curve(data);
    RyGeImpNurbCurve3d reversed = curve;
    reversed.reverseParam();
    EXPECT_EQ(reversed.fitData()->endTangent(), (RyGeVector3d{0, -1, 0}));
    const RyGeImpNurbCurve3d again(*reversed.fitData());
    for (const double t : {0.0, 3.0, 11.0, 18.0}) {
        // The parameters run from 0 to 19 in both directions, so t on one curve is 19 - t on the
        // other.
        EXPECT_TRUE(reversed.evalPoint(t).isEqualTo(curve.evalPoint(19 - t), nearly));
        EXPECT_TRUE(again.evalPoint(t).isEqualTo(reversed.evalPoint(t), nearly));
    }
}

TEST(FitData, CornersStayWithAsManyPoints)
{
    RyGeImpFitData3d data(zigzag);
    data.setCornerIndices({2});
    RyGeImpNurbCurve3d curve(data);
    EXPECT_EQ(curve.getBreakParams().size(), 1u);
    // Three equal knots in a cubic keep only the position continuous, which makes the corner.
    EXPECT_EQ(curve.knots().multiplicityOf(13.0), 3);
    ExpectPasses(curve, zigzag);

    // 7 lies before the corner at 13. Moving point 3, behind the corner, must not affect this
    // part.
    const RyGePoint3d kept = curve.evalPoint(7.0);
    std::vector<RyGePoint3d> moved = zigzag;
    moved[3] = {5, 8, 1};
    ASSERT_TRUE(curve.setFitData(moved, {}, {}));
    ExpectPasses(curve, moved);
    EXPECT_TRUE(curve.evalPoint(7.0).isEqualTo(kept));
    EXPECT_EQ(curve.getBreakParams().size(), 1u);

    // With a different number of points the old corner index has no clear meaning, so the corner
    // goes.
    moved.pop_back();
    ASSERT_TRUE(curve.setFitData(moved, {}, {}));
    EXPECT_TRUE(curve.getBreakParams().empty());
    EXPECT_FALSE(curve.setFitData({}, {}, {}));
    EXPECT_EQ(curve.fitData()->controlPointCount(), 4);
}

TEST(FitData, RefusesWhatIsNoNumber)
{
    RyGeImpNurbCurve3d curve{RyGeImpFitData3d(zigzag)};
    // 1e200 is finite, but its square overflows when a length is computed. A refused call leaves
    // the curve unchanged, while building a new one from such data gives an empty curve.
    for (const double x : {HUGE_VAL, std::nan(""), 1e200}) {
        std::vector<RyGePoint3d> points = zigzag;
        points[3].x = x;
        EXPECT_FALSE(curve.setFitData(points, {}, {}));
        RyGeImpFitData3d data(points);
        data.setCornerIndices({1});
        EXPECT_EQ(RyGeImpNurbCurve3d(data).controlPointCount(), 0);
    }
    ExpectPasses(curve, zigzag);
}

TEST(FitData, ClosesCurves)
{
    RyGeImpNurbCurve3d curve{RyGeImpFitData3d(zigzag)};
    curve.closeCurve();
    EXPECT_TRUE(curve.isClosed());
    ExpectPasses(curve, zigzag);
    EXPECT_TRUE(curve.getBreakParams({1e-6, 1e-6}).empty());
    EXPECT_EQ(curve.fitData()->startTangent(), curve.fitData()->endTangent());

    // A small one doesn't swing out at the seam.
    RyGeImpFitData3d data(zigzag, uniform);
    // Uniform parameters keep steps of 1 however small the points are. The closed polygon is about
    // 0.032 long, so a limit of 0.05 leaves little room for a bulge.
    data.scaleBy(0.001, {});
    curve = RyGeImpNurbCurve3d(data);
    curve.closeCurve();
    EXPECT_LT(RyGeCurveLength(curve), 0.05);

    RyGeImpNurbCurve3d polygon(3, RyGeKnotVector({0, 0, 0, 0, 1, 1, 1, 1}),
                               std::vector<RyGePoint3d>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    // This curve was built from control points, without fit data. Closing it changes the parameter
    // range as well: the period is 4, where the knots used to span 1.
    polygon.closeCurve();
    double period;
    ASSERT_TRUE(polygon.isPeriodic(period, false));
    EXPECT_EQ(period, 4.0);
    EXPECT_TRUE(polygon.isClosed());
}

}  // namespace
