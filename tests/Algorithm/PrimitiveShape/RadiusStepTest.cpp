/*
 * Checks on scans of two pipes joined by a reducer that the change of radius is noticed. The first
 * test fits one cylinder to labelled points and looks for a step along it; the second runs the
 * whole detection of cylinders and of a pipe, and compares the pieces with the plant. Results come
 * in the coordinates of the scan, so they are taken back to those of the plant before comparing.
 */
#include "norvane/Algorithm/PrimitiveShape/RadiusStep.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/PipeRoute.h"
#include "tests/support/Plants.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// From one tripod, or from several, thinned.
Scan ScanOf(const Plant& plant, unsigned seed)
{
    // Even seeds give the scan from one tripod and odd ones the thinned scan, so the six seeds of
    // each test cover both kinds three times.
    const ScanKind kind = seed % 2 == 0 ? ScanKind::oneTripod : ScanKind::thinnedTo1;
    return TakeScan(plant.place, kind, seed, {40'000, 80'000});
}

/// Both pipes have a piece, and none has another size than the pipe on which its middle lies.
void ExpectBothPipes(const Plant& plant, const Scan& scan, const std::vector<PipeElement>& pieces)
{
    // Shorter ones may lie on the reducer.
    constexpr double longestReducer = 0.2;
    std::vector<bool> isFound(2);
    for (const PipeElement& piece : pieces) {
        const RyGePoint3d start = scan.toPlace(ToPoint3d(StartOf(piece)));
        const RyGePoint3d end = scan.toPlace(ToPoint3d(EndOf(piece)));
        if (start.distanceTo(end) < longestReducer) continue;
        const RyGePoint3d middle = start + 0.5 * (end - start);
        // A middle farther from the start of the first pipe than that pipe is long belongs to the
        // second. The bool then serves as the index of the pipe.
        const bool isSecond = middle.distanceTo(plant.pipes[0].start) > plant.pipes[0].length();
        EXPECT_NEAR(piece.radius, plant.pipes[isSecond].radius, 0.004);
        isFound[isSecond] = true;
    }
    EXPECT_EQ(isFound, std::vector<bool>(2, true));
}

TEST(RadiusStep, IsThereOnlyBetweenPipesOfDifferentSize)
{
    for (unsigned seed = 0; seed < 6; ++seed) {
        SCOPED_TRACE(seed);
        const Plant plant(PlantKind::reducer, seed);
        const Scan scan = ScanOf(plant, seed);
        std::vector<RyGePoint3d> one, both;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            const RyGePoint3d p = ToRyGePoint3d(scan.points[i]);
            // One pipe alone must show no step. The range of labels below also takes in whatever
            // is labelled between the two pipes.
            if (scan.labels[i] == plant.pipes[0].label) one.push_back(p);
            if (scan.labels[i] >= plant.pipes[0].label && scan.labels[i] <= plant.pipes[1].label)
                both.push_back(p);
        }
        const auto stepOf = [&](const std::vector<RyGePoint3d>& points) {
            CylinderFitting fitter;
            fitter.SetData(points.data(), nullptr, points.size());
            // No normals are passed, so the fit starts from the known direction of the pipe,
            // turned into the coordinates of the scan.
            fitter.initial.axis = scan.toHost(plant.pipes[0].direction());
            EXPECT_TRUE(fitter.FaithfulFitting());
            return detail::FindRadiusStep(fitter.cylinder, points);
        };
        EXPECT_FALSE(stepOf(one));
        const auto step = stepOf(both);
        ASSERT_TRUE(step);
        // Which side is the narrower depends on the way the axis points, so the radii are sorted
        // first.
        const auto [smaller, larger] = std::minmax(step->below.radius, step->above.radius);
        EXPECT_NEAR(smaller, plant.pipes[1].radius, 0.004);
        EXPECT_NEAR(larger, plant.pipes[0].radius, 0.004);
    }
}

TEST(RadiusStep, PipesOnBothSidesOfAReducerAreFoundApart)
{
    for (unsigned seed = 0; seed < 6; ++seed) {
        SCOPED_TRACE(seed);
        const Plant plant(PlantKind::reducer, seed);
        const Scan scan = ScanOf(plant, seed);
        TestData data(scan.points);
        CylinderResult result;
        ASSERT_EQ(DetectCylinders(data.handle, {}, result, nullptr), ErrorCode::Success);
        std::vector<PipeElement> pieces;
        for (const Cylinder& cylinder : result.cylinders) {
            // The axis point is taken as the middle of the cylinder, with half the length to
            // either side. With a length of 2, the ends lie 1 before and 1 behind it.
            const RyGePoint3d middle = ToRyGePoint3d(cylinder.axisPoint);
            const RyGeVector3d half = 0.5 * cylinder.length * ToRyGeVector3d(cylinder.axis);
            PipeElement& piece = pieces.emplace_back();
            piece.kind = PipeElement::straight;
            piece.radius = cylinder.radius;
            piece.point = ToPoint3d(middle - half);
            // For a straight piece this holds the position of the end, not a direction.
            piece.vector = ToVector3d((middle + half).asVector());
        }
        ExpectBothPipes(plant, scan, pieces);

        Pipe pipe;
        ASSERT_EQ(DetectPipe(data.handle, {}, pipe, nullptr), ErrorCode::Success);
        ExpectBothPipes(plant, scan, pipe.elements);
    }
}

}  // namespace
}  // namespace Norvane::Ko
