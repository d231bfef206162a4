#pragma once

#include <filesystem>

namespace Norvane::Ko::detail {

/// Creates an empty file of a new name "PNT..." in the temporary directory, for no other user to read. The
/// empty path when that fails.
std::filesystem::path CreateTemporaryFile();

}  // namespace Norvane::Ko::detail
