#pragma once

#include <cstddef>

#include "norvane/api/PointData.h"

namespace Norvane::Ko {

class PCDataDefault;
class Progress;

/// The data behind a handle, as it is. Null for an empty handle and for data that the library didn't make.
PCDataBase* GetPCData(PCDataHandle& handle);

/// The same, but null also for data that is not in memory, which knows no curvatures and no neighbours within
/// a radius.
PCDataDefault* GetInMemoryPCData(PCDataHandle& handle);

/// The data behind a handle with its bounds, an index for `k` neighbours and its normals, which are oriented
/// to one side when `orient` says so. Null when that fails. Data that is prepared already is answered
/// unchanged, whatever `k` it was prepared with. `plainPlaneFit` weighs all neighbours of a normal alike.
PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient = false,
                              std::size_t k = 10, bool plainPlaneFit = true);

}  // namespace Norvane::Ko
