/*
 * Splits point data into new handles, one for each region that is large enough. SegmentBy prepares
 * the data, runs the growth passed to it, drops small regions and copies the points of the others.
 * The two entry points differ in that growth, in what they ask of the normals and in the share
 * that a region must exceed. Regions are lists of indices into the prepared data, so a growth must
 * answer in these terms.
 */
#include "norvane/api/Segments.h"

#include <algorithm>
#include <numbers>

#include "norvane/Algorithm/segments/DiffGeoSegmentHandler.h"
#include "norvane/Algorithm/segments/GeometrySegmentHandler.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/PointAccess.h"
#include "norvane/core/operations/DataAccess.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Makes new point data of each region that `grow` finds, if it holds more than 20 points and more than one
/// in `share` of all.
template <class Grow>
ErrorCode SegmentBy(const Grow& grow, bool orientNormals, std::size_t share, PCDataHandle& handle,
                    std::vector<PCDataHandle>& segments, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Segmenting points");
    PCDataBase* data = frame.prepare(handle, 0.5, orientNormals);
    if (data == nullptr) return frame.codeWithoutData();
    if (frame.isCancelled()) return ErrorCode::Cancelled;

    Progress growing(frame.progress(), 0.45);
    std::vector<Region> regions;
    const ErrorCode code = grow(*data, regions, growing);
    if (code != ErrorCode::Success) return code;

    // With a share of 1000, 50,000 points give 50, so a region needs at least 51; 10,000 points
    // give 10, and the floor of 20 applies.
    const std::size_t tooFew = std::max<std::size_t>(20, data->size() / share);
    const PointAccess reader(*data);
    std::vector<Point3d> points;
    for (const Region& region : regions) {
        if (region.size() <= tooFew) continue;
        if (frame.isCancelled()) return ErrorCode::Cancelled;
        points.clear();
        for (const std::size_t i : region)
            points.push_back(ToPoint3d(reader[i]));
        // Adds to what `segments` already holds. A cancellation between two regions leaves those
        // made so far.
        PCDataFactory::getFactory().initializePCData(segments.emplace_back(), points, false, nullptr);
    }
    return ErrorCode::Success;
}

}  // namespace

SegmentOption defaultSegmentOption()
{
    return {};
}

ErrorCode SegmentPoints(PCDataHandle& handle, const SegmentOption& option,
                        std::vector<PCDataHandle>& segments, IProgressCallback* callback)
{
    const double angle = option.angle * std::numbers::pi / 180.0;
    const auto grow = [&](PCDataBase& data, std::vector<Region>& regions, Progress& progress) {
        const PCDataDefault* inMemory = GetInMemoryPCData(handle);
        if (inMemory == nullptr || !inMemory->hasChosenNormals())
            return GeometrySegmentHandler().GrowRegionsByNormals(data, angle, regions, progress);
        // Normals that a host asked for may come from so many neighbours that they bend round corners.
        PCDataDefault copy(data.getPoints());
        Progress fitting, growing;
        progress.createSubProgress(0.5, fitting);
        const ErrorCode code = copy.prepare(fitting, false);
        if (code != ErrorCode::Success) return code;
        progress.createSubProgress(0.5, growing);
        // The regions index the copy, but SegmentBy looks them up in `data`: both must hold the
        // points in the same order.
        return GeometrySegmentHandler().GrowRegionsByNormals(copy, angle, regions, growing);
    };
    return SegmentBy(grow, true, 1000, handle, segments, callback);
}

ErrorCode SegmentPoints_Diff(PCDataHandle& handle, const SegmentOption&, std::vector<PCDataHandle>& segments,
                             IProgressCallback* callback)
{
    // Growth starts from the handle, which the smoother takes, so the data argument goes unused.
    const auto grow = [&](PCDataBase&, std::vector<Region>& regions, Progress& progress) {
        return DiffGeoSegmentHandler().GrowRegionsByCurvatureClass(handle, regions, progress);
    };
    // A segment holds more than a tenth of all points here, so at most nine come out.
    return SegmentBy(grow, false, 10, handle, segments, callback);
}

}  // namespace Norvane::Ko
