#pragma once

#include <cstddef>

#include "norvane/api/PointData.h"

namespace Norvane::Ko::detail {

/// How many nearest points of a point, itself among them, tell the mean spacing. It grows with them: by ten
/// it is half as large again as by five. Hosts know which one their options mean from
/// `PCDataHandle::getDensity`.
enum class SpacingBy : std::size_t {
    /// Buildings, terrain, picked surfaces and pipes.
    five = 5,
    /// Cylinders, segments, smoothing, and the rims of `DetectPlanes`.
    six = 6,
    /// Planes, sections, roads and fitted curves.
    ten = 10,
};

/// The length that a host's options count in.
inline double MeanSpacing(PCDataBase& data, SpacingBy neighbours, std::size_t samples = 1000)
{
    return data.getDensity(samples, static_cast<std::size_t>(neighbours));
}

}  // namespace Norvane::Ko::detail
