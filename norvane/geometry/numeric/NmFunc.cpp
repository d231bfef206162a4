#include "norvane/geometry/numeric/NmFunc.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace {

constexpr double epsilon = std::numeric_limits<double>::epsilon();
constexpr int mostNewtonSteps = 66;
constexpr int mostMinimisationPasses = 44;

bool HaveOppositeSigns(double fa, double fb)
{
    return (fa <= 0.0 && fb >= 0.0) || (fa >= 0.0 && fb <= 0.0);
}

/// The golden section of the range from `near` to `far`, on the side of `near`.
double PointNearer(double near, double far)
{
    return 0.618034 * near + 0.381966 * far;
}

/// A place between the ends, nearer to the one with the smaller value.
double PointInside(double a, double fa, double c, double fc, double tol)
{
    if (fa < fc - tol) return PointNearer(a, c);
    if (fc < fa - tol) return PointNearer(c, a);
    return std::midpoint(a, c);
}

void TakeLowerEnd(double a, double fa, double c, double fc, double& b, double& fMin)
{
    b = fc < fa ? c : a;
    fMin = std::min(fa, fc);
}

}  // namespace

bool NmFunc::findRootBetween(double& x, double a, double b, double tol) const
{
    constexpr double narrowest = 1000.0 * epsilon;
    double fa = f(a), fb = f(b);
    if (!HaveOppositeSigns(fa, fb) || !std::isfinite(a) || !std::isfinite(b)) return false;
    if (std::abs(fa) <= tol || std::abs(fb) <= tol) {
        x = std::abs(fa) <= tol ? a : b;
        return true;
    }
    bool halve = false;
    double trial = a;
    do {
        const double previous = trial, previousWidth = b - a;
        if (halve) {
            trial = std::midpoint(a, b);
        } else {
            trial = std::abs(fb) > std::abs(fa) ? PointNearer(a, b) : PointNearer(b, a);
        }
        const double value = f(trial);
        if (std::isnan(value)) return false;
        if (HaveOppositeSigns(value, fa) && value != 0.0) {
            b = trial;
            fb = value;
        } else {
            a = trial;
            fa = value;
        }
        if (std::abs(trial - previous) < epsilon && previousWidth - (b - a) < epsilon) {
            if (halve) break;
            halve = true;
        }
    } while (std::abs(fa) > tol && std::abs(fb) > tol && b - a > narrowest);
    x = trial;
    return true;
}

bool NmFunc::minimize(double a, double& b, double c, double& fMin, double tol) const
{
    const double fa = f(a), fc = f(c);
    if (!(a < b && b < c)) b = PointInside(a, fa, c, fc, tol);
    fMin = f(b);
    if (std::isnan(fMin) || !std::isfinite(c - a)) return false;
    if (fMin < fa - tol && fMin < fc - tol) return minimizeParabolic(a, b, c, fMin, tol);

    // Close in on the lower end, until a place below it shows up or the values meet.
    double inner = b, end, fEnd;
    TakeLowerEnd(a, fa, c, fc, end, fEnd);
    do {
        b = std::midpoint(end, inner);
        fMin = f(b);
        if (fMin < fEnd - tol)
            return minimizeParabolic(std::min(end, inner), b, std::max(end, inner), fMin, tol);
        inner = b;
    } while (fMin > fEnd + tol);
    b = end;
    fMin = fEnd;
    return true;
}

namespace {

/// Three places in ascending order, of which the middle one has the lowest value.
struct Bracket {
    double a, fa, b, fb, c, fc;

    /// Narrows the bracket by the place `x` inside it.
    void narrow(double x, double fx)
    {
        const bool above = x >= b, lowest = fx < fb;
        if (lowest) {
            std::swap(x, b);
            std::swap(fx, fb);
        }
        // The former middle bounds the side that the lowest place came from.
        (above == lowest ? a : c) = x;
        (above == lowest ? fa : fc) = fx;
    }

    double middleOfLongerSide() const { return b - a > c - b ? std::midpoint(a, b) : std::midpoint(b, c); }

    /// The lowest place of the parabola through all three, in the inner half of the bracket.
    double vertex() const
    {
        const double ab = b - a, ac = c - a;
        const double x =
            a - 0.5 * ((fb - fa) * ac * ac - (fc - fa) * ab * ab) / ((fc - fa) * ab - (fb - fa) * ac);
        return std::isnan(x) ? middleOfLongerSide() : std::clamp(x, std::midpoint(a, b), std::midpoint(b, c));
    }
};

}  // namespace

bool NmFunc::minimizeParabolic(double a, double& b, double c, double& fMin, double tol) const
{
    if (!(a < b && b < c)) b = std::midpoint(a, c);
    Bracket bracket = {a, f(a), b, f(b), c, f(c)};
    fMin = bracket.fb;
    if (std::isnan(fMin)) return false;
    if (bracket.fa <= fMin || bracket.fc <= fMin) {
        TakeLowerEnd(a, bracket.fa, c, bracket.fc, b, fMin);
        return true;
    }
    bool converged = false;
    for (int pass = 0; pass < mostMinimisationPasses && !converged; ++pass) {
        const double vertex = bracket.vertex(), width = bracket.c - bracket.a;
        bracket.narrow(vertex, f(vertex));
        if (bracket.c - bracket.a > 0.5 * width) {
            const double x = bracket.middleOfLongerSide();
            bracket.narrow(x, f(x));
        }
        converged = bracket.fc - bracket.fb < tol && bracket.fa - bracket.fb < tol;
    }
    b = bracket.b;
    fMin = bracket.fb;
    return converged;
}

bool NmFuncC1::findRootBetween(double& x, double a, double b, double tol) const
{
    double root = a;
    for (int step = 0; step < mostNewtonSteps; ++step) {
        const double value = f(root);
        if (std::abs(value) < tol) return confirmRoot(x, root, a, b, tol);
        const double slope = df(root);
        if (!(std::abs(slope) * (b - a) >= 0.3 * std::abs(value))) break;
        root -= value / slope;
        if (!(root >= a - tol && root <= b + tol)) break;
    }
    return NmFunc::findRootBetween(x, a, b, tol);
}

bool NmFuncC1::confirmRoot(double& x, double candidate, double a, double b, double tol) const
{
    for (double reach = tol; std::isfinite(reach); reach *= 2.0) {
        const double lo = std::max(candidate - reach, a), hi = std::min(candidate + reach, b);
        if (HaveOppositeSigns(f(lo), f(hi))) {
            if (reach > tol) return NmFunc::findRootBetween(x, lo, hi, tol);
            x = std::clamp(candidate, a, b);
            return true;
        }
        if (lo <= a && hi >= b) break;
    }
    return false;
}

bool NmFuncC1::minimize(double a, double& b, double c, double& fMin, double tol) const
{
    const double fa = f(a), fc = f(c);
    if (!(a < b && b < c)) b = PointInside(a, fa, c, fc, tol);
    fMin = f(b);
    if (std::isnan(fMin) || !std::isfinite(c - a)) return false;
    if (fMin > std::min(fa, fc)) TakeLowerEnd(a, fa, c, fc, b, fMin);

    // The function falls from the lowest place found so far towards `limit`, and has risen again there.
    double slope = df(b), limit = slope < 0.0 ? c : a;
    const double flat = tol * std::abs(slope);
    for (int pass = 0; pass < mostMinimisationPasses; ++pass) {
        if (std::abs(limit - b) < tol || std::abs(slope) < flat) break;
        const double x = std::midpoint(b, limit), slopeAtX = df(x);
        bool nearer = slopeAtX * slope > 0.0;
        // Two distant places may lie in different valleys, which only the values tell. Closer by, the slope
        // is the more exact of the two.
        constexpr int coarsePasses = 8;
        if (nearer && pass < coarsePasses) {
            const double value = f(x);
            nearer = value <= fMin;
            fMin = std::min(value, fMin);
        }
        if (nearer) {
            b = x;
            slope = slopeAtX;
        } else {
            limit = x;
        }
    }
    fMin = f(b);
    return true;
}

bool NmFuncC1::minimizeInInterval(double& x, double& fMin, double tol) const
{
    return minimize(lower, x, upper, fMin, tol);
}

bool NmFuncC1::newtonInInterval(double& x, double a, double b, double tol) const
{
    const double resolution = epsilon * std::max(std::abs(a), std::abs(b));
    // Steps as short as this are followed by one that is the square of them. One that is no shorter comes
    // from the rounding of the values, and no other will lead closer.
    const double shortMove = std::sqrt(epsilon) * (b - a);
    double lastMove = std::numeric_limits<double>::infinity();
    for (int step = 0; step < mostNewtonSteps; ++step) {
        const double value = f(x);
        if (std::abs(value) < tol) return true;
        const double slope = df(x);
        if (!(std::abs(slope) * (b - a) >= tol)) return false;
        const double move = -value / slope;
        if ((x == a && move < 0.0) || (x == b && move > 0.0)) return false;
        x = std::clamp(x + move, a, b);
        if (std::abs(move) <= resolution || (lastMove < shortMove && std::abs(move) >= lastMove)) return true;
        lastMove = std::abs(move);
    }
    return false;
}

namespace {

struct PieceEnd {
    double x = 0.0;
    double f = 0.0;
    double df = 0.0;
    bool done = false;  // already in the list of roots
};

class RootCollector {
public:
    RootCollector(const NmFuncC1& function, double from, double to, double tol, std::vector<double>& roots)
        : function_(function),
          tol_(tol),
          narrowest_(4.0 * epsilon * std::max(std::abs(from), std::abs(to))),
          roots_(roots)
    {
    }

    PieceEnd evaluate(double x, bool done = false) const
    {
        return {x, function_.f(x), function_.df(x), done};
    }

    void searchPiece(PieceEnd& a, PieceEnd& b)
    {
        const double h = b.x - a.x;
        const double fa = orZero(a.f, tol_), fb = orZero(b.f, tol_);
        const double da = orZero(a.df, tol_ / h), db = orZero(b.df, tol_ / h);
        if (!std::isfinite(fa + fb + da + db) || piecesLeft_-- <= 0) return;
        appendIfRoot(a, fa);
        appendIfRoot(b, fb);
        if ((a.done && b.done) || (da == 0.0 && db == 0.0 && fa * fb >= 0.0)) return;

        const double middle = std::midpoint(a.x, b.x), fm = orZero(function_.f(middle), tol_);
        if (fm == 0.0) {
            roots_.push_back(middle);
            searchHalves(a, evaluate(middle, true), b);
        } else if (fa == 0.0 && da == 0.0) {
            appendRootBeside(a.x, b.x, fb);
        } else if (fb == 0.0 && db == 0.0) {
            appendRootBeside(b.x, a.x, fa);
        } else if (fa * fb < 0.0 && !mayTurnBack(fa, da, fb, db, h)) {
            appendRootBetween(a.x, b.x);
        } else if (fa * fb < 0.0 || fa * fm < 0.0 || mayReachZero(fa, da, fb, db, h)) {
            searchHalves(
                a, evaluate(std::abs(fb) >= std::abs(fa) ? PointNearer(a.x, b.x) : PointNearer(b.x, a.x)), b);
        }
    }

private:
    static double orZero(double value, double tol) { return std::abs(value) < tol ? 0.0 : value; }

    /// Whether the function can come to zero inside a piece at whose ends it has no opposite signs: not when
    /// it leaves a root at one end for good, nor when both tangents stay on one side.
    static bool mayReachZero(double fa, double da, double fb, double db, double h)
    {
        if (fa == 0.0) return da * db < 0.0 || da * fb < 0.0;
        if (fb == 0.0) return da * db < 0.0 || db * fa > 0.0;
        const double tangentAtB = fa + da * h, tangentAtA = fb - db * h;
        return fa > 0.0 ? tangentAtB <= 0.0 || tangentAtA <= 0.0 : tangentAtB >= 0.0 || tangentAtA >= 0.0;
    }

    /// Whether the function may have three roots in a piece in which it changes its sign. The tangents at the
    /// ends of a cubic that does meet zero close to them, within a third of the piece both together.
    static bool mayTurnBack(double fa, double da, double fb, double db, double h)
    {
        constexpr double closeBy = 0.5;
        const double fromA = -fa / da, fromB = fb / db;
        return fromA > 0.0 && fromB > 0.0 && fromA + fromB < closeBy * h;
    }

    void appendIfRoot(PieceEnd& end, double f)
    {
        if (end.done || f != 0.0) return;
        end.done = true;
        roots_.push_back(end.x);
    }

    void appendRootBetween(double a, double b)
    {
        const double middle = std::midpoint(a, b);
        double x = middle;
        if (!function_.newtonInInterval(x, a, b, tol_)) {
            x = middle;
            function_.NmFunc::findRootBetween(x, a, b, tol_);
        }
        roots_.push_back(x);
    }

    /// Appends the root between `touched`, where the function only touches zero, and the other end, where it
    /// has this value. It may lie close to either.
    void appendRootBeside(double touched, double other, double value)
    {
        for (const double fraction : {0.5, 0.001}) {
            const double x = std::lerp(touched, other, fraction);
            if (!(function_.f(x) * value < 0.0)) continue;
            appendRootBetween(std::min(x, other), std::max(x, other));
            return;
        }
    }

    void searchHalves(PieceEnd& a, PieceEnd middle, PieceEnd& b)
    {
        if (!(b.x - a.x > narrowest_)) return;
        searchPiece(a, middle);
        searchPiece(middle, b);
    }

    const NmFuncC1& function_;
    double tol_;
    double narrowest_;  // piece that can still be split
    std::vector<double>& roots_;
    int piecesLeft_ = 10000;  // a function that swings faster than that has no countable roots
};

}  // namespace

void NmFuncC1::collectRoots(double a, double b, std::vector<double>& roots, bool& doneA, bool& doneB,
                            double tol) const
{
    RootCollector collector(*this, a, b, tol, roots);
    PieceEnd from = collector.evaluate(a, doneA), to = collector.evaluate(b, doneB);
    collector.searchPiece(from, to);
    doneA = from.done;
    doneB = to.done;
}

std::vector<double> NmFuncC1::findAllRoots(int pieces, double scale) const
{
    std::vector<double> roots;
    const double h = (upper - lower) / pieces;
    if (pieces < 1 || !(h > 0.0) || !std::isfinite(h)) return roots;
    RootCollector collector(*this, lower, upper, scale * epsilon, roots);
    PieceEnd from = collector.evaluate(lower);
    for (int piece = 1; piece <= pieces; ++piece) {
        PieceEnd to = collector.evaluate(piece == pieces ? upper : from.x + h);
        collector.searchPiece(from, to);
        from = to;
    }
    std::sort(roots.begin(), roots.end());
    return roots;
}
