/*
 * Exercises PCDataDefault from raw points through spacing, index, prepare, normals and curvatures.
 * Most tests build a small cloud whose geometry is known, run prepare or a single query, and
 * compare the answers with the known shape. Prepare isn't needed for everything: spacing, nearest
 * point and curvatures are also asked of fresh data. Degenerate clouds are covered as well, from
 * empty ones to points that all coincide or hold a NaN.
 */
#include "norvane/core/data/PCDataDefault.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>
#include <stdexcept>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/RandomDraws.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double nan = std::numeric_limits<double>::quiet_NaN();
// The largest std::size_t, which getNearestPointIndex returns when it has no point to name.
constexpr std::size_t none = ~std::size_t{0};

/// Points on a unit grid, x fastest.
std::vector<Point3d> Grid(int nx, int ny, int nz)
{
    std::vector<Point3d> points;
    // Splits one counter into three coordinates. In a 3 x 2 x 2 grid, i = 7 gives x = 7 % 3 = 1, y
    // = 7 / 3 % 2 = 0 and z = 7 / 6 = 1.
    for (int i = 0; i < nx * ny * nz; ++i)
        points.push_back({1.0 * (i % nx), 1.0 * (i / nx % ny), 1.0 * (i / (nx * ny))});
    return points;
}

ErrorCode Prepare(PCDataDefault& data, bool orient = false, std::size_t k = 10, bool plainPlaneFit = true)
{
    return data.prepare(DummyProgress::instance(), orient, k, plainPlaneFit);
}

TEST(PCDataDefault, EstimatesThePointSpacing)
{
    struct Case {
        std::vector<Point3d> points;
        std::size_t samples, k;
        double spacing;
    };
    // As many samples as there are points suffice.
    const double ofAll = PCDataDefault(Grid(50, 50, 1)).getDensity(2500, 5);
    // The long decimals depend on which points are sampled, so another way of drawing samples
    // changes them. The last rows are the degenerate ones: two points 3-4-5 apart give 5, while a
    // single point, k = 0, a NaN coordinate and nine coinciding points give 0.
    const Case cases[] = {
        {Grid(50, 50, 1), 100'000, 5, ofAll},
        {Grid(50, 50, 1), 100, 5, 0.8066274169979697},
        {Grid(50, 50, 1), 1000, 10, 1.1860652430309566},
        {Grid(10, 10, 10), 100, 5, 0.8016568542494924},
        {{{0, 0, 0}, {3, 4, 0}}, 100, 5, 5.0},
        {{{0, 0, 0}}, 100, 5, 0.0},
        {Grid(50, 50, 1), 100, 0, 0.0},
        {{{0, 0, 0}, {1, 0, 0}, {nan, 0, 0}}, 5, 5, 0},
        {std::vector<Point3d>(9), 100, 5, 0.0},
    };
    for (const Case& c : cases) {
        PCDataDefault data(c.points);
        EXPECT_NEAR(data.getDensity(c.samples, c.k), c.spacing, 1e-12);
        // Moves the shared engine on between two equal calls. The second answer matches only if
        // the sample doesn't depend on how many random numbers others have drawn.
        detail::SharedRandomEngine().discard(17);
        EXPECT_NEAR(data.getDensity(c.samples, c.k), c.spacing, 1e-12);
    }
}

TEST(PCDataDefault, PointsFarOutsideDontSpoilTheSpacing)
{
    std::vector<Point3d> points = Grid(50, 50, 1);
    const double spacing = PCDataDefault(points).getDensity(10000, 10);
    // Two strays among 2502 points would push a plain mean to hundreds of thousands, as most of
    // their neighbours are about 1e9 away. The spacing may move by no more than 2 %.
    points.push_back({1e9, 0, 0});
    points.push_back({1e9, 1, 0});
    EXPECT_NEAR(PCDataDefault(points).getDensity(10000, 10), spacing, 0.02 * spacing);
    // A sparse part of the cloud isn't stray.
    for (int i = 0; i < 1000; ++i)
        points.push_back({1e8 * i, 1e8, 0});
    // The added points are 1000 of 3502, more than a quarter, and lie 1e8 apart. Rejecting strays
    // must not drop a share that large, so the spacing has to rise with them.
    EXPECT_GT(PCDataDefault(points).getDensity(10000, 10), 1e7);
}

TEST(PCDataDefault, NormalsFollowTheSurfaces)
{
    const Scene scene = ScanOfHall(20000);
    for (const bool plainPlaneFit : {true, false}) {
        PCDataDefault data(scene.hostPoints());
        ASSERT_EQ(Prepare(data, false, 10, plainPlaneFit), ErrorCode::Success);
        EXPECT_TRUE(data.isPrepared() && data.hasFitResiduals());
        EXPECT_FALSE(data.isNormalOriented());
        std::size_t right = 0;
        // The sign is ignored because these normals aren't oriented. A dot product of 0.97 allows
        // about 14 degrees of error, and up to a fifth of the points may exceed it.
        for (std::size_t i = 0; i < scene.size(); ++i)
            right += std::abs(ToRyGeVector3d(data.normalAt(i)).dotProduct(scene.normals()[i])) > 0.97 ? 1 : 0;
        EXPECT_GT(right, scene.size() * 8 / 10);
    }
}

TEST(PCDataDefault, PreparesWhateverLiesSomewhere)
{
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        std::size_t k;
        ErrorCode result;
    };
    // Shifted by millions of units, so that the unit spacing is small beside the coordinates and
    // rounding in the fits would show.
    std::vector<Point3d> far = Grid(10, 10, 3);
    for (Point3d& p : far)
        p = {p.x + 5e6, p.y - 5e6, p.z + 5e6};
    // Two points are the least that prepare accepts. Coinciding points and a line determine no
    // plane, yet they succeed too; k = 0 is reported as InvalidInput rather than Failed.
    const Case cases[] = {
        {"no points", {}, 10, ErrorCode::Failed},
        {"one point", {{1, 2, 3}}, 10, ErrorCode::Failed},
        {"two points", {{1, 2, 3}, {1, 2, 4}}, 10, ErrorCode::Success},
        {"no neighbours asked", Grid(5, 5, 5), 0, ErrorCode::InvalidInput},
        {"one place", std::vector<Point3d>(5000, {1, 2, 3}), 10, ErrorCode::Success},
        {"line", Grid(1, 1, 1000), 10, ErrorCode::Success},
        {"plane", Grid(1, 30, 30), 10, ErrorCode::Success},
        {"far from the origin", far, 10, ErrorCode::Success},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        PCDataDefault data(c.points);
        EXPECT_EQ(Prepare(data, false, c.k), c.result);
        EXPECT_EQ(data.isPrepared(), c.result == ErrorCode::Success);
        // Whoever goes on without prepared data still finds a normal for every point.
        EXPECT_EQ(data.getNormals().size(), c.points.size());
        // The answer is ignored; the call only has to return, whatever state prepare left behind.
        data.getNearestPointIndex({0, 0, 0});
        // Curvatures don't depend on prepare having succeeded: the single point and the case with
        // k = 0 both get them, and only the empty cloud is refused.
        EXPECT_EQ(data.computeCurvatures(), !c.points.empty());
    }
}

TEST(PCDataDefault, RefusesPointsThatAreNoNumbers)
{
    // Steps of 3 move the bad point through the cloud while bad / 3 % 3 cycles through the three
    // values: bad = 6 puts 1e300 into point 6. One such coordinate anywhere spoils the index for
    // all points, so even queries about point 0 fail.
    for (std::size_t bad = 0; bad < 1000; bad += 3) {
        std::vector<Point3d> points = Grid(10, 10, 10);
        const double noNumbers[] = {nan, infinity, 1e300};  // the square of the last one isn't any
        points[bad].y = noNumbers[bad / 3 % 3];
        PCDataDefault data(points);
        ASSERT_EQ(Prepare(data), ErrorCode::Failed);
        EXPECT_FALSE(data.computeCurvatures());
        std::vector<std::size_t> neighbours;
        EXPECT_FALSE(data.getKNNOfIndex(0, neighbours));
        EXPECT_EQ(data.getNearestPointIndex({0, 0, 0}), none);
    }
}

TEST(PCDataDefault, AnswersAsManyNeighboursAsLastAskedFor)
{
    PCDataDefault data(Grid(20, 20, 1));
    const auto neighbourCount = [&] {
        std::vector<std::size_t> neighbours;
        data.getKNNOfIndex(0, neighbours);
        return neighbours.size();
    };
    // The k given here serves the spacing alone: the query that follows still answers the default
    // 10, not 5.
    data.getDensity(100, 5);
    EXPECT_EQ(neighbourCount(), 10U);
    EXPECT_EQ(Prepare(data, false, 30), ErrorCode::Success);
    EXPECT_EQ(neighbourCount(), 30U);
    EXPECT_TRUE(data.buildIndex(5));
    EXPECT_EQ(neighbourCount(), 5U);
    // With 400 points, a request for 1000 neighbours is cut to 399, one fewer than there are
    // points.
    EXPECT_TRUE(data.buildIndex(1000));
    EXPECT_EQ(data.getK(), 399U);
    EXPECT_EQ(neighbourCount(), 399U);
    // A refused k also discards the index that was there, so callers can't go on with the previous
    // one after a failure.
    EXPECT_FALSE(data.buildIndex(0));
    EXPECT_FALSE(data.isIndexBuilt());
}

TEST(PCDataDefault, BoundsAndScale)
{
    struct Case {
        Point3d high;
        std::size_t points;
        double scale;
    };
    // One point in each corner, the rest between them.
    const Case cases[] = {{{1000, 5, 0.5}, 1000, 1e-2},
                          {{2000, 3000, 1001}, 100, 1e3},
                          {{50, 50, 0}, 11, 1.0},
                          {{7, 8, 9}, 2, 10.0}};
    for (const Case& c : cases) {
        // All points but the last share the low corner at -1, which makes the edges of the box
        // equal c.high: {2000, 3000, 1001} has 3000 as its largest extent.
        std::vector<Point3d> points(c.points, {-1, -1, -1});
        points.back() = {c.high.x - 1, c.high.y - 1, c.high.z - 1};
        PCDataDefault data(points);
        EXPECT_FALSE(data.hasBounds());
        // Before prepare, scale and inverse scale hold separate defaults, 0.01 and 1.0, which
        // aren't reciprocals. Only after it does one follow from the other.
        EXPECT_EQ(data.getScale(), 0.01);
        EXPECT_EQ(data.getInverseScale(), 1.0);
        ASSERT_EQ(Prepare(data), ErrorCode::Success);
        EXPECT_DOUBLE_EQ(data.getScale(), c.scale);
        EXPECT_DOUBLE_EQ(data.getInverseScale(), 1.0 / c.scale);
        EXPECT_EQ(data.getMaxExtent(), std::max({c.high.x, c.high.y, c.high.z}));
        EXPECT_EQ(data.getMinPoint().x, -1.0);
        EXPECT_EQ(data.getMaxPoint().y, c.high.y - 1);
    }
}

TEST(PCDataDefault, NearestPointPassesOverTheQuery)
{
    std::vector<Point3d> points = Grid(5, 1, 1);
    points.insert(points.end(), 20, {100, 0, 0});
    PCDataDefault data(points);
    EXPECT_EQ(data.getNearestPointIndex({1.9, 0, 0}), 2U);
    // Points at the query itself don't count, so asking at x = 4, where point 4 lies, answers its
    // neighbour 3.
    EXPECT_EQ(data.getNearestPointIndex({4, 0, 0}), 3U);
    EXPECT_EQ(data.getNearestPointIndex({-1000, 0, 0}), 0U);
    // More points lie on the query than the index answers.
    EXPECT_EQ(data.getNearestPointIndex({100, 0, 0}), 4U);
    // When every point coincides with the query, no other is left to name.
    EXPECT_EQ(PCDataDefault(std::vector<Point3d>(20)).getNearestPointIndex({0, 0, 0}), none);
}

TEST(PCDataDefault, CurvaturesOfASaddle)
{
    // Second derivatives of the surface along x and y. At the centre the slope is zero, so they
    // are also its principal curvatures there.
    constexpr double acrossX = 0.1, acrossY = -0.06;
    std::vector<Point3d> points = Grid(61, 61, 1);
    for (Point3d& p : points) {
        const double x = 0.1 * (p.x - 30), y = 0.1 * (p.y - 30);
        p = {x, y, (acrossX * x * x + acrossY * y * y) / 2};
    }
    PCDataDefault data(points);
    // Curvatures read as -1 until they are computed.
    EXPECT_EQ(data.maxCurvatureAt(0), -1.0);
    ASSERT_TRUE(data.computeCurvatures());
    // 61 * 61 / 2 = 1860 = 30 * 61 + 30, the grid point at x = y = 0.
    const std::size_t middle = points.size() / 2;
    // The normal may point to either side.
    const double side = data.maxCurvatureAt(middle) > 0.08 ? 1.0 : -1.0;
    // Turning the normal negates both curvatures and swaps their order: 0.1 and -0.06 become 0.06
    // and -0.1. The maximum is therefore 0.1 or 0.06, and the 0.08 above tells the two apart.
    EXPECT_NEAR(data.maxCurvatureAt(middle), std::max(side * acrossX, side * acrossY), 1e-6);
    EXPECT_NEAR(data.minCurvatureAt(middle), std::min(side * acrossX, side * acrossY), 1e-6);
}

TEST(PCDataDefault, CurvaturesWherePointsCrowd)
{
    // A wall of a tank at survey coordinates, seen from close by: half of all points lie on a hundredth of
    // it.
    constexpr double radius = 5.0;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> share(-1.0, 1.0);
    std::normal_distribution<double> noise(0.0, 0.002);
    std::vector<Point3d> points;
    for (int i = 0; i < 40000; ++i) {
        // Even points spread over 2 to either side along the arc and in height, odd ones over 0.2,
        // which is a hundredth of the area.
        const double size = i % 2 == 0 ? 2.0 : 0.2;
        const double angle = size * share(random) / radius, r = radius + noise(random);
        points.push_back({5e5 + r * std::cos(angle), 5e6 + r * std::sin(angle), size * share(random)});
    }
    PCDataDefault data(points);
    ASSERT_TRUE(data.computeCurvatures());
    // A cylinder of radius 5 has curvatures 1 / 5 = 0.2 and 0. Magnitudes are compared because the
    // normal may point inwards or outwards.
    const auto expectThoseOfTheTank = [&](double k1, double k2) {
        EXPECT_NEAR(std::max(std::abs(k1), std::abs(k2)), 1.0 / radius, 0.05);
        EXPECT_NEAR(std::min(std::abs(k1), std::abs(k2)), 0.0, 0.05);
    };
    // Starting at 1 with an even step visits odd indices only, which are the points of the crowded
    // patch. There noise is largest in relation to the distance between neighbours.
    for (std::size_t i = 1; i < points.size(); i += 200)
        expectThoseOfTheTank(data.maxCurvatureAt(i), data.minCurvatureAt(i));

    // The thinned surface must keep less than three quarters of the points, or the fits in the
    // crowd gain nothing from it.
    const double spacing = data.getDensity(100, 6);
    EXPECT_LT(detail::ScannedSurface(points, spacing).size(), 0.75 * static_cast<double>(points.size()))
        << "fits take long among all points of a crowd";
}

TEST(PCDataDefault, CurvaturesAmongCoincidingPoints)
{
    // Scanners put points without an answer into the origin.
    std::vector<Point3d> points = Grid(80, 80, 1);
    // Far more points coincide than a neighbourhood holds, so a fit among nearest points alone
    // would see a single place.
    points.insert(points.begin(), 20000, {0, 0, 0});
    PCDataDefault data(points);
    ASSERT_TRUE(data.computeCurvatures());
    // Points 0 and 19999 coincide and must share one value. Point 23200 is grid point 3200 = 40 *
    // 80, halfway along the edge x = 0 of the flat grid.
    EXPECT_EQ(data.maxCurvatureAt(0), data.maxCurvatureAt(19999));
    EXPECT_NEAR(data.maxCurvatureAt(23200), 0.0, 1e-9);
}

TEST(PCDataDefault, OrientsNormalsThatExist)
{
    Scene scene(0.1);
    scene.addSphere({0, 0, 0}, 1.0);
    std::vector<Vector3d> normals;
    // Two of three normals are turned inwards, so orienting has real work to do.
    for (std::size_t i = 0; i < scene.size(); ++i)
        normals.push_back(ToVector3d(i % 3 == 0 ? scene.normals()[i] : -scene.normals()[i]));
    // Some programs write this for points without a normal.
    const auto isMissing = [](std::size_t i) { return i % 20 == 0; };
    for (std::size_t i = 0; i < scene.size(); ++i) {
        if (isMissing(i)) normals[i] = {std::nan(""), std::nan(""), std::nan("")};
    }
    PCDataDefault data(scene.hostPoints(), {.normals = &normals});
    ASSERT_EQ(Prepare(data, true), ErrorCode::Success);
    EXPECT_TRUE(data.isNormalOriented());
    // Compared exactly: orienting may flip a given normal but not estimate it anew. A NaN normal
    // comes back as the zero vector, also where i % 3 == 0.
    for (std::size_t i = 0; i < scene.size(); ++i)
        ASSERT_EQ(ToRyGeVector3d(data.normalAt(i)), isMissing(i) ? RyGeVector3d() : scene.normals()[i]);
}

TEST(PCDataDefault, AbsentValuesAndIndicesPastTheEnd)
{
    const std::vector<Vector3d> normals(8, {0, 0, 0.5});
    PCDataDefault data(Grid(2, 2, 2), {.normals = &normals});
    ASSERT_EQ(Prepare(data), ErrorCode::Success);
    // The given normals have length 0.5 and come back with unit length.
    EXPECT_EQ(data.normalAt(7).z, 1.0);
    // With normals supplied no planes are fitted, so residuals are absent and read as 0.
    EXPECT_FALSE(data.hasFitResiduals());
    EXPECT_EQ(data.fitResidualAt(0), 0.0);
    // Curvatures answer -1 past the end, whereas points and normals throw.
    EXPECT_EQ(data.minCurvatureAt(99), -1.0);
    EXPECT_THROW(data.pointAt(8), std::out_of_range);
    EXPECT_THROW(data.normalAt(8), std::out_of_range);
    EXPECT_THROW(data.getPCPoint(8), std::out_of_range);
    // getPCPoint gives access to the stored record, so the class code written here is seen by the
    // next call. Point 3 of the 2 x 2 x 2 grid has x = y = 1.
    data.getPCPoint(3).classCode = 2;
    EXPECT_EQ(data.getPCPoint(3).classCode, 2);
    EXPECT_EQ(data.getPCPoint(3).position.y, 1.0);

    // Normals count as absent if there are fewer than points or if all are zero. This local none
    // hides the index constant of the same name.
    const std::vector<Vector3d> tooFew(7, {0, 0, 1}), none(8);
    EXPECT_FALSE(PCDataDefault(Grid(2, 2, 2), {.normals = &tooFew}).hasNormals());
    EXPECT_FALSE(PCDataDefault(Grid(2, 2, 2), {.normals = &none}).hasNormals());
}

}  // namespace
}  // namespace Norvane::Ko
