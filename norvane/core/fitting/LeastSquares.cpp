#include "norvane/core/fitting/LeastSquares.h"

#include <cminpack.h>

#include <algorithm>
#include <limits>
#include <vector>

namespace Norvane::Ko::detail {

namespace {

struct Problem {
    const ResidualFunction& function;
    bool started = false;
};

/// What the solver calls, with `purpose` 1 for a trial and 2 for a derivative.
int Evaluate(void* data, int residualCount, int parameterCount, const double* x, double* residuals,
             int purpose)
{
    constexpr int stop = -1;
    // The solver takes back a step that makes things so much worse, and tries a shorter one.
    constexpr double refused = 1e100;
    Problem& problem = *static_cast<Problem*>(data);
    const std::span<double> out(residuals, static_cast<std::size_t>(residualCount));
    if (!problem.function({x, static_cast<std::size_t>(parameterCount)}, out)) {
        if (!problem.started || purpose != 1) return stop;
        std::fill(out.begin(), out.end(), refused);
    }
    problem.started = true;
    return 0;
}

}  // namespace

bool MinimiseSquares(const ResidualFunction& function, std::size_t residualCount, double tolerance,
                     std::span<double> x)
{
    const std::size_t m = residualCount, n = x.size();
    // The solver counts in 32 bits.
    if (m < n || m > std::numeric_limits<int>::max() / (n + 1) - 5) return false;
    std::vector<double> residuals(m), work(m * n + 5 * n + m);
    std::vector<int> pivots(n);
    Problem problem{function};
    const int info =
        lmdif1(Evaluate, &problem, static_cast<int>(m), static_cast<int>(n), x.data(), residuals.data(),
               tolerance, pivots.data(), work.data(), static_cast<int>(work.size()));
    return info > 0 && function(x, residuals);
}

}  // namespace Norvane::Ko::detail
