#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <span>

#include "norvane/Algorithm/lidar/Raster.h"
#include "norvane/api/PointData.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/CellLists.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

/// Square cells over the ground plan of a scan. Rows run along y, columns along x.
class PlanGrid {
public:
    /// Over a box that isn't empty. The cells become larger than `cellSize` where there would be more than
    /// about 16 million.
    PlanGrid(const BBox& box, double cellSize);

    int rows() const { return rows_; }
    int columns() const { return columns_; }
    double cellSize() const { return cellSize_; }

    bool contains(const Point3d& p) const { return box_.contains(ToRyGePoint3d(p)); }
    /// The cell of a point, or the one nearest to it.
    RasterCell cellOf(double x, double y) const
    {
        return {numberOf(y - box_.minimum.y, rows_), numberOf(x - box_.minimum.x, columns_)};
    }

private:
    int numberOf(double distance, int size) const
    {
        return static_cast<int>(std::clamp(std::floor(distance / cellSize_), 0.0, size - 1.0));
    }

    BBox box_;
    double cellSize_;
    int rows_ = 0, columns_ = 0;
};

/// The points of a scan by the cells in which they lie, to turn cells back into points.
class CellPoints {
public:
    enum class Kind { All, Ground };

    /// `kind` says which points may stand for their cell. The points must outlive this object.
    CellPoints(std::span<const PCPoint> points, const PlanGrid& grid, Kind kind);

    const PlanGrid& grid() const { return grid_; }

    /// The point that stands for a cell, which is the lowest; null when there is none.
    const PCPoint* lowestIn(const RasterCell& cell) const;
    /// The mean place of the points of a cell around the lowest, at the height of that one.
    std::optional<RyGePoint3d> placeOf(const RasterCell& cell) const;

    bool hasPoints(const RasterCell& cell) const { return !indicesIn(cell).empty(); }
    /// The share of a cell's points that are ground; 0 without any.
    double groundShare(const RasterCell& cell) const;

    /// Visits all points, whatever their kind, within `radius` of `p` in the ground plan, and `p` itself.
    template <class Visit>
    void forEachWithin(const PCPoint& p, double radius, const Visit& visit) const
    {
        const Point3d& centre = p.position;
        const RasterCell first = grid_.cellOf(centre.x - radius, centre.y - radius);
        const RasterCell last = grid_.cellOf(centre.x + radius, centre.y + radius);
        for (int row = first.row; row <= last.row; ++row) {
            for (int column = first.column; column <= last.column; ++column) {
                for (const std::uint32_t i : indicesIn({row, column})) {
                    if (isWithin(points_[i], centre, radius)) visit(points_[i]);
                }
            }
        }
    }

private:
    static bool isWithin(const PCPoint& p, const Point3d& centre, double radius)
    {
        const double dx = p.position.x - centre.x, dy = p.position.y - centre.y;
        return dx * dx + dy * dy <= radius * radius;
    }
    std::size_t numberOf(const RasterCell& cell) const
    {
        return static_cast<std::size_t>(cell.row) * grid_.columns() + cell.column;
    }
    std::span<const std::uint32_t> indicesIn(const RasterCell& cell) const
    {
        return indices_.of(numberOf(cell));
    }

    std::span<const PCPoint> points_;
    PlanGrid grid_;
    Kind kind_;
    CellLists<std::uint32_t> indices_;
};

}  // namespace Norvane::Ko::detail
