#pragma once

#include <cstddef>
#include <random>
#include <string_view>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/geometry/kernel/Vectors.h"
#include "tests/support/World.h"

/// The kinds of scans that people bring.
enum class ScanKind {
    oneTripod,
    /// Merged with 3 to 8 mm between them.
    severalTripods,
    /// The same, with one point left in each cell of so many centimetres.
    thinnedTo1,
    thinnedTo2,
    thinnedTo5,
    /// From a trolley or a vehicle: lines 5 to 15 times as far apart as their points.
    inLines,
    /// Noise of 5 to 15 mm, and walls that aren't quite flat.
    handHeld,
    depthCamera,
    /// Lasers from above, 0.5 to 20 points per square metre.
    airborne,
    dronePhotos,
    /// From tripods; 1 % of the points lie in the air between an edge and what is behind it.
    mixedPixels,
    /// From tripods, in map coordinates; rays that hit nothing lie at (0, 0, 0).
    mapWithMisses,
    /// From tripods.
    millimetres,
};
std::string_view NameOf(ScanKind kind);

/// Something to scan, and from where. Lengths are metres, and z points upwards.
struct ScanPlace {
    World world;
    /// Places for tripods. The first one is where a single tripod stands.
    std::vector<RyGePoint3d> stations;
    /// Whether a single tripod sees enough of it for those kinds of scans that come from one or several.
    bool fitsOneTripod = true;
    /// Trolleys, vehicles and people with scanners go from each point to the next.
    std::vector<RyGePoint3d> way;
    /// What the depth camera looks at, from up to 3 m towards the first station.
    RyGePoint3d target;
    /// How far scanners see.
    double sight = 60.0;
};

/// How many points a scan has: between these.
struct ScanSize {
    double fewest = 60'000, most = 400'000;
};

/// What a host gets of a place, turned about the vertical.
struct Scan {
    /// Labels of points that lie on no surface.
    static constexpr int inTheAir = -1, missed = -2;

    std::vector<Norvane::Ko::Point3d> points;
    /// On which surface of the world each point lies.
    std::vector<int> labels;
    /// A typical standard deviation, and how far the scanner's lines are apart, in metres; 0 without lines.
    double noise = 0.0, lineDistance = 0.0;

    // Where the place lies in the coordinates of the points: turned, scaled, then moved.
    double turn = 0.0, scale = 1.0;
    RyGeVector3d origin;

    RyGePoint3d toHost(const RyGePoint3d& p) const;
    RyGePoint3d toPlace(const Norvane::Ko::Point3d& p) const;
    /// Directions keep their length.
    RyGeVector3d toPlace(const Norvane::Ko::Vector3d& v) const;
    RyGeVector3d toHost(const RyGeVector3d& v) const;
};

/// The same call always gives the same scan.
Scan TakeScan(const ScanPlace& place, ScanKind kind, unsigned seed, const ScanSize& size = {});
