#include "norvane/platform/WidePaths.h"

#include <string_view>

namespace Norvane::Ko::detail {

// The standard library converts wide text by the rules of the "C" locale, which knows no letters beyond
// ASCII, but UTF-32 text always to UTF-8. A wide character is a UTF-32 one here.
static_assert(sizeof(wchar_t) == sizeof(char32_t));

std::filesystem::path WideToNarrowPath(const wchar_t* path)
{
    if (path == nullptr) return {};
    const std::wstring_view text = path;
    try {
        return std::u32string(text.begin(), text.end());
    } catch (const std::filesystem::filesystem_error&) {
        return {};
    }
}

std::wstring NarrowToWidePath(const std::filesystem::path& path)
{
    try {
        const std::u32string text = path.u32string();
        return {text.begin(), text.end()};
    } catch (const std::filesystem::filesystem_error&) {
        return {};
    }
}

}  // namespace Norvane::Ko::detail
