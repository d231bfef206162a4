#pragma once

#include <array>
#include <optional>

#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"
#include "norvane/geometry/planes/RyGeImpSurface.h"

class RyGeImpPlanarEnt;

namespace Norvane::Ko::detail {

/// Of unit length; opposite to uAxis x vAxis when the normal is reversed.
const RyGeVector3d& PlaneNormal(const RyGeImpPlanarEnt& plane);

/// Make `plane` the unbounded one through `origin` with that normal, or the plane a x + b y + c z + d = 0.
void SetPlaneOriginNormal(RyGeImpPlanarEnt& plane, const RyGePoint3d& origin, const RyGeVector3d& normal);
void SetPlaneCoefficients(RyGeImpPlanarEnt& plane, double a, double b, double c, double d);

}  // namespace Norvane::Ko::detail

/// A plane, or the part of one within bounds: the points origin + u uAxis + v vAxis. The axes may have any
/// length and need not be perpendicular.
class NORVANE_API RyGeImpPlanarEnt : public RyGeImpSurface {
public:
    /// The plane z = 0.
    constexpr RyGeImpPlanarEnt() noexcept : RyGeImpPlanarEnt({}, {1.0, 0.0, 0.0}, {0.0, 1.0, 0.0}) {}
    /// Spanned by two perpendicular unit axes.
    constexpr RyGeImpPlanarEnt(const RyGePoint3d& origin, const RyGeVector3d& uAxis,
                               const RyGeVector3d& vAxis) noexcept
        : RyGeImpSurface(EntityKind::plane),
          origin_(origin),
          uAxis_(uAxis),
          vAxis_(vAxis),
          normal_(uAxis.crossProduct(vAxis))
    {
    }
    RyGeImpPlanarEnt(const RyGePoint3d& origin, const RyGeVector3d& normal);
    /// The plane a x + b y + c z + d = 0.
    RyGeImpPlanarEnt(double a, double b, double c, double d);
    RyGeImpPlanarEnt(const RyGeImpPlanarEnt&) noexcept = default;
    /// Followers of this plane hear of it, as they do of every other change.
    RyGeImpPlanarEnt& operator=(const RyGeImpPlanarEnt& other);

    /// Spans an unbounded plane with the normal uAxis x vAxis. A plane with a reversed normal takes -vAxis.
    void set(const RyGePoint3d& origin, const RyGeVector3d& uAxis, const RyGeVector3d& vAxis);

    const RyGePoint3d& origin() const { return origin_; }
    const RyGeVector3d& uAxis() const { return uAxis_; }
    const RyGeVector3d& vAxis() const { return vAxis_; }

    bool isBounded() const;
    /// Whether a point of the plane lies within its bounds.
    bool isWithinBounds(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const;
    /// The same plane without bounds.
    RyGeImpPlanarEnt carrier() const;
    /// The sides v = lowest, u = highest, v = highest and u = lowest, which run counter-clockwise about uAxis
    /// x vAxis. An unbounded side has none.
    std::array<std::optional<RyGeImpLinearEnt3d>, 4> getBoundaryCurves() const;

    bool isKindOf(int kind, bool signedKinds) const override;
    int type(bool exact) const override { return exact ? exactType() : EntityKind::planarEntity; }
    std::unique_ptr<RyGeImpObject> copy() const override { return std::make_unique<RyGeImpPlanarEnt>(*this); }
    /// Also the same origin and axes.
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// A mirroring turns the normal around, so that the plane keeps its front.
    void transformBy(const RyGeMatrix3d& transform) override;

    UVIntervals getUVIntervals() const override { return bounds_; }
    void setUVIntervals(const UVIntervals& intervals) override;
    void reverseNormal() override;

    RyGePoint3d evalPoint(double u, double v) const override { return origin_ + u * uAxis_ + v * vAxis_; }
    void evaluate(int derivCount, RyGeSurfaceEvalRecord& record) const override;
    RyGePoint2d paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    RyGePoint3d closestPointToPoint(const RyGePoint3d& point,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;
    PointPair getClosestPointsToCurve(const RyGeImpCurve3d& curve,
                                      const RyGeTol& tol = RyGeDefaultTol) const override;
    PointPair getClosestPointsToSurface(const RyGeImpSurface& other,
                                        const RyGeTol& tol = RyGeDefaultTol) const override;
    std::optional<RyGePoint3d> closestBoundaryPointToPoint(
        const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;
    std::optional<PointPair> closestBoundaryPointToCurve(const RyGeImpCurve3d& curve,
                                                         const RyGeTol& tol = RyGeDefaultTol) const override;

private:
    friend const RyGeVector3d& Norvane::Ko::detail::PlaneNormal(const RyGeImpPlanarEnt& plane);

    void updateNormal();
    PointPair closestPointsToLine(const RyGeImpLinearEnt3d& line, const RyGeTol& tol) const;

    RyGePoint3d origin_;
    RyGeVector3d uAxis_, vAxis_;
    RyGeVector3d normal_;  // follows from the axes and the reversal
    UVIntervals bounds_;
};

/// A plane as a value.
using RyGePlane = RyGeImpPlanarEnt;

inline const RyGeVector3d& Norvane::Ko::detail::PlaneNormal(const RyGeImpPlanarEnt& plane)
{
    return plane.normal_;
}
