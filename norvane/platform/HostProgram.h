#pragma once

#include <string>

#include "norvane/Export.h"

namespace Norvane::Ko {

enum class MessageBoxAnswer {
    Ignore,
    /// Ignore, and don't show this message again.
    IgnoreAndSuppress,
};

/// Shows a message to the user and waits for the answer.
using MessageBox = MessageBoxAnswer (*)(const std::string& title, const std::string& message);

/// Gives the library the message box of a host with windows; null brings back the one that writes to standard
/// error and answers `Ignore`.
NORVANE_API void SetMessageBox(MessageBox box);

namespace detail {

MessageBoxAnswer ShowMessageBox(const std::string& title, const std::string& message);

/// Full path of the program that the library runs in.
std::string HostProgramPath();

}  // namespace detail

}  // namespace Norvane::Ko
