#include "norvane/Algorithm/profile/ProfileSegments.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>
#include <optional>
#include <ranges>

#include "norvane/Algorithm/profile/NearestPoints.h"
#include "norvane/Algorithm/profile/ProfilePoints.h"
#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/LineFit2d.h"
#include "norvane/core/numeric/Diagonal.h"
#include "norvane/core/numeric/Quantile.h"

namespace Norvane::Ko::detail {

namespace {

/// 0 for points on a line.
double CurvatureOf(const std::vector<RyGePoint2d>& points)
{
    RyGePoint2d centre;
    double radius = 0.0;
    return FitCircle2d(points, centre, radius) ? 1.0 / radius : 0.0;
}

/// Normal of the line that follows `neighbours` around `p`; none when they all coincide with it.
std::optional<RyGeVector2d> LocalNormal(const RyGePoint2d& p, std::vector<RyGePoint2d>& neighbours)
{
    double farthest = 0.0;
    for (const RyGePoint2d& q : neighbours)
        farthest = std::max(farthest, p.distanceTo(q));
    const double width = farthest / std::sqrt(3.0);
    if (!(width > 0.0)) return std::nullopt;

    RyGeVector2d spread;
    for (const RyGePoint2d& q : neighbours) {
        const RyGeVector2d d = q - p;
        const double weight = std::exp(-d.lengthSquared() / (width * width));
        spread += weight * RyGeVector2d{d.x * d.x, d.y * d.y};
    }
    // A regression of y on x can't follow a steep line: there x and y change places.
    const bool steep = spread.y > spread.x;
    RyGePoint2d centre = p;
    if (steep) {
        std::swap(centre.x, centre.y);
        for (RyGePoint2d& q : neighbours)
            std::swap(q.x, q.y);
    }
    double slope = 0.0, intercept = 0.0;
    if (!FitLocalLine2dMLS(centre, neighbours, width, slope, intercept)) return std::nullopt;
    const double length = std::sqrt(1.0 + slope * slope);
    return steep ? RyGeVector2d{1.0 / length, -slope / length} : RyGeVector2d{-slope / length, 1.0 / length};
}

class DirectionGrower {
public:
    DirectionGrower(const std::vector<RyGePoint2d>& points, double angleDegrees)
        : points_(points),
          nearest_(points),
          minNormalAgreement_(std::cos(angleDegrees * std::numbers::pi / 180.0)),
          visited_(points.size(), false),
          directions_(points.size()),
          places_(points.size(), 0.0)
    {
    }

    ProfileSegments segment(std::size_t minClusterSize, bool tellLinesApart)
    {
        ProfileSegments result;
        if (!estimateNormals(tellLinesApart)) return result;
        setCornerCurvature();

        std::vector<int> seeds(points_.size());
        std::iota(seeds.begin(), seeds.end(), 0);
        std::stable_sort(seeds.begin(), seeds.end(),
                         [&](int a, int b) { return curvatures_[a] < curvatures_[b]; });
        for (int seed : seeds) {
            if (visited_[seed]) continue;
            std::vector<int> cluster = grow(seed);
            if (cluster.size() >= minClusterSize) result.clusters.push_back(std::move(cluster));
        }
        result.normals = std::move(normals_);
        result.places = std::move(places_);
        return result;
    }

private:
    /// False when no point has a normal. Points without one take no part.
    bool estimateNormals(bool tellLinesApart)
    {
        constexpr std::size_t count = 10;
        // Flatter circles are as good as lines.
        constexpr double largestRadius = 1000.0;  // in diagonals of the profile
        const double smallestCurvature = 1.0 / (largestRadius * DiagonalAround(points_));
        std::vector<RyGePoint2d> neighbours;
        for (std::size_t i = 0; i < points_.size(); ++i) {
            neighbours.clear();
            for (const int j : nearest_.of(i) | std::views::take(count))
                neighbours.push_back(points_[j]);
            if (tellLinesApart) KeepOwnLine(points_[i], neighbours);
            curvatures_.push_back(std::max(CurvatureOf(neighbours), smallestCurvature));
            reaches_.push_back(ReachAround(points_[i], neighbours));
            const std::optional<RyGeVector2d> normal = LocalNormal(points_[i], neighbours);
            normals_.push_back(normal.value_or(RyGeVector2d{}));
            visited_[i] = !normal;
        }
        return std::find(visited_.begin(), visited_.end(), false) != visited_.end();
    }

    void setCornerCurvature()
    {
        cornerCurvature_ = QuantileOf(curvatures_, 0.95);
        // All points are alike, as on a section without noise: there is no corner to mark.
        if (cornerCurvature_ == std::ranges::min(curvatures_))
            cornerCurvature_ = std::numeric_limits<double>::infinity();
    }

    std::vector<int> grow(int seed)
    {
        std::vector<int> cluster = {seed};
        visited_[seed] = true;
        directions_[seed] = {-normals_[seed].y, normals_[seed].x};
        for (std::size_t next = 0; next < cluster.size(); ++next) {
            const int i = cluster[next];
            for (const int j : nearest_.of(i)) {
                if (visited_[j] || !continues(i, j)) continue;
                visited_[j] = true;
                if (isCorner(j)) continue;
                follow(i, j);
                cluster.push_back(j);
            }
        }
        return cluster;
    }

    /// A point whose circle is wider than its neighbourhood lies on an arc, even if most others lie on lines.
    bool isCorner(std::size_t i) const
    {
        return curvatures_[i] >= cornerCurvature_ && curvatures_[i] * reaches_[i] >= 1.0;
    }

    /// Whether the profile runs straight on from point `i` to point `j`.
    bool continues(std::size_t i, std::size_t j) const
    {
        constexpr double sin10Degrees = 0.17364817766693041;
        RyGeVector2d step = points_[j] - points_[i];
        step.normalizeInPlace();
        return std::abs(normals_[i].dotProduct(normals_[j])) >= minNormalAgreement_ &&
               std::abs(normals_[i].dotProduct(step)) < sin10Degrees &&
               std::abs(normals_[j].dotProduct(step)) < sin10Degrees;
    }

    /// Notes where the piece passes point `j`, which it reached from point `i`, and which way it runs there.
    void follow(std::size_t i, std::size_t j)
    {
        const RyGeVector2d direction = {-normals_[j].y, normals_[j].x};
        directions_[j] = direction.dotProduct(directions_[i]) < 0.0 ? -1.0 * direction : direction;
        places_[j] = places_[i] + (points_[j] - points_[i]).dotProduct(directions_[i]);
    }

    const std::vector<RyGePoint2d>& points_;
    NearestPoints nearest_;
    double minNormalAgreement_;
    double cornerCurvature_ = 0.0;
    std::vector<RyGeVector2d> normals_;
    std::vector<double> curvatures_;
    /// How far the neighbours of each point lie away.
    std::vector<double> reaches_;
    std::vector<bool> visited_;
    std::vector<RyGeVector2d> directions_;
    std::vector<double> places_;
};

}  // namespace

ProfileSegments SegmentProfileByDirection(const std::vector<RyGePoint2d>& points, double angleDegrees,
                                          std::size_t minClusterSize, bool tellLinesApart)
{
    if (points.empty()) return {};
    return DirectionGrower(points, angleDegrees).segment(minClusterSize, tellLinesApart);
}

}  // namespace Norvane::Ko::detail
