/*
 * Finds where planes meet: it intersects them in pairs and keeps the parts of the line along which
 * both have points. `EdgeFinder` prepares boxes once and then appends the edges of one pair at a
 * time. Both planes of a pair are measured along the same line, so their stretches can be compared
 * as plain numbers. Snapping is a separate step over the finished list, which pulls ends that lie
 * near each other into common corners.
 */
#include "norvane/Algorithm/plane/PlaneIntersectionLines.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <utility>

#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/LinesInSpace.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/planes/PlaneIntersections.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// A part of a line, from one parameter to another.
struct Stretch {
    double from, to;
};

/// The parameters of the points near a line and within a box, in increasing order.
std::vector<double> ParametersNearLine(const RyGeImpLinearEnt3d& line, double distance,
                                       const std::vector<RyGePoint3d>& points, const BBox& box)
{
    std::vector<double> parameters;
    for (const RyGePoint3d& p : points) {
        RyGePoint3d foot;
        // The box test is the cheaper one and spares distant points the projection. Only the
        // distance is needed, not the foot.
        if (box.contains(p) && ProjectPointOnLine(p, line.origin(), line.direction(), foot) <= distance)
            parameters.push_back(line.direction().dotProduct(p - line.origin()));
    }
    std::ranges::sort(parameters);
    return parameters;
}

/// Splits sorted parameters where nothing lies for longer than `gap`.
std::vector<Stretch> BuildStretches(const std::vector<double>& parameters, double gap)
{
    if (parameters.size() < 2) return {};
    std::vector<Stretch> stretches = {{parameters[0], parameters[1]}};
    for (std::size_t i = 2; i < parameters.size(); ++i) {
        // Relies on the order. With a gap of 1, the parameters 0, 0.5, 0.9, 3 and 3.4 give 0 to
        // 0.9 and 3 to 3.4. A new stretch starts without length and grows with the points that
        // follow.
        if (parameters[i] - parameters[i - 1] > gap) stretches.push_back({parameters[i], parameters[i]});
        stretches.back().to = parameters[i];
    }
    return stretches;
}

// Keeps a reference to the planes and, by the same index, a box for each, so the list must outlive
// it and stay unchanged.
class EdgeFinder {
public:
    // With a spacing of 0.05, a box factor of 5 and a gap factor of 4, the reach is 0.5 and the
    // gap 0.2.
    EdgeFinder(const std::vector<PlaneInfo>& planes, const PolyhedronEdgeOption& option)
        : planes_(planes),
          spacing_(option.spacing),
          reach_(2.0 * option.boxFactor * option.spacing),
          gap_(option.gapFactor * option.spacing)
    {
        for (const PlaneInfo& plane : planes) {
            boxes_.push_back(BoxOfPoints(plane.points, plane.points.size()));
            surroundings_.push_back(boxes_.back());
            surroundings_.back().grow(reach_);
        }
    }

    void appendEdgesBetween(std::size_t i, std::size_t j, std::vector<LineInterval>& edges) const
    {
        // Pieces of one wall don't meet: noise alone tells where they would cross.
        constexpr double sineOfHalfDegree = 0.0087;
        // For unit normals the length of the product is the sine of their angle, also when they
        // point in opposite ways.
        if (planes_[i].normal.crossProduct(planes_[j].normal).length() < sineOfHalfDegree) return;
        RyGeImpLinearEnt3d line;
        // The boxes come first, since they rule out distant pairs before any point is looked at.
        // Each plane must come within reach of the other.
        if (!boxes_[i].touches(surroundings_[j]) || !boxes_[j].touches(surroundings_[i]) ||
            !IntersectPlanes({planes_[i].centre, planes_[i].normal}, {planes_[j].centre, planes_[j].normal},
                             line))
            return;
        const std::vector<Stretch> ofI = stretchesAlong(line, i, j), ofJ = stretchesAlong(line, j, i);
        for (const Stretch& a : ofI) {
            for (const Stretch& b : ofJ) {
                // Stretches 0 to 4 and 3 to 6 share 3 to 4. For 0 to 1 and 3 to 6 this gives 3 to
                // 1, a negative length, which the next test drops along with overlaps no longer
                // than the spacing.
                const Stretch common = {std::max(a.from, b.from), std::min(a.to, b.to)};
                if (!(common.to - common.from > spacing_)) continue;
                const RyGePoint3d start = line.evalPoint(common.from), end = line.evalPoint(common.to);
                edges.push_back({start, end, common.from, common.to, {i, j}, {start, end}});
            }
        }
    }

private:
    /// Where a plane has points near the line and the other plane.
    std::vector<Stretch> stretchesAlong(const RyGeImpLinearEnt3d& line, std::size_t plane,
                                        std::size_t other) const
    {
        return BuildStretches(
            ParametersNearLine(line, 2.0 * reach_, planes_[plane].points, surroundings_[other]), gap_);
    }

    const std::vector<PlaneInfo>& planes_;
    std::vector<BBox> boxes_, surroundings_;
    double spacing_, reach_, gap_;
};

// A copy of where an edge runs, which stays the same when the edge's ends move. The edge must have
// a length, or there is no direction.
struct Line {
    explicit Line(const LineInterval& edge)
        : origin(edge.start), direction((edge.end - edge.start).normalized())
    {
    }

    RyGePoint3d origin;
    RyGeVector3d direction;
};

/// The point of `b` in which it passes `a` within `distance`. None when they are all but parallel.
std::optional<RyGePoint3d> FindCrossing(const Line& a, const Line& b, double distance)
{
    // About 5.7 degrees. Below that, a little noise shifts the crossing far along the lines.
    constexpr double sineOfSmallestAngle = 0.1;
    if (a.direction.crossProduct(b.direction).length() < sineOfSmallestAngle) return std::nullopt;
    RyGePoint3d onA, onB;
    if (ClosestPointsOfTwoLines(a.origin, a.direction, b.origin, b.direction, onA, onB) > distance)
        return std::nullopt;
    // Lies exactly on `b`, but up to `distance` away from `a`.
    return onB;
}

/// Moves the first ends that are near to each other, if there are any, to the crossing of the edges.
/// `lineOfA` is the one along which `a` ran at first.
void SnapEnds(LineInterval& a, const Line& lineOfA, LineInterval& b, double distance)
{
    using End = RyGePoint3d LineInterval::*;
    constexpr std::pair<End, End> pairings[] = {{&LineInterval::start, &LineInterval::start},
                                                {&LineInterval::start, &LineInterval::end},
                                                {&LineInterval::end, &LineInterval::start},
                                                {&LineInterval::end, &LineInterval::end}};
    // Only the first near pair counts: when its lines have no crossing, the others aren't tried.
    for (const auto& [endOfA, endOfB] : pairings) {
        if ((a.*endOfA).distanceTo(b.*endOfB) > distance) continue;
        const std::optional<RyGePoint3d> corner = FindCrossing(lineOfA, Line(b), distance);
        if (!corner) return;
        // Both ends get the very same point, so the edges share the corner exactly.
        a.*endOfA = b.*endOfB = *corner;
        // `points` repeats the ends and must follow them.
        a.points = {a.start, a.end};
        b.points = {b.start, b.end};
        return;
    }
}

}  // namespace

// Takes the points of all planes as one cloud, so neighbours may belong to different planes.
double EstimatePointSpacing(const std::vector<PlaneInfo>& planes)
{
    std::vector<Point3d> points;
    for (const PlaneInfo& plane : planes)
        std::ranges::transform(plane.points, std::back_inserter(points), ToPoint3d);
    PCDataDefault data(std::move(points));
    return MeanSpacing(data, SpacingBy::ten, 100);
}

// Appends to `edges`. What the list held before stays and counts towards Success, and a cancelled
// run leaves the edges found so far.
ErrorCode ComputePlaneIntersectionLines(const std::vector<PlaneInfo>& planes,
                                        const PolyhedronEdgeOption& option, std::vector<LineInterval>& edges,
                                        Progress& progress)
{
    ProgressTicker ticker(progress, planes.size());
    if (planes.size() < 2) return ErrorCode::InvalidInput;
    const EdgeFinder finder(planes, option);
    for (std::size_t i = 0; i < planes.size(); ++i) {
        if (ticker.tick(i)) return ErrorCode::Cancelled;
        // Each pair comes up once, with the smaller index first: three planes give 0-1, 0-2 and
        // 1-2.
        for (std::size_t j = i + 1; j < planes.size(); ++j)
            finder.appendEdgesBetween(i, j, edges);
    }
    return edges.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

void SnapPolyhedronEdges(std::vector<LineInterval>& edges, double distance)
{
    for (std::size_t i = 0; i < edges.size(); ++i) {
        // Taken before the inner loop, as each snap may move an end of this edge slightly off its
        // line. Later crossings would otherwise build on that shift.
        const Line line(edges[i]);
        for (std::size_t j = i + 1; j < edges.size(); ++j)
            SnapEnds(edges[i], line, edges[j], distance);
    }
}

}  // namespace Norvane::Ko
