#pragma once

#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

/// The coordinate axes and planes. They exist before any static constructor runs and are never destroyed.
extern const RyGeImpLinearEnt3d& RyGeStaticXAxis;
extern const RyGeImpLinearEnt3d& RyGeStaticYAxis;
extern const RyGeImpLinearEnt3d& RyGeStaticZAxis;
extern const RyGeImpPlanarEnt& RyGeStaticXYPlane;
extern const RyGeImpPlanarEnt& RyGeStaticYZPlane;
extern const RyGeImpPlanarEnt& RyGeStaticZXPlane;
