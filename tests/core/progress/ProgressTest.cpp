/*
 * Checks how progress made in nested parts reaches the host as one number between 0 and 1. A whole
 * passes on its value to a callback, and a part covers a share of its parent, starting where the
 * parent stands. Cancellation travels the other way, from the host to the parts. The fixture
 * connects a recorder to one whole, and the tests compare what it received.
 */
#include "norvane/core/progress/Progress.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/support/ProgressRecorder.h"

namespace Norvane::Ko {
namespace {

class ProgressTest : public testing::Test {
protected:
    ProgressTest() { whole.setCallback(&host); }

    // Before the first report this gives -1, which can't be mistaken for real progress.
    double reported() const { return host.values.empty() ? -1.0 : host.values.back(); }

    ProgressRecorder host;
    Progress whole;
};

TEST_F(ProgressTest, PartsMoveTheWholeByTheirWeight)
{
    whole.setProgress(0.1);
    Progress part, partOfPart;
    whole.createSubProgress(0.4, part);
    part.setProgress(0.5);
    // The part covers 0.1 to 0.5 of the whole, so its half is 0.1 + 0.4 * 0.5 = 0.3.
    EXPECT_DOUBLE_EQ(reported(), 0.3);
    part.createSubProgress(0.5, partOfPart);
    partOfPart.setProgress(0.6);
    // The inner part starts at 0.5 of its parent: 0.5 + 0.5 * 0.6 = 0.8 there, and 0.1 + 0.4 * 0.8
    // = 0.42 in the whole.
    EXPECT_DOUBLE_EQ(reported(), 0.42);

    // The next part begins where the last one would have ended.
    whole.createSubProgress(0.3, part);
    EXPECT_DOUBLE_EQ(reported(), 0.5);
    part.setProgress(0.5);
    EXPECT_DOUBLE_EQ(reported(), 0.65);
    // Values above 1 are cut to 1, but going back to a smaller value is allowed.
    whole.setProgress(1.7);
    EXPECT_EQ(reported(), 1.0);
    whole.setProgress(0.2);
    EXPECT_EQ(reported(), 0.2);
}

TEST_F(ProgressTest, PartsThatOutliveTheWholeAreSilent)
{
    Progress part;
    {
        Progress shortWhole;
        shortWhole.setCallback(&host);
        shortWhole.createSubProgress(0.5, part);
    }
    // The parent is gone by now, so the part must neither reach for it nor report to the host by
    // itself.
    part.setProgress(0.5);
    EXPECT_TRUE(host.values.empty());
}

TEST_F(ProgressTest, TickerReportsAHundredTimesAtMost)
{
    struct Case {
        std::uint64_t total;
        std::size_t reports;
    };
    // The last report comes at the end of the scope.
    for (const Case& c : {Case{0, 1}, Case{1, 2}, Case{7, 8}, Case{250, 85}, Case{100'000, 101}}) {
        SCOPED_TRACE(c.total);
        host.values.clear();
        {
            ProgressTicker ticker(whole, c.total);
            for (std::uint64_t i = 0; i < c.total; ++i)
                EXPECT_FALSE(ticker.tick(i));
        }
        EXPECT_EQ(host.values.size(), c.reports);
        EXPECT_TRUE(host.isComplete());
    }
}

TEST_F(ProgressTest, RemembersThatTheHostAskedToStop)
{
    struct AsksOnce final : IProgressCallback {
        // Says yes to the second question only. A later yes can therefore come just from memory,
        // because asking again would give no.
        bool isCancelled() override { return ++questions == 2; }
        void setProgress(double) override {}
        void setMessage(std::string) override {}
        void notify() override {}
        void setRemainingTime(double) override {}
        int questions = 0;
    } once;
    whole.setCallback(&once);
    Progress part(whole, 0.5);
    EXPECT_FALSE(part.isCancelled());
    EXPECT_TRUE(part.isCancelled());
    EXPECT_TRUE(part.isCancelled());
    EXPECT_TRUE(whole.isCancelled());
    whole.setCallback(&host);
    // A new callback starts without the old request to stop.
    EXPECT_FALSE(whole.isCancelled());
}

TEST_F(ProgressTest, EstimatesTheTimeThatRemains)
{
    RootProgress& root = whole.node().root();
    EXPECT_EQ(root.estimateRemaining(), 0.0);
    whole.setProgress(0.25);
    // With a quarter done, three times the elapsed time remains. The clock runs on between the
    // calls, so the estimate is held between a reading taken before it and one taken after it.
    const double before = root.elapsedSeconds(), remaining = root.estimateRemaining();
    EXPECT_GE(remaining, 3.0 * before);
    EXPECT_LE(remaining, 3.0 * root.elapsedSeconds());
}

}  // namespace
}  // namespace Norvane::Ko
