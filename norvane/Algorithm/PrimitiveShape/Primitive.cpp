/*
 * Both fits run the subclass's `ShapeFit` and hand out a new object only when it succeeds;
 * otherwise they answer null and leave `fitted` alone.
 */
#include "norvane/Algorithm/PrimitiveShape/Primitive.h"

Primitive* Primitive::LSFit(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                            bool range)
{
    if (!ShapeFit(points, count, normals, range)) return nullptr;
    // Set before cloning, so that the copy counts as fitted too.
    fitted = true;
    return Clone();
}

PrimitiveShape* Primitive::LSFit2(const RyGePoint3d* points, std::size_t count, const RyGeVector3d* normals,
                                  bool range)
{
    if (!ShapeFit(points, count, normals, range)) return nullptr;
    fitted = true;
    return CloneShape();
}
