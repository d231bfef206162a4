/*
 * Fits a plane to points by least squares and compares planes. A fit takes the mean, then the
 * normal about it, then the error from both, so these steps must keep their order.
 */
#include "norvane/Algorithm/plane/TangentPlane.h"

#include <array>
#include <cmath>

#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"

using namespace Norvane::Ko::detail;

void TangentPlane::SetTols(double flatness, double offset, double onPlane)
{
    flatness_ = flatness;
    offset_ = offset;
    onPlane_ = {onPlane, onPlane};
}

void TangentPlane::CalculateCenter(const std::vector<RyGePoint3d>& points, RyGePoint3d& centre)
{
    centre = {};
    if (points.empty()) return;
    // Sums of large coordinates would lose digits.
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points)
        sum += p - points.front();
    // For 1000001 and 1000003 the differences 0 and 2 are summed, and half of that gives 1000002.
    centre = points.front() + 1.0 / static_cast<double>(points.size()) * sum;
}

void TangentPlane::CalculateNormal(const std::vector<RyGePoint3d>& points, const RyGePoint3d& centre,
                                   RyGeVector3d& normal)
{
    if (points.empty()) return;
    Scatter scatter;
    for (const RyGePoint3d& p : points)
        scatter.add(p - centre);
    std::array<double, 9> covariance = scatter.matrix();
    double spread = 0.0;
    PlaneNormalFromCovariance(covariance.data(), normal, spread);
    normal.normalizeInPlace();
}

void TangentPlane::UpdatePlane(const std::vector<RyGePoint3d>& points)
{
    // Without points the centre becomes the origin, the normal stays and the error is 1.
    CalculateCenter(points, centre_);
    CalculateNormal(points, centre_, normal_);
    error_ = MeanSquareError(points);
}

bool TangentPlane::ExtractPlane(const std::vector<RyGePoint3d>& points)
{
    UpdatePlane(points);
    // No points therefore don't count as flat unless the tolerance exceeds 1.
    return error_ < flatness_;
}

bool TangentPlane::IsEaqualTo(const TangentPlane& other) const
{
    // Measured from the other centre to this plane, so for tilted planes the answer can depend on
    // which one is asked.
    return normal_.isParallelWithin(other.normal_, onPlane_) &&
           std::abs(SignDistance(other.centre_)) < offset_;
}

double TangentPlane::MeanSquareError(const std::vector<RyGePoint3d>& points) const
{
    if (points.empty()) return 1.0;
    double sum = 0.0;
    for (const RyGePoint3d& p : points)
        sum += std::pow(SignDistance(p), 2);
    return std::sqrt(sum / static_cast<double>(points.size()));
}
