/*
 * Fits circles from mean products of coordinates instead of the points themselves. `FitCircle2d`
 * moves the points to their centroid and reduces them to moments, from which `FitCircleToMoments`
 * gets centre and radius by way of the smallest root of a cubic. `SquaredDistanceFromCircle`
 * answers that same root as the error. The formulas hold no first moments, so sums taken about
 * another point than the centroid give a wrong circle.
 */
#include "norvane/core/fitting/CircleFit2d.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Norvane::Ko::detail {

namespace {

CircleMoments MomentsOf(std::span<const RyGePoint2d> points, const RyGePoint2d& centroid)
{
    CircleMoments m;
    for (const RyGePoint2d& p : points) {
        const RyGeVector2d d = p - centroid;
        const double z = d.lengthSquared();
        m.xx += d.x * d.x;
        m.yy += d.y * d.y;
        m.xy += d.x * d.y;
        m.xz += d.x * z;
        m.yz += d.y * z;
        m.zz += z * z;
    }
    const double count = static_cast<double>(points.size());
    for (double* sum : {&m.xx, &m.yy, &m.xy, &m.xz, &m.yz, &m.zz})
        *sum /= count;
    return m;
}

/// The smallest root, never negative, of the fit's characteristic polynomial: 0 for points exactly on a
/// circle.
double SmallestRoot(const CircleMoments& m)
{
    constexpr int maxSteps = 10000;
    constexpr double precision = 1e-12;
    const double mz = m.xx + m.yy, cov = m.xx * m.yy - m.xy * m.xy;
    const double a3 = 4.0 * mz;
    const double a2 = -3.0 * mz * mz - m.zz;
    const double a1 = m.zz * mz + 4.0 * cov * mz - m.xz * m.xz - m.yz * m.yz - mz * mz * mz;
    const double a0 =
        m.xz * m.xz * m.yy + m.yz * m.yz * m.xx - m.zz * cov - 2.0 * m.xz * m.yz * m.xy + mz * mz * cov;

    double x = 0.0, last = std::numeric_limits<double>::max();
    for (int step = 0; step < maxSteps; ++step) {
        const double y = ((a3 * x + a2) * x + a1) * x + a0;
        // Steps that start at 0 approach the smallest root from below and shrink the value; once
        // it grows, rounding has taken over.
        if (std::abs(y) > last) break;
        const double next = x - y / ((3.0 * a3 * x + 2.0 * a2) * x + a1);
        const bool converged = std::abs(next - x) <= precision * mz;
        // Points that all coincide give 0 / 0 here; the NaN is passed on and fails the determinant
        // test of the caller.
        if (!(next > 0.0)) return std::isnan(next) ? next : 0.0;
        x = next;
        last = std::abs(y);
        if (converged) break;
    }
    return x;
}

}  // namespace

bool FitCircleToMoments(const CircleMoments& m, RyGeVector2d& centre, double& radius)
{
    constexpr double collinearLimit = 1e-14;
    const double mz = m.xx + m.yy;
    const double x = SmallestRoot(m);
    const double determinant = x * x - x * mz + m.xx * m.yy - m.xy * m.xy;
    // Scaling by `mz` squared makes the limit independent of units, and the negated comparison
    // also catches NaN.
    if (!(std::abs(determinant) > collinearLimit * mz * mz)) return false;
    const RyGeVector2d fittedCentre = {(m.xz * (m.yy - x) - m.yz * m.xy) / determinant / 2.0,
                                       (m.yz * (m.xx - x) - m.xz * m.xy) / determinant / 2.0};
    // For (1, 0), (-1, 0), (0, 1) and (0, -1) the centre is 0 and `mz` is 0.5 + 0.5, so the radius
    // is 1.
    const double fittedRadius = std::sqrt(fittedCentre.lengthSquared() + mz);
    if (!std::isfinite(fittedRadius)) return false;
    centre = fittedCentre;
    radius = fittedRadius;
    return true;
}

double SquaredDistanceFromCircle(const CircleMoments& moments)
{
    return SmallestRoot(moments);
}

bool FitCircle2d(std::span<const RyGePoint2d> points, RyGePoint2d& centre, double& radius)
{
    if (points.size() < 3) return false;
    RyGePoint2d centroid;
    for (const RyGePoint2d& p : points)
        centroid += p.asVector();
    const double count = static_cast<double>(points.size());
    centroid = {centroid.x / count, centroid.y / count};
    // Kept apart from `centre`, which changes only after success.
    RyGeVector2d offset;
    if (!FitCircleToMoments(MomentsOf(points, centroid), offset, radius)) return false;
    centre = centroid + offset;
    return true;
}

}  // namespace Norvane::Ko::detail
