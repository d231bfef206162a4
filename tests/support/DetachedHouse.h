#pragma once

#include <cstddef>
#include <vector>

#include "tests/support/RandomScene.h"
#include "tests/support/ScanKinds.h"

/// Where a house is scanned from.
enum class SeenFrom {
    allSides,
    /// The front, which goes from the origin along x.
    street,
};

/// A house on a lawn, from outside: random, but known. It has one to four storeys, with windows in rows, and
/// a flat roof, also over a wing, or gables, plain or stepped, which may face the street. Between the street
/// and the front there may be a tree.
struct DetachedHouse : private RandomScene {
    /// A window or door, in a wall: from where to where it reaches along it, and upwards.
    struct Opening {
        double from = 0.0, to = 0.0, low = 0.0, high = 0.0;
    };
    struct Wall {
        int label = 0;
        RyGePoint3d corner;
        RyGeVector3d along, up;
        std::vector<Opening> openings;
    };

    DetachedHouse(SeenFrom from, unsigned seed);

    ScanPlace place;
    /// The label of the ground.
    int lawn = 0;
    /// The first one is the front.
    std::vector<Wall> walls;
    /// The corners of the house as seen from above, with its eaves.
    std::vector<RyGePoint2d> outline;

private:
    void addWall(const RyGePoint2d& from, const RyGePoint2d& to);
    void addOpening(Wall& wall, const Opening& opening);
    /// In a wall that is open there.
    void addWindow(Wall& wall, const Opening& opening);
    void addFlatRoof(double width, double depth);
    void addGable(double width, double depth);
    /// Lets the front go on up to the ridge, with windows above the others where there is room. `gables` are
    /// its left and right half.
    void addAttic(const std::vector<int>& gables, double ridge);
    /// Whose leaves hide a part of the front.
    void addTree(const RyGePoint3d& foot);
    /// Which are seen through the windows.
    void addInnerWalls(double width, double depth);

    int storeys_ = 1;
    double storeyHeight_ = 0.0;
    /// Of all windows; the gap is between two of them.
    double windowWidth_ = 0.0, windowHeight_ = 0.0, windowGap_ = 0.0, sill_ = 0.0;
    /// Bright panes lie behind the wall, dusty ones in it: they stop a small part of the rays.
    enum class Panes { clear, bright, dusty };
    Panes panes_ = Panes::clear;
    double dust_ = 0.0;
};
