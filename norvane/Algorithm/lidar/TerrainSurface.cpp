#include "norvane/Algorithm/lidar/TerrainSurface.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

#include "norvane/Algorithm/lidar/ResidualPrediction.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

namespace {

struct Seeds {
    std::vector<RyGePoint3d> points;
    /// From 0 to 1: how far each point is trusted to be ground.
    std::vector<double> weights;

    std::size_t size() const { return points.size(); }
    /// Variance of a height, with a standard deviation of 0.25 for ground.
    std::vector<double> noise() const
    {
        std::vector<double> variances;
        for (const double weight : weights)
            variances.push_back(0.0625 / weight);
        return variances;
    }
};

/// A plane as a height over the ground plan, unless it is upright.
struct TrendPlane {
    RyGePoint3d centre;
    RyGeVector3d normal;

    bool isUpright() const { return std::abs(normal.z) < 1e-5; }
    double heightAt(const RyGePoint3d& p) const
    {
        return centre.z - (normal.x * (p.x - centre.x) + normal.y * (p.y - centre.y)) / normal.z;
    }
    std::vector<double> residuals(const std::vector<RyGePoint3d>& points) const
    {
        std::vector<double> residuals;
        for (const RyGePoint3d& p : points)
            residuals.push_back(p.z - heightAt(p));
        return residuals;
    }
};

/// The plane through points of different heights in which low ones count most.
TrendPlane FitLowPlane(const std::vector<RyGePoint3d>& points)
{
    const RyGePoint3d lowest = *std::ranges::min_element(points, {}, &RyGePoint3d::z);
    double rises = 0.0;
    for (const RyGePoint3d& p : points)
        rises += p.z - lowest.z;
    const double meanRise = rises / static_cast<double>(points.size() - 1);
    const auto weightOf = [&](const RyGePoint3d& p) {
        return std::exp(-(p.z - lowest.z) / (2.0 * meanRise));
    };

    double weights = 0.0;
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points) {
        weights += weightOf(p);
        sum += weightOf(p) * (p - lowest);
    }
    TrendPlane plane{lowest + 1.0 / weights * sum, {}};
    Scatter scatter;
    for (const RyGePoint3d& p : points)
        scatter.add(weightOf(p) * (p - plane.centre));
    std::array<double, 9> covariance = scatter.matrix();
    double spread = 0.0;
    PlaneNormalFromCovariance(covariance.data(), plane.normal, spread);
    plane.normal.normalizeInPlace();
    return plane;
}

/// The height up to which a seed is surely ground: the upper end of the narrowest group of the low ones.
double ComputeShiftValue(std::vector<double> rises)
{
    std::ranges::sort(rises);
    const auto positive = std::ranges::upper_bound(rises, 0.0);
    double shift = rises.front(), sum = 0.0, squares = 0.0;
    double smallest = std::numeric_limits<double>::infinity();
    for (auto rise = rises.begin(); rise != positive; ++rise) {
        // From the lowest one, so that equal rises have no spread at all.
        const double above = *rise - rises.front();
        sum += above;
        squares += above * above;
        const double count = static_cast<double>(rise - rises.begin()) + 1.0;
        const double spread = squares / count - sum / count * (sum / count);
        if (count == 1.0 || spread >= smallest) continue;
        smallest = spread;
        shift = *rise;
    }
    return shift;
}

/// Drops the seeds that rise far above the surface, and weighs the others by their `rises`.
Seeds WeighByRise(const Seeds& seeds, const std::vector<double>& rises, double tolerance)
{
    const double shift = ComputeShiftValue(rises);
    const double upperBound = std::max(shift + 1.5 * std::abs(shift), tolerance);
    Seeds weighed;
    for (std::size_t i = 0; i < seeds.size(); ++i) {
        if (rises[i] >= upperBound) continue;
        const double above = std::max(rises[i] - shift, 0.0);
        weighed.points.push_back(seeds.points[i]);
        weighed.weights.push_back(1.0 / (1.0 + 20.0 / 3.0 * std::pow(above, 1.25)));
    }
    return weighed;
}

/// The surface through seeds: a plane, and what they tell about the ground's deviation from it.
class Surface {
public:
    Surface(const Seeds& seeds, const TrendPlane& plane, const TerrainSurfaceOption& option) : plane_(plane)
    {
        constexpr double correlationLengthInCells = 4.0;
        // Less than a centimetre where the ground deviates by some ten metres from a plane.
        constexpr double accuracy = 1e-4;
        rises_ = plane.residuals(seeds.points);
        if (!option.predictResiduals) return;
        prediction_.emplace(seeds.points, correlationLengthInCells * option.cellSize, accuracy);
        const std::vector<double> noise = seeds.noise();
        contributions_ = prediction_->contributions(rises_, noise);
        for (std::size_t i = 0; i < rises_.size(); ++i)
            rises_[i] = noise[i] * contributions_[i];
    }

    /// How far each seed lies above the surface.
    const std::vector<double>& rises() const { return rises_; }
    double heightAt(const RyGePoint3d& p)
    {
        return plane_.heightAt(p) + (prediction_ ? prediction_->valueAt(p, contributions_) : 0.0);
    }

private:
    TrendPlane plane_;
    std::vector<double> rises_;
    std::optional<ResidualPrediction> prediction_;
    std::vector<double> contributions_;
};

bool AreLevel(const std::vector<RyGePoint3d>& points)
{
    return std::ranges::all_of(points, [&](const RyGePoint3d& p) { return p.z == points.front().z; });
}

/// Takes the weight of seeds that are not ground, and in the end the seeds themselves.
ErrorCode FindGroundSeeds(Seeds& seeds, const TerrainSurfaceOption& option, Progress& progress)
{
    constexpr int rounds = 4;
    constexpr std::size_t fewestSeeds = 3;
    for (int round = 1; round <= rounds && !AreLevel(seeds.points); ++round) {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        const TrendPlane plane = FitLowPlane(seeds.points);
        if (plane.isUpright()) return ErrorCode::Failed;
        Seeds weighed = WeighByRise(seeds, Surface(seeds, plane, option).rises(), option.seedTolerance);
        const bool isSettled = round == rounds && weighed.size() == seeds.size();
        if (weighed.size() < fewestSeeds || isSettled) break;
        seeds = std::move(weighed);
    }
    return progress.isCancelled() ? ErrorCode::Cancelled : ErrorCode::Success;
}

}  // namespace

ErrorCode RobustInterpolate(std::vector<RyGePoint3d>& nodes, std::vector<RyGePoint3d> points,
                            const TerrainSurfaceOption& option, Progress& progress)
{
    constexpr double leastUpwardNormal = 0.707;
    Seeds seeds{std::move(points), {}};
    seeds.weights.assign(seeds.size(), 1.0);
    if (!option.areSeedsGround) {
        const ErrorCode code = FindGroundSeeds(seeds, option, progress);
        if (code != ErrorCode::Success) return code;
    }

    PlaneFitRecord fit;
    FitPlane(fit, seeds.points.data(), seeds.size());
    if (std::abs(fit.normal.z) < leastUpwardNormal) return ErrorCode::Failed;
    Surface surface(seeds, {fit.centre, fit.normal}, option);
    for (RyGePoint3d& node : nodes)
        node.z = surface.heightAt(node);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
