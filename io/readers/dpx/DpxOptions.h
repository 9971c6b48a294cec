#pragma once

namespace Kova::Strak
{

struct DpxOptions
{
    /// What becomes of the two spare bits in the words of 10-bit RGB.
    enum class Mask
    {
        Off,
        Grey,   ///< they are shown as four levels of grey
        Overlay ///< pixels that have one set are yellow
    };

    int element = 0;
    int overlayElement = -1; ///< a 1-bit matte that is painted in yellow
    Mask mask = Mask::Off;
    bool showsAlpha = false;
    bool reswaps = false; ///< the pixels are not in the byte order of the header
};

}
