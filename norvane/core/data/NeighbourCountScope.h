#pragma once

#include <cstddef>

#include "norvane/api/PointData.h"

namespace Norvane::Ko::detail {

/// Lets point data answer `k` neighbours until the end of the scope, and then as many as before.
class NeighbourCountScope {
public:
    NeighbourCountScope(PCDataBase& data, std::size_t k)
        : data_(data), formerK_(data.getK()), isSet_(k > 0 && data.buildIndex(k))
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
    PCDataBase& data_;
    std::size_t formerK_;
    bool isSet_;
};

}  // namespace Norvane::Ko::detail
