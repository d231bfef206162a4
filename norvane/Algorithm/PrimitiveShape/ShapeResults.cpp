#include "norvane/Algorithm/PrimitiveShape/ShapeResults.h"

#include "norvane/core/data/ValueConversions.h"

namespace Norvane::Ko::detail {

Cylinder ToResult(const PrimitiveShapesNS::Cylinder& c)
{
    return {c.radius,     c.azimuth,  c.polarAngle,       c.length, ToPoint3d(c.axisPoint),
            c.startAngle, c.endAngle, ToVector3d(c.axis), {}};
}

Cone ToResult(const PrimitiveShapesNS::Cone& c)
{
    return {c.alpha,     c.beta,   ToPoint3d(c.apex), ToVector3d(c.axis),
            c.halfAngle, c.length, c.topRadius,       c.bottomRadius};
}

Sphere ToResult(const PrimitiveShapesNS::Sphere& s)
{
    return {s.radius, ToPoint3d(s.centre)};
}

Torus ToResult(const PrimitiveShapesNS::Torus& t)
{
    return {t.majorRadius, t.minorRadius, ToPoint3d(t.centre), ToVector3d(t.axis),
            t.alpha,       t.beta,        t.startAngle,        t.endAngle};
}

}  // namespace Norvane::Ko::detail
