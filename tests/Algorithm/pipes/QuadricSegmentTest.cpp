/*
 * Grows pipe pieces outward from a seed point in synthetic scans and checks which cylinders and
 * tori come back. Each surface added to a scene gets its own label, PointOn turns such a label
 * into a point index, and Detect prepares the cloud and starts the segmentation at that index. The
 * expected results rest on one scene, a pipe with an elbow and a second pipe out of its reach, so
 * the choice of seed and the minimum support decide how many shapes are found.
 */
#include "norvane/Algorithm/pipes/QuadricSegment.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/core/data/PCDataDefault.h"
#include "tests/support/Scenes.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

constexpr double spacing = 0.01, radius = 0.1, bendRadius = 0.2;

/// Up along z, through an elbow, on along x; a second pipe stands apart.
Scene BentPipe(double noise)
{
    Scene scene(spacing, noise);
    scene.addCylinder({0.0, 0.0, 0.0}, {0.0, 0.0, 1.0}, radius);
    // The tube's centre line starts at centre plus the last vector, (0.2, 0, 1) + (-0.2, 0, 0) =
    // (0, 0, 1), the top of the first cylinder. A quarter turn about y ends at (0.2, 0, 1.2),
    // where the next cylinder begins.
    scene.addTorus({bendRadius, 0.0, 1.0}, {0.0, 1.0, 0.0}, {-bendRadius, 0.0, 0.0}, radius,
                   std::numbers::pi / 2.0);
    scene.addCylinder({bendRadius, 0.0, 1.0 + bendRadius}, {1.0, 0.0, 0.0}, radius);
    scene.addCylinder({0.0, 2.0, 0.0}, {0.0, 0.0, 1.0}, radius);
    scene.shuffle();
    return scene;
}

std::vector<std::unique_ptr<PrimitiveShape>> Detect(const Scene& scene, std::size_t seed,
                                                    std::size_t minSupport = 200)
{
    PCDataDefault data(scene.hostPoints());
    // A gtest ASSERT returns without a value, so it can't be used in a function that returns the
    // shapes.
    EXPECT_EQ(data.prepare(DummyProgress::instance(), true, 10, true), ErrorCode::Success);
    CylinderPrimitive cylinder;
    TorusPrimitive torus;
    QuadricSegment segment({static_cast<float>(data.getDensity(100, 5)), 0.95F}, minSupport);
    segment.AddPrimitive(&cylinder);
    segment.AddPrimitive(&torus);
    return segment.Detect(data, seed, DummyProgress::instance());
}

std::size_t PointOn(const Scene& scene, int label)
{
    // A label that no point has gives scene.size(), an index past the last point.
    return std::ranges::find(scene.labels(), label) - scene.labels().begin();
}

}  // namespace

TEST(QuadricSegment, FollowsAPipeThroughItsElbow)
{
    // The pieces reach into each other as far as the points fit either of them.
    constexpr double reach = 0.15;
    for (const double noise : {0.0, 0.1 * spacing}) {
        const Scene scene = BentPipe(noise);
        const auto shapes = Detect(scene, PointOn(scene, 0));
        // The order is checked too: the seed lies on the upright cylinder, and the pieces follow
        // in the order in which the pipe runs. A wrong count stops here, before the indexing
        // below.
        ASSERT_EQ(shapes.size(), 3u);
        const auto* upright = dynamic_cast<const CylinderShape*>(shapes[0].get());
        const auto* elbow = dynamic_cast<const TorusShape*>(shapes[1].get());
        const auto* level = dynamic_cast<const CylinderShape*>(shapes[2].get());
        ASSERT_TRUE(upright && elbow && level);

        EXPECT_NEAR(upright->record.radius, radius, 0.001);
        // An axis may point either way along its pipe, so only its absolute component counts.
        EXPECT_NEAR(std::abs(upright->record.axis.z), 1.0, 1e-4);
        EXPECT_NEAR(upright->record.length, 1.0, reach);
        EXPECT_NEAR(level->record.radius, radius, 0.001);
        EXPECT_NEAR(std::abs(level->record.axis.x), 1.0, 1e-4);
        EXPECT_NEAR(level->record.length, 1.0, reach);

        EXPECT_NEAR(elbow->record.minorRadius, radius, 0.001);
        EXPECT_NEAR(elbow->record.majorRadius, bendRadius, 0.05);
        EXPECT_NEAR(elbow->record.centre.distanceTo({bendRadius, 0.0, 1.0}), 0.0, 0.05);
        EXPECT_NEAR(std::abs(elbow->record.axis.y), 1.0, 1e-3);
    }
}

// The elbow has an area of 2 pi * 0.1 * (pi / 2 * 0.2) = 0.197, a straight piece of length 1 has
// 0.628. A limit between their point counts drops the elbow but must still let both cylinders
// through.
TEST(QuadricSegment, FindsOnlyWhatIsLargeEnough)
{
    const Scene scene = BentPipe(0.0);
    EXPECT_EQ(Detect(scene, PointOn(scene, 3)).size(), 1u);
    // The elbow alone has fewer points.
    EXPECT_EQ(Detect(scene, PointOn(scene, 0), 5000).size(), 2u);
    EXPECT_EQ(Detect(scene, PointOn(scene, 0), scene.size()).size(), 0u);
    EXPECT_EQ(Detect(scene, scene.size()).size(), 0u);

    Scene clutter(spacing);
    clutter.addClutter(5000, {0.0, 0.0, 0.0}, {1.0, 1.0, 1.0});
    EXPECT_EQ(Detect(clutter, 0).size(), 0u);
}
