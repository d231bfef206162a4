#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <span>
#include <system_error>
#include <type_traits>
#include <utility>
#include <vector>

#include "norvane/api/Records.h"
#include "norvane/platform/File.h"
#include "norvane/platform/TemporaryFiles.h"
#include "norvane/platform/WidePaths.h"

namespace Norvane::Ko {

/// A file of equal records behind a header that counts them, read and appended to through a buffer. `Header`
/// has a member `count`; both types are stored as they lie in memory. A transfer that fails is remembered:
/// `flush` and `close` report it.
template <class Header, class Record>
class RecordFile {
public:
    static constexpr std::size_t bufferSize = 1024;

    RecordFile() = default;
    ~RecordFile() { close(); }
    RecordFile(const RecordFile&) = delete;
    RecordFile& operator=(const RecordFile&) = delete;

    /// Opens a file. `FileOpenError` when that fails or when the file is shorter than its header. One that is
    /// missing or empty gets a header, unless it is only to be read. With `deleteOnClose` it loses its name
    /// at once, so that nothing remains of it even when the process is killed.
    ErrorCode open(const wchar_t* path, bool deleteOnClose, bool readOnly);
    /// Opens a new file without a name.
    ErrorCode openTemporary();
    ErrorCode close();
    bool isOpen() const { return file_.isOpen(); }

    /// Number of records.
    std::uint64_t size() const { return header_.count; }

    /// Goes to record `i`, or behind the last one when there are no more than `i`.
    void seek(std::uint64_t i) { load(std::min<std::uint64_t>(i, size())); }
    /// The record reached; null behind the last one. Valid until the next call.
    const Record* current()
    {
        if (cursor_ == bufferSize) load(first_ + bufferSize);
        return cursor_ < loaded_ ? &buffer_[cursor_] : nullptr;
    }
    /// Goes on by one record and answers it.
    const Record* next()
    {
        if (cursor_ < loaded_) ++cursor_;
        return current();
    }
    /// Passes all records to `visit`, from the first to the last.
    template <class Visit>
    void forEach(const Visit& visit)
    {
        seek(0);
        for (const Record* record = current(); record != nullptr; record = next())
            visit(*record);
    }

    /// Stores a record in the place reached, usually behind the last one, and goes on.
    void append(const Record& record)
    {
        if (cursor_ == bufferSize) load(first_ + bufferSize);
        buffer_[cursor_] = record;
        written_ = std::min(written_, cursor_);
        if (cursor_++ < loaded_) return;
        ++loaded_;
        ++header_.count;
        isHeaderOld_ = true;
    }
    ErrorCode flush();

    /// Reads records from number `first` on, as many as there are and `records` has room for. What was
    /// appended since the last `flush` isn't among them.
    std::size_t read(std::uint64_t first, std::span<Record> records);

private:
    static_assert(std::is_trivially_copyable_v<Header> && std::is_trivially_copyable_v<Record>);

    ErrorCode use(detail::File file, bool readOnly);
    void load(std::uint64_t first);
    void writeBuffer();
    void writeAt(std::uint64_t offset, const void* data, std::size_t size);
    static std::uint64_t offsetOf(std::uint64_t i) { return sizeof(Header) + i * sizeof(Record); }

    detail::File file_;
    Header header_;
    std::vector<Record> buffer_ = std::vector<Record>(bufferSize);
    /// Number of the record in the first slot of the buffer.
    std::uint64_t first_ = 0;
    /// How many slots hold records, the slot reached, and the first slot that isn't written yet.
    std::size_t loaded_ = 0, cursor_ = 0, written_ = bufferSize;
    /// The file has another header than this object.
    bool isHeaderOld_ = false;
    bool hasFailed_ = false;
};

template <class Header, class Record>
ErrorCode RecordFile<Header, Record>::open(const wchar_t* path, bool deleteOnClose, bool readOnly)
{
    using detail::File;
    const std::filesystem::path name = detail::WideToNarrowPath(path);
    const ErrorCode result =
        use(File(name, readOnly ? File::Access::Read : File::Access::ReadAndWrite), readOnly);
    std::error_code ignored;
    if (deleteOnClose && result == ErrorCode::Success) std::filesystem::remove(name, ignored);
    return result;
}

template <class Header, class Record>
ErrorCode RecordFile<Header, Record>::openTemporary()
{
    return use(detail::OpenTemporaryFile(), false);
}

template <class Header, class Record>
ErrorCode RecordFile<Header, Record>::use(detail::File file, bool readOnly)
{
    close();
    Header header;
    const std::uint64_t size = file.size();
    const bool isComplete = size > 0 ? file.read(0, &header, sizeof header) == sizeof header
                                     : readOnly || file.write(0, &header, sizeof header);
    if (!file.isOpen() || !isComplete) return ErrorCode::FileOpenError;

    // A file cut short, or one whose writer was killed, doesn't hold what its header says.
    const std::uint64_t room = size > 0 ? (size - sizeof header) / sizeof(Record) : 0;
    header.count = std::min<std::uint64_t>(header.count, room);
    file_ = std::move(file);
    header_ = header;
    // What was appended while no file was open is lost.
    loaded_ = 0;
    isHeaderOld_ = hasFailed_ = false;
    seek(0);
    return ErrorCode::Success;
}

template <class Header, class Record>
ErrorCode RecordFile<Header, Record>::close()
{
    if (!isOpen()) return ErrorCode::Success;
    flush();
    if (!file_.close()) hasFailed_ = true;
    header_ = {};
    loaded_ = cursor_ = 0;
    return hasFailed_ ? ErrorCode::Failed : ErrorCode::Success;
}

template <class Header, class Record>
ErrorCode RecordFile<Header, Record>::flush()
{
    writeBuffer();
    if (std::exchange(isHeaderOld_, false)) writeAt(0, &header_, sizeof header_);
    return hasFailed_ ? ErrorCode::Failed : ErrorCode::Success;
}

template <class Header, class Record>
std::size_t RecordFile<Header, Record>::read(std::uint64_t first, std::span<Record> records)
{
    if (first >= size()) return 0;
    const std::size_t expected = std::min<std::uint64_t>(records.size(), size() - first);
    const std::size_t count =
        file_.read(offsetOf(first), records.data(), expected * sizeof(Record)) / sizeof(Record);
    if (count < expected) hasFailed_ = true;
    return count;
}

template <class Header, class Record>
void RecordFile<Header, Record>::load(std::uint64_t first)
{
    writeBuffer();
    first_ = first;
    cursor_ = 0;
    loaded_ = read(first, buffer_);
}

template <class Header, class Record>
void RecordFile<Header, Record>::writeBuffer()
{
    if (written_ < loaded_)
        writeAt(offsetOf(first_ + written_), &buffer_[written_], (loaded_ - written_) * sizeof(Record));
    written_ = bufferSize;
}

template <class Header, class Record>
void RecordFile<Header, Record>::writeAt(std::uint64_t offset, const void* data, std::size_t size)
{
    if (!file_.write(offset, data, size)) hasFailed_ = true;
}

}  // namespace Norvane::Ko
