#pragma once

#include <array>
#include <optional>

#include "norvane/geometry/kernel/RyGeMatrix3d.h"

/// A curve's point and derivatives at a parameter. `RyGeImpCurve3d::evaluate` fills it.
struct RyGeCurveEvalRecord {
    double parameter = 0.0;
    std::optional<RyGeMatrix3d> transform;  // applied to what the curve answers

    /// How much of the following holds at the parameter: 0 nothing, 1 the point, 1 + k also k derivatives.
    int known = 0;
    RyGePoint3d point;
    std::array<RyGeVector3d, 3> derivatives;

    void moveTo(double newParameter)
    {
        parameter = newParameter;
        known = 0;
    }
    /// Takes the point and the derivatives of the curve through the transform.
    void applyTransform()
    {
        if (!transform) return;
        point.setToProduct(*transform, point);
        for (RyGeVector3d& derivative : derivatives)
            derivative.setToProduct(*transform, derivative);
    }
};

/// The same for a surface.
struct RyGeSurfaceEvalRecord {
    RyGePoint2d parameter;  // (u, v)
    std::optional<RyGeMatrix3d> transform;

    int known = 0;  // 1 the point, 2 also the first derivatives, 3 also the second ones
    RyGePoint3d point;
    RyGeVector3d u, v;        // first derivatives
    RyGeVector3d uu, uv, vv;  // second derivatives

    void moveTo(const RyGePoint2d& newParameter)
    {
        parameter = newParameter;
        known = 0;
    }
};
