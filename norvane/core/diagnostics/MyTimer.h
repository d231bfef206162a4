#pragma once

#include <cstdint>

#include "norvane/Export.h"

/// Stopwatch for the wall clock.
class NORVANE_API MyTimer {
public:
    void start();
    void stop();
    /// Seconds between the last start and the last stop, which may lie up to 49 days apart.
    double elapsedTime();
    void Reset() { elapsed = 0.0; }

    /// What `elapsedTime` answered last.
    double elapsed = 0.0;
    /// Milliseconds of a clock that begins again at 0 after 49 days.
    std::uint32_t startTick = 0;
    std::uint32_t stopTick = 0;
};
