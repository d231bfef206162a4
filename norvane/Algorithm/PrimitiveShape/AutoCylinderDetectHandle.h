#pragma once

#include <vector>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"
#include "norvane/api/PointData.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// A cylinder and the points of the scan that lie on it.
struct CylinderCandidate : SurfaceRegion {
    PrimitiveShapesNS::Cylinder shape;
};

/// Finds all cylinders among points with normals: looks for a small one in each cell of a grid, and lets it
/// grow over the neighbouring cells. The same data gives the same cylinders. InvalidInput for data without
/// normals and for points that all coincide, Cancelled when the progress is.
ErrorCode DetectAllCylinders(PCDataBase& data, const AutoCylinderOption& option,
                             std::vector<CylinderCandidate>& found, Progress& progress);

}  // namespace Norvane::Ko::detail
