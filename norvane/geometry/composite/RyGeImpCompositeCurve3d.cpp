/*
 * Implements a curve made of other curves laid end to end. The parameter of the whole runs through
 * breaks_, which holds one position more than there are components, while interval_ tells which
 * part of that range is in use. placeOf and paramAt translate between the whole and a component
 * through rateOf. Most queries go through forEachPart or forEachCurve, which cut the components to
 * a range, and then put the answers of the components together. Whatever adds or extends a
 * component must move the breaks along with it and resets the interval to the full range.
 */
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/LinearEntityPairs.h"
#include "norvane/geometry/planes/PlaneIntersections.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

using namespace Norvane::Ko::detail;

RyGeImpCompositeCurve3d::RyGeImpCompositeCurve3d(const RyGeImpCompositeCurve3d& other)
    : RyGeImpCurve3d(other), marks_(other.marks_), breaks_(other.breaks_), interval_(other.interval_)
{
    // Each component is cloned, so a change to one curve does not reach the components of its
    // copy.
    for (const auto& component : other.components_)
        components_.push_back(CopyOf<RyGeImpCurve3d>(*component));
}

RyGeImpCompositeCurve3d& RyGeImpCompositeCurve3d::operator=(const RyGeImpCompositeCurve3d& other)
{
    // Copying before anything is changed makes self-assignment work, and leaves this curve as it
    // was if the copying throws.
    RyGeImpCompositeCurve3d copy(other);
    setTypeCode(other.typeCode());
    components_.swap(copy.components_);
    marks_.swap(copy.marks_);
    breaks_.swap(copy.breaks_);
    interval_ = copy.interval_;
    NotifyModified(*this);
    return *this;
}

void RyGeImpCompositeCurve3d::append(const RyGeImpCurve3d& curve)
{
    if (curve.isKindOf(EntityKind::compositeCurve, false)) {
        // The copy allows a curve to be appended to itself: the loop would otherwise walk through
        // the components while they are being added to.
        const RyGeImpCompositeCurve3d other = static_cast<const RyGeImpCompositeCurve3d&>(curve);
        other.forEachCurve([&](const RyGeImpCurve3d& component, int i) {
            const int count = componentCount();
            append(CopyOf<RyGeImpCurve3d>(component), other.markAt(i));
            // The other append may have dropped a component as too short; without this comparison
            // the tie would be set on a component that does not exist.
            if (componentCount() > count && count > 0 && other.isTiedToPrevious(i)) tieToPrevious(count);
        });
        return;
    }
    append(CopyOf<RyGeImpCurve3d>(curve));
}

void RyGeImpCompositeCurve3d::append(std::unique_ptr<RyGeImpCurve3d> curve, ComponentMark mark)
{
    const double length = RyGeCurveLength(*curve);
    // Written as a negation, the test also turns away a length that is not a number.
    if (!(length > RyGeDefaultTol.pointTol)) return;
    components_.push_back(std::move(curve));
    marks_.push_back({mark, false});
    // A component takes up as much of the parameter as it is long: after breaks 0 and 3, a curve
    // of length 2 adds 5.
    breaks_.push_back(breaks_.back() + length);
    resetInterval();
}

void RyGeImpCompositeCurve3d::appendExpanded(const RyGeImpCurve3d& curve)
{
    std::vector<std::unique_ptr<RyGeImpCurve3d>> pieces;
    if (!curve.isKindOf(EntityKind::compositeCurve, false)) pieces = curve.getComponentCurves();
    // A composite curve arrives here with no pieces on purpose, since append takes it apart itself
    // and keeps its marks and ties.
    if (pieces.empty()) append(curve);
    for (std::unique_ptr<RyGeImpCurve3d>& piece : pieces)
        append(std::move(piece));
}

bool RyGeImpCompositeCurve3d::extendLast(const RyGeImpCurve3d& curve, const RyGeTol& tol)
{
    const auto isLinear = [](const RyGeImpCurve3d& c) { return c.isKindOf(EntityKind::linearEntity, false); };
    if (components_.empty() || !isLinear(*components_.back()) || !isLinear(curve)) return false;
    auto& last = static_cast<RyGeImpLinearEnt3d&>(*components_.back());
    if (!MergeColinearSegments(last, static_cast<const RyGeImpLinearEnt3d&>(curve), tol)) return false;
    // The last component has grown in place, so its end is measured anew from its start: with
    // breaks 0, 3, 5 and a new length of 4 the last one becomes 7.
    breaks_.back() = *(breaks_.end() - 2) + RyGeCurveLength(last);
    resetInterval();
    return true;
}

// How far the component's own parameter moves for one unit of the whole: an own range of 0 to 1
// between the breaks 3 and 5 gives 0.5.
double RyGeImpCompositeCurve3d::rateOf(int component) const
{
    const double width = breaks_[component + 1] - breaks_[component];
    if (!(width > 0.0)) return 0.0;  // a singular transform has flattened it
    const RyGeInterval own = components_[component]->getInterval();
    return (own.upper - own.lower) / width;
}

RyGeImpCompositeCurve3d::Place RyGeImpCompositeCurve3d::placeOf(double param) const
{
    // The outermost components reach as far as one likes.
    const auto next = std::lower_bound(breaks_.begin() + 1, breaks_.end() - 1, param);
    // At a break the component that ends there is chosen: with breaks 0, 3, 5 the parameter 3
    // belongs to component 0 and 4 to component 1. The curve must have at least one component, or
    // the search range above is invalid.
    const int i = static_cast<int>(next - breaks_.begin()) - 1;
    const double rate = rateOf(i);
    return {i, components_[i]->getInterval().lower + rate * (param - breaks_[i]), rate};
}

double RyGeImpCompositeCurve3d::paramAt(int component, double parameterOfComponent) const
{
    const double rate = rateOf(component);
    // A flattened component has no width to divide by, so all of it lies at its break.
    if (rate == 0.0) return breaks_[component];
    return breaks_[component] + (parameterOfComponent - components_[component]->getInterval().lower) / rate;
}

template <class Visit>
void RyGeImpCompositeCurve3d::forEachPart(double from, double to, const Visit& visit) const
{
    for (int i = 0; i < componentCount(); ++i) {
        // Components that merely touch the range at a break are left out, and an empty range
        // visits nothing. From 2 to 4 with breaks 0, 3, 5, the first component is visited for 2 to
        // 3 and the second for 3 to 4.
        if (!(from < breaks_[i + 1] && to > breaks_[i])) continue;
        const RyGeInterval own = components_[i]->getInterval();
        const double rate = rateOf(i);
        // An end that is not cut is passed exactly as the component has it, without any
        // arithmetic, because forEachCurve compares it with ==.
        visit(i, from > breaks_[i] ? own.lower + rate * (from - breaks_[i]) : own.lower,
              to < breaks_[i + 1] ? own.lower + rate * (to - breaks_[i]) : own.upper);
    }
}

template <class Visit>
void RyGeImpCompositeCurve3d::forEachCurve(const Visit& visit) const
{
    forEachPart(interval_.lower, interval_.upper, [&](int i, double from, double to) {
        const RyGeInterval own = components_[i]->getInterval();
        if (from == own.lower && to == own.upper) {
            visit(*components_[i], i);
            return;
        }
        // The trimmed copy lives just for this visit, so a visitor that wants to keep the curve
        // has to copy it.
        const auto part = CopyOf<RyGeImpCurve3d>(*components_[i]);
        part->setInterval({from, to});
        visit(*part, i);
    });
}

bool RyGeImpCompositeCurve3d::isKindOf(int kind, bool signedKinds) const
{
    return isVariant(kind, EntityKind::compositeCurve, EntityKind::compositeCurve2d, signedKinds) ||
           RyGeImpCurve3d::isKindOf(kind, signedKinds);
}

bool RyGeImpCompositeCurve3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(other);
    // All components are compared, including those that the interval leaves out.
    return RyGeIntervalEquals(interval_, composite.interval_) &&
           std::ranges::equal(components_, composite.components_,
                              [&tol](const auto& a, const auto& b) { return a->isEqualTo(*b, tol); });
}

void RyGeImpCompositeCurve3d::transformBy(const RyGeMatrix3d& transform)
{
    RyGeVector3d image;
    image.setToProduct(transform, {1.0, 0.0, 0.0});
    double scale = image.length();
    for (const auto& component : components_)
        component->transformBy(transform);
    // A projection along X leaves nothing of this axis, but perhaps something of the curve.
    constexpr double flattened = 1e-9;
    const auto isLeft = [](const auto& component) { return !component->hasShrunkToPoint(); };
    // Without this, breaks and interval would collapse to nothing although components with some
    // extent remain. If all of them have shrunk to points, the collapse is kept and rateOf answers
    // 0.
    if (!(scale > flattened * transform.scale()) && std::ranges::any_of(components_, isLeft))
        scale = transform.scale();
    // All breaks share one factor, even where the transform stretches components differently;
    // rateOf makes up for that, as it relates each component's own range to the width between its
    // breaks.
    for (double& position : breaks_)
        position *= scale;
    interval_.lower *= scale;
    interval_.upper *= scale;
    NotifyTransformed(*this, transform);
}

RyGeInterval RyGeImpCompositeCurve3d::getInterval(bool toEnd, bool fromStart) const
{
    // With both flags set the result is the full range of the breaks, however setInterval has
    // trimmed the curve.
    RyGeInterval result = interval_;
    if (toEnd) result.lower = breaks_.front();
    if (fromStart) result.upper = breaks_.back();
    return result;
}

void RyGeImpCompositeCurve3d::setInterval(const RyGeInterval& interval, bool notify)
{
    interval_ = interval;
    // An open side falls back to the outermost break, so the stored interval is bounded on both
    // sides.
    if (!interval.boundedBelow) interval_.lower = breaks_.front();
    if (!interval.boundedAbove) interval_.upper = breaks_.back();
    interval_.boundedBelow = interval_.boundedAbove = true;
    if (notify) NotifyModified(*this);
}

void RyGeImpCompositeCurve3d::resetInterval()
{
    setInterval({breaks_.front(), breaks_.back()});
}

void RyGeImpCompositeCurve3d::reverseParam()
{
    // Mirroring a position means subtracting it from this sum: breaks 0, 3, 5 turn into 0, 2, 5,
    // and an interval from 1 to 3 into one from 2 to 4.
    const double ends = breaks_.front() + breaks_.back();
    std::ranges::reverse(components_);
    std::ranges::reverse(marks_);
    // The tie of a component is now that of the one behind it.
    if (!marks_.empty()) {
        // Passing the value along moves each tie one component back. If B was tied to A in the
        // order A, B, C, then in C, B, A it is A that is tied to B. The tie of the former first
        // component comes round to the new first one.
        bool tie = marks_.back().tiedToPrevious;
        for (Marks& marks : marks_)
            std::swap(tie, marks.tiedToPrevious);
    }
    for (const auto& component : components_)
        component->reverseParam();
    std::ranges::reverse(breaks_);
    for (double& position : breaks_)
        position = ends - position;
    interval_ = {ends - interval_.upper, ends - interval_.lower};
    NotifyModified(*this);
}

void RyGeImpCompositeCurve3d::evaluate(int derivCount, RyGeCurveEvalRecord& record) const
{
    record.point = RyGeOrigin3d;
    record.derivatives = {};
    record.known = 4;
    // A curve without components is evaluated as the origin, as placeOf could not find a place on
    // it.
    if (!components_.empty()) {
        const Place place = placeOf(record.parameter);
        RyGeCurveEvalRecord at;
        at.moveTo(place.parameter);
        components_[place.component]->evaluate(derivCount, at);
        record.point = at.point;
        record.known = at.known;
        // By the chain rule each further derivative takes one more factor of the rate: at 0.5 the
        // first one is halved and the second one quartered.
        double factor = 1.0;
        for (std::size_t k = 0; k < record.derivatives.size(); ++k)
            record.derivatives[k] = (factor *= place.rate) * at.derivatives[k];
    }
    record.applyTransform();
}

CurvePoint RyGeImpCompositeCurve3d::getClosestPointToPoint(const RyGePoint3d& point, const RyGeTol& tol) const
{
    // The start of the interval is the first candidate, so there is an answer even if no component
    // is visited. Of equally near points the earlier one is kept.
    CurvePoint closest = {interval_.lower, evalPoint(interval_.lower)};
    forEachCurve([&](const RyGeImpCurve3d& curve, int i) {
        const CurvePoint candidate = curve.getClosestPointToPoint(point, tol);
        if (candidate.point.distanceTo(point) < closest.point.distanceTo(point))
            closest = {paramAt(i, candidate.parameter), candidate.point};
    });
    return closest;
}

namespace {

/// The plane of two lines that cross; false when they have no point in common.
bool SetPlaneThroughLines(RyGeImpPlanarEnt& plane, const RyGeImpLinearEnt3d& a, const RyGeImpLinearEnt3d& b,
                          const RyGeTol& tol)
{
    RyGePoint3d crossing;
    if (!RyGeLinearEntIntersect(a, b, crossing, tol)) return false;
    SetPlaneOriginNormal(plane, crossing, b.direction().crossProduct(a.direction()));
    return true;
}

/// Of two opposite directions one points up: along +z or, when it is level, along +y or +x.
bool PointsUp(const RyGeVector3d& direction)
{
    constexpr double level = RyGeDefaultTol.vectorTol;
    // For example (0, 0, -1) points down, while (0, 1, 0) is level in z and counts as up because
    // of its y.
    if (std::abs(direction.z) > level) return direction.z > 0.0;
    return std::abs(direction.y) > level ? direction.y > 0.0 : direction.x > 0.0;
}

}  // namespace

std::unique_ptr<RyGeImpEntity3d> RyGeImpCompositeCurve3d::projectOnPlane(const RyGeImpPlanarEnt& plane,
                                                                         const RyGeVector3d& direction,
                                                                         const RyGeTol& tol) const
{
    // A direction that lies in the plane cannot carry a point onto it.
    if (components_.empty() || direction.isPerpendicularWithin(PlaneNormal(plane))) return nullptr;
    auto joined = std::make_unique<RyGeImpCompositeCurve3d>();
    forEachCurve([&](const RyGeImpCurve3d& curve, int) {
        const std::unique_ptr<RyGeImpEntity3d> projection = curve.projectOnPlane(plane, direction, tol);
        // A component seen end-on projects to something other than a curve and is left out. If
        // nothing else remains, the whole projection is the single point below.
        if (projection && projection->isKindOf(EntityKind::curve, false))
            joined->append(static_cast<const RyGeImpCurve3d&>(*projection));
    });
    if (joined->componentCount() > 0) return joined;
    return std::make_unique<RyGeImpPosition3d>(evalPoint(interval_.lower).projectAlong(plane, direction));
}

bool RyGeImpCompositeCurve3d::isPlanar(RyGeImpPlanarEnt& plane, const RyGeTol& tol) const
{
    // Until something shows which plane it is there may be a line that lies in many.
    std::optional<RyGeImpPlanarEnt> common;
    std::optional<RyGeImpLinearEnt3d> firstLine;
    // The plane of a small component, or of two lines with hardly a corner, can be tilted.
    const auto hasRoundedPlane = [&](const RyGeImpCurve3d& component) {
        return HaveRoundedPlane(*this, component, plane);
    };
    // Each component either fits what is known so far or settles it. Colinear lines leave the
    // plane open, the first line that departs from them fixes it, and so does the first component
    // that is not straight.
    for (const auto& component : components_) {
        RyGeImpPlanarEnt own;
        RyGeImpLinearEnt3d line;
        if (component->isLinear(line, tol)) {
            if (common) {
                if (!RyGeLinearEntIsOnPlane(line, *common, tol)) return hasRoundedPlane(*component);
            } else if (!firstLine) {
                firstLine = line;
            } else if (!RyGeLinearEntIsColinear(line, *firstLine, tol)) {
                if (!SetPlaneThroughLines(own, *firstLine, line, tol)) return false;
                common = own;
            }
        } else if (!component->isPlanar(own, tol)) {
            return false;
        } else if (common) {
            if (!ArePlanesCoplanar(own, *common, tol)) return hasRoundedPlane(*component);
        } else {
            // Testing the first line is enough, because any line that got this far without a plane
            // was colinear with it.
            if (firstLine && !RyGeLinearEntIsOnPlane(*firstLine, own, tol))
                return hasRoundedPlane(*component);
            common = own;
        }
    }
    if (common) plane = *common;
    // If there were nothing but colinear lines, the first one supplies a plane; a curve without
    // components has none.
    return common || (firstLine && firstLine->isPlanar(plane, tol));
}

bool RyGeImpCompositeCurve3d::isLinear(RyGeImpLinearEnt3d& line, const RyGeTol& tol) const
{
    // The line of the first component is the measure for all others. It has been written to the
    // caller's argument even when a later component makes the answer false.
    if (components_.empty() || !components_[0]->isLinear(line, tol)) return false;
    return std::ranges::all_of(components_, [&](const auto& component) {
        RyGeImpLinearEnt3d own;
        return component->isLinear(own, tol) && RyGeLinearEntIsColinear(own, line, tol);
    });
}

std::unique_ptr<RyGeImpEntity3d> RyGeImpCompositeCurve3d::getDegenerateEntity(const RyGeTol& tol) const
{
    // What counts is the extent of the parameter, not the distance of the ends, so a closed curve
    // is not degenerate.
    if (interval_.upper - interval_.lower > tol.pointTol) return nullptr;
    return std::make_unique<RyGeImpPosition3d>(evalPoint(interval_.lower),
                                               is2d() ? -EntityKind::position2d : EntityKind::position);
}

bool RyGeImpCompositeCurve3d::extremeParamAlong(const RyGeVector3d& direction, double& param) const
{
    double highest = -std::numeric_limits<double>::infinity();
    forEachCurve([&](const RyGeImpCurve3d& curve, int i) {
        double candidate;
        // A component without an answer is passed over; if none has one, `param` stays untouched
        // and the result is false.
        if (!curve.extremeParamAlong(direction, candidate)) return;
        const double height = curve.evalPoint(candidate).asVector().dotProduct(direction);
        if (!(height > highest)) return;
        highest = height;
        param = paramAt(i, candidate);
    });
    return highest > -std::numeric_limits<double>::infinity();
}

double RyGeImpCompositeCurve3d::length(double fromParam, double toParam, double tol) const
{
    // The length is signed: from 4 to 1 it is the negative of that from 1 to 4.
    if (toParam < fromParam) return -length(toParam, fromParam, tol);
    double sum = 0.0;
    forEachPart(fromParam, toParam,
                [&](int i, double from, double to) { sum += components_[i]->length(from, to, tol); });
    return sum;
}

double RyGeImpCompositeCurve3d::paramAtLength(double datumParam, double length, bool forward,
                                              double tol) const
{
    // A negative length is the same as a positive one in the other direction.
    if (length < 0.0) {
        length = -length;
        forward = !forward;
    }
    const double end = forward ? interval_.upper : interval_.lower;
    if (components_.empty() || !(length > RyGeDefaultTol.pointTol) ||
        !(forward ? datumParam < end : datumParam > end))
        return datumParam;

    const Place first = placeOf(datumParam), last = placeOf(end);
    // Walks from component to component and uses up the length on the way. With straight
    // components of lengths 3 and 2, a start at 1 and a length of 3, the first one uses 2, and the
    // remaining 1 leads to the parameter 4 in the second.
    for (int i = first.component; i != last.component + (forward ? 1 : -1); i += forward ? 1 : -1) {
        const RyGeInterval own = components_[i]->getInterval();
        const double from = i == first.component ? first.parameter : forward ? own.lower : own.upper;
        const double to = i == last.component ? last.parameter : forward ? own.upper : own.lower;
        const double piece = components_[i]->length(std::min(from, to), std::max(from, to), tol);
        // A length that ends at a joint within tolerance returns the joint itself, so no tiny
        // remainder is carried into the next component.
        if (std::abs(length - piece) <= RyGeDefaultTol.pointTol) return paramAt(i, to);
        if (length < piece) return paramAt(i, components_[i]->paramAtLength(from, length, forward, tol));
        length -= piece;
    }
    // The curve in use is shorter than the length asked for, so the walk stops at its end.
    return end;
}

bool RyGeImpCompositeCurve3d::chordArea(double fromParam, double toParam, double& area,
                                        const RyGeTol& tol) const
{
    // The two parameters are sorted first, so swapping them does not change the sign of the area.
    const auto [lower, upper] = std::minmax(fromParam, toParam);
    RyGeImpPlanarEnt plane;
    if (!(lower >= interval_.lower && upper <= interval_.upper) || !isPlanar(plane, tol)) return false;
    // isPlanar may deliver either of two opposite normals; choosing the one that points up makes
    // the sign of the area independent of that.
    const RyGeVector3d normal = PointsUp(PlaneNormal(plane)) ? PlaneNormal(plane) : -PlaneNormal(plane);

    // The polygon of the chords of all components, and what lies between each of them and its chord.
    const RyGePoint3d start = evalPoint(lower);
    bool isKnown = true;
    area = 0.0;
    forEachPart(lower, upper, [&](int i, double from, double to) {
        const RyGeImpCurve3d& component = *components_[i];
        const RyGeVector3d toFirst = component.evalPoint(from) - start,
                           toLast = component.evalPoint(to) - start;
        // The triangles from the start to each chord add up to the polygon: for a unit square
        // walked from its corner, the two sides away from the start give 0.5 each and the two at
        // it give 0.
        area += 0.5 * normal.dotProduct(toFirst.crossProduct(toLast));
        if (component.isKindOf(EntityKind::linearEntity, false)) return;
        RyGeImpPlanarEnt own;
        double segment = 0.0;
        isKnown &= component.chordArea(from, to, segment, tol) && component.isPlanar(own, tol);
        // The plane of the component may face the other way than the common one, and then its
        // segment counts with the opposite sign.
        area += PlaneNormal(own).dotProduct(normal) < 0.0 ? -segment : segment;
    });
    return isKnown;
}

std::vector<CurveSample> RyGeImpCompositeCurve3d::sampleByChordTolerance(double fromParam, double toParam,
                                                                         double chordTol) const
{
    const auto [lower, upper] = std::minmax(fromParam, toParam);
    std::vector<CurveSample> samples;
    forEachPart(lower, upper, [&](int i, double from, double to) {
        std::vector<CurveSample> piece = components_[i]->sampleByChordTolerance(from, to, chordTol);
        const double rate = rateOf(i);
        for (CurveSample& sample : piece) {
            // The component answers in its own parameter, so place and derivatives are converted
            // to that of the whole, the second derivative with the square of the rate.
            sample.parameter = paramAt(i, sample.parameter);
            sample.firstDerivative *= rate;
            sample.secondDerivative *= rate * rate;
        }
        // The first sample of every further piece is left out, as it repeats the joint at which
        // the previous piece ended.
        samples.insert(samples.end(), piece.begin() + (samples.empty() ? 0 : 1), piece.end());
    });
    // An empty range visits no component; the base class then samples the single parameter.
    if (samples.empty()) return RyGeImpCurve3d::sampleByChordTolerance(fromParam, fromParam, chordTol);
    if (toParam < fromParam) std::ranges::reverse(samples);
    return samples;
}

RyGeImpBoundBlock3d RyGeImpCompositeCurve3d::boundBlockOverInterval(const RyGeInterval& interval,
                                                                    bool oriented) const
{
    const double from = interval.boundedBelow ? interval.lower : breaks_.front();
    const double to = interval.boundedAbove ? interval.upper : breaks_.back();
    RyArray<RyGePoint3d> corners;
    forEachPart(from, to, [&](int i, double lower, double upper) {
        const RyGeImpBoundBlock3d part = components_[i]->boundBlockOverInterval({lower, upper}, oriented);
        for (int corner = 0; corner < 8; ++corner) {
            RyGePoint3d p = part.base();
            for (int side = 0; side < 3; ++side) {
                // The three bits of the number pick the sides to add: corner 5 is 101 in binary
                // and takes sides 0 and 2. The corners of all parts together span a block that
                // holds the whole curve.
                if (corner >> side & 1) p += part.sides()[side];
            }
            corners.append(p);
        }
    });
    if (corners.isEmpty()) corners.append(evalPoint(from));
    return BoundBlockAround(corners, oriented);
}

CurvePieces RyGeImpCompositeCurve3d::splitAtParam(double param) const
{
    // A cut at an end, or within the tolerance of one, would leave an empty piece, so nothing is
    // returned.
    if (!(param - interval_.lower > interval_.tolerance && interval_.upper - param > interval_.tolerance))
        return {};
    const auto piece = [this](double from, double to) {
        // Both pieces keep all components and differ just in their intervals, so a parameter means
        // the same place on them as on the whole.
        auto result = std::make_unique<RyGeImpCompositeCurve3d>(*this);
        result->setInterval({from, to});
        return result;
    };
    return {piece(interval_.lower, param), piece(param, interval_.upper)};
}

std::vector<std::unique_ptr<RyGeImpCurve3d>> RyGeImpCompositeCurve3d::getComponentCurves() const
{
    std::vector<std::unique_ptr<RyGeImpCurve3d>> components;
    forEachCurve([&components](const RyGeImpCurve3d& curve, int) {
        std::vector<std::unique_ptr<RyGeImpCurve3d>> own = curve.getComponentCurves();
        // A curve that does not consist of others stands for itself, while a nested composite
        // curve is replaced by its own components.
        if (own.empty()) own.push_back(CopyOf<RyGeImpCurve3d>(curve));
        std::ranges::move(own, std::back_inserter(components));
    });
    return components;
}

std::vector<double> RyGeImpCompositeCurve3d::getStretches() const
{
    std::vector<double> ends = {interval_.lower};
    forEachCurve([&](const RyGeImpCurve3d& curve, int i) {
        const std::vector<double> own = curve.getStretches();
        // Starting at 1 skips the beginning of each component, which is already in the list as the
        // end of the one before or as the start of the interval.
        for (std::size_t k = 1; k < own.size(); ++k)
            ends.push_back(paramAt(i, own[k]));
    });
    return ends;
}

std::vector<double> RyGeImpCompositeCurve3d::getBreakParams(const RyGeTol& tol) const
{
    std::vector<double> corners;
    forEachCurve([&](const RyGeImpCurve3d& curve, int i) {
        // The start of the interval is no corner, as nothing in use comes before it. A joint is
        // noted ahead of the corners inside its component, which keeps them in the order of the
        // curve.
        if (breaks_[i] > interval_.lower && hasCornerAt(breaks_[i], tol)) corners.push_back(breaks_[i]);
        for (const double corner : curve.getBreakParams(tol))
            corners.push_back(paramAt(i, corner));
    });
    return corners;
}

namespace {

/// Appends `other` to a curve, whose last segment goes on with the first one of a composite curve.
void AppendOrExtend(RyGeImpCompositeCurve3d& joined, const RyGeImpCurve3d& other, const RyGeTol& tol)
{
    if (other.isKindOf(EntityKind::compositeCurve, false)) {
        const auto& composite = static_cast<const RyGeImpCompositeCurve3d&>(other);
        // componentAt hands out whole components, so merging a trimmed composite curve this way
        // would bring back what its interval has cut off. Such a curve goes through append below,
        // which respects the interval.
        const bool isWhole = RyGeIntervalEquals(composite.getInterval(), composite.getInterval(true, true));
        if (isWhole && composite.componentCount() > 0 && joined.extendLast(composite.componentAt(0), tol)) {
            // Component 0 has already gone into the last segment of the joined curve.
            for (int i = 1; i < composite.componentCount(); ++i)
                joined.append(composite.componentAt(i));
            return;
        }
    }
    if (!joined.extendLast(other, tol)) joined.append(other);
}

}  // namespace

std::unique_ptr<RyGeImpCurve3d> RyGeImpCurve3d::joinWith(const RyGeImpCurve3d& other,
                                                         const RyGeTol& tol) const
{
    // An unbounded curve has no end at which another one could go on.
    if (!getInterval().isBounded() || !other.getInterval().isBounded()) return nullptr;
    auto joined = std::make_unique<RyGeImpCompositeCurve3d>();
    joined->append(*this);
    AppendOrExtend(*joined, other, tol);
    // When the second curve has merely extended the first, or one of them was too short to keep, a
    // plain curve is returned instead of a composite one with a single component.
    if (joined->componentCount() == 1) return CopyOf<RyGeImpCurve3d>(joined->componentAt(0));
    return joined;
}
