/*
 * Computes the nodes and weights of Gauss-Legendre integration with Newton's method, in a fixed
 * number of steps from a close first guess for each root.
 */
#include "norvane/Algorithm/BSpline/CurveIntegration.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace BSplineAux {

std::vector<GaussNode> GaussRule(int count)
{
    constexpr int newtonSteps = 8;
    std::vector<GaussNode> rule;
    for (int i = 0; i < count; ++i) {
        // The nodes are the roots of a Legendre polynomial, here between -1 and 1.
        double x = std::cos(std::numbers::pi * (i + 0.75) / (count + 0.5)), slope = 1.0;
        for (int step = 0; step < newtonSteps; ++step) {
            double value = x, previous = 1.0;
            for (int n = 2; n <= count; ++n)
                previous = std::exchange(value, ((2 * n - 1) * x * value - (n - 1) * previous) / n);
            slope = count * (x * value - previous) / (x * x - 1.0);
            x -= value / slope;
        }
        // Moving from the range -1 to 1 halves the usual weight, whose numerator is 2. For `count`
        // = 1, x = 0 and slope 1 give place 0.5 and weight 1.
        rule.push_back({0.5 * (1.0 + x), 1.0 / ((1.0 - x * x) * slope * slope)});
    }
    return rule;
}

}  // namespace BSplineAux
