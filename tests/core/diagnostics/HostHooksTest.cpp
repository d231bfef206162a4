/*
 * Checks the hooks a host can set, namely log sinks and a geometry debugger, and the timer. Sinks
 * form an ordered list that may hold duplicates, while only the latest debugger is kept. The hooks
 * are global, so each test removes what was installed.
 */
#include <gtest/gtest.h>

#include <vector>

#include "norvane/core/diagnostics/GeometryDebugger.h"
#include "norvane/core/diagnostics/KoComposeLogger.h"
#include "norvane/core/diagnostics/MyTimer.h"

namespace {

using Norvane::Ko::KoLogger;

std::vector<const KoLogger*> calls;

struct Sink final : KoLogger {
    void log(void*) override { calls.push_back(this); }
};

// Installed during static initialisation, whose order across source files isn't fixed, so the list
// of sinks must be usable before then.
Sink early;
/// A host may install its sinks before its own start-up is over.
const bool earlyIsInstalled = KoLogger::installLogger(&early);

TEST(KoLogger, PassesEntriesToItsSinksInTheirOrder)
{
    Sink a, b;
    EXPECT_TRUE(KoLogger::installLogger(&a));
    EXPECT_TRUE(KoLogger::installLogger(&b));
    // A second install adds another entry, and uninstalling removes the first one: early, a, b, a
    // becomes early, b, a.
    EXPECT_TRUE(KoLogger::installLogger(&a));
    KoLogger::uninstallLogger(&a);
    KoComposeLogger::instance().log(nullptr);
    EXPECT_TRUE(earlyIsInstalled);
    EXPECT_EQ(calls, (std::vector<const KoLogger*>{&early, &b, &a}));

    KoLogger::uninstallLogger(&a);
    // Uninstalling a sink that is no longer listed does nothing.
    KoLogger::uninstallLogger(&a);
    KoLogger::uninstallLogger(&b);
    KoLogger::uninstallLogger(&early);
    EXPECT_TRUE(KoComposeLogger::instance().sinks.empty());
}

TEST(GeometryDebugger, OneIsKept)
{
    using namespace Norvane::Ko;
    int first, second;
    // Plain integers serve as distinct addresses; the test compares only the pointers.
    installGeometryDebugger(reinterpret_cast<IGeometryDebugger*>(&first));
    installGeometryDebugger(reinterpret_cast<IGeometryDebugger*>(&second));
    EXPECT_EQ(detail::InstalledGeometryDebugger(), reinterpret_cast<IGeometryDebugger*>(&second));
    uninstallGeometryDebugger();
    EXPECT_EQ(detail::InstalledGeometryDebugger(), nullptr);
}

TEST(MyTimer, CountsAcrossTheWrapOfItsClock)
{
    MyTimer timer;
    // The start lies 296 ticks before the unsigned counter wraps and the stop 300 after it.
    // Unsigned subtraction gives 596 ticks, or 0.596 s. elapsedTime also stores its result in
    // elapsed.
    timer.startTick = -296U;
    timer.stopTick = 300;
    EXPECT_DOUBLE_EQ(timer.elapsedTime(), 0.596);
    EXPECT_DOUBLE_EQ(timer.elapsed, 0.596);

    timer.start();
    timer.stop();
    EXPECT_GE(timer.elapsedTime(), 0.0);
    EXPECT_LT(timer.elapsed, 3600.0);
    timer.Reset();
    EXPECT_EQ(timer.elapsed, 0.0);
}

}  // namespace
