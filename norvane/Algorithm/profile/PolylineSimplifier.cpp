#include "norvane/Algorithm/profile/PolylineSimplifier.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>

namespace hull {

namespace {

/// Finds the points to be kept of a polyline.
class Splitter {
public:
    /// The hulls are those of the parts before and behind the middle of a stretch.
    Splitter(const std::vector<RyGePoint2d>& points, double tolerance, PathHull& before, PathHull& behind)
        : points_(points), tolerance_(tolerance), isKey_(points.size()), before_(before), behind_(behind)
    {
        before_.reserve(points, points.size() / 2 + 1);
        behind_.reserve(points, points.size() / 2 + 1);
    }

    /// Whether each point is kept.
    const std::vector<bool>& keys()
    {
        isKey_.front() = isKey_.back() = true;
        open_ = {{0, points_.size() - 1}};
        while (!open_.empty()) {
            const Stretch stretch = open_.back();
            open_.pop_back();
            split(stretch);
        }
        return isKey_;
    }

private:
    struct Stretch {
        std::size_t first, last;
    };

    /// Splits a stretch, and on and on the part of it around its middle. The hulls of both sides of the
    /// middle serve all these; the parts that are cut off, none of them longer than half of it, get their
    /// own.
    void split(Stretch stretch)
    {
        constexpr std::size_t fewPoints = 8;
        std::optional<std::size_t> middle;
        while (true) {
            const Chord chord(points_[stretch.first], points_[stretch.last]);
            std::optional<std::size_t> corner;
            if (stretch.last - stretch.first >= fewPoints) {
                if (!middle) middle = buildHulls(stretch);
                corner = cornerFarFrom(chord);
            }
            if (!corner) {
                // A path that crosses itself may leave points outside of its hulls.
                corner = middle = pointFarFrom(chord, stretch);
                if (!corner) return;
            }
            isKey_[*corner] = true;
            const Stretch front = {stretch.first, *corner}, rear = {*corner, stretch.last};
            if (*corner > *middle) {
                behind_.cutBackTo(*corner);
                open_.push_back(rear);
                stretch = front;
                continue;
            }
            if (*corner < *middle) {
                before_.cutBackTo(*corner);
            } else {
                middle.reset();
            }
            open_.push_back(front);
            stretch = rear;
        }
    }

    /// Answers the point in the middle, from which both hulls start.
    std::size_t buildHulls(const Stretch& stretch)
    {
        const std::size_t middle = stretch.first + (stretch.last - stretch.first) / 2;
        before_.start(middle, middle - 1);
        for (std::size_t i = middle - 1; i > stretch.first;)
            before_.add(--i);
        behind_.start(middle, middle + 1);
        for (std::size_t i = middle + 1; i < stretch.last;)
            behind_.add(++i);
        return middle;
    }

    bool isTooFar(const Chord& chord, double measure) const
    {
        return measure * measure > chord.squaredLength() * tolerance_;
    }

    /// The corner of the hulls farthest from the chord, if it is farther than allowed.
    std::optional<std::size_t> cornerFarFrom(const Chord& chord) const
    {
        const std::size_t before = before_.farthestFrom(chord), behind = behind_.farthestFrom(chord);
        const double toBefore = std::abs(chord.measure(points_[before])),
                     toBehind = std::abs(chord.measure(points_[behind]));
        if (!isTooFar(chord, std::max(toBefore, toBehind))) return std::nullopt;
        return toBefore > toBehind ? before : behind;
    }

    /// The same for the inner points themselves.
    std::optional<std::size_t> pointFarFrom(const Chord& chord, const Stretch& stretch) const
    {
        std::size_t farthest = stretch.first;
        double largest = 0.0;
        for (std::size_t i = stretch.first + 1; i < stretch.last; ++i) {
            const double measure = std::abs(chord.measure(points_[i]));
            if (measure <= largest) continue;
            largest = measure;
            farthest = i;
        }
        return isTooFar(chord, largest) ? std::optional(farthest) : std::nullopt;
    }

    const std::vector<RyGePoint2d>& points_;
    double tolerance_;
    std::vector<bool> isKey_;
    std::vector<Stretch> open_;
    PathHull &before_, &behind_;
};

}  // namespace

bool PolylineSimplifier::DP()
{
    keys.clear();
    if (points.size() < 2) return false;
    if ((points.back() - points.front()).lengthSquared() < coincidence)
        throw L"PolylineSimplifier::DP failed: Start and end points are equal or at a distance < epsilon\n";

    Splitter splitter(points, tolerance, before_, behind_);
    const std::vector<bool>& isKey = splitter.keys();
    keys.reserve(static_cast<std::size_t>(std::ranges::count(isKey, true)));
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (isKey[i]) keys.push_back(&points[i]);
    }
    return true;
}

}  // namespace hull
