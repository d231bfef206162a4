#pragma once

#include <memory>
#include <vector>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// A closed curve that crosses itself parts the plane into several areas. Answers the borders of those that
/// lie on the left of it, or on its right, as curves that don't cross themselves and have their area on that
/// side. An area can see both sides of the curve: what counts is most of its border.
///
/// Nothing when the curve crosses itself nowhere.
std::vector<std::unique_ptr<RyGeImpCurve3d>> BordersOnSideOf(const RyGeImpCurve3d& curve, bool onLeft,
                                                             const RyGeVector3d& normal, const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
