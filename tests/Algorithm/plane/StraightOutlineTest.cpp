/*
 * Draws outlines around the points of a plane with ExtractPlaneBoundaryByMethod and measures them
 * against the known shape. PlaneOf fits the plane first, the extraction then adds its result to
 * the same PlaneInfo, and CornersOf brings the corners back into 2D, where area, crossings and
 * corner distances can be compared. The hull modes are read from boundaryPoints, the rectangle and
 * the chain from the sides in `outline`. LevelGrid supplies the simpler input for the tests of
 * curves, known edges and refused modes.
 */
#include "norvane/Algorithm/plane/PlaneBoundary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tests/support/Plates.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

using detail::PlaneFrame;

constexpr int convexHull = 1, concaveHull = 2, rectangle = 3, chain = 4;

/// The corners of the outline in the coordinates of `frame`.
std::vector<RyGePoint2d> CornersOf(const PlaneInfo& plane, const PlaneFrame& frame, int mode)
{
    // The hulls give their corners directly. The other modes give sides, and since each side
    // begins where the one before ended, the start points alone yield every corner once.
    if (mode == convexHull || mode == concaveHull) return frame.project(plane.boundaryPoints);
    std::vector<RyGePoint2d> corners;
    for (const LineInterval& side : plane.outline)
        corners.push_back(frame.project(side.start));
    return corners;
}

PlaneInfo PlaneOf(std::vector<RyGePoint3d> points)
{
    PlaneInfo plane;
    // The fit has to come before the move below, which takes the contents out of `points`.
    FitPlaneInfo(plane, points);
    plane.points = std::move(points);
    return plane;
}

TEST(StraightOutline, OutlinesOfPlates)
{
    struct Case {
        Plate plate;
        int mode;
        double cornerError;  // in spacings
    };
    // The concave polygon cuts corners short, and a chain of lines has its own along an arc.
    constexpr double close = 2.0, cut = 3.5, any = INFINITY;
    const Case cases[] = {
        {RectangularPlate(), convexHull, close}, {PlateWithHole(), rectangle, close},
        {PlateWithHole(), concaveHull, cut},     {PlateWithHole(), chain, close},
        {PlateWithNotch(), concaveHull, cut},    {PlateWithNotch(), chain, close},
        {PlateWithRoundEnd(), convexHull, any},  {PlateWithRoundEnd(), concaveHull, cut},
        {PlateWithRoundEnd(), chain, any},
    };
    constexpr double spacing = 0.02;
    const PlaneFrame tilted({10, 20, 5}, RyGeVector3d{1, 2, 0.5}.normalized());
    const PlaneFrame onMap({5000000, 5000000, 100}, RyGeVector3d{0, 0, 1});
    // The same plate is scanned on a tilted plane, turned by 45 degrees within that plane, and
    // level at map coordinates of five million, so neither tilt, direction nor place may change
    // the outcome.
    const PlaneFrame poses[] = {tilted, TurnedFrame(tilted, std::numbers::pi / 4.0), TurnedFrame(onMap, 0.5)};
    for (const Case& c : cases) {
        for (const PlaneFrame& pose : poses) {
            SCOPED_TRACE(std::string(c.plate.what) + ", mode " + std::to_string(c.mode) + ", pose " +
                         std::to_string(&pose - poses));
            PlaneInfo plane = PlaneOf(ScanOfPlate(c.plate, pose, spacing));
            ASSERT_EQ(ExtractPlaneBoundaryByMethod(plane, spacing, c.mode), ErrorCode::Success);

            const std::vector<RyGePoint2d> corners = CornersOf(plane, pose, c.mode);
            const double area = AreaOfPolygon(c.plate.outline);
            EXPECT_NEAR(AreaOfPolygon(corners), area, 0.02 * area);
            EXPECT_FALSE(CrossesItself(corners));
            // At a spacing of 0.02, `close` allows 0.04 and `cut` 0.07. `any` stays infinite and
            // lets every finite distance pass, which leaves the area and the crossings to judge
            // those cases.
            EXPECT_LT(DistanceOfCorners(c.plate.outline, corners), c.cornerError * spacing);
        }
    }
}

TEST(StraightOutline, ChainsDontTurnBackOnRoundPlates)
{
    constexpr double spacing = 0.02;
    for (const double radius : {0.82, 1.18, 2.22}) {
        SCOPED_TRACE(radius);
        Scene scene(spacing);
        scene.addRectangle({-radius, -radius, 0}, {2 * radius, 0, 0}, {0, 2 * radius, 0});
        std::vector<RyGePoint3d> points = scene.points();
        // Cutting a disc out of a square grid leaves a rim of small steps, which the chain has to
        // follow without doubling back.
        std::erase_if(points, [&](const RyGePoint3d& p) { return std::hypot(p.x, p.y) > radius; });
        PlaneInfo plane = PlaneOf(points);
        ASSERT_EQ(ExtractPlaneBoundaryByMethod(plane, spacing, chain), ErrorCode::Success);
        const double area = AreaOfPolygon(CornersOf(plane, PlaneFrame(), chain));
        // A disc of radius 0.82 covers about 2.11, so its chain must enclose more than about 1.06.
        // The sign is dropped because the direction of the chain doesn't matter here.
        EXPECT_GT(std::abs(area), 0.5 * std::numbers::pi * radius * radius);
    }
}

/// Noise-free points 0.1 apart, and one a thousand kilometres away.
PlaneInfo LevelGrid()
{
    std::vector<RyGePoint3d> points;
    // The grid ends at x = 9.9 and y = 5.9, the figures the tests below compare with.
    for (int i = 0; i < 100; ++i) {
        for (int j = 0; j < 60; ++j)
            points.push_back({0.1 * i, 0.1 * j, 2.0});
    }
    PlaneInfo plane = PlaneOf(points);
    // The far point joins after the fit, so it can't tilt or shift the plane. It still reaches the
    // extraction, which has to keep the corners at the grid regardless.
    plane.points.push_back({1e6, 1e6, 2.0});
    return plane;
}

TEST(StraightOutline, SidesAreAlsoCurves)
{
    for (const int mode : {rectangle, chain}) {
        PlaneInfo plane = LevelGrid();
        // A second run replaces what the first one found.
        for (int run = 0; run < 2; ++run)
            ASSERT_EQ(ExtractPlaneBoundaryByMethod(plane, 0.1, mode), ErrorCode::Success);
        ASSERT_EQ(plane.outline.size(), 4U);
        ASSERT_EQ(plane.curves.size(), 4U);
        EXPECT_FALSE(plane.boundaryPoints.empty());
        for (std::size_t i = 0; i < 4; ++i) {
            const LineInterval& side = plane.outline[i];
            // The curves are held in the 2D coordinates of the plane's frame, so their ends are
            // lifted into space before they are compared with the sides.
            EXPECT_LT(plane.frame->lift(plane.curves[i]->StartPoint()).distanceTo(side.start), 1e-9);
            EXPECT_LT(plane.frame->lift(plane.curves[i]->EndPoint()).distanceTo(side.end), 1e-9);
            // The index wraps round, so the fourth side has to end where the first begins and the
            // outline is closed.
            EXPECT_LT(side.end.distanceTo(plane.outline[(i + 1) % 4].start), 1e-9);
            // Each corner has to lie within one grid step of 0 or 9.9 in x, and of 0 or 5.9 in y,
            // whichever is nearer.
            EXPECT_LT(std::min(std::abs(side.start.x), std::abs(side.start.x - 9.9)), 0.1);
            EXPECT_LT(std::min(std::abs(side.start.y), std::abs(side.start.y - 5.9)), 0.1);
        }
    }
}

TEST(StraightOutline, TakesInKnownEdges)
{
    // The plane goes on a little beyond its points, to where it meets others.
    const RyGePoint3d a = {-0.3, 0, 2}, b = {-0.3, 5.9, 2}, c = {9.9, 0, 2}, d = {9.9, 5.9, 2};
    struct Case {
        const char* what;
        std::vector<std::pair<RyGePoint3d, RyGePoint3d>> edges;
    };
    // In the first case only the side at x = -0.3 is known and the other three must come from the
    // points. In the second the edges run round the whole rectangle.
    const Case cases[] = {
        {"one edge", {{a, b}}},
        {"edges on all sides, without points left between them", {{a, b}, {b, d}, {d, c}, {c, a}}},
    };
    for (const Case& known : cases) {
        for (const int mode : {rectangle, chain}) {
            SCOPED_TRACE(std::string(known.what) + ", mode " + std::to_string(mode));
            PlaneInfo plane = LevelGrid();
            for (const auto& [start, end] : known.edges) {
                LineInterval& edge = plane.edges.emplace_back();
                edge.start = start;
                edge.end = end;
            }
            ASSERT_EQ(ExtractPlaneBoundaryByMethod(plane, 0.1, mode), ErrorCode::Success);
            std::vector<RyGePoint2d> corners;
            // The grid is level at z = 2, so dropping z gives the corners without a frame.
            for (const LineInterval& side : plane.outline)
                corners.push_back({side.start.x, side.start.y});
            ASSERT_EQ(corners.size(), 4U);
            // The points end at x = 0. An outline drawn from them alone would miss the left
            // corners by 0.3, three times what is allowed.
            EXPECT_LT(DistanceOfCorners({{-0.3, 0}, {-0.3, 5.9}, {9.9, 0}, {9.9, 5.9}}, corners), 0.1);
        }
    }
}

TEST(StraightOutline, WithoutOutline)
{
    PlaneInfo plane = LevelGrid();
    for (const int mode : {-1, 5}) {
        EXPECT_EQ(ExtractPlaneBoundaryByMethod(plane, 0.1, mode), ErrorCode::Failed);
        EXPECT_TRUE(plane.boundaryPoints.empty());
    }
    // A plane without points is no failure and simply gets no outline. Its normal is set by hand
    // because no fit has run.
    PlaneInfo empty;
    empty.normal = {0, 0, 1};
    EXPECT_EQ(ExtractPlaneBoundaryByMethod(empty, 0.1, chain), ErrorCode::Success);
    EXPECT_TRUE(empty.outline.empty());
}

}  // namespace
}  // namespace Norvane::Ko
