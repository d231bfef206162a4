#pragma once

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

/// The content of a file, put together by hand from little-endian values.
///
///     const Bytes expected = Bytes().add<std::uint64_t>(3).add(1.5).zeros(72);
class Bytes {
public:
    template <class Value>
    Bytes& add(Value value)
    {
        text_.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    Bytes& add(const Bytes& more)
    {
        text_ += more.text_;
        return *this;
    }
    Bytes& zeros(std::size_t count)
    {
        text_.append(count, '\0');
        return *this;
    }
    /// Fills up to a total of `size` bytes.
    Bytes& zerosTo(std::size_t size) { return zeros(size - text_.size()); }

    const std::string& text() const { return text_; }
    void writeTo(const std::filesystem::path& path) const { std::ofstream(path, std::ios::binary) << text_; }

private:
    std::string text_;
};

inline std::string ReadFile(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}
