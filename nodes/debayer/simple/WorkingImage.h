#pragma once

#include "Portabel/CordalIP/img.h"

namespace Kova
{

// Operations in place on a working image: three planes, each of which holds the mosaic at the start.

/// Throws unless it has three planes and an even size of at least 4 x 4.
void checkWorkingImage(Image& image);

/// Makes a working image from the mosaic in plane 0.
void CopyBayerToRGB(Image& image);

/// Gives the output three planes, and puts the mosaic into the first with a mirrored frame of `frameWidth` pixels.
void ExpandBorder4Pixel(const Tobrik::matrix<std::uint16_t>& mosaic, Image& output,
                        const Memory::MemAllocator& allocator);
constexpr int frameWidth = 4;

// No method selects the following.

/// Each plane keeps the samples of its colour; all others become 0.
void BayerToSparseRGB(Image& image);

/// Chooses directions by the second derivatives of red and blue alone.
void DebayerLaplacian(Image& image, int threshold);

/// For 12-bit samples. Adds the fine detail of green to red and blue; on request it first evens out the two greens of
/// each cell.
void DebayerZarn1Sharp(Image& image, int threshold, bool equalise);

}
