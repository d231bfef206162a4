/*
 * Checks that scattered section points are turned back into the lines and arcs they were drawn
 * from. Outline samples a known shape with repeatable noise, then turns and shuffles the points,
 * so that ProfileReconstruct or ProfileReconHandler gets them without their order. The curves are
 * held against the drawn shape by a few helpers: Count for the number of pieces, ExpectCorners for
 * where they meet, PointsAlong and ShareNear for how closely they follow an outline. The tests
 * share constants but no changing state, so their order does not matter.
 */
#include "norvane/api/Profiles.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <random>

#include "norvane/Algorithm/profile/ProfileReconHandler.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko {
namespace {

constexpr double pi = std::numbers::pi;

/// Points along a closed or open outline, `spacing` apart, with noise across it.
class Outline {
public:
    // `noise` is the standard deviation of the shift in x and in y, in the unit of `spacing`. The
    // spacing must be above zero, since the drawing methods divide by it or advance by it.
    Outline(double spacing, double noise) : spacing_(spacing), noise_(noise) {}

    Outline& line(const RyGePoint2d& a, const RyGePoint2d& b)
    {
        // The count is cut to a whole number and the points sit in the middle of equal cells, so
        // they are at least `spacing` apart and the ends themselves are not points. A length of 1
        // with a spacing of 0.3 gives 3 points, at 1/6, 1/2 and 5/6. A line shorter than the
        // spacing gives none.
        const int count = static_cast<int>(a.distanceTo(b) / spacing_);
        for (int i = 0; i < count; ++i)
            add(a + (i + 0.5) / count * (b - a));
        return *this;
    }
    Outline& polygon(const std::vector<RyGePoint2d>& corners)
    {
        // The modulo leads from the last corner back to the first, so callers list each corner
        // once. Open paths have to be drawn with `line`.
        for (std::size_t i = 0; i < corners.size(); ++i)
            line(corners[i], corners[(i + 1) % corners.size()]);
        return *this;
    }
    Outline& arc(const RyGePoint2d& centre, double radius, double from, double to)
    {
        // Angles are in radians and run counterclockwise. `to` must be above `from`, or the count
        // is not positive and nothing is added. A full circle has no doubled point at its seam,
        // because the first and the last point each lie half a cell away from it.
        const int count = static_cast<int>((to - from) * radius / spacing_);
        for (int i = 0; i < count; ++i) {
            const double a = from + (i + 0.5) / count * (to - from);
            add(centre + radius * RyGeVector2d{std::cos(a), std::sin(a)});
        }
        return *this;
    }
    /// A rectangle with its lower left corner at the origin.
    Outline& roundedRectangle(double width, double height, double radius)
    {
        // The arc centres lie one radius inside the sides. For a height of 0.8 and a radius of
        // 0.4, `top` equals `radius`: the upright sides have no length, add no points, and the
        // shape becomes a slot.
        const double right = width - radius, top = height - radius;
        return line({radius, 0}, {right, 0})
            .arc({right, radius}, radius, -pi / 2, 0)
            .line({width, radius}, {width, top})
            .arc({right, top}, radius, 0, pi / 2)
            .line({right, height}, {radius, height})
            .arc({radius, top}, radius, pi / 2, pi)
            .line({0, top}, {0, radius})
            .arc({radius, radius}, radius, pi, 1.5 * pi);
    }
    Outline& ellipse(double a, double b)
    {
        for (double angle = 0.0; angle < 2.0 * pi;) {
            add({a * std::cos(angle), b * std::sin(angle)});
            // The hypot is the distance travelled per radian at this angle, so the points stay
            // about `spacing` apart. With a = 3, b = 1.2 and a spacing of 0.02 the step is 0.02 /
            // 1.2 = 0.017 at angle 0, but 0.02 / 3 = 0.007 a quarter turn later.
            angle += spacing_ / std::hypot(a * std::sin(angle), b * std::cos(angle));
        }
        return *this;
    }
    // Turns the points counterclockwise about the origin, by radians. The outline itself stays as
    // it is, so it can be asked for several angles and gives the same noise in each.
    std::vector<Point2d> rotated(double angle) const
    {
        std::vector<Point2d> result;
        for (const RyGePoint2d& p : points_)
            result.push_back({std::cos(angle) * p.x - std::sin(angle) * p.y,
                              std::sin(angle) * p.x + std::cos(angle) * p.y});
        // A generator of its own with a fixed seed: the order of drawing is lost, yet each run
        // gets the same order, and `random_` is not advanced.
        std::mt19937 random(1);
        std::shuffle(result.begin(), result.end(), random);
        return result;
    }

private:
    void add(const RyGePoint2d& p)
    {
        // The two shifts are independent, so points move along the outline as well as across it.
        // Both numbers are drawn even when `noise_` is 0, which keeps the random sequence in step
        // between clean and noisy outlines.
        points_.push_back(p + noise_ * RyGeVector2d{deviation_(random_), deviation_(random_)});
    }

    double spacing_, noise_;
    std::normal_distribution<double> deviation_;
    // The state is copied with the outline, so copies taken before anything is drawn all start
    // with the same noise.
    std::mt19937 random_{3};
    std::vector<RyGePoint2d> points_;
};

// Unit axes for the section plane. With them the curves come back in the coordinates of the
// points, so the tests can compare the two directly.
constexpr double identity[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

struct PieceCounts {
    int lines = 0, arcs = 0;
};

PieceCounts Count(const std::vector<CurveRecord2d>& curves)
{
    PieceCounts counts;
    // A piece that is not a line is counted as an arc.
    for (const CurveRecord2d& curve : curves)
        ++(curve.kind == CurveRecord2d::line ? counts.lines : counts.arcs);
    return counts;
}

/// Whether a line or an arc ends at each of the corners.
void ExpectCorners(const std::vector<CurveRecord2d>& curves, const std::vector<RyGePoint2d>& corners,
                   double angle, double within)
{
    std::vector<RyGePoint2d> ends;
    for (const CurveRecord2d& c : curves) {
        // A line holds its ends in d0, d1 and d2, d3. An arc holds its centre in d0, d1, the
        // angles of its ends in d2 and d3 and its radius in d4, so its ends have to be worked out
        // first.
        if (c.kind == CurveRecord2d::line) {
            ends.push_back({c.d0, c.d1});
            ends.push_back({c.d2, c.d3});
        } else {
            for (double a : {c.d2, c.d3})
                ends.push_back({c.d0 + c.d4 * std::cos(a), c.d1 + c.d4 * std::sin(a)});
        }
    }
    for (const RyGePoint2d& corner : corners) {
        // The corners are given unturned and get the same turn here as the points got in
        // Outline::rotated.
        const RyGePoint2d p = {std::cos(angle) * corner.x - std::sin(angle) * corner.y,
                               std::sin(angle) * corner.x + std::cos(angle) * corner.y};
        int near = 0;
        for (const RyGePoint2d& end : ends)
            near += end.distanceTo(p) <= within;
        // Both pieces that meet in a corner must end there, hence exactly two. One end means a
        // gap, three or more an extra piece. `within` has to stay well below the shortest side, or
        // the ends at a neighbouring corner are counted too.
        EXPECT_EQ(near, 2) << "corner " << corner.x << ' ' << corner.y;
    }
}

TEST(Profiles, SectionsBecomeTheirLinesAndArcs)
{
    const std::vector<RyGePoint2d> rectangle = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
    const std::vector<RyGePoint2d> angleIron = {{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 3}, {0, 3}};
    const std::vector<RyGePoint2d> beam = {{0, 0}, {4, 0}, {4, 1}, {2.5, 1}, {2.5, 5}, {4, 5},
                                           {4, 6}, {0, 6}, {0, 5}, {1.5, 5}, {1.5, 1}, {0, 1}};
    struct Case {
        const char* what;
        Outline outline;
        std::vector<RyGePoint2d> corners;
        int lines, arcs;
    };
    for (const double noise : {0.0, 0.002}) {
        const Outline empty(0.01, noise);
        // The gutter lists just its two inner corners, because a single line ends at each free end
        // and ExpectCorners asks for two. The pipe has no corners at all: a full circle must come
        // back as one arc, not as several.
        const Case cases[] = {
            {"rectangle", Outline(empty).polygon(rectangle), rectangle, 4, 0},
            {"angle iron", Outline(empty).polygon(angleIron), angleIron, 6, 0},
            {"beam", Outline(empty).polygon(beam), beam, 12, 0},
            {"half disc",
             Outline(empty).line({1, 0}, {-1, 0}).arc({0, 0}, 1, pi, 2 * pi),
             {{1, 0}, {-1, 0}},
             1,
             1},
            {"open gutter",
             Outline(empty).line({0, 2}, {0, 0}).line({0, 0}, {3, 0}).line({3, 0}, {3, 2}),
             {{0, 0}, {3, 0}},
             3,
             0},
            {"pipe", Outline(empty).arc({0, 0}, 1.5, 0, 2 * pi), {}, 0, 1},
        };
        for (const Case& c : cases) {
            for (int turn = 0; turn < 12; ++turn) {
                // Steps of 30 degrees. The pieces must not depend on how the section lies to the
                // axes, so the same points are used in each turn.
                const double angle = turn * pi / 6;
                SCOPED_TRACE(testing::Message()
                             << c.what << ", noise " << noise << ", turned by " << turn * 30);
                ProfileReconstructResult result;
                ASSERT_EQ(ProfileReconstruct(c.outline.rotated(angle), identity, {},
                                             defaultProfileReconOption(), result, nullptr),
                          ErrorCode::Success);
                const PieceCounts counts = Count(result.curves);
                EXPECT_EQ(counts.lines, c.lines);
                EXPECT_EQ(counts.arcs, c.arcs);
                // The tolerance grows with the noise: 0.001 for clean points, 0.001 + 3 * 0.002 =
                // 0.007 for noisy ones.
                ExpectCorners(result.curves, c.corners, angle, 0.001 + 3 * noise);
            }
        }
    }
}

TEST(Profiles, AreTheSameInEveryUnit)
{
    // Noise of one spacing, and a tank of more than 10 m.
    const std::vector<Point2d> sections[] = {
        Outline(0.02, 0.02).polygon({{0, 0}, {4, 0}, {4, 3}, {0, 3}}).rotated(0.3),
        Outline(0.05, 0.003).arc({0, 0}, 12.0, 0.0, 2.0 * pi).rotated(0.0),
    };
    for (const std::vector<Point2d>& section : sections) {
        ProfileReconstructResult inMetres;
        ASSERT_EQ(ProfileReconstruct(section, identity, {}, {}, inMetres, nullptr), ErrorCode::Success);
        // Without this, empty answers in all units would pass the comparison below.
        ASSERT_FALSE(inMetres.curves.empty());
        // The same section in millimetres and in kilometres. A fixed length used as a threshold,
        // instead of one taken from the points, would show here as other pieces.
        for (const double unit : {1000.0, 0.001}) {
            SCOPED_TRACE(unit);
            std::vector<Point2d> points;
            for (const Point2d& p : section)
                points.push_back({unit * p.x, unit * p.y});
            ProfileReconstructResult result;
            ASSERT_EQ(ProfileReconstruct(points, identity, {}, {}, result, nullptr), ErrorCode::Success);
            ASSERT_EQ(result.curves.size(), inMetres.curves.size());
            for (std::size_t i = 0; i < result.curves.size(); ++i) {
                ASSERT_EQ(result.curves[i].kind, inMetres.curves[i].kind);
                // d0 and d1 are the start of a line or the centre of an arc. Both are lengths, so
                // dividing by the unit brings them back to metres. The pieces are compared by
                // index, so their order has to agree as well.
                EXPECT_NEAR(result.curves[i].d0 / unit, inMetres.curves[i].d0, 1e-6);
                EXPECT_NEAR(result.curves[i].d1 / unit, inMetres.curves[i].d1, 1e-6);
            }
        }
    }
}

/// Points along the curves, `step` apart.
std::vector<RyGePoint2d> PointsAlong(const std::vector<CurveRecord2d>& curves, double step)
{
    std::vector<RyGePoint2d> points;
    for (const CurveRecord2d& c : curves) {
        const bool isLine = c.kind == CurveRecord2d::line;
        // With `flag` set an arc runs counterclockwise from d2 to d3, otherwise from d3 to d2.
        const double from = c.flag ? c.d2 : c.d3, to = c.flag ? c.d3 : c.d2;
        // The end angle may be the smaller number when the arc passes angle 0: from 1.5 pi to 0.5
        // pi gives -pi + 2 pi = pi, a half circle.
        const double sweep = to < from ? to - from + 2.0 * pi : to - from;
        const double length = isLine ? std::hypot(c.d2 - c.d0, c.d3 - c.d1) : c.d4 * sweep;
        for (double at = 0.0; at < length; at += step) {
            // `share` runs from 0 to just below 1, so the end of a curve is not added. A curve
            // without length never gets here, which keeps the division away from zero. For a line
            // `angle` has no meaning and is not used.
            const double share = at / length, angle = from + share * sweep;
            if (isLine) {
                points.push_back({c.d0 + share * (c.d2 - c.d0), c.d1 + share * (c.d3 - c.d1)});
            } else {
                points.push_back({c.d0 + c.d4 * std::cos(angle), c.d1 + c.d4 * std::sin(angle)});
            }
        }
    }
    return points;
}

/// The share of `points` that lie within `distance` of one of the others.
double ShareNear(const std::vector<RyGePoint2d>& points, const std::vector<RyGePoint2d>& others,
                 double distance)
{
    const auto isNear = [&](const RyGePoint2d& p) {
        return std::ranges::any_of(others, [&](const RyGePoint2d& q) { return p.distanceTo(q) <= distance; });
    };
    // Compares each point with the others until one is near, so the cost grows with the product of
    // both sizes. With no points at all the result is 0 / 0, a NaN, and EXPECT_GE fails on it.
    return static_cast<double>(std::ranges::count_if(points, isNear)) / static_cast<double>(points.size());
}

TEST(Profiles, FollowSmoothOutlinesAllTheWayRound)
{
    struct Case {
        const char* what;
        double spacing;
        // Lambdas without captures convert to this plain pointer. The shape is drawn anew for each
        // noise and unit instead of being stored.
        Outline& (*draw)(Outline&);
    };
    const Case cases[] = {
        {"corners of 5 cm", 0.01, [](Outline& o) -> Outline& { return o.roundedRectangle(1, 0.6, 0.05); }},
        {"corners of 30 cm", 0.01, [](Outline& o) -> Outline& { return o.roundedRectangle(4, 3, 0.3); }},
        {"corners of 1 m", 0.01, [](Outline& o) -> Outline& { return o.roundedRectangle(4, 3, 1); }},
        {"corners of 2 m", 0.02, [](Outline& o) -> Outline& { return o.roundedRectangle(12, 5, 2); }},
        {"slot", 0.01, [](Outline& o) -> Outline& { return o.roundedRectangle(3, 0.8, 0.4); }},
        {"short slot", 0.02, [](Outline& o) -> Outline& { return o.roundedRectangle(5, 4, 2); }},
        {"oval", 0.01, [](Outline& o) -> Outline& { return o.ellipse(1, 0.6); }},
        {"flat oval", 0.02, [](Outline& o) -> Outline& { return o.ellipse(3, 1.2); }},
    };
    for (const Case& c : cases) {
        for (const double noise : {0.0, 0.05, 0.2}) {
            for (const double unit : {1.0, 1000.0}) {
                SCOPED_TRACE(testing::Message() << c.what << ", noise " << noise << ", unit " << unit);
                // The noise also picks the turn: 0, 0.35 and 1.4 radians.
                const double spacing = unit * c.spacing, angle = 7.0 * noise;
                const auto pointsWith = [&](double deviation) {
                    // Here the noise is a share of the spacing: 0.2 at a spacing of 0.01 shifts
                    // points by about 0.002. The shape is drawn in metres and scaled afterwards,
                    // so both units see the same points.
                    Outline outline(c.spacing, deviation * c.spacing);
                    std::vector<Point2d> points = c.draw(outline).rotated(angle);
                    for (Point2d& p : points)
                        p = {unit * p.x, unit * p.y};
                    return points;
                };
                ProfileReconstructResult result;
                ASSERT_EQ(ProfileReconstruct(pointsWith(noise), identity, {}, {}, result, nullptr),
                          ErrorCode::Success);
                std::vector<RyGePoint2d> outline;
                for (const Point2d& p : pointsWith(0.0))
                    outline.push_back(ToRyGePoint2d(p));
                const std::vector<RyGePoint2d> drawn = PointsAlong(result.curves, spacing);
                // Both directions are needed. The first finds parts of the outline that no curve
                // covers, the second finds curves that leave the outline. They are measured
                // against the clean outline, not against the noisy points that were passed in.
                EXPECT_GE(ShareNear(outline, drawn, 3.0 * spacing), 0.95);
                EXPECT_GE(ShareNear(drawn, outline, 3.0 * spacing), 0.95);
            }
        }
    }
}

TEST(Profiles, SectionsOfScansStayOnTheirPoints)
{
    struct Case {
        const char* what;
        double spacing, noise;
        std::vector<RyGePoint2d> path;
        std::size_t mostPieces;
    };
    // `mostPieces` is the number of legs in the path, one less than its points. The room repeats
    // its first corner at the end, because the legs are drawn one by one and nothing closes the
    // path.
    const Case cases[] = {
        {"hand-held scan of a room", 0.002, 0.01, {{0, 0}, {4, 0}, {4, 3}, {0, 3}, {0, 0}}, 4},
        {"crown of a road", 0.02, 0.002, {{-7, 0.05}, {-5, 0}, {-5, -0.12}, {0, 0}, {5, -0.12}, {5, 0}}, 5},
        {"pilasters",
         0.05,
         0.002,
         {{0, 0}, {2, 0}, {2, 0.1}, {2.6, 0.1}, {2.6, 0}, {5, 0}, {5, 0.1}, {5.6, 0.1}, {5.6, 0}, {8, 0}},
         9},
        {"cupboards in a thinned scan",
         0.05,
         0.0015,
         {{0, 0}, {0.6, 0}, {0.6, 0.4}, {1.2, 0.4}, {1.2, 0}, {1.7, 0}, {1.7, 0.5}, {2.3, 0.5}, {2.3, 0}},
         8},
        {"conductor", 0.2, 0.005, {{0, 2}, {15, 0.9}, {30, 0.2}, {45, 0}, {60, 0.3}, {75, 1.1}}, 5},
    };
    for (const Case& c : cases) {
        for (const double angle : {0.0, 0.7}) {
            SCOPED_TRACE(testing::Message() << c.what << ", turned by " << angle);
            Outline outline(c.spacing, c.noise);
            for (std::size_t i = 0; i + 1 < c.path.size(); ++i)
                outline.line(c.path[i], c.path[i + 1]);
            const std::vector<Point2d> section = outline.rotated(angle);
            ProfileReconstructResult result;
            ASSERT_EQ(ProfileReconstruct(section, identity, {}, {}, result, nullptr), ErrorCode::Success);
            std::vector<RyGePoint2d> points;
            for (const Point2d& p : section)
                points.push_back(ToRyGePoint2d(p));
            const std::vector<RyGePoint2d> drawn = PointsAlong(result.curves, 0.5 * c.spacing);
            // Half the drawn points would suffice for a clean line; the noise adds three
            // deviations. For the room this is 0.002 + 0.03 = 0.032, for the conductor 0.2 + 0.015
            // = 0.215.
            const double near = c.spacing + 3.0 * c.noise;
            EXPECT_GE(ShareNear(drawn, points, near), 0.95);
            EXPECT_GE(ShareNear(points, drawn, near), 0.95);
            // An upper bound only, as gentle bends may be drawn with fewer pieces. The two shares
            // above keep such pieces close to the points.
            EXPECT_LE(result.curves.size(), c.mostPieces);
        }
    }
}

TEST(Profiles, StaircasesKeepTheirSteps)
{
    std::vector<RyGePoint2d> corners;
    // Each step adds the foot and the head of its riser. Step 1 gives (0.28, 0.17) and (0.28,
    // 0.34), and the tread leads on to the foot of step 2 at (0.56, 0.34).
    for (int step = 0; step < 10; ++step)
        corners.insert(corners.end(), {{0.28 * step, 0.17 * step}, {0.28 * step, 0.17 * (step + 1)}});
    // In a large hall, thinning needs so many cells that wider ones take their place.
    for (const double hall : {2.0, 150.0}) {
        SCOPED_TRACE(hall);
        // A wall and a floor lead to the first riser at the origin. Their length sets the extent
        // of the section, while the steps stay the same.
        std::vector<RyGePoint2d> path = {{-hall, 0.5 * hall}, {-hall, 0}};
        path.insert(path.end(), corners.begin(), corners.end());
        path.push_back(corners.back() + RyGeVector2d{2, 0});
        Outline outline(0.005, 0.002);
        for (std::size_t i = 0; i + 1 < path.size(); ++i)
            outline.line(path[i], path[i + 1]);
        ProfileReconstructResult result;
        ASSERT_EQ(ProfileReconstruct(outline.rotated(0.4), identity, {}, {}, result, nullptr),
                  ErrorCode::Success);
        // Two points before the stairs, 20 corners and one point after them make 23, so 22 lines:
        // none may be lost or split.
        EXPECT_EQ(result.curves.size(), path.size() - 1);
        // 0.03 is far below the riser of 0.17, so an end at one corner cannot count for the next.
        ExpectCorners(result.curves, corners, 0.4, 0.03);
    }
}

TEST(Profiles, DensePlansHaveOneLineAWall)
{
    // The noise is six times the spacing, so neighbouring points scatter much more across the wall
    // than they advance along it. The 46 m of wall hold about 92000 points, which must not split
    // into parallel lines.
    Outline plan(0.0005, 0.003);
    plan.polygon({{0, 0}, {15, 0}, {15, 8}, {0, 8}});
    ProfileReconstructResult result;
    ASSERT_EQ(ProfileReconstruct(plan.rotated(0.0), identity, {}, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.curves.size(), 4u);
}

TEST(Profiles, LargePlansKeepBothFacesOfTheirWalls)
{
    constexpr double width = 4.0, depth = 5.0, wall = 0.2;
    Outline plan(0.01, 0.002);
    for (int room = 0; room < 30; ++room) {
        // Ten rooms in a row, three rows. Room 23 starts at x = 3 * 4.2 = 12.6 and y = 2 * 5.2 =
        // 10.4, which leaves a gap of 0.2 to each neighbour.
        const double x = room % 10 * (width + wall), y = room / 10 * (depth + wall);
        plan.polygon({{x, y}, {x + width, y}, {x + width, y + depth}, {x, y + depth}});
    }
    ProfileReconstructResult result;
    ASSERT_EQ(ProfileReconstruct(plan.rotated(0.0), identity, {}, {}, result, nullptr), ErrorCode::Success);
    // 30 rooms with 4 sides each. Fewer curves would mean that two faces were merged across a
    // wall, or that sides in one line were joined from room to room.
    EXPECT_EQ(result.curves.size(), 120u);
}

TEST(Profiles, PilastersAsLowAsThePointSpacingAreDrawn)
{
    // The pilasters stand out by 0.06, exactly one spacing, and hold about 8 points each. Distance
    // between neighbours alone therefore cannot tell them from the wall.
    Outline facade(0.06, 0.0015);
    for (const double x : {0.0, 3.0, 6.0})
        facade.line({x, 0}, {x + 2.5, 0}).line({x + 2.5, 0.06}, {x + 3.0, 0.06});
    ProfileReconOption option;
    option.regularize = false;
    ProfileReconstructResult result;
    ASSERT_EQ(ProfileReconstruct(facade.rotated(0.0), identity, {}, option, result, nullptr),
              ErrorCode::Success);
    const auto isPilaster = [](const CurveRecord2d& c) {
        // Both ends must lie at the height of the pilaster, and 0.01 is too little to take in the
        // wall at height 0. The length above 0.3 leaves out short connecting pieces; a pilaster is
        // 0.5 long.
        return std::abs(c.d1 - 0.06) < 0.01 && std::abs(c.d3 - 0.06) < 0.01 && std::abs(c.d2 - c.d0) > 0.3;
    };
    EXPECT_EQ(std::ranges::count_if(result.curves, isPilaster), 3);
}

TEST(Profiles, LinesGoOnBehindSmallGapsOnlyWhenJoined)
{
    // Two pieces of one straight wall with a gap of 0.2, which is 20 times the spacing.
    const std::vector<Point2d> section =
        Outline(0.01, 0.001).line({0, 0}, {2, 0}).line({2.2, 0}, {3, 0}).rotated(0.3);
    for (const bool regularize : {true, false}) {
        ProfileReconOption option;
        option.regularize = regularize;
        ProfileReconstructResult result;
        ASSERT_EQ(ProfileReconstruct(section, identity, {}, option, result, nullptr), ErrorCode::Success);
        // Regularizing joins the two pieces into one line over the gap. Without it each piece
        // keeps its own line.
        EXPECT_EQ(result.curves.size(), regularize ? 1u : 2u);
    }
}

TEST(Profiles, NothingIsDrawnBetweenTheLegsOfATable)
{
    Outline legs(0.004, 0.001);
    // Four circles of radius 0.02, each with about 31 points, at the corners of a 1.2 by 0.7
    // table.
    for (const RyGePoint2d& leg : {RyGePoint2d{0, 0}, {1.2, 0}, {1.2, 0.7}, {0, 0.7}})
        legs.arc(leg, 0.02, 0, 2 * pi);
    ProfileReconOption option;
    option.regularize = false;
    ProfileReconstructResult result;
    ASSERT_EQ(ProfileReconstruct(legs.rotated(0.0), identity, {}, option, result, nullptr),
              ErrorCode::Success);
    for (const RyGePoint2d& p : PointsAlong(result.curves, 0.01)) {
        // The legs stand at all four pairs of x in {0, 1.2} and y in {0, 0.7}. A point that passes
        // both checks is thus within 0.04 of a leg in x and in y, while one halfway along a table
        // side is 0.6 or 0.35 away and fails.
        EXPECT_LE(std::min(std::abs(p.x), std::abs(p.x - 1.2)), 0.04);
        EXPECT_LE(std::min(std::abs(p.y), std::abs(p.y - 0.7)), 0.04);
    }
}

TEST(Profiles, RoundedCornersBecomeArcsOfTheirRadius)
{
    for (const double radius : {0.15, 0.5}) {
        SCOPED_TRACE(radius);
        ProfileReconstructResult result;
        ASSERT_EQ(ProfileReconstruct(Outline(0.005, 0.001).roundedRectangle(4, 3, radius).rotated(0.4),
                                     identity, {}, {}, result, nullptr),
                  ErrorCode::Success);
        EXPECT_EQ(Count(result.curves).arcs, 4);
        // Four sides and four arcs. Together with the count of arcs this rules out a corner drawn
        // as short lines.
        EXPECT_EQ(result.curves.size(), 8u);
        for (const CurveRecord2d& curve : result.curves) {
            // A line has no radius to check, so it gets the expected one and passes.
            const double found = curve.kind == CurveRecord2d::arc ? curve.d4 : radius;
            EXPECT_NEAR(found, radius, 0.02);
        }
    }
}

TEST(Profiles, TellTheFacesOfThinWallsApart)
{
    // The faces are 0.12 apart, four times the spacing, and at the largest noise three deviations
    // reach 0.015 from each face.
    const std::vector<RyGePoint2d> wall = {{0, 0}, {4, 0}, {4, 0.12}, {0, 0.12}};
    for (const double noise : {0.0, 0.002, 0.005}) {
        for (int turn = 0; turn < 6; ++turn) {
            SCOPED_TRACE(testing::Message() << "noise " << noise << ", turned by " << turn * 30);
            const double angle = turn * pi / 6;
            ProfileReconstructResult result;
            ASSERT_EQ(ProfileReconstruct(Outline(0.03, noise).polygon(wall).rotated(angle), identity, {}, {},
                                         result, nullptr),
                      ErrorCode::Success);
            int faces = 0;
            for (const CurveRecord2d& c : result.curves) {
                const auto height = [&](double x, double y) {
                    // Turns the point back by `angle` and keeps its y, so the faces lie at heights
                    // 0 and 0.12 in each turn.
                    return std::cos(angle) * y - std::sin(angle) * x;
                };
                // Only the long faces of 4 m are meant. The ends of the wall, 0.12 long, are
                // passed over.
                if (std::hypot(c.d2 - c.d0, c.d3 - c.d1) < 3.0) continue;
                ++faces;
                const double first = height(c.d0, c.d1), last = height(c.d2, c.d3);
                // The middle of the wall is at 0.06, so the distance from it is 0.06 for either
                // face. The next check keeps a line from starting on one face and ending on the
                // other.
                EXPECT_NEAR(std::abs(first - 0.06), 0.06, 0.01);
                EXPECT_NEAR(first, last, 0.01);
            }
            EXPECT_EQ(faces, 2);
            // Smoothing draws hardly any point from one face towards the other.
            const auto isBetween = [&](const Point3d& p) {
                const double along = std::cos(angle) * p.x + std::sin(angle) * p.y;
                const double height = std::cos(angle) * p.y - std::sin(angle) * p.x;
                // Takes in 0.3 to 3.7 along the wall and 0.02 to 0.10 across it, which leaves out
                // the wall's ends, where points rightly lie between the faces.
                return std::abs(along - 2.0) < 1.7 && std::abs(height - 0.06) < 0.04;
            };
            EXPECT_LE(std::ranges::count_if(result.points, isBetween), 5);
        }
    }
}

TEST(Profiles, StrayPointsFarAwayChangeNothing)
{
    const std::vector<RyGePoint2d> room = {{0, 0}, {8, 0}, {8, 6}, {0, 6}};
    // The perimeter is 28, so this spacing gives about 15000 points.
    const std::vector<Point2d> section = Outline(28.0 / 15000, 0.001).polygon(room).rotated(0.0);
    for (const double distance : {100.0, 1e3, 1e5, 1e6}) {
        SCOPED_TRACE(distance);
        std::vector<Point2d> points = section;
        // One point stretches the extent of the data up to a million metres. Sizes taken from the
        // whole extent would make the room vanish in a single cell.
        points.push_back({distance, 0.8 * distance});
        ProfileReconstructResult result;
        ASSERT_EQ(ProfileReconstruct(points, identity, {}, {}, result, nullptr), ErrorCode::Success);
        EXPECT_EQ(result.curves.size(), 4u);
        ExpectCorners(result.curves, room, 0.0, 0.01);
    }
}

TEST(Profiles, LonePointsElsewhereHideNoStepOfAWall)
{
    // The last half metre of the left wall steps back.
    const std::vector<RyGePoint2d> room = {{0, 0}, {4, 0}, {4, 3}, {-0.13, 3}, {-0.13, 2.5}, {0, 2.5}};
    std::vector<Point2d> points = Outline(0.035, 0.002).polygon(room).rotated(0.0);
    // A loose grid of 10 by 6 points above the room, which ends at y = 3. They are more than a
    // metre apart and belong to no wall, but they do change averages taken over all points.
    for (int i = 0; i < 60; ++i)
        points.push_back({-3.0 + 1.7 * (i % 10), 5.0 + 1.3 * (i / 10)});
    ProfileReconOption option;
    option.regularize = false;
    ProfileReconstructResult result;
    ASSERT_EQ(ProfileReconstruct(points, identity, {}, option, result, nullptr), ErrorCode::Success);
    int walls = 0;
    for (const CurveRecord2d& c : result.curves) {
        // The margin of 0.3 deliberately takes in the part set back by 0.13. A line slanting from
        // one part to the other is therefore counted and then fails the check of its ends.
        const bool isLeftWall = c.kind == CurveRecord2d::line && std::abs(c.d0) < 0.3 &&
                                std::abs(c.d2) < 0.3 && std::abs(c.d3 - c.d1) > 1.5;
        if (!isLeftWall) continue;
        ++walls;
        EXPECT_NEAR(c.d0, 0.0, 0.01);
        EXPECT_NEAR(c.d2, 0.0, 0.01);
    }
    // The wall at x = 0 is 2.5 long and must be one line; the part set back is only 0.5 long and
    // is not counted.
    EXPECT_EQ(walls, 1);
}

TEST(Profiles, PointsMayComeManyTimes)
{
    const std::vector<RyGePoint2d> rectangle = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
    const std::vector<Point2d> section = Outline(0.01, 0.001).polygon(rectangle).rotated(0.0);
    // Twelve copies of the section: the nearest neighbours of a point are at distance 0, so a
    // spacing measured from them alone would be zero.
    std::vector<Point2d> points;
    for (int i = 0; i < 12; ++i)
        points.insert(points.end(), section.begin(), section.end());
    ProfileReconstructResult result;
    ASSERT_EQ(ProfileReconstruct(points, identity, {}, {}, result, nullptr), ErrorCode::Success);
    EXPECT_EQ(result.curves.size(), 4u);
    ExpectCorners(result.curves, rectangle, 0.0, 0.01);
}

TEST(Profiles, PointsInSpaceGiveTheSameCurves)
{
    const std::vector<Point2d> section =
        Outline(0.01, 0.002).line({1, 0}, {-1, 0}).arc({0, 0}, 1, pi, 2 * pi).rotated(0);
    // Any oblique plane will do; the normal is brought to unit length before the frame is built.
    // The half disc is drawn around the frame's origin, so that is where the arc's centre must end
    // up.
    const detail::PlaneFrame plane({10, 20, 30}, RyGeVector3d{1, -2, 0.5}.normalized());
    std::vector<Point3d> points;
    for (const Point2d& p : section)
        points.push_back(ToPoint3d(plane.lift(ToRyGePoint2d(p))));
    PCDataHandle handle;
    const ScopeDataHandle scope(handle);
    ASSERT_EQ(PCDataFactory::getFactory().initializePCData(handle, points, false, nullptr),
              ErrorCode::Success);

    ProfileReconstructResult result;
    // This overload gets no plane, so the result's own transform is needed to bring the curves
    // back into space.
    ASSERT_EQ(ProfileReconstruct(handle, defaultProfileReconOption(), result, nullptr), ErrorCode::Success);
    const auto arc = std::find_if(result.curves.begin(), result.curves.end(), [](const CurveRecord2d& curve) {
        return curve.kind == CurveRecord2d::arc;
    });
    ASSERT_EQ(result.curves.size(), 2u);
    // Checked before `arc` is used below, since the end iterator must not be dereferenced.
    ASSERT_NE(arc, result.curves.end());
    EXPECT_NEAR(arc->d4, 1.0, 0.005);
    // A 4 by 4 matrix stored row by row, with the shift in m[3], m[7] and m[11]. Points of the
    // section have z = 0, so the third column drops out.
    const double(&m)[16] = result.transform;
    const RyGePoint3d centre = {m[0] * arc->d0 + m[1] * arc->d1 + m[3],
                                m[4] * arc->d0 + m[5] * arc->d1 + m[7],
                                m[8] * arc->d0 + m[9] * arc->d1 + m[11]};
    EXPECT_LE(centre.distanceTo(plane.origin), 0.005);
    // Clusters and normals belong together by index, in the outer lists as well as within each
    // cluster.
    ASSERT_EQ(result.clusters.size(), result.normals.size());
    for (std::size_t i = 0; i < result.clusters.size(); ++i)
        EXPECT_EQ(result.clusters[i].size(), result.normals[i].size());
}

TEST(Profiles, CopiesOfAHandlerKeepTheirPieces)
{
    std::vector<RyGePoint2d> section;
    for (const Point2d& p : Outline(0.02, 0.0).polygon({{0, 0}, {4, 0}, {4, 3}, {0, 3}}).rotated(0.0))
        section.push_back(ToRyGePoint2d(p));
    auto handler = std::make_unique<ProfileReconHandler>();
    const detail::PlaneFrame frame({1, 2, 3}, RyGeVector3d{0, 0, 1});
    ASSERT_EQ(handler->Reconstruct(section, frame, {}), ErrorCode::Success);
    const std::size_t count = handler->GetReconstructCurves().size();
    const ProfileReconHandler copy = *handler;
    ProfileReconHandler assigned;
    assigned = *handler;
    // The original goes before the copies are read. The curves are held by unique_ptr, so a copy
    // needs curves of its own to pass.
    handler.reset();
    // The cast gives both pointers one type, which the braced list needs: `copy` is const and
    // `assigned` is not.
    for (const ProfileReconHandler* kept : {&copy, static_cast<const ProfileReconHandler*>(&assigned)}) {
        ASSERT_EQ(kept->GetReconstructCurves().size(), count);
        for (const std::unique_ptr<PrimitiveCurve>& curve : kept->GetReconstructCurves())
            EXPECT_GT(curve->Length(), 2.9);
        EXPECT_EQ(kept->GetProfilePlaneNormal(), (RyGeVector3d{0, 0, 1}));
        EXPECT_EQ(kept->GetProfilePlaneCenter(), (RyGeVector3d{1, 2, 3}));
    }
}

TEST(Profiles, BadInputAnswersFailed)
{
    const ProfileReconOption option;
    ProfileReconstructResult result;
    // This handle never gets any points.
    PCDataHandle empty;
    EXPECT_EQ(ProfileReconstruct(empty, option, result, nullptr), ErrorCode::Failed);
    EXPECT_EQ(ProfileReconstruct({{1, 1}}, identity, {}, option, result, nullptr), ErrorCode::Failed);
    EXPECT_EQ(ProfileReconstruct({{1, 1}, {2, 2}}, nullptr, {}, option, result, nullptr), ErrorCode::Failed);
    const std::vector<Point2d> coinciding(50, {1, 1});
    EXPECT_EQ(ProfileReconstruct(coinciding, identity, {}, option, result, nullptr), ErrorCode::Failed);
    std::vector<Point2d> broken = Outline(0.01, 0).line({0, 0}, {1, 0}).rotated(0);
    broken[7].x = NAN;
    EXPECT_EQ(ProfileReconstruct(broken, identity, {}, option, result, nullptr), ErrorCode::Failed);
    // The point is finite again, so the NaN in the third argument is the only thing wrong in the
    // next call.
    broken[7].x = 0.07;
    EXPECT_EQ(ProfileReconstruct(broken, identity, {0, 0, NAN}, option, result, nullptr), ErrorCode::Failed);
    // The same result went through all the calls, so none of the failures left curves behind.
    EXPECT_TRUE(result.curves.empty());
}

}  // namespace
}  // namespace Norvane::Ko
