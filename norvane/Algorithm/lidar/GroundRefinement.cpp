/*
 * Evens out terrain points and extends the ground to points that a filter left out. Both steps
 * look for neighbours in the plan, then repeat passes that change their data in place, until a
 * pass changes nothing or the passes run out. Growing needs records that already have some ground:
 * it collects the other points with their neighbours once, sorts them from low to high, and
 * measures each against the ground found so far. Points are only ever added to the ground, never
 * taken back.
 */
#include "norvane/Algorithm/lidar/GroundRefinement.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/lidar/PlanCells.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/neighbours/KNNProducer.h"

namespace Norvane::Ko::detail {

namespace {

/// Points that may turn out to be ground, each with its neighbours in the plan.
struct Candidates {
    struct Candidate {
        std::uint32_t point;
        // Where its `neighbourCount` entries begin in the shared list. With 30 each, those of the
        // third candidate begin at 60. Sorting the candidates leaves these positions valid.
        std::size_t firstNeighbour;
    };
    std::vector<Candidate> list;
    std::vector<std::uint32_t> neighbours;
    std::size_t neighbourCount = 0;

    std::span<const std::uint32_t> neighboursOf(const Candidate& candidate) const
    {
        return std::span(neighbours).subspan(candidate.firstNeighbour, neighbourCount);
    }
};

/// All points that are not ground yet, low ones first: so they come in the same order, whatever that of the
/// records is. Those on walls are listed apart.
ErrorCode FindCandidates(std::span<const PCPoint> records, std::span<const std::uint32_t> points,
                         Candidates& candidates, std::vector<std::uint32_t>& walls, Progress& progress)
{
    constexpr std::size_t mostNeighbours = 30;
    const std::vector<RyGePoint3d> plan = PlanPositions(records, points);
    KNNProducer index(&plan);
    // A point has at most all the others as neighbours: 11 points give 10 each.
    candidates.neighbourCount = std::min(mostNeighbours, points.size() - 1);
    index.SetK(mostNeighbours);

    const auto isCandidate = [&](std::uint32_t i) { return records[i].classCode != groundClass; };
    const auto count = static_cast<std::size_t>(std::ranges::count_if(points, isCandidate));
    candidates.list.reserve(count);
    candidates.neighbours.reserve(count * candidates.neighbourCount);
    std::vector<std::size_t> found;
    ProgressTicker ticker(progress, points.size());
    std::size_t done = 0;
    for (const std::size_t i : index.spatialOrder()) {
        if (ticker.tick(done++)) return ErrorCode::Cancelled;
        if (!isCandidate(points[i])) continue;
        const Candidates::Candidate candidate{points[i], candidates.neighbours.size()};
        index.ProduceKNN(i, found, false);
        // The search answers positions in `points`; they are stored as record numbers, which is
        // what the growth reads.
        for (std::size_t n = 0; n < candidates.neighbourCount; ++n)
            candidates.neighbours.push_back(points[found[n]]);
        const auto isFoot = [&](std::uint32_t j) {
            return IsWallBetween(records[j].position, records[points[i]].position);
        };
        if (std::ranges::any_of(candidates.neighboursOf(candidate), isFoot)) {
            // Gives the places back, so that the next candidate's neighbours start where these
            // did.
            candidates.neighbours.resize(candidate.firstNeighbour);
            walls.push_back(points[i]);
        } else {
            candidates.list.push_back(candidate);
        }
    }
    std::ranges::sort(candidates.list, IsLower, [&](const auto& c) { return records[c.point].position; });
    return ErrorCode::Success;
}

/// How high `p` lies above the ground among the points around it: above their mean height, or if that is
/// less, above their plane, as slopes go on. Not a number without any ground.
double HeightAboveGround(std::span<const PCPoint> records, const Point3d& p,
                         std::span<const std::uint32_t> around)
{
    // Three points have a plane through them wherever they lie, and a few ones one as steep as a quarry's
    // face.
    constexpr double fewestForPlane = 4.0, shareForFace = 0.4, steepestSlope = 1.0;
    double count = 0.0;
    RyGeVector3d sum;
    Scatter products;
    for (const std::uint32_t i : around) {
        if (records[i].classCode != groundClass) continue;
        const Point3d& q = records[i].position;
        // Taken relative to `p`, which puts `p` at the origin. That keeps the products small for
        // large coordinates, and the plane's height at `p` is simply its value at 0.
        const RyGeVector3d d{q.x - p.x, q.y - p.y, q.z - p.z};
        sum += d;
        products.add(d);
        count += 1.0;
    }
    // Without ground this is infinity times 0, which is not a number and passes through to the
    // caller.
    const RyGeVector3d mean = 1.0 / count * sum;
    if (!(count >= fewestForPlane)) return -mean.z;

    // Sums of products around the mean, from those around `p`: the sum of x * x less sum.x *
    // mean.x, and so on.
    const double xx = products.xx - sum.x * mean.x, xy = products.xy - sum.x * mean.y;
    const double yy = products.yy - sum.y * mean.y, determinant = xx * yy - xy * xy;
    const double xz = products.xz - sum.x * mean.z, yz = products.yz - sum.y * mean.z;
    // The least-squares plane z = slopeX * x + slopeY * y + constant. Ground points in one line
    // can make the determinant 0 and the slopes infinite or not a number; the negated comparison
    // below then falls back to the mean height.
    const double slopeX = (xz * yy - yz * xy) / determinant, slopeY = (yz * xx - xz * xy) / determinant;
    // Of 30 points around, 12 must be ground before `steepestGround` is the limit. With fewer, the
    // plane may rise by 1 per unit of length at most.
    const bool mayBeFace = count >= shareForFace * static_cast<double>(around.size());
    if (!(std::hypot(slopeX, slopeY) <= (mayBeFace ? steepestGround : steepestSlope))) return -mean.z;
    // The smaller of the heights above the mean and above the plane. For a slope of 0.5 along x
    // with its mean at x = -2, z = -1, `p` lies 1 above the mean but min(0, -1) + 1 = 0 above the
    // plane: it continues the slope.
    return std::min(0.0, slopeX * mean.x + slopeY * mean.y) - mean.z;
}

}  // namespace

ErrorCode SmoothTerrainPoints(std::vector<RyGePoint3d>& terrainPoints, double cellSize, Progress& progress)
{
    constexpr int passes = 3;
    constexpr double reachInCells = 2.1, tolerance = 0.05;
    // The index sees only this flat copy, so distances are horizontal and stay valid while the
    // heights change.
    std::vector<RyGePoint3d> plan = terrainPoints;
    for (RyGePoint3d& p : plan)
        p.z = 0.0;
    KNNProducer index(&plan);
    ProgressTicker ticker(progress, passes * terrainPoints.size());
    std::size_t done = 0;
    std::vector<std::size_t> around;
    bool isSettled = false;
    for (int pass = 0; pass < passes && !isSettled; ++pass) {
        isSettled = true;
        for (std::size_t i = 0; i < terrainPoints.size(); ++i) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            // On a regular grid this takes in cells two steps straight on, but not those two steps
            // along and one across, at 2.24.
            index.ProduceFRKNN(i, reachInCells * cellSize, around, false);
            double sum = 0.0;
            for (const std::size_t j : around)
                sum += terrainPoints[j].z;
            const double mean = sum / static_cast<double>(around.size());
            // A point at 5.00 stays with a mean of 5.04 and moves with one of 5.10. If `around` is
            // empty the mean is not a number, and the point stays as well.
            if (!(std::abs(terrainPoints[i].z - mean) > tolerance)) continue;
            // Written at once, so points later in the same pass already average the new height.
            terrainPoints[i].z = mean;
            isSettled = false;
        }
    }
    return ErrorCode::Success;
}

ErrorCode GrowGround(std::span<PCPoint> records, std::span<const std::uint32_t> points,
                     std::vector<std::uint32_t>& walls, Progress& progress)
{
    constexpr int passes = 10;
    constexpr double highest = 0.3;
    const ProgressTicker completion(progress, 1);
    Progress search, growth;
    progress.createSubProgress(0.8, search);
    Candidates candidates;
    const ErrorCode code = FindCandidates(records, points, candidates, walls, search);
    if (code != ErrorCode::Success) return code;

    progress.createSubProgress(0.2, growth);
    ProgressTicker ticker(growth, passes * candidates.list.size());
    std::size_t done = 0;
    bool isSettled = false;
    for (int pass = 0; pass < passes && !isSettled; ++pass) {
        isSettled = true;
        for (const Candidates::Candidate& candidate : candidates.list) {
            if (ticker.tick(done++)) return ErrorCode::Cancelled;
            PCPoint& point = records[candidate.point];
            if (point.classCode == groundClass) continue;
            // Reads the classes as they are now, including ground taken earlier in this pass. As
            // low points come first, ground can climb a slope within one pass.
            const double height =
                HeightAboveGround(records, point.position, candidates.neighboursOf(candidate));
            // Also skips points without any ground around them, whose height is not a number; a
            // later pass may reach them. There is no lower limit: a point 2 below its surroundings
            // is taken too.
            if (!(height < highest)) continue;
            point.classCode = groundClass;
            // At the foot of a tower, ground looked like a hole before.
            if (std::abs(height) < std::abs(point.heightAboveGround))
                point.heightAboveGround = static_cast<float>(height);
            isSettled = false;
        }
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
