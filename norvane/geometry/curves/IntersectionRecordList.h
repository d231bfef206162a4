#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/RyGeInterval.h"
#include "norvane/geometry/kernel/Vectors.h"

/// How a curve X meets another curve Y at a point. The left of Y is the side of plane normal x tangent of Y.
namespace IntersectionCode {
enum : int {
    noCommonPlane = 1,
    undecidedContact = 2,
    /// The curves cross, with (tangent of X x tangent of Y) . normal above 0, or below.
    crossingPositive = 4,
    crossingNegative = 8,
    /// The curves touch, and X lies on the left of Y, or on its right.
    contactOnLeft = 16,
    contactOnRight = 32,
    /// A shared stretch begins or ends here at a joint of X. The sides are those of a crossing.
    stretchBeginsPositive = 256,
    stretchEndsNegative = 512,
    stretchBeginsNegative = 1024,
    stretchEndsPositive = 2048,
    /// An end of a shared stretch, without a side.
    stretchEnd = 16384,
};
}  // namespace IntersectionCode

/// A point where two curves meet.
struct IntersectionRecord {
    RyGePoint3d point;
    double paramThis = 0.0;
    double paramOther = 0.0;
    int codeThis = 0;  // an `IntersectionCode` each
    int codeOther = 0;
    double tolerance = 0.0;  // with which the point was found
};

/// A stretch that two curves share. `start` and `end` follow the direction of this curve.
struct OverlapRecord {
    RyGeInterval onThis;
    RyGeInterval onOther;
    RyGePoint3d start;
    RyGePoint3d end;
    bool sameDirection = true;
};

/// What the intersection of two curves found.
///
/// A curve that leaves the work to the other one sets the swap flag for that call. While it is set, records
/// go in and come out with "this" and "other" exchanged, so that each curve reads and writes from its own
/// view. The flag also says that the other curve has been asked: a curve that finds it set does the work.
class NORVANE_API IntersectionRecordList {
public:
    bool swapFlag() const { return swapFlag_; }
    void setSwapFlag(bool swapped) { swapFlag_ = swapped; }

    int recordCount() const { return static_cast<int>(records_.size()); }
    int overlapCount() const { return static_cast<int>(overlaps_.size()); }
    bool isEmpty() const { return records_.empty() && overlaps_.empty(); }

    void append(const IntersectionRecord& record);
    void appendOverlap(const OverlapRecord& overlap);

    IntersectionRecord getRecord(int i) const;
    OverlapRecord getOverlap(int j) const;
    void setRecord(int i, const IntersectionRecord& record);

    /// Later records move down by one.
    void removeAt(int i) { records_.erase(records_.begin() + i); }
    void swapRecords(int i, int j) { std::swap(records_[i], records_[j]); }

    /// Whether a record has this point within `tol` and both parameters within 1e-6.
    bool hasRecord(const RyGePoint3d& point, double paramThis, double paramOther, const RyGeTol& tol) const;

    /// Keeps the memory and the swap flag.
    void clear();

private:
    std::vector<IntersectionRecord> records_;
    std::vector<OverlapRecord> overlaps_;
    bool swapFlag_ = false;
};
