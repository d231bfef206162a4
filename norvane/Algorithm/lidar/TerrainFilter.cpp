#include "norvane/Algorithm/lidar/TerrainFilter.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "norvane/Algorithm/lidar/FilledCells.h"
#include "norvane/core/data/DataAccess.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/grids/BBox.h"
#include "norvane/core/grids/CellArray.h"
#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

namespace {

bool IsSize(double value)
{
    return std::isfinite(value) && value > 0.0;
}

/// Squares over the ground plan. Rows run along y, columns along x.
class TerrainGrid {
public:
    explicit TerrainGrid(const TerrainScan& scan) : points_(scan.points), side_(scan.scale.gridCell())
    {
        BBox box = BoxOfPoints(points_, points_.size());
        box.grow(side_ + gridMargin);
        corner_ = box.minimum;
    }

    FilledCells::Place placeOf(std::size_t i) const
    {
        const RyGeVector3d offset = points_[i] - corner_;
        return {std::floor(offset.y / side_), std::floor(offset.x / side_), static_cast<std::uint32_t>(i)};
    }

    RyGePoint3d middleOf(const FilledCells::Cell& cell, double z) const
    {
        return {corner_.x + (cell.column + 0.5) * side_, corner_.y + (cell.row + 0.5) * side_, z};
    }

private:
    const std::vector<RyGePoint3d>& points_;
    double side_;
    RyGePoint3d corner_;
};

/// Appends the points of each cell that lie no more than `limit` above its lowest. False after a cancel.
bool KeepCellLowPoints(const std::vector<RyGePoint3d>& points, const FilledCells& cells, double limit,
                       std::vector<std::uint32_t>& low, Progress& progress)
{
    ProgressTicker ticker(progress, cells.cells().size());
    std::size_t done = 0;
    for (const FilledCells::Cell& cell : cells.cells()) {
        if (ticker.tick(done++)) return false;
        double lowest = BBox::farthest;
        for (const std::uint32_t i : cell.points)
            lowest = std::min(lowest, points[i].z);
        for (const std::uint32_t i : cell.points) {
            if (!(points[i].z - lowest > limit)) low.push_back(i);
        }
    }
    return true;
}

/// The direction in which the points spread most in the ground plan. Nothing when they are too far apart.
std::optional<RyGeVector3d> PrincipalHorizontalAxis(const std::vector<RyGePoint3d>& points)
{
    RyGeVector3d sum;
    for (const RyGePoint3d& p : points)
        sum += {p.x, p.y, 0.0};
    const RyGeVector3d mean = 1.0 / static_cast<double>(points.size()) * sum;
    Scatter scatter;
    for (const RyGePoint3d& p : points)
        scatter.add(RyGeVector3d{p.x - mean.x, p.y - mean.y, 0.0});
    if (!std::isfinite(scatter.xx + scatter.yy)) return {};

    constexpr int n = 3;
    constexpr double tolerance = 1e-12;
    double values[n], vectors[n * n];
    if (!SymmetricEigenDecompose(scatter.matrix().data(), n, values, vectors, tolerance)) return {};
    const std::ptrdiff_t largest = std::max_element(values, values + n) - values;
    return RyGeVector3d{vectors[largest], vectors[n + largest], vectors[2 * n + largest]};
}

}  // namespace

ErrorCode ReadTerrainScan(PCDataHandle& handle, const TerrainExtractOption& option, TerrainScan& scan)
{
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < 2) return ErrorCode::Failed;
    if (!IsSize(option.cellFactor) || !std::isfinite(option.slopeAngle)) return ErrorCode::InvalidInput;
    scan.spacing = data->getDensity(1000, 5);
    if (!IsSize(scan.spacing)) return ErrorCode::Failed;
    scan.scale = {option.cellFactor * scan.spacing, option.slopeAngle};
    if (!IsSize(scan.scale.cellLength) || !IsSize(scan.scale.stripWidth())) return ErrorCode::InvalidInput;
    scan.points = ToRyGePoint3dVector(data->getPoints());
    return ErrorCode::Success;
}

ErrorCode FilterTerrainPoints(const TerrainScan& scan, std::vector<int>& terrain, Progress& progress)
{
    const std::vector<RyGePoint3d>& points = scan.points;
    const TerrainGrid grid(scan);
    std::vector<FilledCells::Place> places(points.size());
    for (std::size_t i = 0; i < points.size(); ++i)
        places[i] = grid.placeOf(i);

    std::vector<std::uint32_t> low;
    {
        Progress part;
        progress.createSubProgress(0.3, part);
        if (!KeepCellLowPoints(points, FilledCells(std::move(places)), scan.scale.gridCell(), low, part))
            return ErrorCode::Cancelled;
    }

    // Seen from one of them, points in map coordinates have the same axis as points around the origin.
    std::vector<RyGePoint3d> candidates;
    candidates.reserve(low.size());
    for (const std::uint32_t i : low)
        candidates.push_back({points[i].x - points[low[0]].x, points[i].y - points[low[0]].y, points[i].z});
    const std::optional<RyGeVector3d> axis = PrincipalHorizontalAxis(candidates);
    if (!axis) return ErrorCode::Failed;
    for (RyGePoint3d& p : candidates)
        p = {axis->x * p.x + axis->y * p.y, axis->y * p.x - axis->x * p.y, p.z};
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.5);

    std::vector<std::uint32_t> selected;
    ClassifyTerrainStrips(candidates, scan.scale, selected);
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    progress.setProgress(0.9);
    terrain.reserve(terrain.size() + selected.size());
    for (const std::uint32_t candidate : selected)
        terrain.push_back(static_cast<int>(low[candidate]));
    return ErrorCode::Success;
}

std::vector<Point3d> ExtractTerrainGridPoints(const TerrainScan& scan, const std::vector<int>& terrain,
                                              bool cellCentreXY)
{
    const TerrainGrid grid(scan);
    std::vector<FilledCells::Place> places;
    places.reserve(terrain.size());
    for (const int i : terrain)
        places.push_back(grid.placeOf(i));

    std::vector<Point3d> gridPoints;
    const FilledCells filled(std::move(places));
    for (const FilledCells::Cell& cell : filled.cells()) {
        RyGeVector3d sum;
        for (const std::uint32_t i : cell.points)
            sum += scan.points[i] - RyGePoint3d{};
        const RyGePoint3d mean = RyGePoint3d{} + 1.0 / static_cast<double>(cell.points.size()) * sum;
        gridPoints.push_back(ToPoint3d(cellCentreXY ? grid.middleOf(cell, mean.z) : mean));
    }
    return gridPoints;
}

}  // namespace Norvane::Ko::detail
