#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/core/outofcore/RecordFile.h"

namespace Norvane::Ko {

/// The record count, then as many bytes as `Head` has. They carry nothing.
template <class Head>
struct [[gnu::packed]] StreamHeader {
    std::uint64_t count = 0;
    std::array<std::byte, sizeof(Head)> head{};
};

template <class Head, class Record>
using Stream = RecordFile<StreamHeader<Head>, Record>;

struct PointHead {};

/// A point of a cloud that is too large for memory.
struct PointData {
    Point3d position;
    /// The plane fitted to the nearest points: its unit normal, and below the distance of the farthest of
    /// them from their centre, the smallest eigenvalue of their covariance, and the centre. All zero without
    /// neighbours.
    Vector3d normal;
    /// Position of this record among all.
    std::int64_t number = 0;
    double radius = 0.0;
    double residual = 0.0;
    Point3d centre;
};

// Files depend on these.
static_assert(sizeof(StreamHeader<PointHead>) == 9 && sizeof(PointData) == 96);
static_assert(sizeof(StreamHeader<Point3d>) == 32 && sizeof(Point3d) == 24);

extern template class NORVANE_API RecordFile<StreamHeader<PointHead>, PointData>;
extern template class NORVANE_API RecordFile<StreamHeader<Point3d>, Point3d>;

}  // namespace Norvane::Ko
