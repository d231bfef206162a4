#pragma once

#include <optional>
#include <string>
#include <vector>

#include "norvane/core/mesh/CoredMeshData.h"

/// The triangles of an OBJ file.
struct ObjModel {
    std::vector<Point3D<float>> vertices;
    /// The triangles of the group that the file names last come first, those outside any group last. Corners
    /// are as the file gives them, counted from 0, and may name a vertex that doesn't exist.
    std::vector<TriangleIndex> triangles;
};

/// Undefined, after a message on a standard stream, when the file can't be read or has a line of an unknown
/// vertex kind.
std::optional<ObjModel> ObjReadFile(const std::string& path);
