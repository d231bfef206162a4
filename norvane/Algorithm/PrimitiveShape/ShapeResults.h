#pragma once

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/api/Shapes.h"

namespace Norvane::Ko::detail {

/// What a host gets of a fitted surface. The points of a cylinder are left to the caller.
inline Plane ToResult(const PrimitiveShapesNS::Plane& plane)
{
    return plane.result;
}
Cylinder ToResult(const PrimitiveShapesNS::Cylinder& cylinder);
Cone ToResult(const PrimitiveShapesNS::Cone& cone);
Sphere ToResult(const PrimitiveShapesNS::Sphere& sphere);
Torus ToResult(const PrimitiveShapesNS::Torus& torus);

}  // namespace Norvane::Ko::detail
