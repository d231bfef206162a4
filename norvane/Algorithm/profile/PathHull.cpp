#include "norvane/Algorithm/profile/PathHull.h"

#include <cmath>

namespace hull {

namespace {

/// Whether `b` is no corner any more on a counterclockwise way from `a` to `c`.
bool IsPassed(const RyGePoint2d& a, const RyGePoint2d& b, const RyGePoint2d& c)
{
    const RyGeVector2d toB = b - a, onwards = c - b;
    const double turn = toB.x * onwards.y - toB.y * onwards.x;
    return turn < 0.0 || (turn == 0.0 && toB.dotProduct(onwards) >= 0.0);
}

}  // namespace

void PathHull::reserve(const std::vector<RyGePoint2d>& polyline, std::size_t mostPoints)
{
    polyline_ = &polyline;
    corners_.resize(2 * mostPoints + 3);
    history_.reserve(mostPoints);
}

void PathHull::start(std::size_t first, std::size_t second)
{
    history_.clear();
    bottom_ = top_ = static_cast<Place>(corners_.size() / 2);
    corners_[top_] = static_cast<Place>(first);
    enclose(second, bottom_, top_);
}

void PathHull::enclose(std::size_t point, Place bottom, Place top)
{
    history_.push_back({bottom_, top_, corners_[bottom - 1], corners_[top + 1]});
    bottom_ = bottom - 1;
    top_ = top + 1;
    corners_[bottom_] = corners_[top_] = static_cast<Place>(point);
}

void PathHull::add(std::size_t next)
{
    const RyGePoint2d& p = (*polyline_)[next];
    Place bottom = bottom_, top = top_;
    while (top > bottom && IsPassed(cornerAt(top - 1), cornerAt(top), p))
        --top;
    while (top > bottom && IsPassed(p, cornerAt(bottom), cornerAt(bottom + 1)))
        ++bottom;
    const bool isInside = bottom == bottom_ && top == top_;
    if (!isInside) enclose(next, bottom, top);
}

void PathHull::cutBackTo(std::size_t corner)
{
    for (; corners_[top_] != corner && !history_.empty(); history_.pop_back()) {
        const Change& change = history_.back();
        corners_[bottom_] = change.belowBottom;
        corners_[top_] = change.aboveTop;
        bottom_ = change.bottom;
        top_ = change.top;
    }
}

std::size_t PathHull::farthestFrom(const Chord& chord) const
{
    constexpr std::size_t fewCorners = 8;
    const auto heightOf = [&](std::size_t i) { return chord.measure(cornerAt(i)); };
    if (top_ - bottom_ <= fewCorners) {
        std::size_t farthest = bottom_;
        for (std::size_t i = bottom_ + 1; i < top_; ++i) {
            if (std::abs(heightOf(i)) > std::abs(heightOf(farthest))) farthest = i;
        }
        return corners_[farthest];
    }
    // Around the hull the height above the line rises on one stretch and falls on the other. The last corner
    // lies on one of them, and `goesOn` tells whether corner `i` does, too.
    const bool rises = heightOf(bottom_) >= heightOf(top_ - 1);
    const auto goesOn = [&](std::size_t i) { return (heightOf(i + 1) >= heightOf(i)) == rises; };
    std::size_t low = bottom_, high = top_ - 1, middle = low;
    while (low < high) {
        middle = (low + high) / 2;
        if (!goesOn(middle)) break;
        if ((heightOf(middle + 1) >= heightOf(low)) == rises) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    // The other stretch begins at one extreme, before `middle`, and ends at the opposite one.
    std::size_t end = middle;
    while (low < end) {
        const std::size_t i = (low + end) / 2;
        if (goesOn(i)) {
            low = i + 1;
        } else {
            end = i;
        }
    }
    while (middle < high) {
        const std::size_t i = (middle + high) / 2;
        if (goesOn(i)) {
            high = i;
        } else {
            middle = i + 1;
        }
    }
    return corners_[std::abs(heightOf(low)) > std::abs(heightOf(middle)) ? low : middle];
}

}  // namespace hull
