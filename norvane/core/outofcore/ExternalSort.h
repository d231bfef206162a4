#pragma once

#include <cstddef>

#include "norvane/api/Records.h"
#include "norvane/core/outofcore/Stream.h"

namespace Norvane::Ko::detail {

/// Appends the points of `source` to `target`, ordered by one coordinate; where that is equal they stay in
/// their order. No more than `runLength` points are in memory at once.
ErrorCode ExternalSortPositions(Stream<Point3d, Point3d>& source, Stream<Point3d, Point3d>& target,
                                double Point3d::* axis, std::size_t runLength);

}  // namespace Norvane::Ko::detail
