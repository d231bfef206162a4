#pragma once

#include <vector>

#include "norvane/Algorithm/lidar/GroundFilter.h"
#include "norvane/api/Lidar.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko {

/// Cuts the scan into tiles and finds the surface of the ground in each, through its lowest points, first in
/// outline and then in detail. What lies on this surface is ground.
class LinearPredictGroundFilter final : public GroundFilter {
public:
    explicit LinearPredictGroundFilter(const GroundFilterOption& option)
        : LinearPredictGroundFilter(option, option.removeOutliers)
    {
    }
    /// `leavesOutStrays` says whether late echoes below the ground have no influence on others, whatever the
    /// option says about outliers.
    LinearPredictGroundFilter(const GroundFilterOption& option, bool leavesOutStrays)
        : option_(option), leavesOutStrays_(leavesOutStrays)
    {
    }

    /// Also writes how high each point lies above the ground. `InvalidInput`, with nothing written, for sizes
    /// of the option that are not positive; `Failed` when these leave no three cells along a tile, and for
    /// fewer than 3 terrain points if any are asked for.
    ErrorCode Filter(PCDataBase& data, Progress& progress) override;

    /// Points of the ground, tile by tile; none unless the option asks for them.
    const std::vector<RyGePoint3d>& terrainPoints() const { return terrainPoints_; }

private:
    GroundFilterOption option_;
    bool leavesOutStrays_;
    std::vector<RyGePoint3d> terrainPoints_;
};

/// Filters the ground by linear prediction, whatever method the option names, and appends the indices of all
/// other points in increasing order. Nothing is appended after a failure.
ErrorCode RunLinearPredictGroundFilter(PCDataBase& data, const GroundFilterOption& option,
                                       std::vector<int>& nonGroundIndices, Progress& progress);

/// The same if `filterGround` says so, otherwise appends all indices.
ErrorCode SelectObjectPoints(PCDataBase& data, const GroundFilterOption& option, bool filterGround,
                             std::vector<int>& indices, Progress& progress);

}  // namespace Norvane::Ko
