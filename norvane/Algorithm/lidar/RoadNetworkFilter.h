#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/RyArray.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Finds roads in a scan of the landscape: the work of `RoadNetworkFilteringEx`.
class NORVANE_API RoadNetworkFilter {
public:
    using Polylines = std::vector<RyArray<RyGePoint3d>>;

    explicit RoadNetworkFilter(const Norvane::Ko::RoadNetworkFilterOption& option) : option_(option) {}
    RoadNetworkFilter(const RoadNetworkFilter&) = default;
    RoadNetworkFilter& operator=(const RoadNetworkFilter&) = default;
    virtual ~RoadNetworkFilter() = default;

    /// Classifies the points, and replaces the lists by one polyline a line, which may be empty.
    Norvane::Ko::ErrorCode Extraction(Norvane::Ko::PCDataBase& data, Polylines& centerLines,
                                      Polylines& firstSideLines, Polylines& secondSideLines,
                                      Norvane::Ko::Progress& progress);

    /// Sets the class of every point on a curb to 3 and that of all others to 0. A curb is a row of points
    /// near the ground at a step of 4 to 35 cm.
    Norvane::Ko::ErrorCode PointWiseCurbDetection(Norvane::Ko::PCDataBase& data);

    /// Of the last successful search for lines; 0 before.
    int lineCount() const { return lineCount_; }
    int rasterRows() const { return rasterRows_; }
    int rasterColumns() const { return rasterColumns_; }

private:
    Norvane::Ko::ErrorCode RoughExtraction(Norvane::Ko::PCDataBase& data, Polylines& centerLines,
                                           Polylines& firstSideLines, Polylines& secondSideLines,
                                           Norvane::Ko::Progress& progress);

    Norvane::Ko::RoadNetworkFilterOption option_;
    int lineCount_ = 0, rasterRows_ = 0, rasterColumns_ = 0;
};
