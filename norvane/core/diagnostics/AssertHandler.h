#pragma once

namespace Norvane::Ko::detail {

/// For a place in `file` that should never be reached: adds a record to the log beside the host program and
/// shows it to the user, who may silence the line for the rest of the process. The caller goes on in any
/// case. `status` says more, or is null.
void ReportAssertFailure(const char* file, int line, const char* status);

/// Adds a record to the log of the program `modulePath`: the same path with the extension ".err" or, where
/// that can't be written, the same name in the current directory.
void WriteAssertLog(const char* condition, const char* modulePath, const char* file, int line,
                    const char* status);

}  // namespace Norvane::Ko::detail
