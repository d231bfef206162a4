#pragma once

#include "norvane/Algorithm/lidar/GroundFilter.h"

namespace Norvane::Ko {

/// Judges each point by its nearest neighbours: ground neither rises steeply from the lowest of them nor
/// stands out from any. The mean height of the ground then corrects what this gets wrong on roofs.
class MorphGroundFilter final : public GroundFilter {
public:
    /// `Failed` for fewer than 2 points, data that is not in memory and points that are no numbers.
    ErrorCode Filter(PCDataBase& data, Progress& progress) override;
};

}  // namespace Norvane::Ko
