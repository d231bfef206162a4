#pragma once

#include <cstddef>
#include <map>
#include <vector>

#include "norvane/api/Planes.h"
#include "tests/support/Scenes.h"

/// A scan of a two-storey house: rooms with an opening in every wall, tables on round legs, walls outside,
/// and clutter. No two faces lie in one plane.
class House {
public:
    struct Face {
        RyGePoint3d corner;
        RyGeVector3d normal;
        /// The places of its points in the scene.
        std::vector<std::size_t> points;
    };

    /// With `columns` x `rows` rooms on each floor; 2 x 2 make for 60 faces of more than a square metre.
    House(double spacing, int columns, int rows);

    const Scene& scene() const { return scene_; }
    const std::vector<Face>& faces() const { return faces_; }

private:
    void addRoom(const RyGePoint3d& low, const RyGePoint3d& high);
    void addWall(const RyGePoint3d& corner, const RyGeVector3d& along, const RyGeVector3d& up);
    void addTable(const RyGePoint3d& corner);
    void addPiece(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);

    Scene scene_;
    std::vector<Face> faces_;
    std::map<int, std::size_t> faceOfLabel_;
};

/// How the planes found tell a face of the house.
struct FoundFace {
    /// How many of the planes are the face, to within half a degree and a centimetre. The rest is about the
    /// last one of them.
    int times = 0;
    /// How far it is off, in degrees and in the unit of the points.
    double angle = 0.0, offset = 0.0;
    /// Which part of the points it has of those that belong to the face alone, being more than `distance`
    /// from the planes of all others.
    double share = 0.0;
};
std::vector<FoundFace> CompareFaces(const House& house, const std::vector<Norvane::Ko::Plane>& planes,
                                    double distance);
