#include "norvane/core/outofcore/KdTreeBuilder.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>
#include <span>

#include "norvane/core/progress/Progress.h"
#include "norvane/platform/WidePaths.h"

namespace Norvane::Ko {

namespace detail {

namespace {

/// The longest side decides, except that z is only compared with y.
std::uint8_t ChooseSplitAxis(const DataBounds& bounds)
{
    const auto [x, y, z] = bounds.sides();
    return y > x ? 1 : z > y ? 2 : 0;
}

constexpr std::uint64_t signBit = std::uint64_t{1} << 63;

/// Whole numbers that order like the doubles they stand for.
std::uint64_t OrderOf(double value)
{
    const auto bits = std::bit_cast<std::uint64_t>(value + 0.0);  // -0 counts as 0
    return (bits & signBit) != 0 ? ~bits : bits | signBit;
}
double ValueOf(std::uint64_t order)
{
    return std::bit_cast<double>((order & signBit) != 0 ? order & ~signBit : ~order);
}

/// The coordinate with `rank` others before it in order; all lie between `low` and `high`. Counts the points
/// in ever narrower ranges instead of sorting them, so that they may be more than memory holds.
double CoordinateOfRank(Stream<Point3d, Point3d>& points, double Point3d::* axis, std::uint64_t rank,
                        double low, double high)
{
    constexpr int bitsPerPass = 16;
    std::uint64_t first = OrderOf(low), last = OrderOf(high);
    while (first < last) {
        const int shift = std::max(0, static_cast<int>(std::bit_width(last - first)) - bitsPerPass);
        std::vector<std::uint64_t> counts(std::size_t{1} << bitsPerPass);
        points.forEach([&](const Point3d& p) {
            const std::uint64_t order = OrderOf(p.*axis);
            if (first <= order && order <= last) ++counts[(order - first) >> shift];
        });
        std::uint64_t range = 0;
        for (; range + 1 < counts.size() && rank >= counts[range]; ++range)
            rank -= counts[range];
        first += range << shift;
        last = std::min(last, first + (std::uint64_t{1} << shift) - 1);
    }
    return ValueOf(first);
}

/// Whether a point belongs to the left child. Where many share the largest coordinate, as on a floor, they go
/// to the right, so that both sides have points.
bool IsLeft(const KdSplitNodeData& node, double coordinate)
{
    return node.split < node.high ? coordinate <= node.split : coordinate < node.split;
}

/// The points of a file in memory, numbered in their order.
std::vector<KdPoint> NumberedPoints(Stream<Point3d, Point3d>& file)
{
    std::vector<KdPoint> points;
    points.reserve(file.size());
    file.forEach([&](const Point3d& p) { points.push_back({p, static_cast<std::int32_t>(points.size())}); });
    return points;
}

/// Orders by a coordinate, and equal ones by number.
auto OrderAlong(double Point3d::* axis)
{
    return [axis](const KdPoint& a, const KdPoint& b) {
        return a.*axis < b.*axis || (a.*axis == b.*axis && a.number < b.number);
    };
}

/// Writes one tree, from the root to the leaves and from left to right.
class TreeWriter {
public:
    TreeWriter(KdTreeFiles& files, Progress& progress, std::uint64_t pointCount, std::size_t inMemory)
        : nodes_(files.nodes.file()),
          leaves_(files.leaves.file()),
          ticker_(progress, pointCount),
          inMemory_(inMemory)
    {
    }

    ErrorCode write(TemporaryPoints& points)
    {
        addTree(points);
        if (!nodes_.finish() || !leaves_.finish()) note(ErrorCode::Failed);
        return result_;
    }

private:
    struct Child {
        NodeId id;
        bool isLeaf = false;
    };

    /// Adds the tree of these points and answers its root. After a failure the answer means nothing.
    Child addTree(TemporaryPoints& points)
    {
        if (points.file.size() <= inMemory_) {
            std::vector<KdPoint> all = NumberedPoints(points.file);
            note(points.file.flush());
            return addTree(all);
        }
        KdSplitNodeData node = startNode(points.bounds);
        TemporaryPoints left, right;
        divide(points, node, left, right);
        if (result_ != ErrorCode::Success) return {};
        const Child leftRoot = addTree(left);
        left.file.close();
        return finishNode(node, leftRoot, addTree(right));
    }

    /// Finds where to split the points, and copies each to its side.
    void divide(TemporaryPoints& points, KdSplitNodeData& node, TemporaryPoints& left, TemporaryPoints& right)
    {
        const auto axis = coordinateAxes[node.axis];
        const std::uint64_t half = points.file.size() / 2;
        node.split = CoordinateOfRank(points.file, axis, half, node.low, node.high);
        note(left.file.openTemporary());
        note(right.file.openTemporary());
        const bool allCoincide = node.low == node.high;
        points.file.forEach([&](const Point3d& p) {
            const bool isLeft = allCoincide ? left.file.size() < half : IsLeft(node, p.*axis);
            (isLeft ? left : right).add(p);
        });
        for (TemporaryPoints* part : {&points, &left, &right})
            note(part->file.flush());
    }

    /// The same as `addTree` above for points in memory. Their order changes, their numbers tell how it was.
    Child addTree(std::span<KdPoint> points)
    {
        if (points.size() <= KdLeafData::capacity) return addLeaf(points);
        if (result_ != ErrorCode::Success) return {};
        DataBounds bounds = DataBounds::Empty();
        for (const KdPoint& p : points)
            bounds.enclose(p);
        KdSplitNodeData node = startNode(bounds);
        const auto axis = coordinateAxes[node.axis];
        auto right = points.begin() + points.size() / 2;
        std::nth_element(points.begin(), right, points.end(), OrderAlong(axis));
        node.split = (*right).*axis;
        if (node.low < node.high) {
            right = std::partition(points.begin(), points.end(),
                                   [&](const KdPoint& p) { return IsLeft(node, p.*axis); });
        }
        const Child leftRoot = addTree({points.begin(), right});
        return finishNode(node, leftRoot, addTree({right, points.end()}));
    }

    Child addLeaf(std::span<KdPoint> points)
    {
        std::sort(points.begin(), points.end(), OrderAlong(&Point3d::x));
        KdLeafData leaf;
        leaf.self = leaves_.add();
        for (const KdPoint& p : points) {
            leaf.points[leaf.count++] = {p, pointCount_};
            if (ticker_.tick(pointCount_++)) note(ErrorCode::Cancelled);
        }
        if (!leaves_.write(leaf.self, leaf)) note(ErrorCode::Failed);
        return {leaf.self, true};
    }

    KdSplitNodeData startNode(const DataBounds& bounds)
    {
        KdSplitNodeData node;
        node.axis = ChooseSplitAxis(bounds);
        node.low = bounds.low.*coordinateAxes[node.axis];
        node.high = bounds.high.*coordinateAxes[node.axis];
        node.minimum = bounds.low;
        node.maximum = bounds.high;
        node.self = nodes_.add();
        return node;
    }

    Child finishNode(KdSplitNodeData& node, const Child& left, const Child& right)
    {
        node.left = left.id;
        node.leftIsLeaf = left.isLeaf;
        node.right = right.id;
        node.rightIsLeaf = right.isLeaf;
        if (!nodes_.write(node.self, node)) note(ErrorCode::Failed);
        return {node.self, false};
    }

    /// Keeps the first failure.
    void note(ErrorCode code)
    {
        if (result_ == ErrorCode::Success) result_ = code;
    }

    BlockStreamWriter<KdSplitNodeData> nodes_;
    BlockStreamWriter<KdLeafData> leaves_;
    ProgressTicker ticker_;
    std::size_t inMemory_;
    std::int32_t pointCount_ = 0;
    ErrorCode result_ = ErrorCode::Success;
};

}  // namespace

bool KdTreeFiles::keep()
{
    // A process killed on the way must not leave the halves of two trees.
    if (!nodes.freeName() || !leaves.freeName()) return false;
    if (!nodes.giveName() || !leaves.giveName()) return false;
    nodes.keep();
    leaves.keep();
    return true;
}

ErrorCode BuildKdTree(TemporaryPoints& points, KdTreeFiles& files, Progress& progress, std::size_t inMemory)
{
    constexpr std::uint64_t largestCount = std::numeric_limits<std::int32_t>::max();
    const std::uint64_t count = points.file.size();
    if (count == 0 || count > largestCount || !points.areFinite) return ErrorCode::Failed;
    if (!files.nodes.file().isOpen() || !files.leaves.file().isOpen()) return ErrorCode::FileOpenError;
    return TreeWriter(files, progress, count, inMemory).write(points);
}

}  // namespace detail

ErrorCode KdTreeBuilder::buildTree(Stream<Point3d, Point3d>& points, const wchar_t* folder,
                                   const wchar_t* name)
{
    detail::TemporaryPoints copy;
    if (const ErrorCode result = copy.file.openTemporary(); result != ErrorCode::Success) return result;
    points.forEach([&](const Point3d& p) { copy.add(p); });
    if (const ErrorCode result = points.flush(); result != ErrorCode::Success) return result;

    detail::KdTreeFiles files({detail::WideToNarrowPath(folder), detail::WideToNarrowPath(name)});
    const ErrorCode result = BuildKdTree(copy, files, DummyProgress::instance());
    return result == ErrorCode::Success && !files.keep() ? ErrorCode::FileOpenError : result;
}

ErrorCode KdTreeBuilder::buildTree(const std::vector<Point3d>& points, const wchar_t* folder,
                                   const wchar_t* name)
{
    Stream<Point3d, Point3d> file;
    if (const ErrorCode result = file.openTemporary(); result != ErrorCode::Success) return result;
    for (const Point3d& p : points)
        file.append(p);
    return buildTree(file, folder, name);
}

}  // namespace Norvane::Ko
