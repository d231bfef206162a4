/*
 * Detects cylinders in a scan of a made-up hall and scores them against the pipes that were put
 * in. PipesOfPlant lists the true pipes, ScanOfPlant turns them into points together with the box
 * of the hall and clutter, and CountOf matches found cylinders to a pipe. Scan and data handle are
 * made once before the loop; the scoring runs inside it.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

struct Pipe {
    RyGePoint3d base;
    // Not a unit vector: its length is that of the pipe, so CountOf normalizes it before measuring
    // distances.
    RyGeVector3d axis;
    double radius;
};

/// 40 pipes of 5 sizes in a hall: upright ones, and racks along both walls.
std::vector<Pipe> PipesOfPlant()
{
    constexpr double radii[] = {0.08, 0.1, 0.15, 0.2, 0.3};
    std::vector<Pipe> pipes;
    for (int i = 0; i < 40; ++i) {
        // The radius follows the place within a row. For i = 13 the row is 2 and the place 3,
        // which gives radius 0.2 and base {1.0, 9.0, 3.3}.
        const double radius = radii[i % 5];
        const int row = i / 5;
        if (row < 2) {
            pipes.push_back({{2.0 + 3.5 * (i % 5), 2.0 + 4.0 * row, 0.0}, {0, 0, 5.9}, radius});
        } else if (row < 5) {
            pipes.push_back({{1.0, 9.0 + 0.9 * (row - 2), 0.6 + 0.9 * (i % 5)}, {17, 0, 0}, radius});
        } else {
            // Rows 5 to 7 stand at x = 17.6, 18.5 and 19.4. They end at y = 8.5, before the other
            // racks begin at y = 9.
            pipes.push_back({{18.5 + 0.9 * (row - 5) - 0.9, 0.5, 0.6 + 0.9 * (i % 5)}, {0, 8, 0}, radius});
        }
    }
    return pipes;
}

Scene ScanOfPlant(double spacing, const std::vector<Pipe>& pipes, std::size_t count)
{
    Scene scene(spacing, 0.001);
    for (const Pipe& pipe : pipes)
        scene.addCylinder(pipe.base, pipe.axis, pipe.radius);
    scene.addBox({0, 0, 0}, {20, 12, 6});
    // The shuffle has to come before the cut to count. Otherwise the cut would take its points
    // from the end, where the clutter was added last.
    scene.addClutter(scene.size() / 10, {0, 0, 0}, {20, 12, 6});
    scene.shuffle();
    scene.keepFirst(count);
    return scene;
}

int CountOf(const Pipe& pipe, const std::vector<Cylinder>& cylinders)
{
    int count = 0;
    const RyGeVector3d axis = pipe.axis.normalized();
    for (const Cylinder& c : cylinders) {
        // Distance of the found axis point from the line of the pipe, wherever along it the point
        // lies. A pipe of radius 0.1 accepts radii within 0.002 and offsets below 0.01.
        const double offset = (ToRyGePoint3d(c.axisPoint) - pipe.base).crossProduct(axis).length();
        count += std::abs(c.radius - pipe.radius) <= 0.02 * pipe.radius && offset < 0.1 * pipe.radius;
    }
    return count;
}

/// The counters tell how many of the 40 pipes were found once, and how many cylinders there are in all.
void CylindersOfPlant(benchmark::State& state)
{
    const std::vector<Pipe> pipes = PipesOfPlant();
    // The number of points grows with the inverse square of the spacing: 0.0306 for 1,000,000
    // points, about 0.097 for 100,000.
    const double spacing = 0.0306 * std::sqrt(1e6 / static_cast<double>(state.range(0)));
    const Scene scene = ScanOfPlant(spacing, pipes, static_cast<std::size_t>(state.range(0)));
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    PCDataFactory::getFactory().initializePCData(handle, scene.hostPoints(), true, nullptr);
    for (auto _ : state) {
        CylinderResult result;
        DetectCylinders(handle, defaultAutoCylinderOption(), result, nullptr);
        // A pipe that is reported twice, say in two pieces, does not count as found.
        const auto once = std::count_if(pipes.begin(), pipes.end(),
                                        [&](const Pipe& p) { return CountOf(p, result.cylinders) == 1; });
        state.counters["pipes"] = static_cast<double>(once);
        state.counters["cylinders"] = static_cast<double>(result.cylinders.size());
    }
    state.counters["points"] = static_cast<double>(scene.size());
}
BENCHMARK(CylindersOfPlant)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
