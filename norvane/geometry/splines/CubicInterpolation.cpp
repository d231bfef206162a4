#include "norvane/geometry/splines/CubicInterpolation.h"

namespace Norvane::Ko::detail {

namespace {

/// A control point in terms of its neighbours: below * previous + own * itself + above * next = sum.
struct Row {
    double below, own, above;
    RyGeVector3d sum;
};

/// The knots with each inner parameter `multiplicity` times and the ends as often as a cubic needs.
std::vector<double> KnotsAt(std::span<const double> params, int multiplicity)
{
    std::vector<double> knots(4, params.front());
    for (std::size_t i = 1; i + 1 < params.size(); ++i)
        knots.insert(knots.end(), multiplicity, params[i]);
    knots.insert(knots.end(), 4, params.back());
    return knots;
}

/// At knot m, only three B-splines are not zero.
Row RowThrough(const RyGePoint3d& point, const double* knot)
{
    const double before = knot[0] - knot[-1], behind = knot[1] - knot[0], both = knot[1] - knot[-1];
    const double first = behind * behind / (both * (knot[1] - knot[-2]));
    const double last = before * before / (both * (knot[2] - knot[-1]));
    return {first, 1.0 - first - last, last, point.asVector()};
}

/// Solves the rows for the control points between the first and the last one, which are known.
void SolveRows(std::vector<Row>& rows, std::vector<RyGePoint3d>& points)
{
    RyGeVector3d previous = points.front().asVector();
    double ratio = 0.0;  // how much of the next point is still to be taken away from the previous one
    for (std::size_t i = 0; i < rows.size(); ++i) {
        Row& row = rows[i];
        const double pivot = row.own - row.below * ratio;
        previous = 1.0 / pivot * (row.sum - row.below * previous);
        points[i + 1] = RyGeOrigin3d + previous;
        ratio = row.above /= pivot;
    }
    for (std::size_t i = rows.size(); i > 0; --i)
        points[i] -= rows[i - 1].above * points[i + 1].asVector();
}

}  // namespace

CubicSpline InterpolatePoints(std::span<const double> params, std::span<const RyGePoint3d> points,
                              const RyGeVector3d& startTangent, const RyGeVector3d& endTangent)
{
    const std::size_t n = points.size();
    CubicSpline spline{KnotsAt(params, 1), std::vector<RyGePoint3d>(n + 2)};
    spline.points.front() = points.front();
    spline.points.back() = points.back();
    const double* k = spline.knots.data();

    std::vector<Row> rows;
    const bool hasStart = !startTangent.isEqualTo(RyGeZeroVector3d);
    const bool hasEnd = !endTangent.isEqualTo(RyGeZeroVector3d);
    if (hasStart) {
        rows.push_back({0, 1, 0, (points[0] + (params[1] - params[0]) / 3.0 * startTangent).asVector()});
    } else if (n == 2 && hasEnd) {
        rows.push_back({0, 1, 0, (points[0] + 1.0 / 3.0 * (points[1] - points[0])).asVector()});
    } else {
        const double a = k[5] - k[2], b = k[4] - k[1];
        rows.push_back({-a, a + b, -b, {}});
    }
    for (std::size_t i = 1; i + 1 < n; ++i)
        rows.push_back(RowThrough(points[i], k + i + 3));
    if (hasEnd) {
        const double third = (params[n - 1] - params[n - 2]) / 3.0;
        rows.push_back({0, 1, 0, (points[n - 1] - third * endTangent).asVector()});
    } else {
        const double a = k[n + 3] - k[n + 1], b = k[n + 2] - k[n];
        rows.push_back({-a, a + b, -b, {}});
    }
    SolveRows(rows, spline.points);
    return spline;
}

CubicSpline InterpolateTangents(std::span<const double> params, std::span<const RyGePoint3d> points,
                                std::span<const RyGeVector3d> tangents)
{
    CubicSpline spline{KnotsAt(params, 2), {points.front()}};
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (i > 0) spline.points.push_back(points[i] - (params[i] - params[i - 1]) / 3.0 * tangents[i]);
        if (i + 1 < points.size())
            spline.points.push_back(points[i] + (params[i + 1] - params[i]) / 3.0 * tangents[i]);
    }
    spline.points.push_back(points.back());
    return spline;
}

}  // namespace Norvane::Ko::detail
