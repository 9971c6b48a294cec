/*
 * Checks the strips or tiles of a TIFF directory without decoding them to pixels. One check looks
 * just at the recorded offsets and byte counts; the other reads each piece raw, inflates it into a
 * scratch buffer that is thrown away, and keeps the number of bytes. The sum of those numbers then
 * tells whether the strips hold more than the picture needs. The second check takes the data for
 * zlib streams without looking at the compression tag, so that is for the caller to know.
 */
#include "io/readers/tiff/TiffPieces.h"

#include <algorithm>
#include <limits>
#include <new>
#include <optional>
#include <vector>

#include <tiffio.h>
#include <zlib.h>

namespace Kova::Strak
{
namespace
{

/// Inflates zlib streams only to count their bytes.
class InflateCounter
{
public:
    InflateCounter()
    {
        if (inflateInit(&m_stream) != Z_OK)
            throw std::bad_alloc();
    }
    // A copy would share zlib's internal state, and both destructors would free it.
    InflateCounter(const InflateCounter&) = delete;
    InflateCounter& operator=(const InflateCounter&) = delete;
    ~InflateCounter() { inflateEnd(&m_stream); }

    /// None for a stream that is damaged, cut short, or holds more than the limit.
    std::optional<std::uint64_t> count(std::vector<Bytef>& bytes, std::uint64_t limit)
    {
        // Sets both totals to zero but keeps the allocated state, so one counter serves all the
        // pieces.
        inflateReset(&m_stream);
        m_stream.next_in = bytes.data();
        int status = Z_OK;
        while (status == Z_OK && m_stream.total_out <= limit) {
            // zlib counts input in a uInt, so longer data goes in by slices. Once the input is
            // used up this is 0, and inflate reports an error that ends the loop for a stream cut
            // short.
            m_stream.avail_in = std::min<std::uint64_t>(bytes.size() - m_stream.total_in, mostAtOnce);
            m_stream.next_out = m_scratch.data();
            m_stream.avail_out = m_scratch.size();
            status = inflate(&m_stream, Z_NO_FLUSH);
        }
        // The limit is tested between rounds of 256 KiB, so a stream can end beyond it: with a
        // limit of 300000, the second round may stop at 400000.
        if (status != Z_STREAM_END || m_stream.total_out > limit)
            return std::nullopt;
        return m_stream.total_out;
    }

private:
    static constexpr uInt mostAtOnce = std::numeric_limits<uInt>::max();

    z_stream m_stream{};
    std::vector<Bytef> m_scratch = std::vector<Bytef>(256 * 1024);
};

// Value must be the type libtiff stores for the tag, as the address goes through variadic
// arguments unchecked.
template <class Value>
Value tagValue(TIFF* file, std::uint32_t tag)
{
    Value value = 0;
    TIFFGetFieldDefaulted(file, tag, &value);
    return value;
}

}

TiffPieces::TiffPieces(TIFF* file)
    : m_file(file), m_areTiles(TIFFIsTiled(file)),
      m_count(m_areTiles ? TIFFNumberOfTiles(file) : TIFFNumberOfStrips(file))
{}

bool TiffPieces::areAllWritten() const
{
    for (std::uint32_t index = 0; index < m_count; ++index)
        if (TIFFGetStrileOffset(m_file, index) == 0 || TIFFGetStrileByteCount(m_file, index) == 0)
            return false;
    return true;
}

TiffPieces::Deflate TiffPieces::checkDeflate() const
{
    const std::uint64_t fileSize = TIFFGetSizeProc(m_file)(TIFFClientdata(m_file));
    const bool isReversed = tagValue<std::uint16_t>(m_file, TIFFTAG_FILLORDER) == FILLORDER_LSB2MSB;
    const auto height = tagValue<std::uint32_t>(m_file, TIFFTAG_IMAGELENGTH);
    // All ones where it isn't stated, which libtiff takes for the height.
    const auto rowsPerStrip = tagValue<std::uint32_t>(m_file, TIFFTAG_ROWSPERSTRIP);
    const std::uint64_t fullSize = m_areTiles ? TIFFTileSize64(m_file) : TIFFVStripSize64(m_file, rowsPerStrip);
    const auto readRaw = m_areTiles ? TIFFReadRawTile : TIFFReadRawStrip;

    InflateCounter counter;
    std::vector<Bytef> bytes;
    std::uint64_t total = 0;
    for (std::uint32_t index = 0; index < m_count; ++index) {
        const std::uint64_t offset = TIFFGetStrileOffset(m_file, index);
        // Also keeps the subtraction below from wrapping around.
        if (offset >= fileSize)
            return Deflate::Damaged;
        // A false byte count can't force a huge allocation: with 1000 bytes in the file, offset
        // 900 and count 5000 give 100.
        bytes.resize(std::min(TIFFGetStrileByteCount(m_file, index), fileSize - offset));
        const auto size = static_cast<tmsize_t>(bytes.size());
        if (readRaw(m_file, index, bytes.data(), size) != size)
            return Deflate::Damaged;
        // Raw reads leave the bit order as it is in the file, whereas zlib needs the usual one.
        if (isReversed)
            TIFFReverseBits(bytes.data(), size);
        const std::optional<std::uint64_t> inflated = counter.count(bytes, fullSize);
        if (!inflated)
            return Deflate::Damaged;
        total += *inflated;
    }

    const bool isPlanar = tagValue<std::uint16_t>(m_file, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    const int planes = isPlanar ? tagValue<std::uint16_t>(m_file, TIFFTAG_SAMPLESPERPIXEL) : 1;
    // With 10 rows of 100 bytes in strips of 4 rows, a trimmed last strip makes 1000 in total and
    // a full one 1200, which is FilledUp. Tiles are left out because they are padded at the edges
    // anyway.
    return !m_areTiles && total > planes * TIFFVStripSize64(m_file, height) ? Deflate::FilledUp : Deflate::Sound;
}

}
