/*
 * Lists the test rows for the nodes that work on Bayer mosaics. Each row joins a node type, its
 * first parameters, a noise input and one parameter change; two also carry a function that
 * computes the expected picture before and after that change. Rows with a cross-talk table get its
 * path from a set-up function, which writes the file. The rows that depend on the pattern are
 * generated in a loop at the end.
 */
#include "nodes/gpu/TwinRow.h"
#include "support/TemporaryDirectory.h"

#include <cmath>

namespace Kova::test
{
namespace
{

using namespace std::string_literals;

/// The path of a cross-talk table whose corrections rise gently, by other steps along each axis and in each table.
std::string smoothXtcFile(int size)
{
    // Static, so that the files outlive this call and their paths stay valid for the rows that
    // name them.
    static const TemporaryDirectory directory;
    // Spaces the vertices logarithmically from 0 to 64511: with size 5, index 2 gives 9 * 651.6,
    // cut to 5864. The added 0.001 keeps a rounding error from cutting the last vertex to 64510,
    // which would miss the range declared in the header.
    const auto grid = [=](int i) { return int((std::pow(10.0, 2.0 * i / (size - 1)) - 1) * (64511 / 99.0) + 0.001); };
    std::string text = formatString("XTCLUT\nN %d\nVERTICES 0 64511\n", size);
    // The first coordinate runs fastest, then the second, then the third.
    for (int j = 0; j < size; ++j)
        for (int k = 0; k < size; ++k)
            for (int i = 0; i < size; ++i)
                text +=
                    formatString("%d %d %d %d %d\n", grid(i), grid(j), grid(k), (400 * i - 300 * j + 100 * k) / size,
                                 (150 * j - 350 * i + 250 * k + 20 * i * j / size) / size);
    // Named after its size, so tables of different sizes do not overwrite each other, and a
    // repeated size writes the same text again.
    return directory.write(std::to_string(size), text);
}

/// Names such a file when the row runs.
auto smoothTable(const char* parameter, int size = 16)
{
    return [=] { return TwinRow::Parameters{{parameter, smoothXtcFile(size)}}; };
}

/// Of all planes, with the neighbours' weights at 0: the centre's is a half, and 1 after the change.
Image halvedOrKept(const Image& input, bool isChanged)
{
    return makeImage(4, input.rows(), input.cols(), [&](int plane, int y, int x) {
        return input.plane(plane).rowAddress(y)[x] / (isChanged ? 1 : 2);
    });
}

/// The first plane in the colours of "grbg", or "gbrg" after the change, and the input's alpha.
Image patternColorsWithAlpha(const Image& input, bool isChanged)
{
    const char* const pattern = isChanged ? "gbrg" : "grbg";
    return makeImage(4, input.rows(), input.cols(), [&](int plane, int y, int x) {
        // The pattern holds a 2x2 cell row by row: with "grbg", row 1 and column 0 give index 2, a
        // 'b', so only plane 2 shows the sample there. Plane 3 is let through first, as "rgb" has
        // no letter for it.
        const bool isShown = plane == 3 || pattern[y % 2 * 2 + x % 2] == "rgb"[plane];
        return isShown ? input.plane(plane == 3 ? 3 : 0).rowAddress(y)[x] : 0;
    });
}

TwinRow prepDebayer(const char* name, TwinRow::Parameters parameters, NodeMessage change)
{
    // Put in front, so that the row's own parameters follow them. CorrectionSwitchedOn relies on
    // this order, as it names xtcPreset a second time with "off".
    parameters.insert(parameters.begin(),
                      {{"xtcPreset", "free"s}, {"setColorBalanceRed", 1.5}, {"setColorBalanceBlue", 2.1}});
    return TwinRow("PrepDebayer", parameters, noise(1, 12), 3, change).setUp(smoothTable("xtcLutFile")).named(name);
}

}

TwinRows bayerRows()
{
    // The cross-talk rows change a number, the interpolation or the table itself; the last two
    // PrepDebayer rows switch the correction in both directions, since each direction starts from
    // a different state.
    TwinRows rows{
        TwinRow("BayerCrossTalkCorrection",
                {{"Central", 0.0}, {"Horizontal", -0.02}, {"Vertical", -0.01}, {"VerticalSkew", 0.03}}, noise(1), 1,
                {"Central", 1.2}),
        TwinRow("BayerCrossTalkCorrection", {{"Central", 0.5}}, noise(), 1, {"Central", 1.0})
            .expects(halvedOrKept)
            .named("Alpha"),
        TwinRow("BayerPatternColors", {}, noise(), 0, {"pattern", "gbrg"s})
            .expects(patternColorsWithAlpha)
            .named("Alpha"),
        TwinRow("BayerXTC", {}, noise(1), 40, {"setImageDataOffsetValue", 4000}).named("BuiltIn"),
        TwinRow("BayerXTC", {{"setPreset", "free"s}}, noise(1), 2, {"setLutInterpolation", "tetrahedral"s})
            .setUp(smoothTable("setXTCLut"))
            .named("Smooth"),
        TwinRow("BayerXTC", {{"setPreset", "free"s}}, noise(1), 40, {"setPreset", "OrvelDefault"s})
            .setUp(smoothTable("setXTCLut", 5))
            .named("TableOfAnotherSize"),
        prepDebayer("OddOverscan", {{"overscan", 3}, {"bayerPattern", "RGGB"s}}, {"overscan", 8}),
        prepDebayer("NoOverscan", {{"overscan", 0}, {"xtcInterpolation", "tetrahedral"s}}, {"dataOffset", 1000}),
        prepDebayer("CorrectionSwitchedOff", {}, {"xtcPreset", "off"s}),
        prepDebayer("CorrectionSwitchedOn", {{"xtcPreset", "off"s}}, {"xtcPreset", "free"s}),
    };
    // Each pattern changes to its successor, so the fifth entry is only ever a target: it gives
    // "bggr" a next one, keeps i + 1 in range and tries the upper-case spelling.
    const std::string patterns[] = {"grbg", "gbrg", "rggb", "bggr", "GRBG"};
    for (int i = 0; i < 4; ++i) {
        const std::string& pattern = patterns[i];
        const std::string& next = patterns[i + 1];
        rows.insert(
            rows.end(),
            {
                TwinRow("BayerSplit", {{"Pattern", pattern}}, noise(1), 0, {"Pattern", next}).named(pattern),
                TwinRow("BayerCombine", {{"Pattern", pattern}}, noise(), 0, {"Pattern", next}).named(pattern),
                TwinRow("BayerPatternColors", {{"pattern", pattern}}, noise(1), 0, {"pattern", next}).named(pattern),
                TwinRow("Bayering",
                        {{"Pattern", pattern},
                         {"R-G Gain", 1.1},
                         {"R-G Offset", 70},
                         {"B-G Gain", 0.8},
                         {"B-G Offset", -500}},
                        noise(3), 1, {"Pattern", next})
                    .named(pattern),
            });
    }
    return rows;
}

}
