#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "norvane/Algorithm/PrimitiveShape/Primitive.h"
#include "norvane/Algorithm/PrimitiveShape/SurfaceGrowing.h"
#include "norvane/api/PointData.h"
#include "norvane/core/progress/Progress.h"

/// One of the surfaces that the points around a seed may lie on.
struct CandidateShape {
    /// Holds the fitted surface.
    Primitive* prototype;
    /// Sum of the distances of the points: the smallest is the best.
    double score;
};

/// Follows connected surfaces of several kinds through a scan, such as the pieces and elbows of a pipe: from
/// the first one to those that touch it or go on behind a gap, and so on.
class QuadricSegment {
public:
    /// Surfaces of at most `minSupport` points take their points, but are not told.
    QuadricSegment(const Norvane::Ko::detail::SurfaceTolerance& tolerance, std::size_t minSupport)
        : tolerance_(tolerance), minSupport_(minSupport)
    {
    }

    /// Adds a kind of surface to look for. The prototype is fitted in place; it stays the caller's.
    void AddPrimitive(Primitive* prototype) { prototypes_.push_back(prototype); }

    /// The surfaces, of which the first is that around point `seed` if there is one; otherwise the search
    /// starts at random points. The data must have neighbours and normals. What was found before `progress`
    /// is cancelled counts.
    std::vector<std::unique_ptr<PrimitiveShape>> Detect(Norvane::Ko::PCDataBase& data, std::size_t seed,
                                                        Norvane::Ko::Progress& progress);

private:
    std::vector<CandidateShape> GenerateCandidates(const Norvane::Ko::detail::SurfaceRegion& sample) const;
    bool GrowCandidate(Norvane::Ko::detail::FreePoints& points, std::size_t seed,
                       const Norvane::Ko::detail::SurfaceRegion& sample, Primitive& surface,
                       Norvane::Ko::detail::GrowingRegion& region,
                       const Norvane::Ko::Progress& progress) const;

    Norvane::Ko::detail::SurfaceTolerance tolerance_;
    std::size_t minSupport_;
    bool isNoisy_ = false;
    std::vector<Primitive*> prototypes_;
};
