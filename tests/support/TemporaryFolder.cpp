/*
 * Makes a uniquely named folder that is removed at the end of its scope, and points TMPDIR
 * elsewhere for a scope.
 */
#include "tests/support/TemporaryFolder.h"

#include <stdlib.h>

#include <cerrno>
#include <string>
#include <system_error>

TemporaryFolder::TemporaryFolder()
{
    std::string name = std::filesystem::temp_directory_path() / "norvaneXXXXXX";
    // mkdtemp() writes the final name over the X's, so it needs a buffer of its own.
    if (mkdtemp(name.data()) == nullptr) throw std::system_error(errno, std::generic_category(), name);
    path_ = name;
}

TemporaryFolder::~TemporaryFolder()
{
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

TemporaryFilesIn::TemporaryFilesIn(const std::filesystem::path& folder)
    : former_(std::filesystem::temp_directory_path())
{
    setenv("TMPDIR", folder.c_str(), 1);
}

TemporaryFilesIn::~TemporaryFilesIn()
{
    setenv("TMPDIR", former_.c_str(), 1);
}
