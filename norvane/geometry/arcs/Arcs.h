#pragma once

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"

/// Circles and circular arcs as values. Each is an elliptical arc and answers everything that one does.

/// From `startAngle` to `endAngle`, counterclockwise about `normal` from `reference`, which is perpendicular
/// to it.
class NORVANE_API RyGeCircularArc3d : public RyGeImpEllipArc3d {
public:
    RyGeCircularArc3d(const RyGePoint3d& centre, const RyGeVector3d& normal, const RyGeVector3d& reference,
                      double radius, double startAngle, double endAngle)
        : RyGeImpEllipArc3d(centre, reference, normal.crossProduct(reference), radius, radius, startAngle,
                            endAngle)
    {
        setTypeCode(EntityKind::circularArc);
    }
};

/// A full circle in the plane z = 0.
class NORVANE_API RyGeCircularArc2d : public RyGeImpEllipArc3d {
public:
    RyGeCircularArc2d(const RyGePoint2d& centre, double radius)
        : RyGeImpEllipArc3d({centre.x, centre.y, 0.0}, {1.0, 0.0, 0.0}, {0.0, 1.0, 0.0}, radius, radius)
    {
        setTypeCode(-EntityKind::circularArc2d);
    }
};
