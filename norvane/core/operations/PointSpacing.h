#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// How far apart the points of a scan lie on their surfaces. That varies tenfold: far from a scanner they are
/// sparse. Where one set them in lines, as on a vehicle, it is the distance of the lines. Rays that hit
/// nothing don't count. A thousand samples tell it, for data in memory and on disk alike.
///
/// - `at` a place, for steps that look at one: how far to reach for a sample, whether neighbours belong
///   together, how far a surface continues.
/// - `around(nearlyAll)`, where one length has to do for a whole surface or scan: cells of which none on a
///   surface may stay empty, or what is a gap.
/// - `across(nearlyAll)`, for gaps in a surface that a scanner saw from close by: most points lie around it.
/// - `mean`, where too small a length only costs time.
///
/// All are the same as `MeanSpacing` where points are spread evenly. That one stays right for what a
/// host gives in mean spacings, and for distances from a surface, which don't grow with those on it.
class PointSpacing {
public:
    /// Of a scan, up to one point in 50 may be a stray.
    static constexpr double nearlyAll = 0.98;

    /// Borrows the data. With `isWanted`, only around those points for which it is true.
    PointSpacing(PCDataBase& data, SpacingBy neighbours,
                 const std::function<bool(const RyGePoint3d&)>& isWanted = {});
    /// Of those points only that `index` holds, such as the points of a plane. Borrows it.
    PointSpacing(const KNNProducer& index, SpacingBy neighbours);

    double mean() const { return mean_; }
    bool isInLines() const { return isInLines_; }
    /// What the spacing is at most around `share` of the points.
    double around(double share) const;
    /// What it is at most on `share` of the surface. Far from the scanner, few points cover much of it.
    double across(double share) const;
    /// What it is at the point nearest to `p`. Takes as long as a few searches for neighbours.
    double at(const RyGePoint3d& p) const;

private:
    /// Replaces `found` by the `count` points nearest to `q`, nearest first.
    using FindNearest =
        std::function<void(const RyGePoint3d& q, std::size_t count, std::vector<RyGePoint3d>& found)>;

    struct Surroundings {
        /// Mean distance of the nearest points.
        double spacing;
        /// In which they lie, if any.
        std::optional<ScanLine> line;
    };

    void takeSamples(std::size_t pointCount, const std::function<RyGePoint3d(std::size_t)>& pointAt,
                     const std::function<bool(const RyGePoint3d&)>& isWanted = {});
    Surroundings lookAround(const RyGePoint3d& p) const;
    double spacingIn(const Surroundings& surroundings) const;
    double shareOf(double share) const;

    FindNearest findNearest_;
    std::size_t neighbours_;
    bool isInLines_ = false, isEven_ = true;
    double mean_ = 0.0;
    /// Of the samples, in order.
    std::vector<double> spacings_;
};

}  // namespace Norvane::Ko::detail
