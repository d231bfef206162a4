#pragma once

#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Takes the noise off surfaces, yet keeps their edges: a bilateral filter over the points.
class PointCloudSmoother {
public:
    virtual ~PointCloudSmoother() = default;

    /// Appends one smoothed point for each point of the data: the mean of its projections onto the planes of
    /// its neighbours on the same face. Prepares the data first. `Failed` when that fails and for data that
    /// is not in memory.
    Norvane::Ko::ErrorCode SmoothPointsBilateral(Norvane::Ko::PCDataHandle& handle,
                                                 std::vector<RyGePoint3d>& out,
                                                 Norvane::Ko::Progress& progress);
};
