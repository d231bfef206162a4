#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Finds lines by a vote: each point votes for a line through it in every whole degree. Lines with nearly the
/// same distance from the lower left corner share a bin.
class LineVotes {
public:
    /// `points` must stay as they are.
    LineVotes(const std::vector<RyGePoint2d>& points, double binWidth);

    /// The first of the bins with the most votes.
    std::size_t fullestBin() const;
    int votesIn(std::size_t bin) const { return votes_[bin]; }
    /// The points that voted for a bin and still count.
    std::vector<RyGePoint2d> votersOf(std::size_t bin) const;

    /// Takes the bin out of the search.
    void discard(std::size_t bin) { votes_[bin] = 0; }

    bool isWithdrawn(std::size_t point) const { return isWithdrawn_[point]; }
    /// The points no longer count.
    void withdraw(const std::vector<std::size_t>& points);

private:
    static constexpr int angleCount = 360;

    int distanceBin(const RyGePoint2d& p, int angle) const;
    void countVotes(const RyGePoint2d& p, int change);

    const std::vector<RyGePoint2d>& points_;
    RyGePoint2d corner_;
    double binWidth_;
    int distanceBins_;
    std::array<RyGeVector2d, angleCount> normals_;
    std::vector<int> votes_;  // below 0 once a discarded bin loses voters
    std::vector<bool> isWithdrawn_;
};

}  // namespace Norvane::Ko::detail
