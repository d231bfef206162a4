#include "norvane/Algorithm/lidar/MeanShiftClustering.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <utility>

#include "norvane/core/data/MergedCrowds.h"
#include "norvane/core/fitting/Centroid.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/neighbours/PointTree.h"

namespace Norvane::Ko::detail {

namespace {

/// e^-t, but for a constant factor, for t from 0 to 4 with an error of less than 1e-10. The compiler works on
/// several values at once, which it can't do with `std::exp`.
double Weight(double t)
{
    const double v = (2.0 - t) / 16.0;
    const double w =
        1 + v * (1 + v / 2 * (1 + v / 3 * (1 + v / 4 * (1 + v / 5 * (1 + v / 6 * (1 + v / 7))))));
    const double w2 = w * w, w4 = w2 * w2, w8 = w4 * w4;
    return w8 * w8;
}

/// The points around one, as seen from there, in units of the radius that holds them.
class Surroundings {
public:
    void clear()
    {
        for (std::vector<double>* values : {&x_, &y_, &z_, &counts_})
            values->clear();
    }
    /// `count` points in one place.
    void add(const RyGeVector3d& place, double count)
    {
        x_.push_back(place.x);
        y_.push_back(place.y);
        z_.push_back(place.z);
        counts_.push_back(count);
    }
    bool isEmpty() const { return counts_.empty(); }

    /// Where steps to the mean of the points, weighted by how near they are, end from the centre on.
    RyGeVector3d findMode(double closeEnough)
    {
        constexpr int mostSteps = 100;
        RyGeVector3d place;
        for (int step = 0; step < mostSteps; ++step) {
            const RyGeVector3d mean = meanAround(place);
            if ((mean - place).length() < closeEnough) break;
            place = mean;
        }
        return place;
    }

private:
    RyGeVector3d meanAround(const RyGeVector3d& place)
    {
        const std::size_t count = counts_.size();
        weights_.resize(count);
        for (std::size_t i = 0; i < count; ++i) {
            const double dx = x_[i] - place.x, dy = y_[i] - place.y, dz = z_[i] - place.z;
            weights_[i] = counts_[i] * Weight(dx * dx + dy * dy + dz * dz);
        }
        RyGeVector3d sum;
        double total = 0.0;
        for (std::size_t i = 0; i < count; ++i) {
            sum += weights_[i] * RyGeVector3d{x_[i], y_[i], z_[i]};
            total += weights_[i];
        }
        return 1.0 / total * sum;
    }

    std::vector<double> x_, y_, z_, counts_, weights_;
};

/// Where the density around each place leads to; nothing for points without neighbours. Empty when cancelled.
std::vector<std::optional<RyGePoint3d>> FindModes(const MergedCrowds& scan, double spacing,
                                                  Progress& progress)
{
    const double radius = 25.0 * spacing, closeEnough = 0.1 * spacing;
    const KNNProducer index(&scan.places);
    std::vector<std::optional<RyGePoint3d>> modes(scan.places.size());
    Surroundings surroundings;
    ProgressTicker ticker(progress, modes.size());
    std::size_t done = 0;
    for (const std::size_t i : index.spatialOrder()) {
        if (ticker.tick(done++)) return {};
        const RyGePoint3d& centre = scan.places[i];
        surroundings.clear();
        index.tree().forEachWithin(centre, radius, [&](std::size_t j, const RyGePoint3d& p) {
            const std::uint32_t count = scan.counts[j] - (i == j ? 1 : 0);
            if (count > 0) surroundings.add(1.0 / radius * (p - centre), count);
        });
        if (!surroundings.isEmpty()) modes[i] = centre + radius * surroundings.findMode(closeEnough / radius);
    }
    return modes;
}

/// Clusters by the places that founded them, each at least a distance from all before it.
class ClusterPlaces {
public:
    explicit ClusterPlaces(double distance) : distance_(distance) {}

    /// The first cluster nearer to `p` than the distance, or a new one there.
    std::size_t findOrAdd(const RyGePoint3d& p)
    {
        const double column = std::floor(p.x / distance_), row = std::floor(p.y / distance_);
        std::size_t first = places_.size();
        for (const double i : {column - 1.0, column, column + 1.0}) {
            for (const double j : {row - 1.0, row, row + 1.0}) {
                const auto cell = cells_.find({i, j});
                if (cell != cells_.end()) first = std::min(first, firstNear(p, cell->second));
            }
        }
        if (first == places_.size()) {
            places_.push_back(p);
            cells_[{column, row}].push_back(first);
        }
        return first;
    }

private:
    std::size_t firstNear(const RyGePoint3d& p, const std::vector<std::size_t>& clusters) const
    {
        const auto isNear = [&](std::size_t c) { return places_[c].distanceTo(p) < distance_; };
        const auto found = std::ranges::find_if(clusters, isNear);
        return found != clusters.end() ? *found : places_.size();
    }

    double distance_;
    std::vector<RyGePoint3d> places_;
    /// The clusters in squares of the ground plan, in increasing order.
    std::map<std::pair<double, double>, std::vector<std::size_t>> cells_;
};

}  // namespace

ErrorCode BuildPointClusters(const std::vector<RyGePoint3d>& points, double spacing,
                             std::vector<PointCluster>& clusters, Progress& progress)
{
    if (points.size() < 2) return ErrorCode::Failed;
    // Small beside the radius within which points count.
    const MergedCrowds scan(points, 3.0 * spacing);
    const std::vector<std::optional<RyGePoint3d>> modes = FindModes(scan, spacing, progress);
    if (modes.empty()) return ErrorCode::Cancelled;

    ClusterPlaces places(10.0 * spacing);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const std::optional<RyGePoint3d>& mode = modes[scan.placeOfPoint[i]];
        if (!mode) continue;
        const std::size_t cluster = places.findOrAdd(*mode);
        if (cluster == clusters.size()) clusters.emplace_back();
        clusters[cluster].members.push_back(static_cast<int>(i));
    }
    for (PointCluster& cluster : clusters)
        cluster.centre = Centroid(points, cluster.members);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko::detail
