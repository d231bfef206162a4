#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/GaussMapping.h"
#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Export.h"
#include "norvane/api/Shapes.h"

/// Points of one surface and their normals, one each.
struct PointRegion {
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;
};

/// Finds one cylinder, or several that run in different directions, among points with normals: first the
/// direction of each axis, then a circle among the points seen along it.
class NORVANE_API CylinderExtraction {
public:
    /// How the circle is found.
    Norvane::Ko::CircleFittingType circleFittingType = Norvane::Ko::CircleFittingType::Algebraic;
    /// Several are found among fewer than 1,000 points only.
    int numOfInstance = 1;

    /// Replaces `cylinders` by those found, the one with the most normals first. Failed when there is none.
    Norvane::Ko::ErrorCode Extract(const PointRegion& region, Norvane::Ko::Progress& progress);

    /// Without the covered part of the turn; the axis point is the middle of the length.
    std::vector<PrimitiveShapesNS::Cylinder> cylinders;

    /// Whether the normals of a region turn far enough round the first cylinder, a third of a half turn, and
    /// its length and radius lie within the limits.
    bool TestCylindricality(const PointRegion& region, double minLength, double minRadius,
                            double maxRadius) const;

private:
    Norvane::Ko::ErrorCode ExtractSingle(const PointRegion& region, Norvane::Ko::Progress& progress);
    Norvane::Ko::ErrorCode ExtractMultiple(const PointRegion& region, Norvane::Ko::Progress& progress);
    /// False when the points, seen along the axis, lie on no circle.
    bool DetectCircle(const std::vector<RyGePoint3d>& points, const RyGeVector3d& axis,
                      const Norvane::Ko::Progress& progress);
};
