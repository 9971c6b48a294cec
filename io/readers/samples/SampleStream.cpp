/*
 * Unpacks samples of 1 to 16 bits into 16-bit values. SampleStream::read finds the unit that holds
 * the first sample, unpacks whole units into m_samples and returns a pointer to the sample asked
 * for. unitOf serves both read and byteCount, so the bytes fetched and the samples written go by
 * the same sizes.
 */
#include "io/readers/samples/SampleStream.h"

#include "foundation/PackedSamples.h"
#include "foundation/TargetClones.h"

namespace Kova::Strak
{
namespace
{

/// The fewest bytes that can be unpacked on their own.
struct Unit
{
    std::uint64_t bytes;
    std::uint64_t samples;
};

Unit unitOf(int bits)
{
    switch (bits) {
    case 10:
        return {4, 3};
    case 12:
        return {packedGroupSize, samplesPerGroup};
    case 16:
        return {2, 1};
    default:
        // For 1, 2, 4 and 8 bits, which divide a byte evenly into 8, 4, 2 and 1 samples.
        return {1, static_cast<std::uint64_t>(8 / bits)};
    }
}

template <class Word, bool isBigEndian>
Word wordAt(const unsigned char* bytes, std::size_t index)
{
    Word word;
    // Copied rather than cast, as the bytes need not be aligned for a word.
    std::memcpy(&word, bytes + index * sizeof word, sizeof word);
    if constexpr (!isBigEndian)
        return word;
    else if constexpr (sizeof word == 2)
        return __builtin_bswap16(word);
    else
        return __builtin_bswap32(word);
}

template <bool isBigEndian>
void unpackFields(const unsigned char* __restrict bytes, std::size_t words, FieldShifts shifts,
                  std::uint16_t* __restrict samples)
{
    for (std::size_t i = 0; i < words; ++i) {
        const std::uint32_t word = wordAt<std::uint32_t, isBigEndian>(bytes, i);
        // The shift binds more tightly than the mask. With fieldsPaddedBelow the first sample is
        // bits 22 to 31.
        samples[3 * i] = word >> shifts[0] & 0x3FF;
        samples[3 * i + 1] = word >> shifts[1] & 0x3FF;
        samples[3 * i + 2] = word >> shifts[2] & 0x3FF;
    }
}

KOVARAW_CLONES
void unpackTenBits(const ByteView& words, FieldShifts shifts, std::uint16_t* samples)
{
    if (words.order() == ByteView::Order::Big)
        unpackFields<true>(words.data(), words.size() / 4, shifts, samples);
    else
        unpackFields<false>(words.data(), words.size() / 4, shifts, samples);
}

void unpackSixteenBits(const ByteView& words, std::uint16_t* __restrict samples)
{
    const bool isBigEndian = words.order() == ByteView::Order::Big;
    const unsigned char* const bytes = words.data();
    for (std::size_t i = 0, count = words.size() / 2; i < count; ++i)
        samples[i] = isBigEndian ? wordAt<std::uint16_t, true>(bytes, i) : wordAt<std::uint16_t, false>(bytes, i);
}

void unpackPartsOfBytes(const ByteView& bytes, int bits, std::uint16_t* samples)
{
    // With 2 bits, the byte 0xE4 gives 0, 1, 2, 3.
    for (std::size_t i = 0; i < bytes.size(); ++i)
        for (int shift = 0; shift < 8; shift += bits)
            *samples++ = bytes.data()[i] >> shift & ((1 << bits) - 1);
}

}

std::uint64_t SampleStream::byteCount(int bits, std::uint64_t samples)
{
    const Unit unit = unitOf(bits);
    // Rounds up to whole units: 4 samples of 10 bits need (4 + 2) / 3 = 2 words, which are 8
    // bytes.
    return (samples + unit.samples - 1) / unit.samples * unit.bytes;
}

const std::uint16_t* SampleStream::read(std::uint64_t first, std::size_t count)
{
    const Unit unit = unitOf(m_bits);
    const std::uint64_t skipped = first % unit.samples;
    // For 10 bits, first 7 and count 4, one sample is skipped: the part begins with word 2 at byte
    // 8 and has room for 5 samples, again 8 bytes.
    const ByteView bytes = m_bytes.part(first / unit.samples * unit.bytes, byteCount(m_bits, skipped + count));
    const std::size_t units = bytes.size() / unit.bytes;
    // Sized for whole units, since the unpackers write every sample of a unit, also those before
    // and after the wanted ones. Resizing may move the buffer, which ends the life of pointers
    // from earlier calls.
    m_samples.resize(units * unit.samples);
    switch (m_bits) {
    case 8:
        std::copy_n(bytes.data(), units, m_samples.data());
        break;
    case 10:
        unpackTenBits(bytes, m_shifts, m_samples.data());
        break;
    case 12:
        unpackSamples(bytes.data(), m_samples.data(), units);
        break;
    case 16:
        unpackSixteenBits(bytes, m_samples.data());
        break;
    default:
        unpackPartsOfBytes(bytes, m_bits, m_samples.data());
    }
    return m_samples.data() + skipped;
}

}
