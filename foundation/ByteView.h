#pragma once

#include "foundation/ErrorValue.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <type_traits>

namespace Kova
{

/// Bytes from outside: every read is tested against the end, and numbers are put together in the stated byte order.
class ByteView
{
public:
    enum class Order
    {
        Little,
        Big
    };

    ByteView() = default;
    ByteView(const void* data, std::uint64_t size, Order order = Order::Little)
        : m_data(static_cast<const unsigned char*>(data)), m_size(data ? size : 0), m_order(order)
    {}

    const unsigned char* data() const { return m_data; }
    std::uint64_t size() const { return m_size; }
    Order order() const { return m_order; }
    void setOrder(Order order) { m_order = order; }

    bool contains(std::uint64_t offset, std::uint64_t length) const
    {
        return offset <= m_size && length <= m_size - offset;
    }

    ByteView part(std::uint64_t offset, std::uint64_t length) const
    {
        require(offset, length);
        return {m_data + offset, length, m_order};
    }

    /// An integer or floating-point number; throws where it does not lie inside.
    template <class Number>
    Number read(std::uint64_t offset) const
    {
        static_assert(std::is_arithmetic_v<Number>);
        require(offset, sizeof(Number));
        std::uint64_t bits = 0;
        for (std::size_t i = 0; i < sizeof(Number); ++i)
            bits = bits << 8 | m_data[offset + (m_order == Order::Big ? i : sizeof(Number) - 1 - i)];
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

    /// The text in a field: it ends at its first zero byte, or with the field.
    std::string text(std::uint64_t offset, std::uint64_t length) const
    {
        require(offset, length);
        const unsigned char* const start = m_data + offset;
        return {start, std::find(start, start + length, 0)};
    }

private:
    void require(std::uint64_t offset, std::uint64_t length) const
    {
        if (!contains(offset, length))
            throw ErrorValue("%ld bytes at offset %ld lie outside of data of %ld bytes", length, offset, m_size);
    }

    const unsigned char* m_data = nullptr;
    std::uint64_t m_size = 0;
    Order m_order = Order::Little;
};

}
