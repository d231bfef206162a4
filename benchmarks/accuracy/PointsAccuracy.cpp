/*
 * Measures how near the library's point cloud functions come to the truth on simulated scans,
 * where the surface, normal and radius behind a point are known. Scene structs build a place from
 * a seed, scan it in one of the ScanKind ways and keep a label per point that ties it to its
 * surface; a negative label means no surface. The judges run library calls on a scene, compare the
 * results with the place and report to a Judgement. Places have their own units while scans and
 * search trees use the scan's, so scan.scale, toPlace and toHost must stand between the two.
 * AddPointRows pairs scenes, scan kinds and judges in the table.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <string>
#include <tuple>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/PointDataOperations.h"
#include "norvane/api/Segments.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/PointTree.h"
#include "tests/support/Rooms.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;
using Norvane::Ko::detail::Neighbour;
using Norvane::Ko::detail::PointTree;

// Random numbers in a range from one seeded generator. The distribution is made anew for each
// call, so the generator is the only state and the order of calls alone decides the values: one
// draw added or moved changes everything drawn after it.
class Draws {
public:
    explicit Draws(unsigned seed) : random_(seed) {}
    double operator()(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }

private:
    std::mt19937 random_;
};

/// Pipes with an elbow each, a tank with a dome and a ball, in front of two walls.
struct Plant {
    // Draws in a fixed order, so a seed gives the same plant again. The ranges are tied to the 8
    // by 6 by 4 space: the farthest riser reaches x = 7 + 3 * 0.2 + 0.2 = 7.8, just short of 8.
    // Widening a range means checking such sums again.
    explicit Plant(unsigned seed)
    {
        Draws draw(seed);
        World& world = place.world;
        world.addRectangle({0, 0, 0}, {8, 0, 0}, {0, 6, 0});
        world.addRectangle({0, 6, 0}, {8, 0, 0}, {0, 0, 4});
        world.addRectangle({0, 0, 0}, {0, 6, 0}, {0, 0, 4});
        // The lower edge in y of the last pipe. Each pipe takes its diameter and a gap of 0.1 from
        // it, so pipes never touch. At worst five pipes of radius 0.2 take 2.5 and end at 3.1,
        // clear of the tank, which reaches 1.2 + 0.8 = 2.0, and of the ball, which reaches 2.2.
        double y = 5.6;
        // The cast cuts off the fraction, so a draw from 3 to 6 gives three, four or five pipes.
        for (int pipes = static_cast<int>(draw(3, 6)); pipes > 0; --pipes) {
            const double radius = draw(0.03, 0.2), bend = 3.0 * radius, end = draw(4, 7), z = draw(0.6, 2.6);
            y -= radius + 0.1;
            radii[world.addCylinder({0.5, y, z}, {end - 0.5, 0, 0}, radius)] = radius;
            // A quarter turn about a centre one bend above the end of the level pipe. The arm
            // starts straight down, at that end, and turns to +x, where the riser stands. Its
            // label is not put into radii, so elbows are left out when curvatures are judged.
            world.addTorus({end, y, z + bend}, {0, -1, 0}, {0, 0, -bend}, radius, std::numbers::pi / 2.0);
            // Ends at z = 3.9, below the top of the wall. The length stays positive, as z + bend
            // is at most 2.6 + 0.6 = 3.2.
            radii[world.addCylinder({end + bend, y, z + bend}, {0, 0, 3.9 - z - bend}, radius)] = radius;
            y -= radius;
        }
        const double tank = draw(0.4, 0.8), ball = draw(0.3, 0.7);
        radii[world.addCylinder({2, 1.2, 0}, {0, 0, 2.2}, tank)] = tank;
        // The first sphere sits on the upper end of the tank with the same radius and forms its
        // dome. The lower half is hidden within the tank. Wall and dome have labels of their own.
        for (const auto& [centre, radius] :
             {std::pair(RyGePoint3d{2, 1.2, 2.2}, tank), {{5.5, 1.5, 1}, ball}})
        {
            radii[world.addSphere(centre, radius)] = radius;
        }
        place.stations = {{4, 0.6, 1.7}, {7.4, 0.5, 1.5}, {0.6, 2.6, 1.6}, {7, 3, 1.8}};
        place.way = {RyGePoint3d{0.4, 0.2, 1.5}, RyGePoint3d{7.8, 0.2, 1.5}};
        place.target = {3, 4, 1};
    }

    ScanPlace place;
    /// Of pipes, tanks and balls by their labels.
    std::map<int, double> radii;
};

/// Houses with gables and windows along a street.
ScanPlace Street(unsigned seed)
{
    // All houses, windows and stations come from this one sequence of draws, so their order is
    // part of what a seed means.
    Draws draw(seed);
    ScanPlace place;
    World& world = place.world;
    world.addRectangle({0, 0, 0}, {60, 0, 0}, {0, 40, 0});
    // A house starts before 46 and is at most 13 wide, so it ends before 59 and stays on the
    // ground, which is 60 long. The deepest reaches y = 18 + 10 = 28 of 40.
    for (double x = draw(2, 6); x < 46.0;) {
        const double width = draw(8, 13), depth = draw(7, 10), height = draw(3, 7), gable = draw(2, 4);
        const double front = draw(14, 18), pane = draw(0.1, 0.25);
        const int facade = world.addRectangle({x, front, 0}, {width, 0, 0}, {0, 0, height});
        // Three windows, at 0.1, 0.4 and 0.7 of the width; the next step, 1.0, is past the limit.
        // The last one ends at 0.85, still within the facade.
        for (double from = 0.1; from < 0.8; from += 0.3) {
            // The opening is given in shares of the facade's two edges, the rectangles below in
            // lengths, and both must agree: 0.15 is the share in along, and 0.7 - 0.3 = 0.4 that
            // in up. For a width of 10 the first window starts 1 from the corner of the house and
            // is 1.5 wide.
            world.cutOpening(facade, {from, 0.3}, {from + 0.15, 0.7});
            const RyGePoint3d corner = {x + from * width, front, 0.3 * height};
            const RyGeVector3d along = {0.15 * width, 0, 0}, up = {0, 0, 0.4 * height}, in = {0, pane, 0};
            // The pane lies behind the facade by the drawn depth. Without it, rays through the
            // opening would go on into the house.
            world.addRectangle(corner + in, along, up);
            // Closes the gap between facade and pane: first the two upright sides, then the lower
            // and the upper one. The zero vector stands for the near edge, along or up for the far
            // one.
            for (const RyGeVector3d& side : {RyGeVector3d{}, along})
                world.addRectangle(corner + side, in, up);
            for (const RyGeVector3d& side : {RyGeVector3d{}, up})
                world.addRectangle(corner + side, along, in);
        }
        world.addRectangle({x, front + depth, 0}, {width, 0, 0}, {0, 0, height});
        for (const double side : {0.0, width})
            world.addRectangle({x + side, front, 0}, {0, depth, 0}, {0, 0, height});
        // The two slopes start at the front and back walls and rise by gable over half the depth
        // each, so they meet in one ridge.
        world.addRectangle({x, front, height}, {width, 0, 0}, {0, depth / 2.0, gable});
        world.addRectangle({x, front + depth, height}, {width, 0, 0}, {0, -depth / 2.0, gable});
        x += width + draw(3, 6);
    }
    // Braces evaluate their parts from left to right, so x is drawn before y and a seed gives the
    // same stations with any compiler that shares the distribution. All stand at y below 7, in
    // front of the facades, which start at 14.
    for (const double x : {30.0, 12.0, 48.0})
        place.stations.push_back({x + draw(-4, 4), draw(3, 7), 1.7});
    place.way = {RyGePoint3d{5, 8, 2.2}, RyGePoint3d{55, 8, 2.2}};
    place.target = {30, 16, 1.5};
    return place;
}

// Kinds that look down from high up. They need the street, and other scanner positions when
// normals are turned.
bool IsFromAbove(ScanKind kind)
{
    return kind == ScanKind::airborne || kind == ScanKind::dronePhotos;
}

// From the ground the seed picks the place in turn: 0, 3, 6 give streets, 1, 4, 7 rooms and 2, 5,
// 8 plants. The condition for a street is repeated where isOutdoors is set, and the two must
// change together.
ScanPlace AnyPlace(ScanKind kind, unsigned seed)
{
    if (IsFromAbove(kind) || seed % 3 == 0) return Street(seed);
    return seed % 3 == 1 ? Rooms({}, seed).place : Plant(seed).place;
}

/// A scan of a room, a plant or a street.
struct AnyScan {
    /// One of the points that lie on a surface.
    struct Sample {
        // Index into scan.points and scan.labels, whose label there is never negative.
        std::size_t point;
        /// Towards the scanner, as the place has it.
        RyGeVector3d normal;
        /// Whether all points around lie on the same smooth surface.
        bool isInside;
    };

    // Takes the scan, then draws samples and works out the true normal of each, turned to a
    // scanner that sees the point. Points are drawn with replacement and those in the air are
    // skipped, so there are at most 3000 samples and some may occur twice.
    AnyScan(ScanKind kind, unsigned seed)
        : place(AnyPlace(kind, seed)),
          isOutdoors(IsFromAbove(kind) || seed % 3 == 0),
          scan(TakeScan(place, kind, seed, {60'000, 250'000})),
          tree(scan.points)
    {
        constexpr std::size_t sampleCount = 3000, around = 30;
        constexpr double smooth = 0.9, sameSide = 0.1;
        // Positions tried in turn for one that sees the sample: the stations, then five spread
        // evenly over the way. They stand in for the true position of the scanner, which the scan
        // is not asked for.
        std::vector<RyGePoint3d> scanners = place.stations;
        for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0})
            scanners.push_back(place.way[0] + share * (place.way[1] - place.way[0]));
        if (IsFromAbove(kind)) {
            scanners.clear();
            // A grid of 25 positions at height 300 around the middle of the street's ground, (30,
            // 20). The centre comes first and those 400 off last; oblique ones are needed for
            // facades, which a view straight down misses.
            for (const double x : {0.0, 100.0, -100.0, 400.0, -400.0}) {
                for (const double y : {0.0, 100.0, -100.0, 400.0, -400.0})
                    scanners.push_back(RyGePoint3d{30 + x, 20 + y, 300});
            }
        }
        std::mt19937 random(seed);
        std::vector<Neighbour> nearest;
        for (std::size_t i = 0; i < sampleCount; ++i) {
            const std::size_t point = random() % scan.points.size();
            // Must come before normalAt in a real sense: Sample is filled from the label, and a
            // negative one names no surface to ask.
            if (scan.labels[point] < 0) continue;
            Sample sample = {point, normalAt(point), true};
            const RyGePoint3d p = scan.toPlace(scan.points[point]);
            // The first position with a clear view decides the sign and ends the search. If none
            // has one, the normal keeps the sign the place gave it.
            for (const RyGePoint3d& scanner : scanners) {
                const RyGeVector3d way = p - scanner;
                const World::Hit hit = place.world.hit(scanner, way.normalized());
                // The other side of a tank has the same label.
                if (hit.label != scan.labels[point] || hit.distance < way.length() - sameSide) continue;
                // The way runs from scanner to point, so a normal that faces the scanner has a
                // negative product with it.
                if (way.dotProduct(sample.normal) > 0.0) sample.normal = -sample.normal;
                break;
            }
            tree.findNearest(ToRyGePoint3d(scan.points[point]), around, nearest);
            for (const Neighbour& neighbour : nearest) {
                // The label is checked first, so normalAt is never asked about a point in the air.
                // The sign is ignored, as neighbours are not turned to the scanner. 0.9 allows
                // about 26 degrees; labels may differ, so two surfaces in one plane count as
                // smooth.
                const bool isSame = scan.labels[neighbour.index] >= 0 &&
                                    std::abs(normalAt(neighbour.index).dotProduct(sample.normal)) > smooth;
                sample.isInside = sample.isInside && isSame;
            }
            samples.push_back(sample);
        }
    }

    // The true normal in the place, with the sign the place gives it. The point's label must not
    // be negative.
    RyGeVector3d normalAt(std::size_t point) const
    {
        return place.world.normalAt(scan.labels[point], scan.toPlace(scan.points[point]));
    }

    // Members are initialised in the order they are declared, and each step needs the one before:
    // the scan is taken of place, and the tree is built from scan.points. Keep this order.
    ScanPlace place;
    bool isOutdoors;
    Scan scan;
    PointTree tree;
    std::vector<Sample> samples;
};

// Rounds to whole percents for the text only; the verdicts use the exact share. So 0.948 reads "95
// %" and still misses a limit of 0.95.
std::string Percent(double share)
{
    return std::to_string(static_cast<int>(std::lround(100.0 * share))) + " %";
}

/// Whether noise is small beside the point spacing at a sample.
bool IsExact(const AnyScan& scene, const AnyScan::Sample& sample)
{
    constexpr double share = 0.2;
    constexpr std::size_t neighbours = 5;
    std::vector<Neighbour> nearest;
    scene.tree.findNearest(ToRyGePoint3d(scene.scan.points[sample.point]), neighbours, nearest);
    // The last neighbour is taken as the farthest. The tree measures in the scan's units and noise
    // is in the place's, hence the division. With a spacing of 0.01, noise up to 0.002 passes.
    const double spacing = std::sqrt(nearest.back().squaredDistance) / scene.scan.scale;
    return scene.scan.noise <= share * spacing;
}

/// Right: off by at most 10 degrees at nearly all points but those at edges. When only exact points
/// count, there is no answer for a scan of which most are noisy.
void JudgeNormals(const AnyScan& scene, const std::vector<Vector3d>& normals, bool onlyExact,
                  Judgement& judgement)
{
    constexpr double cosine = 0.985, nearlyAll = 0.95;
    double right = 0.0, count = 0.0, all = 0.0;
    for (const AnyScan::Sample& sample : scene.samples) {
        // A result of the wrong length skips every sample. Then right and count stay zero, and as
        // 0 > 0 is false, it is not judged right.
        if (!sample.isInside || normals.size() != scene.scan.points.size()) continue;
        ++all;
        if (onlyExact && !IsExact(scene, sample)) continue;
        ++count;
        // The sign is ignored, since only the direction of the line is judged here. The comparison
        // adds one or zero.
        right += std::abs(scene.scan.toPlace(normals[sample.point]).dotProduct(sample.normal)) > cosine;
    }
    // Leaves without any verdict, neither right nor wrong, so a noisy scan doesn't count against
    // the function.
    if (onlyExact && count < 0.5 * all) return;
    judgement.right(right > nearlyAll * count, Percent(right / count) + " right");
}

/// Right: towards the air outdoors and into the walls of rooms.
void JudgeOrientedNormals(AnyScan& scene, Judgement& judgement)
{
    constexpr double nearlyAll = 0.95;
    // As the header asks, without what lies in the air.
    std::vector<Point3d> points;
    // Maps an index in the scan to one among the points kept. With labels 3, -1, 5 it holds 0, 1,
    // 1: the entry of a dropped point is that of the next one kept, which does no harm as samples
    // never lie in the air.
    std::vector<std::size_t> places(scene.scan.points.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
        places[i] = points.size();
        if (scene.scan.labels[i] >= 0) points.push_back(scene.scan.points[i]);
    }
    TestData data(points);
    NormalEstimationOption option;
    option.orient = true;
    NormalEstimationResult result;
    if (CalcNormals(data.handle, option, result, nullptr) != ErrorCode::Success)
        return judgement.right(false, "failed");
    double towardsScanner = 0.0, count = 0.0;
    for (const AnyScan::Sample& sample : scene.samples) {
        if (!sample.isInside) continue;
        ++count;
        towardsScanner +=
            scene.scan.toPlace(result.normals[places[sample.point]]).dotProduct(sample.normal) > 0.0;
    }
    const double share = towardsScanner / count;
    // Indoors either side will do if it is the same nearly everywhere: a share of 0.03 passes as
    // 0.97 the other way. Outdoors 0.03 fails.
    judgement.right(scene.isOutdoors ? share > nearlyAll : std::max(share, 1.0 - share) > nearlyAll,
                    Percent(share) + " towards the scanner");
}

/// Right: the spacing where most points stand above each other, to half of it. Beside a tripod it grows as
/// fast as that from one part of the grid to the next.
void JudgeSpacing(AnyScan& scene, Judgement& judgement)
{
    constexpr double tolerance = 1.5, perCell = 1000.0;
    constexpr std::size_t neighbours = 10;
    const Scan& scan = scene.scan;
    std::vector<std::size_t> onSurfaces;
    RyGePoint2d low = {1e300, 1e300}, high = {-1e300, -1e300};
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        // Missed points would otherwise count in the extent and in the number of points, and so
        // change the size of the cells.
        if (scan.labels[i] == Scan::missed) continue;
        onSurfaces.push_back(i);
        low = {std::min(low.x, scan.points[i].x), std::min(low.y, scan.points[i].y)};
        high = {std::max(high.x, scan.points[i].x), std::max(high.y, scan.points[i].y)};
    }
    // Chosen so that a cell holds 1000 points on average over the whole extent. For 60 by 40 and
    // 240,000 points it is the root of 2400 * 1000 / 240,000 = 10, about 3.2.
    const double side =
        std::sqrt((high.x - low.x) * (high.y - low.y) * perCell / static_cast<double>(onSurfaces.size()));
    std::map<std::pair<int, int>, std::vector<std::size_t>> cells;
    for (const std::size_t i : onSurfaces) {
        // Subtracting low keeps the numbers from being negative, so the cast rounds down for all
        // and no cell is twice as wide as the others.
        cells[{static_cast<int>((scan.points[i].x - low.x) / side),
               static_cast<int>((scan.points[i].y - low.y) / side)}]
            .push_back(i);
    }
    const auto densest =
        std::ranges::max_element(cells, {}, [](const auto& cell) { return cell.second.size(); });
    double spacing = 0.0;
    std::vector<Neighbour> nearest;
    for (const std::size_t i : densest->second) {
        scene.tree.findNearest(ToRyGePoint3d(scan.points[i]), neighbours, nearest);
        for (const Neighbour& neighbour : nearest) {
            // Dividing each term by the number of all terms makes the sum a mean over the
            // neighbours of all points in the cell.
            spacing += std::sqrt(neighbour.squaredDistance) /
                       static_cast<double>(neighbours * densest->second.size());
        }
    }
    TestData data(scan.points);
    MeanDistanceResult result;
    FastEstimateMeanDistance(data.handle, result);
    // Both distances are in the scan's units, so no scale is needed. Ratios between 0.67 and 1.5
    // pass.
    const double ratio = result.meanDistance / spacing;
    judgement.right(ratio < tolerance && ratio > 1.0 / tolerance,
                    std::to_string(ratio) + " times the spacing");
}

/// Right: the same nearest point as from a search through all, in memory and on disk.
void JudgeIndex(AnyScan& scene, Judgement& judgement)
{
    constexpr std::size_t queryCount = 50;
    const std::vector<Point3d>& points = scene.scan.points;
    std::mt19937 random(1);
    // At most 0.1 of the place's units along each axis, so queries lie near the points but hardly
    // ever on one.
    std::uniform_real_distribution<double> off(-0.1 * scene.scan.scale, 0.1 * scene.scan.scale);
    std::vector<Point3d> queries;
    for (std::size_t i = 0; i < queryCount; ++i) {
        const Point3d& p = points[random() % points.size()];
        queries.push_back({p.x + off(random), p.y + off(random), p.z + off(random)});
    }
    TestData inMemory(points);
    TestDataOnDisk onDisk(points);
    bool isRight = true;
    for (PCDataHandle* handle : {&inMemory.handle, &onDisk.handle}) {
        std::vector<int> found;
        CheckPointIndex(*handle, queries, found);
        for (std::size_t i = 0; i < queries.size(); ++i) {
            const auto distance = [&](const Point3d& p) {
                return ToRyGePoint3d(p).distanceTo(ToRyGePoint3d(queries[i]));
            };
            const double nearest = distance(*std::ranges::min_element(points, {}, distance));
            // Compares distances, not indices, so either of two points equally near is right.
            // Equality is exact because the same lambda computes both sides from the same
            // coordinates. The checks on size and sign come first and keep a short or negative
            // answer from being used as an index.
            isRight = isRight && i < found.size() && found[i] >= 0 &&
                      distance(handle->pointAt(static_cast<std::size_t>(found[i]))) == nearest;
        }
    }
    judgement.right(isRight, "not the nearest point");
}

/// Right: nearly all points strewn through the air, one in 2000, and hardly any on a surface.
void JudgeOutliers(AnyScan& scene, Judgement& judgement)
{
    constexpr std::size_t neighbours = 20;
    constexpr double threshold = 2.0, mostFalse = 0.005, nearlyAll = 0.9, farOff = 3.0;
    std::vector<Point3d> points = scene.scan.points;
    const std::size_t scanned = points.size(), strayCount = 3 + scanned / 2000;
    const BBox box = scene.place.world.box();
    Draws draw(1);
    std::vector<Neighbour> nearest;
    // Draws until enough candidates lie far off, so the box must have free room or the loop would
    // not end. Strays are appended behind the scanned points, and an index from scanned on marks
    // one. For 60,000 points there are 3 + 30 = 33.
    while (points.size() < scanned + strayCount) {
        const RyGePoint3d p = scene.scan.toHost(RyGePoint3d{draw(box.minimum.x, box.maximum.x),
                                                            draw(box.minimum.y, box.maximum.y),
                                                            draw(box.minimum.z, box.maximum.z)});
        // Beside a surface it could be a point of it.
        scene.tree.findNearest(p, 1, nearest);
        // Kept before the next search overwrites nearest. That search gives the spacing around the
        // scanned point nearest to the candidate, so far off means three times the reach of its 20
        // neighbours, whether the scan is dense or sparse there.
        const double distance = std::sqrt(nearest[0].squaredDistance);
        scene.tree.findNearest(scene.tree.point(nearest[0].index), neighbours, nearest);
        if (distance > farOff * std::sqrt(nearest.back().squaredDistance)) points.push_back(ToPoint3d(p));
    }
    TestData data(points);
    OutlierRemovalResult result;
    RemovePCSparseOutliers(data.handle, {neighbours, threshold}, result, nullptr);
    double found = 0.0, wrong = 0.0;
    for (const int i : result.outlierIndices) {
        const auto point = static_cast<std::size_t>(i);
        found += point >= scanned;
        // Scanned points in the air may be removed without counting as wrong. Of 60,000 points,
        // fewer than 300 on surfaces may go.
        wrong += point < scanned && scene.scan.labels[point] >= 0;
    }
    judgement.right(found >= nearlyAll * static_cast<double>(strayCount) &&
                        wrong < mostFalse * static_cast<double>(scanned),
                    std::to_string(static_cast<int>(found)) + " of " + std::to_string(strayCount) +
                        " strays and " + std::to_string(static_cast<int>(wrong)) + " others");
}

/// Right: less noise than before, and edges not rounded by more than it.
void JudgeSmoothing(AnyScan& scene, Judgement& judgement)
{
    constexpr double lessNoise = 0.95;
    TestData data(scene.scan.points);
    SmoothOption option;
    SmoothedResult result;
    if (SmoothPointCloud(data.handle, option, result, nullptr) != ErrorCode::Success)
        return judgement.right(false, "failed");
    double before = 0.0, after = 0.0, edgesBefore = 0.0, edgesAfter = 0.0;
    for (const AnyScan::Sample& sample : scene.samples) {
        const auto squaredNoise = [&](const std::vector<Point3d>& points) {
            // Measured to the surface the point was scanned from, not to the nearest one, so a
            // point drawn over an edge counts as off. This relies on the smoothed points keeping
            // their order.
            const double distance = scene.place.world.distanceFrom(scene.scan.labels[sample.point],
                                                                   scene.scan.toPlace(points[sample.point]));
            return distance * distance;
        };
        (sample.isInside ? before : edgesBefore) += squaredNoise(scene.scan.points);
        (sample.isInside ? after : edgesAfter) += squaredNoise(result.points);
    }
    // The sums are of squares: the factor 2 at edges lets the typical distance grow by its root,
    // to about 141 %, while inside it must fall below 95 %.
    judgement.right(std::sqrt(after) < lessNoise * std::sqrt(before) && edgesAfter < 2.0 * edgesBefore,
                    "noise " + Percent(std::sqrt(after / before)) + ", at edges " +
                        Percent(std::sqrt(edgesAfter / edgesBefore)));
}

/// The bodies of a plant.
struct PlantScan {
    PlantScan(ScanKind kind, unsigned seed)
        : plant(seed), scan(TakeScan(plant.place, kind, seed, {40'000, 100'000}))
    {
    }

    // Must stay before scan, which is taken of plant.place during initialisation.
    Plant plant;
    Scan scan;
};

/// Right, body by body: its curvature to 30 %, where its radius is as large as the header asks.
void JudgeCurvatures(const PlantScan& scene, Judgement& judgement)
{
    constexpr std::size_t fewest = 300;
    constexpr double widest = 1.3, leastSpacings = 20.0;
    TestData data(scene.scan.points);
    InitializePointIndex(data.handle, nullptr);
    CurvatureCalcOptions option;
    if (CalcCurvatures(data.handle, option) != ErrorCode::Success) return judgement.right(false, "failed");
    std::map<int, std::vector<double>> curvatures;
    for (std::size_t i = 0; i < data.handle.size(); ++i) {
        const PCDataBase& found = *data.handle.getImp();
        // Curvature is one over a length, so it is multiplied by the scale where lengths are
        // divided by it. The larger of the two by size is 1 / radius on a cylinder, whose other
        // one is zero, and on a sphere alike.
        curvatures[scene.scan.labels[i]].push_back(
            scene.scan.scale *
            std::max(std::abs(found.maxCurvatureAt(i)), std::abs(found.minCurvatureAt(i))));
    }
    const double spacing = data.handle.getDensity(1000, 6) / scene.scan.scale;
    for (auto& [label, values] : curvatures) {
        const auto radius = scene.plant.radii.find(label);
        // Passes over bodies without a known radius, such as walls and elbows, and those with too
        // few points for a steady median.
        if (radius == scene.plant.radii.end() || values.size() < fewest) continue;
        // With a spacing of 0.01, bodies from a radius of 0.2 on are judged.
        if (radius->second < leastSpacings * spacing) continue;
        // Puts the median in its place without a full sort, and so reorders values. The median
        // keeps points near seams from deciding the result.
        std::ranges::nth_element(values, values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2));
        // One for a perfect result: a median of 5.5 at radius 0.2 gives 1.1. Ratios between 0.77
        // and 1.3 pass, with a verdict for each body.
        const double ratio = values[values.size() / 2] * radius->second;
        judgement.right(ratio < widest && ratio > 1.0 / widest,
                        std::to_string(ratio) + " times the curvature of radius " +
                            std::to_string(radius->second / spacing) + " spacings");
    }
}

/// How many points of each surface the segments hold.
template <class Segment>
std::vector<std::map<int, std::size_t>> CountSurfaces(const Scan& scan, const Segment& segment)
{
    TestData data(scan.points);
    NewData segments;
    segment(data.handle, defaultSegmentOption(), segments.handles, nullptr);
    // Segments are read as points without their index in the scan, so the label is found again by
    // exact coordinates. Points at the same place share the label of the last one.
    std::map<std::tuple<double, double, double>, int> labels;
    for (std::size_t i = 0; i < scan.points.size(); ++i)
        labels[{scan.points[i].x, scan.points[i].y, scan.points[i].z}] = scan.labels[i];
    std::vector<std::map<int, std::size_t>> counts;
    for (const PCDataHandle& found : segments.handles) {
        counts.emplace_back();
        for (std::size_t i = 0; i < found.size(); ++i) {
            const Point3d p = found.pointAt(i);
            // Throws if a segment holds a point whose coordinates are not exactly those of a
            // scanned one.
            ++counts.back()[labels.at({p.x, p.y, p.z})];
        }
    }
    return counts;
}

// Rooms in three layouts by seed: 0, 3, 6 take the defaults, 1, 4, 7 two columns and two rows, 2,
// 5, 8 lengths from 6 to 14. The scan is taken of rooms, so rooms must be declared first.
struct FurnishedScan {
    FurnishedScan(ScanKind kind, unsigned seed)
        : rooms(std::array{RoomsLike{}, RoomsLike{.columns = 2, .rows = 2},
                           RoomsLike{.shortest = 6, .longest = 14}}[seed % 3],
                seed),
          scan(TakeScan(rooms.place, kind, seed))
    {
    }

    Rooms rooms;
    Scan scan;
};

/// Right: most of each floor, ceiling and wall in a segment, and none with another.
void JudgeSegments(const FurnishedScan& scene, Judgement& judgement)
{
    constexpr double smallest = 0.01, most = 0.6, part = 0.02;
    const auto segments = CountSurfaces(scene.scan, SegmentPoints);
    // From the label of a face to its plane. Faces of one plane are counted as one, so a segment
    // that holds several of them joins nothing. Labels not listed here are left out of the
    // verdict.
    std::map<int, std::size_t> planes;
    for (const Rooms::Face& face : scene.rooms.faces)
        planes[face.label] = face.plane;
    std::map<std::size_t, double> sizes, found;
    double scanned = 0.0;
    for (const int label : scene.scan.labels) {
        scanned += label >= 0;
        if (planes.contains(label)) ++sizes[planes[label]];
    }
    std::string joined;
    for (const auto& counts : segments) {
        std::map<std::size_t, double> inSegment;
        for (const auto& [label, count] : counts) {
            if (planes.contains(label)) inSegment[planes[label]] += static_cast<double>(count);
        }
        int held = 0;
        for (const auto& [plane, count] : inSegment) {
            // Adds up over all segments, so a plane split into several still counts in full.
            found[plane] += count;
            // A plane counts as held only above 2 % of its own points and 0.1 % of all on
            // surfaces, so stray points at a corner join nothing. With 200,000 points and a plane
            // of 5000, the limits are 100 and 200, and more than 200 are needed.
            held += count > std::max(part * sizes[plane], 0.1 * smallest * scanned);
        }
        if (held > 1) joined += std::to_string(held) + " joined ";
    }
    std::string missing;
    for (const auto& [plane, size] : sizes) {
        // Planes with at most 1 % of the points are not asked for. Of a plane with 10,000 points,
        // at least 6000 must be in segments.
        if (size > smallest * scanned && found[plane] < most * size)
            missing += Percent(found[plane] / size) + " of one ";
    }
    judgement.right(joined.empty() && missing.empty(), joined + missing);
}

/// A tank with a dome, seen from platforms around it.
struct TankScan {
    // Builds the whole place before the scan is taken in the last step, so scan is assigned here
    // rather than initialised.
    TankScan(ScanKind kind, unsigned seed)
    {
        Draws draw(seed);
        const double radius = draw(1.5, 3.0), height = draw(2.0, 4.0) * radius, around = draw(0.0, 2.0);
        wall = place.world.addCylinder({0, 0, 0}, {0, 0, height}, radius);
        // Centred on the upper end of the wall with the same radius, so the wall runs into the
        // dome without an edge. Only the kind of surface tells them apart, which is what the judge
        // looks at.
        dome = place.world.addSphere({0, 0, height}, radius);
        // About a quarter turn apart, so the stations surround the tank, three radii from its axis
        // and level with the top of the dome.
        for (const double turn : {0.0, 1.6, 3.2, 4.8}) {
            place.stations.push_back({3.0 * radius * std::cos(turn + around),
                                      3.0 * radius * std::sin(turn + around), height + radius});
        }
        place.way = {RyGePoint3d{-6.0 * radius, -3.0 * radius, height + radius},
                     RyGePoint3d{2.0 * radius, -3.0 * radius, height + radius}};
        const RyGePoint3d centre = {0, 0, height};
        // The point of the dome that faces the first station.
        place.target = centre + radius * (place.stations[0] - centre).normalized();
        // Most rays of a hand-held scanner miss the tank.
        const double rays = kind == ScanKind::handHeld ? 15.0 : 1.0;
        scan = TakeScan(place, kind, seed, {20'000 * rays, 60'000 * rays});
    }

    ScanPlace place;
    int wall, dome;
    Scan scan;
};

/// Right: the dome in a segment apart from the wall.
void JudgeSegmentsByType(const TankScan& scene, Judgement& judgement)
{
    constexpr double most = 0.6;
    const auto segments = CountSurfaces(scene.scan, SegmentPoints_Diff);
    const double size = static_cast<double>(std::ranges::count(scene.scan.labels, scene.dome));
    double found = 0.0;
    std::string sizes;
    for (const auto& counts : segments) {
        const auto countOf = [&](int label) {
            return counts.contains(label) ? static_cast<double>(counts.at(label)) : 0.0;
        };
        // A segment belongs to the dome if it has more than twice as many points there as on the
        // wall. One with 900 and 300 adds 900; one with 900 and 500 adds nothing. The dome may be
        // spread over several such segments.
        if (countOf(scene.dome) > 2.0 * countOf(scene.wall)) found += countOf(scene.dome);
        sizes += std::to_string(static_cast<int>(countOf(scene.dome))) + " of the dome and " +
                 std::to_string(static_cast<int>(countOf(scene.wall))) + " of the wall, ";
    }
    judgement.right(found > most * size, sizes + "dome " + std::to_string(static_cast<int>(size)));
}

}  // namespace

// Adds the rows for point functions, each with the scene type it needs, the kinds of scan to try
// and the judge that gives the verdict.
void AddPointRows(AccuracyTable& table)
{
    const std::vector fromGround = {ScanKind::oneTripod,     ScanKind::severalTripods, ScanKind::thinnedTo1,
                                    ScanKind::thinnedTo2,    ScanKind::thinnedTo5,     ScanKind::inLines,
                                    ScanKind::handHeld,      ScanKind::depthCamera,    ScanKind::mixedPixels,
                                    ScanKind::mapWithMisses, ScanKind::millimetres};
    std::vector all = fromGround;
    // Puts the two kinds from above after depthCamera, the eighth entry. The 8 must follow when
    // kinds are added or removed before that place.
    all.insert(all.begin() + 8, {ScanKind::airborne, ScanKind::dronePhotos});
    // Only AnyScan takes the kinds from above, as it changes to a street for them; the scenes
    // further down have no such case.
    table.add<AnyScan>(all, {{"CalcNormals",
                              [](AnyScan& scene, Judgement& judgement) {
                                  TestData data(scene.scan.points);
                                  NormalEstimationResult result;
                                  CalcNormals(data.handle, defaultNormalEstimationOption(), result, nullptr);
                                  JudgeNormals(scene, result.normals, false, judgement);
                              }},
                             {"CalcNormals, orient", JudgeOrientedNormals},
                             {"GetNormals",
                              [](AnyScan& scene, Judgement& judgement) {
                                  TestData data(scene.scan.points);
                                  NormalEstimationResult result;
                                  GetNormals(data.handle, result);
                                  // The others need more neighbours, as the header says.
                                  JudgeNormals(scene, result.normals, true, judgement);
                              }},
                             {"normals of prepared data",
                              [](AnyScan& scene, Judgement& judgement) {
                                  TestData data(scene.scan.points);
                                  InitializePointIndex(data.handle, nullptr);
                                  std::vector<Vector3d> normals;
                                  // Reads the normals held with the data after the index is made,
                                  // one per point in the order of the scan, as JudgeNormals
                                  // expects.
                                  for (std::size_t i = 0; i < data.handle.size(); ++i)
                                      normals.push_back(data.handle.getImp()->normalAt(i));
                                  JudgeNormals(scene, normals, false, judgement);
                              }},
                             {"FastEstimateMeanDistance", JudgeSpacing},
                             {"CheckPointIndex", JudgeIndex},
                             {"RemovePCSparseOutliers", JudgeOutliers},
                             {"SmoothPointCloud", JudgeSmoothing}});
    table.add<PlantScan>(fromGround, {{"CalcCurvatures", JudgeCurvatures}});
    table.add<TankScan>(fromGround, {{"SegmentPoints_Diff", JudgeSegmentsByType}});
    table.add<FurnishedScan>(fromGround, {{"SegmentPoints", JudgeSegments}});
}
