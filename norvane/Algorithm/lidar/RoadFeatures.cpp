/*
 * Runs the road search on the data behind a handle and copies what it finds into the caller's
 * result. `RoadNetworkFilter` does the search; its polylines are then converted and added behind
 * any that the result already holds. The counts are written last, and only on success.
 */
#include "norvane/Algorithm/lidar/RoadNetworkFilter.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

void ToRoadFeatureLines(const RoadNetworkFilter::Polylines& in, std::vector<std::vector<Point3d>>& out)
{
    for (const RyArray<RyGePoint3d>& line : in) {
        // An empty polyline still gets its entry, so that a centre line and its two sides keep the
        // same index in their lists.
        std::vector<Point3d>& points = out.emplace_back();
        for (const RyGePoint3d& p : line)
            points.push_back(ToPoint3d(p));
    }
}

}  // namespace

RoadNetworkFilterOption defaultRoadNetworkFilterOption()
{
    return {};
}

ErrorCode RoadNetworkFilteringEx(PCDataHandle& handle, const RoadNetworkFilterOption& option,
                                 RoadFeatureResult& result, IProgressCallback* callback)
{
    RequestFrame frame(callback);
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    frame.progress().setMessage("Extracting road features");

    RoadNetworkFilter filter(option);
    RoadNetworkFilter::Polylines centerLines, firstSideLines, secondSideLines;
    const ErrorCode code =
        filter.Extraction(*data, centerLines, firstSideLines, secondSideLines, frame.progress());
    // Copied before `code` is looked at, so that the classes the points have by then reach the
    // caller even after a failure or a cancellation.
    ToRoadFeatureLines(centerLines, result.centerLines);
    ToRoadFeatureLines(firstSideLines, result.firstSideLines);
    ToRoadFeatureLines(secondSideLines, result.secondSideLines);
    AppendPointClasses(*data, result.pointClasses);
    if (code != ErrorCode::Success) return code;

    // If the raster stage is skipped, the search succeeds without lines, and these are 0 because
    // the filter is new.
    result.lineCount = filter.lineCount();
    result.rasterRows = filter.rasterRows();
    result.rasterColumns = filter.rasterColumns();
    return code;
}

}  // namespace Norvane::Ko
