/*
 * Creates files that vanish unless they are wanted. Files without a name come first, and named
 * ones are the fallback. `FileInProgress` is written through `file`, then takes `giveName` and
 * finally `keep`; without `keep`, its destructor removes the name.
 */
#include "norvane/platform/TemporaryFiles.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string>
#include <system_error>
#include <utility>

namespace fs = std::filesystem;

namespace Norvane::Ko::detail {

namespace {

constexpr mode_t ownerOnly = 0600;

/// A new file in `folder` that has no name; not open where the file system knows no such files.
File OpenUnnamedFile(const fs::path& folder)
{
    return File(open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, ownerOnly));
}

File CreateNamedFile(fs::path& path)
{
    const fs::path folder = WorkingDirectory();
    // An empty folder would put the file into the current directory.
    if (folder.empty()) return {};
    std::string name = folder / "PNTXXXXXX";
    File file(mkostemp(name.data(), O_CLOEXEC));
    if (file.isOpen()) path = name;
    return file;
}

}  // namespace

fs::path WorkingDirectory()
{
    std::error_code error;
    return fs::temp_directory_path(error);
}

fs::path CreateTemporaryFile()
{
    fs::path path;
    CreateNamedFile(path);
    return path;
}

File OpenTemporaryFile()
{
    if (File file = OpenUnnamedFile(WorkingDirectory()); file.isOpen()) return file;
    fs::path path;
    File file = CreateNamedFile(path);
    if (file.isOpen()) unlink(path.c_str());
    return file;
}

FileInProgress::FileInProgress(fs::path path)
    : path_(std::move(path)), file_(OpenUnnamedFile(path_.parent_path() / "."))
{
    if (file_.isOpen()) return;
    unlink(path_.c_str());
    // `O_EXCL` refuses a file that appeared after the removal.
    file_ = File(open(path_.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, ownerOnly));
    isNamed_ = file_.isOpen();
}

FileInProgress::~FileInProgress()
{
    if (isNamed_ && isTemporary_) unlink(path_.c_str());
}

bool FileInProgress::freeName()
{
    // Once the name is the file's own, it must not be removed. A missing earlier file counts as
    // success.
    return isNamed_ || unlink(path_.c_str()) == 0 || errno == ENOENT;
}

bool FileInProgress::giveName()
{
    if (isNamed_) return true;
    if (!freeName()) return false;
    const std::string self = "/proc/self/fd/" + std::to_string(file_.descriptor());
    // `linkat` doesn't replace an existing name, hence `freeName` before it. Following the
    // symbolic link reaches the open file itself.
    isNamed_ = linkat(AT_FDCWD, self.c_str(), AT_FDCWD, path_.c_str(), AT_SYMLINK_FOLLOW) == 0;
    return isNamed_;
}

}  // namespace Norvane::Ko::detail
