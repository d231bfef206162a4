#pragma once

#include <vector>

#include "norvane/api/Records.h"

/// A corridor along y, 2 wide and 1.5 high, as a scanner on a vehicle takes it: its beam turns about the way,
/// so that points lie close together along lines that are farther apart.
struct LineScan {
    /// In random order.
    std::vector<Norvane::Ko::Point3d> points;
    /// Of the face on which each point lies, of either sign.
    std::vector<Norvane::Ko::Vector3d> normals;

    /// 40 lines of points 0.01 apart, which are `ratio` times as far apart. `noise` is a standard deviation.
    explicit LineScan(double ratio, double noise = 0.002);

    /// Whether a normal is right to 10 degrees.
    bool isRight(std::size_t point, const Norvane::Ko::Vector3d& normal) const;
};
