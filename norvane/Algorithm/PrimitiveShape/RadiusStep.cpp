#include "norvane/Algorithm/PrimitiveShape/RadiusStep.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/CylinderSums.h"

namespace Norvane::Ko::detail {

namespace {

using PrimitiveShapesNS::Cylinder;

/// Whether these may be two pipes in line. Standard sizes differ by more than a tenth; the beginning of an
/// elbow also fits a cylinder of its own better than that of the pipe, but leans.
bool ArePipesInLine(const Cylinder& a, const Cylinder& b)
{
    constexpr double smallestStep = 0.1, cosOf10Degrees = 0.984807753012208;
    return std::abs(a.radius - b.radius) > smallestStep * std::max(a.radius, b.radius) &&
           std::abs(a.axis.dotProduct(b.axis)) > cosOf10Degrees;
}

struct Stretch {
    double low, high;
};

/// Looks for the place at which two cylinders fit points best.
class StepSearch {
public:
    StepSearch(const Cylinder& whole, std::span<const RyGePoint3d> points) : whole_(whole), points_(points)
    {
        for (const RyGePoint3d& p : points)
            heights_.push_back((p - whole.axisPoint).dotProduct(whole.axis));
        const auto [low, high] = std::ranges::minmax(heights_);
        all_ = {low, high};
    }

    struct Result {
        RadiusStep step;
        /// Sum of the squared distances from both cylinders.
        double squares = std::numeric_limits<double>::infinity();
        /// How far away the next places lie that were tried.
        double interval = 0.0;
    };
    Result findIn(const Stretch& stretch) const;
    Result find() const { return findIn(all_); }

private:
    bool arePipes(const RadiusStep& step) const
    {
        // A shorter piece is the reducer itself.
        return step.height - all_.low > 2.0 * step.below.radius &&
               all_.high - step.height > 2.0 * step.above.radius && ArePipesInLine(step.below, step.above);
    }

    const Cylinder& whole_;
    std::span<const RyGePoint3d> points_;
    std::vector<double> heights_;
    Stretch all_;
};

StepSearch::Result StepSearch::findIn(const Stretch& stretch) const
{
    constexpr std::size_t places = 16;
    Result best;
    best.interval = (stretch.high - stretch.low) / places;
    // Of the points between each two places, then of all below and above each place.
    std::vector<CylinderSums> below(places + 1, CylinderSums(whole_)), above = below;
    for (std::size_t i = 0; i < points_.size(); ++i) {
        const double place = std::clamp((heights_[i] - stretch.low) / best.interval, -0.5, places - 0.5);
        below[static_cast<std::size_t>(place + 1.0)].add(points_[i]);
    }
    for (std::size_t k = places; k > 0; --k) {
        above[k - 1] = above[k];
        above[k - 1] += below[k];
    }
    for (std::size_t k = 0; k < places; ++k) {
        if (k > 0) below[k] += below[k - 1];
        RadiusStep step = {stretch.low + best.interval * static_cast<double>(k), whole_, whole_};
        const auto squaresBelow = below[k].refit(step.below), squaresAbove = above[k].refit(step.above);
        if (!squaresBelow || !squaresAbove || !arePipes(step)) continue;
        const double squares = *squaresBelow + *squaresAbove;
        if (squares < best.squares) {
            best.squares = squares;
            best.step = step;
        }
    }
    return best;
}

}  // namespace

std::optional<RadiusStep> FindRadiusStep(const Cylinder& whole, std::span<const RyGePoint3d> points)
{
    constexpr double clearlyBetter = 1.3;
    CylinderSums sums(whole);
    for (const RyGePoint3d& p : points)
        sums.add(p);
    Cylinder one = whole;
    const std::optional<double> squares = sums.refit(one);
    if (!squares) return std::nullopt;

    const StepSearch search(whole, points);
    const StepSearch::Result roughly = search.find();
    if (roughly.squares * clearlyBetter > *squares) return std::nullopt;
    const double height = roughly.step.height;
    const StepSearch::Result closely = search.findIn({height - roughly.interval, height + roughly.interval});
    return closely.squares < roughly.squares ? closely.step : roughly.step;
}

}  // namespace Norvane::Ko::detail
