#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <random>

namespace Norvane::Ko::detail {

/// The one engine behind every sampling that repeats from run to run. A sampling seeds it with 1 and draws
/// "next output modulo n".
std::mt19937& SharedRandomEngine();

/// The first numbers that the engine draws when it is seeded with 1: for many small samplings of at most
/// `count` draws.
template <std::size_t count>
const std::array<std::uint32_t, count>& FirstDraws()
{
    static const auto draws = [] {
        std::array<std::uint32_t, count> numbers;
        std::mt19937 engine(1);
        std::generate(numbers.begin(), numbers.end(), std::ref(engine));
        return numbers;
    }();
    return draws;
}

/// True with probability `p`, drawn from `RuntimeRandom`.
bool RandomBernoulli(double p);

/// One of 0 to n - 1 with equal probability, drawn from `RuntimeRandom`; 0 for n < 1.
int RandomIndex(int n);

}  // namespace Norvane::Ko::detail
