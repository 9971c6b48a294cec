/*
 * Copies a decoded picture of 16-bit samples into a planar or interleaved container. An empty
 * container first gets planar memory of the picture's size. Size, layout and number of planes are
 * then checked before the copying starts, so a host's container that doesn't fit is returned with
 * an error and its samples unchanged. The rows are finally shared out as stripes, each copied
 * plane by plane or woven into pixels.
 */
#include "api/frame/CopyImageData.h"

#include "api/PublicError.h"
#include "foundation/TargetClones.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

using KovaRaw::ChannelDataTpl;
using KovaRaw::ErrorCodes;
using KovaRaw::ErrorValue;
using KovaRaw::RgbImageDataTpl;

namespace KovaRawPrivate
{

namespace
{

/// Samples of either type, taken as the 16 bits that they are.
using Bits = std::uint16_t;

// The __restrict promises that the target overlaps none of the sources. The sources may be one and
// the same plane, as they are for grey.
KOVARAW_CLONES
void interleaveThree(const Bits* first, const Bits* second, const Bits* third, Bits* __restrict pixels, int width)
{
    for (int x = 0; x < width; ++x) {
        pixels[3 * x] = first[x];
        pixels[3 * x + 1] = second[x];
        pixels[3 * x + 2] = third[x];
    }
}

KOVARAW_CLONES
void interleaveWithAlpha(const Bits* first, const Bits* second, const Bits* third, Bits* __restrict pixels, int width)
{
    for (int x = 0; x < width; ++x) {
        // Packs a pixel into one 64-bit write: 1, 2 and 3 give 0x0000000300020001, which
        // little-endian memory holds as 1, 2, 3, 0. The fourth sample is thus overwritten with 0.
        // The samples are widened before the shift, since shifting an int by 32 is undefined, and
        // memcpy spares the target from having to be 8-byte aligned.
        const std::uint64_t pixel = first[x] | std::uint64_t{second[x]} << 16 | std::uint64_t{third[x]} << 32;
        std::memcpy(pixels + 4 * x, &pixel, sizeof pixel);
    }
}

template <class T>
bool isInterleavedBGRA(const RgbImageDataTpl<T>& container)
{
    // Describes the same picture with the first and third channels exchanged, so that the test for
    // RGBA answers for BGRA.
    RgbImageDataTpl<T> exchanged;
    exchanged.map(container.channelData(2), container.channelData(1), container.channelData(0), container.height(),
                  container.width());
    return exchanged.isInterleavedRGBA();
}

template <class T>
void copyPlanes(const Kova::Stripe& rows, const Tobrik::img<T>& image, const RgbImageDataTpl<T>& container)
{
    // Planes beyond the third are dropped. Each row goes in one memcpy, which needs the samples of
    // a plane to be adjacent on both sides.
    for (int color = 0; color < std::min(image.planeCount(), 3); ++color)
        for (int row = rows.start; row < rows.end(); ++row)
            std::memcpy(&container.channelData(color).pix(row, 0), image.plane(color).rowAddress(row),
                        sizeof(T) * std::size_t(image.cols()));
}

/// A picture of one plane becomes grey.
template <class T>
void copyInterleaved(const Kova::Stripe& rows, const Tobrik::img<T>& image, const RgbImageDataTpl<T>& container)
{
    // The channel at the lower address comes first in each pixel, and writing has to start there.
    const bool blueFirst = container.channelData(2).data < container.channelData(0).data;
    const ChannelDataTpl<T>& pixels = container.channelData(blueFirst ? 2 : 0);
    // 2 for three planes and 0 for one. The plane in the middle is last / 2, so 1 or 0, and a
    // single plane feeds all three colours. Two planes would break this; copyImageData() refuses
    // them beforehand.
    const int last = image.planeCount() - 1;
    // The samples are moved as bit patterns, so half values aren't converted.
    const auto bits = [&](int plane, int row) {
        return reinterpret_cast<const Bits*>(image.plane(plane).rowAddress(row));
    };
    const auto interleave = pixels.pixelStride == 4 ? interleaveWithAlpha : interleaveThree;
    for (int row = rows.start; row < rows.end(); ++row)
        interleave(bits(blueFirst ? last : 0, row), bits(last / 2, row), bits(blueFirst ? 0 : last, row),
                   reinterpret_cast<Bits*>(&pixels.pix(row, 0)), image.cols());
}

}

template <class T>
ErrorValue copyImageData(const Kova::ParallelProcessor& parallel, const Tobrik::img<T>& image,
                         RgbImageDataTpl<T>& container)
{
    if (container.width() == 0 || container.height() == 0) {
        const ErrorValue result = container.allocPlanarImage(image.rows(), image.cols(), 0);
        if (result.isError())
            return result;
        // Has to happen here, as copyPlanes() doesn't reach these planes and new memory can't be
        // told from the host's own later on. A picture of one plane gets planes 1 and 2 filled.
        for (int color = image.planeCount(); color < 3; ++color)
            for (int row = 0; row < image.rows(); ++row)
                std::fill_n(&container.pix(color, row, 0), image.cols(), T(0));
    }
    if (container.width() != image.cols() || container.height() != image.rows())
        return ErrorValue(ErrorCodes::ResultCopy, "copyImageData: image size mismatch %dx%d != %dx%d", image.cols(),
                          image.rows(), container.width(), container.height());

    const int planes = image.planeCount();
    const bool hasAlpha = container.isInterleavedRGBA() || isInterleavedBGRA(container);
    const bool isInterleaved = hasAlpha || container.isInterleavedRGB() || container.isInterleavedBGR();
    if (!isInterleaved && !container.isPlanar())
        return ErrorValue(ErrorCodes::ResultCopy, "Unknown output image memory layout, can't return image data");
    // Three planes fit every interleaved layout, one plane only those without alpha. Planar
    // containers take any number.
    if (isInterleaved && planes != 3 && (hasAlpha || planes != 1))
        return ErrorValue(ErrorCodes::ResultCopy,
                          "transfer of output image of %d colors to an interleaved %s not yet implemented", planes,
                          hasAlpha ? "RgbaImage" : "RgbImage");
    return asPublicResult(ErrorCodes::ResultCopy, [&] {
        // Each call writes just the rows of its own stripe, so the workers need no lock.
        parallel.stripes(image.rows(), [&](const Kova::Stripe& rows) {
            if (isInterleaved)
                copyInterleaved(rows, image, container);
            else
                copyPlanes(rows, image, container);
        });
    });
}

// The template's body is visible in this file alone, so each sample type needs a line here. It has
// to be 16 bits wide, because copyInterleaved() reads it as Bits.
template ErrorValue copyImageData(const Kova::ParallelProcessor&, const Tobrik::img<unsigned short>&,
                                  RgbImageDataTpl<unsigned short>&);
template ErrorValue copyImageData(const Kova::ParallelProcessor&, const Tobrik::img<half>&, RgbImageDataTpl<half>&);

}
