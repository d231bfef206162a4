#pragma once

#include <cmath>
#include <numbers>

#include "norvane/Export.h"
#include "norvane/api/Planes.h"
#include "norvane/geometry/kernel/Vectors.h"

/// The parameters of fitted surfaces. Lengths are in the unit of the points, angles in radians, axes of unit
/// length. The two angles of an axis are its azimuth about +Z from +X and its polar angle from +Z.
///
/// The covered part of a turn runs about the axis from (-sin a, cos a, 0) towards (cos p cos a, cos p sin a,
/// -sin p), for the azimuth a and the polar angle p.
namespace PrimitiveShapesNS {

struct Plane {
    /// The product of the normal with any point of the plane.
    double offset = 0.0;
    /// The centroid of the points.
    RyGePoint3d point;
    RyGeVector3d normal;
    /// What a host gets of the plane: the same, and the rim when that was asked for.
    Norvane::Ko::Plane result;
};

struct Cylinder {
    double radius = 0.0;
    RyGePoint3d axisPoint;
    RyGeVector3d axis;
    double azimuth = 0.0;
    double polarAngle = 0.0;
    /// Extent of the points along the axis.
    double length = 0.0;
    /// The covered part of the turn.
    double startAngle = 0.0;
    double endAngle = 2.0 * std::numbers::pi;
};

struct Cone {
    Cone() = default;
    Cone(double alpha, double beta, const RyGePoint3d& apex, const RyGeVector3d& axis, double halfAngle,
         double length, double topRadius, double bottomRadius)
        : alpha(alpha),
          beta(beta),
          apex(apex),
          axis(axis),
          halfAngle(halfAngle),
          length(length),
          topRadius(topRadius),
          bottomRadius(bottomRadius),
          cosHalfAngle(std::cos(halfAngle)),
          sinHalfAngle(std::sin(halfAngle)),
          profileNormal{cosHalfAngle, sinHalfAngle, 0.0},
          axialNormalPart(sinHalfAngle * axis)
    {
    }

    /// Azimuth and polar angle of the axis.
    double alpha = 0.0;
    double beta = 0.0;
    RyGePoint3d apex;
    RyGeVector3d axis;
    /// Between the axis and the lines of the surface.
    double halfAngle = 0.0;
    /// Extent of the points along the axis, and the radii at its ends.
    double length = 0.0;
    double topRadius = 0.0;
    double bottomRadius = 0.0;

    // What follows from these. The surface's normal is `cosHalfAngle` times the unit direction away from the
    // axis plus `axialNormalPart`.
    double cosHalfAngle = 1.0;
    double sinHalfAngle = 0.0;
    RyGeVector3d profileNormal = {1.0, 0.0, 0.0};
    RyGeVector3d axialNormalPart;
};

struct Sphere {
    double radius = 0.0;
    RyGePoint3d centre;
};

struct Torus {
    /// Distance of the tube's centre line from the axis, and radius of the tube.
    double majorRadius = 0.0;
    double minorRadius = 0.0;
    RyGePoint3d centre;
    RyGeVector3d axis;
    /// Azimuth and polar angle of the axis.
    double alpha = 0.0;
    double beta = 0.0;
    /// The covered part of the turn.
    double startAngle = 0.0;
    double endAngle = 2.0 * std::numbers::pi;
};

}  // namespace PrimitiveShapesNS

/// The result of a fit that answers parameters only. Whoever receives one deletes it.
class NORVANE_API PrimitiveShape {
public:
    virtual ~PrimitiveShape() = default;
};

template <class Record>
class NORVANE_API ShapeWithRecord final : public PrimitiveShape {
public:
    explicit ShapeWithRecord(const Record& record) : record(record) {}

    Record record;
};
using PlaneShape = ShapeWithRecord<PrimitiveShapesNS::Plane>;
using CylinderShape = ShapeWithRecord<PrimitiveShapesNS::Cylinder>;
using ConeShape = ShapeWithRecord<PrimitiveShapesNS::Cone>;
using SphereShape = ShapeWithRecord<PrimitiveShapesNS::Sphere>;
using TorusShape = ShapeWithRecord<PrimitiveShapesNS::Torus>;
