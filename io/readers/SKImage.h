#pragma once

#include "Portabel/CordalIP/img.h"
#include "io/readers/header/ImageSourceType.h"

#include <cstdint>

namespace Kova::Strak
{

/// A reader's image, with what the header of its file says. Those numbers are unchecked until the pixels are read.
struct SKImage : Image
{
    ImageSourceType sourceType = ImageSourceType::None;
    std::int64_t width = 0;
    std::int64_t height = 0;
    int depth = 0; ///< planes
    int bitsPerComponent = 0;
    bool isByteSwapped = false; ///< the file is big-endian
};

}
