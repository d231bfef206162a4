#pragma once

#include <cstddef>
#include <numbers>
#include <random>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Points of one surface in random order, and the normals there.
struct ShapeSample {
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;
};

/// Draws poses and points of the surfaces that the shape records describe. Lengths, covered angles and end
/// radii count; points are off by `noise`, a standard deviation along the normal.
class ShapeSampler {
public:
    explicit ShapeSampler(unsigned seed) : random_(seed) {}

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    RyGeVector3d direction();

    ShapeSample sample(const PrimitiveShapesNS::Cylinder& cylinder, std::size_t count, double noise = 0.0);
    /// Between the heights of the two end radii.
    ShapeSample sample(const PrimitiveShapesNS::Cone& cone, std::size_t count, double noise = 0.0,
                       double sweep = 2.0 * std::numbers::pi);
    /// The cap around +Z that reaches `reach` radians down.
    ShapeSample sample(const PrimitiveShapesNS::Sphere& sphere, double reach, std::size_t count,
                       double noise = 0.0);
    ShapeSample sample(const PrimitiveShapesNS::Torus& torus, std::size_t count, double noise = 0.0);

private:
    void add(const RyGePoint3d& p, const RyGeVector3d& normal, double noise, ShapeSample& out);

    std::mt19937 random_;
    std::normal_distribution<double> deviation_{0.0, 1.0};
};

PrimitiveShapesNS::Cylinder MakeCylinder(const RyGePoint3d& middle, const RyGeVector3d& axis, double radius,
                                         double length);
/// `axis` points from the base to the apex; the heights are those of the ends below the apex.
PrimitiveShapesNS::Cone MakeCone(const RyGePoint3d& apex, const RyGeVector3d& axis, double halfAngle,
                                 double topHeight, double bottomHeight);
PrimitiveShapesNS::Torus MakeTorus(const RyGePoint3d& centre, const RyGeVector3d& axis, double majorRadius,
                                   double minorRadius);

/// How far a point lies from a surface that has no ends.
double DistanceTo(const PrimitiveShapesNS::Cylinder& cylinder, const RyGePoint3d& p);
double DistanceTo(const PrimitiveShapesNS::Cone& cone, const RyGePoint3d& p);
double DistanceTo(const PrimitiveShapesNS::Sphere& sphere, const RyGePoint3d& p);
double DistanceTo(const PrimitiveShapesNS::Torus& torus, const RyGePoint3d& p);

/// Root mean square of the distances.
template <class Shape>
double RmsDistance(const Shape& shape, const std::vector<RyGePoint3d>& points)
{
    double squares = 0.0;
    for (const RyGePoint3d& p : points)
        squares += DistanceTo(shape, p) * DistanceTo(shape, p);
    return std::sqrt(squares / static_cast<double>(points.size()));
}
