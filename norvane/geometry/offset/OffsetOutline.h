#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// The offset of a curve: a closed outline that crosses itself where the curve is too narrow for it.
struct OffsetOutline {
    std::unique_ptr<RyGeImpCurve3d> curve;
    RyGeVector3d normal;
    double distance = 0.0;
    /// The stretches that run against the original curve, in ascending order.
    std::vector<RyGeInterval> backward;
    /// The part that only closes the outline of an open curve.
    std::optional<RyGeInterval> removal;
};

namespace Norvane::Ko::detail {

/// The outline of a closed curve: its offset on one side. Nothing when no curve is left of it.
std::optional<OffsetOutline> OutlineOfClosedCurve(const RyGeImpCurve3d& curve, double distance,
                                                  const RyGeVector3d& normal, OffsetCorner corner,
                                                  const RyGeTol& tol);

/// The way along one side of an open curve, around its end, back on the other side and around its start.
std::optional<OffsetOutline> OutlineOfOpenCurve(const RyGeImpCurve3d& curve, double distance,
                                                const RyGeVector3d& normal, OffsetCorner corner,
                                                const RyGeTol& tol);

/// An offset as a curve; null when nothing is left of it, or no more than a point.
std::unique_ptr<RyGeImpCurve3d> TakeCurve(CurveOffset& offset);

}  // namespace Norvane::Ko::detail
