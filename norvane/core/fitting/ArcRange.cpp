#include "norvane/core/fitting/ArcRange.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/numeric/Angles.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/numeric/Quantile.h"

namespace Norvane::Ko::detail {

namespace {

constexpr double twoPi = 2.0 * std::numbers::pi;
/// How far from the circle a point may lie, as a share of the radius.
constexpr double bandWidth = 0.1;

constexpr int binCount = 360;
using Histogram = std::array<double, binCount>;

/// Closes the gaps between the lines of points along the axis that a scanner on a tripod leaves on an upright
/// column, and between single points where they are few. Such gaps are about equally wide all over the
/// covered stretch.
void FillBetweenLines(Histogram& counts)
{
    // Two gaps and the three lines around them are the fewest that show a quarter of a circle.
    constexpr int widestGap = 45;
    // Stray points leave gaps, too, but stand alone where others stand in rows.
    constexpr double leastShare = 0.25;
    // Among points at random hardly any gap is wider. Where each bin is filled, smoothing alone closes as
    // much.
    constexpr int mostTypicalGaps = 5;

    const auto filled = static_cast<double>(binCount - std::ranges::count(counts, 0.0));
    const double fewest = leastShare * std::accumulate(counts.begin(), counts.end(), 0.0) / filled;
    std::vector<int> lines;
    for (int b = 0; b < binCount; ++b) {
        if (counts[b] > 0.0 && counts[b] >= fewest) lines.push_back(b);
    }
    if (lines.empty()) return;
    lines.push_back(lines.front() + binCount);

    // Half of the covered stretch lies in gaps up to the typical one.
    std::vector<int> gaps;
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        const int gap = lines[i + 1] - lines[i];
        if (gap <= widestGap) gaps.insert(gaps.end(), gap, gap);
    }
    if (gaps.empty()) return;
    const int widest = std::min(mostTypicalGaps * MedianOf(std::move(gaps)), widestGap);
    for (std::size_t i = 0; i + 1 < lines.size(); ++i) {
        if (lines[i + 1] - lines[i] > widest) continue;
        for (int b = lines[i] + 1; b < lines[i + 1]; ++b)
            counts[b % binCount] += 1.0;
    }
}

/// Each bin becomes the mean of itself and its two neighbours on either side.
Histogram Smooth(const Histogram& counts)
{
    Histogram smoothed;
    for (int b = 0; b < binCount; ++b) {
        double sum = 0.0;
        for (int k = b - 2; k <= b + 2; ++k)
            sum += counts[(k + binCount) % binCount];
        smoothed[b] = sum / 5.0;
    }
    return smoothed;
}

}  // namespace

std::optional<ArcRange> EstimateArcAngleRange(std::span<const RyGePoint2d> points, const RyGePoint2d& centre,
                                              double radius, bool filter)
{
    std::vector<double> angles;
    angles.reserve(points.size());
    for (const RyGePoint2d& p : points) {
        const double d = p.distanceTo(centre);
        if (!(d > 0.0) || (filter && std::abs(d - radius) > bandWidth * radius)) continue;
        angles.push_back(AngleFromCosSin((p.x - centre.x) / d, (p.y - centre.y) / d));
    }
    std::sort(angles.begin(), angles.end());
    if (angles.size() < 2 || angles.front() == angles.back()) return std::nullopt;

    // The gap from the last angle across 0 to the first one yields to any other that is as wide.
    ArcRange range = {angles.front(), angles.back()};
    double widest = 0.0;
    for (std::size_t i = 0; i + 1 < angles.size(); ++i) {
        const double gap = angles[i + 1] - angles[i];
        if (gap <= widest) continue;
        widest = gap;
        range = {angles[i + 1], angles[i]};
    }
    if (angles.front() + twoPi - angles.back() > widest) range = {angles.front(), angles.back()};
    return range;
}

std::optional<ArcRange> EstimateCircleArcRange(std::span<const RyGePoint2d> points, const RyGePoint2d& centre,
                                               double radius)
{
    constexpr double degree = std::numbers::pi / 180.0;
    Histogram counts{};
    for (const RyGePoint2d& p : points) {
        const double d = p.distanceTo(centre);
        if (!(d > 0.0 && std::abs(d - radius) <= bandWidth * radius)) continue;
        const double angle = AngleFromCosSin((p.x - centre.x) / d, (p.y - centre.y) / d);
        counts[static_cast<int>(angle / degree) % binCount] += 1.0;
    }
    FillBetweenLines(counts);
    const Histogram smoothed = Smooth(counts);

    // Twice around, so that a run through 0 stays in one piece.
    int best = -1, bestLength = -1;
    for (int first = 0; first < 2 * binCount; ++first) {
        if (smoothed[first % binCount] <= 0.0) continue;
        int last = first;
        while (last + 1 < 2 * binCount && smoothed[(last + 1) % binCount] > 0.0)
            ++last;
        if (last - first > bestLength) {
            best = first;
            bestLength = last - first;
        }
        first = last;
    }
    if (best < 0) return std::nullopt;
    return ArcRange{best % binCount * degree, (best + bestLength) % binCount * degree};
}

std::optional<ArcRange> EstimateCylinderArcRange(std::span<const RyGePoint3d> points,
                                                 const DirectionAngles& axis)
{
    if (points.empty()) return std::nullopt;
    const PlaneFrame across(points[0], axis);
    std::vector<RyGePoint2d> section;
    section.reserve(points.size());
    for (const RyGePoint3d& p : points)
        section.push_back(across.project(p));
    RyGePoint2d centre;
    double radius = 0.0;
    if (!FitCircle2d(section, centre, radius)) return std::nullopt;
    return EstimateCircleArcRange(section, centre, radius);
}

std::optional<ContiguousRange> LongestContiguousRange(std::vector<double>& values, double widestGap)
{
    std::sort(values.begin(), values.end());
    if (values.size() < 2) return std::nullopt;
    ContiguousRange longest = {values.front(), 0.0};
    double first = values.front();
    for (std::size_t i = 1; i < values.size(); ++i) {
        if (values[i] - values[i - 1] > widestGap) first = values[i];
        if (values[i] - first > longest.extent) longest = {first, values[i] - first};
    }
    return longest;
}

}  // namespace Norvane::Ko::detail
