#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/Algorithm/profile/PrimitiveCurve.h"
#include "norvane/core/numeric/PieceEnds.h"

namespace Norvane::Ko::detail {

using CurveList = std::vector<std::unique_ptr<PrimitiveCurve>>;

/// Where the piece of `end` starts or ends.
inline const RyGePoint2d& PointOfEnd(const CurveList& curves, PieceEnd end)
{
    const PrimitiveCurve& curve = *curves[PieceOf(end)];
    return end % 2 == 0 ? curve.StartPoint() : curve.EndPoint();
}

/// Makes neighbouring pieces of a profile meet: in a corner where their lines and circles cross near their
/// ends, else over a straight connector, which is appended to the pieces.
class ProfileJoiner {
public:
    /// Lines that enclose less than `angleDegrees` count as parallel. Corners lie at most two `joinDistance`
    /// away from the ends that they join. No line is turned farther than `spacing`, that of the points, away
    /// from where it was. What a connector longer than `longestConnector` would join stays apart.
    ProfileJoiner(CurveList& curves, double angleDegrees, double joinDistance, double spacing,
                  double longestConnector);

    /// Joins the end `exit` of one piece with the end `entry` of another. Appends to `sequence` both ends of
    /// a connector, if one was needed, and the end at which the second piece is entered. False when two lines
    /// that are not parallel don't cross.
    bool join(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence);

private:
    /// Answers the end of the second line that became the corner.
    PieceEnd joinCrossingLines(PieceEnd exit, PieceEnd entry, const RyGePoint2d& corner,
                               std::vector<PieceEnd>& sequence);
    void joinParallelLines(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence);
    void joinLineAndArc(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence);
    void joinArcs(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence);

    void connect(const RyGePoint2d& from, const RyGePoint2d& to, std::vector<PieceEnd>& sequence);
    const RyGePoint2d& pointOf(PieceEnd end) const { return PointOfEnd(curves_, end); }
    /// Whether a corner lies too far from an end for the end to move there.
    bool isFar(const RyGePoint2d& corner, const RyGePoint2d& end) const
    {
        return corner.distanceTo(end) > 2.0 * joinDistance_;
    }
    /// For unit directions.
    bool isParallel(const RyGeVector2d& a, const RyGeVector2d& b) const;
    void moveEnd(PieceEnd end, const RyGePoint2d& p);
    LinePrimitive* lineOf(PieceEnd end) const;
    ArcPrimitive* arcOf(PieceEnd end) const;

    CurveList& curves_;
    double minAngle_;
    double joinDistance_;
    double spacing_;
    double longestConnector_;
};

}  // namespace Norvane::Ko::detail
