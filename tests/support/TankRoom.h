#pragma once

#include <initializer_list>
#include <vector>

#include "norvane/geometry/kernel/Vectors.h"
#include "tests/support/RandomScene.h"
#include "tests/support/ScanKinds.h"

struct PipeSize;

/// A random room of a plant, where surfaces of all kinds touch: a tank with a dome and a hopper, steel pipes
/// of 2 to 8 inches with elbows, a column, a funnel on a machine or on a tank that is wider than high, and
/// survey spheres on poles.
struct TankRoom : private RandomScene {
    enum class Kind { plane, cylinder, cone, sphere, torus };
    /// A surface, and what is true of it.
    struct Surface {
        Kind kind = Kind::plane;
        int label = 0;
        const char* name = "";
        /// On a plane or an axis; the apex of a cone, and the centre of a sphere or a torus.
        RyGePoint3d point;
        /// The normal of a plane. That of a cone points away from its apex.
        RyGeVector3d axis;
        /// Of a torus that of the tube, of a cone the larger one.
        double radius = 0.0, majorRadius = 0.0, halfAngle = 0.0;
    };

    explicit TankRoom(unsigned seed);

    ScanPlace place;
    std::vector<Surface> surfaces;

private:
    void addRoom(const RyGePoint3d& high);
    void addTank(const RyGePoint3d& corner);
    /// Straight pieces from corner to corner, with elbows between them.
    void addPipe(const PipeSize& size, std::initializer_list<RyGePoint3d> corners);
    void addCylinder(const char* name, const RyGePoint3d& from, const RyGePoint3d& to, double radius);
    /// From the wide end to the narrow one.
    void addCone(const char* name, const RyGePoint3d& from, const RyGePoint3d& to, double wide,
                 double narrow);
    void addSurveySpheres();
};
