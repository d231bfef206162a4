#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/PickedSurface.h"
#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"
#include "norvane/api/PointData.h"
#include "norvane/api/Shapes.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

/// How far a point may lie from a surface, as a length: what the option says, but not less than noise takes
/// the points.
float DistanceTolerance(PCDataBase& data, const QuadricOption& option);

}  // namespace Norvane::Ko::detail

/// Which surfaces to look for, and how.
struct QSDetectSetup {
    /// The kind of surface. It is fitted in place, and never deleted.
    Primitive* prototype = nullptr;
    QSPropagateOptions options;
    /// How many points around a seed make the first guess at the surface.
    std::size_t sampleSize = 100;
};

/// Grows a surface from one point of a scan over all its neighbours that lie on it. The data must have
/// neighbours and normals.
class QuadricSurfacePropagate {
public:
    explicit QuadricSurfacePropagate(const QSDetectSetup& setup)
        : prototype_(setup.prototype), options_(setup.options), sampleSize_(setup.sampleSize)
    {
    }

    /// The surface on which point `seed` lies. Failed when there is none of this kind, InvalidInput for null.
    Norvane::Ko::ErrorCode Propagate(Norvane::Ko::PCDataBase* data, std::size_t seed,
                                     std::unique_ptr<PrimitiveShape>& shape, Norvane::Ko::Progress& progress);
    /// The points around the seed from which `Propagate` let the surface grow.
    const Norvane::Ko::detail::SurfaceRegion& start() const { return start_; }
    /// The points of the last surface that has grown.
    const Norvane::Ko::detail::SurfaceRegion& region() const { return region_; }

    /// Appends the cylinders of a scan that no other surface fits clearly better, each of more than 300
    /// points, until hardly any points are left or nothing grows any more. Other kinds of surfaces take
    /// their points, but are not told. Seeds are drawn at random.
    static Norvane::Ko::ErrorCode DetectAll(const QSDetectSetup& setup, Norvane::Ko::PCDataBase* data,
                                            std::vector<std::unique_ptr<PrimitiveShape>>& shapes,
                                            Norvane::Ko::Progress& progress);

private:
    using ErrorCode = Norvane::Ko::ErrorCode;
    using FreePoints = Norvane::Ko::detail::FreePoints;
    using Progress = Norvane::Ko::Progress;

    bool FindInitialShape(FreePoints& points, std::size_t seed,
                          const Norvane::Ko::detail::SurfaceTolerance& tolerance, const Progress& progress);
    std::unique_ptr<PrimitiveShape> GrowFrom(FreePoints& points,
                                             const Norvane::Ko::detail::SurfaceStart& start,
                                             const Norvane::Ko::detail::SurfaceTolerance& tolerance,
                                             const Progress& progress);
    std::unique_ptr<PrimitiveShape> Grow(FreePoints& points, std::size_t seed, const Progress& progress);

    Primitive* prototype_;
    QSPropagateOptions options_;
    std::size_t sampleSize_;
    Norvane::Ko::detail::GrowingRegion region_;
    Norvane::Ko::detail::SurfaceRegion start_;
};
