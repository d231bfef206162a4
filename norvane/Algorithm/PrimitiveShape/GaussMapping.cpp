/*
 * Collects votes for axis directions on a half sphere of cells and reads off the strongest.
 * `MapNormals` reduces each normal to two angles, and `AccumulateGreatCircles` turns these into
 * 180 cell numbers per normal, kept in `samples_` and summed in `votes_`. `FindPeaks` uses the
 * kept cells to take votes back. It thereby uses up `votes_`, so another search needs
 * `AccumulateGreatCircles` again.
 */
#include "norvane/Algorithm/PrimitiveShape/GaussMapping.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "norvane/core/numeric/Angles.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
constexpr double degree = pi / 180.0;

/// The cells lie in rows of one polar angle, in whole degrees from the pole to the equator. A row has fewer
/// cells the nearer it is to the pole, so that all cells are about equally large.
class CellRows {
public:
    static constexpr int count = 91;
    static constexpr int equator = count - 1;

    CellRows()
    {
        for (int row = 0; row < count; ++row) {
            // The pole would get no cell, hence at least 1. Row 10 gets 62 cells and the equator
            // 360. All rows together stay below 21,000, so a cell number fits the 16 bits in
            // `samples_`.
            const int cells = std::max(1, static_cast<int>(std::sin(row / 180.0 * pi) * 360.0));
            first_[row + 1] = first_[row] + cells;
        }
    }

    int size(int row) const { return first_[row + 1] - first_[row]; }
    std::size_t cell(int row, int position) const { return first_[row] + position; }
    std::size_t cellCount() const { return first_[count]; }
    int rowOf(std::size_t cell) const
    {
        // Finds the first row that starts after the cell and steps back one. Row 1 has cells 1 to
        // 6, so cell 3 gives row 1, and `positionOf` gives 2.
        return static_cast<int>(std::upper_bound(first_.begin(), first_.end(), static_cast<int>(cell)) -
                                first_.begin()) -
               1;
    }
    int positionOf(std::size_t cell) const { return static_cast<int>(cell) - first_[rowOf(cell)]; }

    /// The cell of a unit direction or of its opposite, whichever points up.
    std::size_t cellOf(const RyGeVector3d& direction) const
    {
        const RyGeVector3d up = direction.z < 0.0 ? -direction : direction;
        const int row = static_cast<int>(std::acos(std::min(up.z, 1.0)) / degree + 0.5);
        int position = static_cast<int>(AzimuthOfUnitVector(up) / (2.0 * pi) * size(row) + 0.5);
        // Rounding up can reach the end of the row: on the equator 359.8 degrees becomes 360,
        // which is position 0.
        if (position == size(row)) position = 0;
        // On the equator a direction and its opposite both have z = 0, so `up` doesn't merge them.
        // Folding does: 270 becomes 90, and the second half of the row stays without votes.
        if (row == equator && position >= size(row) / 2) position -= size(row) / 2;
        return cell(row, position);
    }

private:
    std::array<int, count + 1> first_{};
};

const CellRows& Rows()
{
    static const CellRows rows;
    return rows;
}

/// Cosines and sines of whole degrees, half a turn of them.
const std::array<RyGeVector2d, 180>& UnitCircle()
{
    static const auto circle = [] {
        std::array<RyGeVector2d, 180> values;
        for (int i = 0; i < 180; ++i)
            values[i] = {std::cos(i * 2.0 * pi / 360.0), std::sin(i * 2.0 * pi / 360.0)};
        return values;
    }();
    return circle;
}

}  // namespace

ErrorCode GaussMapping::MapNormals(std::span<const RyGeVector3d> normals, Progress& progress)
{
    ProgressTicker ticker(progress, normals.size());
    normals_.clear();
    normals_.reserve(normals.size());
    for (const RyGeVector3d& given : normals) {
        RyGeVector3d normal = given.normalized();
        // Written as a negated "less than" because comparisons with NaN are false; a plain
        // "greater" would let such normals through.
        if (!(std::abs(normal.lengthSquared() - 1.0) < 1e-6)) normal = {0.0, 1.0, 0.0};
        if (normal.z < 0.0) normal = -normal;
        normals_.push_back({AzimuthOfUnitVector(normal), std::acos(std::min(normal.z, 1.0))});
        if (ticker.tick(normals_.size())) return ErrorCode::Cancelled;
    }
    return ErrorCode::Success;
}

ErrorCode GaussMapping::AccumulateGreatCircles(Progress& progress)
{
    ProgressTicker ticker(progress, normals_.size());
    votes_.assign(Rows().cellCount(), 0);
    samples_.resize(normals_.size() * samplesPerNormal);
    for (std::size_t i = 0; i < normals_.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        VoteGreatCircle(i);
    }
    return ErrorCode::Success;
}

void GaussMapping::VoteGreatCircle(std::size_t normal)
{
    double m[9];
    MatrixFromTwoAngles(normals_[normal].azimuth, normals_[normal].polarAngle, m);
    // `u` and `v` must be unit vectors perpendicular to the normal and to each other. The sums
    // below then run along half its great circle in steps of one degree.
    const RyGeVector3d u = {m[0], m[1], m[2]}, v = {m[3], m[4], m[5]};
    std::uint16_t* sample = &samples_[normal * samplesPerNormal];
    for (const RyGeVector2d& turn : UnitCircle()) {
        const std::size_t cell = Rows().cellOf(turn.x * u + turn.y * v);
        votes_[cell] += votesPerSample;
        *sample++ = static_cast<std::uint16_t>(cell);
    }
}

std::optional<GaussMapping::Peak> GaussMapping::FindPeak() const
{
    if (votes_.empty()) return std::nullopt;
    // Of equally strong cells the first one wins, the one nearest to the pole.
    const auto strongest = std::max_element(votes_.begin(), votes_.end());
    const std::size_t cell = strongest - votes_.begin();
    const int row = Rows().rowOf(cell);
    // Answers the direction that the cell stands for, not a mean of the votes: position 31 of the
    // 62 in row 10 is 180 degrees.
    return Peak{2.0 * pi / Rows().size(row) * Rows().positionOf(cell), row * degree, cell, *strongest};
}

ErrorCode GaussMapping::FindPeaks(std::size_t wanted, std::vector<Peak>& peaks, Progress& progress)
{
    ProgressTicker ticker(progress, wanted);
    peaks.clear();
    // Remembers across peaks whose votes are gone, so that none are subtracted twice.
    std::vector<bool> withdrawn(normals_.size());
    while (peaks.size() < wanted) {
        if (ticker.tick(peaks.size())) return ErrorCode::Cancelled;
        const std::optional<Peak> peak = FindPeak();
        if (!peak || peak->votes <= 0) return ErrorCode::Failed;
        peaks.push_back(*peak);
        withdraw(peak->cell, withdrawn);
        // Normals that pass just beside the peak keep their votes, and the neighbouring cells
        // would come out as the next peak.
        clearAround(peak->cell);
    }
    return ErrorCode::Success;
}

bool GaussMapping::PassesThrough(std::size_t normal, std::size_t cell) const
{
    // Needs `samples_`, so `AccumulateGreatCircles` must have run. Only sampled cells count: one
    // that the circle grazes between two samples is not found.
    const auto samples = samplesOf(normal);
    return std::find(samples.begin(), samples.end(), static_cast<std::uint16_t>(cell)) != samples.end();
}

void GaussMapping::withdraw(std::size_t cell, std::vector<bool>& withdrawn)
{
    for (std::size_t i = 0; i < normals_.size(); ++i) {
        if (withdrawn[i] || !PassesThrough(i, cell)) continue;
        // A cell listed twice got its votes twice and loses them twice. Cells emptied for an
        // earlier peak can fall below zero here, which `FindPeaks` doesn't take for a peak.
        for (const std::uint16_t voted : samplesOf(i))
            votes_[voted] -= votesPerSample;
        withdrawn[i] = true;
    }
}

/// Empties 11 x 11 cells. Beyond the pole and below the equator they continue on the opposite side.
void GaussMapping::clearAround(std::size_t cell)
{
    constexpr int reach = 5;
    constexpr int equator = CellRows::equator;
    const int centreRow = Rows().rowOf(cell), centrePosition = Rows().positionOf(cell);
    for (int wantedRow = centreRow - reach; wantedRow <= centreRow + reach; ++wantedRow) {
        const bool crossed = wantedRow < 0 || wantedRow > equator;
        // Mirrors rows outside the half sphere back into it: -2 becomes 2, and 92 becomes 88.
        const int row = wantedRow > equator ? 2 * equator - wantedRow : std::abs(wantedRow);
        const int size = Rows().size(row), half = size / 2;
        for (int offset = -reach; offset <= reach; ++offset) {
            // In C++ the remainder of a negative number isn't positive, so the size is added: -3
            // in a row of 360 becomes 357. Rows shorter than 11 cells are just emptied more than
            // once.
            int position = ((centrePosition + offset) % size + size) % size;
            if (crossed) position = (position + half) % size;
            // Votes on the equator lie in the first half of the row only, as `cellOf` folds them,
            // so the positions to empty are folded likewise.
            if (!crossed && row == equator && position >= half) position -= half;
            votes_[Rows().cell(row, position)] = 0;
        }
    }
}
