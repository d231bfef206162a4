/*
 * Tells the ground of a scan from what stands on it. `ReadTerrainScan` comes first and fills the
 * scan with points, strays, spacing and scale, on which the other two functions depend.
 * `FilterTerrainPoints` keeps the low points of each square, turns them to their main direction,
 * and has strips and patches choose among them. `ExtractTerrainGridPoints` reduces the chosen ones
 * to one point a square. Indices change their meaning on the way: the chosen ones count within the
 * low points and are translated back at the end.
 */
#include "norvane/Algorithm/lidar/TerrainFilter.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "norvane/Algorithm/lidar/TerrainPatches.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/Centroid.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/grids/CellArray.h"
#include "norvane/core/grids/FilledCells.h"
#include "norvane/core/numeric/IsSize.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

namespace {

/// The squares over the whole scan that hold some of its points.
template <class Indices>
FilledCells LayTerrainCells(const TerrainScan& scan, const Indices& indices)
{
    const double side = scan.scale.gridCell();
    // The box covers all points, strays too, and not just the listed ones. So the squares lie the
    // same whether low points or the final terrain are sorted into them.
    BBox box = BoxOfPoints(scan.points, scan.points.size());
    box.grow(side + gridMargin);
    // The index is generic because the lists differ: unsigned from `PointsWithout`, `int` for the
    // terrain.
    const auto positionOf = [&](auto i) -> const RyGePoint3d& { return scan.points[i]; };
    return {indices, positionOf, {box.minimum.x, box.minimum.y}, side};
}

std::vector<double> LowestHeights(const std::vector<RyGePoint3d>& points, const FilledCells& filled)
{
    // One height for each cell, in the order of `filled.cells()`, so it may only be read alongside
    // the same cells.
    std::vector<double> heights;
    for (const FilledCells::Cell& cell : filled.cells()) {
        double& lowest = heights.emplace_back(BBox::farthest);
        for (const std::uint32_t i : cell.points)
            lowest = std::min(lowest, points[i].z);
    }
    return heights;
}

/// Appends the points that lie no higher above the lowest of their square than this is wide. False after a
/// cancel.
bool KeepCellLowPoints(const TerrainScan& scan, std::vector<std::uint32_t>& low, Progress& progress)
{
    const std::vector<RyGePoint3d>& points = scan.points;
    // Strays must go first, as one of them would become the lowest point and push the ground out.
    // With a stray at 90, ground at 100 and a `gridCell()` of 2, the ground would lie 10 above the
    // lowest and be dropped.
    const FilledCells filled = LayTerrainCells(scan, PointsWithout(scan.strays, points.size()));
    const std::vector<double> lowest = LowestHeights(points, filled);
    ProgressTicker ticker(progress, filled.cells().size());
    for (std::size_t cell = 0; cell < lowest.size(); ++cell) {
        if (ticker.tick(cell)) return false;
        for (const std::uint32_t i : filled.cells()[cell].points) {
            if (points[i].z - lowest[cell] <= scan.scale.gridCell()) low.push_back(i);
        }
    }
    return true;
}

/// The direction in which the points spread most in the ground plan. Nothing when they are too far apart.
std::optional<RyGeVector2d> PrincipalHorizontalAxis(const std::vector<RyGePoint3d>& points)
{
    // Heights are left out as 0, so a steep or tall scene doesn't draw the axis upwards. The list
    // must not be empty, since the mean divides by its size.
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points)
        sum += {p.x, p.y, 0.0};
    const RyGeVector3d mean = 1.0 / static_cast<double>(points.size()) * sum;
    Scatter scatter;
    for (const RyGePoint3d& p : points)
        scatter.add(RyGeVector3d{p.x - mean.x, p.y - mean.y, 0.0});
    // Squares of distances around 1e200 overflow to infinity. The sum of both also vouches for the
    // mixed term, which can't be larger than it.
    if (!std::isfinite(scatter.xx + scatter.yy)) return {};

    constexpr int n = 3;
    constexpr double tolerance = 1e-12;
    double values[n], vectors[n * n];
    if (!SymmetricEigenDecompose(scatter.matrix().data(), n, values, vectors, tolerance)) return {};
    // The eigenvalues are searched rather than taken as sorted. Vectors stand in the columns of a
    // matrix stored by rows: for the second value, x and y are elements 1 and 4.
    const std::ptrdiff_t largest = std::max_element(values, values + n) - values;
    return RyGeVector2d{vectors[largest], vectors[n + largest]};
}

/// The listed points, turned so that they spread most along x. Empty when they are too far apart.
std::vector<RyGePoint3d> TurnToMainDirection(const std::vector<RyGePoint3d>& points,
                                             const std::vector<std::uint32_t>& indices)
{
    // Seen from one of them, points in map coordinates have the same axis as points around the origin.
    const RyGePoint3d& first = points[indices.front()];
    // Keeps the order of `indices`, which must not be empty: place k here is point `indices[k]`.
    // `FilterTerrainPoints` needs this to find its way back.
    std::vector<RyGePoint3d> turned;
    turned.reserve(indices.size());
    for (const std::uint32_t i : indices)
        turned.push_back({points[i].x - first.x, points[i].y - first.y, points[i].z});
    const std::optional<RyGeVector2d> axis = PrincipalHorizontalAxis(turned);
    if (!axis) return {};
    for (RyGePoint3d& p : turned)
        p = {axis->x * p.x + axis->y * p.y, axis->y * p.x - axis->x * p.y, p.z};
    return turned;
}

/// Strays are so far from all others that a few would double it.
double SpacingOfGround(PCDataBase& data, const std::vector<Point3d>& points,
                       const std::vector<StrayBelow>& strays)
{
    if (strays.empty()) return MeanSpacing(data, SpacingBy::five);
    std::vector<Point3d> others;
    others.reserve(points.size());
    // Relies on the strays being in increasing order, as `FindStraysBelow` returns them.
    for (const std::uint32_t i : PointsWithout(strays, points.size()))
        others.push_back(points[i]);
    PCDataDefault ground(std::move(others));
    return MeanSpacing(ground, SpacingBy::five);
}

}  // namespace

ErrorCode ReadTerrainScan(PCDataHandle& handle, const TerrainExtractOption& option, TerrainScan& scan,
                          const Progress& progress)
{
    PCDataBase* data = GetPCData(handle);
    // A single point has no neighbour to measure a spacing to.
    if (data == nullptr || data->size() < 2) return ErrorCode::Failed;
    if (!IsSize(option.cellFactor) || !std::isfinite(option.slopeAngle)) return ErrorCode::InvalidInput;
    const std::vector<Point3d>& points = data->getPoints();
    scan.points = ToRyGePoint3dVector(points);
    // Comes before the spacing, which leaves the strays out. A cancel here only cuts the list
    // short; `FilterTerrainPoints` is where it is answered.
    scan.strays = FindStraysBelow(scan.points, progress);
    scan.spacing = SpacingOfGround(*data, points, scan.strays);
    if (!IsSize(scan.spacing)) return ErrorCode::Failed;
    scan.scale = {option.cellFactor * scan.spacing, option.slopeAngle};
    // Checked again after the multiplication, as two finite factors can still overflow: 1e200
    // times 1e200 is infinite.
    if (!IsSize(scan.scale.cellLength) || !IsSize(scan.scale.stripWidth())) return ErrorCode::InvalidInput;
    return ErrorCode::Success;
}

ErrorCode FilterTerrainPoints(const TerrainScan& scan, std::vector<int>& terrain, Progress& progress)
{
    std::vector<std::uint32_t> low;
    {
        Progress part(progress, 0.3);
        if (!KeepCellLowPoints(scan, low, part)) return ErrorCode::Cancelled;
    }
    const std::vector<RyGePoint3d> turned = TurnToMainDirection(scan.points, low);
    if (turned.empty()) return ErrorCode::Failed;
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.5);

    std::vector<std::uint32_t> selected;
    ClassifyTerrainStrips(turned, scan.scale, selected);
    // Works on the list that the strips have just filled, so the order of these two calls matters.
    CompleteTerrainPatches(turned, scan.scale, selected);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.9);
    terrain.reserve(terrain.size() + selected.size());
    for (const std::uint32_t i : selected)
        terrain.push_back(static_cast<int>(low[i]));
    return ErrorCode::Success;
}

std::vector<Point3d> ExtractTerrainGridPoints(const TerrainScan& scan, const std::vector<int>& terrain,
                                              bool cellCentreXY)
{
    const FilledCells filled = LayTerrainCells(scan, terrain);
    std::vector<Point3d> gridPoints;
    for (const FilledCells::Cell& cell : filled.cells()) {
        const RyGePoint3d mean = Centroid(scan.points, cell.points);
        // The height is the mean in both cases. Half a row and half a column lead from the corner
        // of the square to its centre; otherwise the point stays at the centroid, which may lie
        // off-centre.
        gridPoints.push_back(
            ToPoint3d(cellCentreXY ? filled.corner(cell.row + 0.5, cell.column + 0.5, mean.z) : mean));
    }
    return gridPoints;
}

}  // namespace Norvane::Ko::detail
