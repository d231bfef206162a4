/*
 * Builds small sets of points, gathers them into clusters and checks which clusters end up in one
 * object. Group does the work for the case table: it lays out the points, runs BuildClusterTree,
 * then hands the same clusters and the tree to GroupClusters. The expected objects hold cluster
 * numbers, in the order of the rows.
 */
#include "norvane/Algorithm/lidar/ClusterTree.h"

#include <gtest/gtest.h>

namespace Norvane::Ko::detail {
namespace {

using Objects = std::vector<std::vector<std::size_t>>;

/// A row of points, which are a metre apart.
struct Row {
    RyGePoint3d start;
    int length = 1;
};

Objects Group(const std::vector<Row>& rows)
{
    std::vector<RyGePoint3d> points;
    std::vector<PointCluster> clusters;
    for (const Row& row : rows) {
        PointCluster& cluster = clusters.emplace_back();
        // The centre lies midway between the end points: a row of 20 has it 9.5 m past its start.
        cluster.centre = row.start + RyGeVector3d{(row.length - 1) / 2.0, 0.0, 0.0};
        for (int i = 0; i < row.length; ++i) {
            cluster.members.push_back(static_cast<int>(points.size()));
            points.push_back(row.start + RyGeVector3d{1.0 * i, 0.0, 0.0});
        }
    }
    ClusterTree tree;
    Objects objects;
    EXPECT_EQ(BuildClusterTree(points, clusters, tree, DummyProgress::instance()), ErrorCode::Success);
    EXPECT_EQ(GroupClusters(clusters, tree, objects, DummyProgress::instance()), ErrorCode::Success);
    return objects;
}

TEST(ClusterTree, ClustersWithSmallGapsAreOneObject)
{
    struct Case {
        const char* what;
        std::vector<Row> clusters;
        Objects objects;
    };
    // A gap of 7.5 m still joins and 8 m does not. The two rows of 20 have centres 20 m apart, but
    // 1 m between 19 and 20.
    const Case cases[] = {
        {"none", {}, {}},
        {"alone", {{{1, 2, 3}}}, {{0}}},
        {"near", {{{0, 0, 0}}, {{7.5, 0, 0}}}, {{0, 1}}},
        {"a little farther", {{{0, 0, 0}}, {{8, 0, 0}}}, {{0}, {1}}},
        {"in map coordinates", {{{5e6, 5e6, 0}}, {{5e6 + 7.5, 5e6, 0}}}, {{0, 1}}},
        {"far", {{{0, 0, 0}}, {{1e9, 1e9, 1e9}}}, {{0}, {1}}},
        {"the gap counts, not the centres", {{{0, 0, 0}, 20}, {{20, 0, 0}, 20}}, {{0, 1}}},
        {"the way counts, not its ends", {{{0, 0, 0}}, {{6, 0, 0}}, {{6, 6, 0}}}, {{0, 1}, {2}}},
        {"whatever the order", {{{0, 0, 0}}, {{100, 0, 0}}, {{1, 0, 0}}, {{101, 0, 0}}}, {{0, 2}, {1, 3}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(Group(c.clusters), c.objects);
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
