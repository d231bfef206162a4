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
    PlaneSums sums, parts[3], joined;
    for (std::size_t i = 0; i < scene.size(); ++i) {
        sums.add(scene.points()[i]);
        parts[i < 100 ? 0 : 2].add(scene.points()[i]);
    }
    for (const PlaneSums& part : parts)
        joined.add(part);

    PlaneFitRecord expected;
    FitPlane(expected, scene.points().data(), scene.size());
    for (const PlaneSums& s : {sums, joined}) {
        RyGePoint3d centre;
        RyGeVector3d normal;
        s.fit(centre, normal);
        EXPECT_EQ(s.count(), scene.size());
        EXPECT_LE(centre.distanceTo(expected.centre), 1e-6);
        EXPECT_LE(normal.crossProduct(expected.normal).length(), 1e-9);
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
