#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/data/DataBounds.h"
#include "norvane/core/data/ScannedSurface.h"
#include "norvane/core/data/SurfaceNoise.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/neighbours/ScanLines.h"
#include "norvane/core/progress/Progress.h"
#include "norvane/geometry/kernel/Vectors.h"

class KNNProducer;

namespace Norvane::Ko {

/// What a host may know about its points besides their positions: see `PCDataFactory`.
struct KnownPointData {
    const std::vector<Vector3d>* normals = nullptr;
    const KNNBase* index = nullptr;
    const std::vector<std::uint32_t>* values = nullptr;
    const std::vector<unsigned char>* intensities = nullptr;
    const std::vector<unsigned char>* classes = nullptr;
    const std::vector<unsigned char>* words = nullptr;
};

/// Point data in memory. What derives from the points is found when it is first needed, and kept. Algorithms
/// also wrap parts of a cloud in it.
class PCDataDefault final : public PCDataBase {
public:
    explicit PCDataDefault(std::vector<Point3d> points);
    explicit PCDataDefault(const std::vector<PCPoint>& records);
    /// Every channel of `known` must hold a value for each point.
    PCDataDefault(std::vector<Point3d> points, const KnownPointData& known);
    ~PCDataDefault() override;

    /// Finds bounds, neighbour index and normals, as far as they are missing. `orient` turns the normals to
    /// one side of their surface, `plainPlaneFit` weighs all neighbours of a point alike.
    ErrorCode prepare(Progress& progress, bool orient, std::size_t k, bool plainPlaneFit);
    /// The same with 10 neighbours, but where the points scatter more widely than they lie apart, normals
    /// come from as many as that takes.
    ErrorCode prepare(Progress& progress, bool orient);
    /// Whether normals came from as many neighbours as a caller chose.
    bool hasChosenNormals() const { return hasChosenNormals_; }
    /// How the points scatter about their surfaces.
    detail::SurfaceNoise surfaceNoise();

    std::size_t size() const override { return points_.size(); }
    Point3d pointAt(std::size_t i) const override { return points_.at(i); }
    std::vector<Point3d>& getPoints() override { return points_; }
    PCPoint& getPCPoint(std::size_t i) override;

    std::vector<Vector3d>& getNormals() override;
    bool hasNormals() const override { return !normals_.empty(); }
    bool isNormalOriented() const override { return normalsOriented_; }
    Vector3d normalAt(std::size_t i) const override { return hasNormals() ? normals_.at(i) : Vector3d{}; }
    bool hasFitResiduals() const override { return !residuals_.empty(); }
    double fitResidualAt(std::size_t i) const override { return i < residuals_.size() ? residuals_[i] : 0.0; }

    std::size_t getK() const override { return k_; }
    bool buildIndex(std::size_t k) override;
    bool isIndexBuilt() const override { return indexBuilt_; }
    /// Whether the neighbours come from an index that the host made.
    bool hasHostIndex() const { return index_ != nullptr && ownIndex() == nullptr; }
    bool getKNN(const Point3d& q, std::vector<std::size_t>& out, bool includeSelf) override;
    /// Where a scanner set its points so close along lines that all nearest neighbours lie in one, the
    /// farthest give way to points on the next lines, once there are normals.
    bool getKNNOfIndex(std::size_t i, std::vector<std::size_t>& out) override;
    /// The same without points on other lines than the nearest ones.
    bool getNearestOfIndex(std::size_t i, std::vector<std::size_t>& out);
    bool getRadiusNeighbours(std::size_t i, double radius, std::vector<std::size_t>& out) override;
    std::size_t getNearestPointIndex(const Point3d& q) override;
    /// Replaces `found` by the `count` points nearest to `q`, nearest first. The index of a host takes `q`
    /// for one of them.
    void findNearest(const RyGePoint3d& q, std::size_t count, std::vector<RyGePoint3d>& found);
    /// The indices of all points in the order in which queries about all of them run fastest.
    std::vector<std::size_t> spatialOrder() const;

    /// `valueOf`(i) for every point i; nothing when cancelled. Points that coincide share one call: thousands
    /// in one place, where scanners put what they missed, would each find all the others around them.
    template <class ValueOf>
    auto valueOfEachPlace(Progress& progress, const ValueOf& valueOf) const
    {
        std::vector<std::invoke_result_t<ValueOf, std::size_t>> values(size());
        ProgressTicker ticker(progress, size());
        std::size_t done = 0, previous = size();
        for (const std::size_t i : spatialOrder()) {
            if (ticker.tick(done++)) return decltype(values)();
            const bool isNewPlace =
                previous == size() || ToRyGePoint3d(points_[i]) != ToRyGePoint3d(points_[previous]);
            values[i] = isNewPlace ? valueOf(i) : values[previous];
            previous = i;
        }
        return values;
    }

    bool computeCurvatures() override;
    bool hasCurvatures() const override { return !curvatures_.empty(); }
    /// -1 while there are no curvatures.
    double maxCurvatureAt(std::size_t i) const override { return curvaturesAt(i).max; }
    double minCurvatureAt(std::size_t i) const override { return curvaturesAt(i).min; }

    bool hasBounds() const override { return hasBounds_; }
    double getInverseScale() const override { return bounds_.inverseScale; }
    double getScale() const override { return bounds_.scale; }
    double getMaxExtent() const override { return bounds_.maxExtent(); }
    const Point3d& getMinPoint() const override { return bounds_.low; }
    const Point3d& getMaxPoint() const override { return bounds_.high; }

    bool isPrepared() const override { return hasBounds_ && indexBuilt_ && hasNormals(); }
    double getDensity(std::size_t samples, std::size_t k) override;

private:
    struct OrientationInput;
    struct Neighbourhood;
    class PlaneFitter;

    bool computeBounds();
    void setK(std::size_t k);
    ErrorCode buildKnnIndex(Progress& progress);
    bool hasIndex();
    KNNProducer* ownIndex() const;
    detail::Curvatures curvaturesAt(std::size_t i) const;
    double surfaceSpacing();
    bool needsNormals(bool oriented) const { return !hasNormals() || (oriented && !normalsOriented_); }
    std::size_t neighboursForNormals();
    ErrorCode prepareBase(Progress& progress, std::size_t k);
    ErrorCode estimateNormals(Progress& progress, bool orient, bool plainPlaneFit,
                              std::size_t neighbourCount);
    ErrorCode orientNormals(Progress& progress, OrientationInput& input);

    std::vector<Point3d> points_;
    std::vector<PCPoint> records_;

    std::size_t k_ = 1;
    std::unique_ptr<KNNBase> index_;
    /// Whether the index answers `k_` neighbours.
    bool indexBuilt_ = false;
    /// What `getKNNOfIndex` answers of the lines next to that of each point; nothing for other scans.
    std::vector<detail::NeighboursOnNextLines> onNextLines_;

    detail::DataBounds bounds_;
    bool hasBounds_ = false;

    std::vector<Vector3d> normals_;
    std::vector<double> residuals_;
    bool normalsOriented_ = false;
    bool hasChosenNormals_ = false;
    std::vector<detail::Curvatures> curvatures_;
};

}  // namespace Norvane::Ko
