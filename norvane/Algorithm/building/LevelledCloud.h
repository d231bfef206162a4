#pragma once

#include <cstddef>
#include <memory>

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/grids/PCXYZSpace.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

/// A copy of a cloud, turned so that its up direction is +Z.
struct LevelledCloud {
    /// The axes of the copy in the world. Both have the same origin.
    PlaneFrame frame;
    std::unique_ptr<PCDataDefault> data;
    /// The box of the copy without stray points far outside.
    BBox box;

    double heightOf(int point) const { return data->getPoints()[point].z; }
    /// Lays cells over the box and one more on each side. Where that takes too many, the cells become larger.
    void buildGrid(double spacing, double cellSizeInSpacings, PCXYZSpace& grid) const;
};

/// InvalidInput for an up direction without length; `cloud` then stays as it was.
ErrorCode RotateCloudToUp(PCDataBase& data, const RyGeVector3d& up, LevelledCloud& cloud, Progress& progress);

/// The mean spacing of the points, in which all distances in buildings are measured, from `samples` of them.
/// 0 when there is none: without data, for fewer than 2 points, and when all coincide or some are no numbers.
double SpacingInBuilding(PCDataBase* data, std::size_t samples = 1000);

/// How far apart the points lie where a scanner saw a surface from afar or set them in lines. The mean
/// `spacing` where they are spread evenly. Only the densest `share` of the points counts: views are sparse.
double LargestSpacingInBuilding(PCDataBase& data, double spacing, double share = 1.0);
/// Gaps up to so many of these spacings are no openings: lines are the farthest apart where a scanner on
/// wheels passed only once.
inline constexpr double widestGapInSpacings = 5.0;

}  // namespace Norvane::Ko::detail
