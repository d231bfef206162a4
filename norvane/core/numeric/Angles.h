#pragma once

#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// The angle in [0, 2 pi) with cosine `c` and sine `s`, each of which may lie up to 1e-6 beyond 1. Not a
/// number for values further out.
double AngleFromCosSin(double c, double s);

/// The angle of the unit vector `v` about +Z from +X, in [0, 2 pi); 0 within 1e-6 of either pole.
double AzimuthOfUnitVector(const RyGeVector3d& v);

/// The reflection that exchanges +Z with the direction of azimuth `a` and polar angle `b`.
void MatrixFromTwoAngles(double a, double b, double m[9]);

}  // namespace Norvane::Ko::detail
