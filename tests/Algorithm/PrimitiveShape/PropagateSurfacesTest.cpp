#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <numbers>
#include <random>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricSurfacePropagate.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

constexpr double spacing = 0.015;

/// A post on a floor with a cone and a ball on top, and an elbow beside it: all touch each other.
Scene TouchingSurfaces()
{
    const double ballHeight = 1.9 + std::sqrt(0.3 * 0.3 - 0.2 * 0.2);
    Scene scene(spacing, 0.1 * spacing);
    scene.addRectangle({-1.5, -1.5, 0.0}, {3.0, 0.0, 0.0}, {0.0, 3.0, 0.0});
    scene.addCylinder({0.0, 0.0, 0.0}, {0.0, 0.0, 1.5}, 0.5);
    scene.addCone({0.0, 0.0, 1.5}, {0.0, 0.0, 0.4}, 0.5, 0.2);
    scene.addSphere({0.0, 0.0, ballHeight}, 0.3);
    scene.addTorus({0.5, 0.0, 0.0}, {0.0, -1.0, 0.0}, {0.5, 0.0, 0.0}, 0.15, std::numbers::pi / 2.0);
    scene.addClutter(scene.size() / 100, {-1.5, -1.5, -0.3}, {1.5, 1.5, 2.5});
    scene.shuffle();
    return scene;
}

TEST(Propagate, TakesTheSurfaceThatWasPicked)
{
    constexpr int picks = 60, fewestRight = 54;
    const Scene scene = TouchingSurfaces();
    PCDataDefault data(scene.hostPoints());
    ASSERT_EQ(data.prepare(DummyProgress::instance(), true, 10, true), ErrorCode::Success);
    const auto tolerance = static_cast<float>(data.getDensity(100, 5));
    std::array<std::size_t, 5> sizes = {};
    for (const int label : scene.labels()) {
        if (label != Scene::clutter) ++sizes[label];
    }

    std::mt19937 random(7);
    int right = 0, kindsSeen = 0;
    for (int pick = 0; pick < picks; ++pick) {
        const std::size_t seed = random() % scene.size();
        const int label = scene.labels()[seed];
        const std::unique_ptr<Primitive> kinds[] = {
            std::make_unique<PlanePrimitive>(), std::make_unique<CylinderPrimitive>(),
            std::make_unique<ConePrimitive>(), std::make_unique<SpherePrimitive>(),
            std::make_unique<TorusPrimitive>()};
        Primitive* const surface = kinds[label == Scene::clutter ? pick % 5 : label].get();
        QuadricSurfacePropagate propagation({surface, {tolerance, 0.9F, 50, false}, 50});
        PrimitiveShape* shape = nullptr;
        const ErrorCode code = propagation.Propagate(&data, seed, &shape, DummyProgress::instance());
        delete shape;
        if (label == Scene::clutter || code != ErrorCode::Success) {
            right += label == Scene::clutter && code == ErrorCode::Failed;
            continue;
        }
        kindsSeen |= 1 << label;
        std::size_t own = 0;
        for (const std::size_t i : propagation.region().indices)
            own += scene.labels()[i] == label;
        right += own >= 0.95 * sizes[label] && own >= 0.98 * propagation.region().size();
    }
    // Picks where two surfaces meet often fail.
    EXPECT_GE(right, fewestRight);
    EXPECT_EQ(kindsSeen, 31);
}

TEST(Propagate, TellsTheSurface)
{
    TestData data(TouchingSurfaces().hostPoints());
    QuadricOption option;

    Cylinder post;
    ASSERT_EQ(PropagateCylinder(data.handle, {-0.5, 0, 0.8}, option, post, nullptr), ErrorCode::Success);
    EXPECT_NEAR(post.radius, 0.5, 0.002);
    EXPECT_NEAR(std::abs(post.axis.z), 1.0, 1e-4);
    EXPECT_NEAR(post.length, 1.5, 0.05);
    EXPECT_EQ(post.startAngle, 0.0);
    EXPECT_DOUBLE_EQ(post.endAngle, 2.0 * std::numbers::pi);
    EXPECT_TRUE(post.points.empty());

    Cone cone;
    ASSERT_EQ(PropagateCone(data.handle, {0.35, 0, 1.7}, option, cone, nullptr), ErrorCode::Success);
    EXPECT_NEAR(cone.halfAngle, std::atan(0.3 / 0.4), 0.02);
    EXPECT_NEAR(ToRyGePoint3d(cone.apex).distanceTo({0.0, 0.0, 1.5 + 0.5 / 0.3 * 0.4}), 0.0, 0.03);

    Sphere ball;
    ASSERT_EQ(PropagateSphere(data.handle, {0, 0, 2.5}, option, ball, nullptr), ErrorCode::Success);
    EXPECT_NEAR(ball.radius, 0.3, 0.002);

    Torus elbow;
    const double outside = (0.5 + 0.15) / std::numbers::sqrt2;
    ASSERT_EQ(PropagateTorus(data.handle, {0.5 + outside, 0, outside}, option, elbow, nullptr),
              ErrorCode::Success);
    EXPECT_NEAR(elbow.majorRadius, 0.5, 0.01);
    EXPECT_NEAR(elbow.minorRadius, 0.15, 0.002);

    Plane floor;
    ASSERT_EQ(PropagatePlane(data.handle, {-1, -1, 0}, option, {}, floor, nullptr), ErrorCode::Success);
    EXPECT_NEAR(std::abs(floor.normal.z), 1.0, 1e-5);
    EXPECT_TRUE(floor.boundaryPoints.empty());
    option.computeExtent = true;
    ASSERT_EQ(PropagatePlane(data.handle, {-1, -1, 0}, option, {}, floor, nullptr), ErrorCode::Success);
    EXPECT_FALSE(floor.boundaryPoints.empty());
}

TEST(Propagate, FailsWithTheResultAsItWas)
{
    Scene scene(0.05);
    scene.addRectangle({0, 0, 0}, {2, 0, 0}, {0, 2, 0});
    TestData data(scene.hostPoints());
    TestData empty({});
    const QuadricOption option;
    QuadricOption tooLarge, negative;
    tooLarge.minSupport = static_cast<int>(scene.size());
    negative.minSupport = -1;

    Sphere sphere;
    sphere.radius = -7.0;
    EXPECT_EQ(PropagateSphere(data.handle, {1, 1, 0}, option, sphere, nullptr), ErrorCode::Failed);
    EXPECT_EQ(PropagateSphere(empty.handle, {1, 1, 0}, option, sphere, nullptr), ErrorCode::Failed);
    EXPECT_EQ(sphere.radius, -7.0);
    Plane plane;
    EXPECT_EQ(PropagatePlane(data.handle, {1, 1, 0}, tooLarge, {}, plane, nullptr), ErrorCode::Failed);
    EXPECT_EQ(PropagatePlane(data.handle, {1, 1, 0}, negative, {}, plane, nullptr), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
