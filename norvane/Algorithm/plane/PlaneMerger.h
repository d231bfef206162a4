#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Joins the pieces of one wall or floor.
class NORVANE_API PlaneMerger {
public:
    /// Makes one group of those whose planes are the same. Each group takes in later ones only, and only
    /// those like itself, not those like a group that it took in.
    ///
    /// Two planes are the same when their unit normals, whichever side they point to, differ by no more than
    /// `onPlaneTolerance`, and when their centres are less than 2 tan(`angleDegrees` / 2) apart along the
    /// normal. `flatnessTolerance` has no effect.
    static void MergeCoplanarPlanes(std::vector<std::vector<RyGePoint3d>>& groups, double flatnessTolerance,
                                    double angleDegrees, double onPlaneTolerance);
};
