#include "norvane/core/outofcore/NeighbourPageCache.h"

#include <algorithm>

namespace Norvane::Ko::detail {

namespace {

constexpr std::size_t pagesInMemory = 513;
constexpr std::size_t pointsPerPage = BlockLayout<KdLeafData>().capacity() * KdLeafData::capacity;

}  // namespace

NeighbourPageCache::NeighbourPageCache(KdTree& tree, std::size_t pointCount)
    : tree_(&tree), pages_((pointCount + pointsPerPage - 1) / pointsPerPage, pagesInMemory)
{
}

void NeighbourPageCache::get(std::size_t i, const Point3d& position, std::vector<std::size_t>& out)
{
    std::vector<Neighbours>* page = pages_.get(i / pointsPerPage, [](std::vector<Neighbours>& fresh) {
        fresh.assign(pointsPerPage, {});
        return true;
    });
    if (page == nullptr) return;
    Neighbours& neighbours = (*page)[i % pointsPerPage];
    if (!neighbours.areKnown) {
        found_.clear();
        tree_->search(position, neighbourCount, found_);
        for (const KdPoint& p : found_)
            neighbours.numbers[neighbours.count++] = p.number;
        neighbours.areKnown = true;
    }
    out.insert(out.end(), neighbours.numbers.begin(), neighbours.numbers.begin() + neighbours.count);
}

}  // namespace Norvane::Ko::detail
