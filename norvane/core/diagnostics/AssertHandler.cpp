/*
 * Records places in the code that should not be reached, first in a log file and then in a message
 * box. A report passes the guard against nesting, is logged, and is shown unless the user has
 * silenced its line. The caller then carries on.
 */
#include "norvane/core/diagnostics/AssertHandler.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "norvane/platform/Clock.h"
#include "norvane/platform/HostProgram.h"

namespace Norvane::Ko::detail {

namespace {

/// The only condition that is ever reported: callers stand where they should never be.
constexpr const char* failedCondition = "false";

/// Further lines can't be silenced.
constexpr std::size_t maxSilencedLines = 50;

/// Set for the duration of a report, so that one which begins within another is dropped.
class ReportInProgress {
public:
    // `isFirst` reads the flag before the body sets it, so a nested object sees true and knows
    // that it isn't the first.
    ReportInProgress() : isFirst(!active_) { active_ = true; }
    ~ReportInProgress()
    {
        // Only the outermost report clears the flag. Otherwise a dropped one would let further
        // reports in while the first is still open.
        if (isFirst) active_ = false;
    }
    ReportInProgress(const ReportInProgress&) = delete;
    ReportInProgress& operator=(const ReportInProgress&) = delete;

    const bool isFirst;

private:
    static inline bool active_ = false;
};

// The status and both paths are cut to keep the box readable in size; the log gets them in full.
std::string MessageFor(const std::string& module, const std::string& file, int line, const char* status)
{
    std::string message = "Failed:  " + std::string(failedCondition) + ".\n";
    if (status != nullptr) message += "Status:  " + std::string(status).substr(0, 200) + ".\n";
    message += "Module:  " + module.substr(0, 260) + ".\n";
    message += "File: \"" + file.substr(0, 260) + "\".  Line: " + std::to_string(line) + ".";
    return message;
}

std::string TimeOfDayAndDate()
{
    const std::tm now = LocalTime();
    char text[64];
    // `tm_mon` counts from 0 and `tm_year` from 1900, so 6 and 100 print as month 7 of 2000. The
    // month comes first.
    std::snprintf(text, sizeof text, "%d:%02d:%02d on %d/%02d/%04d", now.tm_hour, now.tm_min, now.tm_sec,
                  now.tm_mon + 1, now.tm_mday, now.tm_year + 1900);
    return text;
}

}  // namespace

void ReportAssertFailure(const char* file, int line, const char* status)
{
    const ReportInProgress report;
    if (!report.isFirst) return;

    const std::string module = HostProgramPath();
    if (file == nullptr) file = "(null)";
    // Logged before the check for silenced lines, so silencing stops the box but not the records.
    WriteAssertLog(failedCondition, module.c_str(), file, line, status);

    static std::vector<int> silencedLines;
    if (std::ranges::find(silencedLines, line) != silencedLines.end()) return;
    const MessageBoxAnswer answer =
        ShowMessageBox("ASSERT Error.  Shift-Ignore to suppress", MessageFor(module, file, line, status));
    if (answer == MessageBoxAnswer::IgnoreAndSuppress && silencedLines.size() < maxSilencedLines)
        silencedLines.push_back(line);
}

// `modulePath` and `status` may be null, but `condition` and `file` must not, since strings are
// built from them.
void WriteAssertLog(const char* condition, const char* modulePath, const char* file, int line,
                    const char* status)
{
    const std::string module = modulePath != nullptr ? modulePath : "assert.xxx";
    std::string record = "Assert failure at " + TimeOfDayAndDate() + "\n";
    record += "Condition: " + std::string(condition) + "\n";
    if (status != nullptr) record += "Status: " + std::string(status) + "\n";
    record += "Module: " + module + "\n";
    record += "File: " + std::string(file) + "\n";
    record += "Line: " + std::to_string(line) + "\n";
    record += "-------------\n";

    // A module "host.exe" logs to "host.err" in the same folder.
    const std::filesystem::path log = std::filesystem::path(module).replace_extension(".err");
    std::ofstream stream(log, std::ios::app);
    if (!stream) stream.open(log.filename(), std::ios::app);
    // If neither file could be opened, this write does nothing and throws nothing.
    stream << record;
}

}  // namespace Norvane::Ko::detail
