/*
 * Builds raw frames in memory as one block of bytes, the header first and the samples right behind
 * it. The constructor fills in the header and a test pattern, and greyFrame() replaces that
 * pattern with vertical bands. header() and samples() are views into the block, so changes through
 * them show up in data(). pack() comes last and once, since it reads 16-bit samples and leaves
 * 12-bit ones in their place.
 */
#pragma once

#include "foundation/metadata/FileHeader.h"

#include <cstring>
#include <vector>

namespace Kova::test
{

/// A frame as a camera records it, with a 16-bit sample for each site.
class RecordedFrame
{
public:
    RecordedFrame(int width, int height) : m_bytes(sizeof(KovaFileHeaderV3) + std::size_t(width) * height * 2)
    {
        KovaFileHeaderV3& fields = header();
        initFileHeaderV3(fields);
        fields.imageDataInfo.Width = static_cast<std::uint32_t>(width);
        fields.imageDataInfo.Height = static_cast<std::uint32_t>(height);
        fields.imageDataInfo.FullImage.Width = fields.imageDataInfo.Width;
        fields.imageDataInfo.DataType = KovaRawMeta::Plain16Bit;
        fields.imageContentInfo.ColorProcessingVersion = 4;
        fields.imageContentInfo.WhitePoint = 5600;
        fields.imageContentInfo.Tint = 0;
        for (float& gain : fields.imageContentInfo.WhiteBalanceGains)
            gain = 1;
        fields.imageContentInfo.ExposureIndex = 400;
        fields.imageContentInfo.TargetColorSpace = 0;
        fields.imageContentInfo.Sharpness = 100;
        fields.imageContentInfo.AnamorphicFactor = 1;
        fields.cameraInfo.NdFilter = 0;

        std::uint16_t* sample = samples();
        // The remainder keeps each code within 0 to 4095, so that it fits 12 bits. At x = 5, y = 0
        // it is 175 + 1500 + 300 = 1975.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                *sample++ = static_cast<std::uint16_t>(
                    (7 * x * x + 13 * y * y + 5 * x * y + 1500 * ((x / 5 + y / 7) % 2) + 300) % 4096);
    }

    KovaFileHeaderV3& header() { return *reinterpret_cast<KovaFileHeaderV3*>(m_bytes.data()); }
    std::uint16_t* samples() { return reinterpret_cast<std::uint16_t*>(m_bytes.data() + sizeof(KovaFileHeaderV3)); }

    /// Squeezes the samples as most cameras do: eight of 12 bits into three words, highest bits first, the samples of a
    /// pair changed over.
    void pack()
    {
        const std::uint16_t* from = samples();
        const std::size_t count = (m_bytes.size() - sizeof(KovaFileHeaderV3)) / sizeof *from;
        unsigned char* to = reinterpret_cast<unsigned char*>(samples());
        // Works in place: each round reads 16 bytes and writes 12, so writing never overtakes
        // reading. The number of samples must be a multiple of eight.
        for (std::size_t i = 0; i < count; i += 8, from += 8, to += 12) {
            const std::uint32_t s[8] = {from[1], from[0], from[3], from[2], from[5], from[4], from[7], from[6]};
            // Samples that straddle two words are split: if s[2] is 0xABC, 0xAB ends the first
            // word and 0xC begins the second. A code above 4095 would spill into its neighbour's
            // bits.
            const std::uint32_t words[3] = {s[0] << 20 | s[1] << 8 | s[2] >> 4,
                                            s[2] << 28 | s[3] << 16 | s[4] << 4 | s[5] >> 8,
                                            s[5] << 24 | s[6] << 12 | s[7]};
            std::memcpy(to, words, sizeof words);
        }
        // Three bytes for two samples: 16 samples shrink from 32 bytes to 24.
        m_bytes.resize(sizeof(KovaFileHeaderV3) + count / 2 * 3);
        header().imageDataInfo.DataType = KovaRawMeta::Packed12Bit;
    }

    const char* data() const { return m_bytes.data(); }
    std::size_t size() const { return m_bytes.size(); }

private:
    std::vector<char> m_bytes;
};

/// A frame of grey bands, from left to right, whose samples the camera has balanced.
inline RecordedFrame greyFrame(int width, int height, const std::vector<std::uint16_t>& codes)
{
    RecordedFrame frame(width, height);
    std::uint16_t* sample = frame.samples();
    // Scales x to an index into the codes, of which there must be at least one. With three codes
    // and a width of 12, columns 0 to 3 get the first, 4 to 7 the second and 8 to 11 the third.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *sample++ = codes[std::size_t(x) * codes.size() / std::size_t(width)];
    return frame;
}

}
