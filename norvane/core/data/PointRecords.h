#pragma once

#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

#include "norvane/api/PointData.h"

namespace Norvane::Ko::detail {

/// The records of all points, for loops over many of them. They are built on first use.
inline std::span<PCPoint> RecordsOf(PCDataBase& data)
{
    if (data.size() == 0) return {};
    return {&data.getPCPoint(0), data.size()};
}

/// Appends the class of each point. `Code` is any whole number.
template <class Code>
void AppendPointClasses(PCDataBase& data, std::vector<Code>& classes)
{
    classes.reserve(classes.size() + data.size());
    for (const PCPoint& record : RecordsOf(data))
        classes.push_back(record.classCode);
}

/// Whether each index of a host's list names a point of the data.
inline bool ArePoints(std::span<const int> indices, const PCDataBase& data)
{
    const std::size_t size = data.size();
    return std::ranges::all_of(indices,
                               [size](int i) { return i >= 0 && static_cast<std::size_t>(i) < size; });
}

}  // namespace Norvane::Ko::detail
