#pragma once

#include <optional>
#include <span>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"

namespace Norvane::Ko::detail {

/// Two pipes of different size in line, as on both sides of a reducer.
struct RadiusStep {
    /// Where the size changes: along the axis of the cylinder that was fitted to both, from its axis point.
    double height;
    /// The cylinder of the points below, and of those above.
    PrimitiveShapesNS::Cylinder below, above;
};

/// Where the radius changes along points to which one cylinder was fitted. The step may be smaller than what
/// points were allowed to lie off the cylinder. None where two cylinders don't fit clearly better than one.
std::optional<RadiusStep> FindRadiusStep(const PrimitiveShapesNS::Cylinder& whole,
                                         std::span<const RyGePoint3d> points);

}  // namespace Norvane::Ko::detail
