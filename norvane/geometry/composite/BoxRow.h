#pragma once

#include <queue>
#include <vector>

#include "norvane/geometry/kernel/BBox.h"

namespace Norvane::Ko::detail {

/// The boxes of curves that follow one another. Those that meet another box are found in logarithmic time, as
/// long as neighbours in the row are neighbours in space.
class BoxRow {
public:
    explicit BoxRow(std::vector<BBox> boxes)
    {
        levels_.push_back(std::move(boxes));
        while (levels_.back().size() > 1) {
            const std::vector<BBox>& below = levels_.back();
            std::vector<BBox> level((below.size() + 1) / 2);
            for (std::size_t i = 0; i < below.size(); ++i)
                level[i / 2].join(below[i]);
            levels_.push_back(std::move(level));
        }
    }

    /// Calls visit(i) in ascending order for the boxes from `first` on that touch `box`.
    template <class Visit>
    void forEachTouching(const BBox& box, std::size_t first, const Visit& visit) const
    {
        if (!levels_.front().empty()) descend(levels_.size() - 1, 0, box, first, visit);
    }

    /// Calls visit(i, j) for boxes `i` of this row and `j` of the other one that are closer together than
    /// `distance`, the closest ones first. Each call answers the distance for those to come.
    template <class Visit>
    void forEachNearest(const BoxRow& other, double distance, const Visit& visit) const
    {
        std::priority_queue<Pair> pairs;
        const auto add = [&](const Place& a, const Place& b) {
            if (!has(a) || !other.has(b)) return;
            const double between = at(a).distanceTo(other.at(b));
            if (between < distance) pairs.push({between, a, b});
        };
        add(top(), other.top());
        while (!pairs.empty() && pairs.top().distance < distance) {
            const auto [between, a, b] = pairs.top();
            pairs.pop();
            if (a.level == 0 && b.level == 0) {
                distance = visit(a.i, b.i);
            } else if (a.level >= b.level) {
                add({a.level - 1, 2 * a.i}, b);
                add({a.level - 1, 2 * a.i + 1}, b);
            } else {
                add(a, {b.level - 1, 2 * b.i});
                add(a, {b.level - 1, 2 * b.i + 1});
            }
        }
    }

private:
    struct Place {
        std::size_t level, i;
    };
    struct Pair {
        double distance;
        Place a, b;
        bool operator<(const Pair& other) const { return distance > other.distance; }
    };

    Place top() const { return {levels_.size() - 1, 0}; }
    bool has(const Place& place) const { return place.i < levels_[place.level].size(); }
    const BBox& at(const Place& place) const { return levels_[place.level][place.i]; }

    template <class Visit>
    void descend(std::size_t level, std::size_t i, const BBox& box, std::size_t first,
                 const Visit& visit) const
    {
        if (i >= levels_[level].size() || (i + 1) << level <= first || !levels_[level][i].touches(box))
            return;
        if (level == 0) {
            visit(i);
            return;
        }
        descend(level - 1, 2 * i, box, first, visit);
        descend(level - 1, 2 * i + 1, box, first, visit);
    }

    std::vector<std::vector<BBox>> levels_;  // each box holds two of the level before
};

}  // namespace Norvane::Ko::detail
