#pragma once

#include <cstdint>

namespace Kova::Strak
{

enum class ImageSourceType : std::uint32_t
{
    None = 0,
    Cineon = 1,
    Pict = 2,
    Sgi = 3,
    Dpx = 4,
    Tiff = 5,
    Tga = 6,
    AccomYuv = 7,
    KovaRaw = 16,
    OrvelRaw = 18
};

/// Null for a type without a name.
const char* imageSourceTypeName(ImageSourceType type);

}
