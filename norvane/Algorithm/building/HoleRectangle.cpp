#include "norvane/Algorithm/building/HoleRectangle.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/plane/BoundarySegments.h"

namespace Norvane::Ko::detail {

namespace {

RyGeVector2d DirectionOf(const RyGeSegment2d& segment)
{
    constexpr double nearlyParallel = 0.98;
    const RyGeVector2d direction = (segment.endPoint() - segment.startPoint()).normalizeInPlace();
    if (direction.x > nearlyParallel) return {1, 0};
    if (direction.y > nearlyParallel) return {0, 1};
    return direction;
}

}  // namespace

std::optional<HoleRectangle> FitHoleRectangle(const std::vector<RyGePoint2d>& rim, double spacing)
{
    const std::vector<RyGeSegment2d> sides = ExtractBoundarySegments(rim, {.spacing = spacing});
    if (sides.empty()) return {};
    const auto length = [](const RyGeSegment2d& side) {
        return side.startPoint().distanceTo(side.endPoint());
    };

    HoleRectangle rectangle;
    rectangle.axis = DirectionOf(*std::ranges::max_element(sides, {}, length));
    const RyGeVector2d across = {-rectangle.axis.y, rectangle.axis.x};
    const auto along = [&](const RyGePoint2d& p) { return rectangle.axis.dotProduct(p.asVector()); };
    const auto beside = [&](const RyGePoint2d& p) { return across.dotProduct(p.asVector()); };
    const auto [left, right] = std::ranges::minmax(rim, {}, along);
    const auto [bottom, top] = std::ranges::minmax(rim, {}, beside);
    rectangle.width = along(right) - along(left);
    rectangle.height = beside(top) - beside(bottom);
    rectangle.centre = RyGePoint2d{} + 0.5 * (along(left) + along(right)) * rectangle.axis +
                       0.5 * (beside(bottom) + beside(top)) * across;
    return rectangle;
}

}  // namespace Norvane::Ko::detail
