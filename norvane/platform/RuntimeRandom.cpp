/*
 * Produces repeatable pseudorandom numbers from one shared 32-bit state.
 */
#include "norvane/platform/RuntimeRandom.h"

#include <cstdint>
#include <ctime>

namespace Norvane::Ko::detail {

namespace {

constinit std::uint32_t state = 1;

}  // namespace

int RuntimeRandom()
{
    // Unsigned overflow wraps as intended. From seed 1 the state becomes 2745024, which yields 41.
    state = state * 214013u + 2531011u;
    return static_cast<int>(state >> 16 & runtimeRandomMax);
}

void SeedRuntimeRandom(unsigned seed)
{
    state = seed;
}

void SeedRuntimeRandomFromTime()
{
    SeedRuntimeRandom(static_cast<unsigned>(std::time(nullptr)));
}

}  // namespace Norvane::Ko::detail
