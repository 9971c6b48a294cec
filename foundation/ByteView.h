#pragma once

#include "foundation/ErrorValue.h"

#include <cstdint>
#include <cstring>
#include <type_traits>

namespace Kova
{

/// Bytes from outside: every read is tested against the end. Numbers are little-endian.
class ByteView
{
public:
    ByteView() = default;
    ByteView(const void* data, std::uint64_t size)
        : m_data(static_cast<const unsigned char*>(data)), m_size(data ? size : 0)
    {}

    const unsigned char* data() const { return m_data; }
    std::uint64_t size() const { return m_size; }

    bool contains(std::uint64_t offset, std::uint64_t length) const
    {
        return offset <= m_size && length <= m_size - offset;
    }

    ByteView part(std::uint64_t offset, std::uint64_t length) const
    {
        require(offset, length);
        return {m_data + offset, length};
    }

    /// An integer or floating-point number; throws where it does not lie inside.
    template <class Number>
    Number read(std::uint64_t offset) const
    {
        static_assert(std::is_arithmetic_v<Number>);
        require(offset, sizeof(Number));
        std::uint64_t bits = 0;
        for (std::size_t i = sizeof(Number); i-- > 0;)
            bits = bits << 8 | m_data[offset + i];
        if constexpr (std::is_same_v<Number, float>) {
            const auto narrow = static_cast<std::uint32_t>(bits);
            float number;
            std::memcpy(&number, &narrow, sizeof number);
            return number;
        } else if constexpr (std::is_same_v<Number, double>) {
            double number;
            std::memcpy(&number, &bits, sizeof number);
            return number;
        } else {
            return static_cast<Number>(bits);
        }
    }

private:
    void require(std::uint64_t offset, std::uint64_t length) const
    {
        if (!contains(offset, length))
            throw ErrorValue("%ld bytes at offset %ld lie outside of data of %ld bytes", length, offset, m_size);
    }

    const unsigned char* m_data = nullptr;
    std::uint64_t m_size = 0;
};

}
