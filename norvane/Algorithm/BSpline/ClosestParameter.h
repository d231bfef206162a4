#pragma once

#include <vector>

#include "norvane/Algorithm/BSpline/CurveKnots.h"
#include "norvane/geometry/kernel/BBox.h"

namespace BSplineAux {

/// Finds the closest places of a curve to many points.
class NORVANE_API ClosestParameter {
public:
    explicit ClosestParameter(const BSplineCurve2d& curve);

    /// The parameter at which the whole curve is closest to `point`. It is exactly that of an end when
    /// nothing is closer, and that of the second end when both are equally close.
    double closestParam(const RyGePoint2d& point) const;

private:
    struct Closest;

    void buildBoxes(std::size_t node, std::size_t first, std::size_t last);
    void search(std::size_t node, std::size_t first, std::size_t last, Closest& closest) const;
    void searchPiece(const BezierPiece& piece, Closest& closest) const;

    double startParam_, endParam_;
    RyGePoint2d start_, end_;
    std::vector<BezierPiece> pieces_;
    // A box around all pieces, at 1, and around the halves of each one's pieces, at 2 i and 2 i + 1.
    std::vector<BBox> boxes_;
};

}  // namespace BSplineAux
