#pragma once

#include <vector>

namespace Norvane::Ko::detail {

/// The nominal pipe diameter nearest to `diameter`, in metres. Beyond the largest one it stays as it is.
double NearestPipeDiameter(double diameter);

/// How far from the corner a standard elbow ends that turns by an angle of cosine `turn`, in metres; 0 when
/// that is nearly straight.
double StandardElbowTangent(double diameter, double turn);

/// Gives diameters that differ by at most 5 % their mean, or with `snap` the nominal diameter nearest to it.
/// 0 stands for an unknown one. False, with the list unchanged, when it is empty or holds what is negative or
/// no number.
bool CorrectPipeDiameters(std::vector<double>& diameters, bool snap);

}  // namespace Norvane::Ko::detail
