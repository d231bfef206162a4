/*
 * Cuts one section or a series of parallel ones out of a cloud, or picks the points around a
 * plane, by running a SlicingHandler and converting what it found. The two slicing calls take the
 * cloud from `prepare` and stop with InvalidInput if that gives null. A failing handler leaves the
 * caller's output as it was.
 */
#include "norvane/api/Slices.h"

#include "norvane/Algorithm/profile/SlicingHandler.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

// Both lists come in the same order: entry i of `points2d` gives the plane coordinates of entry i
// of `points`.
SliceResult MakeResult(const PlaneFrame& frame, const std::vector<RyGePoint2d>& points2d,
                       const std::vector<RyGePoint3d>& points)
{
    SliceResult result;
    result.points = ToPoint3dVector(points);
    result.points2d = ToPoint2dVector(points2d);
    frame.writeTransform(result.transform);
    return result;
}

}  // namespace

ErrorCode SlicePoints(PCDataHandle& handle, SliceOption option, SliceResult& result,
                      IProgressCallback* callback)
{
    RequestFrame frame(callback, "Slice points");
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr) return ErrorCode::InvalidInput;

    Progress slicing(frame.progress(), 0.45);
    SlicingHandler handler;
    const RyGePoint3d point = ToRyGePoint3d(option.point);
    const ErrorCode code = handler.SlicingPointCloud_Single(*data, point, ToRyGeVector3d(option.normal),
                                                            slicing, option.sliceType);
    if (code != ErrorCode::Success) return code;
    result = MakeResult(handler.GetFrame(), handler.GetPointsOnPlane_2D(), handler.GetPointsOnPlane_3D());
    return ErrorCode::Success;
}

ErrorCode MultiSlicePoints(PCDataHandle& handle, MultiSliceOption option, std::vector<SliceResult>& results,
                           IProgressCallback* callback)
{
    RequestFrame frame(callback, "Slice points");
    // Checked before the cast to an unsigned type below, which would turn -1 into a huge count. A
    // count of 0 passes here, but gives no frames and so ends as Failed.
    if (option.sliceCount < 0) return ErrorCode::InvalidInput;
    PCDataBase* data = frame.prepare(handle, 0.5);
    if (data == nullptr) return ErrorCode::InvalidInput;

    Progress slicing(frame.progress(), 0.45);
    SlicingHandler handler;
    const ErrorCode code = handler.SlicingPointCloud_Multiple(
        *data, ToRyGePoint3d(data->getMinPoint()), ToRyGePoint3d(data->getMaxPoint()),
        ToRyGePoint3d(option.point), ToRyGeVector3d(option.normal), option.spacing,
        static_cast<std::size_t>(option.sliceCount), slicing, option.sliceType);
    if (code != ErrorCode::Success) return code;

    // The handler keeps only slabs that gave a section and reports Success even when there are
    // none. With five slices of which two stay empty, three frames come back, so a position in
    // `results` is not a slice number.
    const std::vector<PlaneFrame>& frames = handler.GetMultiFrames();
    if (frames.empty()) return ErrorCode::Failed;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        if (frame.isCancelled()) return ErrorCode::Cancelled;
        // Results are appended to what the caller already holds, and a cancel keeps those added so
        // far.
        results.push_back(MakeResult(frames[i], handler.GetPointsOnMultiPlane_2D()[i],
                                     handler.GetPointsOnMultiPlane_3D()[i]));
    }
    return ErrorCode::Success;
}

PointsFromSlicePlaneOption defaultPointsFromSlicePlaneOption()
{
    return {};
}

ErrorCode GetPointsFromSlicePlane(PCDataHandle& handle, const PointsFromSlicePlaneOption& option,
                                  PointsFromSlicePlaneResult& result, IProgressCallback* callback)
{
    constexpr std::size_t minPoints = 20;
    RequestFrame frame(callback, "Get points around slice plane");
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < minPoints) return ErrorCode::InvalidInput;

    std::vector<RyGePoint3d> points;
    // `widthFactor` counts mean point spacings, and the handler raises anything below 30 to 30.
    const ErrorCode code =
        SlicingHandler::GetPointsAround(*data, ToRyGePoint3d(option.point), ToRyGeVector3d(option.normal),
                                        option.widthFactor, points, frame.progress());
    if (code != ErrorCode::Success) return code;
    result.points = ToPoint3dVector(points);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
