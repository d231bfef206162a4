#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A late echo, in the air below a landscape.
struct StrayBelow {
    /// Its place among the points.
    std::uint32_t point = 0;
    /// How far everything around lies above it.
    double depth = 0.0;
};

/// The strays below a landscape, alone or in clumps, in increasing order. They are few, and there is a gap of
/// 1.5 m in height between them and all else within 10 m: to the bottom of a pit, slopes lead down without
/// one, and that of a basement has more points. It counts as ground from about 4 x 4 m on. Where points are
/// sparse, these lengths grow with their spacing. The list is incomplete after a cancel.
std::vector<StrayBelow> FindStraysBelow(const std::vector<RyGePoint3d>& points, const Progress& progress);
std::vector<StrayBelow> FindStraysBelow(std::span<const PCPoint> records, const Progress& progress);

/// The places of all other points, of which there are `count` with the strays.
std::vector<std::uint32_t> PointsWithout(const std::vector<StrayBelow>& strays, std::size_t count);

}  // namespace Norvane::Ko::detail
