#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numbers>

#include "norvane/Algorithm/plane/CellSamples.h"
#include "norvane/Algorithm/plane/FlatSurface.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/fitting/PlaneSums.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/grids/PCXYZSpace.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

// What a cell's flag says of its points.
constexpr int taken = 2, leftOver = 8, partlyTaken = 16;

int FlagFor(std::size_t takenCount, std::size_t count)
{
    if (takenCount == 0) return leftOver;
    return takenCount >= static_cast<std::size_t>(0.95 * static_cast<double>(count)) ? taken : partlyTaken;
}

/// A plane that takes up points.
struct GrowingPlane {
    RyGePoint3d centre;
    RyGeVector3d normal;
    std::vector<RyGePoint3d> points = {};
    PlaneSums sums = {};
    std::size_t pointsSinceFit = 0;
    /// Cells that gave points, and those among them that kept most of theirs.
    std::size_t cells = 0, cellsCut = 0;

    void add(const RyGePoint3d& p)
    {
        points.push_back(p);
        sums.add(p);
    }
    void countCell(std::size_t takenCount, std::size_t count)
    {
        ++cells;
        cellsCut += 2 * takenCount < count;
    }
    /// Whether it is no surface, but a slice through a clump, such as scanners leave around themselves, and
    /// through whatever lies beyond. Most points then lie in the clump, or along a line on a ceiling, say. A
    /// wall with a clump on it takes most points of its other cells.
    bool isSlice() const { return 2 * cellsCut > cells && (LieInClump(points) || LieAlongLine(points)); }
};

PlaneInfo ToPlaneInfo(GrowingPlane&& plane)
{
    PlaneInfo info;
    info.centre = plane.centre;
    info.normal = plane.normal;
    info.points = std::move(plane.points);
    return info;
}

class PlaneGrower {
public:
    PlaneGrower(PCDataBase& data, const AutoPlaneOption& option, bool useNormals);

    PCXYZSpace& grid() { return grid_; }

    /// Appends the planes of more than `minSize` points that begin in one of the cells.
    ErrorCode findPlanes(double minSize, std::vector<PlaneInfo>& planes, Progress& progress);
    /// Makes the cells larger for the points left over, so that more of them can hold a seed. False when at
    /// most `wanted` points would gain.
    bool widenCells(double wanted);
    /// Lets the plane take up points from the cells around `start` and on from there.
    ErrorCode grow(const PCXYZSpace::Place& start, GrowingPlane& plane, Progress& progress);

private:
    void buildGrid();
    double wayToNextLine();
    std::vector<int> pointsAround(const RyGePoint3d& p);
    std::vector<RyGePoint3d> pointsAt(const std::vector<int>& indices) const;
    bool hasRoomForSeed(const PCIndexGrid& cell) const
    {
        constexpr std::size_t fewestPoints = 10;
        return cell.GetPtIndices().size() >= std::max(fewestPoints, minVoxelPoints_);
    }
    bool findSeed(PCIndexGrid& cell, GrowingPlane& plane) const;
    std::vector<std::size_t> pointsOfSeed(const std::vector<int>& indices) const;
    bool isOn(const RyGePoint3d& centre, const RyGeVector3d& normal, int i, const RyGePoint3d& p) const
    {
        if (!(std::abs((p - centre).dotProduct(normal)) <= distance_)) return false;
        return !useNormals_ || std::abs(ToRyGeVector3d(data_.normalAt(i)).dotProduct(normal)) >= cosine_;
    }
    bool addPoints(PCIndexGrid& cell, GrowingPlane& plane) const;
    /// Normals keep a plane from that, and the neighbours of a point in a line of the scanner tell nothing.
    bool cutsSurfaces(const GrowingPlane& plane) const
    {
        return !useNormals_ && !inLines_ && CutSurfaces(plane.points);
    }

    PCDataBase& data_;
    PointAccess points_;
    bool useNormals_;
    double distance_;
    double cosine_;
    std::size_t minVoxelPoints_;
    PCXYZSpace grid_;
    /// Whether the scanner has set most points in lines that lie far apart.
    bool inLines_ = false;
};

PlaneGrower::PlaneGrower(PCDataBase& data, const AutoPlaneOption& option, bool useNormals)
    : data_(data),
      points_(data),
      useNormals_(useNormals),
      distance_(option.useAbsoluteDistance ? option.absoluteDistance
                                           : MeanSpacing(data, SpacingBy::ten) * option.distanceFactor),
      cosine_(std::cos(option.angleTolerance * std::numbers::pi / 180.0)),
      minVoxelPoints_(static_cast<std::size_t>(std::max(option.minVoxelPoints, 1)))
{
    buildGrid();
}

void PlaneGrower::buildGrid()
{
    constexpr int pointsPerCell = 30;
    constexpr std::size_t fewestPerCell = 10;
    grid_.BuildGridWithin(BoxWithoutStrays(data_), data_, pointsPerCell);
    const auto holdTooFew = [this] {
        std::size_t occupied = 0;
        grid_.ForEachCell([&](const PCIndexGrid& cell) { occupied += !cell.IsEmpty(); });
        return occupied > 1 && data_.size() < fewestPerCell * occupied;
    };
    // The thinnest side of a flat cloud makes for cells with hardly a point.
    while (holdTooFew())
        grid_.WidenCells(data_, 2.0);

    // Points of a single line tell no plane.
    constexpr double linesPerCell = 2.0;
    const double way = wayToNextLine();
    inLines_ = way > 0.0;
    const double factor = linesPerCell * way / grid_.GetCellDimension();
    if (factor > 1.0) grid_.WidenCells(data_, factor);
}

/// How far apart the lines lie in which the scanner has set most points, where they are far apart; 0 for
/// other scans.
double PlaneGrower::wayToNextLine()
{
    constexpr std::size_t samples = 200;
    std::vector<double> ways;
    for (const std::uint32_t draw : FirstDraws<samples>()) {
        const std::size_t index = draw % data_.size();
        const std::vector<int> indices = pointsAround(points_[index]);
        const auto start = std::ranges::find(indices, static_cast<int>(index));
        if (start == indices.end()) continue;
        const std::vector<std::size_t> near =
            NearestAcrossLines(static_cast<std::size_t>(start - indices.begin()), pointsAt(indices));
        if (near.size() <= neighboursInLine) continue;
        const int onNextLine = indices[near[neighboursInLine]];
        ways.push_back((points_[static_cast<std::size_t>(onNextLine)] - points_[index]).length());
    }
    if (2 * ways.size() < samples) return 0.0;
    const auto wide = ways.begin() + static_cast<std::ptrdiff_t>(ways.size() * 9 / 10);
    std::ranges::nth_element(ways, wide);
    return *wide;
}

/// The points in the cell of `p` and in those around it; none where they crowd, and lines are close.
std::vector<int> PlaneGrower::pointsAround(const RyGePoint3d& p)
{
    constexpr std::size_t mostPerCell = 300;  // ten times as many as usual
    std::vector<int> indices;
    bool isCrowded = false;
    const auto add = [&](const PCXYZSpace::Place&, const PCIndexGrid& cell) {
        const std::vector<int>& more = cell.GetPtIndices();
        isCrowded = isCrowded || more.size() > mostPerCell;
        if (!isCrowded) indices.insert(indices.end(), more.begin(), more.end());
    };
    PCXYZSpace::Place place;
    const PCIndexGrid* cell = grid_.GetGrid(p, place.i, place.j, place.k);
    if (cell == nullptr) return {};
    add(place, *cell);
    grid_.ForEachNeighbour(place, add);
    if (isCrowded) indices.clear();
    return indices;
}

std::vector<RyGePoint3d> PlaneGrower::pointsAt(const std::vector<int>& indices) const
{
    std::vector<RyGePoint3d> points;
    for (int i : indices)
        points.push_back(points_[static_cast<std::size_t>(i)]);
    return points;
}

bool PlaneGrower::widenCells(double wanted)
{
    constexpr double factor = 1.2;
    std::size_t withoutSeed = 0, cells = 0;
    grid_.ForEachCell([&](const PCIndexGrid& cell) {
        if (hasRoomForSeed(cell) || cell.IsEmpty()) return;
        withoutSeed += cell.GetPtIndices().size();
        ++cells;
    });
    if (cells < 2 || static_cast<double>(withoutSeed) <= wanted) return false;
    grid_.WidenCells(data_, factor);
    return true;
}

ErrorCode PlaneGrower::findPlanes(double minSize, std::vector<PlaneInfo>& planes, Progress& progress)
{
    const int columns = grid_.GetSizeX() * grid_.GetSizeY();
    ProgressTicker ticker(progress, static_cast<std::uint64_t>(columns));
    for (int column = 0; column < columns; ++column) {
        if (ticker.tick(static_cast<std::uint64_t>(column))) return ErrorCode::Cancelled;
        for (int k = 0; k < grid_.GetSizeZ(); ++k) {
            const PCXYZSpace::Place place = {column / grid_.GetSizeY(), column % grid_.GetSizeY(), k};
            PCIndexGrid& cell = *grid_.GetGrid(place.i, place.j, place.k);
            GrowingPlane plane;
            if (cell.IsFlag(taken | partlyTaken) || !findSeed(cell, plane)) continue;
            if (grow(place, plane, progress) == ErrorCode::Cancelled) return ErrorCode::Cancelled;
            if (static_cast<double>(plane.points.size()) > minSize && DeterminePlane(plane.points) &&
                !plane.isSlice() && !cutsSurfaces(plane))
                planes.push_back(ToPlaneInfo(std::move(plane)));
        }
    }
    return ErrorCode::Success;
}

/// The plane on which most points of a cell lie, tried from up to 20 small neighbourhoods. Takes its points
/// out of the cell.
bool PlaneGrower::findSeed(PCIndexGrid& cell, GrowingPlane& plane) const
{
    const std::vector<int>& indices = cell.GetPtIndices();
    const std::size_t count = indices.size();
    if (!hasRoomForSeed(cell)) {
        cell.SetFlag(leftOver);
        return false;
    }
    const std::vector<std::size_t> seed = pointsOfSeed(indices);
    if (seed.empty()) return false;
    for (const std::size_t position : seed)
        plane.add(points_[static_cast<std::size_t>(indices[position])]);
    plane.sums.fit(plane.centre, plane.normal);
    cell.RemoveAt(seed);
    cell.SetFlag(FlagFor(seed.size(), count));
    return true;
}

/// The positions in `indices` of the points on that plane; none when they are too few for a seed.
std::vector<std::size_t> PlaneGrower::pointsOfSeed(const std::vector<int>& indices) const
{
    constexpr std::size_t mostTrials = 20, sampleSize = 10;
    const std::size_t count = indices.size();
    const std::vector<RyGePoint3d> points = pointsAt(indices);
    std::vector<std::size_t> inliers, best;
    std::vector<bool> tried(count, false);
    for (std::uint32_t draw : FirstDraws<mostTrials>()) {
        const std::size_t start = draw % count;
        if (tried[start]) continue;
        tried[start] = true;
        const std::vector<std::size_t> sample =
            inLines_ ? NearestAcrossLines(start, points) : NearestTo(start, points, sampleSize);
        if (sample.empty()) continue;
        PlaneSums sums;
        for (std::size_t position : sample)
            sums.add(points[position]);
        RyGePoint3d centre;
        RyGeVector3d normal;
        sums.fit(centre, normal);
        const auto isInlier = [&](std::size_t position) {
            return isOn(centre, normal, indices[position], points[position]);
        };
        if (!std::ranges::all_of(sample, isInlier)) continue;

        inliers.clear();
        for (std::size_t position = 0; position < count; ++position) {
            if (isInlier(position)) inliers.push_back(position);
        }
        if (inliers.size() <= best.size()) continue;
        best = inliers;
        if (best.size() == count) break;
    }
    if (best.size() < minVoxelPoints_) best.clear();
    return best;
}

bool PlaneGrower::addPoints(PCIndexGrid& cell, GrowingPlane& plane) const
{
    constexpr std::size_t refitInterval = 50;
    const std::vector<int>& indices = cell.GetPtIndices();
    const std::size_t count = indices.size();
    if (count < 2) return false;
    std::vector<std::size_t> accepted;
    for (std::size_t position = 0; position < count; ++position) {
        const RyGePoint3d p = points_[static_cast<std::size_t>(indices[position])];
        if (!isOn(plane.centre, plane.normal, indices[position], p)) continue;
        plane.add(p);
        accepted.push_back(position);
    }
    if (!accepted.empty()) {
        cell.RemoveAt(accepted);
        plane.countCell(accepted.size(), count);
    }
    plane.pointsSinceFit += accepted.size();
    if (plane.pointsSinceFit > refitInterval) {
        plane.sums.fit(plane.centre, plane.normal);
        plane.pointsSinceFit = 0;
    }
    cell.SetFlag(FlagFor(accepted.size(), count));
    return !accepted.empty();
}

ErrorCode PlaneGrower::grow(const PCXYZSpace::Place& start, GrowingPlane& plane, Progress& progress)
{
    constexpr std::size_t questionInterval = 4096;
    std::deque<PCXYZSpace::Place> waiting;
    const auto queueNeighbours = [&](const PCXYZSpace::Place& place) {
        grid_.ForEachNeighbour(
            place, [&](const PCXYZSpace::Place& next, const PCIndexGrid&) { waiting.push_back(next); });
    };
    queueNeighbours(start);
    for (std::size_t visits = 0; !waiting.empty(); ++visits) {
        if (visits % questionInterval == 0 && progress.isCancelled()) return ErrorCode::Cancelled;
        const PCXYZSpace::Place place = waiting.front();
        waiting.pop_front();
        if (addPoints(*grid_.GetGrid(place.i, place.j, place.k), plane)) queueNeighbours(place);
    }
    return ErrorCode::Success;
}

double SumOfDistances(const std::vector<RyGePoint3d>& points, const PlaneInfo& plane)
{
    double sum = 0.0;
    for (const RyGePoint3d& p : points)
        sum += std::abs((p - plane.centre).dotProduct(plane.normal));
    return sum;
}

/// Where points lie closer together than their noise, their normals tell little. A growing plane then leaves
/// some behind, which look like planes of their own: these become part of it again.
void JoinRemnants(std::vector<PlaneInfo>& planes)
{
    constexpr double sameFit = 2.0;  // noise makes for far less, another face for far more
    std::stable_sort(planes.begin(), planes.end(), ComparePlaneInfoBySize);
    for (std::size_t i = 0; i < planes.size(); ++i) {
        PlaneInfo& whole = planes[i];
        const BBox box = BoxOfPoints(whole.points, whole.points.size());
        const auto isRemnant = [&](const PlaneInfo& plane) {
            return box.contains(plane.centre) &&
                   SumOfDistances(plane.points, whole) < sameFit * SumOfDistances(plane.points, plane);
        };
        for (std::size_t j = planes.size() - 1; j > i; --j) {
            if (!isRemnant(planes[j])) continue;
            whole.points.insert(whole.points.end(), planes[j].points.begin(), planes[j].points.end());
            planes.erase(planes.begin() + static_cast<std::ptrdiff_t>(j));
        }
    }
}

}  // namespace

ErrorCode AutoPlaneDetectHandle::DetectAll(PCDataBase& data, const AutoPlaneOption& option, bool useNormals,
                                           std::vector<PlaneInfo>& planes, Progress& progress)
{
    constexpr std::size_t fewestPoints = 4;
    constexpr double smallestPlane = 1000.0;
    planes.clear();
    if (data.size() < fewestPoints) return ErrorCode::InvalidInput;

    PlaneGrower grower(data, option, useNormals);
    const double share = static_cast<double>(data.size()) * option.minPlaneSizePercent * 0.01;
    const double worthwhile = std::floor(std::max(smallestPlane, share));
    double progressLeft = 1.0;
    const auto search = [&](double minSize) {
        constexpr double most = 0.9;
        Progress stage(progress, most * progressLeft);
        progressLeft *= 1.0 - most;
        return grower.findPlanes(minSize, planes, stage);
    };
    // Small cells tell faces apart that lie close together, but hold too few points of those far from the
    // scanner. Among what is left for larger cells, small planes would be clutter.
    ErrorCode code = search(option.filterSmallPlanes ? worthwhile : 0.0);
    while (code == ErrorCode::Success && grower.widenCells(worthwhile))
        code = search(worthwhile);
    if (code != ErrorCode::Success) return code;
    if (useNormals) JoinRemnants(planes);
    std::stable_sort(planes.begin(), planes.end(), ComparePlaneInfoBySize);
    return planes.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

ErrorCode AutoPlaneDetectHandle::ExtendOnePlane(PCDataBase& data, const AutoPlaneOption& option,
                                                const RyGePoint3d& point, const RyGeVector3d& normal,
                                                bool useNormals, PlaneInfo& plane, Progress& progress)
{
    PlaneGrower grower(data, option, useNormals);
    PCXYZSpace::Place start;
    if (grower.grid().GetGrid(point, start.i, start.j, start.k) == nullptr) return ErrorCode::Failed;

    GrowingPlane growing = {point, normal};
    for (const RyGePoint3d& p : plane.points)
        growing.add(p);
    const ErrorCode code = grower.grow(start, growing, progress);
    plane.points = std::move(growing.points);
    if (code != ErrorCode::Success) return code;
    const double minSize = std::floor(static_cast<double>(data.size()) * option.minPlaneSizePercent * 0.01);
    if (option.filterSmallPlanes && static_cast<double>(plane.points.size()) <= minSize) {
        plane.points.clear();
    } else {
        plane.centre = growing.centre;
        plane.normal = growing.normal;
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
