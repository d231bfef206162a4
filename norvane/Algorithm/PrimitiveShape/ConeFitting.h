#pragma once

#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricFitting.h"
#include "norvane/Export.h"

/// Fits a cone: `Fit` estimates its apex and axis and refines them; `Init` starts from a known cone instead.
class NORVANE_API ConeFitting : public QuadricFitting {
public:
    /// False when the points determine no cone, as those of a cylinder, and for half angles beyond 85
    /// degrees.
    bool InitialEstimate() override;
    /// Starts from `cone`; false for half angles beyond 85 degrees.
    bool Init(const PrimitiveShapesNS::Cone& cone);
    /// Principal directions don't tell the axis of a cone: the start stays as it is.
    bool GaussMappingInit(PrincipalDirSelection) { return true; }
    /// Moves and turns the axis until distance from it and height along it lie best on a line.
    bool FaithfulFitting() override;
    /// Sets length and end radii from the points. False when the cone is all but a plane.
    bool EstimateRange();

    const PrimitiveShapesNS::Cone& GetCone() const { return cone_; }
    double GetAlpha() const { return cone_.alpha; }
    double GetBeta() const { return cone_.beta; }
    /// The half angle.
    double GetAngle() const { return cone_.halfAngle; }
    double GetLength() const { return cone_.length; }
    double GetTopRadius() const { return cone_.topRadius; }
    double GetBottomRadius() const { return cone_.bottomRadius; }
    /// The apex.
    const RyGePoint3d& GetCenterPnt() const { return cone_.apex; }
    /// From the points towards the apex.
    const RyGeVector3d& GetAxisDir() const { return cone_.axis; }
    const RyGeVector3d& GetNormal() const { return cone_.profileNormal; }
    const RyGePoint3d& GetIntialCenterPnt() const { return initialApex_; }
    const RyGeVector3d& GetInitialAxis() const { return initialAxis_; }

    /// Radius at a distance from the apex along the axis.
    double RadiusAtLength(double length) const { return std::tan(cone_.halfAngle) * std::abs(length); }
    /// Height of `p` above the apex.
    double Height(const RyGePoint3d& p) const { return (p - cone_.apex).dotProduct(cone_.axis); }
    /// The surface's normal on the side of `p`.
    void Normal(const RyGePoint3d& p, RyGeVector3d* n) const;

private:
    RyGePoint3d initialApex_;
    RyGeVector3d initialAxis_ = {0.0, 0.0, 1.0};
    PrimitiveShapesNS::Cone cone_;
};
