/*
 * Checks the conversion between colour temperature with tint and white balance gains, the ranges
 * that depend on the camera, and the colour matrices. The conversion runs in both directions, with
 * the gains from calcWhiteBalanceGainFactors() fed into calcCCT(). The setters are then tested for
 * keeping the old temperature when their calculation fails. Camera and version decide which limits
 * and matrices apply, and some pairs are expected to have none and give an error.
 */
#include "KovaRaw/KovaRaw.h"

#include <gtest/gtest.h>

#include <cmath>
#include <tuple>

namespace KovaRaw
{
namespace
{

KovaRawDecoderSettings settingsOf(CameraType camera, double version, unsigned short ndFilter)
{
    KovaRawDecoderSettings settings;
    settings.setCameraType(camera);
    settings.setProcessingSettingsVersion(version);
    settings.setNDFilter(ndFilter);
    return settings;
}

}

TEST(WhiteBalance, FollowsFromTemperatureAndTintAndBack)
{
    struct Case
    {
        CameraType camera;
        double version;
        unsigned short ndFilter;
        double cct, tint;
        double red, green, blue;
    };
    // In the ORVEL rows green is 1 and red may fall below it, as 0.913 at 3000. In the ZARN2 row
    // red is 1 and green lies slightly above.
    const Case cases[] = {
        {KOVARAW_CAMERA_ORVEL, 4.0, 0, 5600, 0, 1.64496170551578, 1, 1.36672332519109},
        {KOVARAW_CAMERA_ORVEL, 4.0, 0, 5000, 0, 1.557139529041, 1, 1.473748690914},
        {KOVARAW_CAMERA_ORVEL, 3.0, 1, 5600, 4, 1.449886255222, 1, 1.227484281152},
        {KOVARAW_CAMERA_ORVEL, 4.0, 1, 3000, 0, 0.913064077664, 1, 2.821933326816},
        {KOVARAW_CAMERA_ZARN2, 1.0, 0, 4300, 2, 1, 1.008141804952, 1.388057018793},
    };
    for (const Case& c : cases) {
        const KovaRawDecoderSettings settings = settingsOf(c.camera, c.version, c.ndFilter);
        double red = 0, green = 0, blue = 0;
        ASSERT_FALSE(settings.calcWhiteBalanceGainFactors(red, green, blue, c.cct, c.tint).isError());
        // The expected gains are written with at least twelve decimals, so their rounding costs at
        // most 5e-13, inside this tolerance.
        EXPECT_NEAR(red, c.red, 1e-12) << c.cct;
        EXPECT_NEAR(green, c.green, 1e-12) << c.cct;
        EXPECT_NEAR(blue, c.blue, 1e-12) << c.cct;

        double cct = 0, tint = 0;
        // Starts as true so that the check for false proves calcCCT() wrote it.
        bool outOfRange = true;
        ASSERT_FALSE(settings.calcCCT(cct, tint, outOfRange, red, green, blue).isError());
        EXPECT_FALSE(outOfRange);
        // Exact at the temperatures of the table.
        const bool tabled = c.cct == 5600 || c.cct == 4300;
        // Between those temperatures the way back is approximate, so 3000 and 5000 need only
        // return within 1, and their tint within 0.1.
        EXPECT_NEAR(cct, c.cct, tabled ? 1e-8 : 1);
        EXPECT_NEAR(tint, c.tint, tabled ? 1e-8 : 0.1);
    }

    double red = 0, green = 0, blue = 0, lowest = 0;
    const KovaRawDecoderSettings settings;
    settings.calcWhiteBalanceGainFactors(lowest, green, blue, 2000, 0);
    // A temperature below the range is held at its lower end, so 1000 gives the red gain of 2000.
    // Zero is treated apart and gives a red gain of 1.
    settings.calcWhiteBalanceGainFactors(red, green, blue, 1000, 0);
    EXPECT_EQ(red, lowest);
    settings.calcWhiteBalanceGainFactors(red, green, blue, 0, 5);
    EXPECT_EQ(red, 1.0);
}

TEST(WhiteBalance, StoresOnlyWhatItCouldCalculate)
{
    KovaRawDecoderSettings settings;
    EXPECT_STREQ(settings.setWhiteBalance(1, 0, 2, true).getMsg(),
                 "Could not derive CCT from gain factors (calcCCT: Chromaticity calculation impossible. One of the 3 "
                 "factors is null (1.000000,0.000000,2.000000))");
    EXPECT_EQ(settings.setWhiteBalance(0.01, 1, 16, true).getErrorCode(), 3700);
    EXPECT_EQ(settings.setWhiteBalance(std::nan(""), 1, 1, true).getErrorCode(), 3700);
    // Three failed calls have left the initial temperature in place.
    EXPECT_EQ(settings.getCorrelatedColorTemperature(), 5600);
    // These are the gains for 5000 without tint from the first test.
    EXPECT_FALSE(settings.setWhiteBalance(1.557139529041, 1, 1.473748690914, true).isError());
    EXPECT_NEAR(settings.getCorrelatedColorTemperature(), 5000, 5);

    EXPECT_STREQ(settings.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 12000, 0, true).getMsg(),
                 "Calculation of whitebalance for ORVEL failed due to illegal color temperature 12000.000000. Must be "
                 "within [2000.000000  11000.000000]");
    // 12000 is too high for ZARN2 as well, while ZARN1 takes it without an error and gets a red
    // gain of 1.25.
    settings.setCameraType(KOVARAW_CAMERA_ZARN2);
    EXPECT_TRUE(settings.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 12000, 0, true).isError());
    settings.setCameraType(KOVARAW_CAMERA_ZARN1);
    EXPECT_FALSE(settings.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 12000, 0, true).isError());
    double red = 0, green = 0, blue = 0;
    settings.getWhiteBalance(red, green, blue);
    EXPECT_EQ(red, 1.25);
}

TEST(CameraRanges, DependOnCameraAndVersion)
{
    // Error code, minimum and maximum.
    using Range = std::tuple<int, double, double>;
    const struct
    {
        CameraType camera;
        double version;
        Range iso, temperature;
    } cases[] = {
        {KOVARAW_CAMERA_ORVEL, 4.0, {0, 50, 3200}, {0, 2000, 11000}},
        {KOVARAW_CAMERA_ORVEL, 3.0, {0, 50, 3200}, {0, 2000, 11000}},
        {KOVARAW_CAMERA_ORVEL, 1.0, {0, 50, 1600}, {0, 2000, 11000}},
        {KOVARAW_CAMERA_ORVEL, 2.0, {3100, 0, 0}, {0, 2000, 11000}},
        {KOVARAW_CAMERA_ZARN1, 2.0, {0, 50, 500}, {0, 3200, 7000}},
        {KOVARAW_CAMERA_ZARN2, 1.0, {0, 50, 500}, {0, 3200, 7000}},
        {CameraType(3), 4.0, {3100, 0, 0}, {3100, 0, 0}},
    };
    const KovaRawDecoderSettings settings;
    for (const auto& c : cases) {
        // Starting from -1 shows that the calls write 0 to both limits when they fail.
        int slowest = -1, fastest = -1;
        const int isoCode = settings.getIsoRange(c.camera, slowest, fastest, c.version).getErrorCode();
        EXPECT_EQ(Range(isoCode, slowest, fastest), c.iso) << c.camera << ", " << c.version;
        double lowest = -1, highest = -1;
        // Takes no version, so the rows of one camera share their temperature limits, while the
        // highest ISO for ORVEL drops from 3200 to 1600 at version 1.0.
        const int code = settings.getColorTemperatureRange(c.camera, lowest, highest).getErrorCode();
        EXPECT_EQ(Range(code, lowest, highest), c.temperature) << c.camera;
    }
}

TEST(ColorMatrices, KeepWhiteAndTellWhenThereIsNone)
{
    const KovaRawDecoderSettings settings = settingsOf(KOVARAW_CAMERA_ORVEL, 1.0, 0);
    ColorMatrix matrix{};
    settings.getColorSpaceMatrixV3(matrix, KOVARAW_CS_VIDEO_REC709);
    EXPECT_EQ(matrix.m20, 0.010776);
    settings.getColorSpaceMatrixV3(matrix, KOVARAW_CS_SCENE_LINEAR_ACES);
    EXPECT_EQ(matrix.m20, 0.010776);

    for (const double cct : {2000.0, 3200.0, 4500.0, 5600.0, 9000.0}) {
        for (const unsigned short filter : {0, 1}) {
            EXPECT_FALSE(settings.calcNolicMatrixV3(matrix, cct, filter, KOVARAW_CAMERA_ORVEL).isError());
            // White has equal components, so a row that sums to 1 leaves its value unchanged.
            EXPECT_NEAR(matrix.m10 + matrix.m11 + matrix.m12, 1.0, 1e-12);
        }
        for (const ColorSpace space : {KOVARAW_CS_VIDEO_REC709, KOVARAW_CS_VIDEO_P3}) {
            EXPECT_FALSE(settings.calcColorMatrixV1(matrix, cct, KOVARAW_CAMERA_ZARN2, space).isError());
            EXPECT_NEAR(matrix.m20 + matrix.m21 + matrix.m22, 1.0, 2e-5);
        }
    }
    settings.calcColorMatrixV1(matrix, 3200, KOVARAW_CAMERA_ORVEL, KOVARAW_CS_VIDEO_P3);
    // A row of one matrix times a column of another, about 1.67375. The factors 1.948, -0.902 and
    // -0.046 of the row sum to 1, which keeps white.
    EXPECT_NEAR(matrix.m00, 1.94813093480326 * 0.875905 - 0.902162856979616 * 0.035332 - 0.0459680778236424 * 0.016382,
                1e-15);
    EXPECT_TRUE(settings.calcNolicMatrixV3(matrix, 5600, 0, KOVARAW_CAMERA_ZARN1).isError());
    EXPECT_TRUE(settings.calcColorMatrixV1(matrix, 5600, CameraType(7), KOVARAW_CS_VIDEO_REC709).isError());
    // The camera's native space needs no matrix for the camera, so an unknown camera is no error
    // here and m00 is 1.
    EXPECT_FALSE(settings.calcColorMatrixV1(matrix, 5600, CameraType(7), KOVARAW_CS_NOLIC_CAMERA_NATIVE).isError());
    EXPECT_EQ(matrix.m00, 1.0);
}

}
