/*
 * Times the building functions, from levels, floor plan and outline to a picked wall and its
 * openings, on the scan of a house. The benchmarks share the handle that ScannedHouse keeps, and
 * fetch it before their loop so that scanning is not timed. Each iteration fills a new result and
 * shows its size in a counter, which reveals at once when a change in speed comes with a change in
 * outcome.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/api/Buildings.h"
#include "tests/support/House.h"

namespace Norvane::Ko {
namespace {

/// A house of four rooms a floor, scanned with about `count` points.
PCDataHandle& ScannedHouse(std::int64_t count)
{
    // Static, so that the returned reference stays valid and repeated runs of a benchmark with the
    // same size reuse the scan. Just one scan is held: going from 100,000 to 1,000,000 points
    // replaces it, and so does the next benchmark when it starts again at 100,000.
    static PCDataHandle handle;
    // Zero matches none of the sizes asked for, so the first call makes a scan.
    static std::int64_t scannedCount = 0;
    if (scannedCount != count) {
        // The old points have to go before the same handle is filled again.
        PCDataFactory::getFactory().destroyPCData(handle);
        // Points grow with the inverse square of the spacing: 0.0193 belongs to 3,000,000 points,
        // which gives about 0.033 for 1,000,000 and 0.106 for 100,000.
        const House house(0.0193 * std::sqrt(3e6 / static_cast<double>(count)), 2, 2);
        PCDataFactory::getFactory().initializePCData(handle, house.scene().hostPoints(), true, nullptr);
        // Noted last, so that a scan which throws halfway is not taken for a finished one.
        scannedCount = count;
    }
    return handle;
}

void LevelsOfHouse(benchmark::State& state)
{
    PCDataHandle& handle = ScannedHouse(state.range(0));
    for (auto _ : state) {
        LevelExtractResult result;
        ExtractLevelLocation(handle, {}, result, nullptr);
        state.counters["levels"] = static_cast<double>(result.levelPoints.size());
    }
}
BENCHMARK(LevelsOfHouse)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void PlanOfHouse(benchmark::State& state)
{
    PCDataHandle& handle = ScannedHouse(state.range(0));
    for (auto _ : state) {
        FloorPlanResult result;
        GenerateFloorPlan(handle, {}, result, nullptr);
        state.counters["walls"] = static_cast<double>(result.wallLines.size());
    }
}
BENCHMARK(PlanOfHouse)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void OutlineOfHouse(benchmark::State& state)
{
    PCDataHandle& handle = ScannedHouse(state.range(0));
    for (auto _ : state) {
        OutlineResult result;
        GenerateOutline(handle, {}, result, nullptr);
        state.counters["sides"] = static_cast<double>(result.outlineCurves.size());
    }
}
BENCHMARK(OutlineOfHouse)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void MainPlaneOfHouse(benchmark::State& state)
{
    PCDataHandle& handle = ScannedHouse(state.range(0));
    for (auto _ : state) {
        MainPlaneExtractResult result;
        ExtractMainPlane(handle, {}, {0, 0, 1}, result, nullptr);
        state.counters["sides"] = static_cast<double>(result.curves.size());
    }
}
BENCHMARK(MainPlaneOfHouse)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

// Shared by the two wall benchmarks below, so that both start from the same pick and their times
// can be compared.
const ExtendPerpendicularPlaneOption outerWall =
    defaultExtendPerpendicularPlaneOption({-0.4, 1.0, 1.0}, {1, 0, 0}, 0.01);

void PickedWallOfHouse(benchmark::State& state)
{
    PCDataHandle& handle = ScannedHouse(state.range(0));
    for (auto _ : state) {
        ExtendPerpendicularPlaneResult result;
        ExtendPerpendicularPlane(handle, outerWall, result, nullptr);
        state.counters["points"] = static_cast<double>(result.points.size());
    }
}
BENCHMARK(PickedWallOfHouse)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void OpeningsOfPickedWall(benchmark::State& state)
{
    PCDataHandle& handle = ScannedHouse(state.range(0));
    for (auto _ : state) {
        HoleInfoResult result;
        ExtendPerpendicularPlaneWithFacade(handle, outerWall, result, nullptr);
        state.counters["openings"] = static_cast<double>(result.openingMin.size());
    }
}
BENCHMARK(OpeningsOfPickedWall)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
