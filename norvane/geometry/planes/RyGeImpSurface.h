#pragma once

#include <optional>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// The intervals of a surface's parameters.
struct UVIntervals {
    RyGeInterval u, v;
};

/// Base of all surfaces: a point in space for each pair of parameters (u, v) within two intervals.
class NORVANE_API RyGeImpSurface : public RyGeImpEntity3d {
public:
    bool isKindOf(int kind, bool signedKinds) const override;
    bool isOn(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    virtual UVIntervals getUVIntervals() const = 0;
    virtual void setUVIntervals(const UVIntervals& intervals) = 0;

    virtual RyGePoint3d evalPoint(double u, double v) const = 0;
    /// Fills what `record` doesn't know yet of the point and the derivatives up to order `derivCount`, or
    /// more.
    virtual void evaluate(int derivCount, RyGeSurfaceEvalRecord& record) const = 0;
    /// The unit normal at the record's parameters: along the cross product of the first derivatives, or
    /// against it when the normal is reversed.
    RyGeVector3d evalNormal(RyGeSurfaceEvalRecord& record) const;
    bool isNormalReversed() const { return normalReversed_; }
    virtual void reverseNormal() = 0;

    /// The parameters of the closest point of the surface without its bounds.
    virtual RyGePoint2d paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const = 0;
    /// `uv` receives the parameters of the point in any case.
    bool isOnWithParam(const RyGePoint3d& point, RyGePoint2d& uv, const RyGeTol& tol = RyGeDefaultTol) const;

    virtual RyGePoint3d closestPointToPoint(const RyGePoint3d& point,
                                            const RyGeTol& tol = RyGeDefaultTol) const = 0;
    virtual PointPair getClosestPointsToCurve(const RyGeImpCurve3d& curve,
                                              const RyGeTol& tol = RyGeDefaultTol) const = 0;
    virtual PointPair getClosestPointsToSurface(const RyGeImpSurface& other,
                                                const RyGeTol& tol = RyGeDefaultTol) const = 0;

    // The same on the border. Nothing when the surface has none.

    virtual std::optional<RyGePoint3d> closestBoundaryPointToPoint(
        const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const = 0;
    virtual std::optional<PointPair> closestBoundaryPointToCurve(
        const RyGeImpCurve3d& curve, const RyGeTol& tol = RyGeDefaultTol) const = 0;

    double distanceToPoint(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const
    {
        return closestPointToPoint(point, tol).distanceTo(point);
    }
    double distanceToCurve(const RyGeImpCurve3d& curve, const RyGeTol& tol = RyGeDefaultTol) const
    {
        return getClosestPointsToCurve(curve, tol).distance();
    }
    double distanceToSurface(const RyGeImpSurface& other, const RyGeTol& tol = RyGeDefaultTol) const
    {
        return getClosestPointsToSurface(other, tol).distance();
    }

protected:
    using RyGeImpEntity3d::RyGeImpEntity3d;

    bool normalReversed_ = false;
};
