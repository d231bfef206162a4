#include "norvane/core/grids/BoxWithoutStrays.h"

#include <gtest/gtest.h>

#include <limits>

#include "norvane/core/data/PCDataDefault.h"

namespace Norvane::Ko::detail {
namespace {

TEST(BoxWithoutStrays, LeavesOutOnlyFewPointsFarAway)
{
    constexpr double nan = std::numeric_limits<double>::quiet_NaN(),
                     infinity = std::numeric_limits<double>::infinity();
    struct Case {
        const char* what;
        int size;  // of a square of points at a distance of 1
        std::vector<Point3d> others;
        double highestX;
    };
    const Case cases[] = {
        {"no others", 50, {}, 49},
        {"stray points", 50, {{1e9, 0, 0}, {0, -1000, 0}}, 49},
        {"rays that hit nothing", 50, std::vector<Point3d>(2500, {1e6, 1e6, 0}), 49},
        {"an annexe", 50, {{150, 0, 0}}, 150},
        {"too few points to tell", 10, {{1e9, 0, 0}}, 1e9},
        {"no numbers", 50, {{nan, 0, 0}, {infinity, 0, 0}}, 49},
        {"in one place", 1, {{0, 0, 0}, {0, 0, 0}}, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<Point3d> points = c.others;
        for (int i = 0; i < c.size * c.size; ++i)
            points.push_back({1.0 * (i % c.size), 1.0 * (i / c.size), 0.0});
        PCDataDefault data(points);
        const BBox box = BoxWithoutStrays(data);
        EXPECT_EQ(box.minimum, (RyGePoint3d{0, 0, 0}));
        EXPECT_EQ(box.maximum.x, c.highestX);
    }
    PCDataDefault nothing(std::vector<Point3d>{});
    EXPECT_TRUE(BoxWithoutStrays(nothing).isEmpty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
