/*
 * Checks how assertion failures reach a message box and a log file. Each report goes to the
 * installed box, whose answer decides whether that line is shown again, while the log records
 * silenced lines too.
 */
#include "norvane/core/diagnostics/AssertHandler.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <string>
#include <vector>

#include "norvane/platform/HostProgram.h"
#include "tests/support/TemporaryFolder.h"

namespace Norvane::Ko::detail {
namespace {

std::string ContentOf(const std::filesystem::path& path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Collects the messages of both boxes, whose lambdas capture nothing. It has to be cleared between
// them.
std::vector<std::string> shown;

TEST(AssertHandler, ShowsEachFailureUntilItsLineIsSilenced)
{
    // Records are appended to the log, so one left by an earlier run would spoil the count at the
    // end.
    const std::filesystem::path log = HostProgramPath() + ".err";
    std::filesystem::remove(log);
    SetMessageBox([](const std::string&, const std::string& message) {
        shown.push_back(message);
        // Reporting from inside the box would recurse without end if nested reports weren't
        // dropped.
        ReportAssertFailure("within a report", 1, nullptr);
        return MessageBoxAnswer::Ignore;
    });
    ReportAssertFailure("Splines", 7, "no knots");
    ReportAssertFailure("Splines", 7, nullptr);
    ASSERT_EQ(shown.size(), 2U) << "one that begins within another is dropped";
    EXPECT_EQ(shown[0], "Failed:  false.\nStatus:  no knots.\nModule:  " + HostProgramPath() +
                            ".\nFile: \"Splines\".  Line: 7.");

    shown.clear();
    SetMessageBox([](const std::string&, const std::string& message) {
        shown.push_back(message);
        return MessageBoxAnswer::IgnoreAndSuppress;
    });
    for (int round = 0; round < 2; ++round) {
        for (int line = 100; line < 152; ++line)
            ReportAssertFailure(nullptr, line, nullptr);
    }
    EXPECT_EQ(shown.size(), 52U + 2U) << "only 50 lines can be silenced";
    SetMessageBox(nullptr);

    // Each record ends in a line of 13 dashes. Two come from the first box and 2 * 52 from the
    // rounds, 106 in all; the nested reports leave none.
    int records = 0;
    std::ifstream file(log);
    for (std::string line; std::getline(file, line);)
        records += line == "-------------";
    EXPECT_EQ(records, 2 + 2 * 52) << "silenced lines are still recorded";
    std::filesystem::remove(log);
}

TEST(AssertHandler, KeepsTheLogBesideTheProgram)
{
    const TemporaryFolder folder;
    const std::string program = folder.path() / "host.exe";
    // The log takes the program's name with .exe replaced by .err. A null status leaves out its
    // line, as the second record shows.
    WriteAssertLog("false", program.c_str(), "Splines", 1914, "no knots");
    WriteAssertLog("false", program.c_str(), "Splines", 7, nullptr);
    const std::string time = "Assert failure at \\d+:\\d\\d:\\d\\d on \\d+/\\d\\d/\\d{4}\n";
    const std::string module = "Module: " + program + "\n";
    EXPECT_TRUE(
        std::regex_match(ContentOf(folder.path() / "host.err"),
                         std::regex(time + "Condition: false\nStatus: no knots\n" + module +
                                    "File: Splines\nLine: 1914\n-{13}\n" + time + "Condition: false\n" +
                                    module + "File: Splines\nLine: 7\n-{13}\n")));

    // The program's folder doesn't exist here, so the log falls back to the working directory.
    // That directory belongs to the whole process and is restored before the check.
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    WriteAssertLog("false", "/missing/other", "Splines", 7, nullptr);
    std::filesystem::current_path(before);
    EXPECT_TRUE(std::filesystem::exists(folder.path() / "other.err"));
}

}  // namespace
}  // namespace Norvane::Ko::detail
