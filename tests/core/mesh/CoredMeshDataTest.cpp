/*
 * Stores points and triangles with flags, then reads them back twice to show that resetIterator
 * starts both sequences again and that reading does not use them up.
 */
#include "norvane/core/mesh/CoredMeshData.h"

#include <gtest/gtest.h>

namespace {

TEST(CoredVectorMeshData, GivesBackWhatItTook)
{
    CoredVectorMeshData mesh;
    EXPECT_EQ(mesh.addOutOfCorePoint({1, 2, 3}), 0);
    EXPECT_EQ(mesh.addOutOfCorePoint({4, 5, 6}), 1);
    EXPECT_EQ(mesh.addTriangle({3, 5, 7}, 5), 0);
    EXPECT_EQ(mesh.addTriangle({0, 0, 0}, 0), 1);
    EXPECT_EQ(mesh.outOfCorePointCount(), 2);
    EXPECT_EQ(mesh.triangleCount(), 2);

    for (int pass = 0; pass < 2; ++pass) {
        Point3D<float> p;
        TriangleIndex t = {};
        int flags = -1;
        ASSERT_EQ(mesh.nextOutOfCorePoint(p), 1);
        EXPECT_EQ(p, (Point3D<float>{1, 2, 3}));
        ASSERT_EQ(mesh.nextTriangle(t, flags), 1);
        EXPECT_EQ(t, (TriangleIndex{3, 5, 7}));
        EXPECT_EQ(flags, 5);
        ASSERT_EQ(mesh.nextTriangle(t, flags), 1);
        EXPECT_EQ(t, (TriangleIndex{0, 0, 0}));
        EXPECT_EQ(flags, 0);

        // Points and triangles are read at separate positions: the triangles end here while the
        // second point is still to come. A result of 0 means the end, 1 an item.
        EXPECT_EQ(mesh.nextTriangle(t, flags), 0);
        ASSERT_EQ(mesh.nextOutOfCorePoint(p), 1);
        EXPECT_EQ(mesh.nextOutOfCorePoint(p), 0);
        EXPECT_EQ(p, (Point3D<float>{4, 5, 6})) << "the end leaves the point alone";
        mesh.resetIterator();
    }
}

}  // namespace
