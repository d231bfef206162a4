/*
 * Builds four kinds of grid over known points and checks which points their cells hold and what a
 * refused build leaves behind. PCXYZSpace, PCXYSpace and PCXYSpace2D keep indices into the points,
 * while PCSpace keeps copies of them. The type of the last argument of BuildGrid decides its
 * meaning: an int is the number of points wanted per cell, a double is the cell size. PointsOfBox
 * supplies repeatable points, and ExpectAllPoints walks a grid of cubes to find them again.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/PCSpace.h"
#include "norvane/core/grids/PCXYSpace.h"
#include "norvane/core/grids/PCXYSpace2D.h"
#include "norvane/core/grids/PCXYZSpace.h"

namespace Norvane::Ko {
namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
constexpr double infinity = std::numeric_limits<double>::infinity();

/// Random points of a box, with two opposite corners first.
std::vector<Point3d> PointsOfBox(const RyGePoint3d& low, const RyGeVector3d& sides, std::size_t count)
{
    // The fixed seed repeats the same points in each run. The two corners pin the bounding box, so
    // the tests can work out cell counts from the sides.
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    std::vector<Point3d> points = {ToPoint3d(low), ToPoint3d(low + sides)};
    while (points.size() < count) {
        const double x = share(engine), y = share(engine), z = share(engine);
        points.push_back({low.x + x * sides.x, low.y + y * sides.y, low.z + z * sides.z});
    }
    return points;
}

std::vector<RyGePoint2d> WithoutHeights(const std::vector<Point3d>& points)
{
    std::vector<RyGePoint2d> result;
    for (const Point3d& p : points)
        result.push_back({p.x, p.y});
    return result;
}

/// Each point must be in the cell where it lies and nowhere else, in the order of the points.
void ExpectAllPoints(PCXYZSpace& grid, const std::vector<Point3d>& points)
{
    // Adding up the cells catches points that were dropped or stored twice, which a look at single
    // cells would miss.
    std::size_t count = 0;
    for (int i = 0; i < grid.GetSizeX(); ++i) {
        for (int j = 0; j < grid.GetSizeY(); ++j) {
            for (int k = 0; k < grid.GetSizeZ(); ++k) {
                BBox box = grid.GetGridBox(i, j, k);
                // A point on the face between two cells may miss its box by a rounding error,
                // hence the slack.
                box.grow(1e-9);
                const std::vector<int>& indices = grid.GetGrid(i, j, k)->GetPtIndices();
                count += indices.size();
                EXPECT_TRUE(std::ranges::is_sorted(indices));
                for (const int n : indices)
                    EXPECT_TRUE(box.surrounds(ToRyGePoint3d(points[n])));
            }
        }
    }
    EXPECT_EQ(count, points.size());
}

TEST(Grids, CubesChooseTheirSize)
{
    struct Case {
        const char* what;
        RyGePoint3d low;
        RyGeVector3d sides;
        std::size_t pointCount;
        int pointsPerCell;
        double cellSize;
    };
    // The number of cells along a side is rounded up: 6.9 becomes 7, and the cube root of 41,
    // about 3.4, becomes 4. Points in one place get a box 2e-6 wide; 50 / 10 = 5 cells with points
    // make 16 cells, and the root 2.5 becomes 3.
    const Case cases[] = {
        // 100 cells with points make 333 cells, which are 6.9 along each side.
        {"cube", {0, 0, 0}, {10, 10, 10}, 1000, 10, 10.0 / 7},
        // Cubes as long as the shortest side, of which 4 x 2 x 1 share 333 cells: 41 each.
        {"room", {5e5, 4e6, 100}, {40, 20, 10}, 1000, 10, 10.0 / 4},
        {"fewer points than asked for", {0, 0, 0}, {10, 10, 10}, 20, 30, 10.0},
        {"one place", {1, 2, 3}, {0, 0, 0}, 50, 10, 2e-6 / 3},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<Point3d> points = PointsOfBox(c.low, c.sides, c.pointCount);
        PCDataDefault data(points);
        PCXYZSpace grid;
        grid.BuildGrid(data, c.pointsPerCell);
        EXPECT_NEAR(grid.GetCellDimension() / c.cellSize, 1.0, 1e-6);
        ExpectAllPoints(grid, points);
    }
}

TEST(Grids, CubesAreTheSameInEveryUnit)
{
    // Dividing by the unit makes the sizes comparable. A margin of fixed width around the points
    // would show here: 1e-6 on a side of 0.003 is far more than the tolerance allows.
    const auto cellSizeIn = [](double unit) {
        PCDataDefault data(PointsOfBox({0, 0, 0}, unit * RyGeVector3d{6, 4, 3}, 1000));
        PCXYZSpace grid;
        grid.BuildGrid(data, 10);
        return grid.GetCellDimension() / unit;
    };
    for (const double unit : {1000.0, 0.001})
        EXPECT_NEAR(cellSizeIn(unit), cellSizeIn(1.0), 1e-12);
}

TEST(Grids, AtMostAMillionCubes)
{
    struct Case {
        const char* what;
        RyGeVector3d sides;
        double cellSize, usedSize;
    };
    // A side of 97.5 gives 100 cells of size 1, and 100 cubed is the limit. With 98.5 there are
    // 101 layers, so 1,010,000 cubes, and the size doubles to 2. From 1e-12 it takes 40 doublings,
    // to about 1.1, until the cubes are few enough.
    const Case cases[] = {
        {"exactly a million", {97.5, 97.5, 97.5}, 1.0, 1.0},
        {"one layer more", {97.5, 97.5, 98.5}, 1.0, 2.0},
        {"far too many", {100, 100, 100}, 1e-12, 1e-12 * (1LL << 40)},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<Point3d> points = PointsOfBox({0, 0, 0}, c.sides, 100);
        PCDataDefault data(points);
        PCXYZSpace grid;
        grid.BuildGrid(data, c.cellSize);
        EXPECT_DOUBLE_EQ(grid.GetCellDimension(), c.usedSize);
        ExpectAllPoints(grid, points);
    }

    // Flat along an axis: the sides differ by a factor of 50 million.
    const std::vector<Point3d> points = PointsOfBox({0, 0, 0}, {100, 100, 0}, 10000);
    PCDataDefault data(points);
    PCXYZSpace grid;
    grid.BuildGrid(data, 10);
    EXPECT_GT(grid.GetSizeX() * grid.GetSizeY(), 100000);
    ExpectAllPoints(grid, points);
}

TEST(Grids, WiderCellsGetThePointsThatAreLeft)
{
    const std::vector<Point3d> points = PointsOfBox({5e5, 4e6, 100}, {40, 20, 10}, 1000);
    PCDataDefault data(points);
    PCXYZSpace grid;
    grid.BuildGrid(data, 2.0);
    grid.WidenCells(data, 1.5);
    EXPECT_DOUBLE_EQ(grid.GetCellDimension(), 3.0);
    ExpectAllPoints(grid, points);

    int i = 0, j = 0, k = 0;
    PCIndexGrid& cell = *grid.GetGrid(ToRyGePoint3d(points[7]), i, j, k);
    // Taken by value, because ClearPoints empties the list in the cell.
    const std::vector<int> taken = cell.GetPtIndices();
    cell.ClearPoints();
    // Cells of 3.0 times 100 are wider than the box, so the remaining points meet in one cell.
    // Those cleared above must not return, although data still holds them.
    grid.WidenCells(data, 100.0);
    const std::vector<int>& left = grid.GetGrid(0, 0, 0)->GetPtIndices();
    EXPECT_EQ(left.size() + taken.size(), points.size());
    for (const int n : taken)
        EXPECT_FALSE(std::ranges::binary_search(left, n));
}

TEST(Grids, UnusableRequestsChangeNothing)
{
    PCDataDefault data(PointsOfBox({0, 0, 0}, {10, 5, 5}, 100)), nothing(std::vector<Point3d>{});
    PCDataDefault endless(std::vector<Point3d>{{0, 0, 0}, {infinity, 1, 1}});
    PCXYZSpace cubes;
    PCXYSpace columns;
    PCSpace copies;
    PCXYSpace2D plane;
    std::vector<RyGePoint2d> planePoints = {{0, 0}, {10, 5}};
    cubes.BuildGrid(data, 1.0);
    columns.BuildGrid(data, 1.0);
    copies.BuildGrid(data, 10);
    plane.BuildGrid(planePoints, 1.0);
    // These sizes come from the four builds above. For the copies, 100 / 10 = 10 cells with points
    // make 33 cells, and the cube root 3.2 is rounded up to 4.
    const auto expectUnchanged = [&] {
        EXPECT_EQ(cubes.GetSizeX(), 13);
        EXPECT_EQ(columns.GetSizeX(), 13);
        EXPECT_EQ(plane.GetSizeX(), 13);
        EXPECT_EQ(copies.GetSize(), 4);
        EXPECT_FALSE(cubes.GetGrid(1, 1, 1)->IsEmpty());
    };

    // A successful build widens the box it is given. This one must still equal the box of the grid
    // at the end, so a refused size leaves it alone.
    BBox box = cubes.GetBoundingBox();
    for (const double cellSize : {0.0, -1.0, nan, infinity}) {
        cubes.BuildGrid(data, cellSize);
        cubes.BuildGrid(data, box, cellSize);
        columns.BuildGrid(data, cellSize);
        plane.BuildGrid(planePoints, cellSize);
        expectUnchanged();
    }
    for (PCDataBase* unusable : {&nothing, &endless}) {
        cubes.BuildGrid(*unusable, 1.0);
        cubes.BuildGrid(*unusable, 10);
        columns.BuildGrid(*unusable, 1.0);
        copies.BuildGrid(*unusable, 10);
        expectUnchanged();
    }
    cubes.BuildGrid(data, 0);
    copies.BuildGrid(data, 0);
    plane.BuildGrid({}, 1.0);
    expectUnchanged();
    EXPECT_EQ(box.minimum, cubes.GetBoundingBox().minimum);
}

TEST(Grids, GivenBoxIsWidenedAndLeavesPointsOut)
{
    PCDataDefault data(std::vector<Point3d>{{0, 0, 0}, {1, 1, 1}, {2, 2, 2}, {9, 9, 9}});
    BBox box = {{1, 1, 1}, {3, 3, 3}};
    PCXYZSpace grid;
    // Points 0 and 3 lie outside the given box and are left out. The box moves out by 1e-7 of its
    // side, here 2e-7 for a side of 2, and a cell size of 10 covers it with one cell.
    grid.BuildGrid(data, box, 10.0);
    EXPECT_EQ(grid.GetGrid(0, 0, 0)->GetPtIndices(), (std::vector<int>{1, 2}));
    EXPECT_EQ(box.minimum, (RyGePoint3d{1 - 2e-7, 1 - 2e-7, 1 - 2e-7}));
    EXPECT_EQ(box.maximum, (RyGePoint3d{3 + 2e-7, 3 + 2e-7, 3 + 2e-7}));

    // Where a box has no inside, nothing lies in it.
    BBox reversed = {{0, 5, 0}, {5, 0, 5}};
    PCXYZSpace empty;
    empty.BuildGrid(data, reversed, 1.0);
    EXPECT_EQ(empty.GetSizeY(), 1);
    EXPECT_TRUE(empty.GetGrid(0, 0, 0)->IsEmpty());

    // The flag serves as a marker: the point of the first update lies outside the box, so the cell
    // must stay as it is.
    grid.GetGrid(0, 0, 0)->SetFlag(3);
    grid.UpdateGrid(0, {0, 0, 0});
    EXPECT_EQ(grid.GetGrid(0, 0, 0)->GetFlag(), 3);
    // A point inside is added under the index it is given, though data has only four points, and
    // the flag goes back to 0.
    grid.UpdateGrid(7, {1.5, 1.5, 1.5});
    EXPECT_EQ(grid.GetGrid(0, 0, 0)->GetPtIndices(), (std::vector<int>{1, 2, 7}));
    EXPECT_EQ(grid.GetGrid(0, 0, 0)->GetFlag(), 0);
}

TEST(Grids, ColumnsReachThroughTheWholeHeight)
{
    const std::vector<Point3d> points = PointsOfBox({0, 0, 0}, {10, 5, 20}, 500);
    PCDataDefault data(points);
    PCXYSpace grid;
    grid.BuildGrid(data, 1.0);
    EXPECT_EQ(grid.GetSizeX(), 13);
    EXPECT_EQ(grid.GetSizeY(), 8);
    for (std::size_t n = 0; n < points.size(); ++n) {
        int i = -1, j = -1;
        PCIndexGrid* cell = grid.GetGrid(ToRyGePoint3d(points[n]), i, j);
        ASSERT_TRUE(cell != nullptr && cell == grid.GetGrid(i, j));
        EXPECT_EQ(std::ranges::count(cell->GetPtIndices(), static_cast<int>(n)), 1);
        EXPECT_TRUE(grid.GetGridBox(i, j).surrounds(ToRyGePoint3d(points[n])));
    }
    int i = -1, j = -1;
    // The columns end with the box: 25 is above the height of 20. A failed lookup leaves i and j
    // as they were.
    EXPECT_EQ(grid.GetGrid({5, 2, 25}, i, j), nullptr);
    EXPECT_EQ(grid.GetGrid(13, 0), nullptr);
    EXPECT_TRUE(i == -1 && j == -1);

    // Columns are not widened to keep their number down, as cubes are. This size asks for about a
    // million by half a million of them.
    EXPECT_THROW(grid.BuildGrid(data, 1e-5), std::bad_alloc);
}

TEST(Grids, PlaneGridCoversOnlyItsPoints)
{
    PCXYSpace2D grid;
    EXPECT_EQ(grid.GetBoundDimension(), RyGePoint2d{});
    EXPECT_EQ(grid.GetBoundingMin(), RyGePoint2d{});
    // What an earlier build covered is forgotten.
    for (const RyGePoint3d& low : {RyGePoint3d{-3, 7, 0}, RyGePoint3d{500000, 4000000, 0}}) {
        const std::vector<RyGePoint2d> points = WithoutHeights(PointsOfBox(low, {10, 10, 0}, 2000));
        // The bounds reach one cell and 1e-6 past the points on each side, so 10 becomes
        // 10.200002, which takes 103 cells of 0.1. Bounds kept from the first build would stretch
        // the second from -3 to 500010.
        grid.BuildGrid(points, 0.1);
        EXPECT_EQ(grid.GetSizeX(), 103);
        EXPECT_EQ(grid.GetSizeY(), 103);
        EXPECT_NEAR(grid.GetBoundingMin().x, low.x - 0.100001, 1e-9);
        EXPECT_NEAR(grid.GetBoundingMax().y, low.y + 10.100001, 1e-9);
        EXPECT_NEAR(grid.GetBoundDimension().x, 10.200002, 1e-8);
        for (std::size_t n = 0; n < points.size(); ++n) {
            int i = -1, j = -1;
            PCIndexGrid* cell = grid.GetGrid(points[n], i, j);
            ASSERT_TRUE(cell != nullptr && cell == grid.GetGrid(i, j));
            EXPECT_EQ(std::ranges::count(cell->GetPtIndices(), static_cast<int>(n)), 1);
        }
    }
}

TEST(Grids, CopiesOfPoints)
{
    const std::vector<Point3d> points = PointsOfBox({-5, 0, 100}, {10, 20, 5}, 1000);
    PCDataDefault data(points);
    PCSpace grid;
    grid.BuildGrid(data, 10);
    // The number of cells is the same along each axis, although the sides are 10, 20 and 5: the
    // cube root of 333, rounded up.
    ASSERT_EQ(grid.GetSize(), 7);
    std::size_t count = 0;
    for (int i = 0; i < 7; ++i) {
        for (int j = 0; j < 7; ++j) {
            for (int k = 0; k < 7; ++k) {
                BBox box = grid.GetGridBox(i, j, k);
                box.grow(1e-9);
                PCGrid* cell = grid.GetGrid(i, j, k);
                count += cell->GetPts().size();
                if (cell->IsEmpty()) continue;
                EXPECT_TRUE(box.surrounds(cell->GetBoundingBox().minimum));
                EXPECT_TRUE(box.surrounds(cell->GetBoundingBox().maximum));
            }
        }
    }
    EXPECT_EQ(count, points.size());
    EXPECT_EQ(grid.GetGrid(7, 0, 0), nullptr);
    int i = -1, j = -1, k = -1;
    EXPECT_EQ(grid.GetGrid({0, 0, 99}, i, j, k), nullptr);
    EXPECT_EQ(i, -1);
}

TEST(Grids, CellsAreEmptiedBySize)
{
    std::vector<RyGePoint2d> points(10, {0, 0});
    points.insert(points.end(), 11, {10, 0});
    PCXYSpace2D grid;
    grid.BuildGrid(points, 1.0);
    int i = 0, j = 0;
    PCIndexGrid *ten = grid.GetGrid(points.front(), i, j), *eleven = grid.GetGrid(points.back(), i, j);
    // A cell is emptied when it has fewer points than the argument, so 10 spares a cell of 10 and
    // 12, further down, empties one of 11. Subtracting 1 from the smallest int would overflow.
    for (const int nothing : {10, 0, std::numeric_limits<int>::min()})
        grid.EmptyNoiseGrid(nothing);
    EXPECT_FALSE(ten->IsEmpty());
    // The built-in limit lies between the two cells: 10 points go and 11 stay. IsSolid asks for
    // more points than its argument.
    grid.EmptyInvalidGrid();
    EXPECT_TRUE(ten->IsEmpty());
    EXPECT_TRUE(eleven->IsSolid(10) && !eleven->IsSolid(11));
    grid.EmptyNoiseGrid(12);
    EXPECT_TRUE(eleven->IsEmpty());

    // A flag keeps its lowest eight bits, so 257 = 256 + 1 is stored as 1. IsFlag looks for a
    // shared bit: 2 has one in common with 3, none with 1.
    ten->SetFlag(257);
    EXPECT_EQ(ten->GetFlag(), 1);
    ten->SetFlag(2);
    EXPECT_TRUE(ten->IsFlag(3) && !ten->IsFlag(1));
    grid.ClearGridFlag();
    EXPECT_EQ(ten->GetFlag(), 0);
}

}  // namespace
}  // namespace Norvane::Ko
