/*
 * Checks, copies, removes and creates files and folders for callers with wide paths, which are
 * converted to narrow ones for each call. The file system calls here take an error code, so their
 * failures come back as false. Both removals check first what kind of entry the path names.
 */
#include "norvane/core/files/FileHelper.h"

#include <filesystem>
#include <system_error>

#include "norvane/platform/TemporaryFiles.h"
#include "norvane/platform/Trash.h"
#include "norvane/platform/WidePaths.h"

namespace fs = std::filesystem;

namespace Norvane::Ko {

using detail::WideToNarrowPath;

bool FileHelper::fileExists(const wchar_t* path)
{
    std::error_code error;
    const fs::file_status status = fs::status(WideToNarrowPath(path), error);
    // Whatever exists and isn't a folder counts as a file, and links are followed.
    return fs::exists(status) && !fs::is_directory(status);
}

bool FileHelper::dirExists(const wchar_t* path)
{
    std::error_code error;
    return fs::is_directory(WideToNarrowPath(path), error);
}

bool FileHelper::copyFile(const wchar_t* source, const wchar_t* target)
{
    const fs::path copy = WideToNarrowPath(target);
    std::error_code error;
    if (!fs::copy_file(WideToNarrowPath(source), copy, fs::copy_options::overwrite_existing, error))
        return false;
    // The copy of a file that is only for reading can be written to all the same.
    fs::permissions(copy, fs::perms::owner_write, fs::perm_options::add, error);
    // False can also mean that the copy was made but its permissions could not be changed.
    return !error;
}

bool FileHelper::removeFile(const wchar_t* path)
{
    std::error_code error;
    // `fs::remove` would delete an empty folder as well, hence the check before it.
    return fileExists(path) && fs::remove(WideToNarrowPath(path), error);
}

bool FileHelper::removeDir(const wchar_t* path, bool permanent)
{
    if (!dirExists(path)) return false;
    const fs::path folder = WideToNarrowPath(path);
    if (!permanent) return detail::MoveToTrash(folder);
    std::error_code error;
    fs::remove_all(folder, error);
    // After a failure part of the contents may already be gone.
    return !error;
}

bool FileHelper::tryCreateDir(const wchar_t* path)
{
    std::error_code error;
    // Creates just the last folder of the path, so its parent must exist. A folder that is already
    // there counts as success.
    return dirExists(path) || fs::create_directory(WideToNarrowPath(path), error);
}

ErrorCode FileHelper::getTempStreamFile(std::wstring& out)
{
    // `out` is replaced even on failure, when it becomes empty.
    out = detail::NarrowToWidePath(detail::CreateTemporaryFile());
    return out.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

}  // namespace Norvane::Ko
