#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Finds the axes of cylinders from the normals of their points alone. An axis is perpendicular to all
/// normals of its cylinder: each normal votes for every direction perpendicular to it, in cells of about one
/// degree over the upper half of the unit sphere, and the axes are where the votes gather.
///
/// Call `MapNormals`, then `AccumulateGreatCircles`, then look for one peak or for several.
class GaussMapping {
public:
    struct Peak {
        double azimuth, polarAngle;
        /// Position of the peak's cell, for `PassesThrough`.
        std::size_t cell;
        int votes;
    };

    /// Zero normals and those that are no numbers count as +Y. Answers `Cancelled` or `Success`, as the next
    /// two do.
    Norvane::Ko::ErrorCode MapNormals(std::span<const RyGeVector3d> normals, Norvane::Ko::Progress& progress);
    Norvane::Ko::ErrorCode AccumulateGreatCircles(Norvane::Ko::Progress& progress);

    /// The cell with the most votes; none before the votes are in.
    std::optional<Peak> FindPeak() const;

    /// The strongest `wanted` peaks, each after the votes of all normals that support the ones before it are
    /// taken back. `Failed` when there are fewer; `peaks` holds what was found.
    Norvane::Ko::ErrorCode FindPeaks(std::size_t wanted, std::vector<Peak>& peaks,
                                     Norvane::Ko::Progress& progress);

    /// Whether a normal is perpendicular to the directions of a cell.
    bool PassesThrough(std::size_t normal, std::size_t cell) const;

private:
    struct Angles {
        double azimuth, polarAngle;
    };
    /// Opposite directions are one axis: each sample of half a great circle votes twice.
    static constexpr int samplesPerNormal = 180;
    static constexpr int votesPerSample = 2;

    void VoteGreatCircle(std::size_t normal);
    void withdraw(std::size_t cell, std::vector<bool>& withdrawn);
    void clearAround(std::size_t cell);
    std::span<const std::uint16_t> samplesOf(std::size_t normal) const
    {
        return {&samples_[normal * samplesPerNormal], samplesPerNormal};
    }

    std::vector<Angles> normals_;
    std::vector<int> votes_;
    /// For each normal the cells that it voted for.
    std::vector<std::uint16_t> samples_;
};
