/*
 * Makes two neighbouring pieces of a profile meet by moving their ends, or bridges them with a new
 * straight piece. `join` looks at whether each piece is a line or an arc and hands over to one of
 * four methods, which work out where the carriers cross and move the ends there if the place
 * suits. Ends are numbers: piece k starts at 2k and ends at 2k + 1, so pieces may be changed or
 * appended, but not reordered while a sequence is in use. Changes go straight into the caller's
 * list, so each join starts from what earlier ones left.
 */
#include "norvane/Algorithm/profile/ProfileJoints.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace Norvane::Ko::detail {

namespace {

/// None for parallel lines and for directions of length 0.
std::optional<RyGePoint2d> CrossingOfLines(const RyGePoint2d& p, const RyGeVector2d& d, const RyGePoint2d& q,
                                           const RyGeVector2d& e)
{
    const double determinant = d.x * e.y - d.y * e.x;
    // The determinant is the product of both lengths and the sine of the angle, so the limit holds
    // for the angle alone. Written as a negation, the test also turns away lengths of 0 and NaN.
    if (!(std::abs(determinant) > RyGeDefaultTol.vectorTol * d.length() * e.length())) return std::nullopt;
    const RyGeVector2d w = q - p;
    // For p = (0, 0), d = (2, 0), q = (3, -1) and e = (0, 4), the determinant is 8 and the factor
    // 12 / 8 = 1.5, which gives (3, 0).
    return p + (w.x * e.y - w.y * e.x) / determinant * d;
}

/// Common points of two carriers, of which one is a circle.
struct CircleCrossings {
    int count = 0;
    RyGePoint2d points[2];

    const RyGePoint2d& nearestTo(const RyGePoint2d& p) const
    {
        return count == 2 && points[1].distanceTo(p) <= points[0].distanceTo(p) ? points[1] : points[0];
    }
};

/// The points of a circle at `along` from its centre in the unit direction `d`: one, where they touch, or
/// two. With none, the first place holds the nearest point of the circle.
CircleCrossings CrossingsAlong(const ArcPrimitive& circle, double along, const RyGeVector2d& d)
{
    const RyGePoint2d foot = circle.Center() + along * d;
    const double r = circle.Radius();
    const RyGePoint2d nearest = circle.Center() + std::copysign(r, along) * d;
    if (std::abs(std::abs(along) - r) <= RyGeDefaultTol.pointTol) return {1, {nearest, nearest}};
    if (!(std::abs(along) < r)) return {0, {nearest, nearest}};
    const double half = std::sqrt(r * r - along * along);
    const RyGeVector2d aside = {-d.y, d.x};
    return {2, {foot - half * aside, foot + half * aside}};
}

CircleCrossings CrossingsOf(const ArcPrimitive& circle, const LinePrimitive& line)
{
    RyGeVector2d d = line.EndPoint() - line.StartPoint();
    d.normalizeInPlace();
    const RyGeVector2d normal = {-d.y, d.x};
    return CrossingsAlong(circle, (line.StartPoint() - circle.Center()).dotProduct(normal), normal);
}

CircleCrossings CrossingsOf(const ArcPrimitive& a, const ArcPrimitive& b)
{
    const double distance = a.Center().distanceTo(b.Center());
    const double outside = distance - (a.Radius() + b.Radius());
    const double inside = std::abs(a.Radius() - b.Radius()) - distance;
    if (std::max(outside, inside) > RyGeDefaultTol.pointTol) return {};
    // Needs centres that lie apart. Concentric circles of different radii have left above, and
    // `joinArcs` sorts out equal circles beforehand.
    const RyGeVector2d d = 1.0 / distance * (b.Center() - a.Center());
    const double along =
        (distance * distance + a.Radius() * a.Radius() - b.Radius() * b.Radius()) / (2.0 * distance);
    // Radii of 5 and centres 6 apart give 36 / 12 = 3. Circles that miss each other within the
    // tolerance can come out beyond the radius; clamped, they touch.
    return CrossingsAlong(a, std::clamp(along, -a.Radius(), a.Radius()), d);
}

bool AreSameCircle(const ArcPrimitive& a, const ArcPrimitive& b)
{
    return a.Center().distanceTo(b.Center()) <= RyGeDefaultTol.pointTol &&
           std::abs(a.Radius() - b.Radius()) <= RyGeDefaultTol.pointTol;
}

}  // namespace

ProfileJoiner::ProfileJoiner(CurveList& curves, double angleDegrees, double joinDistance, double spacing,
                             double longestConnector)
    : curves_(curves),
      minAngle_(angleDegrees * std::numbers::pi / 180.0),
      joinDistance_(joinDistance),
      spacing_(spacing),
      longestConnector_(longestConnector)
{
}

LinePrimitive* ProfileJoiner::lineOf(PieceEnd end) const
{
    return dynamic_cast<LinePrimitive*>(curves_[PieceOf(end)].get());
}

ArcPrimitive* ProfileJoiner::arcOf(PieceEnd end) const
{
    return dynamic_cast<ArcPrimitive*>(curves_[PieceOf(end)].get());
}

bool ProfileJoiner::isParallel(const RyGeVector2d& a, const RyGeVector2d& b) const
{
    // Opposite directions count as parallel too. Rounding can lift the product of unit vectors
    // above 1, where acos gives NaN and the lines would pass for not parallel.
    return std::acos(std::min(std::abs(a.dotProduct(b)), 1.0)) < minAngle_;
}

void ProfileJoiner::moveEnd(PieceEnd end, const RyGePoint2d& p)
{
    PrimitiveCurve& curve = *curves_[PieceOf(end)];
    const auto moveTo = [&](const RyGePoint2d& place) {
        end % 2 == 0 ? curve.SetStartPoint(place) : curve.SetEndPoint(place);
    };
    // Taken before the end moves, as the loss of length shows that an arc has collapsed: a nearly
    // full circle whose ends meet loses about 2 pi r, well over the limit of pi r.
    const double length = curve.Length();
    moveTo(p);
    const ArcPrimitive* arc = arcOf(end);
    if (arc == nullptr || length - arc->Length() < std::numbers::pi * arc->Radius()) return;
    // Both ends of a circle have met in one corner. In the same place, they would leave nothing of it.
    constexpr double gap = 1e-6;  // radians
    const RyGePoint2d& other = pointOf(OtherEnd(end));
    // The start goes 1e-6 counterclockwise past the end, or the end as far clockwise before the
    // start, so that a counterclockwise arc keeps almost the full turn.
    const RyGeVector2d way = (end % 2 == 0 ? gap : -gap) * (other - arc->Center());
    moveTo(other + RyGeVector2d{-way.y, way.x});
}

void ProfileJoiner::connect(const RyGePoint2d& from, const RyGePoint2d& to, std::vector<PieceEnd>& sequence)
{
    if (from.distanceTo(to) > longestConnector_) return;
    // The numbers must be taken before the line is appended: with 4 pieces in the list it becomes
    // piece 4, with the ends 8 and 9.
    sequence.push_back(2 * curves_.size());
    sequence.push_back(2 * curves_.size() + 1);
    curves_.push_back(std::make_unique<LinePrimitive>(from, to));
}

bool ProfileJoiner::join(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence)
{
    const LinePrimitive *i = lineOf(exit), *j = lineOf(entry);
    if (i != nullptr && j != nullptr) {
        if (isParallel(i->Direction(), j->Direction())) {
            joinParallelLines(exit, entry, sequence);
        } else {
            const std::optional<RyGePoint2d> corner =
                CrossingOfLines(i->StartPoint(), i->EndPoint() - i->StartPoint(), j->StartPoint(),
                                j->EndPoint() - j->StartPoint());
            if (!corner) return false;
            entry = joinCrossingLines(exit, entry, *corner, sequence);
        }
    } else if (i != nullptr || j != nullptr) {
        joinLineAndArc(exit, entry, sequence);
    } else {
        joinArcs(exit, entry, sequence);
    }
    sequence.push_back(entry);
    return true;
}

PieceEnd ProfileJoiner::joinCrossingLines(PieceEnd exit, PieceEnd entry, const RyGePoint2d& corner,
                                          std::vector<PieceEnd>& sequence)
{
    // Copies, since `pointOf` answers references into the curves, which `moveEnd` changes.
    const RyGePoint2d from = pointOf(exit), to = pointOf(entry);
    if (isFar(corner, from) || isFar(corner, to)) {
        connect(from, to, sequence);
        return entry;
    }
    const PieceEnd start = entry & ~PieceEnd{1}, end = start + 1;
    // The second line may have been offered by its far end. If it starts 1 and ends 8 away from
    // the exit, its start goes to the corner, whichever end was asked for; else the line would
    // fold back.
    const PieceEnd nearer = pointOf(end).distanceTo(from) > pointOf(start).distanceTo(from) ? start : end;
    moveEnd(exit, corner);
    moveEnd(nearer, corner);
    return nearer;
}

void ProfileJoiner::joinParallelLines(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence)
{
    LinePrimitive &i = *lineOf(exit), &j = *lineOf(entry);
    const RyGePoint2d from = pointOf(exit), to = pointOf(entry);
    const RyGePoint2d start = i.StartPoint();
    const RyGePoint2d foot = start + (to - start).dotProduct(i.Direction()) * i.Direction();

    const RyGePoint2d origin = pointOf(OtherEnd(exit)), far = pointOf(OtherEnd(entry));
    // Both differences point the way the chain is walked, whichever way each line is stored. A
    // negative product means that the chain turns back.
    const bool runsBack = (far - to).dotProduct(from - origin) < 0.0;
    if (to.distanceTo(foot) > spacing_ || runsBack) {
        // A step, or the end of a thin wall: both lines end at a connector across them, halfway between their
        // ends.
        const RyGePoint2d middle = foot + 0.5 * (from - foot);
        // Lines from (0, 0) to (10, 0) and from (11, 2) to (20, 2) have their foot at (11, 0) and
        // the middle at (10.5, 0); the connector lands at (10.5, 2).
        const RyGeVector2d across = {-i.Direction().y, i.Direction().x};
        const std::optional<RyGePoint2d> landing =
            CrossingOfLines(middle, across, j.StartPoint(), j.EndPoint() - j.StartPoint());
        // Checked before anything moves, with the same limit as in `connect`: else both lines
        // would be changed without a connector to hold them together.
        if (!landing || middle.distanceTo(*landing) > longestConnector_) return;
        moveEnd(exit, middle);
        moveEnd(entry, *landing);
        connect(middle, *landing, sequence);
        return;
    }
    // They meet halfway.
    const RyGePoint2d meeting = foot + 0.5 * (to - foot);
    // The first line turns about its far end. Its start stays its start, so end numbers already in
    // the sequence remain valid.
    i = exit % 2 == 0 ? LinePrimitive(meeting, origin) : LinePrimitive(origin, meeting);
    const RyGePoint2d ahead = i.PointAt(i.ParameterOf(far));
    // The far end of the second line is already joined then; moving it would tear that joint open.
    const bool closesChain = std::ranges::find(sequence, OtherEnd(entry)) != sequence.end();
    // Else the second line bends off, as behind the crown of a road.
    const bool goesOn = far.distanceTo(ahead) <= spacing_;
    const RyGePoint2d end = goesOn && !closesChain ? ahead : far;
    j = entry % 2 == 0 ? LinePrimitive(meeting, end) : LinePrimitive(end, meeting);
}

void ProfileJoiner::joinLineAndArc(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence)
{
    const bool lineFirst = lineOf(exit) != nullptr;
    const PieceEnd lineEnd = lineFirst ? exit : entry, arcEnd = lineFirst ? entry : exit;
    const LinePrimitive& line = *lineOf(lineEnd);
    const RyGePoint2d onArc = pointOf(arcEnd), onLine = pointOf(lineEnd),
                      lineStart = pointOf(OtherEnd(lineEnd));

    const CircleCrossings crossings = CrossingsOf(*arcOf(arcEnd), line);
    if (crossings.count == 2) {
        const RyGePoint2d corner = crossings.nearestTo(pointOf(exit));
        // Positive where the corner lies outside the line. On a line from 0 to 10 joined at 10, a
        // corner at 12 gives 2 * 12 but lies nearer to 10, so it will do; one at -1 gives 11 and
        // is refused.
        const bool beyondLine = (corner - onLine).dotProduct(corner - lineStart) > 0.0;
        const bool isAtLine = !beyondLine || corner.distanceTo(onLine) <= corner.distanceTo(lineStart);
        // Where they run smoothly into each other at their other ends, rounding may show another crossing.
        const bool isOtherJoint = corner.distanceTo(lineStart) <= spacing_ &&
                                  corner.distanceTo(pointOf(OtherEnd(arcEnd))) <= spacing_;
        if (isAtLine && !isOtherJoint && !isFar(corner, onArc)) {
            moveEnd(lineEnd, corner);
            moveEnd(arcEnd, corner);
            return;
        }
    }
    const RyGePoint2d foot = line.PointAt(line.ParameterOf(onArc));
    if (onArc.distanceTo(foot) <= spacing_ && !isFar(foot, onLine)) {
        // The line runs smoothly into the arc, but for noise. They meet where they come nearest.
        const RyGePoint2d& nearest = crossings.points[0];
        const bool isBeyondArc = nearest.distanceTo(pointOf(OtherEnd(arcEnd))) < nearest.distanceTo(onArc);
        const bool isNear =
            crossings.count < 2 && !isBeyondArc && !isFar(nearest, onArc) && !isFar(nearest, onLine);
        if (isNear) moveEnd(arcEnd, nearest);
        // Without a usable nearest point the arc stays as it is, and the line alone turns to meet
        // its end.
        const RyGePoint2d& meeting = isNear ? nearest : onArc;
        *lineOf(lineEnd) =
            lineEnd % 2 == 0 ? LinePrimitive(meeting, lineStart) : LinePrimitive(lineStart, meeting);
        return;
    }
    // The connector stands square to the line where the foot is near enough, else it slants from
    // the line's own end, which then stays put.
    const RyGePoint2d end = isFar(foot, onLine) ? onLine : foot;
    connect(lineFirst ? end : onArc, lineFirst ? onArc : end, sequence);
    moveEnd(lineEnd, end);
}

void ProfileJoiner::joinArcs(PieceEnd exit, PieceEnd entry, std::vector<PieceEnd>& sequence)
{
    // Two arcs of one circle follow each other as they are. Their carriers have no single
    // crossing, and equal centres would make `CrossingsOf` divide by 0.
    if (AreSameCircle(*arcOf(exit), *arcOf(entry))) return;
    const RyGePoint2d from = pointOf(exit), to = pointOf(entry);
    const CircleCrossings crossings = CrossingsOf(*arcOf(exit), *arcOf(entry));
    const RyGePoint2d& corner = crossings.nearestTo(from);
    const bool isBeyond = isFar(corner, from) || isFar(corner, to);
    if (crossings.count == 0 || (crossings.count == 2 && isBeyond)) {
        connect(from, to, sequence);
        return;
    }
    moveEnd(exit, corner);
    moveEnd(entry, corner);
}

}  // namespace Norvane::Ko::detail
