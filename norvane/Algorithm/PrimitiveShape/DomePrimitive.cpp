/*
 * Models a half ball on a tank of the same radius: on the dome's side of the centre, distances
 * count from the centre, on the other side from the axis. An axis of length zero stands for a
 * plain ball. ShapeFit starts from the ball already in `sphere`, refines it once as a ball and six
 * times with differently tilted axes, and keeps the best. As refine changes the object it is
 * called on, even when it fails, it runs on copies.
 */
#include "norvane/Algorithm/PrimitiveShape/DomePrimitive.h"

#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

#include "norvane/core/fitting/LeastSquares.h"

namespace Norvane::Ko::detail {

RyGeVector3d DomePrimitive::outwardsAt(const RyGePoint3d& p) const
{
    const RyGeVector3d v = p - sphere.centre;
    const double height = v.dotProduct(axis_);
    // With the centre at the origin, the axis along z and p = (3, 4, -2), this gives (3, 4, 0),
    // which is 5 from the axis. A zero axis makes the height 0 and so keeps v.
    return height < 0.0 ? v - height * axis_ : v;
}

double DomePrimitive::SignedDistance(const RyGePoint3d& p) const
{
    // More of the tank tells no more about its dome.
    constexpr double longestTank = 1.0;  // in radii
    if ((p - sphere.centre).dotProduct(axis_) < -longestTank * sphere.radius)
        return std::numeric_limits<double>::infinity();
    return outwardsAt(p).length() - sphere.radius;
}

void DomePrimitive::DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                               std::pair<double, double>* out) const
{
    *out = {std::abs(SignedDistance(p)), outwardsAt(p).normalized().dotProduct(n)};
}

bool DomePrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d*, bool)
{
    // So many times the squared distances from a ball would a tank make by chance.
    constexpr double byChance = 0.9;
    constexpr int sides = 6;
    constexpr double tilt = std::numbers::pi / 3.0;
    RyGeVector3d seen;
    for (std::size_t i = 0; i < count; ++i)
        seen += (points[i] - sphere.centre).normalized();
    if (!(seen.length() > 0.0)) return false;
    seen = seen.normalized();

    DomePrimitive best = *this;
    best.axis_ = {0.0, 0.0, 0.0};
    // If the ball leaves 100, a tank has to get below 90. A failed ball fit gives infinity, and
    // then a tank with any finite sum wins.
    double least = byChance * best.refine(points, count);
    // Scanners see one side of a dome: its axis is somewhere aslant to that.
    const RyGeVector3d u = seen.perpendicularVector(), v = seen.crossProduct(u);
    for (int i = 0; i < sides; ++i) {
        const double turn = 2.0 * std::numbers::pi * i / sides;
        DomePrimitive trial = *this;
        trial.axis_ = std::cos(tilt) * seen + std::sin(tilt) * (std::cos(turn) * u + std::sin(turn) * v);
        const double squares = trial.refine(points, count);
        if (!(squares < least)) continue;
        least = squares;
        best = trial;
    }
    if (!std::isfinite(least)) return false;
    *this = best;
    return true;
}

double DomePrimitive::refine(const RyGePoint3d* points, std::size_t count)
{
    constexpr double tolerance = 1e-6;
    const DomePrimitive start = *this;
    const double size = start.sphere.radius;
    const bool isBall = axis_.lengthSquared() == 0.0;
    const RyGeVector3d u = isBall ? RyGeVector3d{1, 0, 0} : axis_.perpendicularVector();
    const RyGeVector3d v = isBall ? RyGeVector3d{0, 1, 0} : axis_.crossProduct(u);
    double sum = 0.0;
    // All numbers start at 1, as the solver likes them.
    const auto distances = [&](std::span<const double> x, std::span<double> residuals) {
        sphere.centre = start.sphere.centre + size * RyGeVector3d{x[0] - 1.0, x[1] - 1.0, x[2] - 1.0};
        sphere.radius = x[3] * size;
        // A ball has only four numbers, so x[4] and x[5] may not be read for it.
        if (!isBall) axis_ = (start.axis_ + (x[4] - 1.0) * u + (x[5] - 1.0) * v).normalized();
        sum = 0.0;
        for (std::size_t i = 0; i < count; ++i) {
            // Measured in radii of the start, hence the factor size * size in the answer.
            // SignedDistance would not do here: its infinity for points far down the tank would
            // spoil the sum.
            residuals[i] = (outwardsAt(points[i]).length() - sphere.radius) / size;
            sum += residuals[i] * residuals[i];
        }
        return sphere.radius > 0.0;
    };
    std::array<double, 6> x;
    x.fill(1.0);
    const std::span<double> numbers(x.data(), isBall ? 4 : 6);
    return MinimiseSquares(distances, count, tolerance, numbers) ? size * size * sum
                                                                 : std::numeric_limits<double>::infinity();
}

}  // namespace Norvane::Ko::detail
