/*
 * Planes are fitted in two passes: first the centroid, then the sums of deviation products about
 * it, from which the normal is taken as the direction of least spread. The variants differ in how
 * much each point counts, but all end in the same step for normal and residual. Without points,
 * each leaves the record untouched.
 */
#include "norvane/core/fitting/PlaneFit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

namespace {

// The matrix holds plain sums, not divided by the number of points, so the residual grows with
// that number.
void SetPlaneAcross(const Scatter& s, PlaneFitRecord& out)
{
    std::array<double, 9> covariance = s.matrix();
    PlaneNormalFromCovariance(covariance.data(), out.normal, out.residual);
    out.normal.normalizeInPlace();
}

// Needs at least one point, since the sums are divided by `n`; both callers check this. It leaves
// `valid` and `radius` to them.
void SetPlaneThrough(const RyGePoint3d* points, std::size_t n, PlaneFitRecord& out)
{
    RyGePoint3d sum;
    for (std::size_t i = 0; i < n; ++i)
        sum += points[i].asVector();
    const double count = static_cast<double>(n);
    out.centre = {sum.x / count, sum.y / count, sum.z / count};

    Scatter scatter;
    for (std::size_t i = 0; i < n; ++i)
        scatter.add(points[i] - out.centre);
    SetPlaneAcross(scatter, out);
}

}  // namespace

void FitPlane(PlaneFitRecord& out, const RyGePoint3d* points, std::size_t n)
{
    if (n == 0) return;
    SetPlaneThrough(points, n, out);
    out.valid = true;
    out.radius = out.centre.distanceTo(points[n - 1]);
}

void FitPlane(PlaneFitRecord& out, std::span<const MergedPoint> points)
{
    if (points.empty()) return;
    double total = 0.0;
    RyGeVector3d sum;
    for (const auto& [position, count] : points) {
        // Dividing by the points stood for, not by the entries, keeps the true centroid: x = 0
        // with count 3 and x = 4 with count 1 give 1, not 2.
        total += count;
        sum += count * position.asVector();
    }
    out.centre = {sum.x / total, sum.y / total, sum.z / total};

    Scatter scatter;
    for (const auto& [position, count] : points)
        scatter.add(position - out.centre, count);
    SetPlaneAcross(scatter, out);
    out.valid = true;
    out.radius = out.centre.distanceTo(points.back().position);
}

void FitPlaneRobust(PlaneFitRecord& out, const RyGePoint3d& centre, const std::vector<RyGePoint3d>& points)
{
    constexpr double coincidenceLimit = 1e-6;
    if (points.empty()) return;
    double largest = 0.0;
    for (const RyGePoint3d& p : points)
        largest = std::max(largest, (p - centre).lengthSquared());
    // With all points at the centre, `largest` would be 0 and the exponent 0 / 0, so they get
    // equal weights instead.
    const bool coincident = std::sqrt(largest) <= coincidenceLimit;
    const auto weightOf = [&](const RyGePoint3d& p) {
        // The weight falls from 1 at the given centre to exp(-2), about 0.14, at the farthest
        // point, whatever the size of the neighbourhood.
        return coincident ? 1.0 : std::exp(-2.0 * (p - centre).lengthSquared() / largest);
    };

    double weights = 0.0;
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points) {
        const double w = weightOf(p);
        weights += w;
        sum += w * p.asVector();
    }
    out.centre = {sum.x / weights, sum.y / weights, sum.z / weights};

    Scatter scatter;
    for (const RyGePoint3d& p : points)
        scatter.add(weightOf(p) * (p - out.centre));
    SetPlaneAcross(scatter, out);
    out.valid = true;
    out.radius = out.centre.distanceTo(points.back());
}

void FitPlaneToPoints(PlaneFitRecord& out, const std::vector<RyGePoint3d>& points, std::size_t n)
{
    // Checked before anything is written, so the record is unchanged when this throws.
    if (n > points.size()) throw std::out_of_range("FitPlaneToPoints");
    if (n > 0) SetPlaneThrough(points.data(), n, out);
}

}  // namespace Norvane::Ko::detail
