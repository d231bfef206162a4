/*
 * Holds the fit points of a spline with their parameters, tangents and corners, and keeps these in
 * step while points are changed. Changes of the points lead to updateParamsFrom, which calculates
 * the parameters by the chosen parametrisation, or leaves custom ones alone, and then notifies.
 * With custom parameters, therefore, a method that adds or removes a point must change knots_
 * itself. The free functions at the end go the other way and find the parametrisation that
 * explains given parameters.
 */
#include "norvane/geometry/splines/RyGeImpFitData3d.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "norvane/geometry/kernel/RyGeMatrix3d.h"

using namespace Norvane::Ko::detail;

namespace {

// Points 4 apart get a step of 2 by the square root, 1 when uniform, and 4 otherwise.
double StepBetween(const RyGePoint3d& a, const RyGePoint3d& b, KnotParametrization parametrization)
{
    switch (parametrization) {
        case KnotParametrization::squareRootOfChord:
            return std::sqrt(a.distanceTo(b));
        case KnotParametrization::uniform:
            return 1.0;
        default:
            return a.distanceTo(b);
    }
}

}  // namespace

RyGeImpFitData3d::RyGeImpFitData3d(std::span<const RyGePoint3d> points, KnotParametrization parametrization,
                                   const RyGeTol& fitTolerance)
    : RyGeImpPolyline3d(points), parametrization_(parametrization), fitTolerance_(fitTolerance)
{
    // While the base class is constructed, a virtual call can't reach the override here and
    // parametrization_ isn't set yet, so the parameters are settled now.
    updateParams();
}

void RyGeImpFitData3d::updateParamsFrom(int first)
{
    if (parametrization_ != KnotParametrization::custom) {
        // Each parameter builds on the one before it, so a change at `first` shifts all later
        // ones. Distances 4 and 9 give 0, 4, 13 by chords and 0, 2, 5 by square roots.
        knots_.removeFrom(first);
        for (int i = knots_.length(); i < controlPointCount(); ++i)
            knots_.insertAt(
                i, i == 0 ? 0.0 : knots_[i - 1] + StepBetween(points_[i - 1], points_[i], parametrization_));
    }
    interval_ = knotRange();
    NotifyModified(*this);
}

void RyGeImpFitData3d::setStartTangent(const RyGeVector3d& tangent)
{
    startTangent_ = tangent;
    // When there is a tangent for each point, the first and last of them equal startTangent_ and
    // endTangent_. Every setter keeps this up.
    if (!tangents_.empty()) tangents_.front() = tangent;
    NotifyModified(*this);
}

void RyGeImpFitData3d::setEndTangent(const RyGeVector3d& tangent)
{
    endTangent_ = tangent;
    if (!tangents_.empty()) tangents_.back() = tangent;
    NotifyModified(*this);
}

bool RyGeImpFitData3d::setTangents(std::span<const RyGeVector3d> tangents)
{
    const int count = static_cast<int>(tangents.size());
    // Closed data of five points take four or five tangents. With four, the first one is repeated
    // for the last point.
    const bool repeatsFirst = count > 0 && count == controlPointCount() - 1 && isClosed();
    if (count == 0 || (count != controlPointCount() && !repeatsFirst)) return false;
    tangents_.assign(tangents.begin(), tangents.end());
    if (repeatsFirst) tangents_.push_back(tangents.front());
    startTangent_ = tangents_.front();
    endTangent_ = tangents_.back();
    NotifyModified(*this);
    return true;
}

void RyGeImpFitData3d::setCornerIndices(std::vector<int> indices)
{
    // Of five points only 1 to 3 can be corners. The list must stay sorted and free of duplicates,
    // as removeCoincidentPoints searches it by bisection.
    std::erase_if(indices, [this](int i) { return i < 1 || i > controlPointCount() - 2; });
    std::sort(indices.begin(), indices.end());
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
    corners_ = std::move(indices);
    NotifyModified(*this);
}

bool RyGeImpFitData3d::setFitParams(std::span<const double> params)
{
    // A NaN could slip through the test for order, because every comparison with it is false.
    // Equal neighbours are accepted.
    const bool areFinite =
        std::all_of(params.begin(), params.end(), [](double param) { return std::isfinite(param); });
    if (static_cast<int>(params.size()) != controlPointCount() || !areFinite ||
        !std::is_sorted(params.begin(), params.end()))
        return false;
    // Has to precede updateParams, which would otherwise replace the given parameters.
    parametrization_ = KnotParametrization::custom;
    knots_ = RyGeKnotVector({params.begin(), params.end()}, knots_.tolerance());
    updateParams();
    return true;
}

void RyGeImpFitData3d::setFitPoints(std::span<const RyGePoint3d> points)
{
    // Reads controlPointCount() points, so the span must hold at least that many.
    std::copy_n(points.begin(), controlPointCount(), points_.begin());
    updateParams();
}

void RyGeImpFitData3d::makeClosed()
{
    if (controlPointCount() < 2) return;
    // The point is copied first, since a reference into points_ could be lost when the array grows
    // for the insertion.
    if (!isClosed()) insertPointAt(controlPointCount(), RyGePoint3d(points_[0]));
    updateParams();
    if (startTangent_.isEqualTo(RyGeZeroVector3d)) {
        // Across the seam the parameter grows as it does on both sides.
        const int last = controlPointCount() - 1;
        const double way = points_[0].distanceTo(points_[1]) + points_[last - 1].distanceTo(points_[last]);
        const double growth = knots_[1] - knots_[0] + knots_[last] - knots_[last - 1];
        // Points 3 and 1 away from the seam, with uniform steps of 1, give a length of (3 + 1) / 2
        // = 2. Without any growth of the parameter the length is 1.
        setStartTangent((growth > 0.0 ? way / growth : 1.0) * (points_[1] - points_[last - 1]).normalized());
    }
    // A start tangent that was already given wins over the end tangent.
    setEndTangent(startTangent_);
}

double RyGeImpFitData3d::paramForPointAt(int i, const RyGePoint3d& point) const
{
    const int count = controlPointCount();
    if (count == 0) return 0.0;
    if (i > 0 && i < count) {
        const double before = points_[i - 1].distanceTo(point), behind = point.distanceTo(points_[i]);
        // A point 1 from its predecessor and 3 from its successor, whose parameters are 2 and 6,
        // gets 3. If it coincides with both, it gets the middle.
        const double fraction = before + behind > 0.0 ? before / (before + behind) : 0.5;
        return std::lerp(knots_[i - 1], knots_[i], fraction);
    }
    // Beyond the ends the parameter grows as it does on the whole way between them.
    double way = 0.0;
    for (int j = 1; j < count; ++j)
        way += points_[j - 1].distanceTo(points_[j]);
    // Parameters from 0 to 10 over a way of 20 make the speed 0.5. A point 4 beyond the end then
    // gets 12, and one 4 before the start gets -2.
    const double range = knots_[count - 1] - knots_[0], speed = way > 0.0 && range > 0.0 ? range / way : 1.0;
    return i == 0 ? knots_[0] - speed * point.distanceTo(points_[0])
                  : knots_[count - 1] + speed * point.distanceTo(points_[count - 1]);
}

void RyGeImpFitData3d::insertPointAt(int i, const RyGePoint3d& point)
{
    // Corners at or behind the new point move up by one. The new point itself is no corner.
    for (int& corner : corners_)
        corner += corner >= i ? 1 : 0;
    tangents_.clear();
    // Done before the point goes in, because paramForPointAt expects points_ and knots_ still
    // without it.
    if (parametrization_ == KnotParametrization::custom) knots_.insertAt(i, paramForPointAt(i, point));
    RyGeImpPolyline3d::insertPointAt(i, point);
}

void RyGeImpFitData3d::removePointAt(int i)
{
    std::erase(corners_, i);
    for (int& corner : corners_)
        corner -= corner > i ? 1 : 0;
    tangents_.clear();
    if (parametrization_ == KnotParametrization::custom) knots_.removeAt(i);
    RyGeImpPolyline3d::removePointAt(i);
    // Comes last because it needs the new number of points. With corners 1 and 3 of five points,
    // removing point 4 makes 3 the end, and it is dropped.
    setCornerIndices(std::move(corners_));  // an end is no corner
}

void RyGeImpFitData3d::removeCoincidentPoints(const RyGeTol& tol)
{
    const int count = controlPointCount();
    if (count < 2) return;
    const bool isCustom = parametrization_ == KnotParametrization::custom;
    std::vector<int> kept = {0};
    for (int i = 1; i < count; ++i) {
        // Compared with the last point kept, not with the direct predecessor, so that many tiny
        // steps in a row still add up to a point that stays.
        const int last = kept.back();
        if (!points_[i].isEqualTo(points_[last], tol) && !(isCustom && knots_[i] <= knots_[last]))
            kept.push_back(i);
    }
    if (static_cast<int>(kept.size()) == count) return;
    // The end of the curve must not move, so the last point takes the place of the last one kept.
    // Of six points, 0, 2, 4 become 0, 2, 5 when 5 coincides with 4.
    kept.back() = count - 1;

    std::vector<double> params;
    std::vector<int> corners;
    for (int i = 0; i < static_cast<int>(kept.size()); ++i) {
        // Copying within the array works because kept[i] is never less than i, so no point is
        // overwritten before it is read.
        points_[i] = points_[kept[i]];
        params.push_back(knots_[kept[i]]);
        if (std::binary_search(corners_.begin(), corners_.end(), kept[i])) corners.push_back(i);
    }
    points_.setLogicalLength(static_cast<int>(kept.size()));
    knots_ = RyGeKnotVector(params, knots_.tolerance());
    tangents_.clear();
    // Needs the shortened points_. Unless they are custom, the parameters just taken over are
    // calculated again here.
    updateParams();
    setCornerIndices(std::move(corners));
}

bool RyGeImpFitData3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    const auto* data = dynamic_cast<const RyGeImpFitData3d*>(&other);
    const auto isSame = [&tol](const RyGeVector3d& a, const RyGeVector3d& b) { return a.isEqualTo(b, tol); };
    return data && RyGeImpPolyline3d::isEqualTo(other) && parametrization_ == data->parametrization_ &&
           fitTolerance_.pointTol == data->fitTolerance_.pointTol &&
           fitTolerance_.vectorTol == data->fitTolerance_.vectorTol &&
           isSame(startTangent_, data->startTangent_) && isSame(endTangent_, data->endTangent_) &&
           std::equal(tangents_.begin(), tangents_.end(), data->tangents_.begin(), data->tangents_.end(),
                      isSame);
}

RyGeVector3d RyGeImpFitData3d::transformed(const RyGeVector3d& tangent, const RyGeMatrix3d& transform) const
{
    RyGeVector3d result;
    result.setToProduct(transform, tangent);
    const double before = tangent.length(), after = result.length();
    // A tangent that vanishes is returned as it is, which also keeps the divisions below from
    // having a zero divisor.
    if (!(after > RyGeDefaultTol.vectorTol)) return result;
    // A tangent is way per parameter, so it depends on how the parameters grow with the points. At
    // a scale of 4 a tangent of length 1 keeps that length with chords, gets 2 with square roots
    // and 4 when the parameters don't change.
    switch (parametrization_) {
        case KnotParametrization::chordLength:
            return before / after * result;
        case KnotParametrization::squareRootOfChord:
            return std::sqrt(before / after) * result;
        default:
            return result;
    }
}

void RyGeImpFitData3d::transformBy(const RyGeMatrix3d& transform)
{
    startTangent_ = transformed(startTangent_, transform);
    endTangent_ = transformed(endTangent_, transform);
    for (RyGeVector3d& tangent : tangents_)
        tangent = transformed(tangent, transform);
    RyGeImpPolyline3d::transformBy(transform);
}

void RyGeImpFitData3d::reverseParam()
{
    std::swap(startTangent_, endTangent_);
    // The parameter now runs the other way, which turns the sign of every derivative.
    startTangent_ = -startTangent_;
    endTangent_ = -endTangent_;
    std::reverse(tangents_.begin(), tangents_.end());
    for (RyGeVector3d& tangent : tangents_)
        tangent = -tangent;
    // Reversing the list as well as the indices keeps it ascending: of five points, corners 1 and
    // 2 become 2 and 3.
    std::reverse(corners_.begin(), corners_.end());
    for (int& corner : corners_)
        corner = controlPointCount() - 1 - corner;
    RyGeImpPolyline3d::reverseParam();
}

bool RyGeImpFitData3d::isOnWithParam(const RyGePoint3d& point, double& param, const RyGeTol& tol) const
{
    for (int i = 0; i < controlPointCount(); ++i) {
        // The first match wins, so the seam of closed data gives the start parameter. Without a
        // match, param is still filled from the polyline.
        if (!points_[i].isEqualTo(point, tol)) continue;
        param = knots_[i];
        return true;
    }
    param = paramOf(point, tol);
    return false;
}

namespace Norvane::Ko::detail {

namespace {

constexpr double paramTolerance = 1e-10;

/// Two points have any parametrisation in proportion, so theirs has to be exact.
bool IsStep(const RyGePoint3d& a, const RyGePoint3d& b, double step, KnotParametrization parametrization)
{
    const double difference = std::abs(StepBetween(a, b, parametrization) - step);
    return parametrization == KnotParametrization::uniform ? difference == 0.0 : difference < paramTolerance;
}

bool HasParametrization(std::span<const RyGePoint3d> points, std::span<const double> params,
                        KnotParametrization parametrization)
{
    if (parametrization == KnotParametrization::custom) return true;
    // Needs at least two points, which the caller has checked.
    const double firstStep = params[1] - params[0];
    if (points.size() == 2) return IsStep(points[0], points[1], firstStep, parametrization);

    const double first = StepBetween(points[0], points[1], parametrization);
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Uniform parameters have to be 0, 1, 2 and so on themselves. For the others, ratios are
        // compared by cross multiplication, which avoids a division: distances 2 and 4 with
        // parameters 0, 1, 3 give 2 * 2 - 4 * 1 = 0.
        double difference = params[i] - static_cast<double>(i);
        if (parametrization != KnotParametrization::uniform)
            difference = i < 2 ? 0.0
                               : (params[i] - params[i - 1]) * first -
                                     StepBetween(points[i - 1], points[i], parametrization) * firstStep;
        if (!(std::abs(difference) <= paramTolerance)) return false;
    }
    return true;
}

}  // namespace

std::optional<KnotParametrization> DetectKnotParametrization(std::span<const RyGePoint3d> points,
                                                             std::span<const double> params,
                                                             std::optional<KnotParametrization> preferred)
{
    using enum KnotParametrization;
    if (points.size() != params.size() || points.size() < 2) return {};
    const auto fits = [&](KnotParametrization kind) { return HasParametrization(points, params, kind); };
    // Custom fits everything, so for two points a preference for it is passed over in favour of a
    // more telling answer.
    if (preferred && (points.size() > 2 || *preferred != custom) && fits(*preferred)) return preferred;
    const std::array<KnotParametrization, 4> ofTwo = {chordLength, squareRootOfChord, uniform, custom};
    const std::array<KnotParametrization, 4> ofMany = {uniform, squareRootOfChord, chordLength, custom};
    // The order decides when several fit, as with evenly spaced points at 0, 1, 2, where uniform
    // wins. The search always succeeds, because custom comes last.
    const auto& order = points.size() == 2 ? ofTwo : ofMany;
    return *std::find_if(order.begin(), order.end(), fits);
}

}  // namespace Norvane::Ko::detail
