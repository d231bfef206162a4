/*
 * Checks getJoinedOffsetCurves, which gives the offset of a whole curve as finished contours
 * without the loops that moving the sides leaves behind. Simple shapes are compared with formulas,
 * random curves with OffsetWithoutLoops, and drawn outlines with FaultOfOffset, which returns an
 * empty text if it finds nothing wrong. Other tests measure back from the contours to the curve or
 * compare two ways to the same result. Generators start from fixed seeds, so the order of the
 * draws decides which shapes are tested. Positive distances lie on the left, which is the inside
 * of an anticlockwise outline.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/offset/RyGeImpOffsetCurve3d.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"
#include "tests/support/DrawnOutlines.h"
#include "tests/support/OffsetReference.h"
#include "tests/support/RandomOutlines.h"

using namespace Norvane::Ko::detail;

namespace {

constexpr double pi = std::numbers::pi;
constexpr RyGeVector3d up = {0, 0, 1};

using Curve = std::shared_ptr<RyGeImpCurve3d>;

Curve Path(std::vector<RyGePoint3d> points)
{
    return std::make_shared<RyGeImpPolyline3d>(points);
}

Curve Polygon(std::vector<RyGePoint3d> points)
{
    // The points are a copy, so closing the polygon leaves the caller's list alone. There must be
    // at least one, since front() of an empty vector is undefined.
    points.push_back(points.front());
    return Path(points);
}

/// A circle of radius 5 in four arcs, of which two are longer than the others, about other centres.
Curve FlatCircle(double excess)
{
    const auto corner = [](int quarter) {
        const double angle = pi / 4 + pi / 2 * quarter;
        return RyGePoint3d{5 * std::cos(angle), 5 * std::sin(angle), 0};
    };
    auto circle = std::make_shared<RyGeImpCompositeCurve3d>();
    // The corners stay fixed while the first arc becomes flatter and the third rounder. Tangents
    // at a corner turn by pi / 2 less the two half angles there, so neighbours meet at a bend of
    // the size of excess, to the left beside the flatter arc and to the right beside the rounder
    // one. With excess 0 this is a plain circle.
    const double halfAngles[] = {pi / 4 - excess, pi / 4, pi / 4 + excess, pi / 4};
    for (int i = 0; i < 4; ++i) {
        const RyGePoint3d from = corner(i), to = corner(i + 1), middle = from + 0.5 * (to - from);
        const RyGeVector3d outward = (middle - RyGeOrigin3d).normalized();
        // Half the chord is radius * sin(half angle), and the centre lies radius * cos(half angle)
        // inwards from its middle. For a half angle of pi / 4 the half chord is 3.54, the radius 5
        // and the centre the origin.
        const double half = 0.5 * from.distanceTo(to), radius = half / std::sin(halfAngles[i]);
        const RyGePoint3d centre = middle - radius * std::cos(halfAngles[i]) * outward;
        circle->append(RyGeCircularArc3d(centre, up, from - centre, radius, 0, 2 * halfAngles[i]));
    }
    return circle;
}

/// (t^2 - 1, t^3 - t) from -1 to 1: a drop that begins and ends at the origin.
Curve Drop()
{
    // These are Bezier control points. The middle of the curve is 3/8 of the second plus 3/8 of
    // the third, (-1, 0), as the formula gives for t = 0.
    const RyGePoint3d controls[] = {{0, 0, 0}, {-4.0 / 3, 4.0 / 3, 0}, {-4.0 / 3, -4.0 / 3, 0}, {0, 0, 0}};
    return std::make_shared<RyGeImpNurbCurve3d>(controls);
}

/// Two sides of 5 with a quarter of a circle of radius 1 between them, as one spline.
Curve RoundedCorner()
{
    const RyGePoint3d points[] = {{-5, 0, 0}, {-2, 0, 0}, {0, 0, 0}, {1, 0, 0},
                                  {1, 1, 0},  {1, 3, 0},  {1, 6, 0}};
    // The weight is the cosine of 45 degrees. It makes the span with control point (1, 0) an exact
    // quarter circle about (0, 1), and the double knots 1 and 2 make the curve pass through (0, 0)
    // and (1, 1), where the straight parts begin.
    const double weights[] = {1, 1, 1, std::sqrt(0.5), 1, 1, 1};
    return std::make_shared<RyGeImpNurbCurve3d>(2, RyGeKnotVector({0, 0, 0, 1, 1, 2, 2, 3, 3, 3}), points,
                                                weights);
}

/// A closed cubic with three bays.
Curve Clover()
{
    std::vector<double> knots;
    std::vector<RyGePoint3d> points;
    for (int i = 0; i <= 40; ++i) {
        // The remainder gives the last point the same angle as the first, so the curve closes
        // exactly. There is one knot per point; as control points of a cubic, 41 points would need
        // 45.
        const double a = 2 * pi * (i % 40) / 40;
        const double r = 3 + 0.1204 * std::cos(2 * a + 0.8639) + 0.5982 * std::cos(3 * a + 3.826) +
                         0.2536 * std::cos(5 * a + 0.8663);
        points.push_back({2.2078 * r * std::cos(a), r * std::sin(a), 0});
        knots.push_back(i);
    }
    return std::make_shared<RyGeImpNurbCurve3d>(3, RyGeKnotVector(knots), points);
}

TEST(JoinedOffsets, LengthsByFormula)
{
    const Curve square = Polygon({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}});
    const Curve bay =
        Polygon({{0, 0, 0}, {9, 0, 0}, {9, 6, 0}, {6, 6, 0}, {6, 2, 0}, {3, 2, 0}, {3, 6, 0}, {0, 6, 0}});
    const Curve corridor = Polygon({{0, 0, 0},
                                    {4, 0, 0},
                                    {4, 1.5, 0},
                                    {8, 1.5, 0},
                                    {8, 0, 0},
                                    {12, 0, 0},
                                    {12, 4, 0},
                                    {8, 4, 0},
                                    {8, 2.5, 0},
                                    {4, 2.5, 0},
                                    {4, 4, 0},
                                    {0, 4, 0}});
    const Curve tower =
        Polygon({{5, 5, 0}, {8, 5, 0}, {8, 6, 0}, {9, 6, 0}, {9, 9, 0}, {4, 9, 0}, {4, 6, 0}, {5, 6, 0}});
    // Many of its walls lie 3 apart.
    const Curve house =
        Polygon({{6, 1, 0}, {8, 1, 0},  {8, 5, 0},  {9, 5, 0},  {9, 6, 0},  {10, 6, 0}, {10, 9, 0},
                 {9, 9, 0}, {9, 12, 0}, {8, 12, 0}, {8, 14, 0}, {7, 14, 0}, {7, 9, 0},  {5, 9, 0},
                 {5, 5, 0}, {2, 5, 0},  {2, 3, 0},  {5, 3, 0},  {5, 2, 0},  {6, 2, 0}});
    const auto dented = [](double depth) {
        // The lower side has a bend of almost no angle in its middle. Moved inwards by 1, the
        // outline is close to a rectangle of 8 by 4, hence the 24 below.
        return Polygon({{0, 0, 0}, {5, -depth, 0}, {10, 0, 0}, {10, 6, 0}, {0, 6, 0}});
    };
    struct Case {
        const char* what;
        Curve curve;
        double distance;
        std::vector<double> lengths;
        // Corner and accuracy have defaults, so that an entry names them only where it departs
        // from a round corner and 1e-6.
        OffsetCorner corner = OffsetCorner::arc;
        double accuracy = 1e-6;
    };
    // Some lengths by hand. Around the bay, its opening of 3 is narrower than twice the distance:
    // 27 of sides, four quarter circles of radius 2 and two arcs of 2 * asin(1.5 / 2) that meet
    // over the opening make 42.9586. With extended corners only the box of 13 by 10 is left. The
    // corridor is 1 wide and closes at 0.6, so each room keeps its own contour: 4 * 2.8 - 1 + 2 *
    // 0.6 * asin(0.5 / 0.6) = 11.3821.
    const Case cases[] = {
        {"into a square", square, 1, {32}},
        {"around a square", square, -1, {40 + 2 * pi}},
        {"around a square, chamfered", square, -1, {46.6274170}, OffsetCorner::chamfer},
        {"around a square, extended", square, -1, {48}, OffsetCorner::extension},
        {"to the middle of a square", square, 5, {}},
        {"beyond the middle of a square", square, 6, {}},
        {"around a bay", bay, -2, {42.9586189}},
        {"around a bay, extended", bay, -2, {46}, OffsetCorner::extension},
        {"corridor too narrow", corridor, 0.6, {11.3821329, 11.3821329}},
        {"corridor exactly as wide as twice the distance", corridor, 0.5, {12.5707963, 12.5707963}},
        {"too far into a tower, extended", tower, 1.51, {}, OffsetCorner::extension},
        {"into a house as far as its rooms are wide, extended",
         house,
         1.5,
         {4},
         OffsetCorner::extension,
         1e-4},
        {"nearly straight side 1e-3", dented(1e-3), 1, {24}, OffsetCorner::arc, 1e-3},
        {"nearly straight side 1e-5", dented(1e-5), 1, {24}, OffsetCorner::arc, 1e-5},
        {"nearly straight side 1e-7", dented(1e-7), 1, {24}, OffsetCorner::arc, 1e-7},
        {"nearly straight side 1e-9", dented(1e-9), 1, {24}, OffsetCorner::arc, 1e-8},
        {"into a circle of arcs 1e-3", FlatCircle(1e-3), 1, {8 * pi}, OffsetCorner::arc, 1e-2},
        {"into a circle of arcs 1e-5", FlatCircle(1e-5), 1, {8 * pi}, OffsetCorner::arc, 1e-4},
        {"into a circle of arcs 1e-7", FlatCircle(1e-7), 1, {8 * pi}, OffsetCorner::arc, 1e-6},
        {"around a circle of arcs 1e-3", FlatCircle(1e-3), -1, {12 * pi}, OffsetCorner::arc, 1e-2},
        {"around a circle of arcs 1e-5", FlatCircle(1e-5), -1, {12 * pi}, OffsetCorner::arc, 1e-4},
        {"around a circle of arcs 1e-7", FlatCircle(1e-7), -1, {12 * pi}, OffsetCorner::arc, 1e-6},
        {"around a drop", Drop(), -1, {8.9987772}},
        {"into a drop", Drop(), 0.2, {1.3531192}},
        {"far into a closed spline", Clover(), 2.463, {9.25}, OffsetCorner::arc, 0.01},
        {"beside a segment", std::make_shared<RyGeSegment3d>(RyGePoint3d{}, RyGePoint3d{10, 0, 0}), 1, {10}},
        {"beside a corner, as far as it is rounded", RoundedCorner(), 1, {10}},
        {"on the other side of it", RoundedCorner(), -1, {10 + pi}},
        {"no distance", square, 0, {40}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<double> lengths;
        for (const auto& curve : c.curve->getJoinedOffsetCurves(c.distance, up, c.corner))
            lengths.push_back(RyGeCurveLength(*curve));
        // The lists may differ in length. The resize after this check keeps the loop within bounds
        // and fills up missing lengths with 0, which then fail as well.
        EXPECT_EQ(lengths.size(), c.lengths.size());
        lengths.resize(c.lengths.size());
        for (std::size_t i = 0; i < lengths.size(); ++i)
            EXPECT_NEAR(lengths[i], c.lengths[i], c.accuracy);
    }
}

TEST(JoinedOffsets, RandomCurvesOfAllClasses)
{
    struct Class {
        const char* what;
        // A pointer to the member that makes this class of curve, called below on a generator of
        // its own. That way, adding a class does not change the curves of the others.
        RandomOutlines::Curve (RandomOutlines::*make)(bool isClosed);
    };
    const Class classes[] = {
        {"polyline", &RandomOutlines::polyline}, {"rounded polygon", &RandomOutlines::roundedPolygon},
        {"spline", &RandomOutlines::spline},     {"spline with corners", &RandomOutlines::splineWithCorners},
        {"ellipse", &RandomOutlines::ellipse},
    };
    struct Place {
        const char* what;
        double scale;
        RyGeVector3d move;
    };
    const Place places[] = {
        {"at the origin", 1, {}},
        {"in map coordinates", 1, {500000, 5200000, 300}},
        {"in kilometres", 0.001, {}},
        {"in millimetres", 1000, {}},
    };
    for (const Class& c : classes) {
        RandomOutlines next{std::mt19937(7)};
        for (int i = 0; i < 8; ++i) {
            const Place& place = places[i % 4];
            SCOPED_TRACE(std::string(c.what) + " " + std::to_string(i) + " " + place.what);
            const RandomOutlines::Curve curve = (next.*c.make)(i % 3 != 0);
            curve->scaleBy(place.scale, {});
            curve->translateBy(place.move);
            // The distance grows with the scale of the place, so that the shape of the result does
            // not depend on the unit. Its sign alternates, and i % 3 opens the curves 0, 3 and 6.
            const double distance = place.scale * next.between(0.3, 1.5) * (i % 2 == 0 ? 1 : -1);
            const OffsetLeft expected = OffsetWithoutLoops(*curve, distance, up);
            // The copy shows whether computing the offset changes the curve itself.
            const auto original = CopyOf<RyGeImpCurve3d>(*curve);
            const auto curves = curve->getJoinedOffsetCurves(distance, up);
            EXPECT_TRUE(curve->isEqualTo(*original));
            EXPECT_EQ(curves.size(), expected.curves);
            double length = 0.0;
            for (const auto& part : curves)
                length += RyGeCurveLength(*part);
            // The allowance is 1 percent of the length and a fixed part in the unit of the place.
            // The number of contours has to agree exactly.
            EXPECT_NEAR(length, expected.length, 0.01 * expected.length + 0.05 * place.scale);
        }
    }
}

TEST(JoinedOffsets, OfOutlinesAsPeopleDrawThem)
{
    struct Kind {
        const char* what;
        DrawnOutline (DrawnOutlines::*make)(double size);
        double smallest, largest;
        // Roads set a smaller count of 20, which is still enough to meet each mix of place, side
        // and open or closed outline once.
        int count = 60;
    };
    const Kind kinds[] = {
        {"parcel", &DrawnOutlines::parcel, 5, 500}, {"plate", &DrawnOutlines::plate, 0.1, 5},
        {"chords", &DrawnOutlines::smooth, 5, 500}, {"arcs", &DrawnOutlines::arcs, 5, 500},
        {"room", &DrawnOutlines::room, 2, 20},      {"road", &DrawnOutlines::road, 100, 2000, 20},
    };
    struct Place {
        const char* what;
        double scale;
        RyGeMatrix3d place;
        // The error that coordinates may pick up at this place, which is added to the tolerance of
        // the comparison.
        double rounding;
    };
    const RyGeMatrix3d map = RyGeMatrix3d::makeTranslation({512345.678, 5234567.891, 0});
    const RyGeMatrix3d tilt = RyGeMatrix3d::makeRotation(1, {1, 2, 3}, {});
    const Place places[] = {
        {"at the origin", 1, {}, 0},
        {"in map coordinates", 1, map, 1e-8},
        {"in millimetres", 1000, {}, 1e-7},
        {"in map coordinates, tilted", 1, map.productOf(tilt), 1e-8},
        {"in millimetres, tilted", 1000, tilt, 1e-7},
    };
    for (const Kind& kind : kinds) {
        DrawnOutlines next{std::mt19937(3)};
        for (int i = 0; i < kind.count; ++i) {
            const Place& place = places[i % 5];
            SCOPED_TRACE(std::string(kind.what) + " " + std::to_string(i) + " " + place.what);
            const double size = next.magnitudeBetween(kind.smallest, kind.largest);
            DrawnOutline outline = (next.*kind.make)(size);
            // Three cycles are interleaved: i % 2 opens the outline, i % 4 chooses the side and i
            // % 5 the place. Open and closed outlines both get both sides, and as 4 and 5 have no
            // common factor, all 20 combinations come up within 20 outlines.
            if (i % 2 == 0) outline = next.opened(outline);
            for (DrawnOutline::Corner& corner : outline.corners)
                corner.point *= place.scale;
            // From a ten-thousandth to a fifth of the outline's size, drawn by magnitude so that
            // small distances come up as often as large ones.
            const double distance =
                next.magnitudeBetween(1e-4, 0.2) * size * place.scale * (i % 4 < 2 ? 1 : -1);
            constexpr double apart = 1e-8;
            // The curve gets doubled corners, but the result is judged by the outline without
            // them. That is why the tolerance contains apart as well as the rounding of the place.
            const auto curves = next.withDoubledCorners(outline, apart)
                                    .curve(place.place)
                                    ->getJoinedOffsetCurves(distance, place.place * up);
            EXPECT_EQ(FaultOfOffset(curves, outline, place.place, distance, 2 * apart + place.rounding), "");
        }
    }
}

TEST(JoinedOffsets, AsFarAsCornersAreRounded)
{
    const std::complex<double> square[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (const double excess : {-1e-3, -1e-5, 0.0, 1e-5, 1e-3}) {
        for (int heading = 0; heading < 10; ++heading) {
            SCOPED_TRACE(std::to_string(excess) + ", heading " + std::to_string(heading));
            // Rounded coordinates, so that sides and arcs meet at slight bends.
            const auto placed = [&](const std::complex<double>& p) {
                const std::complex<double> turned = 100.0 * p * std::polar(1.0, 0.1 * heading);
                return std::complex<double>(std::round(1e4 * turned.real()),
                                            std::round(1e4 * turned.imag())) /
                       1e4;
            };
            DrawnOutline plate;
            for (int i = 0; i < 4; ++i) {
                const auto corner = square[i], ahead = square[(i + 1) % 4] - corner;
                const auto back = square[(i + 3) % 4] - corner;
                // Each corner is cut off 0.1 before and after it, which is 10 after scaling:
                // corner (0, 0) becomes (0, 10) and (10, 0). The second value, tan(pi / 8), is the
                // tangent of a quarter of the arc's angle and makes a quarter circle from this
                // point to the next.
                plate.corners.push_back({placed(corner + 0.1 * back), std::tan(pi / 8)});
                plate.corners.push_back({placed(corner + 0.1 * ahead)});
            }
            // The corners are rounded with a radius of 10. With excess 0 the arcs shrink to
            // points, a little less leaves tiny arcs, and a little more carries them past their
            // centres.
            const double distance = 10.0 * (1.0 + excess);
            EXPECT_EQ(
                FaultOfOffset(plate.curve()->getJoinedOffsetCurves(distance, up), plate, {}, distance, 1e-8),
                "");
        }
    }
}

TEST(JoinedOffsets, AToleranceCostsNoContour)
{
    const auto lengthOf = [](const RyGeImpCurve3d& curve, double distance, double tolerance) {
        double length = 0;
        for (const auto& contour : curve.getJoinedOffsetCurves(distance, up, OffsetCorner::arc, {tolerance}))
            length += RyGeCurveLength(*contour);
        return length;
    };
    // The gaps in the closet grow with the tolerance, and at half of it they still have to be
    // closed. Three of the four corners are open.
    for (const double tolerance : {1e-10, 1e-4, 1e-3, 1e-2}) {
        SCOPED_TRACE(tolerance);
        // A closet, of which the walls were drawn with open corners.
        const double gap = 0.5 * tolerance;
        RyGeImpCompositeCurve3d closet;
        closet.append(RyGeSegment3d({gap, 0, 0}, {0.9, 0, 0}));
        closet.append(RyGeSegment3d({0.9, gap, 0}, {0.9, 0.6, 0}));
        closet.append(RyGeSegment3d({0.9, 0.6, 0}, {0, 0.6 + gap, 0}));
        closet.append(RyGeSegment3d({0, 0.6, 0}, {0, 0, 0}));
        // The closet measures 0.9 by 0.6. Inside, 0.7 by 0.4 is left, with a length of 2.2;
        // outside, four quarter circles of radius 0.1 join the 3 of the walls.
        EXPECT_NEAR(lengthOf(closet, 0.1, tolerance), 2.2, 4 * tolerance);
        EXPECT_NEAR(lengthOf(closet, -0.1, tolerance), 3 + 0.2 * pi, 4 * tolerance);

        // The seed is set again for each tolerance, so all of them see the same five outlines.
        // These have no gaps, so a wider tolerance must not change the length by more than 1e-6.
        RandomOutlines next{std::mt19937(4)};
        for (int i = 0; i < 5; ++i) {
            const auto outline = next.splineWithCorners(true);
            const double distance = next.between(-2, 2);
            EXPECT_NEAR(lengthOf(*outline, distance, tolerance), lengthOf(*outline, distance, 1e-10), 1e-6);
        }
    }
}

TEST(JoinedOffsets, TinyLoopsVanishWithoutATrace)
{
    // An oval. At its narrow ends, an offset that is just wider than their radius makes loops of any size.
    std::vector<double> knots;
    std::vector<RyGePoint3d> points;
    for (int i = 0; i <= 12; ++i) {
        points.push_back({4 * std::cos(pi * (i % 12) / 6), 2 * std::sin(pi * (i % 12) / 6), 0});
        knots.push_back(i);
    }
    const RyGeImpNurbCurve3d oval(3, RyGeKnotVector(knots), points);
    // Finds the smallest radius of curvature, |c'|^3 / |c' x c''|, from samples 0.001 apart over
    // the parameters 0 to 12. The start value only has to be larger than the result.
    double radius = 100;
    for (int i = 0; i < 12000; ++i) {
        RyGeVector3d derivatives[2];
        oval.evalPointAndDerivs(0.001 * i, derivatives);
        radius = std::min(radius, std::pow(derivatives[0].length(), 3) /
                                      derivatives[0].crossProduct(derivatives[1]).length());
    }
    for (const double excess : {1e-12, 1e-9, 1e-8, 1e-7, 1e-6, 1e-5, 1e-4, 1e-3}) {
        SCOPED_TRACE(excess);
        const double distance = radius * (1 + excess);
        const auto curves = oval.getJoinedOffsetCurves(distance, up);
        ASSERT_EQ(curves.size(), 1u);
        // Moving a closed convex curve inwards by d shortens it by 2 * pi * d. The loops that
        // begin beyond the smallest radius must neither add length nor split off contours of their
        // own.
        EXPECT_NEAR(RyGeCurveLength(*curves[0]), RyGeCurveLength(oval) - 2 * pi * distance, 1e-3);
    }
}

TEST(JoinedOffsets, KeepTheirDistanceFromCurvesThatCrossThemselves)
{
    struct Case {
        std::vector<RyGePoint3d> points;
        double distance;
    };
    const Case cases[] = {
        {{{-1.1426, 1.2651, 0},
          {-3.8782, 3.0803, 0},
          {-0.2211, 1.2654, 0},
          {2.5043, 4.9239, 0},
          {1.9741, -4.4765, 0},
          {-0.8900, -4.4150, 0},
          {1.6401, -0.6452, 0},
          {3.0351, -3.6746, 0},
          {-1.1426, 1.2651, 0}},
         -0.1681},
        {{{0.8735, 0.1704, 0},
          {0.8862, -4.0900, 0},
          {-4.7763, -3.1262, 0},
          {4.6808, 2.3589, 0},
          {-1.2570, 3.3576, 0},
          {-4.0988, 2.3433, 0},
          {2.4611, 0.0737, 0},
          {-2.0799, 1.7734, 0},
          {0.8735, 0.1704, 0}},
         0.3134},
    };
    for (const auto& [points, distance] : cases) {
        SCOPED_TRACE(distance);
        std::vector<double> knots;
        for (std::size_t i = 0; i < points.size(); ++i)
            knots.push_back(static_cast<double>(i));
        const RyGeImpNurbCurve3d spline(3, RyGeKnotVector(knots), points);
        // Collects the smallest distance from 501 points on each contour back to the whole spline.
        // Where the curve crosses itself, a piece may keep its distance from its own stretch and
        // still come too near to another one.
        double nearest = 100;
        for (const auto& curve : spline.getJoinedOffsetCurves(distance, up)) {
            const RyGeInterval interval = curve->getInterval();
            for (int i = 0; i <= 500; ++i) {
                const double t = std::lerp(interval.lower, interval.upper, i / 500.0);
                nearest = std::min(nearest, spline.distanceToPoint(curve->evalPoint(t)));
            }
        }
        // The factor leaves a thousandth for the approximation of the contours.
        EXPECT_GE(nearest, 0.999 * std::abs(distance));
    }
}

TEST(JoinedOffsets, TinyLoopsOfTheCurveCostNothing)
{
    struct Case {
        const char* what;
        int vertices;
        double noise;  // in spacings
        bool hasExchangedNeighbours;
        double grid = 0;  // to which the vertices are rounded, in spacings
    };
    const Case cases[] = {
        {"two neighbours exchanged", 60, 0, true},
        {"some loops", 200, 0.5, false},
        {"noise as large as the spacing", 200, 1, false},
        {"twice as large", 1000, 2, false},
        {"on a grid, so that sides touch and cover each other", 200, 1, false, 0.5},
    };
    for (const auto& [what, vertices, noise, hasExchangedNeighbours, grid] : cases) {
        for (const double distance : {-1.0, 1.0}) {
            SCOPED_TRACE(testing::Message() << what << ", by " << distance);
            RandomOutlines next{std::mt19937(3)};
            // The mean distance between neighbouring vertices on a circle of radius 10, about 1.05
            // for 60 of them and 0.31 for 200. Noise and grid are multiples of it, so a noise of 1
            // can swap neighbours.
            const double spacing = 2 * pi * 10 / vertices;
            const auto place = [&](double exact) {
                const double noisy = exact + next.between(-noise * spacing, noise * spacing);
                // With 200 vertices and a grid of 0.5 the coordinates become multiples of 0.157,
                // so different vertices can fall on the same spot. A grid of 0 leaves them as they
                // are.
                return grid > 0 ? std::round(noisy / (grid * spacing)) * grid * spacing : noisy;
            };
            std::vector<RyGePoint3d> points;
            for (int i = 0; i < vertices; ++i) {
                const double angle = 2 * pi * i / vertices;
                points.push_back({place(10 * std::cos(angle)), place(10 * std::sin(angle)), 0});
            }
            // The path then runs 19, 21, 20, 22 in the old numbering and doubles back once.
            if (hasExchangedNeighbours) std::swap(points[20], points[21]);
            const Curve curve = Polygon(points);

            const auto contours = curve->getJoinedOffsetCurves(distance, up);
            ASSERT_EQ(contours.size(), 1u);
            // Only a rough bound around the length of the ideal circle, as the noise shapes the
            // contour: for 200 vertices and a noise of 1 it allows 3 + 20 * 0.314 = 9.3. The
            // points below are checked far more strictly.
            EXPECT_NEAR(RyGeCurveLength(*contours[0]), 2 * pi * (10 - distance), 3 + 20 * noise * spacing);
            const RyGeInterval interval = contours[0]->getInterval();
            for (int i = 0; i <= 300; ++i) {
                const RyGePoint3d point =
                    contours[0]->evalPoint(std::lerp(interval.lower, interval.upper, i / 300.0));
                // Being exactly 1 away from the nearest part of the curve rules out leftover
                // loops, which come nearer to it. The check against the radius of 10 then makes
                // sure that the contour is on the side asked for.
                EXPECT_NEAR(curve->distanceToPoint(point), 1, 1e-7);
                EXPECT_EQ(point.distanceTo(RyGeOrigin3d) < 10, distance > 0);
            }
        }
    }
}

TEST(JoinedOffsets, EveryAreaOfACurveThatCrossesItself)
{
    // A pentagram: five tips around a pentagon, all on the left.
    std::vector<RyGePoint3d> points;
    // Steps of 0.8 * pi are 144 degrees, so each side skips a tip of the star. Inside, the five
    // tips and the pentagon give one contour each, which makes 6.
    for (int i = 0; i < 5; ++i)
        points.push_back({10 * std::cos(0.8 * pi * i), 10 * std::sin(0.8 * pi * i), 0});
    EXPECT_EQ(Polygon(points)->getJoinedOffsetCurves(0.5, up).size(), 6u);
    const auto around = Polygon(points)->getJoinedOffsetCurves(-0.5, up);
    ASSERT_EQ(around.size(), 1u);
    // The outer edge of the star consists of ten pieces of about 7.27, together 72.7. A contour
    // that left out the tips would be much shorter.
    EXPECT_GT(RyGeCurveLength(*around[0]), 70);

    // Two lobes in opposite directions.
    const Curve lobes = Polygon({{0, 0, 0}, {6, 6, 0}, {6, 0, 0}, {0, 5, 0}});
    // One lobe runs clockwise and the other anticlockwise, so for either sign one of them has its
    // inside on the side of the offset.
    for (const double distance : {0.3, -0.3})
        EXPECT_FALSE(lobes->getJoinedOffsetCurves(distance, up).empty());
}

TEST(JoinedOffsets, ContoursInStepsAreThoseMadeAtOnce)
{
    using Curves = std::vector<std::unique_ptr<RyGeImpCurve3d>>;
    const auto lengthOf = [](const Curves& curves) {
        double sum = 0;
        for (const auto& curve : curves)
            sum += RyGeCurveLength(*curve);
        return sum;
    };
    for (const RyGeVector3d& place : {RyGeVector3d{}, RyGeVector3d{500000, 5200000, 300}}) {
        RandomOutlines next{std::mt19937(5)};
        for (int i = 0; i < 41; ++i) {
            SCOPED_TRACE(testing::Message() << "outline " << i << " at " << place.y);
            Curves contours;
            contours.push_back(next.spline(true));
            contours[0]->translateBy(place);
            const double distance = (i % 2 ? 1 : -1) * next.between(0.2, 1.5);
            // The skip has to come after the spline and the distance have been drawn. Placed
            // earlier, it would leave the generator behind and change outlines 25 and 40.
            if (i != 10 && i != 25 && i != 40) continue;  // the others take as long and tell no more
            const Curves atOnce = contours[0]->getJoinedOffsetCurves(distance, up);
            // Five steps of a fifth of the distance, each starting from all contours of the step
            // before. This only adds up if a contour keeps the direction of its curve, so that
            // left stays left.
            for (int step = 0; step < 5; ++step) {
                Curves more;
                for (const auto& contour : contours) {
                    for (auto& curve : contour->getJoinedOffsetCurves(distance / 5, up))
                        more.push_back(std::move(curve));
                }
                contours = std::move(more);
            }
            EXPECT_EQ(contours.size(), atOnce.size());
            EXPECT_NEAR(lengthOf(contours), lengthOf(atOnce), 1e-4);
        }
    }
}

TEST(JoinedOffsets, OutliveTheCurve)
{
    for (const bool withCorners : {false, true}) {
        RandomOutlines next{std::mt19937(3)};
        auto curve = withCorners ? next.splineWithCorners(true) : next.spline(true);
        const auto curves = curve->getJoinedOffsetCurves(-0.5, up);
        ASSERT_EQ(curves.size(), 1u);
        const RyGeInterval interval = curves[0]->getInterval();
        const RyGePoint3d middle = curves[0]->evalPoint(0.5 * (interval.lower + interval.upper));
        curve->translateBy({100, 0, 0});
        curve.reset();
        // The copy is taken after the curve was moved and deleted, so it shows that the contour
        // holds all it needs by itself.
        const auto copy = CopyOf<RyGeImpCurve3d>(*curves[0]);
        EXPECT_EQ(copy->evalPoint(0.5 * (interval.lower + interval.upper)), middle);
    }
}

TEST(JoinedOffsets, AnArcOfMoreThanATurnIsAClosedOne)
{
    const auto lengthBeside = [](double turns, double distance) {
        const RyGeImpEllipArc3d arc({}, {1, 0, 0}, {0, 1, 0}, 3.0, 2.0, 0.5, 0.5 + 2 * pi * turns);
        const auto curves = arc.getJoinedOffsetCurves(distance, up);
        // A result with more or fewer contours than one counts as length 0, which differs from the
        // length of a proper contour.
        return curves.size() == 1 ? RyGeCurveLength(*curves[0]) : 0.0;
    };
    for (const double distance : {0.5, -0.5}) {
        // From one turn on, the arc covers the whole ellipse, and going over part of it again must
        // not add anything. The start at 0.5 is the same for all of them.
        for (const double turns : {1.3, 2.0, 3.4})
            EXPECT_NEAR(lengthBeside(turns, distance), lengthBeside(1, distance), 1e-6);
    }
}

// They run along themselves, or back and forth beside themselves.
TEST(JoinedOffsets, CurvesThatAreHardlyCurvesTakeNoTime)
{
    const RyGePoint3d needle[] = {{3, 1, 0}, {-933000, 0.5, 0}, {3, 1, 0}, {-933000, 0.5, 0}, {2, 1, 0}};
    const RyGePoint3d thereAndBack[] = {{5, -1, 0}, {529000, -1, 0}, {5, -1, 0}};
    const Curve curves[] = {
        std::make_shared<RyGeImpNurbCurve3d>(needle),
        Path({std::begin(thereAndBack), std::end(thereAndBack)}),
        std::make_shared<RyGeImpEllipArc3d>(RyGePoint3d{}, RyGeVector3d{1, 0, 0}, RyGeVector3d{0, 1, 0}, 1.5,
                                            2e-10, -1.7, 1.2)};
    for (const Curve& curve : curves) {
        // Nothing is expected of the result, only that the call comes to an end. The normal is
        // tilted against the plane of the curves as well.
        for (const double distance : {-1.0, 1e-8, 0.3})
            curve->getJoinedOffsetCurves(distance, {0.1, 0.2, 1});
    }
}

TEST(JoinedOffsets, KeepThePlane)
{
    auto square = std::make_shared<RyGeImpCompositeCurve3d>();
    square->setTypeCode(-EntityKind::compositeCurve2d);
    const RyGePoint2d corners[] = {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}};
    for (int i = 0; i < 4; ++i)
        square->append(RyGeSegment2d(corners[i], corners[i + 1]));
    // at() throws if there is no contour, which fails the test instead of reading past the end.
    for (const double distance : {-1.0, 1.0})
        EXPECT_TRUE(square->getJoinedOffsetCurves(distance, up).at(0)->is2d());

    const RyGeMatrix3d turn = RyGeMatrix3d::makeRotation(1, {1, 2, 3}, {});
    square->transformBy(turn);
    RyGeVector3d normal;
    // The normal turns together with the square. It is passed at three times its length to show
    // that only its direction counts: the inner contour still measures 4 * 2 = 8.
    normal.setToProduct(turn, up);
    EXPECT_NEAR(RyGeCurveLength(*square->getJoinedOffsetCurves(1, 3 * normal).at(0)), 8, 1e-9);
    EXPECT_NEAR(RyGeCurveLength(*square->getJoinedOffsetCurves(-1, 3 * normal).at(0)), 16 + 2 * pi, 1e-9);
}

TEST(JoinedOffsets, NothingComesOfNothing)
{
    constexpr double infinity = std::numeric_limits<double>::infinity();
    constexpr double undefined = std::numeric_limits<double>::quiet_NaN();
    RandomOutlines next{std::mt19937(3)};
    const Curve curves[] = {next.polyline(true), next.spline(true), next.splineWithCorners(false),
                            next.ellipse(true)};
    for (const Curve& curve : curves) {
        for (const double distance : {infinity, undefined})
            EXPECT_TRUE(curve->getJoinedOffsetCurves(distance, up).empty());
        // Neither a normal without length nor one that is not a number defines a side to move to.
        for (const RyGeVector3d& normal : {RyGeVector3d{}, {undefined, 0, 1}})
            EXPECT_TRUE(curve->getJoinedOffsetCurves(1, normal).empty());
        // A distance far beyond the size of the curves may leave one contour or none.
        EXPECT_TRUE(curve->getJoinedOffsetCurves(1e50, up).size() <= 1);
    }

    auto base = std::make_unique<RyGeImpEllipArc3d>(RyGePoint3d{}, RyGeVector3d{1, 0, 0},
                                                    RyGeVector3d{0, 1, 0}, 3.0, 2.0);
    // The offset curve refers to its base, which is deleted in the next line, so nothing is left
    // to compute from.
    const auto orphan = std::make_shared<RyGeImpOffsetCurve3d>(*base, up, 0.5);
    base.reset();
    const Curve nothings[] = {Path({}),
                              Path({{1, 1, 0}}),
                              Path({{1, 1, 0}, {1, 1, 0}}),
                              Path({{undefined, 0, 0}, {1, 0, 0}, {1, 2, 0}}),
                              std::make_shared<RyGeSegment3d>(RyGePoint3d{undefined, 0, 0}, RyGePoint3d{}),
                              std::make_shared<RyGeSegment3d>(RyGePoint3d{infinity, 0, 0}, RyGePoint3d{}),
                              std::make_shared<RyGeImpNurbCurve3d>(std::span<const RyGePoint3d>()),
                              std::make_shared<RyGeImpCompositeCurve3d>(),
                              orphan};
    // The position in the list is printed on failure, as the entries have no names.
    for (const Curve& curve : nothings)
        EXPECT_TRUE(curve->getJoinedOffsetCurves(1, up).empty()) << &curve - nothings;

    // The offset turns back before the curve ends nowhere.
    const RyGePoint3d points[] = {{0, 0, 0}, {1, 2, 0}, {3, -1, 0}, {4, 1, 0},
                                  {6, 0, 0}, {7, 2, 0}, {8, 0, 0},  {undefined, 2, 0}};
    // Eight control points of degree 3 need 12 knots. The last point only bears on the span from 4
    // to 5, so the curve has proper values before it, and the result must be empty all the same.
    const RyGeImpNurbCurve3d endless(3, RyGeKnotVector({0, 0, 0, 0, 1, 2, 3, 4, 5, 5, 5, 5}), points);
    EXPECT_TRUE(endless.getJoinedOffsetCurves(0.7, up).empty());
}

}  // namespace
