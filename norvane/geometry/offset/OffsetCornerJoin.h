#pragma once

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"

namespace Norvane::Ko::detail {

/// Where two curves meet end to end, and what their offsets shall do there.
struct OffsetJoint {
    RyGeCurveEvalRecord before,
        behind;  // two derivatives at the end of the first curve, at the start of the other
    double distance;
    RyGeVector3d normal;
    OffsetCorner corner;
    bool is2d;
};

/// What goes between two offsets.
struct OffsetFiller {
    std::unique_ptr<RyGeImpCurve3d> curve;  // null for nothing
    ComponentMark mark = ComponentMark::none;
};

/// Joins the offset `before` a joint, at its end, with the one `behind` it, at its start. Either may be null,
/// when that offset has shrunk to a point.
///
/// Where the corner is nearly straight, both are cut or moved to meet; where they part, `corner` says what
/// happens: they may be cut or prolonged. Where they cross, a loop arc leads back around the joint.
OffsetFiller JoinOffsetPieces(const OffsetJoint& joint, RyGeImpCurve3d* before, RyGeImpCurve3d* behind,
                              const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
