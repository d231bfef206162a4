#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

class KNNProducer;

namespace Norvane::Ko::detail {

/// How far apart points lie where they are sparse, as a multiple of their mean spacing; 1 where they are
/// spread evenly. A step that asks whether neighbours belong together, where a rim runs or what is a gap
/// multiplies its spacing by it: far from a scanner points lie much farther apart than on average, and no gap
/// is there. `index` holds `points`; they lie on one surface, or in the plane.
double SparsenessOf(const std::vector<RyGePoint3d>& points, const KNNProducer& index);
double SparsenessOf(const std::vector<RyGePoint2d>& points);

}  // namespace Norvane::Ko::detail
