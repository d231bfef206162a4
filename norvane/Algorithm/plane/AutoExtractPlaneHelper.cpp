#include "norvane/Algorithm/plane/AutoExtractPlaneHelper.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "norvane/Algorithm/plane/CellSamples.h"
#include "norvane/Algorithm/plane/FlatSurface.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

// What a cell's flag says of its points.
constexpr int notFlat = 1, taken = 2, partlyTaken = 16;

/// A plane begins in a cell with at least so many points.
constexpr std::size_t fewestSeedPoints = 10;

std::size_t PointsWithoutSeed(const PCSpace& grid)
{
    std::size_t count = 0;
    grid.ForEachCell([&](const PCGrid& cell) {
        if (cell.GetPts().size() < fewestSeedPoints) count += cell.GetPts().size();
    });
    return count;
}

/// Cells that are as flat as the site tell a table from the floor, but on wide, low sites they leave the
/// walls too few points in each for a seed. Cubes take their place where that matters to a twentieth of all
/// points.
void BuildGridForSeeds(PCSpace& grid, PCDataBase& data)
{
    constexpr int pointsPerCell = 15;
    const std::size_t many = data.size() / 20;
    const BBox box = BoxWithoutStrays(data);
    grid.BuildGridWithin(box, data, pointsPerCell);
    const std::size_t without = PointsWithoutSeed(grid);
    if (without <= many) return;
    grid.BuildCubesWithin(box, data, pointsPerCell);
    if (PointsWithoutSeed(grid) + many >= without) grid.BuildGridWithin(box, data, pointsPerCell);
}

std::vector<RyGePoint3d> SampleOf(PCDataBase& data)
{
    constexpr std::size_t mostPoints = 50000;
    const PointAccess points(data);
    std::vector<RyGePoint3d> sample;
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / mostPoints)
        sample.push_back(points[i]);
    return sample;
}

std::vector<RyGePoint3d> PointsAt(const std::vector<std::size_t>& positions,
                                  const std::vector<RyGePoint3d>& points)
{
    std::vector<RyGePoint3d> result;
    for (std::size_t position : positions)
        result.push_back(points[position]);
    return result;
}

PlaneInfo ToPlaneInfo(const TangentPlane& plane, std::vector<RyGePoint3d>&& points)
{
    PlaneInfo info;
    info.centre = plane.GetCenter();
    info.normal = plane.GetNormal();
    info.points = std::move(points);
    return info;
}

/// Whether points beside a plane lie on another surface along it, as the other face of a thin wall does: in a
/// layer of their own, with nothing between. `onPlane` is how far points of a plane may lie from it.
bool IsLayerBeside(const TangentPlane& plane, const std::vector<RyGePoint3d>& points, double onPlane)
{
    constexpr double gap = 1.25;  // a surface that bends away has points just beyond the plane
    double low = std::numeric_limits<double>::max(), high = -low;
    for (const RyGePoint3d& p : points) {
        const double distance = plane.SignDistance(p);
        low = std::min(low, distance);
        high = std::max(high, distance);
    }
    return high - low <= onPlane && std::max(low, -high) >= gap * onPlane;
}

}  // namespace

void AutoExtractPlaneHelper::SetCoplanarTol(double degrees)
{
    coplanar_ = 2.0 * std::tan(degrees * std::numbers::pi / 180.0 / 2.0);
}

AutoExtractPlaneHelper::Growth AutoExtractPlaneHelper::makeGrowth() const
{
    Growth growth;
    growth.plane.SetTols(flatness_, coplanar_, onPlane_);
    return growth;
}

ErrorCode AutoExtractPlaneHelper::ExtractPlane(PCDataBase& data, std::vector<PlaneInfo>& planes,
                                               Progress& progress, bool refine, std::size_t minPoints) const
{
    constexpr std::size_t trials = 10;
    planes.clear();
    const std::vector<RyGePoint3d> scan = SampleOf(data);
    PCSpace grid;
    BuildGridForSeeds(grid, data);
    ProgressTicker ticker(progress, static_cast<std::uint64_t>(grid.GetSizeX()));
    for (int i = 0; i < grid.GetSizeX(); ++i) {
        if (ticker.tick(static_cast<std::uint64_t>(i))) return ErrorCode::Cancelled;
        for (int j = 0; j < grid.GetSizeY(); ++j) {
            for (int k = 0; k < grid.GetSizeZ(); ++k) {
                PCGrid& cell = *grid.GetGrid(i, j, k);
                Growth growth = makeGrowth();
                growth.scan = &scan;
                if (cell.IsEmpty() || cell.IsFlag(taken | partlyTaken) ||
                    !seed(cell, growth, trials, Accept::MostOfCell))
                    continue;
                if (extend(grid, i, j, k, growth, progress) == ErrorCode::Cancelled)
                    return ErrorCode::Cancelled;
                if (refine &&
                    (growth.points.size() <= minPoints || !growth.plane.ExtractPlane(growth.points)))
                    continue;
                if (!IsFlatSurface(growth.points, scan)) {
                    giveBack(growth);
                    continue;
                }
                planes.push_back(ToPlaneInfo(growth.plane, std::move(growth.points)));
            }
        }
    }
    return ErrorCode::Success;
}

ErrorCode AutoExtractPlaneHelper::ExtractPlane(PCDataBase& data, const RyGePoint3d& seedPoint,
                                               PlaneInfo& plane) const
{
    constexpr int pointsPerCell = 30;
    constexpr std::size_t trials = 100, sampleSize = 20, fewestNeighbours = 3;
    PCSpace grid;
    grid.BuildGridWithin(BoxWithoutStrays(data), data, pointsPerCell);
    int i = 0, j = 0, k = 0;
    PCGrid* cell = grid.GetGrid(seedPoint, i, j, k);
    if (cell == nullptr || cell->IsEmpty()) return ErrorCode::InvalidInput;

    // The point of the cell nearest to the picked one stands for it.
    const std::vector<RyGePoint3d>& points = cell->GetPts();
    const auto nearest = std::ranges::min_element(
        points, {}, [&](const RyGePoint3d& p) { return (p - seedPoint).lengthSquared(); });
    const std::vector<RyGePoint3d> neighbours =
        PointsAt(NearestTo(static_cast<std::size_t>(nearest - points.begin()), points, sampleSize), points);
    Growth growth = makeGrowth();
    if (neighbours.size() >= fewestNeighbours && growth.plane.ExtractPlane(neighbours)) {
        growth.points = neighbours;
        attachPoints(*cell, growth);
    } else if (!seed(*cell, growth, trials, Accept::Anything)) {
        return ErrorCode::Failed;
    }
    extend(grid, i, j, k, growth, DummyProgress::instance());
    plane = ToPlaneInfo(growth.plane, std::move(growth.points));
    return ErrorCode::Success;
}

/// Looks for a flat neighbourhood within a cell, and takes all points of the cell on its plane.
bool AutoExtractPlaneHelper::seed(PCGrid& cell, Growth& growth, std::size_t trials, Accept accept) const
{
    constexpr std::size_t mostTrials = 100;
    constexpr double mostOfCell = 0.8;
    const std::vector<RyGePoint3d>& points = cell.GetPts();
    const std::size_t count = points.size();
    if (count < fewestSeedPoints) {
        cell.SetFlag(notFlat);
        return false;
    }
    const std::array<std::uint32_t, mostTrials>& draws = FirstDraws<mostTrials>();
    const bool found = std::any_of(
        draws.begin(), draws.begin() + static_cast<std::ptrdiff_t>(trials), [&](std::uint32_t draw) {
            return growth.plane.ExtractPlane(PointsAt(NearestTo(draw % count, points, count / 3), points));
        });
    if (!found) {
        cell.SetFlag(notFlat);
        return false;
    }
    const std::size_t takenCount = takePoints(cell, growth);
    growth.plane.UpdatePlane(growth.points);
    const bool accepted = accept == Accept::Anything ||
                          static_cast<double>(takenCount) >= mostOfCell * static_cast<double>(count);
    cell.SetFlag(accepted ? taken : partlyTaken);
    return accepted;
}

/// Goes through the cells around a place, and on from each one that belongs to the plane before the next, as
/// a recursion would.
ErrorCode AutoExtractPlaneHelper::extend(PCSpace& grid, int i, int j, int k, Growth& growth,
                                         Progress& progress) const
{
    constexpr std::size_t questionInterval = 4096;
    constexpr int neighbourCount = 27;
    struct Visit {
        int i, j, k;
        int next = 0;
    };
    std::vector<Visit> path = {{i, j, k}};
    for (std::size_t steps = 0; !path.empty(); ++steps) {
        if (steps % questionInterval == 0 && progress.isCancelled()) return ErrorCode::Cancelled;
        Visit& visit = path.back();
        if (visit.next == neighbourCount) {
            path.pop_back();
            continue;
        }
        const int neighbour = visit.next++;
        const Visit place = {visit.i + neighbour / 9 - 1, visit.j + neighbour / 3 % 3 - 1,
                             visit.k + neighbour % 3 - 1};
        PCGrid* cell = grid.GetGrid(place.i, place.j, place.k);
        if (cell == nullptr || cell->IsEmpty() || cell->IsFlag(taken)) continue;
        if (!attachPoints(*cell, growth)) continue;
        path.push_back(place);
        if (growth.scan == nullptr || growth.points.size() < growth.nextLook) continue;
        if (FollowCylinder(growth.points, *growth.scan)) break;
        growth.nextLook = 4 * growth.points.size();
    }
    return ErrorCode::Success;
}

/// True when the cell belongs to the plane, but for a twentieth of its points, or for another surface beside.
bool AutoExtractPlaneHelper::attachPoints(PCGrid& cell, Growth& growth) const
{
    constexpr double wholeCell = 0.95;
    // Less is where a slanted plane cuts through edges, as of stairs.
    constexpr double partOfCell = 0.25;
    constexpr std::size_t refitShare = 20;
    const std::size_t count = cell.GetPts().size();
    if (growth.points.empty() || count < 2) return false;
    const std::size_t takenCount = takePoints(cell, growth);
    growth.pointsSinceFit += takenCount;
    if (takenCount > 0 && growth.pointsSinceFit > growth.points.size() / refitShare) {
        growth.plane.UpdatePlane(growth.points);
        growth.pointsSinceFit = 0;
    }
    const bool isWhole = takenCount >= static_cast<std::size_t>(wholeCell * static_cast<double>(count));
    cell.SetFlag(isWhole ? taken : takenCount == 0 ? notFlat : partlyTaken);
    return isWhole || (static_cast<double>(takenCount) > partOfCell * static_cast<double>(count) &&
                       IsLayerBeside(growth.plane, cell.GetPts(), onPlane_));
}

std::size_t AutoExtractPlaneHelper::takePoints(PCGrid& cell, Growth& growth) const
{
    const std::vector<RyGePoint3d>& points = cell.GetPts();
    std::vector<std::size_t> positions;
    for (std::size_t position = 0; position < points.size(); ++position) {
        if (!(std::abs(growth.plane.SignDistance(points[position])) <= onPlane_)) continue;
        growth.points.push_back(points[position]);
        positions.push_back(position);
    }
    if (!positions.empty()) {
        cell.RemoveAt(positions);
        growth.sources.push_back({&cell, positions.size()});
    }
    return positions.size();
}

/// Other planes may need the points, but no plane shall begin among them again.
void AutoExtractPlaneHelper::giveBack(const Growth& growth)
{
    auto point = growth.points.begin();
    for (const auto& [cell, count] : growth.sources) {
        for (std::size_t i = 0; i < count; ++i)
            cell->PushBack(*point++);
        cell->SetFlag(partlyTaken);
    }
}

}  // namespace Norvane::Ko
