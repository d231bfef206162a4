/*
 * Passes messages to a replaceable function, which is never null, and finds the running program's
 * path through Linux's `/proc`.
 */
#include "norvane/platform/HostProgram.h"

#include <cstdio>
#include <filesystem>
#include <system_error>

namespace Norvane::Ko {

namespace {

MessageBoxAnswer WriteToStandardError(const std::string& title, const std::string& message)
{
    std::fprintf(stderr, "%s\n%s\n", title.c_str(), message.c_str());
    return MessageBoxAnswer::Ignore;
}

// Set at compile time, so a box installed during static initialization isn't overwritten later.
constinit MessageBox messageBox = WriteToStandardError;

}  // namespace

void SetMessageBox(MessageBox box)
{
    messageBox = box != nullptr ? box : WriteToStandardError;
}

MessageBoxAnswer detail::ShowMessageBox(const std::string& title, const std::string& message)
{
    return messageBox(title, message);
}

std::string detail::HostProgramPath()
{
    std::error_code ignored;
    // A failure gives an empty string instead of an exception.
    return std::filesystem::read_symlink("/proc/self/exe", ignored);
}

}  // namespace Norvane::Ko
