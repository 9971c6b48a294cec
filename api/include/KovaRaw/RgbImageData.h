#pragma once

#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"

#include <cstdint>

#include <Imath/half.h>

namespace KovaRaw
{

/// Where the samples of one colour lie.
template <class T>
struct KOVARAW_API ChannelDataTpl
{
    ChannelDataTpl();
    ChannelDataTpl(T* firstSample, int samplesPerPixel, int bytesPerLine);

    void reset();
    T& pix(int row, int column) const;

    T* data;
    int pixelStride; ///< samples from one pixel to the next
    int lineStride;  ///< bytes from one row to the next
};

/// A picture of the host: it has memory of its own or is a view of memory that the host keeps alive. T is unsigned
/// short or half; both are compiled into the library. Each alloc or map call replaces the picture that was there.
/// Row padding is in bytes.
template <class T>
class KOVARAW_API RgbImageDataTpl
{
public:
    RgbImageDataTpl();
    /// A copy has memory of its own in the same layout. A view that was mapped from three ChannelDataTpl gives an
    /// empty copy.
    RgbImageDataTpl(const RgbImageDataTpl& source);
    RgbImageDataTpl& operator=(const RgbImageDataTpl& source);
    ~RgbImageDataTpl();

    ErrorValue allocPlanarImage(int height, int width, int rowPadding);
    /// The colour order is "RGB" or "BGR".
    ErrorValue allocInterleavedImage(int height, int width, const char* colorOrder, int rowPadding);
    ErrorValue allocMonochromeImage(int height, int width);

    // These make the image a view of the host's memory. None of them checks `size`: a buffer that is too small for the
    // picture is overrun.

    /// Monochrome.
    ErrorValue map(T* data, std::uint64_t size, int height, int width, int rowPadding);
    /// Interleaved, in the colour order "RGB" or "BGR".
    ErrorValue map(T* data, std::uint64_t size, int height, int width, const char* colorOrder, int rowPadding);
    /// Planar.
    ErrorValue map(T* red, T* green, T* blue, std::uint64_t size, int height, int width, int rowPadding);
    /// Each channel described by itself, as for RGBA.
    ErrorValue map(const ChannelDataTpl<T>& red, const ChannelDataTpl<T>& green, const ChannelDataTpl<T>& blue,
                   int height, int width);

    /// An owner passes its memory to std::free when it is destroyed, or allocated, mapped or assigned again. An image
    /// owns what it has allocated, and not what was mapped.
    void setDataOwnership(bool isOwner);
    bool getDataOwnership() const;

    int width() const;
    int height() const;
    const ChannelDataTpl<T>& channelData(int channel) const;
    T& pix(int channel, int row, int column);
    /// Sets all samples to 0.
    void zero();

    bool isPlanar() const;
    bool isInterleavedRGB() const;
    bool isInterleavedBGR() const;
    bool isInterleavedRGBA() const;
    /// Interleaved RGBA without gaps between the rows.
    bool isLinearInterleavedRGBA() const;
    bool isMonochrome() const;

private:
    enum Layout
    {
        Planar,
        InterleavedRgb,
        InterleavedBgr,
        Monochrome,
        ChannelRecords
    };
    ErrorValue findInterleaved(const char* colorOrder, Layout& layout);
    ErrorValue prepare(Layout layout, int height, int width, int rowPadding);
    ErrorValue allocate(Layout layout, int height, int width, int rowPadding);
    ErrorValue mapBlocks(Layout layout, int height, int width, int rowPadding, T* first, T* second, T* third);
    void connectBlocks();
    void reset();

    int m_width;
    int m_height;
    ChannelDataTpl<T> m_channels[3];
    Layout m_layout;
    T* m_blocks[3];
    bool m_isOwner;
};

}
