/*
 * Checks how QuadricShapeExtract classifies the surface around a picked point. The tests build
 * point sets from height functions or from scenes of known shapes, wrap them in TestData, pick
 * points and compare the type that comes back. They cover the kinds of bending, another unit of
 * length, surfaces whose far side is close to the pick, and data too poor to have a surface.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "norvane/api/Shapes.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// 45 x 45 points of z = height(x, y) around the origin.
std::vector<Point3d> Surface(const std::function<double(double, double)>& height)
{
    std::vector<Point3d> points;
    // Indices from -22 to 22 at a step of 0.02 span -0.44 to 0.44 on both axes. Counting from the
    // middle makes x = y = 0 a point of the grid, which the tests pick.
    for (int i = -22; i <= 22; ++i) {
        for (int k = -22; k <= 22; ++k) {
            const double x = 0.02 * i, y = 0.02 * k;
            points.push_back({x, y, height(x, y)});
        }
    }
    return points;
}

TEST(QuadricShapeExtract, TellsHowTheSurfaceBends)
{
    struct Case {
        const char* what;
        std::function<double(double, double)> height;
        PrimitiveSurfaceType type;
    };
    // The sphere and the bowl are the same surface upside down and share a type, so the direction
    // of the bend must not matter. The two cylinders differ only in radius, 2 against 7: over a
    // patch 0.88 wide the second bends so little that it has to count as flat.
    const Case cases[] = {
        {"plane", [](double x, double y) { return 0.3 * x - 0.2 * y; }, PrimitiveSurfaceType::Flat},
        {"sphere", [](double x, double y) { return std::sqrt(4 - x * x - y * y); },
         PrimitiveSurfaceType::Dome},
        {"bowl", [](double x, double y) { return -std::sqrt(4 - x * x - y * y); },
         PrimitiveSurfaceType::Dome},
        {"cylinder", [](double x, double) { return std::sqrt(4 - x * x); },
         PrimitiveSurfaceType::Cylindrical},
        {"wide cylinder", [](double x, double) { return std::sqrt(49 - x * x); }, PrimitiveSurfaceType::Flat},
        {"saddle", [](double x, double y) { return x * x / 4 - y * y / 4; }, PrimitiveSurfaceType::Saddle},
    };
    for (const auto& [what, height, expected] : cases) {
        SCOPED_TRACE(what);
        TestData data(Surface(height));
        const Point3d middle = {0, 0, height(0, 0)};
        PrimitiveSurfaceType type{};
        ASSERT_EQ(QuadricShapeExtract(data.handle, middle, 0.02, {}, type, nullptr, nullptr),
                  ErrorCode::Success);
        EXPECT_EQ(type, expected);
        // The nearest neighbours of the middle are 0.02 away, twenty times the distance given
        // here. The call still succeeds and reports the lack of evidence in the type, not in the
        // error code.
        ASSERT_EQ(QuadricShapeExtract(data.handle, middle, 0.001, {}, type, nullptr, nullptr),
                  ErrorCode::Success);
        EXPECT_EQ(type, PrimitiveSurfaceType::Unknown) << "no other point is that near";
    }
}

TEST(QuadricShapeExtract, BendsInAnyUnit)
{
    // Millimetres.
    Scene scene(10.0, 1.0);
    scene.addCylinder({0, 0, 0}, {0, 0, 800}, 60);
    scene.addSphere({1000, 0, 0}, 70);
    scene.addRectangle({2000, 0, 0}, {500, 0, 0}, {0, 500, 0});
    TestData data(scene.hostPoints());
    const auto typeAt = [&](const Point3d& pick) {
        PrimitiveSurfaceType type{};
        QuadricShapeExtract(data.handle, pick, 6.0, {}, type, nullptr, nullptr);
        return type;
    };
    EXPECT_EQ(typeAt({60, 0, 400}), PrimitiveSurfaceType::Cylindrical);
    EXPECT_EQ(typeAt({1000, 0, 70}), PrimitiveSurfaceType::Dome);
    EXPECT_EQ(typeAt({2250, 250, 0}), PrimitiveSurfaceType::Flat);
}

TEST(QuadricShapeExtract, FarSidesDontCount)
{
    constexpr double spacing = 0.01;
    struct Case {
        const char* what;
        std::function<void(Scene&)> add;
        PrimitiveSurfaceType type;
    };
    // The inner lambda captures the radius by value because it runs long after this call has
    // returned.
    const auto pipe = [](double radius) {
        return [radius](Scene& scene) { scene.addCylinder({0, 0, 0}, {0.3, 0.2, 0.8}, radius); };
    };
    const Case cases[] = {
        {"thin pipe", pipe(0.03), PrimitiveSurfaceType::Cylindrical},
        {"pipe", pipe(0.06), PrimitiveSurfaceType::Cylindrical},
        {"pipe as wide as the neighbourhood", pipe(0.1), PrimitiveSurfaceType::Cylindrical},
        {"wide pipe", pipe(0.2), PrimitiveSurfaceType::Cylindrical},
        {"ball", [](Scene& scene) { scene.addSphere({0, 0, 0}, 0.07); }, PrimitiveSurfaceType::Dome},
        {"both sides of a wall",
         [](Scene& scene) {
             scene.addRectangle({0, 0, 0}, {1, 0, 0}, {0, 0, 0.9});
             scene.addRectangle({0, 0.12, 0}, {1, 0, 0}, {0, 0, 0.9});
         },
         PrimitiveSurfaceType::Flat},
    };
    for (const auto& [what, add, expected] : cases) {
        SCOPED_TRACE(what);
        Scene scene(spacing, 0.001);
        add(scene);
        const std::vector<Point3d> points = scene.hostPoints();
        TestData data(points);
        int picks = 0, right = 0;
        // The step is larger than a hundredth of the points, so at most 100 are tried: 5000 points
        // give a step of 51 and 99 tries. Adding 1 keeps the step above zero for small scenes.
        // Except for the ball, only heights from 0.27 to 0.57 are used, about the middle of pipes
        // that rise to 0.8 and walls that rise to 0.9.
        for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / 100) {
            // Away from the ends there is most to see of the far side.
            if (expected != PrimitiveSurfaceType::Dome && std::abs(points[i].z - 0.42) > 0.15) continue;
            PrimitiveSurfaceType type{};
            ASSERT_EQ(QuadricShapeExtract(data.handle, points[i], 0.002, {}, type, nullptr, nullptr),
                      ErrorCode::Success);
            ++picks;
            right += type == expected;
        }
        // Without this, a scene in which nearly all points are skipped would pass with nothing
        // tested. Of 20 picks, 18 must then be right.
        EXPECT_GT(picks, 15);
        EXPECT_GE(right, 0.9 * picks);
    }
}

TEST(QuadricShapeExtract, DataWithoutSurface)
{
    PCDataHandle empty;
    TestData onePoint({{1, 2, 3}}), none({});
    for (PCDataHandle* data : {&empty, &onePoint.handle, &none.handle}) {
        // Starts as a type that none of these inputs could suggest, so the last check shows that a
        // failed call leaves the result alone.
        PrimitiveSurfaceType type = PrimitiveSurfaceType::Saddle;
        EXPECT_EQ(QuadricShapeExtract(*data, {1, 2, 3}, 1.0, {}, type, nullptr, nullptr), ErrorCode::Failed);
        EXPECT_EQ(type, PrimitiveSurfaceType::Saddle);
    }
}

}  // namespace
}  // namespace Norvane::Ko
