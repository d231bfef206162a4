#pragma once

#include <vector>

#include "norvane/Export.h"
#include "norvane/geometry/planes/RyGeImpPlanarEnt.h"

/// The least-squares plane of points, with the tolerances that decide whether points are flat, whether one
/// lies on a plane and whether two planes are the same.
class NORVANE_API TangentPlane {
public:
    TangentPlane() = default;
    explicit TangentPlane(const std::vector<RyGePoint3d>& points) { UpdatePlane(points); }
    TangentPlane(const RyGePoint3d& centre, const RyGeVector3d& normal) : centre_(centre), normal_(normal) {}

    /// Points are flat when they are off their plane by less than `flatness`. Equal planes are less than
    /// `offset` apart, and their unit normals differ by no more than `onPlane`, which is also the largest
    /// distance of a point on a plane. Each is 0.1 at first.
    void SetTols(double flatness, double offset, double onPlane);

    const RyGePoint3d& GetCenter() const { return centre_; }
    const RyGeVector3d& GetNormal() const { return normal_; }
    /// Root of the mean squared distance of the points from the plane at the last fit; 1 before any.
    double GetMeanSquareError() const { return error_; }

    void SetCenter(const RyGePoint3d& centre) { centre_ = centre; }
    void SetNormal(const RyGeVector3d& normal) { normal_ = normal; }
    void ResetCenter() { centre_ = {}; }
    void ResetNormal() { normal_ = {1, 0, 0}; }

    /// The mean of the points, (0, 0, 0) without any.
    static void CalculateCenter(const std::vector<RyGePoint3d>& points, RyGePoint3d& centre);
    /// The unit normal, of either sign, of the plane through `centre` that fits best. Stays as it is without
    /// points.
    static void CalculateNormal(const std::vector<RyGePoint3d>& points, const RyGePoint3d& centre,
                                RyGeVector3d& normal);

    /// Fits the plane to the points.
    void UpdatePlane(const std::vector<RyGePoint3d>& points);
    /// The same; tells whether the points are flat.
    bool ExtractPlane(const std::vector<RyGePoint3d>& points);
    bool CheckPlanarity(const std::vector<RyGePoint3d>& points) { return ExtractPlane(points); }

    bool IsOn(const RyGePlane& plane, const RyGePoint3d& point) const { return plane.isOn(point, onPlane_); }
    /// Whether the other plane is the same, whichever side its normal points to.
    bool IsEaqualTo(const TangentPlane& other) const;
    /// Distance of `p` from the plane, positive on the side to which the normal points.
    double SignDistance(const RyGePoint3d& p) const { return (p - centre_).dotProduct(normal_); }

private:
    double MeanSquareError(const std::vector<RyGePoint3d>& points) const;

    RyGePoint3d centre_;
    RyGeVector3d normal_;
    double error_ = 1.0;
    RyGeTol onPlane_ = {0.1, 0.1};
    double offset_ = 0.1;
    double flatness_ = 0.1;
};
