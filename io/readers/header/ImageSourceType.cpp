/*
 * Finds the name of an image source type in a table indexed by the enum's number. Gaps such as 16,
 * and numbers from 19 on, give null.
 */
#include "io/readers/header/ImageSourceType.h"

#include <iterator>

namespace Kova::Strak
{

const char* imageSourceTypeName(ImageSourceType type)
{
    static constexpr const char* names[] = {nullptr, "CIN",   "PICT",  "SGI",   "DPX",       "TIFF",   "TGA",
                                            "AYUV",  "SHMEM", nullptr, "RAND",  "FULLFRAME", "TORVIS", "YUV",
                                            "YUV",   "WSD",   nullptr, nullptr, "ORVEL"};
    const auto index = static_cast<std::uint32_t>(type);
    return index < std::size(names) ? names[index] : nullptr;
}

}
