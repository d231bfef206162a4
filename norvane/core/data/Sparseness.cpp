/*
 * Compares the sparsest regions of a point set with its average. For up to 1000 drawn points it
 * sums the distances to the nearest neighbours, then divides a high quantile of these sums by
 * their mean. Plans take the same path as points in space, lifted to height 0.
 */
#include "norvane/core/data/Sparseness.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/MeanWithoutStrays.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

namespace {

template <class Point, class Lift>
double Sparseness(const std::vector<Point>& points, const KNNProducer& index, const Lift& lift)
{
    constexpr std::size_t mostSamples = 1000, neighbours = 10;
    // Up to one point in 50 may be a stray.
    constexpr double share = 0.98;
    // A point in a corner has its neighbours in a quarter of the directions, and so twice as far away.
    constexpr double evenlySpread = 2.2;

    std::vector<double> distances;
    std::vector<Neighbour> near;
    const std::size_t samples = std::min(mostSamples, points.size());
    for (std::size_t i = 0; i < samples; ++i) {
        // One more than `neighbours`, because the search also finds the point itself, at distance
        // 0.
        index.findNearest(lift(points[FirstDraws<mostSamples>()[i] % points.size()]), neighbours + 1, near);
        double sum = 0.0;
        for (const Neighbour& neighbour : near)
            sum += std::sqrt(neighbour.squaredDistance);
        // The sum needn't be divided by the number of neighbours, since only a ratio of sums is
        // used below.
        distances.push_back(sum);
    }
    const double mean = MeanWithoutStrays(distances);
    // Written as a negation so that NaN ends here too.
    if (!(mean > 0.0)) return 1.0;
    // With 1000 sums this is index 980, which leaves 19 larger ones beyond it.
    const auto sparse =
        distances.begin() + static_cast<std::ptrdiff_t>(share * static_cast<double>(distances.size()));
    std::ranges::nth_element(distances, sparse);
    const double ratio = *sparse / mean;
    // A ratio of 2 still counts as even and gives 1, while 3 is answered as it is.
    return ratio > evenlySpread ? ratio : 1.0;
}

}  // namespace

double SparsenessOf(const std::vector<RyGePoint3d>& points, const KNNProducer& index)
{
    return Sparseness(points, index, [](const RyGePoint3d& p) { return p; });
}

double SparsenessOf(const std::vector<RyGePoint2d>& points)
{
    return Sparseness(points, KNNProducer(&points), [](const RyGePoint2d& p) {
        return RyGePoint3d{p.x, p.y, 0.0};
    });
}

}  // namespace Norvane::Ko::detail
