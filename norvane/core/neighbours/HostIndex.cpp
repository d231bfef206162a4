/*
 * Passes each query on to another index and then strikes the answers that don't count among the
 * first `pointCount` points. The result of the query is handed back as it came, so a true answer
 * may come with fewer neighbours than asked for, or none.
 */
#include "norvane/core/neighbours/HostIndex.h"

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

// For any other kind of index the cast gives null, and `owned_` deletes nothing.
HostIndex::HostIndex(KNNBase& index, std::size_t pointCount)
    : index_(index), owned_(dynamic_cast<KNNProducer*>(&index))
{
    n = pointCount;
}

HostIndex::~HostIndex() = default;

bool HostIndex::SetK(std::size_t k)
{
    return index_.SetK(k);
}

bool HostIndex::ProduceKNN(RyGePoint3d q, std::vector<std::size_t>& out, bool includeSelf)
{
    return onlyKnownPoints(index_.ProduceKNN(q, out, includeSelf), out);
}

bool HostIndex::ProduceKNN(std::size_t i, std::vector<std::size_t>& out, bool includeSelf)
{
    return onlyKnownPoints(index_.ProduceKNN(i, out, includeSelf), out);
}

bool HostIndex::ProduceFRKNN(std::size_t i, double radius, std::vector<std::size_t>& out, bool includeSelf)
{
    return onlyKnownPoints(index_.ProduceFRKNN(i, radius, out, includeSelf), out);
}

bool HostIndex::QueryNeighbours(const RyGePoint3d& q, std::vector<std::size_t>& out, std::size_t& k)
{
    return onlyKnownPoints(index_.QueryNeighbours(q, out, k), out);
}

bool HostIndex::onlyKnownPoints(bool found, std::vector<std::size_t>& out) const
{
    // With `n` = 5, {2, 7, 4} becomes {2, 4}, still in order. After QueryNeighbours this also goes
    // over what `out` held before the call.
    std::erase_if(out, [this](std::size_t i) { return i >= n; });
    return found;
}

}  // namespace Norvane::Ko::detail
