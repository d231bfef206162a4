/*
 * Measures point data built from a stream and then asked for neighbours at random. StreamGround
 * makes the ground piece by piece and appends it to a reader, from which the factory fills the
 * handle; the queries then go to the data behind that handle. OpenFileCounter is passed as the
 * progress callback and so gets to look at the open files while the data are built. Times, peak
 * memory and the file count are reported as counters, and the files left in the working directory
 * are removed at the end.
 */
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "norvane/core/operations/DataAccess.h"
#include "norvane/platform/Clock.h"
#include "norvane/platform/TemporaryFiles.h"

namespace Norvane::Ko {
namespace {

/// Counts the files that the process has open whenever an operation reports progress.
class OpenFileCounter final : public IProgressCallback {
public:
    void setProgress(double) override
    {
        // Linux lists the open descriptors of a process in this directory. Reading it takes a
        // descriptor as well, so the count includes that one.
        const std::filesystem::directory_iterator files("/proc/self/fd");
        most = std::max(most, std::distance(begin(files), end(files)));
    }
    void setMessage(std::string) override {}
    bool isCancelled() override { return false; }
    void notify() override {}
    void setRemainingTime(double) override {}

    std::ptrdiff_t most = 0;
};

/// Hands over a hilly ground of `count` points, as a laser scanner sweeps it, without ever holding all.
void StreamGround(std::size_t count, PCDataPointReader& reader)
{
    constexpr std::size_t pieceSize = 100'000;
    constexpr double spacing = 0.1;
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> offset(-0.5 * spacing, 0.5 * spacing);
    // Points are laid out in rows of the rounded root of the count: 2,000,000 give 1414 full rows
    // of 1414 points and a last row of 604.
    const auto rowLength = static_cast<std::size_t>(std::sqrt(static_cast<double>(count)));
    std::vector<Point3d> piece;
    for (std::size_t i = 0; i < count; ++i) {
        const double x = static_cast<double>(i % rowLength) * spacing + offset(engine);
        const double y = static_cast<double>(i / rowLength) * spacing + offset(engine);
        piece.push_back(
            {500'000.0 + x, 4'000'000.0 + y, 3.0 * std::sin(0.1 * x) * std::cos(0.07 * y) + offset(engine)});
        // A piece goes out when it is full or when the last point is reached, so a remainder is
        // not lost: 250,000 points leave as two pieces of 100,000 and one of 50,000.
        if (piece.size() < pieceSize && i + 1 < count) continue;
        reader.appendPoints(piece);
        piece.clear();
    }
}

/// The time is that of all together; the counters tell the time for each point and for each query in
/// microseconds. Run it alone: the peak memory is that of the process.
void BuildAndQueryDataOnDisk(benchmark::State& state)
{
    constexpr std::size_t queryCount = 100'000;
    const auto count = static_cast<std::size_t>(state.range(0));
    OpenFileCounter files;
    for (auto _ : state) {
        const double start = detail::SteadyMilliseconds();
        PCDataHandle handle;
        const ScopeDataHandle scope(handle);
        PCDataPointReader reader;
        StreamGround(count, reader);
        if (PCDataFactory::getFactory().initializePCData(handle, reader, "benchmark", false, &files) !=
            ErrorCode::Success)
            return state.SkipWithError("no data");

        // The time up to here includes making the points in StreamGround, not just storing them.
        const double built = detail::SteadyMilliseconds();
        PCDataBase& data = *GetPCData(handle);
        std::mt19937 engine(1);
        std::vector<std::size_t> neighbours;
        for (std::size_t query = 0; query < queryCount; ++query) {
            // The remainder keeps the index below the count, and the fixed seed gives the same
            // queries in each run.
            data.getKNNOfIndex(engine() % count, neighbours);
            benchmark::DoNotOptimize(neighbours.data());
        }
        // Milliseconds times 1000 are microseconds: 4,000 ms for 2,000,000 points give 2 for each.
        state.counters["PerPoint"] = 1000.0 * (built - start) / static_cast<double>(count);
        state.counters["PerQuery"] = 1000.0 * (detail::SteadyMilliseconds() - built) / queryCount;
    }
    // These names follow from the name "benchmark" passed to initializePCData, so the two must
    // change together.
    for (const char* file : {"benchmark.node", "benchmark.leaf"})
        std::filesystem::remove(detail::WorkingDirectory() / file);
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives the peak in kilobytes.
    state.counters["PeakMB"] = static_cast<double>(usage.ru_maxrss) / 1024.0;
    state.counters["OpenFiles"] = static_cast<double>(files.most);
}
BENCHMARK(BuildAndQueryDataOnDisk)
    ->Arg(2'000'000)
    ->Arg(20'000'000)
    ->Iterations(1)
    ->Unit(benchmark::kSecond)
    ->UseRealTime();

}  // namespace
}  // namespace Norvane::Ko
