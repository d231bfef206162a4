#pragma once

#include <random>

/// What random scenes draw their sizes from: the same seed always gives the same ones.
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
