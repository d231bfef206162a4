#pragma once

#include <cstddef>
#include <numeric>
#include <vector>

namespace Norvane::Ko::detail {

/// Things from 0 on, each in a set of its own until it is joined with others.
class DisjointSets {
public:
    explicit DisjointSets(std::size_t count) : parents_(count)
    {
        std::iota(parents_.begin(), parents_.end(), 0);
    }

    /// One thing of the set that holds `i`, the same for all of them.
    std::size_t setOf(std::size_t i)
    {
        while (parents_[i] != i)
            i = parents_[i] = parents_[parents_[i]];
        return i;
    }
    /// False when both are in the same set already.
    bool join(std::size_t i, std::size_t j)
    {
        const std::size_t a = setOf(i), b = setOf(j);
        parents_[a] = b;
        return a != b;
    }

private:
    std::vector<std::size_t> parents_;
};

}  // namespace Norvane::Ko::detail
