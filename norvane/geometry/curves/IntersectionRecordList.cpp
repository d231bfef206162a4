/*
 * Keeps the records in one fixed view, that of a caller without the swap flag, and turns them on
 * the way in and out while the flag is set. Turning twice restores a record, so the flag can
 * change between calls without touching what is stored.
 */
#include "norvane/geometry/curves/IntersectionRecordList.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

IntersectionRecord SeenFromOther(IntersectionRecord record)
{
    std::swap(record.paramThis, record.paramOther);
    std::swap(record.codeThis, record.codeOther);
    return record;
}

OverlapRecord SeenFromOther(OverlapRecord overlap)
{
    std::swap(overlap.onThis, overlap.onOther);
    // The ends follow the direction of this curve, so they trade places when the other one runs
    // against it.
    if (!overlap.sameDirection) std::swap(overlap.start, overlap.end);
    return overlap;
}

}  // namespace

void IntersectionRecordList::append(const IntersectionRecord& record)
{
    records_.push_back(swapFlag_ ? SeenFromOther(record) : record);
}

void IntersectionRecordList::appendOverlap(const OverlapRecord& overlap)
{
    overlaps_.push_back(swapFlag_ ? SeenFromOther(overlap) : overlap);
}

IntersectionRecord IntersectionRecordList::getRecord(int i) const
{
    // The result is a copy; a change to it takes effect only through `setRecord`.
    return swapFlag_ ? SeenFromOther(records_[i]) : records_[i];
}

OverlapRecord IntersectionRecordList::getOverlap(int j) const
{
    return swapFlag_ ? SeenFromOther(overlaps_[j]) : overlaps_[j];
}

void IntersectionRecordList::setRecord(int i, const IntersectionRecord& record)
{
    records_[i] = swapFlag_ ? SeenFromOther(record) : record;
}

bool IntersectionRecordList::hasRecord(const RyGePoint3d& point, double paramThis, double paramOther,
                                       const RyGeTol& tol) const
{
    constexpr double sameParam = 1e-6;
    // Turning the two parameters once brings them into the stored view and spares turning each
    // record.
    if (swapFlag_) std::swap(paramThis, paramOther);
    return std::any_of(records_.begin(), records_.end(), [&](const IntersectionRecord& record) {
        return std::abs(paramThis - record.paramThis) < sameParam &&
               std::abs(paramOther - record.paramOther) < sameParam && point.isEqualTo(record.point, tol);
    });
}

void IntersectionRecordList::clear()
{
    records_.clear();
    overlaps_.clear();
}
