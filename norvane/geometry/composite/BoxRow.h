#pragma once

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

private:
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
