#pragma once

#include <cmath>

namespace Norvane::Ko::detail {

/// Whether a value can be a coordinate: a number small enough that squared volumes, which fits of surfaces
/// ask for, are numbers too.
inline bool IsCoordinate(double value)
{
    return std::abs(value) <= 1e50;
}

}  // namespace Norvane::Ko::detail
