/*
 * Encloses pieces of sampled curves in boxes, parallelepipeds or points, and tests such records
 * against points, rays and each other. Boxes are compared coordinate by coordinate; for a
 * parallelepiped the question becomes a linear system in the edge factors, and the answer is
 * whether it has a solution. Bounds come from the centroid, scatter matrix and principal axes of
 * the samples, with the range along each axis widened by the tangents. Samples that are too sparse
 * make the build answer false, so that it can be repeated with finer ones.
 */
#include "norvane/geometry/kernel/BoundRecord.h"

#include <cmath>
#include <limits>

#include "norvane/geometry/numeric/SimplexTableau.h"
#include "norvane/geometry/numeric/SymmetricEigen.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double negligible = 1e-12;

/// Enters the edges of `r`, times `sign`, as variables from `firstColumn` on, each of which is at most 1.
void EnterEdges(SimplexTableau& t, const BoundRecord& r, double sign, int firstColumn)
{
    const int n = r.dimension();
    for (int k = 0; k < r.edges.size(); ++k) {
        // Row n + column limits the variable of that column, so a second record's edges must
        // continue where the first one's columns end. With n = 3 and two columns taken, the next
        // edge uses column 2 and row 5.
        const int column = firstColumn + k;
        for (int i = 0; i < n; ++i)
            t.entries(i, column) = sign * r.edges[k][i];
        t.entries(n + column, column) = 1.0;
        t.rhs[n + column] = 1.0;
    }
}

/// The same box as a parallelepiped, with an edge for each side that has an extent.
BoundRecord AsParallelepiped(const BoundRecord& box)
{
    BoundRecord result;
    result.lower = box.lower;
    for (int i = 0; i < box.dimension(); ++i) {
        const double extent = box.upper[i] - box.lower[i];
        // The negation also drops an extent that is not a number. The box from (0, 0, 0) to (2, 0,
        // 3) gets the edges (2, 0, 0) and (0, 0, 3).
        if (!(extent > negligible)) continue;
        DoubleVector edge(box.dimension());
        edge[i] = extent;
        result.edges.append(edge);
    }
    return result;
}

bool IsDiagonal(const DoubleMatrix& m)
{
    for (int i = 0; i < m.rows(); ++i) {
        for (int j = 0; j < m.cols(); ++j) {
            if (i != j && !(std::abs(m(i, j)) <= negligible)) return false;
        }
    }
    return true;
}

}  // namespace

bool BoundRecord::contains(const double* p, double tol) const
{
    const int n = dimension();
    if (isBox()) {
        for (int i = 0; i < n; ++i) {
            if (!(lower[i] <= p[i] && p[i] <= upper[i])) return false;
        }
        return true;
    }
    // Looks for factors from 0 to 1 with which the edges add up to p minus lower. From (0, 0) with
    // edges (2, 0) and (1, 1), the point (2, 0.5) needs 0.75 and 0.5 and lies inside.
    SimplexTableau t(n, edges.size(), edges.size());
    EnterEdges(t, *this, 1.0, 0);
    for (int i = 0; i < n; ++i)
        t.rhs[i] = p[i] - lower[i];
    return IsFeasible(t, tol);
}

bool BoundRecord::containsBySimplex(const DoubleVector& p, double tol) const
{
    const int n = dimension();
    if (isBox()) {
        // Coordinate 0 is the ray's own direction, so only the others must be within the box. With
        // x from 1 to 3, a ray from 0 meets the box and one from 4 doesn't.
        for (int i = 1; i < n; ++i) {
            if (!(lower[i] <= p[i] && p[i] <= upper[i])) return false;
        }
        return p[0] <= upper[0];
    }
    const int beyond = edges.size();  // how far along the ray
    SimplexTableau t(n, edges.size(), edges.size() + 1);
    EnterEdges(t, *this, 1.0, 0);
    // Brings the distance along the ray to the side of the unknowns. It gets no limiting row,
    // because the ray has no end.
    t.entries(0, beyond) = -1.0;
    for (int i = 0; i < n; ++i)
        t.rhs[i] = p[i] - lower[i];
    return IsFeasible(t, tol);
}

bool BoundRecord::isDisjoint(const BoundRecord& a, const BoundRecord& b, double tol)
{
    const int n = a.dimension();
    if (a.isBox() && b.isBox()) {
        for (int i = 0; i < n; ++i) {
            // Touching boxes share a point, so they are not disjoint.
            if (a.lower[i] > b.upper[i] || b.lower[i] > a.upper[i]) return true;
        }
        return false;
    }
    // A converted box has no upper corner and two boxes are settled above, so the recursion is at
    // most one level deep.
    if (a.isBox()) return isDisjoint(AsParallelepiped(a), b, tol);
    if (b.isBox()) return isDisjoint(a, AsParallelepiped(b), tol);

    if (a.edges.isEmpty() && b.edges.isEmpty()) return (a.lower - b.lower).maxAbs() > tol;
    if (b.edges.isEmpty()) return !a.contains(b.lower.data(), tol);
    if (a.edges.isEmpty()) return !b.contains(a.lower.data(), tol);

    const int variables = a.edges.size() + b.edges.size();
    SimplexTableau t(n, variables, variables);
    EnterEdges(t, a, 1.0, 0);
    EnterEdges(t, b, -1.0, a.edges.size());
    // A common point exists when a's edges minus b's edges make up the gap between the bases. On a
    // line, with a from 0 to 2 and b from 3 to 4, 2f - g would have to be 3 but is at most 2.
    for (int i = 0; i < n; ++i)
        t.rhs[i] = b.lower[i] - a.lower[i];
    return !IsFeasible(t, tol);
}

double BoundRecord::extentMeasure() const
{
    double largest = 0.0;
    if (isBox()) {
        for (int i = 0; i < dimension(); ++i)
            largest = std::max(largest, upper[i] - lower[i]);
        // Squared to match the dot products of the edges below. The diagonal doesn't count: a box
        // with sides 3 and 4 gives 16, not 25.
        return largest * largest;
    }
    for (const DoubleVector& edge : edges)
        largest = std::max(largest, edge.dot(edge));
    return largest;
}

void BoundRecord::transformBy(const DoubleMatrix& m)
{
    if (isBox() && IsDiagonal(m)) {
        // Both corners are mapped before the record is overwritten. A negative entry exchanges
        // them in its coordinate, and InitBoundRecordAsBox sorts them again.
        const DoubleVector a = m.timesVector(lower), b = m.timesVector(upper);
        InitBoundRecordAsBox(*this, a.size(), a.data(), b.data());
        return;
    }
    if (isBox()) *this = AsParallelepiped(*this);
    lower = m.timesVector(lower);
    for (DoubleVector& edge : edges)
        edge = m.timesVector(edge);
}

namespace Norvane::Ko::detail {

void InitBoundRecordAsPoint(BoundRecord& r, int n, const double* p)
{
    r = {DoubleVector(p, n), {}, {}};
}

void InitBoundRecordAsBox(BoundRecord& r, int n, const double* a, const double* b)
{
    r = {DoubleVector(a, n), DoubleVector(b, n), {}};
    for (int i = 0; i < n; ++i) {
        if (r.lower[i] > r.upper[i]) std::swap(r.lower[i], r.upper[i]);
    }
}

void InitBoundRecord(BoundRecord& r, int n, const double* base, int m, const double* const* edges)
{
    InitBoundRecordAsPoint(r, n, base);
    for (int k = 0; k < m; ++k)
        r.edges.append(DoubleVector(edges[k], n));
}

void InitBoundRecordFromVectors(BoundRecord& r, const DoubleVector& base, int m, const DoubleVector* edges)
{
    r = {base, {}, {edges, m}};
}

namespace {

/// The samples of one curve piece: points of `n` coordinates, each followed by its derivative.
struct SampleRun {
    const SampleList& list;
    int n;
    int first;
    int last;

    template <class Visitor>
    void forEach(Visitor visit) const
    {
        list.forEachNode(first, last, visit);
    }
};

DoubleVector Centroid(const SampleRun& run)
{
    DoubleVector sum(run.n);
    int count = 0;
    run.forEach([&](std::span<const double> node) {
        for (int i = 0; i < run.n; ++i)
            sum[i] += node[i];
        ++count;
    });
    return (1.0 / count) * sum;
}

DoubleMatrix Scatter(const SampleRun& run, const DoubleVector& centre)
{
    // The sum isn't divided by the number of samples, as only its axes and the sign of its spreads
    // are used.
    DoubleMatrix scatter(run.n, run.n);
    run.forEach([&](std::span<const double> node) {
        for (int i = 0; i < run.n; ++i) {
            for (int j = 0; j < run.n; ++j)
                scatter(i, j) += (node[i] - centre[i]) * (node[j] - centre[j]);
        }
    });
    return scatter;
}

/// How far a curve reaches from its centre along an axis.
struct Range {
    double lower;
    double upper;

    double length() const { return upper - lower; }
};

/// The range of the samples alone, then that of the curve between them, judged by the tangents at the
/// outermost samples.
struct CurveRange {
    Range samples;
    Range curve;
};

CurveRange RangeAlong(const SampleRun& run, const DoubleVector& centre, const DoubleVector& axis, double h)
{
    constexpr double margin = 0.01;
    // The end nodes are recognised by address, so that another sample with the same coordinates
    // isn't taken for one.
    const double* const first = run.list.node(run.first).data();
    const double* const last = run.list.node(run.last).data();
    Range samples = {HUGE_VAL, -HUGE_VAL}, curve = samples;
    double reachOfLowest = 0.0, reachOfHighest = 0.0;
    run.forEach([&](std::span<const double> node) {
        double position = 0.0, velocity = 0.0;
        for (int i = 0; i < run.n; ++i) {
            position += axis[i] * (node[i] - centre[i]);
            velocity += axis[i] * node[run.n + i];
        }
        // At an end of the piece the curve leads to one side only, and goes no further than its sample when
        // that leads inwards.
        const bool isFirst = node.data() == first, isLast = node.data() == last;
        // Between samples the curve may run past an outermost one, so that sample is given the way
        // of two steps at its speed: h = 0.1 and velocity 3 reach 0.6.
        const double reach = isFirst || isLast ? 0.0 : std::abs(2.0 * h * velocity);
        if (position < samples.lower) {
            samples.lower = position;
            reachOfLowest = reach;
        }
        if (position > samples.upper) {
            samples.upper = position;
            reachOfHighest = reach;
        }
        // The cubic through two samples stays between the places a third of the way along their tangents.
        const double before = isFirst ? position : position - h * velocity / 3.0;
        const double behind = isLast ? position : position + h * velocity / 3.0;
        curve.lower = std::min({curve.lower, before, behind});
        curve.upper = std::max({curve.upper, before, behind});
    });
    curve.lower = std::min(curve.lower, samples.lower - reachOfLowest);
    curve.upper = std::max(curve.upper, samples.upper + reachOfHighest);
    // A hundredth is added at each end, so a length of 10 becomes 10.2.
    const double width = margin * curve.length();
    return {samples, {curve.lower - width, curve.upper + width}};
}

/// The parallelepiped along the principal axes. Asks for finer samples by answering false, unless these are
/// to be taken `asTheyAre`.
bool BoundAlongPrincipalAxes(const SampleRun& run, double h, bool asTheyAre, BoundRecord& out)
{
    constexpr double largestGrowth = 0.125;
    const DoubleVector centre = Centroid(run);
    DoubleMatrix axes = Scatter(run, centre);
    DoubleVector spreads;
    if (!DecomposeSymmetric(axes, spreads)) return false;

    // Starts at the centre; each axis then shifts the corner by its lower range, which is measured
    // from there.
    InitBoundRecordAsPoint(out, run.n, centre.data());
    for (int k = 0; k < run.n; ++k) {
        // An axis without spread gets no edge, so a straight piece ends up with a single one.
        if (!(spreads[k] > 0.0)) continue;
        const DoubleVector axis = axes.column(k);
        const auto [samples, curve] = RangeAlong(run, centre, axis, h);
        const double growth = curve.length() - samples.length();
        if (!std::isfinite(growth)) return false;
        // Samples 8 long may grow by 1, so a curve range of 9 passes and one of 10 asks for more
        // samples. The small constant lets axes pass along which the samples hardly extend.
        if (!asTheyAre && growth > largestGrowth * samples.length() + negligible) return false;
        out.lower += curve.lower * axis;
        out.edges.append(curve.length() * axis);
    }
    return true;
}

/// The box around the finite samples. Without any, a point that is nowhere.
void BoundFiniteSamples(const SampleRun& run, BoundRecord& out)
{
    DoubleVector lower, upper;
    run.forEach([&](std::span<const double> node) {
        const DoubleVector p(node.data(), run.n);
        if (!p.isFinite()) return;
        if (lower.isEmpty()) lower = upper = p;
        for (int i = 0; i < run.n; ++i) {
            lower[i] = std::min(lower[i], p[i]);
            upper[i] = std::max(upper[i], p[i]);
        }
    });
    if (lower.isEmpty()) {
        lower.assign(run.n, std::numeric_limits<double>::quiet_NaN());
        InitBoundRecordAsPoint(out, run.n, lower.data());
    } else {
        InitBoundRecordAsBox(out, run.n, lower.data(), upper.data());
    }
}

}  // namespace

bool ComputeOrientedBounds(const SampleList& list, int n, int first, int last, double h, BoundRecord& out,
                           double grow)
{
    constexpr int enoughSamples = 1000;
    const SampleRun run = {list, n, first, last};
    const bool asTheyAre = list.countNodes(first, last) > enoughSamples;
    if (!BoundAlongPrincipalAxes(run, h, asTheyAre, out)) {
        // Finer samples aren't asked for at this number, so the box of the finite ones has to do;
        // it isn't lengthened by `grow`.
        if (asTheyAre) BoundFiniteSamples(run, out);
        return asTheyAre;
    }
    for (DoubleVector& edge : out.edges) {
        // The corner moves by the old edge, so this comes before the edge is lengthened. A `grow`
        // of 0.1 turns 0 to 10 into -1 to 11.
        out.lower -= grow * edge;
        edge = (1.0 + 2.0 * grow) * edge;
    }
    return true;
}

}  // namespace Norvane::Ko::detail
