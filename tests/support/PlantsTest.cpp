/*
 * Checks over several seeds that the recorded parts of a plant fit together. Elbows must begin and
 * end where their two pipes do, turn by the angle between them and stay within one run; coil
 * pieces must follow each other upwards.
 */
#include "tests/support/Plants.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(Plants, ElbowsLeadFromPipeToPipe)
{
    std::size_t elbowCount = 0;
    for (const PlantKind kind : {PlantKind::skid, PlantKind::boilerRoom, PlantKind::rack}) {
        for (unsigned seed = 0; seed < 5; ++seed) {
            SCOPED_TRACE(seed);
            const Plant plant(kind, seed);
            EXPECT_GE(plant.pipes.size(), 4u);
            for (const Plant::Elbow& elbow : plant.elbows) {
                const Plant::Pipe &from = plant.pipes[elbow.from], &to = plant.pipes[elbow.to];
                EXPECT_LT(from.end.distanceTo(elbow.at(0.0)), 1e-9);
                EXPECT_LT(to.start.distanceTo(elbow.at(elbow.turn)), 1e-9);
                EXPECT_NEAR(from.direction().dotProduct(to.direction()), std::cos(elbow.turn), 1e-9);
                EXPECT_EQ(from.run, to.run);
            }
            elbowCount += plant.elbows.size();
        }
    }
    // Without this the loop above would also pass if no plant had an elbow.
    EXPECT_GT(elbowCount, 50u);
}

TEST(Plants, CoilsRiseWithoutGaps)
{
    for (unsigned seed = 0; seed < 5; ++seed) {
        SCOPED_TRACE(seed);
        const std::vector<Plant::Elbow> coil = Plant(PlantKind::skid, seed).coil;
        ASSERT_GT(coil.size(), 1u);
        for (std::size_t i = 1; i < coil.size(); ++i) {
            const RyGePoint3d end = coil[i - 1].at(coil[i - 1].turn);
            // Looser than for elbows, because the arcs touch the coil only at their middles and
            // miss each other slightly at the ends.
            EXPECT_LT(end.distanceTo(coil[i].at(0.0)), 1e-3);
            EXPECT_GT(coil[i].middle().z, coil[i - 1].middle().z);
        }
    }
}

}  // namespace
