/*
 * Interpolates the colour that red and blue sites lack, and refuses settings that the QEN methods
 * can't work with. The public checks pick the settings of their method and pass them to
 * checkKernel() or checkReference(), which throw on bad ones.
 */
#include "nodes/debayer/qen/Qen.h"

#include "foundation/TargetClones.h"

namespace Kova
{

template <class Pass>
KOVARAW_CLONES void interpolateAtColor(const Window& mosaic, const Window& green, std::uint16_t* __restrict other,
                                       int sites, const Pass& highPass)
{
    using Int = typename Pass::Int;
    const Window m = mosaic;
    const Window g = green;
    const Pass pass = highPass;
    for (int i = 0; i < sites; ++i) {
        // With samples of 12 bits the sum is 16382 at most, which fits the 16 bits of
        // NarrowHighPass.
        const auto mean = static_cast<Int>(static_cast<Int>(diagonalSum(m, i) + 2) >> 2);
        // This is four times what green stands out by, so a shift of 2 adds it in full: 100 among
        // diagonal neighbours of 90 gives 40, then 10.
        const auto detail = static_cast<Int>(4 * g(i, 0, 0) - diagonalSum(g, i));
        other[i] = static_cast<std::uint16_t>(pass.add(mean, detail));
    }
}
// The template is defined here and not in the header, so another kind of pass needs its own line
// to link.
template void interpolateAtColor(const Window&, const Window&, std::uint16_t*, int, const NarrowHighPass&);
template void interpolateAtColor(const Window&, const Window&, std::uint16_t*, int, const HighPass<Halves::Up>&);
template void interpolateAtColor(const Window&, const Window&, std::uint16_t*, int,
                                 const HighPass<Halves::AwayFromZero>&);

namespace
{

ErrorValue kernelError(int bitDepth, const QenSettings& settings)
{
    if (bitDepth != 12 && bitDepth != 16)
        return ErrorValue("unsupported bit depth %d. Must be 12 or 16 for the QEN algorithm", bitDepth);
    // roundShift() shifts by one less than this, so 0 would be undefined.
    for (const int shift : {settings.highPassGreenShift, settings.highPassAtGreenShift, settings.highPassRedAtBlueShift,
                            settings.highPassBlueAtRedShift})
        if (shift < 1 || shift > 30)
            return ErrorValue("invalid QEN high-pass shift %d, must be between 1 and 30", shift);
    // DarkArea forms 1 << bits in an int, which has room up to 30. Values below 1 are allowed and
    // turn the weakening off.
    for (const int bits : {settings.darkAreaGreenBits, settings.darkAreaRedBlueBits})
        if (bits > 30)
            return ErrorValue("invalid QEN dark area threshold of %d bit, must be 30 at most", bits);
    return {};
}

bool hasTable(int resolution)
{
    return resolution >= 4 && resolution <= 6;
}

void checkKernel(int bitDepth, const QenSettings& settings, const ErrorObject& node)
{
    const int resolution = settings.usedResolution();
    if (resolution != 0 && resolution != 15 && !hasTable(resolution))
        throw ErrorValue("unsupported QEN weight matrix resolution of %d bit", resolution);
    // The error is returned and not thrown, so that it can be logged first.
    const ErrorValue error = kernelError(bitDepth, settings);
    if (error.isError())
        node.logDebug("QenParallelProcessor::processStripe got error: %s", error.message());
    error.throwIfError();
}

// Shifts and dark area limits go unchecked, as the reference methods don't take them. Resolutions
// from 8 up all pass, while 1 to 3 and 7 are refused.
void checkReference(int bitDepth, const QenSettings& settings)
{
    if (bitDepth < 1 || bitDepth > 16)
        throw ErrorValue("unsupported bit depth %d. Must be between 1 and 16", bitDepth);
    const int resolution = settings.usedResolution();
    if (resolution != 0 && resolution < 8 && !hasTable(resolution))
        throw ErrorValue("Unsupported weight matrix dimension %d", 1 << resolution);
}

}

void checkQen3(const DebayerSettings& settings, const ErrorObject& node)
{
    checkKernel(settings.bitDepth, settings.qen3, node);
}

void checkQenHw(const DebayerSettings& settings, const ErrorObject& node)
{
    checkKernel(settings.bitDepth, settings.qenHw, node);
}

void checkQen3Reference(const DebayerSettings& settings, const ErrorObject& /*node*/)
{
    withContext([&] { checkReference(settings.bitDepth, settings.qen3); }, "QenV3 Init Error");
}

void checkQenHwReference(const DebayerSettings& settings, const ErrorObject& /*node*/)
{
    withContext([&] { checkReference(settings.bitDepth, settings.qenHw); }, "QenHardware Init Error");
}

}
