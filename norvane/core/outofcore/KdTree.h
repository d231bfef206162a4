#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/core/outofcore/BlockStream.h"
#include "norvane/core/outofcore/PageCache.h"
#include "norvane/platform/File.h"

namespace Norvane::Ko {

/// A point of the tree. The numbers count the points from leaf to leaf.
struct KdPoint : Point3d {
    std::int32_t number = 0;
    std::int32_t reserved = 0;
};

/// An inner node in the ".node" file. The root comes first, then all that is below its left child, then all
/// that is below its right child, and so on downwards.
struct KdSplitNodeData {
    /// Place in `coordinateAxes`.
    std::uint8_t axis = 0;
    std::uint8_t reserved1[7] = {};
    /// No point on the left has a larger coordinate, none on the right a smaller one.
    double split = 0.0;
    /// Extent of the points along the axis, then their bounding box.
    double low = 0.0, high = 0.0;
    Point3d minimum, maximum;
    NodeId left, right, self;
    std::uint8_t leftIsLeaf = 0, rightIsLeaf = 0;
    std::uint8_t reserved2[6] = {};
};

/// A leaf in the ".leaf" file.
struct KdLeafData {
    static constexpr std::size_t capacity = 64;

    NodeId self;
    std::int16_t count = 0;
    std::int16_t reserved[3] = {};
    std::array<KdPoint, capacity> points;
};

static_assert(sizeof(KdPoint) == 32 && sizeof(KdSplitNodeData) == 136 && sizeof(KdLeafData) == 2072);

namespace detail {

inline constexpr std::array<double Point3d::*, 3> coordinateAxes = {&Point3d::x, &Point3d::y, &Point3d::z};

/// The two files of the tree `name` in `folder`; empty paths without a name.
struct KdTreePaths {
    KdTreePaths(const std::filesystem::path& folder, const std::string& name)
    {
        if (name.empty()) return;
        nodes = folder / (name + ".node");
        leaves = folder / (name + ".leaf");
    }

    std::filesystem::path nodes, leaves;
};

}  // namespace detail

/// Finds neighbours among the points that a `KdTreeBuilder` wrote to disk. Only the parts of the tree that
/// were used last are in memory.
class NORVANE_API KdTree {
public:
    /// Opens the files `name`.node and `name`.leaf of `folder`. Failed when they aren't a tree with points;
    /// what was damaged within the records isn't noticed.
    ErrorCode load(const wchar_t* folder, const wchar_t* name);
    ErrorCode load(detail::File nodes, detail::File leaves);

    /// Appends the `k` points nearest to `q`, nearest first. Those that coincide with `q` count only when
    /// `withCoinciding` says so.
    void search(const Point3d& q, std::size_t k, std::vector<KdPoint>& out, bool withCoinciding = false);
    /// The same of the points that lie nearer than `radius`.
    void searchWithin(const Point3d& q, double radius, std::size_t k, std::vector<KdPoint>& out);

    /// The leaves with all points, in the order of their numbers.
    const detail::BlockStream<KdLeafData>& getLeafStream() const { return leaves_.file; }

private:
    template <class Record>
    struct Records {
        detail::BlockStream<Record> file;
        detail::PageCache<std::vector<Record>> blocks;

        bool open(detail::File source);
        /// Null when there is no such record. Valid until the next call.
        const Record* find(const NodeId& id);
    };

    /// Part of the tree that a search has yet to look at.
    struct Subtree {
        NodeId root;
        bool isLeaf = false;
        /// The inner nodes below `root` come between it and `end`.
        NodeId end;
        /// Squared distance of the query from the points, or less.
        double distance = 0.0;
    };

    struct SearchKey {
        KdPoint point;
        double distance = 0.0;
    };

    /// Looks for points nearer than `limit_`.
    void searchNearest(const Point3d& q, std::size_t k, std::vector<KdPoint>& out, bool withCoinciding);
    /// Adds the two children of a node to `pending_`, the one on the side of `q` last.
    void splitNode(const Subtree& subtree, const Point3d& q, bool withCoinciding);
    void searchLeaf(const NodeId& id, const Point3d& q, std::size_t k, bool withCoinciding);

    Records<KdSplitNodeData> nodes_;
    Records<KdLeafData> leaves_;

    // Of the search that runs, and kept for their memory: what it has yet to look at, the nearest points so
    // far, which are a heap with the farthest on top, and the squared distance from which on points are too
    // far.
    std::vector<Subtree> pending_;
    std::vector<SearchKey> nearest_;
    double limit_ = 0.0;
};

}  // namespace Norvane::Ko
