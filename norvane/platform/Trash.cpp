#include "norvane/platform/Trash.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <system_error>

#include "norvane/platform/Clock.h"

namespace Norvane::Ko::detail {

namespace {

/// Empty when the user has none.
std::filesystem::path TrashFolder()
{
    if (const char* data = std::getenv("XDG_DATA_HOME"); data != nullptr && *data == '/')
        return std::filesystem::path(data) / "Trash";
    if (const char* home = std::getenv("HOME"); home != nullptr && *home == '/')
        return std::filesystem::path(home) / ".local/share/Trash";
    return {};
}

/// What a file manager needs to bring `path` back, with all but plain characters written as %XX.
std::string TrashInfo(const std::filesystem::path& path)
{
    std::string text = "[Trash Info]\nPath=";
    for (const char c : path.string()) {
        const bool isPlain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                             c == '/' || c == '.' || c == '-' || c == '_';
        char escaped[4] = {c};
        if (!isPlain) std::snprintf(escaped, sizeof escaped, "%%%02X", static_cast<unsigned char>(c));
        text += escaped;
    }
    const std::tm now = LocalTime();
    char date[32];
    std::strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S", &now);
    return text + "\nDeletionDate=" + date + "\n";
}

/// Writes the info file for `path` under a name that the trash doesn't hold yet, and answers that name; empty
/// when it can't be written.
std::string ReserveName(const std::filesystem::path& trash, const std::filesystem::path& path)
{
    std::string name = path.filename();
    for (int copy = 2;; ++copy) {
        std::FILE* info = std::fopen((trash / "info" / (name + ".trashinfo")).c_str(), "wx");
        if (info != nullptr) {
            const bool isWritten = std::fputs(TrashInfo(path).c_str(), info) >= 0;
            return std::fclose(info) == 0 && isWritten ? name : std::string();
        }
        if (errno != EEXIST) return {};
        name = path.filename().string() + "." + std::to_string(copy);
    }
}

}  // namespace

bool MoveToTrash(const std::filesystem::path& path)
{
    const std::filesystem::path trash = TrashFolder();
    if (trash.empty()) return false;
    std::error_code error;
    std::filesystem::create_directories(trash / "files", error);
    std::filesystem::create_directories(trash / "info", error);

    std::filesystem::path source = std::filesystem::absolute(path).lexically_normal();
    if (!source.has_filename()) source = source.parent_path();  // "folder/" names the folder too
    const std::string name = ReserveName(trash, source);
    if (name.empty()) return false;

    std::filesystem::rename(source, trash / "files" / name, error);
    if (!error) return true;
    std::filesystem::remove(trash / "info" / (name + ".trashinfo"), error);
    return false;
}

}  // namespace Norvane::Ko::detail
