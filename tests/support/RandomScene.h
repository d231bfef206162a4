#pragma once

#include <random>

/// What random scenes draw their sizes from: the same seed always gives the same ones, as long as no call
/// draws two of its arguments, whose order is up to the compiler.
class RandomScene {
protected:
    explicit RandomScene(unsigned seed) : random_(seed) {}

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    bool oneIn(unsigned count) { return random_() % count == 0; }

    std::mt19937 random_;
};
