/*
 * Sorts points of a scan into clusters, either with `SwarmBeeCluster` alone or with
 * `SSKernelKMCluster`, which starts from given groups. Each request resolves its handle, checks
 * its input and then goes through `RunClustering`, which adds the cluster table once the clusterer
 * has succeeded. Two of the three also append a class for the points of the data, but only after
 * that success. Where a ground filter picks the points first, its choice has to be translated back
 * from positions in the picked list to points of the data.
 */
#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"
#include "norvane/Algorithm/lidar/SSKernelKMCluster.h"
#include "norvane/Algorithm/lidar/SwarmBeeCluster.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

namespace {

using namespace detail;

constexpr const char* stage = "Classifying";

/// More take hundreds of megabytes, and no scan has as many kinds of points.
constexpr std::size_t mostClusters = 100'000;

ErrorCode RunClustering(LiDARClustering& clustering, PCDataBase& data, const std::vector<int>& indices,
                        const CategoryClusteringOption& option, ClusterSolution& result, Progress& progress,
                        double weight)
{
    Progress part(progress, weight);
    const ErrorCode code = clustering.Cluster(data, indices, option, result, part);
    // The table describes finished clusters, so a cancelled or failed run leaves the result
    // without one.
    if (code == ErrorCode::Success) InitClusterTable(result);
    return code;
}

}  // namespace

CategoryClusteringOption defaultCategoryClusteringOption()
{
    return {};
}

ErrorCode UnSupervisedClusteringEx(PCDataHandle& handle, const std::vector<int>& indices,
                                   const CategoryClusteringOption& option, ClusterResult& result,
                                   IProgressCallback* callback)
{
    RequestFrame frame(callback, stage);
    PCDataBase* data = frame.prepare(handle, 0.1);
    // Tested before `data`, so that a cancel during the preparation is answered as `Cancelled`
    // even if no data came back.
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    if (data == nullptr || !ArePoints(indices, *data) || option.clusterCount > mostClusters)
        return ErrorCode::InvalidInput;
    SwarmBeeCluster clustering;
    return RunClustering(clustering, *data, indices, option, result, frame.progress(), 0.9);
}

ErrorCode UnSupervisedClusteringEx(PCDataHandle& handle, const GroundFilterOption& filterOption,
                                   const CategoryClusteringOption& option, ClusterResult& result,
                                   IProgressCallback* callback)
{
    RequestFrame frame(callback, stage);
    PCDataBase* data = frame.prepare(handle, 0.1);
    if (frame.isCancelled()) return ErrorCode::Cancelled;
    if (data == nullptr || option.clusterCount > mostClusters) return ErrorCode::InvalidInput;

    std::vector<int> samples;
    // Together with 0.1 for preparing and 0.4 for clustering, this half makes up the whole
    // progress.
    Progress selecting(frame.progress(), 0.5);
    ErrorCode code = SelectObjectPoints(*data, filterOption, option.filterGroundFirst, samples, selecting);
    if (code != ErrorCode::Success) return code;
    SwarmBeeCluster clustering;
    code = RunClustering(clustering, *data, samples, option, result, frame.progress(), 0.4);
    if (code != ErrorCode::Success) return code;

    // `result` may already hold classes, and the new ones go behind them. With 5 there before, the
    // class of point 9 is at 5 + 9 = 14.
    const std::size_t firstClass = result.pointClasses.size();
    AppendPointClasses(*data, result.pointClasses);
    for (std::size_t c = 0; c < result.clusters.size(); ++c) {
        // Clusters hold positions in `samples`, not points of the data: with samples 4 and 9,
        // position 1 stands for point 9. Points outside of all clusters keep the class appended
        // above.
        for (const int sample : result.clusters[c])
            result.pointClasses[firstClass + samples[sample]] =
                static_cast<std::uint8_t>(result.clusterCodes[c]);
    }
    return ErrorCode::Success;
}

ErrorCode SemiSupervisedClusteringEx(PCDataHandle& handle, const std::vector<int>& indices,
                                     const std::vector<std::vector<int>>& groups,
                                     const CategoryClusteringOption& option, SemiClusterResult& result,
                                     IProgressCallback* callback)
{
    RequestFrame frame(callback, stage);
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    // Comes before the check of the indices, so a request without groups answers `Failed` even
    // when its indices are wrong too.
    if (groups.empty()) return ErrorCode::Failed;
    if (!ArePoints(indices, *data)) return ErrorCode::InvalidInput;
    // Without an index the data doesn't know its point spacing.
    if (!data->isIndexBuilt()) data->buildIndex(10);

    SSKernelKMCluster clustering(groups);
    const ErrorCode code = RunClustering(clustering, *data, indices, option, result, frame.progress(), 0.9);
    if (code != ErrorCode::Success) return code;
    // The features belong to `clustering`, which ends with this call, so they are copied out here,
    // behind any that `result` already holds.
    result.features.insert(result.features.end(), clustering.features().begin(), clustering.features().end());
    AppendPointClasses(*data, result.pointClasses);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
