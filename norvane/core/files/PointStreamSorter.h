#pragma once

#include <cstdint>
#include <filesystem>

#include "norvane/Export.h"
#include "norvane/api/Records.h"

namespace Norvane::Ko {

/// Sorts the points of a `Stream<Point3d, Point3d>` file by x, by y and by z. The results are the files
/// X/x.idx, Y/y.idx and Z/z.idx in the folder "PCSortDir" below a root.
class NORVANE_API PointStreamSorter {
public:
    /// Takes the temporary folder as root.
    PointStreamSorter();

    /// Makes an empty "PCSortDir" in `root`: earlier results there are deleted. `InvalidInput` when `root`
    /// isn't a folder.
    ErrorCode setRootPath(const wchar_t* root);

    /// Points that coincide in the coordinate stay in their order. Sorts about `runLength` points at a time
    /// in memory; 0 leaves the number open. `InvalidInput` when `path` can't be read, Failed for fewer than 2
    /// points.
    ErrorCode sortFile(const wchar_t* path, std::uint64_t runLength);

private:
    /// Empty without a root.
    std::filesystem::path directory_;
};

}  // namespace Norvane::Ko
