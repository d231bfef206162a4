/*
 * Judges the operations on buildings with scans of made-up flats, houses and walls whose true
 * measures are known. Each scene builds a place from a kind and a seed, scans it and loads the
 * points. A judge runs one operation, takes the answer back from the host's coordinates to those
 * of the place, compares it there in metres and reports to a Judgement. AddBuildingRows ties
 * scenes, kinds of scan and judges together. The scenes build their members from one another, so
 * the order of declaration matters.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <utility>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/DetachedHouse.h"
#include "tests/support/Rooms.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;

// A straight piece of a plan, in metres. Answers and true walls are both brought into this form,
// so that they can be compared.
struct Segment {
    RyGePoint2d start, end;

    RyGeVector2d way() const { return end - start; }
    double length() const { return way().length(); }
    // Divides by the length, so the segment must have one. The callers see to it: WalkAlong stops
    // before the end, and SeenPieces needs room for a column.
    RyGePoint2d at(double metres) const { return start + metres / length() * way(); }
    double distanceTo(const RyGePoint2d& p) const
    {
        const double squared = way().lengthSquared();
        // The foot of the perpendicular, held between the ends. From (0, 0) to (4, 0), the point
        // (6, 0) gives 1.5, which becomes 1, and so a distance of 2. A segment without length
        // counts as its start.
        const double share =
            squared > 0.0 ? std::clamp((p - start).dotProduct(way()) / squared, 0.0, 1.0) : 0;
        return p.distanceTo(start + share * way());
    }
};

double DistanceTo(const std::vector<Segment>& segments, const RyGePoint2d& p)
{
    // Also the answer when there are no segments, so that an empty result looks far off rather
    // than perfect.
    double nearest = 99.0;
    for (const Segment& segment : segments)
        nearest = std::min(nearest, segment.distanceTo(p));
    return nearest;
}

/// Calls `visit` with a point every 5 cm.
template <class Visit>
void WalkAlong(const Segment& segment, const Visit& visit)
{
    constexpr double step = 0.05;
    // Starts half a step in, so that each point stands for an equal piece: 0.12 m gives points at
    // 0.025 and 0.075. Segments of up to 2.5 cm get none.
    for (double at = 0.5 * step; at < segment.length(); at += step)
        visit(segment.at(at));
}

/// How far the first segments lie from the others at worst.
double FarthestFrom(const std::vector<Segment>& others, const std::vector<Segment>& segments)
{
    // Works in one direction: a single short line on the right wall gives 0 here, however much is
    // missing. Callers that want both extra and missing parts ask twice, with the lists swapped.
    double farthest = 0.0;
    for (const Segment& segment : segments)
        WalkAlong(segment,
                  [&](const RyGePoint2d& p) { farthest = std::max(farthest, DistanceTo(others, p)); });
    return farthest;
}

std::vector<Segment> SidesOf(const std::vector<RyGePoint2d>& polygon)
{
    std::vector<Segment> sides;
    // The remainder joins the last corner to the first, so polygons come without a repeated
    // corner.
    for (std::size_t i = 0; i < polygon.size(); ++i)
        sides.push_back({polygon[i], polygon[(i + 1) % polygon.size()]});
    return sides;
}

std::string Say(const char* format, auto... values)
{
    // Longer texts are cut off at 199 characters.
    char text[200];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

/// Where a point of a plan or a wall lies in the place that was scanned.
RyGePoint3d ToPlace(const Scan& scan, const double (&toWorld)[16], double x, double y)
{
    // The matrix is stored row by row, with the shift in the last column. Points of a plan have z
    // = 0, so the third column drops out.
    const auto row = [&](int i) { return toWorld[4 * i] * x + toWorld[4 * i + 1] * y + toWorld[4 * i + 3]; };
    return scan.toPlace(Point3d{row(0), row(1), row(2)});
}

// Heights are dropped after the transformation, so it doesn't matter at which level an operation
// puts its plan.
std::vector<Segment> ToPlan(const Scan& scan, const double (&toWorld)[16],
                            const std::vector<CurveRecord2d>& lines)
{
    std::vector<Segment> segments;
    for (const CurveRecord2d& line : lines) {
        const RyGePoint3d start = ToPlace(scan, toWorld, line.d0, line.d1);
        const RyGePoint3d end = ToPlace(scan, toWorld, line.d2, line.d3);
        segments.push_back({{start.x, start.y}, {end.x, end.y}});
    }
    return segments;
}

/// The points as seen from above.
std::vector<RyGePoint2d> PlanOf(const Scan& scan)
{
    std::vector<RyGePoint2d> plan;
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        // A sketch fits its scale to the outermost points, so stray ones would shrink all the
        // rest.
        if (scan.labels[i] == Scan::missed) continue;
        const RyGePoint3d p = scan.toPlace(scan.points[i]);
        plan.push_back({p.x, p.y});
    }
    return plan;
}

void Draw(Sketch& sketch, const std::vector<Segment>& segments, const char* colour)
{
    for (const Segment& segment : segments)
        sketch.line(segment.start, segment.end, colour);
}

// The list for scenes inside buildings. AddBuildingRows also copies it for the walls and adds a
// kind to each copy.
const std::vector indoors = {ScanKind::oneTripod,  ScanKind::severalTripods, ScanKind::thinnedTo1,
                             ScanKind::thinnedTo2, ScanKind::thinnedTo5,     ScanKind::inLines,
                             ScanKind::handHeld,   ScanKind::mixedPixels,    ScanKind::mapWithMisses,
                             ScanKind::millimetres};

// Plans of flats.

/// So many points in each room: flats are scanned as finely as single rooms.
ScanSize PointsInEachRoom(const Rooms& rooms, double fewest, double most)
{
    // The stations stand for the rooms: with six of them, 25,000 to 100,000 points become 150,000
    // to 600,000.
    const auto count = static_cast<double>(rooms.place.stations.size());
    return {fewest * count, most * count};
}

/// Whether a scan covers a whole house: trolleys, people with scanners and single tripods see one storey.
bool SeesAllStoreys(ScanKind kind)
{
    return kind != ScanKind::oneTripod && kind != ScanKind::inLines && kind != ScanKind::handHeld;
}

/// A furnished flat, or a house without beams: above each other they pass for walls. A single tripod stands
/// in a flat of one room.
struct Flat {
    // The seed sets the plan: seed 4 gives 1 + 4 % 3 = 2 columns in 2 rows. A single tripod gets
    // one room of limited length instead, whatever number of storeys was asked for.
    Flat(ScanKind kind, unsigned seed, View view = View::nothing, int storeys = 1)
        : rooms(kind == ScanKind::oneTripod ? RoomsLike{.longest = 8.0, .beams = true, .view = view}
                                            : RoomsLike{.columns = static_cast<int>(1 + seed % 3),
                                                        .rows = 2,
                                                        .storeys = storeys,
                                                        .beams = storeys == 1,
                                                        .view = view},
                seed),
          scan(TakeScan(rooms.place, kind, seed, PointsInEachRoom(rooms, 25'000, 100'000))),
          data(scan.points)
    {
    }

    // C++ initialises members in the order of their declaration, and the scan needs the rooms as
    // the data needs the scan. Another order would read members that aren't made yet.
    Rooms rooms;
    Scan scan;
    TestData data;
};

/// Of up to three storeys.
struct FlatWithView : Flat {
    // The view follows seed % 3 and the storeys seed / 3 % 3, so nine seeds in a row meet all
    // pairs. Seed 5 gives houses outside and two storeys. Kinds that see one storey get one.
    FlatWithView(ScanKind kind, unsigned seed)
        : Flat(kind, seed, std::array{View::lawn, View::trees, View::houses}[seed % 3],
               SeesAllStoreys(kind) ? static_cast<int>(1 + seed / 3 % 3) : 1)
    {
    }
};

// Walls are told by a second side that climbs. FootOf and SeenPieces rely on the same layout, with
// the first side along the foot and side2.z as the height.
bool IsWall(const Rooms::Face& face)
{
    return face.side2.z > 0.0;
}

Segment FootOf(const Rooms::Face& wall)
{
    const RyGePoint3d end = wall.corner + wall.side1;
    return {{wall.corner.x, wall.corner.y}, {end.x, end.y}};
}

/// The middles of those pieces of a wall of which the scanner saw at least half the height. Pieces beside
/// openings don't count: plans may go on above them or not. But a wall that is all window is there.
std::vector<RyGePoint2d> SeenPieces(const Flat& flat, std::size_t face)
{
    constexpr double width = 0.25, height = 0.1, besideOpening = 0.15;
    const Rooms::Face& wall = flat.rooms.faces[face];
    const Segment foot = FootOf(wall);
    // The wall becomes a grid of cells, 25 cm wide and 10 cm high, and a rest at the end is
    // dropped: 3.1 m by 2.55 m gives 12 columns of 25 rows.
    const auto columns = static_cast<std::size_t>(foot.length() / width);
    const auto rows = static_cast<std::size_t>(wall.side2.z / height);
    std::vector<char> isFilled(columns * rows);
    for (std::size_t i = 0; i < flat.scan.points.size(); ++i) {
        if (flat.scan.labels[i] != wall.label) continue;
        const RyGeVector3d p = flat.scan.toPlace(flat.scan.points[i]) - wall.corner;
        // Noise may put a point slightly before the corner. It is moved to 0 first, as a negative
        // number can't be converted to an unsigned one. Points past the far end fail the test of
        // the bounds below.
        const auto column =
            static_cast<std::size_t>(std::max(0.0, p.dotProduct(wall.side1.normalized()) / width));
        const auto row = static_cast<std::size_t>(std::max(0.0, p.z / height));
        if (column < columns && row < rows) isFilled[column * rows + row] = 1;
    }
    std::vector<RyGePoint2d> seen;
    for (std::size_t column = 0; column < columns; ++column) {
        const double middle = (static_cast<double>(column) + 0.5) * width;
        bool isOpen = false;
        double solid = wall.side2.z;
        for (const Rooms::Opening& opening : flat.rooms.openings) {
            const bool isHere = opening.face == face && middle > opening.from - besideOpening &&
                                middle < opening.to + besideOpening;
            if (!isHere) continue;
            // An opening rules out the pieces it touches unless it fills nearly the whole wall. In
            // a wall of 3 m, a window of 2.9 m isn't below 2.85 m, so the pieces stay and are
            // measured by the solid height that is left.
            isOpen = isOpen || opening.to - opening.from < foot.length() - besideOpening;
            solid -= opening.high - opening.low;
        }
        // The cells of a column lie next to each other, so one count gives its filled rows. Twice
        // their height must reach the solid height: 2.5 m without openings needs 13 rows.
        const auto first = isFilled.begin() + static_cast<std::ptrdiff_t>(column * rows);
        const auto filled = std::count(first, first + static_cast<std::ptrdiff_t>(rows), 1);
        if (!isOpen && 2.0 * height * static_cast<double>(filled) >= solid) seen.push_back(foot.at(middle));
    }
    return seen;
}

/// Whether a line of a plan runs along a wall there, on either of its faces or between them.
bool IsDrawn(const Rooms& rooms, const Rooms::Face& wall, const RyGePoint2d& p,
             const std::vector<Segment>& lines)
{
    constexpr double tolerance = 0.08, parallel = 0.997;
    const RyGeVector2d along = (1.0 / wall.side1.length()) * FootOf(wall).way();
    // The place spans 0 to `length` and 0 to `depth` between its outer walls. These are seen from
    // one side, so a line must lie within 8 cm of that face. An inner wall may be drawn on its
    // other face too, so its thickness is added.
    const bool isOuter =
        p.x < tolerance || p.y < tolerance || p.x > rooms.length - tolerance || p.y > rooms.depth - tolerance;
    const double reach = tolerance + (isOuter ? 0.0 : rooms.innerWall);
    return std::ranges::any_of(lines, [&](const Segment& line) {
        // A cosine of 0.997 allows about 4.4 degrees. The absolute value accepts lines drawn in
        // either direction.
        return line.length() > 0.0 && std::abs(line.way().dotProduct(along)) > parallel * line.length() &&
               line.distanceTo(p) < reach;
    });
}

/// Right: 90 % of the walls, at most 10 % of lines where there is none, and nothing outside. Sides of tall
/// furniture may count as walls.
void JudgeFloorPlan(Flat& flat, Judgement& judgement)
{
    constexpr double tall = 1.2, nearWall = 0.15, outside = 0.5;
    FloorPlanResult result;
    const ErrorCode code = GenerateFloorPlan(flat.data.handle, {}, result, nullptr);
    const std::vector<Segment> lines = ToPlan(flat.scan, result.toWorld, result.wallLines);

    std::vector<Segment> allowed;
    std::vector<RyGePoint2d> missing;
    double seen = 0.0;
    for (std::size_t i = 0; i < flat.rooms.faces.size(); ++i) {
        const Rooms::Face& face = flat.rooms.faces[i];
        if (!IsWall(face)) continue;
        // Walls go into the list of allowed lines even where the scanner saw nothing, whereas a
        // piece counts as missing only if it was seen.
        allowed.push_back(FootOf(face));
        for (const RyGePoint2d& p : SeenPieces(flat, i)) {
            ++seen;
            if (!IsDrawn(flat.rooms, face, p, lines)) missing.push_back(p);
        }
    }
    // Tall furniture is allowed but not asked for: to draw it isn't wrong, and neither is leaving
    // it out.
    for (const BBox& piece : flat.rooms.furniture) {
        const auto& [low, high] = piece;
        if (high.z - low.z < tall) continue;
        std::ranges::copy(SidesOf({{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}}),
                          std::back_inserter(allowed));
    }
    double drawn = 0.0, wrong = 0.0, far = 0.0;
    // The box is flat and the points are given z = 0, so this is a distance in the plan.
    const BBox building = {{0, 0, 0}, {flat.rooms.length, flat.rooms.depth, 0}};
    for (const Segment& line : lines) {
        WalkAlong(line, [&](const RyGePoint2d& p) {
            ++drawn;
            // The comparisons add 0 or 1 for each point of the walk. As the points are 5 cm apart,
            // 0.05 * far is the length outside in metres.
            wrong += DistanceTo(allowed, p) > nearWall;
            far += building.distanceTo(RyGePoint3d{p.x, p.y, 0}) > outside;
        });
    }
    const double found = 1.0 - static_cast<double>(missing.size()) / seen;
    // An empty plan fails here even before the share of walls is looked at, because 0 < 0.1 * 0 is
    // false. The 1 in the message merely avoids dividing by zero.
    judgement.right(
        code == ErrorCode::Success && found > 0.9 && wrong < 0.1 * drawn && far == 0.0,
        Say("code %d, %.0f %% of the walls, %.0f %% wrong, %.1f m outside", static_cast<int>(code),
            100.0 * found, 100.0 * wrong / std::max(drawn, 1.0), 0.05 * far));
    judgement.draw([&](Sketch& sketch) {
        sketch.points(PlanOf(flat.scan), "dimgrey");
        std::vector<RyGePoint2d> wallPoints;
        for (const Point3d& p : result.planPoints) {
            const RyGePoint3d place = flat.scan.toPlace(p);
            wallPoints.push_back({place.x, place.y});
        }
        sketch.points(wallPoints, "cornflowerblue");
        Draw(sketch, lines, "red");
        for (const RyGePoint2d& p : missing)
            sketch.line(p, p + RyGeVector2d{0.05, 0.05}, "green");
    });
}

/// Right: all sides lie within the outer walls, or nearly. They may follow the niches of windows.
void JudgeOutlineFromInside(Flat& flat, Judgement& judgement)
{
    constexpr double tolerance = 0.25;
    OutlineResult result;
    const ErrorCode code = GenerateOutline(flat.data.handle, {}, result, nullptr);
    const std::vector<Segment> sides = ToPlan(flat.scan, result.toWorld, result.outlineCurves);
    // The expected outline runs along the middle of the outer walls, half their thickness outside
    // the rooms. Adding that half to the tolerance lets an outline on the inner faces pass as well
    // as one on the outer faces.
    const double half = 0.5 * Rooms::outerWall, x = flat.rooms.length + half, y = flat.rooms.depth + half;
    const std::vector<Segment> walls = SidesOf({{-half, -half}, {x, -half}, {x, y}, {-half, y}});
    // The first distance finds sides where there is no wall, the second walls without a side. If
    // no sides come back, the second is 99.
    const double off = std::max(FarthestFrom(walls, sides), FarthestFrom(sides, walls));
    judgement.right(code == ErrorCode::Success && off < half + tolerance,
                    Say("code %d, %zu sides, off by %.2f m", static_cast<int>(code), sides.size(), off));
    judgement.draw([&](Sketch& sketch) {
        sketch.points(PlanOf(flat.scan), "dimgrey");
        Draw(sketch, sides, "red");
    });
}

/// Right: a floor or a ceiling, with an outline that follows its points, or the walls behind furniture.
void JudgeMainPlane(Flat& flat, Judgement& judgement)
{
    constexpr double largestGap = 0.75, steepest = 0.01, outside = 0.15;
    MainPlaneExtractResult result;
    const ErrorCode code = ExtractMainPlane(flat.data.handle, {}, {0, 0, 1}, result, nullptr);
    const std::vector<Segment> sides = ToPlan(flat.scan, result.frame, result.curves);
    const double height = flat.scan.toPlace(result.centre).z;
    // The limit of 0.9999 allows a tilt of about 0.8 degrees, and the normal may point up or down.
    // The height must lie within 3 cm of a floor or a ceiling.
    const bool isLevel =
        std::abs(result.normal.z) > 1.0 - steepest * steepest &&
        std::ranges::any_of(flat.rooms.levels, [&](double level) { return std::abs(level - height) < 0.03; });

    std::vector<RyGePoint2d> points;
    // The search for gaps below compares these points with each step along the outline, so they
    // are thinned to 50,000 at most: 120,000 points give a step of 3.
    for (std::size_t i = 0; i < result.points.size(); i += 1 + result.points.size() / 50'000) {
        const RyGePoint3d p = flat.scan.toPlace(result.points[i]);
        points.push_back({p.x, p.y});
    }
    // Counts the sides that a ray towards greater x crosses; an odd number means inside. The
    // comparison of the two ends skips level sides, which would divide by zero, and counts a
    // corner shared by two sides correctly. The order of the sides doesn't matter, and holes work
    // too.
    const auto isInside = [&](const RyGePoint2d& p) {
        return std::ranges::count_if(sides,
                                     [&](const Segment& side) {
                                         return (side.start.y > p.y) != (side.end.y > p.y) &&
                                                p.x < side.start.x + (p.y - side.start.y) /
                                                                         (side.end.y - side.start.y) *
                                                                         (side.end.x - side.start.x);
                                     }) %
                   2 ==
               1;
    };
    // Points up to 15 cm outside are forgiven. If no sides came back, all the points count as
    // lost, so the answer fails.
    const double lost =
        static_cast<double>(std::ranges::count_if(
            points, [&](const RyGePoint2d& p) { return !isInside(p) && DistanceTo(sides, p) > outside; })) /
        std::max(1.0, static_cast<double>(points.size()));
    double gap = 0.0;
    const double x = flat.rooms.length, y = flat.rooms.depth;
    const std::vector<Segment> walls = SidesOf({{0, 0}, {x, 0}, {x, y}, {0, y}});
    for (const Segment& side : sides) {
        WalkAlong(side, [&](const RyGePoint2d& p) {
            // Starts from the distance to the walls, because furniture may hide the floor there:
            // an outline along the wall is then right although no points are near.
            double nearest = DistanceTo(walls, p);
            for (const RyGePoint2d& q : points)
                nearest = std::min(nearest, p.distanceTo(q));
            gap = std::max(gap, nearest);
        });
    }
    judgement.right(code == ErrorCode::Success && isLevel && lost < 0.03 && gap < largestGap,
                    Say("code %d, height %.2f, %.0f %% of its points outside, %.2f m from them",
                        static_cast<int>(code), height, 100.0 * lost, gap));
    judgement.draw([&](Sketch& sketch) {
        sketch.points(points, "dimgrey");
        Draw(sketch, sides, "red");
    });
}

// Storeys.

/// A furnished house.
struct Storeys {
    // Seed 5 gives three columns, three storeys and trees outside. A single tripod gets one row,
    // and kinds that don't see all storeys get one storey.
    Storeys(ScanKind kind, unsigned seed)
        : rooms({.columns = static_cast<int>(1 + seed % 3),
                 .rows = kind == ScanKind::oneTripod ? 1 : 2,
                 .storeys = SeesAllStoreys(kind) ? static_cast<int>(2 + seed % 4) : 1,
                 .view = std::array{View::nothing, View::lawn, View::trees, View::houses}[seed / 2 % 4]},
                seed),
          scan(TakeScan(rooms.place, kind, seed, PointsInEachRoom(rooms, 20'000, 50'000))),
          data(scan.points)
    {
    }

    Rooms rooms;
    Scan scan;
    TestData data;
};

/// Right: each slab, by its floor or the ceiling below, and nothing else.
void JudgeLevels(Storeys& storeys, Judgement& judgement)
{
    const double tolerance = 0.06;
    LevelExtractResult result;
    const ErrorCode code = ExtractLevelLocation(storeys.data.handle, {}, result, nullptr);
    std::vector<double> heights;
    std::string all;
    for (const Point3d& p : result.levelPoints) {
        heights.push_back(storeys.scan.toPlace(p).z);
        all += Say(" %.2f", heights.back());
    }
    const auto isNearAny = [&](double height, const auto& others) {
        return std::ranges::any_of(others,
                                   [&](double other) { return std::abs(other - height) < tolerance; });
    };
    const std::vector<double>& levels = storeys.rooms.levels;
    // The other direction of the test: a height that belongs to no level makes the answer wrong.
    // An empty answer would pass this, but it fails `isWhole`.
    const auto isRight = [&](double height) { return isNearAny(height, levels); };
    // The lowest floor and the highest ceiling have no partner and must be found themselves.
    // Between them the levels come in pairs, a ceiling and the floor above it, and one of the two
    // is enough. Three storeys have six levels, with the pairs 1 and 2, 3 and 4.
    bool isWhole = isNearAny(levels.front(), heights) && isNearAny(levels.back(), heights);
    for (std::size_t i = 1; i + 1 < levels.size(); i += 2)
        isWhole = isWhole && (isNearAny(levels[i], heights) || isNearAny(levels[i + 1], heights));
    all += " instead of";
    for (const double level : levels)
        all += Say(" %.2f", level);
    judgement.right(code == ErrorCode::Success && isWhole && std::ranges::all_of(heights, isRight),
                    Say("code %d:", static_cast<int>(code)) + all);
}

// Houses from outside.

/// Without the lawn, as hosts are told to cut off what doesn't belong to the building.
struct HouseOutside {
    HouseOutside(ScanKind kind, unsigned seed)
        : house(SeenFrom::allSides, seed),
          scan(TakeScan(house.place, kind, seed, {300'000, 1'000'000})),
          data(pointsOfHouse())
    {
    }

    // Called while the scene is being constructed, so it may use the house and the scan but not
    // `data`.
    std::vector<Point3d> pointsOfHouse()
    {
        std::vector<Point3d> points;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            if (scan.labels[i] != house.lawn) points.push_back(scan.points[i]);
        }
        return points;
    }

    // The data is filled from the two members above it and has to stay the last.
    DetachedHouse house;
    Scan scan;
    TestData data;
};

// Right: within 25 cm of the true outline in both directions, with at most twice as many sides.
// Without the limit on sides, an outline of many small steps close to the walls would pass. Six
// true sides allow twelve.
void JudgeOutlineFromOutside(HouseOutside& scene, Judgement& judgement)
{
    constexpr double tolerance = 0.25;
    OutlineResult result;
    const ErrorCode code = GenerateOutline(scene.data.handle, {}, result, nullptr);
    const std::vector<Segment> sides = ToPlan(scene.scan, result.toWorld, result.outlineCurves),
                               expected = SidesOf(scene.house.outline);
    const double off = std::max(FarthestFrom(expected, sides), FarthestFrom(sides, expected));
    judgement.right(code == ErrorCode::Success && off < tolerance && sides.size() <= 2 * expected.size(),
                    Say("code %d, %zu sides, off by %.2f m", static_cast<int>(code), sides.size(), off));
    judgement.draw([&](Sketch& sketch) {
        sketch.points(PlanOf(scene.scan), "dimgrey");
        Draw(sketch, expected, "green");
        Draw(sketch, sides, "red");
    });
}

// Walls with openings.

using Opening = DetachedHouse::Opening;
using Wall = DetachedHouse::Wall;

// The largest difference among the four edges, so a limit on it holds for each edge.
double DistanceBetween(const Opening& a, const Opening& b)
{
    return std::max({std::abs(a.from - b.from), std::abs(a.to - b.to), std::abs(a.low - b.low),
                     std::abs(a.high - b.high)});
}

// Openings that merely share an edge touch as well.
bool Touch(const Opening& a, const Opening& b)
{
    return a.from <= b.to && b.from <= a.to && a.low <= b.high && b.low <= a.high;
}

// Gives metres along the wall and up from its corner. The part across the wall is lost, so callers
// that care about it test it themselves.
RyGePoint2d PlaceOn(const Wall& wall, const RyGePoint3d& p)
{
    return {(p - wall.corner).dotProduct(wall.along.normalized()),
            (p - wall.corner).dotProduct(wall.up.normalized())};
}

/// The points of a wall as a search for planes finds them, with the rims of its openings.
std::vector<Point3d> PointsOf(const Wall& wall, const Scan& scan)
{
    // The band around the wall widens with the noise of the scan. Sideways it reaches a little
    // past the ends, while 2 cm at the foot and the top are cut off, where other surfaces may meet
    // the wall.
    const double reach = 0.01 + 2.0 * scan.noise;
    const RyGeVector3d normal = wall.along.crossProduct(wall.up).normalized();
    std::vector<Point3d> points;
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        if (scan.labels[i] == Scan::missed) continue;
        const RyGePoint3d p = scan.toPlace(scan.points[i]);
        const RyGePoint2d place = PlaceOn(wall, p);
        const bool isNear = std::abs(normal.dotProduct(p - wall.corner)) < reach && place.x > -reach &&
                            place.x < wall.along.length() + reach && place.y > 0.02 &&
                            place.y < wall.up.length() - 0.02;
        // Tested in the place but kept in the host's coordinates, as these points are loaded as
        // data.
        if (isNear) points.push_back(scan.points[i]);
    }
    return points;
}

/// The front of a house, or a wall of an empty room with a single window.
struct WallScene {
    WallScene(ScanKind kind, unsigned seed, bool isFront)
        : scan(isFront ? scanFront(kind, seed) : scanRoom(kind, seed)),
          wallPoints(PointsOf(wall, scan)),
          data(wallPoints),
          all(scan.points)
    {
    }

    Scan scanFront(ScanKind kind, unsigned seed)
    {
        const DetachedHouse house(SeenFrom::street, seed);
        wall = house.walls.front();
        return TakeScan(house.place, kind, seed, {200'000, 1'000'000});
    }
    Scan scanRoom(ScanKind kind, unsigned seed)
    {
        // Not const, since the station and the target are still moved before the scan is taken.
        Rooms rooms({.furnished = false}, seed);
        // The whole window must fit into the picture.
        if (kind == ScanKind::depthCamera) rooms.place.stations.front().y = rooms.depth - 0.3;
        const Rooms::Opening& window = rooms.openings.front();
        const Rooms::Face& face = rooms.faces[window.face];
        // The face is written as a wall with the window as its single opening, so that the judges
        // can treat rooms and fronts alike.
        wall = {face.label,
                face.corner,
                face.side1,
                face.side2,
                {{window.from, window.to, window.low, window.high}}};
        // Aims at the middle of the window, 1.4 m above the corner. A window from 1 m to 2 m in a
        // wall of 4 m gives 1.5 / 4 of the first side.
        rooms.place.target = face.corner +
                             0.5 * (window.from + window.to) / face.side1.length() * face.side1 +
                             RyGeVector3d{0, 0, 1.4};
        return TakeScan(rooms.place, kind, seed, {200'000, 800'000});
    }

    // The scan functions fill `wall` while `scan` is being initialised, so it must be declared
    // before `scan`: further down, its own initialisation would come after that. The wall's points
    // then need both, and the data comes last.
    Wall wall;
    Scan scan;
    std::vector<Point3d> wallPoints;
    // `data` holds the points near the wall, for operations that expect a single wall. `all` holds
    // the whole scan, for those that start from a pick.
    TestData data, all;
};

// The table makes scenes from a kind and a seed alone, so the choice between front and room has to
// be part of the type.
struct Front : WallScene {
    Front(ScanKind kind, unsigned seed) : WallScene(kind, seed, true) {}
};
struct RoomWall : WallScene {
    RoomWall(ScanKind kind, unsigned seed) : WallScene(kind, seed, false) {}
};

void DrawWall(const WallScene& scene, const std::vector<Opening>& found, Sketch& sketch)
{
    std::vector<RyGePoint2d> points;
    for (const Point3d& p : scene.wallPoints)
        points.push_back(PlaceOn(scene.wall, scene.scan.toPlace(p)));
    sketch.points(points, "dimgrey");
    for (const auto& [from, to, low, high] : found)
        Draw(sketch, SidesOf({{from, low}, {to, low}, {to, high}, {from, high}}), "red");
}

/// Whether the scanner saw the wall above an opening: the tops of houses may be too far away.
bool IsSeen(const WallScene& scene, const Opening& opening)
{
    // One point in the 40 cm above the opening is enough.
    constexpr double lintel = 0.4;
    return std::ranges::any_of(scene.wallPoints, [&](const Point3d& p) {
        const RyGePoint2d place = PlaceOn(scene.wall, scene.scan.toPlace(p));
        return place.x > opening.from && place.x < opening.to && place.y > opening.high &&
               place.y < opening.high + lintel;
    });
}

/// Right: 90 % of the openings, to within 12 cm or a few points, and one other for ten of them. Those that
/// the scanner hardly saw don't count.
void JudgeOpenings(WallScene& scene, ErrorCode code, const HoleInfoResult& result, Judgement& judgement)
{
    // The density is in the host's units, so the scale brings it to metres. A spacing of 5 cm
    // raises the tolerance from 12 cm to 15 cm.
    const double spacing = scene.data.handle.getDensity(1000, 5) / scene.scan.scale;
    const double tolerance = std::max({0.12, 3.0 * spacing, 1.2 * scene.scan.lineDistance});
    std::vector<Opening> found;
    for (std::size_t i = 0; i < result.openingMin.size(); ++i) {
        const Point2d &low = result.openingMin[i], &high = result.openingMax[i];
        const RyGePoint2d a = PlaceOn(scene.wall, ToPlace(scene.scan, result.toWorld, low.x, low.y));
        const RyGePoint2d b = PlaceOn(scene.wall, ToPlace(scene.scan, result.toWorld, high.x, high.y));
        // The axes of the result may run against those of the wall, so the corners are sorted
        // again after the change of coordinates.
        found.push_back({std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)});
    }
    double count = 0.0, right = 0.0;
    for (const Opening& opening : scene.wall.openings) {
        if (!IsSeen(scene, opening)) {
            // What was found at an unseen opening is neither right nor wrong. It is removed, or it
            // would count among the others below.
            std::erase_if(found, [&](const Opening& other) { return Touch(opening, other); });
            continue;
        }
        ++count;
        right += std::ranges::any_of(
            found, [&](const Opening& other) { return DistanceBetween(opening, other) < tolerance; });
    }
    // Ten openings need nine right ones and allow one other, while a single opening must be found
    // with nothing else. If none was seen, an answer with nothing left over is right.
    const double others = static_cast<double>(found.size()) - right;
    judgement.right(code == ErrorCode::Success && right >= 0.9 * count && others <= 0.1 * count,
                    Say("code %d, %.0f of %.0f openings, %.0f others; %zu points", static_cast<int>(code),
                        right, count, others, scene.wallPoints.size()));
    judgement.draw([&](Sketch& sketch) { DrawWall(scene, found, sketch); });
}

void JudgeFacade(WallScene& scene, Judgement& judgement)
{
    HoleInfoResult result;
    const ErrorCode code = ExtractFacade(scene.data.handle, {}, result, nullptr);
    JudgeOpenings(scene, code, result, judgement);
}

/// Right: the window to within 8 cm, or to the next line of the scanner: they lie twice as far apart on walls
/// across its way.
void JudgeHole(RoomWall& scene, Judgement& judgement)
{
    const double tolerance = std::max(0.08, 2.0 * scene.scan.lineDistance);
    HoleInfoResult result;
    const ErrorCode code = ExtractHole(scene.data.handle, {}, result, nullptr);
    // Turns a pair of signs into a corner: from the centre, half the width along the first axis
    // and half the height along the second. Two opposite corners describe the window once they are
    // measured along the wall.
    const auto corner = [&](double x, double y) {
        return PlaceOn(scene.wall, ToPlace(scene.scan, result.toWorld,
                                           result.center.x + 0.5 * (x * result.width * result.axis1.x +
                                                                    y * result.height * result.axis2.x),
                                           result.center.y + 0.5 * (x * result.width * result.axis1.y +
                                                                    y * result.height * result.axis2.y)));
    };
    const RyGePoint2d a = corner(-1, -1), b = corner(1, 1);
    const Opening found = {std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)};
    // The wall of a room has just the one window, which scanRoom put there.
    const double off = DistanceBetween(found, scene.wall.openings.front());
    judgement.right(
        code == ErrorCode::Success && off < tolerance,
        Say("code %d, off by %.2f m; %zu points", static_cast<int>(code), off, scene.wallPoints.size()));
    judgement.draw([&](Sketch& sketch) { DrawWall(scene, {found}, sketch); });
}

/// Points of the wall that somebody picks, with the option that goes with them.
std::vector<ExtendPerpendicularPlaneOption> Picks(WallScene& scene)
{
    constexpr std::size_t count = 3;
    std::vector<Point3d> places;
    for (std::size_t i = 0; i < scene.scan.points.size(); ++i) {
        const RyGePoint3d p = scene.scan.toPlace(scene.scan.points[i]);
        // Goes by the label, so that points of furniture or of the floor aren't picked, and keeps
        // to heights of 1 m to 1.5 m.
        if (scene.scan.labels[i] == scene.wall.label && p.z > 1.0 && p.z < 1.5)
            places.push_back(scene.scan.points[i]);
    }
    const RyGeVector3d normal = scene.scan.toHost(scene.wall.along.crossProduct(scene.wall.up).normalized());
    // At least 1 cm or three times the noise, turned into the host's units like the normal.
    const double distance = scene.scan.scale * std::max(0.01, 3.0 * scene.scan.noise);
    std::vector<ExtendPerpendicularPlaneOption> picks;
    // Spreads the picks evenly over the list: 100 places give numbers 25, 50 and 75. Without any
    // places there are no picks, and the scene adds no answer for them.
    for (std::size_t i = 1; i <= count && !places.empty(); ++i) {
        picks.push_back(defaultExtendPerpendicularPlaneOption(places[i * places.size() / (count + 1)],
                                                              ToVector3d(normal), distance));
    }
    return picks;
}

/// Right: 80 % of the wall, and hardly anything else.
void JudgePerpendicularPlane(WallScene& scene, Judgement& judgement)
{
    constexpr double steepest = 0.02;
    const RyGeVector3d normal = scene.wall.along.crossProduct(scene.wall.up).normalized();
    for (const ExtendPerpendicularPlaneOption& pick : Picks(scene)) {
        ExtendPerpendicularPlaneResult result;
        const ErrorCode code = ExtendPerpendicularPlane(scene.all.handle, pick, result, nullptr);
        // The limit below is 1 - 0.5 * 0.02 * 0.02 = 0.9998, a tilt of about 1.1 degrees. The
        // absolute value allows a normal to either side.
        const double cosine = std::abs(scene.scan.toPlace(result.normal).dotProduct(normal));
        // Compares numbers of points with those near the true wall. More than 1.2 means that the
        // plane has taken in much from elsewhere.
        const double share =
            static_cast<double>(result.points.size()) / static_cast<double>(scene.wallPoints.size());
        const double off = std::abs(normal.dotProduct(scene.scan.toPlace(result.centre) - scene.wall.corner));
        judgement.right(code == ErrorCode::Success && cosine > 1.0 - 0.5 * steepest * steepest &&
                            off < std::max(0.01, scene.scan.noise) && share > 0.8 && share < 1.2,
                        Say("code %d, %.0f %% of the wall, %.3f m off, cosine %.5f", static_cast<int>(code),
                            100.0 * share, off, cosine));
    }
}

void JudgePerpendicularPlaneWithFacade(WallScene& scene, Judgement& judgement)
{
    for (const ExtendPerpendicularPlaneOption& pick : Picks(scene)) {
        HoleInfoResult result;
        // Starts from the whole scan, but the openings are judged on the wall that was picked.
        // Each pick counts as an answer of its own.
        const ErrorCode code = ExtendPerpendicularPlaneWithFacade(scene.all.handle, pick, result, nullptr);
        JudgeOpenings(scene, code, result, judgement);
    }
}

}  // namespace

void AddBuildingRows(AccuracyTable& table)
{
    table.add<Flat>(indoors, {{"GenerateFloorPlan", JudgeFloorPlan},
                              {"GenerateOutline, from inside", JudgeOutlineFromInside},
                              {"ExtractMainPlane", JudgeMainPlane}});
    // FlatWithView is a Flat, so the judge of plain flats serves here too.
    table.add<FlatWithView>(indoors, {{"GenerateFloorPlan, with a view", JudgeFloorPlan}});
    table.add<Storeys>(indoors, {{"ExtractLevelLocation", JudgeLevels}});
    const std::vector outdoors = {ScanKind::severalTripods, ScanKind::thinnedTo2,  ScanKind::thinnedTo5,
                                  ScanKind::inLines,        ScanKind::dronePhotos, ScanKind::mixedPixels,
                                  ScanKind::millimetres};
    table.add<HouseOutside>(outdoors, {{"GenerateOutline, from outside", JudgeOutlineFromOutside}});
    // A copy, as the shared list is const and rooms get another addition than streets.
    std::vector street = indoors;
    street.push_back(ScanKind::dronePhotos);
    table.add<Front>(street, {{"ExtractFacade, street", JudgeFacade},
                              {"ExtendPerpendicularPlane, street", JudgePerpendicularPlane},
                              {"...WithFacade, street", JudgePerpendicularPlaneWithFacade}});
    std::vector room = indoors;
    room.push_back(ScanKind::depthCamera);
    // The judges that take a WallScene serve both types. JudgeHole asks for a RoomWall, because it
    // expects exactly one opening.
    table.add<RoomWall>(room, {{"ExtractFacade, room", JudgeFacade},
                               {"ExtractHole", JudgeHole},
                               {"ExtendPerpendicularPlane, room", JudgePerpendicularPlane},
                               {"...WithFacade, room", JudgePerpendicularPlaneWithFacade}});
}
