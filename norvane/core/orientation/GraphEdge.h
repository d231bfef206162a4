#pragma once

namespace Norvane::Ko::detail {

/// Two neighbouring points, by their indices.
struct GraphEdge {
    int from = 0, to = 0;
    /// 0 for parallel normals, 1 for perpendicular ones.
    float weight = 0.0F;
};

}  // namespace Norvane::Ko::detail
