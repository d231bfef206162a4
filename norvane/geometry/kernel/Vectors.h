#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/RyGeTol.h"

class RyGeImpPlanarEnt;
class RyGeMatrix3d;

/// A direction or displacement in space.
struct RyGeVector3d {
    double x = 0.0, y = 0.0, z = 0.0;

    double lengthSquared() const { return x * x + y * y + z * z; }
    double length() const { return std::sqrt(lengthSquared()); }
    double dotProduct(const RyGeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
    constexpr RyGeVector3d crossProduct(const RyGeVector3d& v) const
    {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }

    /// Compares within `vectorTol`.
    bool isEqualTo(const RyGeVector3d& v, const RyGeTol& tol = RyGeDefaultTol) const;

    /// Scales to length 1. A vector no longer than `vectorTol` stays as it is.
    RyGeVector3d& normalizeInPlace(const RyGeTol& tol = RyGeDefaultTol);
    RyGeVector3d normalized(const RyGeTol& tol = RyGeDefaultTol) const
    {
        RyGeVector3d result = *this;
        return result.normalizeInPlace(tol);
    }

    /// Same direction or the opposite one. A zero vector is parallel only to another zero vector.
    bool isParallelWithin(const RyGeVector3d& v, const RyGeTol& tol = RyGeDefaultTol) const;
    /// Same direction, not the opposite one.
    bool isCodirectionalWithin(const RyGeVector3d& v, const RyGeTol& tol = RyGeDefaultTol) const;
    /// A zero vector is perpendicular to everything.
    bool isPerpendicularWithin(const RyGeVector3d& v, const RyGeTol& tol = RyGeDefaultTol) const;

    /// Turns this vector by `angle` radians, right-handed about `axis`, which may have any length.
    NORVANE_API RyGeVector3d& rotateBy(double angle, const RyGeVector3d& axis);

    /// A unit vector perpendicular to this one; the zero vector for the zero vector.
    NORVANE_API RyGeVector3d perpendicularVector() const;
    /// Writes a vector perpendicular to `v`, not normalised.
    static void anyPerpendicular(const RyGeVector3d& v, RyGeVector3d& out);

    /// Sets this to `matrix` times `v`, without the translation. Declared with `RyGeMatrix3d`.
    RyGeVector3d& setToProduct(const RyGeMatrix3d& matrix, const RyGeVector3d& v);

    RyGeVector3d& operator+=(const RyGeVector3d& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
    RyGeVector3d& operator-=(const RyGeVector3d& v) { return *this = {x - v.x, y - v.y, z - v.z}; }
    RyGeVector3d& operator*=(double s) { return *this = {x * s, y * s, z * s}; }
    friend bool operator==(const RyGeVector3d&, const RyGeVector3d&) = default;
};

/// A position in space.
struct RyGePoint3d {
    double x = 0.0, y = 0.0, z = 0.0;

    /// The vector from the origin to this point.
    RyGeVector3d asVector() const { return {x, y, z}; }

    /// Compares within `pointTol`.
    bool isEqualTo(const RyGePoint3d& p, const RyGeTol& tol = RyGeDefaultTol) const;
    double distanceTo(const RyGePoint3d& p) const;

    /// The point of the plane that is reached along `direction`. Undefined when the two are parallel.
    NORVANE_API RyGePoint3d projectAlong(const RyGeImpPlanarEnt& plane, const RyGeVector3d& direction) const;

    /// Sets this to `matrix` times `p`, with the translation and the division by the fourth coordinate of a
    /// projective matrix. Declared with `RyGeMatrix3d`.
    RyGePoint3d& setToProduct(const RyGeMatrix3d& matrix, const RyGePoint3d& p);

    RyGePoint3d& operator+=(const RyGeVector3d& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
    RyGePoint3d& operator-=(const RyGeVector3d& v) { return *this = {x - v.x, y - v.y, z - v.z}; }
    friend bool operator==(const RyGePoint3d&, const RyGePoint3d&) = default;
};

/// A direction or displacement in the plane.
struct RyGeVector2d {
    double x = 0.0, y = 0.0;

    double lengthSquared() const { return x * x + y * y; }
    double length() const { return std::sqrt(lengthSquared()); }
    double dotProduct(const RyGeVector2d& v) const { return x * v.x + y * v.y; }

    /// Scales to length 1. A vector no longer than 1e-12 stays as it is.
    RyGeVector2d& normalizeInPlace()
    {
        const double size = length();
        if (size > RyGeDefaultTol.vectorTol) *this = {x * (1.0 / size), y * (1.0 / size)};
        return *this;
    }

    RyGeVector2d& operator+=(const RyGeVector2d& v) { return *this = {x + v.x, y + v.y}; }
    RyGeVector2d& operator-=(const RyGeVector2d& v) { return *this = {x - v.x, y - v.y}; }
    RyGeVector2d& operator*=(double s) { return *this = {x * s, y * s}; }
    friend bool operator==(const RyGeVector2d&, const RyGeVector2d&) = default;
};

/// A position in the plane.
struct RyGePoint2d {
    double x = 0.0, y = 0.0;

    RyGeVector2d asVector() const { return {x, y}; }
    double distanceTo(const RyGePoint2d& p) const { return std::hypot(x - p.x, y - p.y); }

    RyGePoint2d& operator+=(const RyGeVector2d& v) { return *this = {x + v.x, y + v.y}; }
    RyGePoint2d& operator-=(const RyGeVector2d& v) { return *this = {x - v.x, y - v.y}; }
    friend bool operator==(const RyGePoint2d&, const RyGePoint2d&) = default;
};

/// The zero vector and the origin.
inline constexpr RyGeVector3d RyGeZeroVector3d{};
inline constexpr RyGePoint3d RyGeOrigin3d{};

// Arrays of points are read as consecutive doubles.
static_assert(sizeof(RyGePoint3d) == 3 * sizeof(double) && std::is_trivially_copyable_v<RyGePoint3d>);
static_assert(sizeof(RyGeVector3d) == 3 * sizeof(double) && std::is_trivially_copyable_v<RyGeVector3d>);

inline RyGeVector3d operator+(const RyGeVector3d& a, const RyGeVector3d& b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline RyGeVector3d operator-(const RyGeVector3d& a, const RyGeVector3d& b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline RyGeVector3d operator-(const RyGeVector3d& v)
{
    return {-v.x, -v.y, -v.z};
}
inline RyGeVector3d operator*(double s, const RyGeVector3d& v)
{
    return {s * v.x, s * v.y, s * v.z};
}
inline RyGeVector3d operator*(const RyGeVector3d& v, double s)
{
    return s * v;
}
inline RyGeVector3d operator-(const RyGePoint3d& a, const RyGePoint3d& b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline RyGePoint3d operator+(const RyGePoint3d& p, const RyGeVector3d& v)
{
    return {p.x + v.x, p.y + v.y, p.z + v.z};
}
inline RyGePoint3d operator-(const RyGePoint3d& p, const RyGeVector3d& v)
{
    return {p.x - v.x, p.y - v.y, p.z - v.z};
}

inline RyGeVector2d operator+(const RyGeVector2d& a, const RyGeVector2d& b)
{
    return {a.x + b.x, a.y + b.y};
}
inline RyGeVector2d operator-(const RyGeVector2d& a, const RyGeVector2d& b)
{
    return {a.x - b.x, a.y - b.y};
}
inline RyGeVector2d operator-(const RyGeVector2d& v)
{
    return {-v.x, -v.y};
}
inline RyGeVector2d operator*(double s, const RyGeVector2d& v)
{
    return {s * v.x, s * v.y};
}
inline RyGeVector2d operator*(const RyGeVector2d& v, double s)
{
    return s * v;
}
inline RyGeVector2d operator-(const RyGePoint2d& a, const RyGePoint2d& b)
{
    return {a.x - b.x, a.y - b.y};
}
inline RyGePoint2d operator+(const RyGePoint2d& p, const RyGeVector2d& v)
{
    return {p.x + v.x, p.y + v.y};
}
inline RyGePoint2d operator-(const RyGePoint2d& p, const RyGeVector2d& v)
{
    return {p.x - v.x, p.y - v.y};
}

namespace Norvane::Ko::detail {

/// The test behind every equality: `tolerance` bounds the distance of the two triples.
template <class Triple>
bool AreTriplesEqual(const Triple& a, const Triple& b, double tolerance, int relativeMode)
{
    if (relativeMode != 0) {
        tolerance *= std::max(
            {1.0, std::abs(a.x), std::abs(a.y), std::abs(a.z), std::abs(b.x), std::abs(b.y), std::abs(b.z)});
    }
    const double dx = a.x - b.x, dy = a.y - b.y, dz = a.z - b.z;
    return tolerance * tolerance >= dx * dx + dy * dy + dz * dz;
}

/// `tol` as an absolute tolerance for what is calculated from `a` and `b`. It is no finer than their
/// coordinates are rounded, so that points far from the origin can lie on a curve or a plane.
inline RyGeTol TolNear(const RyGePoint3d& a, const RyGePoint3d& b, RyGeTol tol)
{
    constexpr double roundings = 8.0 * std::numeric_limits<double>::epsilon();
    constexpr double largest = 1e150;  // of which the square is a number
    const double size = std::max(
        {1.0, std::abs(a.x), std::abs(a.y), std::abs(a.z), std::abs(b.x), std::abs(b.y), std::abs(b.z)});
    if (!(size < largest)) return tol;
    if (tol.relativeMode != 0) tol.pointTol *= size;
    tol.relativeMode = 0;
    tol.pointTol = std::max(tol.pointTol, roundings * size);
    return tol;
}

}  // namespace Norvane::Ko::detail

inline bool RyGeVector3d::isEqualTo(const RyGeVector3d& v, const RyGeTol& tol) const
{
    return Norvane::Ko::detail::AreTriplesEqual(*this, v, tol.vectorTol, tol.relativeMode);
}

inline RyGeVector3d& RyGeVector3d::normalizeInPlace(const RyGeTol& tol)
{
    const double size = length();
    if (size > tol.vectorTol) *this *= 1.0 / size;
    return *this;
}

inline bool RyGeVector3d::isParallelWithin(const RyGeVector3d& v, const RyGeTol& tol) const
{
    const RyGeVector3d a = normalized(), b = v.normalized();
    return (a.dotProduct(b) < 0.0 ? a + b : a - b).length() <= tol.vectorTol;
}

inline bool RyGeVector3d::isCodirectionalWithin(const RyGeVector3d& v, const RyGeTol& tol) const
{
    return (normalized() - v.normalized()).length() <= tol.vectorTol;
}

inline bool RyGeVector3d::isPerpendicularWithin(const RyGeVector3d& v, const RyGeTol& tol) const
{
    return std::abs(normalized().dotProduct(v.normalized())) <= tol.vectorTol;
}

inline bool RyGePoint3d::isEqualTo(const RyGePoint3d& p, const RyGeTol& tol) const
{
    return Norvane::Ko::detail::AreTriplesEqual(*this, p, tol.pointTol, tol.relativeMode);
}

inline double RyGePoint3d::distanceTo(const RyGePoint3d& p) const
{
    return (*this - p).length();
}
