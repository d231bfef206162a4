/*
 * Keeps a table of votes with one row for each distance from the lower left corner of the points
 * and one column for each degree. The constructor lets each point vote once per column;
 * withdrawing a point subtracts the same votes again. Voters aren't stored but found by computing
 * their bins anew, so the points must not change in between.
 */
#include "norvane/Algorithm/building/LineVotes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Norvane::Ko::detail {

LineVotes::LineVotes(const std::vector<RyGePoint2d>& points, double binWidth)
    : points_(points), binWidth_(binWidth), isWithdrawn_(points.size())
{
    RyGePoint2d far;
    if (!points.empty()) corner_ = far = points.front();
    for (const RyGePoint2d& p : points) {
        corner_ = {std::min(corner_.x, p.x), std::min(corner_.y, p.y)};
        far = {std::max(far.x, p.x), std::max(far.y, p.y)};
    }
    for (int angle = 0; angle < angleCount; ++angle) {
        const double radians = angle * std::numbers::pi / 180.0;
        normals_[angle] = {std::cos(radians), std::sin(radians)};
    }
    // No point is farther from the corner than the diagonal: one of 10 with bins of 0.5 gives 21
    // rows.
    distanceBins_ = static_cast<int>(corner_.distanceTo(far) / binWidth + 1.0);
    votes_.resize(static_cast<std::size_t>(distanceBins_) * angleCount);
    for (const RyGePoint2d& p : points)
        countVotes(p, 1);
}

std::size_t LineVotes::fullestBin() const
{
    return std::ranges::max_element(votes_) - votes_.begin();
}

std::vector<RyGePoint2d> LineVotes::votersOf(std::size_t bin) const
{
    std::vector<RyGePoint2d> voters;
    // Undoes the numbering in countVotes: bin 725 is row 2, 5 degrees.
    const int angle = static_cast<int>(bin % angleCount), distance = static_cast<int>(bin / angleCount);
    for (std::size_t i = 0; i < points_.size(); ++i) {
        if (!isWithdrawn_[i] && distanceBin(points_[i], angle) == distance) voters.push_back(points_[i]);
    }
    return voters;
}

void LineVotes::withdraw(const std::vector<std::size_t>& points)
{
    // Each point may be withdrawn only once, since its votes are subtracted without a look at
    // isWithdrawn_.
    for (const std::size_t i : points) {
        isWithdrawn_[i] = true;
        countVotes(points_[i], -1);
    }
}

int LineVotes::distanceBin(const RyGePoint2d& p, int angle) const
{
    // Normals that point away from the points give negative products, hence the absolute value.
    const int bin = static_cast<int>(std::abs(normals_[angle].dotProduct(p - corner_)) / binWidth_);
    // A corner that lies exactly in the direction of the normal may be rounded beyond the last bin.
    return std::min(bin, distanceBins_ - 1);
}

void LineVotes::countVotes(const RyGePoint2d& p, int change)
{
    for (int angle = 0; angle < angleCount; ++angle)
        votes_[distanceBin(p, angle) * angleCount + angle] += change;
}

}  // namespace Norvane::Ko::detail
