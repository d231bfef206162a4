#include <algorithm>
#include <cmath>
#include <numeric>

#include "norvane/geometry/curves/CurveSampling.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"
#include "norvane/geometry/kernel/BoundRecord.h"

using namespace Norvane::Ko::detail;

namespace {

/// Counts how often a curve crosses the ray from a point towards +x. Heights above z = 0 don't matter.
class RayCrossings {
public:
    RayCrossings(const RyGeImpCurve3d& curve, const RyGePoint2d& origin, double tol)
        : curve_(curve),
          interval_(curve.getInterval()),
          isClosed_(curve.isClosed()),
          tol_(tol),
          origin_{origin.x, origin.y}
    {
    }

    /// The upward crossings between two parameters, less the downward ones. None when the curve passes
    /// through the point.
    std::optional<int> count(double from, double to)
    {
        std::vector<double> ends = {from};
        for (const double end : curve_.getStretches()) {
            if (end > from && end < to) ends.push_back(end);
        }
        ends.push_back(to);

        int sum = 0;
        bool startsAbove = isAboveAt(from);
        for (std::size_t i = 1; i < ends.size(); ++i) {
            const bool endsAbove = isAboveAt(ends[i]);
            // At a corner itself the curve may have the direction of either side.
            const double lower = std::nextafter(ends[i - 1], ends[i]);
            const double upper = std::nextafter(ends[i], ends[i - 1]);
            samples_.reset(0);
            SampleCurveToList(curve_, at_, lower, upper, 2, samples_, 0, 0);
            const std::optional<int> crossings =
                countOnPiece({lower, upper, 0, samples_.tail(), startsAbove, endsAbove});
            if (!crossings) return std::nullopt;
            sum += *crossings;
            startsAbove = endsAbove;
        }
        return sum;
    }

private:
    /// A piece of the curve and the run of its samples. What is not above the ray counts as below. The pieces
    /// on either side of a place must agree about it, or else a crossing there counts twice or not at all.
    struct Piece {
        double from, to;
        int first, last;
        bool startsAbove, endsAbove;
    };

    bool isAbove(double y) const { return y > origin_[1]; }
    bool isAboveAt(double param) const
    {
        const bool isSeam = isClosed_ && param == interval_.upper;
        return isAbove(curve_.evalPoint(isSeam ? interval_.lower : param).y);
    }

    std::optional<int> countOnPiece(const Piece& piece)
    {
        const BoundRecord bound = boundOf(piece);
        if (!isNear(bound)) {
            // The bound is convex, so that all of the piece passes the point on the same side.
            if (piece.startsAbove == piece.endsAbove || !passesOnRight(piece)) return 0;
            return piece.endsAbove ? 1 : -1;
        }
        const double middle = std::midpoint(piece.from, piece.to);
        const auto isShort = [this](const DoubleVector& edge) { return edge.dot(edge) < tol_ * tol_; };
        const bool isThin = bound.edges.size() < 2 || isShort(bound.edges[0]) || isShort(bound.edges[1]);
        // A thin bound goes on beyond the ends of a straight piece. There shorter pieces tell.
        const bool isOnPiece = isThin && isBesideChord(piece);
        if (isOnPiece || !(piece.from < middle && middle < piece.to)) return std::nullopt;

        const int node = samples_.middleNode(piece.first, piece.last);
        const bool middleAbove = isAbove(samples_.node(node)[1]);
        const auto lower =
            countOnPiece({piece.from, middle, piece.first, node, piece.startsAbove, middleAbove});
        if (!lower) return std::nullopt;
        const auto upper = countOnPiece({middle, piece.to, node, piece.last, middleAbove, piece.endsAbove});
        if (!upper) return std::nullopt;
        return *lower + *upper;
    }

    /// Takes more samples until they tell how the curve runs between them.
    BoundRecord boundOf(const Piece& piece)
    {
        constexpr int fewestSamples = 5;
        BoundRecord bound;
        int count = samples_.countNodes(piece.first, piece.last);
        while (count < fewestSamples ||
               !ComputeOrientedBounds(samples_, 2, piece.first, piece.last,
                                      (piece.to - piece.from) / (count - 1), bound, 0.0))
        {
            SampleCurveToList(curve_, at_, piece.from, piece.to, 2, samples_, piece.first, piece.last);
            count = 2 * count - 1;
        }
        return bound;
    }

    /// Whether the point lies within the tolerance of a bound, the edges of which are perpendicular.
    bool isNear(const BoundRecord& bound) const
    {
        if (bound.isBox()) return bound.contains(origin_.begin(), tol_);
        DoubleVector aside = origin_ - bound.lower;
        double squaredDistance = 0.0;
        for (const DoubleVector& edge : bound.edges) {
            const double length = std::sqrt(edge.dot(edge));
            if (length == 0.0) continue;
            const double along = aside.dot(edge) / length;
            const double beyond = std::max({-along, 0.0, along - length});
            squaredDistance += beyond * beyond;
            aside = aside - along / length * edge;
        }
        return squaredDistance + aside.dot(aside) <= tol_ * tol_;
    }

    /// Whether the chord of a piece that crosses the line of the ray does so on the ray.
    bool passesOnRight(const Piece& piece) const
    {
        const auto start = samples_.node(piece.first), end = samples_.node(piece.last);
        const double rise = end[1] - start[1];
        const double fraction = rise == 0.0 ? 0.0 : std::clamp((origin_[1] - start[1]) / rise, 0.0, 1.0);
        return std::lerp(start[0], end[0], fraction) > origin_[0];
    }

    /// Whether the foot of the point on the chord's line lies on the chord.
    bool isBesideChord(const Piece& piece) const
    {
        const auto start = samples_.node(piece.first), end = samples_.node(piece.last);
        const RyGeVector2d chord = {end[0] - start[0], end[1] - start[1]};
        const RyGeVector2d toPoint = {origin_[0] - start[0], origin_[1] - start[1]};
        const double length = chord.length();
        const double along = length > 0.0 ? toPoint.dotProduct(chord) / length : toPoint.length();
        return -tol_ <= along && along <= length + tol_;
    }

    const RyGeImpCurve3d& curve_;
    RyGeInterval interval_;
    bool isClosed_;
    double tol_;
    DoubleVector origin_;
    SampleList samples_;
    RyGeCurveEvalRecord at_;
};

}  // namespace

PointLocation RyGeImpCurve3d::classifyPoint2d(const RyGePoint2d& point, bool& counterClockwise,
                                              const RyGeTol& tol) const
{
    const RyGeInterval interval = getInterval();
    const RyGePoint3d onGround = {point.x, point.y, 0.0};
    const double distance = TolNear(onGround, onGround, tol).pointTol;
    if (!interval.isBounded()) {
        const RyGePoint3d closest = getProjectedClosestPointToPoint(onGround, {0.0, 0.0, 1.0}, tol).point;
        const bool isOnCurve = std::hypot(closest.x - point.x, closest.y - point.y) <= distance;
        return isOnCurve ? PointLocation::undecided : PointLocation::outside;
    }
    const std::optional<int> turns =
        RayCrossings(*this, point, distance).count(interval.lower, interval.upper);
    if (!turns) return PointLocation::undecided;
    if (*turns % 2 == 0) return PointLocation::outside;
    counterClockwise = *turns > 0;
    return PointLocation::inside;
}

namespace {

/// The place nearest to the middle, first of all below it, where the curve isn't level.
double FindSlope(const RyGeImpCurve3d& curve, const RyGeInterval& interval, double step)
{
    constexpr int stepsToEachSide = 8;
    constexpr double level = 1e-7;
    double param = 0.0;
    for (const double direction : {-1.0, 1.0}) {
        param = std::midpoint(interval.lower, interval.upper);
        for (int i = 0; i < stepsToEachSide; ++i, param += direction * step) {
            RyGeVector3d velocity;
            curve.evalPointAndDerivs(param, {&velocity, 1});
            if (std::abs(velocity.y) > level) return param;
        }
    }
    return param;
}

}  // namespace

int RyGeImpCurve3d::rayParityFromCurvePoint() const
{
    constexpr int steps = 17;
    const RyGeInterval interval = getInterval();
    const double step = (interval.upper - interval.lower) / steps;
    const double param = FindSlope(*this, interval, step);
    std::array<RyGeVector3d, 2> derivs;
    const RyGePoint3d point = evalPointAndDerivs(param, derivs);

    // The curve around the point is left out, at most as far as it could turn back.
    double gap = 0.5 * step;
    if (derivs[1].y != 0.0) gap = std::min(gap, std::abs(derivs[0].y / derivs[1].y));

    RayCrossings crossings(*this, {point.x, point.y}, 1e-12);
    const auto countHalves = [&crossings](double from, double to) {
        constexpr int undecided = 11111;
        const std::optional<int> count = crossings.count(from, to);
        return count ? 2 * *count : undecided;
    };
    const int halves = (derivs[0].y > 0.0) + countHalves(interval.lower, param - gap) +
                       countHalves(param + gap, interval.upper);
    return halves % 4 != 0;
}
