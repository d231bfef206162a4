#include "norvane/geometry/offset/OffsetCornerJoin.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/arcs/RyGeImpEllipArc3d.h"
#include "norvane/geometry/composite/CompositeJoints.h"
#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/intersection/CurvePairSolver.h"
#include "norvane/geometry/lines/RyGeImpLinearEnt3d.h"

namespace Norvane::Ko::detail {
namespace {

class CornerJoin {
public:
    CornerJoin(const OffsetJoint& joint, RyGeImpCurve3d* before, RyGeImpCurve3d* behind, const RyGeTol& tol)
        : joint_(joint), before_(before), behind_(behind), tol_(tol)
    {
        const RyGeVector3d side = joint.distance * joint.normal;
        toEnd_ = side.crossProduct(tangentBefore()).normalized();
        ahead_ = toEnd_.crossProduct(side).normalized();
        toStart_ = side.crossProduct(tangentBehind()).normalized();
        end_ = corner() + radius() * toEnd_;
        start_ = corner() + radius() * toStart_;
        const RyGeVector3d turn = toEnd_.crossProduct(toStart_);
        angle_ = std::abs(std::atan2(turn.length(), toEnd_.dotProduct(toStart_)));
        if (turn.dotProduct(side) > 0.0) angle_ = fullTurn - angle_;
    }

    OffsetFiller run()
    {
        if (end_.isEqualTo(start_, tol_)) {
            closeGap();
            return {};
        }
        if (isStraight() && (endAtCrossing() || closeGap())) return {};
        if (!isGap())
            return {arc(-ahead_, angle_ < fullTurn ? fullTurn - angle_ : fullTurn), ComponentMark::loopArc};
        if (before_ != nullptr && behind_ != nullptr) {
            if (joint_.corner == OffsetCorner::open) return {};
            const bool canProlong = !runsBackwards(*before_, false) && !runsBackwards(*behind_, true);
            if (joint_.corner == OffsetCorner::extension && canProlong && extend()) return {};
            if (joint_.corner == OffsetCorner::chamfer && canProlong) {
                if (OffsetFiller chamfer = cutCorner(); chamfer.curve) return chamfer;
            }
        }
        return {arcOrSegment()};
    }

private:
    const RyGePoint3d& corner() const { return joint_.before.point; }
    const RyGeVector3d& tangentBefore() const { return joint_.before.derivatives[0]; }
    const RyGeVector3d& tangentBehind() const { return joint_.behind.derivatives[0]; }
    double radius() const { return std::abs(joint_.distance); }

    /// Moves an end of one of the offsets to the other one. Only lines can do that.
    bool closeGap() const
    {
        return (before_ != nullptr && before_->setEndPoint(false, start_)) ||
               (behind_ != nullptr && behind_->setEndPoint(true, end_));
    }

    /// Whether the corner is so nearly straight that each offset ends on the line along the other one, as far
    /// as the search for crossings can tell. It would miss the loop between them.
    bool isStraight() const
    {
        const double cosine = toEnd_.dotProduct(toStart_);
        return cosine > 0.0 && (1.0 - cosine) * radius() <= TolOfPlaces(tol_).pointTol;
    }
    /// Where the tangents at the ends of the two offsets cross.
    RyGePoint3d tip() const
    {
        return corner() + radius() / (1.0 + toEnd_.dotProduct(toStart_)) * (toEnd_ + toStart_);
    }

    /// Lets the offsets end where they cross beside the tip. Lines can be prolonged to there.
    bool endAtCrossing() const
    {
        if (before_ == nullptr || behind_ == nullptr) return false;
        const auto isLine = [](const RyGeImpCurve3d* curve) {
            return curve->isKindOf(EntityKind::linearEntity, false);
        };
        if (isLine(before_) && isLine(behind_))
            return before_->setEndPoint(false, tip()) && behind_->setEndPoint(true, tip());

        const RyGeInterval onBefore = before_->getInterval(), onBehind = behind_->getInterval();
        const auto paramNearTip = [&](const RyGeImpCurve3d& curve, const RyGeInterval& interval, double end) {
            RyGeVector3d way;
            const RyGePoint3d point = curve.evalPointAndDerivs(end, {&way, 1});
            const double param = end + (tip() - point).dotProduct(way) / way.lengthSquared();
            return std::clamp(param, interval.lower, interval.upper);
        };
        double end = paramNearTip(*before_, onBefore, onBefore.upper),
               start = paramNearTip(*behind_, onBehind, onBehind.lower);
        CurveAt a = {*before_, {}}, b = {*behind_, {}};
        if (!SolveCurvePairInBox(a, b, 3, onBefore, onBehind, 1, end, start, tol_.pointTol)) return false;
        endAt(*before_, end);
        startAt(*behind_, start);
        return true;
    }

    /// Whether the offsets part, and don't cross.
    bool isGap() const
    {
        if (!toEnd_.isPerpendicularWithin(tangentBehind(), tol_))
            return toEnd_.dotProduct(tangentBehind()) < 0.0;
        // The curve turns back, and its bend decides. When it comes back the same straight way its offset
        // leads around the end.
        const RyGeVector3d& bend = joint_.before.derivatives[1];
        return bend.isEqualTo(RyGeZeroVector3d, tol_)
                   ? !(joint_.behind.derivatives[1].dotProduct(toEnd_) > 0.0)
                   : bend.dotProduct(toStart_) < 0.0;
    }

    /// Whether an offset runs against its curve at the corner, so that it leads the wrong way when prolonged.
    bool runsBackwards(const RyGeImpCurve3d& offset, bool atStart) const
    {
        const RyGeInterval interval = offset.getInterval();
        RyGeVector3d direction;
        offset.evalPointAndDerivs(atStart ? interval.lower : interval.upper, {&direction, 1});
        return direction.dotProduct(atStart ? tangentBehind() : tangentBefore()) < 0.0;
    }

    static void endAt(RyGeImpCurve3d& curve, double param)
    {
        RyGeInterval interval = curve.getInterval();
        interval.upper = param;
        curve.setInterval(interval);
    }
    static void startAt(RyGeImpCurve3d& curve, double param)
    {
        RyGeInterval interval = curve.getInterval();
        interval.lower = param;
        curve.setInterval(interval);
    }

    std::optional<CurvePointPair> meetingOf(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b) const
    {
        const RyGeInterval onA = a.getInterval(), onB = b.getInterval();
        return IntersectExtendedCurves(a, b, onA.boundedAbove ? onA.upper : 0.0,
                                       onB.boundedBelow ? onB.lower : 0.0, joint_.normal, tol_);
    }

    bool extend() const
    {
        const std::optional<CurvePointPair> tip = meetingOf(*before_, *behind_);
        if (!tip) return false;
        endAt(*before_, tip->onThis.parameter);
        startAt(*behind_, tip->onOther.parameter);
        return true;
    }

    /// A line that touches the circle around the corner where the bisector meets it.
    OffsetFiller cutCorner() const
    {
        RyGeVector3d bisector = toEnd_ + toStart_;
        if (bisector.isEqualTo(RyGeZeroVector3d, tol_)) bisector = tangentBefore();
        bisector.normalizeInPlace();
        const RyGeVector3d axis = toEnd_.crossProduct(toStart_);
        const RyGeVector3d direction =
            axis.isEqualTo(RyGeZeroVector3d, tol_) ? start_ - end_ : axis.crossProduct(bisector);
        const RyGeImpLinearEnt3d cut(corner() + radius() * bisector, direction, false, false);
        const std::optional<CurvePointPair> first = meetingOf(*before_, cut),
                                            second = meetingOf(cut, *behind_);
        if (!first || !second) return {};
        endAt(*before_, first->onThis.parameter);
        startAt(*behind_, second->onOther.parameter);
        return {segment(first->onOther.point, second->onThis.point)};
    }

    std::unique_ptr<RyGeImpCurve3d> arcOrSegment() const
    {
        const double sagitta = (1.0 - std::cos(0.5 * angle_)) * radius();
        return tol_.pointTol > sagitta ? segment(end_, start_) : arc(ahead_, angle_);
    }

    /// Around the corner, from the end of the first offset.
    std::unique_ptr<RyGeImpCurve3d> arc(const RyGeVector3d& ahead, double angle) const
    {
        auto result =
            std::make_unique<RyGeImpEllipArc3d>(corner(), toEnd_, ahead, radius(), radius(), 0.0, angle);
        result->setTypeCode(joint_.is2d ? -EntityKind::circularArc2d : EntityKind::circularArc);
        return result;
    }
    std::unique_ptr<RyGeImpCurve3d> segment(const RyGePoint3d& from, const RyGePoint3d& to) const
    {
        auto result = std::make_unique<RyGeImpLinearEnt3d>(from, to - from, true, true);
        if (joint_.is2d) result->setTypeCode(-EntityKind::segment2d);
        return result;
    }

    const OffsetJoint& joint_;
    RyGeImpCurve3d *before_, *behind_;
    const RyGeTol& tol_;
    RyGeVector3d toEnd_, toStart_;  // unit vectors from the corner to the ends of the offsets that meet there
    RyGeVector3d ahead_;            // the tangent before the corner; rounding tilts that of a tiny side
    RyGePoint3d end_, start_;       // of the offset before the corner, of the one behind it
    double angle_;                  // by which the way turns around the corner to the side of the offset
};

}  // namespace

OffsetFiller JoinOffsetPieces(const OffsetJoint& joint, RyGeImpCurve3d* before, RyGeImpCurve3d* behind,
                              const RyGeTol& tol)
{
    if (joint.before.derivatives[0].isEqualTo(RyGeZeroVector3d, tol) ||
        joint.behind.derivatives[0].isEqualTo(RyGeZeroVector3d, tol))
        return {};
    return CornerJoin(joint, before, behind, tol).run();
}

}  // namespace Norvane::Ko::detail
