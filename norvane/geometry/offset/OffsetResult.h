#pragma once

#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"

namespace Norvane::Ko::detail {

/// The offset of `base` with the stretches on which it runs backwards. When the base is closed and its offset
/// isn't, because there is a corner where the ends of the base meet, an arc around that corner closes it.
/// Inside of the corner the arc runs backwards, too.
CurveOffset BuildOffsetResult(const RyGeImpCurve3d& base, std::unique_ptr<RyGeImpOffsetCurve3d> offset,
                              const RyGeTol& tol = RyGeDefaultTol);

}  // namespace Norvane::Ko::detail
