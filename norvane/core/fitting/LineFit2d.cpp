/*
 * Three of the fits here find the line through the centroid along which points spread most, by
 * measuring distances square to the line, so vertical lines are no special case until a slope is
 * wanted. Centroid and sums of deviation products go to a shared helper, which takes the direction
 * from an eigenvector. The segment and slope fits start from the plain fit and refine its result,
 * while the incremental class reaches the same line from running sums. The local fit stands apart:
 * it solves a weighted regression of y on x in closed form.
 */
#include "norvane/core/fitting/LineFit2d.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

namespace {

/// The unit direction in which points spread most, from the sums of the products of their deviations.
RyGeVector2d DirectionOfSpread(double xx, double xy, double yy)
{
    double scatter[4] = {xx, xy, xy, yy}, eigenvalues[2], vectors[4];
    SymmetricEigenDecompose(scatter, 2, eigenvalues, vectors, SpreadTolerance(xx + yy));
    const int k = eigenvalues[1] > eigenvalues[0] ? 1 : 0;
    // Eigenvectors are the columns of the 2 x 2 result, hence the stride of 2. Points (0,0) and
    // (2,2) give xx = xy = yy = 2, eigenvalues 4 and 0, and the direction (1,1) scaled to length
    // 1.
    return RyGeVector2d{vectors[k], vectors[2 + k]}.normalizeInPlace();
}

}  // namespace

bool FitLine2d(std::span<const RyGePoint2d> points, RyGePoint2d& origin, RyGeVector2d& direction)
{
    if (points.size() < 2) return false;
    RyGePoint2d sum;
    for (const RyGePoint2d& p : points)
        sum += p.asVector();
    const double count = static_cast<double>(points.size());
    origin = {sum.x / count, sum.y / count};

    double xx = 0.0, xy = 0.0, yy = 0.0;
    for (const RyGePoint2d& p : points) {
        const RyGeVector2d d = p - origin;
        xx += d.x * d.x;
        xy += d.x * d.y;
        yy += d.y * d.y;
    }
    direction = DirectionOfSpread(xx, xy, yy);
    return true;
}

void LineSums2d::add(const RyGePoint2d& p)
{
    // Offsets from the first point stay small even far from the origin, so their squares keep
    // their digits.
    if (count_ == 0) reference_ = p;
    const RyGeVector2d d = p - reference_;
    sum_ += d;
    xx_ += d.x * d.x;
    xy_ += d.x * d.y;
    yy_ += d.y * d.y;
    ++count_;
}

bool LineSums2d::fit(RyGePoint2d& origin, RyGeVector2d& direction) const
{
    if (count_ < 2) return false;
    const RyGeVector2d mean = 1.0 / static_cast<double>(count_) * sum_;
    origin = reference_ + mean;
    // Moves the sums from the reference to the centroid without revisiting points. Offsets 0, 2, 4
    // have xx = 20, sum 6 and mean 2: 20 - 2 * 6 = 8, the same as 4 + 0 + 4 about the mean.
    direction = DirectionOfSpread(xx_ - mean.x * sum_.x, xy_ - mean.x * sum_.y, yy_ - mean.y * sum_.y);
    return true;
}

bool FitLineSegment2d(std::span<const RyGePoint2d> points, RyGePoint2d& origin, RyGeVector2d& direction,
                      double& startParam, double& endParam, double threshold)
{
    if (!FitLine2d(points, origin, direction)) return false;
    std::size_t inliers = 0;
    double smallest = std::numeric_limits<double>::infinity(), largest = -smallest;
    for (const RyGePoint2d& p : points) {
        const RyGeVector2d d = p - origin;
        // The cross product with a unit direction is the distance from the line.
        const double distance = std::abs(d.x * direction.y - d.y * direction.x);
        // Written as a negation so that a NaN distance is left out too.
        if (!(distance < threshold)) continue;
        const double t = d.dotProduct(direction);
        smallest = std::min(smallest, t);
        largest = std::max(largest, t);
        ++inliers;
    }
    if (inliers < 2) return false;
    startParam = smallest;
    endParam = largest;
    return true;
}

bool FitLine2dSlope(std::span<const RyGePoint2d> points, double& slope, double& intercept)
{
    constexpr double verticalLimit = 1e-6;
    constexpr double steepestAngle = 1.5698255555555556;
    RyGePoint2d origin;
    RyGeVector2d direction;
    if (!FitLine2d(points, origin, direction)) return false;
    slope = std::abs(direction.x) < verticalLimit ? std::tan(steepestAngle) : direction.y / direction.x;
    // The line has to pass through the centroid, also when the slope was replaced by the steepest
    // one.
    intercept = origin.y - slope * origin.x;
    return true;
}

bool FitLocalLine2dMLS(const RyGePoint2d& centre, std::span<const RyGePoint2d> points, double h,
                       double& slope, double& intercept)
{
    // The negated test also refuses a NaN width. The sign of `h` has no effect, since only its
    // square is used.
    if (points.empty() || !(std::abs(h) > 0.0)) return false;

    // Sums of offsets from the centre: far from the origin those of plain coordinates would lose all digits.
    double sw = 0.0, swx = 0.0, swy = 0.0, swxx = 0.0, swxy = 0.0;
    for (const RyGePoint2d& p : points) {
        const RyGeVector2d d = p - centre;
        const double w = std::exp(-(d.lengthSquared() / (h * h)));
        sw += w;
        swx += w * d.x;
        swy += w * d.y;
        swxx += w * d.x * d.x;
        swxy += w * d.x * d.y;
    }
    // Points of one x leave nothing but rounding of this determinant.
    constexpr double smallestSpread = 1e-12;
    const double determinant = swxx * sw - swx * swx;
    // The limit is relative to the first product, so it holds in every unit. If all weights
    // underflow to 0, both sides are 0 and the fit fails here before the division.
    if (!(determinant > smallestSpread * swxx * sw)) return false;
    slope = (swxy * sw - swx * swy) / determinant;
    intercept = centre.y + (swxx * swy - swx * swxy) / determinant - slope * centre.x;
    return true;
}

}  // namespace Norvane::Ko::detail
