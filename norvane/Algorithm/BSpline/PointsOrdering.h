#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "norvane/Algorithm/BSpline/OrderingGrid.h"
#include "norvane/Export.h"
#include "norvane/geometry/kernel/Vectors.h"

/// Puts scattered points along a curve in order, from one end of the curve to the other. The points may form
/// a band a few spacings wide, and the curve may be closed.
class NORVANE_API PointsOrdering {
public:
    /// The points must outlive the ordering.
    explicit PointsOrdering(const std::vector<RyGePoint2d>& points) : input_(&points) {}
    explicit PointsOrdering(std::vector<RyGePoint2d>&&) = delete;
    /// Orders the points in their best-fit plane.
    explicit PointsOrdering(const std::vector<RyGePoint3d>& points);

    /// How many nearest neighbours decide the size of a grid cell: 5 at first and for values below 1. A cell
    /// should be as wide as the band, so a noisy one needs more.
    void SetGridCoeff(int count) { gridCoefficient_ = count > 0 ? count : defaultGridCoefficient; }

    /// Always true. Points that all coincide, a single one and ones that are not finite give an empty order.
    bool Order();
    /// Another way for thin curves without gaps: pulls the points onto the curve and walks from one to the
    /// next. The grid stays as it is. False, and nothing changes, without points that are all finite.
    bool MLSOrdering();

    /// One point for each step along the curve; null before an ordering. The list belongs to the caller, who
    /// deletes it: neither this object nor a copy does, and each ordering makes a new list.
    std::vector<RyGePoint2d>* GetOrderedPoint() const { return ordered_; }
    /// The points pulled onto the curve; null before `MLSOrdering`.
    const std::vector<RyGePoint2d>* GetThinnedPoint() const { return thinned_ ? &*thinned_ : nullptr; }
    bool IsCurveClosed() const { return closed_; }
    /// Whether the order of the last `Order` leads past nearly all points. Otherwise a gap between them ended
    /// it, and wider cells may help.
    bool IsComplete() const;

    /// The best-fit plane of points in space; zero for points of a plane.
    const RyGeVector3d& GetPlaneNormal() const { return planeNormal_; }
    const RyGeVector3d& GetPlaneCenter() const { return planeCentre_; }

    /// The grid of the last `Order`: the points in its cells, row by row, and the way along the curve.
    double GetGridStep() const { return grid_.step; }
    int GetGridX() const { return grid_.gridX; }
    int GetGridY() const { return grid_.gridY; }
    const RyGePoint2d& GetMinPoint() const { return grid_.minPoint; }
    const std::vector<std::vector<std::size_t>>& GetGridSets() const { return grid_.sets; }
    const std::vector<Norvane::Ko::detail::GridStatus>& GetGridStatus() const { return grid_.status; }
    const std::vector<Norvane::Ko::detail::SubGrid>& GetSubGrids() const { return subGrids_; }

private:
    static constexpr int defaultGridCoefficient = 5;

    const std::vector<RyGePoint2d>& points() const { return input_ != nullptr ? *input_ : projected_; }

    /// The caller's points; null when the projected ones count.
    const std::vector<RyGePoint2d>* input_ = nullptr;
    std::vector<RyGePoint2d> projected_;
    RyGeVector3d planeNormal_, planeCentre_;
    int gridCoefficient_ = defaultGridCoefficient;

    Norvane::Ko::detail::OrderingGrid grid_;
    std::vector<Norvane::Ko::detail::SubGrid> subGrids_;
    std::optional<std::vector<RyGePoint2d>> thinned_;
    std::vector<RyGePoint2d>* ordered_ = nullptr;
    bool closed_ = false;
};
