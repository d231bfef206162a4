/*
 * Turns the point cloud of a building into a plan: the cloud is levelled and its height trimmed,
 * horizontal cells are flagged, and the wall points then extracted serve the search for axis lines
 * and wall lines. A FloorPlan carries the results from step to step, so the wall points and the
 * largest spacing have to be set before wall lines are sought. An error code ends the chain at
 * once, and the caller's result is filled only after success.
 */
#include <algorithm>

#include "norvane/Algorithm/building/AxisLines.h"
#include "norvane/Algorithm/building/Beams.h"
#include "norvane/Algorithm/building/LevelledCloud.h"
#include "norvane/Algorithm/building/Views.h"
#include "norvane/Algorithm/building/WallLineJoining.h"
#include "norvane/Algorithm/building/WallLines.h"
#include "norvane/Algorithm/building/WallPoints.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/grids/BoxWithoutStrays.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

struct FloorPlan {
    /// With its origin at the height of the lowest point.
    PlaneFrame frame;
    WallPoints wallPoints;
    std::vector<RyGeSegment2d> axisLines;
    WallLines lines;
    /// Of the points inside, where they are sparse.
    double largestSpacing = 0.0;
};

/// Mirrors and shining floors put a few points above the ceiling and below the floor: walls would reach
/// neither. What would be lower than `lowest` keeps all of its height.
void LeaveOutReflections(LevelledCloud& cloud, double lowest)
{
    const BBox storey = BoxWithoutStrays(*cloud.data, {.distance = 0.02});
    if (storey.sides().z < lowest) return;
    // Only the vertical limits of the box move; no point is removed here.
    cloud.box.minimum.z = storey.minimum.z;
    cloud.box.maximum.z = storey.maximum.z;
}

ErrorCode FindWallPoints(PCDataBase& data, double spacing, const FloorPlanOption& option, FloorPlan& plan,
                         Progress& progress)
{
    // A flat is told from its floor and ceiling by the cells between them.
    constexpr double smallestCell = 3.0, largestCell = 4.0, fewestCells = 12.5;
    LevelledCloud cloud;
    Progress stage(progress, 0.1);
    ErrorCode code = RotateCloudToUp(data, ToRyGeVector3d(option.upDirection), cloud, stage);
    if (code != ErrorCode::Success) return code;
    const double share = LeaveOutViews(cloud, data, spacing);
    // The limit is 37.5 spacings, or 0.75 at a spacing of 0.02: the height at which the cell
    // factor below reaches its minimum of 3. Trimming further would leave fewer than 12.5 cells
    // between floor and ceiling.
    LeaveOutReflections(cloud, fewestCells * smallestCell * spacing);
    plan.largestSpacing = LargestSpacingInBuilding(data, spacing, share);
    plan.frame = cloud.frame;
    // This has to follow the trimming, because the new minimum of the box sets the origin: a
    // minimum of -1.2 moves it by -1.2 times w.
    plan.frame.origin += cloud.box.minimum.z * cloud.frame.w;

    PCXYZSpace grid;
    const double height = cloud.box.sides().z;
    // Aims at 12.5 cells over the height, within the limits. At a spacing of 0.02, a height of 0.9
    // gives 0.9 / 0.25 = 3.6, while 2.5 gives 10 and is cut to 4.
    cloud.buildGrid(spacing, std::clamp(height / (fewestCells * spacing), smallestCell, largestCell), grid);
    progress.createSubProgress(0.3, stage);
    code = FlagHorizontalCells(cloud, grid, stage);
    if (code != ErrorCode::Success) return code;
    progress.createSubProgress(0.2, stage);
    return ExtractWallPoints(cloud, grid, spacing, option.columnRatio, plan.wallPoints, stage);
}

ErrorCode FindWallLines(double spacing, const FloorPlanOption& option, FloorPlan& plan, Progress& progress)
{
    constexpr double joinedDistanceInSpacings = 20.0, joinedAngle = 5.0;
    // The gap follows the sparse places when they need more than the option grants, which is why
    // FindWallPoints has to set largestSpacing first.
    const WallLineOption lineOption = {.spacing = spacing,
                                       .minPoints = option.lineMinVotes,
                                       .minLength = option.lineDistanceFactor * spacing,
                                       .gap = std::max(option.lineSecondDistanceFactor * spacing,
                                                       widestGapInSpacings * plan.largestSpacing)};
    const ErrorCode code = ExtractWallLines(plan.wallPoints.plan, lineOption, plan.lines, progress);
    if (code != ErrorCode::Success) return code;
    // Beams go before the merge, so that only the remaining lines can be joined, over up to 20
    // spacings.
    LeaveOutBeams(plan.wallPoints, spacing, plan.lines);
    MergeCollinearWallLines(plan.lines.walls, joinedDistanceInSpacings * spacing, joinedAngle);
    return ErrorCode::Success;
}

ErrorCode GenerateFloorPlanWorker(PCDataBase& data, double spacing, const FloorPlanOption& option,
                                  FloorPlan& plan, Progress& progress)
{
    const ErrorCode code = FindWallPoints(data, spacing, option, plan, progress);
    if (code != ErrorCode::Success) return code;
    // Either kind of line can be switched off; the wall points are found in any case.
    if (option.extractSegments)
        plan.axisLines = ExtractAxisLines(plan.wallPoints.plan, spacing, option.segmentFactor);
    if (!option.extractWallLines) return ErrorCode::Success;
    // These 0.4 follow the 0.1, 0.3 and 0.2 that FindWallPoints uses up.
    Progress stage(progress, 0.4);
    return FindWallLines(spacing, option, plan, stage);
}

Segment2dRecord ToRecord(const RyGeSegment2d& segment)
{
    const RyGePoint2d start = segment.startPoint(), end = segment.endPoint();
    return {start.x, start.y, end.x, end.y};
}

// Moves the ground points out of the plan, which can't be written a second time.
void WriteResult(FloorPlan&& plan, FloorPlanResult& result)
{
    result.planPoints = std::move(plan.wallPoints.onGround);
    result.secondaryPoints.clear();
    result.tertiaryPoints.clear();
    plan.frame.writeTransform(result.toWorld);
    result.wallLines.clear();
    for (const RyGeSegment2d& wall : plan.lines.walls) {
        const Segment2dRecord line = ToRecord(wall);
        result.wallLines.push_back({CurveRecord2d::line, line.startX, line.startY, line.endX, line.endY});
    }
    for (const RyGeSegment2d& line : plan.axisLines)
        result.planSegments.push_back(ToRecord(line));
    for (const RyGeSegment2d& opening : plan.lines.openings)
        result.wallLineSegments.push_back(ToRecord(opening));
}

}  // namespace

ErrorCode GenerateFloorPlan(PCDataHandle& handle, const FloorPlanOption& option, FloorPlanResult& result,
                            IProgressCallback* callback)
{
    RequestFrame frame(callback, "Generate Floor Plan");
    PCDataBase* data = GetPCData(handle);
    const double spacing = SpacingInBuilding(data);
    // The negated test also turns away NaN, which `spacing <= 0.0` would let through.
    if (!(spacing > 0.0)) return ErrorCode::Failed;
    FloorPlan plan;
    const ErrorCode code = GenerateFloorPlanWorker(*data, spacing, option, plan, frame.progress());
    if (code == ErrorCode::Success) WriteResult(std::move(plan), result);
    return code;
}

}  // namespace Norvane::Ko
