#pragma once

#include <vector>

#include "norvane/core/numeric/PlaneFrame.h"

/// A flat body of known outline.
struct Plate {
    const char* what;
    /// Corners, in the order in which they follow each other.
    std::vector<RyGePoint2d> outline;
    std::vector<RyGePoint2d> hole;
};

/// All about 4 x 3.
Plate RectangularPlate();
Plate PlateWithHole();
Plate PlateWithNotch();
/// The right side is an arc of radius 1.25 that meets the others in corners of 127 degrees.
Plate PlateWithRoundEnd();

/// What a scanner sees of a plate in the coordinates of `frame`, in random order: points about `spacing`
/// apart, off by 0.002.
std::vector<RyGePoint3d> ScanOfPlate(const Plate& plate, const Norvane::Ko::detail::PlaneFrame& frame,
                                     double spacing, unsigned seed = 1);

/// The frame with its axes turned in the plane by `angle` radians.
Norvane::Ko::detail::PlaneFrame TurnedFrame(const Norvane::Ko::detail::PlaneFrame& frame, double angle);

double AreaOfPolygon(const std::vector<RyGePoint2d>& polygon);
bool CrossesItself(const std::vector<RyGePoint2d>& polygon);
/// How far from the polygon's nearest corner the farthest one of `corners` lies.
double DistanceOfCorners(const std::vector<RyGePoint2d>& corners, const std::vector<RyGePoint2d>& polygon);
