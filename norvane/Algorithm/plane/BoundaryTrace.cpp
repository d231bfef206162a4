#include "norvane/Algorithm/plane/BoundaryTrace.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>

#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

struct Box {
    float left, right, bottom, top;

    bool overlaps(const Box& other) const
    {
        return left <= other.right && other.left <= right && bottom <= other.top && other.bottom <= top;
    }
    /// Whether a point lies strictly inside.
    bool surrounds(float x, float y) const { return left < x && x < right && bottom < y && y < top; }
    void extend(const Box& other)
    {
        left = std::min(left, other.left);
        right = std::max(right, other.right);
        bottom = std::min(bottom, other.bottom);
        top = std::max(top, other.top);
    }
};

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

    Box box() const { return {std::min(x1, x2), std::max(x1, x2), std::min(y1, y2), std::max(y1, y2)}; }
    /// Positive on one side of the edge's line, negative on the other.
    float sideOf(float x, float y) const { return (x2 - x1) * (y - y1) - (y2 - y1) * (x - x1); }
};

/// Whether two edges cross or touch. Vertical ones never meet one another.
bool SegmentsIntersect(const Edge& a, const Edge& b)
{
    const Box boxA = a.box(), boxB = b.box();
    if (!boxA.overlaps(boxB)) return false;
    const float dx1 = a.x2 - a.x1, dy1 = a.y2 - a.y1, dx2 = b.x2 - b.x1, dy2 = b.y2 - b.y1;
    if (dx1 == 0.0F && dx2 == 0.0F) return false;
    if (dx1 != 0.0F && dx2 != 0.0F && dy1 / dx1 == dy2 / dx2) {
        return dx1 * a.y1 - dy1 * a.x1 - dx2 * b.y1 + dy2 * b.x1 == 0.0F &&
               (boxA.surrounds(b.x1, b.y1) || boxA.surrounds(b.x2, b.y2) || boxB.surrounds(a.x1, a.y1) ||
                boxB.surrounds(a.x2, a.y2));
    }
    return a.sideOf(b.x1, b.y1) * a.sideOf(b.x2, b.y2) <= 0.0F &&
           b.sideOf(a.x1, a.y1) * b.sideOf(a.x2, a.y2) <= 0.0F;
}

/// The edges of a walk, with boxes around 8, 64, 512 ... successive ones: most of them lie far from any other
/// edge and are passed over at once.
class EdgeChain {
public:
    std::size_t size() const { return edges_.size(); }

    void append(const Edge& edge)
    {
        std::size_t place = edges_.size();
        edges_.push_back(edge);
        for (std::vector<Box>& boxes : boxes_) {
            if (place == boxes.size()) {
                boxes.push_back(edge.box());
            } else {
                boxes[place].extend(edge.box());
            }
            place /= fanOut;
        }
    }

    void removeLast()
    {
        edges_.pop_back();
        std::size_t count = edges_.size();
        for (std::vector<Box>& boxes : boxes_) {
            // One that keeps some of its edges may be larger than they need.
            boxes.resize(count);
            count = (count + fanOut - 1) / fanOut;
        }
    }

    /// Whether an edge meets one of the first `count`.
    bool isMetBy(const Edge& edge, std::size_t count) const
    {
        const Box box = edge.box();
        for (std::size_t i = 0; i < count;) {
            std::size_t passed = 0, width = 1;
            for (const std::vector<Box>& boxes : boxes_) {
                if (i % width != 0 || boxes[i / width].overlaps(box)) break;
                passed = width;
                width *= fanOut;
            }
            if (passed == 0 && SegmentsIntersect(edge, edges_[i])) return true;
            i += std::max<std::size_t>(passed, 1);
        }
        return false;
    }

private:
    static constexpr std::size_t fanOut = 8, levels = 7;

    std::vector<Edge> edges_;
    /// Around one edge, 8 edges and so on.
    std::array<std::vector<Box>, levels> boxes_;
};

/// Drops corners until no edge of the open polygon meets an earlier one.
void RemovePolygonCrossings(std::vector<RyGePoint2d>& polygon)
{
    constexpr std::size_t fewestCorners = 3;
    const RyGePoint2d origin = polygon.front();
    std::vector<RyGePoint2d> kept;
    EdgeChain edges;
    for (const RyGePoint2d& corner : polygon) {
        while (kept.size() >= fewestCorners &&
               edges.isMetBy(Edge(corner, kept.back(), origin), edges.size() - 1))
        {
            kept.pop_back();
            edges.removeLast();
        }
        if (!kept.empty()) edges.append(Edge(corner, kept.back(), origin));
        kept.push_back(corner);
    }
    polygon = std::move(kept);
}

class BoundaryWalk {
public:
    BoundaryWalk(const std::vector<RyGePoint2d>& points, std::size_t k, std::vector<RyGePoint2d>& polygon)
        : points_(points), index_(&points), k_(k), polygon_(polygon), lastVisits_(points.size())
    {
        index_.SetK(k);
    }

    /// False when no way leads on, and when the walk goes round in circles.
    bool comesBackTo(std::size_t start)
    {
        constexpr std::size_t fewestCorners = 7;
        stepTo(start);
        while (polygon_.size() <= points_.size()) {
            const std::optional<std::size_t> next = nextPoint();
            if (!next) return false;
            stepTo(*next);
            if (polygon_.size() >= fewestCorners &&
                std::ranges::find(neighbours_, start) != neighbours_.end())
                return true;
        }
        return false;
    }

private:
    void stepTo(std::size_t point)
    {
        if (!polygon_.empty()) edges_.append(Edge(polygon_.back(), points_[point], polygon_.front()));
        polygon_.push_back(points_[point]);
        index_.ProduceKNN(point, neighbours_, false);
        lastVisits_[point] = polygon_.size();
        for (const std::size_t neighbour : neighbours_) {
            constexpr double samePlace = RyGeDefaultTol.pointTol;
            const RyGeVector2d between = points_[neighbour] - points_[point];
            if (between.dotProduct(between) > samePlace * samePlace) break;
            lastVisits_[neighbour] = polygon_.size();
        }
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
        const std::size_t count = polygon_.size(), forgotten = count <= k_ ? 0 : count / 2;
        return lastVisits_[point] > forgotten;
    }

    bool crossesWalk(std::size_t point) const
    {
        if (edges_.size() < 2) return false;
        return edges_.isMetBy(Edge(polygon_.back(), points_[point], polygon_.front()), edges_.size() - 1);
    }

    struct Candidate {
        double turn;
        std::size_t point;
    };

    const std::vector<RyGePoint2d>& points_;
    KNNProducer index_;
    std::size_t k_;
    std::vector<RyGePoint2d>& polygon_;
    /// For each point how many corners the walk had when it last came to its place; 0 if never.
    std::vector<std::size_t> lastVisits_;
    EdgeChain edges_;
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
