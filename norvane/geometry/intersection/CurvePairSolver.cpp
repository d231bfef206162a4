#include "norvane/geometry/intersection/CurvePairSolver.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

#include "norvane/geometry/numeric/NmFuncN.h"

namespace Norvane::Ko::detail {
namespace {

struct Step {
    double a = 0.0, b = 0.0;
};

/// The coordinates that count, as an array.
std::array<double, 3> Coordinates(const RyGeVector3d& v, int dimension)
{
    return {v.x, v.y, dimension > 2 ? v.z : 0.0};
}

/// Equations p a + q b = r, of which the best solution is wanted.
class StepEquations {
public:
    void add(const RyGeVector3d& p, const RyGeVector3d& q, const RyGeVector3d& r, int dimension)
    {
        const std::array<double, 3> ps = Coordinates(p, dimension), qs = Coordinates(q, dimension),
                                    rs = Coordinates(r, dimension);
        for (int k = 0; k < dimension; ++k)
            rows_[count_++] = {ps[k], qs[k], rs[k]};
    }

    Step solve() const
    {
        constexpr double singular = 1e-15;
        double pp = 0.0, pq = 0.0, qq = 0.0, pr = 0.0, qr = 0.0;
        // The determinant of the normal equations, and the numerators of the solution, as sums over pairs of
        // rows: in this form nothing cancels, however flat the curves cross.
        double determinant = 0.0, a = 0.0, b = 0.0;
        for (int i = 0; i < count_; ++i) {
            const auto& [p, q, r] = rows_[i];
            pp += p * p;
            pq += p * q;
            qq += q * q;
            pr += p * r;
            qr += q * r;
            for (int j = 0; j < i; ++j) {
                const auto& [p2, q2, r2] = rows_[j];
                const double area = p * q2 - p2 * q;
                determinant += area * area;
                a += area * (r * q2 - r2 * q);
                b += area * (p * r2 - p2 * r);
            }
        }
        const double size = pp + qq;
        if (!(size > 0.0)) return {};
        if (determinant > singular * pp * qq) return {a / determinant, b / determinant};

        // Only the direction in which both curves run is left. It is the eigenvector for the sum of both
        // eigenvalues.
        const Step direction = pp >= qq ? Step{pp, pq} : Step{pq, qq};
        const double length = std::hypot(direction.a, direction.b);
        const double along = (direction.a * pr + direction.b * qr) / (length * length * size);
        return {along * direction.a, along * direction.b};
    }

private:
    struct Row {
        double p, q, r;
    };
    std::array<Row, 6> rows_;
    int count_ = 0;
};

/// Two curves at a pair of parameters.
class PairState {
public:
    PairState(CurveAt& a, CurveAt& b, int dimension) : a_(a), b_(b), dimension_(dimension) {}

    void moveTo(double paramA, double paramB, int order)
    {
        for (const auto& [at, param] : {std::pair(&a_, paramA), std::pair(&b_, paramB)}) {
            at->record.moveTo(param);
            at->curve.evaluate(order, at->record);
        }
    }

    /// The largest coordinate of the way from one curve to the other.
    double gap() const { return largest(a_.record.point - b_.record.point); }
    double speed() const
    {
        return std::max(largest(a_.record.derivatives[0]), largest(b_.record.derivatives[0]));
    }
    /// Whether the second curve stands still as compared with the first one.
    bool standsStill(double tol) const
    {
        const std::array<double, 3> a = Coordinates(a_.record.derivatives[0], dimension_);
        const std::array<double, 3> b = Coordinates(b_.record.derivatives[0], dimension_);
        for (int k = 0; k < dimension_; ++k) {
            if (std::abs(a[k]) > tol && !(std::abs(b[k] / a[k]) <= tol)) return false;
        }
        return true;
    }

    /// To where the tangents meet.
    Step stepToCrossing() const
    {
        StepEquations equations;
        equations.add(a_.record.derivatives[0], -b_.record.derivatives[0], b_.record.point - a_.record.point,
                      dimension_);
        return equations.solve();
    }
    /// To where the points are equal and the tangents parallel.
    Step stepToContact() const
    {
        constexpr double noLength = 1e-30;
        const RyGeVector3d &a = a_.record.derivatives[0], &b = b_.record.derivatives[0];
        if (!(a.lengthSquared() >= noLength)) return {};
        const double ratio = a.dotProduct(b) / a.lengthSquared();
        StepEquations equations;
        equations.add(ratio * a, -b, b_.record.point - a_.record.point, dimension_);
        equations.add(ratio * ratio * a_.record.derivatives[1], -b_.record.derivatives[1], b - ratio * a,
                      dimension_);
        const Step step = equations.solve();
        return {ratio * step.a, step.b};
    }

private:
    double largest(const RyGeVector3d& v) const
    {
        const std::array<double, 3> coordinates = Coordinates(v, dimension_);
        return std::max({std::abs(coordinates[0]), std::abs(coordinates[1]), std::abs(coordinates[2])});
    }

    CurveAt &a_, &b_;
    int dimension_;
};

/// A parameter on its way, and which ends of its interval it has run into.
struct BoundedParam {
    double& value;
    const RyGeInterval& interval;
    bool hitLower = false, hitUpper = false;

    bool isInside() const { return value >= interval.lower && value <= interval.upper; }
    /// Whether a step leads out of the interval from the end on which the parameter lies.
    bool leavesWith(double step) const
    {
        return (value == interval.lower && step < 0.0) || (value == interval.upper && step > 0.0);
    }
    /// How much of a step stays inside, as a fraction of it.
    double partWithin(double step) const
    {
        const double room = (step < 0.0 ? interval.lower : interval.upper) - value;
        return std::abs(step) > std::abs(room) ? room / step : 1.0;
    }
    void moveBy(double step)
    {
        value += step;
        if (value < interval.lower) {
            value = interval.lower;
            hitLower = true;
        } else if (value > interval.upper) {
            value = interval.upper;
            hitUpper = true;
        }
    }
};

/// Moves both parameters to where the curves are nearest to each other. Whether they meet there.
bool MinimizeCurvePairDistance(CurveAt& a, CurveAt& b, int dimension, BoundedParam& s, BoundedParam& t,
                               double tol)
{
    const auto evaluate = [&](const DoubleVector& x) {
        PairState(a, b, dimension).moveTo(x[0], x[1], 1);
        RyGeVector3d gap = a.record.point - b.record.point;
        if (dimension < 3) gap.z = 0.0;
        return gap;
    };
    const NmFuncNC1 squaredDistance([&](const DoubleVector& x) { return evaluate(x).lengthSquared(); },
                                    [&](const DoubleVector& x) {
                                        const RyGeVector3d gap = evaluate(x);
                                        DoubleVector gradient(2);
                                        gradient[0] = 2.0 * gap.dotProduct(a.record.derivatives[0]);
                                        gradient[1] = -2.0 * gap.dotProduct(b.record.derivatives[0]);
                                        return gradient;
                                    },
                                    {s.interval.lower, t.interval.lower},
                                    {s.interval.upper, t.interval.upper});
    DoubleVector x = {s.value, t.value};
    double least = 0.0;
    MinimizeConjugateGradient(squaredDistance, x, least, tol);
    s.value = x[0];
    t.value = x[1];
    return std::sqrt(least) < tol;
}

}  // namespace

bool SolveCurvePairInBox(CurveAt& a, CurveAt& b, int dimension, const RyGeInterval& onA,
                         const RyGeInterval& onB, int order, double& paramA, double& paramB, double tol)
{
    constexpr int mostSteps = 66;
    constexpr double noMotion = 0.05, hardlyAny = 1e-4;
    BoundedParam s = {paramA, onA}, t = {paramB, onB};
    if (!s.isInside() || !t.isInside()) return false;

    PairState state(a, b, dimension);
    for (int i = 0; i < mostSteps; ++i) {
        state.moveTo(s.value, t.value, order);
        const double speed = state.speed();
        const bool isClose = state.gap() < tol;
        if (isClose && order > 1 && (speed < tol || state.standsStill(tol))) return true;

        Step step = order == 1 ? state.stepToCrossing() : state.stepToContact();
        if (isClose && order == 1) {
            // One more step, as flat crossings are still far off along the curves: as far as both intervals
            // go, since one parameter alone would lead away again.
            const double part = std::min(s.partWithin(step.a), t.partWithin(step.b));
            const std::pair close(s.value, t.value);
            s.moveBy(part * step.a);
            t.moveBy(part * step.b);
            // Beside a contact it can lead away, too.
            state.moveTo(s.value, t.value, order);
            if (!(state.gap() < tol)) std::tie(s.value, t.value) = close;
            return true;
        }
        if (std::abs(step.a) < noMotion * tol / speed) step.a = 0.0;
        if (std::abs(step.b) < noMotion * tol / speed) step.b = 0.0;
        if (step.a == 0.0 && step.b == 0.0) return state.gap() < 2.0 * tol;

        const bool leavesA = s.leavesWith(step.a), leavesB = t.leavesWith(step.b);
        if ((leavesA && leavesB) || (leavesA && std::abs(step.b) < hardlyAny * std::abs(step.a)) ||
            (leavesB && std::abs(step.a) < hardlyAny * std::abs(step.b)))
            return false;
        s.moveBy(step.a);
        t.moveBy(step.b);
        if ((s.hitLower && s.hitUpper) || (t.hitLower && t.hitUpper))
            return MinimizeCurvePairDistance(a, b, dimension, s, t, tol);
    }
    return false;
}

}  // namespace Norvane::Ko::detail
