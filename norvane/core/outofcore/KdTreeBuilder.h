#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/core/outofcore/KdTree.h"
#include "norvane/core/outofcore/Stream.h"
#include "norvane/core/outofcore/TemporaryPoints.h"
#include "norvane/platform/TemporaryFiles.h"

namespace Norvane::Ko {

class Progress;

/// Writes points to disk as a tree, which a `KdTree` loads.
class NORVANE_API KdTreeBuilder {
public:
    /// Creates the files `name`.node and `name`.leaf in `folder`, in place of those of an earlier tree, for
    /// no other user to read. Fails, and leaves no file behind, without points, with coordinates that aren't
    /// finite and with 2^31 points or more.
    ErrorCode buildTree(Stream<Point3d, Point3d>& points, const wchar_t* folder, const wchar_t* name);
    ErrorCode buildTree(const std::vector<Point3d>& points, const wchar_t* folder, const wchar_t* name);
};

namespace detail {

/// The files of a tree that is being built. They vanish unless they are kept.
struct KdTreeFiles {
    explicit KdTreeFiles(const KdTreePaths& paths) : nodes(paths.nodes), leaves(paths.leaves) {}

    /// Gives both files their names. False, and neither has one, when that fails.
    bool keep();

    FileInProgress nodes, leaves;
};

/// How many points are split in memory. A larger number goes through files.
inline constexpr std::size_t pointsInMemory = 4'000'000;

ErrorCode BuildKdTree(TemporaryPoints& points, KdTreeFiles& files, Progress& progress,
                      std::size_t inMemory = pointsInMemory);

}  // namespace detail

}  // namespace Norvane::Ko
