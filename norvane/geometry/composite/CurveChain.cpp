/*
 * Breaks a curve down into a row of links and translates between the parameters of a link and
 * those of the whole. The constructor fills links_ through append, which replaces a polyline by
 * its segments and keeps those alive in segments_; the other links point into the curve that was
 * passed in. The remaining methods read this row: partsWithin cuts it to an interval, and jointAt
 * looks up the neighbour that touches a link's end.
 */
#include "norvane/geometry/composite/CurveChain.h"

#include <cmath>

#include "norvane/geometry/kernel/BoundBlock.h"

namespace Norvane::Ko::detail {

BBox BoxOf(const ChainPart& part)
{
    BBox box;
    if (part.interval.isBounded()) {
        RyGeBoundBlockGetMinMax(part.curve->boundBlockOverInterval(part.interval, true), box.minimum,
                                box.maximum);
    } else {
        // Infinite corners reach everywhere, so a comparison of boxes cannot rule out an unbounded
        // part.
        box.enclose({-HUGE_VAL, -HUGE_VAL, -HUGE_VAL});
        box.enclose({HUGE_VAL, HUGE_VAL, HUGE_VAL});
    }
    return box;
}

CurveChain::CurveChain(const RyGeImpCurve3d& curve)
{
    if (curve.isKindOf(EntityKind::compositeCurve, false)) {
        const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(curve);
        for (int i = 0; i < composite.componentCount(); ++i)
            append(composite.componentAt(i), composite.breakAt(i), composite.breakAt(i + 1),
                   composite.isTiedToPrevious(i));
    } else {
        const RyGeInterval interval = curve.getInterval();
        append(curve, interval.lower, interval.upper, false);
    }
    // An empty or unbounded chain stays open, as it has no two ends to compare.
    if (links_.empty() || !links_.front().interval.isBounded()) return;
    const RyGePoint3d start = pointAt({0, links_.front().interval.lower});
    const RyGePoint3d end = pointAt({count() - 1, links_.back().interval.upper});
    isClosed_ = start.isEqualTo(end, TolNear(start, end, RyGeDefaultTol));
}

void CurveChain::append(const RyGeImpCurve3d& curve, double from, double to, bool isTied)
{
    const RyGeInterval interval = curve.getInterval();
    if (!curve.isKindOf(EntityKind::polyline, false)) {
        links_.push_back({&curve, interval, from, to, isTied});
        return;
    }
    const std::vector<double> ends = curve.getStretches();
    std::vector<std::unique_ptr<RyGeImpCurve3d>> segments = curve.getComponentCurves();
    // A polyline on 0 to 4 that covers 10 to 12 of the whole gets the scale 0.5, so its stretch
    // end at 3 lands at 11.5.
    const double scale = (to - from) / (interval.upper - interval.lower);
    for (std::size_t i = 0; i < segments.size(); ++i) {
        links_.push_back({segments[i].get(), segments[i]->getInterval(),
                          from + scale * (ends[i] - interval.lower),
                          from + scale * (ends[i + 1] - interval.lower), isTied && i == 0});
        // Moving the pointer leaves the segment itself in place, so the address stored in the link
        // above stays valid.
        segments_.push_back(std::move(segments[i]));
    }
}

double CurveChain::paramAt(int link, double paramOfLink) const
{
    const Link& at = links_[link];
    if (at.interval.lower == at.from && at.interval.upper == at.to) return paramOfLink;
    const double width = at.interval.upper - at.interval.lower;
    return width > 0.0 ? std::lerp(at.from, at.to, (paramOfLink - at.interval.lower) / width) : at.from;
}

double CurveChain::paramOfLink(int link, double param) const
{
    const Link& at = links_[link];
    if (at.interval.lower == at.from && at.interval.upper == at.to) return param;
    const double width = at.to - at.from;
    return width > 0.0 ? std::lerp(at.interval.lower, at.interval.upper, (param - at.from) / width)
                       : at.interval.lower;
}

std::vector<ChainPart> CurveChain::partsWithin(const RyGeInterval& interval) const
{
    std::vector<ChainPart> parts;
    for (int i = 0; i < count(); ++i) {
        const Link& link = links_[i];
        RyGeInterval part = link.interval;
        if (interval.boundedBelow && (interval.lower > link.from || !part.boundedBelow)) {
            part.lower = paramOfLink(i, interval.lower);
            part.boundedBelow = true;
        }
        if (interval.boundedAbove && (interval.upper < link.to || !part.boundedAbove)) {
            part.upper = paramOfLink(i, interval.upper);
            part.boundedAbove = true;
        }
        // What rounding leaves of a link beyond the interval is no part of it.
        const double least = RyGeDefaultTol.pointTol * (link.interval.upper - link.interval.lower);
        // This also drops links outside the interval: a link from 0 to 2 against an interval that
        // starts at 3 has a part from 3 to 2, whose width is negative.
        if (part.isBounded() && !(part.upper - part.lower > least)) continue;

        parts.push_back({i, part, link.curve, nullptr});
        if (RyGeIntervalEquals(part, link.interval)) continue;
        // The curve belongs to the link, so the cut is made on a copy, which the part owns.
        parts.back().piece = CopyOf<RyGeImpCurve3d>(*link.curve);
        parts.back().piece->setInterval(part);
        parts.back().curve = parts.back().piece.get();
    }
    return parts;
}

CurveChain::Joint CurveChain::jointAt(const Place& place, const RyGePoint3d& point, const RyGeTol& tol) const
{
    const RyGeInterval& interval = links_[place.link].interval;
    const Joint none = {place, place};
    if (!interval.isBounded()) return none;
    const bool isInFirstHalf = place.param - interval.lower < interval.upper - place.param;
    const Place end = {place.link, isInFirstHalf ? interval.lower : interval.upper};
    if (!pointAt(end).isEqualTo(point, tol)) return none;

    // The components of a composite curve need not touch.
    const int other = (place.link + (isInFirstHalf ? count() - 1 : 1)) % count();
    // The index wraps round: in a chain of three, link 0 has link 2 before it. Whether the two
    // touch is left to the distance test below, so outer ends that lie apart make no joint.
    const RyGeInterval& otherInterval = links_[other].interval;
    const Place otherEnd = {other, isInFirstHalf ? otherInterval.upper : otherInterval.lower};
    if (!pointAt(otherEnd).isEqualTo(pointAt(end), TolNear(point, point, tol))) return none;
    // The upper end of one link goes first and the lower end of the next one second, so both links
    // report an equal joint.
    return isInFirstHalf ? Joint{otherEnd, end} : Joint{end, otherEnd};
}

}  // namespace Norvane::Ko::detail
