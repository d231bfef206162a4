/*
 * Measures points and normals against a sphere and refits it. The first fit estimates the sphere,
 * later ones refine the shape held here, which a failed fit leaves unchanged.
 */
#include "norvane/Algorithm/PrimitiveShape/SpherePrimitive.h"

#include <cmath>

#include "norvane/Algorithm/PrimitiveShape/SphereFitting.h"

using namespace Norvane::Ko;

double SpherePrimitive::SignedDistance(const RyGePoint3d& p) const
{
    // Positive outside the sphere, negative inside.
    return p.distanceTo(shape.centre) - shape.radius;
}

double SpherePrimitive::NormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n) const
{
    return (p - shape.centre).normalized().dotProduct(n);
}

void SpherePrimitive::DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                                 std::pair<double, double>* out) const
{
    const RyGeVector3d v = p - shape.centre;
    // The length is rounded to single precision before the radius is taken off. At the centre the
    // product stands undivided, which avoids a division by zero.
    const double length = static_cast<float>(v.length()), product = v.dotProduct(n);
    *out = {std::abs(length - shape.radius), length > 0.0 ? product / length : product};
}

bool SpherePrimitive::ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                               bool)
{
    SphereFitting fitter;
    fitter.SetData(points, normals, count);
    fitter.initial = shape;
    // With `fitted` set, the current shape is the start and no estimate is made.
    const bool success =
        fitted ? fitter.FaithfulFittingWithProgress(DummyProgress::instance()) == ErrorCode::Success
               : fitter.Fit();
    if (success) shape = fitter.sphere;
    return success;
}
