/*
 * Times the numeric routines: linear systems, eigenvectors, roots of functions and polynomials,
 * and integration. The matrices come from SymmetricMatrix with a fixed seed, so each run works on
 * the same numbers. What a routine may change is made anew within the loop, and the cost of that
 * is part of the time.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "norvane/geometry/numeric/LinearSystem.h"
#include "norvane/geometry/numeric/NumericIntegration.h"
#include "norvane/geometry/numeric/Polynomial.h"
#include "norvane/geometry/numeric/SymmetricEigen.h"

namespace Norvane::Ko::detail {
namespace {

DoubleMatrix SymmetricMatrix(int n)
{
    std::mt19937 engine(1);
    std::uniform_real_distribution<double> unit(-1.0, 1.0);
    DoubleMatrix a(n, n);
    for (int i = 0; i < n; ++i) {
        // Filling the lower half and mirroring it makes the matrix symmetric, as
        // DecomposeSymmetric needs.
        for (int j = 0; j <= i; ++j)
            a(i, j) = a(j, i) = unit(engine);
    }
    return a;
}

void SolveSystem(benchmark::State& state)
{
    const DoubleMatrix a = SymmetricMatrix(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        DoubleVector b(a.rows());
        b[0] = 1.0;
        benchmark::DoNotOptimize(SolveLinearSystem(a, b, 1e-12));
    }
}
BENCHMARK(SolveSystem)->Arg(3)->Arg(30)->Arg(300);

void EigenvectorsOfSymmetric(benchmark::State& state)
{
    const DoubleMatrix a = SymmetricMatrix(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        DoubleMatrix vectors = a;
        DoubleVector values;
        benchmark::DoNotOptimize(DecomposeSymmetric(vectors, values));
    }
}
BENCHMARK(EigenvectorsOfSymmetric)->Arg(3)->Arg(30);

void RootsOfWave(benchmark::State& state)
{
    const int pieces = static_cast<int>(state.range(0));
    // The sine has its roots at the multiples of pi: between 0.5 and 18 there are 5 of them,
    // between 0.5 and 180 there are 57.
    const NmFuncC1 wave([](double x) { return std::sin(x); }, [](double x) { return std::cos(x); }, 0.5,
                        pieces);
    for (auto _ : state)
        benchmark::DoNotOptimize(wave.findAllRoots(pieces, 1e-10));
}
BENCHMARK(RootsOfWave)->Arg(18)->Arg(180);

void RootsOfPolynomial(benchmark::State& state)
{
    // A polynomial of degree n has n + 1 coefficients. For degree 4 they are 1, -2, -2, 1, -2;
    // none is zero, so the degree is not lowered.
    DoubleVector coefficients(static_cast<int>(state.range(0)) + 1);
    for (int i = 0; i < coefficients.size(); ++i)
        coefficients[i] = i % 3 == 0 ? 1.0 : -2.0;
    const Polynomial polynomial(coefficients);
    for (auto _ : state)
        benchmark::DoNotOptimize(polynomial.findRoots());
}
BENCHMARK(RootsOfPolynomial)->Arg(4)->Arg(8);

/// The length of an ellipse with half axes 1 and the argument.
void LengthOfEllipse(benchmark::State& state)
{
    const double ratio = static_cast<double>(state.range(0));
    for (auto _ : state) {
        // The point (ratio * cos t, sin t) moves at this speed, and its integral over nearly a
        // full turn is the length.
        const auto speed = [ratio](double t) { return std::hypot(ratio * std::sin(t), std::cos(t)); };
        benchmark::DoNotOptimize(IntegrateFunction(speed, 0.0, 6.28, 1e-10));
    }
}
BENCHMARK(LengthOfEllipse)->Arg(2)->Arg(20);

}  // namespace
}  // namespace Norvane::Ko::detail
