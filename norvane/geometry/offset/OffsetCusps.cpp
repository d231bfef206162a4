/*
 * Finds the parameter ranges where an offset curve runs backwards along its base. A signed
 * function built from the first three derivatives of the base feeds a root search on each stretch.
 * Its zeros and the stretch ends cut the curve into pieces, and the sign at the midpoint of a
 * piece decides whether it belongs to the result. One rounding scale, sampled beforehand, serves
 * both the search and the sign test.
 */
#include "norvane/geometry/offset/OffsetCusps.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "norvane/geometry/numeric/NmFunc.h"

namespace Norvane::Ko::detail {

namespace {

/// How an offset runs along its base: forward where this is positive, backwards where it is negative. It is
/// the cube of the speed of the base times 1 - distance x curvature.
class CuspFunction {
public:
    explicit CuspFunction(const ResolvedOffset& offset)
        : offset_(offset), side_(offset.distance * offset.normal)
    {
    }

    double value(double t)
    {
        moveTo(t);
        const auto& [velocity, acceleration, unused] = at_.derivatives;
        const double speed = velocity.length();
        // On a circle of radius 2 that runs counterclockwise about the normal at unit speed, a
        // distance of 3 gives 1 - 3 x 0.5 = -0.5: backwards.
        return speed * speed * speed + side_.crossProduct(acceleration).dotProduct(velocity);
    }
    double derivative(double t)
    {
        moveTo(t);
        const auto& [velocity, acceleration, third] = at_.derivatives;
        // The product rule also yields side x acceleration times acceleration, but that is zero,
        // so only the term with the third derivative is left.
        const double rate = 3.0 * velocity.length() * velocity.dotProduct(acceleration) +
                            side_.crossProduct(third).dotProduct(velocity);
        // The derivatives are taken along the base. Where t runs against it, the slope over t
        // changes sign while the value doesn't.
        return offset_.sameSense ? rate : -rate;
    }

    /// Of the rounding of the values between two parameters.
    double scale(double from, double to)
    {
        constexpr int steps = 5;
        constexpr double roundings = 1000.0;
        double largest = 0.0;
        for (int i = 0; i <= steps; ++i) {
            // Around a centre of curvature the value itself is nothing but rounding.
            const double size = std::abs(value(std::lerp(from, to, i / static_cast<double>(steps))));
            // Relies on value() having just moved the record to this place.
            const double speed = at_.derivatives[0].length();
            largest = std::max({largest, size, speed * speed * speed});
        }
        return roundings * largest;
    }

private:
    void moveTo(double t)
    {
        const double baseParam = offset_.baseParamOf(t);
        // Lets value() and derivative() share one evaluation at the same parameter.
        if (at_.known > 3 && at_.parameter == baseParam) return;
        at_.moveTo(baseParam);
        offset_.base->evaluate(3, at_);
    }

    const ResolvedOffset& offset_;
    RyGeVector3d side_;
    RyGeCurveEvalRecord at_;
};

/// The ends of the stretches and the zeros between them, ascending and without repetitions.
std::vector<double> FindTurns(CuspFunction& function, const std::vector<double>& ends, double scale)
{
    const int pieces = ends.size() > 2 ? 4 : 21;
    std::vector<double> turns = ends;
    for (std::size_t i = 1; i < ends.size(); ++i) {
        const NmFuncC1 stretch([&function](double t) { return function.value(t); },
                               [&function](double t) { return function.derivative(t); }, ends[i - 1],
                               ends[i]);
        const std::vector<double> zeros = stretch.findAllRoots(pieces, scale);
        turns.insert(turns.end(), zeros.begin(), zeros.end());
    }
    std::ranges::sort(turns);

    constexpr double samePlace = 1e-6;
    const double step = samePlace * std::min(1.0, ends.back() - ends.front());
    const auto isRepeated = [step](double previous, double next) { return next - previous < step; };
    // The first of a cluster survives, so the lower end stays but the upper one can give way to a
    // zero just before it. For a range of 0.5 the step is 5e-7.
    turns.erase(std::unique(turns.begin(), turns.end(), isRepeated), turns.end());
    return turns;
}

}  // namespace

std::vector<RyGeInterval> FindOffsetCuspParams(const RyGeImpOffsetCurve3d& curve)
{
    const ResolvedOffset offset = ResolveOffsetBaseCurve(curve);
    const RyGeInterval interval = curve.getInterval();
    if (offset.base == nullptr || offset.distance == 0.0 || !interval.isBounded()) return {};

    CuspFunction function(offset);
    const double scale = function.scale(interval.lower, interval.upper);
    const double nearZero = scale * std::numeric_limits<double>::epsilon();
    std::vector<double> turns = FindTurns(function, curve.getStretchesOfBase(), scale);
    // Puts the exact upper end back where a zero close to it has taken its place.
    turns.back() = interval.upper;

    std::vector<RyGeInterval> backward;
    for (std::size_t i = 1; i < turns.size(); ++i) {
        // Values within the rounding count as forward, and the negated test also skips NaN.
        if (!(function.value(std::midpoint(turns[i - 1], turns[i])) < -nearZero)) continue;
        // Equality is exact because both sides are copies of one element. With turns 0, 1, 2, 3
        // and signs +, -, - the result is the single range 1 to 3.
        if (!backward.empty() && backward.back().upper == turns[i - 1])
            backward.back().upper = turns[i];
        else
            backward.emplace_back(turns[i - 1], turns[i]);
    }
    return backward;
}

}  // namespace Norvane::Ko::detail
