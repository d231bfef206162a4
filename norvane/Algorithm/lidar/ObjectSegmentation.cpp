#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <numeric>
#include <span>

#include "norvane/Algorithm/lidar/GroundSurfaces.h"
#include "norvane/Algorithm/lidar/LinearPredictGroundFilter.h"
#include "norvane/Algorithm/lidar/PlanCells.h"
#include "norvane/Algorithm/lidar/StraysBelow.h"
#include "norvane/Algorithm/lidar/TileObjects.h"
#include "norvane/api/Lidar.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/IsSize.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

namespace {

using namespace detail;

using PointLists = std::vector<std::vector<int>>;

constexpr double voxelsAlongTile = 100.0;

/// Whether a point has others around it, and no gap in height that is larger than `widestGap` between it and
/// these. Stray ones have none.
bool HasCompany(PCDataBase& data, int point, double reach, double widestGap)
{
    constexpr std::size_t fewest = 4;
    std::vector<std::size_t> nearest;
    if (!data.getKNNOfIndex(point, nearest) || nearest.empty()) return false;
    const RyGePoint3d p = ToRyGePoint3d(data.pointAt(point));
    std::vector<double> heights = {0.0};
    for (const std::size_t i : nearest) {
        const RyGePoint3d q = ToRyGePoint3d(data.pointAt(i));
        if (p.distanceTo(q) <= reach) heights.push_back(std::abs(q.z - p.z));
    }
    std::ranges::sort(heights);
    const auto gap =
        std::ranges::adjacent_find(heights, [=](double a, double b) { return b - a > widestGap; });
    const std::size_t company = gap == heights.end() ? heights.size() - 1 : gap - heights.begin();
    return company >= std::min(fewest, nearest.size());
}

/// The heights between which a scan lies.
struct Reach {
    double lowest = 0.0, highest = 0.0;
};

/// The height of the first of some points, sorted by `isBefore`, that has company, or of the first when none
/// has.
template <class IsBefore>
double FirstHeight(PCDataBase& data, std::vector<int> indices, IsBefore isBefore, double reach,
                   double widestGap)
{
    const auto heightOf = [&](int i) { return data.pointAt(i).z; };
    const auto isAfter = [=](double a, double b) { return isBefore(b, a); };
    std::ranges::make_heap(indices, isAfter, heightOf);
    const double first = heightOf(indices.front());
    for (; !indices.empty(); indices.pop_back()) {
        const int candidate = indices.front();
        if (HasCompany(data, candidate, reach, widestGap)) return heightOf(candidate);
        std::ranges::pop_heap(indices, isAfter, heightOf);
    }
    return first;
}

/// Leaves out stray points below and above the others. The ground is sought from the foot up, so that this
/// has to be right to a voxel.
Reach ReachOf(PCDataBase& data, const std::vector<int>& indices, double voxelSize)
{
    const double reach = 5.0 * voxelSize;
    return {FirstHeight(data, indices, std::less(), reach, voxelSize),
            FirstHeight(data, indices, std::greater(), reach, reach)};
}

struct SegmenterOption {
    double voxelSize = 1.0;
    /// What lies below or above belongs to nothing.
    Reach heights;
};

/// Finds the ground and the objects of a scan, tile by tile.
class LiDARObjectSegmenter {
public:
    LiDARObjectSegmenter(std::span<const PCPoint> points, const SegmenterOption& option)
        : points_(points), option_(option), tiles_(LayPlanCells(points, numbers(points.size()), tileSize()))
    {
    }

    ErrorCode run(Progress& progress)
    {
        if (tiles_.cells().empty()) return ErrorCode::Failed;
        for (const FilledCells::Cell& cell : tiles_.cells()) {
            Progress part(progress, static_cast<double>(cell.points.size()) /
                                        static_cast<double>(tiles_.points().size()));
            const ErrorCode code = segmentTile(cell, part);
            if (code != ErrorCode::Success) return code;
        }
        MergeTileObjects(sides_, objects);
        return ErrorCode::Success;
    }

    /// Places among the points.
    PointLists objects, groundSegments;

private:
    static std::vector<std::uint32_t> numbers(std::size_t count)
    {
        std::vector<std::uint32_t> all(count);
        std::iota(all.begin(), all.end(), 0U);
        return all;
    }

    double tileSize() const { return voxelsAlongTile * option_.voxelSize; }

    /// All tiles reach down to the foot of the scan, so that their layers lie at the same heights.
    ScanTile makeTile(const FilledCells::Cell& cell) const
    {
        std::vector<RyGePoint3d> points;
        points.reserve(cell.points.size());
        const auto [foot, highest] = option_.heights;
        double top = foot;
        for (const std::uint32_t p : cell.points) {
            points.push_back(ToRyGePoint3d(points_[p].position));
            if (points.back().z <= highest) top = std::max(top, points.back().z);
        }
        const BBox box = {tiles_.corner(cell.row, cell.column, foot),
                          tiles_.corner(cell.row + 1.0, cell.column + 1.0, top)};
        return {std::move(points), box, option_.voxelSize};
    }

    /// Keeps the search for ground off whatever stands on it, like flat roofs. The records know that once the
    /// ground was filtered; before, all heights are 0.
    void markObjects(ScanTile& tile, const FilledCells::Cell& cell) const
    {
        constexpr double highestGround = 0.5;
        for (std::size_t i = 0; i < cell.points.size(); ++i) {
            if (points_[cell.points[i]].heightAboveGround < highestGround) continue;
            if (ScanTile::Voxel* voxel = tile.around(tile.points()[i])) voxel->isVisited = true;
        }
    }

    ErrorCode segmentTile(const FilledCells::Cell& cell, Progress& progress)
    {
        if (progress.isCancelled()) return ErrorCode::Cancelled;
        ScanTile tile = makeTile(cell);
        markObjects(tile, cell);
        const std::size_t firstSurface = groundSegments.size(), firstObject = objects.size();
        {
            Progress growing(progress, 0.4);
            const ErrorCode code = GrowGroundSurfaces(tile, groundSegments, growing);
            if (code != ErrorCode::Success) return code;
        }
        Progress clustering(progress, 0.6);
        TileSides& sides = sides_.emplace_back(TileSides{cell.row, cell.column, {}, {}, {}, {}});
        const ErrorCode code = ClusterTileObjects(tile, objects, sides, clustering);
        translate(cell, std::span(groundSegments).subspan(firstSurface));
        translate(cell, std::span(objects).subspan(firstObject));
        return code;
    }

    /// From places in a tile to those among all points.
    static void translate(const FilledCells::Cell& cell, std::span<std::vector<int>> lists)
    {
        for (std::vector<int>& list : lists) {
            for (int& i : list)
                i = static_cast<int>(cell.points[i]);
        }
    }

    std::span<const PCPoint> points_;
    SegmenterOption option_;
    FilledCells tiles_;
    std::vector<TileSides> sides_;
};

/// Moves the lists to the end of `result`, and turns places in `indices` into these.
void AppendLists(PointLists& lists, const std::vector<int>& indices, bool removeSmall, PointLists& result)
{
    constexpr std::size_t small = 20;
    for (std::vector<int>& list : lists) {
        if (removeSmall && list.size() <= small) continue;
        for (int& i : list)
            i = indices[i];
        result.push_back(std::move(list));
    }
}

/// Appends the classes of the records, and the ground where it was found.
void AppendClasses(PCDataBase& data, std::span<const std::vector<int>> groundSegments,
                   std::vector<std::uint64_t>& classes)
{
    const std::size_t first = classes.size();
    AppendPointClasses(data, classes);
    for (const std::vector<int>& segment : groundSegments) {
        for (const int i : segment)
            classes[first + i] = groundClass;
    }
}

/// Late echoes below the ground would count as its foot.
void RemoveStraysBelow(std::span<const PCPoint> records, std::vector<int>& indices, const Progress& progress)
{
    std::vector<bool> isStray(records.size());
    for (const StrayBelow& stray : FindStraysBelow(records, progress))
        isStray[stray.point] = true;
    std::erase_if(indices, [&](int i) { return isStray[i]; });
}

ErrorCode SegmentLiDARObjects(PCDataBase& data, std::vector<int> indices,
                              const LiDARObjectSegmentOption& option, LiDARDataSegmentResult& result,
                              Progress& progress)
{
    const std::span<const PCPoint> records = RecordsOf(data);
    RemoveStraysBelow(records, indices, progress);
    if (indices.empty()) return ErrorCode::Failed;
    std::vector<PCPoint> selected;
    selected.reserve(indices.size());
    for (const int i : indices)
        selected.push_back(records[i]);
    const Reach heights = ReachOf(data, indices, option.voxelSize);
    LiDARObjectSegmenter segmenter(selected, {option.voxelSize, heights});
    const ErrorCode code = segmenter.run(progress);
    if (code != ErrorCode::Success) return code;

    const std::size_t firstSegment = result.groundSegments.size();
    AppendLists(segmenter.objects, indices, option.removeSmallSegments, result.objects);
    AppendLists(segmenter.groundSegments, indices, option.removeSmallSegments, result.groundSegments);
    AppendClasses(data, std::span(result.groundSegments).subspan(firstSegment), result.classes);
    return ErrorCode::Success;
}

/// The data to segment, or null and the reason.
PCDataBase* PrepareData(RequestFrame& frame, PCDataHandle& handle, const LiDARObjectSegmentOption& option,
                        ErrorCode& code)
{
    code = ErrorCode::InvalidInput;
    if (!IsSize(option.voxelSize) || !IsSize(voxelsAlongTile * option.voxelSize)) return nullptr;
    PCDataBase* data = frame.prepare(handle, 0.1);
    if (data == nullptr && frame.isCancelled()) code = ErrorCode::Cancelled;
    return data;
}

}  // namespace

LiDARObjectSegmentOption defaultLiDARObjectSegmentOption()
{
    return {};
}

ErrorCode LiDARObjectSegmentEx(PCDataHandle& handle, const std::vector<int>& indices,
                               const LiDARObjectSegmentOption& option, LiDARDataSegmentResult& result,
                               IProgressCallback* callback)
{
    RequestFrame frame(callback, "Segmenting points");
    ErrorCode code = ErrorCode::Success;
    PCDataBase* data = PrepareData(frame, handle, option, code);
    if (data == nullptr) return code;
    if (!ArePoints(indices, *data)) return ErrorCode::InvalidInput;

    Progress segmenting(frame.progress(), 0.9);
    return SegmentLiDARObjects(*data, indices, option, result, segmenting);
}

ErrorCode LiDARDataSegmentEx(PCDataHandle& handle, const GroundFilterOption& filterOption,
                             const LiDARObjectSegmentOption& option, LiDARDataSegmentResult& result,
                             IProgressCallback* callback)
{
    RequestFrame frame(callback, "Segmenting points");
    ErrorCode code = ErrorCode::Success;
    PCDataBase* data = PrepareData(frame, handle, option, code);
    if (data == nullptr) return code;

    std::vector<int> indices;
    Progress selecting(frame.progress(), 0.6);
    code = SelectObjectPoints(*data, filterOption, option.filterGround != 0, indices, selecting);
    if (code != ErrorCode::Success) return code;
    Progress segmenting(frame.progress(), 0.3);
    return SegmentLiDARObjects(*data, std::move(indices), option, result, segmenting);
}

}  // namespace Norvane::Ko
