/*
 * Checks getOffsetSelfIntersections, which finds where the moved sides of a composite curve cross.
 * For random outlines the count is compared with a plain search that moves each side on its own
 * and intersects them in pairs, and each reported point is rebuilt from its two parameters on the
 * original curve. Regular polygons and a spike have crossings that can be counted by hand.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "norvane/geometry/curves/IntersectionRecordList.h"
#include "tests/support/RandomOutlines.h"

namespace {

constexpr RyGeVector3d up = {0, 0, 1};

IntersectionRecordList CrossingsOf(const RyGeImpCurve3d& curve, double distance)
{
    IntersectionRecordList list;
    const bool isFound = curve.getOffsetSelfIntersections(distance, up, list);
    EXPECT_EQ(isFound, !list.isEmpty());
    return list;
}

/// How often the sides of a curve cross when each of them is moved on its own.
int CountCrossingsOfSides(const RyGeImpCurve3d& curve, double distance)
{
    std::vector<CurveOffset> sides;
    for (const auto& side : curve.getComponentCurves()) {
        sides.push_back(side->makeOffsetCurve(distance, up));
        // A side whose offset is no curve is dropped at once, because curveOf casts without a
        // check.
        if (!sides.back().entity->isKindOf(EntityKind::curve, false)) sides.pop_back();
    }
    const auto curveOf = [](const CurveOffset& side) -> const RyGeImpCurve3d& {
        return static_cast<const RyGeImpCurve3d&>(*side.entity);
    };
    const auto isInside = [](const RyGeImpCurve3d& side, double param) {
        const RyGeInterval interval = side.getInterval();
        // A side and an arc that join smoothly still touch at their ends after the move. Such
        // contacts are no crossings, so hits within 1e-7 of the parameter range from either end do
        // not count.
        const double end = 1e-7 * (interval.upper - interval.lower);
        return param > interval.lower + end && param < interval.upper - end;
    };
    int count = 0;
    IntersectionRecordList list;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        for (std::size_t k = i + 1; k < sides.size(); ++k) {
            const RyGeImpCurve3d &a = curveOf(sides[i]), &b = curveOf(sides[k]);
            a.getIntersectionsWithCurve(b, up, list);
            for (int r = 0; r < list.recordCount(); ++r)
                count +=
                    isInside(a, list.getRecord(r).paramThis) && isInside(b, list.getRecord(r).paramOther);
        }
    }
    return count;
}

TEST(CompositeOffsetCrossings, AreThoseOfTheMovedSides)
{
    for (const bool isRounded : {false, true}) {
        // Starting again from the same seed makes the outlines of a run repeatable; i % 2
        // alternates between open and closed ones.
        RandomOutlines next{std::mt19937(11)};
        for (int i = 0; i < 200; ++i) {
            SCOPED_TRACE(testing::Message() << "rounded " << isRounded << ", outline " << i);
            const auto curve = isRounded ? next.roundedPolygon(i % 2) : next.polyline(i % 2);
            const double distance = next.between(-3, 3);
            const IntersectionRecordList list = CrossingsOf(*curve, distance);
            EXPECT_EQ(list.recordCount(), CountCrossingsOfSides(*curve, distance));
            for (int r = 0; r < list.recordCount(); ++r) {
                const IntersectionRecord record = list.getRecord(r);
                // A crossing belongs to two places on the original curve, and both must lead to
                // the same point. The product of up and the tangent points to the left, so a
                // positive distance lies on the left.
                for (const double param : {record.paramThis, record.paramOther}) {
                    RyGeVector3d tangent;
                    const RyGePoint3d onCurve = curve->evalPointAndDerivs(param, {&tangent, 1});
                    const RyGeVector3d aside = distance * up.crossProduct(tangent).normalized();
                    EXPECT_LT(record.point.distanceTo(onCurve + aside), 1e-7);
                }
            }
        }
    }
}

TEST(CompositeOffsetCrossings, OfPolygonsAndSpikes)
{
    for (const int count : {3, 5, 12}) {
        std::vector<RyGePoint3d> corners;
        for (int i = 0; i <= count; ++i) {
            // The remainder makes the last corner the same as the first to the last bit, which
            // closes the polygon. It runs anticlockwise, so 0.2 moves the sides inwards, where
            // neighbours cross once per corner, and -0.2 moves them apart.
            const double angle = 2 * std::numbers::pi * (i % count) / count;
            corners.push_back({3 * std::cos(angle), 3 * std::sin(angle), 0});
        }
        EXPECT_EQ(CrossingsOf(RyGeImpPolyline3d(corners), 0.2).recordCount(), count);
        EXPECT_EQ(CrossingsOf(RyGeImpPolyline3d(corners), -0.2).recordCount(), 0);
    }
    // The way to the tip and back moves to both sides of the spike.
    const RyGePoint3d spike[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {4, 0, 0}, {8, -1, 0}};
    // Parameters run by length here. The first side at 3.5 and the way up at 4.5, which is 0.5
    // above its foot, both move to (3.5, 0.5). The second crossing is between the way down and the
    // last side.
    const IntersectionRecordList beside = CrossingsOf(RyGeImpPolyline3d(spike), 0.5);
    ASSERT_EQ(beside.recordCount(), 2);
    EXPECT_EQ(beside.overlapCount(), 0);
    EXPECT_NEAR(beside.getRecord(0).paramThis, 3.5, 1e-9);
    EXPECT_NEAR(beside.getRecord(0).paramOther, 4.5, 1e-9);
}

}  // namespace
