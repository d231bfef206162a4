#pragma once

#include <array>
#include <cstddef>
#include <optional>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"

namespace Norvane::Ko::detail {

/// The least-squares cylinder of points that arrive one by one: each refit costs the same, however many came
/// before.
///
/// The squared distance of a point from an axis is a polynomial of the second degree in its coordinates, so
/// the sums of the products of all such terms tell as much about a cylinder as the points themselves.
class CylinderSums {
public:
    /// The first cylinder; the points are summed up in coordinates along its axis, which keeps their digits.
    explicit CylinderSums(const PrimitiveShapesNS::Cylinder& start);

    void add(const RyGePoint3d& p);
    /// Adds the points of other sums that began with the same cylinder.
    CylinderSums& operator+=(const CylinderSums& other);
    double count() const { return count_; }

    /// Turns and moves the axis, and sets the radius, to fit all points so far. The axis point is any point
    /// of the axis, and length and covered range stay. Answers the sum of the squared distances; nothing,
    /// with the cylinder as it was, when the points determine none.
    std::optional<double> refit(PrimitiveShapesNS::Cylinder& cylinder) const;

    /// A polynomial of the second degree: the factors of 1, x, y, z, xx, yy, zz, xy, xz and yz.
    using Terms = std::array<double, 10>;
    /// One row and one column for each term.
    using TermMatrix = std::array<Terms, 10>;

private:
    /// A cylinder in the coordinates of the sums, and the sum of its squared residuals.
    struct Fit {
        DirectionAngles axis;
        RyGePoint3d onAxis;
        double radius = 0.0, squares = 0.0;
    };
    std::optional<Fit> turnAxis(const TermMatrix& root, DirectionAngles axis,
                                CylinderResidual residual) const;
    RyGePoint3d toWorld(const RyGePoint3d& p) const;
    RyGeVector3d directionToWorld(const RyGeVector3d& v) const;

    RyGePoint3d origin_;
    /// Unit axes of the coordinates; the second one runs along the first cylinder.
    RyGeVector3d axes_[3];
    double count_ = 0.0;
    /// Sums of the products of each two terms; the lower half.
    TermMatrix products_{};
};

}  // namespace Norvane::Ko::detail
