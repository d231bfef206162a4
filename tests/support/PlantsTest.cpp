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
                const RyGeVector3d aside = elbow.normal.crossProduct(elbow.start);
                const RyGePoint3d end =
                    elbow.centre + std::cos(elbow.turn) * elbow.start + std::sin(elbow.turn) * aside;
                EXPECT_LT(from.end.distanceTo(elbow.centre + elbow.start), 1e-9);
                EXPECT_LT(to.start.distanceTo(end), 1e-9);
                EXPECT_NEAR(from.direction().dotProduct(to.direction()), std::cos(elbow.turn), 1e-9);
                EXPECT_EQ(from.run, to.run);
            }
            elbowCount += plant.elbows.size();
        }
    }
    EXPECT_GT(elbowCount, 50u);
}

}  // namespace
