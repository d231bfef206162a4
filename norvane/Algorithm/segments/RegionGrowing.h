#pragma once

#include <cstddef>
#include <utility>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// The indices of connected points, in the order in which they were reached.
using Region = std::vector<std::size_t>;

/// Splits points into regions. Each of `seeds`, which names every point once, starts one unless an earlier
/// region took it in. `findNeighbours(i, out)` sets `out` to the points to which a region may go on from
/// point i, and `belongTogether(i, j)` decides whether it does.
template <class FindNeighbours, class BelongTogether>
ErrorCode GrowRegions(const std::vector<std::size_t>& seeds, const FindNeighbours& findNeighbours,
                      const BelongTogether& belongTogether, std::vector<Region>& regions, Progress& progress)
{
    ProgressTicker ticker(progress, seeds.size());
    std::size_t visited = 0;
    std::vector<bool> isTaken(seeds.size(), false);
    std::vector<std::size_t> neighbours;
    for (const std::size_t seed : seeds) {
        if (isTaken[seed]) continue;
        isTaken[seed] = true;
        Region region = {seed};
        for (std::size_t next = 0; next < region.size(); ++next) {
            if (ticker.tick(visited++)) return ErrorCode::Cancelled;
            const std::size_t i = region[next];
            findNeighbours(i, neighbours);
            for (const std::size_t j : neighbours) {
                if (isTaken[j] || !belongTogether(i, j)) continue;
                isTaken[j] = true;
                region.push_back(j);
            }
        }
        regions.push_back(std::move(region));
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
