#include "norvane/core/files/PointStreamSorter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <string>
#include <vector>

#include "norvane/core/outofcore/Stream.h"
#include "tests/support/FileSizeLimit.h"
#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko {
namespace {

class PointStreamSorterTest : public testing::Test {
protected:
    void write(const std::vector<Point3d>& points) const
    {
        std::filesystem::remove(input);
        Stream<Point3d, Point3d> file;
        file.open(input.wstring().c_str(), false, false);
        for (const Point3d& p : points)
            file.append(p);
    }
    std::vector<Point3d> read(const char* name) const
    {
        std::vector<Point3d> points;
        Stream<Point3d, Point3d> file;
        if (file.open((results / name).wstring().c_str(), false, true) == ErrorCode::Success)
            file.forEach([&](const Point3d& p) { points.push_back(p); });
        return points;
    }

    const TemporaryFolder folder;
    const TemporaryFilesIn temporaryFiles{folder.path()};
    const std::filesystem::path input = folder.path() / "input", results = folder.path() / "PCSortDir";
};

TEST_F(PointStreamSorterTest, SortsByEachCoordinate)
{
    std::mt19937 random(1);
    std::vector<Point3d> points(25'000);
    for (Point3d& p : points)  // with many equal coordinates
        p = {random() % 1000 - 500.0, random() % 10 * 0.1, static_cast<double>(random())};
    write(points);

    PointStreamSorter sorter;
    for (const std::uint64_t runLength : {0, 20, 100, 10'000, 25'000, 1'000'000}) {
        SCOPED_TRACE(runLength);
        EXPECT_EQ(sorter.sortFile(input.wstring().c_str(), runLength), ErrorCode::Success);
        const auto expectSorted = [&](const char* name, double Point3d::* axis) {
            std::vector<Point3d> expected = points;
            std::stable_sort(expected.begin(), expected.end(),
                             [axis](const Point3d& a, const Point3d& b) { return a.*axis < b.*axis; });
            EXPECT_TRUE(std::ranges::equal(read(name), expected, [](const Point3d& a, const Point3d& b) {
                return a.x == b.x && a.y == b.y && a.z == b.z;
            })) << name;
        };
        expectSorted("X/x.idx", &Point3d::x);
        expectSorted("Y/y.idx", &Point3d::y);
        expectSorted("Z/z.idx", &Point3d::z);
    }
}

TEST_F(PointStreamSorterTest, CoordinatesThatAreNoNumbersComeLast)
{
    std::vector<Point3d> points(3000);
    for (std::size_t i = 0; i < points.size(); ++i)
        points[i].x = i % 7 == 0 ? std::nan("") : i * 37 % 1000;
    write(points);
    for (const std::uint64_t runLength : {100, 3000}) {
        EXPECT_EQ(PointStreamSorter().sortFile(input.wstring().c_str(), runLength), ErrorCode::Success);
        const std::vector<Point3d> sorted = read("X/x.idx");
        const auto firstBad =
            std::ranges::find_if(sorted, [](double x) { return std::isnan(x); }, &Point3d::x);
        EXPECT_EQ(sorted.end() - firstBad, 429);
        EXPECT_TRUE(std::is_sorted(sorted.begin(), firstBad,
                                   [](const Point3d& a, const Point3d& b) { return a.x < b.x; }));
    }
}

TEST_F(PointStreamSorterTest, Failures)
{
    const std::wstring name = input.wstring();
    PointStreamSorter sorter;
    EXPECT_EQ(sorter.sortFile(name.c_str(), 10), ErrorCode::InvalidInput) << "missing";
    write({{1, 2, 3}});
    EXPECT_EQ(sorter.sortFile(name.c_str(), 10), ErrorCode::Failed);
    EXPECT_FALSE(std::filesystem::exists(results / "X/x.idx"));

    write(std::vector<Point3d>(3000));
    {
        const FileSizeLimit limit(50'000);
        EXPECT_EQ(sorter.sortFile(name.c_str(), 1000), ErrorCode::Failed);
        EXPECT_FALSE(std::filesystem::exists(results / "X/x.idx")) << "no half a result";
    }
    EXPECT_EQ(sorter.sortFile(name.c_str(), 1000), ErrorCode::Success);

    EXPECT_EQ(sorter.setRootPath(name.c_str()), ErrorCode::InvalidInput) << "a file";
    EXPECT_TRUE(std::filesystem::exists(results / "X/x.idx"));
    EXPECT_EQ(sorter.setRootPath(folder.path().wstring().c_str()), ErrorCode::Success);
    EXPECT_FALSE(std::filesystem::exists(results / "X/x.idx")) << "a new root starts empty";
    EXPECT_TRUE(std::filesystem::is_directory(results / "Z"));

    const TemporaryFilesIn nowhere("/missing");
    EXPECT_EQ(PointStreamSorter().sortFile(name.c_str(), 10), ErrorCode::Failed) << "no root";
}

}  // namespace
}  // namespace Norvane::Ko
