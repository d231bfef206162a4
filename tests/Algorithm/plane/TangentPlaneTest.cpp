/*
 * Fits planes to a tilted square of known normal at several sizes and places, and probes the
 * tolerances by which planes count as flat, equal or holding a point. The normal may come out on
 * either side, so comparisons with it drop the sign.
 */
#include "norvane/Algorithm/plane/TangentPlane.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/support/Scenes.h"

namespace {

/// Points of a tilted square, `wave` above and below it in turn.
std::vector<RyGePoint3d> TiltedSquare(double size, double wave, const RyGeVector3d& moved)
{
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < 400; ++i) {
        const double u = (i % 20) / 20.0 * size, v = (i / 20) / 20.0 * size;
        // Column plus row decides the sign, as on a chessboard, so the waves cancel out and the
        // fitted plane keeps the tilt of the square.
        const double height = (i + i / 20) % 2 == 0 ? wave : -wave;
        // Axes (0.6, 0, 0.8), (0, 1, 0) and (-0.8, 0, 0.6).
        points.push_back(RyGePoint3d{0.6 * u - 0.8 * height, v, 0.8 * u + 0.6 * height} + moved);
    }
    return points;
}

TEST(TangentPlane, FitsPointsAtAnyScaleAndPlace)
{
    for (const double size : {0.004, 2.0, 2000.0}) {
        for (const double place : {0.0, 5e6}) {
            SCOPED_TRACE(testing::Message() << size << " at " << place);
            TangentPlane plane(TiltedSquare(size, 0.05 * size, {place, place, place}));
            EXPECT_NEAR(std::abs(plane.GetNormal().dotProduct({-0.8, 0, 0.6})), 1.0, 1e-6);
            // For size 2 each point lies 0.1 off the plane and 0.1 is expected, so the value is a
            // distance and not its square.
            EXPECT_NEAR(plane.GetMeanSquareError(), 0.05 * size, 1e-4 * size + 1e-9 * place);
            // The offset is three times the unit normal (-0.8, 0, 0.6), hence the distance of 3.
            EXPECT_NEAR(std::abs(plane.SignDistance(plane.GetCenter() + RyGeVector3d{-2.4, 0, 1.8})), 3.0,
                        1e-5);
        }
    }
}

TEST(TangentPlane, TellsWhetherPointsAreFlatAndPlanesTheSame)
{
    TangentPlane plane;
    EXPECT_TRUE(plane.ExtractPlane(TiltedSquare(2.0, 0.05, {})));
    EXPECT_FALSE(plane.CheckPlanarity(TiltedSquare(2.0, 0.5, {})));
    EXPECT_FALSE(plane.ExtractPlane({}));
    EXPECT_EQ(plane.GetMeanSquareError(), 1.0);

    const TangentPlane level({0, 0, 2}, {0, 0, 1});
    // An offset of 0.09 with the normal reversed still counts as equal, while 0.2 doesn't, nor
    // does a tilt whose cosine is 0.8.
    EXPECT_TRUE(level.IsEaqualTo({{5, 5, 2.09}, {0, 0, -1}}));
    EXPECT_FALSE(level.IsEaqualTo({{0, 0, 2.2}, {0, 0, 1}}));
    EXPECT_FALSE(level.IsEaqualTo({{0, 0, 2}, {0, 0.6, 0.8}}));
    EXPECT_TRUE(level.IsOn({{0, 0, 2}, {0, 0, 1}}, {7, 7, 2.05}));
    EXPECT_FALSE(level.IsOn({{0, 0, 2}, {0, 0, 1}}, {7, 7, 2.15}));
}

}  // namespace
