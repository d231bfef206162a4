#pragma once

#include <cstdint>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The places of a scan's points. Most are its points; where more than a few lie within a spacing, they are
/// merged into one. Near a scanner, where thousands crowd together, looking at all places around one then
/// takes hardly longer than elsewhere.
struct MergedCrowds {
    /// `spacing` is the mean one. All points are places where it is 0.
    MergedCrowds(const std::vector<RyGePoint3d>& points, double spacing);

    std::vector<RyGePoint3d> places;
    /// How many points each place stands for.
    std::vector<std::uint32_t> counts;
    /// Which place stands for each point.
    std::vector<std::uint32_t> placeOfPoint;
};

}  // namespace Norvane::Ko::detail
