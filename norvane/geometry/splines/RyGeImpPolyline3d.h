#pragma once

#include <span>

#include "norvane/geometry/splines/RyGeImpSplineEnt3d.h"

/// Vertices joined by straight segments. The knots are the parameters of the vertices: the length of the way
/// to each of them. The control points are the vertices themselves.
class NORVANE_API RyGeImpPolyline3d : public RyGeImpSplineEnt3d {
public:
    /// Without vertices.
    RyGeImpPolyline3d() noexcept : RyGeImpSplineEnt3d(EntityKind::polyline) {}
    explicit RyGeImpPolyline3d(std::span<const RyGePoint3d> vertices);
    RyGeImpPolyline3d(const RyGeImpPolyline3d&) = default;
    /// Followers of this polyline hear of it, as they do of every other change.
    RyGeImpPolyline3d& operator=(const RyGeImpPolyline3d& other);

    // These changes give the vertices new parameters. An interval over all of them still covers all; any
    // other one is cut where the polyline now ends.

    void setControlPointAt(int i, const RyGePoint3d& point) override;
    virtual void insertPointAt(int i, const RyGePoint3d& point);
    virtual void removePointAt(int i);
    /// Removes vertices that are no farther than the tolerance from the one before them. The last vertex
    /// stays.
    virtual void removeCoincidentPoints(const RyGeTol& tol = RyGeDefaultTol);
    /// Measures the way to the vertices again, as after a transform that has changed it.
    void updateParams() { updateParamsFrom(0); }

    int degree() const override { return 1; }
    int type(bool exact) const override { return exact ? exactType() : EntityKind::polyline; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpPolyline3d>(*this);
    }

    /// At a vertex the derivative is that of the segment behind it.
    void evaluate(int derivCount, RyGeCurveEvalRecord& record) const override;

    CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                      const RyGeTol& tol = RyGeDefaultTol) const override;
    CurvePoint getProjectedClosestPointToPoint(const RyGePoint3d& point, const RyGeVector3d& direction,
                                               const RyGeTol& tol = RyGeDefaultTol) const override;
    /// A polyline with parameters of its own, since the way to the vertices has changed.
    std::unique_ptr<RyGeImpEntity3d> projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                    const RyGeVector3d& direction,
                                                    const RyGeTol& tol = RyGeDefaultTol) const override;
    /// The parameter of the closest point, also beyond the interval.
    double paramOf(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;

    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    RyGeImpBoundBlock3d boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const override;
    CurvePieces splitAtParam(double param) const override;
    std::vector<std::unique_ptr<RyGeImpCurve3d>> getComponentCurves() const override;

    // Segment by segment, as for a composite curve (composite/CompositeIntersection.h).
    bool getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                   IntersectionRecordList& list,
                                   const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                              const RyGeVector3d& normal, IntersectionRecordList& list,
                              const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal, IntersectionRecordList& list,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;
    /// As for a composite curve of its segments.
    CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                OffsetCorner corner = OffsetCorner::arc,
                                const RyGeTol& tol = RyGeDefaultTol) const override;

protected:
    /// The same as `updateParams`, from vertex `first` on.
    virtual void updateParamsFrom(int first);

private:
    template <class Measured>
    CurvePoint closestPointWithin(const RyGeInterval& part, const RyGePoint3d& point,
                                  const Measured& measured) const;
    /// The vertices within a part of the polyline, with a point at either end.
    RyArray<RyGePoint3d> pointsWithin(double from, double to) const;
};
