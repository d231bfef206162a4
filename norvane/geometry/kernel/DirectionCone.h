#pragma once

#include <span>

#include "norvane/geometry/kernel/SampleList.h"
#include "norvane/geometry/numeric/DoubleMatrix.h"

/// The directions that a curve takes over a piece, in the plane or in space: all that lie between the corner
/// directions `axis` - e and `axis` + e for every half-width vector e. Without half widths that is the axis
/// alone.
///
/// A cone without an axis is empty: nothing is known, every direction is possible.
struct DirectionCone {
    DoubleVector axis;
    InlineArray<DoubleVector, 2> halfWidth;

    int dimension() const { return axis.size(); }
    bool isEmpty() const { return axis.isEmpty(); }

    DirectionCone& clear();
    /// The single direction `newAxis`; an empty cone for a zero vector.
    DirectionCone& setAxis(const DoubleVector& newAxis);
    /// An empty cone when the corner directions surround the zero vector.
    DirectionCone& set(const DoubleVector& newAxis, std::span<const DoubleVector> halfWidths);

    /// The largest angle between two opposite corner directions, in [0, pi].
    double openingAngle() const;

    bool containsDirection(const DoubleVector& direction, double tol) const;
    bool containsOpposite(const DoubleVector& direction, double tol) const;

    /// The cone of the negated directions.
    DirectionCone opposite() const;

    /// Maps all directions by `m`, which may drop a coordinate. Empty when they no longer lie on one side.
    DirectionCone& transform(const DoubleMatrix& m);
};

namespace Norvane::Ko::detail {

/// Whether no direction lies in both cones.
bool DirectionConesDisjoint(const DirectionCone& a, const DirectionCone& b, double tol);

/// `out` becomes the cone of the first derivatives of the nodes from `first` to `last`, which hold a point
/// and a derivative of `d` coordinates each. True when all of them lie on one side, so that the curve never
/// turns back. The cone is empty when they spread too far or none of them has a direction.
bool BuildTangentCone(const SampleList& list, int d, int first, int last, DirectionCone& out);

}  // namespace Norvane::Ko::detail
