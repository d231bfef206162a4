#include "norvane/core/fitting/PlaneSums.h"

#include <gtest/gtest.h>

#include "norvane/core/fitting/PlaneFit.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko::detail {
namespace {

TEST(PlaneSums, GivesThePlaneOfAllPointsAtOnce)
{
    Scene scene(0.05, 0.01);
    scene.addRectangle({500000, 5400000, 300}, {5, 1, 0}, {-1, 4, 2});
    PlaneSums sums;
    for (const RyGePoint3d& p : scene.points())
        sums.add(p);
    RyGePoint3d centre;
    RyGeVector3d normal;
    sums.fit(centre, normal);

    PlaneFitRecord expected;
    FitPlane(expected, scene.points().data(), scene.size());
    EXPECT_LE(centre.distanceTo(expected.centre), 1e-6);
    EXPECT_LE(normal.crossProduct(expected.normal).length(), 1e-9);
}

}  // namespace
}  // namespace Norvane::Ko::detail
