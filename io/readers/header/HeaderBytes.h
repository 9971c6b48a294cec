#pragma once

#include "foundation/ByteView.h"

#include <algorithm>
#include <array>

namespace Kova::Strak
{

/// A copy of a file's header, which outlives the open file. All zeros until it is loaded.
template <std::size_t Size>
class HeaderBytes
{
public:
    static constexpr std::size_t size = Size;

    /// Little-endian until told otherwise.
    void load(const ByteView& bytes)
    {
        std::copy_n(bytes.part(0, Size).data(), Size, m_bytes.begin());
        m_order = ByteView::Order::Little;
    }

    /// The header is big-endian where it begins with this number in that order, whatever else it may begin with.
    template <class Magic>
    bool detectBigEndian(Magic magic)
    {
        m_order = ByteView::Order::Big;
        if (view().template read<Magic>(0) != magic)
            m_order = ByteView::Order::Little;
        return m_order == ByteView::Order::Big;
    }

    ByteView view() const { return {m_bytes.data(), Size, m_order}; }
    int byte(std::size_t offset) const { return view().template read<std::uint8_t>(offset); }
    int shortAt(std::size_t offset) const { return view().template read<std::uint16_t>(offset); }
    std::uint32_t word(std::size_t offset) const { return view().template read<std::uint32_t>(offset); }
    std::int32_t signedWord(std::size_t offset) const { return view().template read<std::int32_t>(offset); }
    float floatAt(std::size_t offset) const { return view().template read<float>(offset); }

private:
    std::array<unsigned char, Size> m_bytes{};
    ByteView::Order m_order = ByteView::Order::Little;
};

}
