/*
 * Draws random points and normals on shape records, fills such records from an axis and sizes, and
 * measures how far a point lies from the shape. Each sampler picks places evenly by area, by
 * rejection where equal steps of a parameter don't cover equal areas, and hands them to add(),
 * which applies the noise. The angles that the makers derive from an axis are those that Around
 * turns back into directions across it. All draws share one generator, so the order of calls
 * decides what a seed gives.
 */
#include "tests/support/ShapeSamples.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double pi = std::numbers::pi;

/// Unit directions across an axis, by the angles that the records count in.
class Around {
public:
    // Both vectors are of unit length and at right angles to the axis and each other. With both
    // angles 0 the axis is +Z, u_ is +Y and v_ is +X, so at() turns from +Y towards +X.
    Around(double azimuth, double polarAngle)
        : u_{-std::sin(azimuth), std::cos(azimuth), 0.0},
          v_{std::cos(polarAngle) * std::cos(azimuth), std::cos(polarAngle) * std::sin(azimuth),
             -std::sin(polarAngle)}
    {
    }
    RyGeVector3d at(double angle) const { return std::cos(angle) * u_ + std::sin(angle) * v_; }

private:
    RyGeVector3d u_, v_;
};

double DistanceFromAxis(const RyGeVector3d& v, const RyGeVector3d& axis)
{
    // The length is |v| times the sine of the angle between them, which is the distance only if
    // the axis has unit length.
    return v.crossProduct(axis).length();
}

}  // namespace

RyGeVector3d ShapeSampler::direction()
{
    // Bands of equal height on a sphere have equal areas, so an even z gives even directions.
    const double azimuth = between(0.0, 2.0 * pi), z = between(-1.0, 1.0), r = std::sqrt(1.0 - z * z);
    return {r * std::cos(azimuth), r * std::sin(azimuth), z};
}

void ShapeSampler::add(const RyGePoint3d& p, const RyGeVector3d& normal, double noise, ShapeSample& out)
{
    // The deviation is drawn even when the noise is 0, so a seed gives the same places with and
    // without noise.
    out.points.push_back(p + noise * deviation_(random_) * normal);
    out.normals.push_back(normal);
}

ShapeSample ShapeSampler::sample(const PrimitiveShapesNS::Cylinder& c, std::size_t count, double noise)
{
    const Around around(c.azimuth, c.polarAngle);
    ShapeSample result;
    for (std::size_t i = 0; i < count; ++i) {
        const RyGeVector3d normal = around.at(between(c.startAngle, c.endAngle));
        const double height = between(-c.length / 2.0, c.length / 2.0);
        add(c.axisPoint + height * c.axis + c.radius * normal, normal, noise, result);
    }
    return result;
}

ShapeSample ShapeSampler::sample(const PrimitiveShapesNS::Cone& c, std::size_t count, double noise,
                                 double sweep)
{
    const Around around(c.alpha, c.beta);
    const double slope = std::tan(c.halfAngle);
    ShapeSample result;
    while (result.points.size() < count) {
        const double radius = between(c.topRadius, c.bottomRadius);
        // A ring's area grows with its radius, so a radius is kept with the chance radius /
        // bottomRadius: with ends of 1 and 2, half of the draws at 1 and all at 2. The bottom
        // radius has to be the larger one.
        if (between(0.0, c.bottomRadius) > radius) continue;
        const RyGeVector3d outward = around.at(between(0.0, sweep));
        // The axis points to the apex, so the normal leans that way by the half angle.
        const RyGeVector3d normal = std::cos(c.halfAngle) * outward + std::sin(c.halfAngle) * c.axis;
        add(c.apex - radius / slope * c.axis + radius * outward, normal, noise, result);
    }
    return result;
}

ShapeSample ShapeSampler::sample(const PrimitiveShapesNS::Sphere& s, double reach, std::size_t count,
                                 double noise)
{
    ShapeSample result;
    while (result.points.size() < count) {
        const RyGeVector3d normal = direction();
        // Rejection keeps (1 - cos(reach)) / 2 of the draws: half of them for pi / 2, and few for
        // a small reach.
        if (normal.z >= std::cos(reach)) add(s.centre + s.radius * normal, normal, noise, result);
    }
    return result;
}

ShapeSample ShapeSampler::sample(const PrimitiveShapesNS::Torus& t, std::size_t count, double noise)
{
    const Around around(t.alpha, t.beta);
    ShapeSample result;
    while (result.points.size() < count) {
        const RyGeVector3d outward = around.at(between(t.startAngle, t.endAngle));
        const double angle = between(0.0, 2.0 * pi);
        const double radius = t.majorRadius + t.minorRadius * std::cos(angle);
        // The outer side of the tube has more area than the inner one. With radii 2 and 0.5, draws
        // at 2.5 are all kept, those at 1.5 in 60 percent of cases.
        if (between(0.0, t.majorRadius + t.minorRadius) > radius) continue;
        const RyGeVector3d normal = std::cos(angle) * outward + std::sin(angle) * t.axis;
        add(t.centre + t.majorRadius * outward + t.minorRadius * normal, normal, noise, result);
    }
    return result;
}

PrimitiveShapesNS::Cylinder MakeCylinder(const RyGePoint3d& middle, const RyGeVector3d& axis, double radius,
                                         double length)
{
    PrimitiveShapesNS::Cylinder cylinder;
    cylinder.radius = radius;
    cylinder.axisPoint = middle;
    cylinder.axis = axis.normalized();
    cylinder.azimuth = std::atan2(axis.y, axis.x);
    cylinder.polarAngle = std::atan2(std::hypot(axis.x, axis.y), axis.z);
    cylinder.length = length;
    return cylinder;
}

PrimitiveShapesNS::Cone MakeCone(const RyGePoint3d& apex, const RyGeVector3d& axis, double halfAngle,
                                 double topHeight, double bottomHeight)
{
    const double slope = std::tan(halfAngle);
    // Radii are slope times height: 45 degrees and heights 1 and 3 give a length of 2 and radii 1
    // and 3.
    return {std::atan2(axis.y, axis.x),
            std::atan2(std::hypot(axis.x, axis.y), axis.z),
            apex,
            axis.normalized(),
            halfAngle,
            bottomHeight - topHeight,
            slope * topHeight,
            slope * bottomHeight};
}

PrimitiveShapesNS::Torus MakeTorus(const RyGePoint3d& centre, const RyGeVector3d& axis, double majorRadius,
                                   double minorRadius)
{
    PrimitiveShapesNS::Torus torus;
    torus.majorRadius = majorRadius;
    torus.minorRadius = minorRadius;
    torus.centre = centre;
    torus.axis = axis.normalized();
    torus.alpha = std::atan2(axis.y, axis.x);
    torus.beta = std::atan2(std::hypot(axis.x, axis.y), axis.z);
    return torus;
}

double DistanceTo(const PrimitiveShapesNS::Cylinder& cylinder, const RyGePoint3d& p)
{
    return std::abs(DistanceFromAxis(p - cylinder.axisPoint, cylinder.axis) - cylinder.radius);
}

double DistanceTo(const PrimitiveShapesNS::Cone& cone, const RyGePoint3d& p)
{
    const RyGeVector3d v = p - cone.apex;
    const double below = -v.dotProduct(cone.axis), off = DistanceFromAxis(v, cone.axis);
    // How far down the nearest line of the surface the point's foot lies. A negative value puts
    // the foot beyond the apex, which is then the nearest point itself.
    const double along = below * std::cos(cone.halfAngle) + off * std::sin(cone.halfAngle);
    if (along < 0.0) return v.length();
    return std::abs(off * std::cos(cone.halfAngle) - below * std::sin(cone.halfAngle));
}

double DistanceTo(const PrimitiveShapesNS::Sphere& sphere, const RyGePoint3d& p)
{
    return std::abs(p.distanceTo(sphere.centre) - sphere.radius);
}

double DistanceTo(const PrimitiveShapesNS::Torus& torus, const RyGePoint3d& p)
{
    const RyGeVector3d v = p - torus.centre;
    const double off = DistanceFromAxis(v, torus.axis) - torus.majorRadius;
    // In the half-plane through the axis and the point, the tube is a circle. For radii 2 and 0.5
    // the centre is 2 from the ring, so 1.5 from the surface.
    return std::abs(std::hypot(off, v.dotProduct(torus.axis)) - torus.minorRadius);
}
