#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The 20 nearest other points of each point of a section, found once for all steps that look at them.
class NearestPoints {
public:
    explicit NearestPoints(const std::vector<RyGePoint2d>& points);

    /// By their indices, nearest first; fewer where the section has no more.
    std::span<const int> of(std::size_t point) const { return {&indices_[point * count_], count_}; }

private:
    std::size_t count_;
    std::vector<int> indices_;
};

}  // namespace Norvane::Ko::detail
