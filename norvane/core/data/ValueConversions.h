/*
 * Copies coordinates between the two families of types, field by field and without scaling. The
 * vector versions return new vectors, so later changes to the source don't reach them.
 */
#pragma once

#include <vector>

#include "norvane/api/Records.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko {

/// Between the records that hosts see and the geometry types that algorithms use.
inline Point3d ToPoint3d(const RyGePoint3d& p)
{
    return {p.x, p.y, p.z};
}
inline Vector3d ToVector3d(const RyGeVector3d& v)
{
    return {v.x, v.y, v.z};
}
inline Point2d ToPoint2d(const RyGePoint2d& p)
{
    return {p.x, p.y};
}
// The braces refuse narrowing: if a target field became smaller than its source, this would stop
// compiling instead of losing digits.
inline RyGePoint3d ToRyGePoint3d(const Point3d& p)
{
    return {p.x, p.y, p.z};
}
inline RyGeVector3d ToRyGeVector3d(const Vector3d& v)
{
    return {v.x, v.y, v.z};
}
inline RyGePoint2d ToRyGePoint2d(const Point2d& p)
{
    return {p.x, p.y};
}

std::vector<Point3d> ToPoint3dVector(const std::vector<RyGePoint3d>& points);
std::vector<RyGePoint3d> ToRyGePoint3dVector(const std::vector<Point3d>& points);
std::vector<RyGeVector3d> ToRyGeVector3dVector(const std::vector<Vector3d>& vectors);
std::vector<Point2d> ToPoint2dVector(const std::vector<RyGePoint2d>& points);

}  // namespace Norvane::Ko
