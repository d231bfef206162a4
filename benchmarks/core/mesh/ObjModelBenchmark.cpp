/*
 * Times the reading of an OBJ file and, as a lower mark, the plain splitting of the same file into
 * lines. The fixture writes the file before a benchmark runs and removes it afterwards, so neither
 * step is timed. Both benchmarks find the file through the path kept in the fixture.
 */
#include "norvane/core/mesh/ObjModel.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

/// A wavy square of `state.range(0)` triangles as a file, for the time of a benchmark.
class ObjFile : public benchmark::Fixture {
public:
    void SetUp(const benchmark::State& state) override
    {
        // Each cell of the square gives two triangles, so the count comes out slightly below the
        // request: 100,000 gives a side of 223 and 99,458 triangles.
        const int side = static_cast<int>(std::sqrt(state.range(0) / 2.0));
        std::ofstream file(path);
        for (int row = 0; row <= side; ++row) {
            for (int column = 0; column <= side; ++column)
                file << "v " << 0.01 * row << ' ' << 0.01 * column << ' ' << std::sin(0.1 * row + column)
                     << '\n';
        }
        for (int row = 0; row < side; ++row) {
            for (int column = 1; column <= side; ++column) {
                // OBJ numbers vertices from 1, hence the column starts at 1. With a side of 223,
                // row 1 and column 1 give 225, the first vertex after the 224 of row 0.
                const int corner = row * (side + 1) + column;
                file << "f " << corner << ' ' << corner + 1 << ' ' << corner + side + 2 << '\n';
                file << "f " << corner << ' ' << corner + side + 2 << ' ' << corner + side + 1 << '\n';
            }
        }
    }
    void TearDown(const benchmark::State&) override { std::filesystem::remove(path); }

    const std::string path = std::filesystem::temp_directory_path() / "norvane-benchmark.obj";
};

/// The measure for reading: going through the same file line by line.
BENCHMARK_DEFINE_F(ObjFile, CountLines)(benchmark::State& state)
{
    for (auto _ : state) {
        std::ifstream file(path);
        int lines = 0;
        for (std::string line; std::getline(file, line);)
            ++lines;
        benchmark::DoNotOptimize(lines);
    }
}
BENCHMARK_REGISTER_F(ObjFile, CountLines)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

BENCHMARK_DEFINE_F(ObjFile, Read)(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(ObjReadFile(path));
}
BENCHMARK_REGISTER_F(ObjFile, Read)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
