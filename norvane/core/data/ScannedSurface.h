#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/core/data/MergedCrowds.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The principal curvatures at a point of a surface.
struct Curvatures {
    double max = 0.0, min = 0.0;
    /// Towards which a surface of positive curvature bends.
    std::array<float, 3> normal = {};
};

/// Tells how the surfaces of a scan bend. Where points are merged, fits still count them all.
class ScannedSurface {
public:
    /// How far points count for the curvatures of a place, in spacings.
    static constexpr double reach = 20.0;

    /// `spacing` is the mean one. All points are places where it is 0.
    ScannedSurface(const std::vector<Point3d>& points, double spacing);

    std::size_t size() const { return scan_.places.size(); }
    /// Which place stands for each point.
    const std::vector<std::uint32_t>& placeOfPoint() const { return scan_.placeOfPoint; }
    /// Finds places by their numbers.
    KNNProducer& index() { return index_; }

    /// How the surface bends within the `reach` of a place.
    Curvatures curvaturesAt(std::size_t place);
    /// The same of every place; nothing when cancelled.
    std::vector<Curvatures> curvatures(Progress& progress);

private:
    double radius_;
    MergedCrowds scan_;
    KNNProducer index_;
    std::vector<MergedPoint> around_;
};

}  // namespace Norvane::Ko::detail
