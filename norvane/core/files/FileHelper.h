#pragma once

#include <string>

#include "norvane/Export.h"
#include "norvane/api/Records.h"

namespace Norvane::Ko {

/// Operations on files and folders, which answer whether they succeeded.
class NORVANE_API FileHelper {
public:
    /// Folders don't count as files.
    static bool fileExists(const wchar_t* path);
    static bool dirExists(const wchar_t* path);

    /// Replaces the content of `target`. A file isn't copied onto itself.
    static bool copyFile(const wchar_t* source, const wchar_t* target);
    static bool removeFile(const wchar_t* path);
    /// Removes a folder with everything in it, for good or to the user's trash.
    static bool removeDir(const wchar_t* path, bool permanent);
    /// True also for a folder that exists already. Makes no folders above it.
    static bool tryCreateDir(const wchar_t* path);

    /// Creates an empty file in the temporary directory and answers its path.
    static ErrorCode getTempStreamFile(std::wstring& out);
};

}  // namespace Norvane::Ko
