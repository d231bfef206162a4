/*
 * Keeps a plane as a point and a normal and measures other points against it by dot products. The
 * fits inherited from the base class reach `ShapeFit`, which replaces `shape`. Distances mean
 * something only after a successful fit or when a plane was given at construction.
 */
#pragma once

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"

/// Its fits never start from the plane it has.
class NORVANE_API PlanePrimitive final : public Primitive {
public:
    /// `method` says how fits with range describe the rim.
    explicit PlanePrimitive(Norvane::Ko::BoundaryMethod method = Norvane::Ko::BoundaryMethod::Grid)
        : method_(method)
    {
    }
    explicit PlanePrimitive(const PrimitiveShapesNS::Plane& fittedShape,
                            Norvane::Ko::BoundaryMethod method = Norvane::Ko::BoundaryMethod::Grid)
        : shape(fittedShape), method_(method)
    {
        fitted = true;
    }

    std::size_t Identifier() const override { return planeKind; }
    std::size_t RequiredSamples() const override { return 3; }
    // As a cosine, 1.0 leaves no angle, where the base class's 0.94 leaves about 20 degrees.
    double SurfaceAngleThreshold() const override { return 1.0; }
    Primitive* Clone() const override { return new PlanePrimitive(*this); }
    // The cosine keeps its sign: an opposite normal gives -1.
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override
    {
        *out = {SignedDistance(p), shape.normal.dotProduct(n)};
    }
    double SignedDistance(const RyGePoint3d& p) const override
    {
        // With normal (0, 0, 1) and point (0, 0, 2), a height of 5 gives 3 and a height of 1 gives
        // -1.
        return shape.normal.dotProduct(p - shape.point);
    }

    PrimitiveShapesNS::Plane shape;

private:
    /// Fails for points on a line.
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new PlaneShape(shape); }

    Norvane::Ko::BoundaryMethod method_;
};
