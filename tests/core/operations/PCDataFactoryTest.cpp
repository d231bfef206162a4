/*
 * Checks the life of point data behind a handle: creating it from points, records or separate
 * arrays, preparing it, asking it for neighbours, and destroying it. `initializePCData` can
 * prepare the data at once or leave that to `GetPreparedPCData`, which does it on first need. A
 * call that fails must leave the handle as it was. The last test stops the preparation at each
 * point where it asks the host whether to go on, by cancelling and by throwing.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "norvane/api/PointData.h"
#include "norvane/core/neighbours/KNNProducer.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {
namespace {

// Points at x = 0, 1, 2 and so on, so that an index and its coordinate agree.
std::vector<Point3d> Line(std::size_t count)
{
    std::vector<Point3d> points(count);
    for (std::size_t i = 0; i < count; ++i)
        points[i].x = static_cast<double>(i);
    return points;
}

PCDataFactory& Factory()
{
    return PCDataFactory::getFactory();
}

TEST(PCDataFactory, EmptyInputLeavesTheHandleAlone)
{
    PCDataHandle handle;
    const ScopeDataHandle scope(handle);
    ASSERT_EQ(Factory().initializePCData(handle, Line(3), false, nullptr), ErrorCode::Success);
    // The address is compared at the end: after all the failing calls the handle must still hold
    // this very object, not an equal one.
    const PCDataBase* before = handle.getImp();
    const std::vector<Point3d> noPoints;
    EXPECT_EQ(Factory().initializePCData(handle, noPoints, false, nullptr), ErrorCode::Failed);
    EXPECT_EQ(Factory().initializePCData(handle, std::vector<PCPoint>{}, false, nullptr), ErrorCode::Failed);
    // An empty vector and a null pointer are refused alike.
    for (const std::vector<Point3d>* points : {&noPoints, static_cast<const std::vector<Point3d>*>(nullptr)})
    {
        EXPECT_EQ(Factory().initializePCData(handle, points, nullptr, nullptr, nullptr, nullptr, nullptr,
                                             nullptr, false, nullptr),
                  ErrorCode::Failed);
    }
    const std::vector<Point3d> points = Line(3);
    // Two entries for three points: an array that comes along must match the points in length, and
    // a mismatch is invalid input rather than a plain failure.
    const std::vector<unsigned char> tooShort(2);
    EXPECT_EQ(Factory().initializePCData(handle, &points, nullptr, nullptr, nullptr, nullptr, &tooShort,
                                         nullptr, false, nullptr),
              ErrorCode::InvalidInput);
    EXPECT_EQ(handle.getImp(), before);
}

TEST(PCDataFactory, KeepsWhatTheHostKnows)
{
    const std::vector<Point3d> points = Line(3);
    const std::vector<std::uint32_t> values = {7, 8, 9};
    const std::vector<unsigned char> intensities = {1, 2, 255}, words = {4, 5, 6};
    PCDataHandle handle;
    const ScopeDataHandle scope(handle);
    ASSERT_EQ(Factory().initializePCData(handle, &points, nullptr, nullptr, &values, &intensities, nullptr,
                                         &words, false, nullptr),
              ErrorCode::Success);
    // What was not supplied reads as 0. Intensities go from bytes to floats without scaling, so
    // 255 stays 255.
    const PCPoint& record = handle.getImp()->getPCPoint(2);
    EXPECT_EQ(record.position.x, 2.0);
    EXPECT_EQ(record.value, 9U);
    EXPECT_EQ(record.heightAboveGround, 0.0F);
    EXPECT_EQ(record.intensity, 255.0F);
    EXPECT_EQ(record.classCode, 0);
    EXPECT_EQ(record.word, 6U);

    // A whole record passed on to new data keeps its value as well as its position.
    PCDataHandle copy;
    const ScopeDataHandle copyScope(copy);
    ASSERT_EQ(Factory().initializePCData(copy, std::vector<PCPoint>{record}, false, nullptr),
              ErrorCode::Success);
    EXPECT_EQ(copy.pointAt(0).x, 2.0);
    EXPECT_EQ(GetPCData(copy)->getPCPoint(0).value, 9U);
}

TEST(PCDataFactory, UsesAnIndexOfTheHostWithCare)
{
    // The index is built over twelve points but the data has three, so the index knows points 3 to
    // 11 that the data lacks. None of them may come out of a query.
    const std::vector<Point3d> points = Line(3), more = Line(12);
    PCDataHandle handle;
    const ScopeDataHandle scope(handle);
    // Goes with the data.
    const auto* index = new KNNProducer(&more);
    ASSERT_EQ(Factory().initializePCData(handle, &points, nullptr, index, nullptr, nullptr, nullptr, nullptr,
                                         true, nullptr),
              ErrorCode::Success);
    PCDataBase* data = GetPCData(handle);
    std::vector<std::size_t> neighbours;
    EXPECT_TRUE(data->getKNNOfIndex(2, neighbours));
    EXPECT_EQ(neighbours, (std::vector<std::size_t>{1, 0}));
    // Within 5 of x = 2 the larger set also has the points 3 to 7.
    EXPECT_TRUE(data->getRadiusNeighbours(2, 5.0, neighbours));
    EXPECT_EQ(neighbours, (std::vector<std::size_t>{1, 0}));
    // In the larger set this is exactly point 11; the nearest one the data has is 2.
    EXPECT_EQ(data->getNearestPointIndex({11, 0, 0}), 2U);
    EXPECT_GT(data->getDensity(100, 10), 0.0);
}

TEST(PCDataFactory, HandleWithoutDataAnswersNothing)
{
    PCDataHandle handle;
    EXPECT_EQ(handle.size(), 0U);
    EXPECT_EQ(handle.pointAt(5).x, 0.0);
    EXPECT_EQ(handle.getDensity(100, 5), 0.0);
    // An x of -1 stands for no point found, unlike the zeros of `pointAt`.
    EXPECT_EQ(handle.getNearestPoint({0, 0, 0}).x, -1.0);
    EXPECT_EQ(GetPCData(handle), nullptr);
    EXPECT_EQ(GetPreparedPCData(handle, DummyProgress::instance()), nullptr);
    // Destroying a handle that holds nothing must be possible; the last test relies on it after
    // each interrupted run.
    Factory().destroyPCData(handle);
}

TEST(PCDataFactory, PreparesOnceForAllOperations)
{
    PCDataHandle handle;
    const ScopeDataHandle scope(handle);
    ASSERT_EQ(Factory().initializePCData(handle, Line(50), false, nullptr), ErrorCode::Success);
    // The limits are not known before the preparation, although the points reach to 49.
    EXPECT_EQ(handle.getMaxPoint().x, 0.0);
    const PCDataBase* data = GetPreparedPCData(handle, DummyProgress::instance(), false, 20);
    ASSERT_NE(data, nullptr);
    EXPECT_EQ(handle.getMaxPoint().x, 49.0);
    // Data already prepared is returned as it is: the smaller number asked for now does not reduce
    // the 20 neighbours.
    EXPECT_EQ(GetPreparedPCData(handle, DummyProgress::instance(), false, 5), data);
    EXPECT_EQ(data->getK(), 20U);
    // There is a point at 5 itself, so the answer is the nearest other one; 4 and 6 are equally
    // far, and 4 is taken.
    EXPECT_EQ(handle.getNearestPoint({5, 0, 0}).x, 4.0);

    PCDataHandle tooFew;
    // One point cannot be prepared. Asked to do so at once, the factory fails and leaves no data;
    // without that it succeeds, and the failure comes later as a null from `GetPreparedPCData`.
    EXPECT_EQ(Factory().initializePCData(tooFew, Line(1), true, nullptr), ErrorCode::Failed);
    EXPECT_EQ(tooFew.getImp(), nullptr);
    const ScopeDataHandle tooFewScope(tooFew);
    ASSERT_EQ(Factory().initializePCData(tooFew, Line(1), false, nullptr), ErrorCode::Success);
    EXPECT_EQ(GetPreparedPCData(tooFew, DummyProgress::instance()), nullptr);
}

/// A host that stops or throws at one of the questions whether to go on.
class Interrupter final : public IProgressCallback {
public:
    Interrupter(int question, bool throws) : question_(question), throws_(throws) {}

    void setProgress(double) override {}
    void setMessage(std::string) override {}
    bool isCancelled() override
    {
        // Questions are counted from 0. Those before the chosen one get false, and those after it
        // get true, so a host that has stopped or thrown once stays cancelled.
        if (asked++ != question_) return asked > question_;
        if (throws_) throw std::runtime_error("host");
        return true;
    }
    void notify() override {}
    void setRemainingTime(double) override {}

    int asked = 0;

private:
    int question_;
    bool throws_;
};

TEST(PCDataFactory, CanBeInterruptedAtAnyQuestion)
{
    const std::vector<Point3d> points = Line(300);
    PCDataHandle handle;
    // This question is never reached, so the run completes and `asked` tells how many there are to
    // interrupt.
    Interrupter patient(1 << 30, false);
    ASSERT_EQ(Factory().initializePCData(handle, points, true, &patient), ErrorCode::Success);
    Factory().destroyPCData(handle);
    EXPECT_GT(patient.asked, 100);
    for (int question = 0; question < patient.asked; ++question) {
        for (const bool throws : {false, true}) {
            Interrupter host(question, throws);
            // Stays `Failed` if the call throws, so the check below then demands a handle without
            // data.
            ErrorCode result = ErrorCode::Failed;
            bool isHeard = false;
            try {
                result = Factory().initializePCData(handle, points, true, &host);
            } catch (const std::runtime_error&) {
                isHeard = true;
            }
            EXPECT_EQ(isHeard, throws) << question;
            EXPECT_EQ(handle.getImp() != nullptr, result == ErrorCode::Success);
            // Further on a cancellation may come too late to matter, and success is accepted as
            // well, as long as the handle agrees with the result.
            if (!throws && question < 100) {
                EXPECT_EQ(result, ErrorCode::Cancelled);
            }
            // Each round has to start from an empty handle, or data left by a late success would
            // hide a later failure.
            Factory().destroyPCData(handle);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko
