/*
 * Checks that a wall scanned from both sides becomes one line along a face, by sampling two
 * parallel faces, extracting lines and merging them, for several thicknesses and for directions
 * all around the half circle.
 */
#include "norvane/Algorithm/building/WallLines.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "norvane/Algorithm/building/WallLineJoining.h"

namespace Norvane::Ko::detail {
namespace {

TEST(WallLines, FollowTheFacesOfAWallNotTheWayBetweenThem)
{
    constexpr double spacing = 0.02, length = 6.0;
    for (const double thickness : {0.1, 0.15, 0.2, 0.25}) {
        for (int degrees = 0; degrees < 180; degrees += 4) {
            SCOPED_TRACE(testing::Message() << thickness << " thick, turned by " << degrees);
            const double angle = degrees * std::numbers::pi / 180.0;
            const RyGeVector2d along = {std::cos(angle), std::sin(angle)}, across = {-along.y, along.x};
            std::vector<RyGePoint2d> points;
            // The second face starts and ends one thickness further in, so at 0.2 it is 5.6 long
            // beside the outer 6.
            for (const double off : {0.0, thickness}) {
                // The inner face is shorter.
                for (double place = off; place < length - off; place += 1.65 * spacing)
                    points.push_back(RyGePoint2d() + place * along + off * across);
            }
            WallLines lines;
            const WallLineOption option = {
                .spacing = spacing, .minPoints = 20, .minLength = 20.0 * spacing, .gap = 15.0 * spacing};
            ASSERT_EQ(ExtractWallLines(points, option, lines, DummyProgress::instance()), ErrorCode::Success);
            // Extraction may give a line for each face, and only after merging is a single one
            // expected.
            MergeCollinearWallLines(lines.walls, 20.0 * spacing, 5.0);
            ASSERT_EQ(lines.walls.size(), 1U);
            const RyGeVector2d way = lines.walls[0].endPoint() - lines.walls[0].startPoint();
            // The line may run either way, so its length along the wall is taken without the sign.
            EXPECT_NEAR(std::abs(way.dotProduct(along)), length, 0.2);
            // A line slanting from one face to the other would be off by at least the smallest
            // thickness of 0.1.
            EXPECT_NEAR(way.dotProduct(across), 0.0, 0.03);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
