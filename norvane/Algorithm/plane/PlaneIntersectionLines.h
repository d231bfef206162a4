#pragma once

#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

class Progress;

/// The mean distance between neighbouring points of all planes together, 0 without points.
double EstimatePointSpacing(const std::vector<PlaneInfo>& planes);

/// How far apart points of two planes may lie to form one edge, in multiples of their mean spacing.
struct PolyhedronEdgeOption {
    double spacing = 0.0;
    /// How far one plane may end from the other.
    double boxFactor = 4.0;
    /// The widest gap within an edge.
    double gapFactor = 30.0;
};

/// Appends the edges of the polyhedron that the planes form: the stretches of their common lines along which
/// both planes of a pair have points. An edge ends where these points do, which is near the corner but not in
/// it. `Failed` when there is none, `InvalidInput` for fewer than two planes.
ErrorCode ComputePlaneIntersectionLines(const std::vector<PlaneInfo>& planes,
                                        const PolyhedronEdgeOption& option, std::vector<LineInterval>& edges,
                                        Progress& progress);

/// Moves ends of edges that are no more than `distance` apart to the point in which the edges cross.
void SnapPolyhedronEdges(std::vector<LineInterval>& edges, double distance);

}  // namespace Norvane::Ko
