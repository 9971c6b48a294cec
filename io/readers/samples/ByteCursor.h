#pragma once

#include "foundation/ByteView.h"

namespace Kova::Strak
{

/// Takes bytes from a view one after the other, and throws the given error at its end.
class ByteCursor
{
public:
    ByteCursor(const ByteView& bytes, std::uint64_t start, ErrorValue atEnd)
        : m_bytes(bytes), m_position(start), m_atEnd(std::move(atEnd))
    {}

    const unsigned char* take(std::uint64_t count)
    {
        if (!m_bytes.contains(m_position, count))
            throw m_atEnd;
        m_position += count;
        return m_bytes.data() + m_position - count;
    }
    int takeByte() { return *take(1); }

private:
    ByteView m_bytes;
    std::uint64_t m_position;
    ErrorValue m_atEnd;
};

}
