/*
 * Lets a sphere be measured, copied and refitted through the general `Primitive` interface, so
 * that code which grows surfaces needn't know its kind.
 */
#pragma once

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"

class NORVANE_API SpherePrimitive final : public Primitive {
public:
    SpherePrimitive() = default;
    explicit SpherePrimitive(const PrimitiveShapesNS::Sphere& fittedShape) : shape(fittedShape)
    {
        // Makes the next fit refine this shape instead of estimating one from the points.
        fitted = true;
    }

    std::size_t Identifier() const override { return sphereKind; }
    std::size_t RequiredSamples() const override { return 3; }
    // The caller owns the copy and can refit it without changing this sphere.
    Primitive* Clone() const override { return new SpherePrimitive(*this); }
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override;
    double SignedDistance(const RyGePoint3d& p) const override;

    /// The product of the unit normal `n` with the surface's on the side of `p`.
    double NormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n) const;

    // Both the answer of the last successful fit and the start of the next one.
    PrimitiveShapesNS::Sphere shape;

private:
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new SphereShape(shape); }
};
