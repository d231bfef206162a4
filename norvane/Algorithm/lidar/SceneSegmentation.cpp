/*
 * Splits a point cloud into its terrain and the objects that stand on it. The terrain is filtered
 * out first, and the remaining points are copied into a list of their own, clustered, linked in a
 * tree and grouped. Those steps number the points by that shorter list, so the objects are
 * translated back to places in the scan before they join the result.
 */
#include "norvane/Algorithm/lidar/ClusterTree.h"
#include "norvane/Algorithm/lidar/MeanShiftClustering.h"
#include "norvane/Algorithm/lidar/TerrainFilter.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

namespace {

using namespace detail;

/// The places of all points that stand on the terrain.
std::vector<int> PointsAbove(const std::vector<int>& terrain, const TerrainScan& scan)
{
    std::vector<bool> isTerrain(scan.points.size());
    for (const int i : terrain)
        isTerrain[i] = true;
    std::vector<int> others;
    // Leaves out the strays as well, so that none of them lands in an object.
    for (const std::uint32_t i : PointsWithout(scan.strays, scan.points.size())) {
        if (!isTerrain[i]) others.push_back(static_cast<int>(i));
    }
    return others;
}

/// Splits `points` into objects, each with the places of its points.
ErrorCode FindObjects(const std::vector<RyGePoint3d>& points, double spacing,
                      std::vector<std::vector<int>>& objects, Progress& progress)
{
    std::vector<PointCluster> clusters;
    ClusterTree tree;
    std::vector<std::vector<std::size_t>> groups;
    Progress clustering, connecting, grouping;
    // The three shares here add up to 0.8, and the terrain filter has taken the other 0.2.
    progress.createSubProgress(0.6, clustering);
    ErrorCode code = BuildPointClusters(points, spacing, clusters, clustering);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.1, connecting);
    code = BuildClusterTree(points, clusters, tree, connecting);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.1, grouping);
    code = GroupClusters(clusters, tree, groups, grouping);
    if (code != ErrorCode::Success) return code;

    // A group lists clusters, and an object is the members of these clusters one after the other.
    for (const std::vector<std::size_t>& group : groups) {
        std::vector<int>& object = objects.emplace_back();
        for (const std::size_t cluster : group)
            object.insert(object.end(), clusters[cluster].members.begin(), clusters[cluster].members.end());
    }
    return ErrorCode::Success;
}

// Appends the terrain as the first segment and then one segment for each object. When FindObjects
// fails, the terrain segment is already in the result.
ErrorCode SegmentScene(const TerrainScan& scan, ObjectSegmentResult& result, Progress& progress)
{
    std::vector<int> terrain;
    {
        Progress filtering(progress, 0.2);
        const ErrorCode code = FilterTerrainPoints(scan, terrain, filtering);
        if (code != ErrorCode::Success) return code;
    }
    // Must come before the move below, which takes the list of terrain points away.
    const std::vector<int> others = PointsAbove(terrain, scan);
    result.segments.push_back(std::move(terrain));

    std::vector<RyGePoint3d> points;
    points.reserve(others.size());
    for (const int i : others)
        points.push_back(scan.points[i]);
    std::vector<std::vector<int>> objects;
    const ErrorCode code = FindObjects(points, scan.spacing, objects, progress);
    if (code != ErrorCode::Success) return code;
    for (std::vector<int>& object : objects) {
        // Position in `points` equals position in `others`: with others {4, 9, 12}, an object {0,
        // 2} becomes {4, 12}.
        for (int& i : object)
            i = others[i];
        result.segments.push_back(std::move(object));
    }
    return ErrorCode::Success;
}

}  // namespace

// Segments are added to those that `result` already holds. If reading the scan fails, its code is
// returned and nothing is added.
ErrorCode SceneSegment(PCDataHandle& handle, const TerrainExtractOption& option, ObjectSegmentResult& result,
                       IProgressCallback* callback)
{
    RequestFrame frame(callback, "Point Cloud Segmentation");
    TerrainScan scan;
    const ErrorCode code = ReadTerrainScan(handle, option, scan, frame.progress());
    return code == ErrorCode::Success ? SegmentScene(scan, result, frame.progress()) : code;
}

}  // namespace Norvane::Ko
