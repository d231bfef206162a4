/*
 * Fits cubic B-splines to unordered points, with ExtractSpline for one curve and FitSplines for a
 * drawing of several strokes, and compares the results with the curves the points came from.
 * Scatter samples a known curve, adds noise and shuffles; Trace evaluates the fitted knots and
 * control points by itself; LargestDistance then compares both, often in each direction. The
 * remaining tests cover error codes, progress, cancelling, changes of unit and drawings where a
 * curve must not bridge empty areas.
 */
#include "norvane/api/Splines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <random>

#include "tests/support/DrawnStrokes.h"
#include "tests/support/ProgressRecorder.h"

namespace Norvane::Ko {
namespace {

constexpr double pi = std::numbers::pi;

/// Points for even steps of `at` from 0 to 1, shuffled.
std::vector<Point2d> Scatter(int count, double noise, const std::function<Point2d(double)>& at)
{
    // The seed is fixed, so equal arguments give equal clouds. Without noise the result also
    // serves as a sampling of the true curve, since LargestDistance ignores the order.
    std::mt19937 random(5);
    std::normal_distribution<double> deviation(0.0, 1.0);
    std::vector<Point2d> points;
    for (int i = 0; i < count; ++i) {
        // The curve's end at 1 is never reached: the last point is at (count - 1) / count, and
        // closed curves get no point twice.
        const Point2d p = at(static_cast<double>(i) / count);
        points.push_back({p.x + noise * deviation(random), p.y + noise * deviation(random)});
    }
    std::shuffle(points.begin(), points.end(), random);
    return points;
}

Point2d OnCircle(double t)
{
    return {10 * std::cos(2 * pi * t), 10 * std::sin(2 * pi * t)};
}

Point2d OnWave(double t)
{
    return {12 * t, 2 * std::sin(12 * t)};
}

/// Points of the curve by the definition of its basis functions.
std::vector<Point2d> Trace(const BSpline& curve, int samples = 2000)
{
    const std::vector<double>& knots = curve.knots;
    // The recursion of Cox and de Boor. A std::function is used so that the lambda can call itself
    // through the captured name.
    const std::function<double(std::size_t, int, double)> basis = [&](std::size_t i, int degree, double t) {
        // Half-open intervals give each parameter to exactly one span. Closed ones would count a
        // parameter on a knot twice.
        if (degree == 0) return knots[i] <= t && t < knots[i + 1] ? 1.0 : 0.0;
        double value = 0.0;
        // Repeated knots make the denominator zero. Such a term counts as zero by definition and
        // is left out.
        if (knots[i + degree] > knots[i])
            value += (t - knots[i]) / (knots[i + degree] - knots[i]) * basis(i, degree - 1, t);
        if (knots[i + degree + 1] > knots[i + 1])
            value += (knots[i + degree + 1] - t) / (knots[i + degree + 1] - knots[i + 1]) *
                     basis(i + 1, degree - 1, t);
        return value;
    };
    const std::size_t count = curve.controlPoints.size();
    // A cubic is defined from the fourth knot to the one at the number of control points. With
    // four control points and knots 0, 0, 0, 0, 1, 1, 1, 1 that is 0 to 1. The samples stop short
    // of `to`, where the half-open basis would vanish for such knots.
    const double from = knots[3], to = knots[count];
    std::vector<Point2d> trace;
    for (int k = 0; k < samples; ++k) {
        const double t = from + (to - from) * k / samples;
        // The last knot not above t. For t = 0 and four zero knots this gives 3, so span - 3
        // starts at control point 0. Only these four basis functions can differ from zero at t.
        const std::size_t span = std::upper_bound(knots.begin(), knots.end(), t) - knots.begin() - 1;
        Point2d p;
        for (std::size_t i = span - 3; i <= span; ++i) {
            p.x += basis(i, 3, t) * curve.controlPoints[i].x;
            p.y += basis(i, 3, t) * curve.controlPoints[i].y;
        }
        trace.push_back(p);
    }
    return trace;
}

double LargestDistance(const std::vector<Point2d>& from, const std::vector<Point2d>& to)
{
    // Works in one direction only: a curve that covers half of a shape is near the shape
    // everywhere, and just the call with swapped arguments finds the missing half. Distances are
    // taken to samples, not to the lines between them, so `to` must be dense compared with the
    // limit. An empty `to` gives infinity, an empty `from` zero.
    double largest = 0.0;
    for (const Point2d& p : from) {
        double least = HUGE_VAL;
        for (const Point2d& q : to)
            least = std::min(least, std::hypot(p.x - q.x, p.y - q.y));
        largest = std::max(largest, least);
    }
    return largest;
}

TEST(ExtractSpline, Circle)
{
    for (const double noise : {0.0, 0.02}) {
        BSpline curve;
        ProgressRecorder host;
        ASSERT_EQ(ExtractSpline(Scatter(500, noise, OnCircle), defaultSplineOption(), curve, &host),
                  ErrorCode::Success);
        EXPECT_EQ(host.messages, std::vector<std::string>{"Spline fitting"});
        EXPECT_TRUE(host.isComplete());
        ASSERT_TRUE(curve.periodic);
        // A closed curve has n weights, but repeats its first three control points at the end.
        // That makes n + 3 control points and, for a cubic, four more knots: with n = 10, 13
        // control points and 17 knots.
        const std::size_t n = curve.weights.size();
        ASSERT_EQ(curve.knots.size(), n + 7);
        ASSERT_EQ(curve.controlPoints.size(), n + 3);
        EXPECT_EQ(curve.controlPoints[n + 2].x, curve.controlPoints[2].x);
        // The trace must stay on the circle, and below, every part of the circle must have the
        // trace nearby. An arc would pass the first check alone.
        for (const Point2d& p : Trace(curve))
            EXPECT_NEAR(std::hypot(p.x, p.y), 10.0, 0.05);
        EXPECT_LT(LargestDistance(Scatter(500, 0.0, OnCircle), Trace(curve)), 0.05);
    }
}

TEST(ExtractSpline, WideBandsOfManyPoints)
{
    // The noise is 150 times as wide as the distance from one point to the next along the circle.
    BSpline curve;
    ASSERT_EQ(ExtractSpline(Scatter(30'000, 0.3, OnCircle), defaultSplineOption(), curve, nullptr),
              ErrorCode::Success);
    EXPECT_TRUE(curve.periodic);
    // The limit is a third of the noise, so the curve has to run through the middle of the band
    // instead of following single points.
    for (const Point2d& p : Trace(curve))
        EXPECT_NEAR(std::hypot(p.x, p.y), 10.0, 0.1);
}

TEST(ExtractSpline, OpenCurveAndLines)
{
    BSpline wave;
    ASSERT_EQ(ExtractSpline(Scatter(600, 0.0, OnWave), defaultSplineOption(), wave, nullptr),
              ErrorCode::Success);
    EXPECT_FALSE(wave.periodic);
    // Four equal knots at the start make an open curve begin exactly at its first control point.
    EXPECT_EQ(wave.knots[0], wave.knots[3]);
    EXPECT_LT(LargestDistance(Trace(wave), Scatter(6000, 0.0, OnWave)), 0.03);
    // The wider limit leaves room for points beyond the ends of the curve.
    EXPECT_LT(LargestDistance(Scatter(600, 0.0, OnWave), Trace(wave)), 0.2);

    for (const double degrees : {17.0, 45.0, 62.0, 122.0}) {
        const double spacing = 0.8, angle = degrees * pi / 180.0;
        const auto onLine = [&](double t) {
            return Point2d{130 * spacing * t * std::cos(angle), 130 * spacing * t * std::sin(angle)};
        };
        BSpline line;
        ASSERT_EQ(ExtractSpline(Scatter(130, 0.0, onLine), defaultSplineOption(), line, nullptr),
                  ErrorCode::Success);
        for (const Point2d& p : Trace(line)) {
            // Turns the trace into coordinates along and across the line. Along it, the points run
            // from 0 to 103.2, and the curve may run from -2 to 106.
            const double along = p.x * std::cos(angle) + p.y * std::sin(angle);
            const double across = p.y * std::cos(angle) - p.x * std::sin(angle);
            EXPECT_NEAR(across, 0.0, 0.1 * spacing);
            EXPECT_NEAR(along, 65 * spacing, 67.5 * spacing);
        }
    }
}

TEST(ExtractSpline, PointsAtRandomPlaces)
{
    struct Shape {
        const char* name;
        std::function<Point2d(double)> at;
    };
    const Shape shapes[] = {
        {"circle", OnCircle},
        {"wave", OnWave},
        {"line", [](double t) { return Point2d{30 * t, 11 * t}; }},
        {"corner", [](double t) { return t < 0.5 ? Point2d{20 * t, 0} : Point2d{10, 20 * t - 10}; }}};
    for (const Shape& shape : shapes) {
        std::vector<Point2d> whole;
        for (int i = 0; i < 2000; ++i)
            whole.push_back(shape.at(i / 2000.0));
        // On the circle 300 points are 0.21 apart on average, but random places leave some gaps
        // several times as wide. The limit of 1.2 allows for them.
        for (int seed = 0; seed < 10; ++seed) {
            SCOPED_TRACE(testing::Message() << shape.name << " " << seed);
            std::mt19937 random(seed);
            std::uniform_real_distribution<double> place(0.0, 1.0);
            std::vector<Point2d> points;
            for (int i = 0; i < 300; ++i)
                points.push_back(shape.at(place(random)));
            // Points that were recorded ten times.
            if (seed == 0) {
                // Nine more copies of the first 300 points. The nearest neighbour of each point is
                // then at distance zero, so it says nothing about the spacing along the curve.
                for (int i = 0; i < 9 * 300; ++i)
                    points.push_back(points[i % 300]);
            }
            BSpline curve;
            ASSERT_EQ(ExtractSpline(points, defaultSplineOption(), curve, nullptr), ErrorCode::Success);
            const std::vector<Point2d> trace = Trace(curve, 500);
            EXPECT_LT(LargestDistance(whole, trace), 1.2);
            EXPECT_LT(LargestDistance(trace, whole), 1.2);
        }
    }
}

/// A road of bends with radii down to 6 m.
Point2d OnRoad(double x)
{
    return {0.8 * x - 0.6 * std::sin(x / 5), 0.6 * x + 4 * std::sin(x / 5) + 2 * std::sin(x / 7.5)};
}

TEST(ExtractSpline, LongLinesKeepTheirBends)
{
    constexpr double length = 1000.0;
    const auto at = [](double t) { return OnRoad(length * t); };
    std::vector<Point2d> withGaps;
    std::mt19937 random(3);
    std::uniform_real_distribution<double> place(0.0, 1.0);
    while (withGaps.size() < 5000) {
        const double t = place(random);
        // Cuts ten gaps, the first for t from 0.047 to 0.05. Each is 3 long in x, fifteen times
        // the mean step of 0.2. The offset of 0.05 keeps them away from the ends.
        if (std::fmod(t + 0.05, 0.1) < 0.097) withGaps.push_back(at(t));
    }
    // The same road in other units. The trace is scaled back, so one limit serves all three, and a
    // fit that relied on a fixed length would show here.
    for (const double unit : {1.0, 1000.0, 0.001}) {
        for (std::vector<Point2d> points : {Scatter(5000, 0.0, at), withGaps}) {
            // Taken before the scaling below. The points are in random order, so the first 1000
            // are spread over the whole road, and they keep the comparison of all pairs
            // affordable.
            const std::vector<Point2d> some(points.begin(), points.begin() + 1000);
            for (Point2d& p : points)
                p = {unit * p.x, unit * p.y};
            BSpline curve;
            ASSERT_EQ(ExtractSpline(points, defaultSplineOption(), curve, nullptr), ErrorCode::Success);
            std::vector<Point2d> trace = Trace(curve, 12'000);
            for (Point2d& p : trace)
                p = {p.x / unit, p.y / unit};
            EXPECT_LT(LargestDistance(some, trace), 0.2) << unit;
        }
    }
}

TEST(ExtractSpline, TightBendsOfFewPoints)
{
    // A river of eight bends, digitised with ten points in each.
    const auto onRiver = [](double t) { return Point2d{40 * t, 2 * std::sin(8 * pi * t)}; };
    BSpline curve;
    ASSERT_EQ(ExtractSpline(Scatter(80, 0.02, onRiver), defaultSplineOption(), curve, nullptr),
              ErrorCode::Success);
    // A bend is 5 long and 2 high, so a curve that cut straight across one would be far outside
    // the limit.
    EXPECT_LT(LargestDistance(Trace(curve), Scatter(2000, 0.0, onRiver)), 0.3);
}

TEST(ExtractSpline, CurvesThatCrossThemselves)
{
    struct Shape {
        const char* name;
        std::function<Point2d(double)> at;
    };
    // The figure eight is closed and passes the origin twice, at t = 0 and 0.5. The loop is open
    // and crosses itself at (0, 3), where s is plus and minus the root of 3.
    const Shape shapes[] = {
        {"figure eight",
         [](double t) { return Point2d{5 * std::sin(2 * pi * t), 2.5 * std::sin(4 * pi * t)}; }},
        {"loop", [](double t) {
             const double s = 6 * t - 3;
             return Point2d{0.6 * (s * s * s - 3 * s), s * s};
         }}};
    for (const Shape& shape : shapes) {
        // Turned in steps of half a radian, up to 3.5, so that the crossing lies differently to
        // the axes each time.
        for (int turn = 0; turn < 8; ++turn) {
            SCOPED_TRACE(testing::Message() << shape.name << " " << turn);
            const double c = std::cos(0.5 * turn), s = std::sin(0.5 * turn);
            const auto turned = [&](double t) {
                const Point2d p = shape.at(t);
                return Point2d{c * p.x - s * p.y, s * p.x + c * p.y};
            };
            BSpline curve;
            ASSERT_EQ(ExtractSpline(Scatter(600, 0.02, turned), defaultSplineOption(), curve, nullptr),
                      ErrorCode::Success);
            const std::vector<Point2d> trace = Trace(curve, 500);
            const std::vector<Point2d> all = Scatter(1000, 0.0, turned);
            // The first check finds shortcuts away from the shape, the second a branch that was
            // left out at the crossing.
            EXPECT_LT(LargestDistance(trace, all), 0.2);
            EXPECT_LT(LargestDistance(all, trace), 0.2);
        }
    }
}

TEST(ExtractSpline, EndsMayStopShortOfACrossing)
{
    // A figure of eight, open in its middle.
    for (int turn = 0; turn < 8; ++turn) {
        const double c = std::cos(0.5 * turn), s = std::sin(0.5 * turn);
        const auto at = [&](double t) {
            // Each end stops near (0.35, 1.05) or its mirror image through the origin, 1.1 from
            // the crossing, which the other branch passes at t = 0.5. The ends are thus nearer to
            // that branch than to each other.
            const double place = 2 * pi * std::lerp(0.014, 0.986, t);
            const double x = 4 * std::sin(place), y = 6 * std::sin(2 * place);
            return Point2d{c * x - s * y, s * x + c * y};
        };
        BSpline curve;
        ASSERT_EQ(ExtractSpline(Scatter(150, 0.14, at), defaultSplineOption(), curve, nullptr),
                  ErrorCode::Success);
        const std::vector<Point2d> trace = Trace(curve, 500), all = Scatter(1000, 0.0, at);
        EXPECT_LT(LargestDistance(trace, all), 1.2) << turn;
        EXPECT_LT(LargestDistance(all, trace), 1.2) << turn;
    }
}

TEST(ExtractSpline, WallsReachTheirFarEnd)
{
    // Seen in equal steps of the angle from a place 2 m in front of one end.
    constexpr double distance = 2.0;
    for (const double length : {4.0, 10.0, 20.0}) {
        for (const int count : {500, 5000}) {
            SCOPED_TRACE(testing::Message() << length << " m, " << count << " points");
            const double whole = std::atan2(length, distance);
            // Equal angles give unequal steps: they grow with 1 + tan² of the angle. On the wall
            // of 20 m, points at the far end are about 101 times as far apart as at the near one.
            const auto seen = [&](double t) { return Point2d{distance * std::tan(whole * t), distance}; };
            // The angle of the far end itself is never sampled. With 500 points on 20 m, the last
            // one is at 19.42, and the curve is measured against that.
            const double farthest = seen((count - 1.0) / count).x;
            for (const double unit : {1.0, 1000.0, 0.001}) {
                std::vector<Point2d> points = Scatter(count, 0.0, seen);
                for (Point2d& p : points)
                    p = {unit * p.x, unit * p.y};
                BSpline curve;
                ASSERT_EQ(ExtractSpline(points, defaultSplineOption(), curve, nullptr), ErrorCode::Success);
                // The end control points of an open curve are its end points. The curve is also
                // expected to run from the near end to the far one.
                EXPECT_NEAR(curve.controlPoints.front().x / unit, 0.0, 0.02);
                EXPECT_NEAR(curve.controlPoints.back().x / unit, farthest, 0.02);
            }
        }
    }
}

TEST(ExtractSpline, FewPoints)
{
    for (const int count : {35, 40, 45, 60}) {
        BSpline curve;
        // The range in x grows with the number of points, so their distance in x stays 0.1 and
        // just the count is put to the test.
        const std::vector<Point2d> points = Scatter(count, 0.0, [count](double t) {
            return Point2d{0.1 * count * t, 0.3 * std::sin(0.1 * count * t)};
        });
        ASSERT_EQ(ExtractSpline(points, defaultSplineOption(), curve, nullptr), ErrorCode::Success) << count;
        EXPECT_LT(LargestDistance(points, Trace(curve)), 0.05) << count;
    }
}

TEST(ExtractSpline, InSpace)
{
    std::vector<Point3d> points;
    for (const Point2d& p : Scatter(500, 0.0, OnWave))
        points.push_back({p.x, 7.0, p.y});
    BSpline curve;
    Vector3d normal;
    ASSERT_EQ(ExtractSpline(points, defaultSplineOption(), curve, normal, nullptr), ErrorCode::Success);
    // The points lie in the plane y = 7. Its unit normal may point either way.
    EXPECT_NEAR(std::abs(normal.y), 1.0, 1e-12);
    EXPECT_FALSE(curve.controlPoints.empty());
}

TEST(ExtractSpline, FewerControlPoints)
{
    SplineOption option;
    BSpline curve, sparse;
    const std::vector<Point2d> points = Scatter(1500, 0.0, OnWave);
    ASSERT_EQ(ExtractSpline(points, option, curve, nullptr), ErrorCode::Success);
    // With this option set, fewer than half as many control points must do for the same points.
    option.searchControlPointCount = true;
    ASSERT_EQ(ExtractSpline(points, option, sparse, nullptr), ErrorCode::Success);
    EXPECT_LT(sparse.controlPoints.size(), curve.controlPoints.size() / 2);
    EXPECT_LT(LargestDistance(Trace(sparse), Scatter(6000, 0.0, OnWave)), 0.2);

    // Noise as wide as five points.
    ASSERT_EQ(ExtractSpline(Scatter(1500, 0.05, OnWave), option, sparse = {}, nullptr), ErrorCode::Success);
    EXPECT_LT(sparse.controlPoints.size(), 20u);
    EXPECT_LT(LargestDistance(Trace(sparse), Scatter(6000, 0.0, OnWave)), 0.2);

    const auto onProfile = [](double t) { return Point2d{0.5 * t, 0.02 * std::sin(10 * pi * t)}; };
    BSpline profile;
    ASSERT_EQ(ExtractSpline(Scatter(1000, 0.0, onProfile), option, profile, nullptr), ErrorCode::Success);
    // Five waves of height 0.02 on a length of 0.5. The limit of 0.002 is a tenth of that height,
    // so a tolerance that suited the larger wave above would flatten them.
    EXPECT_LT(profile.controlPoints.size(), 30u);
    EXPECT_LT(LargestDistance(Scatter(1000, 0.0, onProfile), Trace(profile)), 0.002);
}

TEST(ExtractSpline, NoCurveRunsThroughEmptyPaper)
{
    // A returned curve must follow the drawing; otherwise the code must be the expected failure.
    // Passing Success as that failure rules failing out, because the comparison is made only for
    // other codes.
    const auto isRight = [](const DrawnStrokes& drawing, ErrorCode expectedFailure) {
        BSpline curve;
        const ErrorCode code = ExtractSpline(drawing.points, defaultSplineOption(), curve, nullptr);
        return code == ErrorCode::Success ? drawing.isFollowedBy({curve}) : code == expectedFailure;
    };
    // Hardly any curve reaches all arms without a way between them that nobody has drawn.
    unsigned wrong = 0;
    constexpr unsigned drawings = 40;
    for (unsigned seed = 0; seed < drawings; ++seed) {
        wrong += !isRight({StrokeKind::branches, seed}, ErrorCode::Failed);
        EXPECT_TRUE(isRight({StrokeKind::corners, seed}, ErrorCode::Success)) << seed;
        EXPECT_TRUE(isRight({StrokeKind::dashes, seed}, ErrorCode::Success)) << seed;
    }
    // Up to 4 of the 40 branched drawings may go wrong. Corners and dashes have no such allowance.
    EXPECT_LE(wrong, drawings / 10);
}

TEST(ExtractSpline, Failures)
{
    std::vector<Point2d> notFinite = Scatter(100, 0.0, OnCircle);
    notFinite[3].x = std::numeric_limits<double>::quiet_NaN();
    std::vector<Point2d> noData = Scatter(100, 0.0, OnCircle);
    // This point is finite, unlike NaN, but squares of distances to it overflow. It has to be
    // refused as well.
    noData[3] = {std::numeric_limits<double>::max(), std::numeric_limits<double>::max()};
    // Too few points or no extent count as Failed, while unusable coordinates are InvalidInput.
    // Both functions must return the same code. The 20 points on a line are too few, whereas
    // FewPoints expects success from 35.
    const struct {
        std::vector<Point2d> points;
        ErrorCode code;
    } cases[] = {
        {{}, ErrorCode::Failed},
        {{{1, 1}}, ErrorCode::Failed},
        {Scatter(20, 0.0, [](double t) { return Point2d{t, t}; }), ErrorCode::Failed},
        {std::vector<Point2d>(100, {1, 2}), ErrorCode::Failed},
        {notFinite, ErrorCode::InvalidInput},
        {noData, ErrorCode::InvalidInput},
    };
    BSpline curve;
    for (const auto& [points, code] : cases) {
        EXPECT_EQ(ExtractSpline(points, defaultSplineOption(), curve, nullptr), code);
        std::vector<BSpline> curves;
        EXPECT_EQ(FitSplines(points, defaultSplineOption(), curves, nullptr), code);
        EXPECT_TRUE(curves.empty());
    }
    for (const double cancelAt : {0.0, 0.05, 0.1}) {
        ProgressRecorder host(cancelAt);
        EXPECT_EQ(ExtractSpline(Scatter(500, 0.02, OnCircle), defaultSplineOption(), curve, &host),
                  ErrorCode::Cancelled);
    }
    // The same curve went through all the calls above, so none of them may leave control points
    // behind.
    EXPECT_TRUE(curve.controlPoints.empty());
}

TEST(FitSplines, FindsStrokes)
{
    std::vector<Point2d> points;
    const auto addStroke = [&points](int count, double x) {
        for (int i = 0; i < count; ++i)
            points.push_back({x, 0.1 * i});
    };
    addStroke(50, 0.0);
    // Nine points are too few for a curve. They must be dropped without making the whole call
    // fail.
    addStroke(9, 5.0);
    addStroke(50, 10.0);
    std::vector<BSpline> curves;
    ASSERT_EQ(FitSplines(points, defaultSplineOption(), curves, nullptr), ErrorCode::Success);
    ASSERT_EQ(curves.size(), 2u);
    for (int k = 0; k < 2; ++k) {
        double low = HUGE_VAL, high = -HUGE_VAL;
        for (const Point2d& p : Trace(curves[k])) {
            // The curves are expected in the order of their strokes, at x = 0 and x = 10.
            EXPECT_NEAR(p.x, 10.0 * k, 0.05);
            low = std::min(low, p.y);
            high = std::max(high, p.y);
        }
        EXPECT_NEAR(low, 0.0, 0.2);
        EXPECT_NEAR(high, 4.9, 0.2);
    }
}

TEST(FitSplines, FindsAllStrokesOfALargeDrawing)
{
    // Every other stroke is sparse, and a stray point lies far outside.
    std::mt19937 random(5);
    std::uniform_real_distribution<double> place(0.0, 1.0);
    // The drawing is about 240 by 120. A grid stretched evenly over the stray point as well would
    // put all strokes into a few cells.
    std::vector<Point2d> points = {{1e6, 2e6}};
    constexpr int columns = 20, strokes = 400;
    for (int k = 0; k < strokes; ++k) {
        const int count = k % 2 == 0 ? 60 : 120;
        for (int i = 0; i < count; ++i) {
            // One random place in each of `count` equal parts, so neighbours are less than two
            // parts apart in x: 0.2 for a sparse stroke, 0.1 for a dense one.
            const double x = 6.0 * (i + place(random)) / count;
            // Strokes take 6 of the 12 units of a column, which leaves 6 free before the next one.
            points.push_back({12.0 * (k % columns) + x, 6.0 * (k / columns) + std::sin(x)});
        }
    }
    std::vector<BSpline> curves;
    EXPECT_EQ(FitSplines(points, defaultSplineOption(), curves, nullptr), ErrorCode::Success);
    EXPECT_EQ(curves.size(), static_cast<std::size_t>(strokes));
}

TEST(FitSplines, KeepsTheBendsOfALongStroke)
{
    const std::vector<Point2d> points = Scatter(5000, 0.0, [](double t) { return OnRoad(1000 * t); });
    std::vector<BSpline> curves;
    ASSERT_EQ(FitSplines(points, defaultSplineOption(), curves, nullptr), ErrorCode::Success);
    ASSERT_EQ(curves.size(), 1u);
    // The points are shuffled, so the first 1000 cover the whole road. A stroke split at a bend
    // would already fail the count above.
    EXPECT_LT(LargestDistance({points.begin(), points.begin() + 1000}, Trace(curves[0], 12'000)), 0.2);
}

TEST(FitSplines, KeepsStrokesWithGapsWhole)
{
    for (int seed = 0; seed < 5; ++seed) {
        std::mt19937 random(seed);
        std::uniform_real_distribution<double> place(0.0, 1.0);
        std::vector<Point2d> points;
        for (int i = 0; i < 1000; ++i) {
            points.push_back(OnCircle(place(random)));
            // The wave starts at x = 30, 20 units right of the circle, so the two strokes are far
            // apart compared with the random gaps within them.
            const Point2d p = OnWave(place(random));
            points.push_back({p.x + 30.0, p.y});
        }
        std::vector<BSpline> curves;
        EXPECT_EQ(FitSplines(points, defaultSplineOption(), curves, nullptr), ErrorCode::Success);
        EXPECT_EQ(curves.size(), 2U) << seed;
    }
}

TEST(FitSplines, KeepsStrokesWholeWhereThePenRested)
{
    std::mt19937 random(5);
    std::normal_distribution<double> deviation(0.0, 0.03);
    std::vector<Point2d> points;
    const auto add = [&](const Point2d& p) {
        points.push_back({p.x + deviation(random), p.y + deviation(random)});
    };
    constexpr int strokes = 5, count = 120;
    for (int k = 0; k < strokes; ++k) {
        for (int i = 0; i < count; ++i) {
            const Point2d place = {0.1 * i, 3.0 * k + std::sin(0.1 * i)};
            add(place);
            // The pen rests at i = 30 and i = 80, with 50 more points each time. Every copy gets
            // its own noise, which makes a dense spot rather than equal points.
            for (int again = 0; i % 50 == 30 && again < 50; ++again)
                add(place);
        }
    }
    std::vector<BSpline> curves;
    ASSERT_EQ(FitSplines(points, defaultSplineOption(), curves, nullptr), ErrorCode::Success);
    // The dense spots must neither become strokes of their own nor make the rest of the stroke
    // look too sparse to belong to it.
    ASSERT_EQ(curves.size(), static_cast<std::size_t>(strokes));
    for (int k = 0; k < strokes; ++k) {
        const std::vector<Point2d> trace = Trace(curves[k]);
        // The pen rested at x = 3 and x = 8. The other places lie on the thinner parts, two of
        // them near the ends.
        for (const double x : {0.5, 3.0, 6.0, 8.0, 11.5})
            EXPECT_LT(LargestDistance({{x, 3.0 * k + std::sin(x)}}, trace), 0.1) << k;
    }
}

}  // namespace
}  // namespace Norvane::Ko
