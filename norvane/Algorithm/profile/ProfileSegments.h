#pragma once

#include <cstddef>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The points of a profile, told apart where it bends.
struct ProfileSegments {
    /// Unit normal of the profile at each point, of either sign; zero where all neighbours coincide.
    std::vector<RyGeVector2d> normals;
    /// Indices of the points that belong to one smooth piece.
    std::vector<std::vector<int>> clusters;
    /// How far along its piece each point lies from the one that the piece grew from; negative on one side.
    std::vector<double> places;
};

/// Grows clusters from the straightest points on, over neighbours whose normals differ by at most
/// `angleDegrees` and which follow one another along the profile. Corners end the growth: those of the most
/// curved points, a twentieth, that bend within their neighbourhood. Clusters of fewer than `minClusterSize`
/// points are dropped. No normals when no point has a direction. With `tellLinesApart`, neighbours on another
/// line beside its own don't count for the direction of a point.
ProfileSegments SegmentProfileByDirection(const std::vector<RyGePoint2d>& points, double angleDegrees,
                                          std::size_t minClusterSize, bool tellLinesApart);

}  // namespace Norvane::Ko::detail
