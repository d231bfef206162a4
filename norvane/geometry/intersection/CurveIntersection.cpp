#include "norvane/geometry/intersection/CurveIntersection.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/intersection/IntersectionDescent.h"
#include "norvane/geometry/intersection/TangentComparison.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/lines/LineClipping.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

namespace Norvane::Ko::detail {
namespace {

/// Where the search takes place: in coordinates of the common plane, if there is one, which start at its
/// origin.
struct SearchFrame {
    SampleFrame samples;
    RyGeVector3d normal;  // in that frame

    bool isPlanar() const { return samples.dimension == 2; }
};

SearchFrame FrameOfPlane(const RyGeImpPlanarEnt& plane, const RyGeVector3d& normal)
{
    const RyGeVector3d origin = plane.origin().asVector();
    RyGeVector3d z = PlaneNormal(plane);
    if (z.dotProduct(normal) < 0.0) z = -z;
    const RyGeVector3d x = z.perpendicularVector().normalized(), y = z.crossProduct(x);
    SearchFrame frame;
    frame.samples.dimension = 2;
    int row = 0;
    for (const RyGeVector3d& axis : {x, y, z}) {
        frame.samples.transform(row, 0) = axis.x;
        frame.samples.transform(row, 1) = axis.y;
        frame.samples.transform(row, 2) = axis.z;
        frame.samples.transform(row++, 3) = -axis.dotProduct(origin);
    }
    frame.normal = {normal.dotProduct(x), normal.dotProduct(y), normal.dotProduct(z)};
    // Without a normal that of the plane tells the sides apart.
    if (normal.isEqualTo(RyGeZeroVector3d)) frame.normal = {0.0, 0.0, 1.0};
    return frame;
}

/// Sample data that its curve may keep for the next search.
class Samples {
public:
    Samples(const RyGeImpCurve3d& curve, const RyGeInterval& interval, const SampleFrame& frame)
        : data_(BuildCurveSampleData(curve, interval, frame)), sampled_(curve, *data_)
    {
    }
    ~Samples() { ReleaseIfUnowned(std::move(data_)); }
    Samples(const Samples&) = delete;
    Samples& operator=(const Samples&) = delete;

    SampledCurve& operator*() { return sampled_; }
    SampledCurve* operator->() { return &sampled_; }

private:
    std::unique_ptr<RyGeCurveSampleData> data_;
    SampledCurve sampled_;
};

/// Adds the places that aren't in the list yet, with the way in which the curves meet there.
void AppendRecords(const ParamPairs& found, SampledCurve& a, SampledCurve& b, const SearchFrame& frame,
                   const RyGeTol& tol, double tolerance, IntersectionRecordList& list)
{
    for (const auto& [paramA, paramB] : found) {
        const RyGePoint3d point = a.at.curve.evalPoint(paramA);
        IntersectionRecord record = {
            point,    paramA, paramB, IntersectionCode::noCommonPlane, IntersectionCode::noCommonPlane,
            tolerance};
        if (HasMeeting(list, record, a.at.curve, b.at.curve, tol)) continue;
        if (frame.isPlanar()) {
            for (const auto& [at, param] : {std::pair(&a.at, paramA), std::pair(&b.at, paramB)}) {
                at->record.moveTo(param);
                at->curve.evaluate(2, at->record);
            }
            record.codeThis = CompareTangentsAtPoints(b.at.record, a.at.record, frame.normal, tol);
            record.codeOther = CompareTangentsAtPoints(a.at.record, b.at.record, frame.normal, tol);
        }
        list.append(record);
    }
}

/// No finer than the coordinates of the curve.
RyGeTol TolNearCurve(const RyGeImpCurve3d& curve, const RyGeInterval& interval, const RyGeTol& tol)
{
    const RyGePoint3d start = curve.evalPoint(interval.boundedBelow ? interval.lower : 0.0);
    const RyGePoint3d end = curve.evalPoint(interval.boundedAbove ? interval.upper : 0.0);
    return TolNear(start, end, tol);
}

/// What of a curve can meet the other one. Places far out on an unbounded line are rounded by more than the
/// tolerance, and with them the box around it.
std::optional<RyGeInterval> ReachOf(const RyGeImpCurve3d& curve, const RyGeInterval& interval,
                                    const RyGeImpCurve3d& other, const RyGeInterval& onOther)
{
    if (interval.isBounded() || !onOther.isBounded() || !curve.isKindOf(EntityKind::linearEntity, false))
        return interval;
    BBox box;
    RyGeBoundBlockGetMinMax(other.boundBlockOverInterval(onOther, false), box.minimum, box.maximum);
    return IntervalNear(static_cast<const RyGeImpLinearEnt3d&>(curve), box);
}

/// A place between two others of a curve. On a closed one the shorter way can lead over its ends.
RyGePoint3d PlaceBetween(const RyGeImpCurve3d& curve, double from, double to, const RyGeTol& tol)
{
    constexpr double anywhere = 0.738;
    const RyGeInterval interval = curve.getInterval();
    const double length = interval.upper - interval.lower;
    const bool isOverEnds = std::abs(to - from) > 0.5 * length && curve.isClosed(tol);
    if (isOverEnds) (from < to ? from : to) += length;
    const double between = std::lerp(from, to, anywhere);
    return curve.evalPoint(isOverEnds && between > interval.upper ? between - length : between);
}

/// Whether a curve doesn't leave a place between two parameters, as the offset of an arc around its centre.
bool StandsStill(const RyGeImpCurve3d& curve, double from, double to, RyGeTol tol)
{
    tol.pointTol *= 4.0;  // each end may be off by more than one
    const RyGePoint3d place = curve.evalPoint(from);
    return std::ranges::all_of(std::array{0.262, 0.5, 0.738}, [&](double part) {
        return curve.evalPoint(std::lerp(from, to, part)).isEqualTo(place, tol);
    });
}

}  // namespace

bool HasMeeting(const IntersectionRecordList& list, const IntersectionRecord& record, const RyGeImpCurve3d& a,
                const RyGeImpCurve3d& b, const RyGeTol& tol)
{
    RyGeVector3d alongA, alongB;
    a.evalPointAndDerivs(record.paramThis, {&alongA, 1});
    b.evalPointAndDerivs(record.paramOther, {&alongB, 1});
    const double sine = alongA.normalized().crossProduct(alongB.normalized()).length();
    // What the search takes for a contact.
    const double together = 3.0 * TolNear(record.point, record.point, tol).pointTol;
    for (int i = 0; i < list.recordCount(); ++i) {
        IntersectionRecord other = list.getRecord(i);
        // Where a closed curve that meets itself closes, either passage can come first.
        if (&a == &b &&
            std::abs(other.paramOther - record.paramThis) < std::abs(other.paramThis - record.paramThis))
            std::swap(other.paramThis, other.paramOther);
        const RyGeVector3d way = other.point - record.point;
        if (sine * way.length() > 4.0 * together) continue;
        const RyGeVector3d gap = PlaceBetween(a, record.paramThis, other.paramThis, tol) -
                                 PlaceBetween(b, record.paramOther, other.paramOther, tol);
        const bool isOnTheWay = gap.length() <= way.length() + together;
        if (isOnTheWay && gap.crossProduct(way.normalized()).length() <= together) return true;
    }
    return false;
}

bool IntersectCurvesGeneric(const RyGeImpCurve3d& a, const RyGeInterval& onA, const RyGeImpCurve3d& b,
                            const RyGeInterval& onB, const RyGeVector3d& normal, IntersectionRecordList& list,
                            const RyGeTol& tol)
{
    list.clear();
    const RyGeTol near = TolNearCurve(b, onB, TolNearCurve(a, onA, tol));
    RyGeImpPlanarEnt plane;
    SearchFrame frame;
    if (CommonPlaneOfCurves(a, b, plane, near) || HavePlaneWithNormal(a, b, normal, plane, near))
        frame = FrameOfPlane(plane, normal);
    const std::optional<RyGeInterval> reachA = ReachOf(a, onA, b, onB), reachB = ReachOf(b, onB, a, onA);
    if (!reachA || !reachB) return false;
    Samples samplesA(a, *reachA, frame.samples), samplesB(b, *reachB, frame.samples);
    const ParamPairs found = DescendCurvePair(*samplesA, *samplesB, near.pointTol);
    AppendRecords(found, *samplesA, *samplesB, frame, near, near.pointTol, list);
    return !list.isEmpty();
}

bool FindOffsetSelfIntersections(const RyGeImpCurve3d& curve, const RyGeInterval& interval,
                                 const RyGeVector3d& normal, IntersectionRecordList& list, const RyGeTol& tol)
{
    list.clear();
    const RyGeTol near = TolNearCurve(curve, interval, tol);
    RyGeImpPlanarEnt plane;
    SearchFrame frame;
    if (curve.isPlanar(plane, near) || HavePlaneWithNormal(curve, curve, normal, plane, near))
        frame = FrameOfPlane(plane, normal);
    Samples samples(curve, interval, frame.samples);

    double fastest = 0.0;
    const SampleList& nodes = samples->data.samples;
    nodes.forEachNode(0, nodes.tail(), [&](std::span<const double> node) {
        double squares = 0.0;
        for (std::size_t k = node.size() / 2; k < node.size(); ++k)
            squares += node[k] * node[k];
        fastest = std::max(fastest, std::sqrt(squares));
    });
    const double paramTol = fastest > 0.0 ? near.pointTol / fastest : near.pointTol;
    ParamPairs found = DescendCurveSelf(*samples, near.pointTol, paramTol);
    std::erase_if(found, [&](const auto& pair) { return StandsStill(curve, pair.first, pair.second, near); });

    double period = 0.0;
    // The ends of a whole turn are rounded, each on its own.
    const double rounding = 4.0 * std::numeric_limits<double>::epsilon() *
                            std::max(std::abs(interval.lower), std::abs(interval.upper));
    if (curve.isPeriodic(period, false) && std::abs(interval.upper - interval.lower - period) <= rounding) {
        std::erase_if(found, [&interval](const auto& pair) {
            constexpr double nextToEnd = 1e-7;
            return std::abs(pair.first - interval.lower) < nextToEnd &&
                   std::abs(pair.second - interval.upper) < nextToEnd;
        });
    }
    SampledCurve same(curve, samples->data);
    AppendRecords(found, *samples, same, frame, near, paramTol, list);
    return !list.isEmpty();
}

}  // namespace Norvane::Ko::detail
