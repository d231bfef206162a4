/*
 * Detects the planes of a scan, intersects them into edges and, if asked, traces their rims; a
 * wrapper turns the outcome into plain records for callers with a data handle. Edges and rims are
 * computed from the detected planes, so detection comes first, and each edge is copied into its
 * planes before the rims are traced.
 */
#include "norvane/Algorithm/plane/PolyhedronModeler.h"

#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"
#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "norvane/Algorithm/plane/PlaneIntersectionLines.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

using namespace Norvane::Ko;

namespace {

/// Normals make the detection stricter. Data on disk has them already.
ErrorCode PrepareNormals(PCDataBase& data, Progress& progress)
{
    // Data of another type gives null here and counts as a success, as does data that is already
    // prepared.
    auto* inMemory = dynamic_cast<PCDataDefault*>(&data);
    if (inMemory == nullptr || inMemory->isPrepared()) return ErrorCode::Success;
    return inMemory->prepare(progress, false);
}

}  // namespace

ErrorCode PolyhedronModeler::PolyhedronRecon(PCDataBase* data, std::vector<PlaneInfo>& planes,
                                             std::vector<LineInterval>& edges, const AutoPlaneOption& option,
                                             Progress& progress)
{
    // Cleared before the first return, so that a failed call leaves no results of an earlier one.
    planes.clear();
    edges.clear();
    if (data == nullptr) return ErrorCode::InvalidInput;
    // The shares of the stages add up to the whole: 0.4 + 0.4 + 0.1 + 0.1.
    Progress stage(progress, 0.4);
    ErrorCode code = PrepareNormals(*data, stage);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.4, stage);
    code = AutoPlaneDetectHandle::DetectAll(*data, option, true, planes, stage);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.1, stage);
    code = ComputePlaneIntersectionLines(planes, {.spacing = EstimatePointSpacing(planes)}, edges, stage);
    // Other failures don't end the run, since planes that don't meet can still have rims.
    if (code == ErrorCode::Cancelled) return code;
    for (const LineInterval& edge : edges) {
        // These are indices into `planes`, which must keep its order until here.
        for (const std::size_t plane : edge.planes)
            planes[plane].edges.push_back(edge);
    }
    if (!option.computeBoundary) return code;
    progress.createSubProgress(0.1, stage);
    // This code replaces that of the intersection, so a run without edges can still succeed.
    return ExtractPlaneBoundaries(planes, detail::MeanSpacing(*data, detail::SpacingBy::ten),
                                  option.boundaryMode, stage);
}

namespace Norvane::Ko {

using namespace detail;

ErrorCode AutoExtractPlane_Precise(PCDataHandle& handle, const AutoPlaneOption& option, PlaneResult& result,
                                   IProgressCallback* callback)
{
    constexpr std::size_t fewestPoints = 3;
    RequestFrame frame(callback, "Plane Detection");
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < fewestPoints) return ErrorCode::InvalidInput;

    std::vector<PlaneInfo> planes;
    std::vector<LineInterval> edges;
    const ErrorCode code = PolyhedronModeler::PolyhedronRecon(data, planes, edges, option, frame.progress());
    if (code != ErrorCode::Success) return code;
    const auto append = [](const std::vector<LineInterval>& lines, std::vector<Segment3dRecord>& segments) {
        for (const LineInterval& line : lines)
            segments.push_back({ToPoint3d(line.start), ToPoint3d(line.end)});
    };
    // Appends to what `result` already holds; after an error it is left untouched.
    for (const PlaneInfo& plane : planes) {
        result.planes.push_back(PlaneInfoToPlane(plane));
        append(plane.outline, result.outlineSegments);
    }
    // Taken from the common list, where an edge stands once, and not from the planes, each of
    // which has its own copy.
    append(edges, result.edges);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
