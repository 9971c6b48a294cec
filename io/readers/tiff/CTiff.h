#pragma once

#include "Portabel/CordalIP/img.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

struct tiff;

namespace Kova::Strak
{

enum class TiffResult
{
    Success,
    Unspecified,
    Unsupported,
    Corrupt,
    OutOfMemory,
    InvalidDirectory,
    CannotReadTag,
    CannotSetTag,
    InvalidSamplesPerPixel,
    ReadError,
    WriteError,
    CannotOpen,
    NotOpen,
    LutError
};

const char* tiffResultText(TiffResult result);

struct TiffTags
{
    /// An index into a palette stands for three colours.
    int planes() const;

    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t depth = 0;
    std::uint16_t samplesPerPixel = 0;
    std::uint16_t bitsPerSample = 0; ///< libtiff opens no file whose samples differ in that
    std::uint16_t sampleFormat = 0;
    std::uint16_t orientation = 0;
    std::uint16_t photometric = 0;
    std::uint16_t planarConfig = 0;
    std::uint16_t compression = 0;
};

/// The first picture of a TIFF file or, where a DNG file begins with a thumbnail, the first one under that. The image
/// decides how it is read: one plane takes grey as it is stored; more planes take 16-bit RGB as it is stored, and
/// anything of up to 8 bits as libtiff renders it. The reasons for a failure go to the log for grey, else to libtiff's
/// error handler.
class CTiff
{
public:
    CTiff() = default;
    /// libtiff keeps an address inside it.
    CTiff(const CTiff&) = delete;
    CTiff& operator=(const CTiff&) = delete;

    /// A local file, not one of a file system.
    bool open(const std::string& path);
    void close();
    /// Throws where no file is open or it lacks a tag.
    const TiffTags& tags();

    /// Colours of up to 8 bits become 256 times their value.
    void setExpand8Bit(bool expands) { m_expands8Bit = expands; }

    /// What `read` would refuse for an image of this size, as far as that shows before any memory is taken.
    TiffResult check(int planes, std::int64_t rows, std::int64_t cols);
    TiffResult read(Image& image);

private:
    enum class Path
    {
        Grey,
        SixteenBitColor,
        Rgba
    };
    struct Closer
    {
        void operator()(tiff* handle) const;
    };

    bool enterMainPicture();
    std::optional<TiffTags> readTags();
    Path pathFor(int planes) const;
    static TiffResult damageOn(Path path);
    bool holdsUncompressedData() const;

    TiffResult checkGrey(std::int64_t cols) const;
    TiffResult checkSixteenBitColor() const;
    TiffResult checkSixteenBitTarget(int planes, std::int64_t rows, std::int64_t cols) const;
    TiffResult checkRgba(int planes) const;
    bool prepareDeflate();
    TiffResult readGrey(Image& image);
    TiffResult readStrips(Image& image);
    TiffResult readTiles(Image& image);
    TiffResult readRgba(Image& image);

    bool m_wasWarnedOfDamage = false; ///< since the pixels began to be read
    std::unique_ptr<tiff, Closer> m_handle;
    std::optional<TiffTags> m_tags;
    bool m_hasTriedTags = false;
    bool m_expands8Bit = false;
};

}
