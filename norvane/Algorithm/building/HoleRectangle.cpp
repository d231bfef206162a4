/*
 * Boxes a rim along several candidate directions and picks one of the boxes. The directions come
 * from the straight pieces of the rim, longest first, with the x axis last. This order carries the
 * preference: the first box at most 10 % larger than the smallest wins, so a long piece decides
 * unless its box is clearly too large.
 */
#include "norvane/Algorithm/building/HoleRectangle.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "norvane/Algorithm/plane/BoundarySegments.h"

namespace Norvane::Ko::detail {

namespace {

RyGeVector2d DirectionOf(const RyGeSegment2d& segment)
{
    // The cosine of some 11.5 degrees: (0.99, 0.14) becomes (1, 0), while (0.95, 0.31) stays as it
    // is.
    constexpr double nearlyParallel = 0.98;
    const RyGeVector2d direction = (segment.endPoint() - segment.startPoint()).normalizeInPlace();
    if (direction.x > nearlyParallel) return {1, 0};
    if (direction.y > nearlyParallel) return {0, 1};
    return direction;
}

/// The smallest rectangle around the rim with sides along `axis`.
HoleRectangle RectangleAround(const std::vector<RyGePoint2d>& rim, const RyGeVector2d& axis)
{
    const RyGeVector2d across = {-axis.y, axis.x};
    const auto along = [&](const RyGePoint2d& p) { return axis.dotProduct(p.asVector()); };
    const auto beside = [&](const RyGePoint2d& p) { return across.dotProduct(p.asVector()); };
    const auto [left, right] = std::ranges::minmax(rim, {}, along);
    const auto [bottom, top] = std::ranges::minmax(rim, {}, beside);
    HoleRectangle rectangle;
    rectangle.axis = axis;
    rectangle.width = along(right) - along(left);
    rectangle.height = beside(top) - beside(bottom);
    // The middles are measured along the turned axes. With axis (0, 1) and a rim over x 2 to 6 and
    // y 1 to 3 they are 2 and -4, which gives the centre (4, 2).
    rectangle.centre = RyGePoint2d{} + 0.5 * (along(left) + along(right)) * axis +
                       0.5 * (beside(bottom) + beside(top)) * across;
    return rectangle;
}

}  // namespace

std::optional<HoleRectangle> FitHoleRectangle(const std::vector<RyGePoint2d>& rim, double spacing)
{
    // Where points lie far apart, the longest line may run across the hole, and its rectangle is far too
    // large.
    constexpr double largestExcess = 1.1;
    std::vector<RyGeSegment2d> sides = ExtractBoundarySegments(rim, {.spacing = spacing});
    if (sides.empty()) return {};
    std::ranges::stable_sort(sides, std::greater(), [](const RyGeSegment2d& side) {
        return side.startPoint().distanceTo(side.endPoint());
    });
    std::vector<HoleRectangle> rectangles;
    for (const RyGeSegment2d& side : sides)
        rectangles.push_back(RectangleAround(rim, DirectionOf(side)));
    rectangles.push_back(RectangleAround(rim, {1, 0}));  // most openings are level
    const auto area = [](const HoleRectangle& rectangle) { return rectangle.width * rectangle.height; };
    const double smallest = area(*std::ranges::min_element(rectangles, {}, area));
    // Areas of 12, 10.5 and 10 in this order give the second, as the limit is 11. The smallest
    // meets its own limit, so the search finds one.
    return *std::ranges::find_if(rectangles, [&](const HoleRectangle& rectangle) {
        return area(rectangle) <= largestExcess * smallest;
    });
}

}  // namespace Norvane::Ko::detail
