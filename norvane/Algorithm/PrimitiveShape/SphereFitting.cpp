/*
 * Fits a sphere to points in two stages, each a least squares problem in four unknowns. The
 * estimate solves one set of linear equations; the refinement starts from `initial` and improves
 * the true distances step by step. Both first bring the points to about unit size and scale the
 * answer back, so that the fixed tolerances suit clouds of any size. Whoever calls only the
 * refinement must set `initial` before.
 */
#include "norvane/Algorithm/PrimitiveShape/SphereFitting.h"

#include <array>
#include <cmath>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/AxisFit.h"
#include "norvane/core/fitting/SingularValues.h"

using namespace Norvane::Ko;
using namespace Norvane::Ko::detail;

namespace {

using Row = std::array<double, 4>;

/// Linear equations for four unknowns, of which there may be any number.
class LinearEquations {
public:
    void add(const Row& row, double value)
    {
        // A full table shrinks to four rows, so memory stays the same for any number of points.
        // The 257th equation triggers this first and lands in row 4; after that it happens once in
        // 252 equations.
        if (count_ == capacity) compress();
        rows_[count_] = row;
        values_[count_++] = value;
    }

    /// The unknowns that leave the smallest squared errors; false when the equations don't determine them.
    bool solve(Row& x)
    {
        constexpr double negligible = 1e-12;
        compress();
        // Relies on the singular values coming in descending order. Points in one plane make the
        // last one vanish in the estimate. The negated comparison also turns away NaN.
        if (!(s_[3] > negligible * s_[0])) return false;
        x = {};
        for (int k = 0; k < 4; ++k) {
            // After compress() `values_` holds U^T values, so dividing by `s_` and multiplying by
            // V gives the solution.
            for (int i = 0; i < 4; ++i)
                x[i] += V_[4 * i + k] * values_[k] / s_[k];
        }
        return true;
    }

private:
    static constexpr int capacity = 256;

    /// Replaces the equations by four with the same solution: with rows = U diag(s) V^T these are
    /// diag(s) V^T x = U^T values.
    void compress()
    {
        std::array<Row, capacity> U;
        const double* rowPointers[capacity];
        double* pointersU[capacity];
        for (int i = 0; i < count_; ++i) {
            rowPointers[i] = rows_[i].data();
            pointersU[i] = U[i].data();
        }
        SingularValueDecompose(rowPointers, count_, pointersU, s_, V_);
        // Summed apart from `values_`, whose old entries are needed until the last row is done.
        Row values{};
        for (int i = 0; i < count_; ++i) {
            for (int k = 0; k < 4; ++k)
                values[k] += U[i][k] * values_[i];
        }
        for (int k = 0; k < 4; ++k) {
            // Vector k is column k of V, which is stored row by row: its component i is at 4 * i +
            // k.
            for (int i = 0; i < 4; ++i)
                rows_[k][i] = s_[k] * V_[4 * i + k];
            values_[k] = values[k];
        }
        count_ = 4;
    }

    int count_ = 0;
    std::array<Row, capacity> rows_;
    std::array<double, capacity> values_;
    double s_[4], V_[16];
};

/// Points about one unit wide around the origin, for which all figures below are about 1.
class UnitPoints {
public:
    UnitPoints(std::span<const RyGePoint3d> points, const PointSpread& spread) : spread_(spread)
    {
        positions.reserve(points.size());
        for (const RyGePoint3d& p : points)
            positions.push_back((1.0 / spread.size) * (p - spread.centre));
    }

    std::vector<RyGeVector3d> positions;

    PrimitiveShapesNS::Sphere toWorld(const RyGeVector3d& centre, double radius) const
    {
        // Undoes the scaling: with a size of 10, a radius of 0.5 becomes 5.
        return {spread_.size * radius, spread_.centre + spread_.size * centre};
    }
    Row fromWorld(const PrimitiveShapesNS::Sphere& sphere) const
    {
        const RyGeVector3d centre = (1.0 / spread_.size) * (sphere.centre - spread_.centre);
        return {centre.x, centre.y, centre.z, sphere.radius / spread_.size};
    }

private:
    PointSpread spread_;
};

double Length(const Row& v)
{
    return std::sqrt(v[0] * v[0] + v[1] * v[1] + v[2] * v[2] + v[3] * v[3]);
}

/// Sets the equations to how the distances of the points from a sphere (centre, radius) change with it.
/// Answers the sum of the squared distances.
double SphereDistanceResiduals(const std::vector<RyGeVector3d>& points, const Row& sphere,
                               LinearEquations& equations)
{
    const RyGeVector3d centre = {sphere[0], sphere[1], sphere[2]};
    equations = {};
    double cost = 0.0;
    for (const RyGeVector3d& p : points) {
        const RyGeVector3d v = p - centre;
        const double length = v.length(), distance = length - sphere[3];
        // A point at the centre has no direction. The zero vector leaves its equation to act on
        // the radius alone.
        const RyGeVector3d u = length > 0.0 ? (1.0 / length) * v : RyGeZeroVector3d;
        // The row holds the derivatives of the distance by centre and radius. For a unit sphere at
        // the origin, the point (2, 0, 0) gives the row (-1, 0, 0, -1) and the value 1.
        equations.add({-u.x, -u.y, -u.z, -1.0}, distance);
        cost += distance * distance;
    }
    return cost;
}

/// Moves `sphere` until a step would change it by less than the share `tolerance`. Steps are shortened by
/// `damping`, which falls while they succeed.
bool RefineSphereGeometric(const std::vector<RyGeVector3d>& points, double damping, double tolerance,
                           Row& sphere)
{
    constexpr int mostSteps = 100, mostRejected = 100;
    LinearEquations equations, trialEquations;
    double cost = SphereDistanceResiduals(points, sphere, equations);
    for (int steps = 0, rejected = 0; steps < mostSteps && rejected < mostRejected;) {
        // Works on a copy, because after a rejected step the same equations are needed again with
        // another damping.
        LinearEquations damped = equations;
        for (int k = 0; k < 4; ++k) {
            Row row{};
            // Four more equations ask each unknown of the step to be 0. The larger the damping,
            // the more they weigh and the shorter the step gets.
            row[k] = damping;
            damped.add(row, 0.0);
        }
        Row step;
        if (!damped.solve(step)) return false;
        // The last small step isn't applied. The added tolerance keeps the bound above 0 even for
        // a sphere of zeros.
        if (Length(step) < tolerance * (Length(sphere) + tolerance)) return true;

        Row trial;
        for (int k = 0; k < 4; ++k)
            trial[k] = sphere[k] - step[k];
        const double trialCost = SphereDistanceResiduals(points, trial, trialEquations);
        // A step counts only if it lowers the cost and leaves a positive radius; a cost of NaN
        // fails as well.
        if (trialCost < cost && trial[3] > 0.0) {
            sphere = trial;
            cost = trialCost;
            equations = trialEquations;
            damping /= 2.0;
            // Only rejections in a row count towards the limit.
            rejected = 0;
            ++steps;
        } else {
            damping *= 2.0;
            ++rejected;
        }
    }
    return false;
}

}  // namespace

bool SphereFitting::Fit()
{
    Progress& progress = DummyProgress::instance();
    // The refinement starts from what the estimate wrote to `initial`, so it is skipped when that
    // fails.
    return InitialEstimateWithProgress(progress) == ErrorCode::Success &&
           FaithfulFittingWithProgress(progress) == ErrorCode::Success;
}

ErrorCode SphereFitting::InitialEstimateWithProgress(Progress& progress)
{
    const ProgressTicker ticker(progress, 1);
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return ErrorCode::Failed;
    const UnitPoints unit(points(), *spread);
    LinearEquations equations;
    // The sphere equation is written as |p|^2 + a.p + d = 0, which is linear in a = -2 centre and
    // d = |centre|^2 - radius^2.
    for (const RyGeVector3d& p : unit.positions)
        equations.add({p.x, p.y, p.z, 1.0}, -p.lengthSquared());
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    Row x;
    if (!equations.solve(x)) return ErrorCode::Failed;
    if (progress.isCancelled()) return ErrorCode::Cancelled;
    const RyGeVector3d centre = -0.5 * RyGeVector3d{x[0], x[1], x[2]};
    // For example, x = (-2, 0, 0, -3) gives the centre (1, 0, 0) and a squared radius of 1 + 3 =
    // 4.
    const double radiusSquared = centre.lengthSquared() - x[3];
    if (!(radiusSquared >= 0.0)) return ErrorCode::Failed;
    initial = unit.toWorld(centre, std::sqrt(radiusSquared));
    return ErrorCode::Success;
}

ErrorCode SphereFitting::FaithfulFittingWithProgress(Progress& progress)
{
    constexpr double damping = 1.0, tolerance = 1e-6;
    const ProgressTicker ticker(progress, 1);
    const auto spread = SpreadOfCurvedSurface(points());
    if (!spread) return ErrorCode::Failed;
    const UnitPoints unit(points(), *spread);
    Row x = unit.fromWorld(initial);
    // Works on the local `x`, so a failure leaves `sphere` as it was.
    if (!RefineSphereGeometric(unit.positions, damping, tolerance, x)) return ErrorCode::Failed;
    sphere = unit.toWorld({x[0], x[1], x[2]}, x[3]);
    return ErrorCode::Success;
}
