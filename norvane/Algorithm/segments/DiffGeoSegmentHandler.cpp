#include "norvane/Algorithm/segments/DiffGeoSegmentHandler.h"

#include <cmath>
#include <cstddef>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/PointCloudSmoother.h"

using namespace Norvane::Ko;

namespace {

/// How a surface bends: like a ball, hardly in at least one direction, like a saddle, or sharply in one
/// direction and a little in the other.
enum class CurvatureClass : unsigned char { Ball, Flat, Saddle, Edge };

/// Takes the principal curvatures at a point, in 1 / (30 mean spacings): per metre for points 3 cm apart.
CurvatureClass ClassOfCurvatures(double k1, double k2)
{
    constexpr double threshold = 0.05;
    const double gaussian = k1 * k2, mean = (k1 + k2) / 2.0;
    // Where the neighbours don't determine a surface, it counts as flat.
    if (!std::isfinite(gaussian * mean)) return CurvatureClass::Flat;
    if (gaussian > threshold) return CurvatureClass::Ball;
    if (std::abs(gaussian * mean) < threshold) return CurvatureClass::Flat;
    return gaussian < -threshold ? CurvatureClass::Saddle : CurvatureClass::Edge;
}

std::vector<CurvatureClass> ClassesOfPoints(const PCDataDefault& surface, double spacing)
{
    const double unit = 30.0 * spacing;
    std::vector<CurvatureClass> classes(surface.size());
    for (std::size_t i = 0; i < classes.size(); ++i)
        classes[i] = ClassOfCurvatures(unit * surface.maxCurvatureAt(i), unit * surface.minCurvatureAt(i));
    return classes;
}

}  // namespace

ErrorCode DiffGeoSegmentHandler::GrowRegionsByCurvatureClass(PCDataHandle& handle,
                                                             std::vector<detail::Region>& regions,
                                                             Progress& progress)
{
    constexpr double curvatureRadius = 20.0, connectionRadius = 3.0;  // in spacings
    Progress smoothing, fitting, growing;
    progress.createSubProgress(0.1, smoothing);
    std::vector<RyGePoint3d> smoothed;
    const ErrorCode result =
        PointCloudSmoother().SmoothPointsBilateral(handle, smoothed, smoothing, 32.0, 32.0);
    if (result != ErrorCode::Success) return result;

    const double spacing = handle.getDensity(1000, 6);
    PCDataDefault surface(ToPoint3dVector(smoothed));
    progress.createSubProgress(0.8, fitting);
    if (!surface.buildIndex(10)) return ErrorCode::Failed;
    const ErrorCode code = surface.computeCurvatures(curvatureRadius * spacing, fitting);
    if (code != ErrorCode::Success) return code;
    const std::vector<CurvatureClass> classes = ClassesOfPoints(surface, spacing);

    RyGePoint3d lastPlace = {NAN, NAN, NAN};
    const auto findNeighbours = [&](std::size_t i, std::vector<std::size_t>& neighbours) {
        neighbours.clear();
        // Thousands of points in one place would each find all the others.
        if (smoothed[i] != lastPlace) surface.getRadiusNeighbours(i, connectionRadius * spacing, neighbours);
        lastPlace = smoothed[i];
    };
    const auto haveOneClass = [&](std::size_t i, std::size_t j) { return classes[i] == classes[j]; };
    progress.createSubProgress(0.1, growing);
    return detail::GrowRegions(surface.spatialOrder(), findNeighbours, haveOneClass, regions, growing);
}
