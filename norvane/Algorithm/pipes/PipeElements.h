#pragma once

#include <vector>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/api/Pipes.h"

namespace Norvane::Ko::detail {

/// Appends a straight piece.
void AppendPipeElement(std::vector<PipeElement>& elements, const RyGePoint3d& start, const RyGePoint3d& end,
                       double radius);
/// Appends the piece that a fitted surface stands for. Of a torus that is the covered part.
void AppendPipeElement(std::vector<PipeElement>& elements, const PrimitiveShapesNS::Cylinder& cylinder);
void AppendPipeElement(std::vector<PipeElement>& elements, const PrimitiveShapesNS::Torus& torus);

/// Where the centre line of an elbow is at `angle`.
RyGePoint3d PointOfElbow(const PipeElement& elbow, double angle);

}  // namespace Norvane::Ko::detail
