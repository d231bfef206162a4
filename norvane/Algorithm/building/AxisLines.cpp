/*
 * Finds lines along which walls of a plan line up, by counting filled cells in strips. The plan is
 * cut into square cells twice, once into strips of equal x and once of equal y. Strips that stand
 * out as peaks become candidates, and the points in each then settle where its line lies. The
 * lines run across the whole grown box.
 */
#include "norvane/Algorithm/building/AxisLines.h"

#include <algorithm>
#include <utility>

#include "norvane/Algorithm/building/HistogramPeaks.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

namespace {

/// The plan in square cells, seen as strips across one of its axes.
class Strips {
public:
    using Coordinate = double RyGePoint2d::*;

    /// The strips lie one after the other along `axis`; each runs along `other`.
    Strips(const std::vector<RyGePoint2d>& points, const RyGePoint2d& low, double cellSize, Coordinate axis,
           Coordinate other)
        : points_(points), low_(low.*axis), cellSize_(cellSize), axis_(axis)
    {
        std::vector<std::pair<int, int>> cells;  // the strip, and the place in it
        for (const RyGePoint2d& p : points)
            cells.emplace_back(stripOf(p), static_cast<int>((p.*other - low.*other) / cellSize));
        // A cell counts once however many points it holds, so densely scanned walls weigh no more
        // than others.
        removeRepeated(cells);

        // Sorting has put the highest strip last; there must be at least one point.
        filledCells_.resize(cells.back().first + 1);
        std::vector<int> places;
        for (const auto& [strip, place] : cells) {
            ++filledCells_[strip];
            places.push_back(place);
        }
        removeRepeated(places);
        // Counts places filled in any strip, so empty parts of the plan don't raise the threshold:
        // places 0 to 9 and 20 to 29 give 20, and a ratio of 0.5 asks for 10 cells.
        occupiedLength_ = static_cast<double>(places.size());
    }

    /// Where the walls line up, as values of the axis.
    std::vector<double> findAxisLines(double spacing, double ratio) const
    {
        constexpr float minSigma = 5.0F, peakRatio = 1.2F;
        std::vector<double> lines;
        for (const std::size_t strip :
             FindHistogramPeaks(filledCells_, occupiedLength_ * ratio, minSigma, peakRatio))
        {
            std::vector<double> values;
            for (const RyGePoint2d& p : points_) {
                if (stripOf(p) == static_cast<int>(strip)) values.push_back(p.*axis_);
            }
            // A strip is four spacings wide, too coarse for a line, so the coordinates of its
            // points decide.
            if (const auto line = DensestWindowValue(std::move(values), spacing)) lines.push_back(*line);
        }
        return lines;
    }

private:
    // The cast cuts towards zero, so `low_` must not lie above any point.
    int stripOf(const RyGePoint2d& p) const { return static_cast<int>((p.*axis_ - low_) / cellSize_); }

    template <class Value>
    static void removeRepeated(std::vector<Value>& values)
    {
        std::ranges::sort(values);
        const auto repeated = std::ranges::unique(values);
        values.erase(repeated.begin(), repeated.end());
    }

    const std::vector<RyGePoint2d>& points_;
    double low_, cellSize_;
    Coordinate axis_;
    std::vector<int> filledCells_;
    double occupiedLength_ = 0.0;
};

}  // namespace

std::vector<RyGeSegment2d> ExtractAxisLines(const std::vector<RyGePoint2d>& wallPoints, double spacing,
                                            double ratio)
{
    // The limit bounds the memory for the strips and keeps their numbers within an `int`: at a
    // spacing of 0.01, a box with a diagonal over 400,000 yields no lines.
    constexpr double cellSizeInSpacings = 4.0, mostStrips = 1e7;
    const double cellSize = cellSizeInSpacings * spacing;
    BBox box;
    for (const RyGePoint2d& p : wallPoints)
        box.enclose({p.x, p.y, 0.0});
    box.grow(cellSize);
    const auto& [low, high] = box;
    // No wall fills strips that are so narrow for their number.
    if (box.isEmpty() || box.sides().length() > mostStrips * cellSize) return {};

    const RyGePoint2d corner = {low.x, low.y};
    const Strips columns(wallPoints, corner, cellSize, &RyGePoint2d::x, &RyGePoint2d::y);
    const Strips rows(wallPoints, corner, cellSize, &RyGePoint2d::y, &RyGePoint2d::x);
    std::vector<RyGeSegment2d> lines;
    for (const double x : columns.findAxisLines(spacing, ratio))
        lines.emplace_back(RyGePoint2d{x, low.y}, RyGePoint2d{x, high.y});
    for (const double y : rows.findAxisLines(spacing, ratio))
        lines.emplace_back(RyGePoint2d{low.x, y}, RyGePoint2d{high.x, y});
    return lines;
}

}  // namespace Norvane::Ko::detail
