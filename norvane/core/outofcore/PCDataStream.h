#pragma once

#include <cstddef>
#include <vector>

#include "norvane/api/PointData.h"
#include "norvane/core/data/DataBounds.h"
#include "norvane/core/data/SurfaceNoise.h"
#include "norvane/core/outofcore/KdTree.h"
#include "norvane/core/outofcore/NeighbourPageCache.h"
#include "norvane/core/outofcore/PageCache.h"
#include "norvane/core/outofcore/Stream.h"
#include "norvane/core/outofcore/TemporaryPoints.h"

/// Point data that stays on disk: a tree to find neighbours, and a record with the normal of each point.
/// Points are numbered in the order of the tree's leaves, not in that in which they came. An object that
/// wasn't built has no points.
class PCDataStream final : public Norvane::Ko::PCDataBase {
    using ErrorCode = Norvane::Ko::ErrorCode;
    using PCPoint = Norvane::Ko::PCPoint;
    using Point3d = Norvane::Ko::Point3d;
    using PointData = Norvane::Ko::PointData;
    using Vector3d = Norvane::Ko::Vector3d;

public:
    /// Call it once. The tree remains in the working directory under `name`.
    ErrorCode build(Norvane::Ko::detail::TemporaryPoints& points, const char* name,
                    Norvane::Ko::Progress& progress);

    /// How the points scatter about their surfaces.
    const Norvane::Ko::detail::SurfaceNoise& surfaceNoise() const { return noise_; }

    std::size_t size() const override { return records_.size(); }
    /// Zeros past the end, here and for the normals and residuals.
    Point3d pointAt(std::size_t i) const override { return recordAt(i).position; }
    std::vector<Point3d>& getPoints() override;
    PCPoint& getPCPoint(std::size_t i) override;

    std::vector<Vector3d>& getNormals() override;
    // Normals and residuals are there from the start. These tell whether a preparation made them.
    bool hasNormals() const override { return false; }
    bool isNormalOriented() const override { return false; }
    Vector3d normalAt(std::size_t i) const override { return recordAt(i).normal; }
    bool hasFitResiduals() const override { return false; }
    double fitResidualAt(std::size_t i) const override { return recordAt(i).residual; }

    std::size_t getK() const override { return neighbourCount; }
    bool buildIndex(std::size_t) override { return false; }
    bool isIndexBuilt() const override { return false; }
    /// Without points that coincide with `q`, unless `includeSelf`.
    bool getKNN(const Point3d& q, std::vector<std::size_t>& out, bool includeSelf) override;
    bool getKNNOfIndex(std::size_t i, std::vector<std::size_t>& out) override;
    bool getRadiusNeighbours(std::size_t, double, std::vector<std::size_t>&) override { return false; }
    std::size_t getNearestPointIndex(const Point3d& q) override;
    /// Replaces `found` by the `count` points nearest to `q`, nearest first.
    void findNearest(const RyGePoint3d& q, std::size_t count, std::vector<RyGePoint3d>& found);

    bool computeCurvatures() override { return false; }
    bool hasCurvatures() const override { return false; }
    double maxCurvatureAt(std::size_t) const override { return -1.0; }
    double minCurvatureAt(std::size_t) const override { return -1.0; }

    bool hasBounds() const override { return size() > 0; }
    double getInverseScale() const override { return bounds_.inverseScale; }
    double getScale() const override { return bounds_.scale; }
    double getMaxExtent() const override { return bounds_.maxExtent(); }
    const Point3d& getMinPoint() const override { return bounds_.low; }
    const Point3d& getMaxPoint() const override { return bounds_.high; }

    bool isPrepared() const override { return false; }
    double getDensity(std::size_t samples, std::size_t k) override;

private:
    static constexpr std::size_t neighbourCount = Norvane::Ko::detail::DiskNeighbourhood::neighbourCount;

    Norvane::Ko::detail::SurfaceNoise estimateNoise(Norvane::Ko::detail::TemporaryPoints& points);
    ErrorCode writeRecords(Norvane::Ko::Progress& progress, std::vector<bool>& inScanLine);
    /// Valid until the next call.
    const PointData& recordAt(std::size_t i) const;
    template <class Value>
    std::vector<Value>& collect(Value PointData::* field, std::vector<Value>& values);

    Norvane::Ko::KdTree tree_;
    Norvane::Ko::detail::NeighbourPageCache neighbours_;
    Norvane::Ko::detail::DataBounds bounds_;
    Norvane::Ko::detail::SurfaceNoise noise_;

    // Reading moves records between the file and the memory.
    mutable Norvane::Ko::Stream<Norvane::Ko::PointHead, PointData> records_;
    mutable Norvane::Ko::detail::PageCache<std::vector<PointData>> blocks_;

    // All of the points in memory, for those who ask for it.
    std::vector<Point3d> points_;
    std::vector<Vector3d> normals_;
    std::vector<PCPoint> pcPoints_;

    /// Of the last query; kept for its memory.
    std::vector<Norvane::Ko::KdPoint> found_;
};
