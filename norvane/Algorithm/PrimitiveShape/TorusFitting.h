#pragma once

#include <vector>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricFitting.h"
#include "norvane/Export.h"

/// Fits a torus: `Fit` estimates its axis and refines it; `Init` starts from a known torus instead.
class NORVANE_API TorusFitting : public QuadricFitting {
public:
    /// False when the points determine no torus.
    bool InitialEstimate() override;
    /// Of the two directions in which the surface bends, one runs about the axis everywhere. False when the
    /// points don't determine the axis.
    bool GaussMappingInit(PrincipalDirSelection selection);
    bool Init(const PrimitiveShapesNS::Torus& torus);
    /// Moves and turns the axis until distance from it and height along it lie best on a circle. False when
    /// that circle reaches the axis, and for straight tubes.
    bool FaithfulFitting() override;
    /// Sets the covered part of the turn; false before a refinement has succeeded.
    bool EstimateRange();

    const PrimitiveShapesNS::Torus& GetTorus() const { return torus_; }
    double GetAlpha() const { return torus_.alpha; }
    double GetBeta() const { return torus_.beta; }
    double GetStartAngle() const { return torus_.startAngle; }
    double GetEndAngle() const { return torus_.endAngle; }
    double GetMajorRadius() const { return torus_.majorRadius; }
    double GetMinorRadius() const { return torus_.minorRadius; }
    const RyGeVector3d& GetAxisDir() const { return torus_.axis; }
    const RyGePoint3d& GetCenterPnt() const { return torus_.centre; }
    /// A point of the start axis.
    const RyGePoint3d& GetIntialCenterPnt() const { return initialPoint_; }
    const RyGeVector3d& GetInitialAxis() const { return initialAxis_; }
    /// The direction in which the surface bends less at each point, then those in which it bends more. Null
    /// before `GaussMappingInit`.
    const RyGeVector3d* GetPrincialDir() const
    {
        return principalDirs_.empty() ? nullptr : principalDirs_.data();
    }
    /// Null: no fit keeps projected points.
    const RyGePoint3d* GetProjectPnts() const { return nullptr; }

private:
    /// Starts from the line along `axis` that the normal lines of the points meet.
    bool startAlong(const RyGeVector3d& axis);

    PrimitiveShapesNS::Torus torus_;
    RyGePoint3d initialPoint_;
    RyGeVector3d initialAxis_ = {0.0, 0.0, 1.0};
    std::vector<RyGeVector3d> principalDirs_;
};
