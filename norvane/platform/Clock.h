#pragma once

namespace Norvane::Ko::detail {

/// Milliseconds since some fixed moment; the clock never goes back.
double SteadyMilliseconds();

}  // namespace Norvane::Ko::detail
