/*
 * Checks that a plane frame's written 4x4 matrix, applied through ToWorld, agrees to 1e-8 with
 * lifting the plane coordinates and stepping the offset along w.
 */
#include "norvane/api/Records.h"

#include <gtest/gtest.h>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko {
namespace {

TEST(Records, PointsOfAPlaneHaveAPlaceInTheWorld)
{
    const detail::PlaneFrame frame({500000, 5000000, 100}, RyGeVector3d{0.3, -2, 1}.normalized());
    double matrix[16];
    frame.writeTransform(matrix);
    const RyGePoint3d expected = frame.lift({0.5, -2}) + 0.25 * frame.w;
    EXPECT_LT(expected.distanceTo(ToRyGePoint3d(ToWorld(matrix, {0.5, -2}, 0.25))), 1e-8);
}

}  // namespace
}  // namespace Norvane::Ko
