/*
 * Makes a scene of five touching surfaces and judges whether picking a point finds its surface. On
 * a surface, the call for its kind must succeed, and growing it again from the same point must
 * take nearly all of its points and few others. In clutter the call must fail. Labels number the
 * surfaces in the order in which they are added, and choose both the call and the primitive.
 */
#include "tests/support/PickedSurfaces.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/PlanePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/QuadricSurfacePropagate.h"
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/operations/DataAccess.h"

namespace Norvane::Ko {

namespace {

std::unique_ptr<Primitive> SurfaceOfKind(int label)
{
    switch (label) {
        case 0:
            return std::make_unique<PlanePrimitive>();
        case 1:
            return std::make_unique<CylinderPrimitive>();
        case 2:
            return std::make_unique<ConePrimitive>();
        case 3:
            return std::make_unique<SpherePrimitive>();
        default:
            return std::make_unique<TorusPrimitive>();
    }
}

}  // namespace

Scene TouchingSurfaces(double spacing)
{
    // The ball, of radius 0.3, meets the top of the cone, of radius 0.2 at height 1.9, in just
    // that circle, so its middle is 0.224 higher.
    const double ballHeight = 1.9 + std::sqrt(0.3 * 0.3 - 0.2 * 0.2);
    Scene scene(spacing, 0.1 * spacing);
    scene.addRectangle({-1.5, -1.5, 0.0}, {3.0, 0.0, 0.0}, {0.0, 3.0, 0.0});
    scene.addCylinder({0.0, 0.0, 0.0}, {0.0, 0.0, 1.5}, 0.5);
    scene.addCone({0.0, 0.0, 1.5}, {0.0, 0.0, 0.4}, 0.5, 0.2);
    scene.addSphere({0.0, 0.0, ballHeight}, 0.3);
    scene.addTorus({0.5, 0.0, 0.0}, {0.0, -1.0, 0.0}, {0.5, 0.0, 0.0}, 0.15, std::numbers::pi / 2.0);
    scene.addClutter(scene.size() / 100, {-1.5, -1.5, -0.3}, {1.5, 1.5, 2.5});
    scene.shuffle();
    return scene;
}

// The scene is kept by reference and must outlive the judge. Clutter isn't counted, as sizes_ has
// places for the five surfaces only.
PickJudge::PickJudge(const Scene& scene) : scene_(scene), data_(scene.hostPoints())
{
    for (const int label : scene.labels()) {
        if (label != Scene::clutter) ++sizes_[label];
    }
}

bool PickJudge::isRight(std::size_t point)
{
    const int label = scene_.labels()[point];
    const Point3d p = data_.handle.pointAt(point);
    // The kind asked for changes with the point, so that clutter is tried with different ones:
    // point 13 asks for a sphere. An error other than Failed counts as wrong.
    if (label == Scene::clutter) return pick(static_cast<int>(point % sizes_.size()), p) == ErrorCode::Failed;
    return pick(label, p) == ErrorCode::Success && isWhole(label, p);
}

ErrorCode PickJudge::pick(int label, const Point3d& p)
{
    const QuadricOption option;
    // The result is a copy that is dropped, as only the error code counts. PropagatePlane takes
    // one argument more and is called by itself.
    const auto propagate = [&](auto operation, auto result) {
        return operation(data_.handle, p, option, result, nullptr);
    };
    switch (label) {
        case 0: {
            Plane plane;
            return PropagatePlane(data_.handle, p, option, {}, plane, nullptr);
        }
        case 1:
            return propagate(PropagateCylinder, Cylinder());
        case 2:
            return propagate(PropagateCone, Cone());
        case 3:
            return propagate(PropagateSphere, Sphere());
        default:
            return propagate(PropagateTorus, Torus());
    }
}

/// Hosts don't see which points a surface took, so it grows once more.
bool PickJudge::isWhole(int label, const Point3d& p)
{
    const QuadricOption option;
    const auto minSupport = static_cast<std::size_t>(option.minSupport);
    PCDataBase& data = *GetPCData(data_.handle);
    const std::unique_ptr<Primitive> surface = SurfaceOfKind(label);
    const auto tolerance = static_cast<float>(option.distanceFactor * data.getDensity(100, 5));
    QuadricSurfacePropagate propagation(
        {surface.get(), {tolerance, option.normalThreshold, minSupport}, minSupport});
    std::unique_ptr<PrimitiveShape> shape;
    propagation.Propagate(&data, data.getNearestPointIndex(p), shape, DummyProgress::instance());

    const std::vector<std::size_t>& found = propagation.region().indices;
    const auto own = static_cast<double>(
        std::ranges::count_if(found, [&](std::size_t i) { return scene_.labels()[i] == label; }));
    // Of 10000 points, 9550 among 9700 found pass with 95.5 % and 98.5 %. Among 9800 they are 97.4
    // % and fail.
    return own >= 0.95 * static_cast<double>(sizes_[label]) &&
           own >= 0.98 * static_cast<double>(found.size());
}

}  // namespace Norvane::Ko
