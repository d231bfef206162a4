#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"

namespace Norvane::Ko {

/// How many edges end within `tolerance` of a place.
inline std::ptrdiff_t CountEdgesAt(const std::vector<LineInterval>& edges, const RyGePoint3d& place,
                                   double tolerance)
{
    return std::ranges::count_if(edges, [&](const LineInterval& edge) {
        return edge.start.distanceTo(place) <= tolerance || edge.end.distanceTo(place) <= tolerance;
    });
}

/// Expects the 12 edges of a cube, three of which end within `tolerance` of each corner.
inline void ExpectEdgesOfCube(const std::vector<LineInterval>& edges, const RyGePoint3d& low, double size,
                              double tolerance)
{
    EXPECT_EQ(edges.size(), 12U);
    for (int corner = 0; corner < 8; ++corner) {
        const RyGeVector3d place = {1.0 * (corner & 1), 0.5 * (corner & 2), 0.25 * (corner & 4)};
        EXPECT_EQ(CountEdgesAt(edges, low + size * place, tolerance), 3) << "corner " << corner;
    }
}

}  // namespace Norvane::Ko
