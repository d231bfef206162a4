#include "norvane/core/diagnostics/MyTimer.h"

#include "norvane/platform/Clock.h"

namespace {

std::uint32_t CurrentTick()
{
    return static_cast<std::uint32_t>(static_cast<std::uint64_t>(Norvane::Ko::detail::SteadyMilliseconds()));
}

}  // namespace

void MyTimer::start()
{
    startTick = CurrentTick();
}

void MyTimer::stop()
{
    stopTick = CurrentTick();
}

double MyTimer::elapsedTime()
{
    // Unsigned, so that the difference is right even when the clock began again in between.
    return elapsed = (stopTick - startTick) / 1000.0;
}
