/*
 * Synthetic buildings are sampled into points, run through GenerateFloorPlan, and the returned
 * wall lines, openings, axes and plan points are compared with the geometry they were made from.
 * Building and ScanRoom make the input: the first samples surfaces at a given spacing, the second
 * casts rays from one place, so its points thin out with distance. The first test takes result
 * lines back through Locate and matches them with ExpectLines, while the later ones mostly count
 * walls and sum their lengths. The last three pin down what a result keeps on repeated, cancelled
 * and failed calls. Random numbers drawn here come from fixed seeds, so a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <random>
#include <utility>

#include "norvane/api/Buildings.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Rooms.h"
#include "tests/support/Site.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

struct Line {
    RyGePoint2d start, end;
};

constexpr double height = 3.0;
// Runs once around the room, starting with the wall at y = 0, then x = 10, y = 8 and x = 0. Tests
// rely on this order when they leave out or replace one wall by its position.
const std::vector<Line> sides = {{{0, 0}, {10, 0}}, {{10, 0}, {10, 8}}, {{10, 8}, {0, 8}}, {{0, 8}, {0, 0}}};

/// Floor and ceiling of 10 x 8, and walls between them.
Scene Building(const std::vector<Line>& walls, double spacing = 0.055)
{
    Scene scene(spacing, 0.005);
    for (const double z : {0.0, height})
        scene.addRectangle({0, 0, z}, {10, 0, 0}, {0, 8, 0});
    // A wall needs only its ground line: the first edge vector is end minus start, the second goes
    // straight up from the floor to the ceiling.
    for (const auto& [start, end] : walls)
        scene.addRectangle({start.x, start.y, 0}, {end.x - start.x, end.y - start.y, 0}, {0, 0, height});
    return scene;
}

/// Takes a line of the result back to where the building was made.
Line Locate(const Segment2dRecord& line, const double (&toWorld)[16], const Site& site)
{
    const auto locatePoint = [&](double x, double y) {
        // Multiplies one row of the row-major 4 x 4 matrix with (x, y, 0, 1). Plan coordinates
        // have no z, so entry 4 * i + 2 is left out; row(1), for instance, uses entries 4, 5 and
        // 7.
        const auto row = [&](int i) {
            return toWorld[4 * i] * x + toWorld[4 * i + 1] * y + toWorld[4 * i + 3];
        };
        const RyGePoint3d p = {row(0), row(1), row(2)};
        // Projecting drops the distance from the site's base plane, so a plan at the wrong height
        // would go unnoticed unless it were checked here first.
        EXPECT_NEAR(site.frame().height(p), 0.0, 0.03);
        return site.frame().project(p);
    };
    return {locatePoint(line.startX, line.startY), locatePoint(line.endX, line.endY)};
}

double DistanceFromLine(const RyGePoint2d& p, const Line& line)
{
    // The cross product of direction and offset, divided by the length, gives the distance from
    // the endless line, not from the segment. For a line from (0, 0) to (10, 0) and the point (12,
    // 1) that is 10 / 10 = 1, although the point lies beyond the end. A line of no length would
    // divide by zero.
    const RyGeVector2d along = line.end - line.start, d = p - line.start;
    return std::abs(along.x * d.y - along.y * d.x) / along.length();
}

/// Each of the lines must be there once, either way round, with its ends not farther off than `tolerance`.
void ExpectLines(const std::vector<Line>& found, const std::vector<Line>& expected, double tolerance)
{
    // With equal counts and one match for each expected line, a surplus line shows up even when
    // the expected ones are found.
    EXPECT_EQ(found.size(), expected.size());
    for (const Line& line : expected) {
        const auto matches = std::ranges::count_if(found, [&](const Line& f) {
            // Turns the found line round if its start is nearer to the expected end. For (0, 0) to
            // (10, 0), a found (10, 0) to (0, 0) has distances 10 and 0, so it is reversed before
            // the ends are compared.
            const bool isReversed = f.start.distanceTo(line.start) > f.start.distanceTo(line.end);
            const Line other = isReversed ? Line{f.end, f.start} : f;
            // The ends may slide along the wall by the tolerance, but sideways only 5 cm are
            // allowed. Without the second limit, a tolerance of 0.4 would also accept a line lying
            // next to the wall.
            return other.start.distanceTo(line.start) < tolerance &&
                   other.end.distanceTo(line.end) < tolerance && DistanceFromLine(f.start, line) < 0.05 &&
                   DistanceFromLine(f.end, line) < 0.05;
        });
        EXPECT_EQ(matches, 1) << "(" << line.start.x << ", " << line.start.y << ") to (" << line.end.x << ", "
                              << line.end.y << ")";
    }
}

// Runs each building at each site and compares four outputs with the known layout: walls,
// openings, axes and the points of the plan.
TEST(FloorPlan, HasWallsOpeningsAndAxes)
{
    struct Case {
        const char* what;
        std::vector<Line> walls, expectedWalls, openings, axes;
    };
    // The room without its wall at y = 0, which some cases replace with pieces.
    const std::vector<Line> threeSides(sides.begin() + 1, sides.end());
    const auto withSides = [&](std::vector<Line> walls, const std::vector<Line>& others) {
        walls.insert(walls.begin(), others.begin(), others.end());
        return walls;
    };
    // The gap widths decide what is expected. Gaps of 0.9 and 1.0 are bridged: the wall stays one
    // line and the gap is listed as an opening. The gap of 3.0 splits the wall in two and gives no
    // opening. The axis runs through in either case.
    const Case cases[] = {
        {"a room", sides, sides, {}, sides},
        {"a door in a wall",
         withSides({{{0, 0}, {3, 0}}, {{3.9, 0}, {10, 0}}}, threeSides),
         sides,
         {{{3, 0}, {3.9, 0}}},
         sides},
        {"a wall with a wide gap",
         withSides({{{0, 0}, {3, 0}}, {{6, 0}, {10, 0}}}, threeSides),
         withSides({{{0, 0}, {3, 0}}, {{6, 0}, {10, 0}}}, threeSides),
         {},
         sides},
        {"two rooms",
         withSides({{{4, 0}, {4, 5}}, {{4, 6}, {4, 8}}}, sides),
         withSides({{{4, 0}, {4, 8}}}, sides),
         {{{4, 5}, {4, 6}}},
         withSides({{{4, 0}, {4, 8}}}, sides)},
    };
    for (const Case& c : cases) {
        const Scene scene = Building(c.walls);
        for (const Site& site : sites) {
            SCOPED_TRACE(testing::Message() << c.what << ", " << site.what);
            std::vector<Point3d> points = site.place(scene);
            // One stray point far from the building, which must not change what is found.
            points.push_back({1e7, 1e7, -1e7});
            TestData data(points);
            FloorPlanResult result;
            // An assertion and not an expectation, since the comparisons below mean nothing
            // without a result.
            ASSERT_EQ(GenerateFloorPlan(data.handle, {.upDirection = ToVector3d(site.up)}, result, nullptr),
                      ErrorCode::Success);

            const auto locate = [&](const std::vector<Segment2dRecord>& lines) {
                std::vector<Line> located;
                for (const Segment2dRecord& line : lines)
                    located.push_back(Locate(line, result.toWorld, site));
                return located;
            };
            // Walls come as curve records with the ends of a line in d0 to d3. They are copied
            // into segments so that one function can locate the three kinds of line.
            std::vector<Segment2dRecord> walls;
            for (const CurveRecord2d& wall : result.wallLines) {
                EXPECT_EQ(wall.kind, CurveRecord2d::line);
                walls.push_back({wall.d0, wall.d1, wall.d2, wall.d3});
            }
            ExpectLines(locate(walls), c.expectedWalls, 0.25);
            // In this result, wallLineSegments carries the bridged gaps and not the pieces of wall
            // beside them, hence the comparison with the openings.
            ExpectLines(locate(result.wallLineSegments), c.openings, 0.1);
            // Axis lines reach somewhat beyond the building.
            ExpectLines(locate(result.planSegments), c.axes, 0.4);

            // The points of the plan are expected below the plane of its lines, by four times the
            // density value taken from the same data. The distance therefore follows the sampling
            // and is no fixed number.
            const double below = 4.0 * data.handle.getDensity(1000, 5);
            for (const Point3d& p : result.planPoints) {
                const RyGePoint2d place = site.frame().project(ToRyGePoint3d(p));
                // Measures from endless lines, so a point in a doorway still counts as lying on
                // its wall. What this catches is points left over from the inside of a room.
                const bool isOnWall = std::ranges::any_of(
                    c.expectedWalls, [&](const Line& wall) { return DistanceFromLine(place, wall) < 0.05; });
                ASSERT_TRUE(isOnWall) << place.x << ", " << place.y;
                ASSERT_NEAR(site.frame().height(ToRyGePoint3d(p)), -below, 0.03);
            }
        }
    }
}

/// A room as a scanner in it sees it, with rays a degree apart.
std::vector<Point3d> ScanRoom(const RyGePoint3d& size, const RyGePoint3d& scanner)
{
    constexpr double degree = std::numbers::pi / 180.0;
    // The engine is made anew with the same seed on each call, so equal arguments give equal
    // points.
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0.0, 0.003);
    // Distance along the ray to one of two opposite faces: the far one at `side` if the ray goes
    // up that axis, otherwise the one at 0. With side 11, start 3.5 and slope 0.5 it is 7.5 / 0.5
    // = 15; with slope -0.5 it is -3.5 / -0.5 = 7.
    const auto reach = [](double side, double start, double slope) {
        return ((slope > 0.0 ? side : 0.0) - start) / slope;
    };
    std::vector<Point3d> points;
    // The angle is counted from straight up, and the last ring is at 149.5 degrees, which leaves a
    // bare patch of floor below the scanner. The 150 rings of 360 rays give 54,000 points.
    for (double polar = 0.5; polar < 150.0; polar += 1.0) {
        // Starting at 0.1, and the polar angle at 0.5, keeps rays off the exact directions of the
        // axes, where a slope of zero would make the division in `reach` infinite.
        for (double azimuth = 0.1; azimuth < 360.0; azimuth += 1.0) {
            const double flat = std::sin(polar * degree);
            const RyGeVector3d ray = {flat * std::cos(azimuth * degree), flat * std::sin(azimuth * degree),
                                      std::cos(polar * degree)};
            // The nearest of the three faces is the one the ray hits. This holds only while the
            // scanner is inside the room, where the three distances are positive.
            const double length = std::min({reach(size.x, scanner.x, ray.x), reach(size.y, scanner.y, ray.y),
                                            reach(size.z, scanner.z, ray.z)});
            // The noise acts along the ray only, as an error of distance, and leaves the direction
            // as it is.
            points.push_back(ToPoint3d(scanner + (length + noise(random)) * ray));
        }
    }
    return points;
}

// Adds up the distances between the ends in the plan. It does not look at the kind of curve, so
// the sum is right for straight walls only.
double LengthOfWalls(const FloorPlanResult& plan)
{
    double length = 0.0;
    for (const CurveRecord2d& wall : plan.wallLines)
        length += std::hypot(wall.d2 - wall.d0, wall.d3 - wall.d1);
    return length;
}

TEST(FloorPlan, HasAllWallsOfARoomSeenFromOnePlace)
{
    // On the far wall, points lie up to 15 or 25 cm apart.
    for (const auto& [length, share] : {std::pair(11.0, 0.97), {17.0, 0.8}}) {
        SCOPED_TRACE(length);
        // The scanner stands 3.5 from one end, so the far wall is 7.5 or 13.5 away. A degree there
        // spans about 0.13 or 0.24 where the ray meets it squarely, and more at a slant.
        TestData data(ScanRoom({length, 5.0, 2.8}, {3.5, 2.0, 1.5}));
        FloorPlanResult result;
        ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.wallLines.size(), 4U);
        // The full perimeter is 32 for the shorter room and 44 for the longer one, so at least
        // 31.04 and 35.2 must be found. The lower share allows for the thinner points on the
        // farther wall.
        EXPECT_GT(LengthOfWalls(result), share * 2.0 * (length + 5.0));
    }
}

TEST(FloorPlan, HasAllWallsOfARoomWithRaysFromNowhere)
{
    const RyGePoint3d scanner = {3.5, 2.0, 1.5};
    for (const double range : {20.0, 5000.0}) {
        SCOPED_TRACE(range);
        std::vector<Point3d> points = ScanRoom({6.0, 4.0, 2.8}, scanner);
        // Moves every thirtieth point along its own ray to a fixed distance from the scanner,
        // outside the room. As a ring has 360 rays, the same twelve directions are hit in each
        // ring, and the strays line up in upright planes instead of scattering evenly.
        for (std::size_t i = 0; i < points.size(); i += 30)
            points[i] = ToPoint3d(scanner + range * (ToRyGePoint3d(points[i]) - scanner).normalized());
        TestData data(points);
        FloorPlanResult result;
        ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.wallLines.size(), 4U);
        // 20.0 is the perimeter, 2 * (6 + 4), so no more than 0.6 of wall may be lost.
        EXPECT_GT(LengthOfWalls(result), 0.97 * 20.0);
    }
}

TEST(FloorPlan, HasAllWallsOfARoomTakenInLines)
{
    // Neighbouring points are twenty times closer along a line than across, so a search that
    // expects even spacing would see separate stripes instead of a surface.
    constexpr double betweenLines = 0.2, alongLine = 0.01, length = 8.0, width = 5.0;
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0.0, 0.002);
    std::vector<Point3d> points;
    const auto add = [&](double x, double y, double z) {
        points.push_back({x + noise(random), y + noise(random), z + noise(random)});
    };
    // The beam of the scanner turns about x, and about y when it comes back.
    for (double x = 0.0; x <= length; x += betweenLines) {
        // This pass draws rings around the room at a fixed x: up both long walls and across floor
        // and ceiling. It leaves the end walls to the second pass.
        for (double z = 0.0; z <= height; z += alongLine) {
            add(x, 0.0, z);
            add(x, width, z);
        }
        for (double y = 0.0; y <= width; y += alongLine) {
            add(x, y, 0.0);
            add(x, y, height);
        }
    }
    // The second pass adds only the two end walls, at a fixed y.
    for (double y = 0.0; y <= width; y += betweenLines) {
        for (double z = 0.0; z <= height; z += alongLine) {
            add(0.0, y, z);
            add(length, y, z);
        }
    }
    TestData data(points);
    FloorPlanResult result;
    ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.wallLines.size(), 4U);
    EXPECT_GT(LengthOfWalls(result), 0.95 * 2.0 * (length + width));
}

// Points spread over a level outside must not add walls, nor be taken for a floor when the levels
// are extracted from the same data.
TEST(FloorPlan, OfABuildingWithAViewOutOfItsWindows)
{
    const std::vector<Point3d> building = Building(sides).hostPoints();
    // The lawn lies just below the floor or far below it, and once it is both close and dense:
    // 5000 points on 100 x 100 are one for every 2 square units, against one for every 100 in the
    // other cases.
    for (const auto& [lawn, seen] : {std::pair(-0.5, 100), {-6.0, 100}, {-0.3, 5000}}) {
        SCOPED_TRACE(testing::Message() << seen << " points at " << lawn);
        std::mt19937 random(1);
        std::uniform_real_distribution<double> anywhere(-50.0, 50.0);
        std::vector<Point3d> points = building;
        for (int i = 0; i < seen; ++i)
            points.push_back({anywhere(random), anywhere(random), lawn});
        TestData data(points);
        FloorPlanResult plan;
        ASSERT_EQ(GenerateFloorPlan(data.handle, {}, plan, nullptr), ErrorCode::Success);
        EXPECT_EQ(plan.wallLines.size(), 4U);
        LevelExtractResult levels;
        ASSERT_EQ(ExtractLevelLocation(data.handle, {}, levels, nullptr), ErrorCode::Success);
        // Both levels are read by index below, so the count has to be settled first. The floor is
        // expected before the ceiling.
        ASSERT_EQ(levels.levelPoints.size(), 2U);
        EXPECT_NEAR(levels.levelPoints[0].z, 0.0, 0.06);
        EXPECT_NEAR(levels.levelPoints[1].z, height, 0.06);
    }
}

// Walls may be found only within the flat and its outer walls, though the view takes in other
// houses.
TEST(FloorPlan, OfAFlatAmongTallerHouses)
{
    const Rooms rooms({.columns = 2, .view = View::houses}, 5);
    const Scan scan = TakeScan(rooms.place, ScanKind::thinnedTo5, 5, {30'000, 30'000});
    TestData data(scan.points);
    FloorPlanResult result;
    ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
    double sum = 0.0;
    for (const CurveRecord2d& wall : result.wallLines) {
        sum += std::hypot(wall.d2 - wall.d0, wall.d3 - wall.d1);
        for (const auto& [x, y] : {std::pair(wall.d0, wall.d1), {wall.d2, wall.d3}}) {
            // With z upwards, plans have both coordinates exchanged.
            const RyGePoint3d place = scan.toPlace(Point3d{y, x, 0.0});
            // The middle of the range with half its width as tolerance is a check of bounds: x has
            // to lie between -outerWall and length + outerWall. The next line does the same for y.
            EXPECT_NEAR(place.x, rooms.length / 2.0, rooms.length / 2.0 + Rooms::outerWall);
            EXPECT_NEAR(place.y, rooms.depth / 2.0, rooms.depth / 2.0 + Rooms::outerWall);
        }
    }
    // A lower bound only. Together with the bounds above, it tells that most of an outline's
    // length was found, but not which walls it came from.
    EXPECT_GT(sum, 0.9 * 2.0 * (rooms.length + rooms.depth));
}

TEST(FloorPlan, HasTheWallsOfHighAndLowRoomsDespiteReflections)
{
    constexpr double pit = -3.5;
    Scene scene(0.055, 0.005);
    scene.addRectangle({0, 0, height}, {10, 0, 0}, {0, 8, 0});
    // The left half has its floor at 0, the right half at the pit, and both reach up to the one
    // ceiling above.
    for (const auto& [left, floor] : {std::pair(0.0, 0.0), {5.0, pit}}) {
        scene.addRectangle({left, 0, floor}, {5, 0, 0}, {0, 8, 0});
        scene.addRectangle({left, 0, floor}, {5, 0, 0}, {0, 0, height - floor});
        scene.addRectangle({left, 8, floor}, {5, 0, 0}, {0, 0, height - floor});
        // Twice `left` gives the outer wall of each half: x = 0 for the left and x = 10 for the
        // right.
        scene.addRectangle({2 * left, 0, floor}, {0, 8, 0}, {0, 0, height - floor});
    }
    scene.addRectangle({5, 0, pit}, {0, 8, 0}, {0, 0, height - pit});
    // Divides the higher room only, so this wall covers 3.0 of the 6.5 between the lowest floor
    // and the ceiling.
    scene.addRectangle({0, 4, 0}, {5, 0, 0}, {0, 0, height});
    std::vector<Point3d> points = scene.hostPoints();
    // Two slanting rows of ten points leave the building above and below, up to 9.3 and down to
    // -9.8. Taking the height of the building from its outermost points would make each wall look
    // too low.
    for (int i = 0; i < 10; ++i) {
        points.push_back({1.0 * i, 4.5, height + 0.7 * i});
        points.push_back({1.0 * i, 3.5, pit - 0.7 * i});
    }
    TestData data(points);
    FloorPlanResult result;
    ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
    // Six walls: two of 10 along the building, three of 8 across it, and the one of 5 in the
    // higher room, 49 in total. The long walls must come out as one line each although their
    // halves start at different floors.
    EXPECT_EQ(result.wallLines.size(), 6U);
    EXPECT_NEAR(LengthOfWalls(result), 49.0, 1.0);
}

TEST(FloorPlan, TellsCupboardsAndBeamsFromWalls)
{
    Scene scene = Building(sides);
    scene.addRectangle({3, 3, 0}, {2, 0, 0}, {0, 0, 2});
    scene.addRectangle({0, 5, height - 0.6}, {10, 0, 0}, {0, 0, 0.6});
    TestData data(scene.hostPoints());
    // The cupboard is 2.0 high in a room of 3.0, about 0.67 of it, so it passes at a ratio of 0.5
    // and fails at 0.8. The beam covers 0.2 and fails at both.
    for (const auto& [ratio, lines] : {std::pair(0.5, 5U), {0.8, 4U}}) {
        FloorPlanResult result;
        ASSERT_EQ(GenerateFloorPlan(data.handle, {.columnRatio = ratio}, result, nullptr),
                  ErrorCode::Success);
        EXPECT_EQ(result.wallLines.size(), lines) << ratio;
    }
}

TEST(FloorPlan, TellsABeamOnAColumnFromWalls)
{
    // Of the column, a scanner on the floor sees more than of the beam that it bears.
    std::vector<Point3d> points = Building(sides).hostPoints();
    // At a third of the spacing, the column gets about nine times as many points for its area as
    // the beam. Together they fill the full height, but only from x = 4 to 4.5.
    Scene beam(0.15, 0.005), column(0.05, 0.005);
    beam.addRectangle({0, 5, height - 0.6}, {10, 0, 0}, {0, 0, 0.6});
    column.addRectangle({4, 5, 0}, {0.5, 0, 0}, {0, 0, height - 0.6});
    for (const Scene& scene : {beam, column})
        std::ranges::copy(scene.hostPoints(), std::back_inserter(points));
    TestData data(points);
    FloorPlanResult result;
    ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.wallLines.size(), 4U);
}

TEST(FloorPlan, HasAWallBehindCupboards)
{
    // Of the wall at y = 8, only a strip 0.4 wide is seen over the full height. The rest shows
    // just above the cupboards, whose front stands 0.6 before it.
    Scene scene = Building({sides[0], sides[1], sides[3], {{5, 8}, {5.4, 8}}});
    scene.addRectangle({0, 8, 2.3}, {10, 0, 0}, {0, 0, height - 2.3});
    scene.addRectangle({0, 7.4, 0}, {10, 0, 0}, {0, 0, 2.3});
    TestData data(scene.hostPoints());
    FloorPlanResult result;
    // The cupboard front covers 2.3 of 3.0, about 0.77, and so stays just under the ratio.
    ASSERT_EQ(GenerateFloorPlan(data.handle, {.columnRatio = 0.8}, result, nullptr), ErrorCode::Success);
    // The first coordinate in the plan is the building's y here. Asking it of both ends leaves out
    // the walls along y, which reach 8 with one end only.
    const auto isBehind = [](const CurveRecord2d& wall) { return wall.d0 > 7.9 && wall.d2 > 7.9; };
    EXPECT_EQ(std::ranges::count_if(result.wallLines, isBehind), 1);
}

TEST(FloorPlan, HasWallsAboveAndBelowWideWindows)
{
    struct Case {
        const char* what;
        std::vector<Line> otherWalls;
        double y, sill;
        int storeys;
    };
    const std::vector<Line> threeSides(sides.begin() + 1, sides.end());
    // The window wall takes the place of the missing side at y = 0, or stands at y = 5 inside a
    // complete room. Below and above the glass it covers 0.5 or 1.3 of the height of 3.0.
    const Case cases[] = {{"a glass front", threeSides, 0.0, 0.1, 1},
                          {"a window between rooms", sides, 5.0, 0.9, 1},
                          {"a house", threeSides, 0.0, 0.9, 3}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Scene storey = Building(c.otherWalls);
        storey.addRectangle({0, c.y, 0}, {10, 0, 0}, {0, 0, c.sill});
        storey.addRectangle({0, c.y, height - 0.4}, {10, 0, 0}, {0, 0, 0.4});
        std::vector<Point3d> points;
        // Storeys repeat every 3.3, which leaves 0.3 between a ceiling and the next floor. Their
        // walls coincide in the plan, so three storeys must still give the count of one.
        for (int i = 0; i < c.storeys; ++i) {
            for (const Point3d& p : storey.hostPoints())
                points.push_back({p.x, p.y, p.z + 1.1 * height * i});
        }
        TestData data(points);
        FloorPlanResult result;
        ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.wallLines.size(), c.otherWalls.size() + 1);
    }
}

TEST(FloorPlan, HasTheWallsOfAFlatHighAboveTheStreet)
{
    std::vector<Line> walls = sides;
    walls.push_back({{0, 5}, {10, 5}});
    Scene scene = Building(walls);
    // The street lies 9 below the floor and starts 5 in front of the flat, so none of it is
    // beneath the rooms. It must not stretch the height by which walls are judged.
    scene.addRectangle({0, -15, -3 * height}, {10, 0, 0}, {0, 10, 0});
    TestData data(scene.hostPoints());
    FloorPlanResult result;
    ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.wallLines.size(), walls.size());
}

TEST(FloorPlan, KeepsWhatTheHostCollects)
{
    TestData data(Building(sides).hostPoints());
    FloorPlanResult result;
    // The same result is used twice on purpose. Wall lines are replaced, so there are still 4,
    // while plan segments are appended, 4 for each call.
    for (int call = 0; call < 2; ++call)
        ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.wallLines.size(), 4);
    EXPECT_EQ(result.planSegments.size(), 8);

    // With both kinds of line switched off, the old wall lines are cleared, but the 8 plan
    // segments of the earlier calls stay. Whoever reuses a result has to reckon with them.
    const FloorPlanOption onlyPoints = {.extractSegments = false, .extractWallLines = false};
    ASSERT_EQ(GenerateFloorPlan(data.handle, onlyPoints, result, nullptr), ErrorCode::Success);
    EXPECT_FALSE(result.planPoints.empty());
    EXPECT_TRUE(result.wallLines.empty());
    EXPECT_EQ(result.planSegments.size(), 8);
}

TEST(FloorPlan, CanBeFollowedAndStopped)
{
    TestData data(Building(sides).hostPoints());
    FloorPlanResult result;
    // The stops are spread over the run so that different stages have to notice them. One result
    // serves the four rounds and must stay without plan points throughout.
    for (const double cancelAt : {0.05, 0.3, 0.55, 0.7}) {
        ProgressRecorder host(cancelAt);
        EXPECT_EQ(GenerateFloorPlan(data.handle, {}, result, &host), ErrorCode::Cancelled) << cancelAt;
        // The last progress reported may be less than 0.1 beyond the stop, which limits how long
        // the work goes on after a cancellation.
        EXPECT_LT(host.values.back(), cancelAt + 0.1);
        EXPECT_TRUE(result.planPoints.empty());
    }
    ProgressRecorder host;
    ASSERT_EQ(GenerateFloorPlan(data.handle, {}, result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());
    // The message is expected once for the whole run, not with each step of progress.
    EXPECT_EQ(host.messages, std::vector<std::string>{"Generate Floor Plan"});
}

TEST(FloorPlan, LeavesTheResultAloneWithoutABuilding)
{
    Scene floor(0.05, 0.005);
    floor.addRectangle({0, 0, 0}, {10, 0, 0}, {0, 8, 0});
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        Vector3d up;
        ErrorCode code;
    };
    // Data without a building gives Failed, and an up direction of no length gives InvalidInput.
    // At a spacing of 0.2 instead of 0.055, the same room has about a thirteenth of the points,
    // which is too few.
    const Case cases[] = {
        {"one point", {{1, 2, 3}}, {0, 0, 1}, ErrorCode::Failed},
        {"only a floor", floor.hostPoints(), {0, 0, 1}, ErrorCode::Failed},
        {"too few points", Building(sides, 0.2).hostPoints(), {0, 0, 1}, ErrorCode::Failed},
        {"no way up", Building(sides).hostPoints(), {0, 0, 0}, ErrorCode::InvalidInput},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(c.points);
        FloorPlanResult result;
        // An empty wall line serves as a marker: a call that cleared or filled the list before
        // failing would change the count of 1.
        result.wallLines.resize(1);
        EXPECT_EQ(GenerateFloorPlan(data.handle, {.upDirection = c.up}, result, nullptr), c.code);
        EXPECT_EQ(result.wallLines.size(), 1);
        // The last entry of a finished transform would normally be 1, so 0 shows that the matrix
        // was not written.
        EXPECT_EQ(result.toWorld[15], 0.0);
    }
}

}  // namespace
}  // namespace Norvane::Ko
