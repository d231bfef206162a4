/*
 * Checks the rims drawn around the points of a plane. Most tests sample a flat shape of known
 * size, lift it into space, fit a plane with PlaneOf and pass that to ExtractPlaneBoundary, then
 * compare area, corners or curves with the shape. The Grid method is judged mainly by its closed
 * ring of curves, the two hull methods by their boundary points. Curves are given in the plane's
 * own frame, so they must be lifted before they are compared with the shape.
 */
#include "norvane/Algorithm/plane/PlaneBoundary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>

#include "norvane/Algorithm/plane/PolygonRim.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Plates.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

// Leans against all three axes, so code that simply dropped one coordinate would distort the
// shapes. Projecting onto it brings lifted points back to the numbers of the plate.
const detail::PlaneFrame tilted({10, 20, 5}, RyGeVector3d{1, 2, 0.5}.normalized());

// The rim needs both the points and the plane fitted to them, so a test must not pass points
// without this step.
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
    // An area of 12 holds count points at a spacing of sqrt(12 / count). The factor 0.98 packs
    // them about 4 percent denser, so that the scan yields a few too many: for 10,000 points the
    // spacing is 0.0339, enough for about 10,400.
    const double spacing = 0.98 * std::sqrt(12.0 / static_cast<double>(count));
    std::vector<RyGePoint3d> points = ScanOfPlate(RectangularPlate(), tilted, spacing);
    // Cuts off the surplus to reach the exact count. Were the scan to yield too few, this would
    // add default points instead.
    points.resize(count);
    return PlaneOf(points);
}

// The plate with a hole must give the same area of 12 as the full one, so the rim follows the
// outer edge and leaves the hole out.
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
            // The index wraps around, so the last curve is also checked against the first.
            const PrimitiveCurve &curve = *plane.curves[i],
                                 &next = *plane.curves[(i + 1) % plane.curves.size()];
            EXPECT_EQ(curve.Identifier(), LinePrimitive::identifier);
            EXPECT_LT(curve.EndPoint().distanceTo(next.StartPoint()), 1e-9);
            // The frame of the plane has its own origin and axes, chosen by the fit. Going through
            // space into the tilted frame makes the corners comparable with the outline of the
            // plate.
            corners.push_back(tilted.project(plane.frame->lift(curve.StartPoint())));
        }
        EXPECT_NEAR(AreaOfPolygon(corners), 12.0, 0.02 * 12.0);
        // The area alone would not notice a rim of the right size in the wrong shape or place.
        EXPECT_LT(DistanceOfCorners(plate.outline, corners), 2.0 * spacing);
    }
}

TEST(PlaneBoundary, LinesAroundARegularGrid)
{
    // At 5,000,000 few digits are left for steps of 0.02, so sums of raw coordinates or their
    // squares would lose the shape.
    for (const double origin : {0.0, 5000000.0}) {
        SCOPED_TRACE(origin);
        std::vector<RyGePoint3d> points;
        // 201 by 151 points at steps of 0.02 span just 4 by 3, the size of the rectangle compared
        // with below.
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
            // The plane is level, so x and y serve as plate coordinates once the origin is taken
            // off.
            corners.push_back({corner.x - origin, corner.y - origin});
        }
        EXPECT_EQ(corners.size(), 4U);
        // Allows two steps of the grid.
        EXPECT_LT(DistanceOfCorners(RectangularPlate().outline, corners), 0.04);
    }
}

// With so few points a single stair of the grid method is large against a side, and could pass for
// a corner or an arc. The turns bring the rows into different positions against the axes.
TEST(PlaneBoundary, StraightSidesOfSmallGrids)
{
    for (const int side : {18, 25}) {
        for (int turn = 0; turn < 10; ++turn) {
            SCOPED_TRACE(testing::Message() << side << " points a side, turn " << turn);
            const detail::PlaneFrame frame = TurnedFrame(tilted, 0.15 * turn);
            std::vector<RyGePoint3d> points;
            // Column i % side and row i / side fill side - 4 rows. For 18 points a side that makes
            // 252 points over 3.4 by 2.6, so the shape is not square.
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

// In a strip only a few spacings wide the two long sides of the rim nearly touch, and could merge
// or break the ring.
TEST(PlaneBoundary, NarrowStripsHaveClosedRims)
{
    constexpr double length = 4.0, spacing = 0.04;
    for (const double width : {5.0 * spacing, 8.0 * spacing, 10.0 * spacing}) {
        for (unsigned seed = 1; seed <= 10; ++seed) {
            SCOPED_TRACE(testing::Message() << "width " << width << ", seed " << seed);
            const Plate strip = {"strip", {{0, 0}, {length, 0}, {length, width}, {0, width}}, {}};
            // The seed also serves as the turn, so each run varies both the points and the
            // direction of the strip.
            PlaneInfo plane = PlaneOf(ScanOfPlate(strip, TurnedFrame(tilted, seed), spacing, seed));
            ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
            EXPECT_TRUE(plane.closed);
            std::vector<RyGePoint2d> corners;
            for (std::size_t i = 0; i < plane.curves.size(); ++i) {
                const PrimitiveCurve& next = *plane.curves[(i + 1) % plane.curves.size()];
                EXPECT_LT(plane.curves[i]->EndPoint().distanceTo(next.StartPoint()), 1e-9);
                // These corners stay in the frame of the plane, since an area does not depend on
                // the frame. Starting with the second corner does not change it either.
                corners.push_back(next.StartPoint());
            }
            // The bound is wide because narrow shapes react strongly: for a width of 0.2, moving
            // both long sides inwards by half a spacing, 0.02, already takes 0.16 of 0.8.
            EXPECT_NEAR(AreaOfPolygon(corners), length * width, 0.25 * length * width);
        }
    }
}

// Any length fixed in the code, rather than derived from the points, would show here as a
// different rim in millimetres or kilometres.
TEST(PlaneBoundary, IsTheSameInEveryUnit)
{
    constexpr double spacing = 0.08;
    const std::vector<RyGePoint3d> points = ScanOfPlate(PlateWithNotch(), tilted, spacing);
    // The points of the rim, or the ends of its pieces, in the unit of the scan above.
    const auto rimIn = [&](double unit, BoundaryMethod method) {
        PlaneInfo plane;
        // Scaling one finished scan, instead of scanning anew, gives every unit the same points.
        for (const RyGePoint3d& p : points)
            plane.points.push_back({unit * p.x, unit * p.y, unit * p.z});
        FitPlaneInfo(plane, plane.points);
        ExtractPlaneBoundary(plane, method);
        std::vector<RyGePoint3d> rim = plane.boundaryPoints;
        // Methods that give no curves add nothing here, so their rims consist of the boundary
        // points alone.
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
            // Rims are compared point by point, so number, order and starting point must agree as
            // well as the shape.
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
            // The arc may come in several pieces, so each of them must have the radius, while
            // their number only has to be at least one.
            if (const auto* arc = dynamic_cast<const ArcPrimitive*>(curve.get())) {
                ++arcs;
                EXPECT_NEAR(arc->Radius(), 1.23, 0.05);
            } else {
                lengthOfLines += curve->Length();
            }
        }
        EXPECT_GE(arcs, 1);
        // The three straight sides measure 8 together. A corner placed too far into the arc would
        // lengthen a line, one placed too early would shorten it.
        EXPECT_NEAR(lengthOfLines, 3.0 + 2.0 + 3.0, 0.2);
    }
}

TEST(PlaneBoundary, ArcsAroundADisc)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < 15000; ++i) {
        // The root spreads the points evenly over the area: a share of 0.25 gives a radius of 0.5,
        // and the disc within it holds a quarter of the area. Without it they would crowd around
        // the centre and leave the rim thin.
        const double radius = std::sqrt(share(engine)), angle = 2.0 * std::numbers::pi * share(engine);
        points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0.002 * share(engine)});
    }
    PlaneInfo plane = PlaneOf(points);
    ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
    int arcs = 0;
    for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves) {
        const auto* arc = dynamic_cast<const ArcPrimitive*>(curve.get());
        // A short straight piece between arcs is allowed, and only the arcs are measured.
        if (arc == nullptr) continue;
        ++arcs;
        // The rim runs amid the outermost points, which lie inside the true circle, hence slightly
        // less than 1.
        EXPECT_NEAR(arc->Radius(), 0.99, 0.02);
    }
    EXPECT_GT(arcs, 0);
}

TEST(PlaneBoundary, Polygons)
{
    // From 10,000 points on only those near the rim count.
    for (const std::size_t count : {9999, 10000}) {
        for (const BoundaryMethod method : {BoundaryMethod::ConcaveHull, BoundaryMethod::ConvexHull}) {
            // The two counts lie on either side of that limit, and both ways must give the same
            // polygon within the tolerance.
            PlaneInfo plane = PlateOf(count);
            ASSERT_EQ(ExtractPlaneBoundary(plane, method), ErrorCode::Success);
            EXPECT_NEAR(AreaOfPolygon(tilted.project(plane.boundaryPoints)), 12.0, 0.3);
            EXPECT_TRUE(plane.curves.empty());
            // The points of the rim must lie in the fitted plane itself, not at the height of the
            // scanned points.
            for (const RyGePoint3d& p : plane.boundaryPoints)
                EXPECT_NEAR(plane.normal.dotProduct(p - plane.centre), 0.0, 1e-9);
        }
    }
}

/// What a scanner on a tripod sees of the faces of a hall of 30 x 20 with four crates.
std::vector<std::vector<RyGePoint3d>> FacesOfHall(const RyGePoint3d& station)
{
    // The crates hide parts of the floor and walls, which leaves gaps in the faces behind them.
    TripodScan scan(0.002);
    // Returns the label of the first of six faces in a row. As the hall is added before the
    // crates, their labels are larger.
    const int first = scan.addBox({0, 0, 0}, {30, 20, 5});
    for (const double x : {5.0, 20.0}) {
        for (const double y : {3.0, 14.0})
            scan.addBox({x, y, 0}, {x + 2.0, y + 1.0, 1.2});
    }
    scan.takeFrom(station, 0.015);
    std::vector<std::vector<RyGePoint3d>> faces(6);
    for (std::size_t i = 0; i < scan.points().size(); ++i) {
        const int face = scan.labels()[i] - first;
        // Drops the hits on crates, whose numbers start at 6 here.
        if (face >= 0 && face < 6) faces[face].push_back(scan.points()[i]);
    }
    return faces;
}

/// The share of the points of a convex plane that lie within the polygon. Each is taken a little nearer to
/// the centre, as rims run amid the outermost ones.
double ShareWithin(const std::vector<RyGePoint3d>& polygon, const PlaneInfo& plane)
{
    // Has its origin at the centre of the plane, which the shrinking below relies on.
    const detail::PlaneFrame frame(plane.centre, plane.normal);
    const std::vector<RyGePoint2d> corners = frame.project(polygon), points = frame.project(plane.points);
    const auto isWithin = [&](const RyGePoint2d& point) {
        // Moves the point 5 percent towards the centre: one 15 away is tested at 14.25.
        const RyGePoint2d p = {0.95 * point.x, 0.95 * point.y};
        // Counts the edges crossed by a ray towards greater x; an odd number means inside. For (1,
        // 1) in a rectangle of 4 by 3, the side at x = 4 is crossed and the one at x = 0 is not,
        // so the point is inside.
        bool isIn = false;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const RyGePoint2d &a = corners[i], &b = corners[(i + 1) % corners.size()];
            // An edge counts only if its ends lie on different sides of the ray's level, an end on
            // the level being taken as below. This skips level edges, so the division never has a
            // zero divisor, and counts a shared corner once.
            if ((a.y <= p.y) != (b.y <= p.y) && a.x + (p.y - a.y) / (b.y - a.y) * (b.x - a.x) > p.x)
                isIn = !isIn;
        }
        return isIn;
    };
    return static_cast<double>(std::ranges::count_if(points, isWithin)) / static_cast<double>(points.size());
}

TEST(PlaneBoundary, HoldsWhatWasScannedFromFarAway)
{
    struct Case {
        const char* what;
        double unit, origin;
        RyGePoint3d station;
    };
    const Case cases[] = {{"metres", 1, 0, {4, 9, 1.6}},
                          {"from the middle", 1, 0, {14, 11, 1.6}},
                          {"millimetres", 1000, 0, {25, 5, 1.6}},
                          {"map", 1, 5000000, {10, 16, 1.6}}};
    for (const Case& c : cases) {
        for (std::vector<RyGePoint3d>& face : FacesOfHall(c.station)) {
            // The hall is built and scanned in metres; unit and origin are applied to the finished
            // points. The height is scaled but not shifted, as on a map.
            for (RyGePoint3d& p : face)
                p = {c.unit * p.x + c.origin, c.unit * p.y + c.origin, c.unit * p.z};
            PlaneInfo plane = PlaneOf(face);
            SCOPED_TRACE(testing::Message() << c.what << ", " << face.size() << " points");
            ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
            EXPECT_TRUE(plane.closed);
            // A share is used rather than an area, because crates and grazing views leave the true
            // outline of the scanned points unknown.
            EXPECT_GT(ShareWithin(plane.frame->lift(detail::PolygonAlong(plane.curves)), plane), 0.8);
            // Runs on the same plane, so a second extraction must cope with the results of the
            // first.
            ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::ConcaveHull), ErrorCode::Success);
            EXPECT_GT(ShareWithin(plane.boundaryPoints, plane), 0.8);
        }
    }
}

TEST(PlaneBoundary, FollowsBaysOfFewSpacings)
{
    // Five teeth, 0.4 wide and as far apart, on a back of 4 x 0.5.
    constexpr double spacing = 0.035, area = 4.0 * 0.5 + 5 * 0.4 * 2.5;
    // The back's lower edge comes first. The teeth then follow from left to right, and the last
    // corner added, (4, 0.5), closes the outline to (4, 0).
    Plate comb = {"comb", {{4, 0}, {0, 0}}, {}};
    for (int tooth = 0; tooth < 5; ++tooth) {
        for (const RyGePoint2d& corner : {RyGePoint2d{0, 3}, {0.4, 3}, {0.4, 0.5}, {0.8, 0.5}})
            comb.outline.push_back({0.8 * tooth + corner.x, corner.y});
    }
    PlaneInfo plane = PlaneOf(ScanOfPlate(comb, tilted, spacing));
    ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
    EXPECT_TRUE(plane.closed);
    EXPECT_NEAR(detail::AreaWithin(detail::PolygonAlong(plane.curves)), area, 0.2 * area);
    ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::ConcaveHull), ErrorCode::Success);
    EXPECT_NEAR(AreaOfPolygon(tilted.project(plane.boundaryPoints)), area, 0.2 * area);
}

TEST(PlaneBoundary, GoesAroundTheLargestPiece)
{
    // The areas are 0.16, 9 and 4.5, and the gap before the rest is 0.5. The small patch comes
    // first, so taking whichever piece is met first would fail.
    const Plate pieces[] = {{"patch on the left", {{-1.4, 1}, {-1, 1}, {-1, 1.4}, {-1.4, 1.4}}, {}},
                            {"most of a floor", {{0, 0}, {3, 0}, {3, 3}, {0, 3}}, {}},
                            {"rest of it", {{3.5, 0}, {5, 0}, {5, 3}, {3.5, 3}}, {}}};
    constexpr double perimeter = 12.0;
    for (const double spacing : {0.05, 0.02}) {
        SCOPED_TRACE(spacing);
        std::vector<RyGePoint3d> points;
        for (const Plate& piece : pieces)
            std::ranges::copy(ScanOfPlate(piece, tilted, spacing), std::back_inserter(points));
        PlaneInfo plane = PlaneOf(points);
        ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::Grid), ErrorCode::Success);
        EXPECT_TRUE(plane.closed);
        std::vector<RyGePoint2d> corners;
        for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves)
            corners.push_back(curve->StartPoint());
        // Moving the whole rim by one spacing changes the area by about the perimeter times the
        // spacing, here 0.6 or 0.24.
        EXPECT_NEAR(AreaOfPolygon(corners), 9.0, perimeter * spacing);
        // Keeps x between -0.25 and 3.25 for the wider spacing, which shuts out both the patch,
        // ending at -1, and the rest, starting at 3.5.
        for (const RyGePoint3d& p : plane.boundaryPoints)
            EXPECT_NEAR(tilted.project(p).x, 1.5, 1.5 + 5.0 * spacing);
        ASSERT_EQ(ExtractPlaneBoundary(plane, BoundaryMethod::ConcaveHull), ErrorCode::Success);
        EXPECT_NEAR(AreaOfPolygon(tilted.project(plane.boundaryPoints)), 9.0, perimeter * spacing);
    }
}

TEST(PlaneBoundary, PolygonsAllButInOnePlaceHaveNoSides)
{
    // The second argument stays a tenth of the extent throughout, so it is the size of the
    // triangle itself that decides between no sides and three.
    for (const double extent : {0.0, 1e-17, 1e-40})
        EXPECT_TRUE(detail::SidesOfPolygon({{0, 0}, {extent, 0}, {0, extent}}, 0.1 * extent).empty())
            << extent;
    EXPECT_EQ(detail::SidesOfPolygon({{0, 0}, {1e-9, 0}, {0, 1e-9}}, 1e-10).size(), 3U);
}

TEST(PlaneBoundary, SmallPlanesHaveNone)
{
    std::vector<PlaneInfo> planes(3);
    DummyProgress& progress = DummyProgress::instance();
    // Nine points are one too few for a rim; ten are enough, as the call below shows.
    for (PlaneInfo& plane : planes)
        plane = PlateOf(9);
    // Stands for an earlier result, which a failed call must leave in place.
    planes[0].boundaryPoints = {{1, 2, 3}};
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Failed);
    EXPECT_EQ(planes[0].boundaryPoints.size(), 1U);
    planes[1] = PlateOf(10);
    // One plane with a rim is enough for success, though the other two still have none.
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Success);
    EXPECT_GE(planes[1].boundaryPoints.size(), 3U);

    planes.clear();
    EXPECT_EQ(ExtractPlaneBoundaries(planes, 0.1, 1, progress), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
