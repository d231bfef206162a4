#include "norvane/geometry/composite/CompositeJoints.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "norvane/geometry/intersection/TangentComparison.h"

namespace Norvane::Ko::detail {
namespace {

using Joint = CurveChain::Joint;
using Place = CurveChain::Place;

/// Calls visit(entry) for each entry of a list, sorted by links, that two links have produced. Those of a
/// chain that meets itself may have them the other way round.
template <class List, class Visit>
void ForEachBetween(List& sorted, int linkA, int linkB, bool isSelf, const Visit& visit)
{
    const auto links = [](const auto& entry) { return std::pair(entry.linkA, entry.linkB); };
    for (auto& entry : std::ranges::equal_range(sorted, std::pair(linkA, linkB), {}, links))
        visit(entry);
    if (!isSelf || linkA == linkB) return;
    for (auto& entry : std::ranges::equal_range(sorted, std::pair(linkB, linkA), {}, links))
        visit(entry);
}

/// One of the two ways that lead away from a joint.
struct Arm {
    int link;
    bool isBehind;  // it leaves in the direction of the chain
    RyGeCurveEvalRecord at;
    RyGeVector3d direction;  // away from the joint, of unit length

    Arm(const CurveChain& chain, const Place& place, bool leavesForwards)
        : link(place.link), isBehind(leavesForwards)
    {
        at.moveTo(place.param);
        chain[link].curve->evaluate(2, at);
        const auto& [first, second, third] = at.derivatives;
        direction = (first.isEqualTo(RyGeZeroVector3d) ? second : isBehind ? first : -first).normalized();
    }
    /// How much it bends to its left.
    double curvature(const RyGeVector3d& normal) const
    {
        const double squaredSpeed = at.derivatives[0].lengthSquared();
        if (!(squaredSpeed > 0.0)) return 0.0;
        return normal.crossProduct(direction).dotProduct(at.derivatives[1]) / squaredSpeed;
    }
};

/// The two ways that lead away from a joint, or from any other point of a chain.
struct Arms {
    Arm before, behind;

    Arms(const CurveChain& chain, const Joint& joint)
        : before(chain, joint.before, false), behind(chain, joint.behind, true)
    {
    }
};

/// The code of a curve that begins to share a stretch with another one, and was on its left before.
int CodeOfBeginning(bool wasOnLeft)
{
    return wasOnLeft ? IntersectionCode::stretchBeginsPositive : IntersectionCode::stretchBeginsNegative;
}

/// The same where the stretch ends.
int CodeOfEnd(bool isThenOnLeft)
{
    return isThenOnLeft ? IntersectionCode::stretchEndsNegative : IntersectionCode::stretchEndsPositive;
}

/// Whether a chain has only met its next link. Where the two run into each other smoothly, that may have been
/// found a little off their joint.
bool IsOwnJoint(const CurveChain& chain, const ChainMeeting& meeting, const RyGeTol& samePlace)
{
    constexpr double nearby = 1e-6;  // of the parameter range
    if (meeting.onA == meeting.onB) return true;

    const IntersectionRecord& record = meeting.record;
    double apart = std::abs(chain.paramAt(meeting.linkA, record.paramThis) -
                            chain.paramAt(meeting.linkB, record.paramOther));
    if (chain.isClosed()) apart = std::min(apart, chain.range() - apart);
    const bool isCrossing = record.codeThis == IntersectionCode::crossingPositive ||
                            record.codeThis == IntersectionCode::crossingNegative;
    // Nor does a chain come back to itself within the tolerance.
    if (apart < 2.0 * samePlace.pointTol) return true;
    return apart < nearby * chain.range() &&
           (!isCrossing || chain.isJoined(meeting.linkA, meeting.linkB, samePlace) ||
            chain.isJoined(meeting.linkB, meeting.linkA, samePlace));
}

class JointMerger {
public:
    JointMerger(const ChainPair& chains, const std::vector<ChainOverlap>& overlaps,
                std::vector<ChainMeeting>& meetings)
        : chains_(chains), overlaps_(overlaps), meetings_(meetings), samePlace_(chains.samePlace())
    {
    }

    void run()
    {
        for (ChainMeeting& meeting : meetings_) {
            if (!meeting.isRepeated && (meeting.onA.isJoint() || meeting.onB.isJoint())) merge(meeting);
        }
        std::erase_if(meetings_, [](const ChainMeeting& meeting) { return meeting.isRepeated; });
    }

private:
    /// Lets `meeting` stand for all that the links of its joints have found there.
    void merge(ChainMeeting& meeting)
    {
        std::vector<ChainMeeting*> same;
        const auto add = [&](const Place& a, const Place& b) {
            ForEachBetween(meetings_, a.link, b.link, chains_.isSelf(), [&](ChainMeeting& other) {
                if (other.record.point.isEqualTo(meeting.record.point, samePlace_)) same.push_back(&other);
            });
        };
        const Joint &onA = meeting.onA, &onB = meeting.onB;
        add(onA.before, onB.before);
        if (onB.isJoint()) add(onA.before, onB.behind);
        if (onA.isJoint()) add(onA.behind, onB.before);
        if (onA.isJoint() && onB.isJoint()) add(onA.behind, onB.behind);

        setCodes(meeting);
        for (ChainMeeting* other : same)
            other->isRepeated = other != &meeting;
    }

    /// The codes are those of the chains as a whole: what matters is how the ways before and behind the joint
    /// lie to the other chain.
    void setCodes(ChainMeeting& meeting) const
    {
        using namespace IntersectionCode;
        int &codeA = meeting.record.codeThis, &codeB = meeting.record.codeOther;
        if (chains_.normal == RyGeZeroVector3d) {
            codeA = codeB = noCommonPlane;
            return;
        }
        const Arms a(chains_.a, meeting.onA), b(chains_.b, meeting.onB);
        bool sameDirection = true;
        const bool sharesBefore = isShared(meeting, false, sameDirection);
        const bool sharesBehind = isShared(meeting, true, sameDirection);
        if (sharesBefore && sharesBehind) {
            codeA = codeB = stretchEnd;
        } else if (sharesBefore) {
            const bool onLeft = leavesOnLeft(a.behind, b);
            codeA = CodeOfEnd(onLeft);
            codeB = sameDirection ? CodeOfEnd(!onLeft) : CodeOfBeginning(onLeft);
        } else if (sharesBehind) {
            const bool onLeft = leavesOnLeft(a.before, b);
            codeA = CodeOfBeginning(onLeft);
            codeB = sameDirection ? CodeOfBeginning(!onLeft) : CodeOfEnd(onLeft);
        } else {
            const bool comesFromLeft = leavesOnLeft(a.before, b);
            const bool leadsToLeft = leavesOnLeft(a.behind, b);
            if (comesFromLeft == leadsToLeft) {
                codeA = comesFromLeft ? contactOnLeft : contactOnRight;
                codeB = leavesOnLeft(b.before, a) ? contactOnLeft : contactOnRight;
            } else {
                codeA = comesFromLeft ? crossingPositive : crossingNegative;
                codeB = comesFromLeft ? crossingNegative : crossingPositive;
            }
        }
    }

    /// Whether a shared stretch begins or ends at the meeting and lies before or behind it on chain `a`.
    bool isShared(const ChainMeeting& meeting, bool isBehind, bool& sameDirection) const
    {
        bool isFound = false;
        const int linkA = (isBehind ? meeting.onA.behind : meeting.onA.before).link;
        for (const bool alike : {true, false}) {
            const int linkB = (isBehind == alike ? meeting.onB.behind : meeting.onB.before).link;
            ForEachBetween(overlaps_, linkA, linkB, chains_.isSelf(), [&](const ChainOverlap& found) {
                const OverlapRecord& overlap = found.overlap;
                const RyGePoint3d& point = meeting.record.point;
                if (overlap.sameDirection != alike ||
                    !(overlap.start.isEqualTo(point, samePlace_) || overlap.end.isEqualTo(point, samePlace_)))
                    return;
                isFound = true;
                sameDirection = alike;
            });
        }
        return isFound;
    }

    /// Whether one way of a chain lies on the left of the other chain, just beside the joint.
    bool leavesOnLeft(const Arm& arm, const Arms& other) const
    {
        // Rounded coordinates turn the ways a little, but a coarse tolerance says nothing about directions.
        constexpr double leastTurn = 1e-9, mostTurn = 1e-6;  // radians
        const RyGeTol aligned = {.vectorTol = std::clamp(2.0 * chains_.tol.pointTol, leastTurn, mostTurn)};
        if (other.before.direction.isEqualTo(other.behind.direction, aligned)) {
            // The other chain turns back. Its left is what lies between its two ways, or all but that.
            const double before = other.before.curvature(chains_.normal);
            const double behind = other.behind.curvature(chains_.normal);
            const double own = arm.curvature(chains_.normal);
            const bool isBetween = arm.direction.isEqualTo(other.behind.direction, aligned) &&
                                   own > std::min(before, behind) && own < std::max(before, behind);
            return isBetween == (before > behind);
        }
        const bool isNearBefore = arm.direction.dotProduct(other.before.direction) >
                                  arm.direction.dotProduct(other.behind.direction);
        const Arm& nearest = isNearBefore ? other.before : other.behind;
        switch (CompareTangentsAtPoints(nearest.at, arm.at, chains_.normal, chains_.tol)) {
            case IntersectionCode::contactOnLeft:
                return true;
            case IntersectionCode::crossingPositive:
                return !arm.isBehind;
            case IntersectionCode::crossingNegative:
                return arm.isBehind;
            default:
                return false;
        }
    }

    const ChainPair& chains_;
    const std::vector<ChainOverlap>& overlaps_;
    std::vector<ChainMeeting>& meetings_;
    RyGeTol samePlace_;
};

}  // namespace

std::optional<ChainMeeting> MeetingOfChains(const ChainPair& chains, int linkA, int linkB,
                                            const IntersectionRecord& record)
{
    const RyGeTol samePlace = chains.samePlace();
    const ChainMeeting meeting = {linkA, linkB, record,
                                  chains.a.jointAt({linkA, record.paramThis}, record.point, samePlace),
                                  chains.b.jointAt({linkB, record.paramOther}, record.point, samePlace)};
    if (chains.isSelf() && IsOwnJoint(chains.a, meeting, samePlace)) return std::nullopt;
    return meeting;
}

void MergeMeetingsAtJoints(const ChainPair& chains, const std::vector<ChainOverlap>& overlaps,
                           std::vector<ChainMeeting>& meetings)
{
    JointMerger(chains, overlaps, meetings).run();
}

}  // namespace Norvane::Ko::detail
