/*
 * Times the extraction of bright lines from a raster of slanted streets, once with widths and once
 * with a large sigma.
 */
#include "norvane/Algorithm/lidar/LineExtraction.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

namespace Norvane::Ko::detail {
namespace {

/// A square town of streets 9 cells wide and 200 apart, of whose cells some are missing.
Raster<unsigned char> Town(int size)
{
    // The fixed seed gives the same gaps in each run.
    std::mt19937 random(1);
    Raster<unsigned char> image(size, size);
    for (int r = 0; r < size; ++r) {
        for (int c = 0; c < size; ++c) {
            // The 0.2 slants the grid against the rows and columns. Adding 1000 keeps the second
            // value from going negative, as 0.2 * c stays below 800 for 4000 columns; a raster of
            // more than about 5000 would need more.
            const double across = std::fmod(c + 0.2 * r, 200.0),
                         along = std::fmod(r + 1000.0 - 0.2 * c, 200.0);
            const bool isStreet = std::abs(across - 100.0) <= 4.5 || std::abs(along - 100.0) <= 4.5;
            // About one street cell in ten stays dark.
            image[r][c] = isStreet && random() % 10 != 0 ? 255 : 0;
        }
    }
    return image;
}

void FindStreets(benchmark::State& state, double sigma, bool widths)
{
    const Raster<unsigned char> image = Town(static_cast<int>(state.range(0)));
    std::vector<RasterLine> lines;
    for (auto _ : state)
        ExtractLines(image, sigma, LINE_MODE::Bright, widths, lines, DummyProgress::instance());
    state.counters["lines"] = static_cast<double>(lines.size());
}
BENCHMARK_CAPTURE(FindStreets, withWidths, 3.0, true)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FindStreets, largestSigma, 15.0, false)
    ->Arg(1000)
    ->Arg(4000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko::detail
