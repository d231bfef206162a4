#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "norvane/Algorithm/lidar/GroundFilter.h"
#include "norvane/api/Lidar.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko {

/// Cuts the scan into tiles and finds the surface of the ground in each, through its lowest points, first in
/// outline and then in detail. What lies on this surface is ground.
class LinearPredictGroundFilter final : public GroundFilter {
public:
    /// The points `leftOut`, in increasing order, keep their class and have no influence on others.
    explicit LinearPredictGroundFilter(const GroundFilterOption& option,
                                       std::vector<std::uint32_t> leftOut = {})
        : option_(option), leftOut_(std::move(leftOut))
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
    std::vector<std::uint32_t> leftOut_;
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
