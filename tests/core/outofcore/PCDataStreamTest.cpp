/*
 * Exercises a point cloud kept in files on disk, from the reader that collects the points to the
 * queries answered afterwards. The fixture sends temporary files to a folder of its own and holds
 * one handle, which the tests fill through the factory and then query. Answers are checked against
 * brute facts about the input or against a cloud in memory. Since the cloud on disk numbers its
 * points anew, clouds are compared by coordinates unless both were built from the same stored
 * order. The tests also look at which file names are left after success, failure, cancellation and
 * a killed process.
 */
#include "norvane/core/outofcore/PCDataStream.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/progress/Progress.h"
#include "tests/support/FileSizeLimit.h"
#include "tests/support/Scenes.h"
#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko {
namespace {

// The largest index there is; getNearestPointIndex returns it when the cloud has no other point to
// offer.
constexpr std::size_t none = ~std::size_t{0};

using Coordinates = std::tuple<double, double, double>;

// A tuple brings exact comparison and an ordering, so points can go into a multiset and be
// compared bit for bit, without a tolerance.
Coordinates Of(const Point3d& p)
{
    return {p.x, p.y, p.z};
}

// The seed is fixed, so each call starts the same sequence: a shorter cloud equals the beginning
// of a longer one, and a failure can be repeated.
std::vector<Point3d> RandomPoints(std::size_t count)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> coordinate(0.0, 10.0);
    std::vector<Point3d> points(count);
    for (Point3d& p : points)
        p = {coordinate(engine), coordinate(engine), coordinate(engine)};
    return points;
}

/// Stops an operation, or kills the process, at a given progress.
class Interruption final : public IProgressCallback {
public:
    Interruption(double at, bool kills) : at_(at), kills_(kills) {}

    void setProgress(double value) override
    {
        reached_ = value;
        // SIGKILL can't be caught, so no destructor or exit handler of the process gets to tidy up
        // after this line.
        if (kills_ && value >= at_) kill(getpid(), SIGKILL);
    }
    void setMessage(std::string) override {}
    // In the killing mode this stays false, otherwise the operation could end in the orderly way
    // before the kill is reached.
    bool isCancelled() override { return !kills_ && reached_ >= at_; }
    void notify() override {}
    void setRemainingTime(double) override {}

private:
    double at_;
    bool kills_;
    double reached_ = 0.0;
};

class PCDataStreamTest : public testing::Test {
protected:
    // The body runs before the members are destroyed, so the cloud is given up while its folder
    // still exists. Several tests end with a handle that was never filled or is already destroyed,
    // so destroyPCData has to accept that too.
    ~PCDataStreamTest() override { PCDataFactory::getFactory().destroyPCData(handle); }

    // The reader lives only for this call, while the cloud in the handle is used long after it.
    // The cloud must therefore hold everything it needs itself once initializePCData returns.
    ErrorCode create(PCDataHandle& data, const std::vector<Point3d>& points, const char* name = "cloud",
                     IProgressCallback* callback = nullptr) const
    {
        PCDataPointReader reader;
        reader.appendPoints(points);
        return PCDataFactory::getFactory().initializePCData(data, reader, name, true, callback);
    }
    // Lists the direct entries of the folder. The set makes the result independent of the order in
    // which the file system returns them.
    std::set<std::string> files() const
    {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
            names.insert(entry.path().filename());
        return names;
    }

    // The names that a living cloud called "cloud" shows in the folder: the given name with one
    // ending for each of its two files.
    const std::set<std::string> treeFiles = {"cloud.leaf", "cloud.node"};
    const TemporaryFolder folder;
    // Must be declared after folder, whose path it takes, and before handle. Members are destroyed
    // in reverse order, so the folder goes last.
    const TemporaryFilesIn temporaryFiles{folder.path()};
    PCDataHandle handle;
};

TEST_F(PCDataStreamTest, HoldsWhatTheReaderWasGiven)
{
    std::vector<Point3d> points = RandomPoints(30'000);
    // Gives 3000 points, up to index 20,993, the same z, so that many of them tie in one
    // coordinate. The next loop makes 200 points, up to index 2189, equal in all three and
    // overwrites those that both loops meet, such as 77.
    for (std::size_t i = 0; i < 3000; ++i)
        points[7 * i].z = 3.0;
    for (std::size_t i = 0; i < 200; ++i)
        points[11 * i] = {1, 2, 3};
    {
        PCDataPointReader reader;
        // Six batches of 5000, each followed by an empty one that must add nothing. The count has
        // to stay a multiple of 5000, or the last range would run past the end.
        for (std::size_t first = 0; first < points.size(); first += 5000) {
            reader.appendPoints({points.begin() + first, points.begin() + first + 5000});
            reader.appendPoints({});
        }
        ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, reader, "cloud", false, nullptr),
                  ErrorCode::Success);
    }
    EXPECT_EQ(files(), treeFiles);

    PCDataBase& data = *GetPCData(handle);
    ASSERT_EQ(data.size(), points.size());
    std::vector<Point3d>& stored = data.getPoints();
    // The order may change but nothing may be lost or doubled, and the 200 equal points must all
    // be counted. A multiset shows both, where a set would hide lost copies.
    std::multiset<Coordinates> given, kept;
    for (std::size_t i = 0; i < points.size(); ++i) {
        given.insert(Of(points[i]));
        kept.insert(Of(stored[i]));
        ASSERT_EQ(Of(data.pointAt(i)), Of(stored[i]));
        ASSERT_EQ(Of(data.getPCPoint(i).position), Of(stored[i]));
        std::vector<std::size_t> nearest;
        data.getKNN(stored[i], nearest, true);
        // Compares places, not indices: for one of the 200 equal points, any of its copies may
        // come first. The place searched for is a stored point, so the nearest has to lie exactly
        // there.
        ASSERT_EQ(Of(stored[nearest.at(0)]), Of(stored[i]));
    }
    EXPECT_EQ(given, kept);
    // getPCPoint hands out a reference, and what is written through it must be there on the next
    // call.
    data.getPCPoint(5).classCode = 2;
    EXPECT_EQ(data.getPCPoint(5).classCode, 2);
    // The two ways to a point differ past the end: getPCPoint throws, while pointAt returns the
    // origin.
    EXPECT_THROW(data.getPCPoint(points.size()), std::out_of_range);
    EXPECT_EQ(Of(data.pointAt(points.size())), Coordinates());
}

TEST_F(PCDataStreamTest, AnswersAsDataInMemory)
{
    const std::vector<Point3d> points = ScanOfHall(20'000).hostPoints();
    ASSERT_EQ(create(handle, points), ErrorCode::Success);
    PCDataBase& onDisk = *GetPreparedPCData(handle, DummyProgress::instance());
    PCDataHandle other;
    ASSERT_EQ(PCDataFactory::getFactory().initializePCData(other, points, true, nullptr), ErrorCode::Success);
    const ScopeDataHandle scope(other);
    PCDataBase& inMemory = *GetPCData(other);

    EXPECT_EQ(Of(onDisk.getMinPoint()), Of(inMemory.getMinPoint()));
    EXPECT_EQ(Of(onDisk.getMaxPoint()), Of(inMemory.getMaxPoint()));
    EXPECT_EQ(onDisk.getMaxExtent(), inMemory.getMaxExtent());
    std::vector<std::size_t> here, there;
    // Index i counts on disk and j in memory. They are matched by searching memory for the place
    // of point i, and the exact comparison below makes sure that it was found.
    for (std::size_t i = 0; i < points.size(); i += 7) {
        const Point3d p = onDisk.pointAt(i);
        inMemory.getKNN(p, there, true);
        const std::size_t j = there.at(0);
        ASSERT_EQ(Of(inMemory.pointAt(j)), Of(p));

        // The second round asks the same again, so an answer must not depend on whether the point
        // was asked for before. Neighbours are compared in order, from the first to the last.
        for (int time = 0; time < 2; ++time) {
            ASSERT_TRUE(onDisk.getKNNOfIndex(i, here));
            ASSERT_TRUE(inMemory.getKNNOfIndex(j, there));
            ASSERT_EQ(here.size(), there.size());
            for (std::size_t n = 0; n < here.size(); ++n)
                ASSERT_EQ(Of(onDisk.pointAt(here[n])), Of(inMemory.pointAt(there[n])));
        }
        const Vector3d normal = onDisk.normalAt(i), expected = inMemory.normalAt(j);
        // Exact equality on purpose: both clouds have to reach the same normal from the same
        // neighbours, down to the last bit.
        ASSERT_EQ(std::tie(normal.x, normal.y, normal.z), std::tie(expected.x, expected.y, expected.z));
        ASSERT_EQ(onDisk.getNormals()[i].x, normal.x);
        ASSERT_EQ(onDisk.fitResidualAt(i), inMemory.fitResidualAt(j));
        ASSERT_EQ(Of(handle.getNearestPoint(p)), Of(other.getNearestPoint(p)));
    }
}

TEST_F(PCDataStreamTest, NoiseIsEvenedOutAsInMemory)
{
    Scene scene(0.02, 0.02);
    scene.addBox({0, 0, 0}, {2, 2, 1});
    ASSERT_EQ(create(handle, scene.hostPoints()), ErrorCode::Success);
    PCDataBase& onDisk = *GetPCData(handle);
    // Built from the points in the order stored on disk, so index i means the same point in both
    // clouds and no matching is needed.
    PCDataDefault inMemory(onDisk.getPoints());
    ASSERT_EQ(inMemory.prepare(DummyProgress::instance(), false), ErrorCode::Success);
    EXPECT_NEAR(SurfaceNoiseOf(onDisk).deviation, 0.02, 0.004);
    std::size_t different = 0;
    for (std::size_t i = 0; i < onDisk.size(); ++i) {
        const Vector3d normal = onDisk.normalAt(i), expected = inMemory.normalAt(i);
        // Adds one for each pair of normals more than about 8 degrees apart, as the cosine of 8.1
        // degrees is 0.99. The absolute value lets opposite signs pass, since both describe the
        // same surface. Fewer than one in a hundred may differ.
        different += std::abs(ToRyGeVector3d(normal).dotProduct(ToRyGeVector3d(expected))) < 0.99;
    }
    EXPECT_LT(different, onDisk.size() / 100);
    std::vector<std::size_t> neighbours;
    ASSERT_TRUE(onDisk.getKNNOfIndex(0, neighbours));
    // Noise changes the normals but not this answer, which still holds ten neighbours.
    EXPECT_EQ(neighbours.size(), 10U);
}

TEST_F(PCDataStreamTest, SmallClouds)
{
    for (const std::size_t count : {1, 2, 4, 40, 64, 65}) {
        SCOPED_TRACE(count);
        ASSERT_EQ(create(handle, RandomPoints(count)), ErrorCode::Success);
        PCDataBase& data = *GetPCData(handle);
        // Filled with leftovers, so the size check below fails if old contents are kept. For a
        // single point the call returns false and must still empty the vector.
        std::vector<std::size_t> neighbours = {7, 7, 7};
        EXPECT_EQ(data.getKNNOfIndex(count - 1, neighbours), count > 1);
        // A point has at most ten neighbours and never counts itself: 1 point gives 0, 4 give 3,
        // and 40 give 10.
        EXPECT_EQ(neighbours.size(), std::min<std::size_t>(count - 1, 10));
        EXPECT_EQ(std::count(neighbours.begin(), neighbours.end(), count - 1), 0);
        // The search skips a point at the very place asked for, so a cloud of one point has
        // nothing to return.
        EXPECT_EQ(data.getNearestPointIndex(data.pointAt(0)) == none, count == 1);
        const Vector3d normal = data.normalAt(0);
        // Two points don't determine a plane, yet the normal must have unit length from two points
        // on. Only the single point gets the zero vector.
        EXPECT_NEAR(std::hypot(normal.x, normal.y, normal.z), count > 1 ? 1.0 : 0.0, 1e-12);
        EXPECT_FALSE(data.getKNNOfIndex(count, neighbours));
        // Empties the handle, so that the next count starts afresh.
        PCDataFactory::getFactory().destroyPCData(handle);
    }
}

/// Each of them has to look past all the others for its neighbours.
TEST_F(PCDataStreamTest, ThousandsOfPointsInOnePlace)
{
    std::vector<Point3d> points = RandomPoints(1000);
    // These 50,000 copies lie at distance zero from each other, but none of them may count as a
    // neighbour. Each of them therefore has to find its ten among the 1000 scattered points.
    points.insert(points.end(), 50'000, {5, 5, 5});
    ASSERT_EQ(create(handle, points), ErrorCode::Success);
    PCDataBase& data = *GetPCData(handle);
    std::vector<std::size_t> neighbours;
    for (std::size_t i = 0; i < data.size(); ++i) {
        ASSERT_TRUE(data.getKNNOfIndex(i, neighbours));
        ASSERT_EQ(neighbours.size(), 10U);
        ASSERT_NE(Of(data.pointAt(neighbours[0])), Of(data.pointAt(i)));
    }
}

TEST_F(PCDataStreamTest, SpacingAndScale)
{
    std::vector<Point3d> grid;
    // The sides are 99 * 10 = 990, 99 * 0.05 = 4.95 and 0.5. The extent expected below is the
    // longest side; the diagonal would be about 990.012 and fail.
    for (int i = 0; i < 10'000; ++i)
        grid.push_back({i % 100 * 10.0, i / 100 * 0.05, i % 2 * 0.5});
    ASSERT_EQ(create(handle, grid), ErrorCode::Success);
    const PCDataBase& data = *handle.getImp();
    EXPECT_DOUBLE_EQ(data.getScale(), 1e-3);
    EXPECT_DOUBLE_EQ(data.getInverseScale(), 1e3);
    EXPECT_DOUBLE_EQ(data.getMaxExtent(), 990.0);
    PCDataFactory::getFactory().destroyPCData(handle);

    // Now a flat grid of 100 by 100 points, each 1 away from its next ones, which makes the mean
    // distances below easy to work out.
    for (int i = 0; i < 10'000; ++i)
        grid[i] = {i % 100 * 1.0, i / 100 * 1.0, 0.0};
    ASSERT_EQ(create(handle, grid), ErrorCode::Success);
    // The point itself is the first of the neighbours.
    EXPECT_EQ(handle.getDensity(100, 0), 0.0);
    EXPECT_EQ(handle.getDensity(100, 1), 0.0);
    // The mean covers the point itself at distance 0 and one neighbour at 1: (0 + 1) / 2 = 0.5.
    EXPECT_DOUBLE_EQ(handle.getDensity(100, 2), 0.5);
    // With six, the point itself and five others count. At most four others lie at distance 1, so
    // the fifth is at least the square root of 2 away: (0 + 4 + 1.414) / 6 is about 0.90, above
    // 5/6.
    EXPECT_GT(handle.getDensity(1000, 6), 5.0 / 6.0) << "the fifth other one lies across";
}

TEST_F(PCDataStreamTest, SpacingIsThatOfTheSamePointsInMemory)
{
    std::vector<Point3d> scan = RandomPoints(3000);
    // A copy is needed, because a vector's insert must not be given a range of the same vector.
    const std::vector<Point3d> twice(scan.begin(), scan.begin() + 1000);
    scan.insert(scan.end(), twice.begin(), twice.end());
    const std::vector<Point3d> few = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {5, 5, 5}};
    // Zero stands for the large scan with its 1000 doubled points. The other counts take the first
    // of the few points, where 5 and 10 ask for more neighbours than exist.
    for (const std::size_t count : {2, 3, 4, 0}) {
        const std::vector<Point3d> points = count == 0 ? scan : std::vector(few.begin(), few.begin() + count);
        ASSERT_EQ(create(handle, points), ErrorCode::Success);
        for (const std::size_t k : {2, 5, 10}) {
            SCOPED_TRACE(testing::Message() << points.size() << " points, " << k << " neighbours");
            // The samples are other ones, as the points are numbered anew.
            const double inMemory = PCDataDefault(points).getDensity(20000, k);
            EXPECT_NEAR(handle.getDensity(20000, k), inMemory, 0.02 * inMemory);
        }
        PCDataFactory::getFactory().destroyPCData(handle);
    }
}

TEST_F(PCDataStreamTest, OneNameForSeveral)
{
    const std::vector<Point3d> points = RandomPoints(3000);
    PCDataHandle second;
    ASSERT_EQ(create(handle, points), ErrorCode::Success);
    // Takes the same two names while the first cloud is still in use. Both must go on answering
    // from their own points, although the folder shows just one pair of files.
    ASSERT_EQ(create(second, {{1, 1, 1}, {2, 2, 2}}), ErrorCode::Success);
    const ScopeDataHandle scope(second);
    EXPECT_EQ(Of(second.getNearestPoint({1, 1, 1})), Coordinates(2, 2, 2));
    std::vector<std::size_t> neighbours;
    for (std::size_t i = 0; i < points.size(); ++i)
        EXPECT_TRUE(GetPCData(handle)->getKNNOfIndex(i, neighbours));
    EXPECT_EQ(files(), treeFiles);
}

TEST_F(PCDataStreamTest, NeedsNoNames)
{
    // A folder that isn't empty stands for another user's file of the same name: neither can be removed.
    std::filesystem::create_directories(folder.path() / "cloud.leaf" / "used");
    ASSERT_EQ(create(handle, {{1, 1, 1}, {2, 2, 2}}), ErrorCode::Success);
    EXPECT_EQ(Of(handle.getNearestPoint({1, 1, 1})), Coordinates(2, 2, 2));
    // The name cloud.leaf is blocked by the folder, and then cloud.node doesn't appear either. The
    // cloud works all the same, so it must not depend on finding its files by name.
    EXPECT_EQ(files(), std::set<std::string>{"cloud.leaf"});
}

TEST_F(PCDataStreamTest, RejectsBadInput)
{
    const std::vector<Point3d> points = RandomPoints(100);
    // No pointer, no text, the two special folder names, and separators of either kind, which
    // would lead out of the folder. All are refused as input, unlike bad points, which count as a
    // failure.
    const char* const notNames[] = {nullptr, "", ".", "..", "a/b", "..\\b", "/"};
    for (const char* name : notNames)
        EXPECT_EQ(create(handle, points, name), ErrorCode::InvalidInput);
    EXPECT_EQ(create(handle, {}), ErrorCode::Failed);
    for (const double bad : {std::nan(""), std::numeric_limits<double>::infinity()}) {
        // Spoils point 0, 33, 66 or 99, so the first and the last one are covered as well as the
        // middle.
        for (std::size_t i = 0; i < points.size(); i += 33) {
            std::vector<Point3d> spoiled = points;
            spoiled[i].z = bad;
            EXPECT_EQ(create(handle, spoiled), ErrorCode::Failed);
        }
    }
    EXPECT_EQ(handle.getImp(), nullptr);
    EXPECT_EQ(files(), std::set<std::string>());
}

TEST_F(PCDataStreamTest, ReportsWhatTheDiskRefuses)
{
    const std::vector<Point3d> points = RandomPoints(20'000);
    // The limits stop the reader, the tree and the records.
    for (const rlim_t limit : {300'000, 700'000, 1'600'000}) {
        SCOPED_TRACE(limit);
        const FileSizeLimit full(limit);
        EXPECT_EQ(create(handle, points), ErrorCode::Failed);
    }
    EXPECT_EQ(files(), std::set<std::string>());
    {
        const TemporaryFilesIn missing(folder.path() / "missing");
        EXPECT_EQ(create(handle, points), ErrorCode::Failed);
    }
    PCDataPointReader reader;
    // The points are handed over while the folder for temporary files still exists. The failure
    // then falls on opening the cloud's own files, which gives FileOpenError instead of the Failed
    // seen above.
    reader.appendPoints(points);
    const TemporaryFilesIn missing(folder.path() / "missing");
    EXPECT_EQ(PCDataFactory::getFactory().initializePCData(handle, reader, "cloud", false, nullptr),
              ErrorCode::FileOpenError);
    EXPECT_EQ(handle.getImp(), nullptr);
}

TEST_F(PCDataStreamTest, EndsCleanlyWhenStopped)
{
    const std::vector<Point3d> points = RandomPoints(20'000);
    // One stop early and one late, so that different stages of the work are interrupted.
    for (const double at : {0.2, 0.7}) {
        SCOPED_TRACE(at);
        Interruption cancellation(at, false);
        EXPECT_EQ(create(handle, points, "cloud", &cancellation), ErrorCode::Cancelled);
        EXPECT_EQ(files(), std::set<std::string>());

        // The child works on a copy of the fixture, including the same folder, and is killed in
        // place of the test itself.
        const pid_t child = fork();
        if (child == 0) {
            Interruption killing(at, true);
            create(handle, points, "cloud", &killing);
            // Reached only if the progress never got as far as the kill. Leaving with _exit runs
            // no destructors, so the child can't remove the folder that the parent still uses.
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        // Tells a kill from the ordinary exit above. Without it the check of the files would also
        // pass for a child that simply finished.
        EXPECT_TRUE(WIFSIGNALED(status));
        // Some file systems know no files without a name.
        const int unnamed = open(folder.path().c_str(), O_TMPFILE | O_RDWR, 0600);
        EXPECT_TRUE(files().empty() || unnamed < 0);
        close(unnamed);
    }
    // Whatever the stopped runs left must not stand in the way of a new cloud of the same name.
    EXPECT_EQ(create(handle, points), ErrorCode::Success);
    EXPECT_EQ(handle.size(), points.size());
    EXPECT_EQ(files(), treeFiles);
}

}  // namespace
}  // namespace Norvane::Ko
