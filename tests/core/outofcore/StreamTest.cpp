/*
 * Checks a file of equal records behind a short header that starts with their count, both through
 * the stream's own calls and by the bytes on disk. A stream is opened by name, has one current
 * place that reading and seeking move, and takes new records at the end. Changes are certain to be
 * in the file only after a flush, a close or the opening of another file. Write errors surface at
 * flush and close. Records carry their own number as x, so a lost or misplaced one shows.
 */
#include "norvane/core/outofcore/Stream.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/support/Bytes.h"
#include "tests/support/FileSizeLimit.h"
#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko {
namespace {

using PointFile = Stream<PointHead, PointData>;
using PositionFile = Stream<Point3d, Point3d>;

// Seeking here leads behind the last record, whatever the count, where current() is null and
// appending continues the file.
constexpr std::uint64_t end = ~std::uint64_t{0};

Point3d Numbered(std::uint64_t i)
{
    return {static_cast<double>(i), 0.5, -1.0};
}

void Append(PositionFile& file, std::uint64_t from, std::uint64_t to)
{
    for (std::uint64_t i = from; i < to; ++i)
        file.append(Numbered(i));
}

/// The x coordinates from the place reached to the end.
std::vector<double> Rest(PositionFile& file)
{
    std::vector<double> result;
    // Starts with current(), since next() would skip the record at the place reached. Afterwards
    // the stream stands at the end, ready for appending.
    for (const Point3d* p = file.current(); p != nullptr; p = file.next())
        result.push_back(p->x);
    return result;
}

// Builds the expected file by hand: 8 bytes of count, 24 zero bytes, then 24 bytes a record. Ten
// records make 32 + 240 = 272 bytes.
Bytes FileOfNumbered(std::uint64_t count)
{
    Bytes bytes = Bytes().add<std::uint64_t>(count).zeros(24);
    for (std::uint64_t i = 0; i < count; ++i)
        bytes.add(static_cast<double>(i)).add(0.5).add(-1.0);
    return bytes;
}

class StreamTest : public testing::Test {
protected:
    const TemporaryFolder folder;
    const std::filesystem::path path = folder.path() / "file";
    const std::wstring name = path.wstring();
};

TEST_F(StreamTest, BytesOfPointFiles)
{
    PointFile file;
    ASSERT_EQ(file.open(name.c_str(), false, false), ErrorCode::Success);
    // The empty header, a count of 8 bytes and one byte more, is on disk as soon as the file is
    // opened.
    EXPECT_EQ(ReadFile(path), std::string(9, '\0'));
    file.append({{1, 2, 3}, {4, 5, 6}, 7, 8, 9, {10, 11, 12}});
    for (int i = 1; i < 1025; ++i)
        file.append({});
    EXPECT_EQ(file.close(), ErrorCode::Success);

    Bytes expected = Bytes().add<std::uint64_t>(1025).zeros(1);
    expected.add(1.0).add(2.0).add(3.0).add(4.0).add(5.0).add(6.0);
    expected.add<std::int64_t>(7).add(8.0).add(9.0).add(10.0).add(11.0).add(12.0);
    // Twelve values of 8 bytes make a record of 96, so the file has 9 + 1025 * 96 = 98,409 bytes.
    // The 1024 default records must be zeros throughout.
    EXPECT_EQ(ReadFile(path), expected.zerosTo(9 + 1025 * 96).text());
}

TEST_F(StreamTest, ReadsAndExtendsPositionFiles)
{
    // An empty file, a small one, counts just around 1024, and one well beyond it.
    for (const std::uint64_t count : {0, 3, 1023, 1024, 1025, 3000}) {
        SCOPED_TRACE(count);
        FileOfNumbered(count).writeTo(path);
        PositionFile file;
        ASSERT_EQ(file.open(name.c_str(), false, false), ErrorCode::Success);
        EXPECT_EQ(file.size(), count);
        EXPECT_EQ(Rest(file).size(), count);
        EXPECT_EQ(file.next(), nullptr);
        EXPECT_EQ(file.size(), count) << "reading on at the end adds nothing";

        file.seek(end);
        EXPECT_EQ(file.current(), nullptr);
        Append(file, count, count + 2);
        EXPECT_EQ(file.flush(), ErrorCode::Success);
        Append(file, count + 2, count + 1500);
        file.seek(count + 1);
        // From count + 1 to count + 1500 there are 1499 records. Most were appended after the
        // flush, so reading must find records that needn't have reached the disk yet.
        EXPECT_EQ(Rest(file).size(), 1499U);
        file.seek(end);
        Append(file, count + 1500, count + 1501);
        EXPECT_EQ(file.close(), ErrorCode::Success);
        EXPECT_TRUE(ReadFile(path) == FileOfNumbered(count + 1501).text());
    }
}

TEST_F(StreamTest, OpensOnlyWhatHasAHeader)
{
    PositionFile file;
    EXPECT_EQ(file.open(name.c_str(), false, true), ErrorCode::FileOpenError) << "missing";
    EXPECT_EQ(file.open(folder.path().wstring().c_str(), false, true), ErrorCode::FileOpenError)
        << "a folder";
    EXPECT_EQ(file.open(nullptr, false, false), ErrorCode::FileOpenError);
    // One byte less than the header of 32. An existing file like this is refused, although the
    // same arguments create a file that is missing.
    Bytes().zeros(31).writeTo(path);
    EXPECT_EQ(file.open(name.c_str(), false, false), ErrorCode::FileOpenError) << "cut short in the header";

    const std::string whole = FileOfNumbered(10).text();
    std::ofstream(path) << whole.substr(0, whole.size() - 30);
    ASSERT_EQ(file.open(name.c_str(), false, false), ErrorCode::Success);
    // Of the 272 bytes 242 are left, and (242 - 32) / 24 = 8.75, so eight whole records count
    // although the header still says ten.
    EXPECT_EQ(Rest(file).size(), 8U) << "cut short in the records";
    file.close();
    EXPECT_EQ(ReadFile(path).size(), whole.size() - 30);
    EXPECT_EQ(ReadFile(path)[0], 10) << "a file that was only read isn't changed";
}

TEST_F(StreamTest, OpensOneFileAfterTheOther)
{
    FileOfNumbered(3).writeTo(path);
    PositionFile file;
    // Must vanish without a trace: the file opened next shows just its own three records.
    Append(file, 7, 9);  // to no file
    ASSERT_EQ(file.open(name.c_str(), false, false), ErrorCode::Success);
    EXPECT_EQ(Rest(file), (std::vector<double>{0, 1, 2}));
    Append(file, 3, 5);
    // Opening another file first completes the one that was open, including the two records just
    // appended, as the last check shows.
    ASSERT_EQ(file.open((name + L"2").c_str(), false, false), ErrorCode::Success);
    EXPECT_EQ(file.size(), 0U);
    EXPECT_TRUE(ReadFile(path) == FileOfNumbered(5).text());
}

TEST_F(StreamTest, DeletesOnClose)
{
    PositionFile file;
    ASSERT_EQ(file.open(name.c_str(), true, false), ErrorCode::Success);
    Append(file, 0, 2000);
    file.seek(0);
    EXPECT_EQ(Rest(file).size(), 2000U);
    EXPECT_EQ(file.close(), ErrorCode::Success);
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST_F(StreamTest, ReportsAFullDisk)
{
    const FileSizeLimit limit(100'000);
    PositionFile file;
    ASSERT_EQ(file.open(name.c_str(), false, false), ErrorCode::Success);
    Append(file, 0, 10'000);
    // The records need 240,000 bytes where 100,000 are allowed. Appending returns no error here,
    // so the stream has to remember it: flush reports it, close reports it again, and the next
    // open starts without it.
    EXPECT_EQ(file.flush(), ErrorCode::Failed);
    EXPECT_EQ(file.close(), ErrorCode::Failed);
    ASSERT_EQ(file.open(name.c_str(), false, false), ErrorCode::Success);
    EXPECT_EQ(file.close(), ErrorCode::Success);
}

}  // namespace
}  // namespace Norvane::Ko
