/*
 * Holds a picture as three channel records, each a first sample with a pixel stride in samples and
 * a line stride in bytes, over up to three memory blocks. Allocating and mapping blocks share one
 * path: prepare() empties the container and sets the strides, the blocks are filled in, and
 * connectBlocks() points the channels into them. Mapping ready-made records skips the blocks and
 * leaves the layout at ChannelRecords. One ownership flag decides whether reset(), and with it the
 * destructor, frees the blocks. Pixel access reads the records, not the blocks, so it works alike
 * for owned and mapped memory.
 */
#include "KovaRaw/RgbImageData.h"

#include "api/PublicError.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <string_view>

namespace KovaRaw
{

namespace
{

constexpr std::uint64_t blockAlignment = 64;

/// In the order of the container's layouts.
struct LayoutTraits
{
    int blocks;
    int channels;
    int pixelStride;
    int firstSample[3]; ///< of each channel in its block
};
// ChannelRecords has no row here, so the table must not be indexed with it. Channel 0 is red: in
// the BGR row it starts at sample 2.
constexpr LayoutTraits layoutTraits[] = {
    {3, 3, 1, {0, 0, 0}},
    {1, 3, 3, {0, 1, 2}},
    {1, 3, 3, {2, 1, 0}},
    {1, 1, 1, {0}},
};

// Bytes of a row without padding, in 64 bits so that a large width can't overflow before prepare()
// checks it. An interleaved row of 2880 unsigned shorts takes 2 * 3 * 2880 = 17280.
template <class T>
std::int64_t rowSize(const LayoutTraits& layout, int width)
{
    return std::int64_t{sizeof(T)} * layout.pixelStride * width;
}

/// Whether these samples follow one another in every pixel.
template <class T>
bool areInterleaved(const ChannelDataTpl<T>& first, const ChannelDataTpl<T>& second, const ChannelDataTpl<T>& third,
                    int pixelStride)
{
    const auto precedes = [&](const ChannelDataTpl<T>& one, const ChannelDataTpl<T>& next) {
        return one.pixelStride == pixelStride && next.pixelStride == pixelStride && one.data + 1 == next.data &&
               one.lineStride == next.lineStride;
    };
    return precedes(first, second) && precedes(second, third);
}

}

template <class T>
ChannelDataTpl<T>::ChannelDataTpl() : ChannelDataTpl(nullptr, 0, 0)
{}

template <class T>
ChannelDataTpl<T>::ChannelDataTpl(T* firstSample, int samplesPerPixel, int bytesPerLine)
    : data(firstSample), pixelStride(samplesPerPixel), lineStride(bytesPerLine)
{}

template <class T>
void ChannelDataTpl<T>::reset()
{
    *this = ChannelDataTpl();
}

template <class T>
T& ChannelDataTpl<T>::pix(int row, int column) const
{
    // Lines are stepped in bytes, because padding needn't be a multiple of the sample size, and
    // pixels in samples. With strides of 17280 and 3, pix(2, 5) lies 34560 bytes and 15 samples
    // after the first.
    std::byte* const line = reinterpret_cast<std::byte*>(data) + std::ptrdiff_t{row} * lineStride;
    return reinterpret_cast<T*>(line)[std::ptrdiff_t{column} * pixelStride];
}

template <class T>
RgbImageDataTpl<T>::RgbImageDataTpl() : m_width(0), m_height(0), m_layout(ChannelRecords), m_blocks(), m_isOwner(false)
{}

template <class T>
RgbImageDataTpl<T>::RgbImageDataTpl(const RgbImageDataTpl& source) : RgbImageDataTpl()
{
    // Channel records come without blocks to copy, so the copy of such a container is empty.
    if (source.m_layout == ChannelRecords)
        return;
    const LayoutTraits& layout = layoutTraits[source.m_layout];
    const std::int64_t usedSize = rowSize<T>(layout, source.m_width);
    const int lineStride = source.m_channels[0].lineStride;
    // The copy owns its memory even where the source is only a view, and keeps the source's line
    // stride. A constructor can't return an ErrorValue, so a failure is thrown.
    if (allocate(source.m_layout, source.m_height, source.m_width, static_cast<int>(lineStride - usedSize)).isError())
        throw std::bad_alloc();
    // Row by row: a host's last row may end without padding.
    for (int block = 0; block < layout.blocks; ++block) {
        // With a pixel stride of 1, these records serve only to find the start of each row; one
        // memcpy then takes all the channels in the block.
        const ChannelDataTpl<T> from(source.m_blocks[block], 1, lineStride);
        const ChannelDataTpl<T> to(m_blocks[block], 1, lineStride);
        for (int row = 0; row < m_height; ++row)
            std::memcpy(&to.pix(row, 0), &from.pix(row, 0), static_cast<std::size_t>(usedSize));
    }
}

template <class T>
RgbImageDataTpl<T>& RgbImageDataTpl<T>::operator=(const RgbImageDataTpl& source)
{
    if (this == &source)
        return *this;
    // The source may be a view of this container's memory.
    RgbImageDataTpl copy(source);
    // The old blocks leave with the local copy, whose destructor frees them if they were owned. If
    // copying throws, this container is still unchanged.
    std::swap(m_width, copy.m_width);
    std::swap(m_height, copy.m_height);
    std::swap(m_channels, copy.m_channels);
    std::swap(m_layout, copy.m_layout);
    std::swap(m_blocks, copy.m_blocks);
    std::swap(m_isOwner, copy.m_isOwner);
    return *this;
}

template <class T>
RgbImageDataTpl<T>::~RgbImageDataTpl()
{
    reset();
}

template <class T>
void RgbImageDataTpl<T>::reset()
{
    // Owned blocks must come from malloc or aligned_alloc, as they go to std::free. Unused ones
    // are null, which free ignores.
    if (m_isOwner)
        for (T* block : m_blocks)
            std::free(block);
    for (ChannelDataTpl<T>& channel : m_channels)
        channel.reset();
    std::fill(std::begin(m_blocks), std::end(m_blocks), nullptr);
    m_width = 0;
    m_height = 0;
    m_layout = ChannelRecords;
    m_isOwner = false;
}

/// An empty container of this size, with strides and without memory.
template <class T>
ErrorValue RgbImageDataTpl<T>::prepare(Layout layout, int height, int width, int rowPadding)
{
    // The previous image is gone even when the new size is refused.
    reset();
    const LayoutTraits& traits = layoutTraits[layout];
    const std::int64_t lineStride = rowSize<T>(traits, width) + rowPadding;
    // Zero height or width is accepted. The line stride has to fit the int of the channel records.
    if (height < 0 || width < 0 || rowPadding < 0 || lineStride > std::numeric_limits<int>::max())
        return ErrorValue("Invalid image size %dx%d with a row padding of %d bytes", width, height, rowPadding);
    m_width = width;
    m_height = height;
    m_layout = layout;
    for (int channel = 0; channel < traits.channels; ++channel)
        m_channels[channel] = {nullptr, traits.pixelStride, static_cast<int>(lineStride)};
    return {};
}

template <class T>
void RgbImageDataTpl<T>::connectBlocks()
{
    const LayoutTraits& traits = layoutTraits[m_layout];
    // Planar channels get a block each (channel % 3); interleaved ones share block 0 (channel % 1)
    // and differ in their first sample.
    for (int channel = 0; channel < traits.channels; ++channel)
        m_channels[channel].data = m_blocks[channel % traits.blocks] + traits.firstSample[channel];
}

template <class T>
ErrorValue RgbImageDataTpl<T>::allocate(Layout layout, int height, int width, int rowPadding)
{
    const ErrorValue refusal = prepare(layout, height, width, rowPadding);
    if (refusal.isError())
        return refusal;
    const std::uint64_t imageSize = std::uint64_t(height) * m_channels[0].lineStride;
    // aligned_alloc wants a multiple of the alignment. This always adds some room, so even an
    // empty image gets a block: 0 bytes become 64, 100 become 128, and 128 become 192.
    const std::uint64_t blockSize = (imageSize / blockAlignment + 1) * blockAlignment;
    // Set before the loop, so that reset() frees the earlier planes when a later one can't be
    // allocated.
    m_isOwner = true;
    for (int block = 0; block < layoutTraits[layout].blocks; ++block) {
        m_blocks[block] = static_cast<T*>(std::aligned_alloc(blockAlignment, blockSize));
        if (!m_blocks[block]) {
            reset();
            return KovaRawPrivate::publicError(0, "Failed to allocate %d bytes for color plane %d",
                                               imageSize + blockAlignment - 1, block);
        }
    }
    connectBlocks();
    return {};
}

template <class T>
ErrorValue RgbImageDataTpl<T>::findInterleaved(const char* colorOrder, Layout& layout)
{
    // A null order is treated as an empty one. Any refused order also empties the container.
    const std::string_view order(colorOrder ? colorOrder : "");
    if (order != "RGB" && order != "BGR") {
        const ErrorValue refusal = KovaRawPrivate::publicError(0, "Invalid color order %s", colorOrder);
        reset();
        return refusal;
    }
    layout = order == "RGB" ? InterleavedRgb : InterleavedBgr;
    return {};
}

template <class T>
ErrorValue RgbImageDataTpl<T>::allocPlanarImage(int height, int width, int rowPadding)
{
    return allocate(Planar, height, width, rowPadding);
}

template <class T>
ErrorValue RgbImageDataTpl<T>::allocInterleavedImage(int height, int width, const char* colorOrder, int rowPadding)
{
    Layout layout = ChannelRecords;
    const ErrorValue refusal = findInterleaved(colorOrder, layout);
    return refusal.isError() ? refusal : allocate(layout, height, width, rowPadding);
}

template <class T>
ErrorValue RgbImageDataTpl<T>::allocMonochromeImage(int height, int width)
{
    return allocate(Monochrome, height, width, 0);
}

template <class T>
ErrorValue RgbImageDataTpl<T>::mapBlocks(Layout layout, int height, int width, int rowPadding, T* first, T* second,
                                         T* third)
{
    const ErrorValue refusal = prepare(layout, height, width, rowPadding);
    if (refusal.isError())
        return refusal;
    T* const blocks[] = {first, second, third};
    for (int block = 0; block < layoutTraits[layout].blocks; ++block) {
        // Only the blocks that the layout uses are checked, so callers pass null for the rest. A
        // refusal leaves the container empty, not half mapped.
        if (!blocks[block]) {
            reset();
            return ErrorValue("No memory given for color plane %d", block);
        }
        m_blocks[block] = blocks[block];
    }
    connectBlocks();
    return {};
}

// The size isn't read: the host must provide memory for all rows at the resulting line stride. The
// container doesn't own it unless setDataOwnership() says so afterwards.
template <class T>
ErrorValue RgbImageDataTpl<T>::map(T* data, std::uint64_t /*size*/, int height, int width, int rowPadding)
{
    return mapBlocks(Monochrome, height, width, rowPadding, data, nullptr, nullptr);
}

template <class T>
ErrorValue RgbImageDataTpl<T>::map(T* data, std::uint64_t /*size*/, int height, int width, const char* colorOrder,
                                   int rowPadding)
{
    Layout layout = ChannelRecords;
    const ErrorValue refusal = findInterleaved(colorOrder, layout);
    return refusal.isError() ? refusal : mapBlocks(layout, height, width, rowPadding, data, nullptr, nullptr);
}

template <class T>
ErrorValue RgbImageDataTpl<T>::map(T* red, T* green, T* blue, std::uint64_t /*size*/, int height, int width,
                                   int rowPadding)
{
    return mapBlocks(Planar, height, width, rowPadding, red, green, blue);
}

template <class T>
ErrorValue RgbImageDataTpl<T>::map(const ChannelDataTpl<T>& red, const ChannelDataTpl<T>& green,
                                   const ChannelDataTpl<T>& blue, int height, int width)
{
    // The records may be this container's own.
    const ChannelDataTpl<T> channels[] = {red, green, blue};
    // Leaves the blocks null, so there is nothing to free later, even with ownership set. Strides
    // and size are taken over unchecked.
    reset();
    std::copy(std::begin(channels), std::end(channels), m_channels);
    m_width = width;
    m_height = height;
    return {};
}

// Giving up ownership leaves it to the caller to free the blocks; taking it hands mapped ones to
// std::free at the next reset().
template <class T>
void RgbImageDataTpl<T>::setDataOwnership(bool isOwner)
{
    m_isOwner = isOwner;
}

template <class T>
bool RgbImageDataTpl<T>::getDataOwnership() const
{
    return m_isOwner;
}

template <class T>
int RgbImageDataTpl<T>::width() const
{
    return m_width;
}

template <class T>
int RgbImageDataTpl<T>::height() const
{
    return m_height;
}

template <class T>
const ChannelDataTpl<T>& RgbImageDataTpl<T>::channelData(int channel) const
{
    // The index isn't checked and must be 0, 1 or 2. Channels that the picture lacks have null
    // data.
    return m_channels[channel];
}

template <class T>
T& RgbImageDataTpl<T>::pix(int channel, int row, int column)
{
    return m_channels[channel].pix(row, column);
}

template <class T>
void RgbImageDataTpl<T>::zero()
{
    // Goes through the channels' own samples, so row padding and a fourth sample per pixel, as in
    // RGBA, keep their values.
    for (const ChannelDataTpl<T>& channel : m_channels)
        for (int row = 0; channel.data && row < m_height; ++row)
            for (int column = 0; column < m_width; ++column)
                channel.pix(row, column) = T{};
}

template <class T>
bool RgbImageDataTpl<T>::isPlanar() const
{
    return std::all_of(std::begin(m_channels), std::end(m_channels),
                       [](const ChannelDataTpl<T>& channel) { return channel.data && channel.pixelStride == 1; });
}

template <class T>
bool RgbImageDataTpl<T>::isInterleavedRGB() const
{
    return areInterleaved(m_channels[0], m_channels[1], m_channels[2], 3);
}

template <class T>
bool RgbImageDataTpl<T>::isInterleavedBGR() const
{
    // The same test with the channels reversed: blue must come first in memory.
    return areInterleaved(m_channels[2], m_channels[1], m_channels[0], 3);
}

template <class T>
bool RgbImageDataTpl<T>::isInterleavedRGBA() const
{
    return areInterleaved(m_channels[0], m_channels[1], m_channels[2], 4);
}

template <class T>
bool RgbImageDataTpl<T>::isLinearInterleavedRGBA() const
{
    // Rows must also follow one another without padding: 1920 pixels of unsigned short need a line
    // stride of 4 * 2 * 1920 = 15360.
    return isInterleavedRGBA() && m_channels[0].lineStride == std::int64_t{4 * sizeof(T)} * m_width;
}

template <class T>
bool RgbImageDataTpl<T>::isMonochrome() const
{
    return m_channels[0].data && !m_channels[1].data && !m_channels[2].data;
}

// The member definitions are in this source file, so other code can link only against the sample
// types instantiated here.
template struct ChannelDataTpl<unsigned short>;
template struct ChannelDataTpl<half>;
template class RgbImageDataTpl<unsigned short>;
template class RgbImageDataTpl<half>;

}
