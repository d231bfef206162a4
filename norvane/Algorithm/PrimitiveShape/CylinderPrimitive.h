#pragma once

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/api/Shapes.h"

class NORVANE_API CylinderPrimitive final : public Primitive {
public:
    CylinderPrimitive() = default;
    explicit CylinderPrimitive(const PrimitiveShapesNS::Cylinder& fittedShape) : shape(fittedShape)
    {
        fitted = true;
    }

    std::size_t Identifier() const override { return cylinderKind; }
    std::size_t RequiredSamples() const override { return 2; }
    Primitive* Clone() const override { return new CylinderPrimitive(*this); }
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override;
    double SignedDistance(const RyGePoint3d& p) const override;

    /// How a fit that starts afresh finds its first axis.
    void SetInitType(Norvane::Ko::CynFitInitType type) { initType_ = type; }

    /// Without range the copy gets the length 5; `LSFit2` always measures it.
    Primitive* LSFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                     bool range) override;
    /// For few points: starts afresh and keeps the radius of the first estimate.
    PrimitiveShape* LSFit_SmallSet(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                                   bool = false);

    PrimitiveShapesNS::Cylinder shape;

private:
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new CylinderShape(shape); }

    Norvane::Ko::CynFitInitType initType_ = Norvane::Ko::CynFitInitType::GaussMap;
};
