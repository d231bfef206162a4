#include "norvane/core/data/PlanSpacing.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>

#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

namespace {

/// How far the ten nearest neighbours of some of the points lie away on average. As in the mean spacing, a
/// point counts as one of its own.
std::vector<double> SampledDistances(const std::vector<RyGePoint2d>& points, const KNNProducer& index)
{
    constexpr std::size_t mostSamples = 1000, neighbours = 10;
    std::vector<double> distances;
    std::vector<Neighbour> near;
    const std::size_t samples = std::min(mostSamples, points.size());
    for (std::size_t i = 0; i < samples; ++i) {
        const RyGePoint2d& p = points[FirstDraws<mostSamples>()[i] % points.size()];
        index.findNearest({p.x, p.y, 0.0}, neighbours + 1, near);
        double sum = 0.0;
        for (const Neighbour& neighbour : near)
            sum += std::sqrt(neighbour.squaredDistance);
        distances.push_back(sum / (neighbours + 1));
    }
    return distances;
}

/// Up to one point in 50 may be a stray.
constexpr double withoutStrays = 0.98;

/// How much farther away the ten nearest neighbours of a point lie than the four whose distance is the mean
/// spacing.
constexpr double tenInSpacings = 1.7;

/// In mean spacings: when points are scattered evenly, 98 % of them, and half of those on the rim, lie less
/// than 1.5 apart.
constexpr double evenlySpread = 1.6;

/// All points, or about 100,000 of them: an index of millions takes longer than all that it is asked.
std::vector<RyGePoint2d> SomeOf(const std::vector<RyGePoint2d>& points)
{
    constexpr std::size_t enough = 100'000;
    const std::size_t oneIn = points.size() / enough;
    if (oneIn < 2) return points;
    std::mt19937& random = SharedRandomEngine();
    random.seed(1);
    std::vector<RyGePoint2d> some;
    std::ranges::copy_if(points, std::back_inserter(some),
                         [&](const RyGePoint2d&) { return random() % oneIn == 0; });
    return some;
}

}  // namespace

PlanSpacing::PlanSpacing(const std::vector<RyGePoint2d>& plan, double spacing)
    : points_(SomeOf(plan)), index_(&points_), mean_(spacing)
{
    // Where half as many points cover an area, they lie the root of two farther apart.
    scale_ = std::sqrt(static_cast<double>(points_.size()) / static_cast<double>(plan.size()));
}

bool PlanSpacing::isSparseAt(const std::vector<RyGePoint2d>& places) const
{
    constexpr double half = 0.5;
    return spacingAt(places, half) > evenlySpread * mean_;
}

double PlanSpacing::whereSparse() const
{
    const double sparse = spacingAt(points_, withoutStrays);
    return sparse > evenlySpread * mean_ ? sparse : mean_;
}

double PlanSpacing::spacingAt(const std::vector<RyGePoint2d>& places, double share) const
{
    return scale_ / tenInSpacings * QuantileOf(SampledDistances(places, index_), share);
}

}  // namespace Norvane::Ko::detail
