#pragma once

#include <string_view>
#include <vector>

#include "tests/support/RandomScene.h"
#include "tests/support/ScanKinds.h"

/// What people cut sections of.
enum class CutShape {
    /// With furniture, or with a flight of stairs, or a whole storey.
    room,
    tunnel,
    /// With kerbs and pavements.
    road,
    /// With a plinth and cornices, or with pilasters.
    facade,
    tank,
    /// An H-shaped column, cut out of its surroundings.
    steelProfile,
    /// Along a conductor.
    powerLine,
};
std::string_view NameOf(CutShape shape);

/// A random place of such a shape, and a plane that cuts it where there is most to see.
struct CutPlace : private RandomScene {
    CutPlace(CutShape shape, unsigned seed);

    ScanPlace place;
    ScanSize size;
    /// Of the plane.
    RyGePoint3d point;
    RyGeVector3d unitNormal;
    /// How far the section stays the same on either side of the plane; 0 where it may change at once.
    double sameWithin = 0.0;
    /// Which side of the shape each surface belongs to, by its label: conductors are made of many.
    std::vector<int> sides;
    /// How many corners the plane cuts out of single sides, such as the tip of a roof.
    int bends = 0;

private:
    /// Moves the outline along `way`; each of its lines becomes a side.
    void extrude(const std::vector<RyGePoint3d>& outline, const RyGeVector3d& way);

    void makeRoom(unsigned seed);
    void makeStairs();
    void makeStorey(unsigned seed);
    void makeTunnel();
    void makeRoad();
    void makeFacade();
    void makeTank();
    void makeSteelProfile();
    void makePowerLine();
};
