#include "norvane/Algorithm/PrimitiveShape/PickedSurface.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>
#include <limits>
#include <utility>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/DomePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/ElbowPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/core/fitting/HeightFieldFit.h"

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

/// Fits the surface, starting from what it is, and answers the standard deviation of the points from it;
/// infinite when that fails, and when their normals point anywhere: a thin cylinder also passes through two
/// lines of points, and through few points by chance.
double Fit(Primitive& surface, const SurfaceRegion& sample)
{
    constexpr double meanOfAnyCosines = 0.5;
    // More of them take longer, and tell no better whether all lie on one surface.
    constexpr std::size_t enough = 200;
    const SurfaceRegion excerpt = ExcerptOf(sample, enough);
    if (excerpt.size() <= ParameterCount(surface) || !FitRegion(surface, excerpt)) return infinity;
    double squares = 0.0, cosines = 0.0;
    for (std::size_t i = 0; i < excerpt.size(); ++i) {
        const auto [distance, cosine] = Deviation(surface, excerpt.points[i], excerpt.normals[i]);
        squares += distance * distance;
        cosines += cosine;
    }
    if (cosines < meanOfAnyCosines * static_cast<double>(excerpt.size())) return infinity;
    return std::sqrt(squares / static_cast<double>(excerpt.size() - ParameterCount(surface)));
}

/// The same without regard to what the surface is. Takes longer.
double FitAnew(Primitive& surface, const SurfaceRegion& sample)
{
    surface.Invalidate();
    return Fit(surface, sample);
}

/// By how much fits to computed points, which have no noise, may be off beside them.
double RoundingOf(const SurfaceRegion& sample)
{
    constexpr double share = 1e-7;
    double width = 0.0;
    for (const RyGePoint3d& p : sample.points)
        width = std::max(width, p.distanceTo(sample.points.front()));
    return share * width;
}

/// The distance with its sign, but not rounded to single precision as that of cylinders is.
double ExactDistance(const Primitive& surface, const RyGePoint3d& p)
{
    return std::copysign(DistanceFrom(surface, p), surface.SignedDistance(p));
}

/// Looks for samples in which no step leads across an edge.
class StartSearch {
public:
    StartSearch(FreePoints& points, Primitive& surface, std::size_t fewest, float normalThreshold)
        : points_(points),
          surface_(surface),
          fewest_(std::max(fewest, pointsPerNumber * ParameterCount(surface))),
          normalThreshold_(normalThreshold)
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
            double deviation = start ? Fit(surface_, sample) : infinity;
            if (deviation > acrossEdge * least || !start) deviation = FitAnew(surface_, sample);
            if (deviation > acrossEdge * least) break;
            if (deviation == infinity) continue;
            least = std::min(least, deviation);
            start = {sample, deviation};
        }
        return start;
    }

private:
    /// A surface fits fewer points than these too well to tell whether all lie on it.
    static constexpr std::size_t fewestPoints = 20, pointsPerNumber = 7;

    /// Next to an edge, a sample around the pick itself would reach across.
    std::size_t middleOfBest(std::size_t pick)
    {
        constexpr std::size_t sides = 4;
        SampleSearch search(points_, pick, normalThreshold_);
        search.extendBeyond(fewest_ / 2);
        const std::vector<std::size_t> around = search.sample().indices;
        const double nearby = deviationOf(search.sample());
        search.extendBeyond(fewest_);
        double least = deviationOf(search.sample());
        if (least <= acrossEdge * nearby) return pick;
        std::size_t best = pick;
        for (std::size_t i = 0; i < std::min(sides, around.size()); ++i) {
            // The last ones lie farthest away, to any side. Their samples still hold the pick.
            const std::size_t beside = around[around.size() - 1 - i * around.size() / (2 * sides)];
            SampleSearch other(points_, beside, normalThreshold_);
            other.extendBeyond(fewest_);
            const double deviation = deviationOf(other.sample());
            if (acrossEdge * deviation > least) continue;
            least = deviation;
            best = beside;
        }
        return best;
    }

    double deviationOf(const SurfaceRegion& sample)
    {
        return sample.size() < fewestPoints ? infinity : FitAnew(surface_, sample);
    }

    FreePoints& points_;
    Primitive& surface_;
    std::size_t fewest_;
    float normalThreshold_;
};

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

    /// Takes what follows the surface, which is fitted to that.
    bool grow(Primitive& surface, GrowingRegion& region, const Progress& progress)
    {
        constexpr int mostRounds = 8;
        constexpr double settled = 0.02;
        region = points_.startFrom(start_.sample, surface, single_.distance);
        for (int round = 0; round < mostRounds && !progress.isCancelled(); ++round) {
            const double sizeBefore = static_cast<double>(region.size());
            spread(surface, region, progress);
            if (isFlat_ || !FitRegion(surface, ExcerptOf(region, enough))) return false;
            leaveOutWhatIsOff(surface, region);
            if (std::abs(static_cast<double>(region.size()) - sizeBefore) <= settled * sizeBefore) break;
        }
        return true;
    }

    /// Takes what lies ahead on the ring of which the region is a part.
    void goOnAlong(TorusPrimitive ring, GrowingRegion& region, const Progress& progress)
    {
        leaveOutWhatIsOff(ring, region);
        spread(ring, region, progress);
    }

private:
    /// Fits to more points take longer and move a surface by much less than its points scatter.
    static constexpr std::size_t enough = 300;

    /// Goes on from the border over all points that follow the surface.
    void spread(Primitive& surface, GrowingRegion& region, const Progress& progress)
    {
        constexpr std::size_t questionInterval = 4096, fewestToFit = 1024;
        std::vector<std::size_t> frontier = std::exchange(region.border, {});
        for (std::size_t k = 0; k < frontier.size(); ++k) {
            if (k % questionInterval == 0 && progress.isCancelled()) return;
            // What the start tells about the surface holds only nearby.
            if (k >= fewestToFit && std::has_single_bit(k)) {
                isFlat_ = k >= questionInterval && isFlat(region);
                if (isFlat_) return;
                FitRegion(surface, ExcerptOf(region, enough));
            }
            const std::size_t from = frontier[k];
            const std::vector<std::size_t>& around = points_.neighboursOf(from);
            const bool follows = follow(surface, points_.pointAt(from), around);
            bool isAtBorder = !follows;
            for (std::size_t n = 0; n < around.size() && follows; ++n) {
                const std::size_t i = around[n];
                if (!points_.isFree(i)) continue;
                if (!LiesOn(surface, points_.pointAt(i), points_.normalAt(i), single_)) {
                    isAtBorder = true;
                    continue;
                }
                points_.take(i, region);
                frontier.push_back(i);
            }
            if (isAtBorder) region.border.push_back(from);
        }
    }

    void leaveOutWhatIsOff(const Primitive& surface, GrowingRegion& region)
    {
        GrowingRegion rest;
        for (std::size_t i = 0; i < region.size(); ++i) {
            if (DistanceFrom(surface, region.points[i]) < single_.distance) {
                rest.append(region, i);
            } else {
                points_.release(region.indices[i]);
            }
        }
        std::ranges::copy_if(region.border, std::back_inserter(rest.border),
                             [&](std::size_t i) { return !points_.isFree(i); });
        region = std::move(rest);
    }

    /// Whether the surface is a wall or floor: if it bends at all, it would be wider than the scan.
    bool isFlat(const SurfaceRegion& region)
    {
        const auto bending = BendingOf(region);
        if (!bending || bending->thickness > nearlyAll * start_.deviation) return false;
        if (extent_ == 0.0) extent_ = points_.extent();
        return (bending->curvature + nearlyAll * bending->uncertainty) * extent_ < 1.0;
    }

    /// How far the mean of a point and its neighbours may lie from their surface.
    double together() const { return nearlyAll * start_.deviation / std::sqrt(11.0); }

    /// Whether a point and its neighbours together lie on the surface. Strays among them don't count.
    bool follow(const Primitive& surface, const RyGePoint3d& p, const std::vector<std::size_t>& around) const
    {
        double sum = ExactDistance(surface, p);
        std::size_t count = 1;
        for (const std::size_t i : around) {
            const double distance = ExactDistance(surface, points_.pointAt(i));
            if (std::abs(distance) > single_.distance) continue;
            sum += distance;
            ++count;
        }
        return 2 * count > around.size() && std::abs(sum) <= together() * static_cast<double>(count);
    }

    FreePoints& points_;
    const SurfaceStart& start_;
    SurfaceTolerance single_;
    bool isFlat_ = false;
    /// Of the scan, once it was asked for.
    double extent_ = 0.0;
};

}  // namespace

std::optional<Bending> BendingOf(const SurfaceRegion& region)
{
    constexpr double numbers = 6.0, moreThanPlane = 3.0;
    const SurfaceRegion excerpt = ExcerptOf(region);
    const double count = static_cast<double>(excerpt.size());
    PlanePrimitive plane;
    if (count <= numbers || !FitRegion(plane, excerpt)) return std::nullopt;
    const RyGePoint3d& middle = plane.shape.point;
    HeightFieldRecord field;
    FitLocalHeightField(field, middle, excerpt.points.data(), excerpt.size(), &plane.shape.normal);
    ComputePrincipalCurvatures(field);
    const bool isFirst = std::abs(field.k1) > std::abs(field.k2);
    const double curvature = std::abs(isFirst ? field.k1 : field.k2);
    const RyGeVector3d across = isFirst ? field.dir1 : field.dir2;
    double fromPlane = 0.0, fromField = 0.0, squares = 0.0;
    for (const RyGePoint3d& p : excerpt.points) {
        const double fromTangent = field.frame.height(p), fromBent = field.heightOver(p);
        fromPlane += fromTangent * fromTangent;
        fromField += fromBent * fromBent;
        squares += std::pow((p - middle).dotProduct(across), 2);
    }
    // Points spread evenly over a width w have a standard deviation of w / sqrt(12), and a parabola through
    // them has a curvature that is off by sqrt(720) / w^2 times its height's error.
    const double squaredWidth = 12.0 * squares / count;
    const double variance = fromField / (count - numbers);
    return Bending{curvature, std::sqrt(720.0 * variance / count) / squaredWidth,
                   curvature * std::sqrt(squaredWidth), std::sqrt(fromPlane / count),
                   (fromPlane - fromField) / (moreThanPlane * variance)};
}

std::optional<SurfaceStart> FindSurfaceStart(FreePoints& points, std::size_t pick, Primitive& surface,
                                             std::size_t fewest, const SurfaceTolerance& tolerance)
{
    std::optional<SurfaceStart> best;
    // Where points crowd, where noise is large and on small things that were scanned in lines, normals point
    // anywhere, and let hardly any step pass.
    for (const float normalThreshold : {tolerance.normalThreshold, 0.0F}) {
        auto start = StartSearch(points, surface, fewest, normalThreshold).find(pick);
        if (!start || start->deviation >= tolerance.distance) continue;
        if (!best || start->sample.size() > best->sample.size()) best = std::move(start);
        if (best->sample.size() >= fewest) break;
    }
    if (!best) return std::nullopt;
    FitAnew(surface, best->sample);
    best->deviation = std::max(best->deviation, RoundingOf(best->sample));
    return best;
}

bool GrowWithinNoise(FreePoints& points, const SurfaceStart& start, Primitive& surface,
                     const SurfaceTolerance& tolerance, GrowingRegion& region, const Progress& progress)
{
    GrowthWithinNoise growth(points, start, tolerance);
    const auto keepThoseBeside = [&](const auto& isBeside) {
        SurfaceRegion own;
        for (std::size_t i = 0; i < region.size(); ++i) {
            if (isBeside(region.points[i])) own.append(region, i);
        }
        static_cast<SurfaceRegion&>(region) = std::move(own);
        return true;
    };
    if (auto* torus = dynamic_cast<TorusPrimitive*>(&surface)) {
        // With rougher fits, a third of the picks on wide, gentle bends such as tunnels get nothing.
        constexpr double fitTolerance = 1e-6;
        ElbowPrimitive elbow(torus->shape, start.sample.points, fitTolerance);
        if (!growth.grow(elbow, region, progress)) return false;
        const std::size_t size = region.size();
        keepThoseBeside([&](const RyGePoint3d& p) { return elbow.isBesideElbow(p); });
        // Beyond its ends an elbow counts as straight. Where no pipe lies there, the bend may go on.
        constexpr double nearlyAll = 0.9;
        if (static_cast<double>(region.size()) > nearlyAll * static_cast<double>(size)) {
            // From the ring of the start, a fit to so much more may end far off.
            torus->shape = elbow.torus;
            growth.goOnAlong(*torus, region, progress);
        }
        return true;
    }
    if (const auto* sphere = dynamic_cast<const SpherePrimitive*>(&surface)) {
        DomePrimitive dome(sphere->shape);
        return growth.grow(dome, region, progress) &&
               keepThoseBeside([&](const RyGePoint3d& p) { return dome.isBesideDome(p); });
    }
    return growth.grow(surface, region, progress);
}

}  // namespace Norvane::Ko::detail
