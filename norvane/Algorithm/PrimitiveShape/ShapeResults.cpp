/*
 * Copies each fitted surface into the record a host gets, with points and vectors passed through
 * the conversion helpers and plain numbers taken over unchanged.
 */
#include "norvane/Algorithm/PrimitiveShape/ShapeResults.h"

#include "norvane/core/data/ValueConversions.h"

namespace Norvane::Ko::detail {

Cylinder ToResult(const PrimitiveShapesNS::Cylinder& c)
{
    // Named initialisers have to follow the order in which the record declares its fields, so
    // reordering them there stops this from compiling.
    return {.radius = c.radius,
            .azimuth = c.azimuth,
            .polarAngle = c.polarAngle,
            .length = c.length,
            .axisPoint = ToPoint3d(c.axisPoint),
            .startAngle = c.startAngle,
            .endAngle = c.endAngle,
            .axis = ToVector3d(c.axis),
            .points = {}};
}

Cone ToResult(const PrimitiveShapesNS::Cone& c)
{
    return {.alpha = c.alpha,
            .beta = c.beta,
            .apex = ToPoint3d(c.apex),
            .axis = ToVector3d(c.axis),
            .halfAngle = c.halfAngle,
            .length = c.length,
            .topRadius = c.topRadius,
            .bottomRadius = c.bottomRadius};
}

Sphere ToResult(const PrimitiveShapesNS::Sphere& s)
{
    // No field is named here, so the order alone decides: radius first, then centre.
    return {s.radius, ToPoint3d(s.centre)};
}

Torus ToResult(const PrimitiveShapesNS::Torus& t)
{
    return {.majorRadius = t.majorRadius,
            .minorRadius = t.minorRadius,
            .centre = ToPoint3d(t.centre),
            .axis = ToVector3d(t.axis),
            .alpha = t.alpha,
            .beta = t.beta,
            .startAngle = t.startAngle,
            .endAngle = t.endAngle};
}

}  // namespace Norvane::Ko::detail
