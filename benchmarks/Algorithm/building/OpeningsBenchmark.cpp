/*
 * Times the search for openings in flat scans: windows in a wall and a shaft in a slab. Both scans
 * start as a full rectangle, from which the points inside the openings are erased, and both get
 * one point far away from the surface. The data is made before the loop.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/api/Buildings.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

/// A wall of 20 x 12 with 5 x 3 windows, scanned with about `count` points, and an echo from behind one.
std::vector<Point3d> ScanOfWall(std::int64_t count)
{
    constexpr int columns = 5, rows = 3;
    constexpr double pitch = 4.0, width = 1.5, height = 2.0, sill = 1.0;
    // What the windows leave of the wall: 15 * (16 - 3) = 195. For 100,000 points the spacing is
    // then about 0.044.
    constexpr double area = columns * rows * (pitch * pitch - width * height);
    Scene scene(std::sqrt(area / static_cast<double>(count)), 0.003);
    scene.addRectangle({0, 0, 0}, {columns * pitch, 0, 0}, {0, 0, rows * pitch});
    scene.shuffle();
    std::vector<Point3d> points = scene.hostPoints();
    std::erase_if(points, [](const Point3d& p) {
        // Folds the wall into one bay of 4 x 4 and measures from the corner of its window. A point
        // at x = 9.5, z = 6 becomes 0.5 and 1, inside the window, and is erased; one at x = 8.5
        // becomes -0.5 and stays.
        const double x = std::fmod(p.x, pitch) - sill, z = std::fmod(p.z, pitch) - sill;
        return x > 0.0 && x < width && z > 0.0 && z < height;
    });
    // Stretches the bounds of the data far beyond the 20 x 12 of the wall, so that work which
    // grows with the bounds would show.
    points.push_back({1e6, 1e7, 1e5});
    return points;
}

void OpeningsInFacade(benchmark::State& state)
{
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    PCDataFactory::getFactory().initializePCData(handle, ScanOfWall(state.range(0)), false, nullptr);
    for (auto _ : state) {
        HoleInfoResult result;
        ExtractFacade(handle, {}, result, nullptr);
        state.counters["openings"] = static_cast<double>(result.openingMin.size());
    }
}
BENCHMARK(OpeningsInFacade)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void HoleInSlab(benchmark::State& state)
{
    // A slab of 15 x 10 with a shaft of 3 x 2.
    const double spacing = std::sqrt(144.0 / static_cast<double>(state.range(0)));
    // Without the shaft, 150 - 6 = 144 of area is left, so 100,000 points lie about 0.038 apart.
    Scene scene(spacing, 0.001);
    scene.addRectangle({0, 0, 0}, {15, 0, 0}, {0, 10, 0});
    scene.shuffle();
    std::vector<Point3d> points = scene.hostPoints();
    std::erase_if(points, [](const Point3d& p) { return p.x > 5.0 && p.x < 8.0 && p.y > 4.0 && p.y < 6.0; });
    points.push_back({1e6, 1e7, 1e5});

    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    PCDataFactory::getFactory().initializePCData(handle, points, false, nullptr);
    for (auto _ : state) {
        HoleInfoResult result;
        ExtractHole(handle, {}, result, nullptr);
        // Comes to about 6 when the shaft of 3 x 2 is found whole.
        state.counters["area"] = result.width * result.height;
    }
}
BENCHMARK(HoleInSlab)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
