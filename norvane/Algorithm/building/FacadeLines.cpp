#include "norvane/Algorithm/building/FacadeLines.h"

#include <algorithm>
#include <iterator>
#include <span>

namespace Norvane::Ko::detail {

std::vector<CountPeak> FindCountPeaks(const std::vector<int>& counts)
{
    constexpr std::size_t width = 4;
    constexpr int leastHeight = 5;
    const auto windowAt = [&](std::size_t i) {
        return std::ranges::subrange(&counts[i], &counts[i] + width);
    };

    std::vector<CountPeak> peaks;
    const std::size_t end = counts.size() < width ? 0 : counts.size() - width;
    for (std::size_t start = 0; start < end;) {
        std::size_t peak = start;
        int top = counts[start];
        for (std::size_t i = start; std::ranges::max(windowAt(i)) >= top;) {
            top = std::ranges::max(windowAt(i));
            peak = i++;
            if (i == end) return peaks;
        }
        std::size_t valley = peak;
        int bottom = top;
        for (std::size_t i = peak; i < end && std::ranges::min(windowAt(i)) <= bottom; ++i) {
            bottom = std::ranges::min(windowAt(i));
            valley = i;
        }
        const int height = top - std::min(counts[start], bottom);
        if (height >= leastHeight) peaks.push_back({peak, height});
        start = valley + 1;
    }
    return peaks;
}

namespace {

/// An edge point as seen by the lines of one direction.
struct EdgePlace {
    /// Where the line through the point crosses the others.
    double position;
    /// The cell along that line.
    int cell;
};

/// Those of sorted places that lie at `last` or up to `width` before.
std::span<const EdgePlace> PlacesUpTo(double last, double width, std::span<const EdgePlace> places)
{
    const auto begin = std::ranges::lower_bound(places, last - width, {}, &EdgePlace::position);
    return {begin, std::ranges::upper_bound(begin, places.end(), last, {}, &EdgePlace::position)};
}

/// How many cells the runs of places span beyond their first ones. One cell may be missing between two; runs
/// of one or two don't count.
int SpanOfRuns(std::span<const EdgePlace> places)
{
    constexpr int widestStep = 2, shortest = 2;
    std::vector<int> cells(places.size());
    std::ranges::transform(places, cells.begin(), &EdgePlace::cell);
    std::ranges::sort(cells);
    int sum = 0;
    for (auto begin = cells.begin(); begin != cells.end();) {
        const auto gap =
            std::adjacent_find(begin, cells.end(), [](int a, int b) { return b - a > widestStep; });
        const auto end = gap == cells.end() ? gap : std::next(gap);
        const int span = *std::prev(end) - *begin;
        if (span >= shortest) sum += span;
        begin = end;
    }
    return sum;
}

/// Lines lie where many edge points share nearly the same position, in cells that follow each other: at a
/// large opening, or at several small ones in line.
std::vector<double> FindLines(std::vector<EdgePlace> places, double cellSize)
{
    constexpr int leastSpan = 4;
    std::ranges::stable_sort(places, {}, &EdgePlace::position);
    std::vector<int> counts;
    for (const EdgePlace& place : places)
        counts.push_back(static_cast<int>(PlacesUpTo(place.position, cellSize / 2.0, places).size()));

    std::vector<double> lines;
    int height = 0;  // of the last line
    for (const CountPeak& peak : FindCountPeaks(counts)) {
        const std::span<const EdgePlace> line =
            PlacesUpTo(places[peak.position].position, cellSize / 2.0, places);
        if (SpanOfRuns(line) < leastSpan) continue;
        const double position = line[line.size() / 2].position;
        const bool isNew = lines.empty() || position - lines.back() > cellSize;
        if (!isNew && peak.height <= height) continue;
        if (!isNew) lines.pop_back();
        lines.push_back(position);
        height = peak.height;
    }
    return lines;
}

}  // namespace

FacadeLines FindFacadeLines(const std::vector<FacadeEdgePoint>& edgePoints, double cellSize)
{
    std::vector<EdgePlace> alongX, alongY;
    for (const FacadeEdgePoint& p : edgePoints) {
        alongX.push_back({p.position.x, p.row});
        alongY.push_back({p.position.y, p.column});
    }
    return {FindLines(std::move(alongX), cellSize), FindLines(std::move(alongY), cellSize)};
}

}  // namespace Norvane::Ko::detail
