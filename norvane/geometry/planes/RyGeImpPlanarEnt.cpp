/*
 * Keeps a plane as an origin, two axes, a unit normal and the bounds of u and v. The normal is
 * derived from the axes and the reversal flag, so changes to either must go through updateNormal()
 * before followers are notified. Points are turned into parameters and back by paramOf() and
 * evalPoint(), on which the bounds check and the sides rest. The constructors from a normal or
 * from coefficients end up in set(), which drops the bounds.
 */
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

#include "norvane/geometry/planes/PlaneIntersections.h"

using namespace Norvane::Ko::detail;

// Delegating first gives set() a finished object, as it reads the reversal flag and notifies.
RyGeImpPlanarEnt::RyGeImpPlanarEnt(const RyGePoint3d& origin, const RyGeVector3d& normal) : RyGeImpPlanarEnt()
{
    SetPlaneOriginNormal(*this, origin, normal);
}

RyGeImpPlanarEnt::RyGeImpPlanarEnt(double a, double b, double c, double d) : RyGeImpPlanarEnt()
{
    SetPlaneCoefficients(*this, a, b, c, d);
}

RyGeImpPlanarEnt& RyGeImpPlanarEnt::operator=(const RyGeImpPlanarEnt& other)
{
    // The assignment of the base class isn't called, so whatever else it holds stays as it was.
    setTypeCode(other.typeCode());
    normalReversed_ = other.normalReversed_;
    origin_ = other.origin_;
    uAxis_ = other.uAxis_;
    vAxis_ = other.vAxis_;
    normal_ = other.normal_;
    bounds_ = other.bounds_;
    NotifyModified(*this);
    return *this;
}

void RyGeImpPlanarEnt::set(const RyGePoint3d& origin, const RyGeVector3d& uAxis, const RyGeVector3d& vAxis)
{
    origin_ = origin;
    uAxis_ = uAxis;
    // updateNormal() negates once more, so the normal comes out as the uAxis x vAxis that was
    // passed. With x and y on a reversed plane, -y is stored, x x -y = -z, and the reversal makes
    // it z.
    vAxis_ = normalReversed_ ? -vAxis : vAxis;
    bounds_ = UVIntervals();
    updateNormal();
    NotifyModified(*this);
}

void RyGeImpPlanarEnt::updateNormal()
{
    normal_ = uAxis_.crossProduct(vAxis_).normalized();
    if (normalReversed_) normal_ = -normal_;
}

bool RyGeImpPlanarEnt::isBounded() const
{
    const auto& [u, v] = bounds_;
    return u.boundedBelow || u.boundedAbove || v.boundedBelow || v.boundedAbove;
}

RyGeImpPlanarEnt RyGeImpPlanarEnt::carrier() const
{
    RyGeImpPlanarEnt result = *this;
    result.bounds_ = UVIntervals();
    return result;
}

bool RyGeImpPlanarEnt::isWithinBounds(const RyGePoint3d& point, const RyGeTol& tol) const
{
    if (!isBounded()) return true;
    // A point beyond a bound passes when it is as good as the one on the bound.
    const auto [u, v] = paramOf(point);
    const auto& [uRange, vRange] = bounds_;
    // The tolerance is a distance, not a difference of parameters. With a uAxis of length 100 and
    // an upper bound of 1, u = 1.0001 lies 0.01 beyond it, and those 0.01 are what counts.
    return (!uRange.boundedBelow || u >= uRange.lower || point.isEqualTo(evalPoint(uRange.lower, v), tol)) &&
           (!uRange.boundedAbove || u <= uRange.upper || point.isEqualTo(evalPoint(uRange.upper, v), tol)) &&
           (!vRange.boundedBelow || v >= vRange.lower || point.isEqualTo(evalPoint(u, vRange.lower), tol)) &&
           (!vRange.boundedAbove || v <= vRange.upper || point.isEqualTo(evalPoint(u, vRange.upper), tol));
}

std::array<std::optional<RyGeImpLinearEnt3d>, 4> RyGeImpPlanarEnt::getBoundaryCurves() const
{
    const auto side = [](const RyGePoint3d& origin, const RyGeVector3d& direction,
                         const RyGeInterval& interval) {
        // The axis goes in with its own length, so the parameter of the line equals u or v and the
        // interval fits as it is. It may be open at one end or both, which makes the side a ray or
        // an endless line.
        RyGeImpLinearEnt3d line(origin, direction, interval.boundedBelow, interval.boundedAbove);
        line.setInterval(interval);
        return line;
    };
    const auto& [u, v] = bounds_;
    std::array<std::optional<RyGeImpLinearEnt3d>, 4> sides;
    if (v.boundedBelow) sides[0] = side(evalPoint(0.0, v.lower), uAxis_, u);
    if (u.boundedAbove) sides[1] = side(evalPoint(u.upper, 0.0), vAxis_, v);
    if (v.boundedAbove) sides[2] = side(evalPoint(0.0, v.upper), uAxis_, u);
    if (u.boundedBelow) sides[3] = side(evalPoint(u.lower, 0.0), vAxis_, v);
    // The top must run towards -u and the left side towards -v to close the round. From here on
    // their parameters no longer equal u and v.
    for (const int reversed : {2, 3}) {
        if (sides[reversed]) sides[reversed]->reverseParam();
    }
    return sides;
}

bool RyGeImpPlanarEnt::isKindOf(int kind, bool signedKinds) const
{
    return kind == EntityKind::planarEntity || RyGeImpSurface::isKindOf(kind, signedKinds);
}

bool RyGeImpPlanarEnt::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    // Equal types are what allows the cast below.
    if (other.type(true) != type(true)) return false;
    const auto& plane = static_cast<const RyGeImpPlanarEnt&>(other);
    // The same plane spanned by other axes isn't equal; ArePlanesCoplanar() answers that question.
    // The intervals are compared without `tol`.
    return normalReversed_ == plane.normalReversed_ && RyGeIntervalEquals(bounds_.u, plane.bounds_.u) &&
           RyGeIntervalEquals(bounds_.v, plane.bounds_.v) && origin_.isEqualTo(plane.origin_, tol) &&
           uAxis_.isEqualTo(plane.uAxis_, tol) && vAxis_.isEqualTo(plane.vAxis_, tol);
}

void RyGeImpPlanarEnt::transformBy(const RyGeMatrix3d& transform)
{
    origin_.setToProduct(transform, origin_);
    uAxis_.setToProduct(transform, uAxis_);
    vAxis_.setToProduct(transform, vAxis_);
    const RyGeVector3d x = transform * RyGeVector3d{1.0, 0.0, 0.0},
                       y = transform * RyGeVector3d{0.0, 1.0, 0.0},
                       z = transform * RyGeVector3d{0.0, 0.0, 1.0};
    // The sign of the determinant tells a mirroring. Mirroring z = 0 in itself leaves x and y
    // alone, so only the flipped flag turns the normal to -z; the bounds keep their numbers and
    // scale with the axes.
    if (x.crossProduct(y).dotProduct(z) < 0.0) normalReversed_ = !normalReversed_;
    updateNormal();
    NotifyTransformed(*this, transform);
}

void RyGeImpPlanarEnt::setUVIntervals(const UVIntervals& intervals)
{
    bounds_ = intervals;
    NotifyIntervalChanged(*this);
}

void RyGeImpPlanarEnt::reverseNormal()
{
    // The axes stay, so parameters and bounds keep their meaning.
    normalReversed_ = !normalReversed_;
    updateNormal();
    NotifyModified(*this);
}

void RyGeImpPlanarEnt::evaluate(int, RyGeSurfaceEvalRecord& record) const
{
    record.point = evalPoint(record.parameter.x, record.parameter.y);
    record.u = uAxis_;
    record.v = vAxis_;
    // A plane is linear in u and v, so the second derivatives vanish, also after a transform. They
    // cost nothing, so the requested number of derivatives is ignored.
    record.uu = record.uv = record.vv = RyGeZeroVector3d;
    if (record.transform) {
        record.point.setToProduct(*record.transform, record.point);
        record.u.setToProduct(*record.transform, uAxis_);
        record.v.setToProduct(*record.transform, vAxis_);
    }
    record.known = 3;
}

RyGePoint2d RyGeImpPlanarEnt::paramOf(const RyGePoint3d& point, const RyGeTol&) const
{
    const RyGeVector3d d = point - origin_;
    // `acrossV` is perpendicular to vAxis and to the normal, so the share of v and a height above
    // the plane drop out. For axes (2, 0, 0) and (1, 1, 0) and d = (5, 1, 0), u = -4 / -2 = 2 and
    // v = 2 / 2 = 1. A reversed normal changes both signs and cancels out.
    const RyGeVector3d acrossV = normal_.crossProduct(vAxis_), acrossU = normal_.crossProduct(uAxis_);
    return {acrossV.dotProduct(d) / acrossV.dotProduct(uAxis_),
            acrossU.dotProduct(d) / acrossU.dotProduct(vAxis_)};
}

namespace Norvane::Ko::detail {

void SetPlaneOriginNormal(RyGeImpPlanarEnt& plane, const RyGePoint3d& origin, const RyGeVector3d& normal)
{
    const RyGeVector3d uAxis = normal.perpendicularVector();
    // uAxis x (normal x uAxis) points along `normal`, whatever its length.
    plane.set(origin, uAxis, normal.crossProduct(uAxis).normalized());
}

void SetPlaneCoefficients(RyGeImpPlanarEnt& plane, double a, double b, double c, double d)
{
    const RyGeVector3d normal = {a, b, c};
    const double length = normal.length();
    if (length > 0.0) {
        const RyGeVector3d unit = normal * (1.0 / length);
        // The origin becomes the point of the plane closest to (0, 0, 0). For 2 z - 6 = 0 the
        // length is 2, so it is (0, 0, 3).
        SetPlaneOriginNormal(plane, RyGeOrigin3d - d / length * unit, unit);
    } else {
        // With a = b = c = 0 there is no length to divide by.
        SetPlaneOriginNormal(plane, RyGeOrigin3d, RyGeZeroVector3d);
    }
}

}  // namespace Norvane::Ko::detail
