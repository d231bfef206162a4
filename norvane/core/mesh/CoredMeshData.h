#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "norvane/Export.h"

template <class Real>
struct Point3D {
    Real x{}, y{}, z{};
    friend bool operator==(const Point3D&, const Point3D&) = default;
};

/// The vertices of a triangle, counted from 0.
using TriangleIndex = std::array<std::int32_t, 3>;

/// Takes a triangle mesh piece by piece and gives it back. Its vertices come from two pools: those that the
/// caller keeps in `inCorePoints`, and those that it adds one by one.
class NORVANE_API CoredMeshData {
public:
    virtual ~CoredMeshData() = default;

    /// Starts reading again, points and triangles.
    virtual void resetIterator() = 0;
    /// Both answer the index of what they added.
    virtual int addOutOfCorePoint(const Point3D<float>& p) = 0;
    /// Bits 0, 1 and 2 of `inCoreFlags` say which corners refer to `inCorePoints`. Indices aren't negative.
    virtual int addTriangle(const TriangleIndex& t, const int& inCoreFlags) = 0;
    /// Both answer 1, or 0 when there is no next one.
    virtual int nextOutOfCorePoint(Point3D<float>& p) = 0;
    virtual int nextTriangle(TriangleIndex& t, int& inCoreFlags) = 0;
    virtual int outOfCorePointCount() = 0;
    virtual int triangleCount() = 0;

    std::vector<Point3D<float>> inCorePoints;
};

/// Keeps the whole mesh in memory.
class NORVANE_API CoredVectorMeshData : public CoredMeshData {
public:
    void resetIterator() override;
    int addOutOfCorePoint(const Point3D<float>& p) override;
    int addTriangle(const TriangleIndex& t, const int& inCoreFlags) override;
    int nextOutOfCorePoint(Point3D<float>& p) override;
    int nextTriangle(TriangleIndex& t, int& inCoreFlags) override;
    int outOfCorePointCount() override;
    int triangleCount() override;

private:
    std::vector<Point3D<float>> outOfCorePoints_;
    /// A corner that refers to an out-of-core point holds the complement of its index, which is negative.
    std::vector<TriangleIndex> triangles_;
    std::size_t nextPoint_ = 0;
    std::size_t nextTriangle_ = 0;
};
