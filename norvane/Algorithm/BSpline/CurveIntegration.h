#pragma once

#include <vector>

#include "norvane/geometry/splines/RyGeKnotVector.h"

namespace BSplineAux {

struct GaussNode {
    double place, weight;
};
/// Gauss-Legendre's rule on the range from 0 to 1, which is exact up to the degree 2 `count` - 1.
std::vector<GaussNode> GaussRule(int count);

/// Calls `visit(t, weight)` for parameters of a curve of this order whose weighted sum is the integral of any
/// function that is a polynomial of at most `degree` between the knots.
template <class Visit>
void ForEachGaussNode(const RyGeKnotVector& knots, int order, int degree, const Visit& visit)
{
    const std::vector<GaussNode> rule = GaussRule(degree / 2 + 1);
    for (int i = order - 1; i < knots.length() - order; ++i) {
        const double from = knots[i], length = knots[i + 1] - from;
        if (!(length > 0.0)) continue;
        for (const GaussNode& node : rule)
            visit(from + node.place * length, node.weight * length);
    }
}

}  // namespace BSplineAux
