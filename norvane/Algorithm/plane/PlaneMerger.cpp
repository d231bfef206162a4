/*
 * Sets up one plane for each group, then goes through the groups in order and lets each one still
 * free gather the later ones whose planes match its own.
 */
#include "norvane/Algorithm/plane/PlaneMerger.h"

#include <cmath>
#include <cstddef>
#include <numbers>
#include <utility>

#include "norvane/Algorithm/plane/TangentPlane.h"

void PlaneMerger::MergeCoplanarPlanes(std::vector<std::vector<RyGePoint3d>>& groups, double flatnessTolerance,
                                      double angleDegrees, double onPlaneTolerance)
{
    const double offset = 2.0 * std::tan(angleDegrees * std::numbers::pi / 180.0 / 2.0);
    // Built before any group is moved from, and not fitted again: a group that has grown is still
    // compared by its first points.
    std::vector<TangentPlane> planes;
    for (const std::vector<RyGePoint3d>& group : groups)
        planes.emplace_back(group).SetTols(flatnessTolerance, offset, onPlaneTolerance);

    std::vector<std::vector<RyGePoint3d>> merged;
    std::vector<bool> isTaken(groups.size(), false);
    for (std::size_t i = 0; i < groups.size(); ++i) {
        if (isTaken[i]) continue;
        // The reference holds until the next round adds to `merged`. An empty group stays in the
        // result as an empty one.
        std::vector<RyGePoint3d>& points = merged.emplace_back(std::move(groups[i]));
        if (points.empty()) continue;
        for (std::size_t j = i + 1; j < groups.size(); ++j) {
            if (isTaken[j] || groups[j].empty() || !planes[j].IsEaqualTo(planes[i])) continue;
            isTaken[j] = true;
            points.insert(points.end(), groups[j].begin(), groups[j].end());
        }
    }
    groups = std::move(merged);
}
