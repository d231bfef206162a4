#include "norvane/Algorithm/plane/BoundaryCurves.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace Norvane::Ko::detail {

namespace {

/// Ends of pieces in the order of a walk: where a piece is entered, then where it is left.
using Chain = std::vector<CurveEnd>;

/// Whether a chain enters and leaves each of its pieces in turn. A loop may begin where its first piece is
/// left.
bool HoldsWholePieces(const Chain& chain)
{
    const std::size_t size = chain.size();
    if (size % 2 != 0) return false;
    const std::size_t first = chain[1] == OtherEnd(chain[0]) ? 0 : 1;
    for (std::size_t i = first; i < first + size; i += 2) {
        if (chain[(i + 1) % size] != OtherEnd(chain[i % size])) return false;
    }
    return true;
}

/// Whether each piece is in one place of one chain at most, and whole there.
bool AreSound(const std::vector<Chain>& chains, std::size_t curveCount)
{
    std::vector<bool> met(2 * curveCount, false);
    for (const Chain& chain : chains) {
        if (!HoldsWholePieces(chain)) return false;
        for (const CurveEnd end : chain) {
            if (met[end]) return false;
            met[end] = true;
        }
    }
    return true;
}

/// Whether a chain comes back to the piece with which it begins.
bool IsLoop(const Chain& chain)
{
    return chain.size() > 2 && chain.front() / 2 == chain.back() / 2;
}

double Length(const CurveList& curves, const Chain& chain)
{
    // Every piece is there with both of its ends.
    return std::accumulate(chain.begin(), chain.end(), 0.0,
                           [&](double sum, CurveEnd end) { return sum + curves[end / 2]->Length() / 2.0; });
}

/// Adds a straight piece and answers its start.
CurveEnd AddConnector(CurveList& curves, const RyGePoint2d& from, const RyGePoint2d& to)
{
    curves.push_back(std::make_unique<LinePrimitive>(from, to));
    return 2 * (curves.size() - 1);
}

/// Takes out the chain with an end nearer to the end of `way` than the way's own start, turned so that it
/// begins with that end. Empty when there is none.
Chain TakeNearestChain(const CurveList& curves, const Chain& way, std::vector<Chain>& chains)
{
    const RyGePoint2d& here = PointOfEnd(curves, way.back());
    double nearest = here.distanceTo(PointOfEnd(curves, way.front()));
    auto best = chains.end();
    bool fromBehind = false;
    for (auto chain = chains.begin(); chain != chains.end(); ++chain) {
        for (const bool behind : {false, true}) {
            const CurveEnd end = behind ? chain->back() : chain->front();
            const double distance = here.distanceTo(PointOfEnd(curves, end));
            if (distance >= nearest) continue;
            nearest = distance;
            best = chain;
            fromBehind = behind;
        }
    }
    if (best == chains.end()) return {};
    Chain taken = std::move(*best);
    chains.erase(best);
    if (fromBehind) std::ranges::reverse(taken);
    return taken;
}

/// Links chains from the first one on, and closes the way.
Chain LinkChains(CurveList& curves, std::vector<Chain> chains)
{
    Chain way = std::move(chains.front());
    chains.erase(chains.begin());
    for (Chain next = TakeNearestChain(curves, way, chains); !next.empty();
         next = TakeNearestChain(curves, way, chains))
    {
        const CurveEnd connector =
            AddConnector(curves, PointOfEnd(curves, way.back()), PointOfEnd(curves, next.front()));
        way.insert(way.end(), {connector, OtherEnd(connector)});
        way.insert(way.end(), next.begin(), next.end());
    }
    const CurveEnd connector =
        AddConnector(curves, PointOfEnd(curves, way.back()), PointOfEnd(curves, way.front()));
    way.insert(way.begin(), OtherEnd(connector));
    way.push_back(connector);
    return way;
}

/// A loop is a whole outline, unless another chain is longer: then it belongs to an island.
Chain FindWay(CurveList& curves, std::vector<Chain> chains)
{
    const auto longest =
        std::ranges::max_element(chains, {}, [&](const Chain& chain) { return Length(curves, chain); });
    const bool isLonePiece = chains.size() == 1 && longest->size() == 2;
    if (isLonePiece || IsLoop(*longest)) return std::move(*longest);
    std::erase_if(chains, IsLoop);
    return LinkChains(curves, std::move(chains));
}

/// Keeps the pieces of a way, in its order and direction. Every second end is where a piece is left.
void KeepPiecesOfWay(CurveList& curves, const Chain& way)
{
    CurveList ordered;
    for (std::size_t i = 0; i < way.size(); i += 2) {
        ordered.push_back(std::move(curves[way[i] / 2]));
        if (way[i] % 2 == 0) ordered.back()->Reverse();
    }
    curves = std::move(ordered);
}

}  // namespace

bool LinkBoundaryCurves(CurveList& curves, std::vector<Chain> chains)
{
    std::erase_if(chains, [](const Chain& chain) { return chain.empty(); });
    if (chains.empty() || !AreSound(chains, curves.size())) return false;
    KeepPiecesOfWay(curves, FindWay(curves, std::move(chains)));
    return true;
}

}  // namespace Norvane::Ko::detail
