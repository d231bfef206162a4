/*
 * Turns a curve into points, either as many as a chord tolerance demands or a given number at
 * equal parameter steps. The first way halves a range until its chord stays close to the curve,
 * and appends the samples in the order in which the range is run through. The second replaces
 * missing ends by a finite range and leaves out the last point where a closed curve runs on
 * smoothly.
 */
#include <algorithm>
#include <cmath>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace {

CurveSample SampleAt(const RyGeImpCurve3d& curve, double param)
{
    std::array<RyGeVector3d, 2> derivs;
    const RyGePoint3d point = curve.evalPointAndDerivs(param, derivs);
    return {param, point, derivs[0], derivs[1]};
}

/// Appends the samples behind `a` up to `b`.
void SampleChord(const RyGeImpCurve3d& curve, const CurveSample& a, const CurveSample& b, double tol,
                 int depth, std::vector<CurveSample>& samples)
{
    // A curve may well cross its chord in the middle, but hardly at the other two places, too.
    const auto isNearCurve = [&](double fraction) {
        const RyGePoint3d onCurve = curve.evalPoint(std::lerp(a.parameter, b.parameter, fraction));
        // The curve is compared with the chord at the same fraction, not at the nearest place. A
        // straight run at uneven speed is therefore halved too: with x = t * t from 0 to 1, the
        // middle is at 0.25 against 0.5 on the chord.
        const double distance = onCurve.distanceTo(a.point + fraction * (b.point - a.point));
        // A distance that is not finite counts as near; halving would not cure it and would go on
        // down to the depth limit.
        return distance < tol || !std::isfinite(distance);
    };
    constexpr int mostHalvings = 20;
    if (depth == mostHalvings ||
        (isNearCurve(0.5) && isNearCurve(0.31026371807130004) && isNearCurve(0.6897362819287)))
    {
        // `a` is already in the list, from the caller or as the end of the chord before.
        samples.push_back(b);
        return;
    }
    const CurveSample middle = SampleAt(curve, 0.5 * (a.parameter + b.parameter));
    SampleChord(curve, a, middle, tol, depth + 1, samples);
    SampleChord(curve, middle, b, tol, depth + 1, samples);
}

}  // namespace

std::vector<CurveSample> RyGeImpCurve3d::sampleByChordTolerance(double fromParam, double toParam,
                                                                double chordTol) const
{
    // Rounding alone would keep chords from coming any closer.
    const double tol = chordTol > RyGeDefaultTol.pointTol ? chordTol : RyGeDefaultTol.pointTol;
    std::vector<CurveSample> samples = {SampleAt(*this, fromParam)};
    const CurveSample end = SampleAt(*this, toParam);
    // The first sample is passed as a copy, because a reference into the vector would dangle once
    // it grows.
    SampleChord(*this, CurveSample(samples[0]), end, tol, 0, samples);
    return samples;
}

namespace {

/// The interval, or a part of an unbounded one.
RyGeInterval SampledInterval(const RyGeImpCurve3d& curve)
{
    constexpr double farAway = 1000.0;
    const RyGeInterval interval = curve.getInterval();
    if (interval.isBounded()) return interval;
    if (interval.boundedBelow) return {interval.lower, interval.lower + farAway};
    if (interval.boundedAbove) return {interval.upper - farAway, interval.upper};
    return {-farAway, farAway};
}

/// Whether a closed curve has no corner where its ends meet.
bool GoesOnAtStart(const RyGeImpCurve3d& curve, const RyGeInterval& interval)
{
    double period;
    if (curve.isPeriodic(period, false)) return true;
    RyGeVector3d atStart, atEnd;
    curve.evalPointAndDerivs(interval.lower, {&atStart, 1});
    curve.evalPointAndDerivs(interval.upper, {&atEnd, 1});
    // The whole derivatives are compared, so a jump in speed counts as a corner as well.
    return atStart.isEqualTo(atEnd);
}

}  // namespace

std::vector<CurvePoint> RyGeImpCurve3d::samplePoints(int count) const
{
    std::vector<CurvePoint> samples;
    if (count <= 0) return samples;
    samples.reserve(count);
    const RyGeInterval interval = SampledInterval(*this);
    const double step = (interval.upper - interval.lower) / (count - 1.0);
    double param = interval.lower;
    for (int i = 0; i < count; ++i, param += step)
        samples.push_back({param, evalPoint(param)});
    // The last sample would repeat the first. Five samples of a circle over 0 to 2 pi are a
    // quarter turn apart, and four remain. At a corner both stay, as their directions differ.
    if (isClosed() && GoesOnAtStart(*this, interval)) samples.pop_back();
    return samples;
}
