/*
 * Samples surfaces of known shape, runs the extraction of cylinder, cone, sphere, torus and plane
 * on the points and compares the result with the truth. Most shapes are tried in many poses under
 * several levels of noise, with limits that scale with the size of the surface. Other tests
 * measure how far the points lie from the fitted surface, which also serves where the exact
 * parameters are uncertain. The rest feed points that determine no surface, cancel the work or
 * watch the progress, and check that a failed operation leaves its result alone.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <numbers>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/ValueConversions.h"
#include "tests/support/ProgressRecorder.h"
#include "tests/support/ShapeSamples.h"
#include "tests/support/TestData.h"

namespace Norvane::Ko {
namespace {

constexpr double degree = std::numbers::pi / 180.0;

/// How exact a result must be: lengths as shares of the surface's radius, angles in radians.
struct Accuracy {
    const char* what;
    std::size_t points;
    double noise;
    int poses;
    RyGePoint3d place;
    double radius, position, angle;
};
const Accuracy accuracies[] = {
    {"exact points", 1000, 0.0, 20, {0, 0, 0}, 1e-6, 1e-6, 1e-6},
    {"noise of a hundredth of the radius", 10000, 0.01, 5, {0, 0, 0}, 0.002, 0.02, 0.2 * degree},
    {"in survey coordinates", 10000, 0.01, 3, {500000, 5000000, 100}, 0.002, 0.02, 0.2 * degree},
};

/// Surfaces of any size in any pose, some of them all but upright.
class Poses {
public:
    // Keeps a reference, so the accuracy has to outlive this object. Those passed here are
    // elements of the constant array above.
    explicit Poses(const Accuracy& wanted) : wanted_(wanted) {}

    // The seed is fixed, so every run of the tests sees the same poses.
    ShapeSampler sampler{1};

    RyGeVector3d axis()
    {
        constexpr int uprightEvery = 4;
        // Counting starts before the test, so the fourth, eighth and twelfth calls give the axes
        // that are almost upright.
        if (++count_ % uprightEvery != 0) return sampler.direction();
        // Ten times closer to upright each time: call 4 gives a tilt of 0.1, call 8 of 0.01 and
        // call 20 of 1e-5. The axis comes ever nearer to z without being set to it.
        const double tilt = std::pow(10.0, -count_ / uprightEvery);
        return RyGeVector3d{tilt * sampler.between(-1, 1), tilt * sampler.between(-1, 1), 1}.normalized();
    }
    /// In survey coordinates some micrometres are lost: the objects there are of about a metre.
    double size() { return wanted_.place == RyGeOrigin3d ? std::pow(10.0, sampler.between(-2, 2)) : 1.0; }
    // Somewhere within ten sizes of the place wanted, so the distance from there stays in
    // proportion to the surface.
    RyGePoint3d place(double size)
    {
        return wanted_.place + 10.0 * size * sampler.between(0, 1) * sampler.direction();
    }

private:
    const Accuracy& wanted_;
    int count_ = 0;
};

// The angle between the two lines, whichever way their axes point. Rounding can make the product
// of two unit vectors slightly longer than 1, for which asin would give no number, hence the cap.
double AxisError(const Vector3d& found, const RyGeVector3d& axis)
{
    return std::asin(std::min(ToRyGeVector3d(found).crossProduct(axis).length(), 1.0));
}

double Distance(const Point3d& a, const RyGePoint3d& b)
{
    return ToRyGePoint3d(a).distanceTo(b);
}

/// Runs `test` for many poses under each accuracy.
void ForAllPoses(const std::function<void(Poses&, const Accuracy&)>& test)
{
    for (const Accuracy& wanted : accuracies) {
        SCOPED_TRACE(wanted.what);
        Poses poses(wanted);
        for (int i = 0; i < wanted.poses; ++i) {
            SCOPED_TRACE(testing::Message() << "pose " << i);
            test(poses, wanted);
            // A failed ASSERT leaves just the function it stands in, here the test's lambda.
            // Without this check the loop would go on with the next pose.
            if (testing::Test::HasFatalFailure()) return;
        }
    }
}

TEST(ExtractShapes, CylinderOfWhichAThirdIsSeen)
{
    ForAllPoses([](Poses& poses, const Accuracy& wanted) {
        const double r = poses.size();
        PrimitiveShapesNS::Cylinder truth = MakeCylinder(poses.place(r), poses.axis(), r, 2.0 * r);
        // The start may be as late as 6.0 radians, so the arc can run on to 8.09 and pass the full
        // turn at 6.28.
        truth.startAngle = poses.sampler.between(0.0, 6.0);
        truth.endAngle = truth.startAngle + 120.0 * degree;
        // The noise is a share of the radius in the table and becomes a length here.
        TestData data(ToPoint3dVector(poses.sampler.sample(truth, wanted.points, wanted.noise * r).points));

        Cylinder found;
        ASSERT_EQ(ExtractCylinder(data.handle, defaultCylinderOption(), found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.radius, r, wanted.radius * r);
        EXPECT_LE(AxisError(found.axis, truth.axis), wanted.angle);
        const RyGeVector3d off = ToRyGePoint3d(found.axisPoint) - truth.axisPoint;
        // The distance of the found axis point from the true axis. A shift along the axis does not
        // count.
        EXPECT_LE(off.crossProduct(truth.axis).length(), wanted.position * r);
        EXPECT_NEAR(found.length, truth.length, 0.05 * r) << "no point need lie right at the ends";
        EXPECT_EQ(found.points.size(), wanted.points);
    });
}

TEST(ExtractShapes, Cone)
{
    ForAllPoses([](Poses& poses, const Accuracy& wanted) {
        const double length = poses.size(), halfAngle = poses.sampler.between(5.0, 60.0) * degree;
        // The part seen begins between 0 and one length from the apex, so the tip may be almost
        // included or clearly missing.
        const double top = length * poses.sampler.between(0.0, 1.0);
        const PrimitiveShapesNS::Cone truth =
            MakeCone(poses.place(length), poses.axis(), halfAngle, top, top + length);
        // A cone has no single radius, so the mean of its two ends sets the scale for the noise.
        const double r = (truth.topRadius + truth.bottomRadius) / 2.0;
        TestData data(ToPoint3dVector(poses.sampler.sample(truth, wanted.points, wanted.noise * r).points));

        Cone found;
        ASSERT_EQ(ExtractCone(data.handle, defaultConeOption(), found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.halfAngle, halfAngle, wanted.angle);
        // Unlike for the cylinder, the direction counts: an axis turned round would differ by 2.
        // For small angles the length of the difference is the angle itself.
        EXPECT_LE((ToRyGeVector3d(found.axis) - truth.axis).length(), wanted.angle);
        EXPECT_LE(Distance(found.apex, truth.apex), wanted.position * length);
        EXPECT_NEAR(found.length, length, 0.1 * length);
        EXPECT_NEAR(found.bottomRadius, truth.bottomRadius, 0.1 * truth.bottomRadius);
    });
}

TEST(ExtractShapes, SphereOfWhichACapIsSeen)
{
    ForAllPoses([](Poses& poses, const Accuracy& wanted) {
        const double r = poses.size();
        const PrimitiveShapesNS::Sphere truth = {r, poses.place(r)};
        TestData data(ToPoint3dVector(
            poses.sampler.sample(truth, 70 * degree, wanted.points, wanted.noise * r).points));

        Sphere found;
        ASSERT_EQ(ExtractSphere(data.handle, defaultSphereOption(), found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.radius, r, wanted.radius * r);
        // The limit for the centre is wider than that for the radius in the noisy cases, 0.02
        // against 0.002 of the radius.
        EXPECT_LE(Distance(found.centre, truth.centre), wanted.position * r);
    });
}

TEST(ExtractShapes, TorusOfWhichAQuarterIsSeen)
{
    ForAllPoses([](Poses& poses, const Accuracy& wanted) {
        const double r = poses.size(), start = poses.sampler.between(0.0, 4.0);
        PrimitiveShapesNS::Torus truth =
            MakeTorus(poses.place(r), poses.axis(), r * poses.sampler.between(1.5, 5.0), r);
        truth.startAngle = start;
        truth.endAngle = start + 90.0 * degree;
        TestData data(ToPoint3dVector(poses.sampler.sample(truth, wanted.points, wanted.noise * r).points));

        Torus found;
        ASSERT_EQ(ExtractTorus(data.handle, defaultTorusOption(), found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.minorRadius, r, wanted.radius * r);
        EXPECT_NEAR(found.majorRadius, truth.majorRadius, wanted.position * r);
        EXPECT_LE(Distance(found.centre, truth.centre), wanted.position * r);
        EXPECT_LE(AxisError(found.axis, truth.axis), wanted.angle);
        // Brings the difference into the range from -180 to 180 degrees, so that extra turns drop
        // out: 450 degrees become 90. The sign goes below, as it depends on which way the axis
        // points.
        const double covered = std::remainder(found.endAngle - found.startAngle, 360.0 * degree);
        EXPECT_NEAR(std::abs(covered), 90.0 * degree, 3.0 * degree);
    });
}

TEST(ExtractShapes, CoveredPartOfACylinder)
{
    PrimitiveShapesNS::Cylinder truth = MakeCylinder({1, 2, 3}, {0.3, -0.2, 0.9}, 0.35, 2.4);
    truth.startAngle = 300 * degree;
    truth.endAngle = 400 * degree;
    TestData data(ToPoint3dVector(ShapeSampler(1).sample(truth, 5000, 0.001).points));
    Cylinder found;
    CylinderOption option = defaultCylinderOption();
    option.computeExtent = true;
    ASSERT_EQ(ExtractCylinder(data.handle, option, found, nullptr), ErrorCode::Success);
    // The angles run around the axis and would be reversed for one pointing down, so the
    // comparison needs the direction of the true axis.
    ASSERT_GT(found.axis.z, 0.0);
    EXPECT_NEAR(found.startAngle, 300 * degree, 4 * degree);
    // The truth ends at 400 degrees, which is reported as 400 - 360 = 40. The end may thus be
    // smaller than the start when the covered part passes the zero direction.
    EXPECT_NEAR(found.endAngle, 40 * degree, 4 * degree);
}

TEST(ExtractShapes, AnyFirstAxisOfACylinder)
{
    // Exact points in steps of a quarter turn and a bit: the first two normals cross.
    std::vector<Point3d> points;
    for (int i = 0; i <= 800; ++i) {
        // Steps of 99 degrees come round to the same direction after 40 points, as 40 * 99 is 11
        // full turns. The points thus lie on 40 lines along the cylinder, 9 degrees apart.
        const double angle = i * 99 * degree;
        points.push_back({3 + 0.5 * std::cos(angle), 4 + 0.5 * std::sin(angle), i * 0.0025});
    }
    TestData data(points);
    // The number is cast to the type of the first axis, and each of them has to lead to the same
    // cylinder.
    for (const int method : {0, 1, 2, 7}) {
        SCOPED_TRACE(method);
        const CylinderOption option = {false, CynFitInitType(method)};
        Cylinder found;
        ASSERT_EQ(ExtractCylinder(data.handle, option, found, nullptr), ErrorCode::Success);
        EXPECT_NEAR(found.radius, 0.5, 1e-9);
        // The heights run from 0 to 800 * 0.0025 = 2, so the middle of the axis is at z = 1.
        EXPECT_LE(Distance(found.axisPoint, {3, 4, 1}), 1e-9);
        // The sine is zero for an axis pointing up as well as for one pointing down.
        EXPECT_NEAR(std::sin(found.polarAngle), 0.0, 1e-9);
        EXPECT_NEAR(found.length, 2.0, 1e-9);
        // With false as the first option, the range is the whole turn from zero rather than one
        // measured from the points.
        EXPECT_EQ(found.startAngle, 0.0);
        EXPECT_NEAR(found.endAngle, 360 * degree, 1e-15);
    }
}

// What each operation makes of the points: their root mean square distance from the result, infinite when
// there is none.

constexpr double noResult = std::numeric_limits<double>::infinity();

// Infinity for a failed extraction lets one comparison serve for both outcomes: it fails a check
// that the distance is small and passes a check that it is large. The cylinder is rebuilt with
// length 0, as the distance is meant from the surface however far it extends.
double DistanceFromCylinder(const std::vector<RyGePoint3d>& points)
{
    TestData data(ToPoint3dVector(points));
    Cylinder c;
    if (ExtractCylinder(data.handle, defaultCylinderOption(), c, nullptr) != ErrorCode::Success)
        return noResult;
    return RmsDistance(MakeCylinder(ToRyGePoint3d(c.axisPoint), ToRyGeVector3d(c.axis), c.radius, 0.0),
                       points);
}

double DistanceFromCone(const std::vector<RyGePoint3d>& points)
{
    TestData data(ToPoint3dVector(points));
    Cone c;
    if (ExtractCone(data.handle, defaultConeOption(), c, nullptr) != ErrorCode::Success) return noResult;
    // Both lengths are 0, as for the cylinder: the apex, the axis and the half angle fix the
    // surface.
    return RmsDistance(MakeCone(ToRyGePoint3d(c.apex), ToRyGeVector3d(c.axis), c.halfAngle, 0.0, 0.0),
                       points);
}

double DistanceFromSphere(const std::vector<RyGePoint3d>& points)
{
    TestData data(ToPoint3dVector(points));
    Sphere s;
    if (ExtractSphere(data.handle, defaultSphereOption(), s, nullptr) != ErrorCode::Success) return noResult;
    return RmsDistance(PrimitiveShapesNS::Sphere{s.radius, ToRyGePoint3d(s.centre)}, points);
}

double DistanceFromTorus(const std::vector<RyGePoint3d>& points)
{
    TestData data(ToPoint3dVector(points));
    Torus t;
    if (ExtractTorus(data.handle, defaultTorusOption(), t, nullptr) != ErrorCode::Success) return noResult;
    return RmsDistance(
        MakeTorus(ToRyGePoint3d(t.centre), ToRyGeVector3d(t.axis), t.majorRadius, t.minorRadius), points);
}

TEST(ExtractShapes, OnlyTheRightSurfaceIsNearItsPoints)
{
    const RyGePoint3d place = {10, -20, 30};
    const RyGeVector3d axis = {0.3, -0.2, 0.9};
    ShapeSampler sampler(1);
    // The order is cylinder, cone, sphere, torus, the same as that of the fits below. The
    // comparison of indexes relies on it.
    const std::vector<RyGePoint3d> surfaces[] = {
        sampler.sample(MakeCylinder(place, axis, 1.0, 2.0), 2000).points,
        sampler.sample(MakeCone(place, axis, 30 * degree, 0.5, 2.5), 2000).points,
        sampler.sample({1.0, place}, 180 * degree, 2000).points,
        sampler.sample(MakeTorus(place, axis, 2.0, 0.7), 2000).points};
    for (std::size_t surface = 0; surface < 4; ++surface) {
        const std::vector<RyGePoint3d>& points = surfaces[surface];
        const double distances[] = {DistanceFromCylinder(points), DistanceFromCone(points),
                                    DistanceFromSphere(points), DistanceFromTorus(points)};
        for (std::size_t fit = 0; fit < 4; ++fit) {
            SCOPED_TRACE(testing::Message() << "fit " << fit << " to surface " << surface);
            if (fit == surface) {
                // The points are sampled without noise, so the right surface has to pass through
                // them.
                EXPECT_LE(distances[fit], 1e-9);
            } else {
                // A wrong surface may be refused, which counts as infinitely far, or be fitted
                // badly. It must not come closer than 0.02.
                EXPECT_GE(distances[fit], 0.02);
            }
        }
    }
}

TEST(ExtractShapes, FewNoisyPointsOfASmallPart)
{
    // A good fit leaves a root mean square distance of about the noise. The factor of 1.4 gives
    // small samples some leeway, up to 0.028.
    constexpr double noise = 0.02, atMost = 1.4 * noise;
    ShapeSampler sampler(5);
    for (int i = 0; i < 20; ++i) {
        const RyGePoint3d place = RyGeOrigin3d + 10.0 * sampler.direction();
        const RyGeVector3d axis = sampler.direction();
        PrimitiveShapesNS::Cylinder cylinder = MakeCylinder(place, axis, 1.0, sampler.between(1.0, 4.0));
        // An arc of 30 degrees on a radius of 1 rises by just 1 - cos(15 degrees) = 0.034 above
        // its chord, less than twice the noise. The radius is hardly determined, so the distance
        // of the points is judged instead.
        cylinder.endAngle = 30 * degree;
        const PrimitiveShapesNS::Cone cone =
            MakeCone(place, axis, sampler.between(10, 60) * degree, 0.5, 2.0);
        PrimitiveShapesNS::Torus torus = MakeTorus(place, axis, sampler.between(2.0, 6.0), 1.0);
        torus.endAngle = 90 * degree;
        EXPECT_LE(DistanceFromCylinder(sampler.sample(cylinder, 300, noise).points), atMost) << i;
        EXPECT_LE(DistanceFromCone(sampler.sample(cone, 300, noise, 40 * degree).points), atMost) << i;
        EXPECT_LE(DistanceFromTorus(sampler.sample(torus, 60, noise).points), atMost) << i;
    }
}

TEST(ExtractShapes, NoCylinderIsNearerThanTheOneFitted)
{
    constexpr double noise = 0.03;
    ShapeSampler sampler(3);
    for (int i = 0; i < 100; ++i) {
        PrimitiveShapesNS::Cylinder cylinder =
            MakeCylinder(RyGeOrigin3d + 10.0 * sampler.direction(), sampler.direction(), 1.0, 2.0);
        cylinder.endAngle = 30 * degree;
        const std::vector<RyGePoint3d> points = sampler.sample(cylinder, 60, noise).points;
        // The cylinder that the points were drawn from is one candidate for the fit. A fit that
        // really minimises the distance cannot be worse than it, so no tolerance is added. With 60
        // points and noise of 0.03, a search that stops early or in the wrong place would show.
        EXPECT_LE(DistanceFromCylinder(points), RmsDistance(cylinder, points)) << i;
    }
}

TEST(ExtractShapes, PlaneWithItsRim)
{
    // A tilted rectangle with sides of 4.9 and 2.45 and its normal.
    const RyGePoint3d corner = {500000, 5000000, 100};
    // The steps are 0.1 and 0.05 long, and 49 of them make the sides. The normal is perpendicular
    // to x, as -0.6 * 0.08 + 0.8 * 0.06 = 0, and to y, which has neither an x nor a z part.
    const RyGeVector3d x = {0.08, 0, 0.06}, y = {0, 0.05, 0}, normal = {-0.6, 0, 0.8};
    std::vector<RyGePoint3d> grid;
    for (int i = 0; i < 50; ++i) {
        for (int k = 0; k < 50; ++k)
            grid.push_back(corner + i * x + k * y);
    }
    TestData data(ToPoint3dVector(grid));
    PlaneOption option = defaultPlaneOption();
    for (const BoundaryMethod method :
         {BoundaryMethod::Grid, BoundaryMethod::ConcaveHull, BoundaryMethod::ConvexHull})
    {
        SCOPED_TRACE(static_cast<int>(method));
        option.boundaryMethod = method;
        Plane found;
        ProgressRecorder host;
        ASSERT_EQ(ExtractPlane(data.handle, option, found, &host), ErrorCode::Success);
        // The middle of indexes 0 to 49 is 24.5. At coordinates of 5000000 neighbouring doubles
        // are about 1e-9 apart, so 1e-8 is close to what can be reached.
        EXPECT_LE(Distance(found.centre, corner + 24.5 * x + 24.5 * y), 1e-8);
        EXPECT_LE(AxisError(found.normal, normal), 1e-8);
        EXPECT_TRUE(found.curves.empty());
        EXPECT_TRUE(host.isComplete());
        // Each corner is there, and nothing far inside.
        const RyGePoint3d corners[] = {corner, corner + 49 * x, corner + 49 * y, corner + 49 * x + 49 * y};
        for (const RyGePoint3d& c : corners) {
            // Within one step of the grid along x, or two along y.
            EXPECT_TRUE(std::any_of(found.boundaryPoints.begin(), found.boundaryPoints.end(),
                                    [&](const Point3d& p) { return Distance(p, c) < 0.1; }));
        }
        if (method == BoundaryMethod::ConvexHull) {
            // The other points of the rim lie on the straight sides and must not be reported as
            // vertices of the hull.
            EXPECT_EQ(found.boundaryPoints.size(), 4U);
        }
    }
}

TEST(ExtractShapes, PointsThatDetermineNoPlane)
{
    std::vector<Point3d> line;
    for (int i = 0; i < 100; ++i)
        line.push_back({500000 + 0.1 * i, 0.2 * i, 0.3 * i});
    // Three points that would give a plane and one with a coordinate that is no number: the whole
    // input is refused, not just the bad point.
    std::vector<Point3d> withNan = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, std::nan("")}};
    // The pair with 100 in it stands for a vector of one hundred equal points. The list thus holds
    // no points, two points, one point many times, a line and a bad number.
    for (const std::vector<Point3d>& points : {{}, {{1, 2, 3}, {2, 2, 2}}, {100, {1, 2, 3}}, line, withNan}) {
        TestData data(points);
        Plane plane;
        plane.centre = {7, 7, 7};
        EXPECT_EQ(ExtractPlane(data.handle, defaultPlaneOption(), plane, nullptr), ErrorCode::Failed);
        EXPECT_EQ(plane.centre.x, 7.0);
    }
}

/// Runs all operations for curved surfaces on the points. Each must answer `code` and leave its result alone.
void ExpectFailures(const std::vector<Point3d>& points, ErrorCode code, IProgressCallback* callback = nullptr)
{
    constexpr double before = 7.0;
    TestData data(points);
    Cylinder cylinder;
    Cone cone;
    Sphere sphere;
    Torus torus;
    // One number in each result stands for the whole: it has to be the same after the call.
    cylinder.radius = cone.halfAngle = sphere.radius = torus.minorRadius = before;
    // The four operations run one after the other on the same data and with the same callback.
    EXPECT_EQ(ExtractCylinder(data.handle, defaultCylinderOption(), cylinder, callback), code) << "cylinder";
    EXPECT_EQ(ExtractCone(data.handle, defaultConeOption(), cone, callback), code) << "cone";
    EXPECT_EQ(ExtractSphere(data.handle, defaultSphereOption(), sphere, callback), code) << "sphere";
    EXPECT_EQ(ExtractTorus(data.handle, defaultTorusOption(), torus, callback), code) << "torus";
    for (const double value : {cylinder.radius, cone.halfAngle, sphere.radius, torus.minorRadius})
        EXPECT_EQ(value, before);
}

TEST(ExtractShapes, PointsThatDetermineNoSurface)
{
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    ShapeSampler sampler(1);
    std::vector<Point3d> line, plane, farPlane, levelPlane;
    for (int i = 0; i < 2000; ++i) {
        const double u = sampler.between(0, 1), v = sampler.between(0, 1);
        line.push_back({u, 2 * u, 3 * u});
        // A tilted plane through the origin. The one after it has the same slopes in survey
        // coordinates, where rounding makes the points slightly uneven.
        plane.push_back({u, v, 0.3 * u - 0.2 * v});
        farPlane.push_back({500000 + u, 5000000 + v, 0.3 * u - 0.2 * v});
        levelPlane.push_back({u, v, 2});
    }
    // These points would do for a sphere. The copy is taken before either is spoilt, so each set
    // has exactly one bad coordinate.
    std::vector<Point3d> someNan = ToPoint3dVector(sampler.sample({1.0, {}}, 3.0, 500).points);
    std::vector<Point3d> someInfinite = someNan;
    someNan[100].y = nan;
    someInfinite[100].z = std::numeric_limits<double>::infinity();

    const std::pair<const char*, std::vector<Point3d>> cases[] = {
        {"no points", {}},
        {"one point", {{1, 2, 3}}},
        {"three points", {{1, 2, 3}, {2, 2, 2}, {0, 5, 1}}},
        {"a point many times", std::vector<Point3d>(100, {1, 2, 3})},
        {"a line", line},
        {"a plane", plane},
        {"few points of a plane", {plane.begin(), plane.begin() + 50}},
        {"a plane in survey coordinates", farPlane},
        {"a level plane", levelPlane},
        {"one not a number", someNan},
        {"one infinite", someInfinite}};
    for (const auto& [what, points] : cases) {
        SCOPED_TRACE(what);
        // Planes are refused as well, although a very large sphere or cylinder would come close to
        // their points.
        ExpectFailures(points, ErrorCode::Failed);
    }
}

TEST(ExtractShapes, CancelledWhileOrAfterPreparing)
{
    const auto points =
        ToPoint3dVector(ShapeSampler(1).sample(MakeCylinder({}, {0, 0, 1}, 1, 2), 500).points);
    // The host cancels at the start or about halfway. The answer must tell this apart from a
    // failure, even for the surfaces that do not suit the points of a cylinder.
    for (const double cancelAt : {0.0, 0.45, 0.5}) {
        ProgressRecorder host(cancelAt);
        ExpectFailures(points, ErrorCode::Cancelled, &host);
    }
}

TEST(ExtractShapes, DataOnDiskAndNone)
{
    TestDataOnDisk data(
        ToPoint3dVector(ShapeSampler(1).sample(MakeCylinder({1, 2, 3}, {0, 1, 1}, 1, 2), 500).points));
    PCDataHandle none;
    Cylinder found;
    // A handle that was never filled gives Failed here, whereas the detection of cylinders answers
    // InvalidInput.
    EXPECT_EQ(ExtractCylinder(none, defaultCylinderOption(), found, nullptr), ErrorCode::Failed);
    ASSERT_EQ(ExtractCylinder(data.handle, defaultCylinderOption(), found, nullptr), ErrorCode::Success);
    EXPECT_NEAR(found.radius, 1.0, 1e-6);
}

TEST(ExtractShapes, TellsTheHostWhereItIs)
{
    TestData data(ToPoint3dVector(ShapeSampler(1).sample(MakeTorus({}, {0, 0, 1}, 3, 1), 500).points));
    ProgressRecorder host;
    Torus torus;
    ASSERT_EQ(ExtractTorus(data.handle, defaultTorusOption(), torus, &host), ErrorCode::Success);
    // Comparing the whole list also rules out a second message or a repeated one.
    EXPECT_EQ(host.messages, std::vector<std::string>{"Extracting torus"});
    EXPECT_TRUE(host.isComplete());
}

}  // namespace
}  // namespace Norvane::Ko
