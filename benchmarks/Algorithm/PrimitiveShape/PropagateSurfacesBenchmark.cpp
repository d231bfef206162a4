#include <benchmark/benchmark.h>

#include <numbers>
#include <random>

#include "norvane/api/Shapes.h"
#include "tests/support/PickedSurfaces.h"

namespace Norvane::Ko {
namespace {

/// A post of the first argument's points on a floor of the second's: the floor costs next to nothing.
void GrowPostOnFloor(benchmark::State& state)
{
    constexpr double spacing = 0.01, radius = 0.5;
    const double height =
        static_cast<double>(state.range(0)) * spacing * spacing / (2.0 * std::numbers::pi * radius);
    const double side = spacing * std::sqrt(static_cast<double>(state.range(1)));
    Scene scene(spacing, 0.1 * spacing);
    scene.addCylinder({side / 2, side / 2, 0.0}, {0.0, 0.0, height}, radius);
    scene.addRectangle({0.0, 0.0, 0.0}, {side, 0.0, 0.0}, {0.0, side, 0.0});
    scene.shuffle();
    PCDataHandle data;
    const ScopeDataHandle owner(data);
    PCDataFactory::getFactory().initializePCData(data, scene.hostPoints(), true, nullptr);
    Cylinder post;
    for (auto _ : state)
        PropagateCylinder(data, {side / 2 + radius, side / 2, height / 2}, {}, post, nullptr);
    state.counters["radius"] = post.radius;
}
BENCHMARK(GrowPostOnFloor)
    ->Args({10'000, 100'000})
    ->Args({10'000, 1'000'000})
    ->Args({100'000, 100'000})
    ->Args({100'000, 1'000'000})
    ->Unit(benchmark::kMillisecond);

/// The counters tell how many picks of 200 random points of surfaces, of 40 on each surface, and of 200 in
/// clutter were answered rightly. The argument is the number of points per unit of length.
void PickTouchingSurfaces(benchmark::State& state)
{
    const Scene scene = TouchingSurfaces(1.0 / static_cast<double>(state.range(0)));
    PickJudge judge(scene);
    std::mt19937 random(7);
    const auto rightOf = [&](int picks, const auto& isWanted) {
        int right = 0;
        while (picks > 0) {
            const std::size_t point = random() % scene.size();
            if (!isWanted(scene.labels()[point])) continue;
            right += judge.isRight(point);
            --picks;
        }
        return right;
    };
    for (auto _ : state) {
        state.counters["anywhere"] = rightOf(200, [](int label) { return label != Scene::clutter; });
        int right = 0;
        for (int surface = 0; surface < 5; ++surface)
            right += rightOf(40, [&](int label) { return label == surface; });
        state.counters["oneachsurface"] = right;
        state.counters["clutter"] = rightOf(200, [](int label) { return label == Scene::clutter; });
    }
    state.counters["points"] = static_cast<double>(scene.size());
}
BENCHMARK(PickTouchingSurfaces)->Arg(75)->Arg(125)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace Norvane::Ko
