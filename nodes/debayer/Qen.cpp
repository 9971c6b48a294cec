/*
 * Fills in the colour that red and blue sites lack, and checks the settings both QEN methods work
 * with. The interpolation reads green diagonally from the rows above and below, so those must be
 * complete before it runs on a row. Both roundings are instantiated here, since the header does
 * not hold the template's body.
 */
#include "nodes/debayer/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{

template <Halves halves>
KOVARAW_CLONES void interpolateAtColor(const Window& mosaic, const Window& green, std::uint16_t* __restrict other,
                                       int sites, const HighPass<halves>& highPass)
{
    const Window m = mosaic;
    const Window g = green;
    const HighPass<halves> pass = highPass;
    for (int i = 0; i < sites; ++i) {
        const int mean = (m(i, -1, -1) + m(i, -1, 1) + m(i, 1, -1) + m(i, 1, 1) + 2) >> 2;
        // Four times the amount by which green exceeds its diagonal mean: 110 amid four 100s gives
        // 40, flat green gives 0.
        const int detail = 4 * g(i, 0, 0) - g(i, -1, -1) - g(i, -1, 1) - g(i, 1, -1) - g(i, 1, 1);
        other[i] = static_cast<std::uint16_t>(pass.add(mean, detail));
    }
}
template void interpolateAtColor(const Window&, const Window&, std::uint16_t*, int, const HighPass<Halves::Up>&);
template void interpolateAtColor(const Window&, const Window&, std::uint16_t*, int,
                                 const HighPass<Halves::AwayFromZero>&);

void checkQen(int bitDepth, const QenSettings& settings)
{
    if (bitDepth != 12 && bitDepth != 16)
        throw ErrorValue("unsupported bit depth %d. Must be 12 or 16 for the QEN algorithm", bitDepth);
    const int resolution = settings.resolution;
    if (resolution != 0 && resolution != 15 && (resolution < 4 || resolution > 6))
        throw ErrorValue("unsupported QEN weight matrix resolution of %d bit", resolution);
    // A shift of 0 would make the rounding term 1 << (shift - 1) undefined.
    for (const int shift : {settings.highPassGreenShift, settings.highPassAtGreenShift, settings.highPassRedAtBlueShift,
                            settings.highPassBlueAtRedShift})
        if (shift < 1 || shift > 30)
            throw ErrorValue("invalid QEN high-pass shift %d, must be between 1 and 30", shift);
    // The limit is formed as 1 << bits in an int, which 31 would overflow. Values below 1 pass, as
    // they turn the dark area off.
    for (const int bits : {settings.darkAreaGreenBits, settings.darkAreaRedBlueBits})
        if (bits > 30)
            throw ErrorValue("invalid QEN dark area threshold of %d bit, must be 30 at most", bits);
}

}
