#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/fitting/PlaneFit.h"

namespace Norvane::Ko {
class Progress;
}

namespace Norvane::Ko::detail {

/// The neighbours of each point by number, one list after the other.
class NeighbourLists {
public:
    NeighbourLists(std::size_t pointCount, std::size_t neighbourCount)
    {
        ends_.reserve(pointCount);
        neighbours_.reserve(pointCount * neighbourCount);
    }

    /// Adds a neighbour to the list that is being written. `endList` begins that of the next point.
    void add(int neighbour) { neighbours_.push_back(neighbour); }
    void endList() { ends_.push_back(neighbours_.size()); }

    std::span<const int> of(int point) const
    {
        const std::size_t begin = point == 0 ? 0 : ends_[point - 1];
        return {neighbours_.data() + begin, neighbours_.data() + ends_[point]};
    }

private:
    std::vector<std::size_t> ends_;
    std::vector<int> neighbours_;
};

/// Turns the normals of neighbouring points to the same side of their surface. Where points that are
/// connected through neighbours can be seen from above, most end with their normals upwards.
///
/// There is one record and one list of neighbours for each point; records that aren't valid have no normal.
/// After a cancellation no normal has changed.
ErrorCode OrientNormals(std::vector<PlaneFitRecord>& records, const NeighbourLists& neighbours,
                        Progress& progress);

}  // namespace Norvane::Ko::detail
