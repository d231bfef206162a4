#pragma once

#include <cmath>
#include <functional>
#include <random>

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"

/// An arc and, found without it, the points that it should have.
struct ArcWithPoints {
    RyGeImpEllipArc3d arc;
    RyGePoint3d centre;
    RyGeVector3d u, v;  // unit vectors along its axes
    double a, b;        // the radii
    double from, to;    // angles from u towards v

    RyGePoint3d pointAt(double angle) const
    {
        return centre + (a * std::cos(angle) * u + b * std::sin(angle) * v);
    }
};

/// Arcs of all kinds: long and short, flat and round, reversed, full turns.
struct RandomArcs {
    std::mt19937 engine;

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(engine);
    }
    RyGeVector3d vector(double size)
    {
        return {between(-size, size), between(-size, size), between(-size, size)};
    }

    /// Not farther than 1 from `near` in any coordinate; of a circle when `round` says so.
    ArcWithPoints next(const RyGePoint3d& near, bool inPlaneZ0 = false, bool round = false)
    {
        ArcWithPoints result;
        result.centre = near + vector(1.0);
        result.u = vector(1.0);
        result.v = vector(1.0);
        if (inPlaneZ0) result.centre.z = result.u.z = result.v.z = 0.0;
        result.u = 1.0 / result.u.length() * result.u;
        result.v -= result.v.dotProduct(result.u) * result.u;
        result.v = 1.0 / result.v.length() * result.v;
        result.a = between(0.1, 3.0);
        result.b = round || engine() % 4 == 0 ? result.a : between(0.1, 3.0);
        result.from = between(-7.0, 7.0);
        result.to = result.from + (engine() % 3 == 0 ? 2.0 * std::numbers::pi : between(0.01, 6.0));
        Norvane::Ko::detail::SetEllipArcData(result.arc, result.centre, result.u, result.v, result.a,
                                             result.b, result.from, result.to);
        if (engine() % 2 == 0) result.arc.reverseParam();
        return result;
    }
};

/// The smallest value of a function on an interval: every sample below its neighbours, improved between them.
inline double SmallestOf(const std::function<double(double)>& f, double from, double to, int steps = 400)
{
    const auto sample = [&](int i) { return std::lerp(from, to, std::clamp(i, 0, steps) / double(steps)); };
    double smallest = std::min(f(from), f(to));
    for (int i = 0; i <= steps; ++i) {
        double low = sample(i - 1), high = sample(i + 1);
        if (f(sample(i)) > std::min(f(low), f(high))) continue;
        for (int k = 0; k < 50; ++k) {
            const double a = low + (high - low) / 3.0, b = high - (high - low) / 3.0;
            (f(a) < f(b) ? high : low) = f(a) < f(b) ? b : a;
        }
        smallest = std::min(smallest, f(0.5 * (low + high)));
    }
    return smallest;
}
