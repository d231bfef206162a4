#pragma once

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricFitting.h"
#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/core/progress/Progress.h"

/// Fits a sphere: set `initial` or have it estimated, refine it, then read `sphere`. Normals aren't used.
class NORVANE_API SphereFitting : public QuadricFitting {
public:
    /// Where the refinement starts.
    PrimitiveShapesNS::Sphere initial;
    /// The answer of the last refinement that succeeded.
    PrimitiveShapesNS::Sphere sphere;

    bool Fit() override;
    /// The sphere whose equation the points fulfil best. Also answers `Cancelled`.
    virtual Norvane::Ko::ErrorCode InitialEstimateWithProgress(Norvane::Ko::Progress& progress);
    /// The sphere from which the points are least distant.
    virtual Norvane::Ko::ErrorCode FaithfulFittingWithProgress(Norvane::Ko::Progress& progress);
};
