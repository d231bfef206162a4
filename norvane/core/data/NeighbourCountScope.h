#pragma once

#include <cstddef>
#include <vector>

#include "norvane/api/PointData.h"

namespace Norvane::Ko::detail {

/// Lets point data answer `k` neighbours until the end of the scope, and then as many as before.
class NeighbourCountScope {
public:
    NeighbourCountScope(PCDataBase& data, std::size_t k)
        : data_(data), formerK_(answeredCount(data)), isSet_(k > 0 && data.buildIndex(k))
    {
    }
    ~NeighbourCountScope()
    {
        if (isSet_) data_.buildIndex(formerK_);
    }
    NeighbourCountScope(const NeighbourCountScope&) = delete;
    NeighbourCountScope& operator=(const NeighbourCountScope&) = delete;

    /// False for data that can't: it is not in memory, has fewer than 2 points, or `k` is 0.
    bool isSet() const { return isSet_; }

private:
    /// Only an answer tells how many neighbours the index of a host was set to.
    static std::size_t answeredCount(PCDataBase& data)
    {
        std::vector<std::size_t> neighbours;
        data.getKNNOfIndex(0, neighbours);
        return neighbours.empty() ? data.getK() : neighbours.size();
    }

    PCDataBase& data_;
    std::size_t formerK_;
    bool isSet_;
};

}  // namespace Norvane::Ko::detail
