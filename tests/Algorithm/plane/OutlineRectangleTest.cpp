/*
 * Checks the rectangle laid around the points of an outline and turned to follow the longest
 * segment given. Expected corners are written in the axes u and v of that segment, so one set of
 * plain numbers serves every angle and origin. A second test covers input without a direction or
 * without points.
 */
#include "norvane/Algorithm/plane/OutlineRectangle.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Norvane::Ko::detail {
namespace {

TEST(OutlineRectangle, FollowsTheLongestSegment)
{
    struct Case {
        const char* what;
        RyGePoint2d origin;
        double angle;  // of the longest segment
        bool isReversed;
    };
    const Case cases[] = {
        {"along x", {0, 0}, 0.0, false},
        {"against x", {0, 0}, 0.0, true},
        {"turned", {3, -4}, 0.5, false},
        {"on a map", {5000000, 5000000}, 1.2, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const RyGeVector2d u = {std::cos(c.angle), std::sin(c.angle)}, v = {-u.y, u.x};
        const auto at = [&](double x, double y) { return c.origin + x * u + y * v; };
        const std::vector<RyGePoint2d> points = {at(0, 1), at(4, 2), at(1, 0), at(2, 3), at(2, 2)};
        // With a length of 3 it beats the other two, of about 1.41 and 2, and alone sets the
        // direction.
        const RyGeSegment2d longest =
            c.isReversed ? RyGeSegment2d(at(3, 0), at(0, 0)) : RyGeSegment2d(at(0, 0), at(3, 0));
        const std::vector<RyGeSegment2d> sides =
            OutlineToOrientedRectangle(points, {{at(0, 0), at(1, 1)}, longest, {at(0, 0), at(0, 2)}});

        ASSERT_EQ(sides.size(), 4U);
        const RyGePoint2d corners[] = {at(0, 0), at(0, 3), at(4, 3), at(4, 0)};
        // The walk starts at the lowest corner as seen along the segment. Reversing it turns that
        // view by half a turn, so the start moves two corners on, from (0, 0) to (4, 3).
        const std::size_t first = c.isReversed ? 2 : 0;
        for (std::size_t i = 0; i < 4; ++i) {
            EXPECT_LT(sides[i].startPoint().distanceTo(corners[(i + first) % 4]), 1e-8);
            EXPECT_LT(sides[i].endPoint().distanceTo(corners[(i + first + 1) % 4]), 1e-8);
        }
    }
}

TEST(OutlineRectangle, WithoutDirection)
{
    const std::vector<RyGePoint2d> points = {{1, 2}, {3, 5}};
    // Neither list gives a direction, so the sides follow x and y: the first runs from (1, 2) to
    // (1, 5).
    for (const std::vector<RyGeSegment2d>& segments :
         {std::vector<RyGeSegment2d>{}, {RyGeSegment2d({1, 1}, {1, 1})}})
    {
        const std::vector<RyGeSegment2d> sides = OutlineToOrientedRectangle(points, segments);
        ASSERT_EQ(sides.size(), 4U);
        EXPECT_EQ(sides[1].startPoint(), (RyGePoint2d{1, 5}));
    }
    EXPECT_TRUE(OutlineToOrientedRectangle({}, {{{0, 0}, {1, 1}}}).empty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
