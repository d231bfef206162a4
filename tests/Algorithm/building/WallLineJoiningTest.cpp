/*
 * Checks how wall lines that run side by side are merged, by comparing the list left in place with
 * the expected one, including its order and the direction of each line.
 */
#include "norvane/Algorithm/building/WallLineJoining.h"

#include <gtest/gtest.h>

namespace Norvane::Ko::detail {
namespace {

TEST(WallLineJoining, MergesLinesThatRunBesideEachOther)
{
    using Lines = std::vector<RyGeSegment2d>;
    struct Case {
        const char* what;
        Lines lines, expected;
    };
    // The longest line keeps its place and is stretched over the others: in the third case the
    // lines at y = 1 disappear, and the one at y = 0 grows from 0..10 to -3..14. Near the x axis
    // the two directions are about 1 and 179 degrees, which must count as nearly parallel. A line
    // without length is dropped.
    const Case cases[] = {
        {"none", {}, {}},
        {"overlapping", {{{0, 0}, {10, 0}}, {{8, 0.1}, {14, 0.1}}}, {{{0, 0}, {14, 0}}}},
        {"over a third", {{{0, 0}, {10, 0}}, {{-3, 1}, {2, 1}}, {{8, 1}, {14, 1}}}, {{{-3, 0}, {14, 0}}}},
        {"one behind the other, the shorter first",
         {{{0, 0}, {2, 0}}, {{5, 0}, {15, 0.1}}},
         {{{0, 0}, {2, 0}}, {{5, 0}, {15, 0.1}}}},
        {"too far apart", {{{0, 0}, {10, 0}}, {{2, 5}, {8, 5}}}, {{{0, 0}, {10, 0}}, {{2, 5}, {8, 5}}}},
        {"across", {{{0, 0}, {10, 0}}, {{5, -2}, {5, 2}}}, {{{0, 0}, {10, 0}}, {{5, -2}, {5, 2}}}},
        {"on both sides of the x axis", {{{0, 0}, {10, 0.2}}, {{9, 0}, {1, 0.2}}}, {{{0, 0}, {10, 0.2}}}},
        {"without length", {{{3, 3}, {3, 3}}, {{0, 0}, {0, 7}}}, {{{0, 0}, {0, 7}}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Lines lines = c.lines;
        MergeCollinearWallLines(lines, 5.0, 5.0);
        ASSERT_EQ(lines.size(), c.expected.size());
        for (std::size_t i = 0; i < lines.size(); ++i) {
            EXPECT_LT(lines[i].startPoint().distanceTo(c.expected[i].startPoint()), 1e-9);
            EXPECT_LT(lines[i].endPoint().distanceTo(c.expected[i].endPoint()), 1e-9);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
