#include "norvane/core/fitting/HeightFieldFit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace Norvane::Ko::detail {
namespace {

template <class Surface>
std::vector<RyGePoint3d> Patch(Surface surface, double size)
{
    std::vector<RyGePoint3d> points;
    for (int i = -3; i <= 3; ++i) {
        for (int j = -3; j <= 3; ++j)
            points.push_back(surface(i * size / 3, j * size / 3));
    }
    return points;
}

HeightFieldRecord Fit(const std::vector<RyGePoint3d>& points, const RyGePoint3d& centre,
                      const RyGeVector3d* normal)
{
    HeightFieldRecord field;
    FitLocalHeightField(field, centre, points.data(), points.size(), normal);
    ComputePrincipalCurvatures(field);
    return field;
}

TEST(HeightFieldFit, ParaboloidGivesItsCoefficients)
{
    const auto points = Patch([](double x, double y) { return RyGePoint3d{x, y, 3 * x * x + y * y}; }, 1.0);
    const RyGeVector3d up{0, 0, 1}, down{0, 0, -1};
    const HeightFieldRecord field = Fit(points, {0, 0, 0}, &up);
    EXPECT_NEAR(field.a, 1.0, 1e-12) << "u runs along y";
    EXPECT_NEAR(field.b, 3.0, 1e-12);
    for (double zero : {field.c, field.d, field.e, field.f})
        EXPECT_NEAR(zero, 0.0, 1e-12);
    EXPECT_NEAR(field.k1, 6.0, 1e-11);
    EXPECT_NEAR(field.k2, 2.0, 1e-11);
    EXPECT_NEAR(std::abs(field.dir1.x), 1.0, 1e-12);
    EXPECT_NEAR(std::abs(field.dir2.y), 1.0, 1e-12);

    const HeightFieldRecord seenFromBelow = Fit(points, {0, 0, 0}, &down);
    EXPECT_NEAR(seenFromBelow.k1, -2.0, 1e-11);
    EXPECT_NEAR(seenFromBelow.k2, -6.0, 1e-11);
}

TEST(HeightFieldFit, CylinderCurvesAcrossItsAxis)
{
    // Radius 2 about a tilted axis; the patch is small against it.
    const RyGeVector3d axis = RyGeVector3d{1, 2, 2}.normalized(), out = axis.perpendicularVector();
    const RyGeVector3d side = axis.crossProduct(out);
    const auto points = Patch(
        [&](double t, double h) {
            return RyGePoint3d{10, 20, 30} + (2 * std::cos(t) * out + 2 * std::sin(t) * side + h * axis);
        },
        0.02);
    const HeightFieldRecord field = Fit(points, RyGePoint3d{10, 20, 30} + 2 * out, nullptr);
    const double curved = std::max(std::abs(field.k1), std::abs(field.k2));
    const double straight = std::min(std::abs(field.k1), std::abs(field.k2));
    EXPECT_NEAR(curved, 0.5, 1e-3);
    EXPECT_NEAR(straight, 0.0, 1e-3);
    const RyGeVector3d& along = std::abs(field.k1) < std::abs(field.k2) ? field.dir1 : field.dir2;
    EXPECT_NEAR(std::abs(along.dotProduct(axis)), 1.0, 1e-6);
}

TEST(HeightFieldFit, UndeterminedSurfaceIsFlat)
{
    const RyGeVector3d up{0, 0, 1};
    std::vector<RyGePoint3d> line;
    for (int i = 0; i < 20; ++i)
        line.push_back({0.1 * i, 0.3 * i, 0.01 * i * i});
    const std::vector<std::vector<RyGePoint3d>> cases = {
        {}, {{0, 0, 0}, {1, 0, 1}, {0, 1, 1}, {1, 1, 5}, {2, 1, 0}}, line, std::vector<RyGePoint3d>(9)};
    for (const auto& points : cases) {
        SCOPED_TRACE(points.size());
        const HeightFieldRecord field = Fit(points, {0, 0, 0}, &up);
        for (double x : {field.a, field.b, field.c, field.d, field.e, field.f, field.k1, field.k2}) {
            EXPECT_EQ(x, 0.0);
        }
    }
}

}  // namespace
}  // namespace Norvane::Ko::detail
