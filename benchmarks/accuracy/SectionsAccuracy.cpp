#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <set>
#include <sstream>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/api/PointDataOperations.h"
#include "norvane/api/Profiles.h"
#include "norvane/api/Slices.h"
#include "norvane/api/Splines.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/PointSpacing.h"
#include "tests/support/CutPlaces.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;
using detail::PlaneFrame;
using Points = std::vector<RyGePoint2d>;

/// Points of a plane that answer how far away the nearest one is.
class PointsInPlane {
public:
    explicit PointsInPlane(const Points& points) : index_(&points) {}

    struct Nearest {
        std::size_t index = 0;
        double distance = 1e300;
    };
    Nearest nearestTo(const RyGePoint2d& p) const
    {
        std::vector<detail::Neighbour> found;
        index_.findNearest({p.x, p.y, 0.0}, 1, found);
        if (found.empty()) return {};
        return {static_cast<std::size_t>(found[0].index), std::sqrt(found[0].squaredDistance)};
    }
    double distanceTo(const RyGePoint2d& p) const { return nearestTo(p).distance; }

private:
    KNNProducer index_;
};

/// Shapes that scans of this kind show. Steel is 1 to 2 cm thick, no more than some scans scatter or leave
/// between their points.
std::vector<CutShape> ShapesFor(ScanKind kind)
{
    using enum CutShape;
    switch (kind) {
        case ScanKind::inLines:
            return {room, tunnel, road, facade, powerLine};
        case ScanKind::handHeld:
            return {room, tunnel, facade, tank};
        case ScanKind::depthCamera:
            return {room, tunnel};
        case ScanKind::airborne:
            return {road, powerLine};
        case ScanKind::dronePhotos:
            return {road, facade, tank};
        case ScanKind::thinnedTo2:
        case ScanKind::thinnedTo5:
            return {room, tunnel, road, facade, tank, powerLine};
        default:
            return {room, tunnel, road, facade, tank, steelProfile, powerLine};
    }
}

CutShape ShapeOf(ScanKind kind, unsigned seed)
{
    const std::vector<CutShape> shapes = ShapesFor(kind);
    return shapes[seed % shapes.size()];
}

/// Which kinds of scan show this shape.
ScanKind KindFor(CutShape shape, unsigned seed)
{
    std::vector<ScanKind> kinds;
    for (int kind = 0; kind <= static_cast<int>(ScanKind::millimetres); ++kind) {
        if (std::ranges::count(ShapesFor(ScanKind{kind}), shape) > 0) kinds.push_back(ScanKind{kind});
    }
    return kinds[seed % kinds.size()];
}

/// The depth camera sees little more.
RyGePoint3d BesideTarget(const ScanPlace& place)
{
    return place.target + 0.15 * (place.stations.front() - place.target);
}

/// A scan, the plane that cuts it, and what the scan shows near that plane.
struct ScanToCut {
    ScanToCut(ScanKind kind, unsigned seed) : ScanToCut(kind, ShapeOf(kind, seed), seed) {}
    ScanToCut(CutShape shape, unsigned seed) : ScanToCut(KindFor(shape, seed), shape, seed) {}

    ScanToCut(ScanKind kind, CutShape shape, unsigned seed)
        : shape(shape),
          cut(shape, seed),
          scan(TakeScan(cut.place, kind, seed, cut.size)),
          data(scan.points),
          spacing(*GetPCData(data.handle), detail::SpacingBy::ten),
          plane(kind == ScanKind::depthCamera ? BesideTarget(cut.place) : cut.point, cut.unitNormal),
          reach(2.0 * spacing.mean() / scan.scale)
    {
    }

    Point3d point() const { return ToPoint3d(scan.toHost(plane.origin)); }
    Vector3d normal() const { return ToVector3d(scan.toHost(cut.unitNormal)); }
    RyGePoint2d inPlane(const Point3d& p) const { return plane.project(scan.toPlace(p)); }
    Points inPlane(const std::vector<Point3d>& points) const
    {
        Points result;
        for (const Point3d& p : points)
            result.push_back(inPlane(p));
        return result;
    }

    /// How far apart the scan's points lie there.
    double spacingAt(const Point3d& p)
    {
        // One answer has to do for a neighbourhood, as each takes a while.
        const RyGeVector2d place = 1.0 / reach * inPlane(p).asVector();
        const std::pair cell = {static_cast<int>(std::floor(place.x)), static_cast<int>(std::floor(place.y))};
        const auto [found, isNew] = spacings.try_emplace(cell, 0.0);
        if (isNew) found->second = spacing.at(ToRyGePoint3d(p)) / scan.scale;
        return found->second;
    }

    static constexpr int skimmed = -1;
    /// The sides of the shape that a parallel plane cuts.
    std::set<int> sidesCut(double height) const
    {
        std::set<int> sides;
        for (const int label : cut.place.world.cutBy(plane.origin + height * plane.w, plane.w))
            sides.insert(cut.sides[static_cast<std::size_t>(label)]);
        return sides;
    }
    /// The scan's points near that plane, by the sides that they lie on.
    std::map<int, Points> sidesNear(double height) const
    {
        // The points of a surface that hardly rises from the plane form no line.
        constexpr double flattest = 0.7;
        const std::set<int> cutSides = sidesCut(height);
        std::map<int, Points> sides;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            if (scan.labels[i] < 0) continue;
            const RyGePoint3d p = scan.toPlace(scan.points[i]);
            if (std::abs(plane.height(p) - height) > reach) continue;
            const int side = cut.sides[static_cast<std::size_t>(scan.labels[i])];
            const double along = std::abs(cut.place.world.normalAt(scan.labels[i], p).dotProduct(plane.w));
            const bool isCut = cutSides.contains(side) && along < flattest;
            sides[isCut ? side : skimmed].push_back(plane.project(p));
        }
        return sides;
    }

    /// Whether a thick slab shows the same section. Hosts average noisier points first.
    bool fitsThickSlab() const
    {
        constexpr double mostNoise = 0.003;
        return cut.sameWithin > 0.0 && scan.noise <= mostNoise;
    }
    /// Its points, moved onto the plane: far denser than they scatter.
    std::vector<Point3d> pointsOfThickSlab() const
    {
        std::vector<Point3d> points;
        for (const Point3d& p : scan.points) {
            const RyGePoint3d q = scan.toPlace(p);
            if (std::abs(plane.height(q)) <= cut.sameWithin)
                points.push_back(ToPoint3d(scan.toHost(plane.lift(plane.project(q)))));
        }
        return points;
    }

    CutShape shape;
    CutPlace cut;
    Scan scan;
    TestData data;
    detail::PointSpacing spacing;
    /// Lengths are metres from here on.
    PlaneFrame plane;
    /// The scan shows something on the plane when it has points so near to it.
    double reach;
    std::map<std::pair<int, int>, double> spacings;
    std::optional<SliceResult> slices[2];

    /// One section for all rows that go on with it.
    const SliceResult& slice(SliceType type)
    {
        std::optional<SliceResult>& slice = slices[static_cast<int>(type)];
        if (!slice) SlicePoints(data.handle, {point(), normal(), type}, slice.emplace(), nullptr);
        return *slice;
    }
};

/// The points in groups at least about `gap` apart, largest first.
std::vector<std::vector<std::size_t>> GroupsOf(const Points& points, double gap)
{
    std::map<std::pair<int, int>, std::vector<std::size_t>> cells;
    for (std::size_t i = 0; i < points.size(); ++i) {
        cells[{static_cast<int>(std::floor(points[i].x / gap)),
               static_cast<int>(std::floor(points[i].y / gap))}]
            .push_back(i);
    }
    std::vector<std::vector<std::size_t>> groups;
    while (!cells.empty()) {
        std::vector<std::size_t>& group = groups.emplace_back();
        std::vector<std::pair<int, int>> open = {cells.begin()->first};
        while (!open.empty()) {
            const auto [x, y] = open.back();
            open.pop_back();
            for (int i = x - 1; i <= x + 1; ++i) {
                for (int j = y - 1; j <= y + 1; ++j) {
                    const auto cell = cells.find({i, j});
                    if (cell == cells.end()) continue;
                    group.insert(group.end(), cell->second.begin(), cell->second.end());
                    open.push_back(cell->first);
                    cells.erase(cell);
                }
            }
        }
    }
    std::ranges::stable_sort(groups, std::greater(), &std::vector<std::size_t>::size);
    return groups;
}

/// Right: a point wherever the scan shows something on the plane, and none beside it.
void JudgeSection(const ScanToCut& scene, const std::vector<Point3d>& section, double height,
                  Judgement& judgement)
{
    const Points points = scene.inPlane(section);
    const PointsInPlane index(points);
    const double tolerance = 3.0 * scene.scan.noise + 2.0 * scene.reach;
    double seen = 0.0, missed = 0.0;
    Points all;
    for (const auto& [side, onSide] : scene.sidesNear(height)) {
        all.insert(all.end(), onSide.begin(), onSide.end());
        if (side == ScanToCut::skimmed) continue;
        for (const RyGePoint2d& p : onSide) {
            seen += 1.0;
            missed += index.distanceTo(p) > tolerance;
        }
    }
    const PointsInPlane shown(all);
    double beside = 0.0;
    for (const RyGePoint2d& p : points)
        beside += shown.distanceTo(p) > tolerance;
    std::ostringstream why;
    why << NameOf(scene.shape) << ": " << points.size() << " points, misses " << missed / std::max(seen, 1.0)
        << ", beside " << beside / std::max(1.0, static_cast<double>(points.size()));
    judgement.right(seen == 0.0 || (!points.empty() && missed <= 0.05 * seen &&
                                    beside <= 0.05 * static_cast<double>(points.size())),
                    why.str());
    judgement.draw([&](Sketch& sketch) {
        sketch.points(all, "orange");
        sketch.points(points, "black");
    });
}

using Path = std::vector<RyGePoint2d>;

/// The curves of a profile in the plane of the scene.
std::vector<Path> PathsOf(const ScanToCut& scene, const ProfileReconstructResult& profile)
{
    const double* t = profile.transform;
    const auto place = [&](double x, double y) {
        return scene.inPlane(
            Point3d{t[0] * x + t[1] * y + t[3], t[4] * x + t[5] * y + t[7], t[8] * x + t[9] * y + t[11]});
    };
    std::vector<Path> paths;
    for (const CurveRecord2d& c : profile.curves) {
        if (c.kind == CurveRecord2d::line) {
            paths.push_back({place(c.d0, c.d1), place(c.d2, c.d3)});
            continue;
        }
        const double from = c.flag ? c.d2 : c.d3, to = c.flag ? c.d3 : c.d2;
        const double sweep = to < from ? to - from + 2.0 * std::numbers::pi : to - from;
        constexpr int steps = 90;
        Path& path = paths.emplace_back();
        for (int i = 0; i <= steps; ++i) {
            const double angle = from + sweep * i / steps;
            path.push_back(place(c.d0 + c.d4 * std::cos(angle), c.d1 + c.d4 * std::sin(angle)));
        }
    }
    return paths;
}

Points PointsAlong(const std::vector<Path>& paths, double step)
{
    Points points;
    for (const Path& path : paths) {
        for (std::size_t i = 0; i + 1 < path.size(); ++i) {
            const int count = std::clamp(static_cast<int>(path[i].distanceTo(path[i + 1]) / step), 1, 5000);
            for (int k = 0; k < count; ++k)
                points.push_back(path[i] + (k + 0.5) / count * (path[i + 1] - path[i]));
        }
    }
    return points;
}

/// What curves are drawn from, in metres.
struct Section {
    Section(ScanToCut& scene, const std::vector<Point3d>& section)
        : shape(NameOf(scene.shape)),
          world(&scene.cut.place.world),
          plane(scene.plane),
          deviations(3.0 * scene.scan.noise)
    {
        const std::map<int, Points> seen = scene.sidesNear(0.0);
        for (const auto& [side, onSide] : seen) {
            shown.insert(shown.end(), onSide.begin(), onSide.end());
            isSkimmed.resize(shown.size(), side == ScanToCut::skimmed);
        }
        const PointsInPlane index(shown);
        for (const Point3d& p : section) {
            const RyGePoint2d place = scene.inPlane(p);
            if (shown.empty() || isSkimmed[index.nearestTo(place).index]) continue;
            points.push_back(place);
            spacings.push_back(scene.spacingAt(p));
        }
        // One side may be seen in several places. What lies farther apart than this isn't joined.
        const double gap = 5.0 * scene.spacing.mean() / scene.scan.scale;
        constexpr std::size_t fewest = 5;
        if (!seen.empty()) sides = scene.cut.bends;
        // Those that the scan doesn't show may be drawn between others.
        for (const int side : seen.empty() ? std::set<int>{} : scene.sidesCut(0.0)) {
            const auto found = seen.find(side);
            const auto groups =
                found == seen.end() ? std::vector<std::vector<std::size_t>>{} : GroupsOf(found->second, gap);
            sides += std::max<int>(
                1, std::ranges::count_if(groups, [](const auto& group) { return group.size() >= fewest; }));
        }
    }

    /// Whether a side of the shape runs there, seen or not.
    bool isOnShape(const RyGePoint2d& p, double farthest) const
    {
        constexpr int directions = 8;
        for (int i = 0; i < directions; ++i) {
            const double turn = 2.0 * std::numbers::pi * i / directions;
            const RyGeVector3d ray = std::cos(turn) * plane.u + std::sin(turn) * plane.v;
            if (world->hit(plane.lift(p) - farthest * ray, ray).distance <= 2.0 * farthest) return true;
        }
        return false;
    }

    std::string shape;
    const World* world = nullptr;
    PlaneFrame plane;
    /// The scan's points near the plane.
    Points shown;
    /// Which of them lie on a surface that the plane misses or skims, such as a table top just below it. They
    /// form no lines, and what is drawn there doesn't matter.
    std::vector<bool> isSkimmed;
    /// Those of the section that form lines.
    Points points;
    /// How far apart the scan's points lie around each of them.
    std::vector<double> spacings;
    /// As much as noise may be.
    double deviations;
    /// Of the shape; 0 where the scan shows nothing.
    int sides = 0;
};

/// What is drawn, against the points it was drawn from.
struct Drawing {
    Drawing(const Section& section, std::vector<Path> drawn) : section(section), paths(std::move(drawn))
    {
        if (section.points.empty()) return;
        const PointsInPlane index(section.points), shown(section.shown);
        const double step = std::max(0.002, 0.25 * *std::ranges::min_element(section.spacings));
        std::erase_if(paths, [&](const Path& path) {
            const Points onPath = PointsAlong({path}, step);
            return 2 * std::ranges::count_if(onPath,
                                             [&](const RyGePoint2d& p) {
                                                 return section.isSkimmed[shown.nearestTo(p).index];
                                             }) >
                   std::ssize(onPath);
        });
        const Points along = PointsAlong(paths, step);
        for (const RyGePoint2d& p : along) {
            const auto [nearest, distance] = index.nearestTo(p);
            const double farthest = section.deviations + section.spacings[nearest];
            onPoints += std::min(distance, shown.distanceTo(p)) <= farthest ||
                        section.isOnShape(p, section.deviations + 0.5 * section.spacings[nearest]);
        }
        const PointsInPlane curves(along);
        for (std::size_t i = 0; i < section.points.size(); ++i) {
            if (curves.distanceTo(section.points[i]) <= section.deviations + 0.5 * section.spacings[i])
                followed += 1.0;
        }
        onPoints /= std::max(1.0, static_cast<double>(along.size()));
        followed /= static_cast<double>(section.points.size());
    }

    std::string text() const
    {
        std::ostringstream why;
        why << section.shape << ": " << onPoints << " of what is drawn lies on points or on a side, "
            << followed << " of the points on a curve, " << paths.size() << " pieces for " << section.sides
            << " sides";
        return why.str();
    }
    void draw(Sketch& sketch) const
    {
        constexpr const char* colours[] = {"red", "blue", "green", "orange", "purple", "teal"};
        for (std::size_t i = 0; i < paths.size(); ++i)
            sketch.path(paths[i], colours[i % std::size(colours)]);
        sketch.points(section.points, "black");
    }

    const Section& section;
    std::vector<Path> paths;
    double onPoints = 0.0, followed = 0.0;
};

/// Right: the curves lie on the points and the points on curves, and there are hardly more pieces than
/// sides. What closes the outline along a side that the scan doesn't show is right, too.
void JudgeProfile(const Section& section, std::vector<Path> paths, Judgement& judgement)
{
    if (section.sides == 0) return;
    // A plan of many rooms may have a piece or two in excess.
    const double mostPieces = 1.03 * section.sides;
    const Drawing drawing(section, std::move(paths));
    judgement.right(drawing.onPoints >= 0.95 && drawing.followed >= 0.9 &&
                        static_cast<double>(drawing.paths.size()) <= mostPieces,
                    drawing.text());
    judgement.draw([&](Sketch& sketch) { drawing.draw(sketch); });
}

void ProfileRow(ScanToCut& scene, SliceType type, bool regularize, Judgement& judgement)
{
    const SliceResult& slice = scene.slice(type);
    const double* t = slice.transform;
    const double frame[9] = {t[0], t[1], t[2], t[4], t[5], t[6], t[8], t[9], t[10]};
    ProfileReconOption option;
    option.regularize = regularize;
    ProfileReconstructResult profile;
    ProfileReconstruct(slice.points2d, frame, scene.point(), option, profile, nullptr);
    JudgeProfile(Section(scene, slice.points), PathsOf(scene, profile), judgement);
}

Path Trace(const BSpline& curve, const std::function<RyGePoint2d(double, double)>& place)
{
    BSplineCurve2d spline;
    spline.order = 4;
    for (const Point3d& p : curve.controlPoints)
        spline.controlPoints.push_back(BSplineAux::PlanarControlPoint({p.x, p.y}));
    spline.knots = RyGeKnotVector(curve.knots);
    constexpr int steps = 1000;
    Path path;
    for (int i = 0; i <= steps; ++i) {
        const double t = spline.startParam() + (spline.endParam() - spline.startParam()) * i / steps;
        const RyGePoint2d p = BSplineAux::PlanarPoint(BSplineAux::SplineCurveEvaluate(spline, t));
        path.push_back(place(p.x, p.y));
    }
    return path;
}

/// Right: as for profiles, but smooth curves cut corners.
void JudgeSplines(ScanToCut& scene, const std::vector<Point3d>& points, const std::vector<BSpline>& curves,
                  Judgement& judgement)
{
    const double* t = scene.slices[0]->transform;
    std::vector<Path> paths;
    for (const BSpline& curve : curves) {
        paths.push_back(Trace(curve, [&](double x, double y) {
            return scene.inPlane(
                Point3d{t[0] * x + t[1] * y + t[3], t[4] * x + t[5] * y + t[7], t[8] * x + t[9] * y + t[11]});
        }));
    }
    const Section section(scene, points);
    if (section.sides == 0) return;
    const Drawing drawing(section, std::move(paths));
    judgement.right(drawing.onPoints >= 0.85 && drawing.followed >= 0.85, drawing.text());
    judgement.draw([&](Sketch& sketch) { drawing.draw(sketch); });
}

/// A host that wants one curve picks the points of one.
void ExtractSplineRow(ScanToCut& scene, Judgement& judgement)
{
    using enum CutShape;
    if (scene.shape == room || scene.shape == tank || scene.shape == powerLine) return;
    const SliceResult& slice = scene.slice(SliceType::Projection);
    const auto groups = GroupsOf(scene.inPlane(slice.points), 5.0 * scene.spacing.mean() / scene.scan.scale);
    std::vector<Point2d> points2d;
    std::vector<Point3d> points;
    for (const std::size_t i : groups.empty() ? std::vector<std::size_t>{} : groups.front()) {
        points2d.push_back(slice.points2d[i]);
        points.push_back(slice.points[i]);
    }
    BSpline curve;
    const bool isFound = ExtractSpline(points2d, {}, curve, nullptr) == ErrorCode::Success;
    JudgeSplines(scene, points, isFound ? std::vector{curve} : std::vector<BSpline>{}, judgement);
}

std::vector<AccuracyTable::Row<ScanToCut>> SectionRows()
{
    const auto profileRow = [](SliceType type, bool regularize) {
        return
            [=](ScanToCut& scene, Judgement& judgement) { ProfileRow(scene, type, regularize, judgement); };
    };
    return {
        {"SlicePoints",
         [](ScanToCut& scene, Judgement& judgement) {
             JudgeSection(scene, scene.slice(SliceType::Projection).points, 0.0, judgement);
         }},
        {"SlicePoints, Intersection",
         [](ScanToCut& scene, Judgement& judgement) {
             JudgeSection(scene, scene.slice(SliceType::Intersection).points, 0.0, judgement);
         }},
        {"MultiSlicePoints",
         [](ScanToCut& scene, Judgement& judgement) {
             MultiSliceOption option;
             option.sliceCount = 5;
             const double step = 0.1;
             option.spacing = step * scene.scan.scale;
             option.point = scene.point();
             option.normal = scene.normal();
             std::vector<SliceResult> slices;
             MultiSlicePoints(scene.data.handle, option, slices, nullptr);
             for (int i = 0; i < option.sliceCount; ++i) {
                 const RyGePoint3d origin = scene.plane.origin + i * step * scene.plane.w;
                 std::vector<Point3d> points;
                 for (const SliceResult& slice : slices) {
                     const RyGePoint3d at = scene.scan.toPlace(
                         Point3d{slice.transform[3], slice.transform[7], slice.transform[11]});
                     if (at.distanceTo(origin) < 0.01 * step) points = slice.points;
                 }
                 JudgeSection(scene, points, i * step, judgement);
             }
         }},
        {"GetPointsFromSlicePlane",
         [](ScanToCut& scene, Judgement& judgement) {
             PointsFromSlicePlaneOption option;
             option.point = scene.point();
             option.normal = scene.normal();
             PointsFromSlicePlaneResult result;
             GetPointsFromSlicePlane(scene.data.handle, option, result, nullptr);
             std::vector<Point3d> near;
             for (const Point3d& p : result.points) {
                 if (std::abs(scene.plane.height(scene.scan.toPlace(p))) <= scene.reach) near.push_back(p);
             }
             JudgeSection(scene, near, 0.0, judgement);
         }},
        {"ProfileReconstruct", profileRow(SliceType::Projection, true)},
        {"ProfileReconstruct, no regularize", profileRow(SliceType::Projection, false)},
        {"ProfileReconstruct, Intersection", profileRow(SliceType::Intersection, true)},
        {"ProfileReconstruct, Intersection, no regularize", profileRow(SliceType::Intersection, false)},
        {"ProfileReconstruct, handle",
         [](ScanToCut& scene, Judgement& judgement) {
             const SliceResult& slice = scene.slice(SliceType::Projection);
             TestData section(scene.fitsThickSlab() ? scene.pointsOfThickSlab() : slice.points);
             ProfileReconstructResult profile;
             ProfileReconstruct(section.handle, {}, profile, nullptr);
             JudgeProfile(Section(scene, slice.points), PathsOf(scene, profile), judgement);
         }},
        {"ExtractSpline on sections", ExtractSplineRow},
        {"FitSplines on sections",
         [](ScanToCut& scene, Judgement& judgement) {
             const SliceResult& slice = scene.slice(SliceType::Projection);
             std::vector<BSpline> curves;
             FitSplines(slice.points2d, {}, curves, nullptr);
             JudgeSplines(scene, slice.points, curves, judgement);
         }},
    };
}

/// A pole, a bar or a taut cable, cut out of a scan.
struct LongObject {
    LongObject(ScanKind kind, unsigned seed) : LongObject(kind, std::mt19937(seed)) {}

    LongObject(ScanKind kind, std::mt19937 random)
    {
        const auto between = [&](double low, double high) {
            return std::uniform_real_distribution<double>(low, high)(random);
        };
        const bool isPole = random() % 2 == 0;
        radius = between(0.0, 1.0) < 0.3 ? between(0.005, 0.015) : between(0.02, 0.15);
        const double length = between(2.0, 9.0), away = between(4.0, 10.0);
        base = {0, 0, isPole ? 0.0 : 3.0};
        direction = isPole ? RyGeVector3d{0, 0, 1}
                           : RyGeVector3d{between(-0.5, 0.5), 1.0, between(-0.3, 0.3)}.normalized();
        ScanPlace place;
        place.world.addCylinder(base, length * direction, radius);
        // Mixed pixels lie between the object and what is behind it.
        const RyGePoint3d corner = base + RyGeVector3d{-3.0, -0.3, -0.3};
        place.world.addRectangle(corner, {0, 0.6, 0}, length * direction);
        const RyGePoint3d middle = base + 0.5 * length * direction;
        for (const double turn : {0.0, 2.0, 4.0}) {
            place.stations.push_back(
                {middle.x + away * std::cos(turn), middle.y + away * std::sin(turn), 1.7});
        }
        place.way = {RyGePoint3d{away, middle.y - 6.0, 2.0}, RyGePoint3d{away, middle.y + 6.0, 2.0}};
        place.target = middle;
        // A person with a scanner takes it from all sides, and mostly misses.
        const double rays = kind == ScanKind::handHeld ? 30.0 : 1.0;
        scan = TakeScan(place, kind, static_cast<unsigned>(random()), {1'000 * rays, 10'000 * rays});
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            const RyGeVector3d d = scan.toPlace(scan.points[i]) - base;
            const double along = d.dotProduct(direction), aside = (d - along * direction).length();
            if (scan.labels[i] == 0) {
                first = std::min(first, along);
                last = std::max(last, along);
            } else if (scan.labels[i] != Scan::inTheAir || aside > 0.5) {
                continue;
            }
            points.push_back(scan.points[i]);
        }
    }

    RyGePoint3d base;
    RyGeVector3d direction;
    double radius;
    Scan scan;
    std::vector<Point3d> points;
    /// Where its points begin and end along it.
    double first = 1e300, last = -1e300;
};

/// Right: on its axis, and as long to 5 %.
void ExtractLineRow(LongObject& object, Judgement& judgement)
{
    constexpr std::size_t fewest = 20;
    if (object.points.size() < fewest) return;
    const double length = object.last - object.first;
    TestData data(object.points);
    Line line;
    const ErrorCode code = ExtractLine(data.handle, {}, line, nullptr);
    const RyGePoint3d start = object.scan.toPlace(line.startPoint), end = object.scan.toPlace(line.endPoint);
    const double found = start.distanceTo(end);
    const RyGeVector3d middle = start + 0.5 * (end - start) - object.base;
    const double aside = (middle - middle.dotProduct(object.direction) * object.direction).length();
    std::ostringstream why;
    why << "radius " << object.radius << ", length " << found << " of " << length << ", aside " << aside;
    judgement.right(code == ErrorCode::Success && std::abs(found - length) <= 0.05 * length &&
                        aside <= object.radius + 3.0 * object.scan.noise + 0.01,
                    why.str());
}

}  // namespace

void AddSectionRows(AccuracyTable& table)
{
    std::vector<ScanKind> kinds;
    for (int kind = 0; kind <= static_cast<int>(ScanKind::millimetres); ++kind)
        kinds.push_back(ScanKind{kind});
    table.add<ScanToCut>(kinds, SectionRows());
    table.add<LongObject>(kinds, {{"ExtractLine", ExtractLineRow}});
    using enum CutShape;
    table.add<ScanToCut>(std::vector{room, tunnel, road, facade, tank, steelProfile, powerLine},
                         SectionRows());
}
