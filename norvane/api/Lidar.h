#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <numbers>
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
    /// height of the ground counts as an object, what lies lower than half a metre above it as ground, and so
    /// does about a quarter of what lies between. Takes no other option.
    Morphological = 0,
    /// Finds the surface of the ground from its lowest points, first in outline, then in detail. For slopes
    /// of up to 30 degrees; above higher steps than half a metre a part of the ground counts as an object.
    LinearPrediction = 1,
};

/// How well the sizes do on airborne scans of six towns and two hills with a point a square metre. 100 is all
/// right, 0 no better than chance:
///
/// | `tileSize` | `cellSize` | towns | hills | time |
/// |------------|------------|-------|-------|------|
/// | 100        | 5          | 88    | 90    | 1    |
/// | 100        | 2          | 91    | 94    | 2.5  |
/// | 50         | 2          | 91    | 95    | 2    |
///
/// So take cells of twice the point spacing where the ground is uneven, and on hills smaller tiles, too.
/// Single scans reach 73 to 98. Steep ground with steps does worst: in a town on a steep slope a sixth of the
/// ground counts as objects. Quarries, steep banks and ground with wide gaps stay below these figures.
struct GroundFilterOption {
    GroundFilterMethod method = GroundFilterMethod::LinearPrediction;
    /// False takes every point for ground, and only the terrain points are of use.
    bool hierarchicalFiltering = true;
    /// Side of the squares that are looked at one by one; more than the largest building.
    double tileSize = 100.0;
    /// Has no effect.
    bool spareFlag1 = false;
    /// Side of the cells in which a tile's surface is found, at most a third of the tile's side. Cells half
    /// as wide take up to five times as long.
    double cellSize = 5.0;
    /// Leaves out points that lie 10 m above their surroundings, and late echoes below the ground: they are
    /// few, and lie at least 1.5 m deep.
    bool removeOutliers = true;
    /// Takes points for ground that lie less than 0.3 m above the ground around them, or a little more on
    /// slopes, and then measures all heights anew. Rough ground and hillsides need it.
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
/// ground, too: `handle.getImp()->getPCPoint(i).heightAboveGround`. These heights are off by a few
/// decimetres, and by some metres where ground was lost or hidden, as below wide roofs on slopes. Points that
/// are no numbers keep their class.
///
/// Does well with scans from the air, from vehicles and from tripods, and in dense woods, where one echo in a
/// hundred from the ground is enough. Most of a bridge counts as ground, and so do wide crops in photos from
/// drones, which only show their tops. Ground that a tripod sees only beyond a cutting or a row of houses may
/// count as an object, and so may the upper benches of a quarry whose faces weren't seen.
///
/// `InvalidInput` for an empty handle and for sizes that are not positive. By linear prediction `Failed` when
/// there are fewer than 3 terrain points and `collectTerrain` is set, or no three cells along a tile; the
/// result then stays as it was. The other method fails for fewer than 2 points, for data that is not in
/// memory and for any point that is no number; the result then tells the classes of the records.
NORVANE_API ErrorCode GroundFilteringEx(PCDataHandle& handle, GroundFilteringResult& result,
                                        const GroundFilterOption& option, IProgressCallback* callback);

struct TerrainExtractOption {
    /// How many times the mean point spacing the terrain may rise by `slopeAngle`. What stands higher over
    /// the ground than 1.5 times this length is never terrain.
    double cellFactor = 5.0;
    /// Asks for `gridPoints` instead of `terrainIndices`.
    bool gridOutput = false;
    /// Puts the grid points into the middle of their squares, at the mean height of the terrain there.
    bool cellCentreXY = false;
    /// In degrees. Steeper slopes are not terrain where they rise.
    double slopeAngle = 30.0;
};

/// The list that was asked for is replaced, the other one stays.
struct TerrainExtractResult {
    std::vector<int> terrainIndices;
    /// A coarse model of the terrain: one point a square, row by row. The squares are 1.5 times `cellFactor`
    /// times the mean point spacing wide.
    std::vector<Point3d> gridPoints;
};

/// Finds the points of the bare earth, which may fall as steeply as it likes. Quick but rough: wherever a
/// tenth of the ground or of the objects matters, take `GroundFilteringEx`, above all for scans from tripods
/// and vehicles, where ground far from the scanner is missed. On hills, roofs that are wider than the squares
/// and lower than the ground near them count as terrain, too, as do cars and the lower parts of dense woods.
/// In airborne scans with a point a square metre that is half of all that stands on the ground, up to nine
/// tenths on hills. In quarries most of the ground above the steep steps is missed.
///
/// `Failed` for fewer than 2 points, when all coincide or one is no number, and for fewer than 3 grid points;
/// `InvalidInput` when `cellFactor` isn't positive or `slopeAngle` no number.
NORVANE_API ErrorCode ExtractTerrainPoints(PCDataHandle& handle, const TerrainExtractOption& option,
                                           TerrainExtractResult& result, IProgressCallback* callback);

struct ObjectSegmentResult {
    /// Which points belong to each part of the scan. The lists are appended to.
    std::vector<std::vector<int>> segments;
};

/// Splits a scan into the bare earth, which comes first, and the objects on it. Objects within a few metres
/// of each other may come as one, large ones like houses in several pieces. Stray points are in none, and
/// neither is what `ExtractTerrainPoints` takes for terrain. Of the option only `cellFactor` and `slopeAngle`
/// count. For airborne laser scans: take `LiDARDataSegmentEx` for those from tripods and vehicles, where much
/// of the ground would end up in objects, and for photos from drones, where low objects would be missed.
///
/// The codes are those of `ExtractTerrainPoints`. `Failed` also when there are fewer than 2 points besides
/// the bare earth; the result then holds that, as it may after a cancel.
NORVANE_API ErrorCode SceneSegment(PCDataHandle& handle, const TerrainExtractOption& option,
                                   ObjectSegmentResult& result, IProgressCallback* callback);

struct LiDARObjectSegmentOption {
    /// Side of the cubes in which the points are looked at. Objects with an empty cube between them are told
    /// apart, from 5 m above the lowest point on those with two. After ground filtering one and a half times
    /// the point spacing does well: smaller cubes miss objects, larger ones join more of them. Without it,
    /// take three times the spacing, as ground is only found where a cube holds 5 points.
    double voxelSize = 1.0;
    /// Leaves out objects and pieces of ground of at most 20 points. Otherwise some lists are empty.
    bool removeSmallSegments = true;
    /// Has no effect.
    std::int32_t reserved = 10;
    /// Only for `LiDARDataSegmentEx`: 0 segments all points, any other value those that ground filtering
    /// leaves.
    std::int32_t filterGround = 1;
};
NORVANE_API LiDARObjectSegmentOption defaultLiDARObjectSegmentOption();

/// The lists are appended to.
struct LiDARDataSegmentResult {
    /// The class of each point: that of its record, or `groundClass` where it lies in a piece of ground.
    std::vector<std::uint64_t> classes;
    /// The points of each object. Stray points are in none.
    std::vector<std::vector<int>> objects;
    /// The points of each level piece of ground, some of them more than once. After ground filtering only
    /// what the filter missed.
    std::vector<std::vector<int>> groundSegments;
};

/// Splits the points that `indices` names into level ground, which lies at most 5 m above the lowest of them
/// apart from stray ones, and objects. `InvalidInput` for an empty handle, data that can't be prepared, a
/// `voxelSize` that isn't positive and indices of no point; `Failed` when there are no points to segment. The
/// result then stays as it was, as it does after a cancel. On hillsides most of the ground ends up in
/// objects, and low flat roofs count as ground: filter the ground first, or take `LiDARDataSegmentEx`.
NORVANE_API ErrorCode LiDARObjectSegmentEx(PCDataHandle& handle, const std::vector<int>& indices,
                                           const LiDARObjectSegmentOption& option,
                                           LiDARDataSegmentResult& result, IProgressCallback* callback);

/// The same for all points, or for those that are not ground by linear prediction with `filterOption`, whose
/// classes then stay in the records of the data. Also answers what that filter does when it fails.
///
/// With 4 points a square metre this finds nearly all objects, cars and hillsides included, while
/// `SceneSegment` misses many cars. With a point a square metre and a `voxelSize` of 1.5, the objects hold
/// nine tenths of what stands on the ground, but in towns neighbouring houses and trees often come as one.
/// `SceneSegment` tells those apart, and holds only half of it.
NORVANE_API ErrorCode LiDARDataSegmentEx(PCDataHandle& handle, const GroundFilterOption& filterOption,
                                         const LiDARObjectSegmentOption& option,
                                         LiDARDataSegmentResult& result, IProgressCallback* callback);

struct CategoryClusteringOption {
    /// How many solutions the search without examples improves side by side. More take longer and find
    /// better clusters.
    std::int32_t populationSize = 10;
    /// Without examples ask for 5 to 7, and join those of one kind: with 3, roofs and cars often come as one.
    std::size_t clusterCount = 3;
    /// Has no effect.
    std::int32_t spareValue = 0;
    /// Leaves the ground out where a ground filter is given.
    bool filterGroundFirst = true;
};
NORVANE_API CategoryClusteringOption defaultCategoryClusteringOption();

/// What tells points of one kind from others, each from 0 to about 255: height above the ground, how much
/// heights differ above and below the point, how much the surfaces there face one way, intensity, and 0.
using ClusterFeature = std::array<float, 5>;

/// One entry a cluster. Points are told by their places in the list of those that were clustered.
struct ClusterSolution {
    /// Without examples from 0 to 1, where 1 is best. With examples a cost, unless the first clusters were
    /// final already.
    double score = 0.0;
    std::vector<ClusterFeature> centroids;
    std::vector<std::vector<int>> clusters;
    /// 0, 5, 10, 15, 4, 9 and so on: 16 different codes.
    std::vector<int> clusterCodes;
};

struct ClusterResult : ClusterSolution {
    /// The code of each point's cluster, or the class of a point that is in none. Only where a ground filter
    /// is given; appended to.
    std::vector<std::uint8_t> pointClasses;
};

/// Sorts the points `indices` into clusters of the same kind, like roofs, trees and cars. Heights above the
/// ground are known only after `GroundFilteringEx` by linear prediction. The search starts at random: another
/// call may find other clusters. For airborne laser scans: those from tripods and vehicles show walls, which
/// look like cars and hedges at their foot, and in photos from drones trees look like roofs.
/// `LiDARDataSegmentEx` tells single objects apart in these, too.
///
/// `InvalidInput` for data that can't be prepared, an index that is no point, more than 100,000 clusters and
/// a negative `populationSize`; `Failed` when that is 0. The result is then untouched.
NORVANE_API ErrorCode UnSupervisedClusteringEx(PCDataHandle& handle, const std::vector<int>& indices,
                                               const CategoryClusteringOption& option, ClusterResult& result,
                                               IProgressCallback* callback);

/// Finds the ground by linear prediction, and sorts all other points. Also answers the codes of
/// `GroundFilteringEx`.
NORVANE_API ErrorCode UnSupervisedClusteringEx(PCDataHandle& handle, const GroundFilterOption& filterOption,
                                               const CategoryClusteringOption& option, ClusterResult& result,
                                               IProgressCallback* callback);

/// `pointClasses` and `features` are appended to.
struct SemiClusterResult : ClusterSolution {
    /// The class of each point of the data, which clustering doesn't change.
    std::vector<std::uint8_t> pointClasses;
    /// Those of the points that were clustered.
    std::vector<ClusterFeature> features;
};

/// Sorts the points `indices` into clusters by examples: `groups` holds for each cluster some of these points
/// that belong to it. The clusters start from the examples, but then follow all points: a kind with many
/// points takes those of a rare one. So examples suit kinds of about the same size; else take
/// `UnSupervisedClusteringEx` with 7 clusters, and let the examples tell which kind each of them is. Does
/// better without normals.
///
/// `Failed` without groups; `InvalidInput` for an empty handle, an index that is no point, fewer groups than
/// clusters, and an example that is not among `indices`. The result is then untouched.
NORVANE_API ErrorCode SemiSupervisedClusteringEx(PCDataHandle& handle, const std::vector<int>& indices,
                                                 const std::vector<std::vector<int>>& groups,
                                                 const CategoryClusteringOption& option,
                                                 SemiClusterResult& result, IProgressCallback* callback);

struct RoadNetworkFilterOption {
    /// Only classifies the points.
    bool skipRasterStage = false;
    /// Looks for curbs beside the roads instead of their edges.
    bool detectCurbs = false;
    /// Has no effect, like the other flags and values without a name of their own.
    bool roadFlag = false;
    double roadValue1 = 10.0, roadValue2 = 100.0;
    /// Only the default of `sigma` comes from it, which suits carriageways up to twice as wide.
    double roadWidth = 4.0;
    /// Shorter lines get no points. Counts in cells of the raster.
    double minLineLength = 50.0;
    /// Scale of the lines that are looked for: carriageways are up to about 3.5 times as wide. Best is 0.4
    /// times their width, as edges are never found nearer than this to the middle: by default those of a lane
    /// 3 m wide lie a metre outside. No line is found with 0.
    double sigma = roadWidth / std::numbers::sqrt3;
    /// Size of a raster cell as a multiple of the mean point spacing. Cells are at least 0.2 wide.
    double cellSizeFactor = 1.0;
    bool extraFlag1 = true, extraFlag2 = false, extraFlag3 = true, extraFlag4 = false;
    double extraValue1 = 4.0, extraValue2 = 0.0, extraValue3 = 5.0, extraValue4 = 0.0;
};
NORVANE_API RoadNetworkFilterOption defaultRoadNetworkFilterOption();

/// The lists are appended to. Each holds one entry a line, in the same order, which is empty where the line
/// is too short or no road.
struct RoadFeatureResult {
    /// The class of each point.
    std::vector<std::uint8_t> pointClasses;
    std::vector<std::vector<Point3d>> centerLines;
    /// The edges of the road, or its curbs, on both sides.
    std::vector<std::vector<Point3d>> firstSideLines, secondSideLines;
    /// Lines found in the raster, and its size: rows run along y, columns along x.
    std::int32_t lineCount = 0, rasterRows = 0, rasterColumns = 0;
};

/// Finds roads in scans from the air where the ground is a band between things that stand on it, or between
/// places without points, with their edges or curbs. With hedges or crops on both sides nearly all of the
/// middle is found, and nine tenths of the edges to a metre. Roads between lawns are not, in woods few are,
/// and between houses a band of gardens looks like a road as well. Curbs show only where heights are off by
/// less than a centimetre; roads that run in a ring get no points. Scans from vehicles are no use: their
/// ground thins out towards both sides, and looks like a band itself. Photos from drones only show the tops
/// of crops, which count as ground where these are wide: take a laser scan there.
///
/// Takes 4 points a square metre, between hedges 8. With fewer, half of a road may be missing, with one
/// `minLineLength` has to be about 20, and below that no road is found. Classifies the points, also in the
/// records of the data, in tiles of 5 m: most of a wide roof counts as ground. Run `GroundFilteringEx`
/// afterwards where later operations need the ground. `InvalidInput` for an empty handle, and when `sigma` is
/// larger than half the scan is wide or long. Success also when there is no road.
NORVANE_API ErrorCode RoadNetworkFilteringEx(PCDataHandle& handle, const RoadNetworkFilterOption& option,
                                             RoadFeatureResult& result, IProgressCallback* callback);

}  // namespace Norvane::Ko
