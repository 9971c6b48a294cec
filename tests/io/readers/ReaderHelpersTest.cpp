/*
 * Checks the small helpers around the readers: splitting paths, formatting header information, and
 * the settings and arithmetic of YUV conversion. Each test calls plain functions with literal
 * values and needs no image file. Only the environment test depends on state that outlives it, as
 * the settings are kept for the whole process.
 */
#include "io/readers/FileLocation.h"
#include "io/readers/header/ImageInfo.h"
#include "io/readers/yuv/YuvConversion.h"

#include <gtest/gtest.h>

namespace Kova::Strak
{

TEST(FileLocation, SplitsEveryKindOfPath)
{
    // A backslash separates like a slash, and a bare name gets "." as its directory.
    for (const auto& [path, expected] : {std::pair("/a.dpx", "/|a.dpx"),
                                         {"a", ".|a"},
                                         {"clips/a\\b.sgi", "clips/a|b.sgi"},
                                         {"ftp://host/a.dpx", "ftp://host|a.dpx"}})
        EXPECT_EQ(FileLocation(path).directory + '|' + FileLocation(path).name, expected);
}

TEST(ImageInfo, CutsLongValuesAndShowsBits)
{
    ImageInfo info;
    info.addLine("label", "%s", std::string(5000, 'x'));
    EXPECT_EQ(info.lines.at(0).second.size(), 4095u);
    // Zeros print as dots, and the separator follows every group, the last one too.
    EXPECT_EQ(bitPattern(5, 4, 2, '|'), ".1|.1|");
    // 9 needs four bits and does not fit into three, so all 32 bits are shown between angle
    // brackets.
    EXPECT_EQ(bitPattern(9, 3), '<' + std::string(28, '.') + "1..1>");
}

TEST(YuvConversion, ParsesItsSettings)
{
    // Words may be in capitals and be separated by commas, semicolons or blanks, also repeated.
    // Any error sets both numbers to 0. "old" alone fails because the range then defaults to 2, as
    // the empty text shows.
    const std::tuple<const char*, int, int, const char*> cases[] = {
        {"", 4, 2, ""},
        {"OLD,videosafe", 1, 1, ""},
        {"reference;;  fullrange", 3, 2, ""},
        {"old", 0, 0, "old algorithm can only work with videosafe range "},
        {"reffast yuv", 0, 0, "YUV conversion algorithm specified more than once"},
        {"vessa422i,bogus", 0, 0, "invalid value bogus invalid entries in vessa422i,bogus "}};
    for (const auto& [text, algorithm, range, errors] : cases) {
        const YuvConversionSettings settings = parseYuvConversionSettings(text);
        EXPECT_EQ(int(settings.algorithm), algorithm) << text;
        EXPECT_EQ(int(settings.range), range) << text;
        EXPECT_EQ(settings.errorText, errors);
    }
}

TEST(YuvConversion, ReadsTheEnvironmentAtFirstUse)
{
    // Must run before anything else in the process asks for yuvConversionSettings(), because the
    // first answer is kept: it stays 5 after the variable is gone. Only
    // readYuvConversionSettings() looks again.
    setenv("SK_YUV_CONVERSION", "quorin", 1);
    EXPECT_EQ(yuvConversionSettings().algorithm, 5u);
    unsetenv("SK_YUV_CONVERSION");
    EXPECT_EQ(yuvConversionSettings().algorithm, 5u);
    EXPECT_EQ(readYuvConversionSettings().algorithm, 0u);
}

TEST(YuvConversion, ScalesAndExpandsChroma)
{
    YuvCoefficients coefficients;
    setRec709Coefficients(coefficients);
    // These are 0.5 / (1 - 0.0722) and 0.5 / (1 - 0.2126), from the blue and red weights of Rec.
    // 709.
    EXPECT_EQ(std::pair(coefficients.cbScale, coefficients.crScale), std::pair(0.5389092476826902, 0.63500127000254));

    // Two pixels share the chroma samples 1 and 3, and each puts its own luma, 2 or 4, in front of
    // them.
    const std::uint16_t pair[] = {1, 2, 3, 4};
    std::vector<std::uint16_t> pixels(6);
    expandYuv422Line(pair, pixels.data(), 2);
    EXPECT_EQ(pixels, (std::vector<std::uint16_t>{2, 1, 3, 4, 1, 3}));
}

}
