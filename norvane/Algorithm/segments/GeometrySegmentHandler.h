#pragma once

#include <vector>

#include "norvane/Algorithm/segments/RegionGrowing.h"
#include "norvane/api/PointData.h"

/// Splits point data into smooth regions.
class GeometrySegmentHandler {
public:
    virtual ~GeometrySegmentHandler() = default;

    /// Grows regions over the nearest neighbours of their points, as long as neighbouring normals enclose no
    /// more than `angle` radians, whichever side they point to, and no neighbour lies behind. Begins where
    /// the surface is flattest. Appends every region, single points too.
    Norvane::Ko::ErrorCode GrowRegionsByNormals(Norvane::Ko::PCDataBase& data, double angle,
                                                std::vector<Norvane::Ko::detail::Region>& regions,
                                                Norvane::Ko::Progress& progress);
};
