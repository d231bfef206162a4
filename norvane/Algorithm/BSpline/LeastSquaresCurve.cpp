#include "norvane/Algorithm/BSpline/LeastSquaresCurve.h"

#include <algorithm>
#include <cmath>

#include "norvane/Algorithm/BSpline/ControlPointSystem.h"
#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/Algorithm/BSpline/KnotVectors.h"

namespace BSplineAux {
namespace {

using Norvane::Ko::detail::EnvelopeMatrix;

/// The parameters of an open curve grow with the roots of the distances, so that it doesn't overshoot after a
/// long gap. Those of a closed curve are even ones.
std::vector<double> ParamsOfPoints(std::span<const RyGePoint2d> points, bool periodic)
{
    constexpr double smallestStep = 1e-6;  // keeps repeated points apart
    std::vector<double> params(points.size());
    for (std::size_t i = 1; i < points.size(); ++i) {
        const double step = periodic ? 1.0 : smallestStep + std::sqrt(points[i].distanceTo(points[i - 1]));
        params[i] = params[i - 1] + step;
    }
    const double length = periodic ? static_cast<double>(points.size()) : params.back();
    for (double& param : params)
        param /= length;
    return params;
}

/// The linear map A from the control points of a curve to its points at some ascending parameters. It works
/// on one coordinate at a time.
class Collocation {
public:
    Collocation(const BSplineCurve2d& curve, std::span<const double> params) : curve_(curve)
    {
        for (const double t : params)
            rows_.push_back(SplineCurveCoxDeBoorBasis(curve, t));
    }

    std::vector<double> pointsOf(std::span<const double> controls) const
    {
        std::vector<double> points(rows_.size());
        for (std::size_t i = 0; i < rows_.size(); ++i)
            forEachEntry(rows_[i], [&](int column, double value) { points[i] += value * controls[column]; });
        return points;
    }

    std::vector<double> transposed(std::span<const double> points) const
    {
        std::vector<double> controls(curve_.controlPointCount());
        for (std::size_t i = 0; i < rows_.size(); ++i)
            forEachEntry(rows_[i], [&](int column, double value) { controls[column] += value * points[i]; });
        return controls;
    }

    /// A^T A
    EnvelopeMatrix squareOfColumns() const
    {
        EnvelopeMatrix square = ControlPointSystem(curve_, 1);
        for (const BasisValues& row : rows_) {
            forEachEntry(row, [&](int i, double a) {
                forEachEntry(row, [&](int j, double b) {
                    if (j <= i) square(i, j) += a * b;
                });
            });
        }
        return square;
    }

    /// A A^T
    EnvelopeMatrix squareOfRows() const
    {
        std::vector<int> firstColumns;
        int first = 0;
        for (const BasisValues& row : rows_) {
            while (rows_[first].first + curve_.order <= row.first)
                ++first;
            const bool meetsStart = row.first + curve_.order > curve_.controlPointCount();
            firstColumns.push_back(meetsStart ? 0 : first);
        }
        EnvelopeMatrix square(std::move(firstColumns));
        std::vector<double> controls(curve_.controlPointCount());
        for (int i = 0; i < square.size(); ++i) {
            forEachEntry(rows_[i], [&](int column, double value) { controls[column] = value; });
            for (int j = square.firstColumn(i); j <= i; ++j)
                forEachEntry(rows_[j], [&](int column, double b) { square(i, j) += controls[column] * b; });
            forEachEntry(rows_[i], [&](int column, double) { controls[column] = 0.0; });
        }
        return square;
    }

private:
    template <class Visit>
    void forEachEntry(const BasisValues& row, Visit visit) const
    {
        int column = row.first;
        for (const double value : row.values) {
            visit(column, value);
            if (++column == curve_.controlPointCount()) column = 0;
        }
    }

    const BSplineCurve2d& curve_;
    std::vector<BasisValues> rows_;
};

/// Whether the smallest singular value of A is a fair share of the largest one. `factor` is that of A^T A.
bool IsWellConditioned(const Collocation& collocation, const EnvelopeMatrix& factor, std::size_t pointCount)
{
    constexpr double smallestShare = 1e-6;
    constexpr int iterations = 10;
    // The entries of A are not negative, and those of a row add up to 1. So no eigenvalue of A^T A is above
    // the largest sum of a column of A.
    const std::vector<double> sums = collocation.transposed(std::vector<double>(pointCount, 1.0));
    const double largest = *std::max_element(sums.begin(), sums.end());

    std::vector<double> direction(factor.size());
    for (std::size_t i = 0; i < direction.size(); ++i)
        direction[i] = (i % 2 == 0 ? 1.0 : -1.0) / (1 + i % 7);
    double smallest = 0.0;
    for (int i = 0; i < iterations; ++i) {
        double squares = 0.0;
        for (const double x : direction)
            squares += x * x;
        smallest = 1.0 / std::sqrt(squares);
        for (double& x : direction)
            x *= smallest;
        factor.solve(direction);
    }
    return smallest >= smallestShare * smallestShare * largest;
}

/// Solves A x = b for one coordinate: the best solution, or the shortest one of many.
class CollocationSolver {
public:
    CollocationSolver(const BSplineCurve2d& curve, std::span<const double> params)
        : collocation_(curve, params),
          hasManySolutions_(params.size() < curve.controlPoints.size()),
          factor_(hasManySolutions_ ? collocation_.squareOfRows() : collocation_.squareOfColumns())
    {
        isSolvable_ = factor_.factorize() &&
                      (hasManySolutions_ || IsWellConditioned(collocation_, factor_, params.size()));
    }

    bool isSolvable() const { return isSolvable_; }

    std::vector<double> solve(std::vector<double> b) const
    {
        std::vector<double> solution = solveOnce(b);
        // The square of A has lost half of the digits. A second solution, for what is left, brings them back.
        const std::vector<double> reached = collocation_.pointsOf(solution);
        for (std::size_t i = 0; i < b.size(); ++i)
            b[i] -= reached[i];
        const std::vector<double> correction = solveOnce(std::move(b));
        for (std::size_t i = 0; i < solution.size(); ++i)
            solution[i] += correction[i];
        return solution;
    }

private:
    std::vector<double> solveOnce(std::vector<double> b) const
    {
        if (hasManySolutions_) {
            factor_.solve(b);
            return collocation_.transposed(b);
        }
        std::vector<double> x = collocation_.transposed(b);
        factor_.solve(x);
        return x;
    }

    Collocation collocation_;
    bool hasManySolutions_;
    EnvelopeMatrix factor_;
    bool isSolvable_ = false;
};

}  // namespace

std::optional<BSplineCurve2d> SplineCurveLeastSquares(std::span<const RyGePoint2d> points, int order,
                                                      int controlPointCount, bool periodic)
{
    const int pointCount = static_cast<int>(points.size());
    if (order < 1 || pointCount < std::max(order, 2) || controlPointCount < order) return std::nullopt;

    const std::vector<double> params = ParamsOfPoints(points, periodic);
    BSplineCurve2d curve = {order, periodic,
                            periodic ? SplineKnotUniform(controlPointCount, order, true)
                                     : SplineKnotAveraged(params, controlPointCount, order),
                            std::vector<WeightedPoint>(controlPointCount, {0.0, 0.0, 0.0, 1.0})};
    const CollocationSolver solver(curve, params);
    if (!solver.isSolvable()) return std::nullopt;

    for (const auto& [coordinate, controlCoordinate] :
         {std::pair(&RyGePoint2d::x, &WeightedPoint::x), std::pair(&RyGePoint2d::y, &WeightedPoint::y)})
    {
        double centre = 0.0;
        for (const RyGePoint2d& point : points)
            centre += point.*coordinate / pointCount;
        if (!std::isfinite(centre)) return std::nullopt;
        std::vector<double> offsets;
        for (const RyGePoint2d& point : points)
            offsets.push_back(point.*coordinate - centre);
        const std::vector<double> controls = solver.solve(std::move(offsets));
        for (int i = 0; i < controlPointCount; ++i)
            curve.controlPoints[i].*controlCoordinate = centre + controls[i];
    }
    return curve;
}

}  // namespace BSplineAux
