/*
 * Compares the closest points between two curves of many pieces with a plain search over all pairs
 * of their pieces. Random polylines supply the shapes, near the origin and at large coordinates,
 * whole and cut to an interval. The pair found has to agree with the search in distance, with both
 * curves in its parameters, and with the same question asked the other way round.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

namespace {

RyGeImpPolyline3d RandomWay(std::mt19937& random, const RyGePoint3d& start, int segments)
{
    std::normal_distribution<double> step;
    std::vector<RyGePoint3d> vertices = {start};
    for (int i = 0; i < segments; ++i)
        vertices.push_back(vertices.back() + RyGeVector3d{step(random), step(random), step(random)});
    return RyGeImpPolyline3d(vertices);
}

double DistanceOfAnySegments(const RyGeImpCurve3d& a, const RyGeImpCurve3d& b)
{
    // Stays infinite if either curve has no component curves, so such a curve would fail the
    // comparison instead of passing as distance 0.
    double distance = HUGE_VAL;
    for (const auto& segment : a.getComponentCurves()) {
        for (const auto& other : b.getComponentCurves())
            distance = std::min(distance, segment->distanceToCurve(*other));
    }
    return distance;
}

TEST(ClosestPieces, AreThoseOfAllPairsOfSegments)
{
    std::mt19937 random(1);
    // Near 5200000 neighbouring doubles lie about 1e-9 apart, which is why the tolerances below
    // are 1e-8 and 1e-7 and not tighter.
    for (const RyGePoint3d& place : {RyGePoint3d{0, 0, 0}, RyGePoint3d{500000, 5200000, 300}}) {
        for (int i = 0; i < 100; ++i) {
            SCOPED_TRACE(i);
            RyGeImpPolyline3d a = RandomWay(random, place, 1 + i % 30);
            const RyGeImpPolyline3d b = RandomWay(random, place + RyGeVector3d{4, 4, 4}, 20);
            RyGeImpCompositeCurve3d joined;
            // The polyline goes in as one piece and the ten segments after it one by one, so the
            // curve mixes both kinds.
            joined.append(b);
            joined.appendExpanded(RandomWay(random, b.endPoint(), 10));
            // Even rounds keep the part from 20 to 70 percent, whose ends mostly fall inside a
            // segment. Pieces outside it must count neither here nor in the search.
            if (i % 2 == 0) a.setInterval({0.2 * a.endParam(), 0.7 * a.endParam()});
            joined.setInterval({1.0, 0.8 * joined.getInterval().upper});

            for (const RyGeImpCurve3d* other :
                 {static_cast<const RyGeImpCurve3d*>(&b), static_cast<const RyGeImpCurve3d*>(&joined)})
            {
                const CurvePointPair pair = a.getClosestPointsToCurve(*other);
                EXPECT_NEAR(pair.distance(), DistanceOfAnySegments(a, *other), 1e-8);
                EXPECT_TRUE(a.evalPoint(pair.onThis.parameter).isEqualTo(pair.onThis.point, {1e-7, 1e-7}));
                EXPECT_TRUE(
                    other->evalPoint(pair.onOther.parameter).isEqualTo(pair.onOther.point, {1e-7, 1e-7}));
                EXPECT_NEAR(other->distanceToCurve(a), pair.distance(), 1e-8);
            }
        }
    }
}

TEST(ClosestPieces, OfAPolylineWithoutLength)
{
    // The single vertex is 1 away from both sides of the corner, at (3, 0, 0) and (4, 1, 0).
    const RyGePoint3d vertices[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, place[] = {{3, 1, 0}};
    const RyGeImpPolyline3d line(vertices), point(place);
    EXPECT_NEAR(line.distanceToCurve(point), 1.0, 1e-12);
    EXPECT_NEAR(point.distanceToCurve(line), 1.0, 1e-12);
}

}  // namespace
