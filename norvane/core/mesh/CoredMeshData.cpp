/*
 * Stores triangles with the pool of each corner folded into the sign of its index, and unfolds it
 * again on reading. Points and triangles have separate read positions, which resetIterator puts
 * back together; adding doesn't move them.
 */
#include "norvane/core/mesh/CoredMeshData.h"

void CoredVectorMeshData::resetIterator()
{
    nextPoint_ = 0;
    nextTriangle_ = 0;
}

int CoredVectorMeshData::addOutOfCorePoint(const Point3D<float>& p)
{
    outOfCorePoints_.push_back(p);
    return outOfCorePointCount() - 1;
}

int CoredVectorMeshData::addTriangle(const TriangleIndex& t, const int& inCoreFlags)
{
    TriangleIndex stored = t;
    for (int corner = 0; corner < 3; ++corner) {
        // The complement, unlike a minus sign, also marks index 0, as -1. Corners {4, 0, 7} with
        // flags 5 are stored as {4, -1, 7}.
        if ((inCoreFlags & 1 << corner) == 0) stored[corner] = ~t[corner];
    }
    triangles_.push_back(stored);
    return triangleCount() - 1;
}

int CoredVectorMeshData::nextOutOfCorePoint(Point3D<float>& p)
{
    if (nextPoint_ == outOfCorePoints_.size()) return 0;
    p = outOfCorePoints_[nextPoint_++];
    return 1;
}

int CoredVectorMeshData::nextTriangle(TriangleIndex& t, int& inCoreFlags)
{
    // Cleared even when no triangle is left, while `t` then keeps its value.
    inCoreFlags = 0;
    if (nextTriangle_ == triangles_.size()) return 0;
    t = triangles_[nextTriangle_++];
    for (int corner = 0; corner < 3; ++corner) {
        if (t[corner] < 0)
            t[corner] = ~t[corner];
        else
            inCoreFlags |= 1 << corner;
    }
    return 1;
}

int CoredVectorMeshData::outOfCorePointCount()
{
    return static_cast<int>(outOfCorePoints_.size());
}

int CoredVectorMeshData::triangleCount()
{
    return static_cast<int>(triangles_.size());
}
