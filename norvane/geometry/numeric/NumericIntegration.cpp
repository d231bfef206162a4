#include "norvane/geometry/numeric/NumericIntegration.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace Norvane::Ko::detail {
namespace {

using Function = NmFunc::Function;

constexpr double epsilon = std::numeric_limits<double>::epsilon();

/// A piece's integral, and the size of what was added up for it.
struct PieceSum {
    double value;
    double size;
};

/// Gauss-Legendre's rule of four points on the piece of (signed) length `width` around `centre`.
PieceSum GaussRule(const Function& f, double centre, double width)
{
    constexpr double nodes[] = {0.169990521792428, 0.4305681557970265};
    constexpr double weights[] = {0.326072577431273, 0.173927422568727};
    PieceSum sum = {0.0, 0.0};
    for (int i = 0; i < 2; ++i) {
        const double below = f(centre - width * nodes[i]), above = f(centre + width * nodes[i]);
        sum.value += weights[i] * (below + above) * width;
        sum.size += weights[i] * (std::abs(below) + std::abs(above)) * std::abs(width);
    }
    return sum;
}

/// Halves the range until the sums of a piece and of its halves agree.
class AdaptiveIntegration {
public:
    AdaptiveIntegration(const Function& f, double a, double b, double tol) : f_(f), tol_(tol)
    {
        result_.failPosition = a;
        const double sum = integrate(a, b, 0.0, 1);
        result_.value = sum + correctionSum_;
        result_.error = std::max(result_.error, std::abs(result_.value) * epsilon);
        result_.converged = !failed_ && std::isfinite(result_.value);
    }

    const Integral& result() const { return result_; }

private:
    /// The integral from `a` to `b`, of which `coarse` is an estimate except for the whole range, at depth 1.
    double integrate(double a, double b, double coarse, int depth)
    {
        const double middle = 0.5 * (a + b);
        const PieceSum left = GaussRule(f_, 0.5 * (a + middle), middle - a);
        const PieceSum right = GaussRule(f_, 0.5 * (middle + b), b - middle);
        evaluations_ += 8;
        const double fine = left.value + right.value, difference = fine - coarse;
        estimateSum_ += difference;

        // Half the width leaves a 256th of the error. Each piece may have its share of the tolerance, and is
        // not exact beyond the rounding of its own terms.
        const double correction = difference / 256.0;
        const double share = std::abs(estimateSum_) * tol_ / std::ldexp(1.0, depth);
        const bool accurate = !(std::abs(correction) > std::max(epsilon * (left.size + right.size), share));
        if (depth == 1 || (!accurate && mayRefine(a, depth))) {
            const double rightHalf = integrate(middle, b, right.value, depth + 1);
            return rightHalf + integrate(a, middle, left.value, depth + 1);
        }
        correctionSum_ += correction;
        result_.error += std::abs(correction);
        return fine;
    }

    bool mayRefine(double a, int depth)
    {
        constexpr int mostEvaluations = 500000, depthBeyond = 7, mostDepth = 31;
        if (depth < (evaluations_ < mostEvaluations ? mostDepth : depthBeyond)) return true;
        if (!failed_) result_.failPosition = a;
        failed_ = true;
        return false;
    }

    const Function& f_;
    double tol_;
    int evaluations_ = 0;
    double estimateSum_ = 0.0;  // of the whole integral, as far as it is known
    double correctionSum_ = 0.0;
    bool failed_ = false;
    Integral result_;
};

/// Refines the trapezoid sum `s` for the `n`-th time, from 1 on, by the points halfway between the former
/// ones.
void IntegrateTrapezoidStep(const Function& f, double a, double b, double& s, int n)
{
    constexpr double narrowest = 1e-12;
    if (n == 1) {
        s = (f(a) + f(b)) * (b - a) * 0.5;
        return;
    }
    const int points = 1 << (n - 2);
    const double h = (b - a) / points;
    if (std::abs(h) < narrowest) return;
    double sum = 0.0;
    for (int i = 0; i < points; ++i)
        sum += f(a + 0.5 * h + i * h);
    s = (s + h * sum) * 0.5;
}

/// Simpson's rule by repeated refinement of the trapezoid sum.
Integral IntegrateRomberg(const Function& f, double a, double b, double tol)
{
    constexpr int mostRefinements = 12, trustedFrom = 5;
    double trapezoid = 0.0, simpson = 0.0;
    for (int k = 1; k <= mostRefinements; ++k) {
        const double lastTrapezoid = trapezoid, lastSimpson = simpson;
        IntegrateTrapezoidStep(f, a, b, trapezoid, k);
        simpson = (4.0 * trapezoid - lastTrapezoid) / 3.0;
        const double change = std::abs(simpson - lastSimpson);
        if (!std::isfinite(trapezoid)) break;
        if (k >= trustedFrom && change <= std::abs(lastSimpson) * tol) return {simpson, change, true, a};
    }
    return {trapezoid, std::abs(trapezoid), false, a};
}

constexpr int mostExtrapolated = 20;

/// The value at 0 of the polynomial through `n` points (x, y), and by how much the first point changed it.
double PolynomialExtrapolate(const double* x, const double* y, int n, double& correction)
{
    std::array<double, mostExtrapolated> column;
    std::copy_n(y, n, column.begin());
    for (int m = 1; m < n; ++m) {
        correction = -column[1];
        for (int i = 0; i < n - m; ++i)
            column[i] = (x[i] * column[i + 1] - x[i + m] * column[i]) / (x[i] - x[i + m]);
        correction += column[0];
    }
    return column[0];
}

}  // namespace

Integral IntegrateFunction(const Function& f, double a, double b, double tol)
{
    return AdaptiveIntegration(f, a, b, tol).result();
}

Integral IntegrateTrapezoidExtrapolated(const Function& f, double a, double b, double tol)
{
    constexpr int trustedFrom = 3;
    std::array<double, mostExtrapolated> squaredSteps, sums;
    const double sign = b >= a ? 1.0 : -1.0;
    double sum = 0.0, squaredStep = 1.0;
    for (int n = 1; n <= mostExtrapolated; ++n) {
        IntegrateTrapezoidStep(f, a, b, sum, n);
        if (!std::isfinite(sum)) break;
        sums[n - 1] = sum;
        squaredSteps[n - 1] = squaredStep;
        squaredStep *= 0.25;
        if (n < trustedFrom) continue;
        double correction;
        const double value = PolynomialExtrapolate(squaredSteps.data(), sums.data(), n, correction);
        if (std::abs(correction) < tol) return {sign * std::abs(value), std::abs(correction), true, a};
    }
    return {sum, std::abs(sum), false, a};
}

double IntegrateRombergPieces(const Function& f, double a, double b, double step, bool backwards, double tol)
{
    constexpr double negligibleRest = 1e-8;
    constexpr int mostPieces = 1000;
    if (b < a) return -IntegrateRombergPieces(f, b, a, step, !backwards, tol);
    const double length = b - a, narrowest = 1e-12 * std::max({1.0, std::abs(a), std::abs(b)});
    const Function fromStart = [&](double x) {
        return backwards ? f(std::max(b - x, a)) : f(std::min(a + x, b));
    };
    double sum = 0.0, x = 0.0, h = step > 0.0 && step <= length ? step : length;
    for (int pieces = 0; pieces < mostPieces; ++pieces) {
        const double end = std::min(x + h, length);
        const Integral piece = IntegrateRomberg(fromStart, x, end, tol);
        if (!std::isfinite(piece.value)) return sum;
        if (!piece.converged && end - x > narrowest) {
            h *= 0.5;
            continue;
        }
        sum += piece.value;
        x = end;
        if (x > length - negligibleRest) return sum;
        h *= 2.0;
    }
    return sum + IntegrateRomberg(fromStart, x, length, tol).value;
}

}  // namespace Norvane::Ko::detail
