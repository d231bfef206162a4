#include "norvane/core/files/PointStream.h"

#include <gtest/gtest.h>

#include <string>

#include "norvane/platform/File.h"
#include "tests/support/Bytes.h"
#include "tests/support/FileSizeLimit.h"
#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko {
namespace {

class PointStreamTest : public testing::Test {
protected:
    static Bytes Header(std::uint64_t count)
    {
        Bytes bytes;
        for (const char c : std::string("Points File. Version 1.0"))
            bytes.add(c).zeros(1);
        return bytes.zerosTo(128).add(count).zeros(48).add<std::uint64_t>(1);
    }

    const TemporaryFolder folder;
    const std::filesystem::path path = folder.path() / "points";
    const std::wstring name = path.wstring();
};

TEST_F(PointStreamTest, Bytes)
{
    PointStream stream;
    ASSERT_EQ(stream.open(name.c_str()), ErrorCode::Success);
    EXPECT_EQ(ReadFile(path), Header(0).text());
    stream.write({1, 2, 3, 4});
    stream.write({5, 6, 7, 255});
    EXPECT_EQ(stream.close(), ErrorCode::Success);
    Bytes expected = Header(2);
    expected.add(1.0).add(2.0).add(3.0).add<char>(4).add(5.0).add(6.0).add(7.0).add<unsigned char>(255);
    EXPECT_EQ(ReadFile(path), expected.text());
}

TEST_F(PointStreamTest, ReadsAndExtends)
{
    for (int round = 0; round < 3; ++round) {
        PointStream stream;
        ASSERT_EQ(stream.open(name.c_str()), ErrorCode::Success);
        stream.seek(~std::uint64_t{0});
        EXPECT_EQ(stream.read(), nullptr);
        for (int i = 0; i < 1500; ++i)
            stream.write({1500.0 * round + i, 0, 0, 0});
    }
    PointStream stream;
    ASSERT_EQ(stream.open(name.c_str()), ErrorCode::Success);
    for (const int first : {0, 1, 1024, 4499, 4500}) {
        stream.seek(first);
        int i = first;
        for (const PointStreamData* point = stream.read(); point != nullptr; point = stream.read())
            EXPECT_EQ(point->x, i++);
        EXPECT_EQ(i, 4500);
    }
}

TEST_F(PointStreamTest, Failures)
{
    PointStream stream;
    EXPECT_EQ(stream.open((folder.path() / "missing" / "points").wstring().c_str()),
              ErrorCode::FileOpenError);
    EXPECT_EQ(stream.read(), nullptr);
    Bytes().zeros(100).writeTo(path);
    EXPECT_EQ(stream.open(name.c_str()), ErrorCode::FileOpenError);

    std::filesystem::remove(path);
    const FileSizeLimit limit(10'000);
    ASSERT_EQ(stream.open(name.c_str()), ErrorCode::Success);
    for (int i = 0; i < 5000; ++i)
        stream.write({});
    EXPECT_EQ(stream.close(), ErrorCode::Failed);
}

TEST_F(PointStreamTest, SeeksInFiles)
{
    detail::File file(path, detail::File::Access::ReadAndWrite);
    file.write(0, "12345", 5);
    EXPECT_EQ(myFileSeek(file.descriptor(), 0, FILE_END), 5);
    EXPECT_EQ(myFileSeek(file.descriptor(), -2, FILE_CURRENT), 3);
    EXPECT_EQ(myFileSeek(file.descriptor(), std::int64_t{1} << 40, FILE_BEGIN), std::int64_t{1} << 40);
    EXPECT_EQ(myFileSeek(file.descriptor(), -1, FILE_BEGIN), -1);
    EXPECT_EQ(myFileSeek(-1, 0, FILE_END), -1);
}

}  // namespace
}  // namespace Norvane::Ko
