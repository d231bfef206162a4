/*
 * Checks that preparing data turns estimated or given normals to the outer side of a surface. The
 * builders return a Surface, which pairs points with their true outward normals, and the tests
 * compare these with the normals of a PCDataDefault after prepare. The shapes are ones where a
 * simple rule goes wrong, such as separate bodies, close sheets or a leaning wall. The last test
 * cancels the work at several moments and then repeats it on the same data.
 */
#include "norvane/core/orientation/NormalAdjuster.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

// Entry i of `normals` belongs to entry i of `points`, so both must grow together, as in add.
struct Surface {
    std::vector<Point3d> points;
    std::vector<RyGeVector3d> normals;

    void add(const RyGePoint3d& p, const RyGeVector3d& outward)
    {
        points.push_back(ToPoint3d(p));
        normals.push_back(outward);
    }
};

Surface FromScene(const Scene& scene)
{
    return {scene.hostPoints(), scene.normals()};
}

/// Two walls and the half cylinder over them, without noise: all normals of a wall are exactly parallel.
Surface Vault()
{
    constexpr int rows = 31, wallHeight = 40, archSteps = 32;
    Surface vault;
    for (int row = 0; row < rows; ++row) {
        const double y = 0.1 * row;
        for (int i = 0; i < wallHeight; ++i) {
            vault.add({-1, y, 0.1 * i}, {-1, 0, 0});
            vault.add({1, y, 0.1 * i}, {1, 0, 0});
        }
        for (int i = 0; i < archSteps; ++i) {
            // Dividing by archSteps - 1 makes the arch run from 0 to pi with both ends included.
            // Its first point is (1, y, 4), one step of 0.1 above the top of the right wall at
            // 3.9.
            const double angle = std::numbers::pi * i / (archSteps - 1);
            const RyGeVector3d outward = {std::cos(angle), 0, std::sin(angle)};
            // The radius is 1, so the unit normal is also the way from the axis at height 4 to the
            // point.
            vault.add(RyGePoint3d{0, y, 4} + outward, outward);
        }
    }
    return vault;
}

/// Separate bodies, of which the first is neither the highest nor the lowest.
Surface Spheres()
{
    Scene scene(0.1, 0.002);
    scene.addSphere({0, 0, 0}, 1.0);
    scene.addSphere({100, 0, 5}, 1.0);
    scene.addSphere({0, 100, -5}, 1.0);
    return FromScene(scene);
}

/// Two sheets with normals along +Z, closer to each other than the next but one point of the same sheet.
Surface Steps()
{
    Scene scene(0.1, 0.001);
    scene.addRectangle({0, 0, 0}, {3, 0, 0}, {0, 3, 0});
    scene.addRectangle({3, 0, 0.05}, {3, 0, 0}, {0, 3, 0});
    return FromScene(scene);
}

/// Its highest points look down a little.
Surface WallThatLeansOverTheGround()
{
    Scene scene(0.1, 0.001);
    scene.addRectangle({0, 0, 0}, {8, 0, 0}, {0, 4, 0});
    // The cross product of the two edges is (0, -24, -0.8): this wall faces the ground's side and
    // slightly down. Turning its top upwards would turn the wall, and the ground with it, to the
    // wrong side.
    scene.addRectangle({0, 4, 0}, {8, 0, 0}, {0, -0.1, 3});
    return FromScene(scene);
}

TEST(NormalAdjuster, NormalsPointOutOfSurfaces)
{
    struct Case {
        const char* what;
        Surface surface;
    };
    const Case cases[] = {{"vault", Vault()}, {"spheres", Spheres()}, {"steps", Steps()}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        PCDataDefault data(c.surface.points);
        ASSERT_EQ(data.prepare(DummyProgress::instance(), true, 10, true), ErrorCode::Success);
        EXPECT_TRUE(data.isNormalOriented());
        std::size_t inward = 0;
        // Counts a normal as right within 60 degrees of the true one. Anything else is inward,
        // even a normal that is no number, because that comparison is false.
        for (std::size_t i = 0; i < data.size(); ++i)
            inward += ToRyGeVector3d(data.normalAt(i)).dotProduct(c.surface.normals[i]) > 0.5 ? 0 : 1;
        EXPECT_EQ(inward, 0U);
    }
}

TEST(NormalAdjuster, TheHighestPointsAloneDontTurnTheGround)
{
    const Surface surface = WallThatLeansOverTheGround();
    PCDataDefault data(surface.points);
    ASSERT_EQ(data.prepare(DummyProgress::instance(), true, 10, true), ErrorCode::Success);
    std::size_t outward = 0;
    for (std::size_t i = 0; i < data.size(); ++i)
        outward += ToRyGeVector3d(data.normalAt(i)).dotProduct(surface.normals[i]) > 0.5 ? 1 : 0;
    // One percent may be wrong. The ground is about four sevenths of the area and the wall three,
    // so turning either of them fails.
    EXPECT_GT(outward, data.size() * 99 / 100);
}

TEST(NormalAdjuster, LeavesNormalsAloneWhenCancelled)
{
    const Surface vault = Vault();
    // The limits stop the work at its start and at later stages, since a stop at any of these
    // moments must leave the normals unturned.
    for (const double limit : {0.0, 0.2, 0.4, 0.8}) {
        std::vector<Vector3d> downwards(vault.points.size(), {0, 0, -1});
        PCDataDefault data(vault.points, {.normals = &downwards});
        ProgressRecorder stopper(limit);
        Progress progress;
        progress.setCallback(&stopper);
        EXPECT_EQ(data.prepare(progress, true, 10, true), ErrorCode::Cancelled);
        EXPECT_FALSE(data.isNormalOriented());
        for (const Vector3d& normal : data.getNormals())
            ASSERT_EQ(normal.z, -1.0);

        // The same data succeeds later, and turns everything upwards.
        EXPECT_EQ(data.prepare(DummyProgress::instance(), true, 10, true), ErrorCode::Success);
        // Exactly 1 and not nearly: given normals may change their sign but are not estimated
        // anew.
        for (const Vector3d& normal : data.getNormals())
            ASSERT_EQ(normal.z, 1.0);
    }
}

}  // namespace
}  // namespace Norvane::Ko
