#include "norvane/core/operations/PointCloudSmoother.h"

#include <cmath>
#include <cstddef>

#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/PointTree.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/RequestFrame.h"

using namespace Norvane::Ko;

namespace {

/// Exponent of the weights, which are powers of 2.7, for a distance of 1.
double Falloff(double sigma)
{
    return std::log(2.7) / (2.0 * sigma * sigma);
}

/// exp(-x), at once for the small x of wide filters.
double ExpOfNegative(double x)
{
    constexpr double small = 0.025;  // up to which the next term of the series is below 2e-8
    return x < small ? 1.0 - x * (1.0 - x * (0.5 - x * (1.0 / 6.0))) : std::exp(-x);
}

/// Projects points onto the tangent planes around them.
struct BilateralFilter {
    const detail::PointTree& points;
    const std::vector<Vector3d>& normals;
    double radius, distanceFalloff, offsetFalloff;

    /// The weighted mean of the projections of point `i` onto the tangent planes of its neighbours.
    RyGePoint3d smooth(std::size_t i) const
    {
        const RyGePoint3d p = points.point(i);
        double weights = 0.0;
        RyGeVector3d shift;
        points.forEachWithin(p, radius, [&](std::size_t j, const RyGePoint3d& neighbour) {
            if (j == i) return;
            const RyGeVector3d toNeighbour = neighbour - p;
            const RyGeVector3d normal = ToRyGeVector3d(normals[j]);
            const double height = toNeighbour.dotProduct(normal);
            const double weight = ExpOfNegative(toNeighbour.lengthSquared() * distanceFalloff +
                                                height * height * offsetFalloff);
            weights += weight;
            shift += weight * height * normal;
        });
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

    const double spacing = detail::MeanSpacing(*data, detail::SpacingBy::six);
    // Near the scanner a point has thousands of neighbours. Visiting them in a tree takes a third of the time
    // that lists of them from the data would.
    const detail::PointTree tree(data->getPoints());
    const BilateralFilter filter = {tree, data->getNormals(), radiusInSpacings * spacing,
                                    Falloff(sigmaDistance * spacing), Falloff(sigmaOffset * spacing)};
    progress.createSubProgress(0.5, smoothing);
    const std::vector<RyGePoint3d> smoothed =
        data->valueOfEachPlace(smoothing, [&](std::size_t i) { return filter.smooth(i); });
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
