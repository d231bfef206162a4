#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

// Scanners on vehicles, and others that turn about one axis, set points much closer along a line than their
// lines are apart. The nearest neighbours of a point then all lie in its own line. They tell no plane, and no
// way leads through them to the next line.

namespace Norvane::Ko::detail {

/// How many nearest neighbours tell whether a point lies in a line: fewer often do so by chance.
inline constexpr std::size_t neighboursInLine = 10;

/// The line in which a point lies with all its nearest neighbours.
struct ScanLine {
    RyGePoint3d point;
    /// A unit vector.
    RyGeVector3d direction;
    /// Distance of the farthest of the neighbours.
    double reach = 0.0;
    /// Noisy lines are so broad that in an even scan some points seem to lie in one. They are lines only
    /// among narrow ones.
    bool isNarrow = false;
};

/// Nothing when the first `neighboursInLine` neighbours of `p` spread over a surface, or are fewer.
std::optional<ScanLine> LineThrough(const RyGePoint3d& p, std::span<const RyGePoint3d> neighbours);

/// Whether a scanner has set `count` points of one part of a scan in lines, when `inLine` of them lie in
/// narrow ones.
bool IsTakenInLines(std::size_t inLine, std::size_t count);

/// Finds the points on the lines next to that of a point.
class NextLines {
public:
    /// A search ends with so many points: they are part of something much denser than the line.
    static constexpr std::size_t mostPoints = 1000;

    struct PointBeside {
        RyGePoint3d position;
        std::size_t index;
        double squaredDistance;
    };

    /// `visitWithin`(radius, visit) calls `visit`(index, position) for all points within `radius` of the
    /// point of `line`. The answer holds up to 5 points from either side, in turn and the nearest first. It
    /// is empty where a line stands alone, as a wire does, and valid until the next call.
    template <class VisitWithin>
    const std::vector<PointBeside>& find(const ScanLine& line, const VisitWithin& visitWithin)
    {
        if ((line.point - last_.point).lengthSquared() < last_.reach * last_.reach) return chosen_;
        last_ = line;
        // Five points lie on either side within the reach of a line, so that the next ones may be 100 times
        // as far away as its own points. Right below a fast vehicle they are.
        const double widest = 20.0 * line.reach;
        double radius = std::clamp(lastRadius_, widening * line.reach, widest);
        for (std::size_t visited = 0;;) {
            beside_.clear();
            visitWithin(radius, [&](std::size_t index, const RyGePoint3d& position) {
                const RyGeVector3d offset = position - line.point;
                const double squared = offset.lengthSquared(), along = offset.dotProduct(line.direction);
                const bool isBeside = squared > line.reach * line.reach && squared > 2.0 * along * along;
                if (isBeside) beside_.push_back({position, index, squared});
                ++visited;
            });
            const double enough = std::min(choose(line, radius), widest);
            if (visited >= mostPoints) lastRadius_ = 0.0;
            if (enough <= radius || visited >= mostPoints) break;
            radius = enough;
        }
        return chosen_;
    }

private:
    static constexpr double widening = 1.5;

    double choose(const ScanLine& line, double radius);
    void chooseFrom(const ScanLine& line, const RyGeVector3d& side, const RyGeVector3d& otherSide,
                    double squaredRadius);

    ScanLine last_;
    std::vector<PointBeside> beside_, chosen_;
    /// Which was enough for the last point with lines on both sides: the next one is mostly nearby.
    double lastRadius_ = 0.0;
};

/// Numbers of points, two from the nearest line on either side where there are both. The last one stands for
/// those that are missing.
using NeighboursOnNextLines = std::array<std::uint32_t, 4>;
inline constexpr std::uint32_t noNeighbour = ~std::uint32_t{0};
inline constexpr NeighboursOnNextLines noNeighbours = {noNeighbour, noNeighbour, noNeighbour, noNeighbour};

NeighboursOnNextLines NearestOf(const std::vector<NextLines::PointBeside>& onNextLines);

/// Puts those that are missing in place of the farthest neighbours. Lists of fewer than `neighboursInLine`
/// stay as they are.
void AddNextLines(const NeighboursOnNextLines& onNextLines, std::vector<std::size_t>& neighbours);

}  // namespace Norvane::Ko::detail
