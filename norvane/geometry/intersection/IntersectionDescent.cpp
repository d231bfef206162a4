#include "norvane/geometry/intersection/IntersectionDescent.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/geometry/curves/CurveSampling.h"

namespace Norvane::Ko::detail {
namespace {

/// How many searches of the current series have given up; null outside of one.
thread_local int* searchesGivenUp = nullptr;

/// Deeper than halving can lead to different parameters.
constexpr int deepest = 100;

BoundRecord BoxAround(const BoundRecord& a, const BoundRecord& b, double margin)
{
    const int dimension = a.dimension();
    DoubleVector low = a.lower, high = a.lower;
    for (const BoundRecord* bound : {&a, &b}) {
        for (int k = 0; k < dimension; ++k) {
            double lowest = bound->lower[k], highest = bound->isBox() ? bound->upper[k] : bound->lower[k];
            for (const DoubleVector& edge : bound->edges) {
                lowest += std::min(edge[k], 0.0);
                highest += std::max(edge[k], 0.0);
            }
            low[k] = std::min(low[k], lowest - margin);
            high[k] = std::max(high[k], highest + margin);
        }
    }
    BoundRecord box;
    InitBoundRecordAsBox(box, dimension, low.data(), high.data());
    return box;
}

/// Finds the bound and the directions of a node. False when it holds nothing worth a search: a piece shorter
/// than the tolerance, or one whose coordinates are no numbers or too large to be squared.
bool Prepare(SampledCurve& curve, CurveSearchNode& node, double tol)
{
    constexpr int fewestSamples = 5, mostRefinements = 10;
    constexpr double growth = 1e-7;
    if (!node.boundValid && node.isRow) {
        Prepare(curve, *node.firstChild, tol);
        Prepare(curve, *node.secondChild, tol);
        if (!node.firstChild->boundValid || !node.secondChild->boundValid) return false;
        node.bound = BoxAround(node.firstChild->bound, node.secondChild->bound, tol);
        node.boundValid = true;
    }
    SampleList& samples = curve.data.samples;
    const int dimension = curve.data.frame().dimension;
    for (int i = 0; i < mostRefinements && !node.boundValid; ++i) {
        if (i > 0 || samples.countNodes(node.first, node.last) < fewestSamples) {
            SampleCurveToList(curve.at.curve, curve.at.record, node.range.lower, node.range.upper, dimension,
                              samples, node.first, node.last);
        }
        const int steps = samples.countNodes(node.first, node.last) - 1;
        node.boundValid =
            ComputeOrientedBounds(samples, dimension, node.first, node.last,
                                  (node.range.upper - node.range.lower) / steps, node.bound, growth);
        if (!node.boundValid) continue;
        node.monotone = BuildTangentCone(samples, dimension, node.first, node.last, node.cone);
        node.middle = samples.middleNode(node.first, node.last);
    }
    const double extent = node.bound.extentMeasure();
    return node.boundValid && extent >= tol * tol && std::isfinite(extent);
}

/// How far the directions of a piece spread.
double OpeningAngle(const CurveSearchNode& node)
{
    if (node.cone.isEmpty()) return std::numbers::pi;
    return node.cone.halfWidth.isEmpty() ? 0.0 : node.cone.openingAngle();
}

/// That of the longest side of the box around a piece.
double LengthOf(const CurveSearchNode& node)
{
    return std::sqrt(node.bound.extentMeasure());
}

double MiddleOf(const CurveSearchNode& node)
{
    return 0.5 * (node.range.lower + node.range.upper);
}

bool CanBeHalved(const CurveSearchNode& node)
{
    const double middle = MiddleOf(node);
    return node.isRow || (middle > node.range.lower && middle < node.range.upper);
}

double WidthOf(const CurveSearchNode& node)
{
    return node.range.upper - node.range.lower;
}

/// Whether a piece is so short that all of it can lie in the margin around the other one: cutting it up won't
/// show whether they are apart.
bool IsInMarginOf(const CurveSearchNode& piece, const CurveSearchNode& other)
{
    constexpr double margin = 0.01;  // as a part of the length
    return piece.bound.extentMeasure() < margin * margin * other.bound.extentMeasure();
}

/// Whether `a` rather than `b` is to be cut up: the one that is far longer, else the one that turns more.
bool IsFirstToHalve(const CurveSearchNode& a, const CurveSearchNode& b)
{
    return IsInMarginOf(b, a) || (!IsInMarginOf(a, b) && OpeningAngle(a) >= OpeningAngle(b));
}

/// The search that both descents share.
class Descent {
public:
    Descent(SampledCurve& a, SampledCurve& b, double tol) : a_(a), b_(b), tol_(tol)
    {
        // Ordinary curves need up to 2,200, mostly where they go on smoothly into each other, and long ones
        // about two for each of their samples.
        const int samples = a.data.firstSamples + b.data.firstSamples;
        stepsLeft_ = 6000 + 20L * samples;
        constexpr int mostHalvings = 5;
        if (searchesGivenUp != nullptr) stepsLeft_ >>= std::min(*searchesGivenUp, mostHalvings);
        mostPlaces_ = 100 + samples;
    }

    /// The pieces around cusps, which were put off until now.
    std::vector<std::pair<CurveSearchNode*, CurveSearchNode*>> takeCusps()
    {
        putsOffCusps_ = false;
        return std::move(cusps_);
    }

    /// Ends the first look at the curves. Returns the pairs of pieces that ask for a second one: it comes
    /// last, so that it takes no steps from the search for all other places.
    std::vector<std::pair<CurveSearchNode*, CurveSearchNode*>> takeUnsure()
    {
        const bool hasGivenUp = stepsLeft_ <= 0 || found_.size() > mostPlaces_;
        if (hasGivenUp && searchesGivenUp != nullptr) ++*searchesGivenUp;
        isSecondLook_ = true;
        return std::move(unsure_);
    }

    ParamPairs takeFound() { return std::move(found_); }

protected:
    /// False when the search has gone on for too long. Curves that run along each other within the tolerance,
    /// or curves that are hardly more than a point somewhere, could be halved for years.
    bool mayGoOn(int depth) { return depth <= deepest && stepsLeft_-- > 0 && found_.size() <= mostPlaces_; }

    /// Looks for the places at which two pieces meet when they are simple enough. True when that settles
    /// them.
    bool settle(CurveSearchNode& a, CurveSearchNode& b)
    {
        const double angleA = OpeningAngle(a), angleB = OpeningAngle(b);
        const bool mayTouch = !areApart(a, b);
        if (!a.monotone || !b.monotone) {
            // A curve may stand still in such a piece. Its ends are better places to start from.
            constexpr double nearlyStraight = 0.1;
            return angleA < nearlyStraight && angleB < nearlyStraight && solveFromEnds(a, b, mayTouch);
        }
        if (mayTouch) {
            // They can cross twice, until both are as good as straight.
            constexpr double mostRise = 1e3, straight = 100.0;  // tolerances
            const double rise = angleA * LengthOf(a) + angleB * LengthOf(b);
            if (rise > mostRise * tol_) return false;
            if (isSecondLook_ && solve(a, b, MiddleOf(a), MiddleOf(b), mayTouch)) return true;
            if (solveFromEnds(a, b, mayTouch) || rise <= straight * tol_) return true;
            // From the ends of pieces that still bend, the search may miss where they meet.
            if (!isSecondLook_) unsure_.emplace_back(&a, &b);
            return !isSecondLook_;
        }
        // From the middle the solution can run off to where they would cross beyond their ends.
        constexpr double nearlyStraight = 0.001;
        if (solve(a, b, MiddleOf(a), MiddleOf(b), false)) return true;
        if (angleA >= nearlyStraight || angleB >= nearlyStraight) return false;
        solveFromEnds(a, b, mayTouch);
        return true;
    }

    /// Leaves the pieces around a cusp until all others are done: there the curve runs back along itself, and
    /// it takes many steps to find that it doesn't cross itself.
    bool isPutOff(CurveSearchNode& a, CurveSearchNode& b)
    {
        constexpr double nearlyStraight = 0.1;
        if (!putsOffCusps_ || OpeningAngle(a) >= nearlyStraight || OpeningAngle(b) >= nearlyStraight)
            return false;
        cusps_.emplace_back(&a, &b);
        return true;
    }

    bool areDisjoint(const CurveSearchNode& a, const CurveSearchNode& b) const
    {
        return BoundRecord::isDisjoint(a.bound, b.bound, tol_);
    }

    SampledCurve &a_, &b_;
    double tol_;

private:
    std::vector<std::pair<CurveSearchNode*, CurveSearchNode*>> cusps_, unsure_;
    bool putsOffCusps_ = true, isSecondLook_ = false;
    ParamPairs found_;
    long stepsLeft_;  // how many pairs of pieces may still be looked at
    std::size_t mostPlaces_;

    bool solveFromEnds(const CurveSearchNode& a, const CurveSearchNode& b, bool mayTouch)
    {
        bool isFound = false;
        for (const double s : {a.range.lower, a.range.upper}) {
            for (const double t : {b.range.lower, b.range.upper})
                isFound |= solve(a, b, s, t, mayTouch);
        }
        return isFound;
    }

    bool isSameCurve() const { return &a_.data == &b_.data; }
    /// Whether the curve is only found where it goes on from one piece to the next, or on both sides of a
    /// cusp that are as close as their points are rounded.
    bool isJoint(double s, double t) const
    {
        constexpr double mostRounding = 1000.0;
        const double speed =
            std::max(a_.at.record.derivatives[0].length(), b_.at.record.derivatives[0].length());
        return std::abs(s - t) * speed <= mostRounding * tol_;
    }

    /// Beside a cusp the curve comes back so close to itself that this looks like a crossing. A few more
    /// steps, from nearby, then lead on to the cusp, where both places are one.
    bool isBesideCusp(double s, double t)
    {
        constexpr double onItsWay = 0.9;
        const double apart = std::abs(s - t);
        const RyGeInterval& whole = a_.data.root.range;
        for (int step = 0; step < 5; ++step) {
            if (!SolveCurvePairInBox(a_.at, b_.at, a_.data.frame().dimension, whole, whole, 1, s, t, tol_))
                break;
        }
        return std::abs(s - t) < onItsWay * apart;
    }

    /// Whether the two never run in the same direction, or in opposite ones.
    bool areApart(const CurveSearchNode& a, const CurveSearchNode& b) const
    {
        return DirectionConesDisjoint(a.cone, b.cone, tol_) &&
               DirectionConesDisjoint(a.cone, b.cone.opposite(), tol_);
    }

    bool solve(const CurveSearchNode& a, const CurveSearchNode& b, double s, double t, bool mayTouch)
    {
        constexpr int costOfSolution = 5;  // at least, in steps
        stepsLeft_ -= costOfSolution;
        const int dimension = a_.data.frame().dimension;
        if (!SolveCurvePairInBox(a_.at, b_.at, dimension, a.range, b.range, 1, s, t, tol_)) return false;
        double contactS = s, contactT = t;
        const bool isContact = mayTouch && SolveCurvePairInBox(a_.at, b_.at, dimension, a.range, b.range, 2,
                                                               contactS, contactT, tol_);
        if (isContact) {
            s = contactS;
            t = contactT;
        }
        if (isSameCurve() && (isJoint(s, t) || isBesideCusp(s, t))) return false;
        // Pieces beside a contact find it, too, but not its exact place: that comes first.
        found_.emplace(isContact ? found_.begin() : found_.end(), s, t);
        return true;
    }
};

class PairDescent : public Descent {
public:
    using Descent::Descent;

    void descend(CurveSearchNode& a, CurveSearchNode& b, int depth = 0)
    {
        if (!mayGoOn(depth) || !Prepare(a_, a, tol_) || !Prepare(b_, b, tol_) || areDisjoint(a, b) ||
            settle(a, b))
            return;
        constexpr double narrow = 1e-8;
        const bool isNarrow = WidthOf(a) < narrow || WidthOf(b) < narrow;
        bool halveA = isNarrow ? WidthOf(a) > WidthOf(b) : IsFirstToHalve(a, b);
        if (!CanBeHalved(halveA ? a : b)) halveA = !halveA;
        if (!CanBeHalved(halveA ? a : b)) return;
        if (halveA) {
            descend(a.lowerHalf(), b, depth + 1);
            descend(a.upperHalf(), b, depth + 1);
        } else {
            descend(a, b.lowerHalf(), depth + 1);
            descend(a, b.upperHalf(), depth + 1);
        }
    }
};

class SelfDescent : public Descent {
public:
    SelfDescent(SampledCurve& curve, SampledCurve& same, double tol, double paramTol)
        : Descent(curve, same, tol), shortest_(paramTol)
    {
    }

    void descend(CurveSearchNode& a, CurveSearchNode& b, int depth = 0)
    {
        constexpr double nearlyStraight = 0.1;
        if (!mayGoOn(depth) || WidthOf(a) < shortest_ || WidthOf(b) < shortest_) return;
        if (a.standsStill || b.standsStill) return;
        if (!Prepare(a_, a, tol_) || !Prepare(a_, b, tol_)) return;
        if (&a == &b) {
            // What turns by less than a radian and never back can't come to itself again.
            if ((a.monotone && OpeningAngle(a) < 1.0) || !CanBeHalved(a) || isPutOff(a, b)) return;
            descend(a.lowerHalf(), a.lowerHalf(), depth + 1);
            descend(a.lowerHalf(), a.upperHalf(), depth + 1);
            descend(a.upperHalf(), a.upperHalf(), depth + 1);
            return;
        }
        if (b.range.lower > a.range.upper) {
            if (areDisjoint(a, b)) return;
        } else if (a.monotone && b.monotone) {
            // Neighbours meet at their joint, and nowhere else unless the second one turns back.
            if (OpeningAngle(a) < nearlyStraight && OpeningAngle(b) < nearlyStraight) return;
            if (DirectionConesDisjoint(a.cone.opposite(), b.cone, tol_)) return;
        } else if (isPutOff(a, b)) {
            return;
        }
        if (settle(a, b)) return;
        const bool halveA = IsFirstToHalve(a, b);
        CurveSearchNode& halved = halveA ? a : b;
        if (!CanBeHalved(halved)) return;
        CurveSearchNode *lower = &halved.lowerHalf(), *upper = &halved.upperHalf();
        if (&halved == &a) {
            descend(*lower, b, depth + 1);
            descend(*upper, b, depth + 1);
        } else {
            descend(a, *lower, depth + 1);
            descend(a, *upper, depth + 1);
        }
    }

private:
    double shortest_;
};

}  // namespace

ParamPairs DescendCurvePair(SampledCurve& a, SampledCurve& b, double tol)
{
    PairDescent search(a, b, tol);
    search.descend(a.data.root, b.data.root);
    for (const auto& [onA, onB] : search.takeUnsure())
        search.descend(*onA, *onB);
    return search.takeFound();
}

ParamPairs DescendCurveSelf(SampledCurve& curve, double tol, double paramTol)
{
    SampledCurve same(curve.at.curve, curve.data);
    SelfDescent search(curve, same, tol, paramTol);
    search.descend(curve.data.root, curve.data.root);
    for (const auto& [first, second] : search.takeCusps())
        search.descend(*first, *second);
    for (const auto& [first, second] : search.takeUnsure())
        search.descend(*first, *second);
    return search.takeFound();
}

SearchSeries::SearchSeries() : outer_(searchesGivenUp)
{
    if (outer_ == nullptr) searchesGivenUp = &givenUp_;
}

SearchSeries::~SearchSeries()
{
    searchesGivenUp = outer_;
}

}  // namespace Norvane::Ko::detail
