/*
 * Extracts straight segments from 2D points and compares their ends with the lines from which the
 * points were made. AddLine lays out points at the spacing that SegmentsOf passes on as an option,
 * and Joins compares ends regardless of direction. Most cases run with each way of collecting a
 * line's points, so that all of them must give the same segments. Shuffled, noisy and far-off
 * input checks that neither order nor coordinates matter.
 */
#include "norvane/Algorithm/plane/BoundarySegments.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>

namespace Norvane::Ko::detail {
namespace {

constexpr double spacing = 0.1;
constexpr PointsOfLine allSearches[] = {PointsOfLine::all, PointsOfLine::alongLine, PointsOfLine::connected};

std::vector<RyGeSegment2d> SegmentsOf(const std::vector<RyGePoint2d>& points, PointsOfLine pointsOfLine,
                                      int minInliers = 5)
{
    BoundarySegmentOption option;
    option.spacing = spacing;
    option.pointsOfLine = pointsOfLine;
    option.minInliers = minInliers;
    return ExtractBoundarySegments(points, option);
}

/// Appends points one spacing apart.
void AddLine(const RyGePoint2d& from, const RyGePoint2d& to, std::vector<RyGePoint2d>& points)
{
    // The count is rounded and the points are then spread evenly, so both ends are always hit
    // exactly: from (0, 0) to (3, 0) there are 30 steps and 31 points. The ends have to be at
    // least half a spacing apart, since steps is the divisor below.
    const int steps = static_cast<int>(std::lround(from.distanceTo(to) / spacing));
    for (int i = 0; i <= steps; ++i)
        points.push_back(from + static_cast<double>(i) / steps * (to - from));
}

/// Whether a segment has these ends, in either direction.
bool Joins(const RyGeSegment2d& segment, const RyGePoint2d& a, const RyGePoint2d& b, double tolerance)
{
    const RyGePoint2d start = segment.startPoint(), end = segment.endPoint();
    // For each way of pairing the ends the worse distance counts, and the better pairing decides.
    return std::min(std::max(start.distanceTo(a), end.distanceTo(b)),
                    std::max(start.distanceTo(b), end.distanceTo(a))) < tolerance;
}

TEST(BoundarySegments, OneLine)
{
    struct Case {
        const char* what;
        RyGePoint2d from, to;
    };
    const Case cases[] = {
        {"flat", {0, 0}, {3, 0}},
        {"upright", {2, 5}, {2, 1}},
        {"sloping", {0, 0}, {3, 4}},
        {"on a map", {5000000, 5000000}, {5000003, 5000004}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<RyGePoint2d> points;
        AddLine(c.from, c.to, points);
        std::ranges::shuffle(points, std::mt19937(1));
        for (const PointsOfLine search : allSearches) {
            const std::vector<RyGeSegment2d> segments = SegmentsOf(points, search);
            ASSERT_EQ(segments.size(), 1U);
            // Near 5000000 doubles are about 1e-9 apart, so 1e-8 demands nearly full precision in
            // the map case.
            EXPECT_TRUE(Joins(segments[0], c.from, c.to, 1e-8));
        }
    }
}

TEST(BoundarySegments, CutsLinesAtGaps)
{
    std::vector<RyGePoint2d> points;
    // The gaps lie on either side of a limit of 30 spacings: 4.9 - 2 = 2.9 is bridged and gives
    // one segment from 0 to 6, while 9.1 - 6 = 3.1 separates the next. The last piece has only
    // five points over four spacings and must not show up as a third segment, although minInliers
    // is 5.
    AddLine({0, 0}, {2, 0}, points);
    AddLine({4.9, 0}, {6, 0}, points);   // a gap of 29 spacings
    AddLine({9.1, 0}, {11, 0}, points);  // and one of 31
    AddLine({20, 0}, {20.4, 0}, points);
    for (const PointsOfLine search : {PointsOfLine::all, PointsOfLine::alongLine}) {
        const std::vector<RyGeSegment2d> segments = SegmentsOf(points, search);
        ASSERT_EQ(segments.size(), 2U);
        EXPECT_EQ(std::ranges::count_if(
                      segments, [](const RyGeSegment2d& s) { return Joins(s, {0, 0}, {6, 0}, 1e-8); }),
                  1);
        EXPECT_EQ(std::ranges::count_if(
                      segments, [](const RyGeSegment2d& s) { return Joins(s, {9.1, 0}, {11, 0}, 1e-8); }),
                  1);
        // Segments cut from the same line keep a common direction.
        EXPECT_GT(segments[0].direction().dotProduct(segments[1].direction()), 0.0);
    }
}

TEST(BoundarySegments, SidesOfARectangle)
{
    const double angle = 0.3;
    // Two perpendicular unit vectors, so the rectangle measures 8 by 5 and no side is parallel to
    // a coordinate axis.
    const RyGeVector2d u = {std::cos(angle), std::sin(angle)}, v = {-u.y, u.x};
    const RyGePoint2d a = {5, 6}, b = a + 8.0 * u, c = b + 5.0 * v, d = a + 5.0 * v;
    std::vector<RyGePoint2d> points;
    // Each side brings both its ends, so every corner is in the list twice before the noise moves
    // the copies apart.
    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, d}, {d, a}})
        AddLine(from, to, points);
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0.0, 0.1 * spacing);
    for (RyGePoint2d& p : points)
        p += {noise(random), noise(random)};
    for (const PointsOfLine search : allSearches) {
        const std::vector<RyGeSegment2d> segments = SegmentsOf(points, search);
        ASSERT_EQ(segments.size(), 4U);
        // The line that comes first takes the points in its corners along.
        for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, d}, {d, a}}) {
            // A side can lose points at its corners to a neighbour, hence the wide tolerance of
            // 0.6 against a noise of 0.01.
            EXPECT_TRUE(std::ranges::any_of(
                segments, [&](const RyGeSegment2d& s) { return Joins(s, from, to, 6.0 * spacing); }));
        }
    }
}

// The line has 0.9 / 0.1 + 1 = 10 points, so limits of 10 and 11 show that minInliers itself still
// suffices. The coinciding points are run with a limit of 0, so that their number can't be the
// reason for the empty result.
TEST(BoundarySegments, TooFewPoints)
{
    std::vector<RyGePoint2d> points;
    AddLine({0, 0}, {0.9, 0}, points);
    for (const PointsOfLine search : allSearches) {
        EXPECT_TRUE(SegmentsOf({}, search).empty());
        EXPECT_TRUE(SegmentsOf({{0, 0}}, search).empty());
        EXPECT_TRUE(SegmentsOf({{0, 0}, {1, 0}, {2, 0}, {3, 0}}, search).empty());
        EXPECT_EQ(SegmentsOf(points, search, 10).size(), 1U);
        EXPECT_TRUE(SegmentsOf(points, search, 11).empty());
        // Points that all coincide make lines without length.
        EXPECT_TRUE(SegmentsOf(std::vector<RyGePoint2d>(20, {1, 1}), search, 0).empty());
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
