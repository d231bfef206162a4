/*
 * Measures points against a torus in the plane through the axis and the point, where the tube is a
 * circle at the major radius. Fitting is handed to `TorusFitting`, which refines the present shape
 * if there is one and estimates a start otherwise.
 */
#include "norvane/Algorithm/PrimitiveShape/TorusPrimitive.h"

#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/TorusFitting.h"

double TorusPrimitive::SignedDistance(const RyGePoint3d& p) const
{
    const RyGeVector3d v = p - shape.centre;
    const double height = v.dotProduct(shape.axis);
    const double off = (v - height * shape.axis).length() - shape.majorRadius;
    // Negative inside the tube: with radii 5 and 1, a point 5.5 from the axis at height 0 gives
    // -0.5.
    return std::sqrt(off * off + height * height) - shape.minorRadius;
}

void TorusPrimitive::DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                                std::pair<double, double>* out) const
{
    const RyGeVector3d v = p - shape.centre;
    const double height = v.dotProduct(shape.axis);
    const RyGeVector3d across = v - height * shape.axis;
    const double off = across.length() - shape.majorRadius;
    const double fromTubeCentre = std::sqrt(off * off + height * height);
    const double product = (off * across.normalized() + height * shape.axis).dotProduct(n);
    *out = {std::abs(fromTubeCentre - shape.minorRadius),
            fromTubeCentre > 0.0 ? product / fromTubeCentre : 0.0};
}

bool TorusPrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                              bool range)
{
    TorusFitting fitter;
    fitter.SetData(points, normals, count);
    const bool success = fitted ? fitter.Init(shape) && fitter.FaithfulFitting() : fitter.Fit();
    if (!success) return false;
    if (range) fitter.EstimateRange();
    // Reached only on success, so a failed fit keeps the old shape; a failed range doesn't count
    // as failure.
    shape = fitter.GetTorus();
    return true;
}
