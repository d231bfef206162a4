/*
 * Checks that a line extracted from the points of thin or thick poles runs along the axis from end
 * to end, across gaps and in any unit of length. Scenes supply the points, `ExtractLine` fills the
 * line, and `ExpectLine` compares its ends. Failure and cancellation must leave the caller's line
 * as it was.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "norvane/api/PointDataOperations.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/Scenes.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

double Distance(const Point3d& a, const Point3d& b)
{
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

/// Both ways round, since either end may be the start.
void ExpectLine(const Line& line, const Point3d& a, const Point3d& b, double tolerance)
{
    const bool turned = Distance(line.startPoint, b) < Distance(line.startPoint, a);
    EXPECT_NEAR(Distance(line.startPoint, turned ? b : a), 0.0, tolerance);
    EXPECT_NEAR(Distance(line.endPoint, turned ? a : b), 0.0, tolerance);
}

/// A thin pole of 12 units up a slope, in two pieces with a gap.
std::vector<Point3d> Pole()
{
    Scene scene(0.01);
    // Each piece is 3 long, since (2, 1, 2) has length 3, and the gap between them is 6. The large
    // coordinates leave fewer digits for the small radius.
    scene.addCylinder({500000, 4000000, 100}, {2, 1, 2}, 0.02);
    scene.addCylinder({500006, 4000003, 106}, {2, 1, 2}, 0.02);
    return scene.hostPoints();
}

TEST(ExtractLine, SpansBothPiecesOfAPole)
{
    TestData data(Pole());
    Line line;
    ProgressRecorder host;
    ASSERT_EQ(ExtractLine(data.handle, defaultLineOption(), line, &host), ErrorCode::Success);
    // The ends expected are the start of the first piece and the end of the second, not those of
    // one piece.
    ExpectLine(line, {500000, 4000000, 100}, {500008, 4000004, 108}, 0.02);
    EXPECT_EQ(host.messages, std::vector<std::string>{"Extract line"});
    EXPECT_TRUE(host.isComplete());
}

TEST(ExtractLine, IsAsLongAsAThickPoleInAnyUnit)
{
    // The options are the same for each unit while the points shrink or grow with it, so the
    // result must not hang on a fixed length.
    for (const double unit : {1e-9, 1.0, 1000.0}) {
        for (const bool isSeenFromOneSide : {false, true}) {
            SCOPED_TRACE(testing::Message() << "unit " << unit << ", one side " << isSeenFromOneSide);
            Scene scene(0.02);
            // The axis (0, 6, 8) is 10 long, and the pole ends at (3, 10, 8).
            scene.addCylinder({3, 4, 0}, {0, 6, 8}, 0.11);
            std::vector<Point3d> points;
            for (const Point3d& p : scene.hostPoints()) {
                // The axis is at x = 3, so this keeps a strip on one side only. The centre of the
                // remaining points is then off the axis, but the ends must still come within 0.12
                // units of those of the axis.
                if (!isSeenFromOneSide || p.x > 3.03) points.push_back({unit * p.x, unit * p.y, unit * p.z});
            }
            TestData data(points);
            Line line;
            ASSERT_EQ(ExtractLine(data.handle, {}, line, nullptr), ErrorCode::Success);
            ExpectLine(line, {3 * unit, 4 * unit, 0}, {3 * unit, 10 * unit, 8 * unit}, 0.12 * unit);
            EXPECT_NEAR(Distance(line.startPoint, line.endPoint), 10 * unit, 0.1 * unit);
        }
    }
}

TEST(ExtractLine, FailuresLeaveTheLineAlone)
{
    const std::vector<Point3d> three = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
    struct Case {
        const char* what;
        std::vector<Point3d> points;
        double threshold, cancelAt;
        ErrorCode code;
    };
    // Three points are refused even though they lie exactly on a line. A threshold of 0 is valid
    // input, but no point is nearer than that, so the extraction itself fails.
    const Case cases[] = {
        {"no data", {}, 0.05, 2.0, ErrorCode::InvalidInput},
        {"three points", three, 0.05, 2.0, ErrorCode::InvalidInput},
        {"nothing is nearer than 0", Pole(), 0.0, 2.0, ErrorCode::Failed},
        {"cancelled", Pole(), 0.05, 0.1, ErrorCode::Cancelled},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        TestData data(c.points);
        // Recognizable values, to show afterwards that nothing was written over them.
        Line line{{1, 2, 3}, {4, 5, 6}};
        ProgressRecorder host(c.cancelAt);
        EXPECT_EQ(ExtractLine(data.handle, {c.threshold}, line, &host), c.code);
        EXPECT_EQ(line.startPoint.x, 1.0);
        EXPECT_EQ(line.endPoint.z, 6.0);
    }
}

}  // namespace
}  // namespace Norvane::Ko
