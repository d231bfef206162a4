#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "norvane/Export.h"
#include "norvane/api/Progress.h"
#include "norvane/api/Records.h"

class KNNBase;

namespace Norvane::Ko {

class PCDataBase;
class Progress;
namespace detail {
struct TemporaryPoints;
}

/// What a host attaches to a point, and what the LiDAR operations write about it.
struct PCPoint {
    Point3d position;
    std::uint32_t value = 0;
    float heightAboveGround = 0.0F;
    float intensity = 0.0F;
    /// 2 ground, 8 not ground after ground filtering.
    std::uint8_t classCode = 0;
    std::uint32_t word = 0;
};

/// The host's name for point data that `PCDataFactory` made. It owns nothing: copies name the same data, and
/// destroying a handle leaves the data alive.
class NORVANE_API PCDataHandle {
public:
    const PCDataBase* getImp() const { return imp_; }

    /// These answer 0 or (0, 0, 0) while the handle is empty.
    std::size_t size() const;
    Point3d pointAt(std::size_t i) const;
    /// Corners of the bounding box, (0, 0, 0) before the data is prepared.
    Point3d getMinPoint() const;
    Point3d getMaxPoint() const;
    /// Mean distance of a point to its `k` nearest points, itself among them, estimated from `samples`
    /// points. What options call the mean point spacing is this for a `k` of 5 with buildings, terrain and
    /// picked surfaces, of 6 with `DetectCylinders`, and of 10 with planes, sections and roads.
    double getDensity(std::size_t samples, std::size_t k) const;

    /// The data point nearest to `q` among those that don't coincide with it; (-1, -1, -1) when there is
    /// none.
    Point3d getNearestPoint(const Point3d& q) const;

private:
    friend class PCDataFactory;
    friend PCDataBase* GetPCData(PCDataHandle& handle);
    friend PCDataBase* GetPreparedPCData(PCDataHandle& handle, Progress& progress, bool orient, std::size_t k,
                                         bool plainPlaneFit);

    PCDataBase* imp_ = nullptr;
};

/// Takes the points of a cloud that is too large for memory, in as many pieces as the host likes, and keeps
/// them in a temporary file.
class NORVANE_API PCDataPointReader {
public:
    PCDataPointReader();
    virtual ~PCDataPointReader();
    PCDataPointReader(const PCDataPointReader&) = delete;
    PCDataPointReader& operator=(const PCDataPointReader&) = delete;

    /// When the disk is full, the call that makes data of the points reports it.
    virtual void appendPoints(const std::vector<Point3d>& points);

private:
    friend class PCDataFactory;
    std::unique_ptr<detail::TemporaryPoints> points_;
};

/// Creates and destroys the data behind handles. A handle that still names data must be destroyed before it
/// is filled again.
class NORVANE_API PCDataFactory {
public:
    static PCDataFactory& getFactory();

    /// Point data with everything the host already knows about it. Only `points` is required. Leave out
    /// points with a coordinate that isn't finite, or lies beyond 1e50: most operations refuse data with such
    /// a point, and so does `prepare`.
    ///
    /// `normals` count only when there is one per point; they may have any length, and be no numbers where a
    /// point has none. An `index` must answer positions in `points`; a `KNNProducer` is deleted with the
    /// data, or at once when preparing it fails, any other index stays the host's and must outlive it. When
    /// it refuses the number of neighbours that an operation needs, the data goes on with an index of its
    /// own. `values`, `intensities`, `classes` and `words` fill the records of the points and hold one entry
    /// per point.
    ///
    /// `prepare` finds neighbours and normals at once instead of at the first operation that needs them.
    ///
    /// Operations bear noise of one point spacing, `SegmentPoints` of half of it. Average denser scans first,
    /// in cells of 4 standard deviations, or 2 to 3 of the steps to which a depth camera rounds distances.
    virtual ErrorCode initializePCData(PCDataHandle& handle, const std::vector<Point3d>* points,
                                       const std::vector<Vector3d>* normals, const KNNBase* index,
                                       const std::vector<std::uint32_t>* values,
                                       const std::vector<unsigned char>* intensities,
                                       const std::vector<unsigned char>* classes,
                                       const std::vector<unsigned char>* words, bool prepare,
                                       IProgressCallback* callback);
    virtual ErrorCode initializePCData(PCDataHandle& handle, const std::vector<PCPoint>& records,
                                       bool prepare, IProgressCallback* callback);
    /// Point data on disk, for the points that `reader` was given; the reader isn't needed afterwards. The
    /// points are numbered anew, so that neighbours have numbers close together. Such data has normals and
    /// nearest neighbours, but no curvatures and no neighbours within a radius, which some operations ask
    /// for.
    ///
    /// `name` tells the data of a host apart: it is that of the files "name.node" and "name.leaf" in the
    /// temporary folder, which remain unless another user has files of that name there. `InvalidInput` when
    /// it can't be a file name, `FileOpenError` when files can't be created in the folder, Failed when the
    /// disk is full, when a coordinate isn't finite and without points, which the reader takes only when it
    /// finds the folder. The flag has no effect.
    virtual ErrorCode initializePCData(PCDataHandle& handle, PCDataPointReader& reader, const char* name,
                                       bool, IProgressCallback* callback);
    virtual ErrorCode initializePCData(PCDataHandle& handle, const std::vector<Point3d>& points, bool prepare,
                                       IProgressCallback* callback);

    /// Destroys the data and empties the handle. Copies of the handle must not be used any more.
    virtual void destroyPCData(PCDataHandle& handle);

protected:
    PCDataFactory() = default;
    ~PCDataFactory() = default;
};

/// Destroys the data of a handle at the end of a scope.
class NORVANE_API ScopeDataHandle {
public:
    explicit ScopeDataHandle(PCDataHandle& handle) : handle_(&handle) {}
    ~ScopeDataHandle() { PCDataFactory::getFactory().destroyPCData(*handle_); }
    ScopeDataHandle(const ScopeDataHandle&) = delete;
    ScopeDataHandle& operator=(const ScopeDataHandle&) = delete;

private:
    PCDataHandle* handle_;
};

/// The interface through which every operation reads point data. Indices run from 0 to `size()` - 1.
class NORVANE_API PCDataBase {
public:
    virtual ~PCDataBase() = default;

    virtual std::size_t size() const = 0;
    /// Past the end, data in memory throws `std::out_of_range` and data on disk answers (0, 0, 0).
    virtual Point3d pointAt(std::size_t i) const = 0;
    virtual std::vector<Point3d>& getPoints() = 0;
    /// The writable record of a point. The records are built on first use.
    virtual PCPoint& getPCPoint(std::size_t i) = 0;
    /// The same for reading, also through `PCDataHandle::getImp`.
    const PCPoint& getPCPoint(std::size_t i) const { return const_cast<PCDataBase*>(this)->getPCPoint(i); }

    /// Estimates the normals first when there are none.
    virtual std::vector<Vector3d>& getNormals() = 0;
    virtual bool hasNormals() const = 0;
    /// Whether the normals all point to the same side of their surface.
    virtual bool isNormalOriented() const = 0;
    /// The zero vector while there are no normals.
    virtual Vector3d normalAt(std::size_t i) const = 0;
    virtual bool hasFitResiduals() const = 0;
    /// How far the neighbourhood of a point is from flat: the smallest eigenvalue of its scatter.
    virtual double fitResidualAt(std::size_t i) const = 0;

    /// How many neighbours the index answers.
    virtual std::size_t getK() const = 0;
    virtual bool buildIndex(std::size_t k) = 0;
    virtual bool isIndexBuilt() const = 0;
    /// Neighbours come nearest first. With `includeSelf` false the nearest one, usually `q` itself, is left
    /// out.
    virtual bool getKNN(const Point3d& q, std::vector<std::size_t>& out, bool includeSelf) = 0;
    /// The neighbours of point `i` without itself. Where a scanner set its points so close along lines that
    /// the nearest ones all lie in one, some are points on the next lines.
    virtual bool getKNNOfIndex(std::size_t i, std::vector<std::size_t>& out) = 0;
    /// All points within `radius` of point `i` without itself.
    virtual bool getRadiusNeighbours(std::size_t i, double radius, std::vector<std::size_t>& out) = 0;
    /// The nearest point that doesn't coincide with `q`; all bits set when there is none.
    virtual std::size_t getNearestPointIndex(const Point3d& q) = 0;

    virtual bool computeCurvatures() = 0;
    virtual bool hasCurvatures() const = 0;
    /// Principal curvatures at a point, in 1 / unit of length, the algebraically larger and the smaller one.
    /// Positive where the surface bends towards the normals, once these are oriented; before that the side is
    /// open, and differs from point to point.
    virtual double maxCurvatureAt(std::size_t i) const = 0;
    virtual double minCurvatureAt(std::size_t i) const = 0;

    /// The bounding box, and a power of ten made from its shortest side and the number of points.
    virtual bool hasBounds() const = 0;
    virtual double getInverseScale() const = 0;
    virtual double getScale() const = 0;
    virtual double getMaxExtent() const = 0;
    virtual const Point3d& getMinPoint() const = 0;
    virtual const Point3d& getMaxPoint() const = 0;

    /// Whether bounds, neighbour index and normals exist.
    virtual bool isPrepared() const = 0;
    /// Mean point spacing, see `PCDataHandle::getDensity`. The same data gives the same answer at every call.
    virtual double getDensity(std::size_t samples, std::size_t k) = 0;
};

}  // namespace Norvane::Ko
