/*
 * Keeps a sorted list of knots and answers which stretch holds a parameter, how often a knot
 * repeats, and how the list changes when a spline is cut, reversed or continued. Searches are
 * binary and groups are found among neighbours, so both rely on the order, which `insertAt` leaves
 * to its caller. `findSpan` compares knots exactly, whereas counting, snapping and splitting use
 * the tolerance.
 */
#include "norvane/geometry/splines/RyGeKnotVector.h"

#include <algorithm>
#include <cmath>
#include <numeric>

RyGeKnotVector::RyGeKnotVector(int increase, const RyGeKnotVector& source) : tolerance_(source.tolerance_)
{
    for (int i = 0; i < source.length();) {
        const int multiplicity = source.multiplicityAt(i);
        // Adding 1 turns 0 0 1 2 2 into 0 0 0 1 1 2 2 2, which keeps the continuity when the
        // degree also rises by 1. A negative increase can drop a knot altogether.
        insertAt(length(), source[i], multiplicity + increase);
        i += multiplicity;
    }
}

int RyGeKnotVector::multiplicityAt(int i) const
{
    if (i >= length()) return 0;
    const auto isSame = [this, i](int j) { return j == i || std::abs(knots_[j] - knots_[i]) < tolerance_; };
    int first = i, end = i + 1;
    while (first > 0 && isSame(first - 1))
        --first;
    while (end < length() && isSame(end))
        ++end;
    return end - first;
}

int RyGeKnotVector::multiplicityOf(double t) const
{
    const auto isSame = [this, t](double knot) { return std::abs(knot - t) < tolerance_; };
    return static_cast<int>(std::count_if(begin(), end(), isSame));
}

int RyGeKnotVector::numIntervals() const
{
    return std::max(static_cast<int>(getDistinctKnots().size()) - 1, 0);
}

std::vector<double> RyGeKnotVector::getDistinctKnots() const
{
    std::vector<double> distinct;
    for (int i = 0; i < length(); ++i) {
        if (i == 0 || knots_[i] - knots_[i - 1] > tolerance_) distinct.push_back(knots_[i]);
    }
    return distinct;
}

bool RyGeKnotVector::isClamped(int degree) const
{
    // A cubic needs 4 equal knots at each end. The length test stops one group from counting for
    // both ends and keeps an empty list from being indexed.
    return length() >= 2 * (degree + 1) && multiplicityAt(0) > degree &&
           multiplicityAt(length() - 1) > degree;
}

int RyGeKnotVector::findSpan(int order, double t) const
{
    const int first = order - 1, last = length() - order - 1;
    if (last <= first) return first;
    // The search leaves out the outer bounds, so parameters beyond them land on the first or last
    // span. For a cubic on 0 0 0 0 1 2 2 2 2, 0.5 gives 3, while 1 and 5 give 4.
    int span = static_cast<int>(std::upper_bound(begin() + first + 1, begin() + last + 1, t) - begin()) - 1;
    // Steps back from a stretch without length, and only if none before it has any does the next
    // loop go forward.
    while (span > first && knots_[span] == knots_[span + 1])
        --span;
    while (span < last && knots_[span] == knots_[span + 1])
        ++span;
    return span;
}

double RyGeKnotVector::placeInReach(int i, int degree) const
{
    // Point i counts from knot i to knot i + degree + 1. The middle of that may be a knot itself,
    // so the middle of its span is taken.
    const int span = findSpan(degree + 1, std::midpoint(knots_[i], knots_[i + degree + 1]));
    return std::midpoint(knots_[span], knots_[span + 1]);
}

double RyGeKnotVector::snap(double t) const
{
    const double* knot = std::lower_bound(begin(), end(), t - tolerance_);
    return knot != end() && *knot <= t + tolerance_ ? *knot : t;
}

std::pair<RyGeKnotVector, RyGeKnotVector> RyGeKnotVector::split(double t, int order) const
{
    t = snap(t);
    const double* below = std::lower_bound(begin(), end(), t - tolerance_);
    const double* above = std::upper_bound(below, end(), t + tolerance_);
    // Knots equal to the cut go to neither piece; `order` fresh copies replace them. Cutting 0 0 0
    // 0 1 2 2 2 2 at 1 with order 4 gives 0 0 0 0 1 1 1 1 and 1 1 1 1 2 2 2 2.
    RyGeKnotVector first({begin(), below}, tolerance_), second({above, end()}, tolerance_);
    first.insertAt(first.length(), t, order);
    second.insertAt(0, t, order);
    return {std::move(first), std::move(second)};
}

RyGeKnotVector RyGeKnotVector::continuedPeriodically(int count) const
{
    const int last = length() - 1;
    const double period = knots_[last] - knots_[0];
    RyGeKnotVector result = *this;
    for (int i = 1; i <= count; ++i) {
        // The end knots are one period apart, so copying starts at their neighbours: 0 1 3 with a
        // count of 2 becomes -3 -2 0 1 3 4 6. Needs at least two knots, or `last` would be a zero
        // divisor.
        result.insertAt(0, knots_[last - 1 - (i - 1) % last] - ((i - 1) / last + 1) * period);
        result.insertAt(result.length(), knots_[1 + (i - 1) % last] + ((i - 1) / last + 1) * period);
    }
    return result;
}

void RyGeKnotVector::insertAt(int index, double value, int count)
{
    // A negative count would turn into a huge unsigned one.
    knots_.insert(knots_.begin() + index, std::max(count, 0), value);
}

void RyGeKnotVector::mirror(double sum)
{
    // Subtracting reverses the order, so reversing as well keeps the knots ascending.
    std::reverse(knots_.begin(), knots_.end());
    for (double& knot : knots_)
        knot = sum - knot;
}

namespace Norvane::Ko::detail {

std::vector<KnotGroup> GroupKnots(std::span<const double> knots, double tolerance)
{
    std::vector<KnotGroup> groups;
    for (std::size_t i = 0; i < knots.size(); ++i) {
        // Compares neighbours, so a chain of close knots forms one group however wide it gets.
        if (i == 0 || std::abs(knots[i] - knots[i - 1]) > tolerance) {
            groups.push_back({knots[i], 1});
        } else {
            groups.back() = {knots[i], groups.back().multiplicity + 1};
        }
    }
    return groups;
}

}  // namespace Norvane::Ko::detail
