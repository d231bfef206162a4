#pragma once

#include <cstdint>

#include "norvane/Export.h"
#include "norvane/api/Records.h"
#include "norvane/core/outofcore/RecordFile.h"

namespace Norvane::Ko {

/// A point of a `PointStream`, packed as in the file.
struct [[gnu::packed]] PointStreamData {
    double x = 0.0, y = 0.0, z = 0.0;
    /// The host's own.
    std::uint8_t value = 0;
};

struct PointStreamHeader {
    char16_t title[64] = u"Points File. Version 1.0";
    std::uint64_t count = 0;
    std::uint64_t reserved[6] = {};
    std::uint64_t one = 1;
};

static_assert(sizeof(PointStreamData) == 25 && sizeof(PointStreamHeader) == 192);

/// A file of points that hosts exchange.
class NORVANE_API PointStream {
public:
    PointStream();
    virtual ~PointStream();

    /// Opens a file and goes to its first point. Creates a file that is missing.
    virtual ErrorCode open(const wchar_t* path);
    /// Failed when anything could not be read or written since `open`.
    virtual ErrorCode close();

    /// Goes to point `i`, or behind the last one when there are no more than `i`.
    void seek(std::uint64_t i);
    /// Stores a point in the place reached, usually behind the last one, and goes on.
    void write(const PointStreamData& point);
    /// The point reached, null behind the last one; goes on. Valid until the next call.
    const PointStreamData* read();

private:
    RecordFile<PointStreamHeader, PointStreamData> records_;
    PointStreamData lastRead_;
};

inline constexpr std::uint32_t FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2;

/// Moves the position of an open file to `distance` bytes from its begin, from where it is or from its end.
/// Answers the new position, -1 when that fails.
NORVANE_API std::int64_t myFileSeek(int file, std::int64_t distance, std::uint32_t method);

}  // namespace Norvane::Ko
