/*
 * Builds, multiplies, inverts and compares 4 x 4 transforms that act on column vectors, so the
 * right factor of a product is applied first. Apart from the translation, the make functions start
 * from an identity and delegate to the set functions, which overwrite the whole matrix. Rotation
 * and scaling are set up about the origin and then moved to their centre. Mirroring and projection
 * share one form that shifts a point in proportion to its height above a plane.
 */
#include "norvane/geometry/kernel/RyGeMatrix3d.h"

#include <cmath>
#include <utility>

#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

RyGeMatrix3d RyGeMatrix3d::productOf(const RyGeMatrix3d& b) const
{
    RyGeMatrix3d result;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            result(row, column) = (*this)(row, 0) * b(0, column) + (*this)(row, 1) * b(1, column) +
                                  (*this)(row, 2) * b(2, column) + (*this)(row, 3) * b(3, column);
        }
    }
    return result;
}

RyGeMatrix3d& RyGeMatrix3d::multiply(const RyGeMatrix3d& a, const RyGeMatrix3d& b)
{
    // productOf fills a matrix of its own and only the finished product is assigned. Writing
    // straight into this one would destroy entries of an operand that are still to be read.
    return *this = a.productOf(b);
}

RyGeMatrix3d RyGeMatrix3d::inverse() const
{
    // This test is looser than the exact one in isAffine. A matrix that passes it gets an inverse
    // whose last row is exactly (0, 0, 0, 1).
    constexpr double affineWithin = 1e-10;
    const bool affine = std::abs((*this)(3, 0)) <= affineWithin && std::abs((*this)(3, 1)) <= affineWithin &&
                        std::abs((*this)(3, 2)) <= affineWithin &&
                        std::abs(1.0 - (*this)(3, 3)) <= affineWithin;
    return affine ? inverseOfAffine() : inverseOfProjective();
}

RyGeMatrix3d RyGeMatrix3d::inverseOfAffine() const
{
    constexpr double smallestDeterminant = 1e-20;
    const RyGeMatrix3d& m = *this;
    // The indices wrap round modulo 3, which gives each cofactor its sign without a factor of -1.
    // For (0, 1) the rows are 1, 2 and the columns 2, 0, so the result is m(1, 2) * m(2, 0) - m(1,
    // 0) * m(2, 2).
    const auto cofactor = [&m](int row, int column) {
        const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        return m(r1, c1) * m(r2, c2) - m(r1, c2) * m(r2, c1);
    };
    const double determinant = m(0, 0) * cofactor(0, 0) + m(0, 1) * cofactor(0, 1) + m(0, 2) * cofactor(0, 2);
    RyGeMatrix3d result;
    // Written as a negation so that a NaN determinant ends here too. The limit is absolute: a
    // uniform scaling by 1e-6 has the determinant 1e-18 and is inverted, one by 1e-7 has 1e-21 and
    // yields the identity.
    if (!(std::abs(determinant) >= smallestDeterminant)) return result;

    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            result(row, column) = cofactor(column, row) / determinant;
    }
    // Solving q = A p + t for p gives the inverse of A times q, minus the inverse of A times t.
    // The linear part must be filled in before this product uses it.
    const RyGeVector3d translation = result * RyGeVector3d{m(0, 3), m(1, 3), m(2, 3)};
    result(0, 3) = -translation.x;
    result(1, 3) = -translation.y;
    result(2, 3) = -translation.z;
    return result;
}

// Gauss-Jordan elimination: the row operations that reduce `left` towards the identity are applied
// to `right` as well, which thereby turns into the inverse.
RyGeMatrix3d RyGeMatrix3d::inverseOfProjective() const
{
    constexpr double negligible = 1e-10;
    RyGeMatrix3d left = *this, right;
    const auto swapRows = [](RyGeMatrix3d& m, int a, int b) {
        for (int column = 0; column < 4; ++column)
            std::swap(m(a, column), m(b, column));
    };
    for (int k = 0; k < 4; ++k) {
        // Taking the largest entry on or below the diagonal limits rounding errors and finds a
        // usable row when the diagonal entry is zero. If even that entry is zero, the matrix is
        // singular.
        int pivotRow = k;
        for (int row = k + 1; row < 4; ++row) {
            if (std::abs(left(row, k)) > std::abs(left(pivotRow, k))) pivotRow = row;
        }
        const double pivot = left(pivotRow, k);
        if (pivot == 0.0 || !std::isfinite(pivot)) return RyGeMatrix3d();
        if (pivotRow != k) {
            swapRows(left, k, pivotRow);
            swapRows(right, k, pivotRow);
        }
        for (int column = 0; column < 4; ++column) {
            left(k, column) /= pivot;
            right(k, column) /= pivot;
        }
        for (int row = 0; row < 4; ++row) {
            const double factor = left(row, k);
            if (row == k || std::abs(factor) <= negligible) continue;
            for (int column = 0; column < 4; ++column) {
                left(row, column) -= factor * left(k, column);
                right(row, column) -= factor * right(k, column);
            }
        }
    }
    return right;
}

bool RyGeMatrix3d::equalsWithin(const RyGeMatrix3d& other, const RyGeTol& tol) const
{
    const auto columnOf = [](const RyGeMatrix3d& m, int column) {
        return RyGeVector3d{m(0, column), m(1, column), m(2, column)};
    };
    // The translation column goes through the same vector comparison as the three axes, not
    // through a comparison of points.
    for (int column = 0; column < 4; ++column) {
        if (!columnOf(*this, column).isEqualTo(columnOf(other, column), tol)) return false;
    }
    return true;
}

double RyGeMatrix3d::scale() const
{
    double largest = 0.0;
    for (int column = 0; column < 3; ++column) {
        // A column of the linear part is the image of a unit axis, so its length is the stretch
        // along that axis: factors of 2, 3 and 1 give 3.
        const RyGeVector3d axis = {(*this)(0, column), (*this)(1, column), (*this)(2, column)};
        largest = std::max(largest, axis.length());
    }
    return largest;
}

RyGeMatrix3d RyGeMatrix3d::makeTranslation(const RyGeVector3d& v)
{
    RyGeMatrix3d result;
    result(0, 3) = v.x;
    result(1, 3) = v.y;
    result(2, 3) = v.z;
    return result;
}

RyGeMatrix3d RyGeMatrix3d::makeRotation(double angle, const RyGeVector3d& axis, const RyGePoint3d& center)
{
    return RyGeMatrix3d().setToRotation(angle, axis, center);
}

RyGeMatrix3d RyGeMatrix3d::makeScaling(double factor, const RyGePoint3d& center)
{
    return RyGeMatrix3d().setToScaling(factor, center);
}

namespace {

/// The transform that `linear` does about `center` instead of the origin.
RyGeMatrix3d AboutCenter(const RyGeMatrix3d& linear, const RyGePoint3d& center)
{
    const RyGeMatrix3d toOrigin = RyGeMatrix3d::makeTranslation(-center.asVector());
    const RyGeMatrix3d back = RyGeMatrix3d::makeTranslation(center.asVector());
    return back.productOf(linear.productOf(toOrigin));
}

/// Moves each point by its height above the plane times `v`.
RyGeMatrix3d MoveByHeight(const RyGeImpPlanarEnt& plane, const RyGeVector3d& v)
{
    const RyGeVector3d& n = Norvane::Ko::detail::PlaneNormal(plane);
    // The new point is p + (n * p - n * origin) v. The constant part becomes the translation and
    // the rest is added to the identity as the products of v and n. With the plane z = 5, n = (0,
    // 0, 1) and v = (0, 0, -2), z becomes 10 - z, so 7 goes to 3.
    RyGeMatrix3d result = RyGeMatrix3d::makeTranslation(-n.dotProduct(plane.origin().asVector()) * v);
    const double normal[] = {n.x, n.y, n.z}, move[] = {v.x, v.y, v.z};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            result(row, column) += move[row] * normal[column];
    }
    return result;
}

}  // namespace

RyGeMatrix3d RyGeMatrix3d::makeMirroring(const RyGeImpPlanarEnt& plane)
{
    return RyGeMatrix3d().setToMirroring(plane);
}

RyGeMatrix3d RyGeMatrix3d::makeParallelProjection(const RyGeImpPlanarEnt& plane,
                                                  const RyGeVector3d& direction)
{
    return RyGeMatrix3d().setToProjection(plane, direction);
}

RyGeMatrix3d& RyGeMatrix3d::setToRotation(double angle, const RyGeVector3d& axis, const RyGePoint3d& center)
{
    RyGeMatrix3d rotation;
    QuaternionToMatrix(QuaternionFromAxisAngle(angle, axis), rotation);
    return *this = AboutCenter(rotation, center);
}

RyGeMatrix3d& RyGeMatrix3d::setToScaling(double factor, const RyGePoint3d& center)
{
    RyGeMatrix3d scaling;
    for (int i = 0; i < 3; ++i)
        scaling(i, i) = factor;
    return *this = AboutCenter(scaling, center);
}

RyGeMatrix3d& RyGeMatrix3d::setToMirroring(const RyGeImpPlanarEnt& plane)
{
    return *this = MoveByHeight(plane, -2.0 * Norvane::Ko::detail::PlaneNormal(plane));
}

RyGeMatrix3d& RyGeMatrix3d::setToProjection(const RyGeImpPlanarEnt& plane, const RyGeVector3d& direction)
{
    // Dividing by this cancels the length and sign of `direction`, and brings the height of the
    // moved point to zero. With the normal (0, 0, 1) and the direction (0, 0, 2), `along` is 2 and
    // points move by their height times (0, 0, -1).
    const double along = Norvane::Ko::detail::PlaneNormal(plane).dotProduct(direction);
    return *this = MoveByHeight(plane, -1.0 / along * direction);
}

RyGeQuaternion QuaternionFromAxisAngle(double angle, const RyGeVector3d& axis)
{
    // Half the angle, because the matrix entries are quadratic in the quaternion. A quarter turn
    // about z gives w = z = 0.7071, from which QuaternionToMatrix gets -1 at (0, 1) and 1 at (1,
    // 0): x turns to y.
    const RyGeVector3d v = std::sin(angle / 2.0) * axis.normalized();
    return {std::cos(angle / 2.0), v.x, v.y, v.z};
}

// The formulas presume a quaternion of length 1; with another length the result is not a pure
// rotation.
void QuaternionToMatrix(const RyGeQuaternion& q, RyGeMatrix3d& matrix)
{
    const auto [w, x, y, z] = q;
    matrix(0, 0) = 1.0 - 2.0 * (y * y + z * z);
    matrix(0, 1) = 2.0 * (x * y - w * z);
    matrix(0, 2) = 2.0 * (x * z + w * y);
    matrix(1, 0) = 2.0 * (x * y + w * z);
    matrix(1, 1) = 1.0 - 2.0 * (x * x + z * z);
    matrix(1, 2) = 2.0 * (y * z - w * x);
    matrix(2, 0) = 2.0 * (x * z - w * y);
    matrix(2, 1) = 2.0 * (y * z + w * x);
    matrix(2, 2) = 1.0 - 2.0 * (x * x + y * y);
}
