/*
 * Marks curb points in two passes over the plan positions of a scan's finite points. The first
 * pass gathers the points around which the heights form a step, and the second gives the curb
 * class to those that have other step points close by. `plan`, `heights` and `records` run in
 * parallel, as do `steps` and `stepRecords`, so that an index from a search leads back to its
 * record.
 */
#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

#include "norvane/Algorithm/lidar/RoadNetworkFilter.h"
#include "norvane/core/data/DataBounds.h"
#include "norvane/core/data/PointRecords.h"
#include "norvane/core/neighbours/KNNProducer.h"

using namespace Norvane::Ko;

namespace {

constexpr std::uint8_t curbClass = 3;

/// Whether the heights around point `i` make a step as high as a curb, near the lowest point around.
/// `neighbours` are those within `groundRadius`, by their distance in the plan.
bool IsAtStep(const std::vector<RyGePoint3d>& plan, const std::vector<double>& heights, std::size_t i,
              const std::vector<std::size_t>& neighbours)
{
    constexpr double stepRadius = 0.1, lowestStep = 0.04, highestStep = 0.35, highestCounted = 1.0;
    double ground = heights[i];
    for (const std::size_t j : neighbours)
        ground = std::min(ground, heights[j]);
    if (heights[i] - ground > highestStep) return false;

    double top = heights[i];
    for (const std::size_t j : neighbours) {
        // The neighbours come by rising distance, so the first one beyond the radius ends the
        // loop; in another order, closer ones would be missed.
        if (plan[i].distanceTo(plan[j]) > stepRadius) break;
        // With the ground at 10.0, a neighbour at 11.2 is ignored as something overhead, but one
        // at 10.5 makes the step 0.5 high, and the point is refused.
        if (heights[j] < ground + highestCounted) top = std::max(top, heights[j]);
    }
    return top - ground > lowestStep && top - ground < highestStep;
}

}  // namespace

ErrorCode RoadNetworkFilter::PointWiseCurbDetection(PCDataBase& data)
{
    constexpr double groundRadius = 0.4, curbRadius = 0.2;
    std::vector<RyGePoint3d> plan;
    std::vector<double> heights;
    std::vector<PCPoint*> records;
    for (PCPoint& record : detail::RecordsOf(data)) {
        // Comes before the check of the position, so that records left out below lose their former
        // class too.
        record.classCode = 0;
        const Point3d& p = record.position;
        if (!detail::IsFinite(p)) continue;
        plan.push_back({p.x, p.y, 0.0});
        heights.push_back(p.z);
        records.push_back(&record);
    }

    KNNProducer index(&plan);
    std::vector<std::size_t> neighbours;
    std::vector<RyGePoint3d> steps;
    std::vector<PCPoint*> stepRecords;
    for (const std::size_t i : index.spatialOrder()) {
        index.ProduceFRKNN(i, groundRadius, neighbours, false);
        if (!IsAtStep(plan, heights, i, neighbours)) continue;
        steps.push_back(plan[i]);
        stepRecords.push_back(records[i]);
    }

    KNNProducer stepIndex(&steps);
    for (std::size_t i = 0; i < steps.size(); ++i) {
        stepIndex.ProduceFRKNN(i, curbRadius, neighbours, false);
        if (neighbours.size() > 1) stepRecords[i]->classCode = curbClass;
    }
    return ErrorCode::Success;
}
