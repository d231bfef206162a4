/*
 * Extracts planes from a point cloud, with their rims, the edges where they meet and the corners
 * of both. For AutoExtractPlane(), ExtractAllPlanes() derives tolerances from the mean spacing and
 * finds the planes, then BoundPlanes() intersects them and traces the rims. ExtractBoundary()
 * treats the whole cloud as one plane, and ExtractContiguousPlane() looks for the plane at a given
 * point. Distance tolerances scale with the spacing, so the same factors can serve dense and
 * sparse clouds.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "norvane/Algorithm/plane/AutoExtractPlaneHelper.h"
#include "norvane/Algorithm/plane/PlaneBoundary.h"
#include "norvane/Algorithm/plane/PlaneIntersectionLines.h"
#include "norvane/Algorithm/plane/ScanHits.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

BoundaryOption defaultBoundaryOption()
{
    return {};
}

namespace {

AutoExtractPlaneHelper ExtractorFor(double angle, double flatness, double onPlane)
{
    AutoExtractPlaneHelper extractor;
    extractor.SetCoplanarTol(angle);
    extractor.SetPlanarTol(flatness);
    extractor.SetPointOnPlaneThreshDistance(onPlane);
    return extractor;
}

bool Contains(const std::vector<Point3d>& points, const RyGePoint3d& p, const RyGeTol& tol)
{
    return std::ranges::any_of(points, [&](const Point3d& q) { return ToRyGePoint3d(q).isEqualTo(p, tol); });
}

// The first of several points within tolerance stays, so the order of calls decides which one is
// kept.
void AppendUniquePoint(std::vector<Point3d>& points, const RyGePoint3d& p, const RyGeTol& tol)
{
    if (!Contains(points, p, tol)) points.push_back(ToPoint3d(p));
}

/// Appends the corners of a plane's rim: where its straight sides end. A side that goes on in line with the
/// last one moves that one's end.
void AppendCorners(const PlaneInfo& plane, const RyGeTol& tol, std::vector<Point3d>& corners)
{
    struct Side {
        RyGePoint3d end;
        RyGeVector3d direction;
    };
    // Survives curves that aren't lines, so two sides with an arc between them can still be
    // joined.
    std::optional<Side> last;
    for (const std::unique_ptr<PrimitiveCurve>& curve : plane.curves) {
        const CurveRecord2d record = curve->Record();
        if (record.kind != CurveRecord2d::line) continue;
        const RyGePoint3d start = plane.frame->lift({record.d0, record.d1}),
                          end = plane.frame->lift({record.d2, record.d3});
        const Side side = {end, (end - start).normalized()};
        // The cross product measures only the offset sideways, so a gap along the line doesn't
        // keep two sides apart. The last test makes sure that the newest corner is the previous
        // side's end: AppendUniquePoint() may have left that end out, and then another corner
        // would be moved.
        const bool goesOn = last && side.direction.isParallelWithin(last->direction, tol) &&
                            (start - last->end).crossProduct(last->direction).length() <= tol.pointTol &&
                            ToRyGePoint3d(corners.back()).isEqualTo(last->end, tol);
        if (goesOn) {
            // With a small tolerance, sides from (0, 0) to (5, 0) and from (5, 0) to (9, 0) leave
            // the corners (0, 0) and (9, 0).
            corners.back() = ToPoint3d(end);
        } else {
            AppendUniquePoint(corners, start, tol);
            AppendUniquePoint(corners, end, tol);
        }
        last = side;
    }
}

/// Finds where planes meet, the rim of each plane up to there, and the corners of both.
ErrorCode BoundPlanes(std::vector<PlaneInfo>& planes, const AutoPlaneOption& option, PlaneResult& result,
                      Progress& progress)
{
    constexpr double cornerWidth = 6.0;  // in spacings
    // Modes other than 1 and 2 count as 0, the one in which the edges lend their points to the
    // planes.
    const int mode = option.boundaryMode == 1 || option.boundaryMode == 2 ? option.boundaryMode : 0;
    Progress stage(progress, 0.6);
    const double spacing = EstimatePointSpacing(planes);
    std::vector<LineInterval> edges;
    const ErrorCode code = ComputePlaneIntersectionLines(
        planes, {spacing, option.polyhedronFactor1, option.polyhedronFactor2}, edges, stage);
    // Other codes don't end the work: it goes on with the edges that were filled in.
    if (code == ErrorCode::Cancelled) return code;
    for (const LineInterval& edge : edges) {
        // Stored before the edges are snapped below, so the caller gets the ends as they were
        // computed.
        result.edges.push_back({ToPoint3d(edge.start), ToPoint3d(edge.end)});
        result.vertices.push_back(ToPoint3d(edge.start));
        result.vertices.push_back(ToPoint3d(edge.end));
    }
    if (mode == 0) {
        // The edges are told as far as points confirm them, but rims shall reach into the corners.
        if (option.polyhedronFlag) SnapPolyhedronEdges(edges, option.polyhedronFactor3 * spacing);
        // An edge's points go to the planes it belongs to, which has to happen before the rims are
        // traced from them.
        for (const LineInterval& edge : edges) {
            for (std::size_t i : edge.planes)
                planes[i].points.insert(planes[i].points.end(), edge.points.begin(), edge.points.end());
        }
    }
    progress.createSubProgress(0.1, stage);
    if (ExtractPlaneBoundaries(planes, spacing, mode, stage) == ErrorCode::Cancelled)
        return ErrorCode::Cancelled;
    // A polyhedronAngle of 5 makes this 15 degrees, or 0.26 radians.
    const double angle = 3.0 * option.polyhedronAngle * std::numbers::pi / 180.0;
    // result.vertices already holds the ends of the edges, so a rim corner within 6 spacings of
    // one isn't added again.
    for (const PlaneInfo& plane : planes)
        AppendCorners(plane, {cornerWidth * spacing, angle}, result.vertices);
    return ErrorCode::Success;
}

ErrorCode ExtractAllPlanes(PCDataBase& data, const AutoPlaneOption& option, PlaneResult& result,
                           Progress& progress)
{
    constexpr std::size_t fewestPoints = 10;
    if (data.size() < fewestPoints) return ErrorCode::InvalidInput;
    const double spacing = MeanSpacing(data, SpacingBy::ten, data.size() / 50);
    // Written this way round, the test also turns away a spacing that is NaN.
    if (!(spacing > 0.0)) return ErrorCode::InvalidInput;
    const double distance = spacing * option.distanceFactor;
    if (progress.isCancelled()) return ErrorCode::Cancelled;

    const double share = 100.0 / option.minPlaneSizePercent;
    // With 100,000 hits and 0.5 percent, share is 200 and the least number of points 500. A
    // percentage above 100 makes share less than 1; a thousandth of the hits is taken instead,
    // here 100.
    const double minPoints = static_cast<double>(CountHits(data)) / (share >= 1.0 ? share : 1000.0);
    std::vector<PlaneInfo> planes;
    Progress extraction(progress, 0.25);
    ErrorCode code = ExtractorFor(option.angleTolerance, distance, distance)
                         .ExtractPlane(data, planes, extraction, option.filterSmallPlanes,
                                       static_cast<std::size_t>(minPoints));
    if (code != ErrorCode::Success) return code;

    if (option.computeBoundary) {
        code = BoundPlanes(planes, option, result, progress);
        if (code != ErrorCode::Success) return code;
    }
    for (PlaneInfo& plane : planes) {
        // BoundPlanes() needed these points, so they go only now, yet before the conversion sees
        // the plane.
        if (!option.secondBoundaryFlag) plane.points.clear();
        result.planes.push_back(PlaneInfoToPlane(plane));
    }
    return ErrorCode::Success;
}

}  // namespace

ErrorCode AutoExtractPlane(PCDataHandle& handle, const AutoPlaneOption& option, PlaneResult& result,
                           IProgressCallback* callback)
{
    RequestFrame frame(callback, "Automatically extract planes");
    PCDataBase* data = GetPCData(handle);
    return data == nullptr ? ErrorCode::InvalidInput
                           : ExtractAllPlanes(*data, option, result, frame.progress());
}

ErrorCode ExtractBoundary(PCDataHandle& handle, const BoundaryOption& option, PlaneBoundary& result,
                          IProgressCallback* callback)
{
    const RequestFrame frame(callback, "Extract boundary");
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    PlaneInfo plane;
    plane.points = HitsOf(*data);
    // One sum tells of all three coordinates, since NaN and infinity carry through additions and
    // infinities of opposite sign give NaN. Such hits have to go before the fit, which they would
    // spoil.
    std::erase_if(plane.points, [](const RyGePoint3d& p) { return !std::isfinite(p.x + p.y + p.z); });
    FitPlaneInfo(plane, plane.points);
    const ErrorCode code = ExtractPlaneBoundary(plane, option.boundaryMethod);
    if (code != ErrorCode::Success) return code;
    // A trace that reports success but leaves no points still counts as failed.
    if (plane.boundaryPoints.empty()) return ErrorCode::Failed;
    result.boundaryPoints = ToPoint3dVector(plane.boundaryPoints);
    return ErrorCode::Success;
}

ErrorCode ExtractContiguousPlane(PCDataHandle& handle, Point3d point, const PlaneOption& option,
                                 Plane& result, IProgressCallback* callback)
{
    const RequestFrame frame(callback, "Plane extracting");
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    const std::size_t nearest = data->getNearestPointIndex(point);
    // An index past the end is taken to mean that there is no nearest point.
    if (nearest >= data->size()) return ErrorCode::InvalidInput;

    const double spacing = MeanSpacing(*data, SpacingBy::ten, 100);
    const AutoExtractPlaneHelper extractor = ExtractorFor(
        option.angleTolerance, spacing * option.planarityFactor, spacing * option.distanceFactor);
    PlaneInfo plane;
    if (extractor.ExtractPlane(*data, ToRyGePoint3d(data->pointAt(nearest)), plane) != ErrorCode::Success)
        return ErrorCode::Failed;
    // The outcome isn't asked for: a plane without a rim still counts as found.
    ExtractPlaneBoundary(plane, option.boundaryMethod);
    result.centre = ToPoint3d(plane.centre);
    result.normal = ToVector3d(plane.normal);
    result.boundaryPoints = ToPoint3dVector(plane.boundaryPoints);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
