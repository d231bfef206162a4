/*
 * Checks the foot of a point on a line and the closest points of two lines, including parallel
 * ones, where the closest pair is not unique.
 */
#include "norvane/core/numeric/LinesInSpace.h"

#include <gtest/gtest.h>

namespace Norvane::Ko::detail {
namespace {

TEST(LinesInSpace, ProjectPointOnLine)
{
    RyGePoint3d foot;
    // The point is (3, 4) away from the z axis, hence the distance 5, and the foot keeps its z of
    // 7.
    EXPECT_DOUBLE_EQ(ProjectPointOnLine({3, 4, 7}, {0, 0, 1}, {0, 0, 1}, foot), 5.0);
    EXPECT_EQ(foot, (RyGePoint3d{0, 0, 7}));
}

TEST(LinesInSpace, ClosestPointsOfTwoLines)
{
    struct Case {
        const char* what;
        RyGePoint3d p1;
        RyGeVector3d d1;
        RyGePoint3d p2;
        RyGeVector3d d2;
        RyGePoint3d c1, c2;
    };
    // For parallel lines the first point given stays, (1, 0, 0), and the second is its foot on the
    // other line, (1, 2, 0), whichever way that line runs.
    const Case cases[] = {
        {"crossing", {0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {0, 0, 0}, {0, 0, 1}},
        {"any length", {-4, 0, 0}, {2, 0, 0}, {5, 6, 3}, {0, 3, 0}, {5, 0, 0}, {5, 0, 3}},
        {"parallel", {1, 0, 0}, {1, 0, 0}, {5, 2, 0}, {1, 0, 0}, {1, 0, 0}, {1, 2, 0}},
        {"antiparallel", {1, 0, 0}, {1, 0, 0}, {5, 2, 0}, {-1, 0, 0}, {1, 0, 0}, {1, 2, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        RyGePoint3d c1, c2;
        EXPECT_DOUBLE_EQ(ClosestPointsOfTwoLines(c.p1, c.d1, c.p2, c.d2, c1, c2), c.c1.distanceTo(c.c2));
        EXPECT_TRUE(c1.isEqualTo(c.c1));
        EXPECT_TRUE(c2.isEqualTo(c.c2));
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
