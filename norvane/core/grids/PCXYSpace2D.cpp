/*
 * Runs plane points through the grid of columns by giving them all the height 0, and drops that
 * height again when it answers with corners or lengths.
 */
#include "norvane/core/grids/PCXYSpace2D.h"

using namespace Norvane::Ko;

namespace {

/// The points at height 0.
struct LevelPoints {
    // Only a reference, so the list must outlive this view.
    const std::vector<RyGePoint2d>& points;

    RyGePoint3d operator[](std::size_t i) const { return {points[i].x, points[i].y, 0.0}; }
};

RyGePoint2d WithoutHeight(const RyGePoint3d& p)
{
    return {p.x, p.y};
}

}  // namespace

void PCXYSpace2D::BuildGrid(const std::vector<RyGePoint2d>& points, double cellSize)
{
    const LevelPoints level{points};
    BBox box = detail::BoxOfPoints(level, points.size());
    // The box starts out flat at height 0, and a point on its border is in no cell. Growing it
    // makes room around that height, too.
    box.grow(cellSize + detail::gridMargin);
    build(level, points.size(), box, cellSize);
}

RyGePoint2d PCXYSpace2D::GetBoundDimension() const
{
    const RyGeVector3d sides = GetBoundingBox().sides();
    return {sides.x, sides.y};
}

RyGePoint2d PCXYSpace2D::GetBoundingMin() const
{
    return WithoutHeight(GetBoundingBox().orOrigin().minimum);
}

RyGePoint2d PCXYSpace2D::GetBoundingMax() const
{
    return WithoutHeight(GetBoundingBox().orOrigin().maximum);
}
