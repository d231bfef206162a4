/*
 * Checks the search for planes in whole scans, both by automatic extraction and by detection
 * within a given distance, and the picking of one plane from a point. Scans of rooms, stairs,
 * pipes and floors are simulated with a label for each point, so the true faces are known. Most
 * tests compare the planes found with the middle and normal of each face as it was actually seen.
 * Normals are compared without regard to sign, as a plane may face either way.
 */
#include "norvane/Algorithm/plane/PlaneSearch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "norvane/api/Planes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/LineScan.h"
#include "tests/support/Rooms.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

constexpr double degree = std::numbers::pi / 180.0;

std::vector<Plane> AutomaticPlanes(const std::vector<Point3d>& points, double smallestPercent = 1.0)
{
    TestData data(points);
    AutoPlaneOption option = defaultAutoPlaneOption();
    // The tests look only at the planes, so no rims are computed.
    option.computeBoundary = false;
    option.secondBoundaryFlag = true;
    option.minPlaneSizePercent = smallestPercent;
    PlaneResult result;
    AutoExtractPlane(data.handle, option, result, nullptr);
    return result.planes;
}

std::vector<Plane> PlanesWithin(double distance, const std::vector<Point3d>& points)
{
    TestData data(points);
    PlaneDetectOption option = defaultPlaneDetectOption({}, distance);
    // Planes of every direction are wanted, not just those along a given one.
    option.useDirection = false;
    PlaneResult result;
    std::vector<PlaneEdge> edges;
    DetectPlanes(data.handle, option, result, edges, nullptr);
    return result.planes;
}

/// Where the middle of each face of the rooms lies among its points.
struct SeenFace {
    RyGePoint3d middle;
    // Stays 0 for a face that no ray hit; the middle is then the origin and means nothing.
    std::size_t count = 0;
};

SeenFace Seen(const Rooms::Face& face, const Scan& scan)
{
    RyGeVector3d sum;
    std::size_t count = 0;
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        if (scan.labels[i] != face.label) continue;
        // Scans may be turned or shifted against the rooms, so points are brought back before they
        // are summed.
        sum += scan.toPlace(scan.points[i]).asVector();
        ++count;
    }
    // The 1 avoids a division by zero for unseen faces.
    return {RyGePoint3d{} + 1.0 / static_cast<double>(std::max<std::size_t>(count, 1)) * sum, count};
}

/// Every face with a hundredth of the points is a plane, and no plane of that size runs aslant.
void ExpectFaces(const Rooms& rooms, const Scan& scan, const std::vector<Plane>& planes)
{
    const std::size_t large = scan.points.size() / 100;
    for (const Rooms::Face& face : rooms.faces) {
        // Furniture may hide part of a face, so the middle of its seen points is used instead of
        // that of the whole face.
        const SeenFace seen = Seen(face, scan);
        const auto isFace = [&](const Plane& plane) {
            const RyGeVector3d normal = scan.toPlace(plane.normal);
            // The plane may lean by 1.5 degrees and must pass within 0.02 of that middle. The
            // position counts too, since the two faces of a wall share a direction.
            return std::abs(normal.dotProduct(face.normal())) > std::cos(1.5 * degree) &&
                   std::abs(normal.dotProduct(seen.middle - scan.toPlace(plane.centre))) < 0.02;
        };
        // Faces below the limit need not be found: in a scan of 40,000 points, those with fewer
        // than 400.
        EXPECT_TRUE(seen.count < large || std::ranges::any_of(planes, isFace)) << seen.count << " points";
    }
    for (const Plane& plane : planes) {
        const RyGeVector3d normal = scan.toPlace(plane.normal);
        // The faces of the rooms follow the axes, so one part of a true normal is close to 1. A
        // plane fitted across a corner of two faces has no such part.
        const double steepest = std::max({std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)});
        EXPECT_TRUE(plane.points.size() < large || steepest > std::cos(2.0 * degree)) << plane.points.size();
    }
}

TEST(PlaneSearch, FindsTheFacesOfRoomsAndNothingAslant)
{
    struct Case {
        const char* name;
        RoomsLike like;
        ScanKind kind;
        unsigned seed;
    };
    const RoomsLike large = {.shortest = 4, .longest = 14}, flat = {.columns = 2, .rows = 2};
    for (const Case& c : {Case{"far walls", large, ScanKind::oneTripod, 2},
                          {"far walls", large, ScanKind::oneTripod, 5},
                          {"thick and thin walls", flat, ScanKind::severalTripods, 1}})
    {
        SCOPED_TRACE(testing::Message() << c.name << ", seed " << c.seed);
        const Rooms rooms(c.like, c.seed);
        const Scan scan = TakeScan(rooms.place, c.kind, c.seed, {40'000, 80'000});
        // The same scan goes through the automatic search and two fixed distances, so neither way
        // may rely on one lucky tolerance.
        ExpectFaces(rooms, scan, AutomaticPlanes(scan.points));
        ExpectFaces(rooms, scan, PlanesWithin(0.01, scan.points));
        ExpectFaces(rooms, scan, PlanesWithin(0.03, scan.points));
    }
}

TEST(PlaneSearch, FindsTreadsAndRisersOfStairs)
{
    constexpr int steps = 9;
    constexpr double tread = 0.28, rise = 0.17, width = 1.2;
    TripodScan scan(0.002);
    // This large floor in front of the stairs holds most points, and makes each step a tiny share
    // of the scan.
    scan.addRectangle({-13, -11, 0}, {13, 0, 0}, {0, 23, 0});
    std::vector<int> faces;
    for (int i = 0; i < steps; ++i) {
        const int sides = scan.addBox({i * tread, 0, 0}, {(i + 1) * tread, width, (i + 1) * rise});
        // Only the riser, which faces the scanner, and the top are checked; the other faces of a
        // box are hidden or shared.
        faces.insert(faces.end(), {sides, sides + 5});
    }
    // At 1.7 the scanner looks down even on the highest tread, at 9 * 0.17 = 1.53.
    scan.takeFrom({-1.2, 0.5, 1.7}, 0.01);
    int seen = 0;
    // The usual one percent would discard the small steps, so the limit is lowered to 0.1.
    const std::vector<Plane> automatic = AutomaticPlanes(scan.hostPoints(), 0.1),
                             within = PlanesWithin(0.01, scan.hostPoints());
    for (const int face : faces) {
        constexpr double clearlySeen = 200.0;
        RyGeVector3d sum;
        double count = 0.0;
        for (std::size_t i = 0; i < scan.points().size(); ++i) {
            if (scan.labels()[i] != face) continue;
            sum += scan.points()[i].asVector();
            ++count;
        }
        // Thinly hit faces are left out, and the total at the end makes sure that enough remain.
        if (count < clearlySeen) continue;
        const RyGePoint3d middle = RyGePoint3d{} + 1.0 / count * sum;
        const auto isFace = [&](const Plane& plane) {
            const double cosine = ToRyGeVector3d(plane.normal).dotProduct(scan.normalAt(face, middle)),
                         share = static_cast<double>(plane.points.size()) / count;
            // The share rules out planes that hold only part of a face or swallow others. The
            // distance of 0.05 tells neighbouring treads apart, whose middles are 0.28 along and
            // 0.17 up from each other.
            return std::abs(cosine) > std::cos(2.0 * degree) && share > 0.6 && share < 1.5 &&
                   ToRyGePoint3d(plane.centre).distanceTo(middle) < 0.05;
        };
        SCOPED_TRACE(testing::Message() << count << " points around " << middle.x << ", " << middle.z);
        // Just one match is wanted, so a face split into two similar planes fails as well.
        EXPECT_EQ(std::ranges::count_if(automatic, isFace), 1);
        EXPECT_EQ(std::ranges::count_if(within, isFace), 1);
        ++seen;
    }
    EXPECT_GE(seen, 12);
}

TEST(PlaneSearch, TableTopsEndAtTheWallsOfANoisyScan)
{
    for (const unsigned seed : {30U, 31U, 41U}) {
        SCOPED_TRACE(seed);
        const Rooms rooms({}, seed);
        const Scan scan = TakeScan(rooms.place, ScanKind::handHeld, seed, {40'000, 80'000});
        // A table plane that ran on into a wall would take in foreign points and lean, which the
        // check for planes aslant catches.
        ExpectFaces(rooms, scan, AutomaticPlanes(scan.points));
    }
}

// Seen closely, a narrow strip along a pipe is nearly flat and very long, so it could pass for a
// plane.
TEST(PlaneSearch, StripsAlongPipesAreNoPlanes)
{
    for (const double radius : {0.16, 0.22}) {
        SCOPED_TRACE(radius);
        TripodScan scan(0.002);
        scan.addRectangle({0, 0, 0}, {6, 0, 0}, {0, 4, 0});
        for (const double y : {0.5, 1.5, 2.5, 3.5})
            scan.addCylinder({0, y, 2.6}, {6, 0, 0}, radius);
        scan.takeFrom({1.5, 2, 1.5}, 0.01);
        // The one plane left is the floor.
        EXPECT_EQ(AutomaticPlanes(scan.hostPoints()).size(), 1U);
    }
}

TEST(PlaneSearch, ACeilingRightOverTheScannerIsFlat)
{
    for (unsigned seed = 0; seed < 4; ++seed) {
        SCOPED_TRACE(seed);
        Rooms rooms({.furnished = false}, seed);
        const Rooms::Face& ceiling = rooms.faces[1];
        // Puts the only station 1.2 below the middle of the ceiling. This must happen before the
        // scan is taken, which reads the stations.
        rooms.place.stations = {ceiling.corner + 0.5 * ceiling.side1 + 0.5 * ceiling.side2 -
                                RyGeVector3d{0, 0, 1.2}};
        const Scan scan = TakeScan(rooms.place, ScanKind::oneTripod, seed, {80'000, 100'000});
        ExpectFaces(rooms, scan, PlanesWithin(0.01, scan.points));
    }
}

TEST(PlaneSearch, WallsThatBulgeStayWhole)
{
    constexpr double bulge = 0.025;
    const Rooms rooms({.shortest = 5, .longest = 6, .furnished = false}, 3);
    Scan scan = TakeScan(rooms.place, ScanKind::oneTripod, 3, {60'000, 80'000});
    const Rooms::Face& wall = rooms.faces[2];
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        if (scan.labels[i] != wall.label) continue;
        const RyGePoint3d p = scan.toPlace(scan.points[i]);
        // Gives 0 at the corner of the wall and 1 at the far end of the side.
        const auto shareAlong = [&](const RyGeVector3d& side) {
            return (p - wall.corner).dotProduct(side) / side.lengthSquared();
        };
        // The bulge is nothing along the edges and 0.025 in the middle; a quarter of the way along
        // both sides it is half that. It stays below the distance of 0.03 used in the search.
        const double off = bulge * std::sin(std::numbers::pi * shareAlong(wall.side1)) *
                           std::sin(std::numbers::pi * shareAlong(wall.side2));
        scan.points[i] = ToPoint3d(scan.toHost(p + off * wall.normal()));
    }
    const std::size_t count = Seen(wall, scan).count;
    const auto isWhole = [&](const Plane& plane) {
        // A wall broken into pieces would fall below nine tenths of its points, and one that took
        // in its neighbours would exceed eleven tenths.
        return std::abs(scan.toPlace(plane.normal).dotProduct(wall.normal())) > std::cos(1.5 * degree) &&
               plane.points.size() > count * 9 / 10 && plane.points.size() < count * 11 / 10;
    };
    EXPECT_TRUE(std::ranges::any_of(PlanesWithin(0.03, scan.points), isWhole));
}

TEST(PlaneSearch, RaysThatHitNothingChangeNothing)
{
    const Rooms rooms({}, 1);
    const Scan scan = TakeScan(rooms.place, ScanKind::oneTripod, 1, {40'000, 50'000});
    const RyGePoint3d station = scan.toHost(rooms.place.stations.front());
    // Taking off the origin puts the scanner at zero in the first run and at (5e5, 5e6, 100) in
    // the second, so the misses lie at the scanner once and far from the cloud once.
    for (const RyGePoint3d& origin : {station, station - RyGeVector3d{5e5, 5e6, 100}}) {
        std::vector<Point3d> points;
        for (const Point3d& p : scan.points)
            points.push_back(ToPoint3d(RyGePoint3d{} + (ToRyGePoint3d(p) - origin)));
        const std::vector<Plane> planes = AutomaticPlanes(points);
        // Adds as many default points as there are real ones, all in one place.
        points.resize(2 * points.size());
        const std::vector<Plane> withMisses = AutomaticPlanes(points);
        ASSERT_EQ(withMisses.size(), planes.size());
        // Planes are compared by index, so the misses must not change their order either.
        for (std::size_t i = 0; i < planes.size(); ++i) {
            const RyGeVector3d normal = ToRyGeVector3d(planes[i].normal);
            EXPECT_GT(std::abs(normal.dotProduct(ToRyGeVector3d(withMisses[i].normal))), std::cos(degree));
        }
    }
}

TEST(PlaneSearch, PicksOnAFloorAlone)
{
    // So flat a cloud makes for small cells, one of which holds all rays that hit nothing.
    Scene scene(0.04);
    scene.addRectangle({0, 0, 0}, {8, 0, 0}, {0, 5, 0});
    std::vector<Point3d> points = scene.hostPoints();
    const std::size_t count = points.size();
    // Without misses the list keeps its size, which gives the plain floor for comparison; the
    // second run adds a twentieth.
    for (const std::size_t misses : {std::size_t{0}, count / 20}) {
        SCOPED_TRACE(misses);
        points.resize(count + misses);
        TestData data(points);
        Plane plane;
        EXPECT_EQ(
            ExtractContiguousPlane(data.handle, points[count / 2], defaultPlaneOption(), plane, nullptr),
            ErrorCode::Success);
        const std::vector<Plane> planes = AutomaticPlanes(points);
        ASSERT_EQ(planes.size(), 1U);
        // The exact count shows that no miss was taken in and no point of the floor was lost.
        EXPECT_EQ(planes[0].points.size(), count);
    }
}

TEST(PlaneSearch, PicksInScansTakenInLines)
{
    const LineScan scan(10.0);
    TestData data(scan.points);
    int failed = 0;
    // Tries about 50 points spread over the scan. The scan must hold at least 50, or the step
    // would be 0 and the loop endless.
    for (std::size_t i = 0; i < scan.points.size(); i += scan.points.size() / 50) {
        Plane plane;
        const ErrorCode code =
            ExtractContiguousPlane(data.handle, scan.points[i], defaultPlaneOption(), plane, nullptr);
        // Finding nothing is accepted here and counted below, but a plane that is returned must
        // have the right normal.
        EXPECT_TRUE(code == ErrorCode::Failed || scan.isRight(i, plane.normal)) << i;
        failed += code == ErrorCode::Failed;
    }
    EXPECT_LE(failed, 5);  // beside an edge
}

}  // namespace
}  // namespace Norvane::Ko
