#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/outofcore/KdTree.h"
#include "norvane/core/outofcore/PageCache.h"

namespace Norvane::Ko::detail {

/// Remembers the neighbours of points, which algorithms ask for again and again. The points of one block of
/// leaves are remembered and forgotten together.
class NeighbourPageCache {
public:
    static constexpr std::size_t neighbourCount = 10;

    NeighbourPageCache() = default;
    /// Borrows the tree.
    NeighbourPageCache(KdTree& tree, std::size_t pointCount);

    /// Appends the numbers of the points nearest to point `i`, which lies at `position`, nearest first.
    void get(std::size_t i, const Point3d& position, std::vector<std::size_t>& out);

private:
    struct Neighbours {
        bool areKnown = false;
        std::uint8_t count = 0;
        std::array<std::int32_t, neighbourCount> numbers;
    };

    KdTree* tree_ = nullptr;
    PageCache<std::vector<Neighbours>> pages_;
    std::vector<KdPoint> found_;
};

}  // namespace Norvane::Ko::detail
