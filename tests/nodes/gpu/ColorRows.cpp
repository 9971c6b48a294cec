/*
 * Builds the table of cases in which colour nodes drawn on the GPU are held against a twin or a
 * formula: gains, offsets, matrices, and nodes that desaturate, reorder or bend the channels. A
 * row joins a node type, its first parameters, an input and a last message that changes the node;
 * a formula given to expects() is told by a flag whether that change is in force. Three private
 * builders each return one group, and colorRows() joins them for use outside. Where a type has
 * several rows, all but one carry a name, so a further row of that type needs a name of its own.
 */
#include "nodes/gpu/TwinRow.h"

#include "graph/node/ImageOperation.h"

#include <cmath>

namespace Kova::test
{
namespace
{

using Parameters = TwinRow::Parameters;

const NodeMessage blackLevel{"setImageDataOffsetValue", 4000};

/// No two elements are equal, and all are exact as half floats.
Parameters withMatrix(Parameters others)
{
    // The first two rows sum to 1 and the third to 0.90625, so a grey of 1000 becomes 1000, 1000,
    // 906.25. An exchange of rows and columns would therefore show even on grey.
    constexpr double elements[] = {1.5, -0.3125, -0.1875, -0.125, 1.375, -0.25, 0.0625, -0.4375, 1.28125};
    // The index is split into row and column: i = 5 gives "set12" the value -0.25. The elements go
    // behind the other parameters.
    for (int i = 0; i < 9; ++i)
        others.push_back({formatString("set%d%d", i / 3, i % 3), elements[i]});
    return others;
}

/// Each sample of the result from that of the input.
auto samples(std::function<double(double sample, bool isChanged)> formula)
{
    // The formula is captured by value, because the returned function is called after samples()
    // has ended. It is applied to all planes alike, alpha included.
    return [=](const Image& input, bool isChanged) {
        return makeImage(input.planeCount(), input.rows(), input.cols(), [&](int plane, int y, int x) {
            return toSample(formula(input.plane(plane).rowAddress(y)[x], isChanged) + 0.5);
        });
    };
}

TwinRows balanceRows()
{
    // Three clearly different gains let exchanged channels show up in the result.
    const Parameters gains{{"red", 1.9}, {"green", 1.1}, {"blue", 0.6}, blackLevel};
    const auto withGains = [&](Parameters others) {
        others.insert(others.end(), gains.begin(), gains.end());
        return others;
    };
    // Some rows aim at edges. An offset of -3000 takes codes below 3000 under zero, and 2147483647
    // is the largest 32-bit int, so adding it to a positive sample in int arithmetic would
    // overflow. A gain that is not a number compares unequal to everything, itself included. The
    // rows with bit depth 12 or 32 give the twin 16, so the node under test has to give the same
    // picture whatever depth it is told.
    return {
        TwinRow("Gain", {{"gain", 0.7}, {"setImageDataOffsetValue", 256}}, noise(), 1, {"gain", -1.2}).opaque(),
        TwinRow("Gain", {{"gain", 0.7}}, noise(1), 1, blackLevel).named("OnePlane"),
        TwinRow("GainRGB", {{"gainR", 1.0}, {"gainB", -0.4}, blackLevel}, noise(), 1, {"gainG", 0.3}).opaque(),
        TwinRow("ColorBalance", gains, noise(), 1, {"green", 0.8}).opaque(),
        TwinRow("ColorTemperature", {blackLevel}, noise(), 1, {"colorTemperature", 5555.0}).opaque(),
        TwinRow("Brightness", {{"brightness", 1.2}}, noise(), 1, blackLevel).opaque(),
        TwinRow("Brightness", {}, noise(), 0, blackLevel).changesNoPixel().named("OneKeepsAlpha"),
        TwinRow("ColorOffset", {{"offset", -3000}}, allCodes(), 0, {"offset", 2147483647}),
        TwinRow("ColorOffsetRGB", {{"redOffset", 1}, {"blueOffset", 5000}}, allCodes(), 0, {"greenOffset", -200}),
        TwinRow("BayerColorBalance", gains, noise(1), 9, {"bayerPattern", std::string("bggr")}),
        TwinRow("BayerColorBalance", withGains({{"overscan", 3}}), noise(1), 9, {"overscan", 20}).named("Overscan"),
        TwinRow("BayerColorBalance", withGains({{"outputColorChannels", std::string("Color")}}), mosaicNoise(), 9,
                {"bayerPattern", std::string("GBRG")})
            .named("Color"),
        TwinRow("BayerColorBalance", withGains({{"outputColorChannels", std::string("Monochrome")}, {"bitDepth", 12}}),
                noise(), 9, {"red", 0.3})
            .twinGets({{"bitDepth", 16}})
            .named("MonochromeUnclipped"),
        TwinRow("BayerColorBalance", withGains({{"bitDepth", 32}}), noise(1), 9, {"red", 0.3})
            .twinGets({{"bitDepth", 16}})
            .named("AnyBitDepth"),
        TwinRow("BayerColorBalance", gains, noise(1), 9, {"red", std::nan("")}).named("NotANumber"),
    };
}

TwinRows matrixRows()
{
    // In "SixDigits" the node gets 100.0004 and the twin 100.0, which agree to six significant
    // digits. Since set01 is -100, the rest would not vanish: for two equal samples of 10000 above
    // the offset it would amount to 0.0004 * 10000 = 4. Where the twin gets its own
    // setNegativeValueGain or setAlgorithm, the node must not let its own value of that parameter
    // count.
    return {
        TwinRow("ColorMatrix", withMatrix({blackLevel, {"underscan", 3}}), noise(), 2, {"set01", -0.3456789}).opaque(),
        TwinRow("ColorMatrix", {}, noise(3), 0, {"underscan", 10}).named("Identity"),
        TwinRow("ColorMatrix", {{"set00", 100.0004}, {"set01", -100.0}, {"setImageDataOffsetValue", 30000}},
                noise(3, 8), 1, {"set11", 0.5})
            .twinGets({{"set00", 100.0}})
            .named("SixDigits"),
        TwinRow("SaturationMatrix", withMatrix({blackLevel}), noise(), 2, {"setSaturationFactor", 0.7}).opaque(),
        TwinRow("ColorMatrixAdaptive",
                withMatrix({blackLevel, {"setSaturationLowThreshold", 0.1}, {"setNegativeValueGain", 0.5}}), noise(), 2,
                {"underscan", 2})
            .twinGets({{"setNegativeValueGain", 1.0}})
            .opaque(),
        TwinRow("ColorMatrixAdaptiveGainOffs", withMatrix({blackLevel, {"underscan", 1}}), noise(), 2, {"setGain", 0.3})
            .twinGets({{"setAlgorithm", 1}})
            .opaque(),
        TwinRow("ColorMatrixAdaptiveGainOffs", withMatrix({{"setAlgorithm", 7}}), noise(3), 2, {"setOffs", 3000.0})
            .twinGets({{"setAlgorithm", 1}})
            .named("AnyAlgorithm"),
        TwinRow("ACES", withMatrix({{"setIso", 800}, {"setAlphaScale", 0.5}}), noise(), 0.002,
                {"setBlackSignal", 4000}),
        TwinRow("ACES", {{"setNominalSpeed", 200}}, noise(3), 0.002, {"set12", 0.5}).named("ThreePlanes"),
    };
}

TwinRows otherRows()
{
    const auto order = [](const char* text) { return NodeMessage{"colorOrder", std::string(text)}; };
    // With gamma 2.0 a sample of 32768 becomes 32768 * 32768 / 65535, about 16384, and the change
    // to 1.0 has to leave it as it was. A constant of 70000 in a colour order exceeds 16 bits and
    // is expected as 65535, not wrapped to 4464.
    return {
        TwinRow("Monochrome", {{"redWeight", 2.0}, {"blueWeight", -0.4}}, noise(), 1, {"normalizeCoeffSum", false})
            .opaque(),
        TwinRow("Monochrome", {}, noise(1), 0, {"redWeight", 2.0}).changesNoPixel().named("OnePlane"),
        TwinRow("Saturation", {{"saturation", 0.7}}, noise(), 2, {"saturation", 1.8}).opaque(),
        TwinRow("Saturation", {{"saturation", 0.0}}, noise(3, 3), 2, {"saturation", 3.0}).named("DarkAndGrey"),
        TwinRow("HighlightDesaturation", {{"setDarkThreshold", 0.1}, {"setLowThreshold", 0.25}}, noise(), 20,
                {"setMidThreshold", 0.6})
            .opaque(),
        TwinRow("Gamma", {{"gamma", 2.2}}, allCodes(3), 1, {"gamma", 0.45}),
        TwinRow("Gamma", {{"gamma", 2.0}}, noise(), 1, {"gamma", 1.0})
            .expects(
                samples([](double sample, bool isChanged) { return isChanged ? sample : sample * sample / 65535.0; }))
            .named("Alpha"),
        TwinRow("ColorOrder", {}, noise(), 0, order("a(1000)rm")),
        TwinRow("ColorOrder", {order("bgr")}, noise(), 0, order("0[3]g")).planes(3).named("ThreePlanes"),
        TwinRow("ColorOrder", {order("r")}, noise(1), 0, order("rr0r")).named("OnePlane"),
        TwinRow("ColorOrder", {order("r")}, noise(1), 0, order("(70000)"))
            .expects(samples([](double sample, bool isChanged) { return isChanged ? 65535.0 : sample; }))
            .named("ConstantsSaturate"),
    };
}

}

TwinRows colorRows()
{
    TwinRows all;
    // The groups keep their order. Elements of an initializer list are const, so the rows are
    // copied and not moved.
    for (const TwinRows& rows : {balanceRows(), matrixRows(), otherRows()})
        all.insert(all.end(), rows.begin(), rows.end());
    return all;
}

}
