/*
 * Turns fuzzer bytes into texts for node parameters. textFor mostly picks one of the allowed
 * values; otherwise the parameter's type decides, and for strings its key. The constructor
 * prepares the files that such strings can name, and nothing changes afterwards, so one object can
 * serve any number of inputs.
 */
#pragma once

#include "foundation/File.h"
#include "foundation/Text.h"
#include "foundation/lut/LookLutCodec.h"
#include "graph/node/NodeMessageDefinition.h"
#include "nodes/bayer/deadpixel/UserPixelMask.h"
#include "support/TemporaryDirectory.h"

#include <iterator>
#include <string>
#include <vector>

#include <fuzzer/FuzzedDataProvider.h>

namespace Kova
{

// The items must not be empty, as the highest index is their number less one. The result refers
// into them and must not outlive them.
template <class Items>
const auto& pick(const Items& items, FuzzedDataProvider& input)
{
    return items[input.ConsumeIntegralInRange<std::size_t>(0, std::size(items) - 1)];
}

/// Makes values for node parameters out of a fuzzer's input. The files that they name lie in a temporary directory.
class ParameterValues
{
public:
    ParameterValues()
    {
        for (const char* name : {"crosstalk", "debayer-lut", "filterset", "look", "lut-look", "lut-text", "mask"})
            m_files.push_back(m_directory.write(name, seed(name)));
        // A ramp in which each entry holds its own index. The list and the row count in the tag
        // come from the same constant, so they agree.
        std::string curve;
        for (std::size_t entry = 0; entry < lookLutEntries; ++entry)
            curve += formatString("%d ", entry);
        m_files.push_back(m_directory.write(
            "whole-look.xml", formatString(R"(<kovacam><ToneMapLut rows="%d" cols="1">%s</ToneMapLut></kovacam>)",
                                           lookLutEntries, curve)));
        // Nothing is written under this name, and the last entry is the empty name: both are for
        // the paths where opening fails.
        m_files.push_back(m_directory.file("missing"));
        m_files.emplace_back();
    }

    std::string textFor(const NodeMessageDefinition& parameter, FuzzedDataProvider& input) const
    {
        // Even a parameter with a fixed list gets something else now and then, to reach the
        // handling of unknown values.
        if (!parameter.allowedValues.empty() && !rarely(input))
            return pick(parameter.allowedValues, input);
        switch (parameter.type) {
        case ValueType::Bool:
            return input.ConsumeBool() ? "true" : "false";
        case ValueType::Int:
            return formatString("%d", anyInteger(input));
        case ValueType::Double:
            return shortestText(anyNumber(input));
        default:
            return stringFor(parameter.key, input);
        }
    }

private:
    /// Without the byte that chooses the file fuzzer's reader.
    static std::string seed(const std::string& name) { return readFile(KOVARAW_SEEDS "/" + name, 1 << 16).substr(1); }

    // 16 of the 256 byte values, so one case in sixteen. Used-up input gives 0 and is never rare.
    static bool rarely(FuzzedDataProvider& input) { return input.ConsumeIntegral<std::uint8_t>() >= 240; }

    static int anyInteger(FuzzedDataProvider& input)
    {
        // Evenly drawn 32-bit numbers would almost never be small, so each case covers another
        // scale: small counts, signed bytes, 16-bit values, the edges of common ranges, and
        // anything.
        switch (input.ConsumeIntegralInRange(0, 4)) {
        case 0:
            return input.ConsumeIntegralInRange(0, 17);
        case 1:
            return input.ConsumeIntegral<std::int8_t>();
        case 2:
            return input.ConsumeIntegral<std::uint16_t>();
        case 3:
            return input.PickValueInArray({INT32_MIN, INT32_MIN + 1, -65536, 4095, 65535, 65536, 1 << 30, INT32_MAX});
        default:
            return input.ConsumeIntegral<std::int32_t>();
        }
    }

    static double anyNumber(FuzzedDataProvider& input)
    {
        using Limits = std::numeric_limits<double>;
        switch (input.ConsumeIntegralInRange(0, 3)) {
        case 0:
            // From -4 to just below 4 in steps of 1/32, which a double holds exactly.
            return input.ConsumeIntegral<std::int8_t>() / 32.0;
        case 1:
            return anyInteger(input);
        case 2:
            return input.PickValueInArray(
                {1e-300, 1e-30, 1e30, -1e30, Limits::infinity(), -Limits::infinity(), Limits::quiet_NaN()});
        default:
            // This yields finite numbers only; infinities and NaN come from the list above.
            return input.ConsumeFloatingPoint<double>();
        }
    }

    /// As triplets, matrices and quantisation points are written.
    static std::string anyList(FuzzedDataProvider& input)
    {
        // Separator and kind of number are chosen once for the whole list, and none follows the
        // last number, as in 4,-1,17.
        const char* separator = input.ConsumeBool() ? "," : " ";
        const bool hasIntegers = input.ConsumeBool();
        std::string text;
        for (int count = input.ConsumeIntegralInRange(1, 12); count > 0; --count)
            text += (hasIntegers ? formatString("%d", anyInteger(input)) : shortestText(anyNumber(input))) +
                    (count > 1 ? separator : "");
        return text;
    }

    /// With sites in and around the part of the sensor that small pictures show.
    static std::string anyPixelMask(FuzzedDataProvider& input)
    {
        // The sites lie 0 to 70 beyond the corner that a picture of 70 by 70 has on the sensor, so
        // 70 itself is just outside such a picture. The same site may come up twice.
        const auto corner = UserPixelMask::sensorOffset(70, 70);
        const int count = input.ConsumeIntegralInRange(1, 12);
        std::string sites;
        for (int site = 0; site < count; ++site) {
            sites += formatString("%d,", corner.x + input.ConsumeIntegralInRange(0, 70));
            sites += formatString("%d ", corner.y + input.ConsumeIntegralInRange(0, 70));
        }
        // The row count is the number of coordinate pairs written above.
        return formatString(R"(<KovaUserPixelMask><UserPixelMask><Serial>1</Serial>
            <PixelCoordinates cols="2" rows="%d">%s</PixelCoordinates></UserPixelMask></KovaUserPixelMask>)",
                            count, sites);
    }

    std::string stringFor(const std::string& key, FuzzedDataProvider& input) const
    {
        // Must come before the test for "File", which this key passes too: the node would then
        // write over the prepared files that later inputs read.
        if (key == "outputFile")
            return m_directory.file(input.PickValueInArray({"written.lut", "written.xml", "missing/written.lut"}));
        if (key.find("File") != std::string::npos || key == "setXTCLut" || key == "lookLut")
            return pick(m_files, input);
        if (key == "deadPixelMapXml" && !rarely(input))
            return anyPixelMask(input);
        // Also reached by the rare pixel maps that are meant to be no proper XML.
        if (input.ConsumeBool())
            return anyList(input);
        constexpr std::string_view colorOrderLetters = "rgbam012[]()";
        std::string text = input.ConsumeRandomLengthString(40);
        // Without slashes a random text can't lead into another directory. A slash has the code
        // 47, and 47 % 12 = 11 makes it a closing parenthesis. A colour order is mapped as a
        // whole, since random bytes would seldom hit its letters.
        for (char& c : text)
            if (key == "colorOrder" || c == '/')
                c = colorOrderLetters[static_cast<unsigned char>(c) % colorOrderLetters.size()];
        // The word asks for a table to be written to a fixed place.
        return text.find("dump") == std::string::npos ? text : "";
    }

    TemporaryDirectory m_directory;
    std::vector<std::string> m_files;
};

}
