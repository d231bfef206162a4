/*
 * Checks how points measured in lines, close together along a line and farther apart across it,
 * get neighbours on the lines beside their own. The first tests take the steps singly:
 * `LineThrough` and `NextLines` search around one point of made-up lines, and `AddNextLines`
 * merges indices into a list. The later ones go through prepared data and look at what comes of it
 * in normals, stored neighbours, segments and grown planes. The last one guards the other side:
 * evenly spread points must keep exactly their plain nearest neighbours.
 */
#include "norvane/core/neighbours/ScanLines.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "norvane/api/PointDataOperations.h"
#include "norvane/api/Segments.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/neighbours/PointTree.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/LineScan.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko::detail {
namespace {

/// Points on lines along x, a unit apart; the lines are given by their y and z.
std::vector<RyGePoint3d> Lines(const std::vector<RyGePoint2d>& places)
{
    std::vector<RyGePoint3d> points;
    for (const RyGePoint2d& place : places) {
        // Each line has 101 points from x = -50 to 50, so index 50 is x = 0 on the first line
        // given. `LinesFound` relies on that, and a case must therefore name the line under test
        // first.
        for (int x = 0; x < 101; ++x)
            points.push_back({x - 50.0, place.x, place.y});
    }
    return points;
}

/// The y and z of what `NextLines` finds next to the first point, which is in the middle of the first line.
std::vector<RyGePoint2d> LinesFound(const std::vector<RyGePoint3d>& points)
{
    const PointTree tree(points);
    const RyGePoint3d& middle = points[50];
    std::vector<Neighbour> nearest;
    // 50 is again the index of the middle point itself.
    tree.findNearest(middle, neighboursInLine, nearest, 50);
    std::vector<RyGePoint3d> around;
    for (const Neighbour& neighbour : nearest)
        around.push_back(points[neighbour.index]);
    const std::optional<ScanLine> line = LineThrough(middle, around);
    std::vector<RyGePoint2d> found;
    // No line through the point gives the same empty list as a line with nothing beside it, so a
    // case that expects {} does not tell which of the two steps declined.
    if (!line) return found;
    NextLines nextLines;
    // The search chooses its own radii and gets the points of the tree through this callback,
    // always around the middle point.
    const auto visitWithin = [&](double radius, const auto& visit) {
        tree.forEachWithin(middle, radius, visit);
    };
    for (const NextLines::PointBeside& point : nextLines.find(*line, visitWithin))
        found.push_back({point.position.y, point.position.z});
    // Several points may be found on one line, and they share its y and z exactly, so sorting and
    // dropping equal pairs leaves one entry for each line. The lists expected below must hence be
    // in ascending order of y, then z.
    std::ranges::sort(found, {}, [](const RyGePoint2d& p) { return std::pair(p.x, p.y); });
    found.erase(std::ranges::unique(found).begin(), found.end());
    return found;
}

TEST(ScanLines, FindsTheNextOnesOnBothSides)
{
    struct Case {
        const char* what;
        std::vector<RyGePoint2d> lines, found;
    };
    const Case cases[] = {
        {"even grid", {{0, 0}, {-1, 0}, {1, 0}, {-2, 0}, {2, 0}}, {}},
        {"in a plane", {{0, 0}, {-8, 0}, {8, 0}, {-16, 0}, {16, 0}}, {{-8, 0}, {8, 0}}},
        {"far apart", {{0, 0}, {-90, 0}, {90, 0}}, {{-90, 0}, {90, 0}}},
        {"unequal", {{0, 0}, {-7, 0}, {12, 0}}, {{-7, 0}, {12, 0}}},
        {"the last line", {{0, 0}, {8, 0}, {16, 0}}, {{8, 0}}},
        {"something nearer in front", {{0, 0}, {-8, 0}, {8, 0}, {0, 6}}, {{-8, 0}, {8, 0}}},
        {"a wire", {{0, 0}}, {}},
        {"a wire far from all", {{0, 0}, {200, 0}}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(LinesFound(Lines(c.lines)), c.found);
    }
}

TEST(ScanLines, TakeThePlacesOfTheFarthestNeighbours)
{
    using List = std::vector<std::size_t>;
    const List nearest = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    struct Case {
        NeighboursOnNextLines onNextLines;
        List before, after;
    };
    // New indices push out the end of the list: four of them replace 7, 8, 9 and 10. In the third
    // case 3 is a neighbour already, so just 21 and 22 enter, for 9 and 10. A list of three is too
    // short to give up four places and stays as it is.
    const Case cases[] = {
        {{21, 31, 22, 32}, nearest, {1, 2, 3, 4, 5, 6, 21, 31, 22, 32}},
        {{21, 22, noNeighbour, noNeighbour}, nearest, {1, 2, 3, 4, 5, 6, 7, 8, 21, 22}},
        {{3, 21, 22, noNeighbour}, nearest, {1, 2, 3, 4, 5, 6, 7, 8, 21, 22}},
        {noNeighbours, nearest, nearest},
        {{21, 31, 22, 32}, {1, 2, 3}, {1, 2, 3}},
    };
    for (const Case& c : cases) {
        List neighbours = c.before;
        AddNextLines(c.onNextLines, neighbours);
        EXPECT_EQ(neighbours, c.after);
    }
}

TEST(ScanLines, NormalsAndNeighboursReachTheNextLine)
{
    for (const double ratio : {2.0, 5.0, 8.0, 15.0}) {
        SCOPED_TRACE(ratio);
        const LineScan scan(ratio);
        TestData inMemory(scan.points);
        TestDataOnDisk onDisk(scan.points);
        for (PCDataHandle* handle : {&inMemory.handle, &onDisk.handle}) {
            SCOPED_TRACE(handle == &onDisk.handle);
            PCDataBase& data = *GetPreparedPCData(*handle, DummyProgress::instance());
            KNNProducer index(&scan.points);
            std::vector<std::size_t> neighbours;
            std::size_t right = 0, connected = 0, looked = 0;
            for (std::size_t i = 0; i < data.size(); i += 5) {
                ++looked;
                const Point3d p = data.pointAt(i);
                // The data may number its points otherwise than `scan.points`, so the position is
                // looked up again: the nearest point of the scan gives the index that `isRight`
                // needs.
                index.ProduceKNN({p.x, p.y, p.z}, neighbours, true);
                right += scan.isRight(neighbours.front(), data.normalAt(i));
                ASSERT_TRUE(data.getKNNOfIndex(i, neighbours));
                ASSERT_EQ(neighbours.size(), 10U);
                // A neighbour with another y lies on another line; one such neighbour is enough to
                // connect the point.
                connected +=
                    std::ranges::any_of(neighbours, [&](std::size_t j) { return data.pointAt(j).y != p.y; });
            }
            EXPECT_GT(static_cast<double>(right), 0.95 * static_cast<double>(looked));
            EXPECT_GT(static_cast<double>(connected), 0.95 * static_cast<double>(looked));
        }
    }
}

TEST(ScanLines, NoiseAsLargeAsTheStepHidesNoLines)
{
    const LineScan scan(8.0, 0.01);
    TestData handle(scan.points);
    const PCDataBase& data = *GetPreparedPCData(handle.handle, DummyProgress::instance());
    std::size_t right = 0;
    // Here index i is used for both the scan and the data, which needs data that keep the order of
    // the points.
    for (std::size_t i = 0; i < data.size(); ++i)
        right += scan.isRight(i, data.normalAt(i));
    EXPECT_GT(static_cast<double>(right), 0.8 * static_cast<double>(data.size()));
}

TEST(ScanLines, FacesGrowFromLineToLine)
{
    const LineScan scan(10.0);
    TestData data(scan.points);
    NewData segments;
    ASSERT_EQ(SegmentPoints(data.handle, {}, segments.handles, nullptr), ErrorCode::Success);
    EXPECT_EQ(segments.handles.size(), 4U);
    std::size_t found = 0;
    // The step gives at least ten seeds, as long as the scan has ten points or more. A seed
    // without a plane is skipped and merely not counted, but a plane that is found must have the
    // right normal.
    for (std::size_t i = 0; i < scan.points.size(); i += scan.points.size() / 10) {
        Plane plane;
        if (PropagatePlane(data.handle, scan.points[i], {}, {}, plane, nullptr) != ErrorCode::Success)
            continue;
        EXPECT_TRUE(scan.isRight(i, plane.normal));
        ++found;
    }
    EXPECT_GE(found, 9U);
}

TEST(ScanLines, EvenPointsKeepTheirNearestNeighbours)
{
    for (const std::size_t count : {30, 100, 1005, 20'000}) {
        SCOPED_TRACE(count);
        const std::vector<Point3d> points = ScanOfHall(count).hostPoints();
        TestData handle(points);
        PCDataBase& data = *GetPreparedPCData(handle.handle, DummyProgress::instance());
        KNNProducer index(&points);
        std::vector<std::size_t> neighbours, nearest;
        for (std::size_t i = 0; i < points.size(); ++i) {
            data.getKNNOfIndex(i, neighbours);
            // With false the point itself is left out, as it is in the answer of `getKNNOfIndex`.
            // The lists are compared in order too, not only as sets.
            index.ProduceKNN(i, nearest, false);
            ASSERT_EQ(neighbours, nearest);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
