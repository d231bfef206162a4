#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Which principal directions of the surface an estimate reads.
enum class PrincipalDirSelection { SmallerCurvature = 0, LargerCurvature = 1 };

/// Base of the fitters of curved surfaces: the points and their normals, and the order of a fit.
///
/// A fitter serves one fit: `SetData`, an estimate, its refinement, then the results are read.
class NORVANE_API QuadricFitting {
public:
    virtual ~QuadricFitting() = default;

    /// Estimates the surface and refines the estimate.
    virtual bool Fit() { return InitialEstimate() && FaithfulFitting(); }
    virtual bool InitialEstimate() { return false; }
    virtual bool FaithfulFitting() { return false; }

    /// Borrows the points and their unit normals; without normals they are estimated when a fit needs them.
    bool SetData(const RyGePoint3d* points, const RyGeVector3d* normals, std::size_t count, int = 1);

    /// The quadric c0 x^2 + c1 y^2 + c2 z^2 + 2 c3 yz + 2 c4 xz + 2 c5 xy + 2 c6 x + 2 c7 y + 2 c8 z + c9 = 0
    /// with |c| = 1 whose left side is smallest at the points. Bring points far from the origin near it
    /// first.
    bool AlgebraicFit(double& smallestEigenvalue, double coefficients[10]) const;

    /// That quadric as e0 u^2 + e1 v^2 + e2 w^2 + `constant` = 0 about its centre; u, v and w are the
    /// coordinates along the columns of `rotation`. False when it doesn't cross the first axis, and for
    /// paraboloids, which have no centre. That of a cylinder may lie anywhere on its axis.
    static bool ConvertToStandardEqu(const double coefficients[10], int, double eigenvalues[3],
                                     double& constant, double rotation[9], double centre[3]);

protected:
    std::span<const RyGePoint3d> points() const { return points_; }
    /// One unit normal per point, or zero vectors when they can't be estimated.
    std::span<const RyGeVector3d> normals();

    /// Whether a refinement has succeeded on this data.
    bool fitted = false;

private:
    std::span<const RyGePoint3d> points_;
    std::span<const RyGeVector3d> givenNormals_;
    std::vector<RyGeVector3d> estimatedNormals_;
};
