/*
 * Sorts one file of points three times, once by each coordinate, into files under a common
 * directory. `setRootPath` has to prepare that directory before `sortFile` can write; the
 * constructor tries it with a default root and drops the result. The three passes share one open
 * input, and the first that fails ends the run, leaving the files finished before it.
 */
#include "norvane/core/files/PointStreamSorter.h"

#include <algorithm>
#include <system_error>

#include "norvane/core/outofcore/ExternalSort.h"
#include "norvane/platform/TemporaryFiles.h"
#include "norvane/platform/WidePaths.h"

namespace fs = std::filesystem;

namespace Norvane::Ko {

namespace {

struct SortedFile {
    const char* folder;
    const char* name;
    double Point3d::* axis;
};
constexpr SortedFile sortedFiles[] = {
    {"X", "x.idx", &Point3d::x},
    {"Y", "y.idx", &Point3d::y},
    {"Z", "z.idx", &Point3d::z},
};

/// How many points are sorted in memory. Very short runs aren't worth their while, very long ones don't fit.
std::size_t RunLength(std::uint64_t wanted, std::uint64_t pointCount)
{
    constexpr std::uint64_t most = 4'000'000;
    // Of 10,000,000 points, a wish for 10,001 is taken, while 10,000 or 0 falls back to the point
    // count, cut to 4,000,000.
    const bool isUseful = wanted > pointCount / 1000;
    return std::min(isUseful ? wanted : pointCount, most);
}

/// Replaces the file `target`. Without success there is none.
ErrorCode WriteSorted(Stream<Point3d, Point3d>& points, const fs::path& target, double Point3d::* axis,
                      std::size_t runLength)
{
    std::error_code ignored;
    fs::remove(target, ignored);
    Stream<Point3d, Point3d> sorted;
    if (sorted.open(detail::NarrowToWidePath(target).c_str(), false, false) == ErrorCode::Success &&
        detail::ExternalSortPositions(points, sorted, axis, runLength) == ErrorCode::Success &&
        sorted.close() == ErrorCode::Success)
        return ErrorCode::Success;
    // Also reached when only `close` fails, although the sort itself went through.
    fs::remove(target, ignored);
    return ErrorCode::Failed;
}

}  // namespace

PointStreamSorter::PointStreamSorter()
{
    setRootPath(detail::NarrowToWidePath(detail::WorkingDirectory()).c_str());
}

ErrorCode PointStreamSorter::setRootPath(const wchar_t* root)
{
    const fs::path path = detail::WideToNarrowPath(root);
    std::error_code error;
    // A root refused here changes nothing: an earlier directory stays in use.
    if (!fs::is_directory(path, error)) return ErrorCode::InvalidInput;

    const fs::path directory = path / "PCSortDir";
    // Must come first, since `create_directory` answers false for a folder that exists already,
    // which would count as a failure below.
    fs::remove_all(directory, error);
    if (!fs::create_directory(directory, error)) return ErrorCode::Failed;
    directory_ = directory;
    for (const SortedFile& file : sortedFiles)
        if (!fs::create_directory(directory / file.folder, error)) return ErrorCode::Failed;
    return ErrorCode::Success;
}

ErrorCode PointStreamSorter::sortFile(const wchar_t* path, std::uint64_t runLength)
{
    Stream<Point3d, Point3d> points;
    if (points.open(path, false, true) != ErrorCode::Success) return ErrorCode::InvalidInput;
    // With `directory_` empty the targets would be relative paths, resolved against the current
    // directory of the process.
    if (points.size() < 2 || directory_.empty()) return ErrorCode::Failed;

    for (const SortedFile& file : sortedFiles) {
        const ErrorCode result = WriteSorted(points, directory_ / file.folder / file.name, file.axis,
                                             RunLength(runLength, points.size()));
        if (result != ErrorCode::Success) return result;
    }
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
