#pragma once

#include <cstddef>
#include <limits>
#include <memory>
#include <numbers>
#include <unordered_set>
#include <utility>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/api/PointData.h"
#include "norvane/core/data/NeighbourCountScope.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// How near a point and its normal must be to a surface to belong to it.
struct SurfaceTolerance {
    float distance;
    /// Smallest cosine between the normals, which may point to either side.
    float normalThreshold;
};

/// Nearly all points of a scan lie nearer than this to their surfaces; 0 where that is well below the point
/// spacing.
double ReachOfNoise(PCDataBase& data);

/// Points of a scan with their normals, in the order in which a search came upon them.
struct SurfaceRegion {
    std::vector<std::size_t> indices;
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;

    std::size_t size() const { return indices.size(); }
    void append(std::size_t index, const RyGePoint3d& point, const RyGeVector3d& normal)
    {
        indices.push_back(index);
        points.push_back(point);
        normals.push_back(normal);
    }
    /// Appends the `i`th point of another region.
    void append(const SurfaceRegion& other, std::size_t i)
    {
        append(other.indices[i], other.points[i], other.normals[i]);
    }
};

/// Up to so many points from all over the region; 1,000 are enough to tell surfaces apart.
SurfaceRegion ExcerptOf(const SurfaceRegion& region, std::size_t mostPoints = 1000);

/// The part of a scan that a growing surface has taken.
struct GrowingRegion : SurfaceRegion {
    /// The points with neighbours that are not on the surface.
    std::vector<std::size_t> border;
};

/// The points of a scan, of which surfaces take theirs; at first all are free. Takes time only for the points
/// that are asked about, however many there are.
class FreePoints {
public:
    /// Borrows the data, which must have normals.
    explicit FreePoints(PCDataBase& data) : data_(&data), tenNeighbours_(data, 10), taken_(data.size()) {}

    std::size_t size() const { return taken_.size(); }
    bool isFree(std::size_t i) const { return !taken_[i]; }
    RyGePoint3d pointAt(std::size_t i) const { return ToRyGePoint3d(data_->pointAt(i)); }
    RyGeVector3d normalAt(std::size_t i) const { return ToRyGeVector3d(data_->normalAt(i)); }
    /// The 10 nearest neighbours of a point, whether free or not. Valid until the next call.
    const std::vector<std::size_t>& neighboursOf(std::size_t i)
    {
        neighbours_.clear();
        data_->getKNNOfIndex(i, neighbours_);
        return neighbours_;
    }
    /// Calls `visit` with each free one of them.
    template <class Visit>
    void forEachNeighbour(std::size_t i, const Visit& visit)
    {
        for (const std::size_t neighbour : neighboursOf(i)) {
            if (isFree(neighbour)) visit(neighbour);
        }
    }
    /// Whether all neighbours lie in the same place: there scanners put the rays that hit nothing.
    bool isWithoutSurface(std::size_t i);
    void append(std::size_t i, SurfaceRegion& region) const;
    /// Appends a point that is free so far.
    void take(std::size_t i, SurfaceRegion& region)
    {
        taken_[i] = true;
        append(i, region);
    }

    /// The region of a single point; empty when that is taken.
    GrowingRegion startAt(std::size_t seed);
    /// The region of those points of a sample that lie so near to the surface.
    GrowingRegion startFrom(const SurfaceRegion& sample, const Primitive& surface, double distance);
    /// Takes the free neighbours of the region that lie on the surface, their neighbours, and so on. With
    /// `refit` the surface is fitted anew whenever the region has doubled. False when there was nothing to
    /// take.
    bool spread(GrowingRegion& region, Primitive& surface, const SurfaceTolerance& tolerance, bool refit,
                const Progress& progress);
    void release(const SurfaceRegion& region);
    void release(std::size_t i) { taken_[i] = false; }
    /// The longest side of the scan, without strays.
    double extent() const;

    /// How many of the region's neighbours lie farther than `distance` from its surface, as a share.
    double shareOff(const SurfaceRegion& region, const Primitive& surface, double distance);

private:
    PCDataBase* data_;
    NeighbourCountScope tenNeighbours_;
    std::vector<bool> taken_;
    std::vector<std::size_t> neighbours_;
};

/// The free points around a seed, by the number of steps from neighbour to neighbour. No step leads across an
/// edge: there the cosine between two normals falls below `normalThreshold`. From one line of a scanner to
/// the next, a thin pipe turns by as much, so that these steps are free.
class SampleSearch {
public:
    SampleSearch(FreePoints& points, std::size_t seed, float normalThreshold)
        : points_(&points), seed_(seed), normalThreshold_(normalThreshold)
    {
    }

    /// Goes on until the sample holds more than `size` points, or until there are no more.
    void extendBeyond(std::size_t size);
    const SurfaceRegion& sample() const { return sample_; }

private:
    FreePoints* points_;
    std::size_t seed_;
    float normalThreshold_;
    SurfaceRegion sample_;
    std::unordered_set<std::size_t> found_;
    /// How many points the search has gone on from: the seed, then the points of the sample.
    std::size_t visited_ = 0;
};

/// Distance of a point with normal `n` from the surface, and cosine between the normals, both without sign.
std::pair<double, double> Deviation(const Primitive& surface, const RyGePoint3d& p, const RyGeVector3d& n);
double DistanceFrom(const Primitive& surface, const RyGePoint3d& p);

/// Whether a point with normal `n` is near enough to the surface to belong to it.
bool LiesOn(const Primitive& surface, const RyGePoint3d& p, const RyGeVector3d& n,
            const SurfaceTolerance& tolerance);

/// Fits `surface` to a sample, whatever it was before. False when that fails, and when more than the share
/// `mostOff` of the sample doesn't lie on it.
bool FitSample(Primitive& surface, const SurfaceRegion& sample, const SurfaceTolerance& tolerance,
               float mostOff);

/// Whether `FitSample` is worth its time: false for most samples of clutter, told from a few of their points.
bool MayLieOn(const Primitive& surface, const SurfaceRegion& sample, const SurfaceTolerance& tolerance,
              float mostOff);

/// Fits `surface` to the region, starting from what it is. Null, with the surface as it was, when that fails.
std::unique_ptr<PrimitiveShape> FitRegion(Primitive& surface, const SurfaceRegion& region,
                                          bool range = false);

/// Takes the free points around the region that lie on the surface, which is fitted to them again and again.
/// False when that fails, and when they are too few for it; the region holds what was taken all the same.
bool GrowSurface(FreePoints& points, Primitive& surface, const SurfaceTolerance& tolerance,
                 GrowingRegion& region, const Progress& progress, bool refit = true);
/// The same from a single point.
bool GrowSurface(FreePoints& points, std::size_t seed, Primitive& surface, const SurfaceTolerance& tolerance,
                 GrowingRegion& region, const Progress& progress, bool refit = true);

double SumOfDistances(const Primitive& surface, const std::vector<RyGePoint3d>& points);

/// Whether the region lies clearly nearer to `surface` than to any plane, and isn't just a line of points on
/// one. Parts of walls often fit a curved surface, too. A slice of a round surface that is thin for its width
/// counts from the height `lowest` on.
bool IsClearlyCurved(const Primitive& surface, const SurfaceRegion& region,
                     double lowest = std::numeric_limits<double>::infinity());
/// From this height on a tank that is wider than high tells itself from lines of points on a ceiling.
double LowestCylinder(PCDataBase& data);

/// So many times the distances from one surface make another the clearly better one.
constexpr double clearlyBetter = 1.2;

/// Whether the region is an edge where two walls meet: normals turn around it as around a thin pipe, but a
/// plane on either side lies clearly nearer than `surface`, whose axis is given.
bool IsEdge(const Primitive& surface, const RyGePoint3d& onAxis, const RyGeVector3d& axis,
            const SurfaceRegion& region, double times = clearlyBetter);

/// Whether the points lie `times` as far from `surface` as from `other`, which is fitted to them for this.
bool FitsBetter(Primitive& other, const Primitive& surface, const SurfaceRegion& region,
                double times = clearlyBetter);

/// A cylinder of which less shows may be anything.
constexpr double leastTurnOfCylinder = std::numbers::pi / 6.0;

/// Whether the points lie around more than `angle` radians of the cylinder or of the tube. Flat things, such
/// as walls, fit huge ones.
bool LiesAround(const CylinderPrimitive& cylinder, const std::vector<RyGePoint3d>& points, double angle);
bool LiesAround(const TorusPrimitive& torus, const std::vector<RyGePoint3d>& points, double angle);

/// Whether a region to which the cylinder was fitted is one: it lies around more than 30 degrees, no plane
/// fits about as well, and it is neither an edge nor a band of a tank's end, a reducer or an elbow.
/// Noise hides by how much edges fit better. No pipe is lower than 0.6 radii, but tanks may be, from `lowest`
/// on.
bool IsCylinder(const CylinderPrimitive& cylinder, const SurfaceRegion& region, bool isNoisy = false,
                double lowest = std::numeric_limits<double>::infinity());

/// Takes one element, each with equal probability, out of a list whose order doesn't matter.
std::size_t DrawFrom(std::vector<std::size_t>& list);

}  // namespace Norvane::Ko::detail
