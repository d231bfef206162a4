#pragma once

#include <memory>

#include "norvane/Export.h"

struct ObjModel;

/// A triangle mesh from a Wavefront OBJ file, moved and scaled evenly to fit into the cube from -1 to 1.
class NORVANE_API CReadObj {
public:
    /// Replaces what was loaded before. False, and nothing is loaded, when the file can't be read.
    bool Load(const char* path);

    int GetVertexNum() const;
    int GetTriangleNum() const;
    /// Vertices count from 1, as in the file; (0, 0, 0) when there is no vertex `i`.
    void GetVertex(float& x, float& y, float& z, int i) const;
    /// Triangles and the vertices they name count from 0; (0, 0, 0) when there is no triangle `i`. A file may
    /// name vertices that it doesn't have.
    void GetTriangle(int& a, int& b, int& c, int i) const;
    /// The smallest box around the vertices and the origin.
    void GetMaxMin(float& minX, float& maxX, float& minY, float& maxY, float& minZ, float& maxZ) const;

    /// Writes the mesh as an ascii PLY file. False when nothing is loaded or the file can't be written.
    bool SaveAsPLY(const wchar_t* path) const;

private:
    std::shared_ptr<const ObjModel> model_;
};
