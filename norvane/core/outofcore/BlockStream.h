#pragma once

#include <algorithm>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "norvane/platform/File.h"

namespace Norvane::Ko {

/// Place of a record in a file of blocks. Records that were added later come later in order.
struct NodeId {
    std::int64_t block = -1;
    std::int64_t slot = -1;

    auto operator<=>(const NodeId&) const = default;
};

namespace detail {

/// Start of a file of blocks.
struct BlockFileHeader {
    std::uint32_t headerSize = 16;
    /// How many blocks the file was made ready for.
    std::uint32_t allocated = 0;
    std::int32_t lastBlock = -1;
    std::uint32_t blockSize = 65536;
};

/// Start of every block. Its records follow.
struct BlockHeader {
    std::uint32_t used = 0;
    std::uint32_t reserved = 0;
    std::uint32_t reserved128 = 128;
    std::uint32_t capacity = 0;
    std::uint32_t blockSize = 0;
    std::uint32_t reservedTable[256] = {};
};

static_assert(sizeof(BlockFileHeader) == 16 && sizeof(BlockHeader) == 1044);

template <class Record>
struct BlockLayout {
    std::uint32_t blockSize = BlockFileHeader().blockSize;

    constexpr std::uint32_t capacity() const { return (blockSize - sizeof(BlockHeader)) / sizeof(Record); }
    std::uint64_t offsetOf(std::int64_t block) const
    {
        return sizeof(BlockFileHeader) + static_cast<std::uint64_t>(block) * blockSize;
    }
    std::uint64_t offsetOf(const NodeId& id) const
    {
        return offsetOf(id.block) + sizeof(BlockHeader) +
               static_cast<std::uint64_t>(id.slot) * sizeof(Record);
    }
};

/// Reads the blocks of a file, which may come from anywhere.
template <class Record>
class BlockStream {
public:
    /// False when it isn't a file of blocks or lacks some of them.
    bool open(File file)
    {
        constexpr std::uint32_t smallestBlock = sizeof(BlockHeader) + sizeof(Record), largestBlock = 1 << 24;
        file_ = std::move(file);
        BlockFileHeader header;
        if (file_.read(0, &header, sizeof header) != sizeof header || header.headerSize != sizeof header ||
            header.blockSize < smallestBlock || header.blockSize > largestBlock || header.lastBlock < -1)
            return false;
        layout_.blockSize = header.blockSize;
        blockCount_ = header.lastBlock + std::int64_t{1};
        return file_.size() >= layout_.offsetOf(blockCount_);
    }

    std::int64_t blockCount() const { return blockCount_; }

    /// The records of a block; false when they can't be read.
    bool readBlock(std::int64_t block, std::vector<Record>& records) const
    {
        BlockHeader header;
        if (file_.read(layout_.offsetOf(block), &header, sizeof header) != sizeof header ||
            header.used > layout_.capacity())
            return false;
        records.resize(header.used);
        const std::size_t size = header.used * sizeof(Record);
        return file_.read(layout_.offsetOf(NodeId{block, 0}), records.data(), size) == size;
    }

private:
    File file_;
    BlockLayout<Record> layout_;
    std::int64_t blockCount_ = 0;
};

/// Fills a new file with records, block after block.
template <class Record>
class BlockStreamWriter {
public:
    explicit BlockStreamWriter(File& file) : file_(&file) {}

    /// Makes room for a record and answers its place.
    NodeId add()
    {
        if (header_.lastBlock < 0 || used_ == layout_.capacity()) addBlock();
        return {header_.lastBlock, used_++};
    }
    /// False when anything could not be written so far.
    bool write(const NodeId& id, const Record& record)
    {
        write(layout_.offsetOf(id), &record, sizeof record);
        return !hasFailed_;
    }

    /// Completes the file; false when any part of it could not be written. The header comes last, so that an
    /// unfinished file never passes for a whole one.
    bool finish()
    {
        const std::int64_t blockCount =
            std::max<std::int64_t>(header_.allocated, header_.lastBlock + std::int64_t{1});
        for (std::int64_t block = header_.lastBlock; block < blockCount; ++block) {
            writeBlockHeader(block);
            used_ = 0;  // in the blocks that were allocated ahead
        }
        if (blockCount > 0) write(layout_.offsetOf(blockCount) - 1, "", 1);  // what lies between is zero
        write(0, &header_, sizeof header_);
        return !hasFailed_;
    }

private:
    void addBlock()
    {
        writeBlockHeader(header_.lastBlock);
        // The file is extended by several blocks at once.
        const std::uint32_t allocated = header_.allocated;
        if (header_.lastBlock <= 0 || header_.lastBlock >= static_cast<std::int64_t>(allocated))
            header_.allocated += allocated == 0 ? 2 : allocated <= 161 ? 8 : 64;
        ++header_.lastBlock;
        used_ = 0;
    }

    void writeBlockHeader(std::int64_t block)
    {
        if (block < 0) return;
        const BlockHeader header{
            .used = used_, .capacity = layout_.capacity(), .blockSize = layout_.blockSize};
        write(layout_.offsetOf(block), &header, sizeof header);
    }

    void write(std::uint64_t offset, const void* data, std::size_t size)
    {
        if (!file_->write(offset, data, size)) hasFailed_ = true;
    }

    File* file_;
    BlockLayout<Record> layout_;
    BlockFileHeader header_;
    /// Records of the last block.
    std::uint32_t used_ = 0;
    bool hasFailed_ = false;
};

}  // namespace detail

}  // namespace Norvane::Ko
