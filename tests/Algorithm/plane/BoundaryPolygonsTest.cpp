/*
 * Checks the outlines drawn around point sets: convex hulls of points on a plane in space, and
 * traced polygons that follow bays in 2D. Outlines are judged mainly by their signed area, which
 * tells the size and the sense of rotation at once. Hulls must run counterclockwise about the
 * given normal, while traces run clockwise and so have negative areas. Random input comes from
 * engines with a fixed seed, and some cases are repeated at map-like coordinates to expose
 * rounding.
 */
#include "norvane/Algorithm/plane/BoundaryPolygons.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/Algorithm/plane/BoundaryTrace.h"
#include "tests/support/Plates.h"

namespace Norvane::Ko::detail {
namespace {

/// Twice the area that a polygon encloses, along the direction about which it runs counterclockwise.
RyGeVector3d AreaVector(const std::vector<RyGePoint3d>& polygon)
{
    RyGeVector3d sum;
    // Sums a fan of triangles from the first corner. Triangles that turn the other way subtract,
    // so the sum also holds for polygons that aren't convex. Differences to polygon[0] keep large
    // coordinates out of the products, and fewer than three points leave the sum as it started.
    for (std::size_t i = 2; i < polygon.size(); ++i)
        sum += (polygon[i - 1] - polygon[0]).crossProduct(polygon[i] - polygon[0]);
    return sum;
}

double Area(const std::vector<RyGePoint2d>& polygon)
{
    std::vector<RyGePoint3d> level;
    for (const RyGePoint2d& p : polygon)
        level.push_back({p.x, p.y, 0.0});
    return AreaVector(level).z / 2.0;
}

TEST(BoundaryPolygons, ConvexHullHasOnlyTheCorners)
{
    struct Case {
        const char* what;
        RyGePoint3d centre;
        RyGeVector3d normal;
    };
    const Case cases[] = {
        {"level", {0, 0, 2}, {0, 0, 1}},
        {"downwards", {0, 0, 2}, {0, 0, -1}},
        {"tilted", {5, 6, 7}, RyGeVector3d{1, -2, 3}.normalized()},
        {"map", {500000, 4000000, 100}, RyGeVector3d{0.1, 1, 0.01}.normalized()},
    };
    std::mt19937 random(1);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const RyGeVector3d u = c.normal.perpendicularVector(), v = c.normal.crossProduct(u);
        // A lattice of 11 by 11 points, 0.1 apart, makes a square of side 1 in the plane, hence
        // twice the area is 2.0 below.
        const auto at = [&](int i, int j) { return c.centre + 0.1 * i * u + 0.1 * j * v; };
        std::vector<RyGePoint3d> points;
        for (int i = 0; i < 121; ++i)
            points.push_back(at(i / 11, i % 11));
        std::ranges::shuffle(points, random);
        const std::vector<RyGePoint3d> hull = ConvexHullBoundary(points, c.normal, c.centre);
        // The nine lattice points between the corners on each side lie on the hull's edges and
        // must not be returned, even when rounding moves them slightly outwards.
        ASSERT_EQ(hull.size(), 4U);
        EXPECT_NEAR(AreaVector(hull).dotProduct(c.normal), 2.0, 1e-7);
        for (const RyGePoint3d& corner : {at(0, 0), at(10, 0), at(10, 10), at(0, 10)}) {
            // Doubles near 4000000 are about 4.7e-10 apart, so the tolerance allows only a few
            // steps of rounding in the map case.
            EXPECT_TRUE(
                std::ranges::any_of(hull, [&](const RyGePoint3d& p) { return p.distanceTo(corner) < 2e-9; }));
        }
    }
}

TEST(BoundaryPolygons, ConvexHullOfFewPoints)
{
    const RyGePoint3d a{0, 0, 0}, b{1, 1, 0}, c{2, 2, 0};
    EXPECT_EQ(ConvexHullBoundary({}, {0, 0, 1}, a).size(), 0U);
    // Coinciding points collapse into one, and points on a line leave just its two ends.
    EXPECT_EQ(ConvexHullBoundary({b, b, b}, {0, 0, 1}, a).size(), 1U);
    EXPECT_EQ(ConvexHullBoundary({c, b, a, b}, {0, 0, 1}, a).size(), 2U);
}

/// Random points of a square of side 10 with a bay, 6 wide, that cuts in from above to half its height.
std::vector<RyGePoint2d> SquareWithBay(const RyGeVector2d& offset)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coordinate(0.0, 10.0);
    std::vector<RyGePoint2d> points;
    while (points.size() < 5000) {
        const double x = coordinate(engine), y = coordinate(engine);
        // Keeps what lies outside the bay, which leaves an area of 100 - 6 * 5 = 70.
        if (x < 2.0 || x > 8.0 || y < 5.0) points.push_back(RyGePoint2d{x, y} + offset);
    }
    return points;
}

TEST(BoundaryPolygons, TraceFollowsBays)
{
    for (const RyGeVector2d& offset : {RyGeVector2d{0, 0}, RyGeVector2d{500000, 4000000}}) {
        const std::vector<RyGePoint2d> points = SquareWithBay(offset);
        for (const std::size_t k : {15, 40}) {
            std::vector<RyGePoint2d> polygon;
            ASSERT_TRUE(TraceBoundaryPolygon(points, k, polygon));
            // Clockwise, and close to the outline. The convex hull has an area of 100.
            EXPECT_NEAR(Area(polygon), -70.0, 5.0);
            // The trace starts at the leftmost point; among equals, min_element gives the first in
            // input order.
            EXPECT_EQ(polygon.front(), *std::ranges::min_element(points, {}, &RyGePoint2d::x));
        }
    }
}

TEST(BoundaryPolygons, TraceOfAGridFollowsItsSides)
{
    std::vector<RyGePoint2d> grid, polygon;
    for (int i = 0; i < 400; ++i)
        grid.push_back({1.0 * (i % 20), 1.0 * (i / 20)});
    ASSERT_TRUE(TraceBoundaryPolygon(grid, 8, polygon));
    // All 20 points of the left side tie for leftmost and (0, 0) comes first in the input. Going
    // on to (0, 1) means walking up that side, which is clockwise. The sides are 19 long, so the
    // area is -19 * 19 = -361.
    EXPECT_EQ(polygon[1], (RyGePoint2d{0, 1}));
    EXPECT_NEAR(Area(polygon), -361.0, 1.0);

    // In another order the walk starts amid the left side.
    std::mt19937 random(1);
    for (const std::size_t k : {8, 40}) {
        std::ranges::shuffle(grid, random);
        ASSERT_TRUE(TraceBoundaryPolygon(grid, k, polygon));
        EXPECT_NEAR(Area(polygon), -361.0, 20.0);
    }
}

TEST(BoundaryPolygons, LongTracesDontCrossThemselves)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> width(0.0, 5.0);
    std::vector<RyGePoint2d> band, polygon;
    // The band is 500 long and 5 high at each x, thus 2500 in area, and winds through about four
    // waves.
    for (int i = 0; i < 50000; ++i)
        band.push_back({0.01 * i, 5.0 * std::sin(0.0005 * i) + width(engine)});
    ASSERT_TRUE(TraceBoundaryPolygon(band, 25, polygon));
    EXPECT_GT(polygon.size(), 1000U);
    EXPECT_NEAR(Area(polygon), -2500.0, 125.0);
    EXPECT_FALSE(CrossesItself(polygon));
}

TEST(BoundaryPolygons, TraceGivesUp)
{
    std::vector<RyGePoint2d> polygon;
    EXPECT_FALSE(TraceBoundaryPolygon({}, 5, polygon));
    EXPECT_FALSE(TraceBoundaryPolygon({{1, 2}}, 5, polygon));
    // Even a failed trace writes to the polygon: here it holds the single input point.
    EXPECT_EQ(polygon, (std::vector<RyGePoint2d>{{1, 2}}));
    EXPECT_FALSE(TraceBoundaryPolygon(SquareWithBay({0, 0}), 0, polygon));
    EXPECT_FALSE(TraceBoundaryPolygon(std::vector<RyGePoint2d>(100, {3, 3}), 5, polygon));
}

}  // namespace
}  // namespace Norvane::Ko::detail
