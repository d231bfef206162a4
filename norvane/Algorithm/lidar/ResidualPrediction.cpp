/*
 * Predicts values in the ground plan from noisy measurements, with a covariance that falls off as
 * a Gaussian of the distance. The constructor finds once which places are in reach of each other.
 * `contributions` uses these pairs to solve for one weight a place, and `valueAt` sums the weights
 * of the places near a position, so the weights must come from the same object and keep their
 * order. `valueAt` overwrites the member `near_`, so one object can't serve two such calls at the
 * same time.
 */
#include "norvane/Algorithm/lidar/ResidualPrediction.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace Norvane::Ko::detail {

namespace {

/// Variance of the values, and so their covariance at no distance.
constexpr double variance = 0.7;

std::vector<RyGePoint3d> Flattened(std::vector<RyGePoint3d> places)
{
    for (RyGePoint3d& p : places)
        p.z = 0.0;
    return places;
}

double Product(std::span<const double> a, std::span<const double> b)
{
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

}  // namespace

// The reach is where exp(-d²/L²) has fallen to `accuracy`, which must lie between 0 and 1: for
// 0.01 and a length of 2 it is sqrt(4.605) * 2 = 4.29.
ResidualPrediction::ResidualPrediction(std::vector<RyGePoint3d> places, double correlationLength,
                                       double accuracy)
    : accuracy_(accuracy),
      // Finite, so that a place goes with itself however short the length is.
      inverseSquaredLength_(static_cast<float>(std::min<double>(1.0 / (correlationLength * correlationLength),
                                                                std::numeric_limits<float>::max()))),
      // Beyond it, a smaller share of the covariance is left.
      reach_(std::sqrt(-std::log(accuracy)) * correlationLength),
      places_(Flattened(std::move(places)))
{
    // Only partners with a smaller index are stored, so each pair appears once and no place is
    // paired with itself. `pairEnds_` tells where the pairs of each place end: with none, one and
    // two pairs for the first three places it holds 0, 1, 3.
    for (std::size_t i = 0; i < places_.size(); ++i) {
        findNear(places_.point(i));
        for (const auto& [squaredDistance, j] : near_) {
            if (j < i)
                pairs_.push_back(
                    {static_cast<std::uint32_t>(j), static_cast<float>(covariance(squaredDistance))});
        }
        pairEnds_.push_back(pairs_.size());
    }
}

/// Solves (covariances + noise) x = values by conjugate gradients. The noise keeps the number of steps far
/// below that of the places, and only near ones have covariances, which makes large tiles affordable.
std::vector<double> ResidualPrediction::contributions(std::span<const double> values,
                                                      std::span<const double> noise) const
{
    constexpr int mostSteps = 1000;
    const std::size_t count = values.size();
    std::vector<double> solution(count), rest(values.begin(), values.end()), scaledRest(count),
        direction(count), image(count);
    // Both sides of the later comparison are squared lengths, hence the squared accuracy. If all
    // values are 0, the loop doesn't start and the solution is 0.
    const double limit = accuracy_ * accuracy_ * Product(rest, rest);
    double formerProduct = 0.0;
    for (int step = 0; step < mostSteps && Product(rest, rest) > limit; ++step) {
        // Dividing by the diagonal evens out places with very different noise, which saves steps.
        for (std::size_t i = 0; i < count; ++i)
            scaledRest[i] = rest[i] / (variance + noise[i]);
        const double product = Product(rest, scaledRest);
        const double turn = step == 0 ? 0.0 : product / formerProduct;
        for (std::size_t i = 0; i < count; ++i) {
            direction[i] = scaledRest[i] + turn * direction[i];
            // This is the diagonal's part of the product; `pairs_` lacks it, and the next call
            // adds the rest.
            image[i] = (variance + noise[i]) * direction[i];
        }
        addCovariancesTimes(direction, image);
        const double length = product / Product(direction, image);
        for (std::size_t i = 0; i < count; ++i) {
            solution[i] += length * direction[i];
            rest[i] -= length * image[i];
        }
        formerProduct = product;
    }
    return solution;
}

double ResidualPrediction::valueAt(const RyGePoint3d& place, std::span<const double> contributions)
{
    findNear(place);
    double value = 0.0;
    for (const auto& [squaredDistance, i] : near_)
        value += covariance(squaredDistance) * contributions[i];
    return value;
}

double ResidualPrediction::covariance(double squaredDistance) const
{
    return variance * std::exp(-static_cast<float>(squaredDistance) * inverseSquaredLength_);
}

void ResidualPrediction::findNear(const RyGePoint3d& place)
{
    places_.findWithin({place.x, place.y, 0.0}, reach_, near_);
}

// Adds to `sum` without clearing it. Each stored pair stands for two mirrored entries of the
// matrix, so it serves both places. `pair` runs on from place to place and must not be reset.
void ResidualPrediction::addCovariancesTimes(std::span<const double> x, std::span<double> sum) const
{
    std::size_t pair = 0;
    for (std::size_t i = 0; i < x.size(); ++i) {
        double own = 0.0;
        for (; pair < pairEnds_[i]; ++pair) {
            const auto [j, covariance] = pairs_[pair];
            own += covariance * x[j];
            sum[j] += covariance * x[i];
        }
        sum[i] += own;
    }
}

}  // namespace Norvane::Ko::detail
