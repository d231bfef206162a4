/*
 * Grows a box point by point from an inverted, infinite start, and separately turns a side length
 * and a point count into a power-of-ten scale and its reciprocal.
 */
#include "norvane/core/data/DataBounds.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "norvane/core/numeric/IsCoordinate.h"

namespace Norvane::Ko::detail {

namespace {

/// -1 for 0.5, 0 for 1 up to and including 10, 1 for 50; 0 for what is not positive and finite.
int DecimalExponent(double x)
{
    // Zero, negative or infinite values would keep one of the loops below from ending.
    if (!std::isfinite(x) || x <= 0.0) return 0;
    int exponent = 0;
    for (; x < 1.0; x *= 10.0)
        --exponent;
    for (; x > 10.0; x /= 10.0)
        ++exponent;
    return exponent;
}

double PowerOfTen(int exponent)
{
    double power = 1.0;
    for (int i = 0; i < std::abs(exponent); ++i)
        power *= 10.0;
    return exponent < 0 ? 1.0 / power : power;
}

}  // namespace

bool IsFinite(const Point3d& p)
{
    return IsCoordinate(p.x) && IsCoordinate(p.y) && IsCoordinate(p.z);
}

DataBounds DataBounds::Empty()
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    return {{infinity, infinity, infinity}, {-infinity, -infinity, -infinity}};
}

void DataBounds::enclose(const Point3d& p)
{
    // A NaN coordinate fails both comparisons and so leaves the box as it was.
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
}

double DataBounds::maxExtent() const
{
    const Vector3d side = sides();
    return std::max({side.x, side.y, side.z});
}

void DataBounds::setScale(double side, std::size_t pointCount)
{
    // A side of 50 and 100,000 points give 1 - 4 + 1 = -2, so the scale is 0.01 and its inverse
    // 100.
    const int exponent = DecimalExponent(side) - DecimalExponent(static_cast<double>(pointCount)) + 1;
    scale = PowerOfTen(exponent);
    inverseScale = PowerOfTen(-exponent);
}

}  // namespace Norvane::Ko::detail
