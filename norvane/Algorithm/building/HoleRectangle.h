#pragma once

#include <optional>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

struct HoleRectangle {
    RyGePoint2d centre;
    /// The unit direction of the width; the height goes to the left of it.
    RyGeVector2d axis = {1, 0};
    double width = 0.0, height = 0.0;
};

/// The rectangle around the rim of a hole, along the longest straight piece of it, unless another piece or
/// the x axis gives a clearly smaller one. A piece within some 11 degrees of the x or y axis counts as
/// parallel. Nothing without a straight piece.
std::optional<HoleRectangle> FitHoleRectangle(const std::vector<RyGePoint2d>& rim, double spacing);

}  // namespace Norvane::Ko::detail
