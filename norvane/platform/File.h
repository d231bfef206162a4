#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>

#include "norvane/Export.h"

namespace Norvane::Ko::detail {

/// An open file, closed at the end of its life. Every transfer names its place in the file: there is no
/// current position.
class NORVANE_API File {
public:
    enum class Access {
        Read,
        /// Also to write; creates a file that is missing.
        ReadAndWrite,
    };

    File() = default;
    /// Not open when that fails.
    File(const std::filesystem::path& path, Access access);
    /// Takes over a descriptor of the system; a negative one is no file.
    explicit File(int descriptor) : descriptor_(descriptor) {}
    ~File() { close(); }
    File(File&& other) noexcept;
    File& operator=(File&& other) noexcept;

    bool isOpen() const { return descriptor_ >= 0; }
    int descriptor() const { return descriptor_; }
    /// The same open file once more.
    File duplicate() const;
    std::uint64_t size() const;

    /// How many bytes could be read. Only the end of the file or a failure makes them fewer than `size`.
    std::size_t read(std::uint64_t offset, void* data, std::size_t size) const;
    /// Whether all bytes were written.
    bool write(std::uint64_t offset, const void* data, std::size_t size);

    /// Whether everything written has reached the system. Also true when no file is open.
    bool close();

private:
    int descriptor_ = -1;
};

}  // namespace Norvane::Ko::detail
