/*
 * Reconstructs curves either from 2D points with the plane they lie in or from the points of a
 * cloud, and converts what the handler holds afterwards into the public result. Both overloads
 * return Failed on too few points, a null frame or a missing cloud before they touch `result`.
 * Once the handler has run, `result` is overwritten whatever code it gave, so the code decides
 * whether the content counts.
 */
#include "norvane/api/Profiles.h"

#include <algorithm>

#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/IsCoordinate.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

constexpr const char* stage = "Profile reconstruction";
constexpr std::size_t minPoints = 2;

ProfileReconstructResult MakeResult(const ProfileReconHandler& handler)
{
    ProfileReconstructResult result;
    for (const std::vector<RyGePoint3d>& cluster : handler.GetClusters())
        result.clusters.push_back(ToPoint3dVector(cluster));
    for (const std::vector<RyGeVector3d>& normals : handler.GetPntNormals()) {
        // `emplace_back` with a number makes a list of that many default vectors, which
        // `transform` then overwrites in place.
        std::vector<Vector3d>& converted = result.normals.emplace_back(normals.size());
        std::transform(normals.begin(), normals.end(), converted.begin(), ToVector3d);
    }
    for (const std::unique_ptr<PrimitiveCurve>& curve : handler.GetReconstructCurves())
        result.curves.push_back(curve->Record());
    result.points = ToPoint3dVector(handler.GetSmoothedPoints());
    handler.GetPlaneFrame().writeTransform(result.transform);
    return result;
}

}  // namespace

ProfileReconOption defaultProfileReconOption()
{
    return {};
}

ErrorCode ProfileReconstruct(const std::vector<Point2d>& points, const double* frame, const Point3d& origin,
                             ProfileReconOption option, ProfileReconstructResult& result,
                             IProgressCallback* callback)
{
    const RequestFrame request(callback, stage);
    if (points.size() < minPoints || frame == nullptr) return ErrorCode::Failed;

    PlaneFrame plane;
    plane.origin = ToRyGePoint3d(origin);
    // `frame` is read row by row with the axes as columns, so u takes the elements 0, 3 and 6. The
    // caller must supply nine numbers; only null is checked.
    plane.u = {frame[0], frame[3], frame[6]};
    plane.v = {frame[1], frame[4], frame[7]};
    plane.w = {frame[2], frame[5], frame[8]};
    // The transform serves only to test origin and axes in one go, before any point is converted.
    double transform[16];
    plane.writeTransform(transform);
    if (!std::ranges::all_of(transform, IsCoordinate)) return ErrorCode::Failed;
    std::vector<RyGePoint2d> converted(points.size());
    std::transform(points.begin(), points.end(), converted.begin(), ToRyGePoint2d);
    ProfileReconHandler handler;
    const ErrorCode code = handler.Reconstruct(std::move(converted), plane, option);
    result = MakeResult(handler);
    return code;
}

ErrorCode ProfileReconstruct(PCDataHandle& handle, ProfileReconOption option,
                             ProfileReconstructResult& result, IProgressCallback* callback)
{
    const RequestFrame request(callback, stage);
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < minPoints) return ErrorCode::Failed;

    ProfileReconHandler handler;
    const ErrorCode code = handler.Reconstruct(ToRyGePoint3dVector(data->getPoints()), option);
    result = MakeResult(handler);
    return code;
}

}  // namespace Norvane::Ko
