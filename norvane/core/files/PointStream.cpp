/*
 * Passes points one at a time to and from a single `RecordFile`, which keeps the position for all
 * methods, and wraps `lseek` for plain descriptors.
 */
#include "norvane/core/files/PointStream.h"

#include <unistd.h>

namespace Norvane::Ko {

PointStream::PointStream() = default;
PointStream::~PointStream() = default;

ErrorCode PointStream::open(const wchar_t* path)
{
    return records_.open(path, false, false);
}

ErrorCode PointStream::close()
{
    return records_.close();
}

void PointStream::seek(std::uint64_t i)
{
    records_.seek(i);
}

void PointStream::write(const PointStreamData& point)
{
    records_.append(point);
}

const PointStreamData* PointStream::read()
{
    const PointStreamData* point = records_.current();
    if (point == nullptr) return nullptr;
    // Copied before the step onwards, so the answer doesn't depend on what `next` does to the
    // record.
    lastRead_ = *point;
    records_.next();
    return &lastRead_;
}

std::int64_t myFileSeek(int file, std::int64_t distance, std::uint32_t method)
{
    static_assert(FILE_BEGIN == SEEK_SET && FILE_CURRENT == SEEK_CUR && FILE_END == SEEK_END);
    // The values asserted equal let `method` pass on unmapped.
    return method > FILE_END ? -1 : lseek(file, distance, static_cast<int>(method));
}

}  // namespace Norvane::Ko
