#include "norvane/Algorithm/BSpline/SquaredDistanceFit.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/Algorithm/BSpline/ClosestParameter.h"
#include "norvane/Algorithm/BSpline/ControlPointSystem.h"
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/FairingTerm.h"

namespace BSplineAux {
namespace {

using Norvane::Ko::detail::EnvelopeMatrix;

/// The closest place of the curve to a point, and how the squared distance between them changes around there:
/// for a small step s of the curve it is (r + s)^T A (r + s) with the residual r and the symmetric matrix A.
struct FootPoint {
    double param;
    BasisValues basis;
    /// From the point to the curve.
    RyGeVector2d residual;
    double xx, xy, yy;

    RyGeVector2d pull() const
    {
        return {xx * residual.x + xy * residual.y, xy * residual.x + yy * residual.y};
    }
    double error() const { return residual.dotProduct(pull()); }
};

FootPoint FootPointAt(const BSplineCurve2d& curve, double t, const RyGePoint2d& point)
{
    constexpr double noLength = 1e-12;
    const CurveFrame frame = SplineCurveCurvatureAt(curve, t);
    const RyGeVector2d &tangent = frame.tangent, &normal = frame.normal;
    const BasisValues basis = SplineCurveCoxDeBoorBasis(curve, t);
    const RyGeVector2d residual = PlanarPoint(WeightedSum(curve, basis)) - point;
    const double length = residual.length();

    // Seen from outside a bend the curve turns away, so that steps along it count, too.
    const bool isOutside = residual.dotProduct(normal) > 0.0;
    const double along = isOutside ? length / (length + frame.radius) : 0.0;
    // Beyond its end the whole distance counts.
    const bool isAtEnd = !curve.periodic && (t == curve.startParam() || t == curve.endParam());
    const double beyond =
        isAtEnd ? std::abs(residual.dotProduct(tangent)) / (length > noLength ? length : 1.0) : 0.0;

    const auto entry = [&](double normals, double tangents, double one) {
        return (1.0 - beyond) * (normals + along * tangents) + beyond * one;
    };
    return {t,
            basis,
            residual,
            entry(normal.x * normal.x, tangent.x * tangent.x, 1.0),
            entry(normal.x * normal.y, tangent.x * tangent.y, 0.0),
            entry(normal.y * normal.y, tangent.y * tangent.y, 1.0)};
}

void CalcFootPoints(const BSplineCurve2d& curve, const std::vector<RyGePoint2d>& points,
                    std::vector<FootPoint>& feet)
{
    const ClosestParameter search(curve);
    feet.clear();
    feet.reserve(points.size());
    for (const RyGePoint2d& point : points)
        feet.push_back(FootPointAt(curve, search.closestParam(point), point));
}

double MeanError(const BSplineCurve2d& curve, const std::vector<FootPoint>& feet, double fairingWeight)
{
    double sum = fairingWeight != 0.0 ? fairingWeight * SplineCurveFairingEnergy(curve) : 0.0;
    for (const FootPoint& foot : feet)
        sum += 0.5 * foot.error();
    return sum / static_cast<double>(feet.size());
}

/// The equations for the best steps of the control points. The unknowns are x and y of each one in turn.
struct StepSystem {
    EnvelopeMatrix matrix;
    std::vector<double> b;

    explicit StepSystem(const BSplineCurve2d& curve)
        : matrix(ControlPointSystem(curve, 2)), b(2 * curve.controlPoints.size())
    {
    }

    void add(const FootPoint& foot, int controlPointCount)
    {
        const RyGeVector2d pull = foot.pull();
        for (int i = 0; i < static_cast<int>(foot.basis.values.size()); ++i) {
            const int row = 2 * ((foot.basis.first + i) % controlPointCount);
            b[row] -= foot.basis.values[i] * pull.x;
            b[row + 1] -= foot.basis.values[i] * pull.y;
            for (int j = 0; j < static_cast<int>(foot.basis.values.size()); ++j) {
                const int column = 2 * ((foot.basis.first + j) % controlPointCount);
                if (column > row) continue;
                const double factor = foot.basis.values[i] * foot.basis.values[j];
                matrix(row, column) += factor * foot.xx;
                matrix(row + 1, column) += factor * foot.xy;
                matrix(row + 1, column + 1) += factor * foot.yy;
                if (column < row) matrix(row, column + 1) += factor * foot.xy;
            }
        }
    }

    template <class Visit>
    void forEachEntry(const Visit& visit)
    {
        for (int row = 0; row < matrix.size(); ++row) {
            for (int column = matrix.firstColumn(row); column <= row; ++column)
                visit(row, column, matrix(row, column));
        }
    }

    /// Which unknowns hardly any point has a say in.
    std::vector<bool> findFreeUnknowns()
    {
        constexpr double nextToNothing = 0.2;
        std::vector<bool> isFree(b.size(), true);
        forEachEntry([&](int row, int column, double value) {
            if (std::abs(value) > nextToNothing) isFree[row] = isFree[column] = false;
        });
        return isFree;
    }

    /// Makes the solution of these unknowns 0.
    void pin(const std::vector<bool>& isPinned)
    {
        forEachEntry([&](int row, int column, double& value) {
            if (isPinned[row] || isPinned[column]) value = row == column ? 1.0 : 0.0;
        });
        for (std::size_t i = 0; i < b.size(); ++i) {
            if (isPinned[i]) b[i] = 0.0;
        }
    }

    /// Where the curve is straight nothing holds the control points along it: keeps their steps small.
    void damp()
    {
        constexpr double share = 1e-4;
        double largest = 0.0;
        for (int i = 0; i < matrix.size(); ++i)
            largest = std::max(largest, matrix(i, i));
        for (int i = 0; i < matrix.size(); ++i)
            matrix(i, i) += share * largest;
    }
};

/// Lets control points that no data point holds follow those beside them: half way to the line between the
/// nearest ones that are held or, at the end of an open curve, half way to the next one.
void FollowNeighbours(const BSplineCurve2d& curve, const std::vector<bool>& isHeld,
                      std::vector<RyGeVector2d>& steps)
{
    const int count = curve.controlPointCount();
    if (std::ranges::find(isHeld, true) == isHeld.end()) return;
    std::vector<int> before(count), behind(count);
    for (int i = 0, last = -1; i < count; ++i)
        before[i] = last = isHeld[i] ? i : last;
    for (int i = count - 1, next = count; i >= 0; --i)
        behind[i] = next = isHeld[i] ? i : next;
    if (curve.periodic) {
        const int last = before[count - 1], first = behind[0];
        std::ranges::replace(before, -1, last);
        std::ranges::replace(behind, count, first);
    }

    const auto pointAt = [&curve](int i) { return PlanarPoint(curve.controlPoints[i]); };
    const auto halfWayTo = [&](int neighbour, int i) {
        const RyGeVector2d step = isHeld[neighbour] ? steps[neighbour] : RyGeVector2d{};
        return 0.5 * (pointAt(neighbour) + step - pointAt(i));
    };
    for (int i = 0; i < count; ++i) {
        if (isHeld[i]) continue;
        const int p = before[i], q = behind[i];
        if (p == -1) {
            const RyGeVector2d step = halfWayTo(i + 1, i);
            for (int k = 0; k <= i; ++k)
                steps[k] += step;
        } else if (q == count) {
            const RyGeVector2d step = halfWayTo(i - 1, i);
            for (int k = i; k < count; ++k)
                steps[k] += step;
        } else {
            const int gap = q > p ? q - p : q - p + count, place = i > p ? i - p : i - p + count;
            const RyGePoint2d from = pointAt(p) + steps[p], to = pointAt(q) + steps[q];
            steps[i] = 0.5 * (from + static_cast<double>(place) / gap * (to - from) - pointAt(i));
        }
    }
}

/// One step towards the points. False when it is undefined.
bool MoveControlPoints(BSplineCurve2d& curve, const std::vector<FootPoint>& feet, double fairingWeight)
{
    const int count = curve.controlPointCount();
    StepSystem system(curve);
    for (const FootPoint& foot : feet)
        system.add(foot, count);
    const std::vector<bool> isFree = system.findFreeUnknowns();
    system.damp();  // by what the points weigh: by the fairing, steps along the curve would be far too small
    if (fairingWeight != 0.0) SplineCurveFairingMatrix(curve, fairingWeight, system.matrix, system.b);
    system.pin(isFree);
    if (!system.matrix.factorize()) return false;
    system.matrix.solve(system.b);

    std::vector<RyGeVector2d> steps(count);
    std::vector<bool> isHeld(count);
    for (int i = 0; i < count; ++i) {
        steps[i] = {system.b[2 * i], system.b[2 * i + 1]};
        isHeld[i] = !(isFree[2 * i] && isFree[2 * i + 1]);
    }
    FollowNeighbours(curve, isHeld, steps);
    for (int i = 0; i < count; ++i)
        curve.controlPoints[i] = PlanarControlPoint(PlanarPoint(curve.controlPoints[i]) + steps[i]);
    return true;
}

void MoveHalfWayBack(BSplineCurve2d& curve, const BSplineCurve2d& previous)
{
    for (int i = 0; i < curve.controlPointCount(); ++i) {
        const RyGePoint2d from = PlanarPoint(previous.controlPoints[i]);
        curve.controlPoints[i] =
            PlanarControlPoint(from + 0.5 * (PlanarPoint(curve.controlPoints[i]) - from));
    }
}

}  // namespace

std::optional<RefinedCurve> RefineCurve(const BSplineCurve2d& start, const std::vector<RyGePoint2d>& points,
                                        const RefinementLimits& limits, Norvane::Ko::Progress& progress)
{
    // What a step gains on noisy points beyond the first few ones is that the curve follows the noise.
    constexpr double smallShare = 0.05;
    constexpr int mostHalvings = 3;
    BSplineCurve2d curve = start;
    std::vector<FootPoint> feet, nextFeet;
    CalcFootPoints(curve, points, feet);
    double error = MeanError(curve, feet, limits.fairingWeight);
    if (!std::isfinite(error)) return std::nullopt;

    const auto result = [&](OptimizationStatus status) {
        if (error <= limits.errorThreshold) status = OptimizationStatus::BelowThreshold;
        RefinedCurve refined = {curve, error, status, {}, {}};
        for (const FootPoint& foot : feet) {
            refined.footParams.push_back(foot.param);
            refined.pointErrors.push_back(foot.error());
        }
        return refined;
    };
    for (int iteration = 0; iteration < limits.maxIterations; ++iteration) {
        if (error <= limits.changeThreshold) return result(OptimizationStatus::SmallChange);
        progress.setProgress(static_cast<double>(iteration) / limits.maxIterations);
        if (progress.isCancelled()) return std::nullopt;

        BSplineCurve2d next = curve;
        if (!MoveControlPoints(next, feet, limits.fairingWeight))
            return result(OptimizationStatus::ErrorIncreased);
        CalcFootPoints(next, points, nextFeet);
        double nextError = MeanError(next, nextFeet, limits.fairingWeight);
        // The step is the best one for small steps only.
        for (int i = 0; i < mostHalvings && !(nextError <= error); ++i) {
            MoveHalfWayBack(next, curve);
            CalcFootPoints(next, points, nextFeet);
            nextError = MeanError(next, nextFeet, limits.fairingWeight);
        }
        if (!(nextError <= error)) return result(OptimizationStatus::ErrorIncreased);
        const double change = error - nextError;
        curve = std::move(next);
        std::swap(feet, nextFeet);
        error = nextError;
        if (change <= std::max(limits.changeThreshold, smallShare * MeanError(curve, feet, 0.0)))
            return result(OptimizationStatus::SmallChange);
    }
    return result(OptimizationStatus::IterationLimit);
}

}  // namespace BSplineAux
