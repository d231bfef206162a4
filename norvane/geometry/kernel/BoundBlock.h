#pragma once

#include <array>
#include <concepts>

#include "norvane/geometry/kernel/RyArray.h"
#include "norvane/geometry/kernel/RyGeImpEntity3d.h"
#include "norvane/geometry/kernel/RyGeInterval.h"

struct BoundRecord;
class RyGeImpLinearEnt3d;

/// An enclosing volume: the base point plus each of the three sides times a factor in [0, 1]. Sides of a flat
/// block may be zero.
class NORVANE_API RyGeImpBoundBlock3d : public RyGeImpEntity3d {
public:
    /// The origin, without size.
    RyGeImpBoundBlock3d() : RyGeImpEntity3d(EntityKind::boundBlock) {}
    /// The box along the coordinate axes that has `p` and `q` as opposite corners.
    RyGeImpBoundBlock3d(const RyGePoint3d& p, const RyGePoint3d& q);
    /// A template only so that three numbers in braces are an opposite corner and not the first side.
    template <std::same_as<std::array<RyGeVector3d, 3>> Sides = std::array<RyGeVector3d, 3>>
    RyGeImpBoundBlock3d(const RyGePoint3d& base, const Sides& sides)
        : RyGeImpEntity3d(EntityKind::boundBlock), base_(base), sides_(sides)
    {
    }
    RyGeImpBoundBlock3d(const RyGeImpBoundBlock3d&) noexcept = default;
    RyGeImpBoundBlock3d& operator=(const RyGeImpBoundBlock3d& other);

    /// Whether the sides lie along the x, y and z axis, in this order and upwards.
    bool isBox() const { return isBox_; }
    const RyGePoint3d& base() const { return base_; }
    const std::array<RyGeVector3d, 3>& sides() const { return sides_; }

    int type(bool exact) const override { return exact ? exactType() : EntityKind::boundBlock; }
    std::unique_ptr<RyGeImpObject> copy() const override;
    bool isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol = RyGeDefaultTol) const override;
    bool isOn(const RyGePoint3d& point, const RyGeTol& tol = RyGeDefaultTol) const override;
    /// A projective transform leaves the block as it is.
    void transformBy(const RyGeMatrix3d& transform) override;

private:
    bool isBox_ = false;
    RyGePoint3d base_;
    std::array<RyGeVector3d, 3> sides_;
};

/// A bound block as a value.
using RyGeBoundBlock3d = RyGeImpBoundBlock3d;

/// The bound block of an interval of a curve, kept with the curve. It moves with the curve and goes when the
/// curve is modified.
class RyGeIntervalBoundBlock final : public RyGeImpObject {
public:
    RyGeIntervalBoundBlock(const RyGeImpBoundBlock3d& block, const RyGeInterval& interval)
        : block_(block), interval_(interval)
    {
    }

    const RyGeImpBoundBlock3d& boundBlock() const { return block_; }
    const RyGeInterval& interval() const { return interval_; }

    bool isKindOf(int kind, bool) const override
    {
        return kind == EntityKind::intervalBoundBlock || kind == EntityKind::anyObject;
    }
    int type(bool) const override { return EntityKind::intervalBoundBlock; }
    std::unique_ptr<RyGeImpObject> copy() const override
    {
        return std::make_unique<RyGeIntervalBoundBlock>(*this);
    }

    void onLinkedModified(RyGeObjectLink& link) override;
    void onLinkedTransformed(RyGeObjectLink& link, const RyGeMatrix3d& transform) override;

private:
    RyGeImpBoundBlock3d block_;
    RyGeInterval interval_;
};

namespace Norvane::Ko {

/// The block along the principal axes of the points. It has three sides for points in space, two for points
/// of a plane, one for points of a line and none for a single one; without points it lies at the origin.
NORVANE_API RyGeBoundBlock3d createBoundBlock3d(const RyArray<RyGePoint3d>& points);

}  // namespace Norvane::Ko

namespace Norvane::Ko::detail {

/// The block of `createBoundBlock3d`. An axis along which the points extend no more than `tol` gets no side.
RyGeImpBoundBlock3d FitBoundBlockToPoints(const RyArray<RyGePoint3d>& points, double tol);

/// The bound block of a curve that doesn't leave the space between these points, a little wider than they
/// are: `oriented` to them, or along the coordinate axes.
RyGeImpBoundBlock3d BoundBlockAround(const RyArray<RyGePoint3d>& points, bool oriented);

/// The box along the coordinate axes that encloses the block.
void RyGeBoundBlockGetMinMax(const RyGeImpBoundBlock3d& block, RyGePoint3d& min, RyGePoint3d& max);
/// Moves every face outwards by `distance`, which also gives a flat block a thickness.
void RyGeBoundBlockExtend(RyGeImpBoundBlock3d& block, double distance);
/// The same by the margin of every curve's block: 1e-8 or, far from the origin, what coordinates are rounded
/// by.
void AddBoundBlockMargin(RyGeImpBoundBlock3d& block);
/// Exactly for a box, within `tol` otherwise. A block without size contains nothing.
bool RyGeBoundBlockContainsPoint(const RyGeImpBoundBlock3d& block, const RyGePoint3d& point, double tol);

BoundRecord RyGeBoundBlockToBoundRecord(const RyGeImpBoundBlock3d& block);
RyGeImpBoundBlock3d RyGeBoundBlockFromBoundRecord(const BoundRecord& record);

/// Sets `segment` to the part of `line` that lies in the block. False when that is no more than a point.
bool ClipLinearEntToBoundBlock(const RyGeImpBoundBlock3d& block, const RyGeImpLinearEnt3d& line,
                               RyGeImpLinearEnt3d& segment, double tol);

}  // namespace Norvane::Ko::detail
