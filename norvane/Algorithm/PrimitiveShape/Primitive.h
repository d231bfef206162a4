#pragma once

#include <cstddef>
#include <utility>

#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"

/// One surface that can be fitted to points and asked how well a point belongs to it. Detectors work on lists
/// of them without knowing their kinds.
///
/// Once fitted, a primitive starts its next fit from the surface it has; `Invalidate` makes it start afresh.
/// A fit that fails leaves it as it was. Whoever receives an object by pointer deletes it.
class NORVANE_API Primitive {
public:
    virtual ~Primitive() = default;

    /// What `Identifier` answers.
    enum Kind : std::size_t { planeKind = 2, sphereKind = 3, cylinderKind = 4, coneKind = 5, torusKind = 6 };

    virtual void Invalidate() { fitted = false; }
    /// The kind of surface, as a number that hosts know.
    virtual std::size_t Identifier() const = 0;
    /// The fewest points for which a fit is worth trying.
    virtual std::size_t RequiredSamples() const = 0;
    /// Cosine of the angle by which a point's normal may differ from the surface's.
    virtual double SurfaceAngleThreshold() const { return 0.94; }
    virtual Primitive* Clone() const = 0;

    /// Fits this primitive and answers a copy, null on failure. Without `normals` they are estimated as far
    /// as the fit needs them. `range` says whether to find out how much of the surface the points cover.
    virtual Primitive* LSFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                             bool range);
    /// The same, but answers the parameters only.
    virtual PrimitiveShape* LSFit2(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                                   bool range);

    /// Distance of `p` from the surface, signed only for planes, and the product of the unit normal `n` with
    /// that of the surface there.
    virtual void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                            std::pair<double, double>* out) const = 0;
    /// Negative inside closed surfaces.
    virtual double SignedDistance(const RyGePoint3d& p) const = 0;

    /// The fits without range.
    Primitive* FitPoints(const RyGePoint3d* points, const RyGeVector3d* normals, std::size_t count)
    {
        return LSFit(points, count, normals, false);
    }
    PrimitiveShape* FitShape(const RyGePoint3d* points, const RyGeVector3d* normals, std::size_t count)
    {
        return LSFit2(points, count, normals, false);
    }

    bool fitted = false;

private:
    /// Sets the parameters to those of the points; leaves them alone when it fails.
    virtual bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                          bool range) = 0;
    virtual PrimitiveShape* CloneShape() const = 0;
};
