/*
 * Answers where two curves meet, or one meets itself, by searching on demand and keeping the
 * result until something changes. New curves or intervals, and notices that arrive through the
 * links to the curves, drop the kept records, and the next call that needs them searches again.
 * The curves aren't owned: the links made in `follow` are what tells this object that one was
 * changed or erased. Because the search runs inside const methods, the records and their flag are
 * mutable.
 */
#include "norvane/geometry/intersection/RyGeImpCurveCurveInt3d.h"

#include "norvane/geometry/curves/CurvePairs.h"

using namespace Norvane::Ko::detail;

RyGeImpCurveCurveInt3d::RyGeImpCurveCurveInt3d(const RyGeImpCurve3d& first, const RyGeImpCurve3d& second,
                                               const RyGeVector3d& normal, const RyGeTol& tol)
    : RyGeImpCurveCurveInt3d()
{
    set(first, second, normal, tol);
}

RyGeImpCurveCurveInt3d::RyGeImpCurveCurveInt3d(const RyGeImpCurveCurveInt3d& other) : RyGeImpCurveCurveInt3d()
{
    *this = other;
}

RyGeImpCurveCurveInt3d& RyGeImpCurveCurveInt3d::operator=(const RyGeImpCurveCurveInt3d& other)
{
    if (this == &other) return *this;
    setTypeCode(other.typeCode());
    // The copy needs links of its own, or changes of the curves would reach only `other`.
    follow(other.first_, other.second_);
    onFirst_ = other.onFirst_;
    onSecond_ = other.onSecond_;
    normal_ = other.normal_;
    tol_ = other.tol_;
    // Records and flag go together, so a copy of a searched object doesn't search again.
    records_ = other.records_;
    isComputed_ = other.isComputed_;
    NotifyModified(*this);
    return *this;
}

void RyGeImpCurveCurveInt3d::set(const RyGeImpCurve3d& first, const RyGeImpCurve3d& second,
                                 const RyGeVector3d& normal, const RyGeTol& tol)
{
    // This also resets both intervals to those of the curves, so `setIntervals` has to come after
    // `set`.
    follow(&first, &second);
    onFirst_ = first.getInterval();
    onSecond_ = second.getInterval();
    normal_ = normal;
    tol_ = tol;
    forget();
}

void RyGeImpCurveCurveInt3d::setIntervals(const RyGeInterval& onFirst, const RyGeInterval& onSecond)
{
    onFirst_ = onFirst;
    onSecond_ = onSecond;
    forget();
}

// Must run while `first_` and `second_` still hold the old curves, since it unlinks those before
// it takes the new ones. A curve paired with itself gets a single link.
void RyGeImpCurveCurveInt3d::follow(const RyGeImpCurve3d* first, const RyGeImpCurve3d* second)
{
    for (const RyGeImpCurve3d* curve : {first_, second_}) {
        if (curve != nullptr) UnlinkObjects(*this, *curve, RelationRule::intersectedCurve);
    }
    first_ = first;
    second_ = second;
    if (first != nullptr) LinkObjects(*this, *first, RelationRule::intersectedCurve);
    if (second != nullptr && second != first) LinkObjects(*this, *second, RelationRule::intersectedCurve);
}

void RyGeImpCurveCurveInt3d::forget()
{
    isComputed_ = false;
    records_.clear();
    NotifyModified(*this);
}

void RyGeImpCurveCurveInt3d::onLinkedErased(RyGeObjectLink& link)
{
    const RyGeImpObject& erased = link.other(*this);
    // Both pointers are tested because a curve that meets itself stands in both.
    if (&erased == first_) first_ = nullptr;
    if (&erased == second_) second_ = nullptr;
    forget();
}

RyGeVector3d RyGeImpCurveCurveInt3d::derivePlaneNormal() const
{
    constexpr RyGeVector3d upwards = {0.0, 0.0, 1.0};
    if (first_ == nullptr || second_ == nullptr) return upwards;
    const RyGeVector3d normal = NormalOfCurves(*first_, *second_, normal_, tol_);
    return normal.isEqualTo(RyGeZeroVector3d) ? upwards : normal;
}

void RyGeImpCurveCurveInt3d::compute() const
{
    // Set even when a curve is missing: the empty list is then the answer and stays so until
    // `forget`.
    isComputed_ = true;
    if (first_ == nullptr || second_ == nullptr) return;
    // The interval is set on a copy, which leaves the curve itself uncut.
    const auto partOf = [](const RyGeImpCurve3d& curve, const RyGeInterval& interval) {
        auto part = CopyOf<RyGeImpCurve3d>(curve);
        part->setInterval(interval, false);
        return part;
    };
    const RyGeVector3d normal = derivePlaneNormal();
    // Identity decides here, not equality. One curve over [0, 1] and [0, 1] is searched as its own
    // offset by 0; over [0, 1] and [2, 3] its two parts are searched against each other.
    if (first_ != second_) {
        partOf(*first_, onFirst_)
            ->getIntersectionsWithCurve(*partOf(*second_, onSecond_), normal, records_, tol_);
    } else if (RyGeIntervalEquals(onFirst_, onSecond_)) {
        partOf(*first_, onFirst_)->getOffsetSelfIntersections(0.0, normal, records_, tol_);
    } else {
        first_->getSelfIntersections(onFirst_, onSecond_, normal, records_, tol_);
    }
}

const IntersectionRecordList& RyGeImpCurveCurveInt3d::getRecords() const
{
    if (!isComputed_) compute();
    return records_;
}

bool RyGeImpCurveCurveInt3d::isKindOf(int kind, bool signedKinds) const
{
    return kind == EntityKind::curveIntersection || RyGeImpEntity3d::isKindOf(kind, signedKinds);
}

bool RyGeImpCurveCurveInt3d::isEqualTo(const RyGeImpEntity3d& other, const RyGeTol& tol) const
{
    if (other.type(true) != type(true)) return false;
    const auto& intersection = static_cast<const RyGeImpCurveCurveInt3d&>(other);
    const auto areEqual = [&tol](const RyGeImpCurve3d* a, const RyGeImpCurve3d* b) {
        return a == b || (a != nullptr && b != nullptr && a->isEqualTo(*b, tol));
    };
    // Order counts, while intervals, normal and tolerance don't.
    return areEqual(first_, intersection.first_) && areEqual(second_, intersection.second_);
}

void RyGeImpCurveCurveInt3d::transformBy(const RyGeMatrix3d& transform)
{
    // Asking first forces a pending search; otherwise a later one would put unmoved places into
    // the list.
    const IntersectionRecordList found = getRecords();
    records_.clear();
    for (int i = 0; i < found.recordCount(); ++i) {
        IntersectionRecord record = found.getRecord(i);
        record.point = transform * record.point;
        records_.append(record);
    }
    normal_.setToProduct(transform, normal_);
    NotifyTransformed(*this, transform);
}

bool RyGeImpCurveCurveInt3d::isOn(const RyGePoint3d& point, const RyGeTol& tol) const
{
    const IntersectionRecordList& records = getRecords();
    for (int i = 0; i < records.recordCount(); ++i) {
        if (records.getRecord(i).point.isEqualTo(point, tol)) return true;
    }
    // An overlap has no single point to compare, so the point must lie on both curves. The count
    // comes first because a missing curve leaves the list empty, which keeps null pointers from
    // being followed.
    return records.overlapCount() > 0 && first_->isOn(point, tol) && second_->isOn(point, tol);
}
