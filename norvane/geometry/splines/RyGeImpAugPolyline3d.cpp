/*
 * Keeps samples of a curve as a polyline, with each vertex holding the curve's parameter and first
 * two derivatives. CachedCurveSamples ties such a polyline to its curve by a link, and the two
 * onLinked methods answer to changes of that curve: the samples either move along or are dropped.
 * Once the vertices themselves change, updateParamsFrom throws the derivatives away, so
 * hasDerivatives has to be asked before they are read.
 */
#include "norvane/geometry/splines/RyGeImpAugPolyline3d.h"

#include <algorithm>
#include <cmath>

using namespace Norvane::Ko::detail;

RyGeImpAugPolyline3d::RyGeImpAugPolyline3d(std::span<const CurveSample> samples, double chordTolerance)
    : chordTolerance_(chordTolerance)
{
    setTypeCode(EntityKind::augmentedPolyline);
    points_.setPhysicalLength(static_cast<int>(samples.size()));
    derivatives_.reserve(samples.size());
    std::vector<double> params;
    params.reserve(samples.size());
    for (const CurveSample& sample : samples) {
        points_.append(sample.point);
        params.push_back(sample.parameter);
        derivatives_.push_back({sample.firstDerivative, sample.secondDerivative});
    }
    knots_ = RyGeKnotVector(std::move(params));
    interval_ = knotRange();
}

RyGeImpAugPolyline3d::RyGeImpAugPolyline3d(const RyGeImpCurve3d& source, double fromParam, double toParam,
                                           double chordTolerance)
    : RyGeImpAugPolyline3d(source.sampleByChordTolerance(fromParam, toParam, chordTolerance), chordTolerance)
{
    // The constructor above has already set the code for three dimensions; a flat source replaces
    // it with the negative code of the 2d kind.
    if (source.is2d()) setTypeCode(-EntityKind::augmentedPolyline2d);
}

bool RyGeImpAugPolyline3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::augmentedPolyline, EntityKind::augmentedPolyline2d, signedKinds) ||
           isVariant(kind, EntityKind::polyline, EntityKind::polyline2d, signedKinds) ||
           RyGeImpPolyline3d::isKindOf(kind, signedKinds);
}

bool RyGeImpAugPolyline3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (!RyGeImpPolyline3d::isEqualTo(other, tol)) return false;
    const auto& polyline = static_cast<const RyGeImpAugPolyline3d&>(other);
    // Ranges of different length are unequal, so a polyline that lost its derivatives never equals
    // one that still has them.
    return std::ranges::equal(
        derivatives_, polyline.derivatives_,
        [&tol](const Derivatives& a, const Derivatives& b) { return a.first.isEqualTo(b.first, tol); });
}

void RyGeImpAugPolyline3d::move(const RyGeMatrix3d& transform)
{
    for (RyGePoint3d& point : points_)
        point.setToProduct(transform, point);
    for (auto& [first, second] : derivatives_) {
        first.setToProduct(transform, first);
        second.setToProduct(transform, second);
    }
    // The chords are off by a distance, which grows with the scale. The parameters stay as they
    // are.
    chordTolerance_ *= transform.scale();
}

void RyGeImpAugPolyline3d::transformBy(const RyGeMatrix3d& transform)
{
    move(transform);
    NotifyTransformed(*this, transform);
}

void RyGeImpAugPolyline3d::onLinkedModified(RyGeObjectLink& link)
{
    // The link also reaches this object when it is the sampled curve itself. Then link.second is
    // another polyline, and the link is not for this one to remove.
    if (link.rule == RelationRule::polylineOfCurve && link.second == this) RemoveLink(link);
}

void RyGeImpAugPolyline3d::onLinkedTransformed(RyGeObjectLink& link, const RyGeMatrix3d& transform)
{
    // Other scales change the parameters of some curves, and how far the chords are off.
    constexpr double sameScale = 1.0 + 1e-9;
    // Both directions are tested, since a shrinking transform shows only in its inverse: a scale
    // of 0.5 passes the first test, but its inverse has 2.
    if (transform.scale() > sameScale || transform.inverse().scale() > sameScale)
        return onLinkedModified(link);
    if (link.rule == RelationRule::polylineOfCurve && link.second == this) move(transform);
}

void RyGeImpAugPolyline3d::updateParamsFrom(int first)
{
    if (hasDerivatives()) {
        // So far the parameters are those of the source, in which a part of the polyline is given.
        const RyGeInterval whole = knotRange();
        const bool isPart = interval_.lower > whole.lower || interval_.upper < whole.upper;
        // With the whole range in use all parameters are made anew, since source parameters and
        // new ones don't mix. With a part, those before `first` stay, so that the interval keeps
        // its meaning.
        if (!isPart) first = 0;
    }
    // Cleared only after the test above, which depends on them. Later calls then take `first` as
    // it is given.
    derivatives_.clear();
    RyGeImpPolyline3d::updateParamsFrom(first);
}

CurveSample RyGeImpAugPolyline3d::sampleAt(double param) const
{
    const int i = spanAt(param);
    // Between knots 2 and 6 the parameter 3 gives 0.25, and the derivatives are blended in that
    // ratio.
    const double part = (param - knots_[i]) / (knots_[i + 1] - knots_[i]);
    CurveSample sample = {param, evalPoint(param), {}, {}};
    if (hasDerivatives()) {
        const auto between = [part](const RyGeVector3d& a, const RyGeVector3d& b) {
            return a + part * (b - a);
        };
        sample.firstDerivative = between(derivatives_[i].first, derivatives_[i + 1].first);
        sample.secondDerivative = between(derivatives_[i].second, derivatives_[i + 1].second);
    }
    return sample;
}

CurvePieces RyGeImpAugPolyline3d::splitAtParam(double param) const
{
    const double tolerance = knots_.tolerance();
    // Written as a negation so that a NaN is turned down too. A cut within the tolerance of an end
    // gives no pieces.
    if (!(param - interval_.lower > tolerance && interval_.upper - param > tolerance)) return {};
    const auto piece = [this](double from, double to) {
        std::vector<CurveSample> samples = {sampleAt(from)};
        // Each span adds only its end, because its start is the sample before it.
        forEachSpan(from, to, [&](int, double, double end) { samples.push_back(sampleAt(end)); });
        auto result = std::make_unique<RyGeImpAugPolyline3d>(samples, chordTolerance_);
        // The constructor stores a zero pair for every sample. Without this, hasDerivatives would
        // be true for a piece whose source has none.
        if (!hasDerivatives()) result->derivatives_.clear();
        result->setTypeCode(typeCode());
        return result;
    };
    return {piece(interval_.lower, param), piece(param, interval_.upper)};
}

namespace Norvane::Ko::detail {

const RyGeImpAugPolyline3d& CachedCurveSamples(const RyGeImpCurve3d& curve, double fromParam, double toParam,
                                               double chordTolerance)
{
    constexpr int rule = RelationRule::polylineOfCurve;
    constexpr double sameParam = 1e-10;
    for (RyGeObjectLink* link = FindLink(curve, rule); link != nullptr; link = FindLink(curve, rule, link)) {
        if (link->first != &curve) continue;  // the curve is such a polyline itself
        const auto& samples = static_cast<const RyGeImpAugPolyline3d&>(*link->second);
        const RyGeInterval interval = samples.getInterval();
        if (!(std::abs(interval.lower - fromParam) < sameParam &&
              std::abs(interval.upper - toParam) < sameParam))
            continue;
        // Finer samples serve a coarser question: those made for 0.01 are returned for 0.1, while
        // 0.001 has them removed and made again.
        if (samples.chordTolerance() <= chordTolerance) return samples;
        RemoveLink(*link);
        break;
    }
    auto samples = std::make_unique<RyGeImpAugPolyline3d>(curve, fromParam, toParam, chordTolerance);
    const RyGeImpAugPolyline3d& result = *samples;
    // The link has to exist before the release, which would otherwise find nothing that needs the
    // samples.
    LinkObjects(curve, result, rule);
    ReleaseIfUnowned(std::move(samples));  // from here on it lives for the curve
    return result;
}

}  // namespace Norvane::Ko::detail
