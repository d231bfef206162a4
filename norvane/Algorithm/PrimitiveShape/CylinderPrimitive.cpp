/*
 * Measures points against a cylinder and runs the fitter for it. LSFit goes through ShapeFit,
 * which refines the present shape once `fitted` is set and otherwise estimates an axis first;
 * LSFit_SmallSet starts afresh each time. Both overwrite `shape` only after a successful fit and
 * then return a new object, otherwise null.
 */
#include "norvane/Algorithm/PrimitiveShape/CylinderPrimitive.h"

#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/CylinderFitting.h"

void CylinderPrimitive::DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                                   std::pair<double, double>* out) const
{
    const RyGeVector3d v = p - shape.axisPoint, across = v - v.dotProduct(shape.axis) * shape.axis;
    // On the axis itself `across` has no direction, so the product isn't divided by its length.
    const double length = across.length(), product = across.dotProduct(n);
    *out = {std::abs(length - shape.radius), length > 0.0 ? product / length : product};
}

double CylinderPrimitive::SignedDistance(const RyGePoint3d& p) const
{
    const RyGeVector3d v = p - shape.axisPoint;
    const auto height = static_cast<float>(v.dotProduct(shape.axis));
    // Negative inside. Height and distance are rounded to float, so the result can differ from
    // DistanceAndNormalDeviation beyond about seven digits.
    return static_cast<float>((v - height * shape.axis).length()) - shape.radius;
}

Primitive* CylinderPrimitive::LSFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                                    bool range)
{
    constexpr double nominalLength = 5.0;
    if (!ShapeFit(points, count, normals, range)) return nullptr;
    fitted = true;
    if (!range) shape.length = nominalLength;
    return new CylinderPrimitive(shape);
}

bool CylinderPrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                                 bool range)
{
    CylinderFitting fitter;
    fitter.SetData(points, normals, count);
    if (fitted) {
        fitter.initial = shape;
        if (!fitter.Refine()) return false;
    } else if (!fitter.Estimate(initType_) || !fitter.FaithfulFitting()) {
        return false;
    }
    // A range that can't be found doesn't fail the fit.
    if (range) fitter.EstimateRange();
    shape = fitter.cylinder;
    return true;
}

PrimitiveShape* CylinderPrimitive::LSFit_SmallSet(const RyGePoint3d* points, std::size_t count,
                                                  const RyGeVector3d* normals, bool)
{
    CylinderFitting fitter;
    fitter.SetData(points, normals, count);
    if (!fitter.Estimate(initType_) || !fitter.FaithfulFitting_SmallSet()) return nullptr;
    shape = fitter.cylinder;
    fitted = true;
    return CloneShape();
}
