/*
 * Times CorrectPipe on a rack of parallel routes, whose measured pieces are gathered in one Pipe
 * before the loop.
 */
#include <benchmark/benchmark.h>

#include "norvane/api/Pipes.h"
#include "tests/support/PipeRoute.h"

namespace Norvane::Ko {
namespace {

/// A rack of pipes, each of five pieces with standard elbows.
void CorrectPipeOfRack(benchmark::State& state)
{
    constexpr double radius = 0.0254, bend = 0.094488;
    const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};
    Pipe rack;
    // Counts five pieces to a pipe: an argument of 200 gives 40 pipes, in two columns of 20 that
    // are 0.2 apart. The last pipe is always added whole.
    for (int k = 0; 5 * k < state.range(0); ++k) {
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

}  // namespace
}  // namespace Norvane::Ko
