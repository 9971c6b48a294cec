/*
 * Checks timecode arithmetic, the mapping of frame rates to the codes 1, 2 and 3 for 24, 25 and 30
 * frames a second, and the records that travel with a picture: what a reset leaves standing and
 * how a film stock is looked up.
 */
#include "foundation/metadata/Timecode.h"

#include "foundation/metadata/ImageMetaData.h"

#include <gtest/gtest.h>

#include <array>

namespace Kova
{

TEST(Timecode, CarriesOver)
{
    struct Case
    {
        std::array<int, 5> in; ///< hours, minutes, seconds, frames, rate code
        std::array<int, 4> out;
    };
    // Frames carry at the rate of the code: 50 at code 2 make 2 seconds. Hours wrap at 24 in both
    // directions, so -25 gives 23. Code 0 has no rate, so 99 frames stay while 61 seconds still
    // carry.
    for (const Case& c : {Case{{0, 0, 0, 50, 2}, {0, 0, 2, 0}}, Case{{0, 0, 59, 30, 3}, {0, 1, 0, 0}},
                          Case{{23, 59, 59, 24, 1}, {0, 0, 0, 0}}, Case{{0, 0, 0, -1, 1}, {23, 59, 59, 23}},
                          Case{{-25, 0, 0, 0, 1}, {23, 0, 0, 0}}, Case{{47, 0, 61, 99, 0}, {23, 1, 1, 99}}})
    {
        const timecode code(c.in[0], c.in[1], c.in[2], c.in[3], c.in[4]);
        EXPECT_EQ((std::array<int, 4>{code.hours, code.minutes, code.seconds, code.frames}), c.out);
    }
}

TEST(Timecode, KnowsThreeRates)
{
    int code = -1;
    // The rate goes to the nearest whole number, 24.5 up to 25. A failure sets the code to 0 and
    // does not leave the last result in place.
    for (const auto& [rate, expected] : {std::pair(23.976F, 1), {24.5F, 2}, {29.97F, 3}, {50.0F, 0}, {-24.0F, 0}}) {
        EXPECT_EQ(rateCodeFromFrameRate(rate, code).isError(), expected == 0);
        EXPECT_EQ(code, expected) << rate;
    }
    EXPECT_EQ(rateCodeFromFrameRate(50.0F, code).message(), "The frame rate value 50 is not supported.");
}

TEST(Timecode, SetKeepsTheRateAndMakesAnUnsetCodeValid)
{
    timecode code = timecodeFromBcd(0xFFFFFFFF, 25);
    EXPECT_FALSE(code.isValid);
    EXPECT_EQ(code.hours + code.minutes + code.seconds + code.frames, 0);
    // The rate code 0 keeps code 2, which came from the 25 above, so 26 frames become 1 second and
    // 1 frame.
    code.set(0, 0, 0, 26, 0);
    EXPECT_TRUE(code.isValid);
    EXPECT_EQ((std::array<int, 3>{code.seconds, code.frames, code.rateCode}), (std::array<int, 3>{1, 1, 2}));
}

TEST(ImageMetaData, ResetKeepsTheOriginAndThePerforations)
{
    ImageMetaData record("a", "b", "c", "d");
    record.fileName = "file";
    record.keyCode.filmCode = "KB";
    record.keyCode.perfsPerFrame = 4;
    record.reset();
    EXPECT_EQ(record.rootNodeIdA + record.rootNodeIdB + record.outPortName + record.inputName + record.fileName,
              "abcd");
    EXPECT_EQ(record.keyCode.filmCode, "??");
    EXPECT_EQ(record.keyCode.perfsPerFrame, 4);
}

TEST(Keycode, FindsFilmStocksByTheirCodes)
{
    EXPECT_STREQ(findFilmStock(2, 47)->filmCode, "KB");
    EXPECT_EQ(findFilmStock(keycode().manufacturerCode, keycode().filmTypeCode), nullptr);
}

}
