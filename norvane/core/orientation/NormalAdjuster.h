#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/orientation/GraphEdge.h"

namespace Norvane::Ko {
class Progress;
}

namespace Norvane::Ko::detail {

/// Turns the normals of neighbouring points to the same side of their surface. Of points that are connected
/// through neighbours, the highest one ends with its normal upwards.
///
/// There is one record for each point; those that aren't valid have no normal. `edges` lead from each point
/// to its neighbours, yet without weights. After a cancellation no normal has changed.
ErrorCode OrientNormals(std::vector<PlaneFitRecord>& records, std::vector<GraphEdge> edges,
                        Progress& progress);

}  // namespace Norvane::Ko::detail
