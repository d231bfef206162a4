/*
 * Finds a point's neighbours when they are first asked for and keeps them in pages, each with room
 * for a whole block of leaves. `get` splits the point's number into page and slot, searches only
 * for a slot that isn't known yet, and appends what the slot holds.
 */
#include "norvane/core/outofcore/NeighbourPageCache.h"

#include <utility>

namespace Norvane::Ko::detail {

namespace {

constexpr std::size_t pagesInMemory = 513;
constexpr std::size_t pointsPerPage = BlockLayout<KdLeafData>().capacity() * KdLeafData::capacity;

}  // namespace

NeighbourPageCache::NeighbourPageCache(KdTree& tree, std::vector<bool> inScanLine)
    : neighbourhood_(tree),
      inScanLine_(std::move(inScanLine)),
      pages_((inScanLine_.size() + pointsPerPage - 1) / pointsPerPage, pagesInMemory)
{
}

void NeighbourPageCache::get(std::size_t i, const Point3d& position, std::vector<std::size_t>& out)
{
    std::vector<Neighbours>* page = pages_.get(i / pointsPerPage, [](std::vector<Neighbours>& fresh) {
        // A page taken over from other points still holds their answers, so each slot must go back
        // to unknown.
        fresh.assign(pointsPerPage, {});
        return true;
    });
    if (page == nullptr) return;
    Neighbours& neighbours = (*page)[i % pointsPerPage];
    if (!neighbours.areKnown) {
        neighbourhood_.moveTo(position);
        // The answer must not depend on the points that were asked about before.
        NextLines nextLines;
        if (inScanLine_[i]) neighbourhood_.reachNextLines(nextLines);
        for (const std::size_t number : neighbourhood_.numbers())
            neighbours.numbers[neighbours.count++] = static_cast<std::int32_t>(number);
        neighbours.areKnown = true;
    }
    out.insert(out.end(), neighbours.numbers.begin(), neighbours.numbers.begin() + neighbours.count);
}

}  // namespace Norvane::Ko::detail
