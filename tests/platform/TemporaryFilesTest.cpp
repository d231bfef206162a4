/*
 * Checks files on a real file system: reading and writing at offsets, handing on an open file, and
 * what is left in a folder afterwards. Each test works in a TemporaryFolder of its own and looks
 * at content through Content() and at leftovers through the folder.
 */
#include "norvane/platform/TemporaryFiles.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko::detail {
namespace {

std::string Content(const File& file)
{
    std::string text(file.size(), ' ');
    // Cut to what read() returned, so that a short read shows up as a shorter text.
    text.resize(file.read(0, text.data(), text.size()));
    return text;
}

TEST(File, ReadsAndWritesAnywhere)
{
    const TemporaryFolder folder;
    const std::filesystem::path path = folder.path() / "file";
    EXPECT_FALSE(File(path, File::Access::Read).isOpen());
    {
        File file(path, File::Access::ReadAndWrite);
        ASSERT_TRUE(file.isOpen());
        // The second half goes first, so writing beyond the end has to work too.
        EXPECT_TRUE(file.write(4, "efgh", 4));
        EXPECT_TRUE(file.write(0, "abcd", 4));
        EXPECT_TRUE(file.close());
    }
    File file(path, File::Access::Read);
    char text[8] = {};
    // Only 2 of the 8 bytes are left from 6 on; the zeros in `text` end the string.
    EXPECT_EQ(file.read(6, text, sizeof text), 2U);
    EXPECT_STREQ(text, "gh");
    EXPECT_FALSE(file.write(0, "x", 1));

    File moved = std::move(file);
    EXPECT_EQ(Content(moved), "abcdefgh");
    EXPECT_EQ(Content(moved.duplicate()), "abcdefgh");
}

TEST(TemporaryFiles, HaveNoName)
{
    const TemporaryFolder folder;
    const TemporaryFilesIn here(folder.path());
    File file = OpenTemporaryFile();
    EXPECT_TRUE(file.write(0, "abc", 3));
    EXPECT_EQ(Content(file), "abc");
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));

    const TemporaryFilesIn nowhere(folder.path() / "missing");
    EXPECT_FALSE(OpenTemporaryFile().isOpen());
}

TEST(FileInProgress, RemainsOnlyWhenKept)
{
    const TemporaryFolder folder;
    const std::filesystem::path path = folder.path() / "file";
    for (const char* text : {"first", "second"}) {
        FileInProgress progress(path);
        // Six bytes are "second", or "first" with its final null.
        EXPECT_TRUE(progress.file().write(0, text, 6));
        EXPECT_TRUE(progress.giveName());
        progress.keep();
    }
    const File second(path, File::Access::Read);
    {
        FileInProgress abandoned(path);
        // Takes the name from "second" and, without keep(), disappears with its scope.
        EXPECT_TRUE(abandoned.giveName());
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
    EXPECT_EQ(Content(second), "second") << "whoever has a replaced file open keeps it";

    EXPECT_FALSE(FileInProgress(folder.path() / "missing" / "file").file().isOpen());
    std::filesystem::create_directory(path);
    EXPECT_FALSE(FileInProgress(path).giveName()) << "a folder has that name";
}

}  // namespace
}  // namespace Norvane::Ko::detail
