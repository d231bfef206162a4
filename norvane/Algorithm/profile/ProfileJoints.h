#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/Algorithm/profile/PrimitiveCurve.h"

namespace Norvane::Ko::detail {

using CurveList = std::vector<std::unique_ptr<PrimitiveCurve>>;

/// An end of a piece: the start of piece k is end 2k, its end is end 2k + 1.
using CurveEnd = std::size_t;

inline CurveEnd OtherEnd(CurveEnd end)
{
    return end ^ 1;
}

/// Where the piece of `end` starts or ends.
inline const RyGePoint2d& PointOfEnd(const CurveList& curves, CurveEnd end)
{
    const PrimitiveCurve& curve = *curves[end / 2];
    return end % 2 == 0 ? curve.StartPoint() : curve.EndPoint();
}

/// Makes neighbouring pieces of a profile meet: in a corner where their lines and circles cross near their
/// ends, else over a straight connector, which is appended to the pieces.
class ProfileJoiner {
public:
    /// Lines that enclose less than `angleDegrees` count as parallel. Corners lie at most two `joinDistance`
    /// away from the ends that they join.
    ProfileJoiner(CurveList& curves, double angleDegrees, double joinDistance);

    /// Joins the end `exit` of one piece with the end `entry` of another. Appends to `sequence` both ends of
    /// a connector, if one was needed, and the end at which the second piece is entered. False when two lines
    /// that are not parallel don't cross.
    bool join(CurveEnd exit, CurveEnd entry, std::vector<CurveEnd>& sequence);

private:
    /// Answers the end of the second line that became the corner.
    CurveEnd joinCrossingLines(CurveEnd exit, CurveEnd entry, const RyGePoint2d& corner,
                               std::vector<CurveEnd>& sequence);
    void joinParallelLines(CurveEnd exit, CurveEnd entry, std::vector<CurveEnd>& sequence);
    void joinLineAndArc(CurveEnd exit, CurveEnd entry, std::vector<CurveEnd>& sequence);
    void joinArcs(CurveEnd exit, CurveEnd entry, std::vector<CurveEnd>& sequence);

    void connect(const RyGePoint2d& from, const RyGePoint2d& to, std::vector<CurveEnd>& sequence);
    const RyGePoint2d& pointOf(CurveEnd end) const { return PointOfEnd(curves_, end); }
    void moveEnd(CurveEnd end, const RyGePoint2d& p);
    LinePrimitive* lineOf(CurveEnd end) const;
    ArcPrimitive* arcOf(CurveEnd end) const;

    CurveList& curves_;
    double minAngle_;
    double joinDistance_;
};

}  // namespace Norvane::Ko::detail
