/*
 * Reads a text file with one point a line into a vector, and throws a std::runtime_error that
 * names the file if this fails. Each line is cut into words from the left, and the first three
 * must be numbers. Blank lines and lines that start with # are skipped. A caller never gets an
 * empty vector.
 */
#include "PointFile.h"

#include <charconv>
#include <cmath>
#include <fstream>
#include <optional>
#include <stdexcept>
#include <string_view>

using Norvane::Ko::Point3d;

namespace {

// The carriage return counts as a blank, so that line ends of Windows don't become part of the
// last number.
constexpr std::string_view blanks = " \t\r";

/// Takes the first word off `text` and reads it as a number, in which the decimal sign is always a point.
std::optional<double> TakeNumber(std::string_view& text)
{
    // With only blanks left the search returns npos. The limit to the size matters because
    // removing more than there is would be undefined; the word is then empty and fails as a
    // number.
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    const std::string_view word = text.substr(0, text.find_first_of(blanks));
    text.remove_prefix(word.size());

    double number = 0.0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    // The whole word has to be a number, so "1.5m" fails. from_chars also accepts "inf" and "nan",
    // which isfinite turns away.
    if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(number))
        return std::nullopt;
    return number;
}

}  // namespace

std::vector<Point3d> ReadPointFile(const std::string& path)
{
    std::ifstream file(path);
    if (!file) throw std::runtime_error("can't open \"" + path + "\"");

    std::vector<Point3d> points;
    std::string line;
    // Skipped lines are counted too, so the number in the message matches that of a text editor.
    for (int number = 1; std::getline(file, line); ++number) {
        const std::size_t start = line.find_first_not_of(blanks);
        if (start == std::string::npos || line[start] == '#') continue;

        std::string_view rest = line;
        // The three calls run from left to right, and each moves `rest` past the word it read.
        // What follows the third number, such as a colour, is ignored.
        const std::optional<double> x = TakeNumber(rest), y = TakeNumber(rest), z = TakeNumber(rest);
        if (!x || !y || !z)
            throw std::runtime_error("\"" + path + "\", line " + std::to_string(number) +
                                     ": expected a point \"x y z\", found \"" + line.substr(0, 60) + "\"");
        points.push_back({*x, *y, *z});
    }
    // The loop ends in the same way at the end of the file and at a read error; only bad() tells
    // them apart.
    if (file.bad()) throw std::runtime_error("can't read \"" + path + "\"");
    if (points.empty()) throw std::runtime_error("\"" + path + "\" holds no points");
    return points;
}
