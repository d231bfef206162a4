#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Slices.h"
#include "norvane/core/numeric/PlaneFrame.h"
#include "norvane/core/progress/Progress.h"

/// Cuts point data with one plane or with a series of parallel ones. Keeps the sections of the last single
/// slice and of the last series.
class NORVANE_API SlicingHandler {
public:
    using PCDataBase = Norvane::Ko::PCDataBase;
    using Progress = Norvane::Ko::Progress;
    using ErrorCode = Norvane::Ko::ErrorCode;
    using SliceType = Norvane::Ko::SliceType;

    /// One slice through `point`. Failed when the slab around the plane, or one half of it for an
    /// intersection, holds no point; InvalidInput for a normal without direction.
    ErrorCode SlicingPointCloud_Single(PCDataBase& data, const RyGePoint3d& point, const RyGeVector3d& normal,
                                       Progress& progress, SliceType type);

    /// `count` slices of the points within a box, the first through `point`, each `spacing` farther along the
    /// normal. Slices without points leave no section. InvalidInput for a normal without direction, Failed
    /// for an empty box and for points that all coincide.
    ErrorCode SlicingPointCloud_Multiple(PCDataBase& data, const RyGePoint3d& minCorner,
                                         const RyGePoint3d& maxCorner, const RyGePoint3d& point,
                                         const RyGeVector3d& normal, double spacing, std::size_t count,
                                         Progress& progress, SliceType type);

    /// The same for all points.
    ErrorCode SlicingPointCloud_Multiple(PCDataBase& data, const RyGePoint3d& point,
                                         const RyGeVector3d& normal, double spacing, std::size_t count,
                                         Progress& progress, SliceType type);

    /// Appends the indices of all points on or above the first plane and on or below the second. Failed when
    /// `out` is empty in the end.
    static ErrorCode GetPointsBetween(PCDataBase& data, const RyGePoint3d& fromPoint,
                                      const RyGeVector3d& fromNormal, const RyGePoint3d& toPoint,
                                      const RyGeVector3d& toNormal, std::vector<std::size_t>& out,
                                      Progress& progress);

    /// The same among the points that were sliced last, which must still be there. InvalidInput before any
    /// slicing.
    ErrorCode GetPointsBetween(const RyGePoint3d& fromPoint, const RyGeVector3d& fromNormal,
                               const RyGePoint3d& toPoint, const RyGeVector3d& toNormal,
                               std::vector<std::size_t>& out, Progress& progress) const;

    /// Appends the points of a slab around a plane, as thick as `width`, at least 30, times the mean point
    /// spacing.
    static ErrorCode GetPointsAround(PCDataBase& data, const RyGePoint3d& point, const RyGeVector3d& normal,
                                     double width, std::vector<RyGePoint3d>& out, Progress& progress);

    /// The section of the last single slice, in the coordinates of its frame and in space.
    const Norvane::Ko::detail::PlaneFrame& GetFrame() const { return frame_; }
    /// The axes of that frame and its normal: the columns of a 3 x 3 matrix, row by row.
    const double* GetTransformMatrix() const { return transform_.data(); }
    const std::vector<RyGePoint2d>& GetPointsOnPlane_2D() const { return pointsOnPlane2d_; }
    const std::vector<RyGePoint3d>& GetPointsOnPlane_3D() const { return pointsOnPlane3d_; }

    /// The same for the last series, one for each slice that holds points.
    const std::vector<Norvane::Ko::detail::PlaneFrame>& GetMultiFrames() const { return multiFrames_; }
    const std::vector<std::vector<RyGePoint2d>>& GetPointsOnMultiPlane_2D() const
    {
        return pointsOnMultiPlane2d_;
    }
    const std::vector<std::vector<RyGePoint3d>>& GetPointsOnMultiPlane_3D() const
    {
        return pointsOnMultiPlane3d_;
    }

    /// Always empty.
    const std::vector<RyGePoint3d>& GetCorrPoints() const { return corrPoints_; }

private:
    PCDataBase* data_ = nullptr;
    Norvane::Ko::detail::PlaneFrame frame_;
    std::array<double, 9> transform_ = {0, 1, 0, 1, 0, 0, 0, 0, 1};
    std::vector<RyGePoint2d> pointsOnPlane2d_;
    std::vector<RyGePoint3d> pointsOnPlane3d_;
    std::vector<Norvane::Ko::detail::PlaneFrame> multiFrames_;
    std::vector<std::vector<RyGePoint2d>> pointsOnMultiPlane2d_;
    std::vector<std::vector<RyGePoint3d>> pointsOnMultiPlane3d_;
    std::vector<RyGePoint3d> corrPoints_;
};
