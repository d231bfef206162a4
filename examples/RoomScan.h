#pragma once

#include <vector>

#include "norvane/Ko.h"

/// What a laser scanner might see in a furnished room of 5 x 4 x 2.7 m: walls, a window, a table, a cabinet,
/// a lamp and a pipe that runs along a wall and down a corner. Points lie about 3 cm apart with a noise of 1
/// mm, in metres, and are the same at every call.
std::vector<Norvane::Ko::Point3d> ScanRoom();
