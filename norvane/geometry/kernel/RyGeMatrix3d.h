#pragma once

#include <array>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"

class RyGeImpPlanarEnt;

/// Transform of space: 4 x 4 doubles, row by row, with the translation in the last column. The last row is
/// (0, 0, 0, 1) unless the transform is projective. A new matrix is the identity.
class NORVANE_API RyGeMatrix3d {
public:
    constexpr RyGeMatrix3d() = default;

    double& operator()(int row, int column) { return entries_[4 * row + column]; }
    double operator()(int row, int column) const { return entries_[4 * row + column]; }

    /// This matrix times `b`.
    RyGeMatrix3d productOf(const RyGeMatrix3d& b) const;
    /// Sets this to `a` times `b`; either may be this matrix.
    RyGeMatrix3d& multiply(const RyGeMatrix3d& a, const RyGeMatrix3d& b);

    /// The identity when this matrix can't be inverted.
    RyGeMatrix3d inverse() const;

    /// Compares the columns as vectors, without the last row.
    bool equalsWithin(const RyGeMatrix3d& other, const RyGeTol& tol = RyGeDefaultTol) const;
    friend bool operator==(const RyGeMatrix3d&, const RyGeMatrix3d&) = default;

    /// The largest factor by which the transform stretches a coordinate axis.
    double scale() const;

    /// Whether the last row is exactly (0, 0, 0, 1).
    bool isAffine() const
    {
        return entries_[12] == 0.0 && entries_[13] == 0.0 && entries_[14] == 0.0 && entries_[15] == 1.0;
    }

    static RyGeMatrix3d makeTranslation(const RyGeVector3d& v);
    /// Turns by `angle` radians, right-handed, about the line through `center` along `axis`.
    static RyGeMatrix3d makeRotation(double angle, const RyGeVector3d& axis, const RyGePoint3d& center);
    static RyGeMatrix3d makeScaling(double factor, const RyGePoint3d& center);
    static RyGeMatrix3d makeMirroring(const RyGeImpPlanarEnt& plane);
    /// Moves points along `direction` onto the plane. Undefined when the two are parallel.
    static RyGeMatrix3d makeParallelProjection(const RyGeImpPlanarEnt& plane, const RyGeVector3d& direction);

    RyGeMatrix3d& setToRotation(double angle, const RyGeVector3d& axis, const RyGePoint3d& center);
    RyGeMatrix3d& setToScaling(double factor, const RyGePoint3d& center);
    RyGeMatrix3d& setToMirroring(const RyGeImpPlanarEnt& plane);
    RyGeMatrix3d& setToProjection(const RyGeImpPlanarEnt& plane, const RyGeVector3d& direction);

private:
    RyGeMatrix3d inverseOfAffine() const;
    RyGeMatrix3d inverseOfProjective() const;

    std::array<double, 16> entries_ = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};

/// Rotation as a unit quaternion, scalar part first.
struct RyGeQuaternion {
    double w = 1.0, x = 0.0, y = 0.0, z = 0.0;
};

RyGeQuaternion QuaternionFromAxisAngle(double angle, const RyGeVector3d& axis);

/// Writes the linear part of `matrix`; its other entries stay.
void QuaternionToMatrix(const RyGeQuaternion& q, RyGeMatrix3d& matrix);

inline RyGeVector3d& RyGeVector3d::setToProduct(const RyGeMatrix3d& m, const RyGeVector3d& v)
{
    return *this = {m(0, 0) * v.x + m(0, 1) * v.y + m(0, 2) * v.z,
                    m(1, 0) * v.x + m(1, 1) * v.y + m(1, 2) * v.z,
                    m(2, 0) * v.x + m(2, 1) * v.y + m(2, 2) * v.z};
}

inline RyGePoint3d& RyGePoint3d::setToProduct(const RyGeMatrix3d& m, const RyGePoint3d& p)
{
    RyGePoint3d result = {m(0, 0) * p.x + m(0, 1) * p.y + m(0, 2) * p.z + m(0, 3),
                          m(1, 0) * p.x + m(1, 1) * p.y + m(1, 2) * p.z + m(1, 3),
                          m(2, 0) * p.x + m(2, 1) * p.y + m(2, 2) * p.z + m(2, 3)};
    if (!m.isAffine()) {
        const double w = m(3, 0) * p.x + m(3, 1) * p.y + m(3, 2) * p.z + m(3, 3);
        result = {result.x / w, result.y / w, result.z / w};
    }
    return *this = result;
}

inline RyGePoint3d operator*(const RyGeMatrix3d& m, const RyGePoint3d& p)
{
    return RyGePoint3d().setToProduct(m, p);
}
inline RyGeVector3d operator*(const RyGeMatrix3d& m, const RyGeVector3d& v)
{
    return RyGeVector3d().setToProduct(m, v);
}
