#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// Points of a plane that are at least a distance apart. Of those that come closer to each other the first
/// stays.
class ThinnedPoints {
public:
    /// `distance` must be positive.
    explicit ThinnedPoints(double distance);

    /// Leaves `p` out when a point before it lies nearer than the distance.
    void add(const RyGePoint2d& p);

    /// In the order in which they came.
    const std::vector<RyGePoint2d>& points() const { return points_; }

private:
    /// A square too small for two points.
    struct Cell {
        std::int64_t i, j;

        friend bool operator==(const Cell&, const Cell&) = default;
    };
    struct Hash {
        std::size_t operator()(const Cell& cell) const
        {
            constexpr std::uint64_t factor1 = 0x9e3779b97f4a7c15, factor2 = 0xc2b2ae3d27d4eb4f;
            const std::uint64_t mixed = cell.i * factor1 ^ cell.j * factor2;
            return mixed ^ mixed >> 32;
        }
    };

    bool hasPointNear(const RyGePoint2d& p, const Cell& cell) const;

    double distance_, cellSize_;
    std::vector<RyGePoint2d> points_;
    std::unordered_map<Cell, std::size_t, Hash> pointIn_;
};

}  // namespace Norvane::Ko::detail
