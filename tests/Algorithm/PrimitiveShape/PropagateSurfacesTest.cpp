/*
 * Checks that growing a surface from a picked point finds the shape that is there, with the right
 * size, and fails where there is none. Scenes and simulated tripod scans supply points, with
 * labels that tell which surface a point came from; TestData wraps the points for the Propagate
 * functions. Many tests guard against false finds, such as pipes on flat ceilings, where scan
 * lines form rings. Where noise or a seam makes single errors likely, a test counts them and
 * allows a few; elsewhere each pick has to be right.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/PickedSurfaces.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

constexpr double spacing = 0.0135;

TEST(Propagate, TakesTheSurfaceThatWasPicked)
{
    constexpr int picksOfEach = 4;
    const Scene scene = TouchingSurfaces(spacing);
    PickJudge judge(scene);
    // The fixed seed and the plain modulo make the same choices with any standard library; the
    // results of a uniform_int_distribution would depend on the implementation.
    std::mt19937 random(7);
    int wrong = 0;
    for (int label = Scene::clutter; label < 5; ++label) {
        for (int picks = 0; picks < picksOfEach;) {
            const std::size_t point = random() % scene.size();
            // Draws until a point has the wanted label, and only those count as picks. A label
            // without points would keep this loop running forever.
            if (scene.labels()[point] != label) continue;
            ++picks;
            wrong += !judge.isRight(point);
        }
    }
    // Where two surfaces meet, a pick may get neither.
    EXPECT_LE(wrong, 3);
}

TEST(Propagate, NothingOnAWallIsCurved)
{
    TripodScan scan(0.002);
    const int ceiling = scan.addRectangle({-0.5, -0.5, 1.3}, {1, 0, 0}, {0, 1, 0});
    scan.addRectangle({-1, 3, -0.8}, {2, 0, 0}, {0, 0, 2});
    scan.takeFrom({0, 0, 0}, 0.007);
    const std::vector<Point3d> points = scan.hostPoints();
    ASSERT_LE(points.size(), 100000u);
    TestData data(points);
    // Right above the scanner points stand in rings.
    std::vector<std::size_t> picks;
    // Takes the first point in scan order within each distance of the vertical line through the
    // scanner. If there is none, the index equals the number of points and the check before its
    // use stops the test.
    for (const double distance : {0.1, 0.2, 0.3})
        picks.push_back(static_cast<std::size_t>(
            std::ranges::find_if(points, [&](const Point3d& p) { return std::hypot(p.x, p.y) < distance; }) -
            points.begin()));
    // The first point that is not on the ceiling marks where the wall begins in the scan. Picks
    // are counted on from there, and an index past the end is caught below as well.
    const auto wall = std::ranges::find_if(scan.labels(), [&](int label) { return label != ceiling; });
    for (const int step : {500, 2000, 4000})
        picks.push_back(static_cast<std::size_t>(wall - scan.labels().begin() + step));
    for (const std::size_t pick : picks) {
        ASSERT_LT(pick, points.size());
        SCOPED_TRACE(pick);
        Cylinder cylinder;
        EXPECT_EQ(PropagateCylinder(data.handle, points[pick], {}, cylinder, nullptr), ErrorCode::Failed);
        Sphere sphere;
        EXPECT_EQ(PropagateSphere(data.handle, points[pick], {}, sphere, nullptr), ErrorCode::Failed);
        Cone cone;
        EXPECT_EQ(PropagateCone(data.handle, points[pick], {}, cone, nullptr), ErrorCode::Failed);
    }
}

TEST(Propagate, HardlyAnythingOnASlopedCeilingIsAPipe)
{
    // Right above the scanner, noisy points stand in rings of any slope.
    constexpr int mostPicks = 20;
    struct Case {
        double slope, noise;
    };
    for (const auto& [slope, noise] : {Case{0.2, 0.005}, {0.6, 0.005}, {0.2, 0.006}}) {
        SCOPED_TRACE(slope);
        TripodScan scan(noise);
        // A vector of length 2 along the slope. For 0.2 it is (1.96, 0, 0.40); starting half of it
        // earlier puts the middle of the ceiling at a height of 1.6 whatever the slope.
        const RyGeVector3d up = {2.0 * std::cos(slope), 0, 2.0 * std::sin(slope)};
        scan.addRectangle(RyGePoint3d{0, -1, 1.6} - 0.5 * up, up, {0, 2, 0});
        scan.takeFrom({0.1, 0, 0}, 0.009);
        const std::vector<Point3d> points = scan.hostPoints();
        ASSERT_LE(points.size(), 100000u);
        TestData data(points);
        int picks = 0, wrong = 0;
        for (std::size_t i = 0; i < points.size() && picks < mostPicks; i += 97) {
            // Keeps to points within 0.2 of the vertical through the scanner, which stands at x =
            // 0.1, because that is where the rings are.
            if (std::hypot(points[i].x - 0.1, points[i].y) > 0.2) continue;
            ++picks;
            Cylinder cylinder;
            wrong += PropagateCylinder(data.handle, points[i], {}, cylinder, nullptr) == ErrorCode::Success;
        }
        // The loop also ends when the points run out, so this makes sure that the limit on wrong
        // answers applies to a full set of 20 picks.
        EXPECT_EQ(picks, mostPicks);
        EXPECT_LE(wrong, 3);
    }
}

TEST(Propagate, DenseRingsOnACeilingAreNoPipes)
{
    constexpr std::size_t picks = 20;
    for (const double noise : {0.001, 0.002}) {
        SCOPED_TRACE(noise);
        TripodScan scan(noise);
        scan.addRectangle({-0.2, -0.2, 1.6}, {0.4, 0, 0}, {0, 0.4, 0});
        scan.takeFrom({0, 0, 0}, 0.003);
        const std::vector<Point3d> points = scan.hostPoints();
        ASSERT_LE(points.size(), 100000u);
        TestData data(points);
        int wrong = 0;
        for (std::size_t pick = 0; pick < picks; ++pick) {
            Cylinder cylinder;
            // Multiplying before dividing spreads the picks evenly over the scan: 50000 points
            // give 0, 2500, 5000 and so on.
            wrong += PropagateCylinder(data.handle, points[pick * points.size() / picks], {}, cylinder,
                                       nullptr) == ErrorCode::Success;
        }
        EXPECT_LE(wrong, 3);
    }
}

TEST(Propagate, WhereWallsMeetIsNoPipe)
{
    TripodScan scan(0.001);
    scan.addRectangle({-1, 1.5, -0.8}, {2, 0, 0}, {0, 0, 2});
    // This floor ends at y = 1.5 and z = -0.8, just where the wall stands. The picks below are
    // 0.01 from both planes, inside the corner, where points of the two together could pass for a
    // curved surface.
    scan.addRectangle({-1, -0.5, -0.8}, {2, 0, 0}, {0, 2, 0});
    scan.takeFrom({0, 0, 0}, 0.01);
    const std::vector<Point3d> points = scan.hostPoints();
    ASSERT_LE(points.size(), 100000u);
    TestData data(points);
    // Runs from -0.8 to 0.8 in 17 picks. The bound lies half a step further because repeated
    // adding of 0.1 gathers rounding errors and might miss 0.8 itself.
    for (double x = -0.8; x < 0.85; x += 0.1) {
        SCOPED_TRACE(x);
        Cylinder cylinder;
        EXPECT_EQ(PropagateCylinder(data.handle, {x, 1.49, -0.79}, {}, cylinder, nullptr), ErrorCode::Failed);
        Cone cone;
        EXPECT_EQ(PropagateCone(data.handle, {x, 1.49, -0.79}, {}, cone, nullptr), ErrorCode::Failed);
    }
}

TEST(Propagate, APipeAlongWhichAScannersLinesRun)
{
    constexpr double radius = 0.055, line = 0.035, step = 0.008;
    std::vector<Point3d> points;
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0.0, 0.001);
    for (double x = 0.0; x < 2.0; x += step) {
        // Lines are 0.035 apart along the arc, which is 0.636 in angle at this radius. Starting at
        // 0.1 that leaves five lines on the upper half of the pipe, while along a line the points
        // are only 0.008 apart.
        for (double turn = 0.1; turn < std::numbers::pi; turn += line / radius) {
            const double r = radius + noise(random);
            points.push_back({x, r * std::cos(turn), 1.0 + r * std::sin(turn)});
        }
    }
    // The points of the pipe come first, so indices below this count are on it. What follows is
    // the ground, 1 below the axis of the pipe.
    const std::size_t onPipe = points.size();
    for (double x = 0.0; x < 2.0; x += step) {
        for (double y = -1.5; y < 1.5; y += line)
            points.push_back({x, y, noise(random)});
    }
    TestData data(points);
    // The points are stored five to a position along x. The step comes to 62, no multiple of five,
    // so the picks 3, 65 and 127 fall on different lines.
    for (std::size_t pick = 3; pick < onPipe; pick += onPipe / 20) {
        SCOPED_TRACE(pick);
        Cylinder cylinder;
        ASSERT_EQ(PropagateCylinder(data.handle, points[pick], {}, cylinder, nullptr), ErrorCode::Success);
        EXPECT_NEAR(cylinder.radius, radius, 0.002);
    }
}

TEST(Propagate, ComputedPointsWithoutNoise)
{
    Scene scene(0.02);
    const int onPipe = scene.addCylinder({0, 0, 0}, {0, 0, 1.5}, 0.2);
    scene.addBox({1, 0, 0}, {2, 1, 1});
    TestData data(scene.hostPoints());
    for (std::size_t pick = 0; pick < scene.size(); pick += 400) {
        SCOPED_TRACE(pick);
        // Points that are not on the pipe belong to the box. Its flat faces and edges must not
        // yield a ball.
        if (scene.labels()[pick] != onPipe) {
            Sphere ball;
            EXPECT_EQ(PropagateSphere(data.handle, data.handle.pointAt(pick), {}, ball, nullptr),
                      ErrorCode::Failed);
            continue;
        }
        Cylinder pipe;
        ASSERT_EQ(PropagateCylinder(data.handle, data.handle.pointAt(pick), {}, pipe, nullptr),
                  ErrorCode::Success);
        // No option was set, yet the length has to match the whole pipe, so the surface must have
        // grown from the pick to both ends.
        EXPECT_NEAR(pipe.length, 1.5, 0.05);
    }
}

TEST(Propagate, AnswersOnlyTheKindsThatAreThere)
{
    constexpr int picksOfEach = 4;
    Scene scene(0.02, 0.002);
    struct Case {
        const char* what;
        int label;
        bool isCylinder, isCone, isBall, isRing;
    };
    // Filling this table also builds the scene, as the add functions return the labels. It has to
    // stand before TestData takes the points. The mast narrows by 0.02 over a length of 2, so
    // little that both a cylinder and a cone are right answers.
    const Case cases[] = {
        {"pipe", scene.addCylinder({0, 0, 0}, {0, 0, 1.5}, 0.2), true, false, false, false},
        {"low tank", scene.addCylinder({0, 6, 0}, {0, 0, 0.4}, 1.5), true, false, false, false},
        {"cone", scene.addCone({2, 0, 0}, {0, 0, 0.5}, 0.4, 0.1), false, true, false, false},
        {"ball", scene.addSphere({4, 0, 0}, 0.3), false, false, true, false},
        {"pieces of a ring are about cylinders, too", scene.addTorus({6, 0, 0}, {0, 0, 1}, {0.5, 0, 0}, 0.15),
         true, false, false, true},
        {"a mast that narrows a little", scene.addCone({8, 0, 0}, {0, 0, 2}, 0.1, 0.08), true, true, false,
         false},
    };
    TestData data(scene.hostPoints());
    std::mt19937 random(3);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        for (int picks = 0; picks < picksOfEach;) {
            const std::size_t point = random() % scene.size();
            if (scene.labels()[point] != c.label) continue;
            ++picks;
            // The type of the second argument selects the result that the operation fills. It is
            // passed by value, so each call starts from a fresh one.
            const auto isFound = [&](auto operation, auto result) {
                return operation(data.handle, data.handle.pointAt(point), {}, result, nullptr) ==
                       ErrorCode::Success;
            };
            EXPECT_EQ(isFound(PropagateCylinder, Cylinder()), c.isCylinder);
            EXPECT_EQ(isFound(PropagateCone, Cone()), c.isCone);
            EXPECT_EQ(isFound(PropagateSphere, Sphere()), c.isBall);
            EXPECT_EQ(isFound(PropagateTorus, Torus()), c.isRing);
        }
    }
}

TEST(Propagate, TellsHowFarRingsAndLongBendsGo)
{
    const QuadricOption option = {.computeExtent = true};
    // Half a ring and one that is almost closed. The gap of the second is 0.03 in angle, about
    // 0.016 at the major radius and so less than the spacing of the points.
    for (const double sweep : {std::numbers::pi, 1.99 * std::numbers::pi}) {
        Scene scene(0.02, 0.001);
        scene.addTorus({0, 0, 0}, {0, 0, 1}, {0.5, 0, 0}, 0.1, sweep);
        TestData data(scene.hostPoints());
        for (std::size_t pick = 0; pick < scene.size(); pick += scene.size() / 5) {
            SCOPED_TRACE(pick);
            Torus ring;
            ASSERT_EQ(PropagateTorus(data.handle, data.handle.pointAt(pick), option, ring, nullptr),
                      ErrorCode::Success);
            const double covered = ring.endAngle - ring.startAngle;
            // The end angle may be smaller than the start angle when the range runs across the
            // point where angles begin again. From 2 to -1.14 the difference is -3.14, and adding
            // a full turn gives the 3.14 that are covered.
            EXPECT_NEAR(covered < 0.0 ? covered + 2.0 * std::numbers::pi : covered, sweep, 0.2);
        }
    }
}

TEST(Propagate, SurfacesEndWhereTheyGoOverIntoOthers)
{
    // A tank with a dome and a hopper, and a pipe with an elbow.
    constexpr int picksOfEach = 3;
    constexpr double tank = 0.4, pipe = 0.05715, bend = 0.1524, slope = std::numbers::pi / 6.0;
    Scene scene(0.011, 0.0015);
    scene.addCylinder({0, 0, 0}, {0, 0, 0.4}, tank);
    const int dome = scene.addSphere({0, 0, 0.4}, tank);
    // The hopper narrows from 0.4 to 0.1, and dividing these 0.3 by the tangent of 30 degrees
    // gives the height of 0.52 that makes slope its half angle.
    const int hopper = scene.addCone({0, 0, 0}, {0, 0, -0.3 / std::tan(slope)}, tank, 0.1);
    const int straight = scene.addCylinder({2, 0, 0}, {0, 0, 0.5}, pipe);
    // The bend starts at the top of the upright pipe, at (2, 0, 0.5), and turns by a quarter about
    // the y axis. It ends at the height where the horizontal pipe begins, so all three join
    // without a step.
    const int elbow =
        scene.addTorus({2 + bend, 0, 0.5}, {0, 1, 0}, {-bend, 0, 0}, pipe, std::numbers::pi / 2.0);
    scene.addCylinder({2 + bend, 0, 0.5 + bend}, {0.5, 0, 0}, pipe);
    ASSERT_LE(scene.size(), 100000u);
    TestData data(scene.hostPoints());
    std::mt19937 random(5);
    // Hands the check picksOfEach random points of one surface. Points that do not qualify are
    // drawn again and do not count, so the label must have some that do.
    const auto pickEach = [&](int label, const auto& check) {
        for (int picks = 0; picks < picksOfEach;) {
            const std::size_t point = random() % scene.size();
            // The lower half of the ball is inside the tank, and people click well inside of a hopper.
            const double z = scene.points()[point].z;
            if (scene.labels()[point] != label || (label == dome && z < 0.45) ||
                (label == hopper && z > -0.1))
                continue;
            SCOPED_TRACE(point);
            ++picks;
            check(data.handle.pointAt(point));
        }
    };
    const auto isPlane = [&](const Point3d& p) {
        Plane plane;
        return PropagatePlane(data.handle, p, {}, {}, plane, nullptr) == ErrorCode::Success;
    };

    pickEach(dome, [&](const Point3d& p) {
        Sphere found;
        ASSERT_EQ(PropagateSphere(data.handle, p, {}, found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.radius, tank, 0.02 * tank);
    });
    pickEach(hopper, [&](const Point3d& p) {
        Cone found;
        ASSERT_EQ(PropagateCone(data.handle, p, {}, found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.halfAngle, slope, 0.02);
        // The bottom radius is that of the wide end, where the hopper meets the tank. Growing on
        // into the tank would spoil the half angle as well.
        EXPECT_NEAR(found.bottomRadius, tank, 0.05 * tank);
    });
    pickEach(elbow, [&](const Point3d& p) {
        Torus found;
        ASSERT_EQ(PropagateTorus(data.handle, p, {}, found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.majorRadius, bend, 0.05 * bend);
        EXPECT_NEAR(found.minorRadius, pipe, 0.05 * pipe);
        // A narrow pipe looks nearly flat from point to point, so growing a plane from the same
        // pick has to fail.
        EXPECT_FALSE(isPlane(p));
    });
    pickEach(straight, [&](const Point3d& p) { EXPECT_FALSE(isPlane(p)); });
}

TEST(Propagate, TheRoundHeadOfATankIsNoPipe)
{
    constexpr double radius = 0.8, top = 1.6;
    TripodScan scan(0.0015);
    scan.addCylinder({0, 0, 0}, {0, 0, top}, radius);
    const int head = scan.addSphere({0, 0, top}, radius);
    scan.takeFrom({2.5, 0, 1.6}, 0.008);
    const std::vector<Point3d> points = scan.hostPoints();
    ASSERT_LE(points.size(), 100000u);
    TestData data(points);
    for (std::size_t i = 0; i < points.size(); i += 500) {
        // Skips the head below z = 1.76, near the seam, where it is almost as upright as the tank
        // under it and a cylinder would be a fair answer.
        if (scan.labels()[i] != head || points[i].z < top + 0.2 * radius) continue;
        SCOPED_TRACE(i);
        Cylinder cylinder;
        EXPECT_EQ(PropagateCylinder(data.handle, points[i], {}, cylinder, nullptr), ErrorCode::Failed);
    }
}

TEST(Propagate, ATunnelIsNoBall)
{
    TripodScan scan(0.003);
    scan.addCylinder({0, 0, 0}, {20, 0, 0}, 2);
    scan.takeFrom({6, 0, -0.4}, 0.02);
    scan.takeFrom({14, 0, -0.4}, 0.02);
    const std::vector<Point3d> points = scan.hostPoints();
    ASSERT_LE(points.size(), 100000u);
    TestData data(points);
    // All three picks are 2 from the axis, such as 1.6 and 1.2 across. The first lies halfway
    // between the two scanners, the others about a unit along the tunnel from one of them.
    for (const Point3d& pick : {Point3d{10, 0, 2}, Point3d{5, 1.414, 1.414}, Point3d{15, -1.6, 1.2}}) {
        SCOPED_TRACE(pick.x);
        Cylinder tunnel;
        ASSERT_EQ(PropagateCylinder(data.handle, pick, {}, tunnel, nullptr), ErrorCode::Success);
        // The tolerance is smaller than the noise of 0.003, so the radius must come from many
        // points rather than from a few near the pick.
        EXPECT_NEAR(tunnel.radius, 2.0, 0.002);
        Sphere ball;
        EXPECT_EQ(PropagateSphere(data.handle, pick, {}, ball, nullptr), ErrorCode::Failed);
        Cone cone;
        EXPECT_EQ(PropagateCone(data.handle, pick, {}, cone, nullptr), ErrorCode::Failed);
    }
}

TEST(Propagate, TellsTheSurface)
{
    TestData data(TouchingSurfaces(spacing).hostPoints());
    QuadricOption option;
    option.minSupport = 5;

    Cylinder post;
    ASSERT_EQ(PropagateCylinder(data.handle, {-0.5, 0, 0.8}, option, post, nullptr), ErrorCode::Success);
    EXPECT_NEAR(post.radius, 0.5, 0.002);
    EXPECT_NEAR(std::abs(post.axis.z), 1.0, 1e-4);
    EXPECT_NEAR(post.length, 1.5, 0.05);
    // Without computeExtent the post is reported as a full turn, and its points are not handed
    // out.
    EXPECT_EQ(post.startAngle, 0.0);
    EXPECT_DOUBLE_EQ(post.endAngle, 2.0 * std::numbers::pi);
    EXPECT_TRUE(post.points.empty());

    Cone cone;
    ASSERT_EQ(PropagateCone(data.handle, {0.35, 0, 1.7}, option, cone, nullptr), ErrorCode::Success);
    EXPECT_NEAR(cone.halfAngle, std::atan(0.3 / 0.4), 0.02);
    // The cone starts at z = 1.5 with radius 0.5 and loses 0.3 over a height of 0.4. Carried on to
    // radius 0 it gains 0.5 / 0.3 * 0.4 = 0.667, which puts the apex at z = 2.167.
    EXPECT_NEAR(ToRyGePoint3d(cone.apex).distanceTo({0.0, 0.0, 1.5 + 0.5 / 0.3 * 0.4}), 0.0, 0.03);

    Sphere ball;
    ASSERT_EQ(PropagateSphere(data.handle, {0, 0, 2.5}, option, ball, nullptr), ErrorCode::Success);
    EXPECT_NEAR(ball.radius, 0.3, 0.002);

    Torus elbow;
    // The outermost point halfway round the elbow: major plus minor radius from the centre at x =
    // 0.5, split evenly between x and z, 0.46 each.
    const double outside = (0.5 + 0.15) / std::numbers::sqrt2;
    ASSERT_EQ(PropagateTorus(data.handle, {0.5 + outside, 0, outside}, option, elbow, nullptr),
              ErrorCode::Success);
    EXPECT_NEAR(elbow.majorRadius, 0.5, 0.01);
    EXPECT_NEAR(elbow.minorRadius, 0.15, 0.002);

    Plane floor;
    ASSERT_EQ(PropagatePlane(data.handle, {-1, -1, 0}, option, {}, floor, nullptr), ErrorCode::Success);
    EXPECT_NEAR(std::abs(floor.normal.z), 1.0, 1e-5);
    EXPECT_TRUE(floor.boundaryPoints.empty());
    // The same pick again with the one option changed, to show that the boundary is only delivered
    // on request.
    option.computeExtent = true;
    ASSERT_EQ(PropagatePlane(data.handle, {-1, -1, 0}, option, {}, floor, nullptr), ErrorCode::Success);
    EXPECT_FALSE(floor.boundaryPoints.empty());
}

TEST(Propagate, EndsAlikeOnBothSidesOfAPlane)
{
    // Flat for half a unit to each side, then bending up on the right and down on the left.
    constexpr int reach = 60;
    constexpr double step = 0.02, flat = 0.5;
    std::vector<Point3d> strip;
    for (int i = -reach; i <= reach; ++i) {
        for (int j = -15; j <= 15; ++j) {
            // Past the flat part the height grows with the square of the distance: at x = 0.88 it
            // is 0.38 * 0.38 / 4 = 0.036, at the end of the strip 0.12. Opposite signs on the two
            // sides would tilt a plane that took in more of one side than of the other.
            const double x = step * i, beyond = std::max(0.0, std::abs(x) - flat);
            strip.push_back({x, step * j, std::copysign(beyond * beyond / 4.0, x)});
        }
    }
    TestData data(strip);
    const QuadricOption option = {
        .distanceFactor = 1.5F, .normalThreshold = 0.95F, .minSupport = 200, .computeExtent = true};
    // The three ways to draw the boundary must agree on where the plane ends, well before the
    // strip does at 1.2.
    for (const BoundaryMethod rim :
         {BoundaryMethod::Grid, BoundaryMethod::ConcaveHull, BoundaryMethod::ConvexHull})
    {
        PlaneOption planeOption;
        planeOption.boundaryMethod = rim;
        Plane plane;
        ASSERT_EQ(PropagatePlane(data.handle, {0, 0, 0}, option, planeOption, plane, nullptr),
                  ErrorCode::Success);
        // Needs at least one boundary point, as minmax has no answer for an empty range.
        const auto [left, right] = std::ranges::minmax(plane.boundaryPoints, {}, &Point3d::x);
        EXPECT_NEAR(right.x, 0.88, 0.05);
        EXPECT_NEAR(left.x, -right.x, 0.1);
    }
}

TEST(Propagate, FailsWithTheResultAsItWas)
{
    Scene scene(0.05);
    scene.addRectangle({0, 0, 0}, {2, 0, 0}, {0, 2, 0});
    TestData data(scene.hostPoints());
    TestData empty({});
    const QuadricOption option;
    QuadricOption tooLarge, negative;
    // Asks for as many supporting points as the scene has. This and the negative number must be
    // refused although the pick lies on a real plane.
    tooLarge.minSupport = static_cast<int>(scene.size());
    negative.minSupport = -1;

    Sphere sphere;
    // No fit would give a negative radius, so finding it unchanged after both failures shows that
    // neither wrote to the result.
    sphere.radius = -7.0;
    EXPECT_EQ(PropagateSphere(data.handle, {1, 1, 0}, option, sphere, nullptr), ErrorCode::Failed);
    EXPECT_EQ(PropagateSphere(empty.handle, {1, 1, 0}, option, sphere, nullptr), ErrorCode::Failed);
    EXPECT_EQ(sphere.radius, -7.0);
    Cylinder cylinder;
    EXPECT_EQ(PropagateCylinder(data.handle, {1, 1, 0}, option, cylinder, nullptr), ErrorCode::Failed);
    Plane plane;
    EXPECT_EQ(PropagatePlane(data.handle, {1, 1, 0}, tooLarge, {}, plane, nullptr), ErrorCode::Failed);
    EXPECT_EQ(PropagatePlane(data.handle, {1, 1, 0}, negative, {}, plane, nullptr), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
