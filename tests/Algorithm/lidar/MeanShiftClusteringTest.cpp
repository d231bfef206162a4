/*
 * Checks the grouping of points by the density peak that each one climbs to. Small layouts pin
 * down the distances at which points see each other and at which peaks merge. A random cloud is
 * then grouped both by the library and by a slow direct version, and the two must agree in members
 * and in order.
 */
#include "norvane/Algorithm/lidar/MeanShiftClustering.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace Norvane::Ko::detail {
namespace {

using Members = std::vector<std::vector<int>>;

Members Cluster(const std::vector<RyGePoint3d>& points, double spacing = 1.0)
{
    std::vector<PointCluster> clusters;
    EXPECT_EQ(BuildPointClusters(points, spacing, clusters, DummyProgress::instance()), ErrorCode::Success);
    Members members;
    for (const PointCluster& cluster : clusters) {
        // The differences from the centre add up to zero only if the centre is the mean of the
        // members.
        RyGeVector3d sum;
        for (const int i : cluster.members)
            sum += points[i] - cluster.centre;
        EXPECT_NEAR(sum.length(), 0.0, 1e-6);
        members.push_back(cluster.members);
    }
    return members;
}

TEST(MeanShiftClustering, FewPoints)
{
    struct Case {
        const char* what;
        std::vector<RyGePoint3d> points;
        Members clusters;
    };
    // Two points alone change places.
    const Case cases[] = {
        {"close together", {{0, 0, 0}, {9.9, 0, 0}}, {{0, 1}}},
        {"apart", {{0, 0, 0}, {10.1, 0, 0}}, {{0}, {1}}},
        {"too far to see each other", {{0, 0, 0}, {25.1, 0, 0}}, {}},
        {"in one place", {{5e6, 5e6, 1}, {0, 0, 0}, {5e6, 5e6, 1}}, {{0, 2}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(Cluster(c.points), c.clusters);
    }
    // A crowd draws others as strongly as all of its points.
    std::vector<RyGePoint3d> crowd(50);
    crowd.insert(crowd.end(), {{20, 0, 0}, {21, 0, 0}, {22, 0, 0}});
    EXPECT_EQ(Cluster(crowd).size(), 1U);

    std::vector<PointCluster> clusters;
    EXPECT_EQ(BuildPointClusters({{1, 2, 3}}, 1.0, clusters, DummyProgress::instance()), ErrorCode::Failed);
}

/// The plain way to the same clusters.
Members ClusterByDefinition(const std::vector<RyGePoint3d>& points)
{
    std::vector<RyGePoint3d> modes;
    Members members;
    for (std::size_t i = 0; i < points.size(); ++i) {
        RyGePoint3d x = points[i];
        for (int step = 0; step < 100; ++step) {
            RyGeVector3d sum;
            double total = 0.0;
            for (std::size_t j = 0; j < points.size(); ++j) {
                // Neighbours are chosen around the starting point and stay the same while x moves;
                // only their weights follow x. At least one is needed, since the total weight is a
                // divisor.
                if (j == i || points[j].distanceTo(points[i]) > 25.0) continue;
                const double weight = std::exp(-(x - points[j]).lengthSquared() / 625.0);
                sum += weight * (points[j] - x);
                total += weight;
            }
            const RyGeVector3d shift = 1.0 / total * sum;
            if (shift.length() < 0.1) break;
            x += shift;
        }
        std::size_t c = 0;
        // The first peak closer than 10 takes the point, even if a later one is nearer, so the
        // result depends on the order of the points.
        while (c < modes.size() && modes[c].distanceTo(x) >= 10.0)
            ++c;
        if (c == modes.size()) {
            modes.push_back(x);
            members.emplace_back();
        }
        members[c].push_back(static_cast<int>(i));
    }
    return members;
}

TEST(MeanShiftClustering, PointsOfOneModeBelongTogether)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0.0, 100.0);
    std::normal_distribution<double> offset(0.0, 8.0);
    std::vector<RyGePoint3d> points;
    for (int blob = 0; blob < 12; ++blob) {
        const RyGePoint3d centre{place(random), place(random), place(random) / 4};
        for (int i = 0; i < 50; ++i)
            points.push_back(centre + RyGeVector3d{offset(random), offset(random), offset(random)});
    }
    const Members clusters = ClusterByDefinition(points);
    // Makes sure that the cloud really falls into several clusters, so the comparison below means
    // something.
    EXPECT_GT(clusters.size(), 5U);
    EXPECT_EQ(Cluster(points), clusters);
}

}  // namespace
}  // namespace Norvane::Ko::detail
