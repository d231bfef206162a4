#pragma once

#include <ctime>

namespace Norvane::Ko::detail {

/// Milliseconds since some fixed moment; the clock never goes back.
double SteadyMilliseconds();

/// Date and time of day where the program runs.
std::tm LocalTime();

}  // namespace Norvane::Ko::detail
