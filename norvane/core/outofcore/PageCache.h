#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Norvane::Ko::detail {

/// Of many pages, those that were used last.
template <class Page>
class PageCache {
public:
    PageCache() = default;
    PageCache(std::size_t pageCount, std::size_t capacity)
        : slotOf_(pageCount, none), slots_(std::min(pageCount, capacity))
    {
    }

    /// Page `i`. When it isn't held, `load(Page&)` fills it into the place of the one that was unused for
    /// longest. Null when there is no such page or `load` answers false. Valid until the next call.
    template <class Load>
    Page* get(std::size_t i, const Load& load)
    {
        if (i >= slotOf_.size()) return nullptr;
        if (slotOf_[i] == none && !replaceOldest(i, load)) return nullptr;
        Slot& slot = slots_[slotOf_[i]];
        slot.lastUse = ++clock_;
        return &slot.page;
    }

private:
    struct Slot {
        Page page;
        std::size_t index = 0;
        /// 0 when it holds no page.
        std::uint64_t lastUse = 0;
    };

    template <class Load>
    bool replaceOldest(std::size_t i, const Load& load)
    {
        Slot& oldest = *std::min_element(slots_.begin(), slots_.end(),
                                         [](const Slot& a, const Slot& b) { return a.lastUse < b.lastUse; });
        if (oldest.lastUse != 0) slotOf_[oldest.index] = none;
        oldest.lastUse = 0;
        if (!load(oldest.page)) return false;
        oldest.index = i;
        slotOf_[i] = static_cast<std::uint32_t>(&oldest - slots_.data());
        return true;
    }

    static constexpr std::uint32_t none = ~std::uint32_t{0};
    /// Slot of each page, or `none`.
    std::vector<std::uint32_t> slotOf_;
    std::vector<Slot> slots_;
    std::uint64_t clock_ = 0;
};

}  // namespace Norvane::Ko::detail
