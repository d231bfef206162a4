#pragma once

#include <vector>

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The largest of the pieces into which gaps part the points of a plane. Gaps of less than one `reach` never
/// part any, those of more than three always do.
class LargestPiece {
public:
    /// `reach` must be a positive number, and there must be points.
    LargestPiece(const std::vector<RyGePoint2d>& points, double reach);

    /// The corners of a polygon around the piece, clockwise from the leftmost one. It follows bays that are
    /// wider than three `reach`. Where the piece hangs together by a single point, this comes twice.
    const std::vector<RyGePoint2d>& outline() const { return outline_; }

    /// Whether a polygon holds nearly all of the piece: of its points and also of its area, since most points
    /// may lie close together. Points within `tolerance` of a side count as held.
    bool isWithin(const std::vector<RyGePoint2d>& polygon, double tolerance) const;

private:
    std::vector<RyGePoint2d> outline_;
    /// Samples of its points: as dense as they are, and evenly spread.
    std::vector<RyGePoint2d> someOfAll_, someOfArea_;
};

}  // namespace Norvane::Ko::detail
