/*
 * Picks neighbours of one point by measuring its distance to the other points of a small set.
 * NearestTo() ranks by distance alone; NearestAcrossLines() starts from its answer and, when those
 * neighbours lie in one line, widens it with points beside that line. Results are places in
 * `points`, not copies of the points.
 */
#include "norvane/Algorithm/plane/CellSamples.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "norvane/core/neighbours/ScanLines.h"

namespace Norvane::Ko::detail {

std::vector<std::size_t> NearestTo(std::size_t start, const std::vector<RyGePoint3d>& points,
                                   std::size_t count)
{
    std::vector<std::pair<double, std::size_t>> distances;
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (i != start) distances.emplace_back((points[i] - points[start]).lengthSquared(), i);
    }
    // With fewer other points than asked for, the answer is shorter.
    count = std::min(count, distances.size());
    // Pairs compare by distance and then by index, so of two equally distant points the one with
    // the lower index comes first.
    std::partial_sort(distances.begin(), distances.begin() + static_cast<std::ptrdiff_t>(count),
                      distances.end());
    std::vector<std::size_t> nearest(count);
    std::transform(distances.begin(), distances.begin() + static_cast<std::ptrdiff_t>(count), nearest.begin(),
                   [](const auto& neighbour) { return neighbour.second; });
    return nearest;
}

std::vector<std::size_t> NearestAcrossLines(std::size_t start, const std::vector<RyGePoint3d>& points)
{
    std::vector<std::size_t> nearest = NearestTo(start, points, neighboursInLine);
    std::vector<RyGePoint3d> neighbours;
    for (const std::size_t i : nearest)
        neighbours.push_back(points[i]);
    const std::optional<ScanLine> line = LineThrough(points[start], neighbours);
    if (!line) return nearest;

    NextLines nextLines;
    // The search asks for points by radius; a plain scan answers it, measured from line->point.
    const std::vector<NextLines::PointBeside>& beside =
        nextLines.find(*line, [&](double radius, const auto& visit) {
            for (std::size_t i = 0; i < points.size(); ++i) {
                if ((points[i] - line->point).lengthSquared() <= radius * radius) visit(i, points[i]);
            }
        });
    if (beside.empty()) return {};
    for (const NextLines::PointBeside& point : beside)
        nearest.push_back(point.index);
    return nearest;
}

}  // namespace Norvane::Ko::detail
