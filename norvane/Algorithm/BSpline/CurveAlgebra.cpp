/*
 * Does arithmetic on B-spline curves whose results are B-splines again, and also finds roots and
 * integrates products of basis functions. Coordinates are kept multiplied by their weight, so that
 * a rational curve can be treated as a polynomial one with one coordinate more. Most operations
 * come down to the product: raising the order multiplies by 1, and rational sums and derivatives
 * multiply by weights to reach a common denominator. Curves are first clamped or brought to the
 * same range and, where they are combined control point by control point, to the same order and
 * knots. The work is done on copies, so the arguments stay as they are.
 */
#include "norvane/Algorithm/BSpline/CurveAlgebra.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/CurveIntegration.h"
#include "norvane/Algorithm/BSpline/CurveKnots.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"
#include "norvane/geometry/splines/BezierTurns.h"

using namespace Norvane::Ko::detail;

namespace BSplineAux {
namespace {

/// How many choices of `k` out of `n` there are.
double BinomialCoefficient(int k, int n)
{
    double count = 1.0;
    for (int i = 1; i <= k; ++i)
        count = count * (n - k + i) / i;
    return count;
}

// The weights are multiplied along with the coordinates, so that dividing by the weight afterwards
// gives the product of the two places.
WeightedPoint Times(const WeightedPoint& a, const WeightedPoint& b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z, a.w * b.w};
}

/// With the same coordinates, between the same ends, and open unless both are periodic. False when their ends
/// lie apart.
bool BringTogether(BSplineCurve2d& a, BSplineCurve2d& b)
{
    constexpr double sameParam = 1e-6;
    if (!(std::abs(a.startParam() - b.startParam()) < sameParam &&
          std::abs(a.endParam() - b.endParam()) < sameParam))
        return false;
    SplineCurveMakeCompatible(a, b);
    // Ends up to 1e-6 apart pass the test above. Mapping the knots of `b` makes them coincide, so
    // that both curves cover one range when their knots are merged.
    b.knots = SplineKnotMapped(b.knots, b.startParam(), b.endParam(), a.startParam(), a.endParam());
    return true;
}

/// The knots of the product of two curves, which is as smooth at each as the less smooth of both.
RyGeKnotVector ProductKnots(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    std::vector<double> all(a.knots.begin(), a.knots.end());
    all.insert(all.end(), b.knots.begin(), b.knots.end());
    std::ranges::sort(all);
    std::vector<double> knots;
    for (const KnotGroup& group : GroupKnots(all, a.knots.tolerance())) {
        const int inA = a.knots.multiplicityOf(group.value), inB = b.knots.multiplicityOf(group.value);
        // A factor's knot must keep its smoothness although the degree grows by that of the other
        // factor, so its multiplicity grows by as much. A single knot of a cubic times another
        // cubic occurs 1 + 3 = 4 times at order 7: twice differentiable, as before. A clamped end
        // goes from 4 to 7, which is again clamped.
        const int count = std::max(inA > 0 ? inA + b.order - 1 : 0, inB > 0 ? inB + a.order - 1 : 0);
        knots.insert(knots.end(), count, group.value);
    }
    return RyGeKnotVector(std::move(knots));
}

/// The polar form of a product: the mean of the products over all ways to share the parameters out between
/// the two.
class ProductBlossom {
public:
    // Holds references, so both curves must outlive this object.
    ProductBlossom(const BSplineCurve2d& a, const BSplineCurve2d& b) : a_(a), b_(b) {}

    WeightedPoint at(double place, const double* params)
    {
        place_ = place;
        // Takes as many parameters as the degrees of both factors together, in ascending order.
        // Equal ones are grouped because swapping them changes nothing: for two cubics with 0, 0,
        // 0, 1, 1, 1 this leaves 4 cases to evaluate instead of 20.
        groups_ = GroupKnots({params, params + a_.order + b_.order - 2}, 0.0);
        sum_ = {};
        count_ = 0.0;
        forA_.clear();
        forB_.clear();
        share(0, 1.0);
        return 1.0 / count_ * sum_;
    }

private:
    /// Shares out the parameters from `group` on. There are `ways` for those before.
    void share(std::size_t group, double ways)
    {
        const std::size_t roomA = a_.order - 1 - forA_.size(), roomB = b_.order - 1 - forB_.size();
        if (group == groups_.size()) {
            // Here both lists are full. Each case counts as often as there are ways to reach it,
            // and `at` divides by the total to get the mean.
            count_ += ways;
            sum_ += ways * Times(SplineCurveBlossom(a_, place_, forA_.data()),
                                 SplineCurveBlossom(b_, place_, forB_.data()));
            return;
        }
        const auto [value, signedCount] = groups_[group];
        // `given` go to the second factor and the rest to the first. What the first has no room
        // for must go to the second: with 3 equal parameters and room for 1, at least 2 are given
        // away.
        const std::size_t count = signedCount, least = count > roomA ? count - roomA : 0;
        for (std::size_t given = least; given <= std::min(count, roomB); ++given) {
            forA_.insert(forA_.end(), count - given, value);
            forB_.insert(forB_.end(), given, value);
            share(group + 1, ways * BinomialCoefficient(static_cast<int>(given), static_cast<int>(count)));
            // Both lists are shared by the whole recursion and must be as they were before the
            // next split is tried.
            forA_.resize(forA_.size() - (count - given));
            forB_.resize(forB_.size() - given);
        }
    }

    const BSplineCurve2d &a_, &b_;
    double place_ = 0.0;
    std::vector<KnotGroup> groups_;
    std::vector<double> forA_, forB_;
    WeightedPoint sum_{};
    double count_ = 0.0;
};

// Expects clamped curves over the same range. Control point i of the product is its polar form at
// the product.order - 1 knots that follow knot i.
BSplineCurve2d ProductByBlossoms(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    BSplineCurve2d product = a;
    product.order = a.order + b.order - 1;
    product.knots = ProductKnots(a, b);
    product.controlPoints.clear();
    ProductBlossom blossom(a, b);
    for (int i = 0; i < product.knots.length() - product.order; ++i) {
        const double place = product.knots.placeInReach(i, product.order - 1);
        product.controlPoints.push_back(blossom.at(place, product.knots.begin() + i + 1));
    }
    return product;
}

/// Of two single polynomials over the same range.
BSplineCurve2d BezierProduct(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    BSplineCurve2d product = a;
    product.order = a.order + b.order - 1;
    product.controlPoints.assign(product.order, {});
    for (int i = 0; i < a.order; ++i) {
        for (int j = 0; j < b.order; ++j) {
            // Bernstein polynomials multiply to a multiple of another one, and this is the factor.
            // For two lines, both mixed terms enter the middle control point with 1 * 1 / 2, so t
            // times t gets the heights 0, 0, 1.
            const double share = BinomialCoefficient(i, a.order - 1) * BinomialCoefficient(j, b.order - 1) /
                                 BinomialCoefficient(i + j, product.order - 1);
            product.controlPoints[i + j] += share * Times(a.controlPoints[i], b.controlPoints[j]);
        }
    }
    std::vector<double> knots(product.order, a.startParam());
    knots.resize(2 * product.order, a.endParam());
    product.knots = RyGeKnotVector(std::move(knots));
    return product;
}

// Splits both curves at an inner knot of one of them until each is a single polynomial, multiplies
// those and joins the results. Splitting both at the same place keeps the halves over equal
// ranges.
BSplineCurve2d ProductBySubdivision(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    for (const BSplineCurve2d* curve : {&a, &b}) {
        if (curve->controlPointCount() == curve->order) continue;
        // In a clamped curve with more control points than its order, the middle knot is an inner
        // one: 6 control points at order 4 have 10 knots, and knot 5 lies between the end groups 0
        // to 3 and 6 to 9.
        const double middle = curve->knots[curve->knots.length() / 2];
        const auto partsOfA = SplineCurveSplitAt(a, middle), partsOfB = SplineCurveSplitAt(b, middle);
        if (!partsOfA || !partsOfB) continue;
        return SplineCurveJoin(ProductBySubdivision(partsOfA->first, partsOfB->first),
                               ProductBySubdivision(partsOfA->second, partsOfB->second));
    }
    return BezierProduct(a, b);
}

/// The curve with the same number in all coordinates, its weight.
BSplineCurve2d WeightsOf(BSplineCurve2d curve)
{
    for (WeightedPoint& p : curve.controlPoints)
        p = {p.w, p.w, p.w, p.w};
    return curve;
}

/// a + sign b, coordinate by coordinate, of curves with the same knots. The weights stay those of `a`.
BSplineCurve2d Combined(BSplineCurve2d a, double sign, const BSplineCurve2d& b)
{
    for (int i = 0; i < a.controlPointCount(); ++i) {
        const WeightedPoint &p = a.controlPoints[i], &q = b.controlPoints[i];
        a.controlPoints[i] = {p.x + sign * q.x, p.y + sign * q.y, p.z + sign * q.z, p.w};
    }
    return a;
}

bool HaveSameWeights(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    constexpr double rounding = 1e-12;
    const auto isSameKnot = [&a](double s, double t) { return std::abs(s - t) <= a.knots.tolerance(); };
    const auto hasSameWeight = [](const WeightedPoint& p, const WeightedPoint& q) {
        return std::abs(p.w - q.w) <= rounding * std::abs(p.w);
    };
    // Curves of different length compare as unequal, so the control points need no check of their
    // count.
    return a.order == b.order && std::ranges::equal(a.knots, b.knots, isSameKnot) &&
           std::ranges::equal(a.controlPoints, b.controlPoints, hasSameWeight);
}

std::optional<BSplineCurve2d> AddOrSubtract(BSplineCurve2d a, BSplineCurve2d b, double sign)
{
    const int order = std::max(a.order, b.order);
    if (!BringTogether(a, b)) return std::nullopt;
    const bool haveCommonDenominator = !a.rational || HaveSameWeights(a, b);
    // Two periodic curves that already agree in order and denominator skip this, and their sum
    // stays periodic. Otherwise the products below need open curves.
    if (a.order != b.order || !haveCommonDenominator) {
        a = SplineCurveClamp(a);
        b = SplineCurveClamp(b);
    }
    // a / v + b / w = (a w + b v) / (v w). Both products carry the weight v w and have the same
    // order and knots, so their control points can be combined directly.
    if (!haveCommonDenominator)
        return Combined(ProductByBlossoms(a, WeightsOf(b)), sign, ProductByBlossoms(b, WeightsOf(a)));
    a = SplineCurveRaiseOrder(a, order);
    b = SplineCurveRaiseOrder(b, order);
    // Control points correspond only once order and knots agree, and raising the order changes the
    // knots, so this comes last.
    SplineCurveShareKnots(a, b);
    return Combined(std::move(a), sign, b);
}

/// The derivatives of all coordinates, and of the weight.
BSplineCurve2d Hodograph(const BSplineCurve2d& curve)
{
    BSplineCurve2d derivative = curve;
    // The derivative of a piecewise constant curve has no lower order to go to. It keeps order 1
    // and its knots, with all control points 0.
    derivative.order = std::max(curve.order - 1, 1);
    if (curve.order < 2) {
        derivative.controlPoints.assign(curve.controlPoints.size(), {});
        return derivative;
    }
    derivative.controlPoints.pop_back();
    for (int i = 0; i < derivative.controlPointCount(); ++i) {
        // A control point between equal knots has no say.
        const double reach = curve.knots[i + curve.order] - curve.knots[i + 1];
        const double factor = reach > 0.0 ? (curve.order - 1) / reach : 0.0;
        derivative.controlPoints[i] = factor * (curve.controlPoints[i + 1] - curve.controlPoints[i]);
    }
    // One control point and one order less need two knots less, one from each end.
    derivative.knots = RyGeKnotVector({curve.knots.begin() + 1, curve.knots.end() - 1});
    return derivative;
}

void SetWeightsToOne(BSplineCurve2d& curve)
{
    for (WeightedPoint& p : curve.controlPoints)
        p.w = 1.0;
}

}  // namespace

std::optional<BSplineCurve2d> SplineCurveProduct(const BSplineCurve2d& a, const BSplineCurve2d& b,
                                                 ProductMethod method)
{
    BSplineCurve2d first = SplineCurveClamp(a), second = SplineCurveClamp(b);
    if (!BringTogether(first, second)) return std::nullopt;
    return method == ProductMethod::subdivision ? ProductBySubdivision(first, second)
                                                : ProductByBlossoms(first, second);
}

std::optional<BSplineCurve2d> SplineCurveDotProduct(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    std::optional<BSplineCurve2d> product = SplineCurveProduct(a, b);
    if (!product) return std::nullopt;
    product->dimension = 1;
    // Adding up the coordinates over the common weight gives the dot product as a function in x.
    for (WeightedPoint& p : product->controlPoints)
        p = {p.x + p.y + p.z, 0.0, 0.0, p.w};
    return product;
}

std::optional<BSplineCurve2d> SplineCurveSum(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    return AddOrSubtract(a, b, 1.0);
}

std::optional<BSplineCurve2d> SplineCurveDifference(const BSplineCurve2d& a, const BSplineCurve2d& b)
{
    return AddOrSubtract(a, b, -1.0);
}

BSplineCurve2d SplineCurveRaiseOrder(const BSplineCurve2d& curve, int order)
{
    // A curve that is already of this order or higher comes back untouched, so a periodic one is
    // not clamped.
    if (order <= curve.order) return curve;
    const BSplineCurve2d open = SplineCurveClamp(curve);
    // A product with 1.
    BSplineCurve2d one = open;
    // Orders add up to one less than their sum: from 3 to 5 the constant needs order 3, as 3 + 3 -
    // 1 = 5. Its weights are 1 and leave those of the curve unchanged in value.
    one.order = order - curve.order + 1;
    one.controlPoints.assign(one.order, {1.0, 1.0, 1.0, 1.0});
    std::vector<double> knots(one.order, open.startParam());
    knots.resize(2 * one.order, open.endParam());
    one.knots = RyGeKnotVector(std::move(knots));
    return ProductByBlossoms(open, one);
}

BSplineCurve2d SplineCurveDerivative(const BSplineCurve2d& curve)
{
    const BSplineCurve2d open = SplineCurveClamp(curve);
    BSplineCurve2d derivative = Hodograph(open);
    // The weights of a polynomial curve are all 1, so their differences are 0 and would make the
    // result impossible to divide by.
    if (!curve.rational) {
        SetWeightsToOne(derivative);
        return derivative;
    }
    // (x / w)' = (x' w - x w') / w^2
    const BSplineCurve2d weights = WeightsOf(open);
    BSplineCurve2d numerator = Combined(ProductByBlossoms(derivative, weights), -1.0,
                                        ProductByBlossoms(open, WeightsOf(derivative)));
    BSplineCurve2d denominator = ProductByBlossoms(weights, weights);
    // The numerator is one order lower, since a derivative is part of each of its products: at
    // order 4 it has 6 and w^2 has 7. Its own weights mean nothing until those of the denominator
    // replace them below.
    numerator = SplineCurveRaiseOrder(numerator, denominator.order);
    SplineCurveShareKnots(numerator, denominator);
    for (int i = 0; i < numerator.controlPointCount(); ++i)
        numerator.controlPoints[i].w = denominator.controlPoints[i].w;
    return numerator;
}

std::optional<BSplineCurve2d> SplineCurveIntegral(const BSplineCurve2d& curve)
{
    // The integral of a rational curve is in general no rational curve.
    if (curve.rational) return std::nullopt;
    const BSplineCurve2d open = SplineCurveClamp(curve);
    BSplineCurve2d integral = open;
    integral.order = open.order + 1;
    // Starting from 0 makes the integral 0 at the start of the range. Each control point then adds
    // its value times the mean knot distance in its reach: a constant 2 of order 1 over 0 to 3
    // gives 0 and 6.
    integral.controlPoints = {{0.0, 0.0, 0.0, 0.0}};
    for (int i = 0; i < open.controlPointCount(); ++i) {
        WeightedPoint next = integral.controlPoints.back();
        next += (open.knots[i + open.order] - open.knots[i]) / open.order * open.controlPoints[i];
        integral.controlPoints.push_back(next);
    }
    SetWeightsToOne(integral);
    // A clamped curve of one order more needs each end knot once more.
    integral.knots.insertAt(0, open.knots[0]);
    integral.knots.insertAt(integral.knots.length(), open.endParam());
    return integral;
}

std::vector<double> SplineCurveRoots(const BSplineCurve2d& function, double tolerance, double value)
{
    std::vector<double> roots;
    const auto add = [&](double t) {
        // A root on the border of two pieces is found by both. Those less than 10 tolerances
        // behind the last one kept are dropped, which relies on the pieces coming in ascending
        // order.
        if (roots.empty() || t - roots.back() >= 10.0 * tolerance) roots.push_back(t);
    };
    const BSplineCurve2d curve = SplineCurveBezierToBSpline(function);
    for (const BezierPiece& piece : SplineCurveBezierPieces(curve)) {
        // The weight is positive, so that x - value w is 0 with x / w - value.
        std::vector<double> heights;
        for (const WeightedPoint& p : piece.points)
            heights.push_back(p.x - value * p.w);
        for (const double t : RootsOfHeights(heights))
            add(std::lerp(piece.from, piece.to, t));
    }
    return roots;
}

DoubleMatrix BasisGramMatrix(const RyGeKnotVector& knots, int order, int otherOrder)
{
    // Cuts the outer knots so that the lower basis is clamped over the same range; `otherOrder`
    // must not exceed `order`. Orders 4 and 2 on 0, 0, 0, 0, 1, 2, 2, 2, 2 leave 0, 0, 1, 2, 2,
    // for a matrix of 5 by 3.
    const int outside = order - otherOrder;
    const auto functionsOn = [](const RyGeKnotVector& own, int ownOrder) {
        BSplineCurve2d functions;
        functions.order = ownOrder;
        functions.knots = own;
        functions.controlPoints.resize(own.length() - ownOrder);
        return functions;
    };
    const BSplineCurve2d rows = functionsOn(knots, order);
    const BSplineCurve2d columns =
        functionsOn(RyGeKnotVector({knots.begin() + outside, knots.end() - outside}), otherOrder);

    DoubleMatrix gram(rows.controlPointCount(), columns.controlPointCount());
    // Between two knots the product of two basis functions is a polynomial of degree order +
    // otherOrder - 2. Gauss nodes chosen for that degree integrate it exactly, up to rounding.
    ForEachGaussNode(knots, order, order + otherOrder - 2, [&](double t, double weight) {
        const BasisValues a = SplineCurveCoxDeBoorBasis(rows, t), b = SplineCurveCoxDeBoorBasis(columns, t);
        // At one parameter just `order` and `otherOrder` neighbouring functions can differ from 0,
        // so a node touches a small block and the matrix is banded.
        for (int i = 0; i < order; ++i) {
            for (int j = 0; j < otherOrder; ++j)
                gram(a.first + i, b.first + j) += weight * a.values[i] * b.values[j];
        }
    });
    return gram;
}

}  // namespace BSplineAux
