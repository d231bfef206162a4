/*
 * Checks polylines whose parameter is the length walked from the first vertex, mostly on a
 * right-angled corner whose knots, points and areas come out as whole numbers. Edits, closest
 * points, cuts and shape queries are compared with values worked out by hand. Planarity, area and
 * straightness are then repeated at coordinates of a million, and a last test feeds degenerate
 * vertices and non-finite parameters, where it mostly matters that the calls return.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

#include "norvane/geometry/kernel/BoundBlock.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;

namespace {

using Vertices = std::vector<RyGePoint3d>;

// Sides of 3 and 4 put the knots at 0, 3 and 7. Doubles hold these exactly, so many checks below
// can compare without a tolerance.
RyGeImpPolyline3d Corner()
{
    return RyGeImpPolyline3d(Vertices{{0, 0, 0}, {3, 0, 0}, {3, 4, 0}});
}

TEST(Polylines, ParametersAreTheWayAlongTheVertices)
{
    RyGeImpPolyline3d polyline = Corner();
    EXPECT_EQ(polyline.knots()[1], 3.0);
    EXPECT_EQ(polyline.endParam(), 7.0);
    double param;
    // The point lies 2 up the second side, so its parameter is 3 + 2 = 5.
    ASSERT_TRUE(polyline.isOnWithParam({3, 2, 0}, param));
    EXPECT_EQ(param, 5.0);
    EXPECT_EQ(polyline.getBreakParams(), (std::vector<double>{3.0}));

    RyGeVector3d velocity;
    EXPECT_TRUE(polyline.evalPointAndDerivs(4.0, {&velocity, 1}).isEqualTo({3, 1, 0}));
    EXPECT_EQ(velocity, (RyGeVector3d{0, 1, 0}));

    polyline.insertPointAt(3, {0, 4, 0});
    EXPECT_EQ(RyGeCurveLength(polyline), 10.0);
    EXPECT_EQ(polyline.endPoint(), (RyGePoint3d{0, 4, 0}));
    // Repeating the end adds a stretch without length, which has no direction. At 10 the
    // derivative must therefore come from the side before it, from (3, 4, 0) to (0, 4, 0).
    polyline.insertPointAt(4, {0, 4, 0});
    EXPECT_EQ(polyline.evalPointAndDerivs(10.0, {&velocity, 1}), (RyGePoint3d{0, 4, 0}));
    EXPECT_EQ(velocity, (RyGeVector3d{-1, 0, 0}));
    polyline.removeCoincidentPoints();
    EXPECT_EQ(polyline.controlPointCount(), 4);

    // NaN compares unequal to everything, so the unknown vertex has to stay and only the repeated
    // (1, 0, 0) goes: 4 vertices become 3.
    const RyGePoint3d unknown = {std::numeric_limits<double>::quiet_NaN(), 0, 0};
    RyGeImpPolyline3d withoutStart(std::vector<RyGePoint3d>{unknown, {1, 0, 0}, {1, 0, 0}, {2, 0, 0}});
    withoutStart.removeCoincidentPoints();
    EXPECT_EQ(withoutStart.controlPointCount(), 3);

    // Without its last vertex the polyline is 7 long, so the end of the interval drops from 9 to 7
    // while its start stays at 1. After the reset, moving vertex 2 gives 3 + 1 = 4.
    polyline.setInterval({1, 9});
    polyline.removePointAt(3);
    EXPECT_EQ(polyline.startParam(), 1.0);
    EXPECT_EQ(polyline.endParam(), 7.0);
    polyline.resetInterval();
    polyline.setControlPointAt(2, {3, 1, 0});
    EXPECT_EQ(polyline.endParam(), 4.0);
}

TEST(Polylines, ClosestPoints)
{
    const RyGeImpPolyline3d polyline = Corner();
    struct Case {
        const char* what;
        RyGePoint3d point, closest;
        double param;
    };
    // From (4, -1, 2) the foot of the perpendicular misses both sides, so both clamp to their
    // shared vertex at parameter 3.
    const Case cases[] = {
        {"beyond the end", {5, 5, 0}, {3, 4, 0}, 7},
        {"before the start", {-1, -1, 0}, {0, 0, 0}, 0},
        {"outside the corner", {4, -1, 2}, {3, 0, 0}, 3},
        {"beside a segment", {1, -1, 0}, {1, 0, 0}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const CurvePoint found = polyline.getClosestPointToPoint(c.point);
        EXPECT_EQ(found.point, c.closest);
        EXPECT_EQ(found.parameter, c.param);
    }

    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coordinate(-100, 100), fraction(0, 1);
    for (int i = 0; i < 10000; ++i) {
        const RyGePoint3d a = {coordinate(engine), coordinate(engine), coordinate(engine)};
        const RyGePoint3d b = {coordinate(engine), coordinate(engine), coordinate(engine)};
        const RyGeImpPolyline3d segment(Vertices{a, b});
        // Rounding can leave this point slightly beside the segment, so isOn needs a tolerance,
        // yet one tight enough to refuse the sideways step below.
        const RyGePoint3d on = a + fraction(engine) * (b - a);
        EXPECT_TRUE(segment.isOn(on));
        EXPECT_FALSE(segment.isOn(on + 1e-6 * (b - a).perpendicularVector()));
    }
}

TEST(Polylines, ShapeAndPieces)
{
    const RyGeImpPolyline3d polyline = Corner();
    const auto [first, second] = polyline.splitAtParam(5.0);
    ASSERT_TRUE(first && second);
    EXPECT_EQ(RyGeCurveLength(*first), 5.0);
    EXPECT_EQ(RyGeCurveLength(*second), 2.0);
    EXPECT_TRUE(first->evalPoint(5.0).isEqualTo(second->evalPoint(0.0)));
    // A cut at a vertex must not store that vertex twice, and a cut at the very end yields no
    // first piece.
    EXPECT_EQ(static_cast<RyGeImpPolyline3d&>(*polyline.splitAtParam(3.0).first).controlPointCount(), 2);
    EXPECT_EQ(polyline.splitAtParam(7.0).first, nullptr);

    double area, highest;
    // Path and chord enclose a triangle of 3 * 4 / 2 = 6. The test leaves the sign open, hence
    // std::abs.
    ASSERT_TRUE(polyline.chordArea(0, 7, area));
    EXPECT_NEAR(std::abs(area), 6.0, 1e-12);
    // Along (1, -1, 0) the vertices reach 0, 3 and -1, so the highest one is at parameter 3.
    ASSERT_TRUE(polyline.extremeParamAlong({1, -1, 0}, highest));
    EXPECT_EQ(highest, 3.0);
    EXPECT_EQ(polyline.paramAtLength(1, 4, true), 5.0);

    // Straight sides need no points in between: the ends 1 and 5 and the vertex at 3 make three.
    EXPECT_EQ(polyline.sampleByChordTolerance(1, 5, 0.1).size(), 3u);

    RyGePoint3d min, max;
    RyGeBoundBlockGetMinMax(polyline.boundBlockOverInterval({1, 5}, false), min, max);
    EXPECT_TRUE(min.isEqualTo({1, 0, 0}, {1e-7}) && max.isEqualTo({3, 2, 0}, {1e-7}));

    RyGeImpPolyline3d reversed = polyline;
    reversed.reverseParam();
    EXPECT_TRUE(reversed.evalPoint(2).isEqualTo(polyline.evalPoint(5)));
    RyGeImpPolyline3d scaled = polyline;
    scaled.scaleBy(2.0, {});
    EXPECT_EQ(RyGeCurveLength(scaled), 14.0);
    scaled.updateParams();
    EXPECT_EQ(scaled.endParam(), 14.0);
}

TEST(Polylines, ShapeOfAKilometreInMillimetres)
{
    constexpr double size = 1e6;
    for (int i = 1; i <= 50; ++i) {
        // It begins at the origin, where no coordinate is rounded.
        const double angle = 0.1 * i, c = std::cos(angle), s = std::sin(angle);
        const RyGeVector3d x = size * RyGeVector3d{c, 0.6 * s, 0.8 * s},
                           y = size * RyGeVector3d{-s, 0.6 * c, 0.8 * c};
        const RyGePoint3d o;
        const RyGeImpPolyline3d rectangle(Vertices{o, o + x, o + x + 0.6 * y, o + 0.6 * y, o});
        RyGeImpPlanarEnt plane;
        EXPECT_TRUE(rectangle.isPlanar(plane));
        double area = 0.0;
        EXPECT_TRUE(rectangle.chordArea(rectangle.startParam(), rectangle.endParam(), area));
        EXPECT_NEAR(std::abs(area), 0.6 * size * size, 1.0);
        RyGeImpLinearEnt3d line;
        EXPECT_TRUE(RyGeImpPolyline3d(Vertices{o, o + 0.3 * x, o + 0.7 * x, o + x}).isLinear(line));
        // y already has length 1e6, so the third vertex is 1e-14 * 1e6 * 1e6 = 0.01 off the line,
        // which must be noticed despite the large coordinates.
        EXPECT_FALSE(
            RyGeImpPolyline3d(Vertices{o, o + 0.3 * x, o + 0.7 * x + 1e-14 * size * y}).isLinear(line));
    }
}

TEST(Polylines, AnythingReturnsAtOnce)
{
    constexpr double infinity = std::numeric_limits<double>::infinity(),
                     undefined = std::numeric_limits<double>::quiet_NaN();
    const Vertices lists[] = {
        {}, {{1, 2, 3}}, {{1, 2, 3}, {1, 2, 3}}, {{0, 0, 0}, {undefined, 0, 0}, {1, 0, 0}}};
    for (const Vertices& vertices : lists) {
        SCOPED_TRACE(vertices.size());
        const RyGePoint3d start = vertices.empty() ? RyGeOrigin3d : vertices[0];
        for (const double t : {0.0, 1.0, 1e300, infinity, undefined}) {
            // Built anew for each t, since the last calls of the loop body change it.
            RyGeImpPolyline3d polyline(vertices);
            RyGeImpPlanarEnt plane;
            double param, area;
            // The lists with fewer than three vertices have no extent, so even NaN as a parameter
            // has to give the start.
            if (vertices.size() < 3) {
                EXPECT_EQ(polyline.evalPoint(t), start);
                EXPECT_EQ(polyline.getClosestPointToPoint({t, 0, 0}).point, start);
                EXPECT_EQ(polyline.length(0, t), 0.0);
                EXPECT_TRUE(polyline.isDegenerate());
            }
            // From here on the results are ignored; a call that hangs or crashes is what would
            // fail the test.
            polyline.isOnWithParam({t, t, t}, param);
            polyline.isPlanar(plane);
            polyline.chordArea(0, t, area);
            polyline.extremeParamAlong({t, 0, 0}, param);
            polyline.paramAtLength(0, t, true);
            polyline.sampleByChordTolerance(t, 1, t);
            polyline.boundBlock(true);
            polyline.boundBlockOverInterval({0, t}, false);
            polyline.getBreakParams();
            polyline.splitAtParam(t);
            polyline.setInterval({t, infinity});
            polyline.reverseParam();
            polyline.removeCoincidentPoints();
        }
    }
}

}  // namespace
