#pragma once

#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

/// The coordinate axes and planes. They exist before any static constructor runs and are never destroyed.
extern const RyGeImpLinearEnt3d& RyGeStaticXAxis;
extern const RyGeImpLinearEnt3d& RyGeStaticYAxis;
extern const RyGeImpLinearEnt3d& RyGeStaticZAxis;
extern const RyGeImpPlanarEnt& RyGeStaticXYPlane;
extern const RyGeImpPlanarEnt& RyGeStaticYZPlane;
extern const RyGeImpPlanarEnt& RyGeStaticZXPlane;

// The same for a host, and two axes for what lies in the plane z = 0.
extern NORVANE_API const RyGeImpPlanarEnt& RyGeGlobalXYPlane;
extern NORVANE_API const RyGeImpPlanarEnt& RyGeGlobalYZPlane;
extern NORVANE_API const RyGeImpPlanarEnt& RyGeGlobalZXPlane;
extern NORVANE_API const RyGeImpLinearEnt3d& RyGeGlobalXAxis;
extern NORVANE_API const RyGeImpLinearEnt3d& RyGeGlobalYAxis;
extern NORVANE_API const RyGeImpLinearEnt3d& RyGeGlobalZAxis;
extern NORVANE_API const RyGeImpLinearEnt3d& RyGeGlobalXAxis2d;
extern NORVANE_API const RyGeImpLinearEnt3d& RyGeGlobalYAxis2d;
