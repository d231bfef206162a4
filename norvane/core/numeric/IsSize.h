#pragma once

#include <cmath>

namespace Norvane::Ko::detail {

/// Whether a value can be the size of something: a positive number.
inline bool IsSize(double value)
{
    return std::isfinite(value) && value > 0.0;
}

}  // namespace Norvane::Ko::detail
