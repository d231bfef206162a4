#include "norvane/platform/Clock.h"

#include <chrono>

namespace Norvane::Ko::detail {

double SteadyMilliseconds()
{
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration<double, std::milli>(now).count();
}

}  // namespace Norvane::Ko::detail
