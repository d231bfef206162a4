#include "norvane/Algorithm/plane/BoundaryCurves.h"

#include <gtest/gtest.h>

namespace Norvane::Ko::detail {
namespace {

CurveList Lines(const std::vector<std::pair<RyGePoint2d, RyGePoint2d>>& ends)
{
    CurveList lines;
    for (const auto& [a, b] : ends)
        lines.push_back(std::make_unique<LinePrimitive>(a, b));
    return lines;
}

std::vector<RyGePoint2d> Starts(const CurveList& curves)
{
    std::vector<RyGePoint2d> starts;
    for (const auto& curve : curves)
        starts.push_back(curve->StartPoint());
    return starts;
}

TEST(BoundaryCurves, LinksChainsByDistance)
{
    // Three sides of a square of side 10, the second one against the way round, and a piece far away.
    CurveList curves = Lines({{{0, 0}, {10, 0}}, {{9, 10}, {0, 10}}, {{10, 9}, {10, 1}}, {{50, 0}, {60, 0}}});
    ASSERT_TRUE(LinkBoundaryCurves(curves, {{0, 1}, {2, 3}, {}, {4, 5}, {6, 7}}));
    // From the connector that closes the way along the sides and the connectors between them.
    const std::vector<RyGePoint2d> way = {{0, 10}, {0, 0}, {10, 0}, {10, 1}, {10, 9}, {9, 10}};
    EXPECT_EQ(Starts(curves), way);
    for (std::size_t i = 0; i < way.size(); ++i)
        EXPECT_EQ(curves[i]->EndPoint(), way[(i + 1) % way.size()]);
}

TEST(BoundaryCurves, KeepsTheLongestLoop)
{
    // A triangle whose chain begins where the first piece is left, and a piece that lies beside it.
    const std::vector<std::pair<RyGePoint2d, RyGePoint2d>> ends = {
        {{0, 0}, {4, 0}}, {{0, 3}, {4, 0}}, {{0, 3}, {0, 0}}, {{5, 0}, {5, 2}}};
    const std::vector<CurveEnd> loop = {1, 3, 2, 4, 5, 0}, beside = {6, 7};
    const std::vector<std::vector<CurveEnd>> cases[] = {{loop}, {loop, beside}, {beside, loop}};
    for (const std::vector<std::vector<CurveEnd>>& chains : cases) {
        CurveList curves = Lines(ends);
        ASSERT_TRUE(LinkBoundaryCurves(curves, chains));
        EXPECT_EQ(Starts(curves), (std::vector<RyGePoint2d>{{0, 0}, {4, 0}, {0, 3}}));
    }

    // The triangle is an island beside a larger outline.
    CurveList curves = Lines({ends[0], ends[1], ends[2], {{5, 0}, {50, 20}}, {{50, 21}, {5, 1}}});
    ASSERT_TRUE(LinkBoundaryCurves(curves, {loop, {6, 7}, {8, 9}}));
    EXPECT_EQ(Starts(curves), (std::vector<RyGePoint2d>{{5, 1}, {5, 0}, {50, 20}, {50, 21}}));
}

TEST(BoundaryCurves, RefusesChainsThatDontHoldWholePieces)
{
    const std::vector<std::vector<CurveEnd>> cases[] = {
        {},                    // nothing to link
        {{}},                  //
        {{0, 1, 2, 3}, {1}},   // an end in two chains
        {{0, 1, 2, 3}, {5}},   // a piece with one end only
        {{2, 3, 4, 5, 1}},     // a loop that comes back to the wrong end of its first piece
        {{0, 2, 3, 1, 4, 5}},  // a piece that is left before another one is
    };
    for (const std::vector<std::vector<CurveEnd>>& chains : cases) {
        SCOPED_TRACE(testing::PrintToString(chains));
        CurveList curves = Lines({{{0, 0}, {4, 0}}, {{4, 0}, {4, 3}}, {{4, 3}, {0, 0}}});
        EXPECT_FALSE(LinkBoundaryCurves(curves, chains));
        EXPECT_EQ(Starts(curves), (std::vector<RyGePoint2d>{{0, 0}, {4, 0}, {4, 3}}));
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
