#pragma once

#include <vector>

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "norvane/geometry/curves/RyGeImpCurve3d.h"

namespace Norvane::Ko::detail {

/// The components of both curves that end and begin at the point of a record. Away from a joint the two are
/// the same.
struct CurvesAtRecord {
    const RyGeImpCurve3d *beforeThis, *behindThis, *beforeOther, *behindOther;
};

/// Where straight components meet at two points they lie on each other: the stretch between the two becomes
/// an overlap, the records at its ends get the codes of ends, and those between them go.
///
/// `curves` belongs to the records of the list.
void ReconstructLinearOverlaps(IntersectionRecordList& list, const std::vector<CurvesAtRecord>& curves,
                               const RyGeTol& tol);

}  // namespace Norvane::Ko::detail
