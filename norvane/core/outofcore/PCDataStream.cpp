/*
 * Turns temporary points into a tree and a file of records, one per point with a plane fitted to
 * its neighbours, and then answers queries from both. `build` needs its order: first the tree,
 * then the noise measured with it, then the records, whose neighbourhoods depend on that noise,
 * and last the caches, which need the number of records. Since the records follow the leaves, a
 * number that the tree finds is also the index of a record.
 */
#include "norvane/core/outofcore/PCDataStream.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "norvane/core/data/SampledSpacing.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/PlaneFit.h"
#include "norvane/core/outofcore/KdTreeBuilder.h"
#include "norvane/core/progress/Progress.h"

using namespace Norvane::Ko;

namespace {

/// Records are read in blocks of this size, of which some stay in memory.
constexpr std::size_t recordsPerBlock = 1024;
constexpr std::size_t blocksInMemory = 129;

/// A point with the plane through its neighbours.
PointData MakeRecord(const KdPoint& point, const detail::DiskNeighbourhood& neighbourhood)
{
    // The fit takes whatever the neighbourhood holds now, so it must have been moved to this point
    // first.
    const std::vector<RyGePoint3d>& positions = neighbourhood.positions();
    detail::PlaneFitRecord fit;
    FitPlane(fit, positions.data(), positions.size());
    return {point, ToVector3d(fit.normal), point.number, fit.radius, fit.residual, ToPoint3d(fit.centre)};
}

}  // namespace

ErrorCode PCDataStream::build(detail::TemporaryPoints& points, const char* name, Progress& progress)
{
    if (points.file.size() == 0) return ErrorCode::Failed;
    const std::filesystem::path folder = detail::WorkingDirectory();
    if (folder.empty()) return ErrorCode::FileOpenError;
    detail::KdTreeFiles files({folder, name});
    {
        Progress treeProgress(progress, 0.5);
        const ErrorCode result = BuildKdTree(points, files, treeProgress);
        if (result != ErrorCode::Success) return result;
    }
    // `tree_` outlives `files`, so it gets handles of its own.
    if (tree_.load(files.nodes.file().duplicate(), files.leaves.file().duplicate()) != ErrorCode::Success)
        return ErrorCode::Failed;
    noise_ = estimateNoise(points);

    Progress recordProgress(progress, 0.5);
    std::vector<bool> inScanLine;
    if (const ErrorCode result = writeRecords(recordProgress, inScanLine); result != ErrorCode::Success)
        return result;
    if (size() != points.file.size()) return ErrorCode::Failed;
    // The number of pages is rounded up: 2500 records need 3, the last with 452. A multiple of
    // 1024 gives one page too many, which `recordAt` never asks for.
    blocks_ = {size() / recordsPerBlock + 1, blocksInMemory};
    neighbours_ = {tree_, std::move(inScanLine)};

    bounds_ = points.bounds;
    const Vector3d sides = bounds_.sides();
    bounds_.setScale(std::min(sides.y, sides.z), size());
    files.keep();  // not when another user has files of this name, but the data needs none
    return ErrorCode::Success;
}

detail::SurfaceNoise PCDataStream::estimateNoise(detail::TemporaryPoints& points)
{
    // There are no records yet, so `i` counts in the order in which the points came. `read`
    // bypasses the stream's buffer, which building the tree has flushed.
    const auto findNearest = [&](std::size_t i, std::size_t count, std::vector<RyGePoint3d>& nearest) {
        Point3d p;
        points.file.read(i, {&p, 1});
        // The lambda's own name hides the method, hence `this`.
        this->findNearest(ToRyGePoint3d(p), count, nearest);
    };
    return detail::EstimateSurfaceNoise(points.file.size(), findNearest);
}

/// Writes the points in the order of the leaves, and marks those in lines that a scanner made.
ErrorCode PCDataStream::writeRecords(Progress& progress, std::vector<bool>& inScanLine)
{
    if (const ErrorCode result = records_.openTemporary(); result != ErrorCode::Success) return result;
    const auto& leaves = tree_.getLeafStream();
    ProgressTicker ticker(progress, leaves.blockCount());
    detail::DiskNeighbourhood neighbourhood(tree_);
    detail::NextLines nextLines;
    std::vector<KdLeafData> block;
    std::vector<KdPoint> points;
    std::vector<PointData> records;
    std::vector<std::size_t> inLine;
    for (std::int64_t b = 0; b < leaves.blockCount(); ++b) {
        if (ticker.tick(b)) return ErrorCode::Cancelled;
        if (!leaves.readBlock(b, block)) return ErrorCode::Failed;
        points.clear();
        records.clear();
        inLine.clear();
        for (const KdLeafData& leaf : block)
            points.insert(points.end(), leaf.points.begin(), leaf.points.begin() + leaf.count);
        std::size_t inNarrowLine = 0;
        for (const KdPoint& p : points) {
            neighbourhood.moveTo(p, noise_.neighbours);
            if (neighbourhood.line()) inLine.push_back(records.size());
            // Only narrow lines decide whether the block counts as taken in lines. If it does, the
            // points in wider lines are treated anew as well.
            if (neighbourhood.line() && neighbourhood.line()->isNarrow) ++inNarrowLine;
            records.push_back(MakeRecord(p, neighbourhood));
        }
        const std::size_t first = inScanLine.size();
        // New marks are false, so there is one for each point, also in blocks without lines.
        inScanLine.resize(first + points.size());
        if (detail::IsTakenInLines(inNarrowLine, points.size())) {
            for (const std::size_t i : inLine) {
                // The first pass left the neighbourhood at the block's last point, so it has to
                // return before it can reach the next lines. The new record replaces the one from
                // the first pass. `i` counts within the block: with 600 points before it, record 5
                // has mark 605.
                neighbourhood.moveTo(points[i], noise_.neighbours);
                neighbourhood.reachNextLines(nextLines);
                records[i] = MakeRecord(points[i], neighbourhood);
                inScanLine[first + i] = true;
            }
        }
        for (const PointData& record : records)
            records_.append(record);
    }
    // `append` reports no failure, so a failed write shows only here. `recordAt` also needs the
    // flush, because it reads past the buffer.
    return records_.flush();
}

const PointData& PCDataStream::recordAt(std::size_t i) const
{
    static const PointData none;
    if (i >= size()) return none;
    // Record 2500 is in slot 452 of block 2, which starts at record 2048.
    const std::size_t slot = i % recordsPerBlock, first = i - slot;
    const std::vector<PointData>* block =
        blocks_.get(i / recordsPerBlock, [&](std::vector<PointData>& records) {
            // A reused page may have the length of another block, and the last block is usually
            // shorter. A read that falls short of this length counts as failed, and the caller
            // gets zeros.
            records.resize(std::min(recordsPerBlock, size() - first));
            return records_.read(first, records) == records.size();
        });
    return block != nullptr ? (*block)[slot] : none;
}

std::vector<Point3d>& PCDataStream::getPoints()
{
    return collect(&PointData::position, points_);
}

std::vector<Vector3d>& PCDataStream::getNormals()
{
    return collect(&PointData::normal, normals_);
}

template <class Value>
std::vector<Value>& PCDataStream::collect(Value PointData::* field, std::vector<Value>& values)
{
    // Filled once: later calls answer the same vector, with whatever a caller has changed in it.
    if (!values.empty()) return values;
    values.reserve(size());
    records_.forEach([&](const PointData& record) { values.push_back(record.*field); });
    values.resize(size());  // even when the disk fails: callers rely on the number
    return values;
}

PCPoint& PCDataStream::getPCPoint(std::size_t i)
{
    // The first call reads all records, whichever point it asks for. Only positions are filled in;
    // an index past the end throws.
    if (pcPoints_.empty()) {
        pcPoints_.reserve(size());
        records_.forEach(
            [&](const PointData& record) { pcPoints_.push_back({.position = record.position}); });
        pcPoints_.resize(size());  // as in `collect`
    }
    return pcPoints_.at(i);
}

bool PCDataStream::getKNN(const Point3d& q, std::vector<std::size_t>& out, bool includeSelf)
{
    out.clear();
    found_.clear();
    tree_.search(q, neighbourCount, found_, includeSelf);
    for (const KdPoint& p : found_)
        out.push_back(p.number);
    return !out.empty();
}

bool PCDataStream::getKNNOfIndex(std::size_t i, std::vector<std::size_t>& out)
{
    out.clear();
    // The cache appends, so `out` is emptied first. It also rounds its points up to whole pages
    // and relies on this check to keep `i` within its marks.
    if (i < size()) neighbours_.get(i, pointAt(i), out);
    return !out.empty();
}

std::size_t PCDataStream::getNearestPointIndex(const Point3d& q)
{
    found_.clear();
    tree_.search(q, 1, found_);
    // Without a result the answer is the largest `size_t`, which is no point's index, as a tree
    // holds fewer than 2^31 points.
    return found_.empty() ? ~std::size_t{0} : found_.front().number;
}

void PCDataStream::findNearest(const RyGePoint3d& q, std::size_t count, std::vector<RyGePoint3d>& found)
{
    found_.clear();
    tree_.search(ToPoint3d(q), count, found_, true);
    found.clear();
    for (const KdPoint& p : found_)
        found.push_back(ToRyGePoint3d(p));
}

double PCDataStream::getDensity(std::size_t samples, std::size_t k)
{
    // Samples are drawn by record number. The search includes points that coincide with the
    // sample, and so the sample itself.
    return detail::SampledSpacing(
        size(), samples, k, [&](std::size_t i) { return ToRyGePoint3d(pointAt(i)); },
        [&](const RyGePoint3d& p, std::size_t count, auto& nearest) { findNearest(p, count, nearest); });
}
