/*
 * Simplifies polylines with the Douglas-Peucker rule, which keeps the point farthest from a chord
 * if it lies beyond the tolerance and then treats both halves alike. Simplify fills in the points
 * and the tolerance, runs DP and copies out the keys. The results are checked against small
 * examples, against the distance of dropped points from their chords, and against AppendKeys, a
 * direct recursive form of the same rule.
 */
#include "norvane/Algorithm/profile/PolylineSimplifier.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

std::vector<RyGePoint2d> Simplify(const std::vector<RyGePoint2d>& points, double largestDistance)
{
    hull::PolylineSimplifier simplifier;
    simplifier.points = points;
    // The simplifier compares squared distances, so a distance of 0.1 is passed as 0.01.
    simplifier.tolerance = largestDistance * largestDistance;
    EXPECT_TRUE(simplifier.DP());
    std::vector<RyGePoint2d> kept;
    // The keys are pointers, so the points are copied before the local simplifier is gone.
    for (const RyGePoint2d* key : simplifier.keys)
        kept.push_back(*key);
    return kept;
}

TEST(PolylineSimplifier, KeepsWhatBends)
{
    using Points = std::vector<RyGePoint2d>;
    EXPECT_EQ(Simplify({{0, 0}, {1, 1}, {2, 0}}, 0.1), (Points{{0, 0}, {1, 1}, {2, 0}}));
    // The middle point lies exactly 1.0 from the chord and is dropped, as only a larger distance
    // than the tolerance keeps a point.
    EXPECT_EQ(Simplify({{0, 0}, {1, 1}, {2, 0}}, 1.0), (Points{{0, 0}, {2, 0}}));
    EXPECT_EQ(Simplify({{0, 0}, {1, 0}, {2, 0}, {5, 0}}, 0.0), (Points{{0, 0}, {5, 0}}));
    EXPECT_EQ(Simplify({{0, 0}, {3, 4}}, 0.0), (Points{{0, 0}, {3, 4}}));
}

TEST(PolylineSimplifier, DroppedPointsLieNearTheResult)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<double> step(-1.0, 1.0);
    std::vector<RyGePoint2d> points = {{0, 0}};
    for (int i = 1; i < 2000; ++i)
        points.push_back({static_cast<double>(i), points.back().y + step(random)});
    const std::vector<RyGePoint2d> kept = Simplify(points, 2.0);
    EXPECT_LT(kept.size(), points.size() / 4);
    std::size_t k = 0;
    for (const RyGePoint2d& p : points) {
        // x grows by 1 per point, so the chord over `p` is found by moving on once `p` has passed
        // its end. k + 1 stays in range because the last point is itself a key.
        if (p.x > kept[k + 1].x) ++k;
        const RyGeVector2d chord = kept[k + 1] - kept[k], d = p - kept[k];
        ASSERT_LE(std::abs(chord.x * d.y - chord.y * d.x) / chord.length(), 2.0 + 1e-9);
    }
}

/// The keys between two points of a polyline by the plain rule.
void AppendKeys(const std::vector<RyGePoint2d>& points, std::size_t first, std::size_t last, double tolerance,
                std::vector<RyGePoint2d>& keys)
{
    const RyGeVector2d chord = points[last] - points[first];
    std::size_t farthest = first;
    double largest = 0.0;
    for (std::size_t i = first + 1; i < last; ++i) {
        const RyGeVector2d d = points[i] - points[first];
        const double distance = std::abs(chord.x * d.y - chord.y * d.x) / chord.length();
        // The strict comparison takes the first of several points that are equally far.
        if (distance > largest) {
            largest = distance;
            farthest = i;
        }
    }
    if (largest > tolerance) {
        // The first half ends by adding `farthest` and the second by adding `last`, so the keys
        // come in order and once each. The very first point is left to the caller. For (0, 0), (1,
        // 1), (2, 0) and 0.1 the split at index 1 adds (1, 1), then (2, 0).
        AppendKeys(points, first, farthest, tolerance, keys);
        AppendKeys(points, farthest, last, tolerance, keys);
    } else {
        keys.push_back(points[last]);
    }
}

TEST(PolylineSimplifier, KeepsTheSamePointsAsThePlainRule)
{
    std::mt19937 random(2);
    std::uniform_real_distribution<double> share(0.0, 1.0);
    for (int round = 0; round < 200; ++round) {
        SCOPED_TRACE(round);
        // The power spreads the counts from 6 to 404 and favours short lines: about half the
        // rounds have fewer than 25 points.
        const std::size_t count = 5 + static_cast<std::size_t>(std::pow(400.0, share(random)));
        const int shape = round % 4;
        std::vector<RyGePoint2d> points;
        double height = 0.0;
        for (std::size_t i = 0; i < count; ++i) {
            const double t = static_cast<double>(i), noise = 1e-3 * share(random);
            height += share(random) - 0.5;
            if (shape == 0) points.push_back({t, height});
            // Without noise, points of a parabola can tie. Over the chord from t = 0 to 3, those
            // at 1 and 2 are equally far, and the two methods might then split differently.
            if (shape == 1) points.push_back({t, 0.01 * t * t + noise});
            if (shape == 2) points.push_back({t, (i % 2 == 0 ? 1.0 : -1.0) * (500.0 - t) + noise});
            if (shape == 3) points.push_back({(1.0 + t) * std::cos(0.1 * t), (1.0 + t) * std::sin(0.1 * t)});
        }
        // The product of two shares stays below 5 and leans towards small tolerances, where many
        // points are kept.
        const double tolerance = 5.0 * share(random) * share(random);
        std::vector<RyGePoint2d> expected = {points.front()};
        AppendKeys(points, 0, count - 1, tolerance, expected);
        EXPECT_EQ(Simplify(points, tolerance), expected);
    }
}

TEST(PolylineSimplifier, KeepsFarPointsOfPathsThatCrossThemselves)
{
    std::mt19937 random(3);
    std::uniform_real_distribution<double> place(0.0, 10.0);
    std::vector<RyGePoint2d> points;
    for (int i = 0; i < 500; ++i)
        points.push_back({place(random), place(random)});
    const std::vector<RyGePoint2d> kept = Simplify(points, 1.0);
    auto next = points.begin();
    for (std::size_t k = 1; k < kept.size(); ++k) {
        const RyGeVector2d chord = kept[k] - kept[k - 1];
        // Each key is found again by value in the input, so the points passed on the way are just
        // those dropped between two keys, and they are measured against that chord alone.
        for (; *next != kept[k]; ++next) {
            const RyGeVector2d d = *next - kept[k - 1];
            ASSERT_LE(std::abs(chord.x * d.y - chord.y * d.x) / chord.length(), 1.0 + 1e-9);
        }
    }
}

TEST(PolylineSimplifier, NothingToSimplify)
{
    hull::PolylineSimplifier simplifier;
    EXPECT_FALSE(simplifier.DP());
    // First and last point coincide, so there is no chord to measure from. DP throws a wide string
    // and leaves no keys behind.
    simplifier.points = {{1, 1}, {2, 2}, {1, 1}};
    EXPECT_THROW(simplifier.DP(), const wchar_t*);
    EXPECT_TRUE(simplifier.keys.empty());
}

}  // namespace
