#pragma once

#include <span>

#include "norvane/api/PointData.h"

namespace Norvane::Ko::detail {

/// The records of all points, for loops over many of them. They are built on first use.
inline std::span<PCPoint> RecordsOf(PCDataBase& data)
{
    if (data.size() == 0) return {};
    return {&data.getPCPoint(0), data.size()};
}

}  // namespace Norvane::Ko::detail
