#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/outofcore/KdTree.h"

namespace Norvane::Ko::detail {

/// The neighbours of one point after the other among those on disk. Points that coincide with it are none.
class DiskNeighbourhood {
public:
    static constexpr std::size_t neighbourCount = 10;

    DiskNeighbourhood() = default;
    /// Borrows the tree.
    explicit DiskNeighbourhood(KdTree& tree) : tree_(&tree) {}

    /// Finds the nearest neighbours of `p`; `count` of them, at least `neighbourCount`, for a fit.
    void moveTo(const Point3d& p, std::size_t count = neighbourCount);
    /// In which they lie, if any.
    const std::optional<ScanLine>& line() const { return line_; }
    /// Adds points on the lines next to that in which the neighbours lie. What `nextLines` remembers of
    /// points nearby saves time.
    void reachNextLines(NextLines& nextLines);

    /// Nearest first, what was added last.
    const std::vector<RyGePoint3d>& positions() const { return positions_; }
    /// The numbers of `neighbourCount` points or, among few, of all others. Points on the next lines take the
    /// places of the farthest.
    const std::vector<std::size_t>& numbers() const { return numbers_; }

private:
    KdTree* tree_ = nullptr;
    /// Where it was last, and with how many neighbours: thousands of points in one place share theirs.
    std::optional<RyGePoint3d> place_;
    std::size_t count_ = 0;
    std::vector<KdPoint> found_;
    std::vector<RyGePoint3d> positions_;
    std::vector<std::size_t> numbers_;
    std::optional<ScanLine> line_;
};

}  // namespace Norvane::Ko::detail
