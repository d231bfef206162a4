/*
 * Finds cylinders in two steps: the direction of an axis from the normals, then a circle among the
 * points projected along it. Extract empties the results, checks its input and passes on to
 * ExtractSingle, which refines the direction before it looks for the circle, or to
 * ExtractMultiple, which gives each peak of the Gauss map the points whose normals suit it. Both
 * end in DetectCircle, which appends to cylinders. The methods after it read that list and answer
 * false as long as it is empty.
 */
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
#include "norvane/core/numeric/Quantile.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

/// From here on the Gauss map would take too long, and the fitter finds the axis of one cylinder.
constexpr std::size_t manyPoints = 1000;

// A normal is at right angles to the axis of its cylinder, so the axes it allows form a great
// circle, and the circles of one cylinder meet at its axis. The normals have to be mapped before
// the circles are accumulated; each step takes 0.2 of the progress.
ErrorCode MapNormals(const std::vector<RyGeVector3d>& normals, GaussMapping& map, Progress& progress)
{
    Progress stage(progress, 0.2);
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

/// The direction that the normals avoid most.
std::optional<RyGeVector3d> EstimateAxis(const std::vector<RyGePoint3d>& points,
                                         const std::vector<RyGeVector3d>& normals)
{
    CylinderFitting fitter;
    fitter.SetData(points.data(), normals.data(), points.size());
    if (!fitter.Estimate(CynFitInitType::GaussMap)) return std::nullopt;
    return fitter.initial.axis;
}

/// The axis, turned until the points lie best on a cylinder.
RyGeVector3d RefineAxis(const std::vector<RyGePoint3d>& points, const RyGeVector3d& axis)
{
    CylinderFitting fitter;
    fitter.SetData(points.data(), nullptr, points.size());
    fitter.initial.axis = axis;
    // Without a fit the axis comes back unchanged, so callers need no case for failure.
    return fitter.FaithfulFitting() ? fitter.cylinder.axis : axis;
}

/// The same for the half of the points that lies nearest to a cylinder.
RyGeVector3d RefineAxisAmongStrays(const std::vector<RyGePoint3d>& points, RyGeVector3d axis)
{
    constexpr int rounds = 5;
    constexpr std::size_t enoughPoints = 2000;
    std::vector<RyGePoint3d> some;
    // The stride keeps at most 2,000 points: 1,999 are all taken, while 5,000 are taken in steps
    // of 1 + 2 = 3, which leaves 1,667.
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / enoughPoints)
        some.push_back(points[i]);
    for (int round = 0; round < rounds; ++round) {
        const PlaneFrame across(some.front(), axis);
        std::vector<RyGePoint2d> section;
        for (const RyGePoint3d& p : some)
            section.push_back(across.project(p));
        CircleDetector2d detector;
        detector.points = section;
        if (!detector.RobustFit()) break;
        std::vector<double> distances;
        for (const RyGePoint2d& p : section)
            distances.push_back(std::abs(p.distanceTo(detector.centre) - detector.radius));
        const double farthest = MedianOf(distances);
        std::vector<RyGePoint3d> nearest;
        // Each round chooses anew from the whole sample, so a point dropped under a poor axis can
        // come back under a better one.
        for (std::size_t i = 0; i < some.size(); ++i) {
            if (distances[i] <= farthest) nearest.push_back(some[i]);
        }
        axis = RefineAxis(nearest, axis);
    }
    return axis;
}

/// How far apart along the axis points may lie and still belong together: two spacings of points that lie all
/// around the cylinder.
double WidestGap(const std::vector<double>& heights, double radius)
{
    constexpr double least = 0.02;
    const auto [lowest, highest] = std::ranges::minmax(heights);
    // With radius 1, heights spanning 10 and 1,000 points, each point has 0.063 of the surface, a
    // spacing of 0.25 and so a gap of 0.5. There must be at least one height.
    const double surface = 2.0 * std::numbers::pi * radius * (highest - lowest);
    return std::max(least, 2.0 * std::sqrt(surface / static_cast<double>(heights.size())));
}

}  // namespace

ErrorCode CylinderExtraction::Extract(const Points& points, const Normals& normals, Progress& progress)
{
    const ProgressTicker ticker(progress, 1);
    // Cleared before the checks, so that a failed call leaves no cylinders of an earlier one.
    cylinders.clear();
    const std::size_t count = points.size();
    if (count == 0 || normals.size() != count || instanceCount_ == 0) return ErrorCode::Failed;
    if (instanceCount_ == 1) return ExtractSingle(points, normals, progress);
    return count < manyPoints ? ExtractMultiple(points, normals, progress) : ErrorCode::Failed;
}

ErrorCode CylinderExtraction::ExtractSingle(const Points& points, const Normals& normals, Progress& progress)
{
    std::optional<RyGeVector3d> axis;
    if (points.size() < manyPoints) {
        GaussMapping map;
        const ErrorCode code = MapNormals(normals, map, progress);
        if (code != ErrorCode::Success) return code;
        if (const auto peak = map.FindPeak()) axis = DirectionOfAngles({peak->azimuth, peak->polarAngle});
    } else {
        axis = EstimateAxis(points, normals);
    }
    if (axis) {
        // Least squares uses all points for the circle, so the axis is refined on all of them too;
        // for the other detectors strays are kept from pulling it.
        axis = circleFittingType_ == CircleFittingType::Algebraic ? RefineAxis(points, *axis)
                                                                  : RefineAxisAmongStrays(points, *axis);
    }
    // The refinement isn't given the progress, so a cancellation during it is noticed here.
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    if (axis && DetectCircle(points, *axis, progress)) return ErrorCode::Success;
    // A cancelled search answers false as well; asking again tells it apart from one that found no
    // circle.
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Failed;
}

ErrorCode CylinderExtraction::ExtractMultiple(const Points& points, const Normals& normals,
                                              Progress& progress)
{
    GaussMapping map;
    std::vector<GaussMapping::Peak> peaks;
    ErrorCode code = MapNormals(normals, map, progress);
    if (code != ErrorCode::Success) return code;
    // After the 0.4 for the map, 0.1 for the peaks and 0.5 for the circles make up the whole.
    Progress stage(progress, 0.1);
    code = map.FindPeaks(instanceCount_, peaks, stage);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.5, stage);
    for (std::size_t k = 0; k < peaks.size(); ++k) {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        std::vector<RyGePoint3d> supporters;
        for (std::size_t i = 0; i < points.size(); ++i) {
            // A normal at right angles to two axes counts for both, so points of other cylinders
            // get in.
            if (map.PassesThrough(i, peaks[k].cell)) supporters.push_back(points[i]);
        }
        // A peak without a circle adds nothing, so there may be fewer cylinders than asked for.
        // Unlike in ExtractSingle, the axis is used as the map gives it, without refinement.
        DetectCircle(supporters, DirectionOfAngles({peaks[k].azimuth, peaks[k].polarAngle}), progress);
        stage.setProgress(static_cast<double>(k + 1) / static_cast<double>(peaks.size()));
    }
    return cylinders.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

bool CylinderExtraction::DetectCircle(const std::vector<RyGePoint3d>& points, const RyGeVector3d& axis,
                                      const Progress& progress)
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
    // The detector just views section, which therefore has to outlive it and must not grow from
    // here on.
    detector.points = section;
    detector.progress = &progress;
    // Of several cylinders each gets points of the others, whose normals would suit it.
    const bool hasStrays = instanceCount_ > 1 && circleFittingType_ == CircleFittingType::Algebraic;
    // In large units, cylinders are too thin for the robust search.
    if (!(hasStrays && detector.RobustFit()) && !RunDetector(detector, circleFittingType_)) return false;

    // Needs the radius, so it follows the detection. Points beyond a wide gap don't lengthen the
    // cylinder: with a widest gap of 0.5, a dense run of heights from 0 to 3 and a stray at 9 give
    // a length of 3. Where no range is found, the length is zero.
    const ContiguousRange extent = LongestContiguousRange(heights, WidestGap(heights, detector.radius))
                                       .value_or(ContiguousRange{heights.front(), 0.0});
    PrimitiveShapesNS::Cylinder& cylinder = cylinders.emplace_back();
    cylinder.radius = detector.radius;
    cylinder.axis = frame.w;
    cylinder.azimuth = angles.azimuth;
    cylinder.polarAngle = angles.polarAngle;
    cylinder.length = extent.extent;
    // The lifted centre is level with the first point, at height zero. A range that begins at -2
    // and is 6 long moves it by -2 + 3 = 1, to the middle.
    cylinder.axisPoint = frame.lift(detector.centre) + (extent.first + 0.5 * extent.extent) * frame.w;
    return true;
}

bool CylinderExtraction::GetEstimatedParam(double& radius, double& azimuth, double& polarAngle,
                                           double& length, RyGePoint3d& axisPoint) const
{
    if (cylinders.empty()) return false;
    const PrimitiveShapesNS::Cylinder& first = cylinders.front();
    radius = first.radius;
    azimuth = first.azimuth;
    polarAngle = first.polarAngle;
    length = first.length;
    axisPoint = first.axisPoint;
    return true;
}

bool CylinderExtraction::GetMultiEstimatedParam(std::vector<double>& radii, std::vector<double>& azimuths,
                                                std::vector<double>& polarAngles,
                                                std::vector<double>& lengths,
                                                std::vector<RyGePoint3d>& axisPoints) const
{
    // Fills each list in the order of cylinders, so one index means the same cylinder in all of
    // them. Old entries go even when there is no cylinder.
    const auto list = [&](auto member, auto& values) {
        values.clear();
        for (const PrimitiveShapesNS::Cylinder& cylinder : cylinders)
            values.push_back(cylinder.*member);
    };
    list(&PrimitiveShapesNS::Cylinder::radius, radii);
    list(&PrimitiveShapesNS::Cylinder::azimuth, azimuths);
    list(&PrimitiveShapesNS::Cylinder::polarAngle, polarAngles);
    list(&PrimitiveShapesNS::Cylinder::length, lengths);
    list(&PrimitiveShapesNS::Cylinder::axisPoint, axisPoints);
    return !cylinders.empty();
}

bool CylinderExtraction::EstimateArcRange(const std::vector<RyGePoint3d>& points, double& start,
                                          double& end) const
{
    start = 0.0;
    end = 2.0 * std::numbers::pi;
    if (cylinders.empty()) return false;
    const PrimitiveShapesNS::Cylinder& first = cylinders.front();
    // Just the direction of the cylinder is passed on, neither its radius nor its axis point.
    const auto range = EstimateCylinderArcRange(points, {first.azimuth, first.polarAngle});
    if (!range) return false;
    start = range->start;
    end = range->end;
    return true;
}

bool CylinderExtraction::TestCylindricality(const PointRegion& region, double minLength, double minRadius,
                                            double maxRadius) const
{
    // Angles run from 0 to 180 degrees with both ends included, hence 181 bins. Normals turned
    // equally far to either side of the reference direction share a bin. Passing takes 60 bins
    // with at least 7 normals each, so no fewer than 420 normals.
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
        // A normal of length zero has no direction; the negated test leaves out NaN too.
        if (!(length > 0.0)) continue;
        // Rounding can push the quotient just past 1, where acos gives NaN and the cast to an
        // index would be undefined. A cosine of 0.7 gives 45.6 degrees and counts in bin 45.
        const double cosine = std::clamp(normal.dotProduct(across) / length, -1.0, 1.0);
        ++counts[static_cast<int>(std::acos(cosine) * 180.0 / std::numbers::pi)];
    }
    return std::ranges::count_if(counts, [](int count) { return count > normalsPerBin; }) >= minBins;
}
