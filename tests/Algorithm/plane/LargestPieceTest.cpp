#include "norvane/Algorithm/plane/LargestPiece.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace Norvane::Ko::detail {
namespace {

double SignedArea(const std::vector<RyGePoint2d>& polygon)
{
    double area = 0.0;
    for (std::size_t i = 2; i < polygon.size(); ++i) {
        const RyGeVector2d a = polygon[i - 1] - polygon[0], b = polygon[i] - polygon[0];
        area += 0.5 * (a.x * b.y - a.y * b.x);
    }
    return area;
}

/// A square of side 10 with a bay, 4 wide and 8 deep, in which a small island lies. The points become up to
/// ten times as sparse from the left to the right.
std::vector<RyGePoint2d> UnevenBay(unsigned seed)
{
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<RyGePoint2d> points;
    while (points.size() < 20000) {
        const RyGePoint2d p = {10.0 * std::pow(share(random), 3.0), 10.0 * share(random)};
        const bool isInBay = p.x > 3.0 && p.x < 7.0 && p.y > 2.0;
        const bool isOnIsland = p.distanceTo({5.0, 6.0}) < 0.3;
        if (!isInBay || isOnIsland) points.push_back(p);
    }
    return points;
}

TEST(LargestPiece, OutlineFollowsBaysAmongPointsOfUnevenDensity)
{
    for (unsigned seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE(seed);
        const LargestPiece piece(UnevenBay(seed), 0.4);
        // Clockwise.
        EXPECT_NEAR(SignedArea(piece.outline()), -68.0, 2.0);
        EXPECT_TRUE(piece.isWithin(piece.outline(), 0.01));
    }
}

TEST(LargestPiece, TellsWhatAPolygonLoses)
{
    const LargestPiece piece(UnevenBay(1), 0.4);
    EXPECT_TRUE(piece.isWithin({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, 0.01));
    // Seven of ten points lie on the left of the bay, and most of the area on the right.
    EXPECT_FALSE(piece.isWithin({{0, 0}, {7, 0}, {7, 10}, {0, 10}}, 0.01));
    EXPECT_FALSE(piece.isWithin({{1, 0}, {10, 0}, {10, 10}, {1, 10}}, 0.01));
    // A strip along one side.
    EXPECT_FALSE(piece.isWithin({{0, 0}, {9.5, 0}, {9.5, 10}, {0, 10}}, 0.01));
    EXPECT_FALSE(piece.isWithin({}, 0.01));
    // A walk that didn't find back to its start.
    EXPECT_FALSE(
        piece.isWithin({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {10, 0}, {10, 10}, {0, 10}}, 0.01));
}

TEST(LargestPiece, PiecesWithoutArea)
{
    std::vector<RyGePoint2d> row;
    for (int i = 0; i < 100; ++i)
        row.push_back({0.1 * (i % 50), 0.0});
    EXPECT_NEAR(SignedArea(LargestPiece(row, 0.3).outline()), 0.0, 1e-12);
    EXPECT_EQ(LargestPiece(std::vector<RyGePoint2d>(20, {3, 4}), 0.3).outline(),
              (std::vector<RyGePoint2d>{{3, 4}}));
}

TEST(LargestPiece, RegularGridsInEveryPlace)
{
    // Many points touch the disc at once.
    for (const double origin : {0.0, 5000000.0}) {
        for (const double reach : {1.5, 2.0, 3.0, 4.5}) {
            SCOPED_TRACE(testing::Message() << "origin " << origin << ", reach " << reach);
            std::vector<RyGePoint2d> grid;
            for (int i = 0; i < 2500; ++i)
                grid.push_back({origin + 0.1 * (i % 50), origin + 0.1 * (i / 50)});
            EXPECT_NEAR(SignedArea(LargestPiece(grid, 0.1 * reach).outline()), -4.9 * 4.9, 0.01);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
