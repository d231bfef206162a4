/*
 * Stores a NURBS curve as degree, knots, control points and optional weights, and evaluates it
 * span by span. A new shape goes through set, which checks it and unrolls a periodic curve, so
 * that evaluation can treat it like an open one. For a parameter, evaluate wraps it into the
 * period, finds its span, hands the points of that span to RyGeEvalDataNurbCrv and divides the
 * weights out. Fit data describe the same shape, so they are transformed and reversed with it, and
 * dropped when control points are set directly.
 */
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "norvane/geometry/numeric/LinearSystem.h"

using namespace Norvane::Ko::detail;

RyGeImpNurbCurve3d::RyGeImpNurbCurve3d()
    : RyGeImpNurbCurve3d(1, RyGeKnotVector({0.0, 0.0, 1.0, 1.0}),
                         std::array<RyGePoint3d, 2>{{{0.0, 0.0, 0.0}, {1.0, 0.0, 0.0}}})
{
}

RyGeImpNurbCurve3d::RyGeImpNurbCurve3d(int degree, const RyGeKnotVector& knots,
                                       std::span<const RyGePoint3d> points, std::span<const double> weights)
    : RyGeImpSplineEnt3d(EntityKind::nurbCurve)
{
    set(degree, knots, points, weights);
}

namespace {

RyGeKnotVector BezierKnots(std::size_t pointCount, double from, double to)
{
    // The degree is one less than the number of points, so each end knot comes degree + 1 times.
    // Four points from 0 to 1 give 0, 0, 0, 0, 1, 1, 1, 1.
    std::vector<double> knots(pointCount, from);
    knots.insert(knots.end(), pointCount, to);
    return RyGeKnotVector(std::move(knots));
}

/// How far along the tangents their lines come closest, in lengths of a tangent; 1 when only one of them
/// leads there, -1 when neither does.
double TangentLineMeetParam(const RyGePoint3d& start, const RyGeVector3d& startTangent,
                            const RyGePoint3d& end, const RyGeVector3d& endTangent)
{
    const RyGeVector3d way = end - start;
    // Looks for a and b with start + a * startTangent = end - b * endTangent. These are three
    // equations for two unknowns, so the answer is the best fit when the lines pass each other in
    // space.
    DoubleMatrix tangents(3, 2);
    DoubleVector lengths(3);
    int row = 0;
    for (double RyGeVector3d::* axis : {&RyGeVector3d::x, &RyGeVector3d::y, &RyGeVector3d::z}) {
        tangents(row, 0) = startTangent.*axis;
        tangents(row, 1) = endTangent.*axis;
        lengths[row++] = way.*axis;
    }
    constexpr double singular = 1e-12;
    // The solution replaces the right side: lengths[0] is a and lengths[1] is b.
    PseudoInverse(tangents, lengths, singular);

    // The smallest length from 0 to 1 goes first, then the smallest beyond 1. Lengths 0.5 and 3
    // give 0.5, while 2 and 3 give 2.
    double inside = 1.0, beyond = 1.0;
    const double first = lengths[0], second = lengths[1];
    if (first >= 0.0 && first <= 1.0) inside = first;
    if (first > 1.0) beyond = first;
    if (second >= 0.0 && second < inside) inside = second;
    if (second > 1.0 && second < beyond) beyond = second;
    if (inside < 1.0) return inside;
    if (beyond > 1.0) return beyond;
    return first < 0.0 && second < 0.0 ? -1.0 : 1.0;
}

}  // namespace

RyGeImpNurbCurve3d::RyGeImpNurbCurve3d(std::span<const RyGePoint3d> controlPoints)
    : RyGeImpNurbCurve3d(static_cast<int>(controlPoints.size()) - 1,
                         BezierKnots(controlPoints.size(), 0.0, 1.0), controlPoints)
{
}

RyGeImpNurbCurve3d::RyGeImpNurbCurve3d(const RyGePoint3d& start, const RyGeVector3d& startTangent,
                                       const RyGePoint3d& end, const RyGeVector3d& endTangent,
                                       double fromParam, double toParam)
    : RyGeImpSplineEnt3d(EntityKind::nurbCurve)
{
    constexpr double partOfWay = 0.64, withoutMeeting = 4.0;
    const double meeting = TangentLineMeetParam(start, startTangent, end, endTangent);
    const double reach = meeting < 0.0 ? withoutMeeting : partOfWay * meeting;
    // The tangents give the directions at the ends, but not the exact derivatives there: a cubic
    // starts with 3 * reach * startTangent / (toParam - fromParam).
    const std::array<RyGePoint3d, 4> points = {start, start + reach * startTangent, end - reach * endTangent,
                                               end};
    set(3, BezierKnots(points.size(), fromParam, toParam), points);
}

RyGeImpNurbCurve3d& RyGeImpNurbCurve3d::operator=(const RyGeImpNurbCurve3d& other)
{
    RyGeImpSplineEnt3d::operator=(other);
    degree_ = other.degree_;
    weights_ = other.weights_;
    isPeriodic_ = other.isPeriodic_;
    fitData_ = other.fitData_;
    // Last, so that whoever is notified finds all members already copied.
    NotifyModified(*this);
    return *this;
}

namespace {

bool IsAscending(const RyGeKnotVector& knots)
{
    // Order alone isn't enough: a NaN can pass this test, since it compares as neither less nor
    // greater, and infinite knots can be in order too.
    return std::is_sorted(knots.begin(), knots.end()) &&
           std::all_of(knots.begin(), knots.end(), [](double knot) { return std::isfinite(knot); });
}

}  // namespace

bool RyGeImpNurbCurve3d::set(int degree, const RyGeKnotVector& knots, std::span<const RyGePoint3d> points,
                             std::span<const double> weights)
{
    const int knotCount = knots.length(), pointCount = static_cast<int>(points.size());
    // Seven points of a cubic make an open curve with 11 knots, or one period with 7 or 8. Nothing
    // is changed until all checks have passed.
    const bool isOpen = pointCount > degree && knotCount == pointCount + degree + 1;
    const bool isPeriod = !isOpen && knotCount > std::max(degree, 1) &&
                          (knotCount == pointCount || knotCount == pointCount + 1);
    if (degree < 0 || !(isOpen || isPeriod) || !IsAscending(knots)) return false;

    const int outer = isOpen ? degree : 0;
    // The curve runs only between these two knots, and that range must not be empty.
    if (!(knots[outer] < knots[knotCount - 1 - outer])) return false;

    // The last points of a period still have their part in the start of the next one.
    const int ownCount = isOpen ? pointCount : knotCount - 1;
    const int repeated = isOpen ? 0 : degree;
    // Shifts the points by the degree and repeats them in a circle. A cubic with five points of
    // its own reads 2, 3, 4, 0, 1, 2, 3, 4. The inner sum keeps the index from being negative.
    const auto source = [&](int i) { return ((i - repeated) % ownCount + ownCount) % ownCount; };
    // Weights count only when there is one for each point. With any other number the curve has
    // none.
    const bool isRational = weights.size() == points.size();
    // Built apart from the members, so that `points` and `weights` may even refer to this curve's
    // own arrays.
    RyArray<RyGePoint3d> newPoints(ownCount + repeated);
    std::vector<double> newWeights;
    for (int i = 0; i < ownCount + repeated; ++i) {
        newPoints.append(points[source(i)]);
        if (isRational) newWeights.push_back(weights[source(i)]);
    }
    degree_ = degree;
    knots_ = isOpen ? knots : knots.continuedPeriodically(degree);
    points_ = std::move(newPoints);
    weights_ = std::move(newWeights);
    isPeriodic_ = isPeriod;
    fitData_.reset();
    interval_ = knotRange();
    if (isOpen && !knots.isClamped(degree)) clampTo(interval_.lower, interval_.upper);
    NotifyModified(*this);
    return true;
}

void RyGeImpNurbCurve3d::setControlPointAt(int i, const RyGePoint3d& point)
{
    // In a periodic curve the first points repeat the last ones, and both copies have to change.
    // With eight points of a cubic the step is 5, so setting point 6 also sets point 1.
    const int step = isPeriodic_ ? controlPointCount() - degree_ : controlPointCount();
    for (int same = i % step; same < controlPointCount(); same += step)
        points_[same] = point;
    fitData_.reset();
    NotifyModified(*this);
}

bool RyGeImpNurbCurve3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (!RyGeImpSplineEnt3d::isEqualTo(other, tol)) return false;
    const auto& curve = static_cast<const RyGeImpNurbCurve3d&>(other);
    const auto areSame = [](const auto& a, const auto& b, double tolerance) {
        // Lists of different length are unequal, so a curve without weights differs from one whose
        // weights are all 1.
        return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                          [tolerance](double x, double y) { return std::abs(x - y) <= tolerance; });
    };
    return degree_ == curve.degree_ && areSame(knots_, curve.knots_, knots_.tolerance()) &&
           areSame(weights_, curve.weights_, tol.pointTol);
}

void RyGeImpNurbCurve3d::transformBy(const RyGeMatrix3d& transform)
{
    if (fitData_) fitData_->transformBy(transform);
    RyGeImpSplineEnt3d::transformBy(transform);
}

void RyGeImpNurbCurve3d::setInterval(const RyGeInterval& interval, bool notify)
{
    RyGeImpSplineEnt3d::setInterval(interval, false);
    const RyGeInterval part = interval_;
    // A periodic curve can't be limited to a part of its period, so it is made an ordinary one
    // first. That may change the interval, which is why it is saved and put back.
    if (!RyGeIntervalEquals(part, knotRange())) setPeriodic(false);
    interval_ = part;
    if (notify) NotifyIntervalChanged(*this);
}

void RyGeImpNurbCurve3d::reverseParam()
{
    std::reverse(weights_.begin(), weights_.end());
    if (fitData_) fitData_->reverseParam();
    RyGeImpSplineEnt3d::reverseParam();
}

double RyGeImpNurbCurve3d::wrapParam(double param) const
{
    if (!isPeriodic_ || !std::isfinite(param)) return param;
    // The end is not the start, not even when it comes with a rounding error.
    constexpr double roundings = 5.0 * std::numeric_limits<double>::epsilon();
    const RyGeInterval range = knotRange();
    if (param >= range.lower - roundings * std::abs(range.lower) &&
        param <= range.upper + roundings * std::abs(range.upper))
        return param;
    // fmod keeps the sign of its first argument, hence the two cases. In a range from 2 to 6, 7
    // becomes 3 and 1 becomes 5.
    const double period = range.upper - range.lower, fromStart = std::fmod(param - range.lower, period);
    return fromStart < 0.0 ? range.upper + fromStart : range.lower + fromStart;
}

/// A place near the polynomial that begins at a knot. Measured from there, the derivatives of a small curve
/// far from the origin don't drown in the rounding of its coordinates.
RyGePoint3d RyGeImpNurbCurve3d::originOfSpan(int knot) const
{
    const RyGePoint3d &first = points_[knot - degree_], &last = points_[knot];
    // The difference of two such numbers isn't rounded, so that the curve still meets both points exactly.
    const auto isNear = [](double a, double b) { return std::abs(b - a) <= 0.5 * std::abs(a); };
    // Decided for each axis on its own: 100 and 140 give 100, while 100 and 160 give 0.
    return {isNear(first.x, last.x) ? first.x : 0.0, isNear(first.y, last.y) ? first.y : 0.0,
            isNear(first.z, last.z) ? first.z : 0.0};
}

RyGeEvalDataNurbCrv RyGeImpNurbCurve3d::spanFrom(int knot, const RyGePoint3d& origin) const
{
    const int first = knot - degree_;
    // `knot` is the index at which the span starts, so its control points are knot - degree_ to
    // knot. The knots are borrowed from this curve and must not change while the result is in use.
    RyGeEvalDataNurbCrv span(degree_, knots_.begin() + first);
    for (int i = 0; i <= degree_; ++i)
        span.setControlPoint(i, RyGeOrigin3d + (points_[first + i] - origin), weightAt(first + i));
    return span;
}

void RyGeImpNurbCurve3d::evaluate(int derivCount, RyGeCurveEvalRecord& record) const
{
    const int count = std::clamp(derivCount, 0, 3);
    // `known` counts the point as well as the derivatives, so a record that already holds enough
    // is left alone.
    if (record.known > count) return;
    record.point = RyGeOrigin3d;
    record.derivatives = {};
    record.known = count + 1;
    // An empty curve leaves the origin and zero derivatives, and the record still counts as known.
    if (isEmpty()) return;

    const double t = wrapParam(record.parameter);
    std::array<WeightedPoint, 4> values;
    // At its end the curve is still what leads there, also where a corner follows.
    const int span = spanAt(t == interval_.upper ? std::nextafter(t, interval_.lower) : t);
    const RyGePoint3d origin = originOfSpan(span);
    spanFrom(span, origin).evaluate(t, std::span(values).first(count + 1));
    const auto vectorOf = [&values](int i) { return RyGeVector3d{values[i].x, values[i].y, values[i].z}; };

    // The weighted point is the weight times the point, and is differentiated as a product.
    const double unit = 1.0 / values[0].w;
    const RyGeVector3d point = isRational() ? unit * vectorOf(0) : vectorOf(0);
    auto& derivatives = record.derivatives;
    for (int order = 1; order <= count; ++order) {
        derivatives[order - 1] = vectorOf(order);
        if (!isRational()) continue;
        // Starts with the term that contains the point itself. The loop adds those with lower
        // derivatives, which are finished by then because the orders ascend. For order 3 the
        // binomials are 3 and 3.
        RyGeVector3d rest = values[order].w * point;
        double binomial = 1.0;
        for (int i = 1; i < order; ++i) {
            binomial *= static_cast<double>(order + 1 - i) / i;
            rest += binomial * values[order - i].w * derivatives[i - 1];
        }
        derivatives[order - 1] = unit * (derivatives[order - 1] - rest);
    }
    // Only the point gets the origin back, since a shift doesn't change derivatives.
    record.point = origin + point;
    record.applyTransform();
}
