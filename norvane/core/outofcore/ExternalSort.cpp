/*
 * Sorts more points than may be in memory, in two passes. The first reads part of the source at a
 * time, sorts it and appends it to a temporary file as a run. The second keeps the foremost point
 * of each run in a heap and moves the least to the target until the runs are used up. Runs borrow
 * the temporary file, so it has to outlive the merge.
 */
#include "norvane/core/outofcore/ExternalSort.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <queue>
#include <vector>

namespace Norvane::Ko::detail {

namespace {

using PositionStream = Stream<Point3d, Point3d>;

/// Coordinates that are no numbers come last.
bool IsLess(double a, double b)
{
    // A comparison with NaN is false, so a bare a < b would make NaN equal to all numbers and
    // break the order that the sort and the heap rely on. Here 5 comes before NaN, and two NaN are
    // equal.
    return a < b || (std::isnan(b) && !std::isnan(a));
}

/// A sorted part of a file, read piece by piece.
class Run {
public:
    Run(PositionStream& file, std::uint64_t first, std::uint64_t end) : file_(&file), next_(first), end_(end)
    {
    }

    /// Null behind the last point.
    const Point3d* take()
    {
        if (taken_ == piece_.size() && !readOn()) return nullptr;
        return &piece_[taken_++];
    }

private:
    bool readOn()
    {
        piece_.resize(std::min<std::uint64_t>(PositionStream::bufferSize, end_ - next_));
        // Shrinks the piece to what was read; an empty one ends the run.
        piece_.resize(file_->read(next_, piece_));
        next_ += piece_.size();
        taken_ = 0;
        return !piece_.empty();
    }

    PositionStream* file_;
    std::uint64_t next_, end_;
    std::vector<Point3d> piece_;
    std::size_t taken_ = 0;
};

/// Copies `source` to `target` in sorted runs, and answers these.
std::vector<Run> SortRuns(PositionStream& source, PositionStream& target, double Point3d::* axis,
                          std::size_t runLength)
{
    std::vector<Run> runs;
    std::vector<Point3d> points(std::min<std::uint64_t>(runLength, source.size()));
    for (std::uint64_t first = 0; first < source.size(); first += points.size()) {
        points.resize(source.read(first, points));
        if (points.empty()) break;
        std::stable_sort(points.begin(), points.end(),
                         [axis](const Point3d& a, const Point3d& b) { return IsLess(a.*axis, b.*axis); });
        for (const Point3d& p : points)
            target.append(p);
        // As the target was empty at first, a run has the same place there as in the source. With
        // 25 points and a length of 10 the runs are 0 to 10, 10 to 20 and 20 to 25.
        runs.emplace_back(target, first, first + points.size());
    }
    return runs;
}

void MergeRuns(std::vector<Run>& runs, PositionStream& target, double Point3d::* axis)
{
    struct Waiting {
        Point3d point;
        std::size_t run;
    };
    const auto comesLater = [axis](const Waiting& a, const Waiting& b) {
        const double valueA = a.point.*axis, valueB = b.point.*axis;
        // The queue has the last in this order on top, hence the swapped comparison. Among equals
        // the earlier run wins, as its points came first in the source.
        return IsLess(valueB, valueA) || (!IsLess(valueA, valueB) && a.run > b.run);
    };
    std::priority_queue<Waiting, std::vector<Waiting>, decltype(comesLater)> next(comesLater);
    const auto takeFrom = [&](std::size_t run) {
        if (const Point3d* p = runs[run].take()) next.push({*p, run});
    };
    for (std::size_t run = 0; run < runs.size(); ++run)
        takeFrom(run);
    while (!next.empty()) {
        const Waiting first = next.top();
        next.pop();
        target.append(first.point);
        // Refills from the run just used, so that each run with points left has one waiting.
        takeFrom(first.run);
    }
}

}  // namespace

ErrorCode ExternalSortPositions(PositionStream& source, PositionStream& target, double Point3d::* axis,
                                std::size_t runLength)
{
    PositionStream sorted;
    if (const ErrorCode result = sorted.openTemporary(); result != ErrorCode::Success) return result;
    std::vector<Run> runs = SortRuns(source, sorted, axis, runLength);
    sorted.flush();
    MergeRuns(runs, target, axis);
    for (PositionStream* file : {&source, &sorted, &target})
        if (const ErrorCode result = file->flush(); result != ErrorCode::Success) return result;
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
