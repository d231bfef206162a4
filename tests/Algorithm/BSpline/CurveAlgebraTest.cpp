/*
 * Checks operations on whole curves against the same operations on their values. RandomCurves
 * supplies curves of many forms, At turns a parameter into a Cartesian point, and ExpectValues
 * compares a result with a function of the parameter all along the range of the result. As it
 * takes that range from the result, an operation that shifts the parameters fails too. Tests with
 * worked numbers follow for products, knots, roots and the matrix of basis functions.
 */
#include "norvane/Algorithm/BSpline/CurveAlgebra.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/CurveKnots.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {
namespace {

/// Curves of all forms with random control points and knots, between the parameters 0 and 1.
class RandomCurves {
public:
    // Orders run from 1 to 5 and dimensions from 1 to 3. A quarter of the curves are Bezier
    // curves, with no knots and as many control points as the order; a third of the others are
    // closed. Coordinates that the dimension doesn't use stay 0.
    BSplineCurve2d next()
    {
        const int order = 1 + number(5);
        const bool bezier = number(4) == 0, periodic = !bezier && number(3) == 0;
        const int count = bezier ? order : order + number(6);
        BSplineCurve2d curve = {order, periodic, RyGeKnotVector(), {}, 1 + number(3), number(2) == 0};
        if (!bezier) curve.knots = periodic ? SplineKnotUniform(count, order, true) : knots(count, order);
        for (int i = 0; i < count; ++i) {
            // Weights lie between 0.5 and 1.5, away from 0, so the division by the weight does no
            // harm to the accuracy. The coordinates are stored times the weight, which keeps the
            // Cartesian ones between -1 and 1.
            const double w = curve.rational ? 0.5 + fraction() : 1.0;
            curve.controlPoints.push_back({w * place(), curve.dimension > 1 ? w * place() : 0.0,
                                           curve.dimension > 2 ? w * place() : 0.0, w});
        }
        return curve;
    }

private:
    int number(int end) { return static_cast<int>(random_() % end); }
    // The engine yields 32 bits, so dividing by 2^32 gives 0 up to but not including 1.
    double fraction() { return static_cast<double>(random_()) / 4294967296.0; }
    double place() { return 2.0 * fraction() - 1.0; }

    /// Some of them twice.
    RyGeKnotVector knots(int count, int order)
    {
        // An open curve needs count + order knots: order zeros, order ones and count - order
        // between them. A repeated knot copies the one drawn last, and orders 1 and 2 get no such
        // copies. Inner knots stay between 0.05 and 0.95, clear of the ends.
        std::vector<double> inner;
        while (static_cast<int>(inner.size()) < count - order)
            inner.push_back(number(3) == 0 && !inner.empty() && order > 2 ? inner.back()
                                                                          : 0.05 + 0.9 * fraction());
        std::ranges::sort(inner);
        std::vector<double> all(order, 0.0);
        all.insert(all.end(), inner.begin(), inner.end());
        all.insert(all.end(), order, 1.0);
        return RyGeKnotVector(std::move(all));
    }

    // Has the default seed, so each RandomCurves object yields the same sequence and the run
    // number in a failure message is enough to find the curve again.
    std::mt19937 random_;
};

// Divides by the weight, so rational and plain curves can be compared.
RyGeVector3d At(const BSplineCurve2d& curve, double t)
{
    return ToCartesianPoint(SplineCurveEvaluate(curve, t)).asVector();
}

/// The values agree at 100 parameters, none of which is a knot. Those of the curve lie at most 10 from the
/// origin.
void ExpectValues(const BSplineCurve2d& curve, const std::function<RyGeVector3d(double)>& expected,
                  double accuracy = 1e-12)
{
    // The shares run from 0.003719 to 0.993719, so neither end is tried. A failed assertion leaves
    // this function only, and the calling test goes on.
    for (int i = 0; i < 100; ++i) {
        const double share = (i + 0.3719) / 100.0;
        const double t = std::lerp(curve.startParam(), curve.endParam(), share);
        const RyGeVector3d off = At(curve, t) - expected(t);
        ASSERT_LE(off.length(), accuracy) << "at " << t;
    }
}

TEST(CurveAlgebra, AgreesWithTheSameOperationOnTheValues)
{
    RandomCurves random;
    for (int run = 0; run < 300; ++run) {
        // Both curves run from 0 to 1 but may differ in order, form, dimension and weights. The
        // sums and products are dereferenced unchecked because curves over the same range must
        // have them.
        const BSplineCurve2d a = random.next(), b = random.next();
        SCOPED_TRACE(testing::Message() << "run " << run << ", orders " << a.order << " and " << b.order);
        ExpectValues(*SplineCurveSum(a, b), [&](double t) { return At(a, t) + At(b, t); });
        ExpectValues(*SplineCurveDifference(a, b), [&](double t) { return At(a, t) - At(b, t); });
        const auto product = [&](double t) {
            const RyGeVector3d p = At(a, t), q = At(b, t);
            return RyGeVector3d{p.x * q.x, p.y * q.y, p.z * q.z};
        };
        ExpectValues(*SplineCurveProduct(a, b), product);
        // Both ways to multiply have to give the same values.
        ExpectValues(*SplineCurveProduct(a, b, ProductMethod::subdivision), product);
        // A dot product is a function, held in x alone.
        ExpectValues(*SplineCurveDotProduct(a, b),
                     [&](double t) { return RyGeVector3d{At(a, t).dotProduct(At(b, t)), 0.0, 0.0}; });
        ExpectValues(SplineCurveRaiseOrder(a, a.order + 2), [&](double t) { return At(a, t); });
    }
}

TEST(CurveAlgebra, SumsOfCurvesWithTheSameWeightsKeepTheirForm)
{
    RandomCurves random;
    int closed = 0;
    for (int run = 0; run < 300; ++run) {
        const BSplineCurve2d a = random.next();
        BSplineCurve2d b = a;
        // In Cartesian terms x becomes 1 - 2x, with the same weights and knots: 0.3 turns into
        // 0.4, and the sum is 0.7. The sum can therefore keep the order and the control point
        // count, which a product of different weights would raise.
        for (WeightedPoint& p : b.controlPoints)
            p.x = p.w - 2.0 * p.x;
        SCOPED_TRACE(testing::Message() << "run " << run << ", order " << a.order);
        const BSplineCurve2d sum = *SplineCurveSum(a, b);
        EXPECT_EQ(sum.order, a.order);
        EXPECT_EQ(sum.periodic, a.periodic);
        EXPECT_EQ(sum.controlPointCount(), a.controlPointCount());
        ExpectValues(sum, [&](double t) { return At(a, t) + At(b, t); });
        closed += sum.periodic;
    }
    // About a quarter of the 300 curves are closed, some 75. This makes sure that the check of
    // closed sums has had enough of them.
    EXPECT_GT(closed, 50);

    // Each with knots of its own.
    for (const int count : {4, 5, 8}) {
        // The copy is made while ring has no control points, so other starts without any. Steps of
        // 1/4, 1/5 or 1/8 meet those of 1/7 only at the ends, so the difference has to take in the
        // knots of both and still stay closed.
        BSplineCurve2d ring = {3, true, SplineKnotUniform(count, 3, true), {}}, other = ring;
        for (int i = 0; i < count; ++i)
            ring.controlPoints.push_back({std::cos(i), std::sin(2 * i), 0.0, 1.0});
        other.knots = SplineKnotUniform(7, 3, true);
        for (int i = 0; i < 7; ++i)
            other.controlPoints.push_back({std::sin(3 * i), std::cos(i), 0.0, 1.0});
        const BSplineCurve2d difference = *SplineCurveDifference(ring, other);
        EXPECT_TRUE(difference.periodic);
        ExpectValues(difference, [&](double t) { return At(ring, t) - At(other, t); });
    }
}

TEST(CurveAlgebra, DerivativesAndIntegrals)
{
    RandomCurves random;
    for (int run = 0; run < 300; ++run) {
        const BSplineCurve2d a = random.next();
        SCOPED_TRACE(testing::Message() << "run " << run << ", order " << a.order);
        // The accuracy is lower since derivatives divide by the distance of knots, which can be
        // tiny here.
        ExpectValues(SplineCurveDerivative(a), [&](double t) { return SplineCurveTangentAt(a, t); }, 1e-10);
        const auto integral = SplineCurveIntegral(a);
        // The integral of a rational curve isn't a rational curve in general, so there is none for
        // those.
        ASSERT_EQ(integral.has_value(), !a.rational);
        if (!integral) continue;
        // Of all the integrals, the one that starts at the origin is expected.
        EXPECT_LT(At(*integral, 0.0).length(), 1e-14);
        ExpectValues(SplineCurveDerivative(*integral), [&](double t) { return At(a, t); });
    }
    // A quarter of a circle runs across its radius.
    const double w = std::sqrt(0.5);
    // The middle control point is (1, 1) with the weight cos 45°, stored times that weight. The
    // point and its derivative are at right angles all along the circle, so their product is 0.
    const BSplineCurve2d arc = {3, false, RyGeKnotVector(), {{1, 0, 0, 1}, {w, w, 0, w}, {0, 1, 0, 1}},
                                2, true};
    ExpectValues(*SplineCurveDotProduct(arc, SplineCurveDerivative(arc)),
                 [](double) { return RyGeVector3d{}; });
}

TEST(CurveAlgebra, PartsAndJoinsKeepTheCurve)
{
    RandomCurves random;
    for (int run = 0; run < 300; ++run) {
        const BSplineCurve2d a = random.next(), b = random.next();
        SCOPED_TRACE(testing::Message() << "run " << run << ", order " << a.order);
        const auto valueOfA = [&](double t) { return At(a, t); };
        // The parts keep the parameters of the whole, 0 to 0.413 and 0.413 to 1, as both are
        // compared with a at their own parameters.
        const auto parts = SplineCurveSplitAt(a, 0.413);
        ASSERT_TRUE(parts);
        ExpectValues(parts->first, valueOfA);
        ExpectValues(parts->second, valueOfA);
        const BSplineCurve2d whole = SplineCurveJoin(parts->first, parts->second);
        ExpectValues(whole, valueOfA);
        ExpectValues(SplineCurveClamp(a), valueOfA);
        // The bounds may come in either order.
        ExpectValues(*SplineCurveExtract(a, 0.7, 0.2), valueOfA);
        // The new knots include both ends and one given twice; none of this may change the values.
        ExpectValues(*SplineCurveRefineKnots(a, std::vector{0.0, 0.31, 0.31, 0.9, 1.0}), valueOfA);
        ExpectValues(*SplineCurveComposeComponents(SplineCurveSplitComponents(a)), valueOfA);

        // The second curve is moved to start where the first ends, so b runs from 1 to 2. The ends
        // needn't meet, and the value may jump at 1.
        const BSplineCurve2d joined = SplineCurveJoin(a, b);
        EXPECT_EQ(joined.endParam(), 2.0);
        ExpectValues(joined, [&](double t) { return t < 1.0 ? At(a, t) : At(b, t - 1.0); });
    }
    // A cut at an end, a part without length and knots in falling order are refused.
    EXPECT_FALSE(SplineCurveSplitAt(random.next(), 1.0));
    EXPECT_FALSE(SplineCurveExtract(random.next(), 0.3, 0.3));
    EXPECT_FALSE(SplineCurveRefineKnots(random.next(), std::vector{0.3, 0.2}));
}

// A curve of dimension 1 over 0 to 1, with the heights in x.
BSplineCurve2d Function(int order, std::vector<double> heights)
{
    BSplineCurve2d function = {
        order, false, SplineKnotUniform(static_cast<int>(heights.size()), order, false), {}, 1};
    for (const double height : heights)
        function.controlPoints.push_back({height, 0.0, 0.0, 1.0});
    return function;
}

TEST(CurveAlgebra, KnownRecords)
{
    // t (1 - t)
    const BSplineCurve2d product = *SplineCurveProduct(Function(2, {0, 1}), Function(2, {1, 0}));
    ASSERT_EQ(product.controlPointCount(), 3);
    EXPECT_NEAR(product.controlPoints[1].x, 0.5, 1e-15);

    // The line from 0 to 2 has order 2, where a knot can be inserted once before the curve could
    // tear. The other two of the three copies are dropped, and the new control point is the
    // middle, 1.
    const BSplineCurve2d refined = SplineCurveInsertKnot(Function(2, {0, 2}), 0.5, 3);
    ASSERT_EQ(refined.controlPointCount(), 3);
    EXPECT_EQ(refined.controlPoints[1].x, 1.0);

    // The graph adds the parameter as y. The second control point gets the mean of its knots 0, 0
    // and 1, which is 1/3.
    const BSplineCurve2d graph = SplineCurveGraph(Function(4, {3, 1, 4, 1}));
    EXPECT_NEAR(graph.controlPoints[1].y, 1.0 / 3.0, 1e-15);
    EXPECT_EQ(SplineCurveBezierToBSpline(*SplineCurveBSplineToBezier(graph)).knots.length(), 8);
    // Four control points of order 3 make two polynomials, too many for one Bezier curve.
    EXPECT_FALSE(SplineCurveBSplineToBezier(Function(3, {0, 1, 2, 3})));
    // The steps are 2 up and 3 down.
    EXPECT_EQ(SplineCurvePolygonLength(Function(2, {0, 2, -1})), 5.0);

    // Runs from 2 to 3, so it shares no range with a function over 0 to 1.
    BSplineCurve2d later = Function(2, {0, 1});
    later.knots = SplineKnotMapped(later.knots, 0.0, 1.0, 2.0, 3.0);
    EXPECT_FALSE(SplineCurveSum(later, Function(2, {0, 1})));
    EXPECT_FALSE(SplineCurveProduct(later, Function(2, {0, 1})));
}

TEST(CurveAlgebra, Roots)
{
    struct Case {
        const char* what;
        BSplineCurve2d function;
        double value;
        std::vector<double> roots;
    };
    // x is 7t - 1 and the weight 1 + 2t. They are equal, and the value is 1, at t = 0.4.
    BSplineCurve2d weighted = Function(2, {-1, 6});
    weighted.rational = true;
    weighted.controlPoints[1].w = 3.0;
    // The touching case is (t - 0.3)^2, which never changes its sign. The zigzag crosses 0 halfway
    // between its knots, which are 0.25 apart.
    const Case cases[] = {
        {"none", Function(4, {1, 2, 3, 1}), 0.0, {}},
        {"a line", Function(2, {-1, 3}), 0.0, {0.25}},
        {"another value", Function(2, {-1, 3}), 1.0, {0.5}},
        {"at both ends", Function(3, {0, 1, 0}), 0.0, {0.0, 1.0}},
        {"only touches", Function(3, {0.09, -0.21, 0.49}), 0.0, {0.3}},
        {"at a knot", Function(2, {-1, 0, 1}), 0.0, {0.5}},
        {"zigzag", Function(2, {-1, 1, -1, 1, -1}), 0.0, {0.125, 0.375, 0.625, 0.875}},
        {"a rational function", weighted, 1.0, {0.4}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<double> roots = SplineCurveRoots(c.function, 0.001, c.value);
        // A root at a knot or a double root must be listed once, not twice.
        ASSERT_EQ(roots.size(), c.roots.size());
        for (std::size_t i = 0; i < roots.size(); ++i)
            EXPECT_NEAR(roots[i], c.roots[i], 1e-7);
    }
}

TEST(CurveAlgebra, GramMatrixOfBasisFunctions)
{
    // The same knots carry 4 functions of order 3 and 3 of order 2, hence the shape of the matrix.
    // The first entry is the integral of (1 - t)^3 from 0 to 1, which is 1/4.
    const RyGeKnotVector knots({0, 0, 0, 1, 2, 2, 2});
    const DoubleMatrix gram = BasisGramMatrix(knots, 3, 2);
    ASSERT_EQ(gram.rows(), 4);
    ASSERT_EQ(gram.cols(), 3);
    // (1 - t)^2 and 1 - t from 0 to 1
    EXPECT_NEAR(gram(0, 0), 0.25, 1e-15);
    double sum = 0.0;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 3; ++j)
            sum += gram(i, j);
    }
    // The functions of each order add up to 1 everywhere, so all entries together give the length
    // of the range, 2.
    EXPECT_NEAR(sum, 2.0, 1e-14);
}

}  // namespace
}  // namespace BSplineAux
