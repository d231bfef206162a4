/*
 * Cuts sections through a cloud by taking the points in a thin slab around a plane and either
 * projecting them onto it or joining pairs across it. A single cut goes through the whole cloud
 * for each selection. A series first gathers the points near any of its slabs, shares them out by
 * slab number and then cuts each slab from its own short list. Both end in `CutSection`, which
 * gets its points through a `select` function and fills a 2D and a 3D list in step. The handler
 * keeps the sections, clearing the old ones when a new run starts, and a plain pointer to the
 * cloud, which must outlive later calls that use it.
 */
#include "norvane/Algorithm/profile/SlicingHandler.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>

#include "norvane/core/data/PointAccess.h"
#include "norvane/core/operations/PointSpacing.h"
#include "norvane/geometry/kernel/BBox.h"

using Norvane::Ko::DummyProgress;
using Norvane::Ko::ErrorCode;
using Norvane::Ko::PCDataBase;
using Norvane::Ko::Progress;
using Norvane::Ko::ProgressTicker;
using Norvane::Ko::SliceType;
using Norvane::Ko::detail::BoxOfPoints;
using Norvane::Ko::detail::PlaneFrame;
using Norvane::Ko::detail::PointAccess;
using Norvane::Ko::detail::PointSpacing;
using Norvane::Ko::detail::SpacingBy;

namespace {

using Points = std::vector<RyGePoint3d>;

/// Mean point spacing from a fiftieth of the points.
double SpacingOf(PCDataBase& data)
{
    return data.getDensity(data.size() / 50, data.getK());
}

/// Of a slab that cuts a section: `spacings` mean point spacings, or more where the scanner set its points in
/// lines farther apart, as on a vehicle. It holds the nearest line at least; for an intersection, one on
/// either side of the plane.
double ThicknessOfSlab(PCDataBase& data, double spacings, SliceType type)
{
    constexpr double apart = 1.25, oneLine = 1.25, oneOnEitherSide = 2.5;
    const double spacing = SpacingOf(data), ofLines = PointSpacing(data, SpacingBy::ten).mean();
    const double thickness = spacings * spacing;
    // Written as a negation so that a NaN line spacing also falls back to the plain thickness.
    if (!(ofLines > apart * spacing)) return thickness;
    return std::max(thickness, (type == SliceType::Projection ? oneLine : oneOnEitherSide) * ofLines);
}

/// The unit vector along `normal`, if it has a direction.
std::optional<RyGeVector3d> DirectionOf(const RyGeVector3d& normal)
{
    const double length = normal.length();
    // The negation refuses NaN along with lengths that are too short; `isfinite` refuses the
    // infinite ones.
    if (!(length > RyGeDefaultTol.vectorTol && std::isfinite(length))) return std::nullopt;
    return normal.normalized();
}

/// The space between two planes, both included.
struct Slab {
    // `fromNormal` points into the slab and `toNormal` out of it. Only the signs of the products
    // count, so the normals need no unit length, and the planes may be tilted against each other.
    RyGePoint3d fromPoint, toPoint;
    RyGeVector3d fromNormal, toNormal;

    bool contains(const RyGePoint3d& p) const
    {
        return (p - fromPoint).dotProduct(fromNormal) >= 0.0 && (p - toPoint).dotProduct(toNormal) <= 0.0;
    }
};

/// The slab between the heights `from` and `to` above `point`.
Slab SlabAround(const RyGePoint3d& point, const RyGeVector3d& unitNormal, double from, double to)
{
    // `from` must not exceed `to`, or no point can satisfy both conditions.
    return {point + from * unitNormal, point + to * unitNormal, unitNormal, unitNormal};
}

/// Calls `use` with the index and the place of each point in the slab.
template <class Use>
void ForEachPointIn(const Slab& slab, PCDataBase& data, Progress& progress, const Use& use)
{
    const std::size_t count = data.size();
    ProgressTicker ticker(progress, count);
    const PointAccess points(data);
    for (std::size_t i = 0; i < count; ++i) {
        const RyGePoint3d p = points[i];
        if (slab.contains(p)) use(i, p);
        ticker.tick(i);
    }
}

Points PointsIn(const Slab& slab, PCDataBase& data, Progress& progress)
{
    Points selected;
    ForEachPointIn(slab, data, progress, [&](std::size_t, const RyGePoint3d& p) { selected.push_back(p); });
    return selected;
}

/// Parallel slabs of one thickness at equal distances.
struct SlabSeries {
    RyGePoint3d point;
    RyGeVector3d unitNormal;
    // May be negative, which runs the series against the normal, or 0, which puts all slabs in the
    // same place.
    double spacing;
    std::size_t count;
    double thickness;

    PlaneFrame frame(std::size_t slab) const
    {
        return {point + static_cast<double>(slab) * spacing * unitNormal, unitNormal};
    }

    /// The first slab that may hold a point, and the one after the last.
    std::pair<std::size_t, std::size_t> slabsAt(const RyGePoint3d& p) const
    {
        const double height = (p - point).dotProduct(unitNormal);
        const double reach = 0.5001 * thickness;  // a little more than half, for rounding
        const double low = height - reach, high = height + reach;
        // Without a distance between them the slabs coincide, so a point lies in all or none, and
        // the division below must be avoided.
        if (spacing == 0.0) return {0, low <= 0.0 && high >= 0.0 ? count : 0};
        // A negative spacing swaps the two quotients, hence `minmax`. The braces matter: that form
        // returns values, while the one with two arguments would return references to temporaries.
        const auto [first, last] = std::minmax({low / spacing, high / spacing});
        const double end = static_cast<double>(count);
        // Clamped while still a double, because casting a negative or too large value to an
        // unsigned type is undefined.
        return {static_cast<std::size_t>(std::clamp(std::ceil(first), 0.0, end)),
                static_cast<std::size_t>(std::clamp(std::floor(last) + 1.0, 0.0, end))};
    }
};

/// Cubic cells over a box, at most a million. Larger ones are tried until that holds.
class CellGrid {
public:
    // `cellSize` must be positive and the extent finite and not negative, or the loop might never
    // end; `SlicingPointCloud_Multiple` checks this first. A box of 1000 by 1000 by 10 with cells
    // of 1 would need 11 million, with 1.5 still 3.1 million, and settles at 2.25 with 445 * 445 *
    // 5 = 990125.
    CellGrid(const RyGePoint3d& minCorner, const RyGeVector3d& extent, double cellSize)
        : minCorner_(minCorner), cellSize_(cellSize)
    {
        constexpr double maxCells = 1e6;
        // The extra cell takes points on the far face: a side of 10 with cells of 5 has three, and
        // a point at 10 falls into the one with index 2.
        const auto cellsAlong = [this](double side) { return std::floor(side / cellSize_) + 1.0; };
        while (true) {
            size_ = {cellsAlong(extent.x), cellsAlong(extent.y), cellsAlong(extent.z)};
            if (size_.x * size_.y * size_.z <= maxCells) return;
            cellSize_ *= 1.5;
        }
    }

    /// Counts along x first, then y, then z; none for a point outside the box.
    std::optional<std::uint64_t> cellOf(const RyGePoint3d& p) const
    {
        const RyGeVector3d d = p - minCorner_;
        const double i = std::floor(d.x / cellSize_), j = std::floor(d.y / cellSize_),
                     k = std::floor(d.z / cellSize_);
        // Compared as doubles before the cast, so negative and huge values never reach it and a
        // NaN coordinate counts as outside.
        const bool inside = i >= 0.0 && j >= 0.0 && k >= 0.0 && i < size_.x && j < size_.y && k < size_.z;
        if (!inside) return std::nullopt;
        return static_cast<std::uint64_t>((k * size_.y + j) * size_.x + i);
    }

private:
    RyGePoint3d minCorner_;
    double cellSize_;
    RyGeVector3d size_;
};

/// The points within a box that lie in any of the slabs, cell by cell.
Points PointsInSeries(PCDataBase& data, const CellGrid& grid, const SlabSeries& series)
{
    // The key holds the cell in the upper 32 bits and the point index in the lower 32, so point 7
    // in cell 3 becomes 3 * 2^32 + 7. A million cells fit easily, while the cloud must have fewer
    // than 2^32 points.
    constexpr int indexBits = 32;
    const PointAccess points(data);
    std::vector<std::uint64_t> cellsAndIndices;
    for (std::size_t i = 0; i < data.size(); ++i) {
        const RyGePoint3d p = points[i];
        const auto [first, end] = series.slabsAt(p);
        if (first >= end) continue;
        if (const auto cell = grid.cellOf(p)) cellsAndIndices.push_back(*cell << indexBits | i);
    }
    // Sorting the keys groups the points by cell and keeps the order of the cloud within each.
    std::sort(cellsAndIndices.begin(), cellsAndIndices.end());
    Points selected;
    selected.reserve(cellsAndIndices.size());
    // The cast drops the cell and leaves the index.
    for (std::uint64_t cellAndIndex : cellsAndIndices)
        selected.push_back(points[static_cast<std::uint32_t>(cellAndIndex)]);
    return selected;
}

/// Which of the points lie in each slab that holds any.
std::map<std::size_t, std::vector<std::uint32_t>> SortIntoSlabs(const Points& points,
                                                                const SlabSeries& series)
{
    // The map holds only occupied slabs, so a large count with few hits stays cheap, and it hands
    // them out in ascending order. Where slabs overlap, a point is listed under each of them. The
    // indices refer to `points`, not to the cloud.
    std::map<std::size_t, std::vector<std::uint32_t>> pointsOfSlab;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto [first, end] = series.slabsAt(points[i]);
        for (std::size_t slab = first; slab < end; ++slab)
            pointsOfSlab[slab].push_back(static_cast<std::uint32_t>(i));
    }
    return pointsOfSlab;
}

void AppendSectionPoint(const PlaneFrame& frame, const RyGePoint2d& p, std::vector<RyGePoint2d>& out2d,
                        Points& out3d)
{
    out2d.push_back(p);
    out3d.push_back(frame.lift(p));
}

ErrorCode ProjectOnPlane(const Points& points, const PlaneFrame& frame, std::vector<RyGePoint2d>& out2d,
                         Points& out3d, Progress& progress)
{
    ProgressTicker ticker(progress, points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        // On a cancel the points added so far stay in the output.
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        AppendSectionPoint(frame, frame.project(points[i]), out2d, out3d);
    }
    return ErrorCode::Success;
}

/// A point in the coordinates of a slice, with its height above it.
struct LocalPoint {
    double x, y, z;
};

/// The points above a slice in square cells, of which only the occupied ones exist.
class PartnerGrid {
public:
    // Cells divide only x and y, so each is a column that holds points of any height. The grid
    // keeps copies and does not need `points` afterwards.
    PartnerGrid(std::span<const LocalPoint> points, double cellSize) : cellSize_(cellSize)
    {
        for (const LocalPoint& p : points)
            cells_[cellOf(p)].push_back(p);
    }

    /// The nearest point at most two cells away.
    const LocalPoint* nearest(const LocalPoint& a) const
    {
        const LocalPoint* best = nullptr;
        double bestDistance = std::numeric_limits<double>::infinity();
        const auto searchCell = [&](const Cell& index) {
            const auto cell = cells_.find(index);
            if (cell == cells_.end()) return;
            for (const LocalPoint& b : cell->second) {
                const double dx = a.x - b.x, dy = a.y - b.y, dz = a.z - b.z;
                const double distance = dx * dx + dy * dy + dz * dz;
                if (distance >= bestDistance) continue;
                best = &b;
                bestDistance = distance;
            }
        };
        // The cell around the point mostly holds its partner, and then rules the others out.
        const Cell centre = cellOf(a);
        searchCell(centre);
        for (std::int64_t x = centre.x - 2; x <= centre.x + 2; ++x) {
            for (std::int64_t y = centre.y - 2; y <= centre.y + 2; ++y) {
                const Cell cell = {x, y};
                // A cell whose nearest edge is farther than the best partner cannot hold a better
                // one. With cells of 1, `a` in the middle and a partner 0.4 away, every neighbour
                // is at least 0.5 away, and 0.25 > 0.16 skips them all. Until a partner turns up
                // the best distance is infinite and no cell is skipped.
                if (!(cell == centre) && squaredDistanceTo(cell, a) <= bestDistance) searchCell(cell);
            }
        }
        return best;
    }

private:
    struct Cell {
        std::int64_t x, y;
        bool operator==(const Cell&) const = default;
    };
    struct CellHash {
        std::size_t operator()(const Cell& cell) const
        {
            // Multiplying x first keeps mirrored cells apart; a bare exclusive or would give (1,
            // 2) and (2, 1) the same hash and every cell with x = y the hash 0. Negative indices
            // wrap around, which is well defined for unsigned types.
            return static_cast<std::size_t>(cell.x) * 0x9E3779B97F4A7C15u ^ static_cast<std::size_t>(cell.y);
        }
    };

    // Leaves the height out, so it never exceeds the true distance to a point in the cell, which
    // is what lets `nearest` skip cells by it.
    double squaredDistanceTo(const Cell& cell, const LocalPoint& p) const
    {
        const auto outside = [this](std::int64_t index, double x) {
            const double low = static_cast<double>(index) * cellSize_;
            return std::max({low - x, x - (low + cellSize_), 0.0});
        };
        const double dx = outside(cell.x, p.x), dy = outside(cell.y, p.y);
        return dx * dx + dy * dy;
    }

    Cell cellOf(const LocalPoint& p) const
    {
        // Beyond this many cells from the origin neighbouring doubles are farther apart than a cell is wide.
        constexpr double farthest = 9e15;
        // The clamp also keeps the cast within 64 bits, with room for the two cells that `nearest`
        // adds on either side.
        const auto index = [=](double cells) {
            return static_cast<std::int64_t>(std::floor(std::clamp(cells, -farthest, farthest)));
        };
        return {index(p.x / cellSize_), index(p.y / cellSize_)};
    }

    double cellSize_;
    std::unordered_map<Cell, std::vector<LocalPoint>, CellHash> cells_;
};

/// Where the line from `a`, which is not above the height 0, to `b`, which is not below, crosses it; halfway
/// when both lie there.
RyGePoint2d CrossingOf(const LocalPoint& a, const LocalPoint& b)
{
    const double dz = b.z - a.z;
    // From a = (0, 0, -1) to b = (4, 0, 3) the height rises by 4 and the crossing lies a quarter
    // of the way along, at x = 0 + 1 * 4 / 4 = 1. Without a rise there is nothing to divide by.
    if (!(dz > 0.0)) return {(a.x + b.x) / 2.0, (a.y + b.y) / 2.0};
    return {a.x - a.z * (b.x - a.x) / dz, a.y - a.z * (b.y - a.y) / dz};
}

/// Joins each lower point with the nearest upper one, if that is less than about two `cellSize` away.
ErrorCode IntersectWithPlane(const Points& lower, const Points& upper, double cellSize,
                             const PlaneFrame& frame, std::vector<RyGePoint2d>& out2d, Points& out3d,
                             Progress& progress)
{
    // `PartnerGrid` divides by the cell size; the negation refuses NaN too.
    if (!(cellSize > 0.0)) return ErrorCode::Failed;
    ProgressTicker ticker(progress, lower.size());
    const auto toLocal = [&](const RyGePoint3d& p) {
        const RyGePoint2d foot = frame.project(p);
        return LocalPoint{foot.x, foot.y, frame.height(p)};
    };
    std::vector<LocalPoint> above(upper.size());
    std::transform(upper.begin(), upper.end(), above.begin(), toLocal);
    // Only the upper points go into the grid. Each lower point yields at most one section point,
    // while one upper point may serve several lower ones.
    const PartnerGrid partners(above, cellSize);

    for (std::size_t i = 0; i < lower.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        const LocalPoint a = toLocal(lower[i]);
        if (const LocalPoint* b = partners.nearest(a))
            AppendSectionPoint(frame, CrossingOf(a, *b), out2d, out3d);
    }
    return ErrorCode::Success;
}

/// The section that a slab of `thickness` around the plane of `frame` leaves on it. `select` answers the
/// points in a slab. Failed when it finds none.
template <class Select>
ErrorCode CutSection(const Select& select, double thickness, SliceType type, const PlaneFrame& frame,
                     std::vector<RyGePoint2d>& out2d, Points& out3d, Progress& progress)
{
    const auto selectBetween = [&](double from, double to) {
        return select(SlabAround(frame.origin, frame.w, from, to));
    };
    const double reach = thickness / 2.0;
    if (type == SliceType::Projection) {
        const Points near = selectBetween(-reach, reach);
        return near.empty() ? ErrorCode::Failed : ProjectOnPlane(near, frame, out2d, out3d, progress);
    }
    // Both halves include the plane itself, so a point exactly on it is in both lists, finds
    // itself at distance 0 and enters the section unchanged.
    const Points lower = selectBetween(-reach, 0.0);
    // The second selection may be another pass over the whole cloud, so it is skipped when there
    // is nothing to join.
    const Points upper = lower.empty() ? Points() : selectBetween(0.0, reach);
    if (upper.empty()) return ErrorCode::Failed;
    // With the thickness as cell size, partners are sought about two slab thicknesses to the side.
    return IntersectWithPlane(lower, upper, thickness, frame, out2d, out3d, progress);
}

}  // namespace

// Appends indices in the order of the cloud. The code is judged by `out` as a whole, so it should
// be passed in empty.
ErrorCode SlicingHandler::GetPointsBetween(PCDataBase& data, const RyGePoint3d& fromPoint,
                                           const RyGeVector3d& fromNormal, const RyGePoint3d& toPoint,
                                           const RyGeVector3d& toNormal, std::vector<std::size_t>& out,
                                           Progress& progress)
{
    // The slab takes both points first and then both normals, unlike the parameters here.
    ForEachPointIn({fromPoint, toPoint, fromNormal, toNormal}, data, progress,
                   [&](std::size_t i, const RyGePoint3d&) { out.push_back(i); });
    return out.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

ErrorCode SlicingHandler::GetPointsBetween(const RyGePoint3d& fromPoint, const RyGeVector3d& fromNormal,
                                           const RyGePoint3d& toPoint, const RyGeVector3d& toNormal,
                                           std::vector<std::size_t>& out, Progress& progress) const
{
    // The cloud is the one a slicing call has stored.
    if (data_ == nullptr) return ErrorCode::InvalidInput;
    return GetPointsBetween(*data_, fromPoint, fromNormal, toPoint, toNormal, out, progress);
}

ErrorCode SlicingHandler::GetPointsAround(PCDataBase& data, const RyGePoint3d& point,
                                          const RyGeVector3d& normal, double width, Points& out,
                                          Progress& progress)
{
    constexpr double minWidth = 30.0;
    const std::optional<RyGeVector3d> direction = DirectionOf(normal);
    if (!direction) return ErrorCode::InvalidInput;

    // A width of 10 counts as 30, so a spacing of 0.2 gives 30 * 0.2 / 2 = 3 on either side of the
    // plane.
    const double reach = std::max(width, minWidth) * SpacingOf(data) / 2.0;
    const Points around = PointsIn(SlabAround(point, *direction, -reach, reach), data, progress);
    out.insert(out.end(), around.begin(), around.end());
    return around.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

ErrorCode SlicingHandler::SlicingPointCloud_Single(PCDataBase& data, const RyGePoint3d& point,
                                                   const RyGeVector3d& normal, Progress& progress,
                                                   SliceType type)
{
    ProgressTicker ticker(progress, 1);
    // Cleared before any check, so that a failed call does not leave the previous section behind.
    pointsOnPlane2d_.clear();
    pointsOnPlane3d_.clear();
    const std::optional<RyGeVector3d> direction = DirectionOf(normal);
    if (!direction) return ErrorCode::InvalidInput;

    data_ = &data;
    frame_ = PlaneFrame(point, *direction);
    const RyGeVector3d &u = frame_.u, &v = frame_.v, &w = frame_.w;
    // Row by row with the axes as columns, the layout in which `ProfileReconstruct` reads its
    // `frame`.
    transform_ = {u.x, v.x, w.x, u.y, v.y, w.y, u.z, v.z, w.z};
    const auto select = [&](const Slab& slab) {
        // An intersection selects twice, and 0.4 + 0.4 with the 0.2 of `section` makes 1; a
        // projection selects once.
        Progress selection(progress, 0.4);
        return PointsIn(slab, data, selection);
    };
    Progress section(progress, 0.2);
    return CutSection(select, ThicknessOfSlab(data, 4.0, type), type, frame_, pointsOnPlane2d_,
                      pointsOnPlane3d_, section);
}

ErrorCode SlicingHandler::SlicingPointCloud_Multiple(PCDataBase& data, const RyGePoint3d& minCorner,
                                                     const RyGePoint3d& maxCorner, const RyGePoint3d& point,
                                                     const RyGeVector3d& normal, double spacing,
                                                     std::size_t count, Progress& progress, SliceType type)
{
    ProgressTicker ticker(progress, 1);
    data_ = &data;
    multiFrames_.clear();
    pointsOnMultiPlane2d_.clear();
    pointsOnMultiPlane3d_.clear();
    const std::optional<RyGeVector3d> direction = DirectionOf(normal);
    if (!direction || !std::isfinite(spacing)) return ErrorCode::InvalidInput;

    const double thickness = ThicknessOfSlab(data, 2.0, type);
    const RyGeVector3d extent = maxCorner - minCorner;
    // A box with its minimum above its maximum or with a NaN corner fails these comparisons.
    const bool hasBox =
        extent.x >= 0.0 && extent.y >= 0.0 && extent.z >= 0.0 && std::isfinite(extent.length());
    // Guards `CellGrid`, which needs a positive cell size and a finite box.
    if (!hasBox || !(thickness > 0.0 && std::isfinite(thickness))) return ErrorCode::Failed;

    const CellGrid grid(minCorner, extent, thickness);
    const SlabSeries series = {point, *direction, spacing, count, thickness};
    // Points outside the box are dropped here. The rest come cell by cell, so the sections of a
    // series follow that order, whereas a single cut follows the cloud.
    const Points points = PointsInSeries(data, grid, series);
    if (progress.isCancelled()) return ErrorCode::Cancelled;

    const std::map<std::size_t, std::vector<std::uint32_t>> pointsOfSlab = SortIntoSlabs(points, series);
    Progress sections(progress, 0.95);
    ProgressTicker sectionTicker(sections, pointsOfSlab.size());
    std::size_t done = 0;
    for (const auto& [slabNumber, indices] : pointsOfSlab) {
        if (sectionTicker.tick(done++)) return ErrorCode::Cancelled;
        const auto select = [&](const Slab& slab) {
            Points selected;
            for (const std::uint32_t i : indices) {
                // `slabsAt` reaches slightly too far on purpose; the exact test is made here.
                if (slab.contains(points[i])) selected.push_back(points[i]);
            }
            return selected;
        };
        const PlaneFrame frame = series.frame(slabNumber);
        std::vector<RyGePoint2d> section2d;
        Points section3d;
        // Progress is counted per slab by `sectionTicker`, so the cut itself reports to a dummy.
        const ErrorCode code = CutSection(select, series.thickness, type, frame, section2d, section3d,
                                          DummyProgress::instance());
        // A slab without a section is left out of all three lists, which keeps them aligned. An
        // entry's position is therefore not its slab number, but its frame still tells where it
        // lies.
        if (code != ErrorCode::Success) continue;
        multiFrames_.push_back(frame);
        pointsOnMultiPlane2d_.push_back(std::move(section2d));
        pointsOnMultiPlane3d_.push_back(std::move(section3d));
    }
    return ErrorCode::Success;
}

ErrorCode SlicingHandler::SlicingPointCloud_Multiple(PCDataBase& data, const RyGePoint3d& point,
                                                     const RyGeVector3d& normal, double spacing,
                                                     std::size_t count, Progress& progress, SliceType type)
{
    // Takes the box from the whole cloud, so that the limits cut nothing off.
    const BBox box = BoxOfPoints(PointAccess(data), data.size());
    return SlicingPointCloud_Multiple(data, box.minimum, box.maximum, point, normal, spacing, count, progress,
                                      type);
}
