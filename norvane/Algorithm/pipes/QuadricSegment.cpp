#include "norvane/Algorithm/pipes/QuadricSegment.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/ElbowPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PickedSurface.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/Algorithm/pipes/PipeElements.h"
#include "norvane/Algorithm/pipes/PipeJoints.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/numeric/RandomDraws.h"

using namespace Norvane::Ko::detail;
using Norvane::Ko::PCDataBase;
using Norvane::Ko::Progress;

namespace {

/// What the scanner sees of a pipe, at least, and what a sample of a wide one holds.
constexpr double leastTurn = std::numbers::pi / 6.0, leastTurnOfSample = std::numbers::pi / 36.0;

/// Cones and tori fit whatever cylinders do, and a little better.
constexpr double handicap = 1.2;

/// Whether the torus bends less than any elbow does, as one that was fitted to a straight pipe.
bool IsWide(const TorusPrimitive& torus)
{
    constexpr double widestBend = 40.0;  // in radii of the tube
    return torus.shape.majorRadius > widestBend * torus.shape.minorRadius;
}

/// False for what no pipe looks like: a wall fits a huge cylinder, and where a pipe narrows, the hole of a
/// thick ring fits it. The points lie around more than `angle` radians of a pipe.
bool CanBePipe(const Primitive& surface, const SurfaceRegion& region, double angle)
{
    constexpr double tightestBend = 1.3;
    if (const auto* cylinder = dynamic_cast<const CylinderPrimitive*>(&surface))
        return LiesAround(*cylinder, region.points, angle);
    const auto* torus = dynamic_cast<const TorusPrimitive*>(&surface);
    return torus == nullptr || (LiesAround(*torus, region.points, angle) &&
                                torus->shape.majorRadius >= tightestBend * torus->shape.minorRadius);
}

/// False for a cone that grew along a pipe, from a sample with something else in it, and would replace it.
bool IsClearlyConical(const Primitive& cone, const SurfaceRegion& region)
{
    CylinderPrimitive cylinder;
    return !FitRegion(cylinder, region) ||
           SumOfDistances(cylinder, region.points) > handicap * SumOfDistances(cone, region.points);
}

/// Lets an elbow grow together with the pipes at its ends, without which it would run on into them. Their
/// points stay free.
bool GrowElbow(FreePoints& points, std::size_t seed, TorusPrimitive& torus, const SurfaceRegion& sample,
               const SurfaceTolerance& tolerance, GrowingRegion& region, const Progress& progress)
{
    // A run tries many elbows that are none: on clutter, closer fits take several times as long.
    constexpr double fitTolerance = 1e-4;
    if (IsWide(torus)) return false;
    ElbowPrimitive elbow(torus.shape, sample.points, fitTolerance);
    if (!GrowSurface(points, seed, elbow, tolerance, region, progress)) return false;
    GrowingRegion own, pipes;
    for (std::size_t i = 0; i < region.size(); ++i)
        (elbow.isBesideElbow(region.points[i]) ? own : pipes).append(region, i);
    points.release(pipes);
    own.border = own.indices;
    region = std::move(own);
    torus.shape = elbow.torus;
    return region.size() > torus.RequiredSamples() && !IsWide(torus);
}

/// Free points beside the surfaces found so far, each once.
class PendingSeeds {
public:
    explicit PendingSeeds(std::size_t pointCount) : isListed_(pointCount) {}

    void addAround(const std::vector<std::size_t>& border, FreePoints& points)
    {
        for (const std::size_t i : border)
            points.forEachNeighbour(i, [&](std::size_t neighbour) { add(neighbour); });
    }
    void add(std::size_t seed)
    {
        if (isListed_[seed]) return;
        isListed_[seed] = true;
        seeds_.push_back(seed);
    }
    /// Nothing when none of them is free any more.
    std::optional<std::size_t> draw(const FreePoints& points)
    {
        while (!seeds_.empty()) {
            const std::size_t seed = DrawFrom(seeds_);
            const bool isListed = isListed_[seed];
            isListed_[seed] = false;
            if (isListed && points.isFree(seed)) return seed;
        }
        return std::nullopt;
    }

private:
    std::vector<std::size_t> seeds_;
    std::vector<bool> isListed_;
};

/// The points around a seed, from which surfaces grow; nothing where too few are free.
SurfaceRegion SampleAround(FreePoints& points, std::size_t seed, const SurfaceTolerance& tolerance)
{
    constexpr std::size_t size = 400;
    SampleSearch search(points, seed, tolerance.normalThreshold);
    search.extendBeyond(size);
    return search.sample().size() < size / 2 ? SurfaceRegion() : search.sample();
}

/// The part of a sample that is nearest to its seed.
SurfaceRegion NearestOf(const SurfaceRegion& sample, std::size_t size)
{
    SurfaceRegion nearest;
    for (std::size_t i = 0; i < size; ++i)
        nearest.append(sample, i);
    return nearest;
}

/// Whether a pipe is about as wide as one found before it.
bool IsAsWideAsAny(double radius, const std::vector<double>& radii)
{
    constexpr double widest = 1.25;
    return std::ranges::any_of(
        radii, [&](double other) { return radius < widest * other && other < widest * radius; });
}

/// Whether a surface is a pipe or elbow, and the sample reaches farther along it than it is wide.
bool ShowsPipe(const SurfaceRegion& sample, const Primitive& surface)
{
    double reach = 0.0;
    for (const RyGePoint3d& p : sample.points)
        reach = std::max(reach, p.distanceTo(sample.points[0]));
    if (const auto* cylinder = dynamic_cast<const CylinderPrimitive*>(&surface))
        return reach > 2.0 * cylinder->shape.radius;
    const auto* torus = dynamic_cast<const TorusPrimitive*>(&surface);
    return torus != nullptr && reach > 2.0 * torus->shape.minorRadius;
}

/// Fits a surface to a sample. False when it can't be a pipe, or the sample doesn't lie on it.
bool FitPipe(Primitive& surface, const SurfaceRegion& sample, const SurfaceTolerance& tolerance)
{
    constexpr float mostBad = 0.15F;
    const SurfaceTolerance roughly = {3.0F * tolerance.distance,
                                      static_cast<float>(0.98 * tolerance.normalThreshold)};
    return FitSample(surface, sample, roughly, mostBad) && CanBePipe(surface, sample, leastTurnOfSample);
}

/// As many points as lie on one pipe with the seed: near its ends these are few, and far from the scanner it
/// takes more to see it.
SurfaceRegion SampleOfPipe(FreePoints& points, std::size_t seed, const SurfaceTolerance& tolerance)
{
    for (const std::size_t fewest : {50, 400, 1600}) {
        CylinderPrimitive pipe;
        auto start = FindSurfaceStart(points, seed, pipe, fewest, tolerance);
        if (start && FitPipe(pipe, start->sample, tolerance)) return std::move(start->sample);
    }
    return SampleAround(points, seed, tolerance);
}

/// The ends of a piece of pipe; none of other surfaces.
std::vector<PipeEnd> EndsOf(const PrimitiveShape& shape)
{
    if (const auto* cylinder = dynamic_cast<const CylinderShape*>(&shape)) {
        const PrimitiveShapesNS::Cylinder& pipe = cylinder->record;
        const RyGeVector3d half = 0.5 * pipe.length * pipe.axis;
        return {{pipe.axisPoint - half, -pipe.axis, pipe.radius},
                {pipe.axisPoint + half, pipe.axis, pipe.radius}};
    }
    const auto* torus = dynamic_cast<const TorusShape*>(&shape);
    if (torus == nullptr) return {};
    std::vector<Norvane::Ko::PipeElement> elements;
    AppendPipeElement(elements, torus->record);
    const Norvane::Ko::PipeElement& elbow = elements.front();
    const RyGePoint3d start = PointOfElbow(elbow, elbow.startAngle);
    const RyGePoint3d end = PointOfElbow(elbow, elbow.endAngle);
    // An elbow runs clockwise about the axis of its torus.
    const RyGePoint3d& centre = torus->record.centre;
    const RyGeVector3d& axis = torus->record.axis;
    return {{start, axis.crossProduct(start - centre).normalized(), elbow.radius},
            {end, (end - centre).crossProduct(axis).normalized(), elbow.radius}};
}

/// Adds points on the far side of gaps, where clamps, flanges and shadows hide a pipe: those that lie on the
/// same cylinder ahead of this end.
void AddBeyondGap(PCDataBase& data, const PipeEnd& end, double widestGap, const SurfaceTolerance& tolerance,
                  const FreePoints& points, PendingSeeds& seeds)
{
    constexpr int placesAlong = 100, placesAround = 8;
    CylinderPrimitive cylinder;
    cylinder.shape.axisPoint = end.position;
    cylinder.shape.axis = end.outward;
    cylinder.shape.radius = end.radius;
    const PlaneFrame across(end.position, end.outward);
    const auto pointAt = [&](double ahead, int k) -> std::optional<std::size_t> {
        const double angle = 2.0 * std::numbers::pi * k / placesAround;
        const RyGePoint3d place =
            across.lift({end.radius * std::cos(angle), end.radius * std::sin(angle)}) + ahead * end.outward;
        const std::size_t i = data.getNearestPointIndex(Norvane::Ko::ToPoint3d(place));
        const bool isThere = points.isFree(i) && points.pointAt(i).distanceTo(place) <= end.radius &&
                             LiesOn(cylinder, points.pointAt(i), points.normalAt(i), tolerance);
        return isThere ? std::optional(i) : std::nullopt;
    };
    for (int k = 1; k <= placesAlong; ++k) {
        const double ahead = widestGap * k / placesAlong;
        // Walls and pipes beside it touch the cylinder, but don't bend around it.
        std::optional<std::size_t> last, beforeLast;
        for (int around = 0; around <= placesAround + 1; ++around) {
            const std::optional<std::size_t> next = pointAt(ahead, around);
            if (next && last && beforeLast && *next != *last && *last != *beforeLast) seeds.add(*last);
            beforeLast = std::exchange(last, next);
        }
    }
}

/// The same for both ends of a piece of pipe.
void AddBeyondGaps(PCDataBase& data, const PrimitiveShape& piece, const SurfaceTolerance& tolerance,
                   const FreePoints& points, PendingSeeds& seeds)
{
    constexpr double widestGap = 0.8;  // in lengths of the piece, as where pieces are joined
    const std::vector<PipeEnd> ends = EndsOf(piece);
    for (const PipeEnd& end : ends)
        AddBeyondGap(data, end, widestGap * ends[0].position.distanceTo(ends[1].position), tolerance, points,
                     seeds);
}

}  // namespace

std::vector<CandidateShape> QuadricSegment::GenerateCandidates(const SurfaceRegion& sample) const
{
    std::vector<CandidateShape> candidates;
    for (Primitive* prototype : prototypes_) {
        if (!FitPipe(*prototype, sample, tolerance_)) continue;
        double score = SumOfDistances(*prototype, sample.points);
        const std::size_t kind = prototype->Identifier();
        if (kind == Primitive::coneKind || kind == Primitive::torusKind) score *= handicap;
        if (std::isfinite(score)) candidates.push_back({prototype, score});
    }
    std::ranges::sort(candidates, {}, &CandidateShape::score);
    // A few points of a wide pipe look flat: only what doesn't grow as a pipe is a plane.
    std::ranges::stable_partition(candidates, [](const CandidateShape& candidate) {
        return candidate.prototype->Identifier() != Primitive::planeKind;
    });
    return candidates;
}

std::vector<std::unique_ptr<PrimitiveShape>> QuadricSegment::Detect(PCDataBase& data, std::size_t seed,
                                                                    Progress& progress)
{
    constexpr int mostSampleFailures = 30, mostFailures = 10;
    constexpr std::size_t fewPoints = 100;
    std::vector<double> radii;  // of the pipes found so far
    const std::size_t count = data.size();
    if (seed >= count) return {};
    isNoisy_ = ReachOfNoise(data) > 0.0;
    FreePoints points(data);
    PendingSeeds pending(count), besidePick(count);
    std::vector<std::unique_ptr<PrimitiveShape>> surfaces;
    const auto drawSeed = [&]() -> std::optional<std::size_t> {
        if (!surfaces.empty()) return pending.draw(points);
        // Where no surface shows at the pick itself, one may beside it.
        const std::optional<std::size_t> beside = besidePick.draw(points);
        return beside ? beside : RandomIndex(static_cast<int>(count));
    };

    besidePick.addAround(SampleAround(points, seed, tolerance_).indices, points);
    SurfaceRegion sample = SampleOfPipe(points, seed, tolerance_);
    std::size_t taken = 0;
    int sampleFailures = 0, failures = 0;
    std::optional next = seed;
    const auto goOn = [&] {
        next = drawSeed();
        if (next) sample = SampleAround(points, *next, tolerance_);
    };
    for (; next && !progress.isCancelled(); goOn()) {
        if (sample.size() == 0) {
            if (++sampleFailures == mostSampleFailures) break;
            continue;
        }
        sampleFailures = 0;

        std::vector<CandidateShape> candidates = GenerateCandidates(sample);
        if (candidates.empty() && sample.size() > fewPoints) {
            // Beside flanges and on short pieces, a sample holds more than one surface.
            sample = NearestOf(sample, fewPoints);
            candidates = GenerateCandidates(sample);
            // So few points also fit surfaces that aren't there: those of a sparsely scanned pipe a plane or
            // cone, at which the search would end, and those of a coil a pipe as wide as the coil.
            std::erase_if(candidates, [&](const CandidateShape& candidate) {
                if (surfaces.empty()) return !ShowsPipe(sample, *candidate.prototype);
                const auto* pipe = dynamic_cast<const CylinderPrimitive*>(candidate.prototype);
                return pipe != nullptr && !IsAsWideAsAny(pipe->shape.radius, radii);
            });
        }
        GrowingRegion region;
        const auto grown = std::ranges::find_if(candidates, [&](const CandidateShape& candidate) {
            return GrowCandidate(points, *next, sample, *candidate.prototype, region, progress);
        });
        if (progress.isCancelled()) break;
        if (grown == candidates.end()) {
            if (++failures > mostFailures || (failures == mostFailures && candidates.empty())) break;
            continue;
        }
        // From one small patch to the next, the search would go on through clutter without end.
        failures = sample.size() > fewPoints ? 0 : failures + 1;
        taken += region.size();
        progress.setProgress(static_cast<double>(taken) / static_cast<double>(count));
        // A wall touches much that has nothing to do with the pipe: the search ends there.
        if (grown->prototype->Identifier() != Primitive::planeKind) pending.addAround(region.border, points);
        if (region.size() <= minSupport_) continue;
        std::unique_ptr<PrimitiveShape> shape = FitRegion(*grown->prototype, region, true);
        if (!shape) break;
        AddBeyondGaps(data, *shape, tolerance_, points, pending);
        for (const PipeEnd& end : EndsOf(*shape))
            radii.push_back(end.radius);
        surfaces.push_back(std::move(shape));
    }
    return surfaces;
}

/// Lets one candidate grow; its points are free again when it turns out not to be a surface.
bool QuadricSegment::GrowCandidate(FreePoints& points, std::size_t seed, const SurfaceRegion& sample,
                                   Primitive& surface, GrowingRegion& region, const Progress& progress) const
{
    auto* torus = dynamic_cast<TorusPrimitive*>(&surface);
    const auto* cylinder = dynamic_cast<const CylinderPrimitive*>(&surface);
    const bool isGrown =
        (torus != nullptr ? GrowElbow(points, seed, *torus, sample, tolerance_, region, progress)
                          : GrowSurface(points, seed, surface, tolerance_, region, progress)) &&
        CanBePipe(surface, region, leastTurn) &&
        (surface.Identifier() == Primitive::planeKind || IsClearlyCurved(surface, region)) &&
        (surface.Identifier() != Primitive::coneKind || IsClearlyConical(surface, region)) &&
        (cylinder == nullptr || IsCylinder(*cylinder, region, isNoisy_));
    if (!isGrown) points.release(region);
    return isGrown;
}
