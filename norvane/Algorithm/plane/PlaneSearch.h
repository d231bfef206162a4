#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/fitting/PlaneSums.h"
#include "norvane/core/grids/PCXYZSpace.h"

namespace Norvane::Ko {

class Progress;

namespace detail {

/// Finds planes by growing them over a grid: from the flat patch within one cell to the cells around it.
///
/// However far a point may lie from its plane, most lie no farther off than the noise of the scan. These
/// alone tell where a plane is, since a wider slab climbs from the head of a window into the ceiling. Walls
/// bulge, though: so a plane also takes up what continues it without a step.
class PlaneSearch {
public:
    struct Rules {
        /// The largest distance of a point from its plane.
        double distance = 0.0;
        /// Fewest points, close together, from which a plane is grown.
        std::size_t fewestSeedPoints = 10;
        /// The largest angle between the normals of a plane and of its points, as a cosine. Without it the
        /// normals of the points, which take long to find, don't count.
        std::optional<double> cosine = {};
    };

    PlaneSearch(PCDataBase& data, const Rules& rules);

    /// Appends all planes of more than `minSize` points, the largest first. Small cells tell faces apart that
    /// lie close together, but hold too few points of those far from the scanner; among what is left for
    /// larger cells, planes need more than `worthwhile` points. When Cancelled, the planes found until then
    /// are appended.
    ErrorCode findAll(double minSize, double worthwhile, std::vector<PlaneInfo>& planes, Progress& progress);

    /// The plane through the point nearest to `p`. Failed when the surface isn't flat there, InvalidInput
    /// when there are no points around.
    ErrorCode findAt(const RyGePoint3d& p, PlaneInfo& plane);

    /// Grows a plane that is known from the surroundings of `pick`: appends its points, and sets centre and
    /// normal. The pick lies as near to the plane as its points do; Failed when it is clearly outside of the
    /// data.
    ErrorCode extend(const RyGePoint3d& pick, PlaneInfo& plane, Progress& progress);

private:
    struct Source {
        const PCIndexGrid* cell;
        std::size_t count;
    };
    /// A plane that takes up points.
    struct Growth {
        RyGePoint3d centre;
        RyGeVector3d normal;
        std::vector<int> indices = {};
        /// Of its points in each cell, so that it can grow on from there among larger cells.
        std::vector<RyGePoint3d> middles = {};
        PlaneSums sums = {};
        std::size_t pointsSinceFit = 0;
        /// Where it took them from.
        std::vector<Source> sources = {};

        double offsetOf(const RyGePoint3d& p) const { return (p - centre).dotProduct(normal); }
        /// Fits the plane to all its points again when there are more than so many new ones.
        void refitAfter(std::size_t newPoints);
    };
    void buildGrid();
    void removeMisses();
    double wayToNextLine();
    double exactness();
    /// Makes the cells larger for the points left over, so that more of them can hold a seed. False when at
    /// most `wanted` points would gain.
    bool widenCells(double wanted);

    std::vector<int> pointsAround(const RyGePoint3d& p, std::size_t mostPerCell);
    RyGePoint3d onSurface(const RyGePoint3d& pick, const RyGeVector3d& normal);
    std::vector<RyGePoint3d> pointsAt(const std::vector<int>& indices) const;
    bool hasRoomForSeed(const PCIndexGrid& cell) const;
    std::vector<std::size_t> pointsOfSeed(const std::vector<int>& indices) const;
    bool fitAround(std::size_t start, const std::vector<RyGePoint3d>& points, Growth& plane) const;
    bool findSeed(PCIndexGrid& cell, Growth& plane) const;
    /// Whether the normal of a point, if it counts, is that of the plane.
    bool fits(const Growth& plane, int i) const;

    ErrorCode findPlanes(double minSize, Progress& progress);
    /// Lets the plane take up points from the cells around its own and on from there.
    ErrorCode grow(Growth& plane, Progress& progress);
    ErrorCode growOn(Growth& plane, Progress& progress);
    void addPoints(PCIndexGrid& cell, const RyGePoint3d& beside, Growth& plane) const;
    void take(PCIndexGrid& cell, const std::vector<std::size_t>& positions, Growth& plane) const;
    bool isLayerBeside(const PCIndexGrid& cell, const Growth& plane) const;
    bool isPlane(Growth& plane) const;
    bool fillsItsCells(Growth& plane, std::vector<int>& beside) const;
    void giveBack(const Growth& plane);
    PlaneInfo toPlaneInfo(const Growth& plane) const;

    PCDataBase& data_;
    PointAccess points_;
    Rules rules_;
    PCXYZSpace grid_;
    /// Whether the scanner has set the points in lines that lie far apart.
    bool inLines_ = false;
    /// How far points lie from a flat surface because of noise.
    double exactness_ = 0.0;
    /// Some points of the whole scan.
    std::vector<RyGePoint3d> sample_;
    std::vector<Growth> found_;
};

}  // namespace detail
}  // namespace Norvane::Ko
