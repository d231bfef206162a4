#pragma once

#include <functional>
#include <limits>
#include <vector>

#include "norvane/geometry/kernel/BBox.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Bodies that rays can hit: what a scanner sees. All of them stand before the first ray.
///
///     World world;
///     world.addBox({0, 0, 0}, {8, 5, 3});
///     const int column = world.addCylinder({2, 2, 0}, {0, 0, 3}, 0.2);
///     const World::Hit hit = world.hit({4, 2.5, 1.6}, {-1, 0, 0});
class World {
public:
    /// The label of a ray that hits nothing.
    static constexpr int nothing = -1;

    // Each surface answers its label: they are numbered from 0 on.

    /// The sides are perpendicular.
    int addRectangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);
    /// Half of a rectangle: the side across from the corner joins the ends of the other two.
    int addTriangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);
    /// A rectangle of glass: it stops `dust`, a part of the rays. Which ones is random, but always the same.
    int addPane(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2, double dust);
    /// Rays pass a rectangle between two of its points, given as shares of both sides.
    void cutOpening(int rectangle, const RyGePoint2d& from, const RyGePoint2d& to);
    /// The six sides of a box under six labels, of which the first is answered: x low and high, then y and z.
    int addBox(const RyGePoint3d& low, const RyGePoint3d& high);
    int addDisc(const RyGePoint3d& centre, const RyGeVector3d& normal, double radius);
    /// Without its end faces. The length of `axis` is the height.
    int addCylinder(const RyGePoint3d& base, const RyGeVector3d& axis, double radius);
    /// The same with another radius at the far end.
    int addCone(const RyGePoint3d& base, const RyGeVector3d& axis, double baseRadius, double endRadius);
    int addSphere(const RyGePoint3d& centre, double radius);
    /// The part of a ring from `start`, the vector from its centre to the middle of the tube, on through
    /// `sweep` radians about `axis`: an elbow of a pipe.
    int addTorus(const RyGePoint3d& centre, const RyGeVector3d& axis, const RyGeVector3d& start,
                 double tubeRadius, double sweep);
    /// Leaves that rays pass between, `density` to a metre in the mean: a crown fills its box as an
    /// ellipsoid, a hedge wholly. Which rays they stop is random, but always the same.
    int addCrown(const BBox& box, double density);
    int addHedge(const BBox& box, double density);
    /// Ground that rises by at most `steepest` a unit, everywhere in the plan of `box` and within its
    /// heights.
    int addGround(const std::function<double(double x, double y)>& height, const BBox& box, double steepest);

    bool isLeafy(int label) const { return surfaces_[static_cast<std::size_t>(label)].density > 0.0; }
    int size() const { return static_cast<int>(surfaces_.size()); }
    /// Around everything.
    BBox box() const;

    struct Hit {
        int label = nothing;
        double distance = std::numeric_limits<double>::infinity();
    };
    /// The nearest hit of a ray, a unit vector, where leaves are so many times as `dense` as they were made.
    Hit hit(const RyGePoint3d& from, const RyGeVector3d& ray, double dense = 1.0) const;
    /// Which surfaces have points on both sides of a plane; for round ones, the box around them.
    std::vector<int> cutBy(const RyGePoint3d& point, const RyGeVector3d& normal) const;
    /// A unit normal of either sign, for a point on the surface.
    RyGeVector3d normalAt(int label, const RyGePoint3d& p) const;
    /// How far a point lies off a surface, which counts as if it went on beyond its ends.
    double distanceFrom(int label, const RyGePoint3d& p) const;

private:
    enum class Kind { rectangle, triangle, disc, cone, sphere, torus, crown, hedge, ground };
    struct Surface {
        Kind kind = Kind::rectangle;
        /// A corner, a centre or the middle of the base.
        RyGePoint3d start = {};
        /// Both sides of a rectangle or triangle; else the axis and, for rings, where they start, both of
        /// unit length.
        RyGeVector3d side1 = {}, side2 = {};
        /// Of a cone at both ends; of a ring and of its tube; of a disc or a sphere the first one.
        double radius = 0.0, radius2 = 0.0;
        double height = 0.0, sweep = 0.0, steepest = 0.0;
        /// Of leaves.
        double density = 0.0;
        /// Which part of the rays a rectangle stops.
        double dust = 1.0;
        std::function<double(double, double)> ground = {};
        BBox box = {};
        /// Of a rectangle: from and to, in pairs.
        std::vector<RyGePoint2d> openings = {};

        double distanceAlong(const RyGePoint3d& from, const RyGeVector3d& ray, double dense) const;
        double toRectangle(const RyGePoint3d& from, const RyGeVector3d& ray) const;
        double toDisc(const RyGePoint3d& from, const RyGeVector3d& ray) const;
        double toCone(const RyGePoint3d& from, const RyGeVector3d& ray) const;
        double toSphere(const RyGePoint3d& from, const RyGeVector3d& ray) const;
        double toTorus(const RyGePoint3d& from, const RyGeVector3d& ray) const;
        double toLeaf(const RyGePoint3d& from, const RyGeVector3d& ray, double dense) const;
        double toGround(const RyGePoint3d& from, const RyGeVector3d& ray) const;
        /// From the surface of a whole ring; negative inside.
        double distanceFromRing(const RyGePoint3d& p) const;
    };
    /// A box around some surfaces; its two halves are the next node and the one at `second`.
    struct Node {
        BBox box;
        std::size_t first = 0, count = 0, second = 0;
    };

    int add(Surface surface, const BBox& box);
    void sort() const;
    void split(std::size_t first, std::size_t count) const;

    std::vector<Surface> surfaces_;
    // Made when the first ray asks for them.
    mutable std::vector<Node> nodes_;
    mutable std::vector<int> order_;
};
