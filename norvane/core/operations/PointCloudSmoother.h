#pragma once

#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Takes the noise off a surface, yet keeps its edges: a bilateral filter over the points.
class PointCloudSmoother {
public:
    virtual ~PointCloudSmoother() = default;

    /// Appends one smoothed point for each point of the data: the mean of its projections onto the tangent
    /// planes of its neighbours. A neighbour counts less the farther it is, in units of `sigmaDistance`, and
    /// the farther its plane is, in units of `sigmaOffset`; both are multiples of the mean point spacing.
    /// Prepares the data first. `Failed` when that fails and for data that is not in memory.
    Norvane::Ko::ErrorCode SmoothPointsBilateral(Norvane::Ko::PCDataHandle& handle,
                                                 std::vector<RyGePoint3d>& out,
                                                 Norvane::Ko::Progress& progress, double sigmaDistance,
                                                 double sigmaOffset);
};
