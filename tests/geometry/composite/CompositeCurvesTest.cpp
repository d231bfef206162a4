/*
 * Exercises a curve joined from segments, arcs, polylines and splines, whose parameter is the
 * length travelled from its start. Several tests begin with the same flat way of length 5 + pi /
 * 2, so that expected parameters and points follow from simple sums. Others build closed outlines
 * to measure signed areas, join curves into new ones, or take pieces away until no length is left.
 * Splitting, reversing and transforming are checked through the ends and closest points of the
 * results.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;

using Segment = RyGeSegment3d;

/// East for 2, north for 3, then a quarter of a circle to the left.
RyGeImpCompositeCurve3d Path()
{
    // The pieces end at lengths 2, 5 and 5 + pi / 2. The arc starts at (2, 3, 0) heading north, so
    // it continues the second segment smoothly, and ends at (1, 4, 0).
    RyGeImpCompositeCurve3d path;
    path.append(Segment({0, 0, 0}, {2, 0, 0}));
    path.append(Segment({2, 0, 0}, {2, 3, 0}));
    path.append(RyGeCircularArc3d({1, 3, 0}, {0, 0, 1}, {1, 0, 0}, 1.0, 0.0, pi / 2));
    return path;
}

void ExpectPoint(const RyGePoint3d& p, const RyGePoint3d& expected, double tolerance = 1e-9)
{
    EXPECT_LE(p.distanceTo(expected), tolerance) << p.x << ' ' << p.y << ' ' << p.z;
}

}  // namespace

TEST(CompositeCurve, ParameterIsTheLengthOfTheWay)
{
    const RyGeImpCompositeCurve3d path = Path();
    ASSERT_EQ(path.componentCount(), 3);
    for (const auto& [i, position] : {std::pair(0, 0.0), {1, 2.0}, {2, 5.0}, {3, 5.0 + pi / 2}})
        EXPECT_NEAR(path.breakAt(i), position, 1e-9);

    RyGeVector3d derivs[2];
    // 3.5 lies 1.5 into the second segment, which starts at 2. Adding the derivative to the origin
    // turns it into a point that the same helper can compare.
    ExpectPoint(path.evalPointAndDerivs(3.5, derivs), {2, 1.5, 0});
    ExpectPoint(RyGeOrigin3d + derivs[0], {0, 1, 0});
    ExpectPoint(path.evalPointAndDerivs(5 + pi / 4, derivs), {1 + std::sqrt(0.5), 3 + std::sqrt(0.5), 0});
    EXPECT_NEAR(derivs[0].length(), 1.0, 1e-9);
    // With length as parameter the second derivative is the curvature, 1 for a circle of radius 1.
    EXPECT_NEAR(derivs[1].length(), 1.0, 1e-9);
    // Before its start the way goes on along the straight line of its first segment.
    ExpectPoint(path.evalPoint(-1), {-1, 0, 0});

    // The length is signed: going from 3.5 back to 0.5 counts as -3.
    EXPECT_NEAR(path.length(3.5, 0.5), -3.0, 1e-9);
    EXPECT_NEAR(path.paramAtLength(0.5, 3.0, true), 3.5, 1e-8);
    EXPECT_NEAR(path.paramAtLength(3.5, 3.0, false), 0.5, 1e-8);
    // A negative length turns the direction round, so 2 back from 3.5 gives 1.5.
    EXPECT_NEAR(path.paramAtLength(3.5, -2.0, true), 1.5, 1e-8);
    EXPECT_NEAR(path.paramAtLength(4.0, 1 + pi / 4, true), 5 + pi / 4, 1e-8);
    // Only 4.5 + pi / 2 is left ahead of 0.5, so a length of 9 stops at the end of the way, and
    // backwards at 0.
    EXPECT_NEAR(path.paramAtLength(0.5, 9.0, true), 5 + pi / 2, 1e-9);
    EXPECT_EQ(path.paramAtLength(0.5, 9.0, false), 0.0);
    const std::vector<double> corners = path.getBreakParams();
    // The joint at 5 is no break, because the arc takes over the direction of the segment.
    ASSERT_EQ(corners.size(), 1u);
    EXPECT_NEAR(corners[0], 2.0, 1e-9);
}

TEST(CompositeCurve, PiecesStayPieces)
{
    const RyGeImpCompositeCurve3d path = Path();
    const auto [first, second] = path.splitAtParam(2.0);
    ASSERT_TRUE(first && second);
    // Without its limit at the split the first piece would answer (2, 2, 0), which belongs to the
    // second.
    ExpectPoint(first->closestPointToPoint({5, 2, 0}), {2, 0, 0});
    ExpectPoint(second->closestPointToPoint({5, 2, 0}), {2, 2, 0});
    // A parameter outside the way yields no pieces.
    EXPECT_EQ(path.splitAtParam(-1.0).first, nullptr);

    first->translateBy({0, 0, 1});
    ExpectPoint(first->getIntervalWithEnds().end, {2, 0, 1});
    second->scaleBy(2.0, {2, 0, 0});
    ExpectPoint(second->getIntervalWithEnds().start, {2, 0, 0});
    // Scaling by 2 about (2, 0, 0) takes the old end (1, 4, 0) to 2 + 2 * (1 - 2) = 0 and 2 * 4 =
    // 8.
    ExpectPoint(second->getIntervalWithEnds().end, {0, 8, 0});
    second->reverseParam();
    ExpectPoint(second->getIntervalWithEnds().start, {0, 8, 0});
    ExpectPoint(second->getIntervalWithEnds().end, {2, 0, 0});

    RyGeImpCompositeCurve3d both;
    both.append(*first);
    both.append(*second);
    // One piece and two pieces make three: a composite is taken apart when appended, not nested.
    // The ends need not meet for that, as the first part stops at (2, 0, 1) and the second now
    // starts at (0, 8, 0).
    EXPECT_EQ(both.componentCount(), 3);
}

TEST(CompositeCurve, Shape)
{
    const RyGeImpCompositeCurve3d path = Path();
    RyGeImpPlanarEnt plane;
    ASSERT_TRUE(path.isPlanar(plane));
    // The normal may point either way, so only its size along z is compared.
    EXPECT_NEAR(std::abs(PlaneNormal(plane).z), 1.0, 1e-12);
    RyGeImpLinearEnt3d line;
    EXPECT_FALSE(path.isLinear(line));
    EXPECT_FALSE(path.isClosed());
    EXPECT_FALSE(path.isDegenerate());

    double param;
    ASSERT_TRUE(path.extremeParamAlong({0, 1, 0}, param));
    // The way is furthest north at the end of the arc, where y is 4.
    EXPECT_NEAR(param, 5 + pi / 2, 1e-9);
    RyGePoint3d low, high;
    RyGeBoundBlockGetMinMax(path.boundBlock(false), low, high);
    ExpectPoint(low, {0, 0, 0}, 1e-6);
    ExpectPoint(high, {2, 4, 0}, 1e-6);

    const std::vector<CurveSample> samples = path.sampleByChordTolerance(0.0, 5 + pi / 2, 1e-3);
    for (std::size_t i = 1; i < samples.size(); ++i) {
        // Equal neighbours would mean that a joint was sampled twice, once from each piece.
        EXPECT_GT(samples[i].parameter, samples[i - 1].parameter);
        ExpectPoint(path.evalPoint(samples[i].parameter), samples[i].point);
    }

    // Half a disc of radius 1 on a square.
    RyGeImpCompositeCurve3d arch;
    arch.append(Segment({1, 0, -2}, {1, 0, 0}));
    arch.append(RyGeCircularArc3d({0, 0, 0}, {0, -1, 0}, {1, 0, 0}, 1.0, 0.0, pi));
    arch.append(Segment({-1, 0, 0}, {-1, 0, -2}));
    double area;
    // The arch is open at the bottom, and the chord from its end to its start closes it. The
    // length is 2 + pi + 2, the area 2 * 2 for the square plus pi / 2 for the half disc.
    ASSERT_TRUE(arch.chordArea(0.0, 4 + pi, area));
    EXPECT_NEAR(std::abs(area), 4 + pi / 2, 1e-8);

    RyGeImpCompositeCurve3d skew = path;
    // The new segment starts at the end of the way but rises out of its plane.
    skew.append(Segment({1, 4, 0}, {1, 4, 1}));
    EXPECT_FALSE(skew.isPlanar(plane));
}

TEST(CompositeCurve, AreaTellsTheDirection)
{
    for (const double turn : {0.0, 0.1, 1.0}) {
        for (const RyGeVector3d shift : {RyGeZeroVector3d, RyGeVector3d{500000, 5200000, 300}}) {
            SCOPED_TRACE(testing::Message() << turn << ' ' << shift.x);
            RyGeImpCompositeCurve3d square;
            for (int i = 0; i < 4; ++i) {
                const auto corner = [&](int k) {
                    const double angle = turn + k * pi / 2;
                    // Corners at the distance sqrt(0.5) from the centre give sides of length 1.
                    // They follow each other counter-clockwise seen from above, which makes the
                    // area positive.
                    return RyGeOrigin3d + shift +
                           std::sqrt(0.5) * RyGeVector3d{std::cos(angle), std::sin(angle), 0};
                };
                square.append(Segment(corner(i), corner(i + 1)));
            }
            double area;
            ASSERT_TRUE(square.chordArea(0.0, square.breakAt(4), area));
            EXPECT_NEAR(area, 1.0, 1e-8);
            // Reversing keeps the shape and the length, so only the sign of the area may change.
            square.reverseParam();
            ASSERT_TRUE(square.chordArea(0.0, square.breakAt(4), area));
            EXPECT_NEAR(area, -1.0, 1e-8);
        }
    }
}

TEST(CompositeCurve, RoundedCoordinatesHavePlaneAndArea)
{
    // A facade with an arched top on survey coordinates. One corner is none but for the rounding.
    const RyGeVector3d along = {std::cos(0.3), std::sin(0.3), 0}, up = {0, 0, 1};
    const RyGePoint3d corner = {500000.1, 5200000.2, 300.3};
    const auto place = [&](double x, double z) { return corner + x * along + z * up; };
    // The bend lies in the plane of the facade, but y near 5200000 is rounded in steps of about
    // 1e-9. A normal taken from the first corner alone would therefore be mostly rounding error
    // for the smaller bends. The area changes by at most 12 * 1e-7 / 2 = 6e-7, well within the
    // tolerance below.
    for (const double bend : {0.0, 1e-12, 1e-9, 1e-7}) {
        SCOPED_TRACE(bend);
        RyGeImpCompositeCurve3d facade;
        facade.append(Segment(place(0, 0), place(5, bend)));
        facade.append(Segment(place(5, bend), place(12, 0)));
        facade.append(Segment(place(12, 0), place(12, 6)));
        const RyGePoint3d right[] = {place(12, 6), place(10, 8), place(6, 8)};
        const RyGePoint3d left[] = {place(6, 8), place(2, 8), place(0, 6)};
        facade.append(RyGeImpNurbCurve3d(right));
        facade.append(RyGeImpNurbCurve3d(left));
        facade.append(Segment(place(0, 6), place(0, 0)));
        RyGeImpPlanarEnt plane;
        ASSERT_TRUE(facade.isPlanar(plane));
        EXPECT_NEAR(PlaneNormal(plane).dotProduct(along), 0, 1e-6);
        double area;
        ASSERT_TRUE(facade.chordArea(0.0, facade.breakAt(6), area));
        // What lies below the chords of the arches, and two thirds of the two triangles above them.
        EXPECT_NEAR(std::abs(area), 84 + 2.0 / 3 * (4 + 4), 1e-5);
    }
}

TEST(CompositeCurve, Joins)
{
    // Two segments on one line become a single linear entity instead of a composite of two pieces.
    const auto one = Segment({0, 0, 0}, {1, 0, 0}).joinWith(Segment({1, 0, 0}, {3, 0, 0}));
    ASSERT_TRUE(one && one->isKindOf(EntityKind::linearEntity, false));
    ExpectPoint(one->getIntervalWithEnds().end, {3, 0, 0});

    const RyGePoint3d vertices[] = {{3, 0, 0}, {3, 1, 0}, {4, 1, 0}};
    const auto two = one->joinWith(RyGeImpPolyline3d(vertices));
    ASSERT_TRUE(two && two->isKindOf(EntityKind::compositeCurve, false));
    EXPECT_NEAR(RyGeCurveLength(*two), 5.0, 1e-9);
    EXPECT_EQ(two->joinWith(RyGeImpLinearEnt3d()), nullptr);

    // A segment also merges with the first one of the other curve, unless that begins later.
    const RyGeSegment3d before({-1, 0, 0}, {0, 0, 0});
    RyGeImpCompositeCurve3d path;
    path.append(Segment({0, 0, 0}, {1, 0, 0}));
    path.append(Segment({1, 0, 0}, {1, 1, 0}));
    // Refers to the path itself, so the interval set below changes what the next call joins.
    const auto componentCount = [&] {
        return static_cast<const RyGeImpCompositeCurve3d&>(*before.joinWith(path)).componentCount();
    };
    EXPECT_EQ(componentCount(), 2);
    path.setInterval({0.5, 2.0});
    // The path now starts at (0.5, 0, 0), away from the end of the segment. Merging would fill
    // that gap, so the pieces stay apart and the length is 1 + 1.5.
    EXPECT_EQ(componentCount(), 3);
    EXPECT_EQ(RyGeCurveLength(*before.joinWith(path)), 2.5);

    const auto back = two->joinWith(Segment({4, 1, 0}, {0, 0, 0}));
    EXPECT_TRUE(back->isClosed());
    const auto copy = CopyOf<RyGeImpCurve3d>(*back);
    EXPECT_TRUE(copy->isEqualTo(*back));
    EXPECT_FALSE(copy->isEqualTo(*two));
}

TEST(CompositeCurve, Components)
{
    const RyGePoint3d vertices[] = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}};
    const RyGeImpPolyline3d polyline(vertices);
    EXPECT_EQ(polyline.getComponentCurves().size(), 2u);
    // A curve that is a single piece reports no components, not itself.
    EXPECT_TRUE(Segment({0, 0, 0}, {1, 0, 0}).getComponentCurves().empty());

    RyGeImpCompositeCurve3d path;
    path.append(polyline);
    path.append(RyGeCircularArc3d({1, 3, 0}, {0, 0, 1}, {1, 0, 0}, 1.0, 0.0, pi / 2));
    // The polyline counts as one piece here, so the first break is at its full length 2 + 3.
    EXPECT_NEAR(path.breakAt(1), 5.0, 1e-9);
    path.setInterval({1.0, 5.5});
    const auto components = path.getComponentCurves();
    // The component curves go one level deeper than the pieces: two sides of the polyline and the
    // arc. The first and the last are cut to the interval, so they start at 1.0 and end at 5.5.
    ASSERT_EQ(components.size(), 3u);
    ExpectPoint(components[0]->getIntervalWithEnds().start, {1, 0, 0});
    ExpectPoint(components[1]->getIntervalWithEnds().end, {2, 3, 0});
    ExpectPoint(components[2]->getIntervalWithEnds().end, path.evalPoint(5.5));
}

TEST(CompositeCurve, WithoutLength)
{
    RyGeImpCompositeCurve3d empty;
    empty.append(Segment({1, 1, 1}, {1, 1, 1}));
    // A segment without length is not taken in, so the curve stays empty and the calls below have
    // to cope with no pieces at all.
    EXPECT_EQ(empty.componentCount(), 0);
    ExpectPoint(empty.evalPoint(0.5), {0, 0, 0});
    ExpectPoint(empty.closestPointToPoint({1, 2, 3}), {0, 0, 0});
    EXPECT_TRUE(empty.isDegenerate());
    EXPECT_EQ(empty.length(0, 1), 0.0);
    // With nothing to travel along, the starting parameter comes back unchanged.
    EXPECT_EQ(empty.paramAtLength(-1, 2, true), -1.0);
    RyGeImpPlanarEnt plane;
    double param;
    EXPECT_FALSE(empty.isPlanar(plane));
    EXPECT_FALSE(empty.extremeParamAlong({1, 0, 0}, param));
    EXPECT_TRUE(empty.getBreakParams().empty());

    RyGeImpCompositeCurve3d flattened = Path();
    flattened.transformBy(RyGeMatrix3d::makeScaling(0.0, {1, 2, 3}));
    // Scaling by 0 collapses the way to the fixed point of the scaling, which must still be a
    // point that can be evaluated.
    ExpectPoint(flattened.evalPoint(0.0), {1, 2, 3});
    EXPECT_EQ(flattened.getClosestPointToPoint({5, 5, 5}).parameter, 0.0);

    RyGeImpCompositeCurve3d seenAlongX = Path();
    // Taken before the projection, which alters the curve in place.
    const RyGePoint3d end = seenAlongX.getIntervalWithEnds().end;
    // The first segment runs along x and loses its length in this view, while the others keep
    // theirs at least in part. The end must still be that of the arc.
    seenAlongX.transformBy(RyGeMatrix3d::makeParallelProjection({{}, {1, 0, 0}}, {1, 0, 0}));
    ExpectPoint(seenAlongX.getIntervalWithEnds().end, {0, end.y, end.z});
}
