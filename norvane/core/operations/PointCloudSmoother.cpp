#include "norvane/core/operations/PointCloudSmoother.h"

#include <cmath>
#include <cstddef>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/ScannedFaces.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/RequestFrame.h"

using namespace Norvane::Ko;

namespace {

/// The variance of the points about their faces, where these are seen well.
double NoiseOf(const detail::ScannedFaces& faces)
{
    std::vector<double> thicknesses;
    for (const detail::FacePoint& point : faces.points) {
        if (point.thickness > 0.0) thicknesses.push_back(point.thickness);
    }
    return detail::MedianOf(std::move(thicknesses));
}

/// The mean of the projections of a point onto the planes of its neighbours. Those count that lie on the same
/// face: at no larger angle, and no farther off than noise brings them.
RyGePoint3d SmoothAt(const detail::ScannedFaces& faces, std::size_t place, double noise)
{
    constexpr double cosine = 0.94, deviations = 5.0;
    const detail::FacePoint& own = faces.points[place];
    RyGeVector3d shift;
    double count = 1.0;
    for (const int i : faces.neighbours.of(static_cast<int>(place))) {
        const detail::FacePoint& other = faces.points[static_cast<std::size_t>(i)];
        const double product = own.normal.dotProduct(other.normal);
        if (std::abs(product) < cosine) continue;
        // Along the mean of both normals, points of a ball or a pipe are equally high.
        const RyGeVector3d normal =
            (product < 0.0 ? own.normal - other.normal : own.normal + other.normal).normalized();
        const double height = (other.position - own.position).dotProduct(normal);
        if (height * height > deviations * deviations * noise) continue;
        shift += height * normal;
        ++count;
    }
    return own.position + 1.0 / count * shift;
}

}  // namespace

ErrorCode PointCloudSmoother::SmoothPointsBilateral(PCDataHandle& handle, std::vector<RyGePoint3d>& out,
                                                    Progress& progress)
{
    Progress preparation, smoothing;
    progress.createSubProgress(0.5, preparation);
    PCDataBase* data = GetPreparedPCData(handle, preparation);
    if (data == nullptr || GetInMemoryPCData(handle) == nullptr) return ErrorCode::Failed;

    progress.createSubProgress(0.5, smoothing);
    // Each round averages the ones before over more points.
    constexpr std::size_t rounds = 2;
    ProgressTicker ticker(smoothing, rounds * data->size());
    detail::ScannedFaces faces = detail::FindFaces(*data);
    const double noise = NoiseOf(faces);
    std::vector<RyGePoint3d> smoothed(data->size());
    for (std::size_t round = 0; round < rounds; ++round) {
        for (std::size_t place = 0; place < smoothed.size(); ++place) {
            if (ticker.tick(round * smoothed.size() + place)) return ErrorCode::Cancelled;
            smoothed[place] = SmoothAt(faces, place, noise);
        }
        for (std::size_t place = 0; place < smoothed.size(); ++place)
            faces.points[place].position = smoothed[place];
    }
    const std::size_t first = out.size();
    out.resize(first + smoothed.size());
    for (std::size_t place = 0; place < smoothed.size(); ++place)
        out[first + faces.order[place]] = smoothed[place];
    return ErrorCode::Success;
}

namespace Norvane::Ko {

ErrorCode SmoothPointCloud(PCDataHandle& handle, SmoothOption&, SmoothedResult& result,
                           IProgressCallback* callback)
{
    detail::RequestFrame frame(callback);
    std::vector<RyGePoint3d> smoothed;
    const ErrorCode code = PointCloudSmoother().SmoothPointsBilateral(handle, smoothed, frame.progress());
    if (code == ErrorCode::Success) result.points = ToPoint3dVector(smoothed);
    return code;
}

}  // namespace Norvane::Ko
