/*
 * Finds the nearest points on disk for one place after another, and skips the search when place
 * and count are the same as last time. Points of the adjacent lines are added on top of that
 * result.
 */
#include "norvane/core/outofcore/DiskNeighbourhood.h"

#include "norvane/core/data/ValueConversions.h"

namespace Norvane::Ko::detail {

void DiskNeighbourhood::moveTo(const Point3d& p, std::size_t count)
{
    const RyGePoint3d place = ToRyGePoint3d(p);
    if (place_ == place && count_ == count) return;
    place_ = place;
    count_ = count;
    found_.clear();
    tree_->search(p, count, found_);
    positions_.clear();
    numbers_.clear();
    for (const KdPoint& neighbour : found_) {
        positions_.push_back(ToRyGePoint3d(neighbour));
        // A fit may ask for 30 points; this list still ends with the nearest 10.
        if (numbers_.size() < neighbourCount) numbers_.push_back(neighbour.number);
    }
    line_ = LineThrough(place, positions_);
}

void DiskNeighbourhood::reachNextLines(NextLines& nextLines)
{
    if (!line_) return;
    // With points added, the lists are no longer the plain result of a search, so the next
    // `moveTo` has to search even at the same place.
    place_.reset();
    const auto visitWithin = [&](double radius, const auto& visit) {
        found_.clear();
        tree_->searchWithin(ToPoint3d(line_->point), radius, NextLines::mostPoints, found_);
        for (const KdPoint& p : found_)
            visit(p.number, ToRyGePoint3d(p));
    };
    const std::vector<NextLines::PointBeside>& onNextLines = nextLines.find(*line_, visitWithin);
    for (const NextLines::PointBeside& point : onNextLines)
        positions_.push_back(point.position);
    AddNextLines(NearestOf(onNextLines), numbers_);
}

}  // namespace Norvane::Ko::detail
