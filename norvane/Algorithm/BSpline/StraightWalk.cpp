#include "norvane/Algorithm/BSpline/StraightWalk.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

using Points = std::vector<RyGePoint2d>;
using Way = std::vector<std::size_t>;

/// Where a place lies, seen in a direction.
struct Bearing {
    double ahead, beside;

    Bearing(const RyGeVector2d& way, const RyGeVector2d& direction)
        : ahead(way.dotProduct(direction)), beside(std::abs(way.dotProduct({-direction.y, direction.x})))
    {
    }
};

class StraightWalk {
public:
    StraightWalk(const Points& places, double step)
        : places_(places), index_(&places), step_(step), isPassed_(places.size())
    {
    }

    /// From one end to the other, or once around.
    Way findWay()
    {
        const auto [start, direction] = straightestPlace();
        const Way forward = walkFrom(start, direction);
        Way way = walkFrom(start, -direction);
        std::ranges::reverse(way);
        way.insert(way.end(), forward.begin() + 1, forward.end());
        return way;
    }

    double passedShare() const
    {
        return static_cast<double>(std::ranges::count(isPassed_, true)) /
               static_cast<double>(isPassed_.size());
    }

private:
    const Way& placesAround(std::size_t i)
    {
        // Across a crossing, the next place that was not passed may be two or three steps away.
        constexpr double steps = 4.0;
        index_.ProduceFRKNN(i, steps * step_, near_, true);
        return near_;
    }

    /// Where the walk may start without a doubt about its direction: far from crossings and bends.
    std::pair<std::size_t, RyGeVector2d> straightestPlace()
    {
        constexpr std::size_t fewest = 5;
        std::pair<std::size_t, RyGeVector2d> best;
        double least = HUGE_VAL;
        for (std::size_t i = 0; i < places_.size(); ++i) {
            Points around;
            for (const std::size_t k : placesAround(i))
                around.push_back(places_[k]);
            RyGePoint2d middle;
            RyGeVector2d direction;
            if (around.size() < fewest || !FitLine2d(around, middle, direction)) continue;
            double farthest = 0.0;
            for (const RyGePoint2d& p : around)
                farthest = std::max(farthest, Bearing(p - middle, direction).beside);
            if (!(farthest < least)) continue;
            least = farthest;
            best = {i, direction};
        }
        return best;
    }

    Way walkFrom(std::size_t start, RyGeVector2d direction)
    {
        Way way = {start};
        isPassed_[start] = true;
        while (true) {
            const std::size_t from = way.back(), next = nextPlace(from, direction);
            if (next == from) return way;
            direction = places_[next] - places_[from];
            const double length = direction.length();
            direction.normalizeInPlace();
            passBetween(from, direction, length);
            isPassed_[next] = true;
            way.push_back(next);
        }
    }

    /// The one that lies nearest, where a place beside the way counts as farther off; `from` at the end.
    std::size_t nextPlace(std::size_t from, const RyGeVector2d& direction)
    {
        constexpr double sharpestTurn = 3.0;  // some 70 degrees, by its tangent
        constexpr double detour = 2.0;
        std::size_t next = from;
        double least = HUGE_VAL;
        for (const std::size_t i : placesAround(from)) {
            const Bearing to(places_[i] - places_[from], direction);
            const double cost = to.ahead + detour * to.beside;
            if (isPassed_[i] || !(to.ahead > 0.0 && to.beside <= sharpestTurn * to.ahead && cost < least))
                continue;
            least = cost;
            next = i;
        }
        return next;
    }

    /// Places of a wide band that lie beside the way are no way back. Those around `from` are known.
    void passBetween(std::size_t from, const RyGeVector2d& direction, double length)
    {
        for (const std::size_t i : near_) {
            const Bearing to(places_[i] - places_[from], direction);
            if (to.ahead > 0.0 && to.ahead < length && to.beside < 0.5 * step_) isPassed_[i] = true;
        }
    }

    const Points& places_;
    KNNProducer index_;
    double step_;
    std::vector<bool> isPassed_;
    Way near_;
};

}  // namespace

std::vector<std::size_t> WalkStraightOn(const std::vector<RyGePoint2d>& places, double step)
{
    constexpr double nearlyAll = 0.9;
    if (places.empty()) return {};
    StraightWalk walk(places, step);
    Way way = walk.findWay();
    if (walk.passedShare() < nearlyAll) way.clear();
    return way;
}

}  // namespace Norvane::Ko::detail
