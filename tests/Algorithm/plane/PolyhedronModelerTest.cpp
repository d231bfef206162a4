/*
 * Recovers planes and the edges between them from synthetic scans and compares them with the solid
 * that was sampled. Each test builds a scene, wraps its host points in a TestData and passes the
 * handle on, either to PolyhedronRecon or to AutoExtractPlane_Precise. A closed box has to give 6
 * planes, and 12 edges where edges are counted. Walls that stand alone or parallel have no edges,
 * so whether they are accepted depends on computeBoundary.
 */
#include "norvane/Algorithm/plane/PolyhedronModeler.h"

#include <gtest/gtest.h>

#include <cmath>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/PolyhedronEdges.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

constexpr double cubeSize = 2.0;

// The cube reaches from `low` to `low` + 2 along each axis. Its points are shuffled, so no result
// can lean on the order in which the faces were sampled.
std::vector<Point3d> ScanOfCube(const RyGePoint3d& low)
{
    Scene scene(0.02, 0.001);
    scene.addBox(low, low + RyGeVector3d{cubeSize, cubeSize, cubeSize});
    scene.shuffle();
    return scene.hostPoints();
}

TEST(PolyhedronModeler, EdgesOfACubeMeetInItsCorners)
{
    // At coordinates of five million a float only holds steps of 0.5, so the second cube misses
    // the edge tolerance of 0.1 if doubles get lost on the way.
    for (const RyGePoint3d& low : {RyGePoint3d{0, 0, 0}, RyGePoint3d{5e6, 5e6, 300}}) {
        TestData data(ScanOfCube(low));
        // Both vectors start with three stale entries. The count of 6 planes below holds only if
        // the call replaces them, as appending would give 9.
        std::vector<PlaneInfo> planes(3);
        std::vector<LineInterval> edges(3);
        ASSERT_EQ(
            PolyhedronModeler::PolyhedronRecon(GetPCData(data.handle), planes, edges,
                                               defaultAutoPlanePreciseOption(), DummyProgress::instance()),
            ErrorCode::Success);
        ExpectEdgesOfCube(edges, low, cubeSize, 0.1);
        ASSERT_EQ(planes.size(), 6U);
        for (const PlaneInfo& plane : planes) {
            // A face borders four others, so the six planes hold 24 edges between them and each of
            // the cube's 12 edges appears in two planes.
            EXPECT_EQ(plane.edges.size(), 4U);
            EXPECT_TRUE(plane.boundaryPoints.empty());
        }
    }
}

TEST(PolyhedronModeler, OutlinesKeepToTheCube)
{
    TestData data(ScanOfCube({0, 0, 0}));
    AutoPlaneOption option = defaultAutoPlanePreciseOption();
    option.computeBoundary = true;
    // The option itself is the loop counter, so the passes differ in nothing but boundaryMode.
    for (option.boundaryMode = 0; option.boundaryMode <= 4; ++option.boundaryMode) {
        SCOPED_TRACE(option.boundaryMode);
        PlaneResult result;
        ASSERT_EQ(AutoExtractPlane_Precise(data.handle, option, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.edges.size(), 12U);
        ASSERT_EQ(result.planes.size(), 6U);
        for (const Plane& plane : result.planes)
            EXPECT_FALSE(plane.boundaryPoints.empty());
        // Modes 3 and 4 give four sides for each of the six faces, 6 * 4 = 24, so an edge of the
        // cube comes once from either face.
        EXPECT_EQ(result.outlineSegments.size(), option.boundaryMode < 3 ? 0U : 24U);
        const RyGePoint3d middle = {cubeSize / 2, cubeSize / 2, cubeSize / 2};
        for (const Segment3dRecord& side : result.outlineSegments) {
            for (const Point3d& end : {side.start, side.end}) {
                const RyGeVector3d offset = ToRyGePoint3d(end) - middle;
                // The surface lies at most 1 from the middle along an axis, so an end may stick
                // out by 0.2 at most.
                for (const double distance : {offset.x, offset.y, offset.z})
                    EXPECT_LE(std::abs(distance), cubeSize / 2 + 0.2);
            }
        }
    }
}

TEST(PolyhedronModeler, FindsPlanesOfCoarseScans)
{
    // A lone wall has no edges to be found without its rim.
    AutoPlaneOption withRims = defaultAutoPlanePreciseOption();
    withRims.computeBoundary = true;
    for (const double noise : {0.0, 0.01}) {
        Scene wall(0.07, noise);
        wall.addRectangle({0, 0, 0}, {5, 0, 0}, {0, 0, 3});
        TestData data(wall.hostPoints());
        PlaneResult result;
        EXPECT_EQ(AutoExtractPlane_Precise(data.handle, withRims, result, nullptr), ErrorCode::Success);
        ASSERT_EQ(result.planes.size(), 1U);
        // Multiplying before dividing keeps the integer loss below one point.
        EXPECT_GT(result.planes[0].points.size(), data.handle.size() * 9 / 10);
    }
    for (const double noise : {0.002, 0.02}) {
        Scene room(0.07, noise);
        room.addBox({0, 0, 0}, {6, 4, 3});
        room.shuffle();
        TestData data(room.hostPoints());
        PlaneResult result;
        EXPECT_EQ(AutoExtractPlane_Precise(data.handle, defaultAutoPlanePreciseOption(), result, nullptr),
                  ErrorCode::Success);
        EXPECT_EQ(result.planes.size(), 6U);
        EXPECT_EQ(result.edges.size(), 12U);
    }
}

TEST(PolyhedronModeler, FindsEachSideOfARoomScannedFromATripodOnce)
{
    struct Case {
        const char* name;
        double height, step;
    };
    for (const Case& c : {Case{"few points on the far walls", 3.0, 0.017},
                          {"points above the scanner closer together than their noise", 2.0, 0.013}})
    {
        SCOPED_TRACE(c.name);
        TripodScan room(0.002);
        room.addBox({0, 0, 0}, {6, 4, c.height});
        // From here the ceiling is 1.5 away in the higher room and 0.5 in the lower one, but the
        // wall at x = 6 is 3.6 away, so the density of points varies widely within one scan.
        room.takeFrom({2.4, 1.9, 1.5}, c.step);
        TestData data(room.hostPoints());
        PlaneResult result;
        EXPECT_EQ(AutoExtractPlane_Precise(data.handle, defaultAutoPlanePreciseOption(), result, nullptr),
                  ErrorCode::Success);
        // The count is exact because a side split into two patches would show up as a seventh
        // plane.
        EXPECT_EQ(result.planes.size(), 6U);
    }
}

TEST(PolyhedronModeler, PlanesThatDontMeetAreNoPolyhedron)
{
    const auto model = [](const Scene& scene, bool withRims) {
        TestData data(scene.hostPoints());
        AutoPlaneOption option = defaultAutoPlanePreciseOption();
        option.computeBoundary = withRims;
        option.boundaryMode = 1;
        option.minVoxelPoints = 10;
        PlaneResult result;
        const ErrorCode code = AutoExtractPlane_Precise(data.handle, option, result, nullptr);
        EXPECT_TRUE(result.edges.empty());
        return std::pair(code, result.planes.size());
    };
    // One scene grows through the test, from empty to one wall to two parallel walls 3 apart, so
    // the order of the expectations matters.
    Scene wall(0.02);
    EXPECT_EQ(model(wall, false), std::pair(ErrorCode::InvalidInput, std::size_t{0}));
    wall.addRectangle({0, 0, 0}, {4, 0, 0}, {0, 0, 2});
    EXPECT_EQ(model(wall, false), std::pair(ErrorCode::InvalidInput, std::size_t{0}));
    EXPECT_EQ(model(wall, true), std::pair(ErrorCode::Success, std::size_t{1}));
    wall.addRectangle({0, 3, 0}, {4, 0, 0}, {0, 0, 2});
    // Without rims, two planes that never meet give Failed, while one plane gives InvalidInput
    // just as an empty scan does. With rims both scenes succeed, as an outline needs no neighbour.
    EXPECT_EQ(model(wall, false), std::pair(ErrorCode::Failed, std::size_t{0}));
    EXPECT_EQ(model(wall, true), std::pair(ErrorCode::Success, std::size_t{2}));
}

}  // namespace
}  // namespace Norvane::Ko
