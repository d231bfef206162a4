#include "norvane/Algorithm/plane/FlatSurface.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <numbers>

#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/MatrixRoutines.h"
#include "norvane/core/numeric/Quantile.h"
#include "norvane/core/numeric/RandomDraws.h"

namespace Norvane::Ko::detail {

namespace {

constexpr double degree = std::numbers::pi / 180.0;

/// Enough to tell the shape of a plane's points.
constexpr std::size_t mostSamples = 2000;

/// How points spread about their centre: in three perpendicular directions, most along the first one.
struct Spread {
    RyGePoint3d centre;
    std::array<RyGeVector3d, 3> directions;
    std::array<double, 3> deviations;

    explicit Spread(const std::vector<RyGePoint3d>& points)
    {
        const double count = static_cast<double>(points.size());
        RyGeVector3d sum;
        for (const RyGePoint3d& p : points)
            sum += p - points.front();
        centre = points.front() + 1.0 / count * sum;
        Scatter scatter;
        for (const RyGePoint3d& p : points)
            scatter.add(p - centre);
        std::array<double, 9> matrix = scatter.matrix();
        double squares[3], columns[9];
        SymmetricEigenDecompose(matrix.data(), 3, squares, columns,
                                SpreadTolerance(scatter.xx + scatter.yy + scatter.zz));
        std::array<std::size_t, 3> order = {0, 1, 2};
        std::ranges::sort(order, std::ranges::greater(), [&](std::size_t k) { return squares[k]; });
        for (std::size_t i = 0; i < 3; ++i) {
            const std::size_t k = order[i];
            directions[i] = {columns[k], columns[3 + k], columns[6 + k]};
            deviations[i] = std::sqrt(std::max(squares[k], 0.0) / count);
        }
    }
};

/// Whether the points spread along a plane, and not only along a line.
bool HasWidth(const Spread& spread)
{
    // Rounding spreads points of a line by far less, noise by as much in both directions across it.
    constexpr double narrowest = 1e-6, clearly = 1.5;
    const auto& [length, width, thickness] = spread.deviations;
    return width > narrowest * length && width > clearly * thickness;
}

/// Every second, third or so point: about `most`, but all when there are fewer.
std::vector<RyGePoint3d> SampleOf(const std::vector<RyGePoint3d>& points, std::size_t most)
{
    std::vector<RyGePoint3d> sample;
    for (std::size_t i = 0; i < points.size(); i += 1 + points.size() / most)
        sample.push_back(points[i]);
    return sample;
}

/// Some points in the middle of the direction in which all spread most: of a piece as long as it is wide,
/// since right above and below a scanner thousands lie within their noise.
std::vector<RyGePoint3d> MiddlePieceOf(std::vector<RyGePoint3d> points)
{
    const Spread spread(SampleOf(points, mostSamples));
    const auto place = [&](const RyGePoint3d& p) {
        return spread.directions[0].dotProduct(p - spread.centre);
    };
    std::vector<double> places(points.size());
    std::ranges::transform(points, places.begin(), place);
    const double middle = MedianOf(std::move(places));
    const auto offMiddle = [&](const RyGePoint3d& p) { return std::abs(place(p) - middle); };
    const auto within = std::ranges::count_if(
        points, [&](const RyGePoint3d& p) { return offMiddle(p) <= spread.deviations[1]; });
    const auto end = points.begin() + std::max(within, static_cast<std::ptrdiff_t>(mostSamples));
    std::ranges::nth_element(points, end, {}, offMiddle);
    points.erase(end, points.end());
    return SampleOf(points, mostSamples);
}

/// Small patches of a plane's points, counted by the angle between their normals and that of the plane.
struct PatchCounts {
    static constexpr std::size_t samples = 500;
    /// Up to 10 degrees, and up to 30.
    std::size_t along = 0, tilted = 0;
    /// Those whose normals tell little, whatever their angle.
    std::size_t rough = 0;
};

PatchCounts CountPatches(const std::vector<RyGePoint3d>& all)
{
    // Neighbours among so many points are still near.
    constexpr std::size_t mostPoints = 20000, neighbours = 20;
    // Thickness of a patch to its width, from which on its normal tells little.
    constexpr double roughest = 0.33;
    // Width to length of one that lies in a single line of the scanner, and has no normal at all.
    constexpr double narrowest = 0.1;
    const double near = std::cos(10.0 * degree), far = std::cos(30.0 * degree);
    const std::vector<RyGePoint3d> points = SampleOf(all, mostPoints);
    const RyGeVector3d normal = Spread(points).directions[2];
    const KNNProducer index(&points);
    std::vector<Neighbour> found;
    std::vector<RyGePoint3d> patch;
    PatchCounts counts;
    for (const std::uint32_t draw : FirstDraws<PatchCounts::samples>()) {
        index.findNearest(points[draw % points.size()], neighbours + 1, found);
        if (found.empty()) break;  // the index takes no coordinates as huge as these
        patch.clear();
        for (const Neighbour& neighbour : found)
            patch.push_back(points[neighbour.index]);
        const Spread around(patch);
        const double cosine = std::abs(around.directions[2].dotProduct(normal));
        const bool isRough = around.deviations[2] > roughest * around.deviations[1] ||
                             around.deviations[1] < narrowest * around.deviations[0];
        counts.rough += isRough;
        counts.along += cosine >= near;
        counts.tilted += cosine < near && cosine >= far;
    }
    return counts;
}

/// Whether the normals around the points gather at that of the plane. Those of a bent surface spread evenly:
/// then twice as many lie between one and three times an angle from it as within that angle; on a flat one
/// it is less than half as many. Where noise hides the surface, nothing speaks against the plane.
bool NormalsGather(const std::vector<RyGePoint3d>& points)
{
    const PatchCounts patches = CountPatches(points);
    return patches.along > 2 * patches.tilted || 2 * patches.rough > PatchCounts::samples;
}

/// Points of a plane as seen along the first or second direction in which they spread; the second coordinate
/// is that off the plane.
struct CrossSection {
    Spread spread;
    std::size_t along;
    std::vector<RyGePoint2d> points = {};

    CrossSection(std::vector<RyGePoint3d> sample, std::size_t direction) : spread(sample), along(direction)
    {
        constexpr int rounds = 4;
        constexpr double widest = 3.0;
        for (int round = 0; round < rounds; ++round) {
            if (round > 0) spread = Spread(sample);
            std::vector<double> distances;
            points.clear();
            for (const RyGePoint3d& p : sample) {
                points.push_back(project(p));
                distances.push_back(points.back().asVector().length());
            }
            // Where the plane cuts a wall, a line of points leads away from the pipe.
            const double limit = widest * MedianOf(distances);
            std::size_t kept = 0;
            for (std::size_t i = 0; i < sample.size(); ++i) {
                if (distances[i] <= limit) sample[kept++] = sample[i];
            }
            if (kept == sample.size()) break;
            sample.resize(kept);
        }
    }

    RyGePoint2d project(const RyGePoint3d& p) const
    {
        const RyGeVector3d d = p - spread.centre;
        return {spread.directions[1 - along].dotProduct(d), spread.directions[2].dotProduct(d)};
    }
    /// Whether a point lies between the two ends of the others.
    bool isBeside(const RyGePoint3d& p) const
    {
        constexpr double halfLength = 1.73;  // deviations of evenly spread points
        return std::abs(spread.directions[along].dotProduct(p - spread.centre)) <=
               halfLength * spread.deviations[along];
    }
};

struct Circle {
    RyGePoint2d centre;
    double radius = 0.0;
};

/// Whether a surface that bends too little to tell, within `halfWidth` of the middle of a section, goes on
/// bending beyond: a vault does, a wall that isn't quite flat ends. Follows it outwards.
bool GoesOnBending(const CrossSection& section, Circle circle, double halfWidth, double wide,
                   const std::vector<RyGePoint3d>& scan)
{
    constexpr std::size_t fewest = 20;
    // Seen on a larger part, a flat surface seems to bend less.
    constexpr double leastShare = 0.25, steady = 1.5;
    std::vector<RyGePoint2d> beside;
    for (const RyGePoint3d& p : scan) {
        if (section.isBeside(p)) beside.push_back(section.project(p));
    }
    while (halfWidth < wide * circle.radius) {
        // At twice the width the plane is off by four times as much as at its edge.
        const double tolerance = halfWidth * halfWidth / (2.0 * circle.radius);
        std::vector<RyGePoint2d> near;
        std::size_t inner = 0;
        for (const RyGePoint2d& p : beside) {
            const double x = std::abs(p.x - circle.centre.x);
            if (x > 2.0 * halfWidth || (p.y > circle.centre.y) != (circle.centre.y < 0.0) ||
                std::abs((p - circle.centre).length() - circle.radius) > tolerance)
                continue;
            near.push_back(p);
            inner += x <= halfWidth;
        }
        const std::size_t outer = near.size() - inner;
        if (inner < fewest || static_cast<double>(outer) < leastShare * static_cast<double>(inner))
            return false;
        const double radius = circle.radius;
        if (!FitCircle2d(near, circle.centre, circle.radius) || circle.radius > steady * radius) return false;
        halfWidth *= 2.0;
    }
    return true;
}

/// Whether most points of a section lie clearly closer to a circle than to the plane, and far enough around.
bool FollowsCircle(const CrossSection& section, const std::vector<RyGePoint3d>& scan)
{
    constexpr int rounds = 4;
    constexpr double clearly = 0.67, leastTurn = 5.0 * degree;

    std::vector<double> distances(section.points.size());
    const auto usualDistance = [&](const auto& distanceOf) {
        std::ranges::transform(section.points, distances.begin(), distanceOf);
        return MedianOf(distances);
    };
    const double height = usualDistance(&RyGePoint2d::y);
    const double offPlane = usualDistance([&](const RyGePoint2d& p) { return std::abs(p.y - height); });

    std::vector<RyGePoint2d> near = section.points;
    Circle circle;
    double offCylinder = 0.0;
    for (int round = 0; round < rounds; ++round) {
        if (!FitCircle2d(near, circle.centre, circle.radius)) return false;
        offCylinder = usualDistance(
            [&](const RyGePoint2d& p) { return std::abs((p - circle.centre).length() - circle.radius); });
        near.clear();
        for (std::size_t i = 0; i < section.points.size(); ++i) {
            if (distances[i] <= 2.0 * offCylinder) near.push_back(section.points[i]);
        }
    }
    if (offCylinder >= clearly * offPlane) return false;
    const double reach = usualDistance([&](const RyGePoint2d& p) { return std::abs(p.x - circle.centre.x); });
    return reach > std::sin(leastTurn) * circle.radius ||
           GoesOnBending(section, circle, 2.0 * reach, 2.0 * std::sin(leastTurn), scan);
}

/// Whether most points near a plane lie clearly closer to a cylinder, and this one reaches far enough around:
/// within the points or, on a wide vault, beyond them.
bool FollowCylinder(const std::vector<RyGePoint3d>& points, const std::vector<RyGePoint3d>& scan)
{
    const auto follow = [&](const std::vector<RyGePoint3d>& sample) {
        return FollowsCircle(CrossSection(sample, 0), scan) || FollowsCircle(CrossSection(sample, 1), scan);
    };
    // A long strip of a vault doesn't run quite along it, so that only a piece of it shows the bend.
    return follow(SampleOf(points, mostSamples)) ||
           (points.size() > mostSamples && follow(MiddlePieceOf(points)));
}

}  // namespace

bool AreStripOfCylinder(const std::vector<RyGePoint3d>& points, const std::vector<RyGePoint3d>& scan)
{
    return FollowsCircle(CrossSection(SampleOf(points, mostSamples), 0), scan);
}

bool IsFlatSurface(const std::vector<RyGePoint3d>& points, const std::vector<RyGePoint3d>& scan)
{
    constexpr std::size_t fewestPoints = 10;
    return points.size() < fewestPoints || (!FollowCylinder(points, scan) && NormalsGather(points));
}

bool DeterminePlane(const std::vector<RyGePoint3d>& points)
{
    return !points.empty() && HasWidth(Spread(SampleOf(points, mostSamples)));
}

}  // namespace Norvane::Ko::detail
