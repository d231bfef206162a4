#pragma once

#include <cstddef>

#include "norvane/api/PointData.h"
#include "norvane/core/data/SurfaceNoise.h"

namespace Norvane::Ko {

class PCDataDefault;
class Progress;

/// The data behind a handle, as it is. Null for an empty handle and for data that the library didn't make.
PCDataBase* GetPCData(PCDataHandle& handle);

/// The same, but null also for data that is not in memory, which knows no curvatures and no neighbours within
/// a radius.
PCDataDefault* GetInMemoryPCData(PCDataHandle& handle);

/// The data behind a handle with its bounds, an index for 10 neighbours and its normals, which are oriented
/// to one side when `orient` says so. Null when that fails. Data that is prepared already is answered
/// unchanged.
PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient = false);

/// The same with an index for `k` neighbours and normals from just as many. `plainPlaneFit` weighs them all
/// alike.
PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient, std::size_t k,
                              bool plainPlaneFit = true);

/// How the points scatter about their surfaces.
detail::SurfaceNoise SurfaceNoiseOf(PCDataBase& data);

}  // namespace Norvane::Ko
