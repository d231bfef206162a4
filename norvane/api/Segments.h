#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/api/PointData.h"

namespace Norvane::Ko {

struct SegmentOption {
    /// Has no effect.
    bool flag = false;
    /// Largest angle in degrees between the normals of neighbouring points of one segment.
    double angle = 10.0;
};

NORVANE_API SegmentOption defaultSegmentOption();

// Both operations append new point data for each segment, which the host destroys through `PCDataFactory`.
// They answer `Failed` for data that can't be prepared, and Success also when no segment is large enough.

/// Splits the data where its surface bends sharply. A segment has more than 20 points, and more than a
/// thousandth of all; the flattest one comes first. Both faces of a wall come apart where it is thicker than
/// two point spacings. Normals that `CalcNormals` found before make no difference.
NORVANE_API ErrorCode SegmentPoints(PCDataHandle& handle, const SegmentOption& option,
                                    std::vector<PCDataHandle>& segments, IProgressCallback* callback);

/// Splits the data where the surface changes its type: bent like a ball, like a saddle, or hardly in at least
/// one direction. A ball wider than some 270 mean point spacings counts as flat. Looks at about a thousand
/// neighbours of each point and so takes far longer than `SegmentPoints`. A segment has more than 20 points,
/// and more than a tenth of all. The option has no effect. `Failed` also for data that is not in memory.
NORVANE_API ErrorCode SegmentPoints_Diff(PCDataHandle& handle, const SegmentOption& option,
                                         std::vector<PCDataHandle>& segments, IProgressCallback* callback);

}  // namespace Norvane::Ko
