/*
 * Joins loose lines and arcs into chains with RegularizeProfile and checks where their ends come
 * to lie. The curves are changed in place, connecting pieces are appended behind them, and
 * `sequences` receives the order in which the ends are passed. A PieceEnd divided by 2 is the
 * index of its curve in the list. Most tests build their input with Line, Arc and List, call
 * GapAfterJoining, and then inspect the altered curves by index, so the order given to List
 * matters.
 */
#include "norvane/Algorithm/profile/ProfileRegularizer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace Norvane::Ko::detail {
namespace {

constexpr double pi = std::numbers::pi;

std::unique_ptr<PrimitiveCurve> Line(const RyGePoint2d& a, const RyGePoint2d& b)
{
    return std::make_unique<LinePrimitive>(a, b);
}

// The angles are in radians and the arc runs counterclockwise, so `to` may be smaller than `from`
// when it passes through zero.
std::unique_ptr<PrimitiveCurve> Arc(const RyGePoint2d& centre, double radius, double from, double to)
{
    return std::make_unique<ArcPrimitive>(centre, radius, from, to);
}

// The curves are unique pointers and can't be copied out of an initializer list, so the fold moves
// them in one by one, from left to right.
template <class... Curves>
CurveList List(Curves... curves)
{
    CurveList list;
    (list.push_back(std::move(curves)), ...);
    return list;
}

constexpr double usualSpacing = 0.025;

/// Regularises with a join distance of 0.1 and answers the largest gap between successive ends of the first
/// chain.
double GapAfterJoining(CurveList& curves, double spacing = usualSpacing)
{
    std::vector<std::vector<PieceEnd>> sequences;
    EXPECT_TRUE(RegularizeProfile(curves, 0.1, 5.0, spacing, sequences));
    EXPECT_EQ(sequences.size(), 1u);
    const std::vector<PieceEnd>& chain = sequences.front();
    double gap = 0.0;
    for (std::size_t i = 1; i < chain.size(); ++i) {
        // Two successive ends of the same curve are joined by the curve itself and don't count as
        // a gap. In the order 1, 0, 3, 2 only the step from 0 to 3 is measured.
        if (chain[i] / 2 != chain[i - 1] / 2)
            gap = std::max(gap, PointOfEnd(curves, chain[i]).distanceTo(PointOfEnd(curves, chain[i - 1])));
    }
    return gap;
}

TEST(ProfileRegularizer, RectangleGetsItsCorners)
{
    CurveList curves = List(Line({0.05, 0}, {3.96, 0}), Line({4, 2.97}, {4, 0.02}), Line({0.01, 3}, {3.9, 3}),
                            Line({0, 0.04}, {0, 3.03}));
    GapAfterJoining(curves);
    ASSERT_EQ(curves.size(), 4u);
    for (const RyGePoint2d& corner : {RyGePoint2d{0, 0}, {4, 0}, {4, 3}, {0, 3}}) {
        int ends = 0;
        // Each comparison adds 0 or 1, so every corner has to be shared by exactly two of the
        // eight ends.
        for (PieceEnd end = 0; end < 8; ++end)
            ends += PointOfEnd(curves, end).distanceTo(corner) < 1e-9;
        EXPECT_EQ(ends, 2);
    }
}

TEST(ProfileRegularizer, DoorwayStaysOpenWhereverItLies)
{
    // Two walls end 0.45 apart, more than twice as far as a corner may lie from either.
    for (const double shift : {0.0, 0.05, 0.1, 0.15}) {
        // Only the far end of the first wall moves. The opening stays the same, so every shift has
        // to give the same answer.
        CurveList curves = List(Line({-2 - shift, 0}, {0, 0}), Line({0.35, 0.283}, {2, 0.283}));
        std::vector<std::vector<PieceEnd>> sequences;
        EXPECT_TRUE(RegularizeProfile(curves, 0.1, 5.0, usualSpacing, sequences));
        ASSERT_EQ(curves.size(), 2u) << shift;
        EXPECT_EQ(curves[0]->EndPoint(), (RyGePoint2d{0, 0})) << shift;
    }
}

TEST(ProfileRegularizer, ClosingAChainKeepsItsFirstCorner)
{
    // The lower side comes in two halves that are not quite parallel. The chain begins and closes with them.
    CurveList curves = List(Line({0.05, 0}, {2, 0}), Line({0, 0.04}, {0, 3.03}), Line({0.01, 3}, {3.9, 3}),
                            Line({4, 2.97}, {4, 0.02}), Line({3.96, 0}, {2.05, 0.08}));
    EXPECT_LE(GapAfterJoining(curves, 0.1), 1e-9);
    ASSERT_EQ(curves.size(), 5u);
    for (PieceEnd end = 0; end < 10; ++end) {
        // Every end needs a partner on another curve. This also covers the joint that closes the
        // ring, which GapAfterJoining leaves out, as it doesn't compare the last end with the
        // first.
        double nearest = 1.0;
        for (PieceEnd other = 0; other < 10; ++other) {
            if (other / 2 != end / 2)
                nearest = std::min(nearest, PointOfEnd(curves, end).distanceTo(PointOfEnd(curves, other)));
        }
        EXPECT_LE(nearest, 1e-9);
    }
}

TEST(ProfileRegularizer, FacesOfAThinWallStayApart)
{
    // The faces are 0.08 apart, less than the join distance of 0.1, yet they must not fall into
    // one line. Two connecting pieces are added and the faces keep their heights and nearly all
    // their length.
    CurveList curves = List(Line({0, 0}, {4, 0}), Line({3.98, 0.08}, {0.01, 0.08}));
    EXPECT_LE(GapAfterJoining(curves), 1e-9);
    ASSERT_EQ(curves.size(), 4u);
    for (const std::size_t face : {0, 1}) {
        EXPECT_NEAR(curves[face]->StartPoint().y, 0.08 * static_cast<double>(face), 1e-9);
        EXPECT_NEAR(curves[face]->EndPoint().y, 0.08 * static_cast<double>(face), 1e-9);
        EXPECT_GE(curves[face]->Length(), 3.9);
    }
}

TEST(ProfileRegularizer, LineMeetsArc)
{
    // The line stops 0.03 short of the circle and the arc ends 0.02 above the line. Prolonging
    // both leads to (-1, 0).
    CurveList curves = List(Line({-2, 0}, {-1.03, 0}), Arc({0, 0}, 1, pi / 2, pi - 0.02));
    EXPECT_LE(GapAfterJoining(curves), 1e-9);
    EXPECT_EQ(curves.size(), 2u);
    EXPECT_LE(curves[0]->EndPoint().distanceTo({-1, 0}), 1e-9);
}

TEST(ProfileRegularizer, LineMeetsArcWhereItComesNearest)
{
    // The lowest point of the circle is at y = 0.005, so the line at y = 0 never touches it. The
    // line's end has to move to that point, (0, 0.005).
    CurveList curves = List(Line({-2, 0}, {-0.1, 0}), Arc({0, 1.005}, 1, 0.1 - pi / 2, 0));
    EXPECT_LE(GapAfterJoining(curves), 1e-9);
    ASSERT_EQ(curves.size(), 2u);
    EXPECT_LE(curves[0]->EndPoint().distanceTo({0, 0.005}), 1e-9);
}

TEST(ProfileRegularizer, ArcsDontGoRoundToMeetALine)
{
    // The line crosses the circle far from the arc.
    CurveList curves = List(Line({0.9, -3}, {0.9, 0.3}), Arc({0, 0}, 1, 0.5, 1.5));
    EXPECT_LE(GapAfterJoining(curves), 1e-9);
    // The arc has length 1. Meeting the line at (0.9, 0.436) adds about 0.05, while the crossing
    // at y = -0.436 would add about 0.95 and break the limit.
    EXPECT_NEAR(curves[1]->Length(), 1.0, 0.2);

    // It would touch the circle behind the other end of the arc.
    CurveList bend = List(Line({2, 0}, {0.12, 0}), Arc({0, 1.0005}, 1, 0.03 - pi / 2, 0.1 - pi / 2));
    EXPECT_LE(GapAfterJoining(bend), 1e-9);
    // The arc is 0.07 long and the line arrives at its far end. Moving that end to the bottom of
    // the circle, which lies before the arc's start, would turn it into almost a full circle.
    EXPECT_LE(bend[1]->Length(), 0.1);
}

TEST(ProfileRegularizer, CirclesThatTouchStayWhole)
{
    // The circles touch at (1, 0), where each is open by 0.04. The ends are so close together that
    // moving one past the other would leave a sliver in place of a circle.
    CurveList pipes = List(Arc({0, 0}, 1, 0.02, 2 * pi - 0.02), Arc({2, 0}, 1, pi + 0.02, pi - 0.02));
    GapAfterJoining(pipes);
    EXPECT_NEAR(pipes[0]->Length(), 2 * pi, 0.05);
    EXPECT_NEAR(pipes[1]->Length(), 2 * pi, 0.05);
}

TEST(ProfileRegularizer, WhatDoesNotMeetIsBridged)
{
    // A step between parallel lines, and two circles apart.
    CurveList step = List(Line({0, 0}, {1, 0}), Line({1.05, 0.15}, {2, 0.15}));
    EXPECT_LE(GapAfterJoining(step), 1e-9);
    ASSERT_EQ(step.size(), 3u);
    // Parallel lines have no corner, so an upright piece of 0.15 is appended as the third curve.
    // It stands at x = 1.025, halfway between 1 and 1.05, and both lines are adjusted to it.
    EXPECT_NEAR(step[2]->Length(), 0.15, 1e-9);
    EXPECT_NEAR(step[2]->StartPoint().x, 1.025, 1e-9);

    CurveList circles = List(Arc({0, 0}, 1, 0, pi), Arc({2.1, 0}, 1, pi, 2 * pi));
    EXPECT_LE(GapAfterJoining(circles), 1e-9);
    ASSERT_EQ(circles.size(), 3u);
    // The arcs face each other at x = 1 and x = 1.1, so the connector measures 0.1.
    EXPECT_NEAR(circles[2]->Length(), 0.1, 1e-9);
}

TEST(ProfileRegularizer, LongStepsAreBridgedAroundAPlaneButNotInASection)
{
    for (const double longestConnector : {1.0, 0.2}) {
        CurveList curves = List(Line({0, 0}, {1, 0}), Line({1.05, 0.25}, {2, 0.25}));
        std::vector<std::vector<PieceEnd>> sequences;
        EXPECT_TRUE(RegularizeProfile(curves, 0.1, 5.0, usualSpacing, sequences, longestConnector));
        // The step is 0.25 high. A limit of 1.0 lets it be bridged at x = 1.025, while a limit of
        // 0.2 leaves it open and the first line keeps its end at 1.0.
        const bool isBridged = longestConnector == 1.0;
        EXPECT_EQ(curves.size(), isBridged ? 3u : 2u);
        EXPECT_NEAR(curves[0]->EndPoint().x, isBridged ? 1.025 : 1.0, 1e-9);
    }
}

TEST(ProfileRegularizer, NearlyParallelLinesBecomeOne)
{
    CurveList curves = List(Line({0, 0}, {1, 0.01}), Line({1.02, 0.03}, {2, 0.03}));
    EXPECT_LE(GapAfterJoining(curves), 1e-9);
    ASSERT_EQ(curves.size(), 2u);
    const RyGeVector2d a = curves[0]->EndPoint() - curves[0]->StartPoint(),
                       b = curves[1]->EndPoint() - curves[1]->StartPoint();
    // A cross product of zero means that both lines now share one direction. They remain two
    // curves.
    EXPECT_NEAR(a.x * b.y - a.y * b.x, 0.0, 1e-12);
}

TEST(ProfileRegularizer, LongLinesStayInPlaceBesideShortOnes)
{
    // What is left of a wall beside the back of a sofa.
    CurveList curves = List(Line({0, 0}, {0.2, 0}), Line({0.25, 0.09}, {2.25, 0.09}));
    EXPECT_LE(GapAfterJoining(curves), 1e-9);
    // The lines are 0.09 apart and one is ten times as long as the other. The long one must not
    // shift towards the short one.
    EXPECT_NEAR(curves[1]->StartPoint().y, 0.09, 1e-9);
    EXPECT_NEAR(curves[1]->EndPoint().y, 0.09, 1e-9);
}

TEST(ProfileRegularizer, LinesThatOnlySlopeAlikeStayInPlace)
{
    // A wall with a pilaster, and a road that falls off to both sides of its crown.
    CurveList wall = List(Line({0, 0}, {3, 0}), Line({3.02, 0.08}, {3.5, 0.08}), Line({3.52, 0}, {7, 0}));
    EXPECT_LE(GapAfterJoining(wall), 1e-9);
    // Three lines and two connectors make five: the pilaster stands out by 0.08 and is linked at
    // both sides, while the wall stays at y = 0.
    EXPECT_EQ(wall.size(), 5u);
    EXPECT_NEAR(wall[0]->EndPoint().y, 0.0, 1e-9);
    EXPECT_NEAR(wall[2]->StartPoint().y, 0.0, 1e-9);

    CurveList road = List(Line({-4, -0.1}, {-0.01, 0}), Line({0.01, 0}, {4, -0.1}));
    EXPECT_LE(GapAfterJoining(road), 1e-9);
    ASSERT_EQ(road.size(), 2u);
    // The slopes are about 0.025 up and 0.025 down. Laying both lines on a common one would lift
    // this outer end from -0.1.
    EXPECT_NEAR(road[1]->EndPoint().y, -0.1, 1e-9);
}

TEST(ProfileRegularizer, ParallelLinesInAnyDirection)
{
    // The product of equal unit directions may round above 1.
    for (int degrees = 0; degrees < 360; ++degrees) {
        const double angle = degrees * pi / 180.0;
        const RyGeVector2d along = {std::cos(angle), std::sin(angle)};
        const RyGePoint2d start = {3, 4};
        CurveList curves = List(Line(start, start + along), Line(start + 1.02 * along, start + 2.0 * along));
        EXPECT_LE(GapAfterJoining(curves), 1e-9) << degrees;
        EXPECT_EQ(curves.size(), 2u);
    }
}

TEST(ProfileRegularizer, SinglePiecesStayAlone)
{
    // Join distances of nearly zero and zero have to work too and leave each line as a sequence of
    // its own.
    for (const double joinDistance : {0.1, 1e-20, 0.0}) {
        CurveList curves = List(Line({0, 0}, {1, 0}), Line({5, 5}, {5, 6}));
        std::vector<std::vector<PieceEnd>> sequences;
        EXPECT_TRUE(RegularizeProfile(curves, joinDistance, 5.0, usualSpacing, sequences));
        EXPECT_EQ(sequences, (std::vector<std::vector<PieceEnd>>{{1, 0}, {3, 2}}));
    }
    CurveList none;
    std::vector<std::vector<PieceEnd>> sequences;
    EXPECT_TRUE(RegularizeProfile(none, 0.1, 5.0, usualSpacing, sequences));
    EXPECT_TRUE(sequences.empty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
