#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "norvane/Export.h"

/// The knots of a spline, which never decrease: the parameters at which one polynomial ends and the next
/// begins. A knot may repeat.
///
/// Two knots are equal when they are closer than the tolerance and distinct when they are farther apart.
class NORVANE_API RyGeKnotVector {
public:
    explicit RyGeKnotVector(std::vector<double> knots = {}, double tolerance = 1e-9)
        : knots_(std::move(knots)), tolerance_(tolerance)
    {
    }
    /// The knots of `source`, each distinct one repeated `increase` times more.
    RyGeKnotVector(int increase, const RyGeKnotVector& source);

    double tolerance() const { return tolerance_; }
    int length() const { return static_cast<int>(knots_.size()); }
    double operator[](int i) const { return knots_[i]; }
    const double* begin() const { return knots_.data(); }
    const double* end() const { return knots_.data() + knots_.size(); }

    /// How many knots are equal to the one at `i`, itself included; 0 past the end.
    int multiplicityAt(int i) const;
    int multiplicityOf(double t) const;
    /// The number of stretches between distinct knots.
    int numIntervals() const;
    std::vector<double> getDistinctKnots() const;
    /// Whether both end knots repeat often enough for a spline of this degree to reach its end points.
    bool isClamped(int degree) const;

    /// The index i of the stretch from knot i to knot i + 1 that holds `t`, among those on which a spline of
    /// this order is defined. Before the first and from the end of the last one on, it is that one. Stretches
    /// without length are left out as long as there are others.
    int findSpan(int order, double t) const;

    /// A parameter between two knots, near the middle of where control point `i` of a spline of this degree
    /// counts. The polynomial there tells the point with the least rounding.
    double placeInReach(int i, int degree) const;

    /// The knot that is equal to `t`, or else `t` itself.
    double snap(double t) const;

    /// The knots of the two pieces of a spline that is cut at `t`, or at a knot that is equal to it. Either
    /// piece has the cut as a knot `order` times.
    std::pair<RyGeKnotVector, RyGeKnotVector> split(double t, int order) const;

    /// Takes these knots as a period, and returns them with `count` more before and behind.
    RyGeKnotVector continuedPeriodically(int count) const;

    void insertAt(int index, double value, int count = 1);
    void removeAt(int index) { knots_.erase(knots_.begin() + index); }
    /// Removes the knots from `index` on.
    void removeFrom(int index) { knots_.resize(std::min(index, length())); }
    void append(std::span<const double> knots) { knots_.insert(knots_.end(), knots.begin(), knots.end()); }
    /// Replaces every knot t by `sum` - t, so that the order turns around.
    void mirror(double sum);

private:
    std::vector<double> knots_;
    double tolerance_;
};

namespace Norvane::Ko::detail {

/// A knot and how often it repeats.
struct KnotGroup {
    double value;
    int multiplicity;
};

/// The distinct knots, where each follows the one before it by more than `tolerance`. The last knot of a
/// group stands for it.
std::vector<KnotGroup> GroupKnots(std::span<const double> knots, double tolerance);

}  // namespace Norvane::Ko::detail
