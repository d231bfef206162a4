#pragma once

#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"
#include "norvane/Export.h"

namespace Norvane::Ko {

class Progress;

/// Finds planes by growing them over a grid: from the flat patch within one cell to the cells around it, as
/// long as points lie on the plane. Faces with too few points in each cell are found with larger ones. With
/// `useNormals` their normals must fit, too; the data must be prepared then.
class NORVANE_API AutoPlaneDetectHandle {
public:
    /// Replaces `planes` by all planes of the data, the largest first. The same data gives the same planes.
    /// Failed when there is none, InvalidInput for fewer than 4 points; when Cancelled, the planes found
    /// until then remain.
    static ErrorCode DetectAll(PCDataBase& data, const AutoPlaneOption& option, bool useNormals,
                               std::vector<PlaneInfo>& planes, Progress& progress);

    /// Grows one plane from the surroundings of `point`. Appends its points, and sets centre and normal
    /// unless it is too small for the option; then there are no points. Failed for a point outside of the
    /// data.
    static ErrorCode ExtendOnePlane(PCDataBase& data, const AutoPlaneOption& option, const RyGePoint3d& point,
                                    const RyGeVector3d& normal, bool useNormals, PlaneInfo& plane,
                                    Progress& progress);
};

}  // namespace Norvane::Ko
