#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Kova::Strak
{

/// Turns the samples of a file into 16-bit image values.
class ConversionLut
{
public:
    static constexpr int maxBits = 16;

    /// The table of one colour.
    struct Channel
    {
        const std::uint16_t* entries = nullptr;
        std::uint16_t lastIndex = 0; ///< larger samples take this entry
    };

    /// Stretches samples of these bits to 0..65535. Made on first use and shared.
    static std::shared_ptr<const ConversionLut> fullRange(int bits);
    /// The low 16 bits of a LUT file of three channels with an entry for each sample. Throws.
    static std::shared_ptr<const ConversionLut> fromFile(const std::string& path, int bits);

    /// The entries of one channel for all colours, or of three channels one after the other.
    ConversionLut(std::vector<std::uint16_t> entries, std::size_t depth) : m_entries(std::move(entries)), m_depth(depth)
    {}

    Channel channel(int color) const
    {
        return {m_entries.data() + color * m_depth % m_entries.size(), static_cast<std::uint16_t>(m_depth - 1)};
    }

private:
    std::vector<std::uint16_t> m_entries;
    std::size_t m_depth;
};

}
