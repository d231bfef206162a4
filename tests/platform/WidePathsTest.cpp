/*
 * Checks conversions between wide paths and UTF-8, where null or malformed input gives an empty
 * path.
 */
#include "norvane/platform/WidePaths.h"

#include <gtest/gtest.h>

namespace Norvane::Ko::detail {
namespace {

TEST(WidePaths, AreUtf8InEveryLocale)
{
    EXPECT_EQ(WideToNarrowPath(L"/tmp/\u00e9\U0001F600").string(), "/tmp/\xC3\xA9\xF0\x9F\x98\x80");
    EXPECT_EQ(NarrowToWidePath("/tmp/\xC3\xA9"), L"/tmp/\u00e9");
    EXPECT_TRUE(WideToNarrowPath(nullptr).empty());
    EXPECT_TRUE(NarrowToWidePath("\xFF").empty());
    // One past U+10FFFF, the last code point there is.
    const wchar_t notUnicode[] = {L'a', static_cast<wchar_t>(0x110000), 0};
    EXPECT_TRUE(WideToNarrowPath(notUnicode).empty());
}

}  // namespace
}  // namespace Norvane::Ko::detail
