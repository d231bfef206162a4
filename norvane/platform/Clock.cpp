/*
 * Reads a steady clock for measuring durations and the system clock for local date and time.
 */
#include "norvane/platform/Clock.h"

#include <chrono>

namespace Norvane::Ko::detail {

double SteadyMilliseconds()
{
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration<double, std::milli>(now).count();
}

std::tm LocalTime()
{
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    // Fills the caller's own structure rather than a shared one.
    localtime_r(&now, &local);
    return local;
}

}  // namespace Norvane::Ko::detail
