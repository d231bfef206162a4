#pragma once

#include <span>
#include <utility>

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// An elbow together with the straight pipes at its ends, which it joins without an edge. Where it ends shows
/// only in the fit of all three: a torus alone runs on into the pipes and gets too wide.
class ElbowPrimitive final : public Primitive {
public:
    /// Starts from a torus near these points. Fits end when they change by less than about the share
    /// `tolerance`.
    ElbowPrimitive(const PrimitiveShapesNS::Torus& torus, std::span<const RyGePoint3d> points,
                   double tolerance);

    std::size_t Identifier() const override { return torusKind; }
    std::size_t RequiredSamples() const override { return 9; }
    Primitive* Clone() const override { return new ElbowPrimitive(*this); }
    void DistanceAndNormalDeviation(const RyGePoint3d& p, const RyGeVector3d& n,
                                    std::pair<double, double>* out) const override;
    double SignedDistance(const RyGePoint3d& p) const override;

    /// Whether `p` is next to the elbow and not to one of its pipes.
    bool isBesideElbow(const RyGePoint3d& p) const;

    PrimitiveShapesNS::Torus torus;

private:
    bool ShapeFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                  bool range) override;
    PrimitiveShape* CloneShape() const override { return new TorusShape(torus); }

    /// Of a point, seen along the axis: its angle about the centre, from the middle of the elbow.
    double angleOf(const RyGePoint3d& p) const;
    /// From the centre of the torus to the middle of the pipe or elbow next to `p`, a unit vector.
    RyGeVector3d outwardsAt(const RyGePoint3d& p) const;

    /// From the centre to the middle of the elbow, a unit vector, and how far it turns to either side.
    RyGeVector3d middle_;
    double before_ = 0.0, after_ = 0.0;
    double tolerance_;
};

}  // namespace Norvane::Ko::detail
