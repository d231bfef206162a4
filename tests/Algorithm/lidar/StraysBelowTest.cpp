/*
 * Plants points below made-up land and expects FindStraysBelow to report them and little or
 * nothing else. AddStraysBelow() appends the strays, so their numbers start at the old size of the
 * cloud, and StraysOf() reduces the findings to such numbers. Further tests use land with real
 * hollows or too few points, where a low point alone must not count.
 */
#include "norvane/Algorithm/lidar/StraysBelow.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <random>

#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Landscape.h"

namespace Norvane::Ko::detail {
namespace {

using Heights = std::function<double(double x, double y)>;

std::vector<std::uint32_t> StraysOf(const std::vector<RyGePoint3d>& points)
{
    std::vector<std::uint32_t> strays;
    for (const StrayBelow& stray : FindStraysBelow(points, DummyProgress::instance()))
        strays.push_back(stray.point);
    return strays;
}

TEST(StraysBelow, AreFoundUnderLevelAndHillyLand)
{
    constexpr std::size_t groundCount = 30000;
    const Heights lands[] = {
        [](double, double) { return 0.0; },
        [](double x, double y) { return 3.0 * std::sin(x / 20.0) + 2.0 * std::cos(y / 15.0); },
        [](double x, double y) { return 0.3 * x - 0.2 * y; },
    };
    for (const Heights& land : lands) {
        SCOPED_TRACE(&land - lands);
        LandscapeScan scan = ScanLandscape(groundCount, land);
        AddStraysBelow(scan, land);
        std::vector<std::uint32_t> expected(scan.points.size() - groundCount);
        std::iota(expected.begin(), expected.end(), groundCount);
        // The findings are compared unsorted, so they have to come in ascending order of point
        // number.
        EXPECT_EQ(StraysOf(ToRyGePoint3dVector(scan.points)), expected);
    }
}

TEST(StraysBelow, ArePointsInTheAirWhateverTheirOrderAndPlace)
{
    const Heights land = [](double x, double y) { return 3.0 * std::sin(x / 20.0) + 0.1 * y; };
    LandscapeScan scan = ScanLandscape(10000, land);
    AddStraysBelow(scan, land);
    std::vector<std::size_t> order(scan.points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::shuffle(order, std::mt19937(3));
    std::vector<RyGePoint3d> moved;
    for (const std::size_t i : order)
        moved.push_back(ToRyGePoint3d(scan.points[i]) + RyGeVector3d{5e6, 5e6, 300.0});
    std::vector<std::uint32_t> strays = StraysOf(moved);
    // Position k of the moved cloud holds point order[k], so a finding is led back through
    // `order`: with {2, 0, 1}, a stray at 0 is point 2. This breaks the ascending order, hence the
    // sort.
    for (std::uint32_t& i : strays)
        i = static_cast<std::uint32_t>(order[i]);
    std::ranges::sort(strays);
    EXPECT_EQ(strays, StraysOf(ToRyGePoint3dVector(scan.points)));
}

/// Points on 80 x 80 m, `perSquareMetre` of them.
std::vector<RyGePoint3d> Scan(const Heights& heights, double perSquareMetre)
{
    constexpr double side = 80.0;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0.0, side);
    std::vector<RyGePoint3d> points(static_cast<std::size_t>(side * side * perSquareMetre));
    for (RyGePoint3d& p : points) {
        p = {place(random), place(random), 0.0};
        p.z = heights(p.x, p.y);
    }
    return points;
}

TEST(StraysBelow, AreNoHolesInTheGround)
{
    const auto fromMiddle = [](double x, double y) { return std::hypot(x - 40.0, y - 40.0); };
    struct Case {
        const char* what;
        Heights heights;
    };
    // The pit is a cone, 10 deep in the middle and level from 10 / 1.5 = 6.7 m outwards. The
    // quarry rises by 12 at distances of 12 and 24; the cap of 30 gives floor(2.5) = 2, so there
    // is no third step. The embankment starts at x = 2 and reaches its 8 m at x = 7.3, which
    // leaves only a narrow low strip at the border.
    const Case cases[] = {
        {"a basement of 6 x 6 m",
         [](double x, double y) { return std::max(std::abs(x - 40), std::abs(y - 40)) < 3 ? -10 : 0; }},
        {"a pit", [=](double x, double y) { return std::min(1.5 * fromMiddle(x, y) - 10, 0.0); }},
        {"a quarry",
         [=](double x, double y) { return 12 * std::floor(std::min(fromMiddle(x, y), 30.0) / 12); }},
        {"the foot of an embankment at the border",
         [](double x, double) { return std::clamp(1.5 * (x - 2), 0.0, 8.0); }},
        {"a brook between walls", [](double x, double y) { return std::abs(x + 0.3 * y - 40) < 2 ? -5 : 0; }},
        {"ground under dense trees",
         [random = std::mt19937(2)](double x, double) mutable {
             // About 15 points in a hundred reach the ground, the others hang 10 to 15 m above it.
             // The generator lives in the lambda and runs on from one density to the next, hence
             // `mutable`.
             std::uniform_real_distribution<double> fraction(0.0, 1.0);
             return 0.2 * x + (fraction(random) < 0.15 ? 0.0 : 10.0 + 5.0 * fraction(random));
         }},
    };
    for (const Case& c : cases) {
        for (const double perSquareMetre : {2.0, 10.0}) {
            SCOPED_TRACE(testing::Message() << c.what << ", " << perSquareMetre);
            EXPECT_EQ(StraysOf(Scan(c.heights, perSquareMetre)), std::vector<std::uint32_t>());
        }
    }
}

TEST(StraysBelow, AreToldFromTheFewEchoesOfTheGroundOfWoods)
{
    for (const DenseWood& wood : {DenseWood{1.0, 0.02, 21.0}, {3.0, 0.01, 5.0}, {2.0, 0.1, 15.0}}) {
        SCOPED_TRACE(wood.groundShare);
        LandscapeScan scan = ScanDenseWood(wood, 3);
        const std::size_t count = scan.points.size();
        AddStraysBelow(scan, [&](double x, double y) { return wood.heightAt(x, y); });
        std::size_t found = 0, ground = 0;
        for (const std::uint32_t i : StraysOf(ToRyGePoint3dVector(scan.points))) {
            // Numbers from `count` on are planted strays. Points of the wood that are not ground
            // count neither way when reported; of the true ground, at most two may be mistaken.
            found += i >= count;
            ground += scan.classes[i] == groundClass;
        }
        EXPECT_GE(found, 0.95 * static_cast<double>(scan.points.size() - count));
        EXPECT_LE(ground, 2U);
    }
}

TEST(StraysBelow, OfOddScans)
{
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    EXPECT_TRUE(StraysOf({}).empty());
    EXPECT_TRUE(StraysOf({{1, 2, 3}}).empty());
    // A point 10 m straight below another is no stray when so few others lie around it.
    EXPECT_TRUE(StraysOf({{0, 0, 0}, {0, 0, -10}, {1e9, -1e9, 1e9}, {none, 0, 0}}).empty());
    // 1e20 is beyond the range of a 64-bit integer, so places this far out test any step that
    // turns them into whole numbers.
    EXPECT_TRUE(StraysOf({{0, 0, 0}, {1e20, 1e20, -10}, {1e20, 2e20, 0}, {-1e300, 1e300, 0}}).empty());

    // Ten metres apart, and one point far away.
    std::vector<RyGePoint3d> sparse = Scan([](double, double) { return 0.0; }, 1.0);
    for (RyGePoint3d& p : sparse)
        p = {10.0 * p.x, 10.0 * p.y, p.z};
    sparse.push_back({1e9, 1e9, -1e9});
    sparse.push_back({400, 400, -15});
    // Scan() gives 6400 points, stretched to 800 x 800 m. The last of the 6402 is the only stray;
    // the one at -1e9 has no ground around it to lie below.
    EXPECT_EQ(StraysOf(sparse), std::vector{static_cast<std::uint32_t>(sparse.size() - 1)});
}

}  // namespace
}  // namespace Norvane::Ko::detail
