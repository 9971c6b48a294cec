#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

namespace Kova::test
{

/// The bytes of a file, put together by hand.
struct FileBytes
{
    explicit FileBytes(std::size_t headerSize, bool bigEndian = true) : bytes(headerSize, '\0'), isBig(bigEndian) {}

    FileBytes& put(std::size_t offset, std::size_t size, std::uint32_t value)
    {
        bytes.resize(std::max(bytes.size(), offset + size));
        for (std::size_t i = 0; i < size; ++i)
            bytes[offset + (isBig ? size - 1 - i : i)] = static_cast<char>(value >> 8 * i);
        return *this;
    }
    FileBytes& putText(std::size_t offset, const std::string& text)
    {
        bytes.resize(std::max(bytes.size(), offset + text.size()));
        bytes.replace(offset, text.size(), text);
        return *this;
    }
    /// Numbers of `size` bytes each.
    FileBytes& add(std::size_t size, const std::vector<std::uint32_t>& values)
    {
        for (const std::uint32_t value : values)
            put(bytes.size(), size, value);
        return *this;
    }
    FileBytes& cut(std::size_t count)
    {
        bytes.resize(bytes.size() - count);
        return *this;
    }

    std::string bytes;
    bool isBig;
};

/// The header of a DPX file with one element, whose pixels are to follow. Its total size is left unset.
inline FileBytes dpx(int width, int height, int bits, int descriptor, bool bigEndian = true)
{
    return FileBytes(2048, bigEndian)
        .put(0, 4, 0x53445058)
        .put(770, 2, 1)
        .put(772, 4, width)
        .put(776, 4, height)
        .put(800, 1, descriptor)
        .put(803, 1, bits)
        .put(804, 2, bits == 10)
        .put(808, 4, 2048);
}

}
