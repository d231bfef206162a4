/*
 * Checks points that are tied to a curve, plain positions, and the link an entity gets when its
 * external handle is asked for. A point on a curve is evaluated from the curve, its parameter and
 * a transform of its own, so it follows the curve as long as that lives. The tests move, swap and
 * delete curves in between to see which of these parts survive.
 */
#include "norvane/geometry/kernel/PointEntities.h"

#include <gtest/gtest.h>

#include <cmath>

#include "norvane/geometry/kernel/RyGeImpExternalObject.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/GlobalPlanesAndAxes.h"

using namespace Norvane::Ko::detail;

namespace {

TEST(PointEntities, PointFollowsItsCurve)
{
    auto line = std::make_unique<RyGeLine3d>(RyGePoint3d{1, 0, 0}, RyGePoint3d{1, 2, 0});
    RyGeImpPointOnCurve3d point(*line, 2.0);
    // The line advances by 2 in y per unit of parameter, so parameter 2 gives y = 4.
    EXPECT_EQ(point.point3d(), (RyGePoint3d{1, 4, 0}));
    // Moves the point alone. The shift is kept with the point and comes on top of later moves of
    // the curve: 1 + 5 in x, and still 1 in z.
    point.translateBy({0, 0, 1});
    EXPECT_EQ(point.point3d(), (RyGePoint3d{1, 4, 1}));
    EXPECT_EQ(line->evalPoint(2.0), (RyGePoint3d{1, 4, 0}));
    line->translateBy({5, 0, 0});
    EXPECT_EQ(point.point3d(), (RyGePoint3d{6, 4, 1}));

    // A link to another object that dies doesn't touch the curve.
    EXPECT_EQ(point.externalHandle(), nullptr);
    point.setParameter(3.0);
    EXPECT_EQ(point.point3d(), (RyGePoint3d{6, 6, 1}));

    const RyGeImpPointOnCurve3d copy = point;
    // The point loses its curve but keeps its last position, and so does the copy made before.
    // What needs a curve, such as the curvature, then fails.
    line.reset();
    EXPECT_EQ(point.curve(), nullptr);
    EXPECT_EQ(point.point3d(), (RyGePoint3d{6, 6, 1}));
    EXPECT_TRUE(copy.isEqualTo(point));
    double curvature;
    EXPECT_FALSE(point.curvature(curvature));

    // The parameter 3 carries over to the new curve, while the point's own shift of 1 in z is
    // dropped.
    point.setCurve(RyGeStaticYAxis);
    EXPECT_EQ(point.point3d(), (RyGePoint3d{0, 3, 0}));
}

TEST(PointEntities, PointMovesToAPartOfACurveThatLivesForIt)
{
    auto part = std::make_unique<RyGeLine3d>(RyGePoint3d{0, 0, 7}, RyGePoint3d{1, 0, 7});
    auto whole = std::make_unique<RyGeLine3d>();
    const RyGeLine3d& borrowed = *part;
    RyGeImpPointOnCurve3d point(*whole, 3.0);
    // The whole follows the part, and the point follows the whole. Once both are released, only
    // this chain keeps them alive.
    LinkObjects(*whole, *part, RelationRule::component);
    ReleaseIfUnowned(std::move(part));
    ReleaseIfUnowned(std::move(whole));
    // Letting go of the whole first would take the part down with it, so the point has to hold the
    // new curve before it drops the old one.
    point.setCurve(borrowed);
    EXPECT_EQ(point.point3d(), (RyGePoint3d{3, 0, 7}));
    // Assignment to itself must not release the curve that only this point keeps.
    point = *&point;
    EXPECT_EQ(point.curve(), &borrowed);
}

TEST(PointEntities, EqualityNeedsTheSameTransform)
{
    const RyGeLine3d line;
    RyGeImpPointOnCurve3d a(line, 1.0), b(RyGeStaticXAxis, 1.0);
    EXPECT_TRUE(a.isEqualTo(b));
    // A shift by nothing leaves the position as it is but still counts as a transform, so the
    // points differ until it is copied too.
    a.translateBy({0, 0, 0});
    EXPECT_FALSE(a.isEqualTo(b));
    b = a;
    EXPECT_TRUE(a.isEqualTo(b));
    EXPECT_TRUE(RyGeImpPointOnCurve3d().isOn({0, 0, 0}));
}

TEST(PointEntities, PositionKinds)
{
    const RyGeImpPosition3d inSpace({1, 2, 3}), inPlane({1, 2, 0}, -EntityKind::position2d);
    EXPECT_TRUE(inSpace.isKindOf(5, true) && inSpace.isKindOf(3, true) && !inSpace.isKindOf(4, true));
    // With signed kinds a position in the plane answers to 4 and 2 only among these. Without them
    // it passes for its counterparts in space, 5 and 3.
    EXPECT_TRUE(inPlane.isKindOf(4, true) && inPlane.isKindOf(2, true) && !inPlane.isKindOf(5, true));
    EXPECT_TRUE(inPlane.isKindOf(5, false) && inPlane.isKindOf(3, false));
    EXPECT_FALSE(inSpace.isEqualTo(inPlane));
}

TEST(ExternalTwin, GoesWhenItsEntityChanges)
{
    RyGeSegment3d segment({0, 0, 0}, {1, 0, 0});
    // Looks the link up afresh each time, as a pointer kept across a change may dangle.
    const auto twin = [&segment] { return FindLink(segment, RelationRule::externalTwin); };
    EXPECT_EQ(segment.externalHandle(), nullptr);
    const RyGeObjectLink* const first = twin();
    ASSERT_NE(first, nullptr);
    // The handle is null although the call leaves a link behind. A second call finds that link and
    // makes no other.
    EXPECT_EQ(segment.externalHandle(), nullptr);
    EXPECT_EQ(twin(), first);

    segment.setInterval(RyGeInterval(0.0, 0.5));
    EXPECT_EQ(twin(), nullptr);
    // The change above removed the link, so it has to be made again before the next kind of change
    // can be tested.
    segment.externalHandle();
    segment.translateBy({1, 0, 0});
    EXPECT_EQ(twin(), nullptr);
    segment.externalHandle();  // goes with the segment
}

}  // namespace
