/*
 * Checks the neighbour search against a sorted comparison of all points and against the ANN
 * library, then its limits and refusals. ByDistance gives the expected order, with ties settled by
 * index, and FirstIndices cuts the expected answer from it. SetK fixes the count for later
 * ProduceKNN calls, while QueryNeighbours takes its own count. Clouds() supplies shapes with many
 * equal distances, where a search that settles ties differently would fail.
 */
#include "norvane/core/neighbours/KNNProducer.h"

#include <ANN/ANN.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <random>

#include "tests/support/Scenes.h"

namespace {

using Norvane::Ko::detail::Neighbour;
using Indices = std::vector<std::size_t>;
using Points = std::vector<RyGePoint3d>;

struct Cloud {
    const char* what;
    Points points;
};

/// Points on a unit grid, where most distances are shared by several points.
Points Grid(int nx, int ny, int nz)
{
    Points points;
    // x runs fastest, then y, then z: in a grid of 10 x 11 x 9, index 123 is the point (3, 1, 1).
    for (int i = 0; i < nx * ny * nz; ++i)
        points.push_back({1.0 * (i % nx), 1.0 * (i / nx % ny), 1.0 * (i / (nx * ny))});
    return points;
}

Points Moved(Points points, const RyGeVector3d& by)
{
    for (RyGePoint3d& p : points)
        p += by;
    return points;
}

std::vector<Cloud> Clouds()
{
    Points clumps = ScanOfHall(400).points();
    clumps.insert(clumps.end(), 300, {1, 2, 3});
    clumps.insert(clumps.end(), 300, {0, 0, 0});
    return {
        {"hall", ScanOfHall(1500).points()},
        {"far from the origin", Moved(ScanOfHall(1000).points(), {500000, 5000000, 100})},
        {"grid", Grid(10, 11, 9)},
        {"plane grid", Grid(40, 1, 25)},
        {"line", Grid(700, 1, 1)},
        {"one place", Points(700, {1, 2, 3})},
        {"clumps", clumps},
        {"two points", {{0, 0, 0}, {1, 0, 0}}},
    };
}

/// All points by distance from `q`, equally distant ones by index.
std::vector<Neighbour> ByDistance(const Points& points, const RyGePoint3d& q)
{
    std::vector<Neighbour> result;
    for (std::size_t i = 0; i < points.size(); ++i)
        result.push_back({(points[i] - q).lengthSquared(), i});
    std::sort(result.begin(), result.end());
    return result;
}

Indices FirstIndices(const std::vector<Neighbour>& neighbours, std::size_t count, std::size_t except)
{
    Indices result;
    for (const Neighbour& n : neighbours) {
        if (n.index != except && result.size() < count) result.push_back(n.index);
    }
    return result;
}

// Larger than any index in these clouds, so FirstIndices skips no point.
constexpr std::size_t none = ~std::size_t{0};

TEST(KNNProducer, FindsTheSameAsComparingAllPoints)
{
    for (const auto& [what, points] : Clouds()) {
        SCOPED_TRACE(what);
        const std::size_t n = points.size();
        KNNProducer index(&points);
        Indices found;
        // The step keeps the number of queries per cloud to about 40, since each one sorts all
        // points.
        for (std::size_t i = 0; i < n; i += 1 + n / 40) {
            const std::vector<Neighbour> sorted = ByDistance(points, points[i]);
            for (const std::size_t k : {1, 10, 100}) {
                index.SetK(k);
                // The count is limited to the number of other points, even when the point itself
                // may be among the results.
                const std::size_t K = std::min(k, n - 1);
                EXPECT_TRUE(index.ProduceKNN(i, found, false));
                ASSERT_EQ(found, FirstIndices(sorted, K, i));
                // With true no point is left out, but the point itself need not be found: with 700
                // points in one place, a query for point 54 with k = 10 gives 0 to 9.
                EXPECT_TRUE(index.ProduceKNN(i, found, true));
                ASSERT_EQ(found, FirstIndices(sorted, K, none));
                EXPECT_TRUE(index.ProduceKNN(points[i], found, true));
                ASSERT_EQ(found, FirstIndices(sorted, K, none));
            }
            // On a grid many points lie at exactly this distance, and the extra 1e-9 keeps
            // rounding from deciding which of them count. It also keeps the radius above 0 where
            // points coincide, as a radius of 0 is refused.
            const double radius = std::sqrt(sorted[n / 3].squaredDistance) + 1e-9;
            const std::size_t within = std::count_if(sorted.begin(), sorted.end(), [&](const Neighbour& p) {
                return p.squaredDistance <= radius * radius;
            });
            EXPECT_TRUE(index.ProduceFRKNN(i, radius, found, true));
            ASSERT_EQ(found, FirstIndices(sorted, within, none));
            EXPECT_TRUE(index.ProduceFRKNN(i, radius, found, false));
            ASSERT_EQ(found, FirstIndices(sorted, within - 1, i));
            Points positions;
            // Gives positions instead of indices and leaves out the point itself. Their order is
            // not checked, only their number and the farthest distance.
            index.findPointsWithin(i, radius, positions);
            ASSERT_EQ(positions.size(), within - 1);
            ASSERT_LE(std::accumulate(positions.begin(), positions.end(), 0.0,
                                      [&](double farthest, const RyGePoint3d& p) {
                                          return std::max(farthest, (p - points[i]).lengthSquared());
                                      }),
                      radius * radius);
        }
    }
}

TEST(KNNProducer, AgreesWithAnnAboutDistances)
{
    constexpr int k = 30;
    const Points points = ScanOfHall(20000).points();
    const int n = static_cast<int>(points.size());
    ANNpointArray copy = annAllocPts(n, 3);
    for (int i = 0; i < n; ++i)
        std::copy_n(&points[i].x, 3, copy[i]);
    {
        // The tree refers to the array instead of copying it, so the block ends its life before
        // the array is released.
        ANNkd_tree tree(copy, n, 3);
        const KNNProducer index(&points);
        std::mt19937 random(1);
        std::uniform_real_distribution<double> coordinate(-1.0, 13.0);
        std::vector<Neighbour> found;
        for (int query = 0; query < 500; ++query) {
            RyGePoint3d q{coordinate(random), coordinate(random), coordinate(random)};
            ANNidx indices[k];
            ANNdist distances[k];
            tree.annkSearch(&q.x, k, indices, distances);
            index.findNearest(q, k, found);
            ASSERT_EQ(found.size(), k);
            // Only distances are compared, because the two searches may choose differently among
            // equally distant points. Both give them squared.
            for (int i = 0; i < k; ++i)
                ASSERT_DOUBLE_EQ(found[i].squaredDistance, distances[i]);
        }
    }
    annDeallocPts(copy);
    annClose();
}

TEST(KNNProducer, ClampsCounts)
{
    const Points points = Grid(20, 1, 1);
    KNNProducer index(&points);
    Indices found;
    const auto countFound = [&] {
        index.ProduceKNN(0, found, false);
        return found.size();
    };
    // Without SetK the count is 10. A count of 50 is accepted but limited to the 19 other points,
    // and a refused 0 leaves the 3 in place.
    EXPECT_EQ(countFound(), 10U);
    EXPECT_TRUE(index.SetK(50));
    EXPECT_EQ(countFound(), 19U);
    EXPECT_TRUE(index.SetK(3));
    EXPECT_FALSE(index.SetK(0));
    EXPECT_EQ(countFound(), 3U);

    std::size_t k = 4;
    // Results are added behind what the list already holds. The nearest point, here the one at the
    // query position, counts towards k but is dropped, so k = 4 adds three. A k that is too large
    // is lowered in the caller's variable.
    EXPECT_TRUE(index.QueryNeighbours({0, 0, 0}, found = {77}, k));
    EXPECT_EQ(found, (Indices{77, 1, 2, 3}));
    EXPECT_TRUE(index.QueryNeighbours({0, 0, 0}, found = {}, k = 1));
    EXPECT_TRUE(found.empty());
    EXPECT_TRUE(index.QueryNeighbours({0, 0, 0}, found, k = 20));
    EXPECT_EQ(k, 19U);
    EXPECT_EQ(found.size(), 18U);
    EXPECT_FALSE(index.QueryNeighbours({0, 0, 0}, found, k = 0));
}

TEST(KNNProducer, RefusesWhatItCannotAnswer)
{
    const double nan = std::numeric_limits<double>::quiet_NaN(),
                 inf = std::numeric_limits<double>::infinity();
    Points withNan = Grid(20, 1, 1);
    withNan[7].y = nan;
    const Indices untouched{77};
    // One unusable coordinate is enough to refuse the whole cloud, and a refused call leaves the
    // output as it was.
    for (const Points& points : {Points{}, withNan, Points(5, {0, 0, -inf})}) {
        KNNProducer index(&points);
        Indices out = untouched;
        std::size_t k = 3;
        EXPECT_FALSE(index.SetK(5));
        EXPECT_FALSE(index.ProduceKNN(0, out, true));
        EXPECT_FALSE(index.ProduceKNN(RyGePoint3d{}, out, true));
        EXPECT_FALSE(index.ProduceFRKNN(0, 1.0, out, true));
        EXPECT_FALSE(index.QueryNeighbours({}, out, k));
        EXPECT_EQ(out, untouched);
    }

    // The cast picks a constructor, as there is also one for Point3d.
    EXPECT_FALSE(KNNProducer(static_cast<const Points*>(nullptr)).SetK(5));

    const Points points = Grid(20, 1, 1);
    KNNProducer index(&points);
    Indices out = untouched;
    EXPECT_FALSE(index.ProduceKNN(20, out, false));
    EXPECT_FALSE(index.ProduceFRKNN(20, 1.0, out, false));
    for (const double radius : {0.0, -1.0, nan})
        EXPECT_FALSE(index.ProduceFRKNN(0, radius, out, false));
    EXPECT_EQ(out, untouched);
    // An unusable query position is not refused: the call succeeds and clears the list.
    EXPECT_TRUE(index.ProduceKNN(RyGePoint3d{nan, 0, 0}, out, true));
    EXPECT_TRUE(out.empty());
}

TEST(KNNProducer, SinglePoint)
{
    const std::vector<Norvane::Ko::Point3d> points(1);
    KNNProducer index(&points);
    Indices found;
    EXPECT_TRUE(index.SetK(5));
    // The limit of "other points" would be 0 here, yet the point itself is still found when it may
    // be. QueryNeighbours has nothing left to give and refuses.
    EXPECT_TRUE(index.ProduceKNN(0, found, true));
    EXPECT_EQ(found, Indices{0});
    EXPECT_TRUE(index.ProduceKNN(0, found, false));
    EXPECT_TRUE(found.empty());
    std::size_t k = 5;
    EXPECT_FALSE(index.QueryNeighbours({}, found, k));
}

TEST(KNNProducer, SpatialOrderHoldsEveryPointOnceAndStaysNear)
{
    const Points points = ScanOfHall(20000).points();
    const Indices order = KNNProducer(&points).spatialOrder();
    double steps = 0.0;
    for (std::size_t i = 1; i < order.size(); ++i)
        steps += points[order[i]].distanceTo(points[order[i - 1]]);
    // Indices that follow each other must belong to points close together, measured by the mean
    // step.
    EXPECT_LT(steps / static_cast<double>(order.size()), 0.8);
    Indices sorted = order;
    std::sort(sorted.begin(), sorted.end());
    ASSERT_EQ(sorted.size(), points.size());
    // Sorted, the order must read 0, 1, 2 and so on, which rules out missing and repeated points.
    for (std::size_t i = 0; i < sorted.size(); ++i)
        ASSERT_EQ(sorted[i], i);
}

}  // namespace
