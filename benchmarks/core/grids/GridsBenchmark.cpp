/*
 * Measures how long it takes to build three kinds of grid over a scan of a hall, and to visit the
 * points of a finished grid through its cells. Scan makes the input before the timing loop starts,
 * so its cost stays out of the result. The build benchmarks make a new grid on each pass, while
 * the walk builds one grid up front and then only reads it.
 */
#include <benchmark/benchmark.h>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/grids/PCSpace.h"
#include "norvane/core/grids/PCXYSpace.h"
#include "norvane/core/grids/PCXYZSpace.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

PCDataDefault Scan(const benchmark::State& state)
{
    return PCDataDefault(ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints());
}

template <class Grid>
void BuildGridFor30PointsPerCell(benchmark::State& state)
{
    PCDataDefault data = Scan(state);
    for (auto _ : state) {
        // The grid lives for one pass, so freeing its cells is part of the measured time.
        Grid grid;
        grid.BuildGrid(data, 30);
        benchmark::DoNotOptimize(grid.GetGrid(0, 0, 0));
    }
}
BENCHMARK(BuildGridFor30PointsPerCell<PCXYZSpace>)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
BENCHMARK(BuildGridFor30PointsPerCell<PCSpace>)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

void BuildColumns(benchmark::State& state)
{
    PCDataDefault data = Scan(state);
    for (auto _ : state) {
        PCXYSpace grid;
        grid.BuildGrid(data, 0.05);
        benchmark::DoNotOptimize(grid.GetGrid(0, 0));
    }
}
BENCHMARK(BuildColumns)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

/// Reads every point once, cell by cell.
void WalkThroughCells(benchmark::State& state)
{
    PCDataDefault data = Scan(state);
    const std::vector<Point3d>& points = data.getPoints();
    PCXYZSpace grid;
    grid.BuildGrid(data, 30);
    for (auto _ : state) {
        // Adding up the coordinates gives the reads a visible result, without which the compiler
        // could drop the loops.
        double sum = 0.0;
        for (int i = 0; i < grid.GetSizeX(); ++i) {
            for (int j = 0; j < grid.GetSizeY(); ++j) {
                for (int k = 0; k < grid.GetSizeZ(); ++k) {
                    for (const int p : grid.GetGrid(i, j, k)->GetPtIndices())
                        sum += points[p].x;
                }
            }
        }
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(WalkThroughCells)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
