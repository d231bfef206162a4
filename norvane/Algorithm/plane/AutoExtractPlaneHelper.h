#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"
#include "norvane/Algorithm/plane/TangentPlane.h"
#include "norvane/Export.h"
#include "norvane/core/grids/PCSpace.h"

namespace Norvane::Ko {

class Progress;

/// Finds planes by growing them over a grid, beginning in cells that are flat as a whole. A plane grows on
/// only through cells that belong to it altogether, or that it shares with another surface along it.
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

    /// Replaces `planes` by all planes of the data. With `refine` a plane must have more than `minPoints`
    /// points and be flat as a whole. The same data gives the same planes. Success also when there is none;
    /// when Cancelled, the planes found until then remain.
    ErrorCode ExtractPlane(PCDataBase& data, std::vector<PlaneInfo>& planes, Progress& progress, bool refine,
                           std::size_t minPoints) const;

    /// The plane through `seed`. Failed when the surface isn't flat there, InvalidInput when there are no
    /// points around.
    ErrorCode ExtractPlane(PCDataBase& data, const RyGePoint3d& seed, PlaneInfo& plane) const;

private:
    /// A plane that takes up points.
    struct Growth {
        TangentPlane plane;
        std::vector<RyGePoint3d> points = {};
        std::size_t pointsSinceFit = 0;
        /// Some points of the whole scan, when the plane shall end as soon as it turns out to bend, and the
        /// number of points at which to look next. Many planes may begin on a vault, and each would take up a
        /// large part of it before it is given up.
        const std::vector<RyGePoint3d>* scan = nullptr;
        std::size_t nextLook = 2000;
        /// Where the points come from, in their order.
        struct Source {
            PCGrid* cell;
            std::size_t count;
        };
        std::vector<Source> sources = {};
    };
    enum class Accept { MostOfCell, Anything };

    Growth makeGrowth() const;
    bool seed(PCGrid& cell, Growth& growth, std::size_t trials, Accept accept) const;
    ErrorCode extend(PCSpace& grid, int i, int j, int k, Growth& growth, Progress& progress) const;
    bool attachPoints(PCGrid& cell, Growth& growth) const;
    /// Moves the points of a cell that lie on the plane to it; answers how many.
    std::size_t takePoints(PCGrid& cell, Growth& growth) const;
    /// Puts the points of a plane that is none back into their cells.
    static void giveBack(const Growth& growth);

    double flatness_ = 0.0;
    double onPlane_ = 0.0;
    double coplanar_ = 0.0;
};

}  // namespace Norvane::Ko
