#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

namespace Norvane::Ko::detail {

/// The value below which `share` of all lie, from 0 to 1; 0 without values.
template <class Value>
Value QuantileOf(std::vector<Value> values, double share)
{
    if (values.empty()) return {};
    const auto place = static_cast<std::size_t>(share * static_cast<double>(values.size()));
    const auto at = values.begin() + static_cast<std::ptrdiff_t>(std::min(place, values.size() - 1));
    std::ranges::nth_element(values, at);
    return *at;
}

/// Of an even number of values, the upper one in the middle.
template <class Value>
Value MedianOf(std::vector<Value> values)
{
    return QuantileOf(std::move(values), 0.5);
}

}  // namespace Norvane::Ko::detail
