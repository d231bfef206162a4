#pragma once

#include <random>

namespace Norvane::Ko::detail {

/// The one engine behind every sampling that repeats from run to run. A sampling seeds it with 1 and draws
/// "next output modulo n".
std::mt19937& SharedRandomEngine();

/// True with probability `p`, drawn from `RuntimeRandom`.
bool RandomBernoulli(double p);

/// One of 0 to n - 1 with equal probability, drawn from `RuntimeRandom`; 0 for n < 1.
int RandomIndex(int n);

}  // namespace Norvane::Ko::detail
