/*
 * Describes a bundle of directions by an axis and half widths; its corners are the axis plus and
 * minus each half width. A cone without an axis stands for every direction, and the code falls
 * back on it when it can give no narrower one. Whether a direction or another cone lies within is
 * decided by looking for suitable weights of the corners. Cones are built from the tangents of
 * sampled curves, and a transform that loses dimensions sends its mapped corners through the same
 * builder.
 */
#include "norvane/geometry/kernel/DirectionCone.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/kernel/BoundRecord.h"
#include "norvane/geometry/numeric/SimplexTableau.h"
#include "norvane/geometry/numeric/SymmetricEigen.h"

using namespace Norvane::Ko::detail;

namespace {

/// Enters the corner directions of `cone`, times `sign`, into the columns from `firstColumn` on.
void EnterCorners(SimplexTableau& t, const DirectionCone& cone, double sign, int firstColumn)
{
    for (int k = 0; k < cone.halfWidth.size(); ++k) {
        for (int i = 0; i < cone.dimension(); ++i) {
            const double middle = cone.axis[i], half = cone.halfWidth[k][i];
            t.entries(i, firstColumn + 2 * k) = sign * (middle - half);
            t.entries(i, firstColumn + 2 * k + 1) = sign * (middle + half);
        }
    }
}

/// Whether the polygon of the corner directions holds the zero vector, so that they point everywhere.
bool SurroundsZero(const DoubleVector& axis, std::span<const DoubleVector> e)
{
    constexpr double tolerance = 1e-12;
    BoundRecord polygon;  // moved by -axis
    polygon.lower = -e[0];
    if (e.size() == 1) {
        polygon.edges.append(2.0 * e[0]);
    } else {
        polygon.edges.append(e[0] - e[1]);
        polygon.edges.append(e[0] + e[1]);
    }
    // The polygon has the corners -e0, -e1, e1 and e0 and is symmetric about zero. Testing the
    // axis is therefore the same as testing -axis, which is where the zero vector has moved to.
    return polygon.contains(axis.data(), tolerance);
}

}  // namespace

DirectionCone& DirectionCone::clear()
{
    axis.clear();
    halfWidth.clear();
    return *this;
}

DirectionCone& DirectionCone::setAxis(const DoubleVector& newAxis)
{
    axis = newAxis;
    halfWidth.clear();
    // A zero axis has no direction and yields the empty cone, which accepts every finite
    // direction.
    return axis.maxAbs() == 0.0 ? clear() : *this;
}

DirectionCone& DirectionCone::set(const DoubleVector& newAxis, std::span<const DoubleVector> halfWidths)
{
    // setAxis empties halfWidth first, so `halfWidths` must not view this cone's own.
    if (setAxis(newAxis).isEmpty() || halfWidths.empty()) return *this;
    halfWidth = {halfWidths.data(), static_cast<int>(halfWidths.size())};
    return SurroundsZero(axis, halfWidths) ? clear() : *this;
}

double DirectionCone::openingAngle() const
{
    double smallestCosine = 1.0;
    const double a = axis.dot(axis);
    for (const DoubleVector& half : halfWidth) {
        const double e = half.dot(half), p = axis.dot(half);
        // The cosine between the corners axis - half and axis + half, from dot products alone.
        // Axis (1, 0) and half width (0, 1) give 0, a right angle.
        const double cosine = (a - e) / std::sqrt((a + e - 2.0 * p) * (a + e + 2.0 * p));
        smallestCosine = std::min(smallestCosine, cosine);
    }
    return std::acos(std::max(smallestCosine, -1.0));
}

bool DirectionCone::containsDirection(const DoubleVector& direction, double tol) const
{
    if (!direction.isFinite()) return false;
    const double size = direction.maxAbs();
    if (isEmpty() || size < tol) return true;
    // Makes the largest component 1, so that `tol` means the same for directions of any length.
    const DoubleVector w = (1.0 / size) * direction;
    // The limit is on the cosine: a `tol` of 1e-6 admits about 0.0014 radians.
    if (halfWidth.isEmpty()) return axis.dot(w) / std::sqrt(axis.dot(axis) * w.dot(w)) > 1.0 - tol;

    // No rows limit the weights, since a cone goes on without end between its corners.
    SimplexTableau t(dimension(), 0, 2 * halfWidth.size());
    EnterCorners(t, *this, 1.0, 0);
    std::copy(w.begin(), w.end(), t.rhs.begin());
    return IsFeasible(t, tol);
}

bool DirectionCone::containsOpposite(const DoubleVector& direction, double tol) const
{
    return containsDirection(-direction, tol);
}

DirectionCone DirectionCone::opposite() const
{
    DirectionCone result = *this;
    result.axis = -axis;  // the half widths reach to both sides
    return result;
}

DirectionCone& DirectionCone::transform(const DoubleMatrix& m)
{
    if (isEmpty()) return *this;
    const int formerDimension = dimension(), newDimension = m.rows();
    axis = m.timesVector(axis);
    for (DoubleVector& half : halfWidth)
        half = m.timesVector(half);
    if (newDimension >= formerDimension) return *this;

    // The corners may have come to lie in any order: build the cone that holds them all.
    SampleList corners(2 * newDimension);
    const auto addCorner = [&](const DoubleVector& direction) {
        DoubleVector node(2 * newDimension);
        // Only the derivative half is filled, as BuildTangentCone reads no other.
        std::copy(direction.begin(), direction.end(), node.begin() + newDimension);
        corners.insertAfterCurrent(node);
    };
    // The axis goes first because the first tangent decides which way the new cone points.
    addCorner(axis);
    for (const DoubleVector& half : halfWidth) {
        addCorner(axis - half);
        addCorner(axis + half);
    }
    // A false answer can leave a cone written in *this, so it is cleared to mean every direction.
    return BuildTangentCone(corners, newDimension, 0, corners.tail(), *this) ? *this : clear();
}

namespace Norvane::Ko::detail {

bool DirectionConesDisjoint(const DirectionCone& a, const DirectionCone& b, double tol)
{
    if (a.isEmpty() || b.isEmpty()) return false;
    if (b.halfWidth.isEmpty()) return !a.containsDirection(b.axis, tol);
    if (a.halfWidth.isEmpty()) return !b.containsDirection(a.axis, tol);
    if (a.axis.maxAbs() < tol || b.axis.maxAbs() < tol) return false;

    // A direction in both is a mean of the corners of `a` and a non-negative combination of those of `b`.
    const int d = a.dimension(), cornersOfA = 2 * a.halfWidth.size();
    SimplexTableau t(d + 1, 0, cornersOfA + 2 * b.halfWidth.size());
    EnterCorners(t, a, 1.0, 0);
    EnterCorners(t, b, -1.0, cornersOfA);
    // Makes the weights of a's corners add up to 1. Without this row, weights of zero throughout
    // would solve the system and no two cones would ever be disjoint.
    std::fill_n(&t.entries(d, 0), cornersOfA, 1.0);
    t.rhs[d] = 1.0;
    return !IsFeasible(t, tol);
}

namespace {

/// Calls `visit` with the unit tangent of every node that has one. A derivative shorter than a millionth
/// counts as zero, or than a millionth of the longest one when that is below 1.
template <class Visitor>
void ForEachTangent(const SampleList& list, int d, int first, int last, Visitor visit)
{
    constexpr double negligible = 1e-12;  // of a squared length
    double longest = 0.0;
    list.forEachNode(first, last, [&](std::span<const double> node) {
        const DoubleVector derivative(node.data() + d, d);
        longest = std::max(longest, derivative.dot(derivative));
    });
    const double shortest = negligible * std::min(longest, 1.0);
    list.forEachNode(first, last, [&](std::span<const double> node) {
        const DoubleVector derivative(node.data() + d, d);
        const double size = derivative.dot(derivative);
        // The first test matters when all derivatives are zero, as the threshold is then zero too.
        if (size > 0.0 && size >= shortest) visit((1.0 / std::sqrt(size)) * derivative);
    });
}

}  // namespace

bool BuildTangentCone(const SampleList& list, int d, int first, int last, DirectionCone& out)
{
    // A tangent and its opposite add the same products, so the principal axis doesn't depend on
    // the sense of travel.
    DoubleMatrix axes(d, d);
    ForEachTangent(list, d, first, last, [&](const DoubleVector& tangent) {
        for (int i = 0; i < d; ++i) {
            for (int j = 0; j < d; ++j)
                axes(i, j) += tangent[i] * tangent[j];
        }
    });
    out.clear();
    DoubleVector spreads;
    if (!DecomposeSymmetric(axes, spreads)) return false;
    const int principal =
        static_cast<int>(std::max_element(spreads.begin(), spreads.end()) - spreads.begin());
    if (!(spreads[principal] > 0.0)) return false;

    // The widths hold for both the tangents and their opposites; `side` tells on which side the first one
    // lies.
    constexpr double smallestCosine = 4.472e-4;
    const DoubleVector axis = axes.column(principal);
    // In the plane b1 is the axis itself again; width1 is then computed but not used.
    const DoubleVector b0 = axes.column((principal + 1) % d), b1 = axes.column((principal + 2) % d);
    double width0 = 0.0, width1 = 0.0, side = 0.0;
    bool onOneSide = true, tooWide = false;
    ForEachTangent(list, d, first, last, [&](const DoubleVector& tangent) {
        const double cosine = tangent.dot(axis);
        if (side == 0.0) side = cosine;
        if (!(cosine * side > 0.0)) onOneSide = false;
        // Close to a right angle to the axis the quotients below would grow without limit.
        if (!(std::abs(cosine) > smallestCosine)) tooWide = true;
        // Dividing by the cosine measures the width at distance 1 along the axis: the tangent
        // (0.8, 0.6) about the axis (1, 0) gives 0.75.
        width0 = std::max(width0, std::abs(tangent.dot(b0) / cosine));
        width1 = std::max(width1, std::abs(tangent.dot(b1) / cosine));
    });
    if (tooWide) return false;

    out.axis = side < 0.0 ? -axis : axis;
    if (d == 2) {
        out.halfWidth.append(width0 * b0);
    } else {
        // These are the half diagonals of a rectangle. Widths 0.5 and 0.25 put its corners at plus
        // and minus 0.5 along b0 and 0.25 along b1, which both vectors and their opposites reach.
        out.halfWidth.append(width0 * b0 - width1 * b1);
        out.halfWidth.append(width0 * b0 + width1 * b1);
    }
    // With tangents on both sides the cone is still set, but holds them only up to their sign.
    return onOneSide;
}

}  // namespace Norvane::Ko::detail
