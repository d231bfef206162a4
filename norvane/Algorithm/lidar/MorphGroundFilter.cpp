#include "norvane/Algorithm/lidar/MorphGroundFilter.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "norvane/api/Lidar.h"
#include "norvane/core/data/NeighbourCountScope.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/grids/BoxWithoutStrays.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

constexpr std::size_t neighbourCount = 10;

double HorizontalDistance(const RyGePoint3d& a, const RyGePoint3d& b)
{
    return std::sqrt((a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y));
}

/// How the ground rises around a point: height = slope * distance + intercept, from the lowest point on.
struct LocalProfile {
    double slope = 0.0, intercept = 0.0;
    double slopeSpread = 0.0, interceptSpread = 0.0;

    /// How far a point may rise above another one at this distance.
    double tolerance(double distance) const
    {
        return 2.0 * (intercept + 5.0 * interceptSpread + slope * distance +
                      0.005 * distance * distance * slopeSpread);
    }
};

/// How uncertain the fit is. The lowest point counts as one more sample, at the origin.
void ComputeParameterSpread(std::span<const RyGePoint2d> samples, LocalProfile& profile)
{
    double sum = 0.0, squares = 0.0, residuals = 0.0;
    for (const auto& [u, v] : samples) {
        const double residual = v - profile.slope * u - profile.intercept;
        sum += u;
        squares += u * u;
        residuals += residual * residual;
    }
    const double count = static_cast<double>(samples.size());
    const double variance = residuals / (count - 1.0) / ((count + 1.0) * squares - sum * sum);
    profile.interceptSpread = variance * squares;
    profile.slopeSpread = variance * (count + 1.0);
}

/// Judges points one after the other; keeps its memory between them.
class NeighbourhoodJudge {
public:
    /// `around` holds the point in question first, then its neighbours.
    bool isGround(std::span<const RyGePoint3d> around)
    {
        constexpr double steepestSlope = 0.9;
        const auto lowest = std::ranges::min_element(around, {}, &RyGePoint3d::z);
        if (lowest == around.begin() || !collectSamples(around, *lowest)) return true;

        LocalProfile profile;
        FitLine2dSlope(samples_, profile.slope, profile.intercept);
        if (std::abs(profile.slope) > steepestSlope) return false;
        ComputeParameterSpread(samples_, profile);
        const RyGePoint3d& p = around.front();
        return std::ranges::none_of(around.subspan(1), [&](const RyGePoint3d& q) {
            return p.z - q.z > profile.tolerance(HorizontalDistance(p, q));
        });
    }

private:
    /// Distances and heights of all other points from the lowest one, which count less the farther away they
    /// are. False when there is no profile through them: one coincides with the lowest point, or there is
    /// only one.
    bool collectSamples(std::span<const RyGePoint3d> around, const RyGePoint3d& lowest)
    {
        samples_.clear();
        for (const RyGePoint3d& p : around) {
            if (&p == &lowest) continue;
            const double distance = HorizontalDistance(p, lowest), height = p.z - lowest.z;
            if (distance == 0.0 && height == 0.0) return false;
            const double weight = std::pow(distance * distance + height * height, -0.25);
            samples_.push_back({weight * distance, weight * height});
        }
        return samples_.size() > 1;
    }

    std::vector<RyGePoint2d> samples_;
};

ErrorCode JudgeEachPoint(PCDataDefault& data, std::span<PCPoint> records, Progress& progress)
{
    const std::vector<Point3d>& points = data.getPoints();
    std::vector<std::size_t> neighbours;
    std::vector<RyGePoint3d> around;
    NeighbourhoodJudge judge;
    ProgressTicker ticker(progress, points.size());
    std::size_t done = 0;
    for (const std::size_t i : data.spatialOrder()) {
        if (ticker.tick(done++)) return ErrorCode::Cancelled;
        data.getNearestOfIndex(i, neighbours);
        around.assign(1, ToRyGePoint3d(points[i]));
        for (const std::size_t j : neighbours)
            around.push_back(ToRyGePoint3d(points[j]));
        records[i].classCode = judge.isGround(around) ? groundClass : nonGroundClass;
    }
    return ErrorCode::Success;
}

/// Not a number without any ground.
double MeanGroundHeight(std::span<const PCPoint> records, const BBox& boxWithoutStrays)
{
    double sum = 0.0, count = 0.0;
    for (const PCPoint& record : records) {
        if (record.classCode != groundClass || !boxWithoutStrays.contains(ToRyGePoint3d(record.position)))
            continue;
        sum += record.position.z;
        count += 1.0;
    }
    return sum / count;
}

/// Among its neighbours the inside of a roof looks like ground, and rough ground like an object.
void CorrectByMeanHeight(std::span<PCPoint> records, const BBox& boxWithoutStrays)
{
    constexpr double lowestObject = 0.5, highestGround = 5.0;
    const double firstMean = MeanGroundHeight(records, boxWithoutStrays);
    for (PCPoint& record : records) {
        if (record.classCode == nonGroundClass && record.position.z - firstMean < lowestObject)
            record.classCode = groundClass;
    }
    const double mean = MeanGroundHeight(records, boxWithoutStrays);
    for (PCPoint& record : records) {
        if (record.classCode == groundClass && record.position.z - mean > highestGround)
            record.classCode = nonGroundClass;
    }
}

}  // namespace

ErrorCode MorphGroundFilter::Filter(PCDataBase& data, Progress& progress)
{
    auto* inMemory = dynamic_cast<PCDataDefault*>(&data);
    if (inMemory == nullptr) return ErrorCode::Failed;
    const NeighbourCountScope neighbours(data, neighbourCount);
    if (!neighbours.isSet()) return ErrorCode::Failed;

    const std::span<PCPoint> records = RecordsOf(data);
    const ErrorCode code = JudgeEachPoint(*inMemory, records, progress);
    if (code != ErrorCode::Success) return code;
    CorrectByMeanHeight(records, BoxWithoutStrays(data));
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Success;
}

}  // namespace Norvane::Ko
