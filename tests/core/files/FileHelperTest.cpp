/*
 * Runs FileHelper against real files in a temporary folder. The tests cover lookup, copying,
 * deletion, the trash and temporary files, mostly by checking the return value and then the state
 * on disk. Environment variables redirect the trash and the temporary folder into the test's own
 * folder and are unset afterwards, since the whole process shares them.
 */
#include "norvane/core/files/FileHelper.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <string>

#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko {
namespace {

class FileHelperTest : public testing::Test {
protected:
    /// Wide path of `name` in the test's folder.
    std::wstring in(const wchar_t* name) const { return (folder.path() / "").wstring() + name; }
    std::filesystem::path write(const char* name, const char* text) const
    {
        std::ofstream(folder.path() / name) << text;
        return folder.path() / name;
    }
    std::string read(const char* name) const
    {
        std::ifstream file(folder.path() / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const TemporaryFolder folder;
};

TEST_F(FileHelperTest, TellsFilesFromFolders)
{
    // The bytes C3 A9 are the UTF-8 form of U+00E9, so the wide path must be converted to UTF-8 to
    // find this file.
    write("\xC3\xA9", "");
    EXPECT_TRUE(FileHelper::fileExists(in(L"\u00e9").c_str()));
    EXPECT_FALSE(FileHelper::dirExists(in(L"\u00e9").c_str()));
    // An empty name yields the test folder itself with a trailing slash.
    EXPECT_TRUE(FileHelper::dirExists(in(L"").c_str()));
    EXPECT_FALSE(FileHelper::fileExists(in(L"").c_str()));
    EXPECT_FALSE(FileHelper::fileExists(in(L"missing").c_str()));
    EXPECT_FALSE(FileHelper::dirExists(in(L"missing").c_str()));
    EXPECT_FALSE(FileHelper::fileExists(nullptr));
}

TEST_F(FileHelperTest, CopyReplacesTheTarget)
{
    // The source is read-only. If the copy took over that permission, the later write to the
    // target would fail and leave "new" in it.
    std::filesystem::permissions(write("source", "new"), std::filesystem::perms::owner_read);
    write("target", "something old");
    EXPECT_TRUE(FileHelper::copyFile(in(L"source").c_str(), in(L"target").c_str()));
    EXPECT_EQ(read("target"), "new");
    write("target", "writable");
    EXPECT_EQ(read("target"), "writable");

    // Both paths name one file, though their text differs. Opening it for writing first would
    // empty it.
    EXPECT_FALSE(FileHelper::copyFile(in(L"target").c_str(), in(L"./target").c_str()));
    EXPECT_EQ(read("target"), "writable") << "copied onto itself";
    EXPECT_FALSE(FileHelper::copyFile(in(L"missing").c_str(), in(L"other").c_str()));
    EXPECT_FALSE(FileHelper::fileExists(in(L"other").c_str()));
    EXPECT_FALSE(FileHelper::copyFile(in(L"source").c_str(), in(L"missing/target").c_str()));
}

TEST_F(FileHelperTest, RemovesFilesAndFolders)
{
    write("file", "");
    // The flag chooses between deleting for good (true) and moving to the trash (false).
    EXPECT_FALSE(FileHelper::removeDir(in(L"file").c_str(), true));
    EXPECT_TRUE(FileHelper::removeFile(in(L"file").c_str()));
    EXPECT_FALSE(FileHelper::removeFile(in(L"file").c_str()));

    EXPECT_TRUE(FileHelper::tryCreateDir(in(L"a").c_str()));
    // A folder that already exists counts as success, but missing parents aren't created, so b/c
    // fails.
    EXPECT_TRUE(FileHelper::tryCreateDir(in(L"a").c_str()));
    EXPECT_FALSE(FileHelper::tryCreateDir(in(L"b/c").c_str()));
    write("a/file", "");
    EXPECT_FALSE(FileHelper::removeFile(in(L"a").c_str()));
    EXPECT_TRUE(FileHelper::removeDir(in(L"a").c_str(), true));
    EXPECT_FALSE(FileHelper::dirExists(in(L"a").c_str()));
    EXPECT_FALSE(FileHelper::removeDir(in(L"a").c_str(), true));
}

TEST_F(FileHelperTest, MovesFoldersToTheTrash)
{
    // The trash lives in the Trash folder below XDG_DATA_HOME, so this keeps the user's own trash
    // out of the test.
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    // Trashing the same name twice must keep both: the second becomes "a b.2", and its info file
    // carries the same suffix. The trailing slash passed to removeDir must not leave the name
    // empty.
    for (const char* content : {"first", "second"}) {
        FileHelper::tryCreateDir(in(L"a b").c_str());
        write("a b/file", content);
        EXPECT_TRUE(FileHelper::removeDir(in(L"a b/").c_str(), false));
        EXPECT_FALSE(FileHelper::dirExists(in(L"a b").c_str()));
    }
    EXPECT_EQ(read("Trash/files/a b/file"), "first");
    EXPECT_EQ(read("Trash/files/a b.2/file"), "second");
    const std::string info = read("Trash/info/a b.2.trashinfo");
    // The info file stores the original path percent-encoded, so spaces in the parent folder need
    // encoding before the comparison.
    const std::string parent = std::regex_replace(folder.path().string(), std::regex(" "), "%20");
    EXPECT_TRUE(info.starts_with("[Trash Info]\nPath=" + parent + "/a%20b\nDeletionDate=2")) << info;

    // Folders can't be created in /proc, so no trash is available. The call must then fail rather
    // than delete the folder for good.
    setenv("XDG_DATA_HOME", "/proc", 1);
    FileHelper::tryCreateDir(in(L"a").c_str());
    EXPECT_FALSE(FileHelper::removeDir(in(L"a").c_str(), false));
    EXPECT_TRUE(FileHelper::dirExists(in(L"a").c_str())) << "without a trash it stays";
    unsetenv("XDG_DATA_HOME");
}

TEST_F(FileHelperTest, TemporaryFiles)
{
    std::wstring first, second;
    setenv("TMPDIR", folder.path().c_str(), 1);
    ASSERT_EQ(FileHelper::getTempStreamFile(first), ErrorCode::Success);
    ASSERT_EQ(FileHelper::getTempStreamFile(second), ErrorCode::Success);
    EXPECT_TRUE(first.starts_with(in(L"PNT")));
    EXPECT_NE(first, second);
    // The file is created along with its name, which keeps the second call from returning the same
    // one.
    EXPECT_TRUE(FileHelper::fileExists(first.c_str()));

    // A missing TMPDIR is an error; no other folder is used in its place.
    setenv("TMPDIR", (folder.path() / "missing").c_str(), 1);
    EXPECT_EQ(FileHelper::getTempStreamFile(first), ErrorCode::Failed);
    unsetenv("TMPDIR");
}

}  // namespace
}  // namespace Norvane::Ko
