/*
 * Runs the morphological ground filter through the public call and checks its classes on a block,
 * on tiny inputs, on failure and on cancelling. Classes are appended to the result and are given
 * out even when the filter fails or is stopped. The error code alone therefore tells whether they
 * were judged in full.
 */
#include "norvane/api/Lidar.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>

#include "tests/support/Landscape.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

const GroundFilterOption morphological = {.method = GroundFilterMethod::Morphological};

// Returns the classes on failure as well, so a caller can check what is left in them.
std::vector<std::uint8_t> Classes(const std::vector<Point3d>& points, ErrorCode expected = ErrorCode::Success)
{
    TestData data(points);
    GroundFilteringResult result;
    EXPECT_EQ(GroundFilteringEx(data.handle, result, morphological, nullptr), expected);
    return result.pointClasses;
}

/// Level ground with a block of 8 m on it.
LandscapeScan ScanBlock(const Vector3d& movedBy)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> jitter(-0.3, 0.3), noise(-0.02, 0.02);
    LandscapeScan scan;
    for (int i = 0; i < 60; ++i) {
        for (int j = 0; j < 60; ++j) {
            // Both indices must lie in 25 to 37, which makes a roof of 13 * 13 = 169 points out of
            // 3600.
            const bool isRoof = std::min(i, j) >= 25 && std::max(i, j) <= 37;
            const Point3d p = {i + jitter(random), j + jitter(random), (isRoof ? 8.0 : 0.0) + noise(random)};
            scan.add({p.x + movedBy.x, p.y + movedBy.y, p.z + movedBy.z},
                     isRoof ? nonGroundClass : groundClass);
        }
    }
    return scan;
}

TEST(MorphGroundFilter, ABlockStandsOnLevelGround)
{
    for (const Vector3d& movedBy : {Vector3d{}, Vector3d{5e6, 5e6, 300}}) {
        LandscapeScan scan = ScanBlock(movedBy);
        // One point far out stretches the extent enormously, and the filter still has to resolve
        // the block. The second offset also checks that large coordinates do not cost precision.
        scan.add({1e9, 1e9, 1e9}, nonGroundClass);
        const ClassShares right = CompareClasses(scan, Classes(scan.points));
        EXPECT_GT(right.ground, 0.99);
        EXPECT_GT(right.others, 0.99);
    }
}

TEST(MorphGroundFilter, FewPoints)
{
    using Codes = std::vector<std::uint8_t>;
    EXPECT_EQ(Classes({{0, 0, 0}}, ErrorCode::Failed), (Codes{0}));
    // The mean of their heights decides between two points.
    EXPECT_EQ(Classes({{0, 0, 0}, {1, 0, 9}}), (Codes{2, 2}));
    // The mean is 5.5 here and 4.5 above; that alone turns the higher point from class 2 into
    // class 8.
    EXPECT_EQ(Classes({{0, 0, 0}, {1, 0, 11}}), (Codes{2, 8}));
    // Each coincides with the lowest one.
    EXPECT_EQ(Classes(std::vector<Point3d>(100, {1, 2, 3})), Codes(100, 2));
}

TEST(MorphGroundFilter, ClassesStayWithTheData)
{
    std::vector<PCPoint> records(3);
    for (PCPoint& record : records)
        record.classCode = 7;
    records[1].position.x = std::numeric_limits<double>::quiet_NaN();
    PCDataHandle handle;
    const ScopeDataHandle owner(handle);
    ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, records, false, nullptr),
              ErrorCode::Success);
    GroundFilteringResult result;
    // The 1 shows that results are appended. One position that is no number fails the run, and the
    // records then report the class 7 that they came with.
    result.pointClasses = {1};
    EXPECT_EQ(GroundFilteringEx(handle, result, morphological, nullptr), ErrorCode::Failed);
    EXPECT_EQ(result.pointClasses, (std::vector<std::uint8_t>{1, 7, 7, 7}));

    PCDataHandle nothing;
    EXPECT_EQ(GroundFilteringEx(nothing, result, morphological, nullptr), ErrorCode::InvalidInput);
    // Invalid input adds nothing: the four entries are those of the call before.
    EXPECT_EQ(result.pointClasses.size(), 4U);
}

TEST(MorphGroundFilter, CanBeCancelled)
{
    TestData data(ScanLandscape(5000, [](double, double) { return 0.0; }).points);
    GroundFilteringResult result;
    ProgressRecorder cancelling(0.5), patient;
    EXPECT_EQ(GroundFilteringEx(data.handle, result, morphological, &cancelling), ErrorCode::Cancelled);
    const auto judged = std::ranges::count_if(result.pointClasses, [](int code) { return code != 0; });
    // Stopped halfway, the filter keeps what it has judged so far: about 2500 of 5000 points have
    // a class other than 0.
    EXPECT_NEAR(static_cast<double>(judged), 2500.0, 50.0);
    EXPECT_EQ(GroundFilteringEx(data.handle, result, morphological, &patient), ErrorCode::Success);
    EXPECT_TRUE(patient.isComplete());
    EXPECT_EQ(patient.messages, std::vector<std::string>{"Ground filtering"});
}

}  // namespace
}  // namespace Norvane::Ko
