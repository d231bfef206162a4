#include "norvane/Algorithm/plane/PlaneSearch.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "norvane/Algorithm/plane/CellSamples.h"
#include "norvane/Algorithm/plane/FlatSurface.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

namespace {

/// The flag of a cell in which no plane shall begin: one has been there.
constexpr int visited = 1;

/// Ten times as many points as cells usually hold.
constexpr std::size_t notCrowded = 300;

/// A growing plane is fitted again after so many new points.
constexpr std::size_t refitInterval = 50;

std::vector<RyGePoint3d> PointsAt(const std::vector<std::size_t>& positions,
                                  const std::vector<RyGePoint3d>& points)
{
    std::vector<RyGePoint3d> result;
    for (const std::size_t position : positions)
        result.push_back(points[position]);
    return result;
}

}  // namespace

PlaneSearch::PlaneSearch(PCDataBase& data, const Rules& rules) : data_(data), points_(data), rules_(rules)
{
    if (points_.size() == 0) return;
    constexpr std::size_t sampleSize = 50000;
    for (std::size_t i = 0; i < points_.size(); i += 1 + points_.size() / sampleSize)
        sample_.push_back(points_[i]);
    buildGrid();
    exactness_ = exactness();
}

void PlaneSearch::buildGrid()
{
    constexpr int pointsPerCell = 30;
    constexpr std::size_t fewestPerCell = 10;
    grid_.BuildGridWithin(BoxWithoutStrays(data_), data_, pointsPerCell);
    removeMisses();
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
    if (inLines_) rules_.cosine.reset();  // nor do they tell a normal
    const double factor = linesPerCell * way / grid_.GetCellDimension();
    if (factor > 1.0) grid_.WidenCells(data_, factor);
}

/// Takes out rays that hit nothing. Scanners put all of them at the origin, which may lie amid the others.
void PlaneSearch::removeMisses()
{
    PCXYZSpace::Place place = {};
    PCIndexGrid* cell = grid_.GetGrid(RyGeOrigin3d, place.i, place.j, place.k);
    if (cell == nullptr) return;
    const auto isMiss = [this](int i) { return points_[static_cast<std::size_t>(i)] == RyGeOrigin3d; };
    if (std::ranges::count_if(cell->GetPtIndices(), isMiss) > 1) std::erase_if(cell->GetPtIndices(), isMiss);
}

/// How far apart the lines lie in which the scanner has set the points, where they are far apart; 0 for
/// other scans.
double PlaneSearch::wayToNextLine()
{
    constexpr std::size_t samples = 200;
    std::vector<double> ways;
    std::size_t hits = 0;
    for (const std::uint32_t draw : FirstDraws<samples>()) {
        const std::size_t index = draw % data_.size();
        hits += !(points_[index] == RyGeOrigin3d);
        const std::vector<int> indices = pointsAround(points_[index], notCrowded);
        const auto start = std::ranges::find(indices, static_cast<int>(index));
        if (start == indices.end()) continue;
        const std::vector<std::size_t> near =
            NearestAcrossLines(static_cast<std::size_t>(start - indices.begin()), pointsAt(indices));
        if (near.size() <= neighboursInLine) continue;
        const int onNextLine = indices[near[neighboursInLine]];
        ways.push_back((points_[static_cast<std::size_t>(onNextLine)] - points_[index]).length());
    }
    // Near the scanner, points are too dense to tell. Of other scans, less than a tenth look like lines.
    return ways.empty() || 4 * ways.size() < hits ? 0.0 : QuantileOf(ways, 0.9);
}

/// How far points lie from a flat surface because of noise, but at most as far as is allowed.
double PlaneSearch::exactness()
{
    constexpr std::size_t samples = 500, neighbours = 30, fewest = 8;
    // Scans without noise aren't exact to the last digit either.
    constexpr double deviations = 3.0, leastOfReach = 0.08;
    std::vector<double> noises, reaches;
    for (const std::uint32_t draw : FirstDraws<samples>()) {
        const std::size_t index = draw % data_.size();
        const std::vector<int> indices = pointsAround(points_[index], notCrowded);
        const auto start = std::ranges::find(indices, static_cast<int>(index));
        if (start == indices.end()) continue;
        const std::vector<RyGePoint3d> around = pointsAt(indices);
        const std::size_t position = static_cast<std::size_t>(start - indices.begin());
        const std::vector<RyGePoint3d> patch = PointsAt(
            inLines_ ? NearestAcrossLines(position, around) : NearestTo(position, around, neighbours),
            around);
        if (patch.size() < fewest) continue;
        PlaneSums sums;
        for (const RyGePoint3d& p : patch)
            sums.add(p);
        RyGePoint3d centre;
        RyGeVector3d normal;
        sums.fit(centre, normal);
        double squares = 0.0;
        for (const RyGePoint3d& p : patch)
            squares += std::pow((p - centre).dotProduct(normal), 2);
        noises.push_back(std::sqrt(squares / (static_cast<double>(patch.size()) - 3.0)));
        reaches.push_back((patch.back() - points_[index]).length());
    }
    if (noises.empty()) return rules_.distance;
    return std::min(rules_.distance,
                    std::max(deviations * MedianOf(noises), leastOfReach * MedianOf(reaches)));
}

/// The points in the cell of `p` and in those around it; none where one holds more than `mostPerCell`.
std::vector<int> PlaneSearch::pointsAround(const RyGePoint3d& p, std::size_t mostPerCell)
{
    std::vector<int> indices;
    bool isCrowded = false;
    const auto add = [&](const PCXYZSpace::Place&, const PCIndexGrid& cell) {
        const std::vector<int>& more = cell.GetPtIndices();
        isCrowded = isCrowded || more.size() > mostPerCell;
        if (!isCrowded) indices.insert(indices.end(), more.begin(), more.end());
    };
    PCXYZSpace::Place place = {};
    const PCIndexGrid* cell = grid_.GetGrid(p, place.i, place.j, place.k);
    if (cell == nullptr) return {};
    add(place, *cell);
    grid_.ForEachNeighbour(place, add);
    if (isCrowded) indices.clear();
    return indices;
}

std::vector<RyGePoint3d> PlaneSearch::pointsAt(const std::vector<int>& indices) const
{
    std::vector<RyGePoint3d> points;
    points.reserve(indices.size());
    for (const int i : indices)
        points.push_back(points_[static_cast<std::size_t>(i)]);
    return points;
}

bool PlaneSearch::hasRoomForSeed(const PCIndexGrid& cell) const
{
    constexpr std::size_t fewestPoints = 10;
    return cell.GetPtIndices().size() >= std::max(fewestPoints, rules_.fewestSeedPoints);
}

bool PlaneSearch::widenCells(double wanted)
{
    constexpr double factor = 2.0;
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

ErrorCode PlaneSearch::findAll(double minSize, double worthwhile, std::vector<PlaneInfo>& planes,
                               Progress& progress)
{
    double progressLeft = 1.0;
    const auto search = [&](double smallest) {
        constexpr double most = 0.9;
        Progress stage(progress, most * progressLeft);
        progressLeft *= 1.0 - most;
        return findPlanes(smallest, stage);
    };
    ErrorCode code = search(minSize);
    while (code == ErrorCode::Success && widenCells(worthwhile)) {
        for (std::size_t i = 0; code == ErrorCode::Success && i < found_.size(); ++i)
            code = growOn(found_[i], progress);
        if (code == ErrorCode::Success) code = search(worthwhile);
    }
    std::ranges::stable_sort(found_, std::ranges::greater(),
                             [](const Growth& plane) { return plane.indices.size(); });
    for (const Growth& plane : found_)
        planes.push_back(toPlaneInfo(plane));
    return code;
}

ErrorCode PlaneSearch::findPlanes(double minSize, Progress& progress)
{
    ProgressTicker ticker(progress, grid_.GetCellCount());
    for (std::size_t n = 0; n < grid_.GetCellCount(); ++n) {
        if (ticker.tick(n)) return ErrorCode::Cancelled;
        const PCXYZSpace::Place place = grid_.PlaceOf(n);
        PCIndexGrid& cell = *grid_.GetGrid(place.i, place.j, place.k);
        Growth plane;
        if (cell.IsFlag(visited) || !findSeed(cell, plane)) continue;
        if (grow(plane, progress) == ErrorCode::Cancelled) return ErrorCode::Cancelled;
        if (static_cast<double>(plane.indices.size()) > minSize && isPlane(plane)) {
            found_.push_back(std::move(plane));
        } else {
            giveBack(plane);
        }
    }
    return ErrorCode::Success;
}

/// Whether the points are a flat surface, and not what a slab cuts out of clutter, of a bent surface or of
/// one that it runs through aslant.
bool PlaneSearch::isPlane(Growth& plane) const
{
    std::vector<int> beside;
    // Normals keep a plane from others.
    if (!rules_.cosine && !fillsItsCells(plane, beside)) return false;
    std::vector<RyGePoint3d> points = pointsAt(plane.indices);
    if (!DeterminePlane(points) || !IsFlatSurface(points, sample_)) return false;
    if (beside.empty()) return true;
    // A strip along a pipe may be too narrow to show the bend, but not with what it left on both sides.
    std::ranges::copy(pointsAt(beside), std::back_inserter(points));
    return !AreStripOfCylinder(points, sample_);
}

/// Whether the plane took most points near it from its cells, but for those of another surface along it. What
/// it only cuts through goes on right beside it. Small faces share their cells with others, but these soon
/// lead away. Appends to `beside` what it left close to it.
bool PlaneSearch::fillsItsCells(Growth& plane, std::vector<int>& beside) const
{
    constexpr double mostCells = 0.7;
    // Noise reaches about five of them, points spread evenly through the slab of a plane only two.
    constexpr double medians = 8.0;
    constexpr std::size_t samples = 1000;
    const auto offsetOf = [&](int i) {
        return std::abs(plane.offsetOf(points_[static_cast<std::size_t>(i)]));
    };
    std::vector<double> offsets;
    for (std::size_t i = 0; i < plane.indices.size(); i += 1 + plane.indices.size() / samples)
        offsets.push_back(offsetOf(plane.indices[i]));
    const double reach = medians * MedianOf(std::move(offsets));

    std::ranges::sort(plane.sources, {}, &Source::cell);
    std::size_t cells = 0, filled = 0;
    for (auto source = plane.sources.begin(); source != plane.sources.end(); ++cells) {
        const PCIndexGrid* cell = source->cell;
        std::size_t count = 0;
        for (; source != plane.sources.end() && source->cell == cell; ++source)
            count += source->count;
        std::size_t left = 0;
        for (const int i : cell->GetPtIndices()) {
            const double offset = offsetOf(i);
            left += offset <= reach;
            if (offset <= 0.5 * reach) beside.push_back(i);
        }
        filled += count >= 2 * left || isLayerBeside(*cell, plane);
    }
    return static_cast<double>(filled) >= mostCells * static_cast<double>(cells);
}

/// Whether what a plane left in a cell is another surface along it: the other face of a thin wall, say.
bool PlaneSearch::isLayerBeside(const PCIndexGrid& cell, const Growth& plane) const
{
    double low = std::numeric_limits<double>::max(), high = -low;
    for (const int i : cell.GetPtIndices()) {
        const double offset = plane.offsetOf(points_[static_cast<std::size_t>(i)]);
        low = std::min(low, offset);
        high = std::max(high, offset);
    }
    return high - low <= 2.0 * exactness_;
}

/// Other planes may need the points, but no plane shall begin among them again.
void PlaneSearch::giveBack(const Growth& plane)
{
    for (const int i : plane.indices) {
        PCXYZSpace::Place place = {};
        PCIndexGrid* cell = grid_.GetGrid(points_[static_cast<std::size_t>(i)], place.i, place.j, place.k);
        cell->PushBack(i);
        cell->SetFlag(visited);
    }
}

PlaneInfo PlaneSearch::toPlaneInfo(const Growth& plane) const
{
    PlaneInfo info;
    info.centre = plane.centre;
    info.normal = plane.normal;
    info.points = pointsAt(plane.indices);
    return info;
}

/// The plane on which most points of a cell lie, tried from up to 20 small neighbourhoods. Takes its points
/// out of the cell.
bool PlaneSearch::findSeed(PCIndexGrid& cell, Growth& plane) const
{
    const std::vector<int>& indices = cell.GetPtIndices();
    if (!hasRoomForSeed(cell)) return false;
    const std::vector<std::size_t> seed = pointsOfSeed(indices);
    if (seed.empty()) return false;
    for (const std::size_t position : seed)
        plane.sums.add(points_[static_cast<std::size_t>(indices[position])]);
    plane.sums.fit(plane.centre, plane.normal);
    plane.sums = {};
    take(cell, seed, plane);
    return true;
}

/// The positions in `indices` of the points on that plane; none when they are too few for a seed.
std::vector<std::size_t> PlaneSearch::pointsOfSeed(const std::vector<int>& indices) const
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
        Growth plane;
        for (std::size_t position : sample)
            plane.sums.add(points[position]);
        plane.sums.fit(plane.centre, plane.normal);
        const auto isInlier = [&](std::size_t position) {
            return std::abs(plane.offsetOf(points[position])) <= exactness_ && fits(plane, indices[position]);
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
    if (best.size() < rules_.fewestSeedPoints) best.clear();
    return best;
}

bool PlaneSearch::fits(const Growth& plane, int i) const
{
    return !rules_.cosine ||
           std::abs(ToRyGeVector3d(data_.normalAt(static_cast<std::size_t>(i))).dotProduct(plane.normal)) >=
               *rules_.cosine;
}

/// Takes the points of a cell that lie on the plane. `beside` lies on it in a cell next to this one, from
/// where the surface may go on bending away.
void PlaneSearch::addPoints(PCIndexGrid& cell, const RyGePoint3d& beside, Growth& plane) const
{
    // What else leads away from the plane leaves less of its points as near as that: a wall across it those
    // within the noise, which may be a good part of a cell.
    constexpr double clearly = 1.2, least = 0.25, most = 0.75;
    const double surface = std::clamp(clearly * 2.0 * exactness_ / grid_.GetCellDimension(), least, most);
    const std::vector<int>& indices = cell.GetPtIndices();
    const std::size_t count = indices.size();
    if (count < 2) return;
    const double step = plane.offsetOf(beside);
    std::vector<std::size_t> on, near;
    for (std::size_t position = 0; position < count; ++position) {
        const double offset = plane.offsetOf(points_[static_cast<std::size_t>(indices[position])]);
        const bool isOn = std::abs(offset) <= exactness_;
        if (!isOn && !(std::abs(offset) <= rules_.distance && std::abs(offset - step) <= exactness_))
            continue;
        if (!fits(plane, indices[position])) continue;
        near.push_back(position);
        if (isOn) on.push_back(position);
    }
    const bool goesOn = static_cast<double>(near.size()) >= surface * static_cast<double>(count);
    const std::vector<std::size_t>& accepted = goesOn ? near : on;
    if (accepted.empty()) return cell.ClearFlag();
    take(cell, accepted, plane);
    if (!goesOn && !isLayerBeside(cell, plane)) plane.middles.pop_back();
}

void PlaneSearch::Growth::refitAfter(std::size_t newPoints)
{
    if (pointsSinceFit <= newPoints) return;
    sums.fit(centre, normal);
    pointsSinceFit = 0;
}

/// Moves points from a cell to the plane.
void PlaneSearch::take(PCIndexGrid& cell, const std::vector<std::size_t>& positions, Growth& plane) const
{
    cell.SetFlag(visited);
    const RyGePoint3d reference = points_[static_cast<std::size_t>(cell.GetPtIndices()[positions.front()])];
    RyGeVector3d sum;
    for (const std::size_t position : positions) {
        const int index = cell.GetPtIndices()[position];
        const RyGePoint3d p = points_[static_cast<std::size_t>(index)];
        plane.indices.push_back(index);
        plane.sums.add(p);
        sum += p - reference;
    }
    plane.middles.push_back(reference + 1.0 / static_cast<double>(positions.size()) * sum);
    plane.pointsSinceFit += positions.size();
    cell.RemoveAt(positions);
    plane.sources.push_back({&cell, positions.size()});
}

/// Lets a plane of the smaller cells before go on among larger ones, each of which held many of its steps.
ErrorCode PlaneSearch::growOn(Growth& plane, Progress& progress)
{
    const auto cellOf = [this](const RyGePoint3d& p) {
        PCXYZSpace::Place place = {};
        return grid_.GetGrid(p, place.i, place.j, place.k);
    };
    std::ranges::stable_sort(plane.middles, {}, cellOf);
    const auto repeated = std::ranges::unique(plane.middles, {}, cellOf);
    plane.middles.erase(repeated.begin(), repeated.end());
    return grow(plane, progress);
}

ErrorCode PlaneSearch::grow(Growth& plane, Progress& progress)
{
    constexpr std::size_t questionInterval = 256;
    for (std::size_t next = 0; next < plane.middles.size(); ++next) {
        if (next % questionInterval == 0 && progress.isCancelled()) return ErrorCode::Cancelled;
        const RyGePoint3d middle = plane.middles[next];
        PCXYZSpace::Place place = {};
        if (grid_.GetGrid(middle, place.i, place.j, place.k) == nullptr) continue;
        grid_.ForEachNeighbour(place, [&](const PCXYZSpace::Place&, PCIndexGrid& cell) {
            addPoints(cell, middle, plane);
            plane.refitAfter(refitInterval);
        });
    }
    plane.refitAfter(0);
    return ErrorCode::Success;
}

ErrorCode PlaneSearch::findAt(const RyGePoint3d& p, PlaneInfo& plane)
{
    const std::vector<int> indices = pointsAround(p, data_.size());
    if (indices.empty()) return ErrorCode::InvalidInput;
    const std::vector<RyGePoint3d> points = pointsAt(indices);
    const auto nearest =
        std::ranges::min_element(points, {}, [&](const RyGePoint3d& q) { return (q - p).lengthSquared(); });
    Growth growth;
    if (!fitAround(static_cast<std::size_t>(nearest - points.begin()), points, growth))
        return ErrorCode::Failed;

    PCXYZSpace::Place place = {};
    PCIndexGrid* cell = grid_.GetGrid(*nearest, place.i, place.j, place.k);
    addPoints(*cell, *nearest, growth);
    growth.refitAfter(refitInterval);
    grow(growth, DummyProgress::instance());
    if (!(std::abs(growth.offsetOf(*nearest)) <= rules_.distance)) return ErrorCode::Failed;
    plane = toPlaneInfo(growth);
    return ErrorCode::Success;
}

/// Fits a plane to as many neighbours of a point as lie flat: more of them make up for more noise, but they
/// may reach around an edge or through a thin wall.
bool PlaneSearch::fitAround(std::size_t start, const std::vector<RyGePoint3d>& points, Growth& plane) const
{
    constexpr std::size_t mostNeighbours = 160;
    constexpr double nearlyAll = 0.9;
    const auto fit = [&](const std::vector<std::size_t>& neighbours) {
        PlaneSums sums;
        sums.add(points[start]);
        for (const std::size_t i : neighbours)
            sums.add(points[i]);
        sums.fit(plane.centre, plane.normal);
        const auto on = std::ranges::count_if(
            neighbours, [&](std::size_t i) { return std::abs(plane.offsetOf(points[i])) <= exactness_; });
        return static_cast<double>(on) >= nearlyAll * static_cast<double>(neighbours.size());
    };
    std::vector<std::size_t> neighbours = NearestAcrossLines(start, points);
    if (neighbours.size() != neighboursInLine) return !neighbours.empty() && fit(neighbours);
    neighbours = NearestTo(start, points, mostNeighbours);
    for (; neighbours.size() >= neighboursInLine; neighbours.resize(neighbours.size() / 2)) {
        if (fit(neighbours)) return true;
        // Around a corner, fewer of them lie in a single line, and in the plane of the scanner's beam.
        if (inLines_) return false;
    }
    return false;
}

/// A pick in a section may lie a little beside the surface, and then even outside of the grid.
RyGePoint3d PlaneSearch::onSurface(const RyGePoint3d& pick, const RyGeVector3d& normal)
{
    BBox box = grid_.GetBoundingBox();
    if (!(box.distanceTo(pick) <= rules_.distance)) return pick;
    box.grow(-3e-8 * box.sides().length());
    const RyGePoint3d inside = {std::clamp(pick.x, box.minimum.x, box.maximum.x),
                                std::clamp(pick.y, box.minimum.y, box.maximum.y),
                                std::clamp(pick.z, box.minimum.z, box.maximum.z)};
    const Growth picked = {.centre = pick, .normal = normal};
    RyGePoint3d nearest = inside;
    double least = std::numeric_limits<double>::infinity();
    for (const int i : pointsAround(inside, data_.size())) {
        const RyGePoint3d p = points_[static_cast<std::size_t>(i)];
        const double offset = std::abs(picked.offsetOf(p)), distance = p.distanceTo(pick);
        if (!(offset <= rules_.distance) || !fits(picked, i)) continue;
        if (offset <= exactness_) return inside;
        if (distance >= least) continue;
        least = distance;
        nearest = p;
    }
    return nearest;
}

ErrorCode PlaneSearch::extend(const RyGePoint3d& pick, PlaneInfo& plane, Progress& progress)
{
    const RyGePoint3d p = onSurface(pick, plane.normal);
    PCXYZSpace::Place start = {};
    if (grid_.GetGrid(p, start.i, start.j, start.k) == nullptr) return ErrorCode::Failed;
    Growth growth = {.centre = p, .normal = plane.normal, .middles = {p}};
    for (const RyGePoint3d& known : plane.points)
        growth.sums.add(known);
    // Those of a single cell may lie in one line of the scanner, which tells no plane.
    grid_.ForEachNeighbour(start,
                           [&](const PCXYZSpace::Place&, PCIndexGrid& cell) { addPoints(cell, p, growth); });
    const ErrorCode code = grow(growth, progress);
    const std::vector<RyGePoint3d> points = pointsAt(growth.indices);
    plane.points.insert(plane.points.end(), points.begin(), points.end());
    plane.centre = growth.centre;
    plane.normal = growth.normal;
    return code;
}

}  // namespace Norvane::Ko::detail
