/*
 * Gives the SDK's enum values as text. For the plain enums the table stands beside the call and
 * nameOf() picks from it, while the debayering and downscale modes take their text from the rules
 * that the settings code keeps for them. The texts are constants that last as long as the program,
 * so the caller doesn't free them.
 */
#include "KovaRaw/KovaRawUtils.h"

#include "api/settings/DeBayeringModes.h"
#include "api/settings/DownscaleModes.h"
#include "api/settings/NameOf.h"

namespace KovaRaw::KovaRawUtils
{

using KovaRawPrivate::nameOf;

const char* getCameraTypeAsText(CameraType type)
{
    // The texts stand in the order of the enum's values, here and in the tables below, so a new
    // value needs its text at the matching place.
    static constexpr const char* texts[] = {"Zarn1", "Zarn2", "ORVEL"};
    return nameOf(texts, type);
}

const char* getColorSpaceAsText(ColorSpace space)
{
    static constexpr const char* texts[] = {"Video - Rec 709",      "Nolic - Camera Native", "Video - P3",
                                            "SceneLin. - ACES",     "Nolic - Film",          "Nolic - Wide Gamut",
                                            "Nolic - Monochrome",   "Video - Monochrome",    "SceneLin. - Wide Gamut",
                                            "SceneLin. - Cam. Nat."};
    return nameOf(texts, space);
}

const char* getColorEncodingAsText(ColorEncoding encoding)
{
    static constexpr const char* texts[] = {"Nolic", "Video", "SceneLinear"};
    return nameOf(texts, encoding);
}

const char* getColorEncodingRangeAsText(ColorEncodingRange range)
{
    // Hosts compare with the third text as it is.
    static constexpr const char* texts[] = {"fullRange", "extendedRange", "legelRange"};
    return nameOf(texts, range);
}

const char* getIlluminationAsText(Illumination illumination)
{
    static constexpr const char* texts[] = {"planck"};
    return nameOf(texts, illumination);
}

const char* getDeBayeringModeAsText(DeBayeringMode mode)
{
    const auto* rules = KovaRawPrivate::deBayeringModeRules(mode);
    // A mode without rules gives null, and so does getDownscaleModeAsText(), so the caller has to
    // check before printing.
    return rules ? rules->text : nullptr;
}

const char* getDownscaleModeAsText(DownscaleMode mode)
{
    const auto* rules = KovaRawPrivate::downscaleModeRules(mode);
    return rules ? rules->text : nullptr;
}

}
