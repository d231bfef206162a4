/*
 * Times the search for planes on a house with known faces and on a scanned hall. For the house,
 * the last result is also compared with the true faces, so that a gain in speed can be weighed
 * against what was found. The two hall benchmarks take their data from one static handle, which is
 * filled again when the size changes.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>

#include "norvane/api/Planes.h"
#include "tests/support/House.h"

namespace Norvane::Ko {
namespace {

/// The counters tell how many faces of the house were found exactly once, and of these the worst normal
/// (degrees), offset (mm) and share of a face's own points (percent).
void Judge(const House& house, const std::vector<Plane>& planes, benchmark::State& state)
{
    // The share keeps its minimum and so starts at 1, while the others keep their maximum. If no
    // face was found exactly once, the counters show 0, 0 and 100 %, so read them together with
    // "found once".
    double once = 0.0, angle = 0.0, offset = 0.0, share = 1.0;
    for (const FoundFace& face : CompareFaces(house, planes, 0.01)) {
        if (face.times != 1) continue;
        ++once;
        angle = std::max(angle, face.angle);
        offset = std::max(offset, face.offset);
        share = std::min(share, face.share);
    }
    state.counters["points"] = static_cast<double>(house.scene().size());
    state.counters["faces"] = static_cast<double>(house.faces().size());
    state.counters["found once"] = once;
    state.counters["planes"] = static_cast<double>(planes.size());
    state.counters["normal"] = angle;
    state.counters["offset"] = 1000.0 * offset;
    state.counters["share"] = 100.0 * share;
}

void PlanesOfHouse(benchmark::State& state)
{
    const double count = static_cast<double>(state.range(0));
    // The number of points on a surface goes with the inverse square of their spacing. 3,000,000
    // gives 0.0193 itself, 100,000 gives 0.0193 * sqrt(30), about 0.106.
    const House house(0.0193 * std::sqrt(3e6 / count), 2, 2);
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    PCDataFactory::getFactory().initializePCData(handle, house.scene().hostPoints(), true, nullptr);
    PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
    option.filterSmallPlanes = true;
    option.useDirection = false;
    PlaneResult result;
    for (auto _ : state) {
        // Declared outside the loop because Judge needs the last result, and emptied so that a run
        // doesn't start with the planes of the one before.
        result = {};
        std::vector<PlaneEdge> edges;
        DetectPlanes(handle, option, result, edges, nullptr);
    }
    Judge(house, result.planes, state);
}
BENCHMARK(PlanesOfHouse)->Arg(100'000)->Arg(1'000'000)->Arg(3'000'000)->Unit(benchmark::kMillisecond);

// Keeps a single hall between calls. The returned reference stays the same, but its data is
// replaced as soon as another size is asked for.
PCDataHandle& PreparedHall(std::int64_t count)
{
    static PCDataHandle handle;
    // The size of the data serves as the key, so the scan must have exactly `count` points to be
    // used again.
    if (handle.size() != static_cast<std::size_t>(count)) {
        PCDataFactory::getFactory().destroyPCData(handle);
        const Scene scene = ScanOfHall(static_cast<std::size_t>(count));
        PCDataFactory::getFactory().initializePCData(handle, scene.hostPoints(), true, nullptr);
    }
    return handle;
}

void PlanesWithEdgesAndRims(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(state.range(0));
    for (auto _ : state) {
        PlaneResult result;
        AutoExtractPlane(handle, defaultAutoPlaneOption(), result, nullptr);
        state.counters["planes"] = static_cast<double>(result.planes.size());
    }
}
BENCHMARK(PlanesWithEdgesAndRims)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

void PickedPlane(benchmark::State& state)
{
    PCDataHandle& handle = PreparedHall(state.range(0));
    for (auto _ : state) {
        Plane plane;
        ExtractContiguousPlane(handle, {3, 3, 0}, defaultPlaneOption(), plane, nullptr);
        // Nothing reads the plane, so this keeps the compiler from dropping work on it.
        benchmark::DoNotOptimize(plane);
    }
}
BENCHMARK(PickedPlane)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Norvane::Ko
