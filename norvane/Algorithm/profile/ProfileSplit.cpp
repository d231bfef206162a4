#include "norvane/Algorithm/profile/ProfileSplit.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "norvane/Algorithm/profile/CurveFitting2D.h"
#include "norvane/core/fitting/CircleFit2d.h"

namespace Norvane::Ko::detail {

namespace {

/// Tells how closely a line or an arc can follow points that are added one by one.
class GrowingPiece {
public:
    /// `origin` lies near the points.
    explicit GrowingPiece(const RyGePoint2d& origin) : origin_(origin) {}

    void add(const RyGePoint2d& p)
    {
        const RyGeVector2d d = p - origin_;
        const double z = d.lengthSquared();
        ++count_;
        sum_ += d;
        products_.xx += d.x * d.x;
        products_.yy += d.y * d.y;
        products_.xy += d.x * d.y;
        products_.xz += d.x * z;
        products_.yz += d.y * z;
        products_.zz += z * z;
        low_ = {std::min(low_.x, d.x), std::min(low_.y, d.y)};
        high_ = {std::max(high_.x, d.x), std::max(high_.y, d.y)};
    }

    /// The sum of the squared distances from the line or arc that `FitCurve2d` would choose.
    double squaredDistances() const
    {
        if (count_ < 3.0) return 0.0;
        const CircleMoments m = moments();
        const double fromLine = std::max(0.0, 0.5 * (m.xx + m.yy - std::hypot(m.xx - m.yy, 2.0 * m.xy)));
        const double fromArc = SquaredDistanceFromCircle(m);
        return count_ * (arcAdvantage * arcAdvantage * fromArc < fromLine && isArc(m) ? fromArc : fromLine);
    }

private:
    bool isArc(const CircleMoments& m) const
    {
        RyGeVector2d centre;
        double radius = 0.0;
        return FitCircleToMoments(m, centre, radius) && radius <= largestArcRadius * (high_ - low_).length();
    }

    /// The mean products about the centroid c, from those about the origin.
    CircleMoments moments() const
    {
        const RyGeVector2d c = 1.0 / count_ * sum_;
        const double cc = c.lengthSquared();
        const double xx = products_.xx / count_, yy = products_.yy / count_, xy = products_.xy / count_;
        const double xz = products_.xz / count_, yz = products_.yz / count_, zz = products_.zz / count_;
        const double z = xx + yy;
        CircleMoments m;
        m.xx = xx - c.x * c.x;
        m.yy = yy - c.y * c.y;
        m.xy = xy - c.x * c.y;
        m.xz = xz - 2.0 * (c.x * xx + c.y * xy) - c.x * (z - 2.0 * cc);
        m.yz = yz - 2.0 * (c.x * xy + c.y * yy) - c.y * (z - 2.0 * cc);
        m.zz = zz + 4.0 * (c.x * c.x * xx + 2.0 * c.x * c.y * xy + c.y * c.y * yy) -
               4.0 * (c.x * xz + c.y * yz) + 2.0 * cc * z - 3.0 * cc * cc;
        return m;
    }

    RyGePoint2d origin_;
    double count_ = 0.0;
    RyGeVector2d sum_;
    CircleMoments products_;
    RyGeVector2d low_, high_;
};

/// Means of `step` points each, the last one of what is left.
std::vector<RyGePoint2d> Thin(const std::vector<RyGePoint2d>& points, std::size_t step)
{
    std::vector<RyGePoint2d> means;
    for (std::size_t i = 0; i < points.size(); i += step) {
        const std::size_t end = std::min(i + step, points.size());
        RyGeVector2d sum;
        for (std::size_t j = i; j < end; ++j)
            sum += points[j].asVector();
        const double count = static_cast<double>(end - i);
        means.push_back({sum.x / count, sum.y / count});
    }
    return means;
}

/// Where the best pieces of points in a row start, and the number of points at the end.
std::vector<std::size_t> StartsOfPieces(const std::vector<RyGePoint2d>& row, double tolerance)
{
    // The cost grows with the square of the number.
    constexpr std::size_t mostPoints = 200;
    const std::size_t step = (row.size() + mostPoints - 1) / mostPoints;
    const std::vector<RyGePoint2d> points = Thin(row, step);
    const double priceOfPiece = tolerance * tolerance / static_cast<double>(step);

    // The lowest price of pieces for the first points, and where the last of these pieces starts.
    std::vector<double> price(points.size() + 1, std::numeric_limits<double>::infinity());
    std::vector<std::size_t> lastStart(points.size() + 1, 0);
    price[0] = 0.0;
    for (std::size_t start = 0; start < points.size(); ++start) {
        GrowingPiece piece(points[start]);
        for (std::size_t end = start + 1; end <= points.size(); ++end) {
            piece.add(points[end - 1]);
            const double total = price[start] + priceOfPiece + piece.squaredDistances();
            if (total >= price[end]) continue;
            price[end] = total;
            lastStart[end] = start;
        }
    }
    std::vector<std::size_t> starts = {row.size()};
    for (std::size_t end = points.size(); end > 0; end = lastStart[end])
        starts.push_back(lastStart[end] * step);
    std::ranges::reverse(starts);
    return starts;
}

}  // namespace

std::vector<std::vector<int>> SplitWhereCurvatureChanges(std::vector<int> stretch,
                                                         const std::vector<RyGePoint2d>& points,
                                                         const std::vector<double>& places, double tolerance)
{
    std::ranges::stable_sort(stretch, {}, [&](int i) { return places[i]; });
    const auto startsOfPieces = [&] {
        std::vector<RyGePoint2d> row;
        for (const int i : stretch)
            row.push_back(points[i]);
        return StartsOfPieces(row, tolerance);
    };
    std::vector<std::size_t> starts = startsOfPieces();
    const bool isClosed = points[stretch.front()].distanceTo(points[stretch.back()]) <= tolerance;
    if (isClosed && starts.size() > 2) {
        // An outline that closes up begins anywhere, mostly in the middle of a piece.
        std::ranges::rotate(stretch, stretch.begin() + static_cast<std::ptrdiff_t>(starts[1]));
        starts = startsOfPieces();
    }
    std::vector<std::vector<int>> pieces;
    for (std::size_t k = 0; k + 1 < starts.size(); ++k) {
        const auto first = stretch.begin() + static_cast<std::ptrdiff_t>(starts[k]);
        pieces.emplace_back(first, first + static_cast<std::ptrdiff_t>(starts[k + 1] - starts[k]));
    }
    return pieces;
}

}  // namespace Norvane::Ko::detail
