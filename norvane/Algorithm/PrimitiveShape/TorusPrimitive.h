/*
 * A torus as a primitive that can be measured against, fitted and copied, with its parameters open
 * in `shape`.
 */
#pragma once

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"

class NORVANE_API TorusPrimitive final : public Primitive {
public:
    TorusPrimitive() = default;
    explicit TorusPrimitive(const PrimitiveShapesNS::Torus& fittedShape) : shape(fittedShape)
    {
        /* Makes a later `ShapeFit` refine this shape instead of estimating one from nothing. */
        fitted = true;
    }

    std::size_t Identifier() const override { return torusKind; }
    std::size_t RequiredSamples() const override { return 4; }
    /* The new object isn't kept here, so the caller has to delete it. */
    Primitive* Clone() const override { return new TorusPrimitive(*this); }
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override;
    double SignedDistance(const RyGePoint3d& p) const override;

    PrimitiveShapesNS::Torus shape;

private:
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new TorusShape(shape); }
};
