/*
 * Measures how well the ground filtering, segmentation, clustering and road finding operations do
 * on landscapes built from a seed, where it is known what each point lies on. A scene's
 * constructor makes the land, takes a scan of it and works out every point's place and height; a
 * function then runs one operation on the scene's handle and compares the result with the labels,
 * often through a shared judging function. Verdict, explanation and, for some, a sketch go to the
 * Judgement. Points are known by their index in the scan throughout, save in clusters, which hold
 * positions in the list that was clustered. AddLandscapeRows at the end pairs scenes, scan kinds
 * and operations.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <map>
#include <random>
#include <set>
#include <string>
#include <utility>

#include "benchmarks/accuracy/Accuracy.h"
#include "norvane/api/Lidar.h"
#include "norvane/api/PointDataOperations.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Landscape.h"
#include "tests/support/Outdoors.h"
#include "tests/support/TestData.h"

namespace {

using namespace Norvane::Ko;
using Kind = Outdoors::Kind;

// The seed picks the land by its remainder, so a row of seeds runs through all lands in turn. Seed
// 9 gives a town for a scan in lines (9 % 4 = 1) and a wood for any other (9 % 7 = 2). Lanes are
// in neither list; they have to be asked for by name.
Land LandFor(ScanKind kind, unsigned seed)
{
    constexpr std::array streets = {Land::village, Land::town, Land::motorway, Land::city};
    constexpr std::array all = {Land::village,  Land::town, Land::wood,  Land::fields,
                                Land::motorway, Land::city, Land::quarry};
    return kind == ScanKind::inLines ? streets[seed % streets.size()] : all[seed % all.size()];
}

bool IsFromAbove(ScanKind kind)
{
    return kind == ScanKind::airborne || kind == ScanKind::dronePhotos;
}

constexpr ScanSize usualSize = {50'000, 200'000};

// In metres. Lanes keep the shorter side even from the air, which makes their points denser for
// the same number of them.
double UsualSide(ScanKind kind, Land land)
{
    return kind == ScanKind::airborne && land != Land::lane ? 250.0 : 150.0;
}

struct Landscape {
    Landscape(ScanKind kind, unsigned seed) : Landscape(kind, seed, LandFor(kind, seed)) {}
    Landscape(ScanKind kind, unsigned seed, Land which, bool isLevel = false,
              const ScanSize& size = usualSize)
        : Landscape(kind, seed, which, isLevel, size, UsualSide(kind, which))
    {
    }
    Landscape(ScanKind kind, unsigned seed, Land which, bool isLevel, const ScanSize& size, double side)
        : kind(kind),
          land(which, side, seed, isLevel),
          scan(TakeScan(land.place, kind, seed, size)),
          data(scan.points)
    {
        // Places and heights are filled in step with scan.points and scan.labels, so one index
        // serves all four. The scan has its own coordinates; toPlace has to come first, since the
        // land's heights are asked for by place.
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            const RyGePoint3d p = scan.toPlace(scan.points[i]);
            places.push_back({p.x, p.y});
            heights.push_back(p.z - land.heightAt(p.x, p.y));
        }
        // Has to come last, as it reads the places filled in above. Before it has run, isObject is
        // false for every point.
        findFeet();
    }

    /// On one seen from the air, about how far points are apart.
    double spacing() const { return land.side() / std::sqrt(static_cast<double>(places.size())); }

    // A negative label belongs to no thing. The callers of thingAt ask this first, so that thingOf
    // is not given such a label.
    bool isOnSurface(std::size_t i) const { return scan.labels[i] >= 0; }
    const Outdoors::Thing& thingAt(std::size_t i) const { return land.thingOf(scan.labels[i]); }
    bool isGround(std::size_t i) const { return isOnSurface(i) && thingAt(i).kind == Kind::ground; }
    /// What hardly rises above the ground may count as either, and so may the top of something that stands
    /// where no ground was seen.
    bool isObject(std::size_t i) const
    {
        return isOnSurface(i) && thingAt(i).kind != Kind::ground && heights[i] > 0.5 &&
               standing_.contains(thingAt(i).number);
    }

    ScanKind kind;
    // The order of land, scan and data matters: members are initialised as declared, and each of
    // these is made from the one before.
    Outdoors land;
    Scan scan;
    TestData data;
    /// Of each point: where it lies on the land, and how high above the ground.
    std::vector<RyGePoint2d> places;
    std::vector<double> heights;

private:
    void findFeet()
    {
        // Squares of 5 m, counted with floor so that those on both sides of zero stay apart: -0.5
        // falls into square -1, not 0. The place (12.3, 4.9) falls into (2, 0).
        constexpr double side = 5.0;
        const auto squareOf = [&](std::size_t i) {
            return std::pair(std::floor(places[i].x / side), std::floor(places[i].y / side));
        };
        // All squares with ground are gathered before any thing is looked up, since a thing's
        // points may come before the ground beside it. One point in such a square is enough for
        // the whole thing to count as standing. Ground gets its numbers in as well, but isObject
        // rules it out by kind.
        std::set<std::pair<double, double>> ground;
        for (std::size_t i = 0; i < places.size(); ++i) {
            if (isGround(i)) ground.insert(squareOf(i));
        }
        for (std::size_t i = 0; i < places.size(); ++i) {
            if (isOnSurface(i) && ground.contains(squareOf(i))) standing_.insert(thingAt(i).number);
        }
    }

    /// The numbers of things with ground beside them.
    std::set<int> standing_;
};

/// Every other field from the air is only a small plot, with few points.
struct LandscapeOrPlot : Landscape {
    // Plots are 8 to 27 m wide. Seed 10 from the air gives fields (10 % 7 = 3) and is even, so its
    // plot is 18 m wide and both numbers of its size are 0.6 * 18 * 18 = 194.4. Seed 3 gives
    // fields too, but is odd and keeps the usual size and side.
    LandscapeOrPlot(ScanKind kind, unsigned seed)
        : LandscapeOrPlot(kind, seed, LandFor(kind, seed), 8.0 + seed % 20)
    {
    }

private:
    // Static because it is asked while the arguments for the base are worked out, when there is no
    // object yet.
    static bool isPlot(ScanKind kind, unsigned seed, Land which)
    {
        return kind == ScanKind::airborne && which == Land::fields && seed % 2 == 0;
    }
    LandscapeOrPlot(ScanKind kind, unsigned seed, Land which, double plot)
        : Landscape(kind, seed, which, false,
                    isPlot(kind, seed, which) ? ScanSize{0.6 * plot * plot, 0.6 * plot * plot} : usualSize,
                    isPlot(kind, seed, which) ? plot : UsualSide(kind, which))
    {
    }
};

/// Which share of an area is taken for something else, however dense its points are.
class ShareByArea {
public:
    // Each point goes into its square of 1 m; a square seen for the first time starts from zero.
    // The flag adds 1 or 0, so counting never exceeds all.
    void add(const RyGePoint2d& place, bool counts)
    {
        constexpr double side = 1.0;
        Square& square = squares_[{std::floor(place.x / side), std::floor(place.y / side)}];
        square.all += 1.0;
        square.counting += counts;
    }
    // The mean of the squares' own shares, so that a dense square weighs no more than a thin one.
    // With 50 of 100 points counting in one square and 0 of 1 in another, this gives (0.5 + 0) / 2
    // = 0.25, not 50 / 101. Without any points the share is 0, which passes every upper limit.
    double value() const
    {
        double sum = 0.0;
        for (const auto& [place, square] : squares_)
            sum += square.counting / square.all;
        return squares_.empty() ? 0.0 : sum / static_cast<double>(squares_.size());
    }

private:
    struct Square {
        double all = 0.0, counting = 0.0;
    };
    std::map<std::pair<double, double>, Square> squares_;
};

// Rounds to whole per cents for reading only; the limits are checked on the exact share. A loss of
// 0.104 reads as 10 % and still misses a limit of 0.1.
std::string InPerCent(const char* what, double share)
{
    return std::to_string(static_cast<int>(std::round(100.0 * share))) + " % " + what;
}

/// Right: nine tenths of the ground, and hardly anything that rises over a metre: the feet of bushes and the
/// rails of motorways spoil no terrain model.
template <class IsFoundAsGround>
void JudgeGround(const Landscape& scene, Judgement& judgement, const IsFoundAsGround& isFound,
                 double leastHeight = 1.0, double mostTaken = 0.03)
{
    constexpr double mostLost = 0.1;
    ShareByArea lost, taken;
    std::vector<RyGePoint2d> lostPlaces, takenPlaces, groundPlaces, objectPlaces;
    // Points that are neither ground nor an object above leastHeight are left out of both shares,
    // whichever way the operation decides. With the default of 1 m, a point 0.8 m up on a bush
    // counts neither for nor against it.
    for (std::size_t i = 0; i < scene.places.size(); ++i) {
        const RyGePoint2d& place = scene.places[i];
        if (scene.isGround(i)) {
            lost.add(place, !isFound(i));
            (isFound(i) ? groundPlaces : lostPlaces).push_back(place);
        } else if (scene.isObject(i) && scene.heights[i] > leastHeight) {
            taken.add(place, isFound(i));
            (isFound(i) ? takenPlaces : objectPlaces).push_back(place);
        }
    }
    judgement.right(lost.value() <= mostLost && taken.value() <= mostTaken,
                    InPerCent("of the ground lost, ", lost.value()) +
                        InPerCent("of the objects taken for ground", taken.value()));
    // Tan and light green are what was judged rightly, red is ground that was lost, and blue is
    // objects taken for ground.
    judgement.draw([&](Sketch& sketch) {
        sketch.points(groundPlaces, "tan");
        sketch.points(objectPlaces, "lightgreen");
        sketch.points(lostPlaces, "red");
        sketch.points(takenPlaces, "blue");
    });
}

void FilterGround(Landscape& scene, Judgement& judgement)
{
    GroundFilteringResult result;
    GroundFilteringEx(scene.data.handle, result, defaultGroundFilterOption(), nullptr);
    // Judging asks for the class of every point in the scene, so a result that came back shorter
    // or empty is filled up to keep the index in range.
    result.pointClasses.resize(scene.places.size());
    JudgeGround(scene, judgement, [&](std::size_t i) { return result.pointClasses[i] == groundClass; });
}

// The land comes from the seed alone, whatever the kind of scan: seed 6 gives fields (6 % 4 = 2)
// even to a scan in lines.
struct LevelLandscape : Landscape {
    LevelLandscape(ScanKind kind, unsigned seed)
        : Landscape(kind, seed, std::array{Land::village, Land::city, Land::fields, Land::motorway}[seed % 4],
                    true)
    {
    }
};

/// Right: the ground, and as objects what surely stands 5 m above the mean height of all that counts as
/// ground.
void FilterLevelGround(LevelLandscape& scene, Judgement& judgement)
{
    // Heights here are above the ground right below, but the 5 m count from the mean height. The
    // 1.5 m on top leave room for places where the ground lies lower than the mean. Objects up to
    // 6.5 m are therefore not judged at all.
    constexpr double high = 6.5, mostTaken = 0.05;
    GroundFilterOption option;
    option.method = GroundFilterMethod::Morphological;
    GroundFilteringResult result;
    GroundFilteringEx(scene.data.handle, result, option, nullptr);
    result.pointClasses.resize(scene.places.size());
    const auto isFound = [&](std::size_t i) { return result.pointClasses[i] == groundClass; };
    JudgeGround(scene, judgement, isFound, high, mostTaken);
}

using Lists = std::vector<std::vector<int>>;

void ExtractTerrain(Landscape& scene, Judgement& judgement)
{
    TerrainExtractResult result;
    ExtractTerrainPoints(scene.data.handle, {}, result, nullptr);
    // Turns the list of indices into one flag for each point, so that judging need not search the
    // list. Points not listed count as not found.
    std::vector<bool> isTerrain(scene.places.size());
    for (const int i : result.terrainIndices)
        isTerrain[static_cast<std::size_t>(i)] = true;
    JudgeGround(scene, judgement, [&](std::size_t i) { return isTerrain[i]; });
}

/// Right: nearly all that rises over a metre and was seen well is in objects, and hardly any ground; and more
/// than half of the houses are told from everything else.
void JudgeObjects(const Landscape& scene, const Lists& objects, Judgement& judgement)
{
    constexpr double mostMissed = 0.15, mostGround = 0.05, high = 1.0;
    constexpr int fewestPoints = 40;
    // Turns the lists round: the object of each point, or -1 for none. If a point is in several
    // objects, the last one keeps it.
    std::vector<int> objectOf(scene.places.size(), -1);
    for (std::size_t k = 0; k < objects.size(); ++k) {
        for (const int i : objects[k])
            objectOf[static_cast<std::size_t>(i)] = static_cast<int>(k);
    }
    // Counted in a pass of its own, because the next loop needs the full count of a thing at its
    // first point. Things with fewer than 40 points above half a metre were not seen well enough
    // to be held against the operation.
    std::map<int, int> pointCounts;
    for (std::size_t i = 0; i < objectOf.size(); ++i) {
        if (scene.isObject(i)) ++pointCounts[scene.thingAt(i).number];
    }
    ShareByArea missed, ground;
    std::vector<RyGePoint2d> missedPlaces, foundPlaces, groundPlaces;
    // For each house, how many of its points went to which object. The key -1 gathers those in no
    // object; they still count towards the size of the house.
    std::map<int, std::map<int, double>> parts;
    std::vector<double> sizes(objects.size());
    for (std::size_t i = 0; i < objectOf.size(); ++i) {
        const bool isFound = objectOf[i] >= 0;
        if (scene.isGround(i)) {
            ground.add(scene.places[i], isFound);
            if (isFound) groundPlaces.push_back(scene.places[i]);
        } else if (scene.isObject(i) && scene.heights[i] > high &&
                   pointCounts[scene.thingAt(i).number] >= fewestPoints)
        {
            missed.add(scene.places[i], !isFound);
            (isFound ? foundPlaces : missedPlaces).push_back(scene.places[i]);
            if (scene.thingAt(i).kind == Kind::house) ++parts[scene.thingAt(i).number][objectOf[i]];
        }
        // Counts every point of an object, including ground, low things and what belongs to other
        // houses, so that an object that swallowed its surroundings fits no house well.
        if (isFound) ++sizes[static_cast<std::size_t>(objectOf[i])];
    }
    int apart = 0;
    // A house is apart if one object shares more than half of all points that either of them has.
    // With 100 points in the house and 80 of them in an object of 100, that is 80 / (100 + 100 -
    // 80) = 0.67; were the object 180 points large, it would be 80 / 200 = 0.4. Above one half, no
    // object can pass for two houses.
    for (const auto& [house, pieces] : parts) {
        double all = 0.0, best = 0.0;
        for (const auto& [object, count] : pieces)
            all += count;
        for (const auto& [object, count] : pieces) {
            if (object >= 0)
                best = std::max(best, count / (all + sizes[static_cast<std::size_t>(object)] - count));
        }
        apart += best > 0.5;
    }
    judgement.right(missed.value() <= mostMissed && ground.value() <= mostGround,
                    InPerCent("missed, ", missed.value()) + InPerCent("of the ground; ", ground.value()) +
                        std::to_string(apart) + " of " + std::to_string(parts.size()) + " houses apart");
    judgement.draw([&](Sketch& sketch) {
        sketch.points(foundPlaces, "lightgreen");
        sketch.points(missedPlaces, "red");
        sketch.points(groundPlaces, "blue");
    });
}

/// As the header advises after ground filtering.
LiDARObjectSegmentOption ObjectOptionFor(const Landscape& scene)
{
    // The voxels only ever grow from the default: points 1 m apart ask for at least 1.5 m, so that
    // neighbours on a surface do not fall into voxels with gaps between them. Other scans keep the
    // default, since spacing() means little for them.
    LiDARObjectSegmentOption option;
    if (IsFromAbove(scene.kind)) option.voxelSize = std::max(option.voxelSize, 1.5 * scene.spacing());
    return option;
}

void SegmentData(Landscape& scene, Judgement& judgement)
{
    LiDARDataSegmentResult result;
    LiDARDataSegmentEx(scene.data.handle, {}, ObjectOptionFor(scene), result, nullptr);
    JudgeObjects(scene, result.objects, judgement);
}

// Runs the default ground filter and returns the indices of all other points, in rising order.
// They are indices into the whole scan, so sortOf and isObject can be asked about them directly.
std::vector<int> NonGroundOf(Landscape& scene)
{
    GroundFilteringResult ground;
    GroundFilteringEx(scene.data.handle, ground, {}, nullptr);
    std::vector<int> others;
    for (std::size_t i = 0; i < ground.pointClasses.size(); ++i) {
        if (ground.pointClasses[i] != groundClass) others.push_back(static_cast<int>(i));
    }
    return others;
}

void SegmentObjects(Landscape& scene, Judgement& judgement)
{
    LiDARDataSegmentResult result;
    LiDARObjectSegmentEx(scene.data.handle, NonGroundOf(scene), ObjectOptionFor(scene), result, nullptr);
    JudgeObjects(scene, result.objects, judgement);
}

void SegmentScene(Landscape& scene, Judgement& judgement)
{
    ObjectSegmentResult result;
    SceneSegment(scene.data.handle, {}, result, nullptr);
    // JudgeObjects takes every list it is given for an object, so the first segment is taken out
    // beforehand. Erasing from an empty list would be undefined, hence the check.
    if (!result.segments.empty()) result.segments.erase(result.segments.begin());
    JudgeObjects(scene, result.segments, judgement);
}

/// Scans of 12 points a square metre and more are dense.
void EstimateType(Landscape& scene, Judgement& judgement)
{
    LiDARTypeResult result;
    EstimateLiDARType(scene.data.handle, result);
    // To the ten nearest points, from above.
    const double spacing = IsFromAbove(scene.kind) ? 1.25 * scene.spacing() : 0.0;
    // Tripods may leave a large wood hardly denser than that.
    const bool isEither = std::abs((IsFromAbove(scene.kind) ? spacing : result.meanDistance) - 0.5) < 0.15;
    // From above, type 1 is expected beyond 0.5 m and type 0 below; for the other scans the
    // spacing is 0, so type 0 is. Between 0.35 and 0.65 m either will do. The lower end means
    // points 0.35 / 1.25 = 0.28 m apart, or nearly 13 a square metre.
    judgement.right(isEither || result.type == (spacing > 0.5),
                    std::to_string(result.meanDistance) + " instead of " + std::to_string(spacing));
}

/// A place with houses, trees and low things.
struct Settlement : Landscape {
    Settlement(ScanKind kind, unsigned seed)
        : Landscape(kind, seed, std::array{Land::village, Land::town, Land::city}[seed % 3])
    {
    }

    /// 0 for houses, 1 for trees, 2 for low things, -1 for anything else.
    int sortOf(std::size_t i) const
    {
        // Covers ground, points on no surface, whatever is no higher than half a metre, and things
        // without ground beside them. None of these count in the clusters' shares.
        if (!isObject(i)) return -1;
        const Kind thing = thingAt(i).kind;
        return thing == Kind::house ? 0 : thing == Kind::tree ? 1 : 2;
    }
};

// Has to agree with the numbers sortOf returns and with the names in JudgeClusters.
constexpr std::size_t sorts = 3;

/// Right: four fifths of each kind of thing, in the mean, are in clusters that hold mostly that kind, or in
/// its own one when they come in the order of the kinds.
void JudgeClusters(const Settlement& scene, const std::vector<int>& indices, const Lists& clusters,
                   Judgement& judgement, bool isInOrder)
{
    constexpr double leastRight = 0.8;
    std::array<double, sorts> all = {}, right = {};
    std::vector<std::array<double, sorts>> counts(clusters.size());
    for (std::size_t k = 0; k < clusters.size(); ++k) {
        for (const int i : clusters[k]) {
            // Clusters hold positions in indices, not indices of points, so two steps lead to the
            // point: position 3 stands for point indices[3].
            const int sort = scene.sortOf(static_cast<std::size_t>(indices[static_cast<std::size_t>(i)]));
            if (sort >= 0) ++counts[k][static_cast<std::size_t>(sort)];
        }
    }
    for (const int i : indices) {
        const int sort = scene.sortOf(static_cast<std::size_t>(i));
        if (sort >= 0) ++all[static_cast<std::size_t>(sort)];
    }
    for (std::size_t k = 0; k < clusters.size(); ++k) {
        // In order, cluster k stands for sort k, so there may be no more clusters than sorts.
        // Otherwise a cluster goes to the sort of which it holds the largest share, compared
        // crosswise instead of dividing. With 60 of 1000 houses' points and 30 of 100 trees'
        // points it goes to the trees, as 30 * 1000 > 60 * 100.
        std::size_t best = isInOrder ? k : 0;
        for (std::size_t sort = 1; sort < sorts && !isInOrder; ++sort) {
            if (counts[k][sort] * all[best] > counts[k][best] * all[sort]) best = sort;
        }
        // Only points of the chosen sort count as right; the others in the cluster are lost to
        // their sorts. Out of order, several clusters may add to the same sort.
        right[best] += counts[k][best];
    }
    double sum = 0.0, present = 0.0;
    std::string why;
    // Sorts that do not occur among the indices are left out, and the limit shrinks with them.
    // Shares of 0.9, 0.85 and 0.7 add up to 2.45 and pass 0.8 * 3 = 2.4, though the last alone
    // would not.
    for (std::size_t sort = 0; sort < sorts; ++sort) {
        if (all[sort] == 0.0) continue;
        present += 1.0;
        sum += right[sort] / all[sort];
        why +=
            InPerCent(std::array{"of houses ", "of trees ", "of low things"}[sort], right[sort] / all[sort]);
    }
    judgement.right(sum >= leastRight * present, why);
}

void ClusterWithoutExamples(Settlement& scene, Judgement& judgement)
{
    CategoryClusteringOption option;
    // More clusters than sorts, so that one sort may be spread over several, such as high and low
    // houses. JudgeClusters therefore has to find out what each one holds.
    option.clusterCount = 7;
    const std::vector<int> indices = NonGroundOf(scene);
    ClusterResult result;
    UnSupervisedClusteringEx(scene.data.handle, indices, option, result, nullptr);
    JudgeClusters(scene, indices, result.clusters, judgement, false);
}

void ClusterWithExamples(Settlement& scene, Judgement& judgement)
{
    constexpr std::size_t examples = 50;
    const std::vector<int> indices = NonGroundOf(scene);
    Lists groups(sorts);
    // Only a copy is shuffled: the clusters refer to positions in indices, which has to stay as it
    // was passed. Shuffling spreads the examples over the scene, and the fixed seed gives the same
    // ones in every run.
    std::vector<int> order = indices;
    std::ranges::shuffle(order, std::mt19937(1));
    // Takes the first 50 points of each sort, or fewer if there are no more. The groups are in the
    // order of sortOf, which is what lets the judging expect cluster k to hold sort k.
    for (const int i : order) {
        const int sort = scene.sortOf(static_cast<std::size_t>(i));
        if (sort >= 0 && groups[static_cast<std::size_t>(sort)].size() < examples)
            groups[static_cast<std::size_t>(sort)].push_back(i);
    }
    SemiClusterResult result;
    SemiSupervisedClusteringEx(scene.data.handle, indices, groups, {}, result, nullptr);
    JudgeClusters(scene, indices, result.clusters, judgement, true);
}

/// A road between hedges or crops.
struct Lane : Landscape {
    // Larger than the usual size because FindRoad passes over thin scans: its 4 points a square
    // metre come to 90,000 points on a side of 150 m.
    Lane(ScanKind kind, unsigned seed) : Landscape(kind, seed, Land::lane, false, {100'000, 400'000}) {}
};

/// Right: four fifths of the road's middle, and hardly a line anywhere else.
void FindRoad(Lane& scene, Judgement& judgement)
{
    constexpr double leastFound = 0.8, mostWrong = 0.1, margin = 8.0, near = 1.5, fewestPerSquareMetre = 4.0;
    const double perSquareMetre = 1.0 / scene.spacing() / scene.spacing();
    // Scenes that are too thin are left without a judgement, neither right nor wrong.
    if (perSquareMetre < fewestPerSquareMetre) return;
    // The header sends people with photos of crops to laser scans.
    if (scene.kind == ScanKind::dronePhotos && !scene.land.hasHedges()) return;
    RoadNetworkFilterOption option;
    option.sigma = 0.4 * scene.land.roadWidth();
    RoadFeatureResult result;
    RoadNetworkFilteringEx(scene.data.handle, option, result, nullptr);

    std::vector<RyGePoint2d> line;
    double wrong = 0.0, found = 0.0, all = 0.0;
    for (const std::vector<Point3d>& middle : result.centerLines) {
        for (const Point3d& p : middle) {
            // The lines come back in the coordinates of the scan, while the road is known by
            // place. Here a point is wrong if it lies off the road, more than half its width from
            // the middle, measured along x.
            const RyGePoint3d place = scene.scan.toPlace(p);
            line.push_back({place.x, place.y});
            wrong += std::abs(place.x - scene.land.roadAt(place.y)) > 0.5 * scene.land.roadWidth();
        }
    }
    // Walks along the true middle in steps of 1 m and looks for a point of the line within 1.5 m.
    // The outer 8 m at both ends are left out. On a side of 150 m these are 134 steps, from 8 to
    // 141, of which 108 have to be found.
    for (double y = margin; y < scene.land.side() - margin; y += 1.0) {
        all += 1.0;
        found += std::ranges::any_of(line, [&](const RyGePoint2d& p) {
            return std::hypot(p.x - scene.land.roadAt(y), p.y - y) < near;
        });
    }
    // Without any line, this divides by 1 and nothing is wrong, but nothing is found either, so
    // the scene still fails.
    wrong /= std::max(1.0, static_cast<double>(line.size()));
    judgement.right(found >= leastFound * all && wrong <= mostWrong,
                    InPerCent("of the middle found, ", found / all) +
                        InPerCent("of the lines elsewhere; ", wrong) + std::to_string(perSquareMetre) +
                        " points a square metre");
    judgement.draw([&](Sketch& sketch) {
        std::vector<RyGePoint2d> ground;
        for (std::size_t i = 0; i < scene.places.size(); ++i) {
            if (scene.isGround(i)) ground.push_back(scene.places[i]);
        }
        sketch.points(ground, "tan");
        sketch.points(line, "red");
    });
}

/// How many of a dense wood's echoes come from the ground, in per cent.
enum class GroundEchoes { one = 1, two = 2, five = 5, ten = 10 };

// The values of the enumeration are the per cents themselves; both this name and the share in Wood
// are worked out from them.
std::string NameOf(GroundEchoes share)
{
    return std::to_string(static_cast<int>(share)) + " % from the ground";
}

/// Level or steep, with 1 to 8 points a square metre; every other one with late echoes below the ground.
struct Wood {
    Wood(GroundEchoes share, unsigned seed)
    {
        std::mt19937 random(seed);
        const auto between = [&](double low, double high) {
            return std::uniform_real_distribution<double>(low, high)(random);
        };
        // The density is drawn evenly in its exponent, from 2^0 = 1 to 2^3 = 8, so that thin woods
        // come up as often as dense ones: half lie below 2.8. Values in braces are evaluated from
        // left to right, so the density takes the first draw and the last value the second;
        // changing the order changes every wood.
        const DenseWood wood{std::exp2(between(0.0, 3.0)), 0.01 * static_cast<int>(share),
                             between(0.0, 25.0)};
        scan = ScanDenseWood(wood, seed);
        // Odd seeds only. The strays need the height of this very wood to know what is below its
        // ground.
        if (seed % 2 == 1)
            AddStraysBelow(scan, [&](double x, double y) { return wood.heightAt(x, y); }, 0.001);
    }

    LandscapeScan scan;
};

void FilterWood(Wood& wood, Judgement& judgement)
{
    constexpr double least = 0.95;
    TestData data(wood.scan.points);
    GroundFilteringResult result;
    GroundFilteringEx(data.handle, result, {}, nullptr);
    result.pointClasses.resize(wood.scan.points.size());
    // Both shares have to reach 95 %, so that calling everything ground, or nothing, does not
    // pass.
    const ClassShares right = CompareClasses(wood.scan, result.pointClasses);
    judgement.right(right.ground >= least && right.others >= least,
                    InPerCent("of the ground, ", right.ground) + InPerCent("of the trees", right.others));
}

}  // namespace

void AddLandscapeRows(AccuracyTable& table)
{
    // Every row builds its scenes from one of these kinds and a seed, so the scene type named in
    // add has to be the one its functions take.
    const std::vector outdoors = {ScanKind::oneTripod,   ScanKind::severalTripods, ScanKind::thinnedTo5,
                                  ScanKind::inLines,     ScanKind::airborne,       ScanKind::dronePhotos,
                                  ScanKind::mixedPixels, ScanKind::mapWithMisses};
    table.add<LandscapeOrPlot>(outdoors, {{"GroundFilteringEx", FilterGround},
                                          {"LiDARDataSegmentEx", SegmentData},
                                          {"LiDARObjectSegmentEx", SegmentObjects},
                                          {"EstimateLiDARType", EstimateType}});
    table.add<LevelLandscape>(outdoors, {{"GroundFilteringEx, morphological", FilterLevelGround}});
    // With other scans, the headers send people to the operations above.
    const std::vector fromAbove = {ScanKind::airborne, ScanKind::dronePhotos};
    // FindRoad works out the density from spacing(), which holds only for scans from above.
    table.add<Lane>(fromAbove, {{"RoadNetworkFilteringEx", FindRoad}});
    const std::vector lasersFromAbove = {ScanKind::airborne};
    // Uses the plain Landscape, so that no small plots come up among the fields.
    table.add<Landscape>(lasersFromAbove,
                         {{"ExtractTerrainPoints", ExtractTerrain}, {"SceneSegment", SegmentScene}});
    table.add<Settlement>(lasersFromAbove, {{"UnSupervisedClusteringEx", ClusterWithoutExamples},
                                            {"SemiSupervisedClusteringEx", ClusterWithExamples}});
    const std::vector shares = {GroundEchoes::one, GroundEchoes::two, GroundEchoes::five, GroundEchoes::ten};
    table.add<Wood>(shares, {{"GroundFilteringEx, dense woods", FilterWood}});
}
