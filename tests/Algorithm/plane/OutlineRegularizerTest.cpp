/*
 * Checks how loose straight pieces, in any order, become one closed chain of sides in which each
 * ends where the next starts. The outline is passed in and replaced in place, so the tests build
 * it afresh for each call and then look at the same variable. Fixed cases pin down the exact
 * corners, a full turn shows that no direction is special, and the last test covers errors and
 * cancelling.
 */
#include "norvane/Algorithm/plane/OutlineRegularizer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <utility>

#include "norvane/core/progress/Progress.h"
#include "tests/support/ProgressRecorder.h"

namespace Norvane::Ko::detail {
namespace {

using Ends = std::pair<RyGePoint2d, RyGePoint2d>;

constexpr double spacing = 0.05, angleTolerance = 5.0;

std::vector<RyGeSegment2d> SegmentsBetween(const std::vector<Ends>& ends)
{
    std::vector<RyGeSegment2d> segments;
    for (const auto& [start, end] : ends)
        segments.emplace_back(start, end);
    return segments;
}

TEST(OutlineRegularizer, JoinsPieces)
{
    struct Case {
        const char* what;
        std::vector<Ends> pieces, chain;
    };
    // Pieces that lie square to each other are extended or cut back to a shared corner. In the
    // step, the ends at x = 6 and 6.1 get a bridge at x = 6, and the long base is cut from x = -4
    // to 0, below the end of the top. In the last case the slope through (6.1, 0.1) meets the base
    // at (6, 0), but would meet the upper one only at (17.5, 11.5), so (9, 3) and (5, 4) are
    // bridged instead.
    const Case cases[] = {
        {"single piece", {{{0, 0}, {1, 0}}}, {{{0, 0}, {1, 0}}}},
        {"the shorter one of two that cross goes", {{{1, -1}, {1, 1}}, {{0, 0}, {5, 0}}}, {{{0, 0}, {5, 0}}}},
        {"of two equal ones the later", {{{0, 0}, {2, 0}}, {{1, -1}, {1, 1}}}, {{{0, 0}, {2, 0}}}},
        {"two pieces of one line",
         {{{0, 0}, {4, 0}}, {{5, 0}, {7, 0}}},
         {{{7, 0}, {4, 0}}, {{4, 0}, {7, 0}}}},
        {"rectangle without corners, walked from its longest side",
         {{{0, 0.1}, {0, 2.9}}, {{0.1, 0}, {3.95, 0}}, {{3.8, 3}, {0.1, 3}}, {{4, 2.9}, {4, 0.1}}},
         {{{0, 0}, {4, 0}}, {{4, 0}, {4, 3}}, {{4, 3}, {0, 3}}, {{0, 3}, {0, 0}}}},
        {"a step is bridged at a right angle",
         {{{-4, 0}, {6, 0}}, {{6.1, 0.5}, {9, 0.5}}, {{9, 4}, {0, 4}}},
         {{{0, 0}, {6, 0}},
          {{6, 0}, {6, 0.5}},
          {{6, 0.5}, {9, 0.5}},
          {{9, 0.5}, {9, 4}},
          {{9, 4}, {0, 4}},
          {{0, 4}, {0, 0}}}},
        {"slopes meet in a corner or, where it lies far away, over a bridge",
         {{{0, 0}, {6, 0}}, {{6.1, 0.1}, {9, 3}}, {{5, 4}, {0, 1}}},
         {{{0, 0}, {6, 0}}, {{6, 0}, {9, 3}}, {{9, 3}, {5, 4}}, {{5, 4}, {0, 1}}, {{0, 1}, {0, 0}}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<RyGeSegment2d> outline = SegmentsBetween(c.pieces);
        ASSERT_EQ(RegularizeOutline(outline, spacing, angleTolerance, DummyProgress::instance()),
                  ErrorCode::Success);
        // Must hold before the loop, which indexes the expected chain by the position in the
        // outline.
        ASSERT_EQ(outline.size(), c.chain.size());
        // Comparing by index also fixes where the chain starts and which way it runs.
        for (std::size_t i = 0; i < outline.size(); ++i) {
            EXPECT_LT(outline[i].startPoint().distanceTo(c.chain[i].first), 1e-9) << i;
            EXPECT_LT(outline[i].endPoint().distanceTo(c.chain[i].second), 1e-9) << i;
        }
    }
}

TEST(OutlineRegularizer, WorksInAllDirections)
{
    for (int degree = 0; degree < 360; ++degree) {
        SCOPED_TRACE(degree);
        const double angle = degree * std::numbers::pi / 180.0;
        const auto at = [&](double x, double y) {
            return RyGePoint2d{x * std::cos(angle) - y * std::sin(angle),
                               x * std::sin(angle) + y * std::cos(angle)};
        };
        // The upper side consists of two halves.
        std::vector<RyGeSegment2d> outline = SegmentsBetween({{at(0.05, 0), at(3.95, 0)},
                                                              {at(4, 0.05), at(4, 2.95)},
                                                              {at(0.05, 3), at(1.975, 3)},
                                                              {at(2.025, 3), at(3.95, 3)},
                                                              {at(0, 2.95), at(0, 0.05)}});
        ASSERT_EQ(RegularizeOutline(outline, spacing, angleTolerance, DummyProgress::instance()),
                  ErrorCode::Success);
        // The halves stay two sides, though they lie on one line; four would mean they had been
        // fused.
        ASSERT_EQ(outline.size(), 5U);
        for (std::size_t i = 0; i < outline.size(); ++i)
            EXPECT_LT(outline[i].endPoint().distanceTo(outline[(i + 1) % 5].startPoint()), 1e-9);
    }
}

TEST(OutlineRegularizer, LeavesTheOutlineWhenItFails)
{
    std::vector<RyGeSegment2d> none;
    EXPECT_EQ(RegularizeOutline(none, spacing, angleTolerance, DummyProgress::instance()),
              ErrorCode::InvalidInput);

    // Wherever the call is cancelled, the caller must get back the three pieces as they were, not
    // a chain half built.
    for (const double cancelAt : {0.0, 0.1, 0.5}) {
        std::vector<RyGeSegment2d> outline =
            SegmentsBetween({{{0, 0}, {1, 0}}, {{0, 1}, {1, 1}}, {{2, 0}, {2, 5}}});
        ProgressRecorder host(cancelAt);
        Progress progress;
        progress.setCallback(&host);
        EXPECT_EQ(RegularizeOutline(outline, spacing, angleTolerance, progress), ErrorCode::Cancelled);
        ASSERT_EQ(outline.size(), 3U);
        EXPECT_EQ(outline[1].startPoint(), (RyGePoint2d{0, 1}));
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
