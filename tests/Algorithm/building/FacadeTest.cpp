/*
 * Checks the extraction of a facade and its openings from point clouds, along with the helpers
 * that find peaks in counts and merge or accept boxes. Most tests build a wall of known openings
 * in its own coordinates, move it into the world, run the extraction and bring the openings found
 * back to the wall for comparison. Others thin, hide or cut away points to make gaps that are not
 * openings, or check what a result holds after repeated, failed and cancelled runs.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "norvane/Algorithm/building/FacadeOpenings.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

// Sides in the coordinates of the wall: left and right along x, bottom and top along z.
struct Opening {
    double left, bottom, right, top;
};
using Openings = std::vector<Opening>;

const Openings sixWindows = {{1, 1, 2.5, 2.6},   {4, 1, 5.5, 2.6},   {7, 1, 8.5, 2.6},
                             {1, 3.6, 2.5, 5.2}, {4, 3.6, 5.5, 5.2}, {7, 3.6, 8.5, 5.2}};
/// Less than five cells wide and high.
const Openings smallWindows = {{2, 2, 2.6, 2.6}, {4, 2, 4.6, 2.6}, {7, 2, 7.6, 2.6}};
// The door starts at height 0, so no wall closes it from below.
const Openings windowsAndDoor = {{1, 1, 2.5, 2.6}, {4, 0, 5.1, 2.2}, {6.5, 1, 8.5, 2.6}, {1, 3.6, 2.5, 5.2}};

/// A wall of 10 x 6 somewhere in the world.
struct Wall {
    RyGePoint3d corner;
    double azimuth = 0.0;

    RyGePoint3d toWorld(const RyGePoint3d& p) const
    {
        // Turns about the upright axis through the corner, then shifts. With an azimuth of pi, {1,
        // 0, 1} lands at the corner plus {-1, 0, 1}. fromWorld() undoes both steps in reverse
        // order, and its y is the distance from the wall.
        return corner + p.asVector().rotateBy(azimuth, {0, 0, 1});
    }
    RyGeVector3d fromWorld(const RyGePoint3d& p) const { return (p - corner).rotateBy(-azimuth, {0, 0, 1}); }

    /// `dust` is the part of the points that lies on panes, too.
    std::vector<Point3d> scan(const Openings& openings, double dust = 0.0) const
    {
        Scene scene(0.05, 0.01);
        scene.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 0, 6});
        std::mt19937 random(1);
        std::bernoulli_distribution isDust(dust);
        std::vector<Point3d> points;
        for (const RyGePoint3d& p : scene.points()) {
            const bool isOpen = std::ranges::any_of(openings, [&](const Opening& o) {
                return p.x > o.left && p.x < o.right && p.z > o.bottom && p.z < o.top;
            });
            // With the default dust of 0, no point in an opening is kept. The fixed seed gives the
            // same points on each run.
            if (!isOpen || isDust(random)) points.push_back(ToPoint3d(toWorld(p)));
        }
        return points;
    }

    /// The openings found, in the coordinates of the wall.
    Openings openingsOf(const HoleInfoResult& result) const
    {
        const auto place = [&](const Point2d& p) {
            // The matrix is stored row by row. Its third column is left out because a point on the
            // facade has no coordinate across it.
            const double(&m)[16] = result.toWorld;
            return fromWorld({m[0] * p.x + m[1] * p.y + m[3], m[4] * p.x + m[5] * p.y + m[7],
                              m[8] * p.x + m[9] * p.y + m[11]});
        };
        Openings openings;
        for (std::size_t i = 0; i < result.openingMin.size(); ++i) {
            const RyGeVector3d a = place(result.openingMin[i]), b = place(result.openingMax[i]);
            // Seen from the other side, the facade runs against the x of the wall, so the minimum
            // may come back as the right side. Heights are not sorted: the facade has to point
            // upwards.
            openings.push_back({std::min(a.x, b.x), a.z, std::max(a.x, b.x), b.z});
        }
        return openings;
    }
};

/// How far the sides of one opening are from those of another, at worst.
double DistanceOfSides(const Opening& a, const Opening& b)
{
    return std::max({std::abs(a.left - b.left), std::abs(a.bottom - b.bottom), std::abs(a.right - b.right),
                     std::abs(a.top - b.top)});
}

void ExpectOpenings(const Openings& found, const Openings& expected)
{
    // The order of the openings does not matter. The equal count catches surplus ones, which the
    // search for each expected opening would miss.
    EXPECT_EQ(found.size(), expected.size());
    for (const Opening& opening : expected) {
        EXPECT_TRUE(std::ranges::any_of(
            found, [&](const Opening& other) { return DistanceOfSides(opening, other) < 0.12; }))
            << opening.left << ", " << opening.bottom;
    }
}

TEST(Facade, OpeningsAreFoundWhereverTheWallStands)
{
    struct Case {
        const char* what;
        Wall wall;
        Openings openings;
        double cellFactor = 4.0, dust = 0.0;
    };
    const RyGePoint3d onMap = {500000, 5000000, 100};
    const Case cases[] = {
        {"windows", {}, sixWindows},
        {"windows in smaller cells", {}, sixWindows, 3.0},
        {"windows in larger cells", {}, sixWindows, 5.0},
        {"windows in map coordinates", {onMap}, sixWindows},
        {"windows on the other side", {{3, 4, 5}, std::numbers::pi}, sixWindows},
        {"windows with dusty panes", {}, sixWindows, 4.0, 0.04},
        {"small windows", {}, smallWindows},
        {"windows and a door", {}, windowsAndDoor},
        {"windows and a door, turned in map coordinates", {onMap, 2.5}, windowsAndDoor},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<Point3d> points = c.wall.scan(c.openings, c.dust);
        // An echo from behind a window.
        points.push_back(ToPoint3d(c.wall.corner + RyGeVector3d{7000, 5000, 100}));
        TestData data(points);
        HoleInfoResult result;
        const ExtractFacadeOption option = {.cellFactor = c.cellFactor, .origin = ToPoint3d(c.wall.corner)};
        ASSERT_EQ(ExtractFacade(data.handle, option, result, nullptr), ErrorCode::Success);
        ExpectOpenings(c.wall.openingsOf(result), c.openings);
        // The echo thousands of units away must not stretch the facade.
        EXPECT_NEAR(result.extentU, 10.0, 0.1);
        EXPECT_NEAR(result.extentV, 6.0, 0.1);
        for (const Point3d& p : result.points)
            ASSERT_NEAR(c.wall.fromWorld(ToRyGePoint3d(p)).y, 0.0, 0.01);
    }
}

TEST(Facade, LiesOnTheWallWhereverItsCoordinatesStart)
{
    // No origin is passed here, unlike in the test above, yet the points and both sets of lines
    // must still lie on the wall.
    const Wall wall = {{500000, 5000000, 100}, 2.5};
    TestData data(wall.scan(sixWindows));
    HoleInfoResult result;
    ASSERT_EQ(ExtractFacade(data.handle, {}, result, nullptr), ErrorCode::Success);
    ExpectOpenings(wall.openingsOf(result), sixWindows);
    for (const auto* points : {&result.points, &result.verticalLinePoints, &result.horizontalLinePoints}) {
        for (const Point3d& p : *points)
            ASSERT_NEAR(wall.fromWorld(ToRyGePoint3d(p)).y, 0.0, 0.01);
    }
}

TEST(Facade, GapsBetweenTheLinesOfAScannerAreNoOpenings)
{
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0.0, 0.002);
    struct Case {
        const char* what;
        double stepX, stepZ;
    };
    for (const auto& [what, stepX, stepZ] : {Case{"upright", 0.15, 0.01}, Case{"level", 0.01, 0.15}}) {
        SCOPED_TRACE(what);
        std::vector<Point3d> points;
        for (double x = 0.0; x < 10.0; x += stepX) {
            for (double z = 0.0; z < 6.0; z += stepZ) {
                const bool isOpen = std::ranges::any_of(sixWindows, [&](const Opening& o) {
                    return x > o.left && x < o.right && z > o.bottom && z < o.top;
                });
                if (!isOpen) points.push_back({x + noise(random), noise(random), z + noise(random)});
            }
        }
        TestData data(points);
        HoleInfoResult result;
        ASSERT_EQ(ExtractFacade(data.handle, {}, result, nullptr), ErrorCode::Success);
        const Openings found = Wall{}.openingsOf(result);
        EXPECT_EQ(found.size(), sixWindows.size());
        for (const Opening& opening : sixWindows) {
            // A side is known only to the nearest line, so the tolerance is just above the 0.15
            // between lines. For a left side at 1, the last line on the wall is at 0.9 and the
            // first one missing at 1.05.
            EXPECT_TRUE(std::ranges::any_of(
                found, [&](const Opening& other) { return DistanceOfSides(opening, other) < 0.16; }))
                << opening.left << ", " << opening.bottom;
        }
        for (const Point3d& p : result.points) {
            // Each point of the result must sit where a point was measured; its distance across
            // the wall is left out of the comparison.
            const bool isTaken = std::ranges::any_of(points, [&](const Point3d& other) {
                return std::hypot(p.x - other.x, p.z - other.z) < 0.005;
            });
            ASSERT_TRUE(isTaken) << p.x << ", " << p.z;
        }
    }
}

/// At the far end of the wall, points lie far more sparsely than near the scanner.
TEST(Facade, GapsAtTheFarEndOfAWallAreNoOpenings)
{
    TripodScan scan(0.002);
    const int wall = scan.addRectangle({0, 0, 0}, {8, 0, 0}, {0, 0, 3});
    // The corners are fractions of the 8 x 3 wall: 0.25 * 8 = 2 and 0.4 * 8 = 3.2 along it, 0.3 *
    // 3 = 0.9 and 0.7 * 3 = 2.1 upwards.
    scan.cutOpening(wall, {0.25, 0.3}, {0.4, 0.7});
    // The scanner stands 2 in front of the wall near its left end; the far end is sqrt(6² + 2²) =
    // 6.3 away and seen at a slant.
    scan.takeFrom({2, 2, 1.5}, 0.005);
    TestData data(scan.hostPoints());
    HoleInfoResult result;
    ASSERT_EQ(ExtractFacade(data.handle, {}, result, nullptr), ErrorCode::Success);
    ExpectOpenings(Wall{}.openingsOf(result), {{2.0, 0.9, 3.2, 2.1}});
}

TEST(Facade, TheWallBehindFoliageIsNoOpening)
{
    std::vector<Point3d> points = Wall{}.scan(sixWindows);
    std::mt19937 random(1);
    std::bernoulli_distribution isHidden(0.8);
    // The foliage is centred on the crossing between four windows and hides about four fifths of
    // the wall there. Its radius of 1 reaches past their nearest corners, 0.9 away, so the sides
    // of the windows must be found despite it.
    std::erase_if(points, [&](const Point3d& p) {
        return std::hypot(p.x - 6.25, p.z - 3.1) < 1.0 && isHidden(random);
    });
    TestData data(points);
    HoleInfoResult result;
    ASSERT_EQ(ExtractFacade(data.handle, {}, result, nullptr), ErrorCode::Success);
    ExpectOpenings(Wall{}.openingsOf(result), sixWindows);
}

TEST(Facade, TheAirBesideAGableIsNoOpening)
{
    const Openings windows = {{1, 1, 2.5, 2.6}, {7.5, 1, 9, 2.6}, {4.2, 3.6, 5.8, 4.8}};
    std::vector<Point3d> points = Wall{}.scan(windows);
    // The roof line climbs from 3 at both ends to 3 + 0.6 * 5 = 6 in the middle. At x = 4.2 it is
    // at 5.52, well above the upper window, so all windows stay enclosed by wall.
    std::erase_if(points, [](const Point3d& p) { return p.z > 3.0 + 0.6 * std::min(p.x, 10.0 - p.x); });
    TestData data(points);
    HoleInfoResult result;
    ASSERT_EQ(ExtractFacade(data.handle, {}, result, nullptr), ErrorCode::Success);
    ExpectOpenings(Wall{}.openingsOf(result), windows);
}

TEST(Facade, OpeningsOfAPickedWall)
{
    const Wall wall = {{500000, 5000000, 100}, 2.5};
    std::vector<Point3d> points = wall.scan(sixWindows);
    Scene floor(0.05, 0.01);
    floor.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 4, 0});
    for (const RyGePoint3d& p : floor.points())
        points.push_back(ToPoint3d(wall.toWorld(p)));
    TestData data(points);
    // Subtracting the corner leaves the turned direction alone, without the shift.
    const RyGeVector3d normal = wall.toWorld({0, 1, 0}) - wall.corner;
    const auto pick = [&](const RyGePoint3d& p) {
        return defaultExtendPerpendicularPlaneOption(ToPoint3d(wall.toWorld(p)), ToVector3d(normal), 0.03);
    };
    HoleInfoResult result;
    ProgressRecorder host;
    // The point picked lies on the wall between the two rows of windows, not in an opening.
    ASSERT_EQ(ExtendPerpendicularPlaneWithFacade(data.handle, pick({5, 0, 3}), result, &host),
              ErrorCode::Success);
    EXPECT_EQ(host.messages, (std::vector<std::string>{"Extend perpendicular plane", "Facade extraction"}));
    ExpectOpenings(wall.openingsOf(result), sixWindows);

    HoleInfoResult untouched;
    // The first point lies on the floor, which does not follow the upright plane asked for; the
    // second is far from all points.
    for (const RyGePoint3d& p : {RyGePoint3d{5, 3, 0}, {5, 40, 0}}) {
        EXPECT_EQ(ExtendPerpendicularPlaneWithFacade(data.handle, pick(p), untouched, nullptr),
                  ErrorCode::Failed);
        // The last element of the matrix is still 0, which shows that nothing was written. Both
        // picks share the result, so a write by either would be seen.
        EXPECT_EQ(untouched.toWorld[15], 0.0);
    }
}

TEST(Facade, LinesAreReplacedAndOpeningsAppended)
{
    TestData data(Wall{}.scan(sixWindows));
    HoleInfoResult result;
    result.width = 7.0;
    // The result is carried from one pass to the next: six openings become twelve, while the
    // counts of line points stay the same.
    for (const std::size_t openings : {6, 12}) {
        ProgressRecorder host;
        ASSERT_EQ(ExtractFacade(data.handle, {}, result, &host), ErrorCode::Success);
        EXPECT_TRUE(host.isComplete());
        EXPECT_EQ(host.messages, std::vector<std::string>{"Facade extraction"});
        EXPECT_EQ(result.openingMin.size(), openings);
        EXPECT_EQ(result.openingMax.size(), openings);
        // The left side of the wall and both sides of three windows, and likewise upwards.
        EXPECT_EQ(result.verticalLinePoints.size(), 7);
        EXPECT_EQ(result.horizontalLinePoints.size(), 5);
    }
    EXPECT_EQ(result.width, 7.0);
}

TEST(Facade, LeavesTheResultAloneWithoutAWall)
{
    const std::vector<Point3d> wall = Wall{}.scan(sixWindows);
    std::vector<Point3d> line;
    // Countless planes pass through a straight line, so it determines no wall.
    for (int i = 0; i < 1000; ++i)
        line.push_back({500000.0 + 0.05 * i, 5000000.0, 100.0});
    Scene clutter(0.05);
    clutter.addClutter(10000, {0, 0, 0}, {10, 10, 10});
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        double cellFactor;
        ErrorCode code;
        // Stays at 2.0 for the cases that are not to be cancelled.
        double cancelAt = 2.0;
    };
    // A cell factor of 0 or infinity is refused as input. 1e-4 is a valid number and fails only
    // because of the cells it would take.
    const Case cases[] = {
        {"no point", {}, 4.0, ErrorCode::Failed},
        {"one point", {{1, 2, 3}}, 4.0, ErrorCode::Failed},
        {"three points", {{1, 2, 3}, {2, 2, 3}, {2, 2, 4}}, 4.0, ErrorCode::Failed},
        {"one place", std::vector<Point3d>(1000, {1, 2, 3}), 4.0, ErrorCode::Failed},
        {"a line", line, 4.0, ErrorCode::Failed},
        {"clutter", clutter.hostPoints(), 4.0, ErrorCode::Failed},
        {"too many cells", wall, 1e-4, ErrorCode::Failed},
        {"no cell size", wall, 0.0, ErrorCode::InvalidInput},
        {"endless cells", wall, INFINITY, ErrorCode::InvalidInput},
        {"cancelled at once", wall, 4.0, ErrorCode::Cancelled, 0.0},
        {"cancelled late", wall, 4.0, ErrorCode::Cancelled, 0.9},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(c.points);
        HoleInfoResult result;
        // A marker that must survive. Even a run cancelled at 0.9, with most of the work behind
        // it, may not leave a partial result.
        result.points = {{7, 7, 7}};
        ProgressRecorder host(c.cancelAt);
        EXPECT_EQ(ExtractFacade(data.handle, {.cellFactor = c.cellFactor}, result, &host), c.code);
        EXPECT_EQ(result.points.size(), 1);
        EXPECT_TRUE(result.openingMin.empty());
        EXPECT_EQ(result.toWorld[15], 0.0);
    }
}

TEST(Facade, PeaksOfCounts)
{
    struct Case {
        const char* what;
        std::vector<int> counts;
        std::vector<int> positions, heights;
    };
    // A rise of 5 - 1 = 4 is too low and one of 6 - 1 = 5 is enough. In the last case the dip from
    // 8 to 7 does not split the peak at 9, which stands 8 above the counts before it but 7 above
    // those after it; 7 is the height expected.
    const Case cases[] = {
        {"too few", {1, 9, 1}, {}, {}},
        {"only rises", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, {}, {}},
        {"too low", {1, 1, 5, 1, 1, 1, 1, 1, 1}, {}, {}},
        {"high enough", {1, 1, 6, 1, 1, 1, 1, 1, 1}, {2}, {5}},
        {"two, the second after a small dip",
         {1, 9, 1, 1, 1, 1, 1, 4, 8, 7, 9, 2, 2, 2, 2, 2, 2},
         {1, 10},
         {8, 7}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<int> positions, heights;
        for (const detail::CountPeak& peak : detail::FindCountPeaks(c.counts)) {
            positions.push_back(static_cast<int>(peak.position));
            heights.push_back(peak.height);
        }
        EXPECT_EQ(positions, c.positions);
        EXPECT_EQ(heights, c.heights);
    }
}

TEST(Facade, BoxesAreMerged)
{
    struct Case {
        const char* what;
        std::vector<detail::FacadeBox> boxes, merged;
    };
    // The first four numbers are the sides of a box. Boxes side by side add up their fifth number,
    // 4 + 5 + 6 = 15, and keep the sixth; boxes above each other add up the sixth, 9 + 3 = 12, and
    // keep 4 as the fifth. Boxes of different width are not joined, but beside a larger one a box
    // with 2 and 3 is dropped, while one with 3 and 3 stays.
    const Case cases[] = {
        {"three side by side",
         {{1, 0, 2, 1, 4, 9}, {2, 0, 3, 1, 5, 9}, {3, 0, 4, 1, 6, 9}},
         {{1, 0, 4, 1, 15, 9}}},
        {"side by side in reverse",
         {{3, 0, 4, 1, 6, 9}, {1, 0, 2, 1, 4, 9}, {2, 0, 3, 1, 5, 9}},
         {{1, 0, 4, 1, 15, 9}}},
        {"one above the other", {{1, 0, 2, 1, 4, 9}, {1, 1, 2, 2, 5, 3}}, {{1, 0, 2, 2, 4, 12}}},
        {"apart", {{1, 0, 2, 1, 4, 9}, {3, 0, 4, 1, 5, 9}}, {{1, 0, 2, 1, 4, 9}, {3, 0, 4, 1, 5, 9}}},
        {"a thin one below a larger one", {{1, 0, 2, 1, 2, 3}, {1, 1, 3, 2, 9, 9}}, {{1, 1, 3, 2, 9, 9}}},
        {"a small one below a larger one",
         {{1, 0, 2, 1, 3, 3}, {1, 1, 3, 2, 9, 9}},
         {{1, 0, 2, 1, 3, 3}, {1, 1, 3, 2, 9, 9}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // The merge works in place, so it gets a copy of the constant case.
        std::vector<detail::FacadeBox> boxes = c.boxes;
        detail::MergeFacadeBoxes(boxes);
        EXPECT_EQ(boxes, c.merged);
    }
}

TEST(Facade, HalfFilledBoxesCountInLineWithOpenings)
{
    const std::vector<detail::FacadeBox> openings = {{1, 0, 2, 1, 4, 9}, {3, 2, 4, 3, 4, 9}};
    // The first two share their width with one opening and their height with the other, and differ
    // only in the last number: 7 is accepted beside the 9 of the openings, 6 is not. The third has
    // the full 9 but no opening above or below it, so being level with one is not enough.
    const detail::FacadeBox inLine = {1, 2, 2, 3, 4, 7}, tooLow = {1, 2, 2, 3, 4, 6},
                            alone = {5, 2, 6, 3, 4, 9};
    std::vector<detail::FacadeBox> accepted = openings;
    detail::AcceptAlignedCandidates({inLine, tooLow, alone}, accepted);
    // The two openings stay in front and the accepted candidate is appended.
    ASSERT_EQ(accepted.size(), 3);
    EXPECT_EQ(accepted.back(), inLine);
}

}  // namespace
}  // namespace Norvane::Ko
