/*
 * Grows surfaces of one kind from seeds, either from a single picked point or all over a scan.
 * Both ways first fit the prototype to a sample, then let it spread over free points, and finally
 * fit it to the whole region. The picked point goes through FindSurfaceStart and GrowFrom, the
 * scan through FindInitialShape and Grow, with a new worker for each seed. All workers share one
 * prototype, refitted in place, and one set of free points, so a fitted surface must be read
 * before the next seed is tried.
 */
#include "norvane/Algorithm/PrimitiveShape/QuadricSurfacePropagate.h"

#include <algorithm>
#include <numbers>
#include <numeric>

#include "norvane/core/data/MeanSpacing.h"

using namespace Norvane::Ko::detail;
using Norvane::Ko::PCDataBase;
using Norvane::Ko::ProgressTicker;

float Norvane::Ko::detail::DistanceTolerance(PCDataBase& data, const QuadricOption& option)
{
    constexpr std::size_t samples = 100;
    // With a factor of 2, a mean spacing of 0.005 and noise reaching 0.015 the result is 0.015;
    // with less noise than 0.01 it is 0.01.
    return static_cast<float>(
        std::max(option.distanceFactor * MeanSpacing(data, SpacingBy::five, samples), ReachOfNoise(data)));
}

Norvane::Ko::ErrorCode QuadricSurfacePropagate::Propagate(PCDataBase* data, std::size_t seed,
                                                          std::unique_ptr<PrimitiveShape>& shape,
                                                          Progress& progress)
{
    const ProgressTicker completion(progress, 1);
    if (data == nullptr) return ErrorCode::InvalidInput;
    if (prototype_ == nullptr) return ErrorCode::Failed;
    FreePoints points(*data);
    const SurfaceTolerance tolerance = {options_.distanceTolerance, options_.normalThreshold};
    std::unique_ptr<PrimitiveShape> grown;
    // The scan must have more points than the sample: 100 points with a sample size of 100 end as
    // Failed.
    if (sampleSize_ < points.size()) {
        if (const auto start = FindSurfaceStart(points, seed, *prototype_, sampleSize_, tolerance)) {
            progress.setProgress(0.3);
            // Stored before growing, so that the start can be read even when nothing grows from
            // it.
            start_ = start->sample;
            grown = GrowFrom(points, *start, tolerance, progress);
        }
    }
    // Comes before the test for null, since a cancelled growth returns null too and would be
    // reported as Failed. The caller's shape is replaced only on success.
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    if (!grown) return ErrorCode::Failed;
    shape = std::move(grown);
    return ErrorCode::Success;
}

/// Walls are uneven, and planes end at edges. Curved surfaces that took all points within the tolerance would
/// run on into what they join.
std::unique_ptr<PrimitiveShape> QuadricSurfacePropagate::GrowFrom(FreePoints& points,
                                                                  const SurfaceStart& start,
                                                                  const SurfaceTolerance& tolerance,
                                                                  const Progress& progress)
{
    if (prototype_->Identifier() == Primitive::planeKind) {
        region_ = points.startFrom(start.sample, *prototype_, tolerance.distance);
        if (!GrowSurface(points, *prototype_, tolerance, region_, progress)) return nullptr;
    } else if (!GrowWithinNoise(points, start, *prototype_, tolerance, region_, progress)) {
        return nullptr;
    }
    // A region of exactly the minimum support is enough. The region stays readable even when no
    // shape is returned.
    if (progress.isCancelled() || region_.size() < options_.minSupport) return nullptr;
    return FitRegion(*prototype_, region_, options_.computeExtent);
}

/// Fits the prototype to the points around the seed, ever more of them until they lie on one surface.
bool QuadricSurfacePropagate::FindInitialShape(FreePoints& points, std::size_t seed,
                                               const SurfaceTolerance& tolerance, const Progress& progress)
{
    constexpr int mostAttempts = 5;
    constexpr std::size_t fewestPoints = 20;
    std::size_t morePoints = 100;
    constexpr float mostBad = 0.2F;
    // Lives across the attempts, so each one extends the sample of the last instead of starting
    // anew.
    SampleSearch search(points, seed, options_.normalThreshold);
    for (int attempt = 0; attempt < mostAttempts && sampleSize_ < points.size(); ++attempt) {
        if (progress.isCancelled()) return false;
        search.extendBeyond(sampleSize_);
        const SurfaceRegion& sample = search.sample();
        // Fewer than 20 points are not fitted, but the sample may still be extended.
        if (sample.size() >= fewestPoints && MayLieOn(*prototype_, sample, tolerance, mostBad) &&
            FitSample(*prototype_, sample, tolerance, mostBad))
            return true;
        // No more points than asked for means that the search has run out of neighbours, so a
        // larger size would bring nothing new.
        if (sample.size() <= sampleSize_) return false;
        // From 100 points the five attempts ask for 100, 200, 400, 800 and 1600. The enlarged size
        // stays in the worker.
        sampleSize_ += morePoints;
        morePoints *= 2;
    }
    return false;
}

/// Lets the fitted prototype spread from the seed. Null when it stays too small.
std::unique_ptr<PrimitiveShape> QuadricSurfacePropagate::Grow(FreePoints& points, std::size_t seed,
                                                              const Progress& progress)
{
    // Growing uses the normal threshold of the options, while DetectAll finds the initial shape
    // with 0.98 of it, 0.882 for 0.9.
    const SurfaceTolerance tolerance = {options_.distanceTolerance, options_.normalThreshold};
    if (!GrowSurface(points, seed, *prototype_, tolerance, region_, progress) || progress.isCancelled() ||
        region_.size() < options_.minSupport)
        return nullptr;
    return FitRegion(*prototype_, region_, options_.computeExtent);
}

Norvane::Ko::ErrorCode QuadricSurfacePropagate::DetectAll(
    const QSDetectSetup& setup, PCDataBase* data, std::vector<std::unique_ptr<PrimitiveShape>>& shapes,
    Progress& progress)
{
    constexpr int mostFailures = 14;
    constexpr std::size_t mostPointsOfRemnants = 300;
    // Bent walls and furniture fit wide cylinders, of which they cover less.
    constexpr double leastTurn = std::numbers::pi / 3.0;
    // Among clutter any surface finds some points.
    constexpr double mostOff = 0.12;
    const ProgressTicker completion(progress, 1);
    if (data == nullptr || setup.prototype == nullptr) return ErrorCode::InvalidInput;
    const SurfaceTolerance tolerance = {setup.options.distanceTolerance,
                                        static_cast<float>(0.98 * setup.options.normalThreshold)};
    const bool isNoisy = ReachOfNoise(*data) > 0.0;
    FreePoints points(*data);
    std::vector<std::size_t> seeds(points.size());
    std::iota(seeds.begin(), seeds.end(), std::size_t{0});
    double taken = 0.0;
    // Counts seeds without an initial shape since a surface last grew; the fifteenth ends the
    // search. One that has an initial shape but doesn't grow leaves the count as it is. Running
    // out of seeds or of attempts is a Success, even with no shape found.
    for (int failures = 0; failures <= mostFailures && !seeds.empty();) {
        const std::size_t seed = DrawFrom(seeds);
        // Each point is drawn at most once, and those already taken or known to have no surface
        // don't count as failures.
        if (!points.isFree(seed) || points.isWithoutSurface(seed)) continue;
        // A new worker starts again with the original sample size and an empty region.
        QuadricSurfacePropagate worker(setup);
        std::unique_ptr<PrimitiveShape> shape;
        if (!worker.FindInitialShape(points, seed, tolerance, progress)) {
            ++failures;
        } else if ((shape = worker.Grow(points, seed, progress))) {
            failures = 0;
            // The prototype now holds the surface just grown. For other kinds the cast gives null
            // and the shape is dropped.
            const auto* cylinder = dynamic_cast<const CylinderPrimitive*>(setup.prototype);
            // A cylinder needs at least 301 points, spread over at least a third of pi, 60
            // degrees, around its axis. One that fails a test is dropped, though its growth has
            // already reset the failures.
            if (cylinder != nullptr && worker.region_.size() > mostPointsOfRemnants &&
                LiesAround(*cylinder, worker.region_.points, leastTurn) &&
                IsCylinder(*cylinder, worker.region_, isNoisy) &&
                points.shareOff(worker.region_, *cylinder, setup.options.distanceTolerance) < mostOff)
                shapes.push_back(std::move(shape));
        }
        // Shapes appended before cancelling stay in the caller's list.
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        taken += static_cast<double>(worker.region_.size());
        progress.setProgress(taken / static_cast<double>(points.size()));
    }
    return ErrorCode::Success;
}
