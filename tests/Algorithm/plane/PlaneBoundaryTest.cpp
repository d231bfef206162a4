#include "norvane/Algorithm/plane/PlaneBoundary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>

#include "norvane/core/progress/Progress.h"
#include "tests/support/Plates.h"

namespace Norvane::Ko {
namespace {

const detail::PlaneFrame tilted({10, 20, 5}, RyGeVector3d{1, 2, 0.5}.normalized());

PlaneInfo PlaneOf(const std::vector<RyGePoint3d>& points)
{
    PlaneInfo plane;
    plane.points = points;
    FitPlaneInfo(plane, points);
    return plane;
}

/// A rectangle of 4 x 3.
PlaneInfo PlateOf(std::size_t count)
{
    const double spacing = 0.98 * std::sqrt(12.0 / static_cast<double>(count));
    std::vector<RyGePoint3d> points = ScanOfPlate(RectangularPlate(), tilted, spacing);
    points.resize(count);
    return PlaneOf(points);
}

TEST(PlaneBoundary, LinesAroundARectangle)
{
    constexpr double spacing = 0.015;
    for (const Plate& plate : {RectangularPlate(), PlateWithHole()}) {
        SCOPED_TRACE(plate.what);
        PlaneInfo plane = PlaneOf(ScanOfPlate(plate, tilted, spacing));
        ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
        EXPECT_TRUE(plane.closed);
        EXPECT_FALSE(plane.boundaryPoints.empty());
        std::vector<RyGePoint2d> corners;
        for (std::size_t i = 0; i < plane.curves.size(); ++i) {
            const PrimitiveCurve &curve = *plane.curves[i],
                                 &next = *plane.curves[(i + 1) % plane.curves.size()];
            EXPECT_EQ(curve.Identifier(), LinePrimitive::identifier);
            EXPECT_LT(curve.EndPoint().distanceTo(next.StartPoint()), 1e-9);
            corners.push_back(tilted.project(plane.frame->lift(curve.StartPoint())));
        }
        EXPECT_NEAR(AreaOfPolygon(corners), 12.0, 0.02 * 12.0);
        EXPECT_LT(DistanceOfCorners(plate.outline, corners), 2.0 * spacing);
    }
}

TEST(PlaneBoundary, LinesAroundARegularGrid)
{
    for (const double origin : {0.0, 5000000.0}) {
        SCOPED_TRACE(origin);
        std::vector<RyGePoint3d> points;
        for (int i = 0; i <= 200; ++i) {
            for (int j = 0; j <= 150; ++j)
                points.push_back({origin + 0.02 * i, origin + 0.02 * j, 2.0});
        }
        PlaneInfo plane = PlaneOf(points);
        ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
        EXPECT_TRUE(plane.closed);
        std::vector<RyGePoint2d> corners;
        for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves) {
            const RyGePoint3d corner = plane.frame->lift(curve->StartPoint());
            corners.push_back({corner.x - origin, corner.y - origin});
        }
        EXPECT_EQ(corners.size(), 4U);
        EXPECT_LT(DistanceOfCorners(RectangularPlate().outline, corners), 0.04);
    }
}

TEST(PlaneBoundary, StraightSidesOfSmallGrids)
{
    for (const int side : {18, 25}) {
        for (int turn = 0; turn < 10; ++turn) {
            SCOPED_TRACE(testing::Message() << side << " points a side, turn " << turn);
            const detail::PlaneFrame frame = TurnedFrame(tilted, 0.15 * turn);
            std::vector<RyGePoint3d> points;
            for (int i = 0; i < side * (side - 4); ++i)
                points.push_back(frame.lift({0.2 * (i % side), 0.2 * (i / side)}));
            PlaneInfo plane = PlaneOf(points);
            ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
            ASSERT_EQ(plane.curves.size(), 4U);
            for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves)
                EXPECT_EQ(curve->Identifier(), LinePrimitive::identifier);
        }
    }
}

TEST(PlaneBoundary, NarrowStripsHaveClosedRims)
{
    constexpr double length = 4.0, spacing = 0.04;
    for (const double width : {5.0 * spacing, 8.0 * spacing, 10.0 * spacing}) {
        for (unsigned seed = 1; seed <= 10; ++seed) {
            SCOPED_TRACE(testing::Message() << "width " << width << ", seed " << seed);
            const Plate strip = {"strip", {{0, 0}, {length, 0}, {length, width}, {0, width}}, {}};
            PlaneInfo plane = PlaneOf(ScanOfPlate(strip, TurnedFrame(tilted, seed), spacing, seed));
            ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
            EXPECT_TRUE(plane.closed);
            std::vector<RyGePoint2d> corners;
            for (std::size_t i = 0; i < plane.curves.size(); ++i) {
                const PrimitiveCurve& next = *plane.curves[(i + 1) % plane.curves.size()];
                EXPECT_LT(plane.curves[i]->EndPoint().distanceTo(next.StartPoint()), 1e-9);
                corners.push_back(next.StartPoint());
            }
            EXPECT_NEAR(AreaOfPolygon(corners), length * width, 0.25 * length * width);
        }
    }
}

TEST(PlaneBoundary, IsTheSameInEveryUnit)
{
    constexpr double spacing = 0.08;
    const std::vector<RyGePoint3d> points = ScanOfPlate(PlateWithNotch(), tilted, spacing);
    // The points of the rim, or the ends of its pieces, in the unit of the scan above.
    const auto rimIn = [&](double unit, BoundaryMethod method) {
        PlaneInfo plane;
        for (const RyGePoint3d& p : points)
            plane.points.push_back({unit * p.x, unit * p.y, unit * p.z});
        FitPlaneInfo(plane, plane.points);
        ExtractPlaneBoundary(plane, method);
        std::vector<RyGePoint3d> rim = plane.boundaryPoints;
        for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves)
            rim.push_back(plane.frame->lift(curve->StartPoint()));
        for (RyGePoint3d& p : rim)
            p = {p.x / unit, p.y / unit, p.z / unit};
        return rim;
    };
    for (const BoundaryMethod method :
         {BoundaryMethod::Grid, BoundaryMethod::ConcaveHull, BoundaryMethod::ConvexHull})
    {
        const std::vector<RyGePoint3d> inMetres = rimIn(1.0, method);
        for (const double unit : {1000.0, 0.001}) {
            SCOPED_TRACE(testing::Message() << "method " << static_cast<int>(method) << ", unit " << unit);
            const std::vector<RyGePoint3d> rim = rimIn(unit, method);
            ASSERT_EQ(rim.size(), inMetres.size());
            for (std::size_t i = 0; i < rim.size(); ++i)
                EXPECT_LT(rim[i].distanceTo(inMetres[i]), 0.01 * spacing);
        }
    }
}

TEST(PlaneBoundary, CornersBetweenLinesAndAnArc)
{
    // The corners of the arc are blunter than the others.
    for (unsigned seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE(seed);
        PlaneInfo plane = PlaneOf(ScanOfPlate(PlateWithRoundEnd(), tilted, 0.02, seed));
        ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
        EXPECT_TRUE(plane.closed);
        int arcs = 0;
        double lengthOfLines = 0.0;
        for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves) {
            if (const auto* arc = dynamic_cast<const ArcPrimitive*>(curve.get())) {
                ++arcs;
                EXPECT_NEAR(arc->Radius(), 1.23, 0.05);
            } else {
                lengthOfLines += curve->Length();
            }
        }
        EXPECT_GE(arcs, 1);
        EXPECT_NEAR(lengthOfLines, 3.0 + 2.0 + 3.0, 0.2);
    }
}

TEST(PlaneBoundary, ArcsAroundADisc)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < 15000; ++i) {
        const double radius = std::sqrt(share(engine)), angle = 2.0 * std::numbers::pi * share(engine);
        points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0.002 * share(engine)});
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
            PlaneInfo plane = PlateOf(count);
            ASSERT_EQ(ExtractPlaneBoundary(plane, method), ErrorCode::Success);
            EXPECT_NEAR(AreaOfPolygon(tilted.project(plane.boundaryPoints)), 12.0, 0.3);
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
        plane = PlateOf(9);
    planes[0].boundaryPoints = {{1, 2, 3}};
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Failed);
    EXPECT_EQ(planes[0].boundaryPoints.size(), 1U);
    planes[1] = PlateOf(10);
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Success);
    EXPECT_GE(planes[1].boundaryPoints.size(), 3U);

    planes.clear();
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
