// What the base of all curves declares and nobody has written yet. Whoever writes a body deletes it here; the
// file must be gone before this line of work joins `next`.
#include "norvane/geometry/curves/CurvePairs.h"

std::vector<std::unique_ptr<RyGeImpCurve3d>> RyGeImpCurve3d::getJoinedOffsetCurves(double,
                                                                                   const RyGeVector3d&,
                                                                                   OffsetCorner,
                                                                                   const RyGeTol&) const
{
    std::abort();
}
