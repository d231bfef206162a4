#pragma once

#include <filesystem>

namespace Norvane::Ko::detail {

/// Moves a file or folder to the user's trash, from where file managers can bring it back. False, and it
/// stays where it is, when that isn't possible, for instance across disks.
bool MoveToTrash(const std::filesystem::path& path);

}  // namespace Norvane::Ko::detail
