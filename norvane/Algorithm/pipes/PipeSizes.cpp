/*
 * Finds nominal pipe diameters and elbow lengths in a table, in metres, and evens out lists of
 * measured diameters. Both lookups search the table for the first size that isn't too small and
 * treat diameters beyond its end separately. The list correction gathers diameters that are alike,
 * takes the mean of each group and, on request, replaces it by the nearest nominal size.
 */
#include "norvane/Algorithm/pipes/PipeSizes.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <numbers>

namespace Norvane::Ko::detail {

namespace {

/// A nominal pipe diameter, and how far from the corner its elbows end.
struct PipeSize {
    double diameter, elbow90, elbow45;
};

constexpr PipeSize Inches(double diameter, double elbow90, double elbow45)
{
    constexpr double metresPerInch = 0.0254;
    return {diameter * metresPerInch, elbow90 * metresPerInch, elbow45 * metresPerInch};
}

// Must stay sorted by diameter, because `SizeFrom` does a binary search on it.
constexpr PipeSize nominalSizes[] = {
    Inches(0.5, 1.94, 1.06),  Inches(0.75, 1.59, 0.94),  Inches(1.0, 2.00, 1.12),  Inches(1.25, 2.44, 1.34),
    Inches(1.5, 2.94, 1.62),  Inches(2.0, 3.72, 1.97),   Inches(2.5, 4.62, 2.44),  Inches(3.0, 5.41, 2.76),
    Inches(3.5, 6.25, 3.17),  Inches(4.0, 6.97, 3.45),   Inches(5.0, 8.59, 4.20),  Inches(6.0, 10.17, 4.91),
    Inches(8.0, 13.38, 6.34), Inches(10.0, 16.56, 7.78), Inches(12.0, 19.69, 9.14)};

/// The smallest size not below `diameter`, or the end of the table.
const PipeSize* SizeFrom(double diameter)
{
    return std::ranges::lower_bound(nominalSizes, diameter, {}, &PipeSize::diameter);
}

/// Vanishing diameters don't count, unless there are no others.
double MeanDiameter(const std::vector<double>& diameters, const std::vector<std::size_t>& group)
{
    constexpr double vanishing = 1e-6;
    double sum = 0.0, count = 0.0;
    for (const std::size_t k : group) {
        if (std::abs(diameters[k]) <= vanishing) continue;
        sum += diameters[k];
        count += 1.0;
    }
    // The group must not be empty; `CorrectPipeDiameters` starts each one with a member.
    return count > 0.0 ? sum / count : diameters[group.front()];
}

}  // namespace

double NearestPipeDiameter(double diameter)
{
    const PipeSize* above = SizeFrom(diameter);
    if (above == std::end(nominalSizes)) return diameter;
    // There is no smaller neighbour to compare with here, so whatever is at or below the smallest
    // size, 0 included, becomes 0.0127.
    if (above == std::begin(nominalSizes)) return above->diameter;
    const double below = std::prev(above)->diameter;
    // For 0.055 the neighbours are 0.0508 and 0.0635; the lower one is 0.0042 away, the upper one
    // 0.0085, so the result is 0.0508. A tie goes to the larger size.
    return diameter - below < above->diameter - diameter ? below : above->diameter;
}

double StandardElbowTangent(double diameter, double turn)
{
    // The limits lie halfway between the turns of 0, 45 and 90 degrees. A cosine of 0.5, or 60
    // degrees, is above 0.383 and below 0.924 and so takes the 45 degree elbow. Only the size of
    // the cosine counts, so it doesn't matter which way either axis points.
    const double cosOf67Degrees = std::cos(3.0 * std::numbers::pi / 8.0);
    const double cosOf22Degrees = std::cos(std::numbers::pi / 8.0);
    if (std::abs(turn) >= cosOf22Degrees) return 0.0;
    const auto elbow = std::abs(turn) <= cosOf67Degrees ? &PipeSize::elbow90 : &PipeSize::elbow45;
    const PipeSize* size = SizeFrom(diameter);
    if (size != std::end(nominalSizes)) return size->*elbow;
    // Larger elbows look the same.
    const PipeSize& largest = std::end(nominalSizes)[-1];
    // A diameter of 0.6096 is twice the largest in the table, so its 90 degree elbow ends 2 *
    // 19.69 inches, about 1.0 metre, from the corner.
    return largest.*elbow * (diameter / largest.diameter);
}

bool CorrectPipeDiameters(std::vector<double>& diameters, bool snap)
{
    const auto isDiameter = [](double diameter) { return std::isfinite(diameter) && diameter >= 0.0; };
    if (diameters.empty() || !std::ranges::all_of(diameters, isDiameter)) return false;

    constexpr double largestDifference = 0.05;
    const auto areAlike = [](double diameter, double member) {
        // Negated so that two zeros are alike: 0 / 0 is not a number, and comparing that gives
        // false. A zero and any other diameter are never alike, whichever is the member.
        return !(std::abs(diameter - member) / member > largestDifference);
    };
    std::vector<bool> isGrouped(diameters.size());
    std::vector<std::size_t> group;
    for (std::size_t first = 0; first < diameters.size(); ++first) {
        if (isGrouped[first]) continue;
        // What is like the smallest and the largest member is like all.
        double low = diameters[first], high = low;
        // `first` needs no mark in `isGrouped`, as later passes only look at higher indices.
        group = {first};
        for (std::size_t k = first + 1; k < diameters.size(); ++k) {
            // Checking both extremes keeps a group from creeping upwards: after 1.00 and 1.04, a
            // diameter of 1.06 is like 1.04 but 6 % off 1.00, so it is left for a later group.
            if (isGrouped[k] || !areAlike(diameters[k], low) || !areAlike(diameters[k], high)) continue;
            isGrouped[k] = true;
            group.push_back(k);
            low = std::min(low, diameters[k]);
            high = std::max(high, diameters[k]);
        }
        const double mean = MeanDiameter(diameters, group);
        for (const std::size_t k : group)
            diameters[k] = snap ? NearestPipeDiameter(mean) : mean;
    }
    return true;
}

}  // namespace Norvane::Ko::detail
