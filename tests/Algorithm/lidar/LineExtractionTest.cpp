/*
 * Draws bands, rings and crossings into small images, has the lines in them extracted and compares
 * the points, widths and junctions with the geometry they were drawn from. ImageOf turns a formula
 * into an image, and LinesOf runs detail::ExtractLines and puts the longest line first, so that
 * tests can pick the line they mean. Further tests try empty and noisy images, useless sigmas and
 * cancelling. The last ones go through the LineExtraction class, with its raw arrays and its
 * helpers for interpolation.
 */
#include "norvane/Algorithm/lidar/LineExtraction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <numbers>
#include <random>

#include "tests/support/ProgressRecorder.h"

namespace Norvane::Ko {
namespace {

using detail::Raster;
using detail::RasterLine;

/// How much of a cell is bright, from 0 to 1.
using Shape = std::function<double(double row, double column)>;

// Calls shape once per cell, row by row, which matters to shapes that draw random numbers. Values
// must stay within 0 and 1 to fit a byte; 0.5 becomes 128.
Raster<unsigned char> ImageOf(int rows, int columns, const Shape& shape)
{
    Raster<unsigned char> image(rows, columns);
    for (int r = 0; r < rows; ++r) {
        for (int c = 0; c < columns; ++c)
            image[r][c] = static_cast<unsigned char>(std::lround(255.0 * shape(r, c)));
    }
    return image;
}

// Both ends belong to the band: 46 to 54 are nine columns around 50. The bool becomes 0 or 1.
Shape Columns(int first, int last)
{
    return [=](double, double column) { return column >= first && column <= last; };
}

std::vector<RasterLine> LinesOf(const Raster<unsigned char>& image, double sigma, bool widths = false,
                                LINE_MODE mode = LINE_MODE::Bright)
{
    std::vector<RasterLine> lines;
    EXPECT_EQ(detail::ExtractLines(image, sigma, mode, widths, lines, DummyProgress::instance()),
              ErrorCode::Success);
    // Lines with equally many points keep the order in which they were found.
    std::ranges::stable_sort(lines, std::greater(), [](const RasterLine& l) { return l.points.size(); });
    return lines;
}

TEST(CurvedLines, FollowsStraightBands)
{
    struct Case {
        const char* what;
        int rows, first, last;
        double sigma;
        double column, tolerance;
        /// Half the width; 0 to leave the widths out.
        double width;
    };
    // Eight columns from 40 to 47 have their middle at 43.5, between two cells. The widths come
    // out slightly above half the number of columns, 4.6 for nine.
    const Case cases[] = {
        {"nine columns", 60, 46, 54, 3.0, 50.0, 0.02, 4.6},
        {"between two columns", 60, 40, 47, 3.0, 43.5, 0.02, 4.2},
        {"the mask is longer than a quarter of the image", 100, 60, 75, 8.0, 67.5, 0.1, 0.0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const auto lines = LinesOf(ImageOf(c.rows, 100, Columns(c.first, c.last)), c.sigma, c.width > 0.0);
        ASSERT_FALSE(lines.empty());
        const RasterLine& line = lines.front();
        // The band runs from top to bottom, and the line has one point for each row, including
        // those at the border.
        EXPECT_EQ(line.points.size(), static_cast<std::size_t>(c.rows));
        EXPECT_EQ(line.junctions, detail::Junction::none);
        for (const detail::LinePoint& p : line.points)
            EXPECT_NEAR(p.column, c.column, c.tolerance);
        // The case without widths also leaves open how many lines there are; just the longest is
        // checked.
        if (c.width == 0.0) continue;
        EXPECT_EQ(lines.size(), 1U);
        for (std::size_t i = 0; i < line.points.size(); ++i) {
            EXPECT_NEAR(line.firstSide[i].width, c.width, 0.05);
            // Each side carries the same half width, so the two sides lie twice that apart, about
            // 9.2 columns for 4.6.
            EXPECT_EQ(line.firstSide[i].width, line.secondSide[i].width);
            EXPECT_NEAR(std::abs(line.firstSide[i].column - line.secondSide[i].column), 2.0 * c.width, 1.0);
        }
    }
}

TEST(CurvedLines, FollowsSlantedLinesAndRings)
{
    // Dividing by size turns the offset along a row into the distance at right angles to the line.
    // It also stretches the length: 150 rows make 150 * 1.044 = 156.6.
    const double slope = 0.3, size = std::hypot(1.0, slope);
    const auto fromSlanted = [=](double row, double column) { return (column - 20 - slope * row) / size; };
    // Negative inside the ring and positive outside, which lets the sides be told apart further
    // down.
    const auto fromRing = [](double row, double column) { return std::hypot(row - 75, column - 75) - 50; };
    struct Case {
        const char* what;
        std::function<double(double, double)> distance;
        double length;
        int junctions;
    };
    const Case cases[] = {
        {"slanted", fromSlanted, 150 * size, detail::Junction::none},
        {"ring", fromRing, 100 * std::numbers::pi, detail::Junction::closed},
    };
    for (const Case& c : cases) {
        for (const LINE_MODE mode : {LINE_MODE::Bright, LINE_MODE::Dark}) {
            SCOPED_TRACE(testing::Message() << c.what << ", mode " << static_cast<int>(mode));
            const bool isBright = mode == LINE_MODE::Bright;
            const auto image = ImageOf(150, 150, [&](double row, double column) {
                // Full up to 3.5 from the line, half at 4 and nothing from 4.5 on. This soft edge
                // puts the half width near 4.
                const double inside = std::clamp(4.5 - std::abs(c.distance(row, column)), 0.0, 1.0);
                return isBright ? inside : 1.0 - inside;
            });
            const RasterLine line = LinesOf(image, 3.0, true, mode).front();
            EXPECT_EQ(line.junctions, c.junctions);
            double length = 0.0;
            for (std::size_t i = 1; i < line.points.size(); ++i) {
                const detail::LinePoint &a = line.points[i - 1], &b = line.points[i];
                length += std::hypot(a.row - b.row, a.column - b.column);
                // At the border the mirror image bends the line.
                if (b.row < 10 || b.row > 140) continue;
                EXPECT_NEAR(c.distance(b.row, b.column), 0.0, 0.15);
                EXPECT_NEAR(line.firstSide[i].width, 4.2, 0.2);
                const detail::LineSide first = line.firstSide[i], second = line.secondSide[i];
                // The distances have opposite signs when the two sides lie to the left and right
                // of the line.
                EXPECT_LT(c.distance(first.row, first.column) * c.distance(second.row, second.column), 0.0);
            }
            // A line that broke off, or doubled back on itself, would miss this length. For the
            // ring it is the circumference, about 314.
            EXPECT_NEAR(length, c.length, 0.03 * c.length);
        }
    }
}

TEST(CurvedLines, EndWhereTheyMeet)
{
    // One band crosses the image from top to bottom, and a second starts at it and runs off to the
    // right. Their middles meet near row 65.7 and column 56.6.
    const auto image = ImageOf(120, 120, [](double row, double column) {
        return std::abs(column - 0.1 * row - 50) <= 3 ||
               (column > 0.1 * row + 50 && std::abs(row - 0.1 * column - 60) <= 3);
    });
    auto lines = LinesOf(image, 2.0);
    // Short pieces may turn up near the crossing and are not what is tested.
    std::erase_if(lines, [](const RasterLine& line) { return line.points.size() < 20; });
    // The crossing splits the long band in two, so there are three arms, each with one end at the
    // meeting point.
    ASSERT_EQ(lines.size(), 3U);
    for (const RasterLine& line : lines) {
        EXPECT_TRUE(line.junctions == detail::Junction::atStart || line.junctions == detail::Junction::atEnd);
        const bool startsThere = line.junctions == detail::Junction::atStart;
        const detail::LinePoint end = startsThere ? line.points.front() : line.points.back();
        EXPECT_NEAR(end.row, 65, 5);
        EXPECT_NEAR(end.column, 56, 5);
    }
}

TEST(CurvedLines, MayEndOnThemselves)
{
    // A ring with a handle. A bright handle is followed into the ring and around it.
    for (const double handle : {1.0, 0.6}) {
        SCOPED_TRACE(handle);
        const auto image = ImageOf(150, 150, [&](double row, double column) {
            // The ring has its centre at row 90, column 75 and a radius of 40, so its top is at
            // row 50. There the handle has reached column 0.2 * 50 + 65 = 75 and meets it.
            const double radius = std::hypot(row - 90, column - 75);
            if (std::abs(radius - 40) <= 3) return 0.6;
            return radius > 40 && row < 60 && std::abs(column - 0.2 * row - 65) <= 3 ? handle : 0.0;
        });
        auto lines = LinesOf(image, 2.0);
        std::erase_if(lines, [](const RasterLine& line) { return line.points.size() < 20; });
        ASSERT_EQ(lines.size(), 2U);
        // The ring, some 250 cells around, has more points than the handle and therefore comes
        // first. Removing the short pieces keeps the order.
        const std::vector<detail::LinePoint>& ring = lines[0].points;
        EXPECT_NE(lines[0].junctions, detail::Junction::none);
        EXPECT_NE(lines[1].junctions, detail::Junction::none);
        // Both ends of the ring lie where the handle meets it, so it starts and stops at its own
        // junction.
        for (const detail::LinePoint& end : {ring.front(), ring.back()}) {
            EXPECT_NEAR(end.row, 50, 4);
            EXPECT_NEAR(end.column, 75, 4);
        }
        // Neighbouring points are at most a cell or two apart; a larger step would mean that the
        // line jumps across the image.
        for (std::size_t i = 1; i < ring.size(); ++i)
            EXPECT_LT(std::hypot(ring[i].row - ring[i - 1].row, ring[i].column - ring[i - 1].column), 2.5);
    }
}

TEST(CurvedLines, FindNothingWhereThereIsNothing)
{
    struct Case {
        const char* what;
        Raster<unsigned char> image;
        double sigma;
        ErrorCode code;
    };
    // This image does hold a band, so an empty result for the sigmas below comes from the sigma
    // and not from the image.
    const auto striped = ImageOf(60, 60, Columns(20, 28));
    const Case cases[] = {
        {"dark", Raster<unsigned char>(60, 60), 3.0, ErrorCode::Success},
        {"bright", Raster<unsigned char>(60, 60, 255), 3.0, ErrorCode::Success},
        {"no cells", {}, 3.0, ErrorCode::InvalidInput},
        {"one cell", Raster<unsigned char>(1, 1, 255), 3.0, ErrorCode::InvalidInput},
        {"one cell, tiny sigma", Raster<unsigned char>(1, 1, 255), 0.1, ErrorCode::InvalidInput},
        {"two rows", Raster<unsigned char>(2, 60, 255), 0.9, ErrorCode::Success},
        {"too wide for the image", striped, 31.0, ErrorCode::InvalidInput},
        {"sigma 0", striped, 0.0, ErrorCode::Success},
        {"negative sigma", striped, -1.0, ErrorCode::Success},
        {"sigma no number", striped, std::numeric_limits<double>::quiet_NaN(), ErrorCode::Success},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // Starts with one line in it, so that the check for emptiness shows the list is cleared,
        // on success as well as on errors.
        std::vector<RasterLine> lines(1);
        EXPECT_EQ(
            detail::ExtractLines(c.image, c.sigma, LINE_MODE::Bright, true, lines, DummyProgress::instance()),
            c.code);
        EXPECT_TRUE(lines.empty());
    }
}

TEST(CurvedLines, AreSoundInNoise)
{
    // One generator serves all cases, so adding, dropping or moving a case changes the images of
    // those after it.
    std::mt19937 random(1);
    for (const int rows : {9, 13, 60, 200}) {
        for (const double sigma : {0.4, 0.7, 1.0, 2.0}) {
            SCOPED_TRACE(testing::Message() << rows << " rows, sigma " << sigma);
            // About one cell in three is bright.
            const auto image = ImageOf(rows, 70, [&](double, double) { return random() % 3 == 0; });
            for (const RasterLine& line : LinesOf(image, sigma, true)) {
                // Also needed below: with two points, middle is 0 and middle + 1 is still a valid
                // index.
                ASSERT_GE(line.points.size(), 2U);
                ASSERT_EQ(line.firstSide.size(), line.points.size());
                for (const detail::LineSide& side : line.secondSide)
                    ASSERT_TRUE(side.row >= 0 && side.row < rows && side.column >= 0 && side.column < 70);
                // All normals point to one hand of the line.
                const std::size_t middle = (line.points.size() - 1) / 2;
                const detail::LinePoint &a = line.points[middle], &b = line.points[middle + 1];
                // This is the cross product of the normal and the step to the next point, and its
                // sign tells on which hand the normal lies. With angle 0, a step of one column to
                // the right gives 1 and one to the left gives -1. The small tolerance allows for
                // rounding.
                ASSERT_GE(std::cos(a.angle) * (b.column - a.column) - std::sin(a.angle) * (b.row - a.row),
                          -1e-5);
            }
        }
    }
}

TEST(CurvedLines, CanBeCancelledAnywhere)
{
    const auto image = ImageOf(60, 100, Columns(46, 54));
    for (const double at : {0.0, 0.3, 0.85, 0.93, 0.97}) {
        SCOPED_TRACE(at);
        // Declared before progress, which gets a pointer to it, so it is destroyed after it.
        ProgressRecorder host(at);
        Progress progress;
        progress.setCallback(&host);
        std::vector<RasterLine> lines;
        EXPECT_EQ(detail::ExtractLines(image, 3.0, LINE_MODE::Bright, true, lines, progress),
                  ErrorCode::Cancelled);
        // Lines found before the cancelling must not be handed out.
        EXPECT_TRUE(lines.empty());
    }
}

/// An image as a host hands it over.
unsigned char** HostImage(const Raster<unsigned char>& image)
{
    // A table of row pointers and every row by itself are allocated with malloc. Nothing in the
    // test frees them, as the call that receives the table takes it over.
    auto** rows = static_cast<unsigned char**>(std::malloc(image.rows() * sizeof(unsigned char*)));
    for (int r = 0; r < image.rows(); ++r) {
        rows[r] = static_cast<unsigned char*>(std::malloc(image.columns()));
        std::copy_n(image[r], image.columns(), rows[r]);
    }
    return rows;
}

TEST(CurvedLines, ReachHosts)
{
    const auto image = ImageOf(60, 100, Columns(46, 54));
    // Sigma 40 is too wide for 60 rows, which shows the same call failing.
    for (const double sigma : {3.0, 40.0}) {
        const bool isFound = sigma < 30.0;
        unsigned char** rows = HostImage(image);
        LineExtraction::Contour** lines = nullptr;
        // Set to -1, so that the 0 expected after a failure must have been written by the call.
        long count = -1;
        // Takes the number of columns before the number of rows, the reverse of ImageOf.
        EXPECT_EQ(LineExtraction::LinesExtraction(rows, 100, 60, &lines, count, sigma, LINE_MODE::Bright,
                                                  true, 0.0, DummyProgress::instance()),
                  isFound ? ErrorCode::Success : ErrorCode::InvalidInput);
        // The pointer is reset on failure too, so a host must not touch its image again after
        // either outcome.
        EXPECT_EQ(rows, nullptr);
        ASSERT_EQ(count, isFound ? 1 : 0);
        if (isFound) {
            const LineExtraction::Contour& line = *lines[0];
            ASSERT_EQ(line.num, 60);
            for (int i = 0; i < line.num; ++i) {
                EXPECT_NEAR(line.col[i], 50.0, 0.02);
                EXPECT_NEAR(line.secondSideWidth[i], 4.6, 0.05);
                EXPECT_NEAR(std::abs(line.firstSideCol[i] - line.secondSideCol[i]), 9.2, 1.0);
            }
        }
        // Also called after the failure, with a count of 0, and has to leave a null pointer in
        // both cases.
        LineExtraction::releaseContours(lines, count);
        EXPECT_EQ(lines, nullptr);
    }
}

// Makes these helpers of the base class callable from the test.
struct OpenLineExtraction : LineExtraction {
    using LineExtraction::BilinearInterpolateGradient;
    using LineExtraction::GetClosestPoint;
    using LineExtraction::GetContourLength;
    using LineExtraction::InterpolateResponseUsingFacetModel;
};

TEST(CurvedLines, InterpolateBetweenCells)
{
    float cells[3][4], *rows[] = {cells[0], cells[1], cells[2]}, **image = rows;
    // A full polynomial of second degree around the cell [1][1], which the facet model can match
    // exactly. At (1.25, 0.5) the offsets are 0.25 and -0.5, and the value is 2.40625.
    const auto surface = [](double r, double c) { return 1 + 2 * r - c + 0.5 * r * r + 2 * c * c + r * c; };
    for (int r = 0; r < 3; ++r) {
        for (int c = 0; c < 4; ++c)
            cells[r][c] = static_cast<float>(surface(r - 1, c - 1));
    }
    EXPECT_NEAR(OpenLineExtraction::InterpolateResponseUsingFacetModel(image, 1, 1, 1.25, 0.5, 4, 3),
                surface(0.25, -0.5), 1e-6);

    double r = 0.0, c = 0.0, t = 0.0;
    // Row 1.25 weighs rows 1 and 2 with 0.75 and 0.25, and column 2.5 weighs columns 2 and 3
    // equally. The same image serves as both gradients, so both results must be the same.
    OpenLineExtraction::BilinearInterpolateGradient(image, image, 1.25, 2.5, 4, r, c);
    EXPECT_NEAR(r, 0.75 * (cells[1][2] + cells[1][3]) / 2 + 0.25 * (cells[2][2] + cells[2][3]) / 2, 1e-5);
    EXPECT_EQ(r, c);

    // Drops the point (3, 5) onto the line from (1, 1) in direction (0, 2): t = (2 * 0 + 4 * 2) /
    // 4 = 2, which leads to (1, 5).
    OpenLineExtraction::GetClosestPoint(1, 1, 0, 2, 3, 5, r, c, t);
    EXPECT_EQ(r, 1);
    EXPECT_EQ(c, 5);
    EXPECT_EQ(t, 2);
    // A direction of length 0 would mean dividing by 0; the start of the line is returned instead.
    OpenLineExtraction::GetClosestPoint(1, 1, 0, 0, 3, 5, r, c, t);
    EXPECT_EQ(r, 1);
    EXPECT_EQ(c, 1);

    // The steps are 5, from (0, 0) to (3, 4), and 1, to (3, 5). A single point has no step and
    // gives 0.
    float row[] = {0, 3, 3}, column[] = {0, 4, 5};
    EXPECT_EQ(OpenLineExtraction::GetContourLength(row, column, 3), 6);
    EXPECT_EQ(OpenLineExtraction::GetContourLength(row, column, 1), 0);
}

}  // namespace
}  // namespace Norvane::Ko
