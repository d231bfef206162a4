#include "norvane/Algorithm/pipes/PipeJoints.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "norvane/core/numeric/LinesInSpace.h"

namespace Norvane::Ko::detail {

namespace {

/// How far apart the axes of two tubes may pass that touch.
double Reach(const PipeEnd& a, const PipeEnd& b)
{
    return a.radius + b.radius;
}

/// About how long a fitting between two ends is, which may belong to none of the pieces.
double FittingLength(const PipeEnd& a, const PipeEnd& b)
{
    return 2.0 * Reach(a, b);
}

/// Whether both pieces, made longer, meet without turning back.
bool CanMeet(const PipeEnd& a, const PipeEnd& b)
{
    // No elbow turns by more than 120 degrees.
    constexpr double sharpestTurn = 0.5;
    const double reach = Reach(a, b);
    if (a.outward.dotProduct(b.outward) > sharpestTurn) return false;
    if (AreInLine(a.outward, b.outward)) {
        const RyGeVector3d gap = b.position - a.position, along = (a.outward - b.outward).normalized();
        const double ahead = gap.dotProduct(along);
        return ahead >= -reach && (gap - ahead * along).length() <= reach;
    }
    // An elbow may have a reducer beside it, but that leads no farther than to the next usual size.
    constexpr double smallestShare = 0.6;
    if (std::min(a.radius, b.radius) < smallestShare * std::max(a.radius, b.radius)) return false;
    const auto [aheadOfA, aheadOfB, distance] = CrossingOf(a, b);
    return aheadOfA >= -reach && aheadOfB >= -reach && distance <= reach;
}

/// Whether `branch` ends on the side of the piece between the other two ends.
bool IsTee(const PipeEnd& branch, const PipeEnd& mainStart, const PipeEnd& mainEnd)
{
    if (AreInLine(branch.outward, mainEnd.outward)) return false;
    const double reach = Reach(branch, mainEnd), fitting = FittingLength(branch, mainEnd);
    const auto [aheadOfBranch, beyondEnd, distance] = CrossingOf(branch, mainEnd);
    const double mainLength = mainStart.position.distanceTo(mainEnd.position);
    return distance <= reach && std::abs(aheadOfBranch) <= fitting && beyondEnd <= fitting &&
           beyondEnd >= -mainLength - fitting;
}

/// What a piece is joined to.
struct Link {
    std::size_t piece, joint;
};
using Links = std::vector<std::vector<Link>>;

Links LinksOfPieces(std::size_t count, std::span<const PipeJoint> joints)
{
    Links links(count);
    for (std::size_t j = 0; j < joints.size(); ++j) {
        const std::size_t a = PieceOf(joints[j].first), b = PieceOf(joints[j].second);
        links[a].push_back({b, j});
        links[b].push_back({a, j});
    }
    return links;
}

/// Joined pieces that lie about in one plane, three or more of them. A piece between two planes belongs to
/// both groups.
std::vector<std::vector<std::size_t>> GroupCoplanarPieces(std::span<const PipeAxis> axes, const Links& links,
                                                          std::span<const PipeJoint> joints)
{
    // The squared sine of the angle by which a direction may leave the plane.
    constexpr double largestTilt = 0.03;
    std::vector<std::vector<std::size_t>> groups;
    std::vector<bool> isGrouped(joints.size());
    std::vector<std::size_t> lastGroup(axes.size(), joints.size());
    for (std::size_t j = 0; j < joints.size(); ++j) {
        const std::size_t first = PieceOf(joints[j].first);
        const RyGeVector3d a = axes[first].direction, b = axes[PieceOf(joints[j].second)].direction;
        if (isGrouped[j] || AreInLine(a, b)) continue;
        const RyGeVector3d normal = a.crossProduct(b).normalized();
        std::vector<std::size_t> group = {first};
        lastGroup[first] = j;
        for (std::size_t k = 0; k < group.size(); ++k) {
            for (const Link& link : links[group[k]]) {
                const double tilt = axes[link.piece].direction.dotProduct(normal);
                if (tilt * tilt > largestTilt) continue;
                isGrouped[link.joint] = true;
                if (lastGroup[link.piece] == j) continue;
                lastGroup[link.piece] = j;
                group.push_back(link.piece);
            }
        }
        if (group.size() > 2) groups.push_back(std::move(group));
    }
    return groups;
}

/// Aligns everything that hangs together with `start`, each piece with the one before it.
void AlignWith(std::size_t start, std::vector<PipeAxis>& axes, const Links& links,
               std::span<const PipeJoint> joints, std::vector<bool>& isAligned)
{
    std::vector<std::size_t> aligned = {start};
    isAligned[start] = true;
    for (std::size_t k = 0; k < aligned.size(); ++k) {
        const PipeAxis& before = axes[aligned[k]];
        for (const Link& link : links[aligned[k]]) {
            if (isAligned[link.piece]) continue;
            isAligned[link.piece] = true;
            aligned.push_back(link.piece);
            PipeAxis& axis = axes[link.piece];
            axis.direction = CorrectJointAngle(before.direction, axis.direction).normalized();
            if (joints[link.joint].kind != JointKind::HalfTurn) CorrectCoplanarPair(before, axis);
        }
    }
}

}  // namespace

Crossing CrossingOf(const PipeEnd& a, const PipeEnd& b)
{
    RyGePoint3d onA, onB;
    const double distance = ClosestPointsOfTwoLines(a.position, a.outward, b.position, b.outward, onA, onB);
    return {(onA - a.position).dotProduct(a.outward), (onB - b.position).dotProduct(b.outward), distance};
}

void JoinNearestEnds(std::span<const PipeEnd> ends, std::vector<std::size_t>& next)
{
    // As a share of the longer piece.
    constexpr double widestGap = 0.8;
    // Of the three pieces at a tee, the two in line are joined, although they end farther apart: the third
    // one may reach to their axis.
    constexpr double inLinePreference = 0.5;
    struct Gap {
        double order;
        std::size_t first, second;
    };
    std::vector<double> lengths;
    for (std::size_t start = 0; start < ends.size(); start += 2)
        lengths.push_back(ends[start].position.distanceTo(ends[start + 1].position));

    std::vector<Gap> gaps;
    for (std::size_t first = 0; first < ends.size(); ++first) {
        for (std::size_t second = 2 * PieceOf(first) + 2; second < ends.size(); ++second) {
            const double width = ends[first].position.distanceTo(ends[second].position);
            if (!(width < widestGap * std::max(lengths[PieceOf(first)], lengths[PieceOf(second)]))) continue;
            if (!CanMeet(ends[first], ends[second])) continue;
            const bool inLine = AreInLine(ends[first].outward, ends[second].outward);
            const double fitting = FittingLength(ends[first], ends[second]);
            const double order = !inLine           ? width
                                 : width < fitting ? width - fitting
                                                   : inLinePreference * width;
            gaps.push_back({order, first, second});
        }
    }
    std::ranges::stable_sort(gaps, {}, &Gap::order);
    for (const Gap& gap : gaps) {
        if (next[gap.first] != noEnd || next[gap.second] != noEnd) continue;
        next[gap.first] = gap.second;
        next[gap.second] = gap.first;
    }
}

std::vector<PipeJoint> FindJoints(std::span<const PipeEnd> ends, const std::vector<std::size_t>& next)
{
    std::vector<PipeJoint> joints;
    for (std::size_t end = 0; end < ends.size(); ++end) {
        if (next[end] != noEnd) {
            if (next[end] < end) continue;
            const PipeEnd &a = ends[end], &b = ends[next[end]];
            if (CanMeet(a, b))
                joints.push_back({end, next[end], JointKind::Ends});
            else if (AreInLine(a.outward, b.outward) && a.outward.dotProduct(b.outward) > 0.0)
                joints.push_back({end, next[end], JointKind::HalfTurn});
            continue;
        }
        for (std::size_t main = 0; main < ends.size(); main += 2) {
            if (PieceOf(main) == PieceOf(end) || !IsTee(ends[end], ends[main], ends[main + 1])) continue;
            joints.push_back({end, main, JointKind::Tee});
            break;
        }
    }
    return joints;
}

void AlignPieces(std::vector<PipeAxis>& axes, std::span<const PipeJoint> joints)
{
    const Links links = LinksOfPieces(axes.size(), joints);
    for (const std::vector<std::size_t>& group : GroupCoplanarPieces(axes, links, joints))
        CorrectCoplanarGroup(axes, group);
    for (PipeAxis& axis : axes)
        axis.direction.normalizeInPlace();

    std::vector<std::size_t> byLength(axes.size());
    std::iota(byLength.begin(), byLength.end(), 0);
    std::ranges::stable_sort(byLength, std::greater{}, [&](std::size_t k) { return axes[k].halfLength; });
    std::vector<bool> isAligned(axes.size());
    for (const std::size_t longest : byLength) {
        if (!isAligned[longest]) AlignWith(longest, axes, links, joints, isAligned);
    }
}

}  // namespace Norvane::Ko::detail
