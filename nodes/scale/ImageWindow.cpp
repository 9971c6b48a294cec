/*
 * Cuts a window out of an image or blackens what lies outside it. The window may reach beyond the
 * picture: clipped finds the part they share, and the rest becomes zero. copyWindow fills an
 * output of the window's size and cropToWindow uses it to replace an image, whereas
 * blankOutsideWindow works in place and keeps the size.
 */
#include "nodes/scale/ImageWindow.h"

#include <algorithm>

namespace Kova
{
namespace
{

/// The part of start to start + length that lies inside 0 to limit, as begin and end.
std::pair<int, int> clipped(int start, int length, int limit)
{
    // Added in 64 bits, so that the sum can't overflow. Start -10, length 50 and limit 30 give 0
    // to 30; a window wholly outside gives an empty range.
    const std::int64_t end = std::int64_t{start} + std::max(length, 0);
    const int begin = std::clamp(start, 0, limit);
    return {begin, static_cast<int>(std::clamp<std::int64_t>(end, begin, limit))};
}

}

void copyWindow(const Image& input, Image& output, const Tobrik::AOI& window)
{
    if (output.cols() != window.dx || output.rows() != window.dy || output.planeCount() < input.planeCount())
        throw ErrorValue("Output image has wrong size.");
    const auto [top, bottom] = clipped(window.y, window.dy, input.rows());
    const auto [left, right] = clipped(window.x, window.dx, input.cols());
    for (int plane = 0; plane < input.planeCount(); ++plane)
        for (int y = 0; y < window.dy; ++y) {
            std::uint16_t* out = output.plane(plane).rowAddress(y);
            const int row = window.y + y;
            // A window beside the picture has to stop here: with x = -20 and dx = 10, left -
            // window.x would be 20, past the end of the output row.
            if (row < top || row >= bottom || left == right) {
                std::fill_n(out, window.dx, std::uint16_t{0});
                continue;
            }
            const std::uint16_t* in = input.plane(plane).rowAddress(row);
            std::fill_n(out, left - window.x, std::uint16_t{0});
            std::copy(in + left, in + right, out + left - window.x);
            std::fill(out + right - window.x, out + window.dx, std::uint16_t{0});
        }
}

void cropToWindow(Image& image, const Tobrik::AOI& window, const Memory::MemAllocator& allocator)
{
    Image cropped(image.planeCount(), window.dy, window.dx, {}, allocator);
    copyWindow(image, cropped, window);
    image.map(cropped);
}

void blankOutsideWindow(Image& image, const Tobrik::AOI& window)
{
    const auto [top, bottom] = clipped(window.y, window.dy, image.rows());
    const auto [left, right] = clipped(window.x, window.dx, image.cols());
    for (int plane = 0; plane < image.planeCount(); ++plane)
        for (int y = 0; y < image.rows(); ++y) {
            std::uint16_t* row = image.plane(plane).rowAddress(y);
            const bool isInside = y >= top && y < bottom;
            // Rows outside the window are blackened whole here, and the second fill then merely
            // repeats their right part.
            std::fill(row, row + (isInside ? left : image.cols()), std::uint16_t{0});
            std::fill(row + right, row + image.cols(), std::uint16_t{0});
        }
}

}
