#include "norvane/core/fitting/CircleFit2d.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

namespace Norvane::Ko::detail {
namespace {

TEST(CircleFit2d, KnownCircles)
{
    struct Case {
        const char* what;
        std::vector<RyGePoint2d> points;
        RyGePoint2d centre;
        double radius;
    };
    const Case cases[] = {
        {"exactly on the circle, symmetric", {{1, 0}, {0, 1}, {-1, 0}, {0, -1}}, {0, 0}, 1},
        {"half a circle", {{5, 0}, {0, 5}, {-5, 0}}, {0, 0}, 5},
        {"nearly a line", {{-1, 0}, {0, 0.001}, {1, 0}}, {0, -499.9995}, 500.0005},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        RyGePoint2d centre;
        double radius = 0.0;
        ASSERT_TRUE(FitCircle2d(c.points, centre, radius));
        EXPECT_LE(centre.distanceTo(c.centre), 1e-7 * c.radius);
        EXPECT_NEAR(radius, c.radius, 1e-7 * c.radius);
    }
}

TEST(CircleFit2d, EveryNoiseFreeArcIsFound)
{
    std::mt19937 random(11);
    std::uniform_real_distribution<double> unit(0.0, 1.0);
    for (int i = 0; i < 2000; ++i) {
        const RyGePoint2d centre = {100.0 * unit(random), 100.0 * unit(random)};
        const double radius = std::pow(10.0, 4.0 * unit(random) - 2.0);
        const double sweep = (0.1 + 0.9 * unit(random)) * 2.0 * std::numbers::pi;
        const int count = 5 + static_cast<int>(50 * unit(random));
        std::vector<RyGePoint2d> points;
        for (int k = 0; k < count; ++k) {
            const double a = sweep * k / count;
            points.push_back(centre + radius * RyGeVector2d{std::cos(a), std::sin(a)});
        }
        RyGePoint2d fittedCentre;
        double fittedRadius = 0.0;
        ASSERT_TRUE(FitCircle2d(points, fittedCentre, fittedRadius)) << i;
        ASSERT_NEAR(fittedRadius, radius, 1e-6 * radius + 1e-9) << i;
        ASSERT_LE(fittedCentre.distanceTo(centre), 1e-6 * radius + 1e-9) << i;
    }
}

TEST(CircleFit2d, NoCircle)
{
    const std::vector<RyGePoint2d> sets[] = {
        {},
        {{0, 0}, {1, 1}},
        {{-1, 0}, {0, 0}, {1, 0}},
        {{3, 3}, {3, 3}, {3, 3}},
        {{0, 0}, {1, 0}, {NAN, 1}},
        {{0.1, 0.3}, {0.2, 0.6}, {0.3, 0.9}, {0.7, 2.1}},
    };
    for (const std::vector<RyGePoint2d>& points : sets) {
        RyGePoint2d centre = {7, 7};
        double radius = 7;
        EXPECT_FALSE(FitCircle2d(points, centre, radius));
        EXPECT_EQ(centre, (RyGePoint2d{7, 7}));
        EXPECT_EQ(radius, 7);
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
