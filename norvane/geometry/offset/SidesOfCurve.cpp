#include "norvane/geometry/offset/SidesOfCurve.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "norvane/geometry/composite/CurveParts.h"
#include "norvane/geometry/curves/IntersectionRecordList.h"

namespace Norvane::Ko::detail {
namespace {

/// A place at which the curve meets itself. Those at the same point have one number.
struct Cut {
    double param;
    RyGePoint3d point;
    int node = 0;
};

/// A part of the curve from one cut to the next. Where the curve runs along a part several times there is
/// only one of them.
struct Edge {
    double from, to;  // `to` is smaller when the seam of the curve lies between
    int start, end;   // nodes
    double length;
    int surplus = 1;  // how much more often the curve runs along it forwards than backwards
};

/// An edge as it is seen from one of its ends.
struct Arm {
    int edge;
    bool isForward;
    friend auto operator<=>(const Arm&, const Arm&) = default;

    Arm reversed() const { return {edge, !isForward}; }
};

/// The plane map that a closed curve draws.
class CurveMap {
public:
    /// The parameter of `curve` must be the length of the way.
    CurveMap(const RyGeImpCompositeCurve3d& curve, const IntersectionRecordList& meetings,
             const RyGeVector3d& normal, const RyGeTol& tol)
        : curve_(curve),
          length_(curve.getInterval().upper),
          x_(normal.perpendicularVector().normalized()),
          y_(normal.crossProduct(x_)),
          samePlace_(tol)
    {
        samePlace_.pointTol *= 4.0;  // each way finds a meeting up to the tolerance away
        makeEdges(cutsAt(meetings));
        sortArms();
    }

    std::vector<std::unique_ptr<RyGeImpCurve3d>> bordersOnSide(bool onLeft) const
    {
        std::vector<std::unique_ptr<RyGeImpCurve3d>> borders;
        std::vector<bool> isUsed(2 * edges_.size());
        for (int i = 0; i < static_cast<int>(isUsed.size()); ++i) {
            if (isUsed[i]) continue;
            std::vector<Arm> border;
            double along = 0.0;
            for (Arm arm = {i / 2, i % 2 == 0}; !isUsed[indexOf(arm)]; arm = nextOnBorder(arm, onLeft)) {
                isUsed[indexOf(arm)] = true;
                border.push_back(arm);
                const Edge& edge = edges_[arm.edge];
                along += (arm.isForward ? edge.surplus : -edge.surplus) * edge.length;
            }
            if (along > samePlace_.pointTol) borders.push_back(curveOf(border));
        }
        return borders;
    }

private:
    static int indexOf(const Arm& arm) { return 2 * arm.edge + (arm.isForward ? 0 : 1); }

    /// In the order of the curve.
    std::vector<Cut> cutsAt(const IntersectionRecordList& meetings) const
    {
        std::vector<Cut> cuts;
        for (int i = 0; i < meetings.recordCount(); ++i) {
            const IntersectionRecord meeting = meetings.getRecord(i);
            cuts.push_back({meeting.paramThis, meeting.point});
            cuts.push_back({meeting.paramOther, meeting.point});
        }
        for (int i = 0; i < meetings.overlapCount(); ++i) {
            const OverlapRecord shared = meetings.getOverlap(i);
            const bool same = shared.sameDirection;
            cuts.push_back({shared.onThis.lower, shared.start});
            cuts.push_back({shared.onThis.upper, shared.end});
            cuts.push_back({same ? shared.onOther.lower : shared.onOther.upper, shared.start});
            cuts.push_back({same ? shared.onOther.upper : shared.onOther.lower, shared.end});
        }
        numberNodes(cuts);

        std::ranges::sort(cuts, {}, &Cut::param);
        const auto isRepeated = [this](const Cut& a, const Cut& b) {
            return a.node == b.node && b.param - a.param <= samePlace_.pointTol;
        };
        cuts.erase(std::unique(cuts.begin(), cuts.end(), isRepeated), cuts.end());
        const bool isSeamTwice = cuts.size() > 1 && cuts.front().node == cuts.back().node &&
                                 cuts.front().param + length_ - cuts.back().param <= samePlace_.pointTol;
        if (isSeamTwice) cuts.pop_back();
        return cuts;
    }

    void numberNodes(std::vector<Cut>& cuts) const
    {
        const auto heightOf = [this](const Cut& cut) { return cut.point.asVector().dotProduct(x_); };
        std::ranges::sort(cuts, {}, heightOf);
        int count = 0;
        for (std::size_t i = 0; i < cuts.size(); ++i) {
            std::size_t k = i;
            while (k > 0 && heightOf(cuts[i]) - heightOf(cuts[k - 1]) <= samePlace_.pointTol &&
                   !cuts[k - 1].point.isEqualTo(cuts[i].point, samePlace_))
                --k;
            const bool isKnown = k > 0 && cuts[k - 1].point.isEqualTo(cuts[i].point, samePlace_);
            cuts[i].node = isKnown ? cuts[k - 1].node : count++;
        }
    }

    void makeEdges(const std::vector<Cut>& cuts)
    {
        std::multimap<std::pair<int, int>, int> known;  // edges by their ends
        for (std::size_t i = 0; i < cuts.size(); ++i) {
            const Cut &start = cuts[i], &end = cuts[(i + 1) % cuts.size()];
            const double way = end.param - start.param;
            const Edge edge = {start.param, end.param, start.node, end.node, way > 0.0 ? way : way + length_};
            const auto ends = std::minmax(edge.start, edge.end);
            const auto [first, last] = known.equal_range(ends);
            const auto twin = std::find_if(
                first, last, [&](const auto& entry) { return isSame(edges_[entry.second], edge); });
            if (twin != last) {
                Edge& other = edges_[twin->second];
                other.surplus += other.start == edge.start ? 1 : -1;
                continue;
            }
            known.emplace(ends, static_cast<int>(edges_.size()));
            edges_.push_back(edge);
        }
    }

    /// Whether two edges with the same ends are one.
    bool isSame(const Edge& a, const Edge& b) const
    {
        return a.start != a.end && std::abs(a.length - b.length) <= samePlace_.pointTol &&
               pointOn(a, 0.5 * a.length).isEqualTo(pointOn(b, 0.5 * b.length), samePlace_);
    }

    RyGePoint3d pointOn(const Edge& edge, double way) const
    {
        const double param = edge.from + way;
        return curve_.evalPoint(param > length_ ? param - length_ : param);
    }

    /// Puts the arms of each node in counterclockwise order. They don't meet again before their ends, so that
    /// a short way along each tells.
    void sortArms()
    {
        constexpr double shortWay = 0.1;  // of the shortest one
        std::map<int, std::vector<Arm>> nodes;
        for (int i = 0; i < static_cast<int>(edges_.size()); ++i) {
            nodes[edges_[i].start].push_back({i, true});
            nodes[edges_[i].end].push_back({i, false});
        }
        nextAround_.resize(2 * edges_.size());
        previousAround_.resize(2 * edges_.size());
        for (const auto& [node, arms] : nodes) {
            double way = length_;
            for (const Arm& arm : arms)
                way = std::min(way, shortWay * edges_[arm.edge].length);
            std::vector<std::pair<double, Arm>> around;
            for (const Arm& arm : arms) {
                const Edge& edge = edges_[arm.edge];
                const RyGePoint3d centre = pointOn(edge, arm.isForward ? 0.0 : edge.length);
                const RyGeVector3d ahead = pointOn(edge, arm.isForward ? way : edge.length - way) - centre;
                around.emplace_back(std::atan2(ahead.dotProduct(y_), ahead.dotProduct(x_)), arm);
            }
            std::ranges::sort(around);
            for (std::size_t i = 0; i < around.size(); ++i) {
                const Arm &arm = around[i].second, &next = around[(i + 1) % around.size()].second;
                nextAround_[indexOf(arm)] = next;
                previousAround_[indexOf(next)] = arm;
            }
        }
    }

    /// Where the border of the area beside an arm goes on.
    Arm nextOnBorder(const Arm& arm, bool onLeft) const
    {
        const int back = indexOf(arm.reversed());
        return onLeft ? previousAround_[back] : nextAround_[back];
    }

    std::unique_ptr<RyGeImpCurve3d> curveOf(const std::vector<Arm>& border) const
    {
        auto result = std::make_unique<RyGeImpCompositeCurve3d>();
        if (curve_.is2d()) result->setTypeCode(-EntityKind::compositeCurve2d);
        for (const auto& [index, isForward] : border) {
            const Edge& edge = edges_[index];
            const auto append = [&](double from, double to) { AppendPart(*result, curve_, from, to); };
            if (edge.to > edge.from) {
                isForward ? append(edge.from, edge.to) : append(edge.to, edge.from);
            } else if (isForward) {
                append(edge.from, length_);
                append(0.0, edge.to);
            } else {
                append(edge.to, 0.0);
                append(length_, edge.from);
            }
        }
        return result;
    }

    const RyGeImpCompositeCurve3d& curve_;
    const double length_;
    const RyGeVector3d x_, y_;  // of the plane
    RyGeTol samePlace_;
    std::vector<Edge> edges_;
    std::vector<Arm> nextAround_, previousAround_;  // counterclockwise around their node
};

}  // namespace

std::vector<std::unique_ptr<RyGeImpCurve3d>> BordersOnSideOf(const RyGeImpCurve3d& curve, bool onLeft,
                                                             const RyGeVector3d& normal, const RyGeTol& tol)
{
    // Its parameter is the length of the way, whatever the curve is.
    RyGeImpCompositeCurve3d path;
    if (curve.is2d()) path.setTypeCode(-EntityKind::compositeCurve2d);
    path.appendExpanded(curve);
    IntersectionRecordList meetings;
    path.getIntersectionsWithCurve(path, normal, meetings, tol);
    if (meetings.isEmpty()) return {};
    return CurveMap(path, meetings, normal, tol).bordersOnSide(onLeft);
}

}  // namespace Norvane::Ko::detail
