#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

/// Two tests for points that lie apart from all others. Each appends the indices of these points in
/// increasing order, and works with the `k` nearest neighbours whatever number the data is prepared for. Both
/// answer `Failed` for null, data that is not in memory, fewer than 2 points, a `k` of 0 and a limit that is
/// not a number. `progress` may be null.
class NORVANE_API OutlierRemover {
public:
    /// Finds the points that lie more than `threshold` times sparser than their neighbours, by the local
    /// outlier factor.
    ErrorCode RemoveSparseOutlier_Density(PCDataBase* data, std::vector<int>& outliers, std::size_t k,
                                          double threshold, Progress* progress);

    /// Finds the points that are no typical neighbour of any point: one whose distance differs from the mean
    /// distance of the neighbours by at most `stdFactor` standard deviations.
    ErrorCode RemoveSparseOutlier(PCDataBase* data, std::vector<int>& outliers, std::size_t k,
                                  double stdFactor, Progress* progress);
};

}  // namespace Norvane::Ko
