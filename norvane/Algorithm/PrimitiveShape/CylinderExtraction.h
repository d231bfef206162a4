#pragma once

#include <cstddef>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/GaussMapping.h"
#include "norvane/Algorithm/PrimitiveShape/PrimitiveShapes.h"
#include "norvane/Export.h"
#include "norvane/api/Shapes.h"

/// Points of one surface and their normals, one each.
struct PointRegion {
    std::vector<RyGePoint3d> points;
    std::vector<RyGeVector3d> normals;
};

/// Finds one cylinder, or several that run in different directions, among points with normals: first the
/// direction of each axis, then a circle among the points seen along it.
class NORVANE_API CylinderExtraction {
public:
    std::size_t NumOfInstance() const { return instanceCount_; }
    /// How many cylinders to find, one to begin with. Several are found among fewer than 1,000 points only.
    void SetNumOfInstance(int count) { instanceCount_ = static_cast<std::size_t>(count); }
    Norvane::Ko::CircleFittingType GetCircleFittingType() const { return circleFittingType_; }
    /// How the circle is found, by least squares to begin with; for several cylinders that means `Robust`.
    void SetCircleFittingType(Norvane::Ko::CircleFittingType type) { circleFittingType_ = type; }

    // Kept for hosts that set them; the extraction reads none of them.
    Norvane::Ko::MetricType GetMetricType() const { return metricType_; }
    void SetMetricType(Norvane::Ko::MetricType type) { metricType_ = type; }
    double GetOutlierDistRatio() const { return outlierDistRatio_; }
    void SetOutlierDistRatio(const double& ratio) { outlierDistRatio_ = ratio; }
    void SetOptimizeOption(bool) {}

    /// Replaces `cylinders` by those found, the one with the most normals first. Failed when there is none.
    Norvane::Ko::ErrorCode Extract(const std::vector<RyGePoint3d>& points,
                                   const std::vector<RyGeVector3d>& normals, Norvane::Ko::Progress& progress);
    void CleanUp() { cylinders.clear(); }

    /// Without the covered part of the turn; the axis point is the middle of the length.
    std::vector<PrimitiveShapesNS::Cylinder> cylinders;

    /// The first cylinder. False when there is none.
    bool GetEstimatedParam(double& radius, double& azimuth, double& polarAngle, double& length,
                           RyGePoint3d& axisPoint) const;
    /// All cylinders, one entry each in every list. False when there is none.
    bool GetMultiEstimatedParam(std::vector<double>& radii, std::vector<double>& azimuths,
                                std::vector<double>& polarAngles, std::vector<double>& lengths,
                                std::vector<RyGePoint3d>& axisPoints) const;
    /// The part of the turn about the first cylinder that the points cover. False, with a whole turn, when
    /// there is no cylinder or the points lie on none.
    bool EstimateArcRange(const std::vector<RyGePoint3d>& points, double& start, double& end) const;
    /// Whether the normals of a region turn far enough round the first cylinder, a third of a half turn, and
    /// its length and radius lie within the limits.
    bool TestCylindricality(const PointRegion& region, double minLength, double minRadius,
                            double maxRadius) const;

private:
    using Points = std::vector<RyGePoint3d>;
    using Normals = std::vector<RyGeVector3d>;

    Norvane::Ko::ErrorCode ExtractSingle(const Points& points, const Normals& normals,
                                         Norvane::Ko::Progress& progress);
    Norvane::Ko::ErrorCode ExtractMultiple(const Points& points, const Normals& normals,
                                           Norvane::Ko::Progress& progress);
    /// False when the points, seen along the axis, lie on no circle.
    bool DetectCircle(const Points& points, const RyGeVector3d& axis, const Norvane::Ko::Progress& progress);

    std::size_t instanceCount_ = 1;
    Norvane::Ko::CircleFittingType circleFittingType_ = Norvane::Ko::CircleFittingType::Algebraic;
    Norvane::Ko::MetricType metricType_{1};
    double outlierDistRatio_ = 0.01;
};
