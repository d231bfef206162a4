#include "norvane/Algorithm/PrimitiveShape/RadiusStep.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Plants.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

constexpr ScanKind kinds[] = {ScanKind::oneTripod, ScanKind::severalTripods, ScanKind::thinnedTo1};

Scan ScanOf(const Plant& plant, unsigned seed)
{
    return TakeScan(plant.place, kinds[seed % 3], seed, {50'000, 100'000});
}

/// The radii of both pipes, larger first.
std::vector<double> RadiiOf(const Plant& plant)
{
    return {plant.pipes[0].radius, plant.pipes[1].radius};
}

void ExpectRadii(const Plant& plant, std::vector<double> radii)
{
    std::ranges::sort(radii, std::greater{});
    ASSERT_EQ(radii.size(), 2u);
    for (std::size_t i = 0; i < 2; ++i)
        EXPECT_NEAR(radii[i], RadiiOf(plant)[i], 0.003 + 0.03 * RadiiOf(plant)[i]);
}

TEST(RadiusStep, IsThereOnlyBetweenPipesOfDifferentSize)
{
    for (unsigned seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE(seed);
        const Plant plant(PlantKind::reducer, seed);
        const Scan scan = ScanOf(plant, seed);
        std::vector<RyGePoint3d> one, both;
        for (std::size_t i = 0; i < scan.points.size(); ++i) {
            const RyGePoint3d p = ToRyGePoint3d(scan.points[i]);
            if (scan.labels[i] == plant.pipes[0].label) one.push_back(p);
            if (scan.labels[i] >= plant.pipes[0].label && scan.labels[i] <= plant.pipes[1].label)
                both.push_back(p);
        }
        const auto stepOf = [&](const std::vector<RyGePoint3d>& points) {
            CylinderFitting fitter;
            fitter.SetData(points.data(), nullptr, points.size());
            fitter.initial.axis = scan.toHost(plant.pipes[0].direction());
            EXPECT_TRUE(fitter.FaithfulFitting());
            return detail::FindRadiusStep(fitter.cylinder, points);
        };
        EXPECT_FALSE(stepOf(one));
        const auto step = stepOf(both);
        ASSERT_TRUE(step);
        ExpectRadii(plant, {step->below.radius, step->above.radius});
    }
}

TEST(RadiusStep, PipesOnBothSidesOfAReducerAreFoundApart)
{
    for (unsigned seed = 0; seed < 6; ++seed) {
        SCOPED_TRACE(seed);
        const Plant plant(PlantKind::reducer, seed);
        TestData data(ScanOf(plant, seed).points);
        CylinderResult result;
        ASSERT_EQ(DetectCylinders(data.handle, {}, result, nullptr), ErrorCode::Success);
        std::vector<double> radii;
        for (const Cylinder& cylinder : result.cylinders)
            radii.push_back(cylinder.radius);
        ExpectRadii(plant, radii);

        Pipe pipe;
        ASSERT_EQ(DetectPipe(data.handle, {}, pipe, nullptr), ErrorCode::Success);
        radii.clear();
        for (const PipeElement& piece : pipe.elements)
            radii.push_back(piece.radius);
        ExpectRadii(plant, radii);
    }
}

}  // namespace
}  // namespace Norvane::Ko
