/*
 * Checks closest points and projections of curves as they appear along a given direction, where
 * depth along it doesn't count. Two tests run over one curve of each kind and three directions,
 * and compare the results with dense samples or with points projected one by one. The others use
 * small shapes whose answers can be worked out by hand, among them curves that shrink to a point,
 * fold onto themselves or never reach the plane.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/kernel/PointEntities.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"
#include "tests/support/FormulaCurve.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = 3.14159265358979323846;

FormulaCurve Helix()
{
    return {[](double t) -> std::array<RyGeVector3d, 4> {
                const double c = std::cos(t), s = std::sin(t);
                return {{{c, s, t / 2}, {-s, c, 0.5}, {-c, -s, 0}, {s, -c, 0}}};
            },
            0.0, 2.0 * pi};
}

/// One curve of each kind, none of them in a plane with another one.
struct CurveOfEachKind {
    RyGeSegment3d segment{{-2, 1, 3}, {3, 2, -1}};
    RyGeImpEllipArc3d arc{{1, 4, 2}, {1, 0, 1}, {0, 1, 0}, 3, 1, 0.5, 4.0};
    // Nine knots suit five points of degree 3 (5 + 3 + 1); the inner knot at 1 splits the range
    // into two spans.
    RyGeImpNurbCurve3d spline{
        3, RyGeKnotVector(std::vector<double>{0, 0, 0, 0, 1, 2, 2, 2, 2}),
        std::vector<RyGePoint3d>{{0, -6, 0}, {1, -4, 3}, {3, -5, 1}, {4, -7, 0}, {6, -4, 2}}};
    RyGeImpPolyline3d polyline{std::vector<RyGePoint3d>{{7, 0, 0}, {8, 2, 1}, {8, 2, 5}, {6, 5, 2}}};
    FormulaCurve helix = Helix();
    RyGeImpCompositeCurve3d joined;

    CurveOfEachKind()
    {
        // The segment ends at (-7, 0, 1), where the arc starts: centre (-7, 1, 1) plus radius 1
        // along (0, -1, 0). Changing one of them alone breaks the joint.
        joined.append(RyGeSegment3d({-9, 0, 0}, {-7, 0, 1}));
        joined.append(RyGeImpEllipArc3d({-7, 1, 1}, {0, -1, 0}, {1, 0, 1}, 1, 1, 0, 2.0));
    }

    // The pointers lead into this object and are good only while it lives.
    std::vector<const RyGeImpCurve3d*> all() const
    {
        return {&segment, &arc, &spline, &polyline, &helix, &joined};
    }
};

double ApparentDistance(const RyGePoint3d& a, const RyGePoint3d& b, const RyGeVector3d& direction)
{
    // The cross product with a unit vector drops the part along the direction: a difference of (3,
    // 4, 12) seen along z gives 5. Without normalizing, the length of the direction would scale
    // the result.
    return (a - b).crossProduct(direction.normalized()).length();
}

const RyGeVector3d directions[] = {{0, 0, 1}, {1, -2, 0.5}, {0.5, 3, 0}};

}  // namespace

TEST(CurveProjections, ClosestPointsAsSeenAlongADirection)
{
    const CurveOfEachKind curves;
    const RyGePoint3d point = {2, 1, 50};
    for (const RyGeVector3d& direction : directions) {
        for (const RyGeImpCurve3d* curve : curves.all()) {
            SCOPED_TRACE(curve->type(true));
            const std::vector<CurvePoint> samples = curve->samplePoints(300);
            double closest = HUGE_VAL;
            for (const CurvePoint& sample : samples)
                closest = std::min(closest, ApparentDistance(sample.point, point, direction));
            const CurvePoint found = curve->getProjectedClosestPointToPoint(point, direction);
            // Samples can only overestimate the minimum, so the result may lie below them by what
            // the gaps allow, but above them only by rounding.
            EXPECT_NEAR(ApparentDistance(found.point, point, direction), closest, 2e-2);
            EXPECT_LE(ApparentDistance(found.point, point, direction), closest + 1e-9);
            EXPECT_TRUE(found.point.isEqualTo(curve->evalPoint(found.parameter), {.pointTol = 1e-9}));

            for (const RyGeImpCurve3d* other : curves.all()) {
                if (other == curve) continue;
                SCOPED_TRACE(other->type(true));
                closest = HUGE_VAL;
                for (const CurvePoint& a : samples) {
                    for (const CurvePoint& b : other->samplePoints(100))
                        closest = std::min(closest, ApparentDistance(a.point, b.point, direction));
                }
                // The distance has no lower limit here. The two isOn checks make up for it, since
                // a pair closer than possible would have to leave one of the curves.
                const CurvePointPair pair = curve->getProjectedClosestPointsToCurve(*other, direction);
                EXPECT_LE(ApparentDistance(pair.onThis.point, pair.onOther.point, direction), closest + 1e-7);
                EXPECT_TRUE(curve->isOn(pair.onThis.point, {.pointTol = 1e-7}));
                EXPECT_TRUE(other->isOn(pair.onOther.point, {.pointTol = 1e-7}));
            }
        }
    }
}

TEST(CurveProjections, ClosestPointsOfALineOfSight)
{
    // Seen along z the upright segment is the single point (3, 0), so all of it is equally close
    // to the level one. Expected is its top at z = 5, the point nearest in space to the level
    // segment at z = 9.
    const RyGeSegment3d upright({3, 0, 0}, {3, 0, 5}), level({0, 1, 9}, {8, 1, 9});
    const RyGeVector3d up = {0, 0, 1};
    for (const CurvePointPair& pair : {upright.getProjectedClosestPointsToCurve(level, up),
                                       level.getProjectedClosestPointsToCurve(upright, up).swapped()})
    {
        EXPECT_EQ(pair.onThis.point, (RyGePoint3d{3, 0, 5}));
        EXPECT_TRUE(pair.onOther.point.isEqualTo({3, 1, 9}));
    }
    // A zero vector gives no line of sight. The expected point is the nearest one in space, the
    // start of the segment, because -4 lies before its x range of 0 to 8.
    EXPECT_EQ(level.getProjectedClosestPointToPoint({-4, 0, 0}, {}).point, (RyGePoint3d{0, 1, 9}));
}

TEST(CurveProjections, ProjectionOnAPlane)
{
    const CurveOfEachKind curves;
    // No direction is parallel to this plane: their products with the normal are 1, 0.4 and 0.75.
    // A product of zero would leave nothing to project onto.
    const RyGeImpPlanarEnt plane({1, 1, 1}, {0.3, 0.2, 1});
    for (const RyGeVector3d& direction : directions) {
        for (const RyGeImpCurve3d* curve : curves.all()) {
            SCOPED_TRACE(curve->type(true));
            const auto projection = curve->projectOnPlane(plane, direction);
            ASSERT_TRUE(projection && projection->isKindOf(EntityKind::curve, false));
            const auto& projected = static_cast<const RyGeImpCurve3d&>(*projection);
            for (const CurvePoint& sample : curve->samplePoints(20)) {
                const RyGePoint3d expected = sample.point.projectAlong(plane, direction);
                EXPECT_TRUE(projected.isOn(expected, {.pointTol = 1e-8}));
                // The polyline and the joined curve are held only to the right place, the other
                // kinds to the same parameter as well.
                if (curve != &curves.polyline && curve != &curves.joined) {
                    EXPECT_TRUE(
                        projected.evalPoint(sample.parameter).isEqualTo(expected, {.pointTol = 1e-9}));
                }
            }
            for (const CurvePoint& sample : projected.samplePoints(20)) {
                const auto source = curve->pointFromProjection(sample.point, plane, direction);
                ASSERT_TRUE(source);
                EXPECT_TRUE(curve->isOn(source->point, {.pointTol = 1e-8}));
                EXPECT_TRUE(
                    source->point.projectAlong(plane, direction).isEqualTo(sample.point, {.pointTol = 1e-9}));
            }
            EXPECT_FALSE(curve->pointFromProjection(plane.evalPoint(90, 0), plane, direction));
        }
    }
}

TEST(CurveProjections, WhatIsLeftOfACurveSeenFromTheSide)
{
    const RyGeImpPlanarEnt ground;
    const RyGeVector3d up = {0, 0, 1};
    const auto project = [&](const RyGeImpCurve3d& curve) { return curve.projectOnPlane(ground, up); };

    EXPECT_TRUE(project(RyGeSegment3d({3, 0, 1}, {3, 0, 5}))->isEqualTo(RyGeImpPosition3d({3, 0, 0})));
    // Goes up and partly back down, and still leaves a single point.
    const std::vector<RyGePoint3d> plumbLine = {{3, 0, 1}, {3, 0, 5}, {3, 0, 2}};
    EXPECT_TRUE(project(RyGeImpPolyline3d(plumbLine))->isEqualTo(RyGeImpPosition3d({3, 0, 0})));

    // A wheel upright on the X axis; the quarter of it goes no farther than its end.
    const auto wheel = [](double end) {
        return RyGeImpEllipArc3d({5, 0, 2}, {1, 0, 0}, {0, 0, 1}, 2, 2, 0, end);
    };
    // On the wheel x is 5 + 2 cos t: a full turn runs from 7 to 3 and back, a quarter from 7 to 5.
    // The expected segments start at their lower end, hence equivalence rather than equality.
    EXPECT_TRUE(project(wheel(2 * pi))->isEquivalentTo(RyGeSegment3d({3, 0, 0}, {7, 0, 0})));
    EXPECT_TRUE(project(wheel(pi / 2))->isEquivalentTo(RyGeSegment3d({5, 0, 0}, {7, 0, 0})));

    EXPECT_EQ(wheel(1).projectOnPlane(ground, {1, 0, 0}), nullptr) << "never gets there";
    EXPECT_EQ(RyGeLine3d().projectOnPlane(ground, {1, 0, 0}), nullptr);
}

TEST(CurveProjections, SamplesAtEqualSteps)
{
    const RyGeLine3d line;
    const RyGeImpLinearEnt3d ray({}, {1, 0, 0}, true, false);
    const RyGeImpEllipArc3d circle;
    const std::vector<RyGePoint3d> corners = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0}};
    const RyGeImpPolyline3d triangle(corners);
    struct Case {
        const char* what;
        const RyGeImpCurve3d& curve;
        int count;
        std::size_t expected;
        double first, last;
    };
    // Five samples of the circle are pi / 2 apart; the fifth would fall on the first again, so
    // four remain, the last at 1.5 pi. The closed polyline keeps its final corner, at 1 + sqrt(2)
    // + 1. Where a line has no end, sampling stops at 1000.
    const Case cases[] = {
        {"line", line, 3, 3, -1000, 1000},
        {"ray", ray, 3, 3, 0, 1000},
        {"a circle doesn't repeat its start", circle, 5, 4, 0, 1.5 * pi},
        {"a corner at the start counts twice", triangle, 4, 4, 0, 2 + std::sqrt(2)},
        {"one", ray, 1, 1, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<CurvePoint> samples = c.curve.samplePoints(c.count);
        ASSERT_EQ(samples.size(), c.expected);
        EXPECT_NEAR(samples.front().parameter, c.first, 1e-12);
        EXPECT_NEAR(samples.back().parameter, c.last, 1e-12);
        EXPECT_EQ(samples.back().point, c.curve.evalPoint(samples.back().parameter));
    }
    // Unlike the ray, which gives its start, a circle asked for one sample gives none.
    EXPECT_TRUE(circle.samplePoints(1).empty());
    EXPECT_TRUE(line.samplePoints(-1).empty());
}
