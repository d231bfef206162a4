#pragma once

#include "norvane/geometry/kernel/SampleList.h"
#include "norvane/geometry/numeric/DoubleVector.h"

/// A volume of any dimension that encloses a piece of a curve, in one of three forms:
/// - a box from `lower` to `upper`;
/// - a parallelepiped: `lower` plus every edge times a factor in [0, 1], without `upper`;
/// - the point `lower`, without `upper` and edges.
/// Records of up to four coordinates and four edges need no heap storage.
struct BoundRecord {
    DoubleVector lower;
    DoubleVector upper;
    InlineArray<DoubleVector, 4> edges;

    int dimension() const { return lower.size(); }
    bool isBox() const { return !upper.isEmpty(); }

    /// Whether `p` lies inside: exactly for a box, within `tol` for a parallelepiped. A point record contains
    /// nothing.
    bool contains(const double* p, double tol) const;

    /// Whether the ray from `p` in the direction of the first coordinate meets this record.
    bool containsBySimplex(const DoubleVector& p, double tol) const;

    /// Whether no point lies in both records: exactly for two boxes, within `tol` otherwise.
    static bool isDisjoint(const BoundRecord& a, const BoundRecord& b, double tol);

    /// The square of the longest side or edge.
    double extentMeasure() const;

    /// Maps the record by `m`, without a translation. A box stays one under a diagonal matrix and becomes a
    /// parallelepiped under any other.
    void transformBy(const DoubleMatrix& m);
};

namespace Norvane::Ko::detail {

/// The point `p` of `n` coordinates.
void InitBoundRecordAsPoint(BoundRecord& r, int n, const double* p);
/// The box with the opposite corners `a` and `b`.
void InitBoundRecordAsBox(BoundRecord& r, int n, const double* a, const double* b);
/// The parallelepiped that the `m` edges span from `base`.
void InitBoundRecord(BoundRecord& r, int n, const double* base, int m, const double* const* edges);
void InitBoundRecordFromVectors(BoundRecord& r, const DoubleVector& base, int m, const DoubleVector* edges);

/// Encloses the curve of which the nodes from `first` to `last` are samples, `h` apart in the parameter, by a
/// parallelepiped along their principal axes; each edge is then lengthened by `grow` times itself at both
/// ends. False when the samples are too far apart to tell how the curve runs between them; more than 1000 are
/// always enough. Samples that are not finite are then left out.
bool ComputeOrientedBounds(const SampleList& list, int n, int first, int last, double h, BoundRecord& out,
                           double grow);

}  // namespace Norvane::Ko::detail
