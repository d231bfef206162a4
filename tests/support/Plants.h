#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "tests/support/RandomScene.h"
#include "tests/support/ScanKinds.h"

/// A standard steel pipe and its fittings, in metres.
struct PipeSize {
    double nominal, outerDiameter;
    double flangeDiameter, flangeThickness;
    /// Length of the reducer to the next smaller size.
    double reducer;

    double radius() const { return 0.5 * outerDiameter; }
    /// Of the usual elbows.
    double bendRadius() const { return 1.5 * nominal; }
};
/// From 1 1/2 to 10 inches, each next to its neighbours.
extern const std::array<PipeSize, 7> pipeSizes;

enum class PlantKind {
    /// A frame-sized tangle of runs in the open, seen from around it. Spare parts lie behind one scanner.
    skid,
    /// Runs, a boiler and a tank in a closed room.
    boilerRoom,
    /// Long parallel pipes on beams, seen from below.
    rack,
    /// Two pipes of neighbouring sizes with a reducer between them, above a floor.
    reducer,
};

/// Pipes with elbows, reducers, flanges and tees: random, but known.
struct Plant : private RandomScene {
    /// A straight piece between two fittings. One that a flange covers in the middle is one piece.
    struct Pipe {
        int label = 0;
        RyGePoint3d start, end;
        double radius = 0.0;
        /// Pieces that fittings join have the same.
        std::size_t run = 0;

        double length() const { return start.distanceTo(end); }
        RyGeVector3d direction() const { return (end - start).normalized(); }
    };
    struct Elbow {
        int label = 0;
        RyGePoint3d centre;
        /// The unit normal of its plane, about which it turns, and from the centre to where it starts.
        RyGeVector3d normal, start;
        double turn = 0.0, radius = 0.0;
        /// The pipes that it joins.
        std::size_t from = 0, to = 0;

        double bendRadius() const { return start.length(); }
        /// On its centre line, so many radians after its start.
        RyGePoint3d at(double angle) const;
        RyGePoint3d middle() const { return at(0.5 * turn); }
        /// From its centre line.
        double distanceTo(const RyGePoint3d& p) const;
    };

    Plant(PlantKind kind, unsigned seed);

    ScanPlace place;
    std::vector<Pipe> pipes;
    std::vector<Elbow> elbows;
    /// The straight pipe with flanges all along it, if there is one.
    std::optional<std::size_t> flanged;
    /// Pieces of a coiled pipe, each following the one before; they join no others.
    std::vector<Elbow> coil;

private:
    /// Where a pipe runs, with everything within `radius` of its axis.
    struct Leg {
        RyGePoint3d from, to;
        double radius = 0.0;
    };
    /// The corners of a run to be, and the size at its start.
    struct Route {
        std::vector<RyGePoint3d> corners;
        std::size_t size = 0;
    };

    void makeSkid();
    void makeBoilerRoom();
    void makeRack();
    void makeReducer();

    bool happens(double probability) { return between(0.0, 1.0) < probability; }
    std::size_t anySize(std::size_t smallest, std::size_t largest);
    RyGeVector3d anyAxis();

    /// Runs of pipe in `box`, which keep clear of each other and of where people and scanners are.
    void addRuns(int count, const BBox& box);
    /// From a random place in the box, or from a tee of a pipe, `main`, that is there already.
    Route anyRoute(const BBox& box, const Pipe* main);
    bool isFree(const Route& route, const BBox& box, const Pipe* main) const;
    void keepFree(const RyGePoint3d& from, const RyGePoint3d& to, double radius);

    void lay(const Route& route);
    /// A straight pipe with flanges along it, and a coil: behind the first scanner, and so close that the
    /// scan shows the rims of the flanges.
    void layAside();
    void layCoil(const RyGePoint3d& foot, double coilRadius, double radius, double pitch);
    void layPipe(const RyGePoint3d& from, const RyGePoint3d& to, double radius);
    void layFlange(const RyGePoint3d& centre, const RyGeVector3d& axis, const PipeSize& size);

    std::vector<Leg> taken_;
    /// Pipes that a tee may still get.
    std::vector<std::size_t> plain_;
    std::size_t runCount_ = 0;
};
