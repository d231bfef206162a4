/*
 * Fits a bend of pipe that runs on straight at both ends. The constructor derives a first middle
 * direction and angle range from the points, and `ShapeFit` then improves nine numbers together by
 * least squares. The fit and both distance methods rest on `outwardsAt`, which holds a point's
 * angle within the range: past an end the direction stays fixed, so the tube goes on along the
 * tangent there.
 */
#include "norvane/Algorithm/PrimitiveShape/ElbowPrimitive.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/numeric/Directions.h"

namespace Norvane::Ko::detail {

ElbowPrimitive::ElbowPrimitive(const PrimitiveShapesNS::Torus& start, std::span<const RyGePoint3d> points,
                               double tolerance)
    : torus(start), tolerance_(tolerance)
{
    // Each point adds a direction of length 1 in the plane of the bend, so far points weigh no
    // more than near ones. Points all around a ring can cancel out; any direction across the axis
    // then serves.
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points) {
        const RyGeVector3d v = p - torus.centre;
        sum += (v - v.dotProduct(torus.axis) * torus.axis).normalized();
    }
    middle_ = sum.length() > 0.0 ? sum.normalized() : torus.axis.perpendicularVector();
    // Needs `middle_`, from which the angles count. Points from -0.3 to 0.5 give `before_` 0.3 and
    // `after_` 0.5; neither starts below 0.
    for (const RyGePoint3d& p : points) {
        before_ = std::max(before_, -angleOf(p));
        after_ = std::max(after_, angleOf(p));
    }
    fitted = true;
}

double ElbowPrimitive::angleOf(const RyGePoint3d& p) const
{
    const RyGeVector3d v = p - torus.centre;
    return std::atan2(v.dotProduct(torus.axis.crossProduct(middle_)), v.dotProduct(middle_));
}

bool ElbowPrimitive::isBesideElbow(const RyGePoint3d& p) const
{
    const double angle = angleOf(p);
    return -before_ <= angle && angle <= after_;
}

RyGeVector3d ElbowPrimitive::outwardsAt(const RyGePoint3d& p) const
{
    // `std::clamp` needs its bounds in order, so `before_ + after_` must not be negative.
    const double angle = std::clamp(angleOf(p), -before_, after_);
    return std::cos(angle) * middle_ + std::sin(angle) * torus.axis.crossProduct(middle_);
}

double ElbowPrimitive::SignedDistance(const RyGePoint3d& p) const
{
    // More of the pipes tells no more about the elbow.
    constexpr double longestPipe = 1.0;  // in radii of the bend
    const RyGeVector3d v = p - torus.centre, outwards = outwardsAt(p);
    const double across = v.dotProduct(outwards), height = v.dotProduct(torus.axis);
    // What is left of `v` is the way along the straight pipe, zero beside the elbow. Rounding
    // could make the difference slightly negative, hence the maximum.
    const double along = std::sqrt(std::max(0.0, v.lengthSquared() - across * across - height * height));
    if (along > longestPipe * torus.majorRadius) return std::numeric_limits<double>::infinity();
    // With radii 4 and 1, a point at `across` 4 and `height` 3 lies 2 outside the wall. Inside the
    // pipe the result is negative.
    return std::hypot(across - torus.majorRadius, height) - torus.minorRadius;
}

void ElbowPrimitive::DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                                std::pair<double, double>* out) const
{
    const RyGeVector3d v = p - torus.centre, outwards = outwardsAt(p);
    const RyGeVector3d fromPipe =
        (v.dotProduct(outwards) - torus.majorRadius) * outwards + v.dotProduct(torus.axis) * torus.axis;
    *out = {std::abs(SignedDistance(p)), fromPipe.normalized().dotProduct(n)};
}

bool ElbowPrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d*, bool)
{
    // More points tell hardly more, but take as much longer.
    constexpr std::size_t enough = 300;
    // 1000 points give a step of 3 and 334 used ones, the last at index 999. Below 600 points all
    // are used.
    const std::size_t step = std::max<std::size_t>(1, count / enough), used = (count + step - 1) / step;
    const ElbowPrimitive start = *this;
    const double size = start.torus.majorRadius;
    const RyGeVector3d axis = start.torus.axis, along = axis.crossProduct(start.middle_);
    // All nine numbers start at 1, as the solver likes them.
    const auto set = [&](std::span<const double> x) {
        // Shifts count in bend radii: 1.1 moves the centre by a tenth of one.
        torus.centre = start.torus.centre +
                       size * ((x[0] - 1.0) * start.middle_ + (x[1] - 1.0) * along + (x[2] - 1.0) * axis);
        torus.axis = (axis + (x[3] - 1.0) * start.middle_ + (x[4] - 1.0) * along).normalized();
        torus.majorRadius = x[5] * start.torus.majorRadius;
        torus.minorRadius = x[6] * start.torus.minorRadius;
        // The tilted axis is no longer perpendicular to the old middle, which `angleOf` relies on.
        middle_ = (start.middle_ - start.middle_.dotProduct(torus.axis) * torus.axis).normalized();
        before_ = x[7] * start.before_;
        after_ = x[8] * start.after_;
    };
    const auto distances = [&](std::span<const double> x, std::span<double> residuals) {
        set(x);
        const bool isElbow =
            0.0 < torus.minorRadius && torus.minorRadius < torus.majorRadius && before_ + after_ >= 0.0;
        if (!isElbow) return false;
        for (std::size_t i = 0; i < used; ++i) {
            const RyGePoint3d& p = points[i * step];
            const RyGeVector3d v = p - torus.centre;
            const double off = v.dotProduct(outwardsAt(p)) - torus.majorRadius;
            // Division by the starting radius frees the residuals of the unit. Unlike in
            // `SignedDistance`, points far along a pipe still count.
            residuals[i] = (std::hypot(off, v.dotProduct(torus.axis)) - torus.minorRadius) / size;
        }
        return true;
    };
    std::array<double, 9> x;
    x.fill(1.0);
    if (!MinimiseSquares(distances, used, tolerance_, x)) {
        *this = start;
        return false;
    }
    // Beyond all points an end may be anywhere.
    double first = 0.0, last = 0.0;
    for (std::size_t i = 0; i < count; ++i) {
        const double angle = angleOf(points[i]);
        first = std::min(first, angle);
        last = std::max(last, angle);
    }
    // A fitted 0.8 shrinks to 0.5 if the farthest point on that side is at -0.5. `first` and
    // `last` began at 0, so the bounds are in order.
    before_ = std::clamp(before_, 0.0, -first);
    after_ = std::clamp(after_, 0.0, last);
    const auto [azimuth, polarAngle] = AnglesOfDirection(torus.axis);
    torus.alpha = azimuth;
    torus.beta = polarAngle;
    return true;
}

}  // namespace Norvane::Ko::detail
