#include "norvane/core/outofcore/PCDataStream.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <span>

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

}  // namespace

ErrorCode PCDataStream::build(detail::TemporaryPoints& points, const char* name, Progress& progress)
{
    if (points.file.size() == 0) return ErrorCode::Failed;
    const std::filesystem::path folder = detail::WorkingDirectory();
    if (folder.empty()) return ErrorCode::FileOpenError;
    detail::KdTreeFiles files({folder, name});
    {
        Progress treeProgress;
        progress.createSubProgress(0.5, treeProgress);
        const ErrorCode result = BuildKdTree(points, files, treeProgress);
        if (result != ErrorCode::Success) return result;
    }
    if (tree_.load(files.nodes.file().duplicate(), files.leaves.file().duplicate()) != ErrorCode::Success)
        return ErrorCode::Failed;

    Progress recordProgress;
    progress.createSubProgress(0.5, recordProgress);
    if (const ErrorCode result = writeRecords(recordProgress); result != ErrorCode::Success) return result;
    if (size() != points.file.size()) return ErrorCode::Failed;
    blocks_ = {size() / recordsPerBlock + 1, blocksInMemory};
    neighbours_ = {tree_, size()};

    bounds_ = points.bounds;
    const Vector3d sides = bounds_.sides();
    bounds_.setScale(std::min(sides.y, sides.z), size());
    files.keep();  // not when another user has files of this name, but the data needs none
    return ErrorCode::Success;
}

/// Writes the points in the order of the leaves, each with the plane through its neighbours.
ErrorCode PCDataStream::writeRecords(Progress& progress)
{
    if (const ErrorCode result = records_.openTemporary(); result != ErrorCode::Success) return result;
    const auto& leaves = tree_.getLeafStream();
    ProgressTicker ticker(progress, leaves.blockCount());
    std::vector<KdLeafData> block;
    for (std::int64_t b = 0; b < leaves.blockCount(); ++b) {
        if (ticker.tick(b)) return ErrorCode::Cancelled;
        if (!leaves.readBlock(b, block)) return ErrorCode::Failed;
        for (const KdLeafData& leaf : block)
            for (const KdPoint& p : std::span(leaf.points).first(leaf.count))
                records_.append(makeRecord(p));
    }
    return records_.flush();
}

PointData PCDataStream::makeRecord(const KdPoint& point)
{
    found_.clear();
    tree_.search(point, neighbourCount, found_);
    std::array<RyGePoint3d, neighbourCount> positions;
    std::transform(found_.begin(), found_.end(), positions.begin(), ToRyGePoint3d);
    detail::PlaneFitRecord fit;
    FitPlane(fit, positions.data(), found_.size());
    return {point, ToVector3d(fit.normal), point.number, fit.radius, fit.residual, ToPoint3d(fit.centre)};
}

const PointData& PCDataStream::recordAt(std::size_t i) const
{
    static const PointData none;
    if (i >= size()) return none;
    const std::size_t slot = i % recordsPerBlock, first = i - slot;
    const std::vector<PointData>* block =
        blocks_.get(i / recordsPerBlock, [&](std::vector<PointData>& records) {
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
std::vector<Value>& PCDataStream::collect(Value PointData::*field, std::vector<Value>& values)
{
    if (!values.empty()) return values;
    values.reserve(size());
    records_.forEach([&](const PointData& record) { values.push_back(record.*field); });
    values.resize(size());  // even when the disk fails: callers rely on the number
    return values;
}

PCPoint& PCDataStream::getPCPoint(std::size_t i)
{
    if (pcPoints_.empty()) {
        pcPoints_.reserve(size());
        records_.forEach(
            [&](const PointData& record) { pcPoints_.push_back({.position = record.position}); });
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
    if (i < size()) neighbours_.get(i, pointAt(i), out);
    return !out.empty();
}

std::size_t PCDataStream::getNearestPointIndex(const Point3d& q)
{
    found_.clear();
    tree_.search(q, 1, found_);
    return found_.empty() ? ~std::size_t{0} : found_.front().number;
}

double PCDataStream::getDensity(std::size_t samples, std::size_t k)
{
    if (size() < 2 || k == 0) return 0.0;
    if (size() == 2) return ToRyGePoint3d(pointAt(0)).distanceTo(ToRyGePoint3d(pointAt(1)));
    // As in memory, a point counts as its own nearest one.
    const std::size_t count = std::min(k, size() - 1);
    return detail::SampledSpacing(size(), samples, k, [&](std::size_t sample) {
        const Point3d p = pointAt(sample);
        found_.clear();
        tree_.search(p, count, found_, true);
        double sum = 0.0;
        for (const KdPoint& neighbour : found_)
            sum += ToRyGePoint3d(p).distanceTo(ToRyGePoint3d(neighbour));
        return sum;
    });
}
