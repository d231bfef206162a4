#pragma once

#include <vector>

#include "norvane/Algorithm/profile/ProfileJoints.h"
#include "norvane/Export.h"
#include "norvane/api/Profiles.h"
#include "norvane/core/numeric/PlaneFrame.h"

/// Rebuilds a planar profile from points as a chain of lines and arcs, and keeps the last one. A copy has
/// pieces of its own.
class NORVANE_API ProfileReconHandler {
public:
    using PlaneFrame = Norvane::Ko::detail::PlaneFrame;

    ProfileReconHandler() = default;
    ProfileReconHandler(const ProfileReconHandler& other);
    ProfileReconHandler(ProfileReconHandler&&) = default;
    ProfileReconHandler& operator=(const ProfileReconHandler& other)
    {
        return *this = ProfileReconHandler(other);
    }
    ProfileReconHandler& operator=(ProfileReconHandler&&) = default;
    ~ProfileReconHandler() = default;

    /// Points in the coordinates of `frame`. Failed for no points, for points that are no numbers or all
    /// coincide, and when the pieces couldn't be joined; what was found until then stays.
    Norvane::Ko::ErrorCode Reconstruct(std::vector<RyGePoint2d> points, const PlaneFrame& frame,
                                       const Norvane::Ko::ProfileReconOption& option);
    /// Points near a plane, which is fitted to them.
    Norvane::Ko::ErrorCode Reconstruct(const std::vector<RyGePoint3d>& points,
                                       const Norvane::Ko::ProfileReconOption& option);

    /// Replaces the points by the centroids of the cells of a grid a fifth as wide as their spacing, row by
    /// row. False, with the points unchanged, for fewer than two points and for points that all coincide.
    ///
    /// Where that takes over a million cells, they are wider, up to some three spacings or as wide as the
    /// noise, which costs bends of long curves, unless `mayCoarsen` is false.
    static bool UnifyPoints(std::vector<RyGePoint2d>& points, bool mayCoarsen = true);

    const PlaneFrame& GetPlaneFrame() const { return frame_; }
    /// The plane's unit normal, and the place of its point (0, 0).
    const RyGeVector3d& GetProfilePlaneNormal() const { return frame_.w; }
    RyGeVector3d GetProfilePlaneCenter() const { return frame_.origin.asVector(); }
    /// The points of each smooth stretch, and the unit normals of the profile there.
    const std::vector<std::vector<RyGePoint3d>>& GetClusters() const { return clusters_; }
    const std::vector<std::vector<RyGeVector3d>>& GetPntNormals() const { return pointNormals_; }
    const std::vector<RyGePoint3d>& GetSmoothedPoints() const { return smoothedPoints_; }
    /// The pieces, then the connectors between them.
    const Norvane::Ko::detail::CurveList& GetReconstructCurves() const { return curves_; }
    /// The chains of pieces: which end of which piece follows which.
    const std::vector<std::vector<Norvane::Ko::detail::PieceEnd>>& GetCurveSequences() const
    {
        return sequences_;
    }

private:
    /// `UnifyPoints` for points of this spacing, which is 0 where each came many times.
    static bool ThinOnGrid(std::vector<RyGePoint2d>& points, double spacing, bool mayCoarsen);

    PlaneFrame frame_;
    std::vector<std::vector<RyGePoint3d>> clusters_;
    std::vector<std::vector<RyGeVector3d>> pointNormals_;
    std::vector<RyGePoint3d> smoothedPoints_;
    Norvane::Ko::detail::CurveList curves_;
    std::vector<std::vector<Norvane::Ko::detail::PieceEnd>> sequences_;
};
