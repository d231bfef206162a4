#include "norvane/core/numeric/RandomDraws.h"

#include "norvane/platform/RuntimeRandom.h"

namespace Norvane::Ko::detail {

namespace {

/// How many values `RuntimeRandom` draws from. Larger ranges are put together from several draws.
constexpr int drawCount = runtimeRandomMax + 1;

}  // namespace

std::mt19937& SharedRandomEngine()
{
    static std::mt19937 engine;
    return engine;
}

bool RandomBernoulli(double p)
{
    if (p <= 0.0) return false;
    if (p < 1.0 / drawCount) return RuntimeRandom() == 0 && RandomBernoulli(p * drawCount);
    return RuntimeRandom() <= p * drawCount;
}

int RandomIndex(int n)
{
    if (n < 1) return 0;
    if (n <= runtimeRandomMax) {
        // Draws beyond the last full block of n would make its first values likelier.
        const int limit = runtimeRandomMax - drawCount % n;
        int draw = RuntimeRandom();
        while (draw > limit)
            draw = RuntimeRandom();
        return draw % n;
    }
    const int rest = n % drawCount;
    if (RandomBernoulli(static_cast<double>(rest) / n)) return n - rest + RandomIndex(rest);
    return RandomIndex(n / drawCount) * drawCount + RuntimeRandom();
}

}  // namespace Norvane::Ko::detail
