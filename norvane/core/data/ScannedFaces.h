#pragma once

#include <cstddef>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/orientation/NormalAdjuster.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A point with the plane of the face on which it lies.
struct FacePoint {
    RyGePoint3d position;
    RyGeVector3d normal;
    /// Mean squared distance of the points around from the plane.
    double thickness = 0.0;
    /// Squared distance of the farthest neighbour.
    double reach = 0.0;
    /// Whether the point lies in the plane of its neighbours. Beside an edge that may be the other face.
    bool isInPlaneAround = true;
};

/// The faces of a scan. Unlike the normals of the data, these don't bend from one to the other near edges.
struct ScannedFaces {
    /// In an order in which neighbours are close together in memory.
    std::vector<FacePoint> points;
    /// Places in that order.
    NeighbourLists neighbours;
    /// Which point of the data stands at each place.
    std::vector<std::size_t> order;
};

/// The data is prepared.
ScannedFaces FindFaces(PCDataBase& data);

/// Whether a neighbour belongs to a face behind that of a point, such as the other side of a thin wall.
bool LiesBehind(const FacePoint& point, const FacePoint& neighbour);

}  // namespace Norvane::Ko::detail
