#include "KovaRaw/KovaRawUtils.h"

#include "api/settings/DownscaleModes.h"

#include <cstddef>

namespace KovaRaw::KovaRawUtils
{
namespace
{

template <std::size_t count>
const char* textOf(const char* const (&texts)[count], int value)
{
    return static_cast<unsigned>(value) < count ? texts[value] : nullptr;
}

}

const char* getCameraTypeAsText(CameraType type)
{
    static constexpr const char* texts[] = {"Zarn1", "Zarn2", "ORVEL"};
    return textOf(texts, type);
}

const char* getColorSpaceAsText(ColorSpace space)
{
    static constexpr const char* texts[] = {"Video - Rec 709",      "Nolic - Camera Native", "Video - P3",
                                            "SceneLin. - ACES",     "Nolic - Film",          "Nolic - Wide Gamut",
                                            "Nolic - Monochrome",   "Video - Monochrome",    "SceneLin. - Wide Gamut",
                                            "SceneLin. - Cam. Nat."};
    return textOf(texts, space);
}

const char* getColorEncodingAsText(ColorEncoding encoding)
{
    static constexpr const char* texts[] = {"Nolic", "Video", "SceneLinear"};
    return textOf(texts, encoding);
}

const char* getColorEncodingRangeAsText(ColorEncodingRange range)
{
    // Hosts compare with the third text as it is.
    static constexpr const char* texts[] = {"fullRange", "extendedRange", "legelRange"};
    return textOf(texts, range);
}

const char* getIlluminationAsText(Illumination illumination)
{
    static constexpr const char* texts[] = {"planck"};
    return textOf(texts, illumination);
}

const char* getDeBayeringModeAsText(DeBayeringMode mode)
{
    static constexpr const char* texts[] = {"QEN-1 HW", "QEN-2 SW", "QEN-3 HW", "QEN-3 SW"};
    return textOf(texts, mode);
}

const char* getDownscaleModeAsText(DownscaleMode mode)
{
    const auto* rules = KovaRawPrivate::downscaleModeRules(mode);
    return rules ? rules->text : nullptr;
}

}
