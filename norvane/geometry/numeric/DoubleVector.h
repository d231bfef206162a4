#pragma once

#include <cmath>
#include <initializer_list>

#include "norvane/geometry/numeric/InlineArray.h"

/// A vector of doubles of any dimension. Up to four entries need no heap storage.
///
/// Where two vectors of different length meet, the missing entries of the second count as zero.
class DoubleVector : public InlineArray<double, 4> {
public:
    using InlineArray::InlineArray;
    DoubleVector(std::initializer_list<double> entries)
        : InlineArray(entries.begin(), static_cast<int>(entries.size()))
    {
    }

    /// Makes this `n` zeros. A vector of more than four entries that has this size already keeps them.
    void resize(int n)
    {
        if (n != size() || n <= 4) assign(n, 0.0);
    }

    double dot(const DoubleVector& b) const
    {
        double sum = 0.0;
        for (int i = 0; i < std::min(size(), b.size()); ++i)
            sum += (*this)[i] * b[i];
        return sum;
    }

    /// The largest absolute entry, 0 for an empty vector.
    double maxAbs() const
    {
        double largest = 0.0;
        for (const double entry : *this)
            largest = std::max(largest, std::abs(entry));
        return largest;
    }

    bool isFinite() const
    {
        return std::all_of(begin(), end(), [](double entry) { return std::isfinite(entry); });
    }

    /// A copy with `f` applied to each entry.
    template <class Function>
    DoubleVector apply(Function f) const
    {
        DoubleVector result = *this;
        std::transform(begin(), end(), result.begin(), f);
        return result;
    }

    DoubleVector& operator+=(const DoubleVector& b)
    {
        for (int i = 0; i < std::min(size(), b.size()); ++i)
            (*this)[i] += b[i];
        return *this;
    }
    DoubleVector& operator-=(const DoubleVector& b)
    {
        for (int i = 0; i < std::min(size(), b.size()); ++i)
            (*this)[i] -= b[i];
        return *this;
    }
};

inline DoubleVector operator+(DoubleVector a, const DoubleVector& b)
{
    return a += b;
}
inline DoubleVector operator-(DoubleVector a, const DoubleVector& b)
{
    return a -= b;
}
inline DoubleVector operator-(const DoubleVector& v)
{
    return v.apply([](double entry) { return -entry; });
}
inline DoubleVector operator*(double s, const DoubleVector& v)
{
    return v.apply([s](double entry) { return s * entry; });
}
