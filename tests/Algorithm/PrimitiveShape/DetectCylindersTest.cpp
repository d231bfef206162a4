#include <gtest/gtest.h>

#include <cmath>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

struct Pipe {
    RyGePoint3d base;
    RyGeVector3d axis;
    double radius;
};

/// How many of the cylinders found are the pipe: its radius within 2 %, its axis on the pipe's.
int CountOf(const Pipe& pipe, const std::vector<Cylinder>& cylinders)
{
    int count = 0;
    const RyGeVector3d axis = pipe.axis.normalized();
    for (const Cylinder& c : cylinders) {
        const double angle = ToRyGeVector3d(c.axis).crossProduct(axis).length();
        const double offset = (ToRyGePoint3d(c.axisPoint) - pipe.base).crossProduct(axis).length();
        count += std::abs(c.radius - pipe.radius) <= 0.02 * pipe.radius && angle < 0.02 &&
                 offset < 0.1 * pipe.radius;
    }
    return count;
}

TEST(DetectCylinders, FindsThePipesOfARoomOnce)
{
    const Pipe pipes[] = {{{1, 1, 0.05}, {0, 0, 2.9}, 0.2},    {{2, 0.5, 2.4}, {2.5, 0, 0}, 0.08},
                          {{2, 0.8, 2.4}, {2.5, 0, 0}, 0.08},  {{3.5, 3, 0.02}, {0, 0, 2.9}, 0.3},
                          {{0.3, 3.6, 1}, {3, 0.1, 0.5}, 0.1}, {{2.2, 2, 0.02}, {0, 0, 1.5}, 0.05}};
    Scene scene(0.036, 0.001);
    for (const Pipe& pipe : pipes)
        scene.addCylinder(pipe.base, pipe.axis, pipe.radius);
    scene.addBox({0, 0, 0}, {5, 4, 3});
    scene.addClutter(scene.size() / 20, {0, 0, 0}, {5, 4, 3});
    scene.shuffle();
    ASSERT_LE(scene.size(), 100000u);

    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, scene.hostPoints(), false, nullptr),
              ErrorCode::Success);
    CylinderResult result;
    ASSERT_EQ(DetectCylinders(handle, defaultAutoCylinderOption(), result, nullptr), ErrorCode::Success);
    for (const Pipe& pipe : pipes)
        EXPECT_EQ(CountOf(pipe, result.cylinders), 1) << pipe.base.x << ' ' << pipe.base.y;
    EXPECT_EQ(result.cylinders.size(), std::size(pipes));
}

}  // namespace
}  // namespace Norvane::Ko
