/*
 * Checks the removal of sparse outliers in two ways: by density factors through
 * `RemovePCSparseOutliers`, and by the statistical test called directly on the data. Both report
 * indices of points. The public function replaces the result it is given and has to put back the
 * number of neighbours of the data however it ends, because other operations share that data.
 */
#include "norvane/core/operations/OutlierRemover.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "norvane/api/PointDataOperations.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

// Let a distance count as no less than the neighbour's own distance to its second nearest point.
// With two neighbours the mean is then 1.5 for each of the first four points and 7.5 for the one
// at x = 10, and 7.5 / 1.5 gives its factor of 5.
const std::vector<Point3d> onALine = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {10, 0, 0}};

/// A square grid in z = 0 with one point high above it, at index 50.
std::vector<Point3d> GridWithStrayPoint()
{
    std::vector<Point3d> points;
    // Twenty points to a row, half a unit apart; the integer division i / 20 gives the row.
    for (int i = 0; i < 400; ++i)
        points.push_back({i % 20 * 0.5, i / 20 * 0.5, 0.0});
    // Inserted in the midst, so that an index into the points is told apart from merely the last
    // one.
    points.insert(points.begin() + 50, {3, 3, 7});
    return points;
}

std::vector<int> Outliers(const std::vector<Point3d>& points, std::size_t k, double threshold)
{
    TestData data(points);
    OutlierRemovalResult result;
    EXPECT_EQ(RemovePCSparseOutliers(data.handle, {k, threshold}, result, nullptr), ErrorCode::Success);
    return result.outlierIndices;
}

TEST(OutlierRemover, FactorsOfFivePointsByHand)
{
    // With 2 neighbours the factors are 1, 1, 1, 1 and 5.
    EXPECT_EQ(Outliers(onALine, 2, 4.9), std::vector<int>{4});
    // Limits just below and above 5 bracket the factor of the last point, and 0.9 lies below the
    // factor 1 of the others, so that all are reported.
    EXPECT_EQ(Outliers(onALine, 2, 5.1), std::vector<int>{});
    EXPECT_EQ(Outliers(onALine, 2, 0.9), (std::vector<int>{0, 1, 2, 3, 4}));
}

TEST(OutlierRemover, FindsTheStrayPoint)
{
    EXPECT_EQ(Outliers(GridWithStrayPoint(), 8, 1.5), std::vector<int>{50});
    EXPECT_EQ(Outliers(onALine, 1000, 0.0).size(), onALine.size()) << "more neighbours than points";
}

TEST(OutlierRemover, CoincidentPointsAreAsDenseAsEachOther)
{
    // All distances are 0 here, and a plain ratio of densities would be 0 / 0; points in one place
    // must count as equally dense.
    EXPECT_EQ(Outliers(std::vector<Point3d>(20, {1, 2, 3}), 5, 1.5), std::vector<int>{});
}

TEST(OutlierRemover, StatisticalTest)
{
    TestData data(GridWithStrayPoint());
    // The entry already in the list must survive, since this function appends.
    std::vector<int> outliers = {-7};
    PCDataBase* base = const_cast<PCDataBase*>(data.handle.getImp());
    ASSERT_EQ(OutlierRemover().RemoveSparseOutlier(base, outliers, 4, 1.0, nullptr), ErrorCode::Success);
    EXPECT_EQ(outliers, (std::vector<int>{-7, 50})) << "appended";
}

TEST(OutlierRemover, DataKeepsItsNumberOfNeighbours)
{
    TestData data(GridWithStrayPoint());
    ASSERT_EQ(InitializePointIndex(data.handle, nullptr), ErrorCode::Success);
    // The calls below ask for 25 neighbours, or for 0, and the data must have this number again
    // after success, cancellation and failure alike.
    const std::size_t k = data.handle.getImp()->getK();
    OutlierRemovalResult result;
    ProgressRecorder host, cancelling(0.5);
    EXPECT_EQ(RemovePCSparseOutliers(data.handle, {25, 1.5}, result, &host), ErrorCode::Success);
    EXPECT_TRUE(host.isComplete());
    EXPECT_EQ(data.handle.getImp()->getK(), k);
    EXPECT_EQ(RemovePCSparseOutliers(data.handle, {25, 1.5}, result, &cancelling), ErrorCode::Cancelled);
    // A cancelled run leaves no indices, not even those of the run before.
    EXPECT_TRUE(result.outlierIndices.empty());
    EXPECT_EQ(data.handle.getImp()->getK(), k);
    EXPECT_EQ(RemovePCSparseOutliers(data.handle, {0, 1.5}, result, nullptr), ErrorCode::Failed);
    EXPECT_EQ(data.handle.getImp()->getK(), k);
    EXPECT_TRUE(data.handle.getImp()->isPrepared());
}

TEST(OutlierRemover, LimitsMustBeNumbers)
{
    TestData data(GridWithStrayPoint());
    PCDataBase* base = const_cast<PCDataBase*>(data.handle.getImp());
    std::vector<int> outliers;
    // Comparisons with NaN are false, so without a check of its own such a limit would quietly
    // give a meaningless answer instead of a failure.
    const double nan = std::nan("");
    EXPECT_EQ(OutlierRemover().RemoveSparseOutlier(base, outliers, 4, nan, nullptr), ErrorCode::Failed);
    EXPECT_EQ(OutlierRemover().RemoveSparseOutlier_Density(base, outliers, 4, nan, nullptr),
              ErrorCode::Failed);
    EXPECT_TRUE(outliers.empty());
}

TEST(OutlierRemover, TooFewPointsFail)
{
    PCDataHandle empty;
    // Filled beforehand to show that a failure empties the result.
    OutlierRemovalResult result{{1, 2}};
    EXPECT_EQ(RemovePCSparseOutliers(empty, {5, 1.5}, result, nullptr), ErrorCode::Failed);
    EXPECT_TRUE(result.outlierIndices.empty());
    // A single point has no neighbour to compare with, even if just one is asked for.
    TestData onePoint({{1, 2, 3}});
    EXPECT_EQ(RemovePCSparseOutliers(onePoint.handle, {1, 1.5}, result, nullptr), ErrorCode::Failed);
}

}  // namespace
}  // namespace Norvane::Ko
