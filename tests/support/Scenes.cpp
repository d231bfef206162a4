/*
 * Scatters labelled points with normals over simple bodies and builds a whole hall from them. Each
 * body describes its surface by a width at each height and a point at two fractions, and
 * addSurface turns that into jittered, noisy points under a fresh label. Points, normals and
 * labels are kept in step by index, also when shuffled or cut. The draws share one generator, so
 * the order of calls decides the result.
 */
#include "tests/support/Scenes.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "norvane/core/data/ValueConversions.h"

namespace {

constexpr double pi = std::numbers::pi;

struct SurfacePoint {
    RyGePoint3d position;
    RyGeVector3d normal;
};

/// Directions around an axis, right-handed about it.
class Around {
public:
    explicit Around(const RyGeVector3d& axis) : Around(axis, axis.perpendicularVector()) {}
    // The start must be square to the axis, or v_ gets shorter than 1 and circles become ellipses.
    // u_ has to be declared before v_, which is computed from it.
    Around(const RyGeVector3d& axis, const RyGeVector3d& start)
        : u_(start.normalized()), v_(axis.normalized().crossProduct(u_))
    {
    }
    RyGeVector3d at(double angle) const { return std::cos(angle) * u_ + std::sin(angle) * v_; }

private:
    RyGeVector3d u_, v_;
};

template <class T>
std::vector<T> Reordered(const std::vector<T>& values, const std::vector<std::size_t>& order)
{
    std::vector<T> result;
    result.reserve(values.size());
    for (const std::size_t i : order)
        result.push_back(values[i]);
    return result;
}

/// A pipe from wall to wall below the ceiling, with an elbow down to a tank.
void AddPipe(Scene& scene, double x, double radius)
{
    constexpr double bend = 0.5, height = 5.0, end = 9.0;
    scene.addCylinder({x, 0, height}, {0, end - bend, 0}, radius);
    // Starts at the top of the bend and turns about -x towards +y, so it ends at y = 9 and height
    // 4.5, where the upright piece from the tank ends.
    scene.addTorus({x, end - bend, height - bend}, {-1, 0, 0}, {0, 0, bend}, radius, pi / 2);
    scene.addCylinder({x, end, 2.0}, {0, 0, height - bend - 2.0}, radius);
}

void AddHall(Scene& scene)
{
    // The walls are those of a box, so their normals point out of the hall, away from the
    // machines. They take labels 0 to 5; each of the four groups below adds 12 more.
    scene.addBox({0, 0, 0}, {20, 12, 6});
    for (const double x : {2.0, 6.0, 10.0, 14.0}) {
        scene.addBox({x, 1.5, 0}, {x + 2.0, 3.0, 1.2 + 0.1 * x});
        scene.addCylinder({x + 1.0, 9.0, 0}, {0, 0, 1.5}, 0.8);
        // Closes the tank up to height 2, where it has narrowed to the radius of the pipe that
        // begins there.
        scene.addCone({x + 1.0, 9.0, 1.5}, {0, 0, 0.5}, 0.8, 0.1);
        AddPipe(scene, x + 1.0, 0.1);
        scene.addSphere({x + 2.5, 6.0, 1.0}, 0.6);
    }
}

}  // namespace

Scene::Scene(double spacing, double noise, unsigned seed) : spacing_(spacing), noise_(noise), random_(seed) {}

int Scene::addRectangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
{
    const RyGeVector3d normal = side1.crossProduct(side2).normalized();
    return addSurface(
        side2.length(), [&](double) { return side1.length(); },
        [&](double u, double v) { return SurfacePoint{corner + u * side1 + v * side2, normal}; });
}

int Scene::addCylinder(const RyGePoint3d& base, const RyGeVector3d& axis, double radius)
{
    return addCone(base, axis, radius, radius);
}

int Scene::addCone(const RyGePoint3d& base, const RyGeVector3d& axis, double baseRadius, double endRadius)
{
    const double height = axis.length(), taper = baseRadius - endRadius;
    const Around around(axis);
    const auto radiusAt = [&](double v) { return baseRadius - v * taper; };
    return addSurface(
        std::hypot(height, taper), [&](double v) { return 2 * pi * radiusAt(v); },
        [&](double u, double v) {
            const RyGeVector3d outward = around.at(2 * pi * u);
            // The axis has the length height, so its term amounts to taper along the axis, which
            // makes the normal square to the slope. A height of 4 and radii of 3 and 0 give 0.8
            // outwards and 0.6 along the axis. The height must not be zero.
            return SurfacePoint{base + v * axis + radiusAt(v) * outward,
                                (height * outward + (taper / height) * axis).normalized()};
        });
}

int Scene::addSphere(const RyGePoint3d& centre, double radius)
{
    const Around around({0, 0, 1});
    // The height runs from the lowest to the highest point along the surface, and the circles
    // shrink towards both, so the poles don't get crowded.
    return addSurface(
        pi * radius, [&](double v) { return 2 * pi * radius * std::sin(pi * v); },
        [&](double u, double v) {
            const RyGeVector3d normal =
                std::sin(pi * v) * around.at(2 * pi * u) - RyGeVector3d{0, 0, std::cos(pi * v)};
            return SurfacePoint{centre + radius * normal, normal};
        });
}

int Scene::addTorus(const RyGePoint3d& centre, const RyGeVector3d& axis, const RyGeVector3d& start,
                    double tubeRadius, double sweep)
{
    const Around around(axis, start);
    const RyGeVector3d up = axis.normalized();
    const double ringRadius = start.length();
    return addSurface(
        2 * pi * tubeRadius,
        [&](double v) { return sweep * (ringRadius + tubeRadius * std::cos(2 * pi * v)); },
        [&](double u, double v) {
            const RyGeVector3d outward = around.at(sweep * u);
            const RyGeVector3d normal = std::cos(2 * pi * v) * outward + std::sin(2 * pi * v) * up;
            return SurfacePoint{centre + ringRadius * outward + tubeRadius * normal, normal};
        });
}

int Scene::addBox(const RyGePoint3d& low, const RyGePoint3d& high)
{
    const RyGeVector3d x{high.x - low.x, 0, 0}, y{0, high.y - low.y, 0}, z{0, 0, high.z - low.z};
    // The order of the two sides in each call makes their cross product point outwards, here z x y
    // = -x. This holds as long as low is below high in each coordinate.
    const int first = addRectangle(low, z, y);
    addRectangle(low + x, y, z);
    addRectangle(low, x, z);
    addRectangle(low + y, z, x);
    addRectangle(low, y, x);
    addRectangle(low + z, x, y);
    return first;
}

void Scene::addClutter(std::size_t count, const RyGePoint3d& low, const RyGePoint3d& high)
{
    const RyGeVector3d size = high - low;
    for (std::size_t i = 0; i < count; ++i) {
        const double x = fraction_(random_), y = fraction_(random_), z = fraction_(random_);
        addPoint(low + RyGeVector3d{x * size.x, y * size.y, z * size.z}, {}, clutter);
    }
}

void Scene::shuffle()
{
    // One order serves all three lists, so each point keeps its normal and label.
    std::vector<std::size_t> order(size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::shuffle(order.begin(), order.end(), random_);
    points_ = Reordered(points_, order);
    normals_ = Reordered(normals_, order);
    labels_ = Reordered(labels_, order);
}

void Scene::keepFirst(std::size_t count)
{
    // Without this limit a larger count would make the lists grow by points that lie on nothing.
    count = std::min(count, size());
    points_.resize(count);
    normals_.resize(count);
    labels_.resize(count);
}

std::vector<Norvane::Ko::Point3d> Scene::hostPoints() const
{
    return Norvane::Ko::ToPoint3dVector(points_);
}

/// Puts one point into each cell of a grid on the surface: `at` answers the point at two fractions of its
/// extents, of which the width may change with the height.
template <class Width, class Surface>
int Scene::addSurface(double height, const Width& widthAt, const Surface& at)
{
    // At least one cell, so even a tiny surface or the tip of a cone gets a point.
    const auto cellCount = [&](double extent) {
        return std::max(1, static_cast<int>(std::lround(extent / spacing_)));
    };
    const int rows = cellCount(height);
    for (int row = 0; row < rows; ++row) {
        // The width is taken at the middle of the row. With a spacing of 0.1, a surface 1 high and
        // 2 wide gets 10 rows of 20 points.
        const int columns = cellCount(widthAt((row + 0.5) / rows));
        for (int column = 0; column < columns; ++column) {
            const double u = (column + fraction_(random_)) / columns, v = (row + fraction_(random_)) / rows;
            const SurfacePoint p = at(u, v);
            // Drawn even without noise, so the noise level doesn't change where on the surfaces
            // the points fall.
            const double dx = deviation_(random_), dy = deviation_(random_), dz = deviation_(random_);
            addPoint(p.position + noise_ * RyGeVector3d{dx, dy, dz}, p.normal, surfaceCount_);
        }
    }
    return surfaceCount_++;
}

void Scene::addPoint(const RyGePoint3d& position, const RyGeVector3d& normal, int label)
{
    points_.push_back(position);
    normals_.push_back(normal);
    labels_.push_back(label);
}

Scene ScanOfHall(std::size_t count)
{
    constexpr double noise = 0.002, clutterShare = 0.01, trialSpacing = 0.2;
    Scene trial(trialSpacing);
    AddHall(trial);
    const double surfacePoints = (1.0 - clutterShare) * static_cast<double>(count);
    // The number of points grows with the inverse square of the spacing, so the trial hall gives
    // the scale: if it had 24,750 points, a count of 2,500,000 would need 0.2 * sqrt(0.01) = 0.02.
    Scene scene(trialSpacing * std::sqrt(static_cast<double>(trial.size()) / surfacePoints), noise);
    AddHall(scene);
    // Rounding to whole cells makes the number only nearly right. Shuffling first spreads the
    // surplus that is cut over all surfaces instead of taking it from the last ones, and clutter
    // then fills up to exactly count. The second shuffle mixes the clutter in.
    scene.shuffle();
    scene.keepFirst(count);
    scene.addClutter(count - scene.size(), {0, 0, 0}, {20, 12, 6});
    scene.shuffle();
    return scene;
}
