/*
 * Checks where curves made of pieces meet each other or themselves, and on which side each runs
 * before and after a meeting. The random test has no stored answers: it turns the records into
 * stations on both outlines, walks around each of them, and derives the expected codes from sides
 * measured by distance and containment. The other tests use small figures whose parameters can be
 * worked out by hand. The last one passes hand-made records straight to the step that turns
 * meetings into shared stretches.
 */
#include "norvane/geometry/composite/CompositeIntersection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/LinearOverlaps.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

using namespace Norvane::Ko::detail;
using namespace IntersectionCode;

namespace {

constexpr double pi = std::numbers::pi;
constexpr RyGeVector3d up = {0, 0, 1};

using Vertices = std::vector<RyGePoint3d>;

RyGeImpCompositeCurve3d SegmentsOf(const Vertices& vertices)
{
    RyGeImpCompositeCurve3d path;
    // Each side becomes a piece of its own, in contrast to a polyline appended whole.
    path.appendExpanded(RyGeImpPolyline3d(vertices));
    return path;
}

// Size and position given to an outline, with the tolerance to use for the intersection there.
struct Placement {
    double scale;
    RyGeVector3d shift;
    double pointTol = RyGeDefaultTol.pointTol;
};

/// A closed outline whose corners are rounded with these radii, or sharp.
struct RoundedBox {
    // The outline runs counter-clockwise from this corner, so its inside is on its left; SideOf
    // relies on that. Two neighbouring radii must not add up to more than the side between them.
    double x, y, width, height;
    double radii[4];

    RyGeImpCompositeCurve3d outline(const Placement& placement, double angle) const
    {
        const RyGePoint3d corners[] = {
            {x, y, 0}, {x + width, y, 0}, {x + width, y + height, 0}, {x, y + height, 0}};
        const RyGeVector3d ahead[] = {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
        RyGeImpCompositeCurve3d outline;
        for (int i = 0; i < 4; ++i) {
            const int next = (i + 1) % 4;
            // Each side gives up the radius at both of its ends. If two radii of 1 use up a side
            // of 2, the segment has no length and the composite leaves it out.
            outline.append(
                RyGeSegment3d(corners[i] + radii[i] * ahead[i], corners[next] - radii[next] * ahead[i]));
            if (radii[next] == 0.0) continue;
            // From the corner the centre lies back along this side and ahead along the next one.
            // At the lower right corner that is (-1, 1) times the radius.
            const RyGePoint3d centre = corners[next] + radii[next] * (ahead[next] - ahead[i]);
            outline.append(RyGeCircularArc3d(centre, up, -ahead[next], radii[next], 0.0, pi / 2));
        }
        // Turning comes before the shift, as both use the origin: a shifted outline would swing
        // far away. Two outlines with the same angle keep their sides parallel.
        outline.rotateBy(angle, up, RyGeOrigin3d);
        outline.scaleBy(placement.scale, RyGeOrigin3d);
        outline.translateBy(placement.shift);
        return outline;
    }
};

// The order matters, as the values index the table in CodeBetween.
enum class Side { right, left, shared };

Side SideOf(const RyGeImpCurve3d& outline, const RyGePoint3d& point, double tolerance)
{
    // Must come first: for a point on the outline, inside or outside would be decided by rounding.
    if (outline.distanceToPoint(point) < tolerance) return Side::shared;
    bool isCounterClockwise = true;
    return outline.classifyPoint2d({point.x, point.y}, isCounterClockwise) == PointLocation::inside
               ? Side::left
               : Side::right;
}

// Gives the code for a curve that runs on one side of the other before a meeting and on another
// side behind it. Rows are the side before, columns the side behind: from right to left is
// crossingNegative, from left to shared is stretchBeginsPositive.
int CodeBetween(Side before, Side behind)
{
    constexpr int codes[3][3] = {
        {contactOnRight, crossingNegative, stretchBeginsNegative},
        {crossingPositive, contactOnLeft, stretchBeginsPositive},
        {stretchEndsPositive, stretchEndsNegative, stretchEnd},
    };
    return codes[static_cast<int>(before)][static_cast<int>(behind)];
}

struct Station {
    double param;
    int code;
};

/// Walks around a closed outline and looks on which side of the other one it runs between the stations.
void ExpectStationsWhereTheSideChanges(const RyGeImpCompositeCurve3d& outline, const RyGeImpCurve3d& other,
                                       std::vector<Station> stations, double tolerance)
{
    const double length = outline.breakAt(outline.componentCount());
    // Without a meeting the whole outline has to stay on one side. A station at 0 with a matching
    // code lets the loop below check that in one gap of full length.
    if (stations.empty()) {
        const Side side = SideOf(other, outline.evalPoint(0.0), tolerance);
        stations.push_back({0.0, CodeBetween(side, side)});
    }
    for (Station& station : stations) {
        // End and start of a closed outline are the same place, so a meeting reported at the end
        // moves to 0 before sorting.
        if (station.param > length - tolerance) station.param = 0.0;
    }
    std::ranges::sort(stations, {}, &Station::param);
    std::vector<Side> sides;
    for (std::size_t i = 0; i < stations.size(); ++i) {
        const double from = stations[i].param;
        // The last gap runs across the start of the outline, to the first station one turn later.
        const double to = i + 1 < stations.size() ? stations[i + 1].param : stations[0].param + length;
        ASSERT_GT(to - from, tolerance) << "twice at " << from;
        // The stations themselves are left out, since a point there lies on the other outline.
        // That leaves eleven samples, and each must agree with the first; a different side means
        // that a meeting was missed.
        constexpr int steps = 12;
        for (int k = 1; k < steps; ++k) {
            const double param = std::fmod(from + (to - from) * k / steps, length);
            const Side side = SideOf(other, outline.evalPoint(param), tolerance);
            if (k == 1) sides.push_back(side);
            ASSERT_EQ(side, sides.back()) << "nothing found between " << from << " and " << to;
        }
    }
    for (std::size_t i = 0; i < stations.size(); ++i)
        EXPECT_EQ(stations[i].code, CodeBetween(sides[(i + sides.size() - 1) % sides.size()], sides[i]))
            << "at " << stations[i].param;
}

}  // namespace

TEST(CompositeIntersection, EveryMeetingOfTwoOutlinesIsFoundOnceWithItsSides)
{
    std::mt19937 random(7);
    const auto draw = [&random](int count) { return static_cast<int>(random() % count); };
    // Whole positions and sizes and half radii make shared sides, common corners and touching arcs
    // frequent, which arbitrary numbers would hardly ever give. The braces evaluate the draws from
    // left to right, so the boxes are the same in each run.
    const auto box = [&] {
        RoundedBox result = {1.0 * draw(6), 1.0 * draw(6), 2.0 + draw(4), 2.0 + draw(4), {}};
        for (double& radius : result.radii)
            radius = 0.5 * draw(3);
        return result;
    };
    const Placement placements[] = {{1.0, RyGeZeroVector3d},
                                    {0.001, RyGeZeroVector3d},
                                    {1000.0, RyGeZeroVector3d},
                                    {1000.0, RyGeZeroVector3d, 1.0},
                                    {1.0, {500000, 5200000, 0}}};
    for (const Placement& placement : placements) {
        // Grows with the figures, so that being on the outline means the same share of their size
        // at each scale.
        const double tolerance = 1e-5 * placement.scale;
        for (int i = 0; i < 40; ++i) {
            SCOPED_TRACE(testing::Message() << "scale " << placement.scale << ", tolerance "
                                            << placement.pointTol << ", pair " << i);
            const RyGeImpCompositeCurve3d a = box().outline(placement, 0.3 * i),
                                          b = box().outline(placement, 0.3 * i);
            IntersectionRecordList list;
            a.getIntersectionsWithCurve(b, up, list, {placement.pointTol});
            std::vector<Station> onA, onB;
            for (int k = 0; k < list.recordCount(); ++k) {
                const IntersectionRecord record = list.getRecord(k);
                // One record is a station on both outlines, each with its own parameter and code,
                // so that both can be walked independently.
                onA.push_back({record.paramThis, record.codeThis});
                onB.push_back({record.paramOther, record.codeOther});
            }
            ExpectStationsWhereTheSideChanges(a, b, onA, tolerance);
            ExpectStationsWhereTheSideChanges(b, a, onB, tolerance);
        }
    }
}

TEST(CompositeIntersection, Joints)
{
    const Vertices triangle = {{0, 0, 0}, {4, 0, 0}, {2, 3, 0}, {0, 0, 0}};
    struct Case {
        const char* what;
        RyGeLine3d line;
        std::vector<IntersectionRecord> expected;
    };
    // The base has length 4 and the other sides sqrt(2 * 2 + 3 * 3) each, which puts the apex at 4
    // + sqrt(13) and the closing point at 4 + 2 * sqrt(13).
    const double apex = 4 + std::sqrt(13.0), around = 4 + 2 * std::sqrt(13.0);
    const Case cases[] = {
        {"through a corner",
         {{2, 0, 0}, {2, 1, 0}},
         {{{2, 0, 0}, 2, 0, crossingPositive, crossingNegative},
          {{2, 3, 0}, apex, 3, crossingNegative, crossingPositive}}},
        {"touches a corner", {{0, 3, 0}, {1, 3, 0}}, {{{2, 3, 0}, apex, 2, contactOnRight, contactOnRight}}},
        {"along a side",
         {{0, 0, 0}, {1, 0, 0}},
         {{{0, 0, 0}, 0, 0, stretchBeginsPositive, stretchBeginsNegative},
          {{4, 0, 0}, 4, 4, stretchEndsNegative, stretchEndsPositive}}},
        {"beside it", {{0, 3.05, 0}, {1, 3.05, 0}}, {}},
    };
    for (const Case& c : cases) {
        for (const bool asPolyline : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.what << ' ' << asPolyline);
            const RyGeImpPolyline3d polyline(triangle);
            const RyGeImpCompositeCurve3d composite = SegmentsOf(triangle);
            const RyGeImpCurve3d& outline =
                asPolyline ? static_cast<const RyGeImpCurve3d&>(polyline) : composite;
            IntersectionRecordList list, exchanged;
            EXPECT_EQ(outline.getIntersectionsWithCurve(c.line, up, list), !c.expected.empty());
            // The same question from the side of the line: the records must come in the same order
            // with the two curves exchanged, and the swap flag must be back to false.
            EXPECT_EQ(c.line.getIntersectionsWithCurve(outline, up, exchanged), !c.expected.empty());
            ASSERT_EQ(list.recordCount(), static_cast<int>(c.expected.size()));
            ASSERT_EQ(exchanged.recordCount(), list.recordCount());
            EXPECT_FALSE(exchanged.swapFlag());
            for (int i = 0; i < list.recordCount(); ++i) {
                const IntersectionRecord record = list.getRecord(i), other = exchanged.getRecord(i);
                // Records are matched by their point, so the table does not depend on the order in
                // which they are found.
                const auto expected = std::ranges::find_if(c.expected, [&](const IntersectionRecord& e) {
                    return e.point.isEqualTo(record.point, {1e-9});
                });
                ASSERT_NE(expected, c.expected.end());
                // A meeting at the closing corner may carry the parameter of the start or of the
                // end; the remainder turns the full length into 0.
                EXPECT_NEAR(std::fmod(record.paramThis, around), expected->paramThis, 1e-9);
                EXPECT_NEAR(record.paramOther, expected->paramOther, 1e-9);
                EXPECT_EQ(record.codeThis, expected->codeThis);
                EXPECT_EQ(record.codeOther, expected->codeOther);
                EXPECT_EQ(other.paramThis, record.paramOther);
                EXPECT_EQ(other.codeThis, record.codeOther);
            }
        }
    }
}

TEST(CompositeIntersection, SharedStretches)
{
    const RyGeImpPolyline3d path(Vertices{{0, 3, 0}, {2, 0, 0}, {5, 0, 0}, {7, 3, 0}});
    // Shares the middle side from (2, 0, 0) to (5, 0, 0) and leaves it downwards where the path
    // goes up.
    Vertices other = {{0, -3, 0}, {2, 0, 0}, {5, 0, 0}, {7, -3, 0}};
    for (const bool sameDirection : {true, false}) {
        SCOPED_TRACE(sameDirection);
        IntersectionRecordList list;
        ASSERT_TRUE(path.getIntersectionsWithCurve(RyGeImpPolyline3d(other), up, list));
        ASSERT_EQ(list.overlapCount(), 1);
        const OverlapRecord overlap = list.getOverlap(0);
        EXPECT_TRUE(overlap.start.isEqualTo({2, 0, 0}) && overlap.end.isEqualTo({5, 0, 0}));
        EXPECT_EQ(overlap.sameDirection, sameDirection);
        // The figure is symmetric: a side of length sqrt(13) precedes the stretch whichever way
        // the second line runs. Both intervals therefore stay the same when it is reversed, and
        // start and end keep to the direction of the first curve.
        const double from = std::sqrt(13.0);
        EXPECT_TRUE(RyGeIntervalEquals(RyGeInterval(from, from + 3, 1e-9), overlap.onThis));
        EXPECT_TRUE(RyGeIntervalEquals(RyGeInterval(from, from + 3, 1e-9), overlap.onOther));
        EXPECT_EQ(list.recordCount(), 2);  // its ends
        // Prepares the second round, which expects opposite directions.
        std::ranges::reverse(other);
    }
}

TEST(CompositeIntersection, WithItself)
{
    const auto found = [](const RyGeImpCurve3d& curve) {
        IntersectionRecordList list;
        // With an offset of 0 the curve is compared with itself as it stands.
        curve.getOffsetSelfIntersections(0.0, up, list);
        EXPECT_EQ(list.overlapCount(), 0);
        std::vector<IntersectionRecord> records;
        for (int i = 0; i < list.recordCount(); ++i)
            records.push_back(list.getRecord(i));
        return records;
    };
    Vertices pentagram;
    // Steps of 144 degrees on the unit circle return to the start after five sides. Each side
    // crosses two others, which makes five crossings, all at cos(72°) / cos(36°) = 0.38197 from
    // the centre. The corners where neighbouring sides join must not be reported.
    for (int i = 0; i <= 5; ++i)
        pentagram.push_back({std::cos(0.8 * pi * i), std::sin(0.8 * pi * i), 0});
    const RyGeImpPolyline3d star(pentagram);
    const std::vector<IntersectionRecord> crossings = found(star);
    EXPECT_EQ(crossings.size(), 5u);
    for (const IntersectionRecord& crossing : crossings) {
        EXPECT_NEAR(crossing.point.distanceTo(RyGeOrigin3d), 0.3819660113, 1e-9);
        EXPECT_TRUE(star.evalPoint(crossing.paramThis).isEqualTo(crossing.point, {1e-9}));
        EXPECT_TRUE(star.evalPoint(crossing.paramOther).isEqualTo(crossing.point, {1e-9}));
    }
    EXPECT_EQ(found(SegmentsOf(pentagram)).size(), 5u);

    // A side runs into a flat arc so smoothly that they seem to touch beside their joint.
    const RoundedBox rounded = {0, 0, 5, 3, {0.5, 1, 0, 1}};
    EXPECT_TRUE(found(rounded.outline({1.0, {}}, 0.1)).empty());
    RyGeImpCompositeCurve3d bent = SegmentsOf({{0, 0, 0}, {1, 0, 0}});
    // The arc is about 1 long and leaves the line very slowly: at 0.001 beyond the joint the
    // distance is 0.001 * 0.001 / 2e4 = 5e-11.
    bent.append(RyGeCircularArc3d({1, 1e4, 0}, up, {0, -1, 0}, 1e4, 0.0, 1e-4));
    EXPECT_TRUE(found(bent).empty());

    // Where the ends of an outline meet, its last side crosses another one: still a single crossing.
    const Vertices eight = {{0, 0, 0}, {2, 2, 0}, {2, -2, 0}, {-2, 2, 0}, {-2, -2, 0}, {0, 0, 0}};
    // The third side passes through the origin, where the first side begins and the last one ends.
    // It meets both of them there, and the two meetings must count as one.
    EXPECT_EQ(found(SegmentsOf(eight)).size(), 1u);

    // A corner that is there twice, a rounding apart in any direction.
    for (const RyGeVector3d& move : {RyGeVector3d{}, RyGeVector3d{412345, 5512345, 0}}) {
        // At the large coordinates a double cannot resolve much less than 1e-9, so the gap there
        // is about one rounding step. The twelve directions cover nearly a full turn, so the tiny
        // side between the twins also points back along the side before it.
        const double apart = move.x > 0.0 ? 1e-9 : 5e-11;
        for (int i = 0; i < 12; ++i) {
            SCOPED_TRACE(i);
            const RyGePoint3d corner = RyGePoint3d{4, 0, 0} + move;
            const RyGePoint3d twin = corner + apart * RyGeVector3d{std::cos(0.5 * i), std::sin(0.5 * i), 0};
            const RyGePoint3d start = RyGeOrigin3d + move;
            const Vertices room = {start, corner, twin, RyGePoint3d{5, 3, 0} + move, start};
            EXPECT_TRUE(found(RyGeImpPolyline3d(room)).empty());
        }
    }
}

TEST(CompositeIntersection, KeepsToTheIntervals)
{
    RyGeImpCompositeCurve3d path = SegmentsOf({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}});
    const RyGeSegment3d diagonal({0, 1, 0}, {5, -1, 0});
    const RyGeSegment3d across({1, -1, 0}, {1, 5, 0});
    IntersectionRecordList list;
    EXPECT_TRUE(path.getIntersectionsWithCurve(across, up, list));
    // The line x = 1 meets the lower side at 1 and the upper one at 8 + 3 = 11. The interval from
    // 2 to 10 then leaves both out.
    EXPECT_EQ(list.recordCount(), 2);
    path.setInterval({2.0, 10.0});
    EXPECT_FALSE(path.getIntersectionsWithCurve(across, up, list));
    EXPECT_TRUE(path.getIntersectionsWithCurve(diagonal, up, list));
    // The list is used again, so the first record can be 2.5 only if the earlier ones are gone.
    EXPECT_NEAR(list.getRecord(0).paramThis, 2.5, 1e-12);

    const RyGeImpCompositeCurve3d loop = SegmentsOf({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 4, 0}, {2, -4, 0}});
    // The last side, from 10 to 18, crosses the first one at (2, 0, 0), which has the parameters 2
    // and 14. Both must lie in the given ranges.
    EXPECT_TRUE(loop.getSelfIntersections({0, 4}, {8, 18}, up, list));
    EXPECT_EQ(list.recordCount(), 1);
    EXPECT_FALSE(loop.getSelfIntersections({0, 1}, {8, 18}, up, list));
    // These ranges have just the corner at 4 in common, where one side continues the other, and
    // that is no intersection.
    EXPECT_FALSE(loop.getSelfIntersections({0, 4}, {4, 8}, up, list));
}

TEST(CompositeIntersection, TwoMeetingsOfStraightPiecesAreAStretch)
{
    const RyGeSegment3d a({0, 0, 0}, {10, 0, 0}), b({2, 0, 0}, {6, 0, 0}), ahead({-1, 5, 0}, {2, 0, 0}),
        further({6, 0, 0}, {8, 5, 0});
    for (const bool swapped : {false, true}) {
        SCOPED_TRACE(swapped);
        IntersectionRecordList list;
        list.setSwapFlag(swapped);
        list.append({{2, 0, 0}, 2, 3, crossingPositive, crossingNegative});
        list.append({{4, 0, 0}, 4, 5, contactOnLeft, contactOnLeft});
        list.append({{6, 0, 0}, 6, 7, crossingNegative, crossingPositive});
        // Each record comes with four pieces: those before and behind the meeting on the first
        // curve, then the same on the second. Between neighbouring records both curves run on a
        // and b, which lie on one line, so the gaps from 2 to 4 and from 4 to 6 join into one
        // stretch. The entries must stand in the order of the records.
        ReconstructLinearOverlaps(list, {{&a, &a, &ahead, &b}, {&a, &a, &b, &b}, {&a, &a, &b, &further}}, {});
        ASSERT_EQ(list.overlapCount(), 1);
        const OverlapRecord overlap = list.getOverlap(0);
        EXPECT_TRUE(RyGeIntervalEquals(overlap.onThis, {2, 6}) &&
                    RyGeIntervalEquals(overlap.onOther, {3, 7}));
        EXPECT_TRUE(overlap.sameDirection);
        // The meeting at 4 lies inside the stretch and disappears.
        ASSERT_EQ(list.recordCount(), 2);
        // The ends keep the side on which the curve ran outside the stretch: a crossing from left
        // to right becomes a beginning from the left, and at the other end a crossing from right
        // to left becomes an end towards the left. The swap flag must not show in the results.
        EXPECT_EQ(list.getRecord(0).codeThis, stretchBeginsPositive);
        EXPECT_EQ(list.getRecord(0).codeOther, stretchBeginsNegative);
        EXPECT_EQ(list.getRecord(1).codeThis, stretchEndsNegative);
        EXPECT_EQ(list.getRecord(1).codeOther, stretchEndsPositive);
    }
}
