/*
 * Times the extraction of a single cylinder, cone, sphere, torus or plane from noisy points. Each
 * benchmark gives TimeFit two lambdas, one that draws the sample and one that fits the shape to a
 * data handle. TimeFit builds the point index once, runs the fit in the timed loop and relates the
 * mean fit to the cost of the index. A fit that does not succeed ends the benchmark with an error.
 */
#include <benchmark/benchmark.h>

#include <numbers>

#include "norvane/api/PointDataOperations.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/platform/Clock.h"
#include "tests/support/ShapeSamples.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

constexpr double noise = 0.005;
const RyGeVector3d axis = {0.3, -0.2, 0.9};

/// Times `extract` on prepared data. The counter tells how long that is as a share of preparing the data.
template <class Sample, class Extract>
void TimeFit(benchmark::State& state, Sample sample, Extract extract)
{
    ShapeSampler sampler(1);
    const ShapeSample surface = sample(sampler, static_cast<std::size_t>(state.range(0)));
    TestData data(ToPoint3dVector(surface.points));
    const double start = detail::SteadyMilliseconds();
    // Built ahead of the loop and timed by hand, so that its cost goes into the counter and not
    // into the first fit.
    InitializePointIndex(data.handle, nullptr);
    const double prepared = detail::SteadyMilliseconds();
    for (auto _ : state) {
        // Returning at once also leaves out the counter, which would mean nothing for a loop that
        // was cut short.
        if (extract(data.handle) != ErrorCode::Success) {
            state.SkipWithError("no fit");
            return;
        }
    }
    // Has to follow the loop, when the number of iterations is final. If preparing took 200 ms and
    // 10 fits took 500 ms, a fit takes 50 ms and the counter shows 0.25.
    const double perFit = (detail::SteadyMilliseconds() - prepared) / static_cast<double>(state.iterations());
    state.counters["of_preparing"] = perFit / (prepared - start);
}

void TwoSizes(benchmark::internal::Benchmark* b)
{
    // Apply passes each of the five benchmarks through here, so a change of sizes reaches them
    // all.
    b->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
}

void ExtractCylinderOfPipe(benchmark::State& state)
{
    TimeFit(
        state,
        [](ShapeSampler& sampler, std::size_t count) {
            return sampler.sample(MakeCylinder({1, 2, 3}, axis, 1.0, 4.0), count, noise);
        },
        [](PCDataHandle& data) {
            Cylinder cylinder;
            // Only the extent is asked for by name; the other options keep the defaults of their
            // struct.
            return ExtractCylinder(data, {.computeExtent = true}, cylinder, nullptr);
        });
}
BENCHMARK(ExtractCylinderOfPipe)->Apply(TwoSizes);

void ExtractConeOfFunnel(benchmark::State& state)
{
    TimeFit(
        state,
        [](ShapeSampler& sampler, std::size_t count) {
            return sampler.sample(MakeCone({1, 2, 3}, axis, 0.4, 0.5, 3.0), count, noise);
        },
        [](PCDataHandle& data) {
            Cone cone;
            return ExtractCone(data, defaultConeOption(), cone, nullptr);
        });
}
BENCHMARK(ExtractConeOfFunnel)->Apply(TwoSizes);

void ExtractSphereOfTank(benchmark::State& state)
{
    TimeFit(
        state,
        [](ShapeSampler& sampler, std::size_t count) {
            return sampler.sample({1.0, {1, 2, 3}}, std::numbers::pi, count, noise);
        },
        [](PCDataHandle& data) {
            Sphere sphere;
            return ExtractSphere(data, defaultSphereOption(), sphere, nullptr);
        });
}
BENCHMARK(ExtractSphereOfTank)->Apply(TwoSizes);

void ExtractTorusOfElbow(benchmark::State& state)
{
    TimeFit(
        state,
        [](ShapeSampler& sampler, std::size_t count) {
            PrimitiveShapesNS::Torus elbow = MakeTorus({1, 2, 3}, axis, 3.0, 1.0);
            // Ends the ring at a quarter turn, so that the fit sees an elbow and not a whole
            // torus.
            elbow.endAngle = std::numbers::pi / 2;
            return sampler.sample(elbow, count, noise);
        },
        [](PCDataHandle& data) {
            Torus torus;
            return ExtractTorus(data, defaultTorusOption(), torus, nullptr);
        });
}
BENCHMARK(ExtractTorusOfElbow)->Apply(TwoSizes);

void ExtractPlaneOfPlate(benchmark::State& state)
{
    TimeFit(
        state,
        [](ShapeSampler& sampler, std::size_t count) {
            // Filled by hand: the points spread evenly through a slab of 4 x 3 that is 0.005
            // thick, so the middle plane lies at z = 0.0025.
            ShapeSample plate;
            for (std::size_t i = 0; i < count; ++i)
                plate.points.push_back(
                    {sampler.between(0, 4), sampler.between(0, 3), sampler.between(0, noise)});
            return plate;
        },
        [](PCDataHandle& data) {
            Plane plane;
            return ExtractPlane(data, defaultPlaneOption(), plane, nullptr);
        });
}
BENCHMARK(ExtractPlaneOfPlate)->Apply(TwoSizes);

}  // namespace
}  // namespace Norvane::Ko
