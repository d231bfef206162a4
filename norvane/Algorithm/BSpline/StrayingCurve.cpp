#include "norvane/Algorithm/BSpline/StrayingCurve.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/Algorithm/BSpline/CurveEvaluation.h"
#include "norvane/core/neighbours/KNNProducer.h"

using namespace Norvane::Ko::detail;

namespace {

/// A stretch of a curve without points beside it.
struct EmptyStretch {
    double length = 0.0;
    double turn = 0.0;      // altogether, to either side, in radians
    double farthest = 0.0;  // from any point

    /// Noise leaves gaps in a band, and a corner may be missing: neither leads the curve back.
    bool turnsBack(double reach) const
    {
        constexpr double nearlyBack = 150.0 / 180.0 * std::numbers::pi, besideBand = 3.0;
        return turn > nearlyBack && farthest > besideBand * reach;
    }
};

}  // namespace

bool BSplineAux::TurnsBackAwayFromPoints(const BSplineCurve2d& curve, const std::vector<RyGePoint2d>& points,
                                         double reach)
{
    constexpr int samplesPerControlPoint = 4;
    constexpr double noticeable = 0.05;  // of the curve
    const KNNProducer index(&points);
    std::vector<Neighbour> nearest;
    const int samples = samplesPerControlPoint * curve.controlPointCount();
    const auto pointAt = [&](int i) {
        const double t = std::lerp(curve.startParam(), curve.endParam(), static_cast<double>(i) / samples);
        return PlanarPoint(SplineCurveEvaluate(curve, t));
    };

    double length = 0.0, lengthOfStrays = 0.0;
    EmptyStretch stretch;
    RyGePoint2d last = pointAt(0);
    RyGeVector2d lastWay;
    for (int i = 1; i <= samples; ++i) {
        const RyGePoint2d p = pointAt(i);
        const RyGeVector2d way = p - last;
        index.findNearest({p.x, p.y, 0.0}, 1, nearest);
        const double distance = std::sqrt(nearest.front().squaredDistance);
        length += way.length();
        // What leads back to the points still belongs to the turn.
        const bool wasEmpty = stretch.length > 0.0, isEmpty = distance > reach;
        if (wasEmpty || isEmpty)
            stretch.turn +=
                std::abs(std::atan2(lastWay.x * way.y - lastWay.y * way.x, lastWay.dotProduct(way)));
        if (isEmpty) {
            stretch.length += way.length();
            stretch.farthest = std::max(stretch.farthest, distance);
        }
        if (!isEmpty || i == samples) {
            if (stretch.turnsBack(reach)) lengthOfStrays += stretch.length;
            stretch = {};
        }
        last = p;
        lastWay = way;
    }
    return lengthOfStrays > noticeable * length;
}
