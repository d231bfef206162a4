/*
 * Measures how far points and their normals are from a cone, and refits the cone through
 * ConeFitting.
 */
#include "norvane/Algorithm/PrimitiveShape/ConePrimitive.h"

#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/ConeFitting.h"

double ConePrimitive::SignedDistance(const RyGePoint3d& p) const
{
    const RyGeVector3d v = p - shape.apex;
    const double height = v.dotProduct(shape.axis);
    const double radius = (v - height * shape.axis).length();
    // Heights on the cone's side of the apex are negative, so both terms cancel on the surface:
    // for a half angle of 30 degrees, radius 1.155 at height -2 gives 1 - 1 = 0. Inside, the
    // result is negative.
    return radius * shape.cosHalfAngle + height * shape.sinHalfAngle;
}

double ConePrimitive::NormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n) const
{
    const RyGeVector3d v = p - shape.apex;
    const RyGeVector3d outward = (v - v.dotProduct(shape.axis) * shape.axis).normalized();
    return (shape.cosHalfAngle * outward + shape.axialNormalPart).dotProduct(n);
}

void ConePrimitive::DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                               std::pair<double, double>* out) const
{
    *out = {std::abs(SignedDistance(p)), NormalDeviation(p, n)};
}

bool ConePrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                             bool range)
{
    ConeFitting fitter;
    fitter.SetData(points, normals, count);
    // An earlier fit serves as the start unless Init refuses its angle. When refining it fails,
    // Fit isn't tried, and shape stays as it was.
    const bool success = fitted && fitter.Init(shape) ? fitter.FaithfulFitting() : fitter.Fit();
    if (!success || (range && !fitter.EstimateRange())) return false;
    shape = fitter.GetCone();
    return true;
}
