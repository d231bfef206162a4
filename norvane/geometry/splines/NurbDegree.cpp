/*
 * Raises the degree of a spline curve, removes single knots, appends another curve and forms
 * derivative curves. Joining builds on the other steps: joinWith works on a copy, and joinNurbs
 * brings the weights and degrees of both curves into line before it strings their knots and points
 * together and has removeKnot merge the joint. The fit data are dropped along the way and not
 * rebuilt here.
 */
#include <algorithm>

#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"

using namespace Norvane::Ko::detail;

void RyGeImpNurbCurve3d::elevateDegree(int increase)
{
    if (isEmpty() || increase < 1) return;
    setPeriodic(false);
    for (int i = 0; i < increase; ++i)
        changeKnots(RyGeKnotVector(1, knots_), degree_ + 1);
    fitData_.reset();
    NotifyModified(*this);
}

void RyGeImpNurbCurve3d::removeKnot(double t, const RyGeTol& tol)
{
    t = knots_.snap(t);
    const RyGeInterval range = knotRange();
    const double tolerance = knots_.tolerance();
    if (isPeriodic_ || !(t - range.lower > tolerance && range.upper - t > tolerance)) return;

    const auto withoutOne = [this, t] {
        RyGeKnotVector knots = knots_;
        knots.removeAt(static_cast<int>(std::lower_bound(knots.begin(), knots.end(), t) - knots.begin()));
        return knots;
    };
    const int multiplicity = knots_.multiplicityOf(t);
    // Without a knot at t, lower_bound in withoutOne would find the next greater one and remove
    // that instead.
    if (multiplicity == 0) return;
    // More than `order()` knots have no effect.
    for (int i = multiplicity; i > order(); --i)
        changeKnots(withoutOne());

    // A trial on copies: the knot is removed and put back, and it is redundant if every control
    // point returns to its place within the tolerance.
    RyGeImpNurbCurve3d simpler = *this;
    simpler.changeKnots(withoutOne());
    RyGeImpNurbCurve3d again = simpler;
    again.changeKnots(knots_);
    bool isSame = true;
    for (int i = 0; i < controlPointCount(); ++i)
        isSame = isSame && hasSameControlPoint(i, again, i, tol);
    if (isSame) changeKnots(simpler.knots_);
    fitData_.reset();
    NotifyModified(*this);
}

void RyGeImpNurbCurve3d::scaleWeights(double factor)
{
    weights_.resize(controlPointCount(), 1.0);
    for (double& weight : weights_)
        weight *= factor;
}

bool RyGeImpNurbCurve3d::joinNurbs(const RyGeImpNurbCurve3d& other, const RyGeTol& tol)
{
    if (isPeriodic_ || other.isPeriodic_ || isEmpty() || other.isEmpty()) return false;
    RyGeImpNurbCurve3d next = other;
    trimKnots(startParam(), endParam());
    next.trimKnots(next.startParam(), next.endParam());

    // The weights must agree at the joint for the two end points to merge, and a common factor
    // does not change a curve. With 2 at this end and 0.5 at the other start, the other weights
    // are multiplied by 4.
    if (isRational()) {
        next.scaleWeights(weights_.back() / next.weightAt(0));
    } else if (next.isRational()) {
        scaleWeights(next.weights_.front());
    }
    elevateDegree(next.degree_ - degree_);
    next.elevateDegree(degree_ - next.degree_);

    const double joint = knots_[knots_.length() - 1], shift = joint - next.knots_[0];
    // The first knots of `next` are the joint again. A clamped cubic on 0 to 1 followed by one on
    // 5 to 7 has the shift -4, skips four 5s and appends four 3s.
    for (int i = order(); i < next.knots_.length(); ++i)
        knots_.insertAt(knots_.length(), next.knots_[i] + shift);
    for (const RyGePoint3d& point : next.points_)
        points_.append(point);
    weights_.insert(weights_.end(), next.weights_.begin(), next.weights_.end());
    removeKnot(joint, tol);
    interval_ = knotRange();
    NotifyModified(*this);
    return true;
}

std::unique_ptr<RyGeImpCurve3d> RyGeImpNurbCurve3d::joinWith(const RyGeImpCurve3d& other,
                                                             const RyGeTol& tol) const
{
    if (const auto* next = dynamic_cast<const RyGeImpNurbCurve3d*>(&other)) {
        auto joined = std::make_unique<RyGeImpNurbCurve3d>(*this);
        if (joined->joinNurbs(*next, tol)) return joined;
    }
    return RyGeImpSplineEnt3d::joinWith(other, tol);
}

RyGeImpNurbCurve3d RyGeImpNurbCurve3d::getDerivativeCurve(int order) const
{
    if (isEmpty()) return *this;
    if (order > degree_) return {};
    RyGeImpNurbCurve3d result = *this;
    if (order > 0) result.fitData_.reset();
    for (int step = 0; step < order; ++step) {
        const RyGeImpNurbCurve3d source = result;
        const auto weighted = [&source](int i) { return source.weightAt(i) * source.points_[i].asVector(); };
        result.points_.removeAll();
        for (int i = 0; i + 1 < source.controlPointCount(); ++i) {
            // Between two knots that are the same the curve may jump.
            const double gap = source.knots_[i + source.degree_ + 1] - source.knots_[i + 1];
            // With degree 3, a gap of 2 and a difference of 4, the new coordinate is 3 / 2 * 4 =
            // 6.
            const double factor = gap > 0.0 ? source.degree_ / gap : 0.0;
            result.points_.append(RyGeOrigin3d + factor * (weighted(i + 1) - weighted(i)));
        }
        result.weights_.clear();
        result.knots_.removeFrom(source.knots_.length() - 1);
        result.knots_.removeAt(0);
        --result.degree_;
    }
    return result;
}
