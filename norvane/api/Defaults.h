#pragma once

/// What the options of several topics have in common when the host leaves them as they are.
namespace Norvane::Ko::defaults {

/// Degrees between directions that count as one.
inline constexpr double angleTolerance = 10.0;
/// Distance of a point to its surface, as a multiple of the mean point spacing: see
/// `PCDataHandle::getDensity`.
inline constexpr double distanceFactor = 2.0;
/// Whether surfaces of fewer points than `minSizePercent` are left out.
inline constexpr bool filterSmall = true;
/// Share of all points, in percent.
inline constexpr double minSizePercent = 0.1;
/// Degrees between neighbouring planes or lines that are made one.
inline constexpr double mergeAngle = 5.0;
/// Tightness of a plane's boundary.
inline constexpr double boundaryFactor = 0.25;

}  // namespace Norvane::Ko::defaults
