#pragma once

#include <utility>

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A ball, or the dome at the end of a tank together with the wall below, which it joins without an edge.
/// Where it ends shows only in the fit of both: a ball alone runs on into the tank and gets too wide.
class DomePrimitive final : public Primitive {
public:
    explicit DomePrimitive(const PrimitiveShapesNS::Sphere& start) : sphere(start) { fitted = true; }

    std::size_t Identifier() const override { return sphereKind; }
    std::size_t RequiredSamples() const override { return 6; }
    Primitive* Clone() const override { return new DomePrimitive(*this); }
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override;
    double SignedDistance(const RyGePoint3d& p) const override;

    /// Whether `p` is next to the dome and not to the tank.
    bool isBesideDome(const RyGePoint3d& p) const { return (p - sphere.centre).dotProduct(axis_) >= 0.0; }

    PrimitiveShapesNS::Sphere sphere;

private:
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new SphereShape(sphere); }

    /// Moves everything until the points lie nearest. Answers the sum of their squared distances, infinite
    /// when that fails.
    double refine(const RyGePoint3d* points, std::size_t count);
    /// From the middle of the dome or of the tank next to `p`.
    RyGeVector3d outwardsAt(const RyGePoint3d& p) const;

    /// From the tank to the dome, a unit vector; zero for a ball.
    RyGeVector3d axis_ = {0.0, 0.0, 0.0};
};

}  // namespace Norvane::Ko::detail
