// What holds for every operation that a host can call, whatever it does.

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <limits>
#include <numeric>
#include <stdexcept>
#include <string_view>

#include "norvane/Ko.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

/// Whether an operation asks its callback to go on. Some are over too soon, some have none.
enum class Asks { yes, hardly, never };

// The common form that lets the tests loop over operations with different signatures. The name is
// more than a label: CodeOfStop matches its beginning, and EndsOnPointsWithoutShape looks for
// CalcCurvatures, so renaming an entry can change what is expected of it. With Asks::yes, a stop
// at the first question must give the code from CodeOfStop; the other two values switch that check
// off.
struct Operation {
    const char* name;
    std::function<ErrorCode(PCDataHandle&, IProgressCallback*)> run;
    Asks asks = Asks::yes;
};

/// Runs an operation that takes an option and fills a result.
template <class Option, class Result>
auto With(ErrorCode (*operation)(PCDataHandle&, Option, Result&, IProgressCallback*),
          const std::remove_cvref_t<Option>& option)
{
    // Captures by value, because the lambda is stored in the table long after the arguments of
    // With are gone. Option and Result are deduced from the function pointer alone, since
    // remove_cvref_t blocks deduction from the second argument. That is why the table can pass a
    // bare {} as the option.
    return [=](PCDataHandle& handle, IProgressCallback* callback) {
        // The captured option is const inside the lambda, while some operation may take it by
        // non-const reference. A copy for the run satisfies both and keeps changes from leaking
        // into the next run.
        std::remove_cvref_t<Option> ownOption = option;
        Result result;
        return operation(handle, ownOption, result, callback);
    };
}

/// The same for one that starts from a picked point.
template <class Result>
auto Propagate(ErrorCode (*operation)(PCDataHandle&, Point3d, const QuadricOption&, Result&,
                                      IProgressCallback*))
{
    return [=](PCDataHandle& handle, IProgressCallback* callback) {
        Result result;
        // The picked point lies on the wall at x = 2 of the box that ColumnInARoom builds. If that
        // box is changed, this point and the others like it in the table must follow.
        return operation(handle, {2, 0.5, 1}, {}, result, callback);
    };
}

// Needs a function of its own because the operation takes its result before the option, which does
// not fit With.
ErrorCode FilterGround(PCDataHandle& handle, IProgressCallback* callback)
{
    GroundFilteringResult result;
    return GroundFilteringEx(handle, result, defaultGroundFilterOption(), callback);
}

/// The same for one that makes new point data.
auto Segment(decltype(SegmentPoints) operation)
{
    // The parameter has a function type, which C++ turns into a pointer, so both variants of the
    // segmentation fit. The new handles belong to a NewData that lives for one run only.
    return [=](PCDataHandle& handle, IProgressCallback* callback) {
        NewData segments;
        return operation(handle, defaultSegmentOption(), segments.handles, callback);
    };
}

// Drops the heights, for the spline operations, which take flat points and not a handle. An empty
// handle gives an empty list.
std::vector<Point2d> GroundPlan(const PCDataHandle& handle)
{
    std::vector<Point2d> points;
    for (std::size_t i = 0; i < handle.size(); ++i)
        points.push_back({handle.pointAt(i).x, handle.pointAt(i).y});
    return points;
}

// The same point on the wall at x = 2, with the direction at right angles to that wall. With
// copies this constant when the table is first built, which happens inside a running test and so
// after the constant is initialised.
const ExtendPerpendicularPlaneOption pickedWall =
    defaultExtendPerpendicularPlaneOption({2, 0.5, 1}, {1, 0, 0}, 0.2);

const std::vector<Operation>& Operations()
{
    // Built once, on the first call, and then shared by the tests. An entry must therefore keep no
    // state between runs; its results are locals of the lambda. A new operation added here is
    // covered by all tests that loop over the table.
    static const std::vector<Operation> operations = {
        {"InitializePointIndex", InitializePointIndex},
        {"CalcNormals", With(CalcNormals, defaultNormalEstimationOption())},
        {"GetNormals",
         [](PCDataHandle& handle, IProgressCallback*) {
             // The operation takes no callback, so the one from the test is left unnamed and hears
             // nothing. Such entries must be marked Asks::never, or the test for cancelling would
             // wait for a code that cannot come.
             NormalEstimationResult result;
             return GetNormals(handle, result);
         },
         Asks::never},
        {"FastEstimateMeanDistance",
         [](PCDataHandle& handle, IProgressCallback*) {
             MeanDistanceResult result;
             return FastEstimateMeanDistance(handle, result);
         },
         Asks::never},
        {"EstimateLiDARType",
         [](PCDataHandle& handle, IProgressCallback*) {
             LiDARTypeResult result;
             return EstimateLiDARType(handle, result);
         },
         Asks::never},
        {"CheckPointIndex",
         [](PCDataHandle& handle, IProgressCallback*) {
             std::vector<int> indices;
             return CheckPointIndex(handle, {{2, 0.5, 1}}, indices);
         },
         Asks::never},
        {"CalcCurvatures",
         [](PCDataHandle& handle, IProgressCallback*) {
             CurvatureCalcOptions options;
             return CalcCurvatures(handle, options);
         },
         Asks::never},
        {"ExtractLine", With(ExtractLine, {}), Asks::hardly},
        {"ReconstructMesh", With(ReconstructMesh, {}), Asks::never},
        {"ReconstructPossionMesh",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             SimpleMesh mesh;
             return ReconstructPossionMesh(handle, mesh, callback);
         },
         Asks::never},
        {"RemovePCSparseOutliers", With(RemovePCSparseOutliers, {10, 3.0})},
        {"SmoothPointCloud", With(SmoothPointCloud, {})},
        {"ExtractCylinder", With(ExtractCylinder, defaultCylinderOption())},
        {"ExtractCylinder_Multiple", With(ExtractCylinder_Multiple, defaultCylinderExtractOption())},
        {"ExtractCone", With(ExtractCone, defaultConeOption())},
        {"ExtractSphere", With(ExtractSphere, defaultSphereOption())},
        {"ExtractTorus", With(ExtractTorus, defaultTorusOption())},
        {"ExtractPlane", With(ExtractPlane, defaultPlaneOption())},
        {"QuadricShapeExtract",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             PrimitiveSurfaceType type;
             return QuadricShapeExtract(handle, {2, 0.5, 1}, 0.02, {}, type, nullptr, callback);
         },
         Asks::never},
        {"PropagateCylinder", Propagate(PropagateCylinder)},
        {"PropagateCone", Propagate(PropagateCone)},
        {"PropagateSphere", Propagate(PropagateSphere)},
        {"PropagateTorus", Propagate(PropagateTorus)},
        {"PropagatePlane",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             Plane result;
             return PropagatePlane(handle, {2, 0.5, 1}, {}, defaultPlaneOption(), result, callback);
         }},
        {"DetectPlanes",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             PlaneDetectOption option = defaultPlaneDetectOption({0, 0, 1}, 0.01);
             // The operation fills two results, the planes and their edges, so With does not fit.
             // The option asks for the boundary as well.
             option.computeBoundary = true;
             PlaneResult result;
             std::vector<PlaneEdge> edges;
             return DetectPlanes(handle, option, result, edges, callback);
         }},
        {"AutoExtractPlane", With(AutoExtractPlane, defaultAutoPlaneOption())},
        {"ExtractBoundary", With(ExtractBoundary, defaultBoundaryOption()), Asks::hardly},
        {"ExtractContiguousPlane",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             Plane result;
             return ExtractContiguousPlane(handle, {2, 0.5, 1}, defaultPlaneOption(), result, callback);
         },
         Asks::hardly},
        {"AutoExtractPlane_Precise", With(AutoExtractPlane_Precise, defaultAutoPlaneOption())},
        {"EstimatePrincipalAxis",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             PrincipalAxisResult result;
             return EstimatePrincipalAxis(handle, result, callback);
         }},
        {"ExtractPipe", Propagate(ExtractPipe)},
        {"DetectPipe", With(DetectPipe, {})},
        {"DetectCylinders", With(DetectCylinders, defaultAutoCylinderOption())},
        {"CorrectPipe",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             Pipe found, corrected;
             // CorrectPipe works on a found pipe and not on the handle, so DetectPipe has to
             // succeed first; otherwise its code is the answer. Both get the same callback, so
             // questions and calls are counted on from the first to the second.
             const ErrorCode code = DetectPipe(handle, {}, found, callback);
             return code == ErrorCode::Success ? CorrectPipe(found, true, corrected, callback) : code;
         }},
        {"GenerateFloorPlan", With(GenerateFloorPlan, {})},
        {"ExtractLevelLocation", With(ExtractLevelLocation, {})},
        {"GenerateOutline", With(GenerateOutline, {})},
        {"ExtractMainPlane",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             MainPlaneExtractResult result;
             return ExtractMainPlane(handle, defaultPlaneOption(), {0, 0, 1}, result, callback);
         }},
        {"ExtractFacade", With(ExtractFacade, {})},
        {"ExtractHole", With(ExtractHole, {}), Asks::hardly},
        {"ExtendPerpendicularPlane", With(ExtendPerpendicularPlane, pickedWall)},
        {"ExtendPerpendicularPlaneWithFacade", With(ExtendPerpendicularPlaneWithFacade, pickedWall)},
        {"SegmentPoints", Segment(SegmentPoints)},
        {"SegmentPoints_Diff", Segment(SegmentPoints_Diff)},
        {"GroundFilteringEx", FilterGround},
        {"ExtractTerrainPoints", With(ExtractTerrainPoints, {})},
        {"SceneSegment", With(SceneSegment, {})},
        {"LiDARObjectSegmentEx",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             std::vector<int> indices(handle.size());
             // Lists all points, 0 to size - 1, so the indices fit data of any size, and the list
             // is empty for an empty handle.
             std::iota(indices.begin(), indices.end(), 0);
             LiDARDataSegmentResult result;
             return LiDARObjectSegmentEx(handle, indices, {}, result, callback);
         }},
        {"LiDARDataSegmentEx",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             LiDARDataSegmentResult result;
             return LiDARDataSegmentEx(handle, {}, {}, result, callback);
         }},
        {"UnSupervisedClusteringEx",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             ClusterResult result;
             // These four numbers stay the same whatever the handle holds, so in the cases with
             // none, one or two points there are more of them than points.
             return UnSupervisedClusteringEx(handle, {0, 1, 2, 3}, {}, result, callback);
         }},
        {"UnSupervisedClusteringEx without ground",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             ClusterResult result;
             // The same function name as above; the type of the second argument picks the overload
             // that takes a ground filter option.
             return UnSupervisedClusteringEx(handle, defaultGroundFilterOption(), {}, result, callback);
         }},
        {"SemiSupervisedClusteringEx",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             SemiClusterResult result;
             return SemiSupervisedClusteringEx(handle, {0, 1, 2, 3}, {{0}, {1}, {2}}, {}, result, callback);
         }},
        {"RoadNetworkFilteringEx", With(RoadNetworkFilteringEx, defaultRoadNetworkFilterOption())},
        {"SlicePoints", With(SlicePoints, {{0, 0, 1}, {0, 0, 1}, SliceType::Intersection})},
        {"MultiSlicePoints",
         With(MultiSlicePoints, {50, 0.02, {0, 0, 0.5}, {0, 0, 1}, SliceType::Projection})},
        {"GetPointsFromSlicePlane", With(GetPointsFromSlicePlane, defaultPointsFromSlicePlaneOption()),
         Asks::hardly},
        {"ProfileReconstruct",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             ProfileReconstructResult result;
             return ProfileReconstruct(handle, defaultProfileReconOption(), result, callback);
         },
         Asks::hardly},
        {"ExtractSpline",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             BSpline result;
             // The handle only supplies the points here. The flat copy is made before the
             // operation starts, so the callback hears nothing of that step.
             return ExtractSpline(GroundPlan(handle), {}, result, callback);
         }},
        {"FitSplines",
         [](PCDataHandle& handle, IProgressCallback* callback) {
             std::vector<BSpline> results;
             return FitSplines(GroundPlan(handle), {}, results, callback);
         }},
    };
    return operations;
}

/// What an operation answers that is stopped at once, while it still prepares the data.
ErrorCode CodeOfStop(std::string_view operation)
{
    struct Exception {
        std::string_view beginning;
        ErrorCode code;
    };
    // Matched by how the name begins, and the first hit wins. "Propagate" covers the five
    // operations that start with it. "ExtractCylinder_Multiple" does not catch plain
    // "ExtractCylinder", which is still expected to answer Cancelled, and "MultiSlicePoints" needs
    // its own entry because it does not begin with "SlicePoints".
    static constexpr Exception exceptions[] = {
        {"InitializePointIndex", ErrorCode::Failed},     {"CalcNormals", ErrorCode::Failed},
        {"SmoothPointCloud", ErrorCode::Failed},         {"Propagate", ErrorCode::Failed},
        {"ExtractCylinder_Multiple", ErrorCode::Failed}, {"DetectCylinders", ErrorCode::InvalidInput},
        {"SlicePoints", ErrorCode::InvalidInput},        {"MultiSlicePoints", ErrorCode::InvalidInput},
    };
    const auto found = std::ranges::find_if(
        exceptions, [&](const Exception& exception) { return operation.starts_with(exception.beginning); });
    return found == std::end(exceptions) ? ErrorCode::Cancelled : found->code;
}

/// Answers true from a given question on, or throws from a given call on.
class Interruption final : public IProgressCallback {
public:
    // So large that a run does not get there; it switches off cancelling or throwing.
    static constexpr int never = std::numeric_limits<int>::max();

    Interruption(int cancelAtQuestion, int throwAtCall)
        : questionsLeft_(cancelAtQuestion), throwAtCall_(throwAtCall)
    {
    }

    // Counts calls of all five kinds. It is public because the tests read it after a run, also
    // when the run ended in an exception.
    int calls = 0;

    void setProgress(double) override
    {
        call();
        // Once a question has been answered with true, questionsLeft_ is 0, and any progress
        // reported after that fails the test.
        EXPECT_GT(questionsLeft_, 0) << "progress after the host cancelled";
    }
    void setMessage(std::string) override { call(); }
    bool isCancelled() override
    {
        call();
        // Started with 2, the first question leaves 1 and answers false, the second leaves 0 and
        // answers true. From then on the left side is already true, so the counter is not lowered
        // further and the answer stays true.
        return questionsLeft_ <= 0 || --questionsLeft_ <= 0;
    }
    void notify() override { call(); }
    void setRemainingTime(double) override { call(); }

private:
    void call()
    {
        // Counts before it compares, so calls are numbered from 1 and the throwing call is
        // included in the count. Later calls throw as well, so an operation that swallows the
        // first exception and goes on meets another.
        if (++calls >= throwAtCall_) throw std::runtime_error("host");
    }

    // The first counts down with the questions, the second is a fixed limit for calls.
    int questionsLeft_, throwAtCall_;
};

// A room of 4 by 4 by 2.5 with a round column of radius 0.4 in its middle, so there are both flat
// and curved surfaces to find. The picked point of the table, {2, 0.5, 1}, lies on one of its
// walls.
std::vector<Point3d> ColumnInARoom()
{
    Scene scene(0.1, 0.001);
    scene.addBox({-2, -2, 0}, {2, 2, 2.5});
    scene.addCylinder({0, 0, 0}, {0, 0, 2.5}, 0.4);
    scene.shuffle();
    return scene.hostPoints();
}

TEST(EveryOperation, StopsWhenTheHostCancels)
{
    const std::vector<Point3d> points = ColumnInARoom();
    for (const Operation& operation : Operations()) {
        for (const int question : {1, 2, 5, 50}) {
            SCOPED_TRACE(testing::Message() << operation.name << ", cancelled at question " << question);
            // Fresh data for each round, so that an index or normals left by an earlier run cannot
            // shorten the next one and shift its questions.
            TestData data(points);
            Interruption interruption(question, Interruption::never);
            const ErrorCode code = operation.run(data.handle, &interruption);
            // Only the first question has a fixed answer. An operation may finish before question
            // 2, 5 or 50, so its code is left open there, and what counts is that no progress
            // follows the stop and that the handle still works.
            if (question == 1 && operation.asks == Asks::yes) {
                EXPECT_EQ(code, CodeOfStop(operation.name));
            }
            // Runs without a callback on the same handle, to show that the stopped operation left
            // it usable.
            EXPECT_EQ(InitializePointIndex(data.handle, nullptr), ErrorCode::Success);
        }
    }
}

TEST(EveryOperation, LetsExceptionsOfTheHostThrough)
{
    const std::vector<Point3d> points = ColumnInARoom();
    for (const Operation& operation : Operations()) {
        Interruption whole(Interruption::never, Interruption::never);
        TestData untouched(points);
        // A run without interruption, made only to count the calls; its code does not matter.
        operation.run(untouched.handle, &whole);
        // The first call, an early one and the last one. An operation that makes no calls would
        // give 0 here, and then calls >= 0 would demand an exception that nobody throws; the
        // maximum with 1 avoids that.
        for (const int call : {1, 7, std::max(whole.calls, 1)}) {
            SCOPED_TRACE(testing::Message() << operation.name << ", thrown from call " << call);
            TestData data(points);
            Interruption interruption(Interruption::never, call);
            bool isHeard = false;
            try {
                operation.run(data.handle, &interruption);
            } catch (const std::runtime_error&) {
                isHeard = true;
            }
            // Some call less often than that, and clusterings not always as often.
            EXPECT_EQ(isHeard, interruption.calls >= call);
            EXPECT_EQ(InitializePointIndex(data.handle, nullptr), ErrorCode::Success);
        }
    }
}

TEST(EveryOperation, LetsExceptionsThroughWhileNormalsAreOriented)
{
    TestData data(ColumnInARoom());
    // Has to fall into the orienting step. The right number depends on how many points there are
    // and how often the earlier steps report, so a change to either can move the throw elsewhere
    // while the test still passes.
    constexpr int callWhileOrienting = 400;
    Interruption interruption(Interruption::never, callWhileOrienting);
    NormalEstimationOption option;
    option.orient = true;
    NormalEstimationResult result;
    EXPECT_THROW(CalcNormals(data.handle, option, result, &interruption), std::runtime_error);
    // The same handle must give normals after the exception, with orienting still switched on.
    EXPECT_EQ(CalcNormals(data.handle, option, result, nullptr), ErrorCode::Success);
}

TEST(EveryOperation, EndsOnPointsWithoutShape)
{
    constexpr double far = 5e6;
    // Fills row by row along x with a step of 0.1, all at the height of the corner. One row gives
    // a straight line, as in the case of 2000 by 1.
    const auto grid = [](const Point3d& corner, int columns, int rows) {
        std::vector<Point3d> points;
        for (int i = 0; i < columns * rows; ++i)
            points.push_back({corner.x + 0.1 * (i % columns), corner.y + 0.1 * (i / columns), corner.z});
        return points;
    };
    std::vector<Point3d> withOutlier = ColumnInARoom();
    // At the front, so the outlier is also the first point, index 0, which some entries of the
    // table pass on by number.
    withOutlier.insert(withOutlier.begin(), {1e9, 1e9, 1e9});
    std::vector<Point3d> notANumber = grid({0, 0, 0}, 30, 30);
    // Index 400 in rows of 30 is column 10 of row 13, well inside the grid. Only y is spoilt; x
    // and z stay finite.
    notANumber[400].y = std::numeric_limits<double>::quiet_NaN();
    std::vector<Point3d> infinite = grid({0, 0, 0}, 30, 30);
    infinite[400].y = std::numeric_limits<double>::infinity();
    struct Case {
        const char* what;
        std::vector<Point3d> points;
    };
    const Case cases[] = {
        {"none", {}},
        {"one", {{1, 2, 3}}},
        {"two", {{1, 2, 3}, {1, 2, 4}}},
        {"coinciding", std::vector<Point3d>(100, {1, 2, 3})},
        {"along an axis", grid({0, 0, 0}, 2000, 1)},
        {"a flat grid", grid({0, 0, 0}, 50, 50)},
        {"a flat grid far away", grid({far, far, far}, 50, 50)},
        {"a point far out", withOutlier},
        {"not a number", notANumber},
        {"infinite", infinite},
    };
    for (const Case& c : cases) {
        // Unlike in the tests above, the operations share one handle per case, so they run in the
        // order of the table and meet whatever the earlier ones left in it.
        TestData data(c.points);
        for (const Operation& operation : Operations()) {
            SCOPED_TRACE(testing::Message() << operation.name << ": " << c.what);
            // Without a callback, so the operations must also cope with a null pointer there.
            const ErrorCode code = operation.run(data.handle, nullptr);
            // A point alone has curvatures, but no shape.
            const bool findsShape = operation.name != std::string_view("CalcCurvatures");
            // With no point or one point, only CalcCurvatures may report success. From two points
            // on, any code is accepted, and the test asks no more than that the operation returns
            // without an exception.
            EXPECT_TRUE(code != ErrorCode::Success || c.points.size() > 1 || !findsShape);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko
