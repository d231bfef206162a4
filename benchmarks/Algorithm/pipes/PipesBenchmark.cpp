/*
 * Times the correction of a rack of pipes and two ways of finding pipes in a scanned hall. The
 * rack is put together from routes before the clock starts. The two searches share a helper that
 * makes and prepares the hall once for each call, then runs the search it was given. In all of
 * them an answer other than success marks the benchmark as failed.
 */
#include <benchmark/benchmark.h>

#include "norvane/api/Pipes.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/PipeRoute.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// A rack of pipes, each of five pieces with standard elbows.
void CorrectPipeOfRack(benchmark::State& state)
{
    constexpr double radius = 0.0254, bend = 0.094488;
    const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};
    Pipe rack;
    // The argument counts pieces, and a route gives five: 200 makes k run from 0 to 39, which is
    // 40 pipes.
    for (int k = 0; 5 * k < state.range(0); ++k) {
        // Twenty pipes lie 0.2 apart in z before the next row begins at a greater y: k = 23 starts
        // at y = 0.2 and z = 0.6.
        PipeRoute route({0, 0.2 * (k / 20), 0.2 * (k % 20)}, x, radius);
        route.straight(3).bend(y, bend).straight(1).bend(x, bend).straight(2).bend(z, bend);
        route.straight(1).bend(x, bend).straight(1);
        for (const PipeElement& piece : MeasuredPieces(route.pipe(), 0.002, k).elements)
            rack.elements.push_back(piece);
    }
    for (auto _ : state) {
        Pipe corrected;
        if (CorrectPipe(rack, true, corrected, nullptr) != ErrorCode::Success) state.SkipWithError("failed");
    }
}
BENCHMARK(CorrectPipeOfRack)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

/// Runs `find` on a plant hall whose data is prepared. The counter tells how many pieces it found.
template <class Find>
void TimeOnHall(benchmark::State& state, const Find& find)
{
    TestData data(ScanOfHall(static_cast<std::size_t>(state.range(0))).hostPoints());
    // Done ahead of the loop, so that this step stays out of the measured time.
    GetPreparedPCData(data.handle, DummyProgress::instance(), true);
    std::size_t pieces = 0;
    for (auto _ : state) {
        Pipe pipe;
        if (find(data.handle, pipe) != ErrorCode::Success) state.SkipWithError("failed");
        // Overwritten by each run, so the counter shows the pieces of the last run and not a sum.
        pieces = pipe.elements.size();
    }
    state.counters["pieces"] = static_cast<double>(pieces);
}

void ExtractPipeOfHall(benchmark::State& state)
{
    TimeOnHall(state, [](PCDataHandle& data, Pipe& pipe) {
        return ExtractPipe(data, {3.0, 5.0, 5.1}, {}, pipe, nullptr);
    });
}
BENCHMARK(ExtractPipeOfHall)->Arg(300000)->Arg(3000000)->Unit(benchmark::kMillisecond);

void DetectPipeOfHall(benchmark::State& state)
{
    TimeOnHall(state, [](PCDataHandle& data, Pipe& pipe) { return DetectPipe(data, {}, pipe, nullptr); });
}
// The fixed single iteration replaces the library's own choice, which repeats a run until enough
// time has passed.
BENCHMARK(DetectPipeOfHall)->Arg(100000)->Arg(1000000)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
