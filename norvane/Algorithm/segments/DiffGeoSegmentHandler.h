#pragma once

#include <vector>

#include "norvane/Algorithm/segments/RegionGrowing.h"
#include "norvane/api/PointData.h"

/// Splits point data into regions of one surface type.
class DiffGeoSegmentHandler {
public:
    virtual ~DiffGeoSegmentHandler() = default;

    /// Connects points no more than 3 mean spacings apart whose surfaces bend the same way once the noise is
    /// smoothed off. Appends every region, single points too. `Failed` for data that is not in memory.
    Norvane::Ko::ErrorCode GrowRegionsByCurvatureClass(Norvane::Ko::PCDataHandle& handle,
                                                       std::vector<Norvane::Ko::detail::Region>& regions,
                                                       Norvane::Ko::Progress& progress);
};
