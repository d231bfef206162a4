#pragma once

#include <random>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/geometry/kernel/Vectors.h"
#include "tests/support/World.h"

/// Point clouds as scanners on tripods take them: rays leave a station at equal angles, so that points lie
/// dense around it and sparse far away, in lines on upright bodies, and not at all in shadows. The same calls
/// always give the same points.
///
///     TripodScan scan(0.002);
///     scan.addBox({0, 0, 0}, {8, 5, 3});
///     const int column = scan.addCylinder({2, 2, 0}, {0, 0, 3}, 0.2);
///     scan.takeFrom({4, 2.5, 1.6}, 0.005);
class TripodScan : public World {
public:
    /// `noise` is a standard deviation along the rays.
    explicit TripodScan(double noise = 0.0, unsigned seed = 1);

    /// Adds what a scanner at `station` sees with rays `step` radians apart, up to 60 degrees below the
    /// horizon.
    void takeFrom(const RyGePoint3d& station, double step);

    const std::vector<RyGePoint3d>& points() const { return points_; }
    /// The same points as a host has them.
    std::vector<Norvane::Ko::Point3d> hostPoints() const;
    /// What each point lies on.
    const std::vector<int>& labels() const { return labels_; }

private:
    std::mt19937 random_;
    std::normal_distribution<double> deviation_;
    double noise_;
    std::vector<RyGePoint3d> points_;
    std::vector<int> labels_;
};
