#pragma once

#include <filesystem>
#include <string>

namespace Norvane::Ko::detail {

/// Between the wide text of the interface and the UTF-8 paths of the system, whatever the locale. A null
/// pointer and what isn't Unicode become the empty path, which names no file.
std::filesystem::path WideToNarrowPath(const wchar_t* path);
std::wstring NarrowToWidePath(const std::filesystem::path& path);

}  // namespace Norvane::Ko::detail
