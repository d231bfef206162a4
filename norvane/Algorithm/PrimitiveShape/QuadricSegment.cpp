/*
 * Finds the surfaces of a scan one after another. Around each seed a sample is taken, every
 * prototype is fitted to it, and the candidates grow in order of preference until one succeeds.
 * The prototypes are refitted in place, so candidates hold only until the next sample is fitted.
 * Points of a grown region stay taken, and its border supplies later seeds. Runs of failures,
 * cancelling or a lack of seeds end the search.
 */
#include "norvane/Algorithm/PrimitiveShape/QuadricSegment.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/platform/RuntimeRandom.h"

using namespace Norvane::Ko::detail;
using Norvane::Ko::PCDataBase;
using Norvane::Ko::Progress;

namespace {

/// In metres. Fitted to other surfaces, a torus often comes out larger than any elbow of a pipe.
constexpr double largestTorusRadius = 1.0;

bool IsPlane(const Primitive& surface)
{
    constexpr std::size_t plane = 2;
    return surface.Identifier() == plane;
}

// The pointer to member picks the radius: the minor one is tested on the sample, the major one
// only after growing. Surfaces other than tori are never beyond the limit.
bool IsTorusBeyond(double PrimitiveShapesNS::Torus::*radius, const Primitive& surface)
{
    const auto* torus = dynamic_cast<const TorusPrimitive*>(&surface);
    return torus != nullptr && torus->shape.*radius > largestTorusRadius;
}

/// Free points beside the surfaces found so far, each once.
class PendingSeeds {
public:
    explicit PendingSeeds(std::size_t pointCount) : isListed_(pointCount) {}

    void addAround(const std::vector<std::size_t>& border, FreePoints& points)
    {
        // Drops seeds that the latest surface has taken, so that those left to draw are still
        // free.
        std::erase_if(seeds_, [&](std::size_t i) { return !points.isFree(i); });
        for (const std::size_t i : border) {
            points.forEachNeighbour(i, [&](std::size_t neighbour) {
                if (isListed_[neighbour]) return;
                isListed_[neighbour] = true;
                seeds_.push_back(neighbour);
            });
        }
    }
    /// Nothing when there are none left.
    std::optional<std::size_t> draw()
    {
        if (seeds_.empty()) return std::nullopt;
        const std::size_t seed = DrawFrom(seeds_);
        // Without its mark the point can be listed again beside a later surface, even if nothing
        // grew from it this time.
        isListed_[seed] = false;
        return seed;
    }

private:
    std::vector<std::size_t> seeds_;
    std::vector<bool> isListed_;
};

}  // namespace

std::vector<CandidateShape> QuadricSegment::GenerateCandidates(const SurfaceRegion& sample) const
{
    constexpr float mostBad = 0.15F;
    // Only the sample is judged this loosely, a distance of 0.01 becoming 0.03; growing goes back
    // to the tolerance itself.
    const SurfaceTolerance roughly = {3.0F * tolerance_.distance,
                                      static_cast<float>(0.98 * tolerance_.normalThreshold)};
    std::vector<CandidateShape> candidates;
    for (Primitive* prototype : prototypes_) {
        if (!FitSample(*prototype, sample, roughly, mostBad) ||
            IsTorusBeyond(&PrimitiveShapesNS::Torus::minorRadius, *prototype))
            continue;
        const double score = SumOfDistances(*prototype, sample.points);
        // A NaN would break the ordering that the sort relies on.
        if (std::isfinite(score)) candidates.push_back({prototype, score});
    }
    // The smallest sum of distances comes first, and the partition below keeps that order within
    // both groups: a plane with 0.2, a cylinder with 0.5 and a torus with 0.7 end up as cylinder,
    // torus, plane.
    std::ranges::sort(candidates, {}, &CandidateShape::score);
    // A few points of a wide pipe look flat: only what doesn't grow as a pipe is a plane.
    std::ranges::stable_partition(candidates, [](const CandidateShape& c) { return !IsPlane(*c.prototype); });
    return candidates;
}

void QuadricSegment::Detect(PCDataBase& data, std::size_t seed, std::vector<PrimitiveShape*>& shapes,
                            Progress& progress)
{
    constexpr std::size_t sampleSize = 400;
    constexpr int mostSampleFailures = 30, mostFailures = 10;
    const std::size_t count = data.size();
    if (seed >= count) return;

    FreePoints points(data);
    PendingSeeds pending(count);
    const std::size_t shapesBefore = shapes.size();
    SeedRuntimeRandomFromTime();
    const auto drawSeed = [&]() -> std::optional<std::size_t> {
        // Regions too small to become shapes also list their borders, but until a shape is
        // appended the seeds still come from the whole scan. The list may already hold shapes of
        // the caller, hence the comparison with its initial size.
        if (shapes.size() == shapesBefore) return RandomIndex(static_cast<int>(count));
        return pending.draw();
    };

    std::size_t taken = 0;
    int sampleFailures = 0, failures = 0;
    for (std::optional next = seed; next && !progress.isCancelled(); next = drawSeed()) {
        SampleSearch search(points, *next);
        search.extendBeyond(sampleSize);
        if (search.sample().size() < sampleSize / 2) {
            // Half the wanted sample is enough, so 200 points pass and 199 don't. The thirtieth
            // such failure in a row ends the search.
            if (++sampleFailures == mostSampleFailures) return;
            continue;
        }
        sampleFailures = 0;

        const std::vector<CandidateShape> candidates = GenerateCandidates(search.sample());
        // Declared outside the search through the candidates because the region of the one that
        // succeeds is read afterwards.
        GrowingRegion region;
        const auto grown = std::ranges::find_if(candidates, [&](const CandidateShape& candidate) {
            return GrowCandidate(points, *next, *candidate.prototype, region, progress);
        });
        if (progress.isCancelled()) return;
        if (grown == candidates.end()) {
            // Ends at the tenth failure in a row if no prototype fitted the sample, otherwise at
            // the eleventh. Samples that are too small neither count here nor reset the count.
            if (++failures > mostFailures || (failures == mostFailures && candidates.empty())) return;
            continue;
        }
        failures = 0;
        taken += region.size();
        progress.setProgress(static_cast<double>(taken) / static_cast<double>(count));
        pending.addAround(region.border, points);
        // A region of up to the minimum support yields no shape, yet it keeps its points, has
        // reset the failures and has listed its border.
        if (region.size() <= minSupport_) continue;
        std::unique_ptr<PrimitiveShape> shape = FitRegion(*grown->prototype, region, true);
        if (!shape) return;
        shapes.push_back(shape.release());
    }
}

/// Lets one candidate grow; its points are free again when it turns out not to be a surface.
bool QuadricSegment::GrowCandidate(FreePoints& points, std::size_t seed, Primitive& surface,
                                   GrowingRegion& region, const Progress& progress) const
{
    // Growing comes first because the other tests read the surface and the region it leaves
    // behind. A curved surface must also be clearly curved, or the plane further down the list
    // gets its turn.
    const bool isGrown = GrowSurface(points, seed, surface, tolerance_, region, progress) &&
                         !IsTorusBeyond(&PrimitiveShapesNS::Torus::majorRadius, surface) &&
                         (IsPlane(surface) || IsClearlyCurved(surface, region));
    if (!isGrown) points.release(region);
    return isGrown;
}
