#include "norvane/Algorithm/plane/PlaneBoundary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>

#include "norvane/Algorithm/plane/PlaneOutline.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

constexpr double noise = 0.002;

PlaneInfo PlaneOf(const std::vector<RyGePoint3d>& points)
{
    PlaneInfo plane;
    plane.points = points;
    FitPlaneInfo(plane, points);
    return plane;
}

/// A rectangle of 4 x 3, tilted in space.
const RyGePoint3d corner = {10, 20, 5};
const RyGeVector3d side1 = 4.0 * RyGeVector3d{2, 1, 0}.normalized();
const RyGeVector3d side2 = 3.0 * RyGeVector3d{-1, 2, 3}.normalized();

PlaneInfo Plate(std::size_t count)
{
    Scene scene(std::sqrt(12.0 / static_cast<double>(count)) * 0.98, noise);
    scene.addRectangle(corner, side1, side2);
    scene.shuffle();
    scene.keepFirst(count);
    return PlaneOf(scene.points());
}

/// Area of a polygon in space.
double Area(const std::vector<RyGePoint3d>& polygon)
{
    RyGeVector3d sum;
    for (std::size_t i = 2; i < polygon.size(); ++i)
        sum += (polygon[i - 1] - polygon[0]).crossProduct(polygon[i] - polygon[0]);
    return sum.length() / 2.0;
}

std::vector<RyGePoint3d> CornersOf(const PlaneInfo& plane)
{
    std::vector<RyGePoint3d> corners;
    for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves)
        corners.push_back(plane.frame->lift(curve->StartPoint()));
    return corners;
}

TEST(PlaneBoundary, LinesAroundARectangle)
{
    PlaneInfo plane = Plate(20000);
    ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
    EXPECT_TRUE(plane.closed);
    for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves)
        EXPECT_EQ(curve->Identifier(), LinePrimitive::identifier);
    const std::vector<RyGePoint3d> corners = CornersOf(plane);
    EXPECT_NEAR(Area(corners), 12.0, 0.5);
    for (const RyGePoint3d& p : {corner, corner + side1, corner + side2, corner + side1 + side2}) {
        EXPECT_TRUE(
            std::ranges::any_of(corners, [&](const RyGePoint3d& c) { return c.distanceTo(p) < 0.06; }));
    }
    EXPECT_FALSE(plane.boundaryPoints.empty());

    // Each piece goes on where the one before it ended.
    for (std::size_t i = 0; i < plane.curves.size(); ++i) {
        const PrimitiveCurve& next = *plane.curves[(i + 1) % plane.curves.size()];
        EXPECT_LT(plane.curves[i]->EndPoint().distanceTo(next.StartPoint()), 1e-9);
    }
}

TEST(PlaneBoundary, ArcsAroundADisc)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < 15000; ++i) {
        const double radius = std::sqrt(share(engine)), angle = 2.0 * std::numbers::pi * share(engine);
        points.push_back({radius * std::cos(angle), radius * std::sin(angle), noise * share(engine)});
    }
    PlaneInfo plane = PlaneOf(points);
    ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
    int arcs = 0;
    for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves) {
        const auto* arc = dynamic_cast<const ArcPrimitive*>(curve.get());
        if (arc == nullptr) continue;
        ++arcs;
        EXPECT_NEAR(arc->Radius(), 0.99, 0.02);
    }
    EXPECT_GT(arcs, 0);
}

TEST(PlaneBoundary, Polygons)
{
    // From 10,000 points on only those near the rim count.
    for (const std::size_t count : {9999, 10000}) {
        for (const BoundaryMethod method : {BoundaryMethod::ConcaveHull, BoundaryMethod::ConvexHull}) {
            PlaneInfo plane = Plate(count);
            ASSERT_EQ(ExtractPlaneBoundary(plane, method), ErrorCode::Success);
            EXPECT_NEAR(Area(plane.boundaryPoints), 12.0, 0.3);
            EXPECT_TRUE(plane.curves.empty());
            for (const RyGePoint3d& p : plane.boundaryPoints)
                EXPECT_NEAR(plane.normal.dotProduct(p - plane.centre), 0.0, 1e-9);
        }
    }
}

TEST(PlaneBoundary, SmallPlanesHaveNone)
{
    std::vector<PlaneInfo> planes(3);
    DummyProgress& progress = DummyProgress::instance();
    for (PlaneInfo& plane : planes)
        plane = Plate(9);
    planes[0].boundaryPoints = {corner};
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Failed);
    EXPECT_EQ(planes[0].boundaryPoints.size(), 1U);
    planes[1] = Plate(10);
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Success);
    EXPECT_GE(planes[1].boundaryPoints.size(), 3U);

    planes.clear();
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
