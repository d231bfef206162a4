/*
 * Tests ExtractPipe, which follows one pipe from a picked point, and DetectPipe, which searches a
 * whole point cloud without a pick. The tests build synthetic scans of pipes with known axes and
 * radii, add walls, flanges or gaps where needed, load the points into a TestData and pass its
 * handle to the call. What is found is then compared with the layout that produced the points,
 * often through Deviation. Tests that use ExtractAndCorrect also run CorrectPipe and so judge the
 * joined pipe with nominal sizes; the others judge the raw measurement. Lengths are in metres,
 * except in the test on units.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "norvane/api/Pipes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/PipeRoute.h"
#include "tests/support/Plants.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

constexpr double pi = std::numbers::pi;
// The noise is a twentieth of the spacing. Many tolerances below are multiples of spacing, so
// changing it alters what the tests accept as well as how dense the scans are.
constexpr double spacing = 0.01, noise = 0.0005;
// Tests that pass {} run with the defaults of QuadricOption instead, so a change here does not
// reach them.
constexpr QuadricOption option = {.distanceFactor = 1.0F, .normalThreshold = 0.9F, .minSupport = 200};

// Pipe of 4 inches and its standard elbows.
constexpr double radius = 2.0 * 0.0254, bend = 6.97 * 0.0254;
// An elbow ends R * tan(turn / 2) before the corner where the axes meet. Here that distance is
// 3.45 inches = 0.0876, so R = 0.0876 / tan(22.5 degrees) = 0.212. For 90 degrees the tangent is
// 1, which is why bend needs no division.
const double bendOf45 = 3.45 * 0.0254 / std::tan(pi / 8.0);
const RyGeVector3d x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};

Scene Scan(const std::vector<PipeRoute>& runs)
{
    Scene scene(spacing, noise);
    for (const PipeRoute& run : runs)
        run.addTo(scene);
    // This mixes just the points added so far. Tests that add more shapes to the returned scene
    // shuffle it once more.
    scene.shuffle();
    return scene;
}

/// Follows the pipe that starts at `start` along x, and corrects what was found.
Pipe ExtractAndCorrect(TestData& data, const RyGePoint3d& start)
{
    // The checks are EXPECT because an ASSERT can only be used in functions that return void.
    // After a failure the caller gets whatever pipe holds, possibly nothing, so callers must cope
    // with an empty list.
    Pipe measured, pipe;
    // Half a metre along the axis and one radius up is a point on the surface, provided that the
    // first straight piece is longer than 0.5 and starts along x.
    const Point3d pick = ToPoint3d(start + 0.5 * x + radius * z);
    EXPECT_EQ(ExtractPipe(data.handle, pick, option, measured, nullptr), ErrorCode::Success);
    EXPECT_EQ(CorrectPipe(measured, true, pipe, nullptr), ErrorCode::Success);
    return pipe;
}

/// How far the ends of `piece` lie from those of the nearest one in `pipe`, either way round.
double Deviation(const PipeElement& piece, const Pipe& pipe)
{
    // Stays infinite if pipe has no piece of the same kind, so a missing piece fails the
    // comparison instead of passing unnoticed.
    double nearest = std::numeric_limits<double>::infinity();
    for (const PipeElement& other : pipe.elements) {
        if (other.kind != piece.kind) continue;
        const RyGePoint3d start = StartOf(piece), end = EndOf(piece), a = StartOf(other), b = EndOf(other);
        // The worse of the two ends counts, in the better of the two directions. For a piece from
        // 0 to 1 and another from 1.005 to 0.002, the same way round gives 1.005 and the other way
        // 0.005, so the result is 0.005. Radii are not compared; tests that care about them check
        // them separately.
        nearest = std::min({nearest, std::max(start.distanceTo(a), end.distanceTo(b)),
                            std::max(start.distanceTo(b), end.distanceTo(a))});
    }
    return nearest;
}

TEST(ExtractPipe, CorrectedItIsThePipeThatWasScanned)
{
    const auto corner = [](const RyGePoint3d& start, double length) {
        return PipeRoute(start, x, radius).straight(length).bend(y, bend).straight(length);
    };
    // Turns from x to y and from y to z by 90 degrees, then from z to x + z by 45 degrees, which
    // needs the other bend radius. The four straight pieces and three elbows do not lie in one
    // plane.
    const auto withAllBends = [](const RyGePoint3d& start) {
        PipeRoute route(start, x, radius);
        route.straight(1).bend(y, bend).straight(0.6).bend(z, bend).straight(0.8);
        return route.bend(x + z, bendOf45).straight(0.7);
    };
    struct Case {
        const char* what;
        RyGePoint3d start;
        /// The pipe is the first one.
        std::vector<PipeRoute> runs;
    };
    // Near 5,000,000 a float moves in steps of 0.5, fifty times the point spacing. Coordinates
    // kept as floats without subtracting an offset first would lose the pipe completely.
    const RyGePoint3d origin, survey = {500000, 5000000, 100};
    // In the last case the second run is shorter by the same 0.15 by which it is shifted, so it
    // stays 0.15 inside the first one before and after the corner. Between the two surfaces that
    // leaves 0.15 - 2 * 0.0508 = 0.048, about five point spacings.
    const Case cases[] = {
        {"45 and 90 degrees", origin, {withAllBends(origin)}},
        {"in survey coordinates", survey, {withAllBends(survey)}},
        {"others side by side", origin, {corner(origin, 1), corner(origin + 0.15 * y, 0.85)}},
    };
    for (const auto& [what, start, runs] : cases) {
        SCOPED_TRACE(what);
        TestData data(Scan(runs).hostPoints());
        const Pipe pipe = ExtractAndCorrect(data, start);
        const std::vector<PipeElement>& expected = runs[0].pipe().elements;
        EXPECT_EQ(pipe.elements.size(), expected.size());
        for (const PipeElement& piece : expected)
            EXPECT_LE(Deviation(piece, pipe), spacing);
        // Neighbours in the list must also be neighbours in space and point the same way, since
        // the end of one is compared with the start of the next. The loop starts at 1 and so does
        // nothing for an empty pipe.
        for (std::size_t k = 1; k < pipe.elements.size(); ++k)
            EXPECT_LE(EndOf(pipe.elements[k - 1]).distanceTo(StartOf(pipe.elements[k])), 0.1 * spacing);
        // The tolerance is far below the noise: a measured radius would fail, and only one that
        // was replaced by the nominal size passes.
        for (const PipeElement& piece : pipe.elements)
            EXPECT_NEAR(piece.radius, radius, 1e-12);
    }
}

TEST(ExtractPipe, IsTheSameWhereverItIsPicked)
{
    const PipeRoute route = PipeRoute({0, 0, 0}, x, radius).straight(0.8).bend(y, bend).straight(0.8);
    TestData data(Scan({route}).hostPoints());
    for (const PipeElement& picked : route.pipe().elements) {
        // The middle is taken between the ends, not along the axis. On a straight piece that puts
        // the pick on the surface. For the elbow the chord passes bend * (1 - cos 45 degrees) =
        // 0.052 inside the axis, so the pick is about 0.022 off the surface and extraction has to
        // bridge that.
        const RyGePoint3d start = StartOf(picked), middle = start + 0.5 * (EndOf(picked) - start);
        Pipe pipe;
        ASSERT_EQ(ExtractPipe(data.handle, ToPoint3d(middle + radius * z), option, pipe, nullptr),
                  ErrorCode::Success);
        // The pipe is not corrected here, so the elbow has to come from the extraction itself,
        // even when the pick is on a straight piece.
        ASSERT_EQ(pipe.elements.size(), 3U);
        for (const PipeElement& piece : route.pipe().elements)
            EXPECT_LE(Deviation(piece, pipe), spacing);
    }
}

TEST(ExtractPipe, IsTheSameInAnyUnit)
{
    const PipeRoute route = PipeRoute({0, 0, 0}, x, radius).straight(0.8).bend(y, 2.0 * bend).straight(0.8);
    // Scanned once and then scaled, so the three clouds have the same shape and noise apart from
    // rounding.
    const std::vector<Point3d> inMetres = Scan({route}).hostPoints();
    for (const double unit : {0.001, 1.0, 1000.0}) {
        SCOPED_TRACE(unit);
        std::vector<Point3d> points;
        for (const Point3d& p : inMetres)
            points.push_back({unit * p.x, unit * p.y, unit * p.z});
        TestData data(points);
        Pipe pipe;
        // The pick and the tolerances scale with the unit while option stays as it is. A fixed
        // length inside the extraction would show up at 0.001 or at 1000.
        ASSERT_EQ(ExtractPipe(data.handle, {0.4 * unit, 0, radius * unit}, option, pipe, nullptr),
                  ErrorCode::Success);
        ASSERT_EQ(pipe.elements.size(), 3U);
        ASSERT_EQ(pipe.elements[1].kind, PipeElement::elbow);
        EXPECT_NEAR(pipe.elements[1].bendRadius, 2.0 * bend * unit, 0.5 * spacing * unit);
        EXPECT_NEAR(pipe.elements[1].radius, radius * unit, 0.1 * spacing * unit);
    }
}

TEST(ExtractPipe, HasNoElbowWhereThePipeNarrows)
{
    for (const unsigned seed : {2, 3, 4, 5}) {
        SCOPED_TRACE(seed);
        const Plant plant(PlantKind::reducer, seed);
        const auto scan = TakeScan(plant.place, ScanKind::oneTripod, seed, {40'000, 60'000});
        std::vector<Point3d> onSecond;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            if (scan.labels[i] == plant.pipes[1].label) onSecond.push_back(scan.points[i]);
        }
        TestData data(scan.points);
        Pipe pipe;
        // Labels tell which pipe a point came from, so the pick is a real scan point of the second
        // pipe and not a computed position.
        const Point3d pick = onSecond[onSecond.size() / 2];
        ASSERT_EQ(ExtractPipe(data.handle, pick, {}, pipe, nullptr), ErrorCode::Success);
        ASSERT_FALSE(pipe.elements.empty());
        // The first element is expected to be the piece at the pick. Other tests below rely on the
        // same order.
        EXPECT_NEAR(pipe.elements[0].radius, plant.pipes[1].radius, 0.004);
        // How many straight pieces are found is left open; what matters is that the change of
        // radius is not explained by a torus.
        for (const PipeElement& piece : pipe.elements)
            EXPECT_EQ(piece.kind, PipeElement::straight);
    }
}

TEST(ExtractPipe, HasNoElbowAroundItsFlanges)
{
    constexpr double tube = 0.064, rim = 0.122, thickness = 0.07, chamfer = 0.001;
    // The pipe is one piece of 2 m that also has points inside the flanges, so nothing along it
    // gives a reason to split it.
    Scene scene = Scan({PipeRoute({0, 0, 0}, x, tube).straight(2)});
    for (const double place : {0.5, 1.0, 1.5}) {
        const RyGePoint3d face = {place, 0, 0}, back = face + thickness * x;
        scene.addCylinder(face, thickness * x, rim);
        // A cone that widens from tube to rim within 1 mm is practically a flat ring. The second
        // one points backwards from the far side, so the pair closes the flange at both ends.
        scene.addCone(face, chamfer * x, tube, rim);
        scene.addCone(back, -chamfer * x, tube, rim);
    }
    scene.shuffle();
    TestData data(scene.hostPoints());
    Pipe pipe;
    ASSERT_EQ(ExtractPipe(data.handle, {0.25, 0, tube}, {}, pipe, nullptr), ErrorCode::Success);
    ASSERT_EQ(pipe.elements.size(), 1U);
    EXPECT_NEAR(pipe.elements[0].radius, tube, 0.001);
}

TEST(ExtractPipe, MeasuresBendsOfAnySize)
{
    constexpr double tube = 0.05, bendRadius = 0.15;
    const PipeRoute quarter = PipeRoute({0, 0, 0}, x, tube).straight(1).bend(y, bendRadius).straight(1);
    // Two quarter turns with the same radius and no straight piece between them form a single half
    // turn. The route therefore has four elements while the extraction should return three, and
    // only its first and last pieces can be compared directly.
    const PipeRoute half =
        PipeRoute({0, 0, 0}, x, tube).straight(1).bend(y, bendRadius).bend(-x, bendRadius).straight(0.8);
    struct Case {
        const char* what;
        PipeRoute route;
        double turn;
        RyGePoint3d middleOfBend;
    };
    // The quarter turn has its centre at {1, 0.15, 0}. Half way round, the axis is s = 0.106
    // further along x and s below the centre, at {1.106, 0.044, 0}. The half turn is half way when
    // it is furthest out, at {1.15, 0.15, 0}.
    const double s = bendRadius * std::sin(pi / 4);
    const Case cases[] = {{"quarter turn", quarter, pi / 2, {1 + s, bendRadius - s, 0}},
                          {"half turn", half, pi, {1 + bendRadius, bendRadius, 0}}};
    for (const auto& [what, route, turn, middleOfBend] : cases) {
        SCOPED_TRACE(what);
        TestData data(Scan({route}).hostPoints());
        Pipe pipe;
        ASSERT_EQ(ExtractPipe(data.handle, {0.5, 0, tube}, option, pipe, nullptr), ErrorCode::Success);
        ASSERT_EQ(pipe.elements.size(), 3U);
        EXPECT_LE(Deviation(route.pipe().elements.front(), pipe), 0.5 * spacing);
        EXPECT_LE(Deviation(route.pipe().elements.back(), pipe), 0.5 * spacing);

        PipeElement elbow = pipe.elements[1];
        ASSERT_EQ(elbow.kind, PipeElement::elbow);
        EXPECT_NEAR(elbow.radius, tube, 0.001);
        EXPECT_NEAR(elbow.bendRadius, bendRadius, 0.003);
        // The angle must fall from start to end here, by 1.57 or 3.14. The sign matters to whoever
        // reads the element, and 0.02 is little more than one degree.
        EXPECT_NEAR(elbow.endAngle - elbow.startAngle, -turn, 0.02);
        // Cutting the copied elbow in half makes EndOf return the middle of the arc. This tests
        // centre, axis and reference direction together, which the two ends alone would not do.
        elbow.endAngle = 0.5 * (elbow.startAngle + elbow.endAngle);
        EXPECT_LE(EndOf(elbow).distanceTo(middleOfBend), 0.5 * spacing);
    }
}

TEST(ExtractPipe, ThroughAReducer)
{
    const PipeRoute wide = PipeRoute({0, 0, 0}, x, 0.1).straight(1);
    const PipeRoute narrow = PipeRoute({1.1, 0, 0}, x, 0.05).straight(1);
    Scene scene = Scan({wide, narrow});
    scene.addCone({1, 0, 0}, 0.1 * x, 0.1, 0.05);
    scene.shuffle();
    TestData data(scene.hostPoints());
    Pipe pipe;
    ASSERT_EQ(ExtractPipe(data.handle, {0.5, 0, 0.1}, option, pipe, nullptr), ErrorCode::Success);
    ASSERT_EQ(pipe.elements.size(), 2U);
    // The cone loses 0.05 of radius over 0.1 of length, so 0.02 past the joint it is just one
    // spacing away from the wide cylinder. Where a piece ends is therefore less sharp than its
    // radius, which is held to 1 mm.
    EXPECT_LE(Deviation(wide.pipe().elements[0], pipe), 5.0 * spacing);
    EXPECT_LE(Deviation(narrow.pipe().elements[0], pipe), 5.0 * spacing);
    EXPECT_NEAR(pipe.elements[0].radius, 0.1, 0.001);
    EXPECT_NEAR(pipe.elements[1].radius, 0.05, 0.001);
}

TEST(ExtractPipe, AcrossGaps)
{
    // A shadow, then a support that is wider than the pipe, and another pipe that runs past its end.
    const PipeRoute pieces[] = {PipeRoute({0, 0, 0}, x, radius).straight(1),
                                PipeRoute({1.4, 0, 0}, x, radius).straight(0.8),
                                PipeRoute({2.3, 0, 0}, x, radius).straight(0.7)};
    // The gaps are 0.4 and 0.1 long. The crossing pipe passes x = 3.2, which is 0.2 behind the end
    // of the last piece, and must not be taken for a continuation.
    Scene scene = Scan({pieces[0], pieces[1], pieces[2], PipeRoute({3.2, -0.5, 0}, y, radius).straight(1)});
    scene.addBox({2.2, -0.1, -0.1}, {2.3, 0.1, 0.1});
    scene.shuffle();
    TestData data(scene.hostPoints());
    Pipe measured;
    ASSERT_EQ(ExtractPipe(data.handle, {0.5, 0, radius}, option, measured, nullptr), ErrorCode::Success);
    // The gaps stay open in the measured pipe: there are three pieces with ends of their own, not
    // one long piece.
    EXPECT_EQ(measured.elements.size(), 3U);
    for (const PipeRoute& piece : pieces)
        EXPECT_LE(Deviation(piece.pipe().elements[0], measured), 2.0 * spacing);
}

TEST(ExtractPipe, GoesOnBehindFlangesBesideElbows)
{
    constexpr double rim = 0.115, thickness = 0.05, chamfer = 0.005;
    const PipeRoute whole = PipeRoute({0, 0, 0}, x, radius).straight(1).bend(y, bend).straight(1);
    // The shorter distance is 0.0254, which leaves room for only two or three rows of points
    // between elbow and flange.
    for (const double fromElbow : {0.5 * radius, 2.0 * radius}) {
        SCOPED_TRACE(fromElbow);
        const PipeRoute before =
            PipeRoute({0, 0, 0}, x, radius).straight(1).bend(y, bend).straight(fromElbow);
        const RyGePoint3d face = before.position(), back = face + thickness * y;
        // Unlike in HasNoElbowAroundItsFlanges, no pipe is scanned inside the flange. The length
        // is reduced by what comes before, so the pipe ends at the same point as whole.
        const PipeRoute behind = PipeRoute(back, y, radius).straight(1 - fromElbow - thickness);
        Scene scene = Scan({before, behind});
        scene.addCylinder(face, thickness * y, rim);
        scene.addCone(face, chamfer * y, radius, rim);
        scene.addCone(back, -chamfer * y, radius, rim);
        scene.shuffle();
        TestData data(scene.hostPoints());
        const Pipe pipe = ExtractAndCorrect(data, {0, 0, 0});
        // The pipe between elbow and flange may be a piece of its own.
        ASSERT_GE(pipe.elements.size(), 3U);
        EXPECT_LE(Deviation(whole.pipe().elements[0], pipe), spacing);
        EXPECT_LE(Deviation(whole.pipe().elements[1], pipe), spacing);
        // Only the far end is compared because the straight part behind the elbow may come in
        // several pieces. It also shows that the pipe was followed past the flange and is listed
        // in order.
        EXPECT_LE(EndOf(pipe.elements.back()).distanceTo(whole.position()), spacing);
    }
}

TEST(ExtractPipe, BranchOfATee)
{
    const PipeRoute main = PipeRoute({0, 0, 0}, x, radius).straight(2);
    // Starts on the surface of the main pipe, one radius away from its axis, as a scanner would
    // see it.
    const PipeRoute branch = PipeRoute({1, radius, 0}, y, radius).straight(1);
    TestData data(Scan({main, branch}).hostPoints());
    const Pipe pipe = ExtractAndCorrect(data, {0, 0, 0});
    ASSERT_EQ(pipe.elements.size(), 2U);
    EXPECT_LE(Deviation(main.pipe().elements[0], pipe), spacing);
    // The correction has to lengthen the branch by one radius to the axis. Without that its start
    // would be 0.051 off, five times the tolerance.
    const PipeElement toTheAxis = PipeRoute({1, 0, 0}, y, radius).straight(1 + radius).pipe().elements[0];
    EXPECT_LE(Deviation(toTheAxis, pipe), spacing);
}

TEST(ExtractPipe, WallsAreNoPipesAndLeadToNone)
{
    const PipeRoute route = PipeRoute({0, 0, 0}, x, radius).straight(1).bend(y, bend).straight(1);
    const PipeRoute other = PipeRoute({0, -0.5, 0}, x, radius).straight(1);
    Scene scene = Scan({route, other});
    // Both pipes start at this wall, so it connects them in the cloud. Following the wall would
    // lead from the picked pipe to the other one.
    scene.addRectangle({0, -1, -0.5}, {0, 3, 0}, {0, 0, 1});
    // The picked pipe also ends at a wall. The three pieces expected below are its own, with
    // nothing added for the walls or the other pipe.
    scene.addRectangle({0, route.position().y, -0.5}, {2, 0, 0}, {0, 0, 1});
    scene.shuffle();
    TestData data(scene.hostPoints());
    const Pipe pipe = ExtractAndCorrect(data, {0, 0, 0});
    EXPECT_EQ(pipe.elements.size(), 3U);
    for (const PipeElement& piece : route.pipe().elements)
        EXPECT_LE(Deviation(piece, pipe), spacing);
}

TEST(ExtractPipe, FarFromTheScannerItIsStillThePipeThatWasPicked)
{
    constexpr double length = 16.0, radiusOfPipe = 0.15;
    TripodScan scan(0.003);
    scan.addCylinder({0, 0, 0}, length * x, 4.0);
    // Runs inside a cylinder of radius 4, about 2.55 from its axis. The large surface around it is
    // also a cylinder, so fitting the wrong points gives a valid shape with a wrong radius.
    scan.addCylinder({0, 2.5, 0.5}, length * x, radiusOfPipe);
    scan.takeFrom({2, 0, -0.4}, 0.018);
    scan.takeFrom({length - 2, 0, -0.4}, 0.018);
    ASSERT_LE(scan.points().size(), 100000U);
    TestData data(scan.hostPoints());
    // The stations are at x = 2 and x = 14. The pick at 2 is beside the first one, while the one
    // at 8 is half way between them and about 6.5 from either.
    for (const double place : {2.0, 6.0, 8.0, 10.0}) {
        SCOPED_TRACE(place);
        Pipe pipe;
        // The pick is 0.158 from the axis of the pipe, 8 mm outside its surface on the side that
        // faces the stations.
        ASSERT_EQ(ExtractPipe(data.handle, {place, 2.35, 0.45}, {}, pipe, nullptr), ErrorCode::Success);
        ASSERT_FALSE(pipe.elements.empty());
        EXPECT_NEAR(pipe.elements[0].radius, radiusOfPipe, 0.005);
    }
}

TEST(ExtractPipe, PickedWhereHardlyAnyPointsShowIt)
{
    constexpr double radiusOfPipe = 0.15;
    TripodScan scan(0.002);
    scan.addBox({0, 0, 0}, {4, 5, 3});
    scan.addCylinder({3.5, 0.5, 2.5}, 3.6 * y, radiusOfPipe);
    // Joins the two straight parts: it starts at {3.5, 4.1, 2.5}, where the upper pipe ends, and
    // comes down to {3.5, 4.55, 2.05}, the top of the leg.
    scan.addTorus({3.5, 4.1, 2.05}, -x, 0.45 * z, radiusOfPipe, 0.5 * pi);
    const int leg = scan.addCylinder({3.5, 4.55, 0.1}, 1.95 * z, radiusOfPipe);
    // A tank hides most of the leg.
    scan.addCylinder({3, 3.4, 0}, 1.9 * z, 0.4);
    scan.addDisc({3, 3.4, 1.9}, z, 0.4);
    scan.takeFrom({0.7, 2.2, 1.5}, 0.03);
    // Seen from here, the line to the leg passes within about 0.05 of the axis of the tank, so
    // below the top of the tank the leg is hidden.
    scan.takeFrom({2.2, 1.2, 1.6}, 0.03);
    const std::vector<Point3d> points = scan.hostPoints();
    ASSERT_LE(points.size(), 100000U);
    TestData data(points);
    int picks = 0, found = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // The counter moves only for points of the leg, and every fifth one is tried. So picks
        // counts points and not extractions: the 50 required below stand for ten attempts.
        if (scan.labels()[i] != leg || ++picks % 5 != 0) continue;
        Pipe pipe;
        ASSERT_EQ(ExtractPipe(data.handle, points[i], {}, pipe, nullptr), ErrorCode::Success);
        // Testing for an empty pipe first keeps elements[0] valid. The call must succeed for every
        // pick, even where it finds something else.
        found += !pipe.elements.empty() && std::abs(pipe.elements[0].radius - radiusOfPipe) < 0.005;
    }
    ASSERT_GE(picks, 50);
    // A few picks end among the points of tank and walls.
    EXPECT_GE(found, 7);
}

TEST(ExtractPipe, HardlyAnyPickOnASparseCoilIsAPipeAsWideAsTheCoil)
{
    constexpr double tube = 0.03, radiusOfCoil = 0.5, pitch = 0.14;
    TripodScan scan(0.0015);
    const int ground = scan.addRectangle({-2, -2, 0}, 4 * x, 4 * y);
    // The coil is nine closed rings stacked 0.14 apart, which leaves gaps of 0.08 between them.
    // Seen as a whole they outline an upright cylinder of radius 0.5, the wrong answer this test
    // counts.
    for (int turn = 0; turn < 9; ++turn)
        scan.addTorus({0, 0, 0.4 + pitch * turn}, z, radiusOfCoil * x, tube, 2 * pi);
    for (const RyGePoint3d& station :
         {RyGePoint3d{-0.4, -5.4, 1.6}, RyGePoint3d{-4.6, -0.4, 1.6}, RyGePoint3d{2.4, 1.1, 1.6}})
        scan.takeFrom(station, 0.012);
    const std::vector<Point3d> points = scan.hostPoints();
    ASSERT_LE(points.size(), 100000U);
    TestData data(points);
    int picks = 0, wide = 0;
    for (std::size_t i = 0, onCoil = 0; i < points.size(); ++i) {
        // Points on the ground are skipped without being counted. Here picks is raised after the
        // filter, so unlike in the test above it is the number of extractions.
        if (scan.labels()[i] == ground || ++onCoil % 75 != 0) continue;
        ++picks;
        Pipe pipe;
        ASSERT_EQ(ExtractPipe(data.handle, points[i], {}, pipe, nullptr), ErrorCode::Success);
        // Counts a pick once, however many wide pieces it returns. Anything straight with more
        // than twice the radius of the tube counts as wide.
        wide += std::ranges::any_of(pipe.elements, [](const PipeElement& piece) {
            return piece.kind == PipeElement::straight && piece.radius > 2 * tube;
        });
    }
    ASSERT_GE(picks, 15);
    EXPECT_LE(wide, 4);
}

TEST(ExtractPipe, AppendsUnlessItFails)
{
    const PipeRoute route = PipeRoute({0, 0, 0}, x, radius).straight(1);
    TestData data(Scan({route}).hostPoints()), none({});
    // Starts with one element so that the test can tell appending from replacing.
    Pipe pipe = route.pipe();
    EXPECT_EQ(ExtractPipe(none.handle, {}, option, pipe, nullptr), ErrorCode::Failed);
    EXPECT_EQ(DetectPipe(none.handle, option, pipe, nullptr), ErrorCode::Failed);
    ProgressRecorder cancelling(0.5);
    EXPECT_EQ(ExtractPipe(data.handle, {}, option, pipe, &cancelling), ErrorCode::Cancelled);
    EXPECT_EQ(DetectPipe(data.handle, option, pipe, &cancelling), ErrorCode::Cancelled);
    // None of the four calls that failed or were cancelled may have added or removed anything.
    EXPECT_EQ(pipe.elements.size(), 1U);

    ProgressRecorder extracting, detecting;
    EXPECT_EQ(ExtractPipe(data.handle, {}, option, pipe, &extracting), ErrorCode::Success);
    EXPECT_EQ(DetectPipe(data.handle, option, pipe, &detecting), ErrorCode::Success);
    ASSERT_EQ(pipe.elements.size(), 3U);
    // Element 1 comes from ExtractPipe and element 2 from DetectPipe. Both describe the same pipe,
    // since neither call looks for duplicates of what the list already holds.
    EXPECT_LE(Deviation(pipe.elements[1], route.pipe()), spacing);
    EXPECT_LE(Deviation(pipe.elements[2], route.pipe()), spacing);
    EXPECT_TRUE(extracting.isComplete() && detecting.isComplete());
    EXPECT_EQ(extracting.messages.back(), "Pipe extracting");
    EXPECT_EQ(detecting.messages.back(), "Pipe detecting");
}

TEST(DetectPipe, StraightPiecesOfAllPipesAndNothingElse)
{
    const PipeRoute runs[] = {PipeRoute({0, 0, 0.5}, x, radius).straight(1).bend(y, bend).straight(0.8),
                              PipeRoute({0, 0.5, 0.5}, y, radius).straight(1)};
    Scene scene = Scan({runs[0], runs[1]});
    scene.addRectangle({-0.5, -0.5, 0}, {2, 0, 0}, {0, 2, 0});
    scene.addSphere({0.5, 1.0, 0.5}, 0.2);
    scene.shuffle();
    TestData data(scene.hostPoints());
    Pipe pipe;
    ASSERT_EQ(DetectPipe(data.handle, option, pipe, nullptr), ErrorCode::Success);
    // Two straight pieces of the first run and one of the second. The elbow, the floor and the
    // sphere add nothing.
    EXPECT_EQ(pipe.elements.size(), 3U);
    // The points of an elbow fit the pieces beside it for some way.
    for (const PipeRoute& run : runs) {
        // Front and back skip the elbow of the first run. The second run has one piece, which is
        // both.
        EXPECT_LE(Deviation(run.pipe().elements.front(), pipe), bend);
        EXPECT_LE(Deviation(run.pipe().elements.back(), pipe), bend);
    }

    Pipe again;
    // A second search of the same data must find the same pieces in the same order, with radii
    // that are equal to the last bit.
    ASSERT_EQ(DetectPipe(data.handle, option, again, nullptr), ErrorCode::Success);
    ASSERT_EQ(again.elements.size(), pipe.elements.size());
    for (std::size_t i = 0; i < again.elements.size(); ++i)
        EXPECT_EQ(again.elements[i].radius, pipe.elements[i].radius);
}

TEST(DetectPipe, AmongNoiseAsLargeAsThePointSpacing)
{
    const PipeRoute runs[] = {PipeRoute({0, 0.5, 0.5}, x, 0.1).straight(1.5),
                              PipeRoute({0.5, 1.5, 0.2}, z, 0.07).straight(1.2),
                              PipeRoute({0, 1, 1}, x, 0.15).straight(1)};
    // Built by hand because Scan uses the small noise. Here it is twenty times as large.
    Scene scene(spacing, spacing);
    for (const PipeRoute& run : runs)
        run.addTo(scene);
    scene.addRectangle({-0.5, 0, 0}, {2.5, 0, 0}, {0, 2, 0});
    scene.shuffle();
    TestData data(scene.hostPoints());
    Pipe pipe;
    ASSERT_EQ(DetectPipe(data.handle, {}, pipe, nullptr), ErrorCode::Success);
    EXPECT_EQ(pipe.elements.size(), 3U);
    for (const PipeRoute& run : runs)
        EXPECT_LE(Deviation(run.pipe().elements[0], pipe), 5.0 * spacing);
}

TEST(DetectPipe, NoneInNoisyCornersOfRooms)
{
    for (const unsigned seed : {5, 6, 7, 8}) {
        SCOPED_TRACE(seed);
        // The two rectangles share an edge along x. With noise as large as the spacing the fold
        // looks rounded, and a cylinder can nearly fit it.
        Scene scene(spacing, spacing, seed);
        scene.addRectangle({0, 0, 0}, {1.5, 0, 0}, {0, 0.6, 0});
        scene.addRectangle({0, 0, 0}, {1.5, 0, 0}, {0, 0, 0.6});
        scene.shuffle();
        TestData data(scene.hostPoints());
        Pipe pipe;
        // Finding no pipe is reported as Failed, not as Success with an empty list.
        EXPECT_EQ(DetectPipe(data.handle, {}, pipe, nullptr), ErrorCode::Failed);
    }
}

}  // namespace
}  // namespace Norvane::Ko
