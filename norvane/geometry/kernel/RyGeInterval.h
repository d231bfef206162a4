#pragma once

#include <cmath>

/// The parameter range of a curve. An end that is not bounded has no value.
struct RyGeInterval {
    double lower = 0.0;
    double upper = 0.0;
    double tolerance = 1e-12;
    bool boundedAbove = false;
    bool boundedBelow = false;

    constexpr explicit RyGeInterval(double tol = 1e-12) : tolerance(tol) {}
    /// Bounded at both ends.
    constexpr RyGeInterval(double lowerBound, double upperBound, double tol = 1e-12)
        : lower(lowerBound), upper(upperBound), tolerance(tol), boundedAbove(true), boundedBelow(true)
    {
    }

    bool isBounded() const { return boundedAbove && boundedBelow; }
};

/// Same ends within the tolerance of the first interval. Values of unbounded ends don't count.
inline bool RyGeIntervalEquals(const RyGeInterval& a, const RyGeInterval& b)
{
    const auto sameEnd = [&a](bool boundedA, double endA, bool boundedB, double endB) {
        return boundedA == boundedB && (!boundedA || std::abs(endA - endB) <= a.tolerance);
    };
    return sameEnd(a.boundedAbove, a.upper, b.boundedAbove, b.upper) &&
           sameEnd(a.boundedBelow, a.lower, b.boundedBelow, b.lower);
}
