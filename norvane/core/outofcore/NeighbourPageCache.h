#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/outofcore/DiskNeighbourhood.h"
#include "norvane/core/outofcore/PageCache.h"

namespace Norvane::Ko::detail {

/// Remembers the neighbours of points, which algorithms ask for again and again. The points of one block of
/// leaves are remembered and forgotten together.
class NeighbourPageCache {
public:
    NeighbourPageCache() = default;
    /// Borrows the tree. Points that `inScanLine` marks are also neighbours of some on the next lines.
    NeighbourPageCache(KdTree& tree, std::vector<bool> inScanLine);

    /// Appends the numbers of the points nearest to point `i`, which lies at `position`, nearest first.
    void get(std::size_t i, const Point3d& position, std::vector<std::size_t>& out);

private:
    struct Neighbours {
        bool areKnown = false;
        std::uint8_t count = 0;
        std::array<std::int32_t, DiskNeighbourhood::neighbourCount> numbers;
    };

    DiskNeighbourhood neighbourhood_;
    std::vector<bool> inScanLine_;
    PageCache<std::vector<Neighbours>> pages_;
};

}  // namespace Norvane::Ko::detail
