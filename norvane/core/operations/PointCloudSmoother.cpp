#include "norvane/core/operations/PointCloudSmoother.h"

#include <cmath>
#include <cstddef>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/RequestFrame.h"

using namespace Norvane::Ko;

namespace {

/// Exponent of the weights, which are powers of 2.7, for a distance of 1.
double Falloff(double sigma)
{
    return std::log(2.7) / (2.0 * sigma * sigma);
}

struct BilateralFilter {
    const std::vector<Point3d>& points;
    const std::vector<Vector3d>& normals;
    double distanceFalloff, offsetFalloff;

    /// The weighted mean of the projections of `p` onto the tangent planes of `neighbours`.
    RyGePoint3d smooth(const RyGePoint3d& p, const std::vector<std::size_t>& neighbours) const
    {
        double weights = 0.0;
        RyGeVector3d shift;
        for (const std::size_t j : neighbours) {
            const RyGeVector3d toNeighbour = ToRyGePoint3d(points[j]) - p;
            const RyGeVector3d normal = ToRyGeVector3d(normals[j]);
            const RyGeVector3d toPlane = toNeighbour.dotProduct(normal) * normal;
            const double weight = std::exp(-toNeighbour.lengthSquared() * distanceFalloff -
                                           toPlane.lengthSquared() * offsetFalloff);
            weights += weight;
            shift += weight * toPlane;
        }
        return weights > 0.0 ? p + 1.0 / weights * shift : p;
    }
};

}  // namespace

ErrorCode PointCloudSmoother::SmoothPointsBilateral(PCDataHandle& handle, std::vector<RyGePoint3d>& out,
                                                    Progress& progress, double sigmaDistance,
                                                    double sigmaOffset)
{
    constexpr double radiusInSpacings = 5.0;
    Progress preparation, smoothing;
    progress.createSubProgress(0.5, preparation);
    PCDataDefault* data = GetInMemoryPCData(handle);
    if (data == nullptr || GetPreparedPCData(handle, preparation) == nullptr) return ErrorCode::Failed;

    const std::vector<Point3d>& points = data->getPoints();
    const BilateralFilter filter = {points, data->getNormals(), Falloff(sigmaDistance), Falloff(sigmaOffset)};
    const double radius = radiusInSpacings * data->getDensity(1000, 6);
    progress.createSubProgress(0.5, smoothing);
    std::vector<std::size_t> neighbours;
    const std::vector<RyGePoint3d> smoothed = data->valueOfEachPlace(smoothing, [&](std::size_t i) {
        neighbours.clear();
        data->getRadiusNeighbours(i, radius, neighbours);
        return filter.smooth(ToRyGePoint3d(points[i]), neighbours);
    });
    if (smoothed.empty()) return ErrorCode::Cancelled;
    out.insert(out.end(), smoothed.begin(), smoothed.end());
    return ErrorCode::Success;
}

namespace Norvane::Ko {

ErrorCode SmoothPointCloud(PCDataHandle& handle, SmoothOption&, SmoothedResult& result,
                           IProgressCallback* callback)
{
    detail::RequestFrame frame(callback);
    std::vector<RyGePoint3d> smoothed;
    const ErrorCode code =
        PointCloudSmoother().SmoothPointsBilateral(handle, smoothed, frame.progress(), 32.0, 32.0);
    if (code == ErrorCode::Success) result.points = ToPoint3dVector(smoothed);
    return code;
}

}  // namespace Norvane::Ko
