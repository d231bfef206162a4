/*
 * Builds the coordinate axes and planes, and two axes for planar work, as static objects whose
 * constructors run at compile time. Each public name is a reference to the object inside such a
 * union, so static constructors in other files can already use it. The Static and Global names of
 * an axis or plane refer to one and the same object, so their addresses are equal too.
 */
#include "norvane/geometry/planes/GlobalPlanesAndAxes.h"

namespace {

/// Keeps an object past the end of the program.
template <class Object>
union Lasting {
    Object object;

    template <class... Arguments>
    constexpr explicit Lasting(const Arguments&... arguments) : object(arguments...)
    {
    }
    // A union doesn't destroy its member by itself, so this empty body leaves `object` intact for
    // static destructors that still use it.
    constexpr ~Lasting() {}
};

struct Axis2d : RyGeImpLinearEnt3d {
    constexpr explicit Axis2d(const RyGeVector3d& direction)
        : RyGeImpLinearEnt3d(RyGeOrigin3d, direction, false, false)
    {
        setTypeCode(-EntityKind::line2d);
    }
};

constexpr RyGeVector3d x = {1.0, 0.0, 0.0}, y = {0.0, 1.0, 0.0}, z = {0.0, 0.0, 1.0},
                       minusX = {-1.0, 0.0, 0.0};

constinit Lasting<RyGeImpLinearEnt3d> xAxis{RyGeOrigin3d, x, false, false};
constinit Lasting<RyGeImpLinearEnt3d> yAxis{RyGeOrigin3d, y, false, false};
constinit Lasting<RyGeImpLinearEnt3d> zAxis{RyGeOrigin3d, z, false, false};
constinit Lasting<Axis2d> xAxis2d{x}, yAxis2d{y};
constinit Lasting<RyGeImpPlanarEnt> xyPlane{RyGeOrigin3d, x, y};
constinit Lasting<RyGeImpPlanarEnt> yzPlane{RyGeOrigin3d, y, z};
// (-1, 0, 0) x (0, 0, 1) gives the normal (0, 1, 0); with x as the first axis it would be -y.
constinit Lasting<RyGeImpPlanarEnt> zxPlane{RyGeOrigin3d, minusX, z};

}  // namespace

constinit const RyGeImpLinearEnt3d& RyGeStaticXAxis = xAxis.object;
constinit const RyGeImpLinearEnt3d& RyGeStaticYAxis = yAxis.object;
constinit const RyGeImpLinearEnt3d& RyGeStaticZAxis = zAxis.object;
constinit const RyGeImpPlanarEnt& RyGeStaticXYPlane = xyPlane.object;
constinit const RyGeImpPlanarEnt& RyGeStaticYZPlane = yzPlane.object;
constinit const RyGeImpPlanarEnt& RyGeStaticZXPlane = zxPlane.object;

constinit const RyGeImpPlanarEnt& RyGeGlobalXYPlane = xyPlane.object;
constinit const RyGeImpPlanarEnt& RyGeGlobalYZPlane = yzPlane.object;
constinit const RyGeImpPlanarEnt& RyGeGlobalZXPlane = zxPlane.object;
constinit const RyGeImpLinearEnt3d& RyGeGlobalXAxis = xAxis.object;
constinit const RyGeImpLinearEnt3d& RyGeGlobalYAxis = yAxis.object;
constinit const RyGeImpLinearEnt3d& RyGeGlobalZAxis = zAxis.object;
constinit const RyGeImpLinearEnt3d& RyGeGlobalXAxis2d = xAxis2d.object;
constinit const RyGeImpLinearEnt3d& RyGeGlobalYAxis2d = yAxis2d.object;
