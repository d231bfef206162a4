/*
 * Leaves out the points at the origin when more than one lies there, counting them before it
 * copies the rest.
 */
#include "norvane/Algorithm/plane/ScanHits.h"

#include "norvane/core/data/PointAccess.h"

namespace Norvane::Ko::detail {

std::size_t CountHits(PCDataBase& data)
{
    const PointAccess points(data);
    std::size_t atOrigin = 0;
    for (std::size_t i = 0; i < points.size(); ++i)
        atOrigin += points[i] == RyGeOrigin3d;
    // Of 100 points, 5 at the origin leave 95, but a single one there counts as a hit.
    return points.size() - (atOrigin > 1 ? atOrigin : 0);
}

std::vector<RyGePoint3d> HitsOf(PCDataBase& data)
{
    const PointAccess points(data);
    const std::size_t count = CountHits(data);
    std::vector<RyGePoint3d> hits;
    hits.reserve(count);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const RyGePoint3d p = points[i];
        if (count == points.size() || !(p == RyGeOrigin3d)) hits.push_back(p);
    }
    return hits;
}

}  // namespace Norvane::Ko::detail
