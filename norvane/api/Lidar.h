#pragma once

#include <cstdint>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"

// Scans of the landscape, from the air or from a vehicle. Their heights run along z, and all lengths are in
// metres.

namespace Norvane::Ko {

/// What ground filtering writes into `PCPoint::classCode`.
inline constexpr std::uint8_t groundClass = 2;
inline constexpr std::uint8_t nonGroundClass = 8;

enum class GroundFilterMethod {
    /// Judges each point by its nearest neighbours. For level ground: what lies more than 5 m above the mean
    /// height of the ground counts as an object, what lies lower than half a metre above it as ground.
    Morphological = 0,
};

struct GroundFilterOption {
    GroundFilterMethod method = GroundFilterMethod::Morphological;
};
NORVANE_API GroundFilterOption defaultGroundFilterOption();

struct GroundFilteringResult {
    /// The class of each point, appended to what is there.
    std::vector<std::uint8_t> pointClasses;
};

/// Tells the ground from what stands on it. The classes also stay in the records of the data, for later
/// operations. `InvalidInput` for an empty handle. `Failed` for fewer than 2 points, for data that is not in
/// memory and for points that are no numbers. The result holds the classes of the records in any other case,
/// also after a failure.
NORVANE_API ErrorCode GroundFilteringEx(PCDataHandle& handle, GroundFilteringResult& result,
                                        const GroundFilterOption& option, IProgressCallback* callback);

}  // namespace Norvane::Ko
