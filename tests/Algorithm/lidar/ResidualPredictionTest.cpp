/*
 * Checks how measured values are split into a smooth part and noise: contributions() solves for
 * one weight per place, and valueAt() adds the weights up with the kernel 0.7 * exp(-d * d /
 * (length * length)). The weights come first, since valueAt() takes them as input.
 */
#include "norvane/Algorithm/lidar/ResidualPrediction.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace Norvane::Ko::detail {
namespace {

TEST(ResidualPrediction, ContributionsExplainTheMeasuredValues)
{
    constexpr double length = 20.0, far = 5e6;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(far, far + 200.0), fraction(0.0, 1.0);
    std::vector<RyGePoint3d> places;
    std::vector<double> values, noise;
    for (int i = 0; i < 300; ++i) {
        places.push_back({place(random), place(random), 100.0 * fraction(random)});
        values.push_back(fraction(random) - 0.5);
        noise.push_back(0.0625 / (0.01 + fraction(random)));
    }
    ResidualPrediction prediction(places, length, 1e-9);
    const std::vector<double> contributions = prediction.contributions(values, noise);
    for (std::size_t i = 0; i < places.size(); ++i) {
        double expected = 0.0;
        for (std::size_t j = 0; j < places.size(); ++j) {
            const double dx = places[i].x - places[j].x, dy = places[i].y - places[j].y;
            // The distance leaves out z, although the heights differ by up to 100.
            expected += 0.7 * std::exp(-(dx * dx + dy * dy) / (length * length)) * contributions[j];
        }
        EXPECT_NEAR(prediction.valueAt(places[i], contributions), expected, 1e-6);
        // Row i of the linear system: the kernel sum plus noise[i] times the place's own weight
        // gives back values[i].
        EXPECT_NEAR(values[i] - noise[i] * contributions[i], expected, 1e-6);
    }
}

TEST(ResidualPrediction, PlacesFartherApartThanAnyLengthTellNothingOfOneAnother)
{
    // Squared, 1e-200 underflows to 0 in a double, the hardest case for a kernel that divides by
    // length * length.
    for (const double length : {1e-3, 1e-25, 1e-200}) {
        SCOPED_TRACE(length);
        ResidualPrediction prediction({{0, 0, 0}, {1, 0, 0}}, length, 1e-9);
        const std::vector<double> values = {1.4, -0.7}, noise = {0.7, 0.7};
        const std::vector<double> contributions = prediction.contributions(values, noise);
        // With no influence between the places, the first weight is 1.4 / (0.7 + 0.7) = 1 and its
        // value 0.7 * 1; the second weight is -0.5, which gives -0.35.
        EXPECT_NEAR(prediction.valueAt({0, 0, 0}, contributions), 0.7, 1e-6);
        EXPECT_NEAR(prediction.valueAt({1, 0, 0}, contributions), -0.35, 1e-6);
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
