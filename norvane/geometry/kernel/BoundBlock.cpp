/*
 * Stores an enclosing block as a base point and three side vectors, and fits, moves, widens,
 * converts and clips against it. A flag marks sides along the coordinate axes; it selects plain
 * corner arithmetic and has to stay in step with base and sides. Blocks around curves are fitted
 * to points first and then get a margin. Containment goes through a BoundRecord, while clipping
 * and the widening of tilted blocks use BlockFrame, which supplies a direction even for sides of
 * no length.
 */
#include "norvane/geometry/kernel/BoundBlock.h"

#include <algorithm>
#include <cmath>

#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/BoundRecord.h"
#include "norvane/geometry/kernel/PointSetStatistics.h"
#include "norvane/geometry/kernel/RyGeMatrix3d.h"
#include "norvane/geometry/lines/LineClipping.h"

using namespace Norvane::Ko::detail;

RyGeImpBoundBlock3d::RyGeImpBoundBlock3d(const RyGePoint3d& p, const RyGePoint3d& q)
    : RyGeImpBoundBlock3d(
          {std::min(p.x, q.x), std::min(p.y, q.y), std::min(p.z, q.z)},
          {{{std::abs(q.x - p.x), 0, 0}, {0, std::abs(q.y - p.y), 0}, {0, 0, std::abs(q.z - p.z)}}})
{
    // The delegated constructor leaves this false. The smaller coordinates went into the base, so
    // p = (3, 0, 0) and q = (1, 2, 0) give the base (1, 0, 0) and sides of 2, 2 and 0 upwards.
    isBox_ = true;
}

RyGeImpBoundBlock3d& RyGeImpBoundBlock3d::operator=(const RyGeImpBoundBlock3d& other)
{
    setTypeCode(other.typeCode());
    isBox_ = other.isBox_;
    base_ = other.base_;
    sides_ = other.sides_;
    NotifyModified(*this);
    return *this;
}

std::unique_ptr<RyGeImpObject> RyGeImpBoundBlock3d::copy() const
{
    return std::make_unique<RyGeImpBoundBlock3d>(*this);
}

bool RyGeImpBoundBlock3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    const auto& block = static_cast<const RyGeImpBoundBlock3d&>(other);
    // Sides are compared slot by slot, so the same volume with its sides in another order counts
    // as unequal.
    return isBox_ == block.isBox_ && base_.isEqualTo(block.base_, tol) &&
           std::equal(sides_.begin(), sides_.end(), block.sides_.begin(),
                      [&tol](const RyGeVector3d& a, const RyGeVector3d& b) { return a.isEqualTo(b, tol); });
}

bool RyGeImpBoundBlock3d::isOn(const RyGePoint3d& point, const RyGeTol& tol) const
{
    return RyGeBoundBlockContainsPoint(*this, point, tol.pointTol);
}

void RyGeImpBoundBlock3d::transformBy(const RyGeMatrix3d& transform)
{
    constexpr double negligible = 1e-12;
    const auto isZero = [&transform](int row, int column) {
        return std::abs(transform(row, column)) <= negligible;
    };
    // A last row (0, 0, 0, w) keeps parallel sides parallel. With any other the method leaves
    // before a change or a notification.
    if (isZero(3, 3) || !isZero(3, 0) || !isZero(3, 1) || !isZero(3, 2)) return;

    // Taken before base_ and sides_ are overwritten, since a box is rebuilt from both mapped
    // corners.
    const RyGePoint3d corner = transform * (base_ + sides_[0] + sides_[1] + sides_[2]);
    base_.setToProduct(transform, base_);
    for (RyGeVector3d& side : sides_)
        side.setToProduct(transform, side);
    // Only a diagonal linear part keeps the flag. A quarter turn about z loses it too, because the
    // sides no longer follow x, y and z in order.
    isBox_ = isBox_ && isZero(0, 1) && isZero(0, 2) && isZero(1, 0) && isZero(1, 2) && isZero(2, 0) &&
             isZero(2, 1);
    if (isBox_) {
        // A negative scale turns a side downwards, and this constructor sorts the corners again: x
        // from 1 to 3 times -1 becomes base -3 and side 2. The members are set singly because
        // operator= would also report a modification.
        const RyGeImpBoundBlock3d box(base_, corner);
        base_ = box.base_;
        sides_ = box.sides_;
    }
    NotifyTransformed(*this, transform);
}

void RyGeIntervalBoundBlock::onLinkedModified(RyGeObjectLink& link)
{
    if (link.rule == RelationRule::boundBlockOfCurve) RemoveLink(link);
}

void RyGeIntervalBoundBlock::onLinkedTransformed(RyGeObjectLink& link, const RyGeMatrix3d& transform)
{
    if (link.rule == RelationRule::boundBlockOfCurve) block_.transformBy(transform);
}

namespace Norvane::Ko {

RyGeBoundBlock3d createBoundBlock3d(const RyArray<RyGePoint3d>& points)
{
    return FitBoundBlockToPoints(points, RyGeDefaultTol.pointTol);
}

}  // namespace Norvane::Ko

namespace Norvane::Ko::detail {

RyGeImpBoundBlock3d FitBoundBlockToPoints(const RyArray<RyGePoint3d>& points, double tol)
{
    const std::optional<PrincipalAxes> principal = PrincipalAxesOf(points);
    if (!principal) return {};

    RyGePoint3d base = principal->centroid;
    std::array<RyGeVector3d, 3> sides;
    auto nextSide = sides.begin();
    for (const RyGeVector3d& axis : principal->axes) {
        // Heights count from the centroid, which lies between the outermost points, so starting at
        // zero doesn't widen the range.
        double lowest = 0.0, highest = 0.0;
        for (const RyGePoint3d& p : points) {
            const double height = axis.dotProduct(p - principal->centroid);
            lowest = std::min(lowest, height);
            highest = std::max(highest, height);
        }
        // On a skipped axis the base keeps the centroid's height, and no slot is used up, so the
        // sides that exist come first in the array.
        if (highest - lowest <= tol) continue;
        // Heights from -2 to 3 move the base by -2 along the axis and give a side of length 5.
        base += lowest * axis;
        *nextSide++ = (highest - lowest) * axis;
    }
    return {base, sides};
}

void RyGeBoundBlockGetMinMax(const RyGeImpBoundBlock3d& block, RyGePoint3d& min, RyGePoint3d& max)
{
    min = max = block.base();
    // Each side's factor is free, so negative components add up in the minimum and positive ones
    // in the maximum. Base (0, 0, 0) with sides (2, 1, 0) and (-1, 2, 0) gives (-1, 0, 0) and (2,
    // 3, 0).
    for (const auto& [x, y, z] : block.sides()) {
        min += RyGeVector3d{std::min(x, 0.0), std::min(y, 0.0), std::min(z, 0.0)};
        max += RyGeVector3d{std::max(x, 0.0), std::max(y, 0.0), std::max(z, 0.0)};
    }
}

namespace {

/// The sides' directions and lengths. Where a side is degenerate, its direction is perpendicular to the
/// others.
struct BlockFrame {
    std::array<RyGeVector3d, 3> units;
    std::array<double, 3> lengths;

    explicit BlockFrame(const std::array<RyGeVector3d, 3>& sides)
    {
        std::transform(sides.begin(), sides.end(), lengths.begin(),
                       [](const RyGeVector3d& s) { return s.length(); });
        const auto isDegenerate = [this](int i) { return lengths[i] < RyGeDefaultTol.pointTol; };
        for (int i = 0; i < 3; ++i) {
            if (!isDegenerate(i)) units[i] = sides[i] * (1.0 / lengths[i]);
        }

        // Ties are settled so that shortest and longest differ: three equal lengths give 2 and 0.
        // Only then is 3 minus both the remaining index.
        int shortest = lengths[0] < lengths[2] ? 0 : 2;
        if (lengths[1] < lengths[shortest]) shortest = 1;
        int longest = lengths[0] < lengths[1] ? 1 : 0;
        if (lengths[2] > lengths[longest]) longest = 2;
        const int middle = 3 - shortest - longest;
        if (isDegenerate(longest)) {
            units = {{{1.0, 0.0, 0.0}, {0.0, 1.0, 0.0}, {0.0, 0.0, 1.0}}};
        } else if (isDegenerate(shortest)) {
            // The cross product needs two directions, so a missing middle one is filled in first.
            // With lengths (5, 0, 2), side 1 gets the direction perpendicular to sides 0 and 2.
            if (isDegenerate(middle)) units[middle] = units[longest].perpendicularVector();
            units[shortest] = units[longest].crossProduct(units[middle]).normalized();
        }
    }
};

}  // namespace

RyGeImpBoundBlock3d BoundBlockAround(const RyArray<RyGePoint3d>& points, bool oriented)
{
    BBox box;
    for (const RyGePoint3d& point : points)
        box.enclose(point);
    RyGeImpBoundBlock3d block = oriented ? FitBoundBlockToPoints(points, RyGeDefaultTol.pointTol)
                                         : RyGeImpBoundBlock3d(box.minimum, box.maximum);
    AddBoundBlockMargin(block);
    return block;
}

void AddBoundBlockMargin(RyGeImpBoundBlock3d& block)
{
    const auto& [x, y, z] = block.sides();
    RyGeBoundBlockExtend(block, TolNear(block.base(), block.base() + x + y + z, {.pointTol = 1e-8}).pointTol);
}

void RyGeBoundBlockExtend(RyGeImpBoundBlock3d& block, double distance)
{
    if (block.isBox()) {
        const RyGeVector3d growth = {distance, distance, distance};
        const auto& [x, y, z] = block.sides();
        // x, y and z refer to the block's own sides; the new box is complete before the assignment
        // overwrites them.
        block = RyGeImpBoundBlock3d(block.base() - growth, block.base() + x + y + z + growth);
        return;
    }
    const BlockFrame frame(block.sides());
    RyGePoint3d base = block.base();
    std::array<RyGeVector3d, 3> sides;
    for (int i = 0; i < 3; ++i) {
        base -= distance * frame.units[i];
        // Both ends move, so lengths 4, 0 and 0 with a distance of 0.5 become 5, 1 and 1.
        sides[i] = (frame.lengths[i] + 2.0 * distance) * frame.units[i];
    }
    block = RyGeImpBoundBlock3d(base, sides);
}

BoundRecord RyGeBoundBlockToBoundRecord(const RyGeImpBoundBlock3d& block)
{
    BoundRecord record;
    const auto& sides = block.sides();
    if (block.isBox()) {
        const RyGePoint3d corner = block.base() + sides[0] + sides[1] + sides[2];
        InitBoundRecordAsBox(record, 3, &block.base().x, &corner.x);
        return record;
    }
    const double* edges[3];
    int edgeCount = 0;
    for (int i = 2; i >= 0; --i) {
        // Zero sides are dropped and the rest enters from last to first: sides a, b, 0 give edges
        // b, a. Converting back therefore yields the sides in another order.
        if (!sides[i].isEqualTo(RyGeZeroVector3d)) edges[edgeCount++] = &sides[i].x;
    }
    InitBoundRecord(record, 3, &block.base().x, edgeCount, edges);
    return record;
}

RyGeImpBoundBlock3d RyGeBoundBlockFromBoundRecord(const BoundRecord& record)
{
    const RyGePoint3d base = {record.lower[0], record.lower[1], record.lower[2]};
    if (record.isBox()) return {base, RyGePoint3d{record.upper[0], record.upper[1], record.upper[2]}};
    std::array<RyGeVector3d, 3> sides;
    // The array has three slots, so a record with more than three edges must not come here.
    std::transform(record.edges.begin(), record.edges.end(), sides.begin(),
                   [](const DoubleVector& edge) { return RyGeVector3d{edge[0], edge[1], edge[2]}; });
    return {base, sides};
}

bool RyGeBoundBlockContainsPoint(const RyGeImpBoundBlock3d& block, const RyGePoint3d& point, double tol)
{
    return RyGeBoundBlockToBoundRecord(block).contains(&point.x, tol);
}

bool ClipLinearEntToBoundBlock(const RyGeImpBoundBlock3d& block, const RyGeImpLinearEnt3d& line,
                               RyGeImpLinearEnt3d& segment, double tol)
{
    LineClipping inside{line.origin(), line.direction()};
    const RyGeInterval interval = line.getInterval();
    if (interval.boundedBelow) inside.from = interval.lower;
    if (interval.boundedAbove) inside.to = interval.upper;

    const BlockFrame frame(block.sides());
    for (int i = 0; i < 3; ++i) {
        RyGeVector3d across = frame.units[(i + 1) % 3].crossProduct(frame.units[(i + 2) % 3]).normalized();
        // The normal has to lead from the base to the opposite face, so that the slab runs from 0
        // up to the height. Side (1, 1, 0) between sides along x and z has the normal y and the
        // height 1, not its length 1.41.
        if (across.dotProduct(frame.units[i]) < 0.0) across = -across;
        const double height = frame.lengths[i] * across.dotProduct(frame.units[i]);
        inside.keepBetween(0.0, height, block.base(), across, tol);
    }
    if (inside.isEmpty()) return false;
    inside.assignTo(segment);
    return true;
}

}  // namespace Norvane::Ko::detail
