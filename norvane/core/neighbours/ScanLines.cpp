#include "norvane/core/neighbours/ScanLines.h"

#include <algorithm>
#include <cmath>

namespace Norvane::Ko::detail {

namespace {

/// Cosine of the largest angle between directions to the same side of a line.
constexpr double sameSide = 0.5;
/// So many directions across a line differ from each other.
constexpr std::size_t mostSides = 6;

/// From the line to a point, a unit vector.
RyGeVector3d SideOf(const ScanLine& line, const RyGePoint3d& p)
{
    const RyGeVector3d offset = p - line.point;
    const RyGeVector3d across = offset - offset.dotProduct(line.direction) * line.direction;
    return 1.0 / across.length() * across;
}

}  // namespace

std::optional<ScanLine> LineThrough(const RyGePoint3d& p, std::span<const RyGePoint3d> neighbours)
{
    // Squared widths as shares of squared lengths. Noise as large as the step from point to point makes
    // nearly all lines narrower than the broadest.
    constexpr double narrow = 0.15, broadest = 0.4;
    if (neighbours.size() < neighboursInLine) return {};
    neighbours = neighbours.first(neighboursInLine);
    const RyGeVector3d farthest = neighbours.back() - p;
    // From afar, any points lie in one direction.
    const double nearest = (neighbours.front() - p).length();
    if (2.0 * nearest > farthest.length()) return {};
    RyGeVector3d sum;
    for (const RyGePoint3d& neighbour : neighbours) {
        const RyGeVector3d offset = neighbour - p;
        sum += offset.dotProduct(farthest) < 0.0 ? -1.0 * offset : offset;
    }
    double along = 0.0, all = 0.0;
    for (const RyGePoint3d& neighbour : neighbours) {
        const RyGeVector3d offset = neighbour - p;
        const double place = offset.dotProduct(sum);
        along += place * place;
        all += offset.lengthSquared();
    }
    const double squaredLength = sum.lengthSquared();
    // Points in one place lie in no line.
    if (!(all * squaredLength < (1.0 + broadest) * along)) return {};
    return ScanLine{p, 1.0 / std::sqrt(squaredLength) * sum, farthest.length(),
                    all * squaredLength < (1.0 + narrow) * along};
}

bool IsTakenInLines(std::size_t inLine, std::size_t count)
{
    // Chance puts up to 2 of 100 evenly spread points in a line, together with some of their neighbours.
    constexpr double byChance = 0.03, fewest = 10.0;
    return static_cast<double>(inLine) > fewest + byChance * static_cast<double>(count);
}

/// Sets `chosen_` to what the points within `radius` suggest, and answers the radius that is enough to be
/// sure.
double NextLines::choose(const ScanLine& line, double radius)
{
    // Where the next line on one side is so many times as far away as on the other, the scan ends.
    constexpr double farthest = 3.0;
    // Within so many times the distance of a line lie some of its points.
    constexpr double beyond = 1.2;
    chosen_.clear();
    if (beside_.empty()) return widening * radius;
    std::ranges::sort(beside_, [](const PointBeside& a, const PointBeside& b) {
        return a.squaredDistance < b.squaredDistance ||
               (a.squaredDistance == b.squaredDistance && a.index < b.index);
    });

    // Lines come on both sides. In a corner the other wall may be nearer than they are, but has no opposite.
    const double nearest = std::sqrt(beside_.front().squaredDistance);
    std::array<RyGeVector3d, mostSides> sides;
    std::size_t sideCount = 0;
    for (const PointBeside& point : beside_) {
        const double distance = std::sqrt(point.squaredDistance);
        if (distance > farthest * nearest) break;
        const RyGeVector3d side = SideOf(line, point.position);
        const std::span known = std::span(sides).first(sideCount);
        const auto opposite = std::ranges::find_if(
            known, [&](const RyGeVector3d& other) { return side.dotProduct(other) < -sameSide; });
        if (opposite != known.end()) {
            lastRadius_ = beyond * distance;
            chooseFrom(line, *opposite, side, lastRadius_ * lastRadius_);
            return lastRadius_;
        }
        const bool isKnown = std::ranges::any_of(
            known, [&](const RyGeVector3d& other) { return side.dotProduct(other) > sameSide; });
        if (!isKnown && sideCount < mostSides) sides[sideCount++] = side;
    }
    chooseFrom(line, sides.front(), {}, beyond * beyond * nearest * nearest);
    return std::min(widening * radius, farthest * nearest);
}

/// Takes the nearest points of two sides; the second one is zero where there is only one.
void NextLines::chooseFrom(const ScanLine& line, const RyGeVector3d& side, const RyGeVector3d& otherSide,
                           double squaredRadius)
{
    constexpr std::size_t mostOnASide = 5;
    std::array<std::array<const PointBeside*, mostOnASide>, 2> nearest;
    std::array<std::size_t, 2> counts{};
    for (const PointBeside& point : beside_) {
        if (point.squaredDistance > squaredRadius || counts[0] + counts[1] == 2 * mostOnASide) break;
        const RyGeVector3d direction = SideOf(line, point.position);
        const bool isOther = direction.dotProduct(otherSide) > sameSide;
        if (!isOther && direction.dotProduct(side) <= sameSide) continue;
        if (counts[isOther] < mostOnASide) nearest[isOther][counts[isOther]++] = &point;
    }
    for (std::size_t i = 0; i < mostOnASide; ++i) {
        for (const std::size_t s : {0, 1}) {
            if (i < counts[s]) chosen_.push_back(*nearest[s][i]);
        }
    }
}

NeighboursOnNextLines NearestOf(const std::vector<NextLines::PointBeside>& onNextLines)
{
    NeighboursOnNextLines nearest = noNeighbours;
    for (std::size_t i = 0; i < std::min(nearest.size(), onNextLines.size()); ++i)
        nearest[i] = static_cast<std::uint32_t>(onNextLines[i].index);
    return nearest;
}

void AddNextLines(const NeighboursOnNextLines& onNextLines, std::vector<std::size_t>& neighbours)
{
    if (neighbours.size() < neighboursInLine) return;
    auto farthest = neighbours.end();
    for (const std::uint32_t i : onNextLines) {
        if (i != noNeighbour && std::find(neighbours.begin(), farthest, i) == farthest) *--farthest = i;
    }
    std::reverse(farthest, neighbours.end());  // nearest first
}

}  // namespace Norvane::Ko::detail
