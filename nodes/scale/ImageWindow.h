#pragma once

#include "Portabel/CordalIP/img.h"

namespace Kova
{

// A window may reach beyond the image; what lies there is black.

/// Copies a window of the input into an output of the window's size.
void copyWindow(const Image& input, Image& output, const Tobrik::AOI& window);
/// Replaces the image by a copy of its window. A failure leaves it as it was.
void cropToWindow(Image& image, const Tobrik::AOI& window, const Memory::MemAllocator& allocator);
/// Blackens what lies around a window.
void blankOutsideWindow(Image& image, const Tobrik::AOI& window);

}
