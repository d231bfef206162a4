#pragma once

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"

class NORVANE_API ConePrimitive final : public Primitive {
public:
    ConePrimitive() = default;
    explicit ConePrimitive(const PrimitiveShapesNS::Cone& fittedShape) : shape(fittedShape) { fitted = true; }

    std::size_t Identifier() const override { return coneKind; }
    std::size_t RequiredSamples() const override { return 3; }
    Primitive* Clone() const override { return new ConePrimitive(*this); }
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override;
    /// Beyond the apex the surface counts as if it went on straight.
    double SignedDistance(const RyGePoint3d& p) const override;

    /// The product of the unit normal `n` with the surface's on the side of `p`.
    double NormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n) const;

    PrimitiveShapesNS::Cone shape;

private:
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new ConeShape(shape); }
};
