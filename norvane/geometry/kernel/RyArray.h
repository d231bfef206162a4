#pragma once

#include <algorithm>
#include <climits>
#include <stdexcept>
#include <type_traits>
#include <vector>

/// Growable array of plain elements. Indices are 0-based and, except where stated, not checked.
///
/// Its physical length follows one growth rule: it doubles below 64 KB of content and grows by 64 KB from
/// there. The memory behind it grows geometrically, so that appending n elements takes time in proportion to
/// n.
template <class T>
class RyArray {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_same_v<T, bool>);

public:
    explicit RyArray(int physicalLength = 0, int growLength = 8)
        : storage_(std::max(physicalLength, 0)), growLength_(growLength)
    {
    }
    RyArray(const RyArray&) = default;
    RyArray(RyArray&& other) noexcept
        : storage_(std::move(other.storage_)),
          logicalLength_(other.logicalLength_),
          growLength_(other.growLength_)
    {
        other.storage_.clear();
        other.logicalLength_ = 0;
    }

    /// Takes over the elements; the growth length stays.
    RyArray& operator=(const RyArray& other)
    {
        if (this == &other) return *this;
        if (physicalLength() < other.logicalLength_) storage_.resize(other.logicalLength_);
        std::copy(other.begin(), other.end(), storage_.begin());
        logicalLength_ = other.logicalLength_;
        return *this;
    }
    RyArray& operator=(RyArray&& other) noexcept
    {
        std::swap(storage_, other.storage_);
        std::swap(logicalLength_, other.logicalLength_);
        return *this;
    }

    int logicalLength() const { return logicalLength_; }
    int physicalLength() const { return static_cast<int>(storage_.size()); }
    int growLength() const { return growLength_; }
    bool isEmpty() const { return logicalLength_ == 0; }

    T& at(int i) { return storage_[i]; }
    const T& at(int i) const { return storage_[i]; }
    T& operator[](int i) { return storage_[i]; }
    const T& operator[](int i) const { return storage_[i]; }

    T* begin() { return storage_.data(); }
    T* end() { return storage_.data() + logicalLength_; }
    const T* begin() const { return storage_.data(); }
    const T* end() const { return storage_.data() + logicalLength_; }

    /// Inserts before element `i`; at the logical length this appends. `value` may be an element of this
    /// array.
    void insertAt(int i, const T& value)
    {
        const T copy = value;
        if (logicalLength_ >= physicalLength()) growTo(logicalLength_ + growthStep(logicalLength_));
        std::copy_backward(begin() + i, end(), end() + 1);
        storage_[i] = copy;
        ++logicalLength_;
    }

    void append(const T& value) { insertAt(logicalLength_, value); }

    /// Appends all elements of `other`, which may be this array.
    void append(const RyArray& other)
    {
        const int count = other.logicalLength_;
        if (count == 0) return;
        const long long needed = static_cast<long long>(logicalLength_) + count;
        if (needed > physicalLength())
            growTo(logicalLength_ + static_cast<long long>(std::max(count, growLength_)));
        std::copy_n(other.begin(), count, end());
        logicalLength_ += count;
    }

    void removeAt(int i)
    {
        if (i < logicalLength_) removeSubArray(i, i);
    }

    /// Removes the elements `start` to `end`, both included.
    void removeSubArray(int start, int end)
    {
        if (start >= logicalLength_) return;
        end = std::min(end, logicalLength_ - 1);
        std::copy(begin() + end + 1, this->end(), begin() + start);
        logicalLength_ -= end - start + 1;
    }

    /// Keeps the storage.
    void removeAll() { logicalLength_ = 0; }

    void reverse() { std::reverse(begin(), end()); }

    /// Elements that were never set are zero.
    void setLogicalLength(int n)
    {
        if (n > physicalLength())
            growTo(std::max<long long>(n, physicalLength() + growthStep(physicalLength())));
        logicalLength_ = std::max(n, 0);
    }

    /// Makes room for exactly `n` elements and drops those beyond.
    void setPhysicalLength(int n)
    {
        if (n <= 0) {
            storage_ = std::vector<T>();
        } else {
            storage_.resize(n);
        }
        logicalLength_ = std::min(logicalLength_, physicalLength());
    }

private:
    long long growthStep(int length) const
    {
        constexpr std::size_t largestStepBytes = 65536;
        const long long step = length * sizeof(T) < largestStepBytes ? length : largestStepBytes / sizeof(T);
        return std::max({step, static_cast<long long>(growLength_), 1LL});
    }

    void growTo(long long n)
    {
        if (n > INT_MAX) throw std::length_error("RyArray: too many elements");
        storage_.resize(static_cast<std::size_t>(n));
    }

    std::vector<T> storage_;  // as many elements as the physical length says
    int logicalLength_ = 0;
    int growLength_;
};
