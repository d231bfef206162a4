#pragma once

#include <algorithm>
#include <memory>
#include <utility>

/// A list of values that reaches for the heap only when it holds more than `InlineCapacity` of them.
template <class T, int InlineCapacity>
class InlineArray {
public:
    InlineArray() = default;
    /// `n` default values: zeros for numbers.
    explicit InlineArray(int n) { assign(n, T()); }
    InlineArray(const T* values, int n) { copyFrom(values, n); }
    InlineArray(const InlineArray& other) { copyFrom(other.data(), other.size_); }
    InlineArray(InlineArray&& other) noexcept { takeFrom(other); }
    InlineArray& operator=(const InlineArray& other)
    {
        if (this != &other) copyFrom(other.data(), other.size_);
        return *this;
    }
    InlineArray& operator=(InlineArray&& other) noexcept
    {
        if (this != &other) takeFrom(other);
        return *this;
    }

    int size() const { return size_; }
    bool isEmpty() const { return size_ == 0; }

    T* data() { return size_ > InlineCapacity ? heap_.get() : inline_; }
    const T* data() const { return size_ > InlineCapacity ? heap_.get() : inline_; }
    T& operator[](int i) { return data()[i]; }
    const T& operator[](int i) const { return data()[i]; }
    T* begin() { return data(); }
    T* end() { return data() + size_; }
    const T* begin() const { return data(); }
    const T* end() const { return data() + size_; }

    void clear() { allocate(0); }

    /// Makes this `n` copies of `value`.
    void assign(int n, const T& value)
    {
        allocate(n);
        std::fill(begin(), end(), value);
    }

    /// Keeps the first entries; new ones have the default value.
    void setSize(int n)
    {
        if (n == size_) return;
        InlineArray old = std::move(*this);
        allocate(n);
        const int kept = std::min(size_, old.size_);
        std::move(old.begin(), old.begin() + kept, begin());
        std::fill(begin() + kept, end(), T());
    }

    /// Meant for a few entries: each one beyond the inline capacity moves all others.
    void append(const T& value)
    {
        setSize(size_ + 1);
        data()[size_ - 1] = value;
    }

private:
    /// Leaves the entries undefined, except that a list of this size already keeps them.
    void allocate(int n)
    {
        n = std::max(n, 0);
        if (n == size_) return;
        heap_ = n > InlineCapacity ? std::make_unique_for_overwrite<T[]>(n) : nullptr;
        size_ = n;
    }

    void copyFrom(const T* values, int n)
    {
        allocate(n);
        std::copy_n(values, size_, begin());
    }

    void takeFrom(InlineArray& other) noexcept
    {
        heap_ = std::move(other.heap_);
        size_ = std::exchange(other.size_, 0);
        if (!heap_) std::move(other.inline_, other.inline_ + size_, inline_);
    }

    int size_ = 0;
    std::unique_ptr<T[]> heap_;  // holds the entries when there are more than fit inline
    T inline_[InlineCapacity];
};
