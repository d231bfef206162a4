#pragma once

#include <filesystem>

#include "norvane/platform/File.h"

namespace Norvane::Ko::detail {

/// Where the library keeps its own files: the system's folder for temporary files, or the empty path.
std::filesystem::path WorkingDirectory();

/// Creates an empty file of a new name "PNT..." in the temporary folder, for no other user to read. The empty
/// path when that fails.
std::filesystem::path CreateTemporaryFile();

/// Opens a new temporary file without a name, which is gone as soon as it is closed, however the process
/// ends. Not open when that fails.
File OpenTemporaryFile();

/// A file that has no name while it is written: until `keep`, nothing remains of it, however the process
/// ends. Where the system can't do without a name the file has its own from the start, and only a process
/// that is killed leaves it behind.
class FileInProgress {
public:
    /// The file isn't open when its folder is missing or closed to us.
    explicit FileInProgress(std::filesystem::path path);
    ~FileInProgress();
    FileInProgress(const FileInProgress&) = delete;
    FileInProgress& operator=(const FileInProgress&) = delete;

    File& file() { return file_; }

    /// Takes the name away from an earlier file, which lives on for those who have it open. False when that
    /// file isn't ours to remove.
    bool freeName();
    /// Gives the file its name, in place of an earlier one.
    bool giveName();
    /// Leaves the named file in its place.
    void keep() { isTemporary_ = false; }

private:
    std::filesystem::path path_;
    File file_;
    bool isNamed_ = false;
    bool isTemporary_ = true;
};

}  // namespace Norvane::Ko::detail
