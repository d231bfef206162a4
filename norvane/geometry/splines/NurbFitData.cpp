/*
 * Turns fit data, which are points with parameters, tangents and corners, into a cubic curve and
 * back. For the way in, interpolate refreshes the parameters, then either relaxes a copy of the
 * points and draws one smooth cubic through them, or works piece by piece between corners; it
 * stores the data once the curve is set. For the way back, buildFitData reads points and tangents
 * off the curve at its knots.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "norvane/geometry/splines/CubicInterpolation.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

namespace {

// A view into the data, valid until their points change. There must be at least one point, as the
// address of the first is taken.
std::span<const RyGePoint3d> FitPoints(const RyGeImpFitData3d& data)
{
    return {&data.controlPointAt(0), static_cast<std::size_t>(data.controlPointCount())};
}

std::span<const double> FitParams(const RyGeImpFitData3d& data)
{
    return {data.knots().begin(), data.knots().end()};
}

/// Within which two neighbouring fit points were meant to be one: up to the rounding of their coordinates,
/// and up to a millionth of what lies between others. A curve through both would have to run along the short
/// line between them, and to swing far out for it.
RyGeTol TolOfFitPoints(const RyGeImpFitData3d& data)
{
    RyGeTol tol = RyGeDefaultTol;
    // Parameters of their own say that the curve rests there.
    if (data.parametrization() == KnotParametrization::custom) return tol;
    constexpr double slight = 1e-6;
    const std::span<const RyGePoint3d> points = FitPoints(data);
    double length = 0.0;
    for (std::size_t i = 1; i < points.size(); ++i) {
        length += points[i].distanceTo(points[i - 1]);
        tol = TolNear(points[i - 1], points[i], tol);
    }
    // Ten points along a length of 100 give 1e-6 * 100 / 10 = 1e-5, unless the tolerance is
    // already larger.
    tol.pointTol = std::max(tol.pointTol, slight * length / static_cast<double>(points.size()));
    return tol;
}

CubicSpline Interpolate(RyGeImpFitData3d data)
{
    // More than two tangents belong to the points one by one, so no point may be removed on this
    // way.
    if (data.tangents().size() > 2)
        return InterpolateTangents(FitParams(data), FitPoints(data), data.tangents());
    // Read before the removal, so that points which all fall into one still keep the range of the
    // curve.
    const double from = data.startParam(), to = data.endParam();
    data.removeCoincidentPoints(TolOfFitPoints(data));
    if (data.controlPointCount() == 1) {
        // A range of no length would make the equations of the interpolation divide by 0, so 5 to
        // 5 becomes 5 to 6.
        const std::array<double, 2> ends = {from, to > from ? to : from + 1.0};
        const RyGePoint3d point = data.controlPointAt(0);
        return InterpolatePoints(ends, std::array{point, point}, {}, {});
    }
    return InterpolatePoints(FitParams(data), FitPoints(data), data.startTangent(), data.endTangent());
}

RyGeImpNurbCurve3d CurveOf(const CubicSpline& spline)
{
    return {3, RyGeKnotVector(spline.knots), spline.points};
}

/// The fit tolerance, but not so much that a small closed curve shrinks to its start.
double LargestMove(const RyGeImpFitData3d& data)
{
    const double tolerance = data.fitTolerance().pointTol;
    if (!data.isClosed()) return tolerance;
    double farthest = 0.0;
    for (const RyGePoint3d& point : FitPoints(data))
        farthest = std::max(farthest, point.distanceTo(data.controlPointAt(0)));
    // With a tolerance of 5 and the farthest point 2 away, points move by at most 1.8, which
    // leaves that one at least 0.2 from the start.
    return std::min(tolerance, 0.9 * farthest);
}

/// Moves the inner fit points as far as the tolerance allows towards the one cubic polynomial that leaves and
/// reaches the ends like the curve through all points.
void RelaxToTolerance(RyGeImpFitData3d& data)
{
    const int last = data.controlPointCount() - 1;
    if (!(data.fitTolerance().pointTol > RyGeDefaultTol.pointTol) || last < 2) return;
    const double largestMove = LargestMove(data);
    const std::span<const double> params = FitParams(data);
    const double start = params.front(), range = params.back() - start;
    if (!(range > 0.0)) return;

    // The tangents are taken before a point moves, and they fill in only where the data have none.
    // They stay in the data for the interpolation that follows.
    const RyGeImpNurbCurve3d exact = CurveOf(Interpolate(data));
    RyGeVector3d tangent;
    exact.evalPointAndDerivs(exact.startParam(), {&tangent, 1});
    if (data.startTangent().isEqualTo(RyGeZeroVector3d)) data.setStartTangent(tangent);
    exact.evalPointAndDerivs(exact.endParam(), {&tangent, 1});
    if (data.endTangent().isEqualTo(RyGeZeroVector3d)) data.setEndTangent(tangent);

    std::vector<RyGePoint3d> points(FitPoints(data).begin(), FitPoints(data).end());
    // A cubic Bezier curve has its inner control points a third of the end derivatives away from
    // its ends: with a range of 6 and the tangent (1, 0, 0), that is 2 along x.
    const double third = range / 3.0;
    const std::array<RyGePoint3d, 4> controlPoints = {
        points.front(), points.front() + third * data.startTangent(),
        points.back() - third * data.endTangent(), points.back()};
    const RyGeImpNurbCurve3d smooth(controlPoints);
    for (int i = 1; i < last; ++i) {
        const RyGeVector3d way = smooth.evalPoint((params[i] - start) / range) - points[i];
        // With a largest move of 1, a way of 4 is cut to a quarter, and one of 0.5 is gone in
        // full. If both are 0, the quotient is NaN, for which std::min returns its first argument,
        // so 1.0 has to come first.
        points[i] += std::min(1.0, largestMove / std::max(way.length(), largestMove)) * way;
    }
    data.setFitPoints(points);
}

/// Lets another cubic follow on `spline`, which ends where that one starts.
void AppendAtCorner(CubicSpline& spline, std::span<const double> knots, std::span<const RyGePoint3d> points)
{
    if (spline.points.empty()) {
        spline = {{knots.begin(), knots.end()}, {points.begin(), points.end()}};
        return;
    }
    // The shared corner keeps three knots and one point, which lets a cubic bend there: 0 0 0 0 1
    // 1 1 1 and 1 1 1 1 2 2 2 2 become 0 0 0 0 1 1 1 2 2 2 2, with 7 points for 11 knots.
    spline.knots.pop_back();
    spline.knots.insert(spline.knots.end(), knots.begin() + 4, knots.end());
    spline.points.insert(spline.points.end(), points.begin() + 1, points.end());
}

std::vector<double> ValuesOf(const std::vector<KnotGroup>& groups)
{
    std::vector<double> values;
    for (const KnotGroup& group : groups)
        values.push_back(group.value);
    return values;
}

}  // namespace

namespace {

bool IsFinite(const RyGeImpFitData3d& data)
{
    const auto isFinitePoint = [](const RyGePoint3d& p) {
        return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
    };
    const auto isFinite = [](double param) { return std::isfinite(param); };
    return std::ranges::all_of(FitPoints(data), isFinitePoint) &&
           std::ranges::all_of(FitParams(data), isFinite);
}

}  // namespace

RyGeImpNurbCurve3d::RyGeImpNurbCurve3d(const RyGeImpFitData3d& fitData)
    : RyGeImpSplineEnt3d(EntityKind::nurbCurve)
{
    interpolate(fitData);
}

bool RyGeImpNurbCurve3d::interpolate(RyGeImpFitData3d data)
{
    data.updateParams();  // a transform of the data leaves them behind, but not the tangents
    if (data.controlPointCount() == 0 || !IsFinite(data)) return false;
    CubicSpline spline;
    if (data.cornerIndices().empty()) {
        // A copy, so that the stored data keep the points as given and a later interpolation does
        // not relax them twice.
        RyGeImpFitData3d relaxed = data;
        RelaxToTolerance(relaxed);
        spline = Interpolate(relaxed);
    } else {
        // Reads the pieces of the present curve, so it has to run before set replaces them.
        spline = interpolateBetweenCorners(data);
    }
    if (!set(3, RyGeKnotVector(spline.knots), spline.points)) return false;
    fitData_ = data;
    return true;
}

std::vector<KnotGroup> RyGeImpNurbCurve3d::knotGroupsInRange() const
{
    const RyGeKnotVector knots = knotsOfPeriod();
    return GroupKnots({knots.begin(), knots.end()}, knots.tolerance());
}

bool RyGeImpNurbCurve3d::fits(const RyGeImpFitData3d& data, const std::vector<double>& params, int first,
                              int last) const
{
    for (int i = first; i <= last; ++i) {
        if (!evalPoint(params[i]).isEqualTo(data.controlPointAt(i))) return false;
    }
    // The fit data may count their parameters in another unit.
    const double unit = (data.endParam() - data.startParam()) / (params.back() - params.front());
    const auto hasTangent = [&](double param, const RyGeVector3d& tangent) {
        RyGeVector3d own;
        evalPointAndDerivs(param, {&own, 1});
        return tangent.isEqualTo(RyGeZeroVector3d) || own.isEqualTo(unit * tangent, {1e-10, 1e-10});
    };
    return (first > 0 || hasTangent(params.front(), data.startTangent())) &&
           (last + 1 < data.controlPointCount() || hasTangent(params.back(), data.endTangent()));
}

// Keeps the pieces of the present curve that still go through their points and interpolates the
// others anew, so a moved point can leave the pieces beyond its corners as they are.
CubicSpline RyGeImpNurbCurve3d::interpolateBetweenCorners(const RyGeImpFitData3d& data) const
{
    const int count = data.controlPointCount();
    std::vector<double> params;
    if (!isEmpty()) params = ValuesOf(knotGroupsInRange());
    const bool hasSameKnots = degree_ == 3 && static_cast<int>(params.size()) == count;
    if (!hasSameKnots) params.assign(FitParams(data).begin(), FitParams(data).end());
    // Fit parameters from 0 to 10 over knots from 0 to 2 give 5: a tangent of 1 per fit parameter
    // is 5 per knot unit.
    const double unit = (data.endParam() - data.startParam()) / (params.back() - params.front());

    // With six points and a corner at index 2 the pieces are 0 to 2 and 2 to 5; both contain the
    // corner.
    std::vector<int> ends = data.cornerIndices();
    ends.push_back(count - 1);
    CubicSpline result;
    int first = 0;
    for (const int last : ends) {
        if (!(params[first] < params[last])) continue;  // the points are one, and so are their corners
        RyGeImpNurbCurve3d piece = *this;
        if (hasSameKnots && fits(data, params, first, last)) {
            piece.clampTo(params[first], params[last]);
        } else {
            RyGeImpFitData3d part(FitPoints(data).subspan(first, last + 1 - first));
            part.setFitParams(std::span(params).subspan(first, last + 1 - first));
            // At a corner the part gets no tangent, and its second derivative is zero there.
            if (first == 0) part.setStartTangent(unit * data.startTangent());
            if (last == count - 1) part.setEndTangent(unit * data.endTangent());
            piece = CurveOf(Interpolate(part));
        }
        AppendAtCorner(result, {piece.knots_.begin(), piece.knots_.end()},
                       {piece.points_.begin(), piece.points_.end()});
        first = last;
    }
    return result.points.empty() ? Interpolate(data) : result;
}

void RyGeImpNurbCurve3d::buildFitData(std::optional<KnotParametrization> preferred)
{
    fitData_.reset();
    if (degree_ != 3 || isEmpty()) return;
    std::vector<KnotGroup> groups = knotGroupsInRange();
    groups.front().multiplicity = groups.back().multiplicity = 1;  // an end is no corner
    const std::vector<double> params = ValuesOf(groups);
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> tangents;
    std::vector<int> corners;
    bool isSmooth = true;
    for (const KnotGroup& group : groups) {
        if (group.multiplicity >= degree_) corners.push_back(static_cast<int>(points.size()));
        isSmooth = isSmooth && group.multiplicity == 1;
        points.push_back(evalPointAndDerivs(group.value, {&tangents.emplace_back(), 1}));
    }

    const auto parametrization = DetectKnotParametrization(points, params, preferred);
    if (!parametrization) return;
    RyGeImpFitData3d data(points, *parametrization);
    if (*parametrization == KnotParametrization::custom) data.setFitParams(params);
    // The new parameters are in proportion to the old ones, and so are the tangents.
    const double unit = (params.back() - params.front()) / (data.endParam() - data.startParam());
    for (RyGeVector3d& tangent : tangents)
        tangent *= unit;
    // With a double knot but no corner, the end tangents do not determine the curve, so each point
    // keeps its own.
    if (isSmooth || !corners.empty()) {
        data.setStartTangent(tangents.front());
        data.setEndTangent(tangents.back());
    } else {
        data.setTangents(tangents);
    }
    data.setCornerIndices(corners);
    fitData_ = data;
}

void RyGeImpNurbCurve3d::purgeFitData()
{
    fitData_.reset();
    NotifyModified(*this);
}

bool RyGeImpNurbCurve3d::setFitData(std::span<const RyGePoint3d> points, const RyGeVector3d& startTangent,
                                    const RyGeVector3d& endTangent, KnotParametrization parametrization,
                                    const RyGeTol& fitTolerance)
{
    RyGeImpFitData3d data(points, parametrization, fitTolerance);
    // Corners are indices of points, and parameters go with the points one to one, so both are
    // taken over only for the same count.
    if (fitData_ && fitData_->controlPointCount() == data.controlPointCount()) {
        data.setCornerIndices(fitData_->cornerIndices());
        if (parametrization == KnotParametrization::custom) data.setFitParams(FitParams(*fitData_));
    }
    data.setStartTangent(startTangent);
    data.setEndTangent(endTangent);
    if (!interpolate(data)) return false;

    const bool goesOnSmoothly = data.isClosed() && !data.startTangent().isEqualTo(RyGeZeroVector3d) &&
                                data.startTangent().isEqualTo(data.endTangent());
    if (goesOnSmoothly && !isDegenerate()) setPeriodic(true);
    return true;
}

void RyGeImpNurbCurve3d::closeCurve()
{
    if (isClosed()) return;
    trimKnots(startParam(), endParam());
    if (fitData_) {
        RyGeImpFitData3d closed = *fitData_;
        closed.makeClosed();
        interpolate(closed);
        return;
    }

    const auto isFirst = [this](const RyGePoint3d& point) { return point.isEqualTo(points_[0]); };
    // Points at the start and the end that equal the first one are reduced to one: P P A B C P P
    // leaves P A B C, a count of 4.
    const RyGePoint3d* from = std::find_if_not(points_.begin() + 1, points_.end(), isFirst) - 1;
    const RyGePoint3d* to = points_.end();
    while (to > from + 1 && isFirst(to[-1]))
        --to;
    const int count = static_cast<int>(to - from);
    if (count < std::max(degree_, 3)) return;

    RyGeKnotVector knots;
    // One even span for each point: 4 points get the knots 0 to 4.
    for (int i = 0; i <= count; ++i)
        knots.insertAt(i, i);
    // `from` and `to` point into points_, so the points are copied before set replaces them.
    const std::vector<RyGePoint3d> points(from, to);
    std::vector<double> weights;
    if (isRational())
        weights.assign(weights_.begin() + (from - points_.begin()),
                       weights_.begin() + (to - points_.begin()));
    set(degree_, knots, points, weights);
}
