/*
 * Compares ways of finding the nearest neighbours of points on scanned surfaces. The lists for all
 * points are made with the ANN library, with KNNProducer in its own spatial order, and with
 * KNNProducer in input order; these three build their index within each pass, so building counts
 * as well. BuildIndex times that part alone. The radius and nearest queries build the index once
 * before the loop and time only the searches.
 */
#include <ANN/ANN.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "norvane/core/neighbours/KNNProducer.h"
#include "tests/support/Scenes.h"

namespace {

constexpr std::size_t k = 10;

std::vector<RyGePoint3d> SurfacePoints(const benchmark::State& state)
{
    return ScanOfHall(static_cast<std::size_t>(state.range(0))).points();
}

/// The yardstick: a plain kd-tree over the points as they come, asked in that order.
void AllNeighbourListsByAnn(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = SurfacePoints(state);
    const int n = static_cast<int>(points.size());
    for (auto _ : state) {
        ANNpointArray copy = annAllocPts(n, 3);
        for (int i = 0; i < n; ++i)
            std::copy_n(&points[i].x, 3, copy[i]);
        {
            // The tree refers to the coordinates in copy instead of owning them, so this block
            // ends its life before they are freed.
            ANNkd_tree tree(copy, n, 3, 1, ANN_KD_SUGGEST);
            ANNidx indices[k + 1];
            ANNdist distances[k + 1];
            for (int i = 0; i < n; ++i) {
                // The query point is itself in the tree and comes back at distance 0, so one more
                // than k is asked for to get k others.
                tree.annkSearch(copy[i], k + 1, indices, distances);
                benchmark::DoNotOptimize(indices);
            }
        }
        annDeallocPts(copy);
    }
}
BENCHMARK(AllNeighbourListsByAnn)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void AllNeighbourLists(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = SurfacePoints(state);
    std::vector<std::size_t> neighbours;
    for (auto _ : state) {
        KNNProducer index(&points);
        // The call for the order is made within the timed loop, so its cost counts against the
        // gain from visiting the points in that order.
        for (const std::size_t i : index.spatialOrder()) {
            index.ProduceKNN(i, neighbours, false);
            benchmark::DoNotOptimize(neighbours.data());
        }
    }
}
BENCHMARK(AllNeighbourLists)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void AllNeighbourListsInInputOrder(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = SurfacePoints(state);
    std::vector<std::size_t> neighbours;
    for (auto _ : state) {
        KNNProducer index(&points);
        for (std::size_t i = 0; i < points.size(); ++i) {
            index.ProduceKNN(i, neighbours, false);
            benchmark::DoNotOptimize(neighbours.data());
        }
    }
}
BENCHMARK(AllNeighbourListsInInputOrder)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void BuildIndex(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = SurfacePoints(state);
    for (auto _ : state)
        benchmark::DoNotOptimize(KNNProducer(&points));
}
BENCHMARK(BuildIndex)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

/// 10,000 queries that find `range(1)` neighbours each on average.
void RadiusQueries(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = SurfacePoints(state);
    KNNProducer index(&points);
    const std::vector<std::size_t> order = index.spatialOrder();
    const std::size_t wanted = static_cast<std::size_t>(state.range(1));
    std::vector<std::size_t> neighbours;
    index.SetK(wanted);
    index.ProduceKNN(order[points.size() / 2], neighbours, false);
    // The radius is measured on one sample, the point in the middle of the spatial order: it is
    // the distance to the last neighbour listed for it. Other places may be denser or sparser,
    // which is why the count actually found is reported too.
    const double radius = points[neighbours.back()].distanceTo(points[order[points.size() / 2]]);
    std::size_t found = 0;
    for (auto _ : state) {
        found = 0;
        for (std::size_t i = 0; i < 10'000; ++i) {
            // The queries take 10,000 successive entries from the middle of the order: of 100,000
            // entries, those from 50,000 to 59,999. A much smaller scan would run past the end.
            index.ProduceFRKNN(order[points.size() / 2 + i], radius, neighbours, false);
            found += neighbours.size();
        }
    }
    state.counters["neighbours"] = static_cast<double>(found) / 10'000;
}
BENCHMARK(RadiusQueries)->ArgsProduct({{100'000, 1'000'000}, {20, 700}})->Unit(benchmark::kMillisecond);

/// 1,000 queries for a given number of neighbours.
void NearestQueries(benchmark::State& state)
{
    const std::vector<RyGePoint3d> points = SurfacePoints(state);
    const KNNProducer index(&points);
    std::vector<Norvane::Ko::detail::Neighbour> found;
    for (auto _ : state) {
        for (std::size_t i = 0; i < 1'000; ++i)
            index.findNearest(points[i], static_cast<std::size_t>(state.range(1)), found);
    }
}
BENCHMARK(NearestQueries)->ArgsProduct({{100'000, 1'000'000}, {1, 30, 1000}})->Unit(benchmark::kMillisecond);

}  // namespace
