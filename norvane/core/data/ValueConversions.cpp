/*
 * Converts whole vectors by applying the single-value converters of the header to each element.
 * Order and length are kept, and an empty vector gives an empty one.
 */
#include "norvane/core/data/ValueConversions.h"

#include <algorithm>

namespace Norvane::Ko {

namespace {

// `To` and `From` are deduced from the converter passed in. The result is sized first, so `To`
// needs a default constructor.
template <class To, class From>
std::vector<To> ConvertAll(const std::vector<From>& values, To (*convert)(const From&))
{
    std::vector<To> result(values.size());
    std::transform(values.begin(), values.end(), result.begin(), convert);
    return result;
}

}  // namespace

std::vector<Point3d> ToPoint3dVector(const std::vector<RyGePoint3d>& points)
{
    return ConvertAll(points, ToPoint3d);
}

std::vector<RyGePoint3d> ToRyGePoint3dVector(const std::vector<Point3d>& points)
{
    return ConvertAll(points, ToRyGePoint3d);
}

std::vector<RyGeVector3d> ToRyGeVector3dVector(const std::vector<Vector3d>& vectors)
{
    return ConvertAll(vectors, ToRyGeVector3d);
}

std::vector<Point2d> ToPoint2dVector(const std::vector<RyGePoint2d>& points)
{
    return ConvertAll(points, ToPoint2d);
}

}  // namespace Norvane::Ko
