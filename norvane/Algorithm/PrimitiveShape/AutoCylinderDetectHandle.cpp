#include "norvane/Algorithm/PrimitiveShape/AutoCylinderDetectHandle.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numbers>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderSums.h"
#include "norvane/Algorithm/PrimitiveShape/RadiusStep.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/grids/PCXYZSpace.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/operations/PointSpacing.h"

namespace Norvane::Ko::detail {

namespace {

/// How near a point and its normal must be to a cylinder to belong to it.
struct CylinderTolerance {
    double distance;
    double cosine;

    bool accepts(const PrimitiveShapesNS::Cylinder& cylinder, const RyGePoint3d& p,
                 const RyGeVector3d& normal) const
    {
        const RyGeVector3d d = p - cylinder.axisPoint;
        const RyGeVector3d across = d - d.dotProduct(cylinder.axis) * cylinder.axis;
        const double length = across.length();
        return std::abs(length - cylinder.radius) <= distance &&
               std::abs(across.dotProduct(normal)) >= cosine * length;
    }
};

/// Whether all points lie in one row around a cylinder, as computed ones may: no fit finds its axis there.
bool IsSingleRow(const SurfaceRegion& sample)
{
    constexpr double alongRow = 0.1;
    if (SpreadOfCurvedSurface(sample.points)) return false;
    PlaneFitRecord plane;
    FitPlane(plane, sample.points.data(), sample.size());
    return std::ranges::all_of(sample.normals, [&](const RyGeVector3d& normal) {
        return std::abs(normal.dotProduct(plane.normal)) < alongRow;
    });
}

/// Fits a cylinder to the few points of a sample. False when they determine none.
bool FitSample(CylinderCandidate& sample)
{
    CylinderFitting fitter;
    fitter.SetData(sample.points.data(), sample.normals.data(), sample.size());
    if (!fitter.NormalCovarianceInit() || !fitter.Refine()) return false;
    sample.shape = fitter.cylinder;
    return true;
}

/// Fits the cylinder to its points, starting from what it is; leaves it alone when that fails.
bool Refit(CylinderCandidate& candidate, bool withRange = false)
{
    CylinderPrimitive primitive(candidate.shape);
    if (!FitRegion(primitive, candidate, withRange)) return false;
    candidate.shape = primitive.shape;
    return true;
}

/// How many of the outermost points are strays beyond the end of a pipe, given the distances of all from the
/// outermost, ascending along the axis. There the points suddenly get far sparser and stay so; towards an end
/// far from the scanner they do so bit by bit, and behind a gap they are dense again.
std::size_t CountStraysBeyondEnd(const std::vector<double>& distances)
{
    constexpr std::size_t few = 3, fewestToCompare = 30;
    constexpr double farSparser = 10.0, mostStrays = 0.03;
    for (auto n = static_cast<std::size_t>(mostStrays * static_cast<double>(distances.size())); n > 0; --n) {
        const std::size_t compared = std::max(fewestToCompare, 2 * n);
        if (n + compared >= distances.size()) continue;
        const double step = (distances[n + compared] - distances[n]) / static_cast<double>(compared);
        const auto areSparse = [&](std::size_t next) {
            return distances[n] - distances[n - next] > farSparser * step * static_cast<double>(next);
        };
        if (areSparse(n) && areSparse(std::min(n, few))) return n;
    }
    return 0;
}

/// The candidate without stray points beyond its ends, which would make it too long.
CylinderCandidate WithoutStraysBeyondEnds(const CylinderCandidate& candidate)
{
    const PrimitiveShapesNS::Cylinder& shape = candidate.shape;
    std::vector<std::pair<double, std::size_t>> heights;
    for (std::size_t i = 0; i < candidate.size(); ++i)
        heights.emplace_back((candidate.points[i] - shape.axisPoint).dotProduct(shape.axis), i);
    std::ranges::sort(heights);
    const auto countStrays = [](const auto& fromEnd) {
        std::vector<double> distances;
        for (const auto& [height, i] : fromEnd)
            distances.push_back(std::abs(height - fromEnd.front().first));
        return CountStraysBeyondEnd(distances);
    };
    const std::size_t below = countStrays(heights);
    std::ranges::reverse(heights);
    const std::size_t above = countStrays(heights);

    CylinderCandidate rest;
    rest.shape = shape;
    for (std::size_t k = above; k + below < heights.size(); ++k)
        rest.append(candidate, heights[k].second);
    return rest;
}

/// Behind a reducer a cylinder grows on along the next pipe, whose radius may differ by less than the
/// tolerance. Answers the pipes apart, without what lies between them.
std::vector<CylinderCandidate> PartBySize(CylinderCandidate candidate, const CylinderTolerance& tolerance)
{
    std::vector<CylinderCandidate> parts = {std::move(candidate)};
    for (std::size_t k = 0; k < parts.size();) {
        const PrimitiveShapesNS::Cylinder whole = parts[k].shape;
        const std::optional<RadiusStep> step = FindRadiusStep(whole, parts[k].points);
        if (!step) {
            ++k;
            continue;
        }
        CylinderCandidate below, above;
        below.shape = step->below;
        above.shape = step->above;
        for (std::size_t i = 0; i < parts[k].size(); ++i) {
            const double height = (parts[k].points[i] - whole.axisPoint).dotProduct(whole.axis);
            CylinderCandidate& part = height > step->height ? above : below;
            if (tolerance.accepts(part.shape, parts[k].points[i], parts[k].normals[i]))
                part.append(parts[k], i);
        }
        parts[k] = std::move(below);
        parts.push_back(std::move(above));
    }
    return parts;
}

class AutoCylinderDetectHandle {
public:
    AutoCylinderDetectHandle(PCDataBase& data, const AutoCylinderOption& option, double spacing)
        : points_(data.getPoints()),
          normals_(data.getNormals()),
          option_(option),
          spacing_(data, SpacingBy::six),
          leastSpacing_(ReachOfNoise(data)),
          lowest_(LowestCylinder(data)),
          tolerance_{2.0 * std::max(spacing, leastSpacing_), cosOf20Degrees},
          cellSize_(20.0 * std::max(spacing, leastSpacing_))
    {
        BBox box = BoxWithoutStrays(data);
        grid_.BuildGrid(data, box, cellSize_);
    }

    ErrorCode detectAll(std::vector<CylinderCandidate>& found, Progress& progress)
    {
        ProgressTicker ticker(progress, grid_.GetCellCount());
        for (std::size_t n = 0; n < grid_.GetCellCount(); ++n) {
            if (ticker.tick(n)) return ErrorCode::Cancelled;
            const PCXYZSpace::Place place = grid_.PlaceOf(n);
            // What bends a little may come first: the rest of the cell can still hold a cylinder.
            for (CylinderCandidate candidate; findSeed(cellAt(place), candidate); candidate = {}) {
                const ErrorCode grown = grow(place, candidate, progress);
                if (grown == ErrorCode::Cancelled) return grown;
                if (grown != ErrorCode::Success || !isLarge(candidate)) continue;
                Refit(candidate);
                for (CylinderCandidate& pipe : PartBySize(std::move(candidate), closeTolerance())) {
                    if (isLarge(pipe) && hasValidRadius(pipe.shape) && verify(pipe))
                        keep(std::move(pipe), found);
                }
            }
        }
        return ErrorCode::Success;
    }

private:
    static constexpr double cosOf20Degrees = 0.9396926207859084;
    /// Flag of a cell that the growing cylinder has been through.
    static constexpr int visited = 1;

    /// A cylinder that takes up points, and their sums for its next fit.
    struct Growth {
        CylinderCandidate& candidate;
        CylinderSums sums;
        int pointsSinceFit = 0;
        bool hasValidRadius = true;
        std::vector<PCIndexGrid*> visitedCells = {};
    };

    PCIndexGrid& cellAt(const PCXYZSpace::Place& place) { return *grid_.GetGrid(place.i, place.j, place.k); }
    bool hasValidRadius(const PrimitiveShapesNS::Cylinder& cylinder) const
    {
        return cylinder.radius >= option_.cylinderValue2 && cylinder.radius <= option_.cylinderValue1;
    }

    /// For the points of a cylinder that has grown.
    CylinderTolerance closeTolerance() const { return {0.5 * tolerance_.distance, tolerance_.cosine}; }

    bool findSeed(PCIndexGrid& cell, CylinderCandidate& seed) const;
    ErrorCode grow(const PCXYZSpace::Place& seed, CylinderCandidate& candidate, Progress& progress);
    ErrorCode growFrom(const PCXYZSpace::Place& start, Growth& growth, Progress& progress);
    bool addPoints(PCIndexGrid& cell, Growth& growth) const;
    bool isLarge(const CylinderCandidate& candidate) const;
    bool verify(CylinderCandidate& candidate) const;
    double coveredTurn(const CylinderCandidate& candidate) const;
    double spacingOn(const CylinderCandidate& candidate) const;
    bool isPartOf(const CylinderCandidate& candidate, const CylinderCandidate& cylinder) const;
    void keep(CylinderCandidate candidate, std::vector<CylinderCandidate>& found) const;

    const std::vector<Point3d>& points_;
    const std::vector<Vector3d>& normals_;
    const AutoCylinderOption& option_;
    PointSpacing spacing_;
    /// Points that lie closer together than this tell no more about a surface.
    double leastSpacing_;
    double lowest_;
    CylinderTolerance tolerance_;
    double cellSize_;
    PCXYZSpace grid_;
};

/// The cylinder that explains most points of a cell, tried from up to 52 small neighbourhoods. Takes its
/// points out of the cell.
bool AutoCylinderDetectHandle::findSeed(PCIndexGrid& cell, CylinderCandidate& seed) const
{
    constexpr std::size_t mostTrials = 52, fewestPoints = 6, largestSample = 500;
    constexpr double sampleRadius = 2.5;  // in point spacings of the cell
    const std::size_t count = cell.GetPtIndices().size();
    if (count < fewestPoints) return false;

    std::vector<Point3d> hostPoints;
    SurfaceRegion all;
    for (int i : cell.GetPtIndices()) {
        hostPoints.push_back(points_[i]);
        all.append(static_cast<std::size_t>(i), ToRyGePoint3d(points_[i]), ToRyGeVector3d(normals_[i]));
    }
    PCDataDefault data(std::move(hostPoints));
    const double spacing = std::max(MeanSpacing(data, SpacingBy::six, count), leastSpacing_);
    // Across a scanner's lines, too.
    const double reach = sampleRadius * std::max(spacing, spacing_.at(all.points[count / 2]));

    std::vector<std::size_t> neighbours, inliers, best;
    std::vector<bool> tried(count, false);
    for (std::uint32_t draw : FirstDraws<mostTrials>()) {
        const std::size_t start = draw % count;
        if (tried[start]) continue;
        tried[start] = true;
        const auto gather = [&](const std::vector<std::size_t>& positions) {
            CylinderCandidate gathered;
            for (std::size_t i : positions)
                gathered.append(all, i);
            return gathered;
        };
        const auto sampleWithin = [&](double radius) {
            data.getRadiusNeighbours(start, radius, neighbours);
            neighbours.resize(std::min(neighbours.size(), largestSample));
            return gather(neighbours);
        };
        CylinderCandidate sample = sampleWithin(reach);
        if (sample.size() < fewestPoints) continue;
        if (IsSingleRow(sample)) sample = sampleWithin(2.0 * reach);
        const auto isInlier = [&](std::size_t i) {
            return tolerance_.accepts(sample.shape, all.points[i], all.normals[i]);
        };
        if (!FitSample(sample) || !hasValidRadius(sample.shape) || !std::ranges::all_of(neighbours, isInlier))
            continue;

        inliers.clear();
        for (std::size_t i = 0; i < count; ++i) {
            if (isInlier(i)) inliers.push_back(i);
        }
        if (inliers.size() <= best.size()) continue;
        CylinderCandidate proposal = gather(inliers);
        proposal.shape = sample.shape;
        if (!Refit(proposal) || !hasValidRadius(proposal.shape)) {
            // A wall, which only looked bent around the sample: its other points needn't be tried.
            for (const std::size_t i : inliers)
                tried[i] = true;
            continue;
        }
        seed = std::move(proposal);
        best = inliers;
        if (best.size() == count) break;
    }
    if (best.empty() || static_cast<int>(best.size()) < option_.minVoxelPoints) return false;
    cell.RemoveAt(best);
    return true;
}

/// Lets the cylinder take up points cell by cell, beginning around its seed. Failed when its radius gets out
/// of range.
ErrorCode AutoCylinderDetectHandle::grow(const PCXYZSpace::Place& seed, CylinderCandidate& candidate,
                                         Progress& progress)
{
    Growth growth = {candidate, CylinderSums(candidate.shape)};
    for (const RyGePoint3d& p : candidate.points)
        growth.sums.add(p);
    cellAt(seed).SetFlag(visited);
    growth.visitedCells.push_back(&cellAt(seed));

    ErrorCode code = ErrorCode::Success;
    grid_.ForEachNeighbour(seed, [&](const PCXYZSpace::Place& place, PCIndexGrid& cell) {
        if (code != ErrorCode::Success) return;
        if (!growth.hasValidRadius) {
            code = ErrorCode::Failed;
        } else if (!cell.IsFlag(visited) && addPoints(cell, growth)) {
            code = growFrom(place, growth, progress);
        }
    });
    for (PCIndexGrid* cell : growth.visitedCells)
        cell->ClearFlag();
    return code;
}

ErrorCode AutoCylinderDetectHandle::growFrom(const PCXYZSpace::Place& start, Growth& growth,
                                             Progress& progress)
{
    constexpr std::size_t questionInterval = 256;
    std::deque<PCXYZSpace::Place> waiting;
    const auto queueNeighbours = [&](const PCXYZSpace::Place& place) {
        grid_.ForEachNeighbour(place, [&](const PCXYZSpace::Place& neighbour, const PCIndexGrid& cell) {
            if (!cell.IsFlag(visited)) waiting.push_back(neighbour);
        });
    };
    queueNeighbours(start);
    for (std::size_t visits = 0; !waiting.empty(); ++visits) {
        if (visits % questionInterval == 0 && progress.isCancelled()) return ErrorCode::Cancelled;
        const PCXYZSpace::Place place = waiting.front();
        waiting.pop_front();
        if (addPoints(cellAt(place), growth)) queueNeighbours(place);
    }
    return ErrorCode::Success;
}

/// Moves the points of a cell that lie on the cylinder to it. False when there are none, and when the radius
/// gets out of range.
bool AutoCylinderDetectHandle::addPoints(PCIndexGrid& cell, Growth& growth) const
{
    CylinderCandidate& candidate = growth.candidate;
    cell.SetFlag(visited);
    growth.visitedCells.push_back(&cell);
    growth.hasValidRadius = true;
    const std::vector<int>& indices = cell.GetPtIndices();
    if (indices.size() < 2) return false;

    std::vector<std::size_t> accepted;
    for (std::size_t position = 0; position < indices.size() && growth.hasValidRadius; ++position) {
        const RyGePoint3d p = ToRyGePoint3d(points_[indices[position]]);
        const RyGeVector3d normal = ToRyGeVector3d(normals_[indices[position]]);
        if (!tolerance_.accepts(candidate.shape, p, normal)) continue;
        candidate.append(static_cast<std::size_t>(indices[position]), p, normal);
        growth.sums.add(p);
        accepted.push_back(position);
        if (++growth.pointsSinceFit <= option_.cylinderCount) continue;
        growth.sums.refit(candidate.shape);
        growth.pointsSinceFit = 0;
        growth.hasValidRadius = hasValidRadius(candidate.shape);
    }
    cell.RemoveAt(accepted);
    return growth.hasValidRadius && !accepted.empty();
}

/// Whether so many points are worth telling.
bool AutoCylinderDetectHandle::isLarge(const CylinderCandidate& candidate) const
{
    const double support = std::floor(
        std::min(option_.minPoints, static_cast<double>(points_.size()) * option_.minSizePercent * 0.01));
    return !option_.filterSmall || static_cast<double>(candidate.size()) > support;
}

/// Whether enough points lie close to the cylinder and cover enough of its turn. Fits it to these points
/// alone.
bool AutoCylinderDetectHandle::verify(CylinderCandidate& candidate) const
{
    const CylinderTolerance close = closeTolerance();
    CylinderCandidate kept;
    kept.shape = candidate.shape;
    for (std::size_t i = 0; i < candidate.points.size(); ++i) {
        if (!close.accepts(candidate.shape, candidate.points[i], candidate.normals[i])) continue;
        kept.append(candidate, i);
    }
    const double outliers = static_cast<double>(candidate.points.size() - kept.points.size());
    if (outliers / static_cast<double>(candidate.points.size()) >= option_.cylinderValue5) return false;

    kept = WithoutStraysBeyondEnds(kept);
    Refit(kept, true);
    candidate.shape = kept.shape;
    return coveredTurn(kept) >= std::numbers::pi * option_.cylinderValue4 &&
           IsCylinder(CylinderPrimitive(candidate.shape), kept, leastSpacing_ > 0.0, lowest_);
}

/// The part of the turn that the points leave no doubt about: where they stand along the cylinder as densely
/// as on a surface. Some single points in a corner lie on a cylinder by chance.
double AutoCylinderDetectHandle::coveredTurn(const CylinderCandidate& candidate) const
{
    // Two spacings wide, so that hardly any is empty by chance.
    constexpr double stripWidth = 2.0, leastShare = 0.1, fewestPoints = 2.0;
    constexpr int fewestStrips = 12, mostStrips = 360;
    const PrimitiveShapesNS::Cylinder& shape = candidate.shape;
    const double spacing = spacingOn(candidate), turn = 2.0 * std::numbers::pi;
    const int strips =
        std::clamp(static_cast<int>(turn * shape.radius / (stripWidth * spacing)), fewestStrips, mostStrips);
    std::vector<double> counts(static_cast<std::size_t>(strips));
    const PlaneFrame across(shape.axisPoint, shape.axis);
    for (const RyGePoint3d& p : candidate.points) {
        const RyGePoint2d q = across.project(p);
        const double angle = std::atan2(q.y, q.x) + std::numbers::pi;
        ++counts[std::min(counts.size() - 1, static_cast<std::size_t>(angle / turn * strips))];
    }
    const double width = turn * shape.radius / strips;
    const double fewest = std::max(fewestPoints, leastShare * width * shape.length / (spacing * spacing));
    int longest = 0, run = 0;
    for (int k = 0; k < 2 * strips && longest < strips; ++k) {
        run = counts[static_cast<std::size_t>(k % strips)] >= fewest ? run + 1 : 0;
        longest = std::max(longest, run);
    }
    return turn * longest / strips;
}

/// A typical point spacing on the cylinder.
double AutoCylinderDetectHandle::spacingOn(const CylinderCandidate& candidate) const
{
    constexpr std::size_t samples = 9;
    if (candidate.points.empty()) return leastSpacing_;
    std::vector<double> spacings;
    for (std::size_t k = 0; k < samples; ++k)
        spacings.push_back(spacing_.at(candidate.points[k * candidate.size() / samples]));
    return std::max(MedianOf(std::move(spacings)), leastSpacing_);
}

/// Whether the candidate is a part of the cylinder: points that its growth left behind.
bool AutoCylinderDetectHandle::isPartOf(const CylinderCandidate& candidate,
                                        const CylinderCandidate& cylinder) const
{
    constexpr double cosOf5Degrees = 0.9961946980917455;
    const PrimitiveShapesNS::Cylinder &part = candidate.shape, &whole = cylinder.shape;
    const double gap = std::abs((part.axisPoint - whole.axisPoint).dotProduct(whole.axis)) -
                       0.5 * (part.length + whole.length);
    if (std::abs(part.axis.dotProduct(whole.axis)) < cosOf5Degrees || gap > cellSize_) return false;
    std::size_t shared = 0;
    for (std::size_t i = 0; i < candidate.size(); ++i)
        shared += tolerance_.accepts(whole, candidate.points[i], candidate.normals[i]);
    if (2 * shared < candidate.size()) return false;
    std::vector<RyGePoint3d> both = cylinder.points;
    both.insert(both.end(), candidate.points.begin(), candidate.points.end());
    return !FindRadiusStep(whole, both);
}

/// Adds a cylinder to those found, or its points to the one that it is a part of.
void AutoCylinderDetectHandle::keep(CylinderCandidate candidate, std::vector<CylinderCandidate>& found) const
{
    const auto whole = std::ranges::find_if(
        found, [&](const CylinderCandidate& cylinder) { return isPartOf(candidate, cylinder); });
    if (whole == found.end()) {
        found.push_back(std::move(candidate));
        return;
    }
    for (std::size_t i = 0; i < candidate.size(); ++i)
        whole->append(candidate, i);
    CylinderCandidate joined = WithoutStraysBeyondEnds(*whole);
    if (Refit(joined, true)) whole->shape = joined.shape;
}

}  // namespace

ErrorCode DetectAllCylinders(PCDataBase& data, const AutoCylinderOption& option,
                             std::vector<CylinderCandidate>& found, Progress& progress)
{
    if (!data.hasNormals()) return ErrorCode::InvalidInput;
    const double spacing = MeanSpacing(data, SpacingBy::six);
    if (!(spacing > 0.0 && std::isfinite(spacing))) return ErrorCode::InvalidInput;
    return AutoCylinderDetectHandle(data, option, spacing).detectAll(found, progress);
}

}  // namespace Norvane::Ko::detail
