/*
 * Runs the clustering of lidar points, unsupervised and guided by examples, on made-up scans whose
 * right answer is known, and checks the features it works on. Most clustering tests draw on
 * Fields, whose flat squares differ in intensity alone, so that the expected clusters follow from
 * the point numbers. The landscape test instead rebuilds the expected classes from a separate run
 * of the ground filter. Other tests feed in bad indices, odd options and degenerate point sets to
 * pin down the error codes and what becomes of the result.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "norvane/Algorithm/lidar/ClusterFeatures.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/operations/DataAccess.h"
#include "tests/support/Landscape.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// Flat fields of 400 points each, one behind the other, which differ in how strongly they reflect.
struct Fields {
    // Each field is a grid of 20 by 20 points, 1 m apart, and field f starts at y = 20 f. Point i
    // of field f therefore has the index 400 f + i, which the tests count on.
    explicit Fields(const std::vector<float>& intensities)
    {
        std::vector<PCPoint> records;
        for (std::size_t field = 0; field < intensities.size(); ++field) {
            for (int i = 0; i < pointsPerField; ++i) {
                PCPoint& record = records.emplace_back();
                record.position = {i % 20 * 1.0, 20.0 * static_cast<double>(field) + i / 20, 0.0};
                // The remainders 0 to 6 occur almost equally often. Their mean is 3 and their
                // variance (9 + 4 + 1 + 0 + 1 + 4 + 9) / 7 = 4, which gives the deviation of 2
                // used for the expected score.
                record.intensity = intensities[field] + static_cast<float>(i % 7);
                record.classCode = 3;
            }
        }
        PCDataFactory::getFactory().initializePCData(handle, records, false, nullptr);
        all.resize(records.size());
        std::iota(all.begin(), all.end(), 0);
    }

    // The end is exclusive: field(1) holds 400 to 799. The number must name a field that exists,
    // as nothing checks it here.
    std::vector<int> field(int number) const
    {
        return {all.begin() + number * pointsPerField, all.begin() + (number + 1) * pointsPerField};
    }

    static constexpr int pointsPerField = 400;
    PCDataHandle handle;
    std::vector<int> all;

private:
    // Must stay below handle, because members are initialised in the order of their declaration
    // and this one is built from handle, before the constructor's body fills it.
    ScopeDataHandle owner_{handle};
};

TEST(Clustering, FindsPointsOfOneKind)
{
    Fields fields({10, 100, 200});
    // The corners of the scan have too few neighbours to be like all others.
    const std::vector<int> samples(fields.all.begin() + 20, fields.all.end() - 20);
    ClusterResult result;
    ASSERT_EQ(
        UnSupervisedClusteringEx(fields.handle, samples, defaultCategoryClusteringOption(), result, nullptr),
        ErrorCode::Success);
    // The order of the clusters is left open, so they are sorted by their first member. The
    // members themselves are not sorted here and must already ascend.
    std::ranges::sort(result.clusters);
    ASSERT_EQ(result.clusters.size(), 3U);
    // Clusters hold positions in samples, not point numbers. With 20 points cut off at either end,
    // the first and last field keep 380 each and the middle one 400, which puts the borders at
    // 380, 780 and 1160.
    const int ends[] = {0, 380, 780, 1160};
    for (int i = 0; i < 3; ++i) {
        std::vector<int> expected(ends[i + 1] - ends[i]);
        std::iota(expected.begin(), expected.end(), ends[i]);
        EXPECT_EQ(result.clusters[i], expected);
    }
    EXPECT_EQ(result.clusterCodes, (std::vector{0, 5, 10}));
    EXPECT_TRUE(result.pointClasses.empty());
    // The intensities of a field deviate by 2 from their mean, in a feature 1.2 times as large.
    EXPECT_NEAR(result.score, 1.0 / (1.0 + 2.0 * 1.2 * std::sqrt(1160.0) / 255.0), 0.002);
}

TEST(Clustering, SortsWhatStandsOnTheGround)
{
    const LandscapeScan scan = ScanTreetops();
    TestData data(scan.points);
    ClusterResult result;
    // A class already in the result must survive: the new ones are appended, so that point i is
    // found at i + 1.
    result.pointClasses = {77};
    ASSERT_EQ(UnSupervisedClusteringEx(data.handle, defaultGroundFilterOption(),
                                       defaultCategoryClusteringOption(), result, nullptr),
              ErrorCode::Success);
    ASSERT_EQ(result.pointClasses.size(), scan.points.size() + 1);
    EXPECT_EQ(result.pointClasses[0], 77);

    GroundFilteringResult ground;
    GroundFilteringEx(data.handle, ground, defaultGroundFilterOption(), nullptr);
    std::vector<std::uint8_t> expected = {77};
    // Maps a sample's number back to its point. Clusters count just the points that are not
    // ground, so sample 0 may be point 12, whose class then stands at 13.
    std::vector<std::size_t> samples;
    for (std::size_t i = 0; i < ground.pointClasses.size(); ++i) {
        expected.push_back(ground.pointClasses[i]);
        if (ground.pointClasses[i] == nonGroundClass) samples.push_back(i);
    }
    std::size_t clustered = 0;
    for (std::size_t c = 0; c < result.clusters.size(); ++c) {
        // Overwrites the class from the filter with the cluster's code, 5 times its number. Ground
        // points keep what the filter gave them.
        for (const int sample : result.clusters[c])
            expected[samples.at(sample) + 1] = static_cast<std::uint8_t>(5 * c);
        clustered += result.clusters[c].size();
    }
    EXPECT_GT(clustered, 0U);
    // Every point off the ground has to land in a cluster; the comparison of classes alone would
    // not show one that was left out.
    EXPECT_EQ(clustered, samples.size());
    EXPECT_EQ(result.pointClasses, expected);
}

TEST(Clustering, PointsInOnePlaceAreAlike)
{
    // Rays that hit nothing. Each has all the others around it.
    constexpr std::size_t missed = 60'000;
    std::vector<Point3d> points(missed, {-1e6, 0, 0});
    for (int i = 0; i < 2000; ++i)
        points.push_back({0.1 * (i % 50), 0.1 * (i / 50), 0.02 * (i % 7)});
    // The scan also holds an ordinary patch of 50 by 40 points, 0.1 m apart, behind the 60,000
    // equal ones, so the equal samples are the first in the list.
    TestData data(points);
    std::vector<int> all(points.size());
    std::iota(all.begin(), all.end(), 0);
    detail::ClusterFeatures features;
    ASSERT_EQ(detail::ComputeClusterFeatures(*GetPreparedPCData(data.handle, DummyProgress::instance()), all,
                                             features, DummyProgress::instance()),
              ErrorCode::Success);
    ASSERT_EQ(features.samples.size(), points.size());
    EXPECT_TRUE(std::all_of(features.samples.begin(), features.samples.begin() + missed,
                            [&](const ClusterFeature& sample) { return sample == features.samples[0]; }));
}

TEST(Clustering, FollowsExamples)
{
    Fields fields({10, 100, 200});
    // The order of the groups, not that of the points, tells which cluster is which.
    const std::vector<std::vector<int>> groups = {{850, 900}, {5, 17}, {444}};
    SemiClusterResult result;
    ASSERT_EQ(SemiSupervisedClusteringEx(fields.handle, fields.all, groups, defaultCategoryClusteringOption(),
                                         result, nullptr),
              ErrorCode::Success);
    // Points 850 and 900 lie in field 2, so the first cluster is that field, although its indices
    // are the highest. One example, 444, is enough for field 1.
    EXPECT_EQ(result.clusters, (std::vector{fields.field(2), fields.field(0), fields.field(1)}));
    EXPECT_EQ(result.clusterCodes, (std::vector{0, 5, 10}));
    // These are the classes that Fields gave the records, not the codes of the clusters.
    EXPECT_EQ(result.pointClasses, std::vector<std::uint8_t>(1200, 3));
    ASSERT_EQ(result.features.size(), 1200U);
    // Point 800 is the first of field 2, with intensity 200 + 0, and 200 times 1.2 is 240.
    EXPECT_FLOAT_EQ(result.features[800][3], 240.0F);
}

TEST(Clustering, RefusesWhatItCannotUse)
{
    Fields fields({10, 200});
    PCDataHandle empty;
    const std::vector<int> points = {0, 1, 2, 3};
    const auto sort = [&](PCDataHandle& handle, const std::vector<int>& indices, int population,
                          std::size_t clusters = 2) {
        ClusterResult result;
        // A marker: a call that fails must leave the score alone, and one that succeeds must
        // replace it.
        result.score = 7.0;
        const ErrorCode code =
            UnSupervisedClusteringEx(handle, indices, {population, clusters}, result, nullptr);
        EXPECT_EQ(result.score == 7.0, code != ErrorCode::Success);
        return code;
    };
    EXPECT_EQ(sort(empty, {}, 10), ErrorCode::InvalidInput);
    // Two fields hold the points 0 to 799, so 800 is the first index past the end.
    EXPECT_EQ(sort(fields.handle, {0, 800}, 10), ErrorCode::InvalidInput);
    EXPECT_EQ(sort(fields.handle, {0, -1}, 10), ErrorCode::InvalidInput);
    EXPECT_EQ(sort(fields.handle, points, -1), ErrorCode::InvalidInput);
    EXPECT_EQ(sort(fields.handle, points, 10, ~std::size_t{0}), ErrorCode::InvalidInput);
    // A population of 0 is a failure of its own kind, unlike -1, which counts as invalid input.
    // From 1 on it is accepted.
    EXPECT_EQ(sort(fields.handle, points, 0), ErrorCode::Failed);
    EXPECT_EQ(sort(fields.handle, points, 1), ErrorCode::Success);
    EXPECT_EQ(sort(fields.handle, {}, 10), ErrorCode::Success);

    const auto follow = [&](PCDataHandle& handle, const std::vector<std::vector<int>>& groups) {
        SemiClusterResult result;
        const ErrorCode code = SemiSupervisedClusteringEx(handle, points, groups, {10, 2}, result, nullptr);
        EXPECT_EQ(result.features.empty(), code != ErrorCode::Success);
        return code;
    };
    EXPECT_EQ(follow(empty, {{0}, {1}}), ErrorCode::InvalidInput);
    EXPECT_EQ(follow(fields.handle, {}), ErrorCode::Failed);
    // The option asks for two clusters, so a single group does not match it. No groups at all give
    // Failed instead.
    EXPECT_EQ(follow(fields.handle, {{0}}), ErrorCode::InvalidInput);
    // Groups refer to positions in points. The scan does have a point 4, but the list ends at
    // position 3.
    EXPECT_EQ(follow(fields.handle, {{0}, {4}}), ErrorCode::InvalidInput);
    EXPECT_EQ(follow(fields.handle, {{0}, {-1}}), ErrorCode::InvalidInput);
    EXPECT_EQ(follow(fields.handle, {{}, {}}), ErrorCode::Success);
}

TEST(Clustering, WithoutClustersThereIsNothingWrong)
{
    Fields fields({10, 200});
    ClusterResult result;
    EXPECT_EQ(UnSupervisedClusteringEx(fields.handle, fields.all, {10, 0}, result, nullptr),
              ErrorCode::Success);
    EXPECT_TRUE(result.centroids.empty() && result.clusters.empty() && result.clusterCodes.empty());
    // With nothing to sort there is no deviation, and the score takes its best value.
    EXPECT_EQ(result.score, 1.0);
}

TEST(ClusterFeatures, ScaleWithTheUsualHeights)
{
    // Ten points each below 10 and 20 m, too few above.
    std::vector<PCPoint> records(25);
    for (int i = 0; i < 25; ++i) {
        records[i].position = {10.0 * (i % 5), 10.0 * (i / 5), 0.0};
        records[i].heightAboveGround = static_cast<float>(i) + 0.5F;
    }
    PCDataHandle handle;
    PCDataFactory::getFactory().initializePCData(handle, records, true, nullptr);
    const ScopeDataHandle owner(handle);
    std::vector<int> all(25);
    std::iota(all.begin(), all.end(), 0);
    detail::ClusterFeatures features;
    ASSERT_EQ(detail::ComputeClusterFeatures(*GetPCData(handle), all, features, DummyProgress::instance()),
              ErrorCode::Success);
    // The lowest height, 0.5 m, becomes 0 and 19.5 m becomes 255; point 10 gets 10 * 255 / 19 =
    // 134.2. The five points above 20 m do not stretch the scale but are cut off at 255.
    for (int i = 0; i < 25; ++i) {
        EXPECT_NEAR(features.samples[i][0], i < 20 ? i * 255.0 / 19.0 : 255.0, 1e-4) << i;
        EXPECT_EQ(features.samples[i][3], 0.0F);
    }
    EXPECT_EQ(features.upperBounds, (ClusterFeature{255, 255, 255, 0, 0}));
}

TEST(ClusterFeatures, NormalConsistency)
{
    std::mt19937 random(1);
    std::normal_distribution<double> coordinate;
    std::vector<RyGeVector3d> anyDirections(200);
    for (RyGeVector3d& normal : anyDirections)
        normal = RyGeVector3d(coordinate(random), coordinate(random), coordinate(random)).normalized();
    const RyGeVector3d x{1, 0, 0}, z{0, 0, 1};
    // The reference is the plain mean of |a · b| over all pairs. Opposite normals count as equal:
    // the first list gives 1, while z, x, z, x has two matching pairs out of six and gives 1/3.
    for (std::vector<RyGeVector3d> normals : {std::vector{z, -z, z, -z}, std::vector{z, x, z, x},
                                              std::vector<RyGeVector3d>{{}, z, x, -z}, anyDirections})
    {
        double sum = 0.0;
        int pairs = 0;
        for (std::size_t i = 0; i < normals.size(); ++i) {
            for (std::size_t j = 0; j < i; ++j, ++pairs)
                sum += std::abs(normals[i].dotProduct(normals[j]));
        }
        EXPECT_NEAR(detail::ComputeNormalConsistency(normals), sum / pairs, 1e-12);
    }
    // Three normals yield 0 even though they agree fully, whereas lists of four already yield
    // their mean.
    std::vector<RyGeVector3d> three = {z, z, z};
    EXPECT_EQ(detail::ComputeNormalConsistency(three), 0.0);
}

}  // namespace
}  // namespace Norvane::Ko
