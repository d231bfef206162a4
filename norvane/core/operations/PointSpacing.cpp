/*
 * Estimates how far apart points lie, from up to 1000 sampled places. The constructors differ in
 * how they reach points and neighbours; `takeSamples` then looks around each drawn point, decides
 * whether the scan consists of lines, and keeps the sorted spacings with their mean. `around` and
 * `across` read only that state, but `at` searches anew, so the data or index must outlive the
 * object.
 */
#include "norvane/core/operations/PointSpacing.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <utility>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/neighbours/PointTree.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/numeric/MeanWithoutStrays.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/outofcore/PCDataStream.h"

namespace Norvane::Ko::detail {

namespace {

/// In mean spacings: in an even scan, points lie up to so far apart. One in a corner has its neighbours in a
/// quarter of the directions, and so twice as far away.
constexpr double evenlySpread = 2.2;

}  // namespace

PointSpacing::PointSpacing(PCDataBase& data, SpacingBy neighbours,
                           const std::function<bool(const RyGePoint3d&)>& isWanted)
    : neighbours_(static_cast<std::size_t>(neighbours))
{
    if (auto* inMemory = dynamic_cast<PCDataDefault*>(&data)) {
        findNearest_ = [=](const auto& q, auto count, auto& found) {
            inMemory->findNearest(q, count, found);
        };
    } else if (auto* onDisk = dynamic_cast<PCDataStream*>(&data)) {
        findNearest_ = [=](const auto& q, auto count, auto& found) { onDisk->findNearest(q, count, found); };
    } else {
        // Without a search there are no samples: the mean stays 0, and `at` returns it without
        // calling the empty `findNearest_`.
        return;
    }
    const auto pointAt = [&](std::size_t i) { return ToRyGePoint3d(data.pointAt(i)); };
    takeSamples(data.size(), pointAt, isWanted);
}

PointSpacing::PointSpacing(const KNNProducer& index, SpacingBy neighbours)
    : neighbours_(static_cast<std::size_t>(neighbours))
{
    const PointTree& tree = index.tree();
    findNearest_ = [&tree](const auto& q, auto count, auto& found) {
        std::vector<Neighbour> nearest;
        tree.findNearest(q, count, nearest);
        found.clear();
        for (const Neighbour& neighbour : nearest)
            found.push_back(tree.point(neighbour.index));
    };
    takeSamples(tree.size(), [&](std::size_t i) { return tree.point(i); });
}

void PointSpacing::takeSamples(std::size_t pointCount, const std::function<RyGePoint3d(std::size_t)>& pointAt,
                               const std::function<bool(const RyGePoint3d&)>& isWanted)
{
    constexpr std::size_t sampleCount = 1000;
    if (pointCount < 2) return;
    // Small clouds have most of their points drawn more than once.
    std::map<std::size_t, std::size_t> timesDrawn;
    // In a cloud of 10 points, the draws 3, 13 and 23 all fall on point 3, which is looked at once
    // and counts three times.
    for (const std::uint32_t draw : FirstDraws<sampleCount>())
        ++timesDrawn[draw % pointCount];
    std::vector<std::pair<Surroundings, std::size_t>> samples;
    std::size_t count = 0, inLine = 0;
    for (const auto& [i, times] : timesDrawn) {
        const RyGePoint3d p = pointAt(i);
        if (isWanted && !isWanted(p)) continue;
        const Surroundings sample = lookAround(p);
        if (!(sample.spacing > 0.0)) continue;  // rays that hit nothing lie in one place
        count += times;
        if (sample.line && sample.line->isNarrow) inLine += times;
        samples.emplace_back(sample, times);
    }
    // Has to be set before the loop below, since `spacingIn` reads it. That is why the samples are
    // kept and gone through twice.
    isInLines_ = IsTakenInLines(inLine, count);
    for (const auto& [sample, times] : samples)
        spacings_.insert(spacings_.end(), times, spacingIn(sample));
    mean_ = MeanWithoutStrays(spacings_);
    std::ranges::sort(spacings_);
    // Needs the mean and the sorted list, and tests for empty first because `shareOf` needs at
    // least one spacing. With a mean of 0.01, the scan is even if the spacing at `nearlyAll` is
    // below 0.022.
    isEven_ = spacings_.empty() || shareOf(nearlyAll) < evenlySpread * mean_;
}

double PointSpacing::around(double share) const
{
    return isEven_ ? mean_ : shareOf(share);
}

// Weights each spacing by its square, as a measure of the surface a point covers. For spacings 1,
// 1, 1 and 5 the whole is 28; half of it, 14, is reached only at 5, while `shareOf(0.5)` gives 1.
// `share` must not exceed 1, or no spacing is found.
double PointSpacing::across(double share) const
{
    if (isEven_) return mean_;
    double whole = 0.0, covered = 0.0;
    for (const double spacing : spacings_)
        whole += spacing * spacing;
    return *std::ranges::find_if(spacings_, [&](double spacing) {
        covered += spacing * spacing;
        return covered >= share * whole;
    });
}

double PointSpacing::at(const RyGePoint3d& p) const
{
    std::vector<RyGePoint3d> nearest;
    if (!spacings_.empty()) findNearest_(p, 1, nearest);
    if (nearest.empty()) return mean_;  // also where `p` is no number
    // Looks from the data point, not from `p`, whose own distance to the surface would add to the
    // spacing.
    const double spacing = spacingIn(lookAround(nearest.front()));
    // In an even scan with a mean of 0.01, a spacing of 0.015 becomes 0.01, but 0.03 stays.
    return (isEven_ && spacing < evenlySpread * mean_) || !(spacing > 0.0) ? mean_ : spacing;
}

double PointSpacing::shareOf(double share) const
{
    // Of 4 samples, a share of 0.5 picks place 2, the third smallest; a share of 1 gives place 4,
    // which is cut to 3.
    const auto place = static_cast<std::size_t>(share * static_cast<double>(spacings_.size()));
    return spacings_[std::min(place, spacings_.size() - 1)];
}

PointSpacing::Surroundings PointSpacing::lookAround(const RyGePoint3d& p) const
{
    std::vector<RyGePoint3d> nearest;
    // One search serves both the mean distance and the line test, so it asks for the larger
    // number.
    findNearest_(p, std::max(neighbours_, 1 + neighboursInLine), nearest);
    if (nearest.empty()) return {0.0, {}};  // data with points that are no numbers has no index
    double sum = 0.0;
    for (std::size_t i = 0; i < std::min(neighbours_, nearest.size()); ++i)
        sum += p.distanceTo(nearest[i]);
    return {sum / static_cast<double>(neighbours_), LineThrough(p, std::span(nearest).subspan(1))};
}

/// The distance of the next lines, where there are any.
double PointSpacing::spacingIn(const Surroundings& surroundings) const
{
    if (!isInLines_ || !surroundings.line) return surroundings.spacing;
    const ScanLine& line = *surroundings.line;
    std::vector<RyGePoint3d> nearest;
    std::size_t count = 4 * neighboursInLine;
    const auto visitWithin = [&](double radius, const auto& visit) {
        // `count` doubles before the first search too. `nearest` is kept between calls, so another
        // search runs only when the radius reaches past the farthest point found and there may be
        // more, up to `mostPoints`.
        while (nearest.empty() || (nearest.size() == count && count < NextLines::mostPoints &&
                                   line.point.distanceTo(nearest.back()) < radius))
        {
            count = std::min(2 * count, NextLines::mostPoints);
            findNearest_(line.point, count, nearest);
        }
        for (std::size_t i = 0; i < nearest.size() && line.point.distanceTo(nearest[i]) <= radius; ++i)
            visit(i, nearest[i]);
    };
    NextLines nextLines;
    const std::vector<NextLines::PointBeside>& found = nextLines.find(line, visitWithin);
    // The first two lie on either side.
    double sum = 0.0;
    const std::size_t sides = std::min<std::size_t>(found.size(), 2);
    for (std::size_t i = 0; i < sides; ++i)
        sum += std::sqrt(found[i].squaredDistance);
    // Lines at 0.3 and 0.5 give 0.4. With a line on one side only, its distance counts alone; with
    // none, the sum is 0 and the point's own spacing remains.
    return std::max(surroundings.spacing, sum / std::max<double>(sides, 1.0));
}

}  // namespace Norvane::Ko::detail
