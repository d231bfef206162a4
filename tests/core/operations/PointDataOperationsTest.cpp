/*
 * Checks the public point operations through data handles, mostly on points of a sphere, whose
 * normals and curvatures are known exactly. Sphere and SomePoints supply the points, and TestData
 * or TestDataOnDisk turns them into a handle. Results come back in a result struct or, for
 * curvatures and the orientation of normals, are read from the data behind the handle. Several
 * tests call operations one after another on the same handle, because an earlier call may leave an
 * index, normals or curvatures that a later one meets.
 */
#include "norvane/api/PointDataOperations.h"

#include <gtest/gtest.h>

#include <cmath>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/operations/DataAccess.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

Scene Sphere(double spacing, double radius = 1.0)
{
    Scene scene(spacing);
    scene.addSphere({10, 20, 30}, radius);
    return scene;
}

// Shuffling comes before the cut, so that the points kept are spread over the sphere and don't
// come from one patch. `count` has to stay below the roughly 1,250 points that a unit sphere has
// at this spacing.
std::vector<Point3d> SomePoints(std::size_t count)
{
    Scene scene = Sphere(0.1);
    scene.shuffle();
    scene.keepFirst(count);
    return scene.hostPoints();
}

TEST(PointDataOperations, GetNormalsLeavesTheDataAlone)
{
    const Scene sphere = Sphere(0.05);
    TestData data(sphere.hostPoints());
    NormalEstimationResult result;
    ASSERT_EQ(GetNormals(data.handle, result), ErrorCode::Success);
    ASSERT_EQ(result.normals.size(), sphere.size());
    // These normals have no agreed side, so the sign is dropped. A cosine of 0.99 allows about 8
    // degrees of error.
    for (std::size_t i = 0; i < sphere.size(); ++i)
        ASSERT_GT(std::abs(ToRyGeVector3d(result.normals[i]).dotProduct(sphere.normals()[i])), 0.99);
    EXPECT_FALSE(data.handle.getImp()->hasNormals());

    // Ten points are the fewest that GetNormals accepts, hence the pair on both sides of the
    // limit.
    TestData nine(SomePoints(9)), ten(SomePoints(10));
    NormalEstimationResult few;
    EXPECT_EQ(GetNormals(nine.handle, few), ErrorCode::Failed);
    EXPECT_EQ(GetNormals(ten.handle, few), ErrorCode::Success);
    EXPECT_EQ(few.normals.size(), 10u);
}

TEST(PointDataOperations, CalcNormalsOrientsThem)
{
    const Scene sphere = Sphere(0.05);
    for (int method : {0, 1}) {
        SCOPED_TRACE(method);
        TestData data(sphere.hostPoints());
        NormalEstimationResult result;
        ProgressRecorder host;
        ASSERT_EQ(CalcNormals(data.handle, {method, 12, true}, result, &host), ErrorCode::Success);
        ASSERT_EQ(result.normals.size(), sphere.size());
        // Here the sign counts: a normal that points into the sphere gives about -1 and fails.
        for (std::size_t i = 0; i < sphere.size(); ++i)
            ASSERT_GT(ToRyGeVector3d(result.normals[i]).dotProduct(sphere.normals()[i]), 0.99);
        EXPECT_TRUE(data.handle.getImp()->isNormalOriented());
        EXPECT_EQ(host.messages.front(), "Estimating normals");
        EXPECT_TRUE(host.isComplete());
    }
}

TEST(PointDataOperations, CalcNormalsChecksItsInput)
{
    struct Case {
        std::size_t points, k;
        ErrorCode code;
    };
    // Four neighbours are too few, and 30 are more than the 20 points there are. The last two
    // cases show that k may equal the number of points but not exceed it.
    const Case cases[] = {{20, 4, ErrorCode::InvalidInput},
                          {20, 30, ErrorCode::InvalidInput},
                          {4, 5, ErrorCode::InvalidInput},
                          {5, 5, ErrorCode::Success}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.points);
        TestData data(SomePoints(c.points));
        NormalEstimationResult result;
        EXPECT_EQ(CalcNormals(data.handle, {1, c.k, false}, result, nullptr), c.code);
        EXPECT_EQ(result.normals.size(), c.code == ErrorCode::Success ? c.points : 0u);
    }
}

TEST(PointDataOperations, InitializePointIndexMayBeCancelledAndRepeated)
{
    const Scene sphere = Sphere(0.04);
    TestData data(sphere.hostPoints());
    // The first recorder cancels at half the progress, the second lets the work run to its end.
    // Both use the same handle, so the cancelled run must leave data that can be prepared again.
    ProgressRecorder cancelling(0.5), host;
    EXPECT_EQ(InitializePointIndex(data.handle, &cancelling), ErrorCode::Failed);
    EXPECT_LT(cancelling.values.back(), 0.6) << "nothing is reported after the cancel";
    EXPECT_EQ(InitializePointIndex(data.handle, &host), ErrorCode::Success);
    EXPECT_TRUE(data.handle.getImp()->isPrepared());
    EXPECT_EQ(host.messages.front(), "Initializing");
    EXPECT_TRUE(host.isComplete());
    NormalEstimationResult result;
    EXPECT_EQ(CalcNormals(data.handle, defaultNormalEstimationOption(), result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.normals.size(), sphere.size());
}

TEST(PointDataOperations, CheckPointIndexFindsTheNearestPoint)
{
    const std::vector<Point3d> points = SomePoints(500);
    TestData data(points);
    // The three entries must be gone afterwards: the size check below fails if the answers are
    // appended to them.
    std::vector<int> indices = {1, 2, 3};
    ASSERT_EQ(CheckPointIndex(data.handle, points, indices), ErrorCode::Success);
    ASSERT_EQ(indices.size(), points.size());
    for (int i = 0; i < 500; ++i)
        EXPECT_EQ(indices[i], i);
    // The shift is about 0.00014 long against a spacing of 0.1, so point 42 stays the nearest.
    const Point3d near42 = {points[42].x + 1e-4, points[42].y, points[42].z - 1e-4};
    ASSERT_EQ(CheckPointIndex(data.handle, {near42}, indices), ErrorCode::Success);
    EXPECT_EQ(indices, std::vector<int>{42});
    ASSERT_EQ(CheckPointIndex(data.handle, {}, indices), ErrorCode::Success);
    EXPECT_TRUE(indices.empty());
}

/// An index that can't change how many neighbours it answers.
class FixedIndex final : public KNNBase {
public:
    // `index_` gets its k here, because SetK of this class passes nothing on. The queries then go
    // to `index_` unchanged.
    FixedIndex(const std::vector<Point3d>& points, std::size_t k) : index_(&points), k_(k) { index_.SetK(k); }
    // Agrees only to the k it already has and changes nothing either way, so a caller must look at
    // the answer before relying on a new k.
    bool SetK(std::size_t k) override { return k == k_; }
    bool ProduceKNN(RyGePoint3d q, std::vector<std::size_t>& out, bool includeSelf) override
    {
        return index_.ProduceKNN(q, out, includeSelf);
    }
    bool ProduceKNN(std::size_t i, std::vector<std::size_t>& out, bool includeSelf) override
    {
        return index_.ProduceKNN(i, out, includeSelf);
    }
    bool ProduceFRKNN(std::size_t i, double radius, std::vector<std::size_t>& out, bool includeSelf) override
    {
        return index_.ProduceFRKNN(i, radius, out, includeSelf);
    }
    bool QueryNeighbours(const RyGePoint3d& q, std::vector<std::size_t>& out, std::size_t& k) override
    {
        return index_.QueryNeighbours(q, out, k);
    }

private:
    KNNProducer index_;
    std::size_t k_;
};

TEST(PointDataOperations, AnIndexOfTheHostStaysAsItIs)
{
    const std::vector<Point3d> points = SomePoints(500);
    FixedIndex fixed(points, 16);
    auto* const flexible = new KNNProducer(&points);  // the data deletes it
    flexible->SetK(16);
    // The element type is spelled out because the two pointers have different types, from which
    // the compiler could not deduce one.
    for (const KNNBase* index : std::initializer_list<const KNNBase*>{&fixed, flexible}) {
        PCDataHandle handle;
        ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, &points, nullptr, index, nullptr,
                                                               nullptr, nullptr, nullptr, true, nullptr),
                  ErrorCode::Success);
        const ScopeDataHandle scope(handle);
        std::vector<int> indices;
        ASSERT_EQ(CheckPointIndex(handle, {points[42], points[7]}, indices), ErrorCode::Success);
        EXPECT_EQ(indices, (std::vector<int>{42, 7}));
        std::vector<std::size_t> neighbours;
        EXPECT_TRUE(GetPCData(handle)->getKNNOfIndex(42, neighbours));
        // 16 was set on the index alone, before the handle existed, so the data must take the
        // number over from the index.
        EXPECT_EQ(neighbours.size(), 16U);

        // This asks for another number of neighbours. An index that refuses gives way.
        OutlierRemovalResult outliers;
        // Eight neighbours are wanted here against the 16 of the index. FixedIndex answers false
        // to that and KNNProducer can change, yet the removal has to succeed with both, and the
        // next query must find 16 again.
        EXPECT_EQ(RemovePCSparseOutliers(handle, {8, 3.0}, outliers, nullptr), ErrorCode::Success);
        EXPECT_TRUE(GetPCData(handle)->getKNNOfIndex(42, neighbours));
        EXPECT_EQ(neighbours.size(), 16U);
        EXPECT_GT(handle.getDensity(100, 6), 0.0);
    }
}

TEST(PointDataOperations, CurvaturesAreSeenFromTheSideOfOrientedNormals)
{
    const std::vector<Point3d> sphere = Sphere(0.1).hostPoints();
    TestData data(sphere);
    CurvatureCalcOptions options;
    // Curvatures are calculated first but read only after the normals have been oriented, so what
    // `base` returns must fit the normals that are in place by then.
    ASSERT_EQ(CalcCurvatures(data.handle, options), ErrorCode::Success);
    const PCDataBase& base = *data.handle.getImp();
    NormalEstimationResult normals;
    ASSERT_EQ(CalcNormals(data.handle, {1, 10, true}, normals, nullptr), ErrorCode::Success);
    for (std::size_t i = 0; i < sphere.size(); ++i) {
        // On a sphere of radius 1 each curvature has the size 1 / 1, and the negative sign comes
        // from the side of the normals. The bound leaves a tenth for the coarse spacing.
        ASSERT_LT(base.maxCurvatureAt(i), -0.9) << "bends away from the normals, which point outwards";
        ASSERT_LE(base.minCurvatureAt(i), base.maxCurvatureAt(i));
    }
}

TEST(PointDataOperations, CalcCurvaturesOfADome)
{
    constexpr double radius = 20.0;
    std::vector<Point3d> dome;
    // x and y run from 0 to 4.9, so x * x + y * y is at most 48.02 and the root stays real.
    // Heights fall from 20 to about 18.76.
    for (int i = 0; i < 50 * 50; ++i) {
        const double x = 0.1 * (i % 50), y = 0.1 * (i / 50);
        dome.push_back({x, y, std::sqrt(radius * radius - x * x - y * y)});
    }
    TestData data(dome);
    CurvatureCalcOptions options;
    ASSERT_EQ(CalcCurvatures(data.handle, options), ErrorCode::Success);
    // The second call meets data that already has curvatures. It must succeed too and leave
    // correct values.
    ASSERT_EQ(CalcCurvatures(data.handle, options), ErrorCode::Success);
    const PCDataBase* base = data.handle.getImp();
    for (std::size_t i = 0; i < dome.size(); ++i) {
        // 1 / 20 is 0.05, so the tolerance is 4 percent. No normals were oriented here, which
        // leaves the sign open, so only the size is compared.
        ASSERT_NEAR(std::abs(base->maxCurvatureAt(i)), 1.0 / radius, 0.002);
        ASSERT_NEAR(std::abs(base->minCurvatureAt(i)), 1.0 / radius, 0.002);
    }
    PCDataHandle empty;
    EXPECT_EQ(CalcCurvatures(empty, options), ErrorCode::InvalidInput);
}

// Shows which operations work on points that stay in a file and which refuse them. The refusals
// come last and differ in their code: InvalidInput for curvatures, Failed for outliers and
// smoothing.
TEST(PointDataOperations, DataOnDisk)
{
    const std::vector<Point3d> points = Sphere(0.1).hostPoints();
    TestDataOnDisk data(points);
    PCDataHandle& handle = data.handle;

    NormalEstimationResult normals;
    EXPECT_EQ(GetNormals(handle, normals), ErrorCode::Success);
    EXPECT_EQ(CalcNormals(handle, defaultNormalEstimationOption(), normals, nullptr), ErrorCode::Success);
    // Both calls got the same result object. Twice the number of points means that CalcNormals
    // appends its normals to those of GetNormals, so a caller who wants one set must pass an empty
    // result.
    EXPECT_EQ(normals.normals.size(), 2 * points.size());
    MeanDistanceResult spacing;
    EXPECT_EQ(FastEstimateMeanDistance(handle, spacing), ErrorCode::Success);
    EXPECT_NEAR(spacing.meanDistance, 0.1, 0.05);
    EXPECT_EQ(InitializePointIndex(handle, nullptr), ErrorCode::Success);
    std::vector<int> indices;
    ASSERT_EQ(CheckPointIndex(handle, points, indices), ErrorCode::Success);
    for (std::size_t i = 0; i < points.size(); ++i)
        ASSERT_EQ(ToRyGePoint3d(handle.pointAt(indices[i])), ToRyGePoint3d(points[i]));
    Line line;
    EXPECT_EQ(ExtractLine(handle, {0.5}, line, nullptr), ErrorCode::Success);

    CurvatureCalcOptions curvatureOptions;
    EXPECT_EQ(CalcCurvatures(handle, curvatureOptions), ErrorCode::InvalidInput);
    OutlierRemovalResult outliers;
    EXPECT_EQ(RemovePCSparseOutliers(handle, {5, 1.5}, outliers, nullptr), ErrorCode::Failed);
    SmoothOption smoothOption;
    SmoothedResult smoothed;
    EXPECT_EQ(SmoothPointCloud(handle, smoothOption, smoothed, nullptr), ErrorCode::Failed);
}

TEST(PointDataOperations, MeshesAreNotReconstructed)
{
    TestData data(SomePoints(100));
    SimpleMesh mesh;
    ProgressRecorder host;
    EXPECT_EQ(ReconstructMesh(data.handle, defaultMeshOption(), mesh, &host), ErrorCode::Failed);
    EXPECT_EQ(ReconstructPossionMesh(data.handle, mesh, &host), ErrorCode::Failed);
    // Even a call that fails names its work and reports 1.0, so a host that shows progress sees it
    // come to an end. The two calls share the recorder, which therefore holds one entry of each in
    // the order of the calls.
    EXPECT_EQ(host.messages,
              (std::vector<std::string>{"Incremental mesh reconstruction working", "Mesh reconstruction"}));
    EXPECT_EQ(host.values, (std::vector<double>{1.0, 1.0}));
}

}  // namespace
}  // namespace Norvane::Ko
