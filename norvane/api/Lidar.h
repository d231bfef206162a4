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
    /// height of the ground counts as an object, what lies lower than half a metre above it as ground. Takes
    /// no other option.
    Morphological = 0,
    /// Finds the surface of the ground from its lowest points, first in outline, then in detail. For slopes
    /// of up to about 20 %; above higher steps than half a metre a part of the ground counts as an object.
    LinearPrediction = 1,
};

struct GroundFilterOption {
    GroundFilterMethod method = GroundFilterMethod::LinearPrediction;
    /// False takes every point for ground, and only the terrain points are of use.
    bool hierarchicalFiltering = true;
    /// Side of the squares that are looked at one by one; more than the largest building.
    double tileSize = 100.0;
    /// Has no effect.
    bool spareFlag1 = false;
    /// Side of the cells in which a tile's surface is found. At most a third of the tile's side.
    double cellSize = 5.0;
    /// Leaves out points that lie 10 m above or 20 m below their surroundings.
    bool removeOutliers = true;
    /// Evens out the terrain points, and takes points for ground that lie no higher than the ground around
    /// them. Steep ground needs it.
    bool refineGround = true;
    /// Has no effect.
    bool spareFlag2 = false;
    /// False takes the ground of a tile for a plane.
    bool predictResiduals = true;
    /// Also keeps the terrain points of cells where only objects were seen.
    bool keepAllTerrainNodes = true;
    bool collectTerrain = true;
};
NORVANE_API GroundFilterOption defaultGroundFilterOption();

struct GroundFilteringResult {
    /// The class of each point.
    std::vector<std::uint8_t> pointClasses;
    /// Points of the ground, about one a cell. Only linear prediction finds them.
    std::vector<Point3d> terrainPoints;
};

/// Tells the ground from what stands on it, and appends to the result. The classes also stay in the records
/// of the data, for later operations; linear prediction writes there how high each point lies above the
/// ground, too. Points that are no numbers keep their class.
///
/// `InvalidInput` for an empty handle and for sizes that are not positive. By linear prediction `Failed` when
/// there are fewer than 3 terrain points and `collectTerrain` is set, or no three cells along a tile; the
/// result then stays as it was. The other method fails for fewer than 2 points, for data that is not in
/// memory and for any point that is no number; the result then tells the classes of the records.
NORVANE_API ErrorCode GroundFilteringEx(PCDataHandle& handle, GroundFilteringResult& result,
                                        const GroundFilterOption& option, IProgressCallback* callback);

}  // namespace Norvane::Ko
