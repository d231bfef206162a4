#include "norvane/Algorithm/PrimitiveShape/CylinderExtraction.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "norvane/Algorithm/PrimitiveShape/CircleDetector2d.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "norvane/core/fitting/ArcRange.h"
#include "norvane/core/numeric/Angles.h"
#include "norvane/core/numeric/PlaneFrame.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// From here on the Gauss map would take too long, and the fitter finds the axis of one cylinder.
constexpr std::size_t manyPoints = 1000;

ErrorCode MapNormals(const std::vector<RyGeVector3d>& normals, GaussMapping& map, Progress& progress)
{
    Progress stage;
    progress.createSubProgress(0.2, stage);
    const ErrorCode code = map.MapNormals(normals, stage);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.2, stage);
    return map.AccumulateGreatCircles(stage);
}

bool RunDetector(CircleDetector2d& detector, CircleFittingType type)
{
    switch (type) {
        case CircleFittingType::Hough:
            return detector.HoughDetect();
        case CircleFittingType::RansacVote:
            return detector.RansacVoteDetect();
        case CircleFittingType::Algebraic:
            return detector.AlgebraicFit();
        case CircleFittingType::Robust:
            return detector.RobustFit();
    }
    return false;
}

/// The axis as the Gauss map has it, turned until the points lie best on a cylinder.
RyGeVector3d RefineAxis(const PointRegion& region, const GaussMapping::Peak& peak)
{
    CylinderFitting fitter;
    fitter.SetData(region.points.data(), nullptr, region.points.size());
    fitter.initial.axis = DirectionOfAngles({peak.azimuth, peak.polarAngle});
    return fitter.FaithfulFitting() ? fitter.cylinder.axis : fitter.initial.axis;
}

std::optional<RyGeVector3d> FitAxis(const PointRegion& region)
{
    CylinderFitting fitter;
    fitter.SetData(region.points.data(), region.normals.data(), region.points.size());
    if (!fitter.Estimate(CynFitInitType::GaussMap) || !fitter.FaithfulFitting()) return std::nullopt;
    return fitter.cylinder.axis;
}

/// How far apart along the axis points may lie and still belong together: two spacings of points that lie all
/// around the cylinder.
double WidestGap(const std::vector<double>& heights, double radius)
{
    constexpr double least = 0.02;
    const auto [lowest, highest] = std::ranges::minmax(heights);
    const double surface = 2.0 * std::numbers::pi * radius * (highest - lowest);
    return std::max(least, 2.0 * std::sqrt(surface / static_cast<double>(heights.size())));
}

}  // namespace

ErrorCode CylinderExtraction::Extract(const PointRegion& region, Progress& progress)
{
    const ProgressTicker ticker(progress, 1);
    cylinders.clear();
    const std::size_t count = region.points.size();
    if (count == 0 || region.normals.size() != count || numOfInstance < 1) return ErrorCode::Failed;
    if (numOfInstance == 1) return ExtractSingle(region, progress);
    return count < manyPoints ? ExtractMultiple(region, progress) : ErrorCode::Failed;
}

ErrorCode CylinderExtraction::ExtractSingle(const PointRegion& region, Progress& progress)
{
    std::optional<RyGeVector3d> axis;
    if (region.points.size() < manyPoints) {
        GaussMapping map;
        const ErrorCode code = MapNormals(region.normals, map, progress);
        if (code != ErrorCode::Success) return code;
        if (const auto peak = map.FindPeak()) axis = RefineAxis(region, *peak);
    } else {
        axis = FitAxis(region);
    }
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    return axis && DetectCircle(region.points, *axis) ? ErrorCode::Success : ErrorCode::Failed;
}

ErrorCode CylinderExtraction::ExtractMultiple(const PointRegion& region, Progress& progress)
{
    GaussMapping map;
    std::vector<GaussMapping::Peak> peaks;
    ErrorCode code = MapNormals(region.normals, map, progress);
    if (code != ErrorCode::Success) return code;
    Progress stage;
    progress.createSubProgress(0.1, stage);
    code = map.FindPeaks(static_cast<std::size_t>(numOfInstance), peaks, stage);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.5, stage);
    for (std::size_t k = 0; k < peaks.size(); ++k) {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        std::vector<RyGePoint3d> supporters;
        for (std::size_t i = 0; i < region.points.size(); ++i) {
            if (map.PassesThrough(i, peaks[k].cell)) supporters.push_back(region.points[i]);
        }
        DetectCircle(supporters, DirectionOfAngles({peaks[k].azimuth, peaks[k].polarAngle}));
        stage.setProgress(static_cast<double>(k + 1) / static_cast<double>(peaks.size()));
    }
    return cylinders.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

bool CylinderExtraction::DetectCircle(const std::vector<RyGePoint3d>& points, const RyGeVector3d& axis)
{
    if (points.empty()) return false;
    // Near the first point the coordinates keep their digits.
    const DirectionAngles angles = AnglesOfDirection(axis);
    const PlaneFrame frame(points.front(), angles);
    std::vector<RyGePoint2d> section;
    std::vector<double> heights;
    for (const RyGePoint3d& p : points) {
        section.push_back(frame.project(p));
        heights.push_back(frame.height(p));
    }
    CircleDetector2d detector;
    detector.points = section;
    if (!RunDetector(detector, circleFittingType)) return false;

    const ContiguousRange extent = LongestContiguousRange(heights, WidestGap(heights, detector.radius))
                                       .value_or(ContiguousRange{heights.front(), 0.0});
    PrimitiveShapesNS::Cylinder& cylinder = cylinders.emplace_back();
    cylinder.radius = detector.radius;
    cylinder.axis = frame.w;
    cylinder.azimuth = angles.azimuth;
    cylinder.polarAngle = angles.polarAngle;
    cylinder.length = extent.extent;
    cylinder.axisPoint = frame.lift(detector.centre) + (extent.first + 0.5 * extent.extent) * frame.w;
    return true;
}

bool CylinderExtraction::TestCylindricality(const PointRegion& region, double minLength, double minRadius,
                                            double maxRadius) const
{
    constexpr int binCount = 181, minBins = 60, normalsPerBin = 6;
    if (cylinders.size() != 1) return false;
    const PrimitiveShapesNS::Cylinder& cylinder = cylinders.front();
    if (minLength > cylinder.length || cylinder.radius < minRadius || cylinder.radius > maxRadius)
        return false;

    double frame[9];
    MatrixFromTwoAngles(cylinder.azimuth, cylinder.polarAngle, frame);
    const RyGeVector3d across = {frame[0], frame[1], frame[2]};
    int counts[binCount] = {};
    for (const RyGeVector3d& normal : region.normals) {
        const double length = normal.length();
        if (!(length > 0.0)) continue;
        const double cosine = std::clamp(normal.dotProduct(across) / length, -1.0, 1.0);
        ++counts[static_cast<int>(std::acos(cosine) * 180.0 / std::numbers::pi)];
    }
    return std::ranges::count_if(counts, [](int count) { return count > normalsPerBin; }) >= minBins;
}
