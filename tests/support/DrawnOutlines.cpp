/*
 * Draws random outlines and works out, from distances alone, which curves their offsets must
 * consist of, so that given curves can be judged. Points are complex numbers, so a product turns
 * and scales. An outline is first broken into sides, splines becoming chains of arcs; the sides
 * are moved, what comes too near to another side is cut away, and the remaining parts are joined
 * and measured. The outlines draw on one random engine, so the order of the draws decides which
 * outline a seed gives.
 */
#include "tests/support/DrawnOutlines.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <numeric>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace {

using Point = std::complex<double>;
using Corner = DrawnOutline::Corner;

constexpr double pi = std::numbers::pi;
constexpr Point left = {0.0, 1.0};  // turns a direction

double Cross(const Point& a, const Point& b)
{
    return (std::conj(a) * b).imag();
}

/// A straight side or an arc.
struct Side {
    Point from, to;
    // Positive to the left. Exactly 0 marks a straight side, whose centre and radius stay 0 and
    // mean nothing.
    double angle = 0.0;  // of the arc
    Point centre = {};
    double radius = 0.0, length;

    Side(const Corner& corner, const Corner& next)
        : from(corner.point),
          to(next.point),
          angle(4.0 * std::atan(corner.bulge)),
          length(std::abs(to - from))
    {
        if (angle == 0.0) return;
        // The centre lies to the left of the middle of the chord, by half a chord over the tangent
        // of half the angle. From (0, 0) to (1, 0) with a quarter turn that gives (0.5, 0.5). A
        // negative tangent puts it to the right.
        centre = 0.5 * (from + to + left * (to - from) / std::tan(0.5 * angle));
        radius = std::abs(from - centre);
        length = radius * std::abs(angle);
    }
    Point at(double t) const
    {
        return angle == 0.0 ? from + t * (to - from) : centre + (from - centre) * std::polar(1.0, t * angle);
    }
    /// The unit vector to the left of the way.
    Point leftAt(double t) const
    {
        // The way along an arc is the radius turned left, reversed by a negative angle. A straight
        // side needs two different ends here, since its length is divided by.
        const Point ahead = angle == 0.0 ? to - from : (at(t) - centre) * left * angle;
        return left * ahead / std::abs(ahead);
    }
    double distanceTo(const Point& p) const
    {
        const double toEnds = std::min(std::abs(p - from), std::abs(p - to));
        if (angle == 0.0) {
            const Point way = to - from;
            // The projection times the length of the side, hence the comparison with the squared
            // length. A side without length falls back to its ends.
            const double along = (std::conj(way) * (p - from)).real();
            return along > 0.0 && along < std::norm(way) ? std::abs(Cross(way, p - from)) / std::abs(way)
                                                         : toEnds;
        }
        // How far the arc has turned when it faces p, counted in its own sense. A point 10 degrees
        // before the start of a quarter arc counts as 350 degrees, so the nearest end decides.
        double turn = std::arg((p - centre) / (from - centre)) * (angle > 0.0 ? 1.0 : -1.0);
        if (turn < 0.0) turn += 2.0 * pi;
        return turn < std::abs(angle) ? std::abs(std::abs(p - centre) - radius) : toEnds;
    }
};

/// The spline from one corner to the next.
RyGeImpNurbCurve3d SplineOf(const Corner& corner, const Corner& next, const RyGeMatrix3d& place = {})
{
    std::vector<Point> points = {corner.point};
    for (const Point& control : corner.controls)
        points.push_back(corner.point + control * (next.point - corner.point));
    points.push_back(next.point);
    // A cubic spline of n points has n - 3 pieces, so at least two controls are needed. Four
    // controls make six points, three pieces and the knots 0 0 0 0 1 2 3 3 3 3. Each piece is 1
    // long in the parameter, which SidesOf relies on.
    const auto pieces = static_cast<int>(points.size()) - 3;
    std::vector<double> knots(3, 0.0);
    for (int i = 0; i <= pieces; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), 3, pieces);
    std::vector<RyGePoint3d> placed;
    for (const Point& p : points)
        placed.push_back(place * RyGePoint3d{p.real(), p.imag(), 0.0});
    return {3, RyGeKnotVector(std::move(knots)), placed};
}

/// Adds arcs as near to a part of a spline as numbers of its size tell.
void AddArcsAlong(const RyGeImpNurbCurve3d& spline, double from, double to, double tolerance,
                  std::vector<Side>& sides)
{
    const auto at = [&](double part) {
        const RyGePoint3d p = spline.evalPoint(std::lerp(from, to, part));
        return Point(p.x, p.y);
    };
    const Point start = at(0.0), middle = at(0.5), end = at(1.0);
    // At smaller angles the centre would be so far off that rounding spoils the radius, so a chord
    // is tried instead.
    constexpr double straight = 1e-7;
    // The two chords of an arc differ in direction by half of its angle, wherever the middle point
    // lies on it.
    const double angle = 2.0 * std::arg((end - middle) / (middle - start));
    const Side arc({start, std::abs(angle) < straight ? 0.0 : std::tan(0.25 * angle)}, {end});
    // An arc through all three points can leave the spline only between them, so a quarter point
    // is tested.
    if (arc.distanceTo(at(0.25)) <= tolerance) {
        sides.push_back(arc);
        return;
    }
    // The first half goes first, as OffsetByDistances takes successive sides for neighbours.
    AddArcsAlong(spline, from, std::midpoint(from, to), tolerance, sides);
    AddArcsAlong(spline, std::midpoint(from, to), to, tolerance, sides);
}

/// The next corner, or the first one again.
const Corner& NextOf(const std::vector<Corner>& corners, std::size_t i)
{
    return corners[(i + 1) % corners.size()];
}

// Four corners have four sides when closed and three when open, so NextOf does not wrap around for
// an open line. That needs at least one corner, as the count is unsigned.
std::size_t CountSides(const DrawnOutline& outline)
{
    return outline.corners.size() - (outline.isClosed ? 0 : 1);
}

/// Splines count as many arcs.
std::vector<Side> SidesOf(const DrawnOutline& outline)
{
    std::vector<Side> sides;
    for (std::size_t i = 0; i < CountSides(outline); ++i) {
        const Corner &corner = outline.corners[i], &next = NextOf(outline.corners, i);
        if (corner.controls.empty()) {
            sides.emplace_back(corner, next);
            continue;
        }
        constexpr double slight = 2e-10;
        const double tolerance = slight * std::abs(next.point - corner.point);
        const RyGeImpNurbCurve3d spline = SplineOf(corner, next);
        // One unit of the parameter at a time, so that no arc spans a knot, where one polynomial
        // gives way to the next.
        for (double piece = 0.0; piece < spline.getInterval().upper; ++piece)
            AddArcsAlong(spline, piece, piece + 1.0, tolerance, sides);
    }
    return sides;
}

/// A part of an offset before its loops are cut off: a moved side, or a piece of an arc around a corner.
struct MovedPiece {
    // May refer to variables of the caller, so it is called only while the piece is being added.
    std::function<Point(double)> at;  // for 0 to 1
    double length;

    /// The parameter between two others at which the piece comes nearer than `limit` to a side, or no longer.
    double borderBetween(double far, double near, const Side& side, double limit) const
    {
        // Halves the way between `far`, which is not under the limit, and `near`, which is, until
        // about 1e-15 of it is left. Either may be the larger parameter, so this finds both ends
        // of a covered stretch.
        for (int halvings = 0; halvings < 50; ++halvings) {
            const double middle = std::midpoint(far, near);
            (side.distanceTo(at(middle)) < limit ? near : far) = middle;
        }
        return far;
    }
    /// Where it is nearest to a side, or at any rate nearer than `limit`. Along such a piece the distance
    /// first falls and then rises.
    double nearestTo(const Side& side, double limit) const
    {
        double low = 0.0, high = 1.0;
        for (int steps = 0; steps < 60; ++steps) {
            const double a = std::lerp(low, high, 0.45), b = std::lerp(low, high, 0.55);
            const double atA = side.distanceTo(at(a)), atB = side.distanceTo(at(b));
            const double nearest = std::min(atA, atB);
            // A distance changes by no more than the way travelled. With a limit of 4, a distance
            // of 5 and a piece 1.2 long, the whole range might still reach 3.8; if it is still 5
            // one step later, 5 - 0.66 = 4.34 ends the search without a hit.
            if (nearest < limit || nearest - (high - low) * length >= limit) return atA < atB ? a : b;
            (atA < atB ? high : low) = atA < atB ? b : a;
        }
        return low;
    }
};

/// The parts of an offset that are nowhere nearer to the outline than the distance.
class PartsLeft {
public:
    PartsLeft(const std::vector<Side>& sides, double distance) : sides_(sides), distance_(std::abs(distance))
    {
        // Rounding grows with the coordinates. At 100 from the origin and a distance of 5 the
        // limit is lowered by about 1e-12, so that points exactly at the distance do not count as
        // nearer.
        double reach = 0.0;
        for (const Side& side : sides)
            reach = std::max(reach, std::abs(side.from));
        constexpr double rounding = 1e-14;
        nearest_ = distance_ - rounding * (reach + distance_);
    }

    /// Goes on with the next piece, which was made of the side `own`, or of two.
    void add(const MovedPiece& piece, const Side& own, const Side& other)
    {
        std::vector<std::pair<double, double>> covered;
        const Point start = piece.at(0.0), middle = piece.at(0.5), end = piece.at(1.0);
        // No point of the piece is farther from its middle than half its length, so a side at
        // least this far from the middle covers none of it.
        const double reach = nearest_ + 0.5 * piece.length;
        for (const Side& side : sides_) {
            // The piece lies at the very distance from the sides it was made of, so rounding would
            // decide about them.
            if (&side == &own || &side == &other) continue;
            if (std::abs(side.from - middle) >= reach + side.length || side.distanceTo(middle) >= reach)
                continue;
            const bool coversStart = side.distanceTo(start) < nearest_,
                       coversEnd = side.distanceTo(end) < nearest_;
            // The distance falls and then rises along a piece, so it is largest at an end: with
            // both ends too near, all of it is.
            if (coversStart && coversEnd) return;
            const double nearest = coversStart ? 0.0 : coversEnd ? 1.0 : piece.nearestTo(side, nearest_);
            if (!(side.distanceTo(piece.at(nearest)) < nearest_)) continue;
            covered.emplace_back(coversStart ? 0.0 : piece.borderBetween(0.0, nearest, side, nearest_),
                                 coversEnd ? 1.0 : piece.borderBetween(1.0, nearest, side, nearest_));
        }
        std::ranges::sort(covered);
        covered.emplace_back(1.0, 1.0);
        constexpr double splinter = 1e-6;  // of the distance
        // Keeps the gaps between the covered stretches. With 0.2 to 0.5 and 0.4 to 0.6 covered, 0
        // to 0.2 and 0.6 to 1 are left, the last one thanks to the empty stretch added at 1.
        double from = 0.0;
        for (const auto& [start, end] : covered) {
            if ((start - from) * piece.length > splinter * distance_)
                parts_.push_back({piece.at(from), piece.at(start), (start - from) * piece.length});
            from = std::max(from, end);
        }
    }

    /// Joins the parts where they meet.
    std::vector<double> lengths() const
    {
        constexpr double near = 1e-3, smallest = 1e-2;  // of the distance
        std::vector<std::size_t> curveOf(parts_.size());
        std::iota(curveOf.begin(), curveOf.end(), 0);
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            // As a rule the part added next follows on. After a cut the nearest start is taken,
            // which may be that of the part itself when it closes on its own.
            std::size_t next = (i + 1) % parts_.size();
            if (gapBetween(i, next) > near * distance_) {
                for (std::size_t k = 0; k < parts_.size(); ++k) {
                    if (gapBetween(i, k) < gapBetween(i, next)) next = k;
                }
            }
            // Copies, since references into the vector would change while it is being replaced.
            const std::size_t from = curveOf[next], to = curveOf[i];
            if (gapBetween(i, next) < near * distance_) std::ranges::replace(curveOf, from, to);
        }
        // Numbers given up in a merge keep the length 0 and go with the scraps below: at a
        // distance of 5, whatever is up to 0.05 long.
        std::vector<double> lengths(parts_.size());
        for (std::size_t i = 0; i < parts_.size(); ++i)
            lengths[curveOf[i]] += parts_[i].length;
        std::ranges::sort(lengths, std::greater());
        while (!lengths.empty() && !(lengths.back() > smallest * distance_))
            lengths.pop_back();
        return lengths;
    }

private:
    struct Part {
        Point start, end;
        double length;
    };

    double gapBetween(std::size_t part, std::size_t next) const
    {
        return std::abs(parts_[next].start - parts_[part].end);
    }

    // Must outlive this object. `add` knows the sides of a piece by their addresses, so they have
    // to be elements of this very vector.
    const std::vector<Side>& sides_;
    double distance_, nearest_;
    std::vector<Part> parts_;
};

/// Rounds to a multiple of `step`.
Point Rounded(const Point& p, double step)
{
    return {std::round(p.real() / step) * step, std::round(p.imag() / step) * step};
}

}  // namespace

std::unique_ptr<RyGeImpCurve3d> DrawnOutline::curve(const RyGeMatrix3d& place) const
{
    const auto placed = [&](const Point& p) { return place * RyGePoint3d{p.real(), p.imag(), 0.0}; };
    std::vector<RyGePoint3d> points;
    for (const Corner& corner : corners)
        points.push_back(placed(corner.point));
    // Closes the curve, and gives the last side its points[i + 1].
    if (isClosed) points.push_back(points.front());
    if (std::ranges::all_of(corners, [](const Corner& c) { return c.bulge == 0.0 && c.controls.empty(); }))
        return std::make_unique<RyGeImpPolyline3d>(points);

    auto result = std::make_unique<RyGeImpCompositeCurve3d>();
    for (std::size_t i = 0; i < CountSides(*this); ++i) {
        const Corner& next = NextOf(corners, i);
        if (!corners[i].controls.empty()) {
            result->append(SplineOf(corners[i], next, place));
            continue;
        }
        const Side side(corners[i], next);
        if (side.angle == 0.0) {
            result->append(RyGeSegment3d(points[i], points[i + 1]));
            continue;
        }
        const RyGePoint3d centre = placed(side.centre);
        // An arc to the right turns about the reversed axis, so that its parameter runs upwards
        // from 0 in either case.
        const RyGeVector3d axis = place * RyGeVector3d{0.0, 0.0, side.angle > 0.0 ? 1.0 : -1.0},
                           toStart = points[i] - centre;
        result->append(RyGeCircularArc3d(centre, axis, toStart.normalized(), toStart.length(), 0.0,
                                         std::abs(side.angle)));
    }
    return result;
}

std::vector<double> OffsetByDistances(const DrawnOutline& outline, double distance)
{
    const std::vector<Side> sides = SidesOf(outline);
    PartsLeft parts(sides, distance);
    // Distances fall and rise only once along a piece that hardly turns.
    const auto addPieces = [&](double angle, double length, const auto& pointAt, const Side& own,
                               const Side& other) {
        constexpr double largestTurn = 0.1;
        // A quarter turn of 1.571 gives 16 pieces. A straight side would get none, so one is
        // added.
        const double count = std::ceil(std::abs(angle) / largestTurn) + (angle == 0.0);
        for (double i = 0.0; i < count; ++i)
            parts.add({[&](double t) { return pointAt((i + t) / count); }, length / count}, own, other);
    };
    for (std::size_t i = 0; i < sides.size(); ++i) {
        const Side& side = sides[i];
        // An arc that is bent more than its offset can follow has none.
        const double scale =
            side.angle == 0.0 ? 1.0 : 1.0 - distance / std::copysign(side.radius, side.angle);
        // An offset to the left shrinks an arc to the left: radius 10 and distance 3 leave 0.7 of
        // its length, while distance 12 gives -0.2 and no piece. An arc to the right grows to 1.3
        // at distance 3.
        if (scale > 0.0)
            addPieces(
                side.angle, scale * side.length,
                [&](double t) { return side.at(t) + distance * side.leftAt(t); }, side, side);
        if (!outline.isClosed && i + 1 == sides.size()) break;
        const Side& next = sides[(i + 1) % sides.size()];
        const Point before = side.leftAt(1.0);
        const double turn = std::arg(next.leftAt(0.0) / before);
        // Moved sides part only on the outer side of a corner, where an arc fills the gap: a left
        // turn of 90 degrees at a distance of -2 needs one of length 3.14. On the inner side they
        // overlap, and `add` cuts off what is too near.
        if (turn * distance < 0.0)
            addPieces(
                turn, std::abs(turn * distance),
                [&](double t) { return next.from + distance * before * std::polar(1.0, t * turn); }, side,
                next);
    }
    return parts.lengths();
}

double DistanceTo(const DrawnOutline& outline, const std::complex<double>& point)
{
    double distance = HUGE_VAL;
    for (const Side& side : SidesOf(outline))
        distance = std::min(distance, side.distanceTo(point));
    return distance;
}

std::string FaultOfOffset(const std::vector<std::unique_ptr<RyGeImpCurve3d>>& curves,
                          const DrawnOutline& outline, const RyGeMatrix3d& place, double distance,
                          double accuracy)
{
    constexpr double slight = 1e-6;  // of the distance
    const RyGeMatrix3d back = place.inverse();
    std::vector<double> lengths;
    for (const auto& curve : curves) {
        lengths.push_back(Norvane::Ko::detail::RyGeCurveLength(*curve));
        const RyGeInterval interval = curve->getInterval();
        constexpr int places = 20;
        for (int i = 0; i <= places; ++i) {
            const RyGePoint3d p =
                back * curve->evalPoint(std::lerp(interval.lower, interval.upper, i / double(places)));
            const double off = std::abs(DistanceTo(outline, {p.x, p.y}) - std::abs(distance));
            // Negated, so that a distance that is not a number is a fault too.
            if (!(off <= slight * std::abs(distance) + accuracy))
                return "a curve is off by " + std::to_string(off / std::abs(distance)) + " of the distance";
        }
    }
    // Both lists begin with the longest, so curves are compared in pairs whatever order they came
    // in.
    std::ranges::sort(lengths, std::greater());
    const std::vector<double> expected = OffsetByDistances(outline, distance);
    if (lengths.size() != expected.size())
        return std::to_string(lengths.size()) + " curves instead of " + std::to_string(expected.size());
    // Where the offset crosses itself at a slight angle, a trifle moves the crossing far.
    constexpr double partOfDistance = 1e-4, partOfLength = 1e-6;
    for (std::size_t i = 0; i < lengths.size(); ++i) {
        if (!(std::abs(lengths[i] - expected[i]) <=
              partOfDistance * std::abs(distance) + partOfLength * expected[i] + 100.0 * accuracy))
            return "length " + std::to_string(lengths[i]) + " instead of " + std::to_string(expected[i]);
    }
    return {};
}

namespace {

DrawnOutline WithAnyFirstCorner(DrawnOutlines& next, std::vector<Corner> corners)
{
    // Each corner takes its bulge and controls along, so the sides stay the same. An empty list
    // has no remainder to rotate by.
    std::ranges::rotate(corners, corners.begin() + next.engine() % corners.size());
    return {std::move(corners)};
}

}  // namespace

DrawnOutline DrawnOutlines::parcel(double size)
{
    constexpr double off = 0.02;
    const Point ends[] = {{0.0, 0.0},
                          {1.5 * size, between(-0.1, 0.1) * size},
                          {1.5 * size * between(0.9, 1.1), size},
                          {between(-0.1, 0.1) * size, size * between(0.9, 1.1)}};
    const Point heading = std::polar(1.0, between(0.0, 2.0 * pi));
    const int pointsOnSide = 1 + static_cast<int>(between(0.0, 20.0));
    std::vector<Corner> corners;
    for (int i = 0; i < 4; ++i) {
        for (int k = 0; k < pointsOnSide; ++k) {
            const Point p = ends[i] + k / double(pointsOnSide) * (ends[(i + 1) % 4] - ends[i]);
            // Two variables fix the order of the draws; as arguments of one call it would be up to
            // the compiler.
            const double offY = between(-off, off), offX = between(-off, off);
            corners.push_back({heading * (p + Point(offX, offY))});
        }
    }
    return WithAnyFirstCorner(*this, std::move(corners));
}

DrawnOutline DrawnOutlines::plate(double size)
{
    // Two radii take at most 0.36 of the size and the height is at least 0.4, so each side keeps a
    // straight part. The step is 1e-4 to 1e-8 of the size.
    const double width = size * between(0.7, 1.3), height = size * between(0.4, 0.9),
                 radius = size * between(0.06, 0.18), step = size * std::pow(10.0, -4.0 - engine() % 5);
    const Point heading = std::polar(1.0, between(0.0, 2.0 * pi));
    const double bulge = std::round(std::tan(pi / 8.0) * 1e6) / 1e6;
    std::vector<Corner> corners;
    const Point ends[] = {{0.0, 0.0}, {width, 0.0}, {width, height}, {0.0, height}};
    Point ahead = 1.0;
    for (const Point& end : ends) {
        // From the incoming side to the outgoing one: at (0, 0) an arc from (0, radius) to
        // (radius, 0), then a straight side.
        corners.push_back({Rounded(heading * (end + radius * left * ahead), step), bulge});
        corners.push_back({Rounded(heading * (end + radius * ahead), step), 0.0});
        ahead *= left;
    }
    return WithAnyFirstCorner(*this, std::move(corners));
}

namespace {

/// Points on a smooth curve around the origin, evenly in angle.
std::vector<Point> SmoothCurve(DrawnOutlines& next, double size, int count)
{
    struct Wave {
        double times, height, phase;
    };
    std::vector<Wave> waves;
    // The heights add up to 0.36 at most, so the radius stays between 0.32 and 0.68 of the size
    // and the curve cannot cross itself. Whole numbers of waves make it close.
    for (const auto& [times, highest] : {std::pair(2.0, 0.2), {3.0, 0.1}, {5.0, 0.06}})
        waves.push_back({times, next.between(0.0, highest), next.between(0.0, 2.0 * pi)});
    std::vector<Point> points;
    for (int i = 0; i < count; ++i) {
        const double angle = 2.0 * pi * i / count;
        double radius = 0.5 * size;
        for (const Wave& wave : waves)
            radius += 0.5 * size * wave.height * std::cos(wave.times * angle + wave.phase);
        points.push_back(std::polar(radius, angle));
    }
    return points;
}

}  // namespace

DrawnOutline DrawnOutlines::smooth(double size)
{
    const int count = static_cast<int>(magnitudeBetween(30.0, 1000.0));
    std::vector<Corner> corners;
    for (const Point& p : SmoothCurve(*this, size, count))
        corners.push_back({p});
    return WithAnyFirstCorner(*this, std::move(corners));
}

DrawnOutline DrawnOutlines::arcs(double size)
{
    const int count = static_cast<int>(magnitudeBetween(10.0, 300.0));
    const std::vector<Point> points = SmoothCurve(*this, size, 2 * count);
    std::vector<Corner> corners;
    for (int i = 0; i < count; ++i) {
        // Even points are corners, odd ones lie on the arcs between them, and the last arc ends at
        // the first point.
        const Point &from = points[2 * i], &middle = points[2 * i + 1],
                    &to = points[(2 * i + 2) % (2 * count)];
        const double angle = 2.0 * std::arg((to - middle) / (middle - from));  // of the arc through the three
        corners.push_back({from, std::tan(0.25 * angle)});
    }
    return WithAnyFirstCorner(*this, std::move(corners));
}

DrawnOutline DrawnOutlines::room(double size)
{
    const double width = size * between(0.6, 1.0), height = size * between(0.4, 0.8);
    const Point ends[] = {{0.0, 0.0}, {width, 0.0}, {width, height}, {0.0, height}};
    const Point heading = std::polar(1.0, engine() % 3 == 0 ? 0.0 : between(0.0, 2.0 * pi));
    std::vector<Corner> corners;
    for (int i = 0; i < 4; ++i) {
        const Point way = ends[(i + 1) % 4] - ends[i], ahead = way / std::abs(way);
        corners.push_back({heading * ends[i]});
        if (engine() % 2 == 0) continue;
        // A pier or a niche.
        const double start = std::abs(way) * between(0.1, 0.5), end = std::abs(way) * between(0.55, 0.9),
                     depth = size * between(-0.1, 0.1);
        // A positive depth lies to the left of the wall, inside the room, and makes a pier; a
        // negative one makes a niche.
        for (const Point& p : {Point(start, 0.0), Point(start, depth), Point(end, depth), Point(end, 0.0)})
            corners.push_back({heading * (ends[i] + p * ahead)});
    }
    return WithAnyFirstCorner(*this, std::move(corners));
}

namespace {

/// A spline to `end`, of which the next corner is made.
Corner CornerBeforeSpline(const Point& start, std::vector<Point> controls, const Point& end)
{
    // The reverse of what SplineOf does, so start and end must differ.
    for (Point& control : controls)
        control = (control - start) / (end - start);
    return {start, 0.0, std::move(controls)};
}

/// What leads around a corner: an arc, splines that bend more and more with an arc between them, or without.
class Bend {
public:
    /// `turn` is the angle at the corner. The splines take `share` of it, between 0 and 1.
    Bend(double turn, double share) : turn_(turn), splineTurn_(0.5 * share * std::abs(turn))
    {
        // Finds how far before the corner the bend begins if its arc has radius 1; `add` scales by
        // that. Without splines it is the tangent of half the turn, 1 at a right angle.
        const Point end = splineAt(1.0);
        reach_ = end.real() - std::sin(splineTurn_) +
                 (end.imag() + std::cos(splineTurn_)) * std::tan(0.5 * std::abs(turn));
    }

    /// Adds corners from `reach` before `corner`, which is reached along `ahead`, to `reach` behind it. Their
    /// coordinates are multiples of `step`.
    void add(const Point& corner, const Point& ahead, double reach, double step,
             std::vector<Corner>& corners) const
    {
        const double side = turn_ > 0.0 ? 1.0 : -1.0;
        const Point behind = ahead * std::polar(1.0, turn_);
        // Takes a place on the first spline, drawn with radius 1 and bending to the left, scales
        // it, mirrors it for a turn to the right and sets it before the corner. `after` gives its
        // counterpart behind the corner.
        const auto before = [&](const Point& p) {
            return Rounded(corner + reach * ahead * (Point(p.real(), side * p.imag()) / reach_ - 1.0), step);
        };
        const auto after = [&](const Point& p) {
            return Rounded(corner - reach * behind * (Point(p.real(), -side * p.imag()) / reach_ - 1.0),
                           step);
        };
        const Point start = before(0.0), end = after(0.0), first = before(splineAt(1.0)),
                    last = after(splineAt(1.0));
        // A right angle with a share of 0.5 leaves 90 - 2 * 22.5 = 45 degrees to the arc.
        const double arcTurn = std::abs(turn_) - 2.0 * splineTurn_;
        std::vector<Point> in, out;
        for (const Point& control : controls()) {
            in.push_back(before(control));
            out.insert(out.begin(), after(control));
        }
        constexpr double noTurn = 1e-9;
        if (arcTurn < noTurn) {
            // Without an arc both splines become one, whose curvature has no jump. Their meeting
            // point replaces the control on either side of it, so four and four make seven.
            in.back() = first;
            in.insert(in.end(), out.begin() + 1, out.end());
            corners.push_back(CornerBeforeSpline(start, in, end));
        } else {
            // With a share of 0 the splines have no length, of which controls could be multiples.
            if (splineTurn_ > 0.0) corners.push_back(CornerBeforeSpline(start, in, first));
            corners.push_back({first, side * std::tan(0.25 * arcTurn)});
            if (splineTurn_ > 0.0) corners.push_back(CornerBeforeSpline(last, out, end));
        }
        corners.push_back({end});
    }

private:
    double turn_, splineTurn_, reach_;

    /// A place on the first spline, for 0 to 1. It begins at the origin along x and reaches radius 1.
    Point splineAt(double part) const
    {
        // The curvature grows evenly with the way, so the direction turns with its square. From 0
        // to 1 it is one half in the mean, hence a length of twice the angle. The sums are the
        // first terms of the series for x and y.
        const double angle = part * part * splineTurn_, squared = angle * angle;
        return 2.0 * splineTurn_ * part *
               Point(1.0 - squared / 10.0 + squared * squared / 216.0,
                     angle / 3.0 - angle * squared / 42.0 + angle * squared * squared / 1320.0);
    }
    /// Those of the first spline, between its ends.
    std::vector<Point> controls() const
    {
        // The outer controls lie on the tangents, a third of a piece from the ends, which gives
        // the spline an even speed there. With two places on the curve they are four, as three
        // pieces need.
        constexpr int pieces = 3;
        const double third = 2.0 * splineTurn_ / (3.0 * pieces);
        std::vector<Point> controls = {third};
        for (int i = 1; i < pieces; ++i)
            controls.push_back(splineAt(i / double(pieces)));
        controls.push_back(splineAt(1.0) - std::polar(third, splineTurn_));
        return controls;
    }
};

}  // namespace

DrawnOutline DrawnOutlines::road(double size)
{
    constexpr double millimetre = 1e-3;
    const int count = static_cast<int>(between(4.0, 9.0));
    std::vector<Point> ends;
    for (int i = 0; i < count; ++i) {
        // Each corner stays in the first 0.7 of its own sector, so the four to eight corners
        // follow one another around the origin.
        const double angle = 2.0 * pi * (i + between(0.0, 0.7)) / count, away = size * between(0.2, 0.5);
        ends.push_back(std::polar(away, angle));
    }
    std::vector<Corner> corners;
    for (int i = 0; i < count; ++i) {
        const Point &end = ends[i], in = end - ends[(i + count - 1) % count],
                    out = ends[(i + 1) % count] - end;
        // Bends take at most 0.45 of the shorter side, so the two on one side cannot overlap.
        const double room = std::min(std::abs(in), std::abs(out));
        const double shares[] = {0.0, between(0.2, 0.8), 1.0};
        Bend(std::arg(out / in), shares[engine() % 3])
            .add(end, in / std::abs(in), room * between(0.1, 0.45), millimetre, corners);
    }
    return WithAnyFirstCorner(*this, std::move(corners));
}

DrawnOutline DrawnOutlines::opened(DrawnOutline outline)
{
    const std::size_t count = outline.corners.size();
    // Drops corners from the end of the list, but keeps three. As the outlines above begin at any
    // corner, the gap may be anywhere.
    outline.corners.resize(std::max<std::size_t>(3, count * between(0.4, 0.9)));
    outline.corners.back() = {outline.corners.back().point};
    outline.isClosed = false;
    return outline;
}

DrawnOutline DrawnOutlines::withDoubledCorners(DrawnOutline outline, double farthest)
{
    std::vector<Corner> corners;
    for (const Corner& corner : outline.corners) {
        corners.push_back(corner);
        if (engine() % 3 != 0) continue;
        // The first of the two keeps just its point and a short straight side; the second takes
        // over the bulge and controls.
        corners.back() = {corner.point};
        // One pair in four coincides. `farthest` must be above 0, as its logarithm is taken.
        const double apart = engine() % 4 == 0 ? 0.0 : magnitudeBetween(1e-6 * farthest, farthest);
        corners.push_back(corner);
        corners.back().point += std::polar(apart, between(0.0, 2.0 * pi));
    }
    outline.corners = std::move(corners);
    return outline;
}
