/*
 * Plates, walls and ceilings with a known opening are sampled into points, and ExtractHole must
 * return its size, centre and rim. Expected values are kept in the plane of the plate; a frame
 * lifts them into space for the input and projects the result back for the comparison. Sizes are
 * sorted before they are compared, since either side may be called the width. The last two tests
 * skip the points in space and give rim points straight to FitHoleRectangle.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/Algorithm/building/HoleRectangle.h"
#include "norvane/api/Buildings.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/Plates.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"
#include "tests/support/TripodScan.h"

namespace Norvane::Ko {
namespace {

using detail::PlaneFrame;
using std::numbers::pi;

Plate PlateWith(const std::vector<RyGePoint2d>& hole)
{
    return {"", RectangularPlate().outline, hole};
}

/// 0.8 x 0.6 around (1.7, 1.2).
const std::vector<RyGePoint2d> opening = {{1.3, 0.9}, {2.1, 0.9}, {2.1, 1.5}, {1.3, 1.5}};

TEST(Hole, IsMeasuredWhereverThePlateLies)
{
    const RyGePoint3d onMap = {500000, 5000000, 100};
    const RyGeVector3d sloping = {0, -0.5, std::sqrt(0.75)};
    struct Case {
        const char* what;
        PlaneFrame frame;
        // Takes the default of the option itself, so cases that name no factor follow it if it
        // changes.
        double cellFactor = HoleInfoOption{}.cellFactor;
    };
    const Case cases[] = {
        {"level", {}},
        {"upright", {{}, {1, 0, 0}}},
        {"sloping, with small cells", {{3, 4, 5}, sloping}, 4.0},
        {"sloping in map coordinates", {onMap, sloping}},
        {"facing down in map coordinates", {onMap, -sloping}},
        {"turned in its plane", TurnedFrame({onMap, sloping}, 0.5)},
        {"turned by 45 degrees", TurnedFrame({onMap, sloping}, pi / 4)},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<RyGePoint3d> points = ScanOfPlate(PlateWith(opening), c.frame, 0.015);
        // An echo from behind the opening.
        points.push_back(c.frame.origin + 3000.0 * c.frame.w + 100.0 * c.frame.u);
        TestData data(ToPoint3dVector(points));
        HoleInfoResult result;
        ProgressRecorder host;
        ASSERT_EQ(ExtractHole(data.handle, {c.cellFactor}, result, &host), ErrorCode::Success);
        EXPECT_TRUE(host.isComplete());

        // std::minmax returns references here, so both names refer to fields of `result` and are
        // valid only as long as it lives.
        const auto [height, width] = std::minmax(result.width, result.height);
        EXPECT_NEAR(width, 0.8, 0.04);
        EXPECT_NEAR(height, 0.6, 0.04);
        const double(&m)[16] = result.toWorld;
        const auto& [x, y] = result.center;
        // The centre has no z in its plane, so the third column of the row-major matrix is left
        // out.
        const RyGePoint3d centre = {m[0] * x + m[1] * y + m[3], m[4] * x + m[5] * y + m[7],
                                    m[8] * x + m[9] * y + m[11]};
        EXPECT_LT(centre.distanceTo(c.frame.lift(RyGePoint2d{1.7, 1.2})), 0.03);
        for (const Point3d& p : result.points) {
            const RyGeVector2d d = c.frame.project(ToRyGePoint3d(p)) - RyGePoint2d{1.7, 1.2};
            // The larger of the two differences is 0 on the rim of the 0.8 x 0.6 rectangle,
            // negative inside and positive outside. For d = (0.4, 0.1) it is max(0, -0.2) = 0.
            // Points of the plate away from the hole would fail.
            ASSERT_NEAR(std::max(std::abs(d.x) - 0.4, std::abs(d.y) - 0.3), 0.0, 0.03);
        }
    }
}

TEST(Hole, OfAWallScannedFromNearItsEnd)
{
    for (const double scale : {1.0, 1000.0}) {
        SCOPED_TRACE(scale);
        TripodScan scan(0.002);
        const int wall = scan.addRectangle({0, 0, 0}, {8, 0, 0}, {0, 0, 3});
        // The corners are shares of the wall: 0.25 to 0.4 of 8 and 0.3 to 0.7 of 3, which makes
        // the opening 1.2 x 1.2.
        scan.cutOpening(wall, {0.25, 0.3}, {0.4, 0.7});
        scan.takeFrom({0.5, 2, 1.5}, 0.003);
        std::vector<Point3d> points;
        // The large offset is added before scaling, so both rounds describe the same scene in
        // different units, and the tolerances grow with the scale.
        for (const RyGePoint3d& p : scan.points())
            points.push_back({scale * (p.x + 500'000), scale * (p.y + 5'000'000), scale * p.z});
        TestData data(points);
        HoleInfoResult result;
        ASSERT_EQ(ExtractHole(data.handle, {}, result, nullptr), ErrorCode::Success);
        const auto [shorter, longer] = std::minmax(result.width, result.height);
        EXPECT_NEAR(longer, scale * 1.2, scale * 0.06);
        EXPECT_NEAR(shorter, scale * 1.2, scale * 0.06);
    }
}

/// Towards the walls, points get sparser: a little under a high ceiling, or tenfold. Glass may return a few.
TEST(Hole, OfACeilingIsItsHatch)
{
    struct Case {
        const char* what;
        double length, height, step, dust;
    };
    for (const auto& [what, length, height, step, dust] : {Case{"high", 5.0, 1.5, 0.013, 0.0},
                                                           {"low", 6.0, 1.0, 0.01, 0.0},
                                                           {"low and long", 7.0, 1.0, 0.006, 0.0},
                                                           {"with a skylight", 5.0, 1.5, 0.01, 0.03}})
    {
        SCOPED_TRACE(what);
        const double width = 0.8 * length;
        TripodScan scan(0.002);
        const int ceiling = scan.addRectangle({0, 0, height}, {length, 0, 0}, {0, width, 0});
        // Dividing by the sides of the ceiling turns 0.9 x 0.7 into shares, so the hatch has the
        // same size in each case.
        scan.cutOpening(ceiling, {0.3, 0.3}, {0.3 + 0.9 / length, 0.3 + 0.7 / width});
        // The pane fills the hatch exactly and lies level with the ceiling, so points it returns
        // fall inside the hole. Only the skylight has a dust value above 0.
        scan.addPane({0.3 * length, 0.3 * width, height}, {0.9, 0, 0}, {0, 0.7, 0}, dust);
        scan.takeFrom({0.55 * length, 0.42 * length, 0}, step);
        TestData data(scan.hostPoints());
        HoleInfoResult result;
        ASSERT_EQ(ExtractHole(data.handle, {}, result, nullptr), ErrorCode::Success);
        const auto [shorter, longer] = std::minmax(result.width, result.height);
        EXPECT_NEAR(longer, 0.9, 0.08);
        EXPECT_NEAR(shorter, 0.7, 0.08);
    }
}

TEST(Hole, OfAPlateScannedInLines)
{
    // The quarter turn swaps the directions of the lines, so that neither axis of the plane is
    // favoured.
    for (const double angle : {0.0, pi / 2}) {
        SCOPED_TRACE(angle);
        const PlaneFrame frame = TurnedFrame({}, angle);
        std::vector<Point3d> points;
        for (double x = 0.0; x < 4.0; x += 0.06) {
            for (double y = 0.0; y < 3.0; y += 0.01) {
                // The lines are 0.06 apart, six times the spacing along them. The rim across the
                // lines is known only that roughly, hence the tolerance of 0.1 below.
                if (x > 1.3 && x < 2.1 && y > 0.9 && y < 1.5) continue;
                points.push_back(ToPoint3d(frame.lift(RyGePoint2d{x, y})));
            }
        }
        TestData data(points);
        HoleInfoResult result;
        ASSERT_EQ(ExtractHole(data.handle, {}, result, nullptr), ErrorCode::Success);
        const auto [height, width] = std::minmax(result.width, result.height);
        EXPECT_NEAR(width, 0.8, 0.1);
        EXPECT_NEAR(height, 0.6, 0.1);
    }
}

TEST(Hole, LeavesTheResultAloneWithoutOne)
{
    struct Case {
        const char* what;
        std::vector<RyGePoint3d> points;
        double cellFactor = 5.0;
        ErrorCode code = ErrorCode::Failed;
        // Beyond the end of the progress, so by default a case runs through without being
        // cancelled.
        double cancelAt = 2.0;
    };
    const auto scanOf = [](const Plate& plate, double angle = 0.0) {
        return ScanOfPlate(plate, TurnedFrame({}, angle), 0.03);
    };
    const std::vector<RyGePoint3d> withHole = scanOf(PlateWithHole());
    // A notch is open to the outside and is no hole. Turning the plate by quarters puts the open
    // side on each edge in turn. The last three cases use a plate that does have a hole, so there
    // the options or the host must be what stops the call.
    const Case cases[] = {
        {"one point", {{1, 2, 3}}},
        {"three points", {{1, 2, 3}, {2, 2, 3}, {2, 2, 4}}},
        {"one place", std::vector<RyGePoint3d>(1000, {1, 2, 3})},
        {"a whole plate", scanOf(RectangularPlate())},
        {"a notch", scanOf(PlateWithNotch())},
        {"a notch in the left side", scanOf(PlateWithNotch(), 0.5 * pi)},
        {"a notch in the bottom", scanOf(PlateWithNotch(), pi)},
        {"a notch in the right side", scanOf(PlateWithNotch(), 1.5 * pi)},
        {"cells between the points", withHole, 0.3},
        {"no cell size", withHole, 0.0, ErrorCode::InvalidInput},
        {"cancelled", withHole, 5.0, ErrorCode::Cancelled, 0.0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(ToPoint3dVector(c.points));
        HoleInfoResult result;
        // A marker that would be lost if the call touched the points before it failed.
        result.points = {{7, 7, 7}};
        ProgressRecorder host(c.cancelAt);
        EXPECT_EQ(ExtractHole(data.handle, {c.cellFactor}, result, &host), c.code);
        EXPECT_EQ(result.points.size(), 1);
        EXPECT_EQ(result.toWorld[15], 0.0);
    }
}

TEST(Hole, RectangleFollowsTheLongestSide)
{
    struct Case {
        double degrees, axis;
    };
    // Directions near an axis of the plane snap to it: 10 degrees gives 0, and 85 gives 90. At 12
    // degrees the side is followed as it lies.
    for (const auto& [degrees, axis] : {Case{0, 0}, Case{10, 0}, Case{12, 12}, Case{45, 45}, Case{85, 90}}) {
        SCOPED_TRACE(degrees);
        const double angle = degrees * pi / 180.0;
        const RyGeVector2d along = {std::cos(angle), std::sin(angle)}, across = {-along.y, along.x};
        const RyGePoint2d corner = {500, 300};
        std::vector<RyGePoint2d> rim;
        // Only the two sides of length 8 are given, 6 apart; the short ones have no points between
        // their corners.
        for (int i = 0; i <= 80; ++i)
            rim.insert(rim.end(), {corner + 0.1 * i * along, corner + 0.1 * i * along + 6.0 * across});
        const auto rectangle = detail::FitHoleRectangle(rim, 0.1);
        ASSERT_TRUE(rectangle);
        // It may point either way.
        const double found = std::atan2(rectangle->axis.y, rectangle->axis.x) * 180.0 / pi;
        // Opposite directions are the same axis, so the difference is taken modulo 180: found -90
        // and expected 90 differ by -180, which leaves 0.
        EXPECT_NEAR(std::remainder(found - axis, 180.0), 0.0, 1e-6);
        // The centre holds even where the axis has snapped, because the points are symmetric about
        // it.
        EXPECT_LT(rectangle->centre.distanceTo(corner + 4.0 * along + 3.0 * across), 1e-6);
    }
}

/// As scanner lines far apart may leave it.
TEST(Hole, RectangleDoesNotFollowALineAcrossTheHole)
{
    // The two single corners complete a rectangle of 4 x 3, whose diagonal of length 5 is the
    // longest line and has nearly all the points. Following it would give a box of 5 x 4.8
    // instead.
    std::vector<RyGePoint2d> rim = {{4, 0}, {0, 3}};
    for (int i = 0; i <= 50; ++i)
        rim.push_back({0.08 * i, 0.06 * i});
    const auto rectangle = detail::FitHoleRectangle(rim, 0.1);
    ASSERT_TRUE(rectangle);
    EXPECT_NEAR(rectangle->width, 4.0, 1e-6);
    EXPECT_NEAR(rectangle->height, 3.0, 1e-6);
}

}  // namespace
}  // namespace Norvane::Ko
