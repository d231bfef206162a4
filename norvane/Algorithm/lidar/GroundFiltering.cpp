/*
 * Runs the ground filter that the option selects, which writes classes into the records, and then
 * appends these classes to the result. Linear prediction also delivers terrain points, converted
 * to the public type.
 */
#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"
#include "norvane/Algorithm/lidar/MorphGroundFilter.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

GroundFilterOption defaultGroundFilterOption()
{
    return {};
}

ErrorCode GroundFilteringEx(PCDataHandle& handle, GroundFilteringResult& result,
                            const GroundFilterOption& option, IProgressCallback* callback)
{
    detail::RequestFrame frame(callback);
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    frame.progress().setMessage("Ground filtering");

    // Remains for a method that is neither of the two; the classes already in the records are
    // appended even then.
    ErrorCode code = ErrorCode::Failed;
    if (option.method == GroundFilterMethod::Morphological) {
        code = MorphGroundFilter().Filter(*data, frame.progress());
    } else if (option.method == GroundFilterMethod::LinearPrediction) {
        LinearPredictGroundFilter filter(option);
        code = filter.Filter(*data, frame.progress());
        // Leaves `result` untouched, whereas after the morphological filter the classes are
        // appended whatever its code is.
        if (code != ErrorCode::Success) return code;
        for (const RyGePoint3d& p : filter.terrainPoints())
            result.terrainPoints.push_back(ToPoint3d(p));
    }
    detail::AppendPointClasses(*data, result.pointClasses);
    return code;
}

}  // namespace Norvane::Ko
