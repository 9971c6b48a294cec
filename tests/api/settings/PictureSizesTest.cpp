/*
 * Checks the picture size that a downscale mode gives for a frame, and the errors for frames the
 * mode can't take. The first test hands settings straight to finalDimensions() and compares
 * columns and rows with a table. The second goes through KovaRawImageDecoder, where setup() passes
 * the mode on before getFinalDimensions() is asked. Sizes are expected even for some pairs of mode
 * and frame that don't belong together, while the errors name the width, height or mode at fault.
 */
#include "api/settings/PictureSizes.h"

#include "KovaRaw/KovaRaw.h"

#include <gtest/gtest.h>

using namespace KovaRaw;
using namespace KovaRawPrivate;

TEST(FinalDimensions, AreThoseOfTheDecodedPicture)
{
    // Squeeze widens the picture or lowers it, depending on the mode: NATIVE_2880PX turns 2880
    // into 2880 * 1.3 = 3744 columns, while FOUR_K_FROM_2880PX keeps 4096 columns and halves 2304
    // rows to 1152. A proxy halves both sides, so 2160 x 1215 becomes 1080 x 607.
    const struct
    {
        DownscaleMode mode;
        double squeeze;
        int width, height;
        bool isProxy;
        int cols, rows;
    } cases[] = {
        {NATIVE_3414PX, 1.0, 3424, 2202, false, 3414, 2198},
        {TWO_K_1_78_FROM_3414PX, 1.0, 3424, 2202, false, 2048, 1152},
        {TWO_K_DCI_1_85_FROM_3414PX, 1.0, 3424, 2202, false, 1998, 1080},
        {TWO_K_2_39_FROM_3414PX, 2.0, 3424, 2202, false, 2048, 858},
        {HD_2_39_FROM_3414PX, 2.0, 3424, 2202, false, 1920, 804},
        {FOUR_K_DCI_1_78_FROM_3414PX, 1.0, 3424, 2202, false, 3840, 2160},
        {FOUR_K_DCI_1_85_FROM_3414PX, 1.0, 3424, 2202, false, 3996, 2160},
        {QUAD_HD_1_85_FROM_3414PX, 1.0, 3424, 2202, false, 3840, 2075},
        {NATIVE_2880PX, 1.3, 2880, 1620, false, 3744, 1620},
        {TWO_K_FROM_2880PX, 1.0, 2880, 1620, false, 2048, 1152},
        {TWO_K_FROM_2868PX, 1.0, 2880, 1620, false, 2048, 1152},
        {TWO_K_DCI_1_85_FROM_2880PX, 1.3, 2880, 2160, false, 1998, 1080},
        {FOUR_K_DCI_1_85_FROM_2880PX, 1.3, 2880, 2160, false, 3996, 2160},
        {HD_2_39_FROM_2880PX, 1.3, 2880, 1620, false, 2160, 1215},
        {QUAD_HD_2_39_FROM_2880PX, 1.3, 2880, 1620, false, 4320, 2430},
        {FOUR_K_FROM_2880PX, 2.0, 2880, 1620, false, 4096, 1152},
        {TWO_K_FROM_2880PX, 1.3, 2880, 1620, true, 1024, 443},
        {HD_2_39_FROM_2880PX, 2.0, 2880, 1620, true, 960, 300},
        {HD_2_39_FROM_2880PX, 1.0, 2880, 1620, true, 1080, 607},
        {HD_1_78_FROM_2880PX, 1.3, 2880, 1620, true, 960, 416},
        {QUAD_HD_2_39_FROM_2880PX, 1.0, 2880, 1620, true, 1440, 810},
        // The same answers for frames that the mode does not read, and where proxies are not possible.
        {TWO_K_1_78_FROM_3414PX, 1.0, 2880, 1620, true, 1024, 576},
        {HD_1_78_FROM_2880PX, 1.0, 3424, 2202, false, 1920, 1080},
        {FOUR_K_FROM_2880PX, 1.0, 3424, 2160, false, 4096, 3072},
        {HD_FROM_2880PX, 1.0, 3424, 2202, false, 2282, 1468},
        {FOUR_K_1_78_FROM_3414PX, 1.0, 3424, 2202, true, 4096, 2304},
    };
    for (const auto& test : cases) {
        KovaRawDecoderSettings settings;
        settings.setDownscaleMode(test.mode);
        settings.setAnamorphFactor(test.squeeze);
        // The 4:3 flag is derived from the height. It is therefore set for the 3424 x 2160 row
        // too, where FOUR_K_FROM_2880PX gives 4096 * 3 / 4 = 3072 rows.
        settings.setFourByThree(test.height == 2160);
        settings.setProxyMode(test.isProxy);
        const PictureSize size = finalDimensions(settings, {test.width, test.height});
        EXPECT_EQ(std::pair(size.width, size.height), std::pair(test.cols, test.rows))
            << KovaRawUtils::getDownscaleModeAsText(test.mode) << " " << test.squeeze << " " << test.isProxy;
    }
    // The answer doesn't depend on settings that are out of range.
    KovaRawDecoderSettings settings;
    // A sharpness above 300 and a look LUT that was never set are errors for validate(), yet the
    // size must still come out: 1620 * 2048 / 2880 = 1152.
    settings.setSharpness(2147483647);
    settings.applyLook(true);
    settings.applyLookLUT(true);
    EXPECT_EQ(finalDimensions(settings, {2880, 1620}).height, 1152);
    settings.setProxyMode(true);
    // validate() refuses a factor of 3, but here it simply divides: 2048 / 3 gives 682, without
    // the fraction. It stays set for the next mode, whose 1152 rows become 384.
    settings.setProxyFactor(3);
    EXPECT_EQ(finalDimensions(settings, {2880, 1620}).width, 682);
    settings.setDownscaleMode(TWO_K_1_78_FROM_3414PX);
    EXPECT_EQ(finalDimensions(settings, {3424, 2202}).height, 384);
}

TEST(FinalDimensions, ExistOnlyForFramesThatTheModeKnows)
{
    const struct
    {
        DownscaleMode mode;
        int width, height;
        // May be 0 for a real error, so the code alone doesn't tell success from failure;
        // isError() has to be asked.
        int code;
        const char* message;
    } cases[] = {
        {NATIVE_2868PX, 2000, 1620, 3600, "downscale mode NATIVE_2868PX not supported for image width 2000"},
        {NATIVE_2868PX, 2880, 1000, 3600, "downscale mode NATIVE_2868PX not supported for image height 1000"},
        {TWO_K_FROM_2868PX, 2000, 1620, 3600, "downscale mode TWO_K_FROM_2868PX not supported for image size 2000"},
        {FOUR_K_FROM_2880PX, 2880, 1080, 0,
         "downscale mode and FOUR_K_FROM_2880PX not supported for image height 1080"},
        {QUAD_HD_FROM_2880PX, 2880, 1080, 0,
         "downscale mode and QUAD_HD_FROM_2880PX not supported for image height 1080"},
        {DownscaleMode(33), 2880, 1620, 3100, "Unknown downscale mode 33"},
        {TWO_K_FROM_2880PX, 2880, 2147483647, 3600, "image size 2880 x 2147483647 not supported"},
        {TWO_K_FROM_2880PX, 2880, -1, 3600, "image size 2880 x -1 not supported"},
    };
    for (const auto& test : cases) {
        // A new decoder per row keeps the mode of one row from reaching the next.
        KovaRawImageDecoder decoder;
        KovaRawDecoderSettings settings;
        settings.setDownscaleMode(test.mode);
        decoder.setup(settings);
        int cols = 0, rows = 0;
        const ErrorValue error = decoder.getFinalDimensions(test.width, test.height, cols, rows);
        EXPECT_TRUE(error.isError());
        EXPECT_EQ(error.getErrorCode(), test.code);
        EXPECT_EQ(error.getMsg(), std::string("getFinalDimensions: ") + test.message);
    }
}
