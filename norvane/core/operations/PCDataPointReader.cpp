/*
 * Gathers points piece by piece in a temporary file and builds data on disk from them. The reader
 * opens the file when it is made, `appendPoints` adds to it, and `initializePCData` comes last and
 * hands it to a `PCDataStream`.
 */
#include <string_view>

#include "norvane/api/PointData.h"
#include "norvane/core/operations/RequestFrame.h"
#include "norvane/core/outofcore/PCDataStream.h"
#include "norvane/core/outofcore/TemporaryPoints.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

bool IsFileName(const char* name)
{
    // A `string_view` must not be made from null, so this test comes first.
    if (name == nullptr) return false;
    const std::string_view text = name;
    return !text.empty() && text != "." && text != ".." && text.find_first_of("/\\") == text.npos;
}

}  // namespace

PCDataPointReader::PCDataPointReader() : points_(std::make_unique<TemporaryPoints>())
{
    points_->file.openTemporary();
}

// Defined here, where `TemporaryPoints` is a complete type, as its deletion needs.
PCDataPointReader::~PCDataPointReader() = default;

void PCDataPointReader::appendPoints(const std::vector<Point3d>& points)
{
    if (!points_->file.isOpen()) return;
    for (const Point3d& p : points)
        points_->add(p);
}

ErrorCode PCDataFactory::initializePCData(PCDataHandle& handle, PCDataPointReader& reader, const char* name,
                                          bool, IProgressCallback* callback)
{
    if (!IsFileName(name)) return ErrorCode::InvalidInput;
    handle.imp_ = nullptr;
    auto data = std::make_unique<PCDataStream>();
    {
        // The frame ends before the release below: if the callback throws then, `data` still owns
        // the object.
        RequestFrame frame(callback, "Preprocess");
        const ErrorCode result = data->build(*reader.points_, name, frame.progress());
        if (result != ErrorCode::Success) return result;
    }
    handle.imp_ = data.release();
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
