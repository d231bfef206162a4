#include "norvane/Algorithm/profile/PolylineSimplifier.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

std::vector<RyGePoint2d> Simplify(const std::vector<RyGePoint2d>& points, double largestDistance)
{
    hull::PolylineSimplifier simplifier;
    simplifier.points = points;
    simplifier.tolerance = largestDistance * largestDistance;
    EXPECT_TRUE(simplifier.DP());
    std::vector<RyGePoint2d> kept;
    for (const RyGePoint2d* key : simplifier.keys)
        kept.push_back(*key);
    return kept;
}

TEST(PolylineSimplifier, KeepsWhatBends)
{
    using Points = std::vector<RyGePoint2d>;
    EXPECT_EQ(Simplify({{0, 0}, {1, 1}, {2, 0}}, 0.1), (Points{{0, 0}, {1, 1}, {2, 0}}));
    EXPECT_EQ(Simplify({{0, 0}, {1, 1}, {2, 0}}, 1.0), (Points{{0, 0}, {2, 0}}));
    EXPECT_EQ(Simplify({{0, 0}, {1, 0}, {2, 0}, {5, 0}}, 0.0), (Points{{0, 0}, {5, 0}}));
    EXPECT_EQ(Simplify({{0, 0}, {3, 4}}, 0.0), (Points{{0, 0}, {3, 4}}));
}

TEST(PolylineSimplifier, DroppedPointsLieNearTheResult)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<double> step(-1.0, 1.0);
    std::vector<RyGePoint2d> points = {{0, 0}};
    for (int i = 1; i < 2000; ++i)
        points.push_back({static_cast<double>(i), points.back().y + step(random)});
    const std::vector<RyGePoint2d> kept = Simplify(points, 2.0);
    EXPECT_LT(kept.size(), points.size() / 4);
    std::size_t k = 0;
    for (const RyGePoint2d& p : points) {
        if (p.x > kept[k + 1].x) ++k;
        const RyGeVector2d chord = kept[k + 1] - kept[k], d = p - kept[k];
        ASSERT_LE(std::abs(chord.x * d.y - chord.y * d.x) / chord.length(), 2.0 + 1e-9);
    }
}

TEST(PolylineSimplifier, NothingToSimplify)
{
    hull::PolylineSimplifier simplifier;
    EXPECT_FALSE(simplifier.DP());
    simplifier.points = {{1, 1}, {2, 2}, {1, 1}};
    EXPECT_THROW(simplifier.DP(), const wchar_t*);
    EXPECT_TRUE(simplifier.keys.empty());
}

}  // namespace
