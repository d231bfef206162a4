/*
 * Checks the edges found where fitted planes meet, and the snapping of their ends into shared
 * corners. Scenes are sampled from rectangles, PlanesOf turns each label into a plane, and
 * FindEdges intersects them with the spacing estimated from the same planes. An edge should reach
 * only as far as the points of both planes do, so besides a cube the tests cover gaps,
 * near-parallel pieces and planes whose points never come together.
 */
#include "norvane/Algorithm/plane/PlaneIntersectionLines.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "norvane/core/progress/Progress.h"
#include "tests/support/PolyhedronEdges.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

/// One plane for each label of the scene.
std::vector<PlaneInfo> PlanesOf(const Scene& scene, double scale = 1.0, const RyGePoint3d& origin = {})
{
    // The label serves as the index of the plane, so labels count from 0 and the scene must not be
    // empty.
    std::vector<PlaneInfo> planes(1 + *std::ranges::max_element(scene.labels()));
    for (std::size_t i = 0; i < scene.size(); ++i)
        planes[scene.labels()[i]].points.push_back(origin + scale * scene.points()[i].asVector());
    for (PlaneInfo& plane : planes)
        FitPlaneInfo(plane, plane.points);
    return planes;
}

ErrorCode FindEdges(const std::vector<PlaneInfo>& planes, std::vector<LineInterval>& edges)
{
    return ComputePlaneIntersectionLines(planes, {.spacing = EstimatePointSpacing(planes)}, edges,
                                         DummyProgress::instance());
}

TEST(PlaneIntersectionLines, EdgesOfACubeMeetInItsCorners)
{
    Scene scene(0.03, 0.001);
    scene.addBox({0, 0, 0}, {2, 2, 2});
    struct Case {
        const char* what;
        double scale;
        RyGePoint3d origin;
        bool withOutlier;
    };
    const Case cases[] = {
        {"in metres", 1.0, {}, false},
        {"in millimetres", 1000.0, {}, false},
        {"in survey coordinates", 1.0, {5e6, 5e6, 300.0}, false},
        {"with a point far out", 1.0, {}, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<PlaneInfo> planes = PlanesOf(scene, c.scale, c.origin);
        // Added after the fit, so the plane keeps its position and only the reach of its points is
        // disturbed.
        if (c.withOutlier) planes[0].points.push_back({0, 1e6, 1e6});
        std::vector<LineInterval> edges;
        ASSERT_EQ(FindEdges(planes, edges), ErrorCode::Success);
        ExpectEdgesOfCube(edges, c.origin, 2.0 * c.scale, 0.1 * c.scale);
        // Raw ends may miss the corners by 0.1, while after snapping 0.001 is demanded. The reach
        // grows with the estimated spacing, so it suits metres and millimetres alike.
        SnapPolyhedronEdges(edges, 6.0 * EstimatePointSpacing(planes));
        ExpectEdgesOfCube(edges, c.origin, 2.0 * c.scale, 0.001 * c.scale);
    }
}

TEST(PlaneIntersectionLines, PiecesOfOneWallHaveNoEdge)
{
    // As noise tilts them: by a fifth of a degree.
    Scene scene(0.03);
    scene.addRectangle({0, 0, 0}, {3, 0, 0}, {0, 0, 2.5});
    scene.addRectangle({3, 0, 0}, {3, 0.01, 0}, {0, 0, 2.5});
    std::vector<LineInterval> edges;
    EXPECT_EQ(FindEdges(PlanesOf(scene), edges), ErrorCode::Failed);
    EXPECT_TRUE(edges.empty());
}

TEST(PlaneIntersectionLines, EdgesAreInterruptedWhereOnePlaneIs)
{
    // A wall with a wide door stands across the middle of a floor.
    Scene scene(0.03);
    scene.addRectangle({0, 0, 0}, {6, 0, 0}, {0, 4, 0});
    scene.addRectangle({0, 2, 0}, {3, 0, 0}, {0, 0, 2});
    std::vector<PlaneInfo> planes = PlanesOf(scene);
    // Copies the wall's first half to x = 4.5 to 6, leaving a door from 3 to 4.5. The count is
    // taken beforehand, or the loop would also run over the added points, and p is a copy, since
    // push_back may move the storage it came from.
    for (std::size_t i = 0, count = planes[1].points.size(); i < count; ++i) {
        const RyGePoint3d p = planes[1].points[i];
        if (p.x < 1.5) planes[1].points.push_back({p.x + 4.5, p.y, p.z});
    }
    std::vector<LineInterval> edges;
    ASSERT_EQ(FindEdges(planes, edges), ErrorCode::Success);
    ASSERT_EQ(edges.size(), 2U);
    for (const double x : {0.0, 3.0, 4.5, 6.0})
        EXPECT_EQ(CountEdgesAt(edges, {x, 2, 0}, 0.05), 1) << x;
    // The indices point into the list passed in: floor first, then wall.
    EXPECT_EQ(edges[0].planes, (std::vector<std::size_t>{0, 1}));

    // Ends on one line stay apart however near they are: there is no corner between them.
    const std::vector<LineInterval> before = edges;
    // The reach of 1.6 exceeds both the door and the shorter edge, each 1.5 wide, so only the
    // missing corner keeps the ends apart.
    SnapPolyhedronEdges(edges, 1.6);
    for (std::size_t i = 0; i < edges.size(); ++i)
        EXPECT_GT(edges[i].start.distanceTo(edges[i].end), 1.4);
}

TEST(PlaneIntersectionLines, PlanesWithoutEdges)
{
    Scene scene(0.1);
    scene.addRectangle({0, 0, 0}, {3, 0, 0}, {0, 3, 0});
    scene.addRectangle({0, 0, 1}, {3, 0, 0}, {0, 3, 0});
    // Its plane cuts both level ones, but its points begin at a height of 9, far from either line.
    scene.addRectangle({0, 0, 9}, {3, 0, 0}, {0, 0, 3});
    std::vector<PlaneInfo> planes = PlanesOf(scene);
    // A plane without points crosses the others in theory, yet has nothing that could bound an
    // edge.
    planes.emplace_back().normal = {1, 0, 0};
    std::vector<LineInterval> edges;
    EXPECT_EQ(FindEdges(planes, edges), ErrorCode::Failed);
    // Fewer than two planes are invalid input, unlike a set that merely has no edges.
    planes.resize(1);
    EXPECT_EQ(FindEdges(planes, edges), ErrorCode::InvalidInput);
    planes.clear();
    EXPECT_EQ(FindEdges(planes, edges), ErrorCode::InvalidInput);
    EXPECT_TRUE(edges.empty());
}

}  // namespace
}  // namespace Norvane::Ko
