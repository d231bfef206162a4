/*
 * Checks makeOffsetCurve, which moves the sides of a curve one by one and joins them at the
 * corners, leaving loops at inner corners in place. OffsetOf runs it and hands out the result as a
 * composite curve, so that tests can look at components, marks and the ranges that run backwards.
 * Lengths are compared with values from plain geometry. A positive distance lies to the left of
 * the direction of travel, seen from the tip of up. The spike test goes on to
 * getJoinedOffsetCurves, where such loops are gone.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
constexpr RyGeVector3d up = {0, 0, 1};

using Vertices = std::vector<RyGePoint3d>;

std::unique_ptr<RyGeImpCompositeCurve3d> OffsetOf(const RyGeImpCurve3d& curve, double distance,
                                                  OffsetCorner corner = OffsetCorner::arc,
                                                  std::vector<RyGeInterval>* backward = nullptr)
{
    CurveOffset offset = curve.makeOffsetCurve(distance, up, corner);
    // The result may be a point, as for a circle moved onto its centre, so its kind is checked
    // before the cast. Callers have to test for null.
    if (!offset.entity || !offset.entity->isKindOf(EntityKind::compositeCurve, false)) return nullptr;
    if (backward != nullptr) *backward = offset.backward;
    // release() hands the entity over to the new pointer; otherwise it would be deleted together
    // with the local offset.
    return std::unique_ptr<RyGeImpCompositeCurve3d>(
        static_cast<RyGeImpCompositeCurve3d*>(offset.entity.release()));
}

/// The widest gap between one component and the next one.
double WidestGap(const RyGeImpCompositeCurve3d& curve, bool isClosed)
{
    double widest = 0.0;
    const int count = curve.componentCount();
    // A closed curve gets one more round, which compares the last end with the first start: with 4
    // components i goes to 3, and (3 + 1) % 4 is 0. An open curve stops at i = 2.
    for (int i = 0; i + 1 < count + isClosed; ++i) {
        const RyGePoint3d end = curve.componentAt(i).getIntervalWithEnds().end;
        widest =
            std::max(widest, end.distanceTo(curve.componentAt((i + 1) % count).getIntervalWithEnds().start));
    }
    return widest;
}

}  // namespace

TEST(CompositeOffset, Corners)
{
    const RyGeImpPolyline3d path(Vertices{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}});
    struct Case {
        const char* what;
        double distance;
        OffsetCorner corner;
        int components;
        double length;
        RyGePoint3d behindCorner;
    };
    // The path turns left by a right angle, so -1 lies outside the corner and 1 inside. To the 20
    // of both sides the arc adds pi / 2, the chamfer 4 * tan(pi / 8) = 1.657, the extension 2 *
    // tan(pi / 4) = 2 and the open corner nothing. Inside, an arc joins the sides although an
    // extension was asked for.
    const Case cases[] = {
        {"around", -1, OffsetCorner::arc, 3, 20 + pi / 2, {11, 0, 0}},
        {"chamfer", -1, OffsetCorner::chamfer, 3, 21.656854249492381, {11, 1 - std::sqrt(2.0), 0}},
        {"extension", -1, OffsetCorner::extension, 2, 22, {11, -1, 0}},
        {"open", -1, OffsetCorner::open, 2, 20, {11, 0, 0}},
        {"inside there is a loop", 1, OffsetCorner::extension, 3, 20 + pi / 2, {9, 0, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const auto offset = OffsetOf(path, c.distance, c.corner);
        ASSERT_TRUE(offset);
        ASSERT_EQ(offset->componentCount(), c.components);
        EXPECT_NEAR(RyGeCurveLength(*offset), c.length, 1e-9);
        EXPECT_TRUE(offset->componentAt(c.components - 1)
                        .getIntervalWithEnds()
                        .start.isEqualTo(c.behindCorner, {1e-9}));
        // Only the arc that closes a loop inside the corner carries the mark; the piece after the
        // first side is unmarked in the other cases.
        EXPECT_EQ(offset->markAt(1), c.distance > 0 ? ComponentMark::loopArc : ComponentMark::none);
        EXPECT_EQ(offset->getLinkedCurve(), &path);
    }
}

TEST(CompositeOffset, StaysInThePlaneAtTinySides)
{
    // Rounding tilts a side as short as that by a hundredth.
    const RyGeMatrix3d place = RyGeMatrix3d::makeTranslation({512345.678, 5234567.891, 300})
                                   .productOf(RyGeMatrix3d::makeRotation(1, {1, 2, 3}, {}));
    std::vector<RyGePoint3d> points = {{0, 0, 0}, {10, 0, 0}, {10, 1e-7, 0}, {0, 10, 0}};
    // At coordinates of 5.2 million neighbouring doubles are about 1e-9 apart, which is a
    // hundredth of the side of 1e-7. A plane taken from that side instead of the given normal
    // would be off by as much.
    for (RyGePoint3d& p : points)
        p = place * p;
    const RyGeVector3d normal = place * RyGeVector3d{0, 0, 1};
    const CurveOffset offset = RyGeImpPolyline3d(points).makeOffsetCurve(-2, normal);
    ASSERT_TRUE(offset.entity);
    const auto& curve = static_cast<const RyGeImpCurve3d&>(*offset.entity);
    const RyGeInterval interval = curve.getInterval();
    // With a distance of 2, a tilt of a hundredth would lift points by about 0.02, far more than
    // the 1e-7 allowed here.
    for (int i = 0; i <= 100; ++i) {
        const RyGePoint3d p = curve.evalPoint(std::lerp(interval.lower, interval.upper, 0.01 * i));
        EXPECT_NEAR((p - points[0]).dotProduct(normal), 0, 1e-7);
    }
}

TEST(CompositeOffset, LeadsAroundTheEndOfAWayThereAndBack)
{
    const RyGeImpPolyline3d path(Vertices{{0, 0, 0}, {10, 0, 0}, {0, 0, 0}});
    for (const double distance : {-1.0, 1.0}) {
        const auto offset = OffsetOf(path, distance);
        ASSERT_TRUE(offset && offset->componentCount() >= 3);
        // After the moved side of length 10 comes a half circle of radius 1 and length pi. Its
        // middle, at 10 + pi / 2, is the point straight ahead of the tip, on whichever side the
        // offset runs.
        EXPECT_TRUE(offset->evalPoint(10 + pi / 2).isEqualTo({11, 0, 0}, {1e-9})) << distance;
    }
}

TEST(CompositeOffset, OutlinesWithASpikeKeepTheirShape)
{
    // A square of side 10 with a spike of length 4 that has no width.
    const auto square = [](double tip) {
        return RyGeImpPolyline3d(Vertices{
            {0, 0, 0}, {5, 0, 0}, {5, tip, 0}, {5, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
    };
    // For a distance of 1: the two flanks are 4 - 1 = 3 long each, the tip takes a half circle of
    // length pi, and the straight side loses the 2 between the flanks.
    const double aroundSpike = 2 * 3 + pi - 2;  // more than without it
    struct Case {
        double tip, distance, length;
    };
    // A tip at -4 points out of the square and one at 4 into it. The spike therefore only counts
    // where the offset runs on its side; in the other two cases the length is that of a plain
    // square, 4 * 8 or 40 + 2 * pi.
    const Case cases[] = {
        {-4, 1, 32}, {-4, -1, 40 + 2 * pi + aroundSpike}, {4, 1, 32 + aroundSpike}, {4, -1, 40 + 2 * pi}};
    for (const auto& [tip, distance, length] : cases) {
        SCOPED_TRACE(testing::Message() << tip << " by " << distance);
        const auto outlines = square(tip).getJoinedOffsetCurves(distance, up);
        ASSERT_EQ(outlines.size(), 1u);
        EXPECT_NEAR(RyGeCurveLength(*outlines[0]), length, 1e-8);
    }
}

TEST(CompositeOffset, ClosesAnyPolygon)
{
    std::mt19937 random(3);
    std::uniform_real_distribution<double> anywhere(0.0, 10.0), aside(-2.0, 2.0);
    for (int i = 0; i < 200; ++i) {
        SCOPED_TRACE(i);
        // Odd rounds lie millions away from the origin, where coordinates keep fewer digits after
        // the point.
        const double shift = i % 2 * 5.2e6;
        Vertices vertices(3 + i % 9);
        for (RyGePoint3d& vertex : vertices)
            vertex = {anywhere(random) + shift, anywhere(random) + 0.1 * shift, 0};
        vertices.push_back(vertices[0]);
        const double distance = aside(random);

        // The sum below has no branch for open corners, so the values 0 to 2 have to be the other
        // three kinds.
        const auto corner = static_cast<OffsetCorner>(i % 3);
        const int count = static_cast<int>(vertices.size()) - 1;
        double length = 0.0;
        for (int k = 0; k < count; ++k) {
            const RyGeVector3d side = vertices[k + 1] - vertices[k];
            // The vertex after the last corner is found by wrapping round: with 3 corners, k = 2
            // gives vertices[1] - vertices[3], and vertices[3] repeats vertices[0].
            const RyGeVector3d next = vertices[(k + 1) % count + 1] - vertices[k + 1];
            const double turn = std::atan2(side.crossProduct(next).z, side.dotProduct(next));
            const double angle = std::abs(turn), radius = std::abs(distance);
            // Turn is positive to the left, so equal signs mean that the offset runs inside the
            // corner. There the sides overlap and an arc closes the loop, whatever corner was
            // asked for.
            const bool isLoop = turn * distance > 0.0;
            length += side.length();
            // An extension grows with tan(angle / 2), without bound as the path turns back on
            // itself. Within 1e-3 of a full reversal an arc is expected instead.
            const bool isTooSharp = corner == OffsetCorner::extension && pi - angle < 1e-3;
            if (isLoop || isTooSharp || corner == OffsetCorner::arc)
                length += radius * angle;
            else if (corner == OffsetCorner::chamfer)
                length += 4.0 * radius * std::tan(angle / 4.0);
            else
                length += 2.0 * radius * std::tan(angle / 2.0);
        }
        const auto offset = OffsetOf(RyGeImpPolyline3d(vertices), distance, corner);
        ASSERT_TRUE(offset);
        EXPECT_NEAR(RyGeCurveLength(*offset) / length, 1.0, 1e-6);
        EXPECT_LT(WidestGap(*offset, true), 1e-8 * (1.0 + length));
    }
}

TEST(CompositeOffset, Arcs)
{
    // A stadium: 4 long, ends with a radius of 1.
    RyGeImpCompositeCurve3d stadium;
    stadium.append(RyGeSegment3d({0, -1, 0}, {4, -1, 0}));
    stadium.append(RyGeCircularArc3d({4, 0, 0}, up, {0, -1, 0}, 1.0, 0.0, pi));
    stadium.append(RyGeSegment3d({4, 1, 0}, {0, 1, 0}));
    stadium.append(RyGeCircularArc3d({0, 0, 0}, up, {0, 1, 0}, 1.0, 0.0, pi));

    std::vector<RyGeInterval> backward;
    // The stadium runs anticlockwise, so -2 lies outside and the half circles grow to radius 3,
    // with a length of 3 * pi each.
    const auto outside = OffsetOf(stadium, -2.0, OffsetCorner::arc, &backward);
    ASSERT_TRUE(outside);
    EXPECT_EQ(outside->componentCount(), 4);
    EXPECT_NEAR(RyGeCurveLength(*outside), 8 + 6 * pi, 1e-9);
    EXPECT_TRUE(backward.empty());

    // On the other side of their centres the arcs run backwards.
    const auto inside = OffsetOf(stadium, 1.5, OffsetCorner::extension, &backward);
    ASSERT_TRUE(inside);
    // A radius of 1 moved by 1.5 leaves 0.5 beyond the centre, so each half circle is pi / 2 long.
    // The first one follows the side of length 4, which gives the backward range from 4 to 4 + pi
    // / 2.
    EXPECT_NEAR(RyGeCurveLength(*inside), 8 + pi, 1e-9);
    ASSERT_EQ(backward.size(), 2u);
    EXPECT_NEAR(backward[0].lower, 4.0, 1e-9);
    EXPECT_NEAR(backward[0].upper, 4 + pi / 2, 1e-9);

    // On their centres nothing is left of them.
    const auto middle = OffsetOf(stadium, 1.0);
    ASSERT_TRUE(middle);
    EXPECT_NEAR(RyGeCurveLength(*middle), 8.0, 1e-9);

    RyGeImpCompositeCurve3d circle;
    circle.append(RyGeCircularArc3d({1, 2, 0}, up, {1, 0, 0}, 3.0, 0.0, 2 * pi));
    // A full circle moved by its own radius shrinks to its centre and comes back as a point.
    // OffsetOf would turn that into null, so the call is made directly.
    const CurveOffset centre = circle.makeOffsetCurve(3.0, up);
    ASSERT_TRUE(centre.entity && centre.entity->isKindOf(EntityKind::pointEntity, false));
    EXPECT_TRUE(static_cast<const RyGeImpPointEnt3d&>(*centre.entity).point3d().isEqualTo({1, 2, 0}, {1e-9}));
}

TEST(CompositeOffset, StaysWhenTheCurveGoes)
{
    const Vertices loop = {{0, 0, 0}, {6, 4, 0}, {-2, 4, 0}, {0, 0, 0}};
    auto path = std::make_unique<RyGeImpCompositeCurve3d>();
    path->append(RyGeImpNurbCurve3d(loop));  // closed by a corner
    const auto offset = OffsetOf(*path, -0.5);
    ASSERT_TRUE(offset);
    EXPECT_LT(WidestGap(*offset, true), 1e-9);
    // This point is the reference for the rest of the test: it must stay where it is while the
    // path is moved and then deleted.
    const RyGePoint3d point = offset->evalPoint(3.0);
    EXPECT_NEAR(path->distanceToPoint(point), 0.5, 1e-8);

    const auto copy = CopyOf<RyGeImpCurve3d>(*offset);
    path->translateBy({5, 0, 0});
    EXPECT_TRUE(offset->evalPoint(3.0).isEqualTo(point));
    path.reset();
    EXPECT_TRUE(offset->evalPoint(3.0).isEqualTo(point));
    // The offset links to its curve while that exists, so the link has to be cleared when the
    // curve is deleted.
    EXPECT_EQ(offset->getLinkedCurve(), nullptr);
    EXPECT_TRUE(copy->evalPoint(3.0).isEqualTo(point));
}
