/*
 * Checks how direction cones are built, queried and transformed. A cone is an axis with half
 * widths to its sides, and a cone that would point everywhere counts as empty. Cones come either
 * straight from given vectors or from the tangents stored in a sample list. Random tests use fixed
 * seeds, so a failure repeats, and compare the answers with the tangents that went in or with
 * directions sampled from the cones.
 */
#include "norvane/geometry/kernel/DirectionCone.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <numbers>
#include <random>

using namespace Norvane::Ko::detail;

namespace {

using std::numbers::pi;
constexpr double tol = 1e-10;

DirectionCone Cone(const DoubleVector& axis, const std::vector<DoubleVector>& halfWidths)
{
    return DirectionCone().set(axis, halfWidths);
}

// Each node holds twice as many numbers as a tangent has entries. The tangent goes into the second
// half, where the derivative of a sample lies, and the first half, the point, isn't filled in.
SampleList Tangents(const std::vector<DoubleVector>& tangents)
{
    SampleList list;
    for (const DoubleVector& tangent : tangents) {
        DoubleVector node(2 * tangent.size());
        std::copy(tangent.begin(), tangent.end(), node.begin() + tangent.size());
        list.insertAfterCurrent(node);
    }
    return list;
}

// Adds independent normal noise to each entry of the given vector. The result isn't normalised, so
// its length varies along with its direction.
DoubleVector RandomDirection(std::mt19937& random, const DoubleVector& about, double spread)
{
    std::normal_distribution<double> normal;
    DoubleVector result = about;
    for (double& entry : result)
        entry += spread * normal(random);
    return result;
}

TEST(DirectionCone, EmptyWhenItPointsEverywhere)
{
    EXPECT_TRUE(Cone({0, 0, 0}, {}).isEmpty());
    // The square of 1e-300 underflows to zero, so a test for emptiness by squared length would
    // fail here.
    EXPECT_FALSE(Cone({0, 1e-300}, {}).isEmpty());
    // A half width of 2 along an axis of length 1 reaches from -1 to 3 and so passes through zero,
    // which leaves no direction out. The same width across the axis never gets there.
    EXPECT_TRUE(Cone({1, 0}, {{2, 0}}).isEmpty());
    EXPECT_FALSE(Cone({1, 0}, {{0, 2}}).isEmpty());
    EXPECT_EQ(Cone({1, 0, 0}, {{0, 0.5, 0}, {0, 0, 0.5}}).halfWidth.size(), 2);
    // An empty cone stands for every direction: it contains whatever is asked for and is disjoint
    // from nothing.
    EXPECT_TRUE(DirectionCone().containsDirection({1, 0, 0}, tol));
    EXPECT_FALSE(DirectionConesDisjoint(DirectionCone(), Cone({1, 0}, {{0, 1}}), tol));
}

TEST(DirectionCone, AngleAndContainment)
{
    // The edges of the first cone run along (1, 1) and (1, -1), which gives an opening angle of pi
    // / 2. Without half widths a cone is a single ray.
    const DirectionCone quarter = Cone({1, 0}, {{0, 1}}), ray = Cone({2, 0, 0}, {});
    EXPECT_NEAR(quarter.openingAngle(), pi / 2, 1e-15);
    EXPECT_EQ(ray.openingAngle(), 0.0);
    // The edge lies where y equals x: 4.999 / 5 is just inside and 5.001 / 5 just outside.
    EXPECT_TRUE(quarter.containsDirection({5, 4.999}, tol));
    EXPECT_FALSE(quarter.containsDirection({5, 5.001}, tol));
    EXPECT_FALSE(quarter.containsDirection({-1, 0}, tol));
    EXPECT_TRUE(quarter.containsOpposite({-1, 0}, tol));
    EXPECT_TRUE(quarter.opposite().containsDirection({-1, 0.5}, tol));
    EXPECT_TRUE(ray.containsDirection({3, 0, 0}, tol));
    EXPECT_FALSE(ray.containsDirection({-3, 0, 0}, tol));
    // This vector is perpendicular to the ray, but its length of 1e-11 is below the tolerance, so
    // it passes. Undefined numbers must not pass.
    EXPECT_TRUE(ray.containsDirection({0, 1e-11, 0}, tol));
    EXPECT_FALSE(ray.containsDirection({NAN, NAN, NAN}, tol));
}

TEST(BuildTangentCone, HoldsEveryTangentOfTheRun)
{
    std::mt19937 random(1);
    for (int i = 0; i < 500; ++i) {
        // Alternates between the plane and space, as the cone needs one half width less than there
        // are dimensions.
        const int d = 2 + i % 2;
        const DoubleVector about = RandomDirection(random, DoubleVector(d), 1.0);
        std::vector<DoubleVector> tangents;
        for (int k = 0; k < 6; ++k)
            tangents.push_back(RandomDirection(random, about, 0.3 * std::sqrt(about.dot(about))));
        const SampleList list = Tangents(tangents);
        DirectionCone cone;
        // Widely scattered tangents may fit into no cone. Such a run says nothing about
        // containment and is left out.
        if (!BuildTangentCone(list, d, 0, list.tail(), cone)) continue;
        EXPECT_EQ(cone.halfWidth.size(), d - 1);
        for (const DoubleVector& tangent : tangents) {
            EXPECT_TRUE(cone.containsDirection(tangent, 1e-9)) << i;
            // A cone that also held the reverse of one of its tangents would be too wide to tell
            // forward from backward.
            EXPECT_FALSE(cone.containsOpposite(tangent, 1e-9)) << i;
        }
    }
}

TEST(BuildTangentCone, TellsWhenTheCurveTurnsBack)
{
    // The zero tangent in the middle has no direction, and the run must still give a cone.
    std::vector<DoubleVector> tangents = {{1, 0.1, 0}, {1, -0.1, 0}, {0, 0, 0}, {1, 0, 0.05}};
    DirectionCone cone;
    EXPECT_TRUE(BuildTangentCone(Tangents(tangents), 3, 0, 3, cone));
    EXPECT_GT(cone.axis[0], 0.99);
    // With a tangent straight against the others, no cone short of all directions holds the run.
    tangents.push_back({-1, 0, 0});
    EXPECT_FALSE(BuildTangentCone(Tangents(tangents), 3, 0, 4, cone));

    // A curve with a very long parameter range has tiny derivatives, but directions all the same.
    EXPECT_TRUE(BuildTangentCone(Tangents({{1e-9, 0}, {1e-9, 1e-10}}), 2, 0, 1, cone));
    // Tangents that are all zero give no direction. The cone still holds the result of the call
    // before, so this also checks that a failure empties it.
    EXPECT_FALSE(BuildTangentCone(Tangents({{0, 0}, {0, 0}}), 2, 0, 1, cone));
    EXPECT_TRUE(cone.isEmpty());
}

TEST(DirectionCone, DisjointCones)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(0, 1);
    int disjointCount = 0;
    for (int i = 0; i < 2000; ++i) {
        DirectionCone cones[2];
        for (DirectionCone& cone : cones) {
            const DoubleVector about = RandomDirection(random, {1, 0, 0}, 0.5);
            const SampleList list =
                Tangents({RandomDirection(random, about, 0.2), RandomDirection(random, about, 0.2),
                          RandomDirection(random, about, 0.2)});
            BuildTangentCone(list, 3, 0, 2, cone);
        }
        // The result of the build isn't looked at above; a run without a cone shows here as an
        // empty one.
        if (cones[0].isEmpty() || cones[1].isEmpty()) continue;
        const bool disjoint = DirectionConesDisjoint(cones[0], cones[1], tol);
        EXPECT_EQ(disjoint, DirectionConesDisjoint(cones[1], cones[0], tol));
        disjointCount += disjoint;
        bool shared = false;
        for (int k = 0; k < 100 && !shared; ++k) {
            const DirectionCone& c = cones[k % 2];
            // Picks a point of the diamond that the two half widths span, where |u| + |v| is at
            // most 1: u = 0.5 leaves v between -0.5 and 0.5. The cones take turns, and each
            // direction is looked up in the other one.
            const double u = 2 * unit(random) - 1, v = (1 - std::abs(u)) * (2 * unit(random) - 1);
            shared =
                cones[1 - k % 2].containsDirection(c.axis + u * c.halfWidth[0] + v * c.halfWidth[1], tol);
        }
        // Works one way only: a shared direction disproves disjointness, while finding none in 100
        // tries proves nothing.
        EXPECT_FALSE(disjoint && shared);
    }
    // Makes sure that enough pairs were disjoint for the check in the loop to mean something.
    EXPECT_GT(disjointCount, 200);
    const DirectionCone narrow = Cone({1, 0, 0}, {{0, 0.1, 0}, {0, 0, 0.1}});
    EXPECT_FALSE(DirectionConesDisjoint(narrow, narrow, tol));
    EXPECT_TRUE(DirectionConesDisjoint(narrow, narrow.opposite(), tol));
}

TEST(DirectionCone, TransformKeepsTheDirections)
{
    DoubleMatrix turn(3, 3), flatten(2, 3);
    // Sends (x, y, z) to (y, z, x), so the axis x becomes z and the half width of 0.2 along y now
    // lies along x. That's why 0.199 in x is still inside.
    turn(0, 1) = turn(1, 2) = turn(2, 0) = 1.0;
    flatten(0, 0) = flatten(1, 1) = 1.0;

    DirectionCone cone = Cone({1, 0, 0}, {{0, 0.2, 0}, {0, 0, 0.1}});
    cone.transform(turn);
    EXPECT_EQ(cone.halfWidth.size(), 2);
    EXPECT_TRUE(cone.containsDirection({0, 0, 1}, tol));
    EXPECT_TRUE(cone.containsDirection({0.199, 0, 1}, tol));

    // Without z the axis becomes (1, 0) and the second half width vanishes, so one of 0.2 is left:
    // 0.199 is inside and 0.25 outside.
    DirectionCone flat = Cone({1, 0, 3}, {{0, 0.2, 0}, {0, 0, 0.1}});
    flat.transform(flatten);
    EXPECT_EQ(flat.halfWidth.size(), 1);
    EXPECT_TRUE(flat.containsDirection({1, 0.199}, tol));
    EXPECT_FALSE(flat.containsDirection({1, 0.25}, tol));
    EXPECT_TRUE(cone.transform(flatten).isEmpty());  // seen from its tip
}

}  // namespace
