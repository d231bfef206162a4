#pragma once

#include <cstdint>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The places of a scan's points: where more than a few lie in a small cube, they are merged into one. Near a
/// scanner, where thousands crowd together, looking at all places around one then takes hardly longer than
/// elsewhere.
struct MergedCrowds {
    /// An even surface hardly ever has as many points in a cube as wide as their spacing. All points are
    /// places where `cubeSide` is 0.
    MergedCrowds(const std::vector<RyGePoint3d>& points, double cubeSide);

    std::vector<RyGePoint3d> places;
    /// How many points each place stands for.
    std::vector<std::uint32_t> counts;
    /// Which place stands for each point.
    std::vector<std::uint32_t> placeOfPoint;
};

}  // namespace Norvane::Ko::detail
