/*
 * Checks how PointsOrdering turns a shuffled cloud into a sequence that runs along its curve.
 * Clouds are sampled from known curves, so the result can be compared with the true parameter or,
 * for circles about the origin, with the angle. A test constructs the object, may set the grid
 * coefficient, calls Order or MLSOrdering and then takes ownership of what GetOrderedPoint
 * returns. Further tests look at the grid behind the order, at input without extent and at points
 * in space.
 */
#include "norvane/Algorithm/BSpline/PointsOrdering.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <memory>
#include <numbers>
#include <random>

using Norvane::Ko::detail::GridStatus;
using Norvane::Ko::detail::SubGrid;

namespace {

using Points = std::vector<RyGePoint2d>;
using Curve = std::function<RyGePoint2d(double)>;

constexpr double pi = std::numbers::pi;

RyGePoint2d Circle(double t)
{
    return {10.0 * std::cos(t), 10.0 * std::sin(t)};
}

/// `count` points of the curve from `from` to `to`, moved by normal noise, in random order.
Points Scatter(const Curve& curve, double from, double to, int count, double noise = 0.0, unsigned seed = 1)
{
    // The seed makes runs repeatable, but another standard library may draw other values from the
    // same distribution, so limits need some slack.
    std::mt19937 random(seed);
    std::normal_distribution<double> offset(0.0, 1.0);
    Points points;
    for (int i = 0; i < count; ++i) {
        // `to` itself is left out: a circle from 0 to 2 pi does not get its first point twice.
        const RyGePoint2d p = curve(from + (to - from) * i / count);
        points.push_back({p.x + noise * offset(random), p.y + noise * offset(random)});
    }
    std::shuffle(points.begin(), points.end(), random);
    return points;
}

std::unique_ptr<Points> OrderedBy(PointsOrdering& ordering)
{
    // A failed Order is recorded without ending the test. The caller owns the returned list, which
    // the unique_ptr deletes.
    EXPECT_TRUE(ordering.Order());
    return std::unique_ptr<Points>(ordering.GetOrderedPoint());
}

/// The parameter of the curve's sample nearest to `p`.
double ParameterOf(const RyGePoint2d& p, const Curve& curve, double from, double to)
{
    constexpr int samples = 5000;
    double best = from, shortest = std::numeric_limits<double>::infinity();
    for (int i = 0; i <= samples; ++i) {
        const double t = from + (to - from) * i / samples;
        const double distance = curve(t).distanceTo(p);
        // The strict comparison keeps the first of equally near samples. The result is no finer
        // than the sampling: for the wave, 12 / 5000 = 0.0024 against 0.02 between points.
        if (distance < shortest) {
            shortest = distance;
            best = t;
        }
    }
    return best;
}

/// The largest angle about the origin without a point.
double LargestGap(const Points& points)
{
    std::vector<double> angles;
    for (const RyGePoint2d& p : points)
        angles.push_back(std::atan2(p.y, p.x));
    std::sort(angles.begin(), angles.end());
    // Starts with the gap across the seam of atan2 at pi, which the loop below cannot see. Angles
    // -3, 0 and 3 leave 0.28 there, not 6. At least one point is required.
    double gap = angles.front() + 2.0 * pi - angles.back();
    for (std::size_t i = 1; i < angles.size(); ++i)
        gap = std::max(gap, angles[i] - angles[i - 1]);
    return gap;
}

}  // namespace

TEST(PointsOrdering, OpenCurvesRunFromEndToEnd)
{
    struct Case {
        const char* what;
        Curve curve;
        double from, to;
        int count;
        double noise;
    };
    const auto line = [](double degrees) {
        const double a = degrees * pi / 180.0;
        // The angle is captured by value because the returned curve outlives this call.
        return [a](double t) { return RyGePoint2d{t * std::cos(a), t * std::sin(a)}; };
    };
    const Case cases[] = {
        {"wave", [](double t) { return RyGePoint2d{t, 2.0 * std::sin(t)}; }, 0.0, 12.0, 600, 0.0},
        {"noisy wave", [](double t) { return RyGePoint2d{t, 2.0 * std::sin(t)}; }, 0.0, 12.0, 600, 0.005},
        {"arc that bends back to the right", Circle, pi / 3.0, 5.0 * pi / 3.0, 500, 0.0},
        {"level line", line(0.0), 0.0, 100.0, 130, 0.0},
        {"upright line", line(90.0), 0.0, 100.0, 130, 0.0},
        {"line at 17 degrees", line(17.0), 0.0, 100.0, 130, 0.0},
        {"line at 45 degrees", line(45.0), 0.0, 100.0, 130, 0.0},
        {"line at 122 degrees", line(122.0), 0.0, 2800.0, 130, 0.0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const Points points = Scatter(c.curve, c.from, c.to, c.count, c.noise);
        PointsOrdering ordering(points);
        const auto ordered = OrderedBy(ordering);
        EXPECT_FALSE(ordering.IsCurveClosed());
        // Order may thin out the cloud, but not too far: 600 points must leave more than 50.
        ASSERT_GT(ordered->size(), c.count / 12U);
        EXPECT_EQ(ordered->size(), ordering.GetSubGrids().size());

        std::vector<double> parameters;
        for (const RyGePoint2d& p : *ordered) {
            // Ordered points are chosen from the given ones, not computed anew.
            EXPECT_NE(std::find(points.begin(), points.end(), p), points.end());
            parameters.push_back(ParameterOf(p, c.curve, c.from, c.to));
        }
        // Either direction is a valid order, so the parameters are turned to rise before they are
        // checked.
        if (parameters.front() > parameters.back()) std::reverse(parameters.begin(), parameters.end());
        EXPECT_TRUE(std::is_sorted(parameters.begin(), parameters.end()));
        // The ends may be missed by ten point distances, for the wave 10 * 12 / 600 = 0.2 in the
        // parameter.
        const double tenSpacings = 10.0 * (c.to - c.from) / c.count;
        EXPECT_NEAR(parameters.front(), c.from, tenSpacings);
        EXPECT_NEAR(parameters.back(), c.to, tenSpacings);
    }
}

TEST(PointsOrdering, ClosedCurvesGoRoundOnce)
{
    struct Case {
        const char* what;
        int count;
        double noise;
        int gridCoefficient;
    };
    // On a circumference of 62.8, 2000 points are 0.03 apart, less than their noise of 0.05. The
    // 500 noisy points are 0.13 apart with noise of 0.02.
    const Case cases[] = {
        {"exact", 500, 0.0, 5},
        {"noisy", 500, 0.02, 5},
        {"band wider than its spacing", 2000, 0.05, 20},
    };
    for (const Case& c : cases) {
        for (unsigned seed = 1; seed <= 10; ++seed) {
            SCOPED_TRACE(c.what);
            SCOPED_TRACE(seed);
            const Points points = Scatter(Circle, 0.0, 2.0 * pi, c.count, c.noise, seed);
            PointsOrdering ordering(points);
            ordering.SetGridCoeff(c.gridCoefficient);
            const auto ordered = OrderedBy(ordering);
            EXPECT_TRUE(ordering.IsCurveClosed());
            ASSERT_GT(ordered->size(), 20U);

            // Every step turns the same way, and together they make one turn.
            double turned = 0.0, smallest = pi, largest = -pi;
            for (std::size_t i = 0; i < ordered->size(); ++i) {
                const RyGePoint2d& a = (*ordered)[i];
                // The modulo adds the step from the last point back to the first. Without it the
                // sum would fall short of a full turn.
                const RyGePoint2d& b = (*ordered)[(i + 1) % ordered->size()];
                // Cross and dot product give the signed angle from a to b, between -pi and pi, so
                // no step jumps at the seam of atan2.
                const double step = std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
                turned += step;
                smallest = std::min(smallest, step);
                largest = std::max(largest, step);
            }
            EXPECT_NEAR(std::abs(turned), 2.0 * pi, 1e-9);
            // At radius 10, 0.3 rad is a step of about 3 units.
            EXPECT_LT(std::max(std::abs(smallest), std::abs(largest)), 0.3);
        }
    }
}

TEST(PointsOrdering, NoiseAsWideAsTheSpacingRarelyEndsTheWay)
{
    int complete = 0;
    constexpr unsigned runs = 30;
    for (const int gridCoefficient : {5, 20}) {
        for (unsigned seed = 1; seed <= runs; ++seed) {
            // The points are 62.8 / 500 = 0.126 apart, about as much as the noise.
            const Points points = Scatter(Circle, 0.0, 2.0 * pi, 500, 0.12, seed);
            PointsOrdering ordering(points);
            ordering.SetGridCoeff(gridCoefficient);
            complete += LargestGap(*OrderedBy(ordering)) < 1.0 ? 1 : 0;
        }
    }
    // Of the 60 runs, at least 56 must leave no gap of 1 rad or more.
    EXPECT_GE(complete, 2 * runs - 4);
}

TEST(PointsOrdering, GridHoldsEveryPointOnceWithinAnEmptyRing)
{
    const Points points = Scatter(Circle, 0.0, 4.0, 300);
    PointsOrdering ordering(points);
    OrderedBy(ordering);
    const int columns = ordering.GetGridX(), rows = ordering.GetGridY();
    ASSERT_EQ(ordering.GetGridSets().size(), static_cast<std::size_t>(columns) * rows);
    std::size_t count = 0;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            // Cells are stored row by row.
            const std::size_t cell = static_cast<std::size_t>(row) * columns + column;
            const auto& set = ordering.GetGridSets()[cell];
            count += set.size();
            EXPECT_EQ(ordering.GetGridStatus()[cell], set.empty() ? GridStatus::Empty : GridStatus::Boundary);
            // With the outermost cells empty, every occupied cell has all eight neighbours within
            // the grid.
            if (column == 0 || row == 0 || column == columns - 1 || row == rows - 1) {
                EXPECT_TRUE(set.empty());
            }
            for (const std::size_t i : set) {
                // Column 0 belongs to the empty ring, so column 1 begins at the smallest x. With a
                // minimum of -10 and a step of 2 it spans -10 to -8: its middle is -9, and points
                // lie within 1 of it.
                const double left = ordering.GetMinPoint().x + (column - 1) * ordering.GetGridStep();
                EXPECT_NEAR(points[i].x, left + 0.5 * ordering.GetGridStep(),
                            0.5 * ordering.GetGridStep() + 1e-9);
            }
        }
    }
    EXPECT_EQ(count, points.size());
}

TEST(PointsOrdering, PointsWithoutExtentGiveAnEmptyOrder)
{
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    // No point, a single one, a hundred equal ones and one with NaN: Order still reports success,
    // and the list is empty but not null.
    const Points cases[] = {{}, {{1, 2}}, Points(100, {3, 4}), {{0, 0}, {1, 0}, {nan, 0}}};
    for (const Points& points : cases) {
        PointsOrdering ordering(points);
        const auto ordered = OrderedBy(ordering);
        ASSERT_NE(ordered, nullptr);
        EXPECT_TRUE(ordered->empty());
        EXPECT_FALSE(ordering.IsCurveClosed());
    }
}

TEST(PointsOrdering, DenseGroupsFarApartDontExhaustTheMemory)
{
    // Within a group, points are 1e-5 apart along each axis. Cells of that size would need 1e14
    // columns to span both groups, so the cell count has to be limited.
    Points points = Scatter([](double t) { return RyGePoint2d{t, t}; }, 0.0, 1e-3, 100);
    for (int i = 0; i < 100; ++i)
        points.push_back(points[i] + RyGeVector2d{1e9, 1e9});
    PointsOrdering ordering(points);
    OrderedBy(ordering);
    EXPECT_LE(ordering.GetGridSets().size(), 10'000'000U);
}

TEST(PointsOrdering, PointsInSpaceAreOrderedInTheirPlane)
{
    const Points flat = Scatter(Circle, 0.0, 2.0 * pi, 400);
    std::vector<RyGePoint3d> points;
    for (const RyGePoint2d& p : flat)
        points.push_back({5.0 + p.x, p.y, 7.0 + p.x});
    PointsOrdering ordering(points);
    PointsOrdering copy(ordering);
    // Clearing the source before ordering shows that neither the object nor its copy still reads
    // the caller's vector.
    points.clear();
    const auto ordered = OrderedBy(ordering), orderedByCopy = OrderedBy(copy);
    EXPECT_EQ(*ordered, *orderedByCopy);
    EXPECT_TRUE(ordering.IsCurveClosed());
    EXPECT_NEAR(std::abs(ordering.GetPlaneNormal().dotProduct({std::sqrt(0.5), 0, -std::sqrt(0.5)})), 1.0,
                1e-9);
    EXPECT_TRUE((ordering.GetPlaneCenter() - RyGeVector3d{5, 0, 7}).length() < 1e-9);

    // In a level plane the first coordinate follows the y axis.
    const std::vector<RyGePoint3d> level = {{1, 20, 4}, {3, 21, 4}, {6, 25, 4}};
    PointsOrdering levelOrdering(level);
    OrderedBy(levelOrdering);
    // The smallest y is 20, while the smallest x is 1, so the result tells the axes apart.
    EXPECT_NEAR(levelOrdering.GetMinPoint().x, 20.0, 1e-9);
}

TEST(PointsOrdering, WalkAlongThinCurves)
{
    const Curve wave = [](double t) { return RyGePoint2d{t, 0.5 * std::sin(t)}; };
    const Points points = Scatter(wave, 0.0, 12.0, 600, 0.002);
    PointsOrdering ordering(points);
    ordering.SetGridCoeff(20);
    // Thinned points exist only once MLSOrdering has run.
    EXPECT_EQ(ordering.GetThinnedPoint(), nullptr);
    ASSERT_TRUE(ordering.MLSOrdering());
    const std::unique_ptr<Points> ordered(ordering.GetOrderedPoint());
    EXPECT_FALSE(ordering.IsCurveClosed());
    ASSERT_EQ(ordering.GetThinnedPoint()->size(), points.size());
    // The sum of squared heights above or below the wave. Thinning keeps the number of points, so
    // the sums before and after can be compared directly.
    const auto squaredOffsets = [](const Points& band) {
        double sum = 0.0;
        for (const RyGePoint2d& p : band)
            sum += std::pow(p.y - 0.5 * std::sin(p.x), 2);
        return sum;
    };
    EXPECT_LT(squaredOffsets(*ordering.GetThinnedPoint()), 0.5 * squaredOffsets(points));
    // Along this wave x rises with the parameter, so sorting by x is enough to check the order.
    if (ordered->front().x > ordered->back().x) std::reverse(ordered->begin(), ordered->end());
    EXPECT_TRUE(std::is_sorted(ordered->begin(), ordered->end(),
                               [](const RyGePoint2d& a, const RyGePoint2d& b) { return a.x < b.x; }));
    EXPECT_NEAR(ordered->front().x, 0.0, 0.1);
    EXPECT_NEAR(ordered->back().x, 12.0, 0.1);

    const Points ring = Scatter(Circle, 0.0, 2.0 * pi, 500);
    PointsOrdering closed(ring);
    ASSERT_TRUE(closed.MLSOrdering());
    const std::unique_ptr<Points> round(closed.GetOrderedPoint());
    EXPECT_TRUE(closed.IsCurveClosed());
    // The first point is not repeated at the end, but the two must be neighbours.
    EXPECT_LT(round->front().distanceTo(round->back()), 1.0);

    const Points none;
    // For an empty cloud MLSOrdering reports failure, whereas Order succeeds with an empty list.
    EXPECT_FALSE(PointsOrdering(none).MLSOrdering());
}
