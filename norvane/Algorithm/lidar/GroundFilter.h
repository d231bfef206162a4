#pragma once

#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

/// A way to tell the ground from what stands on it.
class GroundFilter {
public:
    virtual ~GroundFilter() = default;

    /// Writes the class of each point into its record. Those written before a cancel or a failure stay.
    virtual ErrorCode Filter(PCDataBase& data, Progress& progress) = 0;
};

}  // namespace Norvane::Ko
