/*
 * Picks one of six included tables; depths other than 12 get the 16-bit ones, resolutions other
 * than 4 and 5 the 6-bit ones.
 */
#include "nodes/debayer/qen/QenWeights.h"

namespace Kova
{
namespace
{
#include "nodes/debayer/qen/QenWeights.inc"
}

const std::uint16_t* qenWeights(int bitDepth, int resolution)
{
    switch (resolution) {
    case 4:
        return bitDepth == 12 ? weights12Bit4 : weights16Bit4;
    case 5:
        return bitDepth == 12 ? weights12Bit5 : weights16Bit5;
    default:
        return bitDepth == 12 ? weights12Bit6 : weights16Bit6;
    }
}

}
