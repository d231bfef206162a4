/*
 * Checks two steps of measuring line widths: walking the cells along a direction, and filling
 * places where no width was found. Both tests run a table of cases, each traced by its label.
 * Lines are handed over as plain arrays, so no point cloud or file is needed.
 */
#include "norvane/Algorithm/lidar/LineWidths.h"

#include <gtest/gtest.h>

#include <limits>
#include <utility>

#include "norvane/Algorithm/lidar/LineExtraction.h"

namespace Norvane::Ko {
namespace {

TEST(LineWidths, CellsAlongALine)
{
    struct Case {
        const char* what;
        double row, column, length;
        std::vector<std::pair<int, int>> cells;
    };
    // The slanted line ends at 2.5 * (0.8, 0.6) = (2, 1.5), which rounds to cell (2, 2). Each step
    // changes only one coordinate, so the path has no diagonal jumps. The start cell counts too:
    // length 3 along rows gives four cells.
    const Case cases[] = {
        {"along rows", 1, 0, 3, {{0, 0}, {1, 0}, {2, 0}, {3, 0}}},
        {"back along columns", 0, -1, 2, {{0, 0}, {0, -1}, {0, -2}}},
        {"slanted", 0.8, 0.6, 2.5, {{0, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 2}}},
        {"no direction", 0, 0, 3, {}},
        {"no number", std::numeric_limits<double>::quiet_NaN(), 0, 3, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        LineExtraction::Offset out[10];
        long count = 0;
        LineExtraction::bresenham(0, 0, c.row, c.column, c.length, out, count);
        std::vector<std::pair<int, int>> cells;
        for (long i = 0; i < count; ++i)
            cells.emplace_back(out[i].x, out[i].y);
        EXPECT_EQ(cells, c.cells);
    }
}

TEST(LineWidths, GapsTakeTheWidthsAroundThem)
{
    struct Case {
        const char* what;
        std::vector<double> widths, filled;
    };
    const Case cases[] = {
        {"in between", {2, 0, 0, 5, 5}, {2, 3, 4, 5, 5}},
        {"at the start", {0, 0, 3, 4, 4}, {3, 3, 3, 4, 4}},
        {"all but the last", {0, 0, 0, 4}, {4, 4, 4, 4}},
        {"at the end", {1, 2, 3, 0, 0}, {1, 2, 3, 3, 3}},
        {"two gaps", {2, 0, 4, 0, 2, 2}, {2, 3, 4, 3, 2, 2}},
        {"everywhere", {0, 0, 0}, {0, 0, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<detail::LinePoint> line(c.widths.size());
        for (std::size_t i = 0; i < line.size(); ++i)
            line[i].row = static_cast<float>(2 * i);
        std::vector<double> widths = c.widths;
        detail::FillGaps(widths, line);
        for (std::size_t i = 0; i < widths.size(); ++i)
            EXPECT_NEAR(widths[i], c.filled[i], 1e-12);
    }
    std::vector<double> widths = {1, 0, 3, 3};
    // All four points share one place, so distance cannot weigh the neighbours, and the gap gets
    // their mean, (1 + 3) / 2 = 2.
    detail::FillGaps(widths, std::vector<detail::LinePoint>(4));
    EXPECT_EQ(widths[1], 2) << "between points that coincide";
}

}  // namespace
}  // namespace Norvane::Ko
