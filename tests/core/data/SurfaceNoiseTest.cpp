/*
 * Checks the noise estimate on walls of known noise and on shapes that only resemble noise, then
 * the normals of a noisy wall.
 */
#include "norvane/core/data/SurfaceNoise.h"

#include <gtest/gtest.h>

#include "norvane/core/data/PCDataDefault.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

TEST(SurfaceNoise, IsToldFromWhatIsNoSurface)
{
    constexpr double spacing = 0.02;
    const auto wall = [](double noise) {
        Scene scene(spacing, noise * spacing);
        scene.addBox({0, 0, 0}, {1, 1, 1});
        return scene.hostPoints();
    };
    // Lengths here are around 1e-5, so a fixed absolute tolerance in the estimate would misjudge
    // this clean slope.
    Scene slope(1e-7);
    slope.addRectangle({0, 0, 0}, {1e-5, 0, 5e-6}, {0, 1e-5, 7e-6});
    Scene crown(1.0);
    crown.addClutter(10000, {0, 0, 0}, {1, 1, 1});
    // The radius is half a spacing, so neighbourhoods see the wire's thickness as scatter although
    // it is no noisy surface.
    Scene wire(spacing, 0.5 * spacing);
    wire.addCylinder({0, 0, 0}, {100, 0, 0}, 0.5 * spacing);
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        double deviation;
    };
    const Case cases[] = {
        {"no noise", wall(0.0), 0.0},
        {"noise that neighbours even out", wall(0.2), 0.0},
        {"noise of one spacing", wall(1.0), spacing},
        {"a slope in a large unit", slope.hostPoints(), 0.0},
        {"a crown", crown.hostPoints(), 0.0},
        {"a wire", wire.hostPoints(), 0.0},
        {"points in one place", std::vector<Point3d>(5000, {1, 2, 3}), 0.0},
    };
    for (const auto& [what, points, deviation] : cases) {
        SCOPED_TRACE(what);
        const SurfaceNoise noise = PCDataDefault(points).surfaceNoise();
        // The tolerance is relative: 20 % around one spacing, but exactly zero where no noise is
        // expected. More than 10 neighbours are reported only along with a deviation.
        EXPECT_NEAR(noise.deviation, deviation, 0.2 * deviation);
        EXPECT_EQ(noise.neighbours > 10, deviation > 0.0);
    }
}

TEST(SurfaceNoise, NormalsOfANoisyWallPointAcrossIt)
{
    Scene scene(0.02, 0.02);
    scene.addRectangle({0, 0, 0}, {2, 0, 0}, {0, 2, 0});
    PCDataDefault data(scene.hostPoints());
    ASSERT_EQ(data.prepare(DummyProgress::instance(), true), ErrorCode::Success);
    EXPECT_EQ(data.getK(), 10u);
    std::size_t wrong = 0;
    for (const Vector3d& normal : data.getNormals())
        wrong += std::abs(normal.z) < 0.94;
    EXPECT_LT(wrong, data.size() / 50);
}

}  // namespace
}  // namespace Norvane::Ko::detail
