#pragma once

/// Tolerances of the geometric tests.
struct RyGeTol {
    /// Distance within which two points are equal.
    double pointTol = 1e-10;
    /// Length within which two vectors are equal; also the threshold of direction tests and normalisation.
    double vectorTol = 1e-12;
    double reserved[3] = {0.0, 0.0, 0.0};
    /// Nonzero: a tolerance grows with the largest coordinate of the compared values, from 1 on.
    int relativeMode = 0;
};

/// What every caller passes that has no tolerance of its own.
inline constexpr RyGeTol RyGeDefaultTol{};
