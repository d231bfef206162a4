#pragma once

#include <vector>

#include "norvane/Algorithm/plane/PlaneInfo.h"
#include "norvane/Export.h"

namespace Norvane::Ko {

class Progress;

}  // namespace Norvane::Ko

/// Turns a scan into the planes of a polyhedron and the edges in which they meet.
class NORVANE_API PolyhedronModeler {
public:
    /// Replaces `planes` and `edges`; each plane also gets the edges that are its own and, if the option says
    /// so, its rim.
    ///
    /// With rims, Success when at least one plane got its rim. Without, `InvalidInput` when there is a single
    /// plane and `Failed` when no planes meet: both lists hold what was found all the same. `Failed` also for
    /// data without planes, `InvalidInput` for null and for fewer than 4 points.
    static Norvane::Ko::ErrorCode PolyhedronRecon(Norvane::Ko::PCDataBase* data,
                                                  std::vector<Norvane::Ko::PlaneInfo>& planes,
                                                  std::vector<Norvane::Ko::LineInterval>& edges,
                                                  const Norvane::Ko::AutoPlaneOption& option,
                                                  Norvane::Ko::Progress& progress);
};
