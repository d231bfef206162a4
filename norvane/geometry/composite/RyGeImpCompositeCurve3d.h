#pragma once

#include <memory>
#include <vector>

#include "norvane/geometry/curves/RyGeImpCurve3d.h"

/// What a component stands for.
enum class ComponentMark {
    none,
    loopArc,  // an arc that an offset put where its neighbours cross or part: it may run backwards
};

/// Curves joined end to end into one. The parameter is the length of the way, as long as the components keep
/// an even pace: within each of them it runs in proportion to the component's own parameter.
class NORVANE_API RyGeImpCompositeCurve3d : public RyGeImpCurve3d {
public:
    /// Without components.
    RyGeImpCompositeCurve3d() : RyGeImpCurve3d(EntityKind::compositeCurve) {}
    RyGeImpCompositeCurve3d(const RyGeImpCompositeCurve3d& other);
    /// Followers of this curve hear of it, as they do of every other change.
    RyGeImpCompositeCurve3d& operator=(const RyGeImpCompositeCurve3d& other);

    /// Goes on with a copy of a bounded curve, which should start where this one ends; of a composite curve,
    /// with copies of its components. What has no length is left out. The interval then covers everything.
    void append(const RyGeImpCurve3d& curve);

    /// The same with the curve itself, whatever its kind: what comes in here stays one component.
    void append(std::unique_ptr<RyGeImpCurve3d> curve, ComponentMark mark = ComponentMark::none);
    /// Goes on with the segments of a polyline or the smooth pieces of any other curve.
    void appendExpanded(const RyGeImpCurve3d& curve);

    /// Marks and ties go along with copies, with parts, with reversal and with what is appended to another
    /// curve.
    ComponentMark markAt(int i) const { return marks_[i].mark; }
    /// Whether component `i` goes on with the curve of the one before it, so that their joint is no corner.
    bool isTiedToPrevious(int i) const { return marks_[i].tiedToPrevious; }
    void tieToPrevious(int i) { marks_[i].tiedToPrevious = true; }

    /// Lets the last component run on to the end of `curve` if both are segments of one line; false if not.
    bool extendLast(const RyGeImpCurve3d& curve, const RyGeTol& tol = RyGeDefaultTol);

    int componentCount() const { return static_cast<int>(components_.size()); }
    const RyGeImpCurve3d& componentAt(int i) const { return *components_[i]; }
    /// Where component `i` starts; for their number, where the last one ends.
    double breakAt(int i) const { return breaks_[i]; }

    /// A place on one of the components.
    struct Place {
        int component;
        double parameter;
        /// By how much the component's parameter changes with that of this curve.
        double rate;
    };
    /// At a break the place is on the component before it; beyond the ends, on the extension of the outermost
    /// component. There must be components.
    Place placeOf(double param) const;
    double paramAt(int component, double parameterOfComponent) const;

    bool isKindOf(int kind, bool signedKinds) const override;
    int type(bool exact) const override { return exact ? exactType() : EntityKind::compositeCurve; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeImpCompositeCurve3d>(*this);
    }
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    void transformBy(const RyGeMatrix3d& transform) override;

    RyGeInterval getInterval(bool toEnd = false, bool fromStart = false) const override;
    void setInterval(const RyGeInterval& interval, bool notify = true) override;
    void resetInterval() override;
    void reverseParam() override;

    void evaluate(int derivCount, RyGeCurveEvalRecord& record) const override;
    CurvePoint getClosestPointToPoint(const RyGePoint3d& point,
                                      const RyGeTol& tol = RyGeDefaultTol) const override;
    CurvePointPair getClosestPointsToCurve(const RyGeImpCurve3d& other,
                                           const RyGeTol& tol = RyGeDefaultTol) const override;

    /// The projected components, joined. Those of which only a point is left are left out.
    std::unique_ptr<RyGeImpEntity3d> projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                    const RyGeVector3d& direction,
                                                    const RyGeTol& tol = RyGeDefaultTol) const override;

    bool isPeriodic(double&, bool) const override { return false; }
    bool isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol = RyGeDefaultTol) const override;
    std::unique_ptr<RyGeImpEntity3d> getDegenerateEntity(const RyGeTol& tol = RyGeDefaultTol) const override;
    bool extremeParamAlong(const RyGeVector3d& direction, double& param) const override;
    /// Positive when the way leads counterclockwise, seen from above; in an upright plane, from +y or +x.
    bool chordArea(double fromParam, double toParam, double& area,
                   const RyGeTol& tol = RyGeDefaultTol) const override;
    double length(double fromParam, double toParam, double tol = RyGeDefaultTol.pointTol) const override;
    /// The end of the curve when it is nearer than `length`.
    double paramAtLength(double datumParam, double length, bool forward,
                         double tol = RyGeDefaultTol.pointTol) const override;
    std::vector<CurveSample> sampleByChordTolerance(double fromParam, double toParam,
                                                    double chordTol) const override;
    RyGeImpBoundBlock3d boundBlockOverInterval(const RyGeInterval& interval, bool oriented) const override;

    /// Both pieces keep their parameters.
    CurvePieces splitAtParam(double param) const override;
    std::vector<std::unique_ptr<RyGeImpCurve3d>> getComponentCurves() const override;
    std::vector<double> getBreakParams(const RyGeTol& tol = RyGeDefaultTol) const override;
    std::vector<double> getStretches() const override;

    bool getIntersectionsWithCurve(const RyGeImpCurve3d& other, const RyGeVector3d& normal,
                                   IntersectionRecordList& list,
                                   const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getSelfIntersections(const RyGeInterval& first, const RyGeInterval& second,
                              const RyGeVector3d& normal, IntersectionRecordList& list,
                              const RyGeTol& tol = RyGeDefaultTol) const override;
    bool getOffsetSelfIntersections(double distance, const RyGeVector3d& normal, IntersectionRecordList& list,
                                    const RyGeTol& tol = RyGeDefaultTol) const override;

    /// A composite curve of the offsets of the components and of what joins them at the corners, made for the
    /// curve as it is now: it doesn't follow later changes.
    ///
    /// `extension` has no limit: the tip of a sharp corner lies far away. Splines are never prolonged; their
    /// corners get arcs.
    CurveOffset makeOffsetCurve(double distance, const RyGeVector3d& normal,
                                OffsetCorner corner = OffsetCorner::arc,
                                const RyGeTol& tol = RyGeDefaultTol) const override;

private:
    double rateOf(int component) const;
    /// Calls visit(i, from, to) with the part of each component `i` between two parameters of this curve, the
    /// lower one first.
    template <class Visit>
    void forEachPart(double from, double to, const Visit& visit) const;
    /// Calls visit(curve, i) with the part of each component `i` within the interval.
    template <class Visit>
    void forEachCurve(const Visit& visit) const;

    struct Marks {
        ComponentMark mark = ComponentMark::none;
        bool tiedToPrevious = false;
    };

    std::vector<std::unique_ptr<RyGeImpCurve3d>> components_;
    std::vector<Marks> marks_;  // of each component
    std::vector<double> breaks_ = {0.0};
    RyGeInterval interval_ = {0.0, 0.0};
};
