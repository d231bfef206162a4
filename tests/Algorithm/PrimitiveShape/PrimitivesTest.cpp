/*
 * Checks the primitives fitted to points: distances, normals, refits and refusals. AllPrimitives
 * pairs a cylinder, a cone, a sphere and a torus with points sampled from the same shape, and the
 * general tests run over these pairs. Fitted shapes are judged by DistanceTo on their parameters,
 * not by the distance methods under test. The plane has a test of its own, as have the lengths of
 * cylinders and fits to a few points.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>

#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "tests/support/ShapeSamples.h"

namespace {

using Norvane::Ko::CynFitInitType;

constexpr double pi = std::numbers::pi;

/// A primitive, points of its surface with their normals, and how to measure distances without it.
struct Sample {
    const char* what;
    std::unique_ptr<Primitive> primitive;
    ShapeSample surface;
    // Takes the base class so that one table serves all types. It must be the instance of
    // DistanceFrom for the type that primitive really has, also when it is given a clone or a fit
    // of that primitive.
    double (*distance)(const Primitive&, const RyGePoint3d&);
};

// The cast is not checked at run time: T has to be the actual type of the primitive.
template <class T>
double DistanceFrom(const Primitive& primitive, const RyGePoint3d& p)
{
    return DistanceTo(static_cast<const T&>(primitive).shape, p);
}

std::vector<Sample> AllPrimitives()
{
    const RyGePoint3d place = {1, 2, 3};
    const RyGeVector3d axis = {0.3, -0.2, 0.9};
    ShapeSampler sampler(1);
    const auto cylinder = MakeCylinder(place, axis, 1.0, 2.0);
    const auto cone = MakeCone(place, axis, 0.4, 1.0, 3.0);
    const PrimitiveShapesNS::Sphere sphere = {1.5, place};
    const auto torus = MakeTorus(place, axis, 3.0, 1.0);
    std::vector<Sample> all;
    all.push_back({"cylinder", std::make_unique<CylinderPrimitive>(cylinder), sampler.sample(cylinder, 500),
                   DistanceFrom<CylinderPrimitive>});
    all.push_back({"cone", std::make_unique<ConePrimitive>(cone), sampler.sample(cone, 500),
                   DistanceFrom<ConePrimitive>});
    all.push_back({"sphere", std::make_unique<SpherePrimitive>(sphere), sampler.sample(sphere, pi, 500),
                   DistanceFrom<SpherePrimitive>});
    all.push_back({"torus", std::make_unique<TorusPrimitive>(torus), sampler.sample(torus, 500),
                   DistanceFrom<TorusPrimitive>});
    return all;
}

TEST(Primitives, DistancesAndNormals)
{
    // Some distances are rounded to single precision.
    constexpr double tolerance = 1e-6;
    for (const Sample& s : AllPrimitives()) {
        SCOPED_TRACE(s.what);
        for (std::size_t i = 0; i < 50; ++i) {
            const RyGeVector3d& normal = s.surface.normals[i];
            for (const double off : {-0.3, 0.0, 0.2}) {
                // Moving a surface point along its unit normal by off changes its distance by just
                // that much. For off = -0.3, SignedDistance has to give -0.3 and
                // DistanceAndNormalDeviation 0.3, with a deviation of 1 because the normal handed
                // in is the surface's own.
                const RyGePoint3d p = s.surface.points[i] + off * normal;
                EXPECT_NEAR(s.primitive->SignedDistance(p), off, tolerance);
                std::pair<double, double> both;
                s.primitive->DistanceAndNormalDeviation(p, normal, &both);
                EXPECT_NEAR(both.first, std::abs(off), tolerance);
                EXPECT_NEAR(both.second, 1.0, tolerance);
            }
        }
    }
}

TEST(Primitives, FitAfreshAndFromWhatTheyHave)
{
    for (const Sample& s : AllPrimitives()) {
        SCOPED_TRACE(s.what);
        const auto& [points, normals] = s.surface;
        // Works on a clone because the steps below invalidate and refit it. The fits return new
        // objects, which the unique_ptrs take over.
        std::unique_ptr<Primitive> primitive(s.primitive->Clone());
        const std::unique_ptr<Primitive> again(
            primitive->LSFit(points.data(), points.size(), normals.data(), true));
        ASSERT_TRUE(again);
        EXPECT_TRUE(again->fitted);
        // LSFit above could start from the shape the clone already had. After Invalidate the
        // primitive no longer counts as fitted, and FitPoints has to get there from points and
        // normals alone. It leaves its result in the primitive as well as in the returned object,
        // so both are measured.
        primitive->Invalidate();
        EXPECT_FALSE(primitive->fitted);
        const std::unique_ptr<Primitive> afresh(
            primitive->FitPoints(points.data(), normals.data(), points.size()));
        ASSERT_TRUE(afresh);
        for (const RyGePoint3d& p : points) {
            ASSERT_LE(s.distance(*again, p), 1e-9);
            ASSERT_LE(s.distance(*afresh, p), 1e-9);
            ASSERT_LE(s.distance(*primitive, p), 1e-9);
        }

        // Three points determine none of the surfaces.
        EXPECT_EQ(primitive->FitPoints(points.data(), normals.data(), 3), nullptr);
        // A refused fit must not spoil the earlier one: the primitive is still fitted and still
        // passes through its points.
        EXPECT_EQ(primitive->FitShape(points.data(), normals.data(), 3), nullptr);
        EXPECT_TRUE(primitive->fitted);
        EXPECT_LE(s.distance(*primitive, points[0]), 1e-9);
    }
}

TEST(Primitives, Plane)
{
    std::vector<RyGePoint3d> points;
    for (int i = 0; i < 2500; ++i)
        points.push_back({500000.0 + i % 50, 5000000.0 + i / 50, 100.0 + 0.75 * (i % 50)});
    PlanePrimitive plane;
    const std::unique_ptr<PrimitiveShape> shape(plane.LSFit2(points.data(), points.size(), nullptr, true));
    ASSERT_TRUE(shape);
    EXPECT_GE(static_cast<const PlaneShape&>(*shape).record.result.curves.size(), 4U);

    // The fit may return either of the two opposite normals. The expected signs below follow the
    // one it chose: 0.5 under the plane is -0.5 with an upward normal and 0.5 with a downward one.
    const double up = plane.shape.normal.z > 0.0 ? 1.0 : -1.0;
    const RyGeVector3d normal = {-0.6, 0, 0.8};
    std::pair<double, double> both;
    plane.DistanceAndNormalDeviation(points[7] - 0.5 * normal, normal, &both);
    EXPECT_NEAR(both.first, -0.5 * up, 1e-8) << "the only distance with a sign";
    EXPECT_NEAR(both.second, up, 1e-12);
    EXPECT_EQ(plane.FitPoints(points.data(), nullptr, 2), nullptr);
}

TEST(Primitives, LengthsOfACylinder)
{
    const auto truth = MakeCylinder({1, 2, 3}, {0, 0, 1}, 1.0, 2.0);
    const auto [points, normals] = ShapeSampler(1).sample(truth, 500);
    CylinderPrimitive cylinder;
    const std::unique_ptr<Primitive> nominal(
        cylinder.FitPoints(points.data(), normals.data(), points.size()));
    // FitPoints gives the cylinder a length of 5 although the points cover only 2. FitShape is the
    // one that measures the length, and random samples stop slightly short of the ends, hence its
    // tolerance.
    EXPECT_EQ(static_cast<const CylinderPrimitive&>(*nominal).shape.length, 5.0);
    const std::unique_ptr<PrimitiveShape> measured(
        cylinder.FitShape(points.data(), normals.data(), points.size()));
    EXPECT_NEAR(static_cast<const CylinderShape&>(*measured).record.length, 2.0, 0.05);
}

TEST(Primitives, CylinderThroughFewPoints)
{
    // A narrow strip: the radius is that of the estimate, the axis is refined.
    auto truth = MakeCylinder({1, 2, 3}, {0.3, -0.2, 0.9}, 1.0, 2.0);
    // With radius 1 the strip is 0.5 wide along the arc and bulges by only 1 - cos(0.25) = 0.03,
    // so twelve points say little about the radius.
    truth.endAngle = 0.5;
    const auto [points, normals] = ShapeSampler(1).sample(truth, 12);
    struct Case {
        CynFitInitType estimate;
        double radiusTolerance, distance;
    };
    // Exact normals let the covariance give the radius almost exactly. The Gauss map finds the
    // axis only roughly, so its radius may be off by 0.2 and the points by 0.01.
    for (const Case& c :
         {Case{CynFitInitType::NormalCovariance, 1e-9, 1e-6}, {CynFitInitType::GaussMap, 0.2, 0.01}})
    {
        SCOPED_TRACE(static_cast<int>(c.estimate));
        CylinderPrimitive cylinder;
        cylinder.SetInitType(c.estimate);
        const std::unique_ptr<PrimitiveShape> shape(
            cylinder.LSFit_SmallSet(points.data(), points.size(), normals.data()));
        ASSERT_TRUE(shape);
        const auto& record = static_cast<const CylinderShape&>(*shape).record;
        EXPECT_NEAR(record.radius, 1.0, c.radiusTolerance);
        EXPECT_LE(RmsDistance(record, points), c.distance);
        // Five points are too few, whichever estimate is used.
        EXPECT_EQ(cylinder.LSFit_SmallSet(points.data(), 5, normals.data()), nullptr);
    }
}

}  // namespace
