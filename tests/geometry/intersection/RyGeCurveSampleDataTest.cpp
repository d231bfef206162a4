/*
 * Samples a parabola and a line and checks the positions, derivatives and search tree made from
 * them. While joined offsets are busy, the samples stay linked to their curve: a release leaves
 * them there, and a later build for the same interval gets the same object, moved to the frame
 * asked for. A change to the curve cuts the link.
 */
#include "norvane/geometry/intersection/RyGeCurveSampleData.h"

#include <gtest/gtest.h>

#include <cmath>

#include "norvane/geometry/lines/Lines.h"
#include "tests/support/FormulaCurve.h"

using namespace Norvane::Ko::detail;

namespace {

const RyGeInterval interval(0.0, 4.0);

/// y = x^2 in the plane x = 7, where y and z are the coordinates.
FormulaCurve Parabola()
{
    return {[](double t) -> std::array<RyGeVector3d, 4> {
                return {{{7, t, t * t}, {0, 1, 2 * t}, {0, 0, 2}, {}}};
            },
            interval.lower, interval.upper};
}

/// Turns y to x, z to y and x to z, then moves by `shift`.
SampleFrame FrameOfParabola(const RyGeVector3d& shift)
{
    // The constant x = 7 of the parabola becomes the height 7 + shift.z, which the two-dimensional
    // nodes leave out.
    SampleFrame frame{RyGeMatrix3d::makeTranslation(shift), 2, 7 + shift.z};
    for (int i = 0; i < 3; ++i) {
        frame.transform(i, i) = 0.0;
        frame.transform(i, (i + 1) % 3) = 1.0;
    }
    return frame;
}

std::vector<double> Node(const RyGeCurveSampleData& data, int i)
{
    const std::span<const double> node = data.samples.node(i);
    return {node.begin(), node.end()};
}

TEST(RyGeCurveSampleData, SamplesOfACurveInAPlane)
{
    const FormulaCurve parabola = Parabola();
    const auto data = BuildCurveSampleData(parabola, interval, FrameOfParabola({10, 20, 30}));
    EXPECT_EQ(data->samples.count(), 9);
    EXPECT_EQ(Node(*data, 0), (std::vector<double>{10, 20, 1, 0}));
    // Sample 6 is at t = 3: (7, 3, 9) becomes (3, 9) and, after the shift, (13, 29), with the
    // derivative (1, 6).
    EXPECT_EQ(Node(*data, 6), (std::vector<double>{13, 29, 1, 6}));
    EXPECT_EQ(data->root.middle, 4);
    EXPECT_EQ(data->root.last, 8);
    EXPECT_EQ(RyGeObjectLink::linksOf(parabola), nullptr);
}

TEST(RyGeCurveSampleData, StaysWithItsCurveWhileJoinedOffsetsAreBusy)
{
    FormulaCurve parabola = Parabola();
    const auto cached = [&] { return FindLink(parabola, RelationRule::samplesOfCurve) != nullptr; };
    RyGeJoinedOffsetBusy = true;
    auto data = BuildCurveSampleData(parabola, interval);
    const RyGeCurveSampleData* const first = data.get();
    CurveSearchNode& half = data->root.upperHalf();
    half.boundValid = ComputeOrientedBounds(data->samples, 3, half.first, half.last, 0.5, half.bound, 0.0);
    half.monotone = BuildTangentCone(data->samples, 3, half.first, half.last, half.cone);
    ASSERT_TRUE(half.boundValid && half.monotone);

    // Somebody who needs it at the same time gets another one.
    EXPECT_NE(BuildCurveSampleData(parabola, interval).get(), first);
    // False means the curve still holds the samples, so first and half stay valid for the checks
    // below.
    EXPECT_FALSE(ReleaseIfUnowned(std::move(data)));
    EXPECT_NE(BuildCurveSampleData(parabola, RyGeInterval(0.0, 3.0)).get(), first);

    // The next user has it in its own frame, with all that is known.
    for (const RyGeVector3d shift : {RyGeVector3d{10, 20, 30}, {-1, 0, 0}}) {
        data = BuildCurveSampleData(parabola, interval, FrameOfParabola(shift));
        ASSERT_EQ(data.get(), first);
        EXPECT_EQ(Node(*data, 6), (std::vector<double>{shift.x + 3, shift.y + 9, 1, 6}));
        // The upper half covers t from 2 to 4, so t = 3 is in its bound and t = 1 is not.
        const std::array<double, 2> inside = {shift.x + 3, shift.y + 9}, outside = {shift.x + 1, shift.y + 1};
        EXPECT_TRUE(half.bound.contains(inside.data(), 1e-9));
        EXPECT_FALSE(half.bound.contains(outside.data(), 1e-9));
        EXPECT_TRUE(half.monotone && half.cone.containsDirection({1, 6}, 1e-9));
        // Tangents of the upper half run from (1, 4) to (1, 8), far from the one at t = 0.
        EXPECT_FALSE(half.cone.containsDirection({1, 0}, 1e-9));
        ReleaseIfUnowned(std::move(data));
    }
    // Without a frame the dropped x = 7 must come back.
    data = BuildCurveSampleData(parabola, interval);
    EXPECT_EQ(Node(*data, 6), (std::vector<double>{7, 3, 9, 0, 1, 6}));
    ReleaseIfUnowned(std::move(data));

    EXPECT_TRUE(cached());
    parabola.translateBy({1, 0, 0});
    EXPECT_FALSE(cached());
    data = BuildCurveSampleData(parabola, interval);
    EXPECT_EQ(Node(*data, 0)[0], 8.0);
    NotifyModified(parabola);  // while somebody works with the samples
    EXPECT_FALSE(cached());
    // With the link already cut, no curve owns the samples, so the release reports true.
    EXPECT_TRUE(ReleaseIfUnowned(std::move(data)));
    RyGeJoinedOffsetBusy = false;
}

TEST(RyGeCurveSampleData, OfALineWithoutBounds)
{
    const RyGeLine3d line({1, 0, 0}, {1, 2, 0});
    const auto data = BuildCurveSampleData(line, line.getInterval());
    // The unbounded line is cut to parameters from -1e6 to 1e6, and its direction (0, 2, 0) takes
    // y to -2e6.
    EXPECT_EQ(Node(*data, 0), (std::vector<double>{1, -2e6, 0, 0, 2, 0}));
    EXPECT_EQ(data->root.range.upper, 1e6);
}

}  // namespace
