/*
 * Loads small OBJ files, written by the tests themselves, and checks the triangles, the scaled
 * vertices, the messages on stderr and the PLY output. The fixture puts the files into a temporary
 * folder and loads them into one mesh, so a later load must replace what an earlier one left.
 * Vertices are numbered from 1 in GetVertex, but from 0 in the triangles that come back.
 */
#include "norvane/core/mesh/CReadObj.h"

#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <locale>
#include <string>
#include <vector>

#include "tests/support/TemporaryFolder.h"

namespace {

class CReadObjTest : public testing::Test {
protected:
    std::string write(const char* name, const std::string& text) const
    {
        // The stream is a temporary, so the file is closed at the end of this statement, before
        // anything reads it.
        std::ofstream(folder / name) << text;
        return folder / name;
    }
    bool load(const std::string& text) { return mesh.Load(write("mesh.obj", text).c_str()); }

    std::vector<std::array<int, 3>> triangles() const
    {
        std::vector<std::array<int, 3>> all(mesh.GetTriangleNum());
        for (int i = 0; i < mesh.GetTriangleNum(); ++i)
            mesh.GetTriangle(all[i][0], all[i][1], all[i][2], i);
        return all;
    }

    // Must be declared before the folder, which refers to its path.
    const TemporaryFolder temporary;
    const std::filesystem::path& folder = temporary.path();
    CReadObj mesh;
};

using Triangles = std::vector<std::array<int, 3>>;

TEST_F(CReadObjTest, ReadsFacesInEveryForm)
{
    struct Case {
        const char* what;
        std::string text;
        Triangles triangles;
    };
    // The first corner sets the form of its line, and reading stops where a corner differs: the 4
    // without a slash is dropped, and "1 2/9 3" leaves too few corners. Indices are only lowered
    // by 1, without a check against the 4 vertices, so the smallest int wraps round to the
    // largest. Group a, named twice, keeps the faces of both places together.
    const Case cases[] = {
        {"a fan around the first corner", "f 1 2 3 4\n", {{0, 1, 2}, {0, 2, 3}}},
        {"with texture", "f 1/9 2/9 3/9\n", {{0, 1, 2}}},
        {"with texture and normal", "f 1/9/8 2/9/8 3/9/8", {{0, 1, 2}}},
        {"with normal", "\tf  1//8 2//8 3//8 4//8\r\n", {{0, 1, 2}, {0, 2, 3}}},
        {"one form throughout", "f 1/9 2/9 3/9 4\nf 1 2/9 3\n", {{0, 1, 2}}},
        {"fewer than three corners", "f 1 2\nf\nf a b c\nf 1 2 x\n", {}},
        {"indices stay as they are", "f -1 7 -2147483648\n", {{-2, 6, 2147483647}}},
        {"faces in long comments", "# " + std::string(300, '-') + " f 1 2 3\n", {}},
        {"groups from last to first, then the faces before them",
         "f 1 1 1\ng a\nf 2 2 2\ng b\nf 3 3 3\ng a\nf 4 4 4\n",
         {{2, 2, 2}, {1, 1, 1}, {3, 3, 3}, {0, 0, 0}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_TRUE(load("v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nvn 0 0 1\nvt 0 0\ns off\n" + c.text));
        EXPECT_EQ(mesh.GetVertexNum(), 4);
        EXPECT_EQ(triangles(), c.triangles);
    }
}

TEST_F(CReadObjTest, FitsTheVerticesIntoACube)
{
    ASSERT_TRUE(load("v 0 0 0\nv +2 4.0 6e0\nf 1 2 1\n"));
    float x, y, z;
    // The centre (1, 2, 3) moves to the origin, and half of the longest side, 3, becomes 1. The
    // second vertex is therefore (1, 2, 3) / 3.
    mesh.GetVertex(x, y, z, 2);
    EXPECT_FLOAT_EQ(x, 1.0F / 3.0F);
    EXPECT_FLOAT_EQ(y, 2.0F / 3.0F);
    EXPECT_FLOAT_EQ(z, 1.0F);

    // Wherever it lies.
    for (const char* vertices :
         {"v -1 0 0\nv 1 0 0\n", "v 3 0 0\nv 5 0 0\n", "v -500010 0 0\nv -500000 0 0\n"})
    {
        SCOPED_TRACE(vertices);
        float box[6];
        ASSERT_TRUE(load(std::string(vertices) + "f 1 2 1\n"));
        mesh.GetMaxMin(box[0], box[1], box[2], box[3], box[4], box[5]);
        EXPECT_FLOAT_EQ(box[0], -1.0F);
        EXPECT_FLOAT_EQ(box[1], 1.0F);
        EXPECT_EQ(box[5], 0.0F);
    }

    ASSERT_TRUE(load("v 0 0 0\nv 0 0 0\nf 1 2 1\n")) << "a mesh without size stays where it is";
    mesh.GetVertex(x, y, z, 1);
    EXPECT_EQ(x, 0.0F);
    // The width of 6.2e38 is more than a float can hold, though both ends fit. Half of it is
    // 3.1e38, and y lies 1.55e38 from its centre, which gives 0.5.
    ASSERT_TRUE(load("v -3e38 0 0\nv 3.2e38 3.1e38 0\nf 1 2 1\n"));
    mesh.GetVertex(x, y, z, 2);
    EXPECT_FLOAT_EQ(x, 1.0F) << "the largest coordinates";
    EXPECT_FLOAT_EQ(y, 0.5F);
    for (const int outside : {0, 3, -1}) {
        // A value that must be overwritten: a vertex number out of range gives zeros.
        x = 7.0F;
        mesh.GetVertex(x, y, z, outside);
        EXPECT_EQ(x, 0.0F);
    }
}

TEST_F(CReadObjTest, AnUnreadableFileLeavesNothingLoaded)
{
    // Something has to be loaded first, or the count of 0 below would prove nothing.
    ASSERT_TRUE(load("v 0 0 0\n"));
    testing::internal::CaptureStderr();
    EXPECT_FALSE(load("v 0 0 0\nvp 1 2\n"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ObjFirstPass(): Unknown token \"vp\".\n");
    EXPECT_EQ(mesh.GetVertexNum(), 0);

    // Linux lets a folder be opened for reading and fails only at the read, but the message must
    // be the same.
    for (const std::filesystem::path& path : {folder / "missing.obj", folder}) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(mesh.Load(path.c_str()));
        EXPECT_EQ(testing::internal::GetCapturedStderr(),
                  "ObjReadFile() failed: can't open data file \"" + path.string() + "\".\n");
    }
    EXPECT_FALSE(mesh.Load(nullptr));
    EXPECT_FALSE(mesh.SaveAsPLY(L"/tmp/never-written.ply"));
}

TEST_F(CReadObjTest, LooksUpMaterialsOnlyBesideTheFile)
{
    write("colours.mtl", "newmtl red\nKd 1 0 0\n");
    testing::internal::CaptureStderr();
    std::filesystem::create_directory(folder / "sub");
    // A library named with a folder is not looked up, whether the path is relative or absolute.
    // The load still succeeds and only the material is reported, once for each of the two loads.
    write("sub/mesh.obj", "mtllib ../colours.mtl\nusemtl red\n");
    EXPECT_TRUE(mesh.Load((folder / "sub/mesh.obj").c_str()));
    EXPECT_TRUE(load("mtllib " + (folder / "colours.mtl").string() + "\nusemtl red\n"));
    const std::string notFound = "ObjFindMaterial():  can't find material \"red\".\n";
    EXPECT_EQ(testing::internal::GetCapturedStderr(), notFound + notFound);

    testing::internal::CaptureStderr();
    EXPECT_TRUE(load("mtllib colours.mtl\nusemtl red\nusemtl default\n"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

struct DecimalComma : std::numpunct<char> {
    char do_decimal_point() const override { return ','; }
};

TEST_F(CReadObjTest, WritesPlyInEveryLocale)
{
    // The locale takes ownership of the facet. Streams created from here on would write 0,25
    // unless they choose a locale of their own.
    const std::locale before = std::locale::global(std::locale(std::locale(), new DecimalComma));
    // A fatal check would leave the test here, and the decimal comma would stay in force for the
    // tests that follow.
    EXPECT_TRUE(load("v -1 0 0\nv 1 0 0\nv 0.125 -0.5 0\nf 1 2 3\n"));
    EXPECT_TRUE(mesh.SaveAsPLY((folder / "mesh.ply").wstring().c_str()));
    std::locale::global(before);

    std::ifstream file(folder / "mesh.ply");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}),
              "ply\n"
              "format ascii 1.0\n"
              "comment generated by CReadObj\n"
              "element vertex 3 \n"
              "property float x\n"
              "property float y\n"
              "property float z\n"
              "element face 1\n"
              "property list uchar int vertex_indices\n"
              "end_header\n"
              "-1.000000 0.250000 0.000000\n"
              "1.000000 0.250000 0.000000\n"
              "0.125000 -0.250000 0.000000\n"
              "3 0 1 2\n");
    // This device can be opened but refuses the data, so the failure shows only when the output is
    // written out.
    EXPECT_FALSE(mesh.SaveAsPLY(L"/dev/full"));
    EXPECT_FALSE(mesh.SaveAsPLY((folder / "missing/mesh.ply").wstring().c_str()));
}

}  // namespace
