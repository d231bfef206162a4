#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"

#include <bit>
#include <cmath>
#include <numeric>
#include <utility>

#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

namespace {

/// Distance of a point from the surface, and cosine between the normals, both without sign.
std::pair<double, double> Deviation(const Primitive& surface, const RyGePoint3d& p, const RyGeVector3d& n)
{
    std::pair<double, double> signedDeviation;
    surface.DistanceAndNormalDeviation(p, n, &signedDeviation);
    return {std::abs(signedDeviation.first), std::abs(signedDeviation.second)};
}

float ShareOffSurface(const Primitive& surface, const SurfaceRegion& region,
                      const SurfaceTolerance& tolerance)
{
    std::size_t off = 0;
    for (std::size_t i = 0; i < region.size(); ++i) {
        const auto [distance, cosine] = Deviation(surface, region.points[i], region.normals[i]);
        off += !(static_cast<float>(distance) < tolerance.distance &&
                 static_cast<float>(cosine) >= tolerance.normalThreshold);
    }
    return static_cast<float>(off) / static_cast<float>(region.size());
}

}  // namespace

void FreePoints::append(std::size_t i, SurfaceRegion& region) const
{
    region.indices.push_back(i);
    region.points.push_back(pointAt(i));
    region.normals.push_back(normalAt(i));
}

GrowingRegion FreePoints::startAt(std::size_t seed)
{
    GrowingRegion region;
    if (isFree(seed)) {
        taken_[seed] = true;
        append(seed, region);
        region.border.push_back(seed);
    }
    return region;
}

bool FreePoints::spread(GrowingRegion& region, Primitive& surface, const SurfaceTolerance& tolerance,
                        bool refit, const Progress& progress)
{
    // What the first, small sample told about a surface holds only near it. Fitted to fewer points than this
    // it would tell less.
    constexpr std::size_t fewestToFit = 256;
    constexpr std::size_t questionInterval = 4096;
    const std::size_t sizeBefore = region.size();
    std::vector<std::size_t> frontier = std::exchange(region.border, {});
    for (std::size_t k = 0; k < frontier.size(); ++k) {
        if (k % questionInterval == 0 && progress.isCancelled()) break;
        bool isAtBorder = false;
        forEachNeighbour(frontier[k], [&](std::size_t i) {
            if (!LiesOn(surface, pointAt(i), normalAt(i), tolerance)) {
                isAtBorder = true;
                return;
            }
            taken_[i] = true;
            append(i, region);
            frontier.push_back(i);
            if (refit && region.size() >= fewestToFit && std::has_single_bit(region.size()))
                FitRegion(surface, region);
        });
        if (isAtBorder) region.border.push_back(frontier[k]);
    }
    return region.size() > sizeBefore;
}

void FreePoints::release(const SurfaceRegion& region)
{
    for (const std::size_t i : region.indices)
        taken_[i] = false;
}

void SampleSearch::extendBeyond(std::size_t size)
{
    for (; sample_.size() <= size && visited_ <= sample_.size(); ++visited_) {
        const std::size_t from = visited_ == 0 ? seed_ : sample_.indices[visited_ - 1];
        const RyGeVector3d normal = points_->normalAt(from);
        points_->forEachNeighbour(from, [&](std::size_t i) {
            const bool isAcrossEdge = std::abs(points_->normalAt(i).dotProduct(normal)) < normalThreshold_;
            if (!isAcrossEdge && found_.insert(i).second) points_->append(i, sample_);
        });
    }
}

bool LiesOn(const Primitive& surface, const RyGePoint3d& p, const RyGeVector3d& n,
            const SurfaceTolerance& tolerance)
{
    const auto [distance, cosine] = Deviation(surface, p, n);
    return distance < tolerance.distance && cosine > tolerance.normalThreshold;
}

bool FitSample(Primitive& surface, const SurfaceRegion& sample, const SurfaceTolerance& tolerance,
               float mostOff)
{
    surface.Invalidate();
    return sample.size() >= surface.RequiredSamples() && FitRegion(surface, sample) &&
           ShareOffSurface(surface, sample, tolerance) <= mostOff;
}

std::unique_ptr<PrimitiveShape> FitRegion(Primitive& surface, const SurfaceRegion& region, bool range)
{
    return std::unique_ptr<PrimitiveShape>(
        surface.LSFit2(region.points.data(), region.size(), region.normals.data(), range));
}

bool GrowSurface(FreePoints& points, std::size_t seed, Primitive& surface, const SurfaceTolerance& tolerance,
                 GrowingRegion& region, const Progress& progress, bool refit)
{
    const std::size_t fewestToFit = surface.RequiredSamples();
    region = points.startAt(seed);
    while (points.spread(region, surface, tolerance, refit, progress)) {
        if (refit && region.size() > fewestToFit && !FitRegion(surface, region)) return false;
    }
    // Fitted to a wall, a cylinder may shrink and leave its own points.
    constexpr float mostOff = 0.5F;
    return region.size() > fewestToFit && ShareOffSurface(surface, region, tolerance) <= mostOff;
}

double SumOfDistances(const Primitive& surface, const std::vector<RyGePoint3d>& points)
{
    return std::accumulate(points.begin(), points.end(), 0.0, [&](double sum, const RyGePoint3d& p) {
        return sum + std::abs(surface.SignedDistance(p));
    });
}

bool IsClearlyNearer(const Primitive& surface, const Primitive& other, const SurfaceRegion& region)
{
    constexpr double clearly = 1.2;
    return SumOfDistances(other, region.points) > clearly * SumOfDistances(surface, region.points);
}

bool IsClearlyCurved(const Primitive& surface, const SurfaceRegion& region)
{
    PlanePrimitive plane;
    return !FitRegion(plane, region) || IsClearlyNearer(surface, plane, region);
}

std::size_t DrawFrom(std::vector<std::size_t>& list)
{
    std::swap(list[RandomIndex(static_cast<int>(list.size()))], list.back());
    const std::size_t drawn = list.back();
    list.pop_back();
    return drawn;
}

}  // namespace Norvane::Ko::detail
