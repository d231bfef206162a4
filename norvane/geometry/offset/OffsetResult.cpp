/*
 * Completes the offset of a single curve with its backward stretches, and closes it where the base
 * is closed but the offset is not. The gap is bridged by an arc around the seam, which makes the
 * result a composite and moves the stretches to its parameters. An open base, or an offset that
 * closes by itself, keeps the plain offset curve.
 */
#include "norvane/geometry/offset/OffsetResult.h"

#include <cmath>

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/offset/OffsetCusps.h"

using namespace Norvane::Ko::detail;

namespace Norvane::Ko::detail {

namespace {

/// The arc from the end of an offset to its start, around the point where the ends of its base meet.
struct SeamArc {
    std::unique_ptr<RyGeImpEllipArc3d> arc;
    bool runsBackwards;
};

SeamArc ArcAroundSeam(const RyGeImpCurve3d& base, const RyGeImpCurve3d& offset)
{
    const RyGeInterval interval = base.getInterval();
    RyGeVector3d atStart, atEnd;
    base.evalPointAndDerivs(interval.lower, {&atStart, 1});
    const RyGePoint3d seam = base.evalPointAndDerivs(interval.upper, {&atEnd, 1});
    const IntervalWithEnds offsetEnds = offset.getIntervalWithEnds();
    const RyGeVector3d fromEnd = offsetEnds.end - seam, toStart = offsetEnds.start - seam;

    // The offset's end lies ahead of the base's start only inside the corner. Arriving along +x
    // and leaving along +y, an offset on the left ends at +y from the seam, so the arc runs
    // backwards.
    const bool runsBackwards = atStart.dotProduct(fromEnd) > 0.0;
    const RyGeVector3d ahead = runsBackwards ? -atEnd : atEnd;
    const RyGeVector3d turn = fromEnd.crossProduct(toStart);
    const double radius = fromEnd.length();
    double angle = std::abs(std::atan2(turn.length(), fromEnd.dotProduct(toStart)));
    // The angle so far is that of the short way, at most half a turn. If that way leads against
    // `ahead`, the arc takes the long one: 90 degrees become 270.
    if (turn.dotProduct(fromEnd.crossProduct(ahead)) < 0.0) angle = fullTurn - angle;
    // A vanishing cross product would leave an arc without length, although the ends are apart.
    // For a small gap, chord over radius is the angle: 0.001 at radius 10 gives 0.0001.
    if (angle == 0.0) angle = (fromEnd - toStart).length() / radius;

    auto arc = std::make_unique<RyGeImpEllipArc3d>(seam, fromEnd, ahead, radius, radius, 0.0, angle);
    arc->setTypeCode(base.is2d() ? -EntityKind::circularArc2d : EntityKind::circularArc);
    return {std::move(arc), runsBackwards};
}

}  // namespace

CurveOffset BuildOffsetResult(const RyGeImpCurve3d& base, std::unique_ptr<RyGeImpOffsetCurve3d> offset,
                              const RyGeTol& tol)
{
    CurveOffset result;
    result.backward = FindOffsetCuspParams(*offset);
    if (!base.isClosed(tol) || offset->isClosed(tol)) {
        result.entity = std::move(offset);
        return result;
    }

    // The arc must be computed before `offset` is moved into the composite.
    SeamArc seam = ArcAroundSeam(base, *offset);
    auto closed = std::make_unique<RyGeImpCompositeCurve3d>();
    closed->setTypeCode(base.is2d() ? -EntityKind::compositeCurve2d : EntityKind::compositeCurve);
    closed->append(std::move(offset));
    if (closed->componentCount() == 0) return {};  // no numbers
    closed->append(std::move(seam.arc));
    for (RyGeInterval& stretch : result.backward)
        stretch = {closed->paramAt(0, stretch.lower), closed->paramAt(0, stretch.upper)};
    // The arc is the second component, if it was taken in at all. Adding its stretch last keeps
    // the list ascending.
    if (seam.runsBackwards && closed->componentCount() > 1)
        result.backward.emplace_back(closed->breakAt(1), closed->breakAt(2));
    result.entity = std::move(closed);
    return result;
}

}  // namespace Norvane::Ko::detail

CurveOffset RyGeImpCurve3d::makeOffsetCurve(double distance, const RyGeVector3d& normal, OffsetCorner,
                                            const RyGeTol& tol) const
{
    return BuildOffsetResult(
        *this,
        std::make_unique<RyGeImpOffsetCurve3d>(*this, normal, distance, RyGeImpOffsetCurve3d::Nesting::keep),
        tol);
}

const RyGeImpCurve3d* RyGeImpCurve3d::getLinkedCurve() const
{
    constexpr int rule = RelationRule::derivedCurve;
    for (const RyGeObjectLink* link = FindLink(*this, rule); link != nullptr;
         link = FindLink(*this, rule, link))
    {
        // The object can also be the second member of a link; only a link that it leads counts,
        // and the search goes on behind the others.
        if (link->first == this) return static_cast<const RyGeImpCurve3d*>(link->second);
    }
    return nullptr;
}
