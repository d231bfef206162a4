#include "norvane/Algorithm/PrimitiveShape/AutoCylinderDetectHandle.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <memory>
#include <numbers>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderSums.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/grids/PCXYZSpace.h"
#include "norvane/core/numeric/RandomDraws.h"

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

enum class Start { Afresh, FromShape };

/// Fits the cylinder to its points; leaves it alone when that fails.
bool Fit(CylinderCandidate& candidate, Start start, bool withRange = false)
{
    CylinderPrimitive primitive;
    if (start == Start::FromShape) primitive = CylinderPrimitive(candidate.shape);
    primitive.SetInitType(CynFitInitType::NormalCovariance);
    const std::unique_ptr<const PrimitiveShape> fit(primitive.LSFit2(
        candidate.points.data(), candidate.points.size(), candidate.normals.data(), withRange));
    if (fit) candidate.shape = primitive.shape;
    return fit != nullptr;
}

class AutoCylinderDetectHandle {
public:
    AutoCylinderDetectHandle(PCDataBase& data, const AutoCylinderOption& option, double spacing)
        : points_(data.getPoints()),
          normals_(data.getNormals()),
          option_(option),
          tolerance_{2.0 * spacing, cosOf20Degrees}
    {
        constexpr double spacingsPerCell = 20.0;
        grid_.BuildGrid(data, spacingsPerCell * spacing);
    }

    ErrorCode detectAll(std::vector<CylinderCandidate>& found, Progress& progress)
    {
        const int columns = grid_.GetSizeX() * grid_.GetSizeY();
        ProgressTicker ticker(progress, static_cast<std::uint64_t>(columns));
        for (int column = 0; column < columns; ++column) {
            if (ticker.tick(static_cast<std::uint64_t>(column))) return ErrorCode::Cancelled;
            for (int k = 0; k < grid_.GetSizeZ(); ++k) {
                const PCXYZSpace::Place place = {column / grid_.GetSizeY(), column % grid_.GetSizeY(), k};
                CylinderCandidate candidate;
                if (!findSeed(cellAt(place), candidate)) continue;
                const ErrorCode grown = grow(place, candidate, progress);
                if (grown == ErrorCode::Cancelled) return grown;
                if (grown == ErrorCode::Success && complete(candidate)) found.push_back(std::move(candidate));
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

    bool findSeed(PCIndexGrid& cell, CylinderCandidate& seed) const;
    ErrorCode grow(const PCXYZSpace::Place& seed, CylinderCandidate& candidate, Progress& progress);
    ErrorCode growFrom(const PCXYZSpace::Place& start, Growth& growth, Progress& progress);
    bool addPoints(PCIndexGrid& cell, Growth& growth) const;
    bool complete(CylinderCandidate& candidate) const;
    bool verify(CylinderCandidate& candidate) const;
    const std::vector<Point3d>& points_;
    const std::vector<Vector3d>& normals_;
    const AutoCylinderOption& option_;
    CylinderTolerance tolerance_;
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
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;
    for (int i : cell.GetPtIndices()) {
        hostPoints.push_back(points_[i]);
        points.push_back(ToRyGePoint3d(points_[i]));
        normals.push_back(ToRyGeVector3d(normals_[i]));
    }
    PCDataDefault data(std::move(hostPoints));
    const double spacing = data.getDensity(count, 6);

    std::vector<std::size_t> neighbours, inliers, best;
    std::vector<bool> tried(count, false);
    for (std::uint32_t draw : FirstDraws<mostTrials>()) {
        const std::size_t start = draw % count;
        if (tried[start]) continue;
        tried[start] = true;
        data.getRadiusNeighbours(start, sampleRadius * spacing, neighbours);
        neighbours.resize(std::min(neighbours.size(), largestSample));
        if (neighbours.size() < fewestPoints) continue;

        const auto gather = [&](const std::vector<std::size_t>& positions) {
            CylinderCandidate gathered;
            for (std::size_t i : positions) {
                gathered.points.push_back(points[i]);
                gathered.normals.push_back(normals[i]);
            }
            return gathered;
        };
        CylinderCandidate sample = gather(neighbours);
        const auto isInlier = [&](std::size_t i) {
            return tolerance_.accepts(sample.shape, points[i], normals[i]);
        };
        if (!Fit(sample, Start::Afresh) || !hasValidRadius(sample.shape) ||
            !std::ranges::all_of(neighbours, isInlier))
            continue;

        inliers.clear();
        for (std::size_t i = 0; i < count; ++i) {
            if (isInlier(i)) inliers.push_back(i);
        }
        if (inliers.size() <= best.size()) continue;
        CylinderCandidate proposal = gather(inliers);
        proposal.shape = sample.shape;
        if (!Fit(proposal, Start::FromShape)) continue;
        seed = std::move(proposal);
        best = inliers;
        if (best.size() == count) break;
    }
    if (best.empty() || static_cast<int>(best.size()) < option_.minVoxelPoints || !hasValidRadius(seed.shape))
        return false;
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
        candidate.points.push_back(p);
        candidate.normals.push_back(normal);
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

/// Fits a grown cylinder to all its points. False when it is none worth telling.
bool AutoCylinderDetectHandle::complete(CylinderCandidate& candidate) const
{
    const double pointCount = static_cast<double>(candidate.points.size());
    const double support = std::floor(
        std::min(option_.minPoints, static_cast<double>(points_.size()) * option_.minSizePercent * 0.01));
    if (option_.filterSmall && pointCount <= support) return false;
    Fit(candidate, Start::FromShape);
    return hasValidRadius(candidate.shape) && verify(candidate);
}

/// Whether enough points lie close to the cylinder and cover enough of its turn. Fits it to these points
/// alone.
bool AutoCylinderDetectHandle::verify(CylinderCandidate& candidate) const
{
    const CylinderTolerance close = {0.5 * tolerance_.distance, tolerance_.cosine};
    CylinderCandidate kept;
    kept.shape = candidate.shape;
    for (std::size_t i = 0; i < candidate.points.size(); ++i) {
        if (!close.accepts(candidate.shape, candidate.points[i], candidate.normals[i])) continue;
        kept.points.push_back(candidate.points[i]);
        kept.normals.push_back(candidate.normals[i]);
    }
    const double outliers = static_cast<double>(candidate.points.size() - kept.points.size());
    if (outliers / static_cast<double>(candidate.points.size()) >= option_.cylinderValue5) return false;

    Fit(kept, Start::FromShape, true);
    candidate.shape = kept.shape;
    const double turn = candidate.shape.endAngle - candidate.shape.startAngle;
    return (turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn) >= std::numbers::pi * option_.cylinderValue4;
}

}  // namespace

ErrorCode DetectAllCylinders(PCDataBase& data, const AutoCylinderOption& option,
                             std::vector<CylinderCandidate>& found, Progress& progress)
{
    if (!data.hasNormals()) return ErrorCode::InvalidInput;
    const double spacing = data.getDensity(1000, 6);
    if (!(spacing > 0.0 && std::isfinite(spacing))) return ErrorCode::InvalidInput;
    return AutoCylinderDetectHandle(data, option, spacing).detectAll(found, progress);
}

}  // namespace Norvane::Ko::detail
