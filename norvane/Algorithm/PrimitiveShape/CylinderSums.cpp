/*
 * Refits a cylinder from sums instead of points. The method add sums the products of ten
 * coordinate terms; refit takes their triangular root, with which turnAxis evaluates a polynomial
 * of the second degree over all points as ten numbers, and the solver varies two axis angles while
 * a circle fit supplies the rest. The coordinates are those of the first cylinder, so refit
 * converts its start into them and the answer back. Sums may be merged only when both began with
 * the same cylinder.
 */
#include "norvane/Algorithm/PrimitiveShape/CylinderSums.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/LeastSquares.h"
#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko::detail {

namespace {

using Terms = CylinderSums::Terms;
using TermMatrix = CylinderSums::TermMatrix;
constexpr int termCount = std::tuple_size_v<Terms>;

Terms operator+(const Terms& a, const Terms& b)
{
    Terms sum;
    std::transform(a.begin(), a.end(), b.begin(), sum.begin(), std::plus());
    return sum;
}

Terms operator*(double factor, const Terms& a)
{
    Terms product;
    std::transform(a.begin(), a.end(), product.begin(), [factor](double x) { return factor * x; });
    return product;
}

/// The coordinate of a point along `v`, less `offset`, and its square.
Terms Linear(const RyGeVector3d& v, double offset)
{
    return {-offset, v.x, v.y, v.z, 0, 0, 0, 0, 0, 0};
}
// Reads only the first four terms, so `a` must be linear: x - 2 becomes 4 - 4x + xx.
Terms SquareOf(const Terms& a)
{
    const double c = a[0], x = a[1], y = a[2], z = a[3];
    return {c * c, 2 * c * x, 2 * c * y, 2 * c * z, x * x, y * y, z * z, 2 * x * y, 2 * x * z, 2 * y * z};
}

/// The upper triangle R with R^T R = `products`, of which only the lower half is read. Terms that follow from
/// others get no row.
TermMatrix RootOf(const TermMatrix& products)
{
    constexpr double dependent = 1e-14;
    TermMatrix root{};
    for (int i = 0; i < termCount; ++i) {
        double diagonal = products[i][i];
        for (int k = 0; k < i; ++k)
            diagonal -= root[k][i] * root[k][i];
        // A term that follows from earlier ones, such as x when all points share one x, leaves
        // nothing but rounding here. Its row stays zero, which also avoids a division by zero
        // below.
        if (!(diagonal > dependent * products[i][i])) continue;
        root[i][i] = std::sqrt(diagonal);
        for (int j = i + 1; j < termCount; ++j) {
            double product = products[j][i];
            for (int k = 0; k < i; ++k)
                product -= root[k][i] * root[k][j];
            // With the sums 4 for 1 * 1, 2 for x * 1 and 10 for x * x, the first row starts with 2
            // and 2 / 2 = 1, and the second has the diagonal 3, the root of 10 - 1.
            root[i][j] = product / root[i][i];
        }
    }
    return root;
}

/// A polynomial in the directions in which the points spread: products of such vectors are sums over the
/// points.
Terms Spread(const TermMatrix& root, const Terms& a)
{
    Terms result;
    // The root is zero left of the diagonal, so each row starts at i. As R^T R holds the sums, the
    // dot product of two results is the sum, over the points, of the product of both polynomials.
    for (int i = 0; i < termCount; ++i)
        result[i] = std::inner_product(root[i].begin() + i, root[i].end(), a.begin() + i, 0.0);
    return result;
}

double Dot(const Terms& a, const Terms& b)
{
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

}  // namespace

CylinderSums::CylinderSums(const PrimitiveShapesNS::Cylinder& start) : origin_(start.axisPoint)
{
    axes_[1] = start.axis;
    axes_[0] = start.axis.perpendicularVector();
    axes_[2] = axes_[0].crossProduct(axes_[1]);
}

void CylinderSums::add(const RyGePoint3d& p)
{
    const RyGeVector3d d = p - origin_;
    const double x = d.dotProduct(axes_[0]), y = d.dotProduct(axes_[1]), z = d.dotProduct(axes_[2]);
    const Terms terms = {1.0, x, y, z, x * x, y * y, z * z, x * y, x * z, y * z};
    for (int i = 0; i < termCount; ++i) {
        // The matrix is symmetric, so 55 of the 100 products suffice; RootOf reads no others.
        for (int j = 0; j <= i; ++j)
            products_[i][j] += terms[i] * terms[j];
    }
    count_ += 1.0;
}

CylinderSums& CylinderSums::operator+=(const CylinderSums& other)
{
    for (std::size_t i = 0; i < products_.size(); ++i)
        products_[i] = products_[i] + other.products_[i];
    count_ += other.count_;
    return *this;
}

/// Turns the axis until the points, seen along it, lie best on a circle.
std::optional<CylinderSums::Fit> CylinderSums::turnAxis(const TermMatrix& root, DirectionAngles axis,
                                                        CylinderResidual residual) const
{
    constexpr double tolerance = 1e-10;
    const RyGeVector3d mean = {products_[1][0] / count_, products_[2][0] / count_, products_[3][0] / count_};
    Fit fit;
    const auto distancesFromCircle = [&](std::span<const double> angles, std::span<double> residuals) {
        const PlaneFrame across({}, DirectionAngles{angles[0], angles[1]});
        const RyGePoint2d centroid = {across.u.dotProduct(mean), across.v.dotProduct(mean)};
        // Less the centroid, x and y have the mean zero over the points, and z is the squared
        // distance from the centroid in this view.
        const Terms x = Linear(across.u, centroid.x), y = Linear(across.v, centroid.y),
                    z = SquareOf(x) + SquareOf(y);
        const Terms sx = Spread(root, x), sy = Spread(root, y), sz = Spread(root, z);
        const CircleMoments moments = {Dot(sx, sx) / count_, Dot(sy, sy) / count_, Dot(sx, sy) / count_,
                                       Dot(sx, sz) / count_, Dot(sy, sz) / count_, Dot(sz, sz) / count_};
        RyGeVector2d offset;
        if (!FitCircleToMoments(moments, offset, fit.radius)) return false;
        fit.onAxis = across.lift(centroid + offset);
        const Terms one = {offset.lengthSquared() - fit.radius * fit.radius};
        const double scale = residual == CylinderResidual::Distance ? 0.5 / fit.radius : 1.0;
        // Multiplied out, this is the squared distance from the circle's centre less the squared
        // radius, times the scale. Ten residuals stand for all points: their squares add up to the
        // sum over the points.
        const Terms distance =
            Spread(root, scale * (z + (-2.0 * offset.x) * x + (-2.0 * offset.y) * y + one));
        fit.squares = Dot(distance, distance);
        std::ranges::copy(distance, residuals.begin());
        return true;
    };
    double angles[2] = {axis.azimuth, axis.polarAngle};
    if (!MinimiseSquares(distancesFromCircle, termCount, tolerance, angles)) return std::nullopt;
    fit.axis = {angles[0], angles[1]};
    return fit;
}

std::optional<double> CylinderSums::refit(PrimitiveShapesNS::Cylinder& cylinder) const
{
    constexpr double suspiciousGrowth = 2.0;
    const TermMatrix root = RootOf(products_);
    const DirectionAngles start =
        AnglesOfDirection({cylinder.axis.dotProduct(axes_[0]), cylinder.axis.dotProduct(axes_[1]),
                           cylinder.axis.dotProduct(axes_[2])});
    std::optional<Fit> nearest = turnAxis(root, start, CylinderResidual::Distance);
    // A radius that more than doubles, say from 3 to 7, is not accepted at once. The second
    // attempt gets its start from undivided residuals and wins only with a smaller sum of squares,
    // or when the first one failed.
    if (!nearest || nearest->radius > suspiciousGrowth * cylinder.radius) {
        const auto rough = turnAxis(root, start, CylinderResidual::Square);
        const auto other =
            rough ? turnAxis(root, rough->axis, CylinderResidual::Distance) : std::optional<Fit>();
        if (other && !(nearest && nearest->squares <= other->squares)) nearest = other;
    }
    if (!nearest) return std::nullopt;

    cylinder.radius = nearest->radius;
    cylinder.axisPoint = toWorld(nearest->onAxis);
    cylinder.axis = directionToWorld(DirectionOfAngles(nearest->axis));
    const auto [azimuth, polarAngle] = AnglesOfDirection(cylinder.axis);
    cylinder.azimuth = azimuth;
    cylinder.polarAngle = polarAngle;
    return nearest->squares;
}

RyGeVector3d CylinderSums::directionToWorld(const RyGeVector3d& v) const
{
    return v.x * axes_[0] + v.y * axes_[1] + v.z * axes_[2];
}

RyGePoint3d CylinderSums::toWorld(const RyGePoint3d& p) const
{
    return origin_ + directionToWorld(p.asVector());
}

}  // namespace Norvane::Ko::detail
