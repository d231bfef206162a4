#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// What lies in a cell of a grid, and a byte of flags for the algorithm that uses the grid.
template <class Entry>
class GridCell {
public:
    bool IsEmpty() const { return entries_.empty(); }
    /// Whether there are more than `n` entries.
    bool IsSolid(int n) const { return static_cast<std::ptrdiff_t>(entries_.size()) > n; }
    /// Whether there are enough entries to be more than noise.
    bool IsValid() const { return IsSolid(10); }

    void Reserve(std::size_t count) { entries_.reserve(count); }
    void PushBack(const Entry& entry) { entries_.push_back(entry); }
    void ClearPoints() { entries_.clear(); }
    /// Takes out the entries at `positions`, which ascend.
    void RemoveAt(const std::vector<std::size_t>& positions)
    {
        auto next = positions.begin();
        std::size_t kept = 0;
        for (std::size_t position = 0; position < entries_.size(); ++position) {
            if (next != positions.end() && *next == position) {
                ++next;
            } else {
                entries_[kept++] = entries_[position];
            }
        }
        entries_.resize(kept);
    }
    void EmptyIfInvalid()
    {
        if (!IsValid()) ClearPoints();
    }

    /// Replaces all flags by the low 8 bits.
    void SetFlag(int flags) { flags_ = static_cast<std::uint8_t>(flags); }
    int GetFlag() const { return flags_; }
    /// Whether any flag of `mask` is set.
    bool IsFlag(int mask) const { return (flags_ & mask) != 0; }

protected:
    std::vector<Entry> entries_;
    std::uint8_t flags_ = 0;
};

}  // namespace Norvane::Ko::detail

/// A cell of point indices.
class NORVANE_API PCIndexGrid : public Norvane::Ko::detail::GridCell<int> {
public:
    /// In the order of the points. The list may be edited.
    std::vector<int>& GetPtIndices() { return entries_; }
    const std::vector<int>& GetPtIndices() const { return entries_; }
    void ClearFlag() { flags_ = 0; }
};

/// A cell of copied points.
class NORVANE_API PCGrid : public Norvane::Ko::detail::GridCell<RyGePoint3d> {
public:
    /// The list may be edited.
    std::vector<RyGePoint3d>& GetPts() { return entries_; }
    const std::vector<RyGePoint3d>& GetPts() const { return entries_; }
    /// Clears the flags; the points stay.
    void Clear() { flags_ = 0; }

    /// The box of the points; empty without any.
    BBox GetBoundingBox() const { return Norvane::Ko::detail::BoxOfPoints(entries_, entries_.size()); }
};
