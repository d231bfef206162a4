#include "norvane/core/fitting/CircleFit2d.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Norvane::Ko::detail {

namespace {

/// Mean products of the coordinates about their centroid, with z = x^2 + y^2.
struct Moments {
    double xx = 0.0, yy = 0.0, xy = 0.0, xz = 0.0, yz = 0.0, zz = 0.0;

    Moments(std::span<const RyGePoint2d> points, const RyGePoint2d& centroid)
    {
        for (const RyGePoint2d& p : points) {
            const RyGeVector2d d = p - centroid;
            const double z = d.lengthSquared();
            xx += d.x * d.x;
            yy += d.y * d.y;
            xy += d.x * d.y;
            xz += d.x * z;
            yz += d.y * z;
            zz += z * z;
        }
        const double count = static_cast<double>(points.size());
        for (double* sum : {&xx, &yy, &xy, &xz, &yz, &zz})
            *sum /= count;
    }
    double z() const { return xx + yy; }
    double covariance() const { return xx * yy - xy * xy; }
};

/// The smallest root, never negative, of the fit's characteristic polynomial: 0 for points exactly on a
/// circle.
double SmallestRoot(const Moments& m)
{
    constexpr int maxSteps = 10000;
    constexpr double precision = 1e-12;
    const double mz = m.z(), cov = m.covariance();
    const double a3 = 4.0 * mz;
    const double a2 = -3.0 * mz * mz - m.zz;
    const double a1 = m.zz * mz + 4.0 * cov * mz - m.xz * m.xz - m.yz * m.yz - mz * mz * mz;
    const double a0 =
        m.xz * m.xz * m.yy + m.yz * m.yz * m.xx - m.zz * cov - 2.0 * m.xz * m.yz * m.xy + mz * mz * cov;

    double x = 0.0, last = std::numeric_limits<double>::max();
    for (int step = 0; step < maxSteps; ++step) {
        const double y = ((a3 * x + a2) * x + a1) * x + a0;
        if (std::abs(y) > last) break;
        const double next = x - y / ((3.0 * a3 * x + 2.0 * a2) * x + a1);
        const bool converged = std::abs(next - x) <= precision * mz;
        if (!(next > 0.0)) return std::isnan(next) ? next : 0.0;
        x = next;
        last = std::abs(y);
        if (converged) break;
    }
    return x;
}

}  // namespace

bool FitCircle2d(std::span<const RyGePoint2d> points, RyGePoint2d& centre, double& radius)
{
    constexpr double collinearLimit = 1e-14;
    if (points.size() < 3) return false;
    RyGePoint2d centroid;
    for (const RyGePoint2d& p : points)
        centroid += p.asVector();
    const double count = static_cast<double>(points.size());
    centroid = {centroid.x / count, centroid.y / count};

    const Moments m(points, centroid);
    const double mz = m.z();
    const double x = SmallestRoot(m);
    const double determinant = x * x - x * mz + m.covariance();
    if (!(std::abs(determinant) > collinearLimit * mz * mz)) return false;
    const RyGeVector2d offset = {(m.xz * (m.yy - x) - m.yz * m.xy) / determinant / 2.0,
                                 (m.yz * (m.xx - x) - m.xz * m.xy) / determinant / 2.0};
    const double fittedRadius = std::sqrt(offset.lengthSquared() + mz);
    if (!std::isfinite(fittedRadius)) return false;
    centre = centroid + offset;
    radius = fittedRadius;
    return true;
}

}  // namespace Norvane::Ko::detail
