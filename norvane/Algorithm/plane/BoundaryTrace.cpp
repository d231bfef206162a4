#include "norvane/Algorithm/plane/BoundaryTrace.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// An edge in single precision, which is coarse enough to see edges touch that all but do so.
struct Edge {
    float x1, y1, x2, y2;

    /// Coordinates are taken from `origin`, since those of maps are too large for single precision.
    Edge(const RyGePoint2d& a, const RyGePoint2d& b, const RyGePoint2d& origin)
        : x1(static_cast<float>(a.x - origin.x)),
          y1(static_cast<float>(a.y - origin.y)),
          x2(static_cast<float>(b.x - origin.x)),
          y2(static_cast<float>(b.y - origin.y))
    {
    }

    float left() const { return std::min(x1, x2); }
    float right() const { return std::max(x1, x2); }
    float bottom() const { return std::min(y1, y2); }
    float top() const { return std::max(y1, y2); }

    /// Whether a point lies strictly inside the box around the edge.
    bool surrounds(float x, float y) const { return left() < x && x < right() && bottom() < y && y < top(); }
    /// Positive on one side of the edge's line, negative on the other.
    float sideOf(float x, float y) const { return (x2 - x1) * (y - y1) - (y2 - y1) * (x - x1); }
};

bool BoxesOverlap(const Edge& a, const Edge& b)
{
    return a.left() <= b.right() && b.left() <= a.right() && a.bottom() <= b.top() && b.bottom() <= a.top();
}

/// Whether two edges cross or touch. Vertical ones never meet one another.
bool SegmentsIntersect(const Edge& a, const Edge& b)
{
    if (!BoxesOverlap(a, b)) return false;
    const float dx1 = a.x2 - a.x1, dy1 = a.y2 - a.y1, dx2 = b.x2 - b.x1, dy2 = b.y2 - b.y1;
    if (dx1 == 0.0F && dx2 == 0.0F) return false;
    if (dx1 != 0.0F && dx2 != 0.0F && dy1 / dx1 == dy2 / dx2) {
        return dx1 * a.y1 - dy1 * a.x1 - dx2 * b.y1 + dy2 * b.x1 == 0.0F &&
               (a.surrounds(b.x1, b.y1) || a.surrounds(b.x2, b.y2) || b.surrounds(a.x1, a.y1) ||
                b.surrounds(a.x2, a.y2));
    }
    return a.sideOf(b.x1, b.y1) * a.sideOf(b.x2, b.y2) <= 0.0F &&
           b.sideOf(a.x1, a.y1) * b.sideOf(a.x2, a.y2) <= 0.0F;
}

/// Drops corners until no edge of the open polygon meets an earlier one.
void RemovePolygonCrossings(std::vector<RyGePoint2d>& polygon)
{
    const RyGePoint2d origin = polygon.front();
    const auto edgeTo = [&](std::size_t corner) {
        return Edge(polygon[corner], polygon[corner - 1], origin);
    };
    const auto meetsEarlierEdge = [&](std::size_t corner) {
        const Edge edge = edgeTo(corner);
        for (std::size_t j = corner - 2; j > 0; --j) {
            if (SegmentsIntersect(edge, edgeTo(j))) return true;
        }
        return false;
    };
    constexpr std::size_t first = 3;
    for (std::size_t corner = first; corner < polygon.size();) {
        if (meetsEarlierEdge(corner)) {
            polygon.erase(polygon.begin() + static_cast<std::ptrdiff_t>(corner) - 1);
            corner = std::max(first, corner - 1);
        } else {
            ++corner;
        }
    }
}

class BoundaryWalk {
public:
    BoundaryWalk(const std::vector<RyGePoint2d>& points, std::size_t k, std::vector<RyGePoint2d>& polygon)
        : points_(points), index_(&points), k_(k), polygon_(polygon)
    {
        index_.SetK(k);
    }

    /// False when no way leads on, and when the walk goes round in circles.
    bool comesBackTo(std::size_t start)
    {
        constexpr std::size_t fewestCorners = 7;
        stepTo(start);
        while (visited_.size() <= points_.size()) {
            const std::optional<std::size_t> next = nextPoint();
            if (!next) return false;
            stepTo(*next);
            if (visited_.size() >= fewestCorners &&
                std::ranges::find(neighbours_, start) != neighbours_.end())
                return true;
        }
        return false;
    }

private:
    void stepTo(std::size_t point)
    {
        if (!visited_.empty()) edges_.emplace_back(polygon_.back(), points_[point], polygon_.front());
        visited_.push_back(point);
        polygon_.push_back(points_[point]);
        index_.ProduceKNN(point, neighbours_, false);
    }

    /// The neighbour that lies first in clockwise direction from where the walk came from.
    std::optional<std::size_t> nextPoint()
    {
        constexpr double fullTurn = 2.0 * std::numbers::pi;
        const RyGePoint2d& here = polygon_.back();
        const auto directionTo = [&](const RyGePoint2d& p) { return std::atan2(p.y - here.y, p.x - here.x); };
        // At first the walk comes from straight above and may go there. Later the way back is the last
        // choice, also along a row of points that the walk didn't start at the end of.
        constexpr double rounding = 1e-6;
        const bool isFirstStep = polygon_.size() == 1;
        const double back = isFirstStep ? std::numbers::pi / 2.0 : directionTo(polygon_[polygon_.size() - 2]);
        const double smallestTurn = isFirstStep ? -rounding : rounding;

        candidates_.clear();
        for (const std::size_t neighbour : neighbours_) {
            const double turn = back - directionTo(points_[neighbour]);
            candidates_.push_back({turn < smallestTurn ? turn + fullTurn : turn, neighbour});
        }
        std::ranges::stable_sort(candidates_, {}, &Candidate::turn);
        const auto free = std::ranges::find_if(
            candidates_, [&](const Candidate& c) { return !wasVisited(c.point) && !crossesWalk(c.point); });
        if (free == candidates_.end()) return std::nullopt;
        return free->point;
    }

    /// Whether the walk touched the place of `point`. A long walk has forgotten its first half.
    bool wasVisited(std::size_t point) const
    {
        const std::size_t count = visited_.size(), first = count <= k_ ? 0 : count / 2;
        return std::any_of(visited_.begin() + static_cast<std::ptrdiff_t>(first), visited_.end(),
                           [&](std::size_t v) {
                               const RyGeVector2d between = points_[v] - points_[point];
                               constexpr double samePlace = RyGeDefaultTol.pointTol;
                               return between.dotProduct(between) <= samePlace * samePlace;
                           });
    }

    bool crossesWalk(std::size_t point) const
    {
        if (edges_.size() < 2) return false;
        const Edge way(polygon_.back(), points_[point], polygon_.front());
        return std::any_of(edges_.begin(), edges_.end() - 1,
                           [&](const Edge& edge) { return SegmentsIntersect(way, edge); });
    }

    struct Candidate {
        double turn;
        std::size_t point;
    };

    const std::vector<RyGePoint2d>& points_;
    KNNProducer index_;
    std::size_t k_;
    std::vector<RyGePoint2d>& polygon_;
    std::vector<std::size_t> visited_;
    std::vector<Edge> edges_;
    std::vector<std::size_t> neighbours_;
    std::vector<Candidate> candidates_;
};

}  // namespace

bool TraceBoundaryPolygon(const std::vector<RyGePoint2d>& points, std::size_t k,
                          std::vector<RyGePoint2d>& polygon)
{
    polygon.clear();
    if (points.empty() || k == 0) return false;
    const auto leftmost = std::ranges::min_element(points, {}, &RyGePoint2d::x);
    BoundaryWalk walk(points, k, polygon);
    if (!walk.comesBackTo(static_cast<std::size_t>(leftmost - points.begin()))) return false;
    RemovePolygonCrossings(polygon);
    return true;
}

}  // namespace Norvane::Ko::detail
