#include "norvane/geometry/intersection/CurveIntersection.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/geometry/curves/CurvePairs.h"
#include "norvane/geometry/intersection/IntersectionDescent.h"
#include "norvane/geometry/intersection/TangentComparison.h"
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

/// Whether the list has the meeting of `record` already. Where curves stay together within the tolerance, as
/// around a contact, the search can end at any place.
bool HasMeeting(const IntersectionRecordList& list, const IntersectionRecord& record, const CurveAt& a,
                const CurveAt& b, double tol)
{
    const double sine =
        a.record.derivatives[0].normalized().crossProduct(b.record.derivatives[0].normalized()).length();
    const double together = 3.0 * tol;  // what the search takes for a contact
    constexpr double anywhere = 0.738;  // between the two places
    for (int i = 0; i < list.recordCount(); ++i) {
        const IntersectionRecord other = list.getRecord(i);
        const RyGeVector3d way = other.point - record.point;
        if (sine * way.length() > 4.0 * together) continue;
        const RyGeVector3d gap = a.curve.evalPoint(std::lerp(record.paramThis, other.paramThis, anywhere)) -
                                 b.curve.evalPoint(std::lerp(record.paramOther, other.paramOther, anywhere));
        if (gap.crossProduct(way.normalized()).length() <= together) return true;
    }
    return false;
}

/// Adds the places that aren't in the list yet, with the way in which the curves meet there.
void AppendRecords(const ParamPairs& found, SampledCurve& a, SampledCurve& b, const SearchFrame& frame,
                   const RyGeTol& tol, double tolerance, IntersectionRecordList& list)
{
    for (const auto& [paramA, paramB] : found) {
        const RyGePoint3d point = a.at.curve.evalPoint(paramA);
        if (list.hasRecord(point, paramA, paramB, tol)) continue;
        IntersectionRecord record = {
            point,    paramA, paramB, IntersectionCode::noCommonPlane, IntersectionCode::noCommonPlane,
            tolerance};
        if (frame.isPlanar()) {
            for (const auto& [at, param] : {std::pair(&a.at, paramA), std::pair(&b.at, paramB)}) {
                at->record.moveTo(param);
                at->curve.evaluate(2, at->record);
            }
            record.codeThis = CompareTangentsAtPoints(b.at.record, a.at.record, frame.normal, tol);
            record.codeOther = CompareTangentsAtPoints(a.at.record, b.at.record, frame.normal, tol);
            if (HasMeeting(list, record, a.at, b.at, tol.pointTol)) continue;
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

/// The parameters of a curve, and whether it ends where it starts.
struct Turn {
    RyGeInterval interval;
    bool isClosed;

    static constexpr double sameParam = 1e-6;

    Turn(const RyGeImpCurve3d& curve, const RyGeInterval& interval, const RyGeTol& tol)
        : interval(interval),
          isClosed(interval.isBounded() &&
                   curve.evalPoint(interval.lower).isEqualTo(curve.evalPoint(interval.upper), tol))
    {
    }
    bool isAtSeam(double t) const
    {
        return isClosed && (t - interval.lower < sameParam || interval.upper - t < sameParam);
    }
    bool isSame(double s, double t) const
    {
        return std::abs(s - t) < sameParam || (isAtSeam(s) && isAtSeam(t));
    }
};

/// Of places that were found from either end of a closed curve, the first one stays.
void RemoveRepeatedSeams(ParamPairs& found, const Turn& a, const Turn& b)
{
    ParamPairs atSeams;
    std::erase_if(found, [&](const auto& pair) {
        if (!a.isAtSeam(pair.first) && !b.isAtSeam(pair.second)) return false;
        const bool isKnown = std::ranges::any_of(atSeams, [&](const auto& other) {
            return a.isSame(pair.first, other.first) && b.isSame(pair.second, other.second);
        });
        atSeams.push_back(pair);
        return isKnown;
    });
}

}  // namespace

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
    Samples samplesA(a, onA, frame.samples), samplesB(b, onB, frame.samples);
    ParamPairs found = DescendCurvePair(*samplesA, *samplesB, near.pointTol);
    RemoveRepeatedSeams(found, {a, onA, near}, {b, onB, near});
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
