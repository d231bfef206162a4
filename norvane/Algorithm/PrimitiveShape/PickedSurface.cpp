#include "norvane/Algorithm/PrimitiveShape/PickedSurface.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"

namespace Norvane::Ko::detail {

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
/// Across the edge of a surface, points scatter so many times as far as on it.
constexpr double acrossEdge = 1.25;
/// Nearly all points lie within so many standard deviations.
constexpr double nearlyAll = 3.0;

/// How many numbers tell a surface.
std::size_t ParameterCount(const Primitive& surface)
{
    switch (surface.Identifier()) {
        case Primitive::planeKind:
            return 3;
        case Primitive::sphereKind:
            return 4;
        case Primitive::cylinderKind:
            return 5;
        case Primitive::coneKind:
            return 6;
        default:
            return 7;
    }
}

/// Fits the surface anew and answers the standard deviation of the points from it; infinite when that fails.
double FitAnew(Primitive& surface, const SurfaceRegion& sample)
{
    // More of them take longer, and tell no better whether all lie on one surface.
    constexpr std::size_t enough = 200;
    const SurfaceRegion excerpt = ExcerptOf(sample, enough);
    surface.Invalidate();
    if (excerpt.size() <= ParameterCount(surface) || !FitRegion(surface, excerpt)) return infinity;
    double squares = 0.0;
    for (const RyGePoint3d& p : excerpt.points)
        squares += std::pow(DistanceFrom(surface, p), 2);
    return std::sqrt(squares / static_cast<double>(excerpt.size() - ParameterCount(surface)));
}

/// Looks for samples in which no step leads across an edge.
class StartSearch {
public:
    StartSearch(FreePoints& points, Primitive& surface, std::size_t fewest, float normalThreshold)
        : points_(points), surface_(surface), fewest_(fewest), normalThreshold_(normalThreshold)
    {
    }

    std::optional<SurfaceStart> find(std::size_t pick)
    {
        constexpr std::size_t enough = 1600;
        SampleSearch search(points_, middleOfBest(pick), normalThreshold_);
        std::optional<SurfaceStart> start;
        double least = infinity;
        for (std::size_t size = fewest_; size <= std::max(enough, fewest_); size *= 2) {
            search.extendBeyond(size);
            const SurfaceRegion& sample = search.sample();
            if (sample.size() < fewestPoints || (start && sample.size() == start->sample.size())) break;
            const double deviation = FitAnew(surface_, sample);
            if (deviation > acrossEdge * least) break;
            if (deviation == infinity) continue;
            least = std::min(least, deviation);
            start = {sample, deviation};
        }
        if (start) FitAnew(surface_, start->sample);
        return start;
    }

private:
    static constexpr std::size_t fewestPoints = 20;

    /// Next to an edge, a sample around the pick itself would reach across.
    std::size_t middleOfBest(std::size_t pick)
    {
        constexpr std::size_t sides = 4;
        SampleSearch search(points_, pick, normalThreshold_);
        search.extendBeyond(fewest_ / 2);
        const std::vector<std::size_t>& around = search.sample().indices;
        std::size_t best = pick;
        double least = deviationAround(pick);
        for (std::size_t i = 0; i < std::min(sides, around.size()); ++i) {
            // The last ones lie farthest away, to any side. Their samples still hold the pick.
            const std::size_t beside = around[around.size() - 1 - i * around.size() / (2 * sides)];
            const double deviation = deviationAround(beside);
            if (acrossEdge * deviation > least) continue;
            least = deviation;
            best = beside;
        }
        return best;
    }

    double deviationAround(std::size_t middle)
    {
        SampleSearch search(points_, middle, normalThreshold_);
        search.extendBeyond(fewest_);
        return search.sample().size() < fewestPoints ? infinity : FitAnew(surface_, search.sample());
    }

    FreePoints& points_;
    Primitive& surface_;
    std::size_t fewest_;
    float normalThreshold_;
};

/// The largest radius of a surface that may end without an edge; 0 for those that don't.
double BendRadiusOf(const Primitive& surface)
{
    if (const auto* sphere = dynamic_cast<const SpherePrimitive*>(&surface)) return sphere->shape.radius;
    if (const auto* torus = dynamic_cast<const TorusPrimitive*>(&surface)) return torus->shape.majorRadius;
    return 0.0;
}

/// Grows a surface again and again while its fit gets better.
class GrowthWithinNoise {
public:
    GrowthWithinNoise(FreePoints& points, const SurfaceStart& start, const SurfaceTolerance& tolerance)
        : points_(points),
          start_(start),
          single_{static_cast<float>(std::min<double>(tolerance.distance, nearlyAll * start.deviation)),
                  tolerance.normalThreshold}
    {
    }

    /// Takes what follows the surface from the start on.
    GrowingRegion growOver(const Primitive& surface, const Progress& progress)
    {
        constexpr std::size_t questionInterval = 4096;
        GrowingRegion region = points_.startFrom(start_.sample, surface, single_.distance);
        region.border.clear();
        for (std::size_t k = 0; k < region.size(); ++k) {
            if (k % questionInterval == 0 && progress.isCancelled()) break;
            const std::vector<std::size_t>& around = points_.neighboursOf(region.indices[k]);
            if (!follow(surface, region.points[k], around)) {
                region.border.push_back(region.indices[k]);
                continue;
            }
            for (const std::size_t i : around) {
                if (points_.isFree(i) && LiesOn(surface, points_.pointAt(i), points_.normalAt(i), single_))
                    points_.take(i, region);
            }
        }
        return region;
    }

    /// Up to `most` points without those near the border, where the region has run on into a neighbour.
    SurfaceRegion innerPartOf(const GrowingRegion& region, const Primitive& surface, std::size_t most) const
    {
        // A straight neighbour leaves a bend by the limit after this length. The fit follows it a little.
        constexpr double further = 1.5, leastShare = 0.3, less = 1.5;
        const SurfaceRegion excerpt = ExcerptOf(region, most);
        double reach = further * std::sqrt(2.0 * together() * BendRadiusOf(surface));
        if (reach == 0.0 || region.border.empty()) return excerpt;
        std::vector<double> distances(excerpt.size(), infinity);
        for (const std::size_t k : region.border) {
            const RyGePoint3d p = points_.pointAt(k);
            for (std::size_t i = 0; i < excerpt.size(); ++i)
                distances[i] = std::min(distances[i], excerpt.points[i].distanceTo(p));
        }
        for (;; reach /= less) {
            SurfaceRegion inner;
            for (std::size_t i = 0; i < excerpt.size(); ++i) {
                if (distances[i] >= reach) inner.append(excerpt, i);
            }
            if (static_cast<double>(inner.size()) >= leastShare * static_cast<double>(excerpt.size()))
                return inner;
        }
    }

private:
    /// How far the mean of a point and its neighbours may lie from their surface.
    double together() const { return nearlyAll * start_.deviation / std::sqrt(11.0); }

    /// Whether a point and its neighbours together lie on the surface. Strays among them don't count.
    bool follow(const Primitive& surface, const RyGePoint3d& p, const std::vector<std::size_t>& around) const
    {
        double sum = surface.SignedDistance(p);
        std::size_t count = 1;
        for (const std::size_t i : around) {
            const double distance = surface.SignedDistance(points_.pointAt(i));
            if (std::abs(distance) > single_.distance) continue;
            sum += distance;
            ++count;
        }
        return 2 * count > around.size() && std::abs(sum) <= together() * static_cast<double>(count);
    }

    FreePoints& points_;
    const SurfaceStart& start_;
    SurfaceTolerance single_;
};

}  // namespace

std::optional<SurfaceStart> FindSurfaceStart(FreePoints& points, std::size_t pick, Primitive& surface,
                                             std::size_t fewest, const SurfaceTolerance& tolerance)
{
    // Where points crowd or noise is large, normals point anywhere and let no step pass.
    for (const float normalThreshold : {tolerance.normalThreshold, 0.0F}) {
        auto start = StartSearch(points, surface, fewest, normalThreshold).find(pick);
        if (start && start->deviation < tolerance.distance) return start;
    }
    return std::nullopt;
}

bool GrowWithinNoise(FreePoints& points, const SurfaceStart& start, Primitive& surface,
                     const SurfaceTolerance& tolerance, GrowingRegion& region, SurfaceRegion& inner,
                     const Progress& progress)
{
    constexpr int mostRounds = 8;
    constexpr double settled = 0.02;
    constexpr std::size_t enough = 2000, all = 10'000;
    GrowthWithinNoise growth(points, start, tolerance);
    for (int round = 0; round < mostRounds && !progress.isCancelled(); ++round) {
        const double sizeBefore = static_cast<double>(region.size());
        points.release(region);
        region = growth.growOver(surface, progress);
        if (!FitRegion(surface, growth.innerPartOf(region, surface, enough))) return false;
        if (std::abs(static_cast<double>(region.size()) - sizeBefore) <= settled * sizeBefore) break;
    }
    inner = BendRadiusOf(surface) > 0.0 ? growth.innerPartOf(region, surface, all) : region;
    return true;
}

}  // namespace Norvane::Ko::detail
