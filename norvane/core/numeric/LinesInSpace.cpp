/*
 * Finds the foot of a point on a line, and the closest points of two lines, with the distances.
 */
#include "norvane/core/numeric/LinesInSpace.h"

namespace Norvane::Ko::detail {

double ProjectPointOnLine(const RyGePoint3d& p, const RyGePoint3d& origin, const RyGeVector3d& unitDirection,
                          RyGePoint3d& foot)
{
    foot = origin + unitDirection.dotProduct(p - origin) * unitDirection;
    return p.distanceTo(foot);
}

double ClosestPointsOfTwoLines(const RyGePoint3d& p1, const RyGeVector3d& d1, const RyGePoint3d& p2,
                               const RyGeVector3d& d2, RyGePoint3d& c1, RyGePoint3d& c2)
{
    constexpr double parallelLimit = 1e-8;
    const RyGeVector3d w = p1 - p2;
    const double a = d1.dotProduct(w), b = d1.dotProduct(d2), c = d2.dotProduct(d2);
    const double e = d2.dotProduct(w), f = d1.dotProduct(d1);
    // For unit directions this is the squared sine of the angle between them, so lines within
    // about 1e-4 radians count as parallel.
    const double den = c * f - b * b;
    double s = 0.0, t = 0.0;
    if (den < parallelLimit) {
        // Parallel lines have no single closest pair: c1 stays at p1 and c2 is its foot, from the
        // quotient with the larger divisor.
        t = b > c ? a / b : e / c;
    } else {
        s = (e * b - a * c) / den;
        t = (e * f - a * b) / den;
    }
    c1 = p1 + s * d1;
    c2 = p2 + t * d2;
    return c1.distanceTo(c2);
}

}  // namespace Norvane::Ko::detail
