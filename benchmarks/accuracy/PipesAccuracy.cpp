/*
 * Judges the operations that find and correct pipes, on scans of plants whose pipes and elbows are
 * known. PlantScan takes the scan and works out in look() which pipes show well enough to be asked
 * for, and where along their axes. The judges bring answers back into the coordinates of the
 * plant, match them with the known pipes by size, direction and place, and count what was missed
 * as well as what isn't there. The correcting steps start from the pieces that detected() found,
 * so they are judged on measured input.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Plants.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;

constexpr double pi = std::numbers::pi;

double DegreesBetween(const RyGeVector3d& a, const RyGeVector3d& b)
{
    // The angle between two lines, whichever way they point, from 0 to 90: vectors 170 degrees
    // apart give 10. Unlike an arc cosine, atan2 stays exact for nearly parallel ones.
    return std::atan2(a.crossProduct(b).length(), std::abs(a.dotProduct(b))) * 180.0 / pi;
}

/// A straight piece that an operation answered, in the coordinates of the plant.
struct Found {
    RyGePoint3d start, end;
    double radius = 0.0;

    double length() const { return start.distanceTo(end); }
    // Needs two different ends. MatchOf leaves out pieces without length before it asks for their
    // direction.
    RyGeVector3d direction() const { return (end - start).normalized(); }
    RyGePoint3d middle() const { return start + 0.5 * (end - start); }
    /// From the end at its start, and from its axis.
    std::array<double, 2> placeOf(const RyGePoint3d& p) const
    {
        // Not limited to the piece: negative before its start and more than its length behind its
        // end. For a piece from the origin along x, the point (2, 0.1, 0) gives 2 and 0.1.
        const double along = (p - start).dotProduct(direction());
        return {along, p.distanceTo(start + along * direction())};
    }
};

Found ToFound(const Plant::Pipe& pipe)
{
    return {pipe.start, pipe.end, pipe.radius};
}

/// What a scan shows of a pipe.
struct Sight {
    /// Whether a person would measure this pipe in the scan.
    bool isClear = false;
    /// The same for a tank that is wider than high, which is no pipe.
    bool isClearTank = false;
    /// Places on the axis of which the points around show something, `step` apart.
    std::vector<RyGePoint3d> places;
    // Indices into the points of the scan that carry the label of this pipe.
    std::vector<std::size_t> points;
};

/// How far apart the places are.
constexpr double step = 0.1;

/// A plant and its scan.
struct PlantScan {
    PlantScan(PlantKind plantKind, ScanKind kind, unsigned seed, const ScanSize& size)
        : plant(plantKind, seed),
          scan(TakeScan(plant.place, kind, seed, size)),
          data(scan.points),
          random(seed),
          // Tripods are merged with some millimetres between them.
          error(std::max(scan.noise, kind == ScanKind::oneTripod ? 0.0 : 0.003))
    {
        look();
    }

    /// Straight pieces of a pipe.
    std::vector<Found> toFound(const Pipe& pipe) const
    {
        std::vector<Found> found;
        for (const PipeElement& piece : pipe.elements) {
            if (piece.kind != PipeElement::straight) continue;
            // A straight piece keeps its other end in `vector`, counted from the origin. It has to
            // become a point first, since a place and a direction are converted differently.
            found.push_back({scan.toPlace(piece.point),
                             scan.toPlace(ToPoint3d(RyGeOrigin3d + ToRyGeVector3d(piece.vector))),
                             piece.radius / scan.scale});
        }
        return found;
    }
    // Runs DetectPipe on the first call and keeps the pieces for all later ones. The optional
    // tells "not yet asked" from "nothing found", so an empty answer isn't computed again.
    const std::vector<Found>& detected()
    {
        if (!detected_) {
            Pipe pipe;
            DetectPipe(data.handle, {}, pipe, nullptr);
            detected_ = toFound(pipe);
        }
        return *detected_;
    }

    // The order of these members matters, as they are made in it: the scan needs the plant, the
    // data needs the points of the scan, and the error needs its noise.
    Plant plant;
    Scan scan;
    TestData data;
    std::mt19937 random;
    // What measuring may be off by, in metres; the tolerances of the judges grow with it. Noise of
    // 0.001 gives 0.001 for one tripod but 0.003 for other kinds.
    double error;
    /// Of each pipe.
    std::vector<Sight> sights;

private:
    void look();

    std::optional<std::vector<Found>> detected_;
};

struct AnyPlant : PlantScan {
    // The seed also chooses the plant: 0, 3, 6 and 9 give a skid, 1, 4 and 7 a boiler room, 2, 5
    // and 8 a rack.
    AnyPlant(ScanKind kind, unsigned seed)
        : PlantScan(std::array{PlantKind::skid, PlantKind::boilerRoom, PlantKind::rack}[seed % 3], kind, seed,
                    {200'000, 800'000})
    {
    }
};

/// Two pipes and what narrows between them, with points 5 to 15 mm apart.
struct Reducer : PlantScan {
    Reducer(ScanKind kind, unsigned seed) : PlantScan(PlantKind::reducer, kind, seed, {40'000, 200'000}) {}
};

// Sorts the points by pipe, counts them in sectors around each axis and in steps along it, and
// derives from the filled ones how much of the pipe shows. Only what passes as clear is later
// asked of the operations, so looser limits here make every row harder.
void PlantScan::look()
{
    constexpr std::size_t fewestPoints = 500, sectors = 24;
    // In a diameter.
    constexpr double fewestSpacings = 6.0, fewestLines = 2.0;
    constexpr double leastTurn = pi / 2.0;
    // From the label of a thing in the plant to the index of its pipe, with -1 for all that is no
    // pipe.
    std::vector<int> pipeOf(static_cast<std::size_t>(plant.place.world.size()), -1);
    for (std::size_t i = 0; i < plant.pipes.size(); ++i)
        pipeOf[static_cast<std::size_t>(plant.pipes[i].label)] = static_cast<int>(i);
    sights.resize(plant.pipes.size());
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        const int pipe = scan.labels[i] < 0 ? -1 : pipeOf[static_cast<std::size_t>(scan.labels[i])];
        if (pipe >= 0) sights[static_cast<std::size_t>(pipe)].points.push_back(i);
    }
    for (std::size_t i = 0; i < sights.size(); ++i) {
        const Plant::Pipe& pipe = plant.pipes[i];
        Sight& sight = sights[i];
        // Where around the pipe the sectors begin depends on `side`, but that doesn't matter, as
        // only the number of filled ones is used.
        const RyGeVector3d axis = pipe.direction(), side = axis.perpendicularVector();
        std::vector<std::size_t> around(sectors), along(static_cast<std::size_t>(pipe.length() / step) + 1);
        for (const std::size_t point : sight.points) {
            const RyGeVector3d offset = scan.toPlace(scan.points[point]) - pipe.start;
            const double turn =
                std::atan2(offset.dotProduct(axis.crossProduct(side)), offset.dotProduct(side)) + pi;
            // A sector is 15 degrees wide. atan2 can answer exactly pi, which makes a whole turn
            // and would be sector 24, one too many, without the min.
            ++around[std::min(sectors - 1, static_cast<std::size_t>(turn / (2.0 * pi) * sectors))];
            // Noise puts some points beyond the ends; they count at the end. A pipe of 2.35 m has
            // 24 steps, and its very end falls into the last one, 23.
            const double height = std::clamp(offset.dotProduct(axis), 0.0, pipe.length());
            ++along[static_cast<std::size_t>(height / step)];
        }
        // A sector or step counts as seen from a fifth of what an even spread would put there.
        // With 12000 points in 24 sectors that would be 500 each, so it takes more than 100. This
        // keeps a few stray points from filling a gap.
        const double share = 0.2 * static_cast<double>(sight.points.size());
        const auto isSeen = [&](std::size_t count, std::size_t of) {
            return static_cast<double>(count) > share / static_cast<double>(of);
        };
        const double turn =
            2.0 * pi / sectors *
            static_cast<double>(std::ranges::count_if(around, [&](auto n) { return isSeen(n, sectors); }));
        for (std::size_t k = 0; k < along.size(); ++k) {
            // The middle of the step, but no further than the end of the pipe: at 2.32 m the last
            // step has its middle at 2.35, so its place is 2.32.
            if (isSeen(along[k], along.size()))
                sight.places.push_back(pipe.start + std::min((k + 0.5) * step, pipe.length()) * axis);
        }
        // Flanges cut their pipe into four.
        const std::size_t fewest = plant.flanged == i ? 4 * fewestPoints : fewestPoints;
        const double length = step * static_cast<double>(sight.places.size());
        // The surface that is seen, shared among its points, gives the mean distance between them.
        // Half of a pipe of radius 0.05, seen for 2 m by 3140 points, is 0.314 square metres and
        // gives 0.01. The 1 avoids a division by zero for a pipe without points.
        const double spacing =
            std::sqrt(turn * pipe.radius * length / static_cast<double>(sight.points.size() + 1));
        // What pipes and tanks have in common: enough points, a quarter of the way round, 0.3 m of
        // length, and points, scan lines and noise that are fine enough for the diameter.
        const bool isClear = sight.points.size() >= fewest && turn >= leastTurn && length >= 0.3 &&
                             2.0 * pipe.radius >= fewestSpacings * spacing &&
                             2.0 * pipe.radius >= fewestLines * scan.lineDistance &&
                             scan.noise < 0.15 * pipe.radius;
        // A pipe must also show for three times its radius, since the direction of a shorter
        // stretch is uncertain.
        sight.isClear = isClear && length >= 3.0 * pipe.radius;
        sight.isClearTank = isClear && pipe.length() < 2.0 * pipe.radius;
    }
}

/// Whether the found piece has the size and the direction of a pipe.
bool IsLike(const Found& found, const Found& pipe, double error, double tolerance = 1.0)
{
    constexpr double mostDegrees = 4.0;
    // The share of the radius decides for thick pipes, the fixed part for thin ones. With an error
    // of 0.003 a radius of 0.05 may be off by 0.006, one of 0.2 by 0.014.
    return std::abs(found.radius - pipe.radius) < tolerance * std::max(0.07 * pipe.radius, 0.003 + error) &&
           DegreesBetween(found.direction(), pipe.direction()) < tolerance * mostDegrees;
}

/// Whether the found piece passes a place on the axis of a pipe.
bool Passes(const Found& found, const RyGePoint3d& place, double farthest)
{
    const auto [along, aside] = found.placeOf(place);
    // Places are the middles of steps, so a piece that ends up to 0.06 m before one still passes
    // it. Without this a piece that ends within a step would lose it.
    return along > -0.6 * step && along < found.length() + 0.6 * step && aside < farthest;
}

std::string Describe(const Found& piece)
{
    std::ostringstream out;
    out.precision(3);
    const auto put = [&](const RyGePoint3d& p) { out << " (" << p.x << ' ' << p.y << ' ' << p.z << ')'; };
    out << 2000.0 * piece.radius << " mm";
    put(piece.start);
    put(piece.end);
    return out.str();
}

/// The found pieces that are this pipe, and how much of what is seen they cover.
struct Match {
    std::vector<std::size_t> pieces;
    double covered = 0.0;
};

Match MatchOf(const PlantScan& scene, std::size_t which, const std::vector<Found>& found,
              const std::vector<RyGePoint3d>& places)
{
    const Found pipe = ToFound(scene.plant.pipes[which]);
    // For a radius of 0.05 and an error of 0.003 this is 0.011; the tenth of the radius takes over
    // for thicker pipes.
    const double farthest = std::max(0.1 * pipe.radius, 0.008 + scene.error);
    Match match;
    // Marks places rather than adding up lengths: two halves of a pipe cover it together, and a
    // piece that comes twice doesn't count twice.
    std::vector<bool> isCovered(places.size());
    for (std::size_t i = 0; i < found.size(); ++i) {
        if (found[i].length() == 0.0 || !IsLike(found[i], pipe, scene.error)) continue;
        bool covers = false;
        for (std::size_t k = 0; k < isCovered.size(); ++k) {
            if (!Passes(found[i], places[k], farthest)) continue;
            isCovered[k] = covers = true;
        }
        if (covers) match.pieces.push_back(i);
    }
    // A pipe without places is covered by 0, not by a division by zero.
    match.covered = static_cast<double>(std::ranges::count(isCovered, true)) /
                    static_cast<double>(std::max<std::size_t>(1, isCovered.size()));
    return match;
}

Match MatchOf(const PlantScan& scene, std::size_t which, const std::vector<Found>& found)
{
    return MatchOf(scene, which, found, scene.sights[which].places);
}

/// The places of a pipe that a search from one of its points reaches: behind a beam or a shadow it goes on,
/// unless that is longer than 0.8 times the stretch before.
std::vector<RyGePoint3d> PlacesInReach(const PlantScan& scene, std::size_t which, const RyGePoint3d& pick)
{
    constexpr double widestGap = 0.8;
    std::vector<std::vector<RyGePoint3d>> stretches;
    std::size_t first = 0;
    double nearest = std::numeric_limits<double>::infinity();
    for (const RyGePoint3d& p : scene.sights[which].places) {
        // Neighbouring places are one step apart, and a single missing one makes it two, so 1.5
        // steps splits the pipe at each gap.
        if (stretches.empty() || stretches.back().back().distanceTo(p) > 1.5 * step) stretches.emplace_back();
        stretches.back().push_back(p);
        // Has to come before `nearest` is lowered in the next line, or no stretch would ever be
        // nearer.
        if (p.distanceTo(pick) < nearest) first = stretches.size() - 1;
        nearest = std::min(nearest, p.distanceTo(pick));
    }
    // Needs at least one place. Clear pipes have them, as they show for 0.3 m or more.
    std::vector<RyGePoint3d> reached = stretches[first];
    for (const int way : {-1, 1}) {
        // Going back from stretch 0, the unsigned index wraps round to a huge number, which ends
        // the loop as well.
        for (std::size_t i = first; i + way < stretches.size(); i += way) {
            const auto &before = stretches[i], &next = stretches[i + way];
            const double gap =
                way > 0 ? before.back().distanceTo(next.front()) : next.back().distanceTo(before.front());
            // The distance between two middles is one step longer than the hole between them.
            // After a stretch of 10 places, about 1 m, the search crosses a hole of up to 0.8 m.
            // Only the stretch just before counts, not all that was reached.
            if (gap - step > widestGap * step * static_cast<double>(before.size())) break;
            reached.insert(reached.end(), next.begin(), next.end());
        }
    }
    return reached;
}

/// How much of a pipe a found piece runs along.
double SharedLength(const Found& found, const Found& pipe)
{
    const auto [start, startAside] = pipe.placeOf(found.start);
    const auto [end, endAside] = pipe.placeOf(found.end);
    // One end near the axis is enough, so a slanting piece that leaves the pipe still shares a
    // length with it.
    if (std::min(startAside, endAside) > pipe.radius) return 0.0;
    // For a pipe of 3 m, a piece from 2 to 4 shares 1. It gets negative when the piece lies wholly
    // before or behind the pipe, so callers should ask for more than some length, not for a
    // difference from 0.
    return std::min(std::max(start, end), pipe.length()) - std::max(std::min(start, end), 0.0);
}

/// Halfway along its centre line.
RyGePoint3d MiddleOf(const PipeElement& elbow)
{
    // Angles count from refDirection around the axis in `vector`, and n x r points a quarter turn
    // further. An elbow from 0 to pi / 2 has its middle at pi / 4.
    const RyGeVector3d r = ToRyGeVector3d(elbow.refDirection), n = ToRyGeVector3d(elbow.vector);
    const double turn = 0.5 * (elbow.startAngle + elbow.endAngle);
    return ToRyGePoint3d(elbow.point) +
           elbow.bendRadius * (std::cos(turn) * r + std::sin(turn) * n.crossProduct(r));
}

/// Whether an elbow that was extracted lies along one of the plant and is about as thick.
bool IsOnElbow(const PlantScan& scene, const PipeElement& found)
{
    const RyGePoint3d middle = scene.scan.toPlace(ToPoint3d(MiddleOf(found)));
    const auto isOn = [&](const Plant::Elbow& elbow) {
        // The radius comes in units of the scan, hence the scale. The limits allow about the same
        // factor either way, as 1.33 is nearly 1 / 0.75.
        const double ratio = found.radius / scene.scan.scale / elbow.radius;
        return elbow.distanceTo(middle) < 0.5 * elbow.radius + 0.03 + scene.error && ratio > 0.75 &&
               ratio < 1.33;
    };
    return std::ranges::any_of(scene.plant.elbows, isOn) || std::ranges::any_of(scene.plant.coil, isOn);
}

/// Whether there is something at the place of a found piece that may look like that.
bool IsReal(const PlantScan& scene, const Found& found)
{
    // Tests 21 places from end to end, both included. More than half must lie on something real,
    // so 11 are enough and a piece may run somewhat beyond its pipe.
    constexpr int places = 20;
    constexpr double fitting = 0.25;
    int real = 0;
    for (int k = 0; k <= places; ++k) {
        const RyGePoint3d p = found.start + static_cast<double>(k) / places * (found.end - found.start);
        // Flanges and what narrows are short and round, too.
        const bool isOnPipe = std::ranges::any_of(scene.plant.pipes, [&](const Plant::Pipe& known) {
            // More generous than MatchOf, in distance and with twice the tolerance for size and
            // direction: a piece can be too inexact to count as found without counting as
            // invented.
            const Found pipe = ToFound(known);
            return Passes(pipe, p, 0.3 * pipe.radius + 0.01 + scene.error) &&
                   (IsLike(found, pipe, scene.error, 2.0) || found.length() < fitting);
        });
        const bool isOnElbow = std::ranges::any_of(scene.plant.elbows, [&](const Plant::Elbow& elbow) {
            // Half the length of the centre line, and no point of that line is further from its
            // middle. With a bend radius of 0.15 and a quarter turn it is 0.118, and 0.05 is
            // added.
            return p.distanceTo(elbow.middle()) < elbow.bendRadius() * elbow.turn / 2.0 + 0.05;
        });
        // A tight coil looks like a tank.
        const bool isInCoil = std::ranges::any_of(scene.plant.coil, [&](const Plant::Elbow& piece) {
            return p.distanceTo(piece.centre) < piece.bendRadius() + 0.05;
        });
        real += isOnPipe || isOnElbow || isInCoil;
    }
    // None runs along two pipes of different size.
    std::vector<double> radii;
    for (const Plant::Pipe& pipe : scene.plant.pipes) {
        // A short overlap doesn't count, since pieces often reach a little into the next pipe at a
        // branch or an elbow.
        if (SharedLength(found, ToFound(pipe)) > 0.15) radii.push_back(pipe.radius);
    }
    // Tests for empty first, as an empty list has no largest element. Radii of 0.05 and 0.057
    // differ by 14 per cent, so a piece along both is wrong even if each of its places is real.
    const bool isAcross = !radii.empty() && std::ranges::max(radii) > 1.1 * std::ranges::min(radii);
    return 2 * real > places && !isAcross;
}

/// Whether two pieces that were found are the same stretch of a pipe.
bool AreTwice(const Found& a, const Found& b)
{
    const Found &longer = a.length() > b.length() ? a : b, &shorter = a.length() > b.length() ? b : a;
    if (DegreesBetween(a.direction(), b.direction()) > 10.0) return false;
    int inside = 0;
    for (int k = 0; k < 10; ++k) {
        const auto [along, aside] =
            longer.placeOf(shorter.start + (k + 0.5) / 10.0 * (shorter.end - shorter.start));
        // Of ten places on the shorter piece, six must lie within the longer one. Two pieces of
        // one pipe that follow each other have none there, so a pipe found in parts isn't taken
        // for a double.
        inside += along > 0.0 && along < longer.length() && aside < 0.5 * longer.radius;
    }
    const double ratio = shorter.radius / longer.radius;
    return inside > 5 && ratio > 0.75 && ratio < 1.33;
}

void Draw(const PlantScan& scene, const std::vector<Found>& found, Sketch& sketch)
{
    // Seen from a corner above.
    const auto flat = [](const RyGePoint3d& p) { return RyGePoint2d{p.x + 0.35 * p.y, p.z + 0.5 * p.y}; };
    std::vector<RyGePoint2d> dots, wrong;
    for (std::size_t i = 0; i < scene.sights.size(); ++i) {
        // The same share as in JudgePieces, so that orange marks the clear pipes that were counted
        // as missed there. Change both together.
        const bool isFound = MatchOf(scene, i, found).covered >= 0.6;
        for (const std::size_t point : scene.sights[i].points) {
            (scene.sights[i].isClear && !isFound ? wrong : dots)
                .push_back(flat(scene.scan.toPlace(scene.scan.points[point])));
        }
    }
    sketch.points(dots, "silver");
    sketch.points(wrong, "orange");
    for (const Found& piece : found)
        sketch.line(flat(piece.start), flat(piece.end), IsReal(scene, piece) ? "green" : "red");
}

/// Right: each pipe that can be seen clearly, along most of what is seen; wrong, besides, is each piece that
/// isn't there or comes again.
void JudgePieces(const PlantScan& scene, const std::vector<Found>& found, Judgement& judgement,
                 bool asksForTanks = false)
{
    // A pipe that isn't clear is passed over here, and a piece found on it is real below, so it
    // neither helps nor harms.
    for (std::size_t i = 0; i < scene.plant.pipes.size(); ++i) {
        if (!scene.sights[i].isClear && !(asksForTanks && scene.sights[i].isClearTank)) continue;
        const Match match = MatchOf(scene, i, found);
        judgement.right(match.covered >= 0.6, "missed " + Describe(ToFound(scene.plant.pipes[i])) + " of " +
                                                  std::to_string(scene.sights[i].points.size()) + " points");
    }
    for (std::size_t i = 0; i < found.size(); ++i) {
        if (!IsReal(scene, found[i])) judgement.right(false, "none there: " + Describe(found[i]));
        // Looks at each pair once. A stretch that was found three times makes three pairs and so
        // three wrong answers.
        for (std::size_t k = 0; k < i; ++k) {
            if (AreTwice(found[i], found[k])) judgement.right(false, "twice: " + Describe(found[i]));
        }
    }
    judgement.draw([&](Sketch& sketch) { Draw(scene, found, sketch); });
}

void JudgeDetectCylinders(PlantScan& scene, Judgement& judgement)
{
    AutoCylinderOption option;
    // Sizes are metres.
    option.cylinderValue1 *= scene.scan.scale;
    option.cylinderValue2 *= scene.scan.scale;
    CylinderResult result;
    DetectCylinders(scene.data.handle, option, result, nullptr);
    std::vector<Found> found;
    for (const Cylinder& cylinder : result.cylinders) {
        // A cylinder comes as a middle, an axis and a length. The axis is made a unit vector after
        // the conversion, which may scale it, and the length is brought to metres on its own.
        const RyGeVector3d half =
            0.5 * cylinder.length / scene.scan.scale * scene.scan.toPlace(cylinder.axis).normalized();
        const RyGePoint3d middle = scene.scan.toPlace(cylinder.axisPoint);
        found.push_back({middle - half, middle + half, cylinder.radius / scene.scan.scale});
    }
    // Tanks are cylinders too, so here they are asked for; JudgeDetectPipe leaves them out.
    JudgePieces(scene, found, judgement, true);
}

void JudgeDetectPipe(PlantScan& scene, Judgement& judgement)
{
    JudgePieces(scene, scene.detected(), judgement);
}

/// The clear pipes to which a search goes on through elbows that show well, from those places of a pipe.
std::vector<std::size_t> PipesBehindElbows(const PlantScan& scene, std::size_t which,
                                           const std::vector<RyGePoint3d>& reached)
{
    constexpr std::ptrdiff_t fewestPoints = 500;
    std::vector<std::size_t> behind;
    for (const Plant::Elbow& elbow : scene.plant.elbows) {
        // An elbow joins two pipes and can be entered from either, so `other` is the one across.
        if (elbow.from != which && elbow.to != which) continue;
        const std::size_t other = elbow.from == which ? elbow.to : elbow.from;
        const auto reachesElbow = [&](const std::vector<RyGePoint3d>& places) {
            return std::ranges::any_of(places, [&](const RyGePoint3d& p) {
                return p.distanceTo(elbow.middle()) < elbow.bendRadius() * elbow.turn / 2.0 + 2.0 * step;
            });
        };
        // The elbow must be near what is seen of both pipes: if either ends in a shadow before it,
        // a search can't be expected to get through. Counting the labels goes through the whole
        // scan and therefore comes last.
        if (scene.sights[other].isClear && reachesElbow(reached) &&
            reachesElbow(scene.sights[other].places) &&
            std::ranges::count(scene.scan.labels, elbow.label) >= fewestPoints)
            behind.push_back(other);
    }
    return behind;
}

/// Names a piece of an extracted pipe that isn't there or can't be; nothing when all are right.
std::string WrongPieceOf(const PlantScan& scene, const Pipe& pipe)
{
    for (const Found& piece : scene.toFound(pipe)) {
        if (!IsReal(scene, piece)) return "none there: " + Describe(piece);
    }
    for (const PipeElement& elbow : pipe.elements) {
        if (elbow.kind != PipeElement::elbow) continue;
        const double turn = std::abs(elbow.endAngle - elbow.startAngle);
        // In radians: less than about 6 degrees is no bend, and more than about 186 is no single
        // elbow.
        if (turn < 0.1 || turn > pi + 0.1)
            return "elbow of " + std::to_string(turn * 180.0 / pi) + " degrees";
        const RyGePoint3d p = scene.scan.toPlace(ToPoint3d(MiddleOf(elbow)));
        if (!IsOnElbow(scene, elbow))
            return "none there: elbow at " + Describe({p, p, elbow.radius / scene.scan.scale});
    }
    return {};
}

/// Right: a pick on a clear pipe answers this pipe and those behind its elbows, and nothing that can't be.
void JudgePick(PlantScan& scene, std::size_t which, Judgement& judgement)
{
    const std::vector<std::size_t>& points = scene.sights[which].points;
    Pipe pipe;
    // Needs a pipe with points, which a clear one has. The point is a random one, so noise and
    // edges are picked as well.
    const std::size_t seed = points[scene.random() % points.size()];
    ExtractPipe(scene.data.handle, scene.scan.points[seed], {}, pipe, nullptr);
    const std::vector<Found> found = scene.toFound(pipe);
    std::string wrong;
    // Only the stretch that this pick can reach is asked for. Measured by all places of the pipe,
    // a right answer would fail wherever a long shadow cuts the pipe.
    const std::vector<RyGePoint3d> places =
        PlacesInReach(scene, which, scene.scan.toPlace(scene.scan.points[seed]));
    if (MatchOf(scene, which, found, places).covered < 0.6) wrong = "missed";
    for (const std::size_t next : PipesBehindElbows(scene, which, places)) {
        if (MatchOf(scene, next, found).pieces.empty())
            wrong = "missed " + Describe(ToFound(scene.plant.pipes[next])) + " behind an elbow";
    }
    // Comes last and replaces what was noted before, so the reason names an invented piece rather
    // than a missed one.
    if (const std::string piece = WrongPieceOf(scene, pipe); !piece.empty()) wrong = piece;
    judgement.right(wrong.empty(), wrong + " from " + Describe(ToFound(scene.plant.pipes[which])) + " of " +
                                       std::to_string(points.size()) + " points");
    judgement.draw([&](Sketch& sketch) { Draw(scene, found, sketch); });
}

/// Right: a pick on a coil answers it there as an elbow, and nothing that can't be.
void JudgePickOnCoil(PlantScan& scene, Judgement& judgement)
{
    constexpr std::ptrdiff_t fewestPoints = 200;
    const std::vector<int>& labels = scene.scan.labels;
    std::ptrdiff_t most = 0;
    int clearest = 0;
    // Finds the piece of the coil with the most points. `clearest` must be set before `most`
    // rises, or the comparison would never hold.
    for (const Plant::Elbow& piece : scene.plant.coil) {
        const std::ptrdiff_t count = std::ranges::count(labels, piece.label);
        if (count > most) clearest = piece.label;
        most = std::max(most, count);
    }
    // Covers plants without a coil as well, where `most` stays 0. Nothing is judged then, neither
    // right nor wrong.
    if (most < fewestPoints) return;
    // Always finds a point, as at least 200 carry this label.
    const auto seed = static_cast<std::size_t>(std::ranges::find(labels, clearest) - labels.begin());
    Pipe pipe;
    ExtractPipe(scene.data.handle, scene.scan.points[seed], {}, pipe, nullptr);
    const bool isFound = std::ranges::any_of(
        pipe.elements, [](const PipeElement& piece) { return piece.kind == PipeElement::elbow; });
    const std::string wrong = isFound ? WrongPieceOf(scene, pipe) : "missed";
    judgement.right(wrong.empty(), wrong + " from a coil, " + std::to_string(most) + " points an eighth");
}

void JudgeExtractPipe(PlantScan& scene, Judgement& judgement)
{
    constexpr std::size_t picks = 3;
    std::vector<std::size_t> clear;
    for (std::size_t i = 0; i < scene.sights.size(); ++i) {
        // The flanged pipe is kept out of the draw because it gets a pick of its own below
        // whenever it is clear. So there are at most four picks on pipes, and one on a coil.
        if (scene.sights[i].isClear && scene.plant.flanged != i) clear.push_back(i);
    }
    std::ranges::shuffle(clear, scene.random);
    clear.resize(std::min(clear.size(), picks));
    for (const std::size_t which : clear)
        JudgePick(scene, which, judgement);
    const std::optional<std::size_t> flanged = scene.plant.flanged;
    if (flanged && scene.sights[*flanged].isClear) JudgePick(scene, *flanged, judgement);
    JudgePickOnCoil(scene, judgement);
}

/// The longest piece found of each pipe, if there is one.
std::vector<std::optional<std::size_t>> LongestPieces(PlantScan& scene)
{
    const std::vector<Found>& found = scene.detected();
    std::vector<std::optional<std::size_t>> longest(scene.plant.pipes.size());
    for (std::size_t i = 0; i < longest.size(); ++i) {
        for (const std::size_t k : MatchOf(scene, i, found).pieces) {
            // Indices into detected(), not into the pipes of the plant. A pipe without a matching
            // piece stays empty.
            if (!longest[i] || found[k].length() > found[*longest[i]].length()) longest[i] = k;
        }
    }
    return longest;
}

/// An elbow whose pipes were found both.
struct KnownElbow {
    // Refers to the elbow within the plant, so it must not outlive the scene. `from` and `to` are
    // indices of found pieces, unlike those in the elbow itself, which are indices of pipes.
    const Plant::Elbow& elbow;
    std::size_t from, to;
};

std::vector<KnownElbow> KnownElbows(PlantScan& scene)
{
    const auto longest = LongestPieces(scene);
    std::vector<KnownElbow> known;
    for (const Plant::Elbow& elbow : scene.plant.elbows) {
        if (longest[elbow.from] && longest[elbow.to])
            known.push_back({elbow, *longest[elbow.from], *longest[elbow.to]});
    }
    return known;
}

/// The size of a pipe, by its outer diameter.
const PipeSize& SizeOf(double radius)
{
    // Answers the nearest size even if none fits well. It refers into the list itself, so two
    // radii of one size give the same address, on which JudgeDiameters relies.
    return *std::ranges::min_element(pipeSizes, {},
                                     [&](const PipeSize& size) { return std::abs(size.radius() - radius); });
}

/// Right: each elbow between two pipes that were found; wrong, besides, is each one that isn't there.
void JudgeElbows(PlantScan& scene, Judgement& judgement)
{
    Pipe input, output;
    for (const Found& piece : scene.detected()) {
        PipeElement& element = input.elements.emplace_back();
        element.kind = PipeElement::straight;
        // Half the nominal diameter, not the measured radius: the elbows in the answer are checked
        // against nominal sizes, too.
        element.radius = 0.5 * SizeOf(piece.radius).nominal;
        element.point = ToPoint3d(piece.start);
        // The other end, counted from the origin, in the same form in which toFound reads it.
        element.vector = ToVector3d(piece.end.asVector());
    }
    if (input.elements.empty()) return;
    CorrectPipe(input, true, output, nullptr);

    const auto isAt = [&](const PipeElement& element, const Plant::Elbow& elbow) {
        // Unlike in IsOnElbow nothing is converted here, since the input was already in the
        // coordinates of the plant.
        return element.kind == PipeElement::elbow &&
               MiddleOf(element).distanceTo(elbow.middle()) < 0.5 * elbow.radius + 0.03 + scene.error;
    };
    for (const KnownElbow& known : KnownElbows(scene)) {
        // The elbow has to be at its place, turn within 0.02 radians, or about 1.1 degrees, of the
        // true angle, and have exactly the nominal size apart from rounding.
        const bool isRight = std::ranges::any_of(output.elements, [&](const PipeElement& element) {
            return isAt(element, known.elbow) &&
                   std::abs(std::abs(element.endAngle - element.startAngle) - known.elbow.turn) < 0.02 &&
                   std::abs(2.0 * element.radius - SizeOf(known.elbow.radius).nominal) < 1e-6;
        });
        judgement.right(isRight, "no elbow from " + Describe(scene.detected()[known.from]) + " to " +
                                     Describe(scene.detected()[known.to]));
    }
    for (const PipeElement& element : output.elements) {
        if (element.kind != PipeElement::elbow) continue;
        const bool isThere = std::ranges::any_of(
            scene.plant.elbows, [&](const Plant::Elbow& elbow) { return isAt(element, elbow); });
        const RyGePoint3d p = MiddleOf(element);
        if (!isThere) judgement.right(false, "none there: elbow at " + Describe({p, p, element.radius}));
    }
}

/// Right: a pipe gets its diameter, and the same as most others of its size. Those that were measured by more
/// than half the limit too large or too small are beyond what the correction promises.
void JudgeDiameters(PlantScan& scene, Judgement& judgement)
{
    // Half of the 0.05 below. A pipe of radius 0.05 takes part if it was measured between 0.04875
    // and 0.05125.
    constexpr double mostOff = 0.025;
    const auto longest = LongestPieces(scene);
    std::vector<double> diameters;
    std::vector<const PipeSize*> sizes;
    for (std::size_t i = 0; i < longest.size(); ++i) {
        const double radius = scene.plant.pipes[i].radius;
        // Leaves out pipes that weren't found and those whose radius isn't in the list of sizes,
        // as there is no right answer for them.
        if (!longest[i] || std::abs(SizeOf(radius).radius() - radius) > 1e-6) continue;
        const double measured = scene.detected()[*longest[i]].radius;
        if (std::abs(measured - radius) > mostOff * radius) continue;
        diameters.push_back(2.0 * measured);
        sizes.push_back(&SizeOf(radius));
    }
    if (diameters.empty()) return;
    // The correction overwrites its input, and the reasons still need the values from before.
    const std::vector<double> measured = diameters;
    PipeDiametersCorrection(diameters, false);
    for (std::size_t i = 0; i < diameters.size(); ++i) {
        int alike = 0, same = 0, others = 0;
        for (std::size_t k = 0; k < diameters.size(); ++k) {
            // Compares exactly on purpose: pipes of one size should get the very same number, not
            // merely a similar one.
            const bool isSame = diameters[k] == diameters[i];
            alike += sizes[k] == sizes[i];
            same += sizes[k] == sizes[i] && isSame;
            others += sizes[k] != sizes[i] && isSame;
        }
        // With 5 pipes of a size, at least 3 must share the value, and no pipe of another size may
        // have it. A pipe counts itself, so one that is alone in its size passes with 1 of 1.
        const bool isRight = std::abs(diameters[i] - sizes[i]->outerDiameter) <
                                 std::max(0.05 * sizes[i]->outerDiameter, 2.0 * scene.error) &&
                             2 * same > alike && others == 0;
        judgement.right(isRight, std::to_string(1000.0 * measured[i]) + " became " +
                                     std::to_string(1000.0 * diameters[i]) + " for " +
                                     std::to_string(1000.0 * sizes[i]->outerDiameter));
    }
}

/// Middles and directions, as the single steps want them.
struct Axes {
    // The two lists run in parallel: entry i of both belongs to the same piece, and the
    // corrections change them in place.
    std::vector<Point3d> points;
    std::vector<Vector3d> directions;

    void add(const Found& piece)
    {
        points.push_back(ToPoint3d(piece.middle()));
        directions.push_back(ToVector3d(piece.direction()));
    }
};

/// Right: the axes of the pipes at an elbow meet, and none is moved off its pipe.
void JudgeCoPlanar(PlantScan& scene, Judgement& judgement)
{
    constexpr double mostApart = 1e-3;
    for (const KnownElbow& known : KnownElbows(scene)) {
        Axes axes;
        axes.add(scene.detected()[known.from]);
        axes.add(scene.detected()[known.to]);
        PipeCoPlanarCorrection(axes.points, axes.directions, {true, false, true, false});
        const RyGePoint3d first = ToRyGePoint3d(axes.points[0]), second = ToRyGePoint3d(axes.points[1]);
        const RyGeVector3d normal =
            ToRyGeVector3d(axes.directions[0]).crossProduct(ToRyGeVector3d(axes.directions[1])).normalized();
        const Found to = ToFound(scene.plant.pipes[known.elbow.to]);
        // The distance from the true axis only. Sliding along the pipe costs nothing, as any point
        // of the axis describes it equally well.
        const double moved = to.placeOf(second)[1];
        judgement.right(
            std::abs((second - first).dotProduct(normal)) < mostApart && moved < 0.015 + 2.0 * scene.error,
            "moved by " + std::to_string(moved));
    }
}

/// Right: the pipes at an elbow enclose its angle, and none is turned away from its pipe.
void JudgeAngles(PlantScan& scene, Judgement& judgement)
{
    for (const KnownElbow& known : KnownElbows(scene)) {
        Axes axes;
        axes.add(scene.detected()[known.from]);
        axes.add(scene.detected()[known.to]);
        PipeAngleCorrection(axes.points, axes.directions, 0, 1);
        const RyGeVector3d second = ToRyGeVector3d(axes.directions[1]);
        const double enclosed = DegreesBetween(ToRyGeVector3d(axes.directions[0]), second);
        const double turned = DegreesBetween(second, scene.plant.pipes[known.elbow.to].direction());
        // The angle must be met almost exactly, but the direction may be off by 4 degrees, as much
        // as IsLike allows a found piece: the correction isn't blamed for what was measured badly.
        judgement.right(std::abs(enclosed - known.elbow.turn * 180.0 / pi) < 0.01 && turned < 4.0,
                        std::to_string(enclosed) + " degrees, turned by " + std::to_string(turned));
    }
}

}  // namespace

void AddPipeRows(AccuracyTable& table)
{
    const std::vector kinds = {ScanKind::oneTripod,   ScanKind::severalTripods, ScanKind::thinnedTo1,
                               ScanKind::thinnedTo2,  ScanKind::inLines,        ScanKind::handHeld,
                               ScanKind::depthCamera, ScanKind::mixedPixels,    ScanKind::mapWithMisses,
                               ScanKind::millimetres};
    // The rows run in this order on one scene. DetectPipe comes before the four corrections that
    // use its pieces, so its time counts for its own row, unless --rows leaves that one out; then
    // the first correction bears it.
    table.add<AnyPlant>(kinds, {
                                   {"DetectCylinders", JudgeDetectCylinders},
                                   {"DetectPipe", JudgeDetectPipe},
                                   {"ExtractPipe", JudgeExtractPipe},
                                   {"CorrectPipe, elbows", JudgeElbows},
                                   {"PipeDiametersCorrection", JudgeDiameters},
                                   {"PipeCoPlanarCorrection", JudgeCoPlanar},
                                   {"PipeAngleCorrection", JudgeAngles},
                               });
    // Here the danger is one piece across both sizes, which IsReal refuses even though each part
    // of it lies on a pipe.
    table.add<Reducer>(std::vector{ScanKind::oneTripod, ScanKind::severalTripods, ScanKind::thinnedTo1},
                       {
                           {"DetectCylinders, at a reducer", JudgeDetectCylinders},
                           {"DetectPipe, at a reducer", JudgeDetectPipe},
                       });
}
