#pragma once

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"

namespace Norvane::Ko::detail {

/// Goes on with what `curve` is between two parameters, backwards when `from` is the greater one.
void AppendPart(RyGeImpCompositeCurve3d& result, const RyGeImpCurve3d& curve, double from, double to);

}  // namespace Norvane::Ko::detail
