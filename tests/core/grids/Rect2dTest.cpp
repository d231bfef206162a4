/*
 * Checks a rectangle that grows around points, lies in a plane, trims lines and divides itself
 * into cells. The tests share the one that Rectangle() builds. An empty rectangle is a case of its
 * own: it contains no point, crosses no line and has no cells.
 */
#include "norvane/core/grids/Rect2d.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

/// From (1, 2) to (4.5, 4).
Rect2d Rectangle()
{
    Rect2d rectangle;
    // Neither point is the lowest or the highest corner, so both coordinates must be sorted out
    // separately.
    rectangle |= {1, 4};
    rectangle |= {4.5, 2};
    return rectangle;
}

TEST(Rect2d, GrowsAroundPoints)
{
    Rect2d rectangle;
    EXPECT_TRUE(rectangle.IsEmpty());
    EXPECT_FALSE(rectangle.Contain(RyGePoint2d{0, 0}));
    rectangle |= {3, 3};
    EXPECT_EQ(rectangle.Area(), 0.0);
    EXPECT_TRUE(rectangle.Contain(RyGePoint2d{3, 3}));

    rectangle = Rectangle();
    EXPECT_EQ(rectangle.Area(), 7.0);
    EXPECT_TRUE(rectangle.Contain(RyGePoint2d{4.5, 3}));
    EXPECT_FALSE(rectangle.Contain(RyGePoint2d{4.6, 3}));
    rectangle.Inflate(0.5);
    EXPECT_TRUE(rectangle.Contain(RyGePoint2d{4.6, 1.5}));
    rectangle.Empty();
    EXPECT_TRUE(rectangle.IsEmpty());
}

TEST(Rect2d, LiesInAPlane)
{
    // u runs up, v to the left.
    const RyGePlane wall({10, 0, 1}, {0, 0, 1}, {0, -1, 0});
    Rect2d rectangle = Rectangle();
    EXPECT_TRUE(rectangle.Contain(RyGePoint3d{2, 3, 99}));
    rectangle.SetPlane(wall);
    const Rect2d copy = rectangle;
    rectangle.SetPlane(RyGePlane());
    // Relative to the wall's origin this point is 2 up and 3 to the left, so it lies at (2, 3);
    // the distance from the wall does not count. The copy keeps its plane when the original gets
    // another.
    EXPECT_TRUE(copy.Contain(RyGePoint3d{99, -3, 3}));
    EXPECT_FALSE(copy.Contain(RyGePoint3d{2, 3, 99}));

    const RyGePoint3d corners[] = {{10, -2, 2}, {10, -2, 5.5}, {10, -4, 5.5}, {10, -4, 2}};
    // The corners start at the lowest u and v and go along u first. The plane is the one passed
    // in, not the rectangle's own.
    for (int i = 0; i < 4; ++i)
        EXPECT_TRUE(rectangle.Corner(wall, i).isEqualTo(corners[i])) << i;
    for (const int i : {-1, 4})
        EXPECT_EQ(rectangle.Corner(wall, i), RyGeOrigin3d);
}

TEST(Rect2d, TrimsLines)
{
    struct Case {
        const char* what;
        RyGePoint2d origin;
        RyGeVector2d direction;
        bool crosses;
        RyGePoint2d p1, p2;
    };
    // A line runs both ways from its origin: "level" starts left of the rectangle and points away
    // from it, yet crosses. Its direction does not decide which point is p1: "along a side" runs
    // to the right and gets its right end first.
    const Case cases[] = {
        {"level", {0, 3}, {-2, 0}, true, {4.5, 3}, {1, 3}},
        {"up a slope", {0, 1}, {1, 1}, true, {1, 2}, {3, 4}},
        {"between two corners", {1, 4}, {3.5, -2}, true, {4.5, 2}, {1, 4}},
        {"through one corner", {4.5, 4}, {-1, -2}, true, {3.5, 2}, {4.5, 4}},
        {"past a corner", {4.5, 2}, {1, 1}, true, {4.5, 2}, {4.5, 2}},
        {"along a side", {0, 4}, {1, 0}, true, {4.5, 4}, {1, 4}},
        {"beside", {0, 5}, {1, 0}, false, {}, {}},
        {"nowhere", {0, nan}, {1, 0}, false, {}, {}},
        {"without direction", {0, 0}, {0, 0}, false, {}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        RyGePoint2d p1, p2;
        EXPECT_EQ(Rectangle().Trim({c.origin, c.direction}, p1, p2), c.crosses);
        if (!c.crosses) continue;
        EXPECT_LT(p1.distanceTo(c.p1), 1e-12) << p1.x << ' ' << p1.y;
        EXPECT_LT(p2.distanceTo(c.p2), 1e-12) << p2.x << ' ' << p2.y;
    }
    RyGePoint2d p1, p2;
    EXPECT_FALSE(Rect2d().Trim({}, p1, p2));
}

TEST(Rect2d, Cells)
{
    Rect2d rectangle = Rectangle();
    rectangle.ToGrid(1.0);
    // Sizes that are not positive, or that would make too many cells to count, leave the cells of
    // size 1 in place.
    for (const double unusable : {0.0, -1.0, nan, 1e-300})
        rectangle.ToGrid(unusable);
    // The last cell may reach past the edge: a width of 3.5 takes 4 cells and a height of 2 takes
    // 3.
    EXPECT_EQ(rectangle.XGridCount(), 4);
    EXPECT_EQ(rectangle.YGridCount(), 3);
    EXPECT_EQ(rectangle.GridCenter(0, 0), (RyGePoint2d{1.5, 2.5}));
    EXPECT_EQ(rectangle.GridCenter(3, 1), (RyGePoint2d{4.5, 3.5}));

    Rect2d empty;
    empty.ToGrid(1.0);
    EXPECT_EQ(empty.XGridCount(), 0);
}

}  // namespace
