#include "norvane/core/operations/PointCloudSmoother.h"

#include <cmath>
#include <cstddef>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/DataAccess.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

using namespace Norvane::Ko;

namespace {

/// Exponent of the weights, which are powers of 2.7, for a distance of 1.
double Falloff(double sigma)
{
    return std::log(2.7) / (2.0 * sigma * sigma);
}

}  // namespace

ErrorCode PointCloudSmoother::SmoothPointsBilateral(PCDataHandle& handle, std::vector<RyGePoint3d>& out,
                                                    Progress& progress, double sigmaDistance,
                                                    double sigmaOffset)
{
    constexpr double radiusInSpacings = 5.0;
    Progress preparation;
    progress.createSubProgress(0.5, preparation);
    PCDataDefault* data = GetInMemoryPCData(handle);
    if (data == nullptr || GetPreparedPCData(handle, preparation) == nullptr) return ErrorCode::Failed;

    const std::vector<Point3d>& points = data->getPoints();
    const std::vector<Vector3d>& normals = data->getNormals();
    const double radius = radiusInSpacings * data->getDensity(1000, 6);
    const double distanceFalloff = Falloff(sigmaDistance), offsetFalloff = Falloff(sigmaOffset);
    std::vector<std::size_t> neighbours;
    const std::size_t first = out.size();
    out.resize(first + points.size());
    for (const std::size_t i : data->spatialOrder()) {
        neighbours.clear();
        data->getRadiusNeighbours(i, radius, neighbours);
        const RyGePoint3d p = ToRyGePoint3d(points[i]);
        double weights = 0.0;
        RyGeVector3d shift;
        for (std::size_t j : neighbours) {
            const RyGeVector3d toNeighbour = ToRyGePoint3d(points[j]) - p;
            const RyGeVector3d normal = ToRyGeVector3d(normals[j]);
            const RyGeVector3d toPlane = toNeighbour.dotProduct(normal) * normal;
            const double weight = std::exp(-toNeighbour.lengthSquared() * distanceFalloff -
                                           toPlane.lengthSquared() * offsetFalloff);
            weights += weight;
            shift += weight * toPlane;
        }
        out[first + i] = weights > 0.0 ? p + 1.0 / weights * shift : p;
    }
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
