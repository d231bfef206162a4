#pragma once

namespace Norvane::Ko::detail {

/// Largest value of `RuntimeRandom`.
inline constexpr int runtimeRandomMax = 32767;

/// Draws from 0 to 32767. The state is the library's own: a host's random numbers neither change nor are
/// changed.
int RuntimeRandom();
void SeedRuntimeRandom(unsigned seed);
/// Seeds from the current time, for searches that a host may repeat in the hope of a better result.
void SeedRuntimeRandomFromTime();

}  // namespace Norvane::Ko::detail
