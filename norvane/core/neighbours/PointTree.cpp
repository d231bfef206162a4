/*
 * Builds a balanced kd-tree of bounding boxes over a copy of the points and answers nearest and
 * radius searches with it. The constructors share one build, which reorders the entries so that
 * each leaf is a run of them, then records where every index ended up. Both searches descend from
 * the root by the same routine, while a collector decides which boxes are worth opening and which
 * points to keep. Searches only read the tree.
 */
#include "norvane/core/neighbours/PointTree.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "norvane/core/numeric/IsCoordinate.h"

namespace Norvane::Ko::detail {

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr std::size_t largestLeaf = 16;

double SquaredDistance(const RyGePoint3d& a, const RyGePoint3d& b)
{
    return (a - b).lengthSquared();
}

/// How far `x` lies outside of an interval. Never farther than from any value inside, rounding included: no
/// point is passed over with the box around it.
double OffsetFrom(double low, double high, double x)
{
    return x - std::min(std::max(x, low), high);
}

/// Stands for a neighbour that is yet to be found.
constexpr Neighbour notFound{infinity, PointTree::none};

/// What the two ways to keep the nearest points have in common.
class NearestCollector {
public:
    bool wants(double squaredDistance, std::size_t lowestIndex) const
    {
        // A box exactly as far away as the worst point can still matter for its indices: with a
        // worst of {4.0, 7}, a box at 4.0 is opened if its lowest index is 3, but not if it is 9.
        return Neighbour{squaredDistance, lowestIndex} < worst_;
    }

protected:
    NearestCollector(std::vector<Neighbour>& found, std::size_t except) : found_(found), except_(except) {}

    bool isBetter(const Neighbour& candidate) const
    {
        return candidate < worst_ && candidate.index != except_;
    }

    std::vector<Neighbour>& found_;
    std::size_t except_;
    /// The farthest of the nearest points so far, once there are enough.
    Neighbour worst_ = notFound;
};

/// Keeps the k nearest points in a sorted list, the fastest way for small k.
class FewNearestCollector : public NearestCollector {
public:
    FewNearestCollector(std::vector<Neighbour>& found, std::size_t k, std::size_t except)
        : NearestCollector(found, except)
    {
        // Placeholders fill the list, so the worst stays infinitely far until k real points have
        // pushed them out.
        found_.assign(k, notFound);
    }

    void add(const Neighbour& candidate)
    {
        if (!isBetter(candidate)) return;
        // The last entry gives way and farther ones move back by one: squared distances 1, 4, 9
        // and a candidate of 2 become 1, 2, 4. This needs a last entry, so nothing may be added
        // when k is 0.
        auto place = found_.end() - 1;
        for (; place != found_.begin() && candidate < place[-1]; --place)
            *place = place[-1];
        *place = candidate;
        worst_ = found_.back();
    }

    void finish()
    {
        // Placeholders remain when too few candidates were accepted, as for a query point that is
        // not a number: its distances never compare as smaller.
        while (!found_.empty() && found_.back() == notFound)
            found_.pop_back();
    }
};

/// Collects up to twice as many points as wanted before it drops the farther half.
class ManyNearestCollector : public NearestCollector {
public:
    ManyNearestCollector(std::vector<Neighbour>& found, std::size_t k, std::size_t except)
        : NearestCollector(found, except), k_(k)
    {
        found_.clear();
    }

    void add(const Neighbour& candidate)
    {
        if (!isBetter(candidate)) return;
        found_.push_back(candidate);
        // Until the first drop no distance limits the search. Later drops come k accepted points
        // apart, which keeps their linear cost small per point.
        if (found_.size() == 2 * k_) dropFarther();
    }

    void finish()
    {
        if (found_.size() > k_) dropFarther();
        SortNeighbours(found_);
    }

private:
    void dropFarther()
    {
        const auto last = found_.begin() + static_cast<std::ptrdiff_t>(k_ - 1);
        // Selection puts the k-th nearest at place k - 1 with none farther before it, so after the
        // cut the back is the new worst. Sorting waits until the end.
        std::nth_element(found_.begin(), last, found_.end());
        found_.resize(k_);
        worst_ = found_.back();
    }

    std::size_t k_;
};

class RadiusCollector {
public:
    RadiusCollector(std::vector<Neighbour>& found, double radius, std::size_t except)
        : found_(found), limit_(radius * radius), except_(except)
    {
        found_.clear();
    }

    bool wants(double squaredDistance, std::size_t) const { return squaredDistance <= limit_; }

    void add(const Neighbour& candidate)
    {
        if (candidate.squaredDistance <= limit_ && candidate.index != except_) found_.push_back(candidate);
    }

private:
    std::vector<Neighbour>& found_;
    double limit_;
    std::size_t except_;
};

}  // namespace

// An axis adds nothing where q lies between the sides. For a box from 0 to 1 on all axes and q =
// (3, 0.5, -2) the offsets are 2, 0 and -2, which gives 8.
double PointTree::Bounds::squaredDistanceTo(const RyGePoint3d& q) const
{
    return RyGeVector3d{OffsetFrom(low.x, high.x, q.x), OffsetFrom(low.y, high.y, q.y),
                        OffsetFrom(low.z, high.z, q.z)}
        .lengthSquared();
}

PointTree::PointTree(const std::vector<RyGePoint3d>& points)
{
    build(points);
}

PointTree::PointTree(const std::vector<Point3d>& points)
{
    build(points);
}

PointTree::PointTree(const std::vector<RyGePoint2d>& points)
{
    build(points);
}

namespace {

template <class Point>
RyGePoint3d InSpace(const Point& p)
{
    return {p.x, p.y, p.z};
}

RyGePoint3d InSpace(const RyGePoint2d& p)
{
    return {p.x, p.y, 0.0};
}

}  // namespace

template <class Point>
void PointTree::build(const std::vector<Point>& points)
{
    // Also refuses finite values beyond 1e50. NaN fails because it compares as false.
    const auto isFinite = [](const Point& point) {
        const RyGePoint3d p = InSpace(point);
        return IsCoordinate(p.x) && IsCoordinate(p.y) && IsCoordinate(p.z);
    };
    if (points.empty() || points.size() >= std::numeric_limits<std::int32_t>::max() ||
        !std::all_of(points.begin(), points.end(), isFinite))
    {
        // One refused point leaves the whole tree empty, and the searches then stop before they
        // touch the nodes.
        return;
    }
    entries_.reserve(points.size());
    for (const Point& p : points)
        entries_.push_back({InSpace(p), static_cast<std::uint32_t>(entries_.size())});
    // Ends when the rounded-down share of a leaf is below 16. For 100 points the shares are 100,
    // 50, 25 and 12, so the depth is 3 and the 8 leaves hold 12 or 13 points.
    while (entries_.size() >> depth_ >= largestLeaf)
        ++depth_;
    const std::size_t leafCount = std::size_t{1} << depth_;
    nodes_.resize(2 * leafCount);
    buildNode(1, 0, leafCount);

    // Must follow the build of the nodes, which moves the entries around.
    positions_.resize(entries_.size());
    for (std::size_t position = 0; position < entries_.size(); ++position)
        positions_[entries_[position].index] = static_cast<std::uint32_t>(position);
}

/// Sorts the points of a node into its leaves, always halving across the longest side of the box.
void PointTree::buildNode(std::size_t node, std::size_t firstLeaf, std::size_t leafCount)
{
    const auto begin = entries_.begin() + leafBegin(firstLeaf);
    const auto end = entries_.begin() + leafBegin(firstLeaf + leafCount);
    const Bounds bounds = nodes_[node] = boundsOf({begin, end});
    if (leafCount == 1) return;

    const RyGeVector3d size = bounds.high - bounds.low;
    const auto axis = size.x >= std::max(size.y, size.z) ? &RyGePoint3d::x
                      : size.y >= size.z                 ? &RyGePoint3d::y
                                                         : &RyGePoint3d::z;
    leafCount /= 2;
    // Only the boundary between the halves matters, not the order within them. Breaking ties by
    // index makes the split unique, even among points in one place.
    std::nth_element(begin, entries_.begin() + leafBegin(firstLeaf + leafCount), end,
                     [axis](const Entry& a, const Entry& b) {
                         const double difference = a.point.*axis - b.point.*axis;
                         return difference < 0.0 || (difference == 0.0 && a.index < b.index);
                     });
    buildNode(2 * node, firstLeaf, leafCount);
    buildNode(2 * node + 1, firstLeaf + leafCount, leafCount);
}

PointTree::Bounds PointTree::boundsOf(std::span<const Entry> entries)
{
    // Starts as an inside-out box, so that the first point sets both corners.
    Bounds bounds{{infinity, infinity, infinity}, {-infinity, -infinity, -infinity}, ~std::uint32_t{0}};
    for (const auto& [p, index] : entries) {
        bounds.low = {std::min(bounds.low.x, p.x), std::min(bounds.low.y, p.y), std::min(bounds.low.z, p.z)};
        bounds.high = {std::max(bounds.high.x, p.x), std::max(bounds.high.y, p.y),
                       std::max(bounds.high.z, p.z)};
        bounds.lowestIndex = std::min(bounds.lowestIndex, index);
    }
    return bounds;
}

/// Shows `collector` the points of a node that it may want, near ones first.
template <class Collector>
void PointTree::search(std::size_t node, const RyGePoint3d& q, Collector& collector) const
{
    const std::size_t firstLeaf = std::size_t{1} << depth_;
    if (node >= firstLeaf) {
        const std::size_t end = leafBegin(node - firstLeaf + 1);
        for (std::size_t i = leafBegin(node - firstLeaf); i < end; ++i)
            collector.add({SquaredDistance(entries_[i].point, q), entries_[i].index});
        return;
    }
    std::size_t near = 2 * node, far = near + 1;
    double nearDistance = nodes_[near].squaredDistanceTo(q), farDistance = nodes_[far].squaredDistanceTo(q);
    if (farDistance < nearDistance) {
        std::swap(near, far);
        std::swap(nearDistance, farDistance);
    }
    // The nearer child goes first because it may bring the worst distance down. The far child must
    // be tested only after that search, or boxes would be opened for nothing.
    if (collector.wants(nearDistance, nodes_[near].lowestIndex)) search(near, q, collector);
    if (collector.wants(farDistance, nodes_[far].lowestIndex)) search(far, q, collector);
}

void PointTree::findNearest(const RyGePoint3d& q, std::size_t k, std::vector<Neighbour>& found,
                            std::size_t except) const
{
    constexpr std::size_t few = 48;  // measured
    // No more than can be found: of 8 points with `except` = 3, at most 7. An empty tree gives 0,
    // which also keeps the search off a root that does not exist.
    k = std::min(k, entries_.size() - (except < entries_.size() ? 1 : 0));
    const auto collect = [&](auto collector) {
        if (k > 0) search(1, q, collector);
        collector.finish();
    };
    if (k <= few) {
        collect(FewNearestCollector(found, k, except));
    } else {
        collect(ManyNearestCollector(found, k, except));
    }
}

void PointTree::findWithin(const RyGePoint3d& q, double radius, std::vector<Neighbour>& found,
                           std::size_t except) const
{
    // The collector empties `found` at once, so an empty tree answers with an empty list.
    RadiusCollector collector(found, radius, except);
    if (!entries_.empty()) search(1, q, collector);
}

std::vector<std::size_t> PointTree::spatialOrder() const
{
    std::vector<std::size_t> order;
    order.reserve(entries_.size());
    for (const Entry& entry : entries_)
        order.push_back(entry.index);
    return order;
}

}  // namespace Norvane::Ko::detail
