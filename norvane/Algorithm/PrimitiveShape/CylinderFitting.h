#pragma once

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricFitting.h"
#include "norvane/Export.h"
#include "norvane/api/Shapes.h"

/// Fits a cylinder: set `initial` or have it estimated, refine it, then read `cylinder`.
class NORVANE_API CylinderFitting : public QuadricFitting {
public:
    CylinderFitting() { initial.axis = {0.0, 0.0, 1.0}; }

    /// Where the refinement starts: axis, point of the axis and radius count.
    PrimitiveShapesNS::Cylinder initial;
    /// The answer of the last refinement that succeeded.
    PrimitiveShapesNS::Cylinder cylinder;

    /// One of the next three. A value without a name keeps `initial`.
    bool Estimate(Norvane::Ko::CynFitInitType method);
    /// False when the first two normals are parallel.
    bool TwoNormalsInit();
    /// False for fewer than 4 points and for parallel normals.
    bool NormalCovarianceInit();
    /// Estimates the axis only. False when the points determine no cylinder.
    bool GaussMappingInit();

    /// Turns the axis until the points, seen along it, lie best on a circle.
    bool FaithfulFitting() override;
    /// The same in less time, from an axis that is nearly right: for a cylinder that got more points.
    bool Refine();
    /// Turns and moves the axis and keeps the radius, which a few points on a narrow strip don't determine.
    /// False for fewer than 6 points.
    bool FaithfulFitting_SmallSet();
    /// Sets the covered part of the turn; false, and the whole turn, when no stretch of it is covered.
    bool EstimateRange();

private:
    void setCylinder(const RyGePoint3d& onAxis, const RyGeVector3d& axis, double radius);
};
