/*
 * Exercises curves that lie at a signed distance beside a base curve, and the makeOffsetCurve call
 * that picks an entity for such a curve. An offset refers to its base instead of copying it, but
 * carries its own transformation, reversal and interval, so a later change of the base shows
 * through all of these. The side is that of normal × direction of travel: with the normal up, a
 * positive distance lies to the left. The helpers supply curves with known parameters, and the
 * tests compare against hand-worked numbers, finite differences or dense sampling.
 * FindOffsetCuspParams and the backward list of a CurveOffset tell where an offset runs against
 * its base.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/offset/OffsetCusps.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;

namespace {

using Offset = RyGeImpOffsetCurve3d;
// With keep, an offset of an offset refers to the offset it was given. Without it, the new one
// refers to the curve beneath, as the baseCurve() checks in ChainsAreOneOffset show.
constexpr auto keep = Offset::Nesting::keep;
constexpr double pi = std::numbers::pi;
constexpr RyGeVector3d up = {0, 0, 1};

/// Counterclockwise from (radius, 0).
RyGeImpNurbCurve3d NurbCircle(double radius)
{
    // A quadratic rational piece gives an exact quarter circle when its middle weight is the
    // cosine of half the angle, here cos 45° = sqrt(0.5).
    const double r = radius, w = std::sqrt(0.5);
    const RyGePoint3d points[] = {{r, 0, 0},   {r, r, 0},  {0, r, 0},  {-r, r, 0}, {-r, 0, 0},
                                  {-r, -r, 0}, {0, -r, 0}, {r, -r, 0}, {r, 0, 0}};
    const double weights[] = {1, w, 1, w, 1, w, 1, w, 1};
    // Each quarter takes one unit of the parameter, so 0, 1, 2 and 3 fall on the axes and 2 is
    // (-radius, 0). Other tests rely on this.
    return {2, RyGeKnotVector({0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}), points, weights};
}

/// (t, t^2) from -2 to 2.
RyGeImpNurbCurve3d Parabola()
{
    // The middle point is where the end tangents meet: the slope at -2 is -4, which leads from
    // (-2, 4) to (0, -4). At t = 0 the curve gives 4/4 - 4/2 + 4/4 = 0.
    const RyGePoint3d points[] = {{-2, 4, 0}, {0, -4, 0}, {2, 4, 0}};
    return {2, RyGeKnotVector({-2, -2, -2, 2, 2, 2}), points};
}

/// Bends to both sides.
RyGeImpNurbCurve3d Wave()
{
    const RyGePoint3d points[] = {{0, 0, 0}, {1, 2, 0}, {3, -1, 0}, {4, 1, 0}, {6, 0, 0}, {7, 2, 0}};
    // The interval is [0, 3] with inner knots at 1 and 2.5. Tests that name stretches or pick
    // parameters away from the knots depend on these values.
    return {3, RyGeKnotVector({0, 0, 0, 0, 1, 2.5, 3, 3, 3, 3}), points};
}

void ExpectPoint(const RyGePoint3d& p, const RyGePoint3d& expected, double tolerance = 1e-9)
{
    EXPECT_LE(p.distanceTo(expected), tolerance) << p.x << ' ' << p.y << ' ' << p.z;
}

// Compares position and the first two derivatives at 21 places, ends included, so two curves with
// the same shape but another parameter or direction fail.
void ExpectSameWay(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b, double tolerance = 1e-9)
{
    const RyGeInterval interval = a.getInterval();
    // A failed ASSERT leaves this helper but not the test that called it.
    ASSERT_TRUE(RyGeIntervalEquals(interval, b.getInterval()));
    for (int i = 0; i <= 20; ++i) {
        const double t = std::lerp(interval.lower, interval.upper, i / 20.0);
        RyGeVector3d atA[2], atB[2];
        ExpectPoint(a.evalPointAndDerivs(t, atA), b.evalPointAndDerivs(t, atB), tolerance);
        // Derivatives get a thousand times the tolerance of points, and relative to their length,
        // as they lose more digits and grow with the speed of the curve.
        for (int k = 0; k < 2; ++k)
            EXPECT_LE((atA[k] - atB[k]).length(), 1e3 * tolerance * (1 + atB[k].length())) << t << ' ' << k;
    }
}

}  // namespace

TEST(OffsetCurve, OfACircleIsACircle)
{
    RyGeImpNurbCurve3d circle = NurbCircle(5);
    // The normal has length 7 on purpose: its length must not enter the distance, so the radius is
    // 5 - 2 = 3.
    Offset offset(circle, {0, 0, 7}, 2);
    const auto expectRadius = [](const RyGeImpCurve3d& curve, double radius, const RyGePoint3d& centre = {}) {
        for (const CurvePoint& sample : curve.samplePoints(13))
            EXPECT_NEAR(sample.point.distanceTo(centre), radius, 1e-9);
        EXPECT_NEAR(RyGeCurveLength(curve), 2 * pi * radius, 1e-7);
        EXPECT_TRUE(curve.isClosed());
    };
    expectRadius(offset, 3);
    // The scaling belongs to the offset alone. The base keeps radius 5 while the offset goes from
    // 3 to 6.
    offset.scaleBy(2, RyGeOrigin3d);
    expectRadius(offset, 6);
    // A distance given for a new offset is measured in the scaled space, so 6 - 1 = 5. If it were
    // scaled along with the first distance, the radius would be 4.
    expectRadius(*static_cast<RyGeImpCurve3d*>(offset.makeOffsetCurve(1, up).entity.get()), 5);
    expectRadius(Offset(offset, up, 1), 5);
    expectRadius(Offset(offset, up, 1, keep), 5);

    // Moving the base by 1 moves the offset by 2, because the offset's own scaling is applied
    // after the base is evaluated.
    circle.translateBy({1, 0, 0});
    expectRadius(offset, 6, {2, 0, 0});
    EXPECT_EQ(offset.getLinkedCurve(), &circle);
    EXPECT_EQ(circle.getLinkedCurve(), nullptr);
}

TEST(OffsetCurve, DerivativesAreThoseOfTheWay)
{
    const RyGeImpNurbCurve3d base = Wave();
    Offset offset(base, up, 0.3);
    offset.transformBy(RyGeMatrix3d::makeRotation(1, {1, 2, 3}, {4, 5, 6}));
    // A negative factor reflects through a point and turns the handedness around, which the side
    // and the derivatives have to survive along with the rotation.
    offset.scaleBy(-1.5, {1, 1, 1});
    for (const bool reversed : {false, true}) {
        if (reversed) offset.reverseParam();
        constexpr double h = 1e-5;
        // The values keep clear of the knots at 1 and 2.5, also after reversal, when t stands for
        // 3 - t. A difference taken across a knot would mix two pieces.
        for (const double t : {0.3, 0.8, 1.7, 2.9}) {
            RyGeVector3d derivs[4];
            const RyGePoint3d point = offset.evalPointAndDerivs(t, derivs);
            const RyGePoint3d before = offset.evalPoint(t - h), behind = offset.evalPoint(t + h);
            EXPECT_LE((derivs[0] - 0.5 / h * (behind - before)).length(), 1e-6 * derivs[0].length());
            // The difference of two differences loses about h squared in precision, hence the
            // looser bound than for the first derivative.
            EXPECT_LE((derivs[1] - 1 / (h * h) * ((behind - point) - (point - before))).length(),
                      1e-3 * (1 + derivs[1].length()));
            // Index 0 is the first derivative, so this is the fourth. It has to be exactly zero,
            // with no tolerance.
            EXPECT_EQ(derivs[3], RyGeZeroVector3d);
        }
    }
}

TEST(OffsetCurve, IsTheSameFarFromTheOrigin)
{
    const RyGeImpNurbCurve3d here = Wave();
    RyGeImpNurbCurve3d there = here;
    // Near 5200000 neighbouring doubles are about 1e-9 apart, so the tolerance of 5e-9 below
    // leaves only a few rounding steps. An offset that loses digits by combining large coordinates
    // would miss it.
    const RyGeVector3d way = {500000, 5200000, 300};
    there.translateBy(way);
    const Offset nearby(here, up, 2), far(there, up, 2);
    for (double t = 0; t <= 3; t += 0.1) {
        RyGeVector3d a[2], b[2];
        ExpectPoint(far.evalPointAndDerivs(t, a), nearby.evalPointAndDerivs(t, b) + way, 5e-9);
        for (int k = 0; k < 2; ++k)
            EXPECT_LE((a[k] - b[k]).length(), 1e-7) << t;
    }
}

// Whatever happened to an offset, the next one lies beside it, and it makes no difference whether it refers
// to the offset or to the curve beneath.
TEST(OffsetCurve, ChainsAreOneOffset)
{
    std::mt19937 random(5);
    const auto draw = [&random](double from, double to) {
        return std::uniform_real_distribution<>(from, to)(random);
    };
    // Applies one random similarity to the curve and carries the normal along, so that the normal
    // stays perpendicular to the curve's plane for the next offset. The curve may also be reversed
    // and the normal flipped, which covers both sides and both directions.
    const auto change = [&](RyGeImpCurve3d& curve, RyGeVector3d& normal) {
        RyGeMatrix3d transform =
            RyGeMatrix3d::makeRotation(draw(0, 6), {draw(-1, 1), 1, draw(-1, 1)}, {1, 2, 3});
        transform.multiply(RyGeMatrix3d::makeScaling(draw(0.5, 2), {3, 1, 2}), transform);
        if (draw(0, 1) < 0.5)
            transform.multiply(RyGeMatrix3d::makeMirroring(RyGeImpPlanarEnt({1, 1, 0}, {1, 2, 2})),
                               transform);
        curve.transformBy(transform);
        // The scaling changes the length of the normal, and the check at the end of the test
        // multiplies the distance by a unit vector.
        normal = (transform * normal).normalized();
        if (draw(0, 1) < 0.5) curve.reverseParam();
        if (draw(0, 1) < 0.5) normal = -normal;
    };
    const RyGeImpNurbCurve3d base = Wave();
    for (int round = 0; round < 100; ++round) {
        RyGeVector3d normal = up;
        Offset first(base, normal, draw(-0.2, 0.2));
        change(first, normal);
        // The distance is taken from second instead of drawn again, as another draw would give
        // flatSecond a different one.
        Offset second(first, normal, draw(-0.2, 0.2), keep), flatSecond(first, normal, second.distance());
        ExpectSameWay(flatSecond, second);
        change(second, normal);

        const double distance = draw(-0.2, 0.2);
        const Offset third(second, normal, distance, keep), flatThird(second, normal, distance);
        ExpectSameWay(flatThird, third);
        ExpectSameWay(*CopyOf<RyGeImpCurve3d>(third), third);
        // The flat offset has to fold the changes of first and second into itself, since it refers
        // to base and passes over both of them. The nested one still goes through second.
        EXPECT_EQ(flatThird.baseCurve(), &base);
        EXPECT_EQ(third.baseCurve(), &second);
        EXPECT_TRUE(flatThird.isEqualTo(third));
        ExpectSameWay(*static_cast<RyGeImpCurve3d*>(second.makeOffsetCurve(distance, normal).entity.get()),
                      third);
        for (const double t : {0.2, 1.1, 2.2}) {
            RyGeVector3d velocity;
            const RyGePoint3d on = second.evalPointAndDerivs(t, {&velocity, 1});
            // The definition itself, checked against the curve directly beneath: a step of the
            // signed distance along normal × unit velocity.
            ExpectPoint(third.evalPoint(t), on + distance * normal.crossProduct(velocity.normalized()), 1e-9);
        }
    }
}

TEST(OffsetCurve, TheBaseCanBeGivenUp)
{
    std::unique_ptr<RyGeImpCurve3d> copy;
    RyGeImpCompositeCurve3d path;
    {
        auto base = std::make_unique<RyGeImpNurbCurve3d>(NurbCircle(5));
        auto offset = std::make_unique<Offset>(*base, up, 2);
        // The unique_ptr is given up while the offset still refers to the circle. The path and the
        // copy have to go on working after this block has ended and the offset is gone too.
        ReleaseIfUnowned(std::move(base));
        path.append(*offset);
        copy = CopyOf<RyGeImpCurve3d>(Offset(*offset, up, 1));
    }
    ExpectPoint(path.evalPoint(0), {3, 0, 0});
    // With the path emptied, the copy has to hold what it needs by itself. Its radius is 5 - 2 - 1
    // = 2, and the parameter 2 is half a turn, hence (-2, 0).
    path = RyGeImpCompositeCurve3d();
    ExpectPoint(copy->evalPoint(2), {-2, 0, 0});
}

TEST(OffsetCurve, NothingIsLeftWithoutTheBase)
{
    auto base = std::make_unique<RyGeImpNurbCurve3d>(NurbCircle(5));
    Offset offset(*base, up, 2), next(offset, up, 1, keep);
    // Asked while the base still lives, so that a block remembered from this call would show up in
    // the check for a vanishing block below.
    next.boundBlock(true);
    // Destroys the base outright. The first offset loses it directly, the second through the
    // first, and both must answer with neutral values: the origin, null, false, empty or zero.
    base.reset();
    RyGeImpPlanarEnt plane;
    RyGeImpLinearEnt3d line;
    double number;
    for (Offset* curve : {&offset, &next}) {
        EXPECT_EQ(curve->evalPoint(1), RyGeOrigin3d);
        EXPECT_EQ(curve->getLinkedCurve(), nullptr);
        EXPECT_FALSE(curve->isClosed() || curve->isPlanar(plane) || curve->isLinear(line) ||
                     curve->isPeriodic(number, true) || curve->isEqualTo(*curve));
        EXPECT_TRUE(curve->getComponentCurves().empty() && FindOffsetCuspParams(*curve).empty());
        EXPECT_EQ(RyGeCurveLength(*curve), 0.0);
        // These results aren't checked; the calls only have to return without a base.
        curve->getClosestPointToPoint({1, 2, 3});
        curve->getInterval(true, false);
        curve->extremeParamAlong({1, 0, 0}, number);
        curve->resetInterval();
        curve->reverseParam();
        EXPECT_LE(curve->boundBlock(false).sides()[0].length(), 1e-6);
        EXPECT_NE(curve->makeOffsetCurve(1, up).entity, nullptr);
    }
}

TEST(OffsetCurve, OfALineIsALine)
{
    const RyGeSegment3d segment({1, 1, 0}, {5, 1, 0});
    Offset offset(segment, up, 2);
    RyGeImpLinearEnt3d line;
    ASSERT_TRUE(offset.isLinear(line));
    ExpectPoint(line.closestPointToPoint({100, 0, 0}), {100, 3, 0});
    RyGeImpPlanarEnt plane;
    EXPECT_TRUE(offset.isPlanar(plane));
    // The foot of (9, 9) is x = 9, and (9 - 1) / 4 = 2, so the parameter isn't held to the
    // segment's end.
    EXPECT_NEAR(offset.paramOf({9, 9, 0}), 2, 1e-12);
    offset.reverseParam();
    // Reversal maps t to lower + upper - t over the segment's interval [0, 1]: 1 - 2 = -1.
    EXPECT_NEAR(offset.paramOf({9, 9, 0}), -1, 1e-12);
    ExpectPoint(offset.evalPoint(0), {5, 3, 0});

    const RyGeLine3d axis({0, 0, 0}, {1, 0, 0});
    Offset unbounded(axis, up, 2);
    // Without bounds there is no interval to mirror in, so reversal maps t to -t and 3 lies at x =
    // -3.
    unbounded.reverseParam();
    ExpectPoint(unbounded.evalPoint(3), {-3, 2, 0});
    EXPECT_FALSE(unbounded.getInterval().boundedBelow);
}

TEST(OffsetCurve, PartsAndShape)
{
    const RyGeImpNurbCurve3d base = Wave();
    Offset offset(base, up, 0.1);
    offset.setInterval({0.5, 2});
    for (const bool reversed : {false, true}) {
        // The mirror is the whole interval of the base, t to 3 - t, and not the part. So [0.5, 2]
        // becomes [1, 2.5], and the inner knot 1 becomes 2.
        if (reversed) offset.reverseParam();  // then from 1 to 2.5
        const auto [first, second] = offset.splitAtParam(1.25);
        ASSERT_TRUE(first && second);
        EXPECT_NEAR(RyGeCurveLength(*first) + RyGeCurveLength(*second), RyGeCurveLength(offset), 1e-8);
        // A parameter outside the part yields no pieces, even if it misses by only 1e-9 as in the
        // first pass.
        EXPECT_EQ(offset.splitAtParam(0.5 - 1e-9).first, nullptr);
        // The flags free one end each, which then reaches as far as the base does. The results are
        // 0 and 3 in both directions because [0, 3] is its own mirror image.
        EXPECT_EQ(offset.getInterval(true, false).lower, 0);
        EXPECT_EQ(offset.getInterval(false, true).upper, 3);
        const std::vector<double> inner = {reversed ? 2.0 : 1.0};
        EXPECT_EQ(offset.getStretches(),
                  std::vector<double>({offset.getInterval().lower, inner[0], offset.getInterval().upper}));
        double highest;
        ASSERT_TRUE(offset.extremeParamAlong({0, 1, 0}, highest));
        for (const CurvePoint& sample : offset.samplePoints(200))
            EXPECT_LE(sample.point.y, offset.evalPoint(highest).y + 1e-12);
        for (const CurveSample& sample : offset.sampleByChordTolerance(1, 2, 1e-3))
            EXPECT_NEAR(base.distanceToPoint(sample.point), 0.1, 1e-9);
    }
    offset.resetInterval();
    EXPECT_TRUE(RyGeIntervalEquals(offset.getInterval(), base.getInterval()));
    RyGeImpPlanarEnt plane;
    EXPECT_TRUE(offset.isPlanar(plane));
    // With the normal (0, 1, 1) the step to the side has a z component that follows the x share of
    // the direction, so a bending curve leaves the plane.
    EXPECT_FALSE(Offset(base, {0, 1, 1}, 0.1).isPlanar(plane));

    const RyGeCircularArc3d arc({1, 2, 0}, up, {1, 0, 0}, 3, 0, 2);
    // The distance equals the radius of the arc, so all its points fall on the centre. At 2.9 a
    // radius of 0.1 remains.
    const auto centre = Offset(arc, up, 3).getDegenerateEntity();
    ASSERT_NE(centre, nullptr);
    ExpectPoint(static_cast<const RyGeImpPosition3d&>(*centre).point3d(), {1, 2, 0});
    EXPECT_FALSE(Offset(arc, up, 2.9).isDegenerate());
}

TEST(OffsetCurve, DistancesOfALongCurve)
{
    // Eight waves. The larger distance gives them cusps.
    std::vector<RyGePoint3d> points;
    std::vector<double> knots(4, 0.0);
    for (int i = 0; i <= 64; ++i)
        points.push_back({i / 8.0, std::sin(2 * pi * i / 8), 0});
    for (int i = 1; i < 62; ++i)
        knots.push_back(i);
    knots.insert(knots.end(), 4, 62.0);
    const RyGeImpNurbCurve3d wave(3, RyGeKnotVector(knots), points);
    // The crests of sin(2 pi x) have a radius of curvature of 1 / (4 pi^2), about 0.025, and those
    // of the spline are only slightly rounder. So 0.02 stays below it and 0.1 goes well beyond.
    for (const double distance : {0.02, 0.1}) {
        const Offset offset(wave, up, distance);
        for (const double x : {0.7, 3.1, 6.6}) {
            const RyGeCircularArc3d circle({x, 1.3, 0}, up, {1, 0, 0}, 0.2, 0, 2 * pi);
            const RyGePoint3d bend[] = {{x, 2, 0}, {x + 0.2, 1, 0}, {x + 0.4, 2, 0}};
            const RyGeImpNurbCurve3d spline(bend);
            double toPoint = 9, toCircle = 9, toSpline = 9;
            // Dense sampling serves as the reference. A sample lies on the offset, so the minimum
            // found can be slightly too large but not too small, apart from rounding.
            for (const CurvePoint& sample : offset.samplePoints(4000)) {
                toPoint = std::min(toPoint, sample.point.distanceTo({x, 1.3, 0}));
                toCircle = std::min(toCircle, circle.distanceToPoint(sample.point));
                toSpline = std::min(toSpline, spline.distanceToPoint(sample.point));
            }
            EXPECT_NEAR(offset.distanceToPoint({x, 1.3, 0}), toPoint, 1e-4);
            EXPECT_NEAR(offset.distanceToCurve(circle), toCircle, 1e-4);
            // The distance has to be the same whichever curve is asked.
            EXPECT_NEAR(circle.distanceToCurve(offset), toCircle, 1e-4);
            EXPECT_NEAR(spline.distanceToCurve(offset), toSpline, 1e-4);
        }
    }
}

TEST(OffsetCurve, AStretchIsOneStretch)
{
    // The longer way back to the base rounds the ends of a part.
    std::mt19937 engine(4);
    std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
    for (int i = 0; i < 50; ++i) {
        std::vector<RyGePoint3d> points;
        for (int k = 0; k < 6; ++k)
            points.push_back({coordinate(engine), coordinate(engine), 0});
        const RyGeImpPolyline3d line(points);
        Offset offset(line, up, 0.01);
        offset.reverseParam();
        const std::vector<double> ends = offset.getStretches();
        for (std::size_t k = 1; k < ends.size(); ++k) {
            Offset part = offset;
            part.setInterval({ends[k - 1], ends[k]});
            // Two values are just the ends. A third would mean that an end, rounded on its way
            // back to the base, was taken for a break inside the part.
            EXPECT_EQ(part.getStretches().size(), 2u) << i;
        }
        Offset other(line, up, 0.3);
        other.reverseParam();
        // At the same parameter both curves lie on the same side of the same base point, 0.3 -
        // 0.01 = 0.29 apart, so the smallest distance can't reach 0.3.
        EXPECT_LT(offset.distanceToCurve(other), 0.3) << i;
    }
}

TEST(OffsetCurve, ACuspFoundAgainInAPartDoesNotSplitItForever)
{
    // The base stands still at both ends.
    const RyGePoint3d start = {-0.89189298102943115, -0.25881678933932217, 0}, end = {-0.5, -0.75, 0};
    const RyGePoint3d points[] = {start, start, start, {0.55650681423144865, 0.26437283802499301, 0},
                                  end,   end};
    // The fourth weight is zero, so that control point drops out of the weighted sum and doesn't
    // pull the curve.
    const double weights[] = {0.83638734050126939, 1.2783960056685855, 0.55093788760339146, 0,
                              1.9850516338333348,  1.7165137732618194};
    const double last = 2.142725599352683;
    const RyGeImpNurbCurve3d base(
        3, RyGeKnotVector({0, 0, 0, 0, 0.90576876563551734, 1.4779682875358384, last, last, last, last}),
        points, weights);
    const Offset offset(base, {0.86558308798233441, -0.14451884110363591, -0.47945825925207336},
                        -0.097209008682198506);
    const RyGePoint3d beside[] = {{0.3, 0.6, 0}, {1, -0.2, 0}, {-1, -0.5, 0}, {-0.75, 0, 0}, {1, -0.3, 0}};
    const RyGeImpPolyline3d line(beside);
    // The bound is loose, as the point is that the search comes to an end at all and finds
    // something plausible.
    EXPECT_LT(offset.distanceToCurve(line), 0.2);
    EXPECT_NEAR(offset.distanceToCurve(line), line.distanceToCurve(offset), 1e-9);

    // Offsets of two splines that turn back or stand still, far from the origin.
    const auto offsetOf = [](std::vector<RyGePoint3d> fitPoints, double distance) {
        // The points were taken by value, so this shift leaves the caller's list alone.
        for (RyGePoint3d& p : fitPoints)
            p += RyGeVector3d{500000, 5400000, 0};
        return RyGeImpNurbCurve3d(fitPoints).makeOffsetCurve(distance, up);
    };
    const CurveOffset a = offsetOf({{0, 0, 0}, {10, 10, 0}, {0, 0, 0}, {0, 0, 0}}, -5);
    const CurveOffset b =
        offsetOf({{0, 10, 0}, {0, 10, 0}, {5, 0, 0}, {10, 5, 0}, {0, 5, 0}, {5, 5, 0}}, 2.5);
    const auto& curveA = static_cast<const RyGeImpCurve3d&>(*a.entity);
    EXPECT_LT(curveA.distanceToCurve(static_cast<const RyGeImpCurve3d&>(*b.entity)), 5.0);

    // The same beside a spline of one piece.
    const CurveOffset c = offsetOf({{0, 10, 0}, {0, 10, 0}, {10, 0, 0}, {10, 0, 0}, {5, 5, 0}}, -2);
    const RyGePoint3d onePiece[] = {{500008, 5399998, 0}, {500002, 5400000, 0}};
    const RyGeImpNurbCurve3d spline(onePiece);
    EXPECT_NEAR(spline.distanceToCurve(static_cast<const RyGeImpCurve3d&>(*c.entity)), 2.02692, 1e-4);
}

TEST(OffsetCurve, HoldsItsPointsInMillimetres)
{
    RyGeImpNurbCurve3d wave = Wave();
    wave.scaleBy(10000.0, {});
    const Offset offset(wave, up, 500.0);
    const RyGeInterval interval = offset.getInterval();
    constexpr int places = 2000;
    int missed = 0;
    // Counts the misses among 2001 points of a curve about 70000 wide, which reports one number
    // instead of a flood of failures. Each point comes from the offset itself, so isOn has to
    // accept it.
    for (int i = 0; i <= places; ++i)
        missed +=
            !offset.isOn(offset.evalPoint(std::lerp(interval.lower, interval.upper, double(i) / places)));
    EXPECT_EQ(missed, 0);
}

TEST(OffsetCurve, ComponentsAreOffsetsOfComponents)
{
    RyGeImpCompositeCurve3d path;
    path.append(RyGeSegment3d({0, 0, 0}, {4, 0, 0}));
    path.append(RyGeCircularArc3d({4, 1, 0}, up, {0, -1, 0}, 1, 0, pi / 2));
    path.append(RyGeSegment3d({5, 1, 0}, {5, 4, 0}));
    Offset offset(path, up, 0.5);
    offset.translateBy({1, 0, 0});
    // Reversal turns around the order of the components as well as their direction, so the walk
    // starts at the far end. The inner offset of the last segment is at x = 5 - 0.5, and the shift
    // makes it 5.5.
    offset.reverseParam();
    const auto components = offset.getComponentCurves();
    ASSERT_EQ(components.size(), 3u);
    RyGePoint3d end = {5.5, 4, 0};
    for (const auto& component : components) {
        // Each component has to start where the one before it ended, with the shift and the
        // reversal already applied.
        ExpectPoint(component->getIntervalWithEnds().start, end);
        end = component->getIntervalWithEnds().end;
    }
    ExpectPoint(end, {1, 0.5, 0});
}

TEST(OffsetCusps, BackwardStretches)
{
    // An offset runs backward where the distance on the inner side exceeds the radius of
    // curvature. For the parabola this is (1 + 4t^2)^1.5 / 2; setting it to 1 gives t^2 = (2^(2/3)
    // - 1) / 4, so t is about 0.38321.
    const RyGeImpNurbCurve3d parabola = Parabola(), circle = NurbCircle(5);
    const RyGeImpEllipArc3d ellipse(RyGeOrigin3d, {1, 0, 0}, {0, 1, 0}, 3, 1);
    // Where the radius of curvature (9 sin^2 + cos^2)^1.5 / 3 is 0.5.
    const double cusp = std::asin(std::sqrt((std::pow(1.5, 2.0 / 3) - 1) / 8));
    struct Case {
        const char* what;
        const RyGeImpCurve3d& base;
        double distance;
        std::vector<std::pair<double, double>> backward;
    };
    // The ellipse is tightest at the ends of its long axis, with radius 1/3. One of them is the
    // seam at 0 and 2 pi, so that backward stretch is listed in two pieces.
    const double turn = 2 * pi;
    const Case cases[] = {
        {"parabola, inside", parabola, 1, {{-0.3832105, 0.3832105}}},
        {"farther inside", parabola, 2, {{-0.6164094, 0.6164094}}},
        {"parabola, outside", parabola, -1, {}},
        {"ellipse", ellipse, 0.5, {{0, cusp}, {pi - cusp, pi + cusp}, {turn - cusp, turn}}},
        {"circle beyond its centre", circle, 7, {{0, 4}}},
        {"circle", circle, 4.9, {}},
        {"circle at its centre", circle, 5, {}},
    };
    for (const Case& c : cases) {
        for (const bool reversed : {false, true}) {
            SCOPED_TRACE(c.what);
            Offset offset(c.base, up, c.distance);
            const RyGeInterval interval = offset.getInterval();
            if (reversed) offset.reverseParam();
            const std::vector<RyGeInterval> found = FindOffsetCuspParams(offset);
            // Has to stop the test on a mismatch, since the loop below indexes both lists. The
            // circle at distance 5 has no entry: it stands still at its centre but doesn't run
            // backward.
            ASSERT_EQ(found.size(), c.backward.size());
            for (std::size_t i = 0; i < found.size(); ++i) {
                // All of these are symmetric.
                EXPECT_NEAR(found[i].lower, c.backward[i].first, 1e-7);
                EXPECT_NEAR(found[i].upper, c.backward[i].second, 1e-7);
            }
            EXPECT_TRUE(RyGeIntervalEquals(interval, offset.getInterval()));
        }
    }
}

TEST(CurveOffset, AnArcClosesTheSeam)
{
    // (t^2 - 1, t^3 - t) from -1 to 1: a loop that crosses itself at the origin at a right angle.
    const RyGePoint3d points[] = {{0, 0, 0}, {-4.0 / 3, 4.0 / 3, 0}, {-4.0 / 3, -4.0 / 3, 0}, {0, 0, 0}};
    const RyGeImpNurbCurve3d loop(points);
    for (const double distance : {-0.1, 0.1}) {
        const CurveOffset result = loop.makeOffsetCurve(distance, up);
        ASSERT_TRUE(result.entity && result.entity->isKindOf(EntityKind::compositeCurve, false));
        const auto& closed = static_cast<const RyGeImpCompositeCurve3d&>(*result.entity);
        EXPECT_TRUE(closed.isClosed());
        ASSERT_EQ(closed.componentCount(), 2);
        // The first component is the offset itself, the second the arc that joins its end to its
        // start. The arc is centred on the corner at the origin, with the distance as its radius.
        const RyGeImpCurve3d& arc = closed.componentAt(1);
        for (const CurvePoint& sample : arc.samplePoints(9))
            EXPECT_NEAR(sample.point.distanceTo(RyGeOrigin3d), 0.1, 1e-9);
        EXPECT_NEAR(RyGeCurveLength(arc), 0.1 * pi / 2, 1e-9);
        // Inside of the corner the arc has to be cut away.
        const bool isInside = closed.evalPoint(closed.breakAt(1) + 0.05 * pi / 2).x < 0;
        // The loop lies at x <= 0, so an arc on that side is inside. It runs counterclockwise,
        // which makes 0.1 the inner distance. The arc is then reported as backward from its very
        // start.
        ASSERT_EQ(result.backward.size(), isInside ? 1u : 0u);
        if (isInside) {
            EXPECT_EQ(result.backward[0].lower, closed.breakAt(1));
        }
    }
    // The circle meets its seam without a corner, so there is no gap to close and the result is a
    // plain offset.
    const CurveOffset smooth = NurbCircle(5).makeOffsetCurve(1, up);
    EXPECT_EQ(smooth.entity->type(false), EntityKind::offsetCurve);
}

// Lines and circles stay what they are, and remember what they were made from.
TEST(CurveOffset, OfLinesAndCircles)
{
    const RyGeSegment3d segment({1, 1, 0}, {5, 1, 0});
    const RyGeCircularArc3d arc({5, 3, 0}, up, {0, -1, 0}, 2, 0, pi / 2);
    RyGeImpEllipArc3d reversed = arc;
    reversed.reverseParam();
    struct Case {
        const char* what;
        const RyGeImpCurve3d& curve;
        double distance;
        int kind;
        RyGePoint3d start, end;
        bool isBackward;
    };
    // The arc has radius 2 about (5, 3). Distance 3 leaves 2 - 3 = -1, so its start (5, 1) goes
    // through the centre to (5, 4) and the result runs backward. The reversed arc has its outside
    // on the left, so there a positive distance enlarges it.
    const Case cases[] = {
        {"segment", segment, 2, EntityKind::segment, {1, 3, 0}, {5, 3, 0}, false},
        {"segment, other side", segment, -2, EntityKind::segment, {1, -1, 0}, {5, -1, 0}, false},
        {"arc, inside", arc, 0.5, EntityKind::circularArc, {5, 1.5, 0}, {6.5, 3, 0}, false},
        {"arc, outside", arc, -0.5, EntityKind::circularArc, {5, 0.5, 0}, {7.5, 3, 0}, false},
        {"arc, beyond its centre", arc, 3, EntityKind::circularArc, {5, 4, 0}, {4, 3, 0}, true},
        {"reversed arc, outside", reversed, 0.5, EntityKind::circularArc, {7.5, 3, 0}, {5, 0.5, 0}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const CurveOffset result = c.curve.makeOffsetCurve(c.distance, up);
        ASSERT_EQ(result.entity->type(true), c.kind);
        const auto& offset = static_cast<const RyGeImpCurve3d&>(*result.entity);
        ExpectPoint(offset.getIntervalWithEnds().start, c.start);
        ExpectPoint(offset.getIntervalWithEnds().end, c.end);
        EXPECT_EQ(result.backward.size(), c.isBackward ? 1u : 0u);
        EXPECT_EQ(offset.getLinkedCurve(), &c.curve);
    }
    // When the distance equals the radius the entity is a position and no curve. Callers have to
    // look at the type before they cast.
    const CurveOffset centre = arc.makeOffsetCurve(2, up);
    ASSERT_EQ(centre.entity->type(true), EntityKind::position);
    ExpectPoint(static_cast<const RyGeImpPosition3d&>(*centre.entity).point3d(), {5, 3, 0});
}

// Their offsets have corners of their own, may close badly or have no side to lie on.
TEST(CurveOffset, OfSplinesThatAreNotSmooth)
{
    // The cast assumes that the entity is a curve or null; null passes through and stays null.
    const auto offsetOf = [](const RyGeImpNurbCurve3d& curve, double distance) {
        CurveOffset result = curve.makeOffsetCurve(distance, up);
        return std::unique_ptr<RyGeImpCurve3d>(static_cast<RyGeImpCurve3d*>(result.entity.release()));
    };
    const RyGePoint3d corner[] = {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}};
    const RyGeImpNurbCurve3d path(1, RyGeKnotVector({0, 0, 1, 2, 2}), corner);
    // The path turns left, so -1 is the outer side. The legs keep their lengths 4 and 3, and a
    // quarter circle of radius 1 bridges the corner: 7 + pi / 2.
    const auto aroundCorner = offsetOf(path, -1);
    ASSERT_NE(aroundCorner, nullptr);
    EXPECT_NEAR(RyGeCurveLength(*aroundCorner), 7 + pi / 2, 1e-9);
    EXPECT_EQ(aroundCorner->getLinkedCurve(), &path);

    // The last leg comes in at an angle of about gap / 2 to the first, so at distance 1 the ends
    // of the offset are 5e-8 or 5e-6 apart. The first counts as closed, while the second needs a
    // closing piece and becomes a composite curve.
    for (const double gap : {1e-7, 1e-5}) {
        const RyGePoint3d loop[] = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {-2, 3, 0}, {-2, gap, 0}, {0, 0, 0}};
        const RyGeImpNurbCurve3d closed(3, RyGeKnotVector({0, 0, 0, 0, 1, 2, 3, 3, 3, 3}), loop);
        const auto offset = offsetOf(closed, -1);
        ASSERT_NE(offset, nullptr);
        EXPECT_TRUE(offset->isClosed());
        EXPECT_EQ(offset->type(false), gap < 1e-6 ? EntityKind::offsetCurve : EntityKind::compositeCurve);
    }

    // The doubled first point makes the velocity zero at the start. The side has to come from
    // where the curve heads next, toward (3, 0), which puts the offset's start at (0, 1).
    const RyGePoint3d still[] = {{0, 0, 0}, {0, 0, 0}, {3, 0, 0}, {4, 2, 0}};
    const auto beside = offsetOf(RyGeImpNurbCurve3d(still), 1);
    ASSERT_NE(beside, nullptr);
    ExpectPoint(beside->evalPoint(0), {0, 1, 0});

    // The corner lies so near to the start that the curve can't be parted there.
    constexpr double near = 1e-9;
    const RyGePoint3d bentAtStart[] = {{0, 0, 0}, {0, near / 3, 0}, {0, near, 0}, {0, near, 0},
                                       {1, 0, 0}, {2, 1, 0},        {3, 0, 0}};
    const RyGeImpNurbCurve3d bent(3, RyGeKnotVector({0, 0, 0, 0, near, near, near, 1, 1, 1, 1}), bentAtStart);
    EXPECT_NE(offsetOf(bent, 0.1), nullptr);

    const RyGePoint3d nothing[] = {{1, 1, 0}, {1, 1, 0}, {1, 1, 0}};
    // A curve that stays in one point, or has no points, has no direction and hence no side. The
    // answer is a null entity.
    EXPECT_EQ(RyGeImpNurbCurve3d(nothing).makeOffsetCurve(1, up).entity, nullptr);
    EXPECT_EQ(RyGeImpNurbCurve3d(std::span<const RyGePoint3d>()).makeOffsetCurve(1, up).entity, nullptr);
}
