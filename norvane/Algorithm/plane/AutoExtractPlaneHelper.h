#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"
#include "norvane/Export.h"

namespace Norvane::Ko {

class Progress;

/// Finds planes of which the points lie within given distances.
class NORVANE_API AutoExtractPlaneHelper {
public:
    /// How far points may be off their plane, as a root mean square, to count as flat. 0 at first: none are.
    void SetPlanarTol(double distance) { flatness_ = distance; }
    double GetPlanarTol() const { return flatness_; }
    /// How far a point on a plane may lie from it.
    void SetPointOnPlaneThreshDistance(double distance) { onPlane_ = distance; }
    double GetPointOnPlaneThreshDistance() const { return onPlane_; }
    /// The angle between planes that count as the same; the answer is twice the tangent of its half. No
    /// effect on the planes found, which grow one at a time.
    void SetCoplanarTol(double degrees);
    double GetCoplanarTol() const { return coplanar_; }

    /// Replaces `planes` by all planes of the data, the largest first. With `refine` a plane must have more
    /// than `minPoints` points and be flat as a whole. The same data gives the same planes. Success also when
    /// there is none; when Cancelled, the planes found until then remain.
    ErrorCode ExtractPlane(PCDataBase& data, std::vector<PlaneInfo>& planes, Progress& progress, bool refine,
                           std::size_t minPoints) const;

    /// The plane through `seed`. Failed when the surface isn't flat there, InvalidInput when there are no
    /// points around.
    ErrorCode ExtractPlane(PCDataBase& data, const RyGePoint3d& seed, PlaneInfo& plane) const;

private:
    bool isFlat(const PlaneInfo& plane) const;

    double flatness_ = 0.0;
    double onPlane_ = 0.0;
    double coplanar_ = 0.0;
};

}  // namespace Norvane::Ko
