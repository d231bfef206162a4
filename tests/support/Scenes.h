#pragma once

#include <cstddef>
#include <numbers>
#include <random>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Point clouds as a scanner sees simple bodies: points about `spacing` apart on their surfaces, off by
/// `noise` (a standard deviation) in each coordinate. The same calls always give the same points.
///
///     Scene scene(0.05, 0.002);
///     const int floor = scene.addRectangle({0, 0, 0}, {5, 0, 0}, {0, 4, 0});
///     const int column = scene.addCylinder({2, 2, 0}, {0, 0, 3}, 0.2);
///     scene.addClutter(100, {0, 0, 0}, {5, 4, 3});
///     scene.shuffle();
class Scene {
public:
    explicit Scene(double spacing, double noise = 0.0, unsigned seed = 1);

    // Each surface answers its label.

    int addRectangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2);
    /// Without its end faces. The length of `axis` is the height.
    int addCylinder(const RyGePoint3d& base, const RyGeVector3d& axis, double radius);
    /// The same with another radius at the far end, 0 for a whole cone.
    int addCone(const RyGePoint3d& base, const RyGeVector3d& axis, double baseRadius, double endRadius);
    int addSphere(const RyGePoint3d& centre, double radius);
    /// The part of a ring from `start`, the vector from its centre to the middle of the tube, on through
    /// `sweep` radians about `axis`: an elbow of a pipe.
    int addTorus(const RyGePoint3d& centre, const RyGeVector3d& axis, const RyGeVector3d& start,
                 double tubeRadius, double sweep = 2.0 * std::numbers::pi);
    /// The six sides of a box under six labels, of which the first is answered: x low and high, then y and z.
    int addBox(const RyGePoint3d& low, const RyGePoint3d& high);

    static constexpr int clutter = -1;
    /// Points anywhere in a box, labelled `clutter` and without normal.
    void addClutter(std::size_t count, const RyGePoint3d& low, const RyGePoint3d& high);

    /// Brings the points into random order.
    void shuffle();
    /// Drops the points after the first `count`.
    void keepFirst(std::size_t count);

    std::size_t size() const { return points_.size(); }
    const std::vector<RyGePoint3d>& points() const { return points_; }
    /// The same points as a host has them.
    std::vector<Norvane::Ko::Point3d> hostPoints() const;
    /// What each point lies on, and the normal there: out of closed bodies, along side1 x side2 of
    /// rectangles.
    const std::vector<int>& labels() const { return labels_; }
    const std::vector<RyGeVector3d>& normals() const { return normals_; }

private:
    template <class Width, class Surface>
    int addSurface(double height, const Width& widthAt, const Surface& at);
    void addPoint(const RyGePoint3d& position, const RyGeVector3d& normal, int label);

    double spacing_, noise_;
    std::mt19937 random_;
    std::uniform_real_distribution<double> fraction_{0.0, 1.0};
    std::normal_distribution<double> deviation_{0.0, 1.0};
    int surfaceCount_ = 0;
    std::vector<RyGePoint3d> points_;
    std::vector<RyGeVector3d> normals_;
    std::vector<int> labels_;
};

/// `count` points in random order of a plant hall of 20 x 12 x 6: walls, floor, machines, tanks and pipes
/// with elbows, a little noise and clutter. More points lie closer together.
Scene ScanOfHall(std::size_t count);
