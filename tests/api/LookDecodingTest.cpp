/*
 * Decodes a recorded frame with colour looks applied and checks the resulting picture. One test
 * compares the decoder's grade with the same grade applied afterwards by the ColorDecisionList
 * operation, the other measures how printer lights move the mean of a colour plane. Both take
 * their settings from one helper and decode through another.
 */
#include "KovaRaw/KovaRaw.h"
#include "nodes/looks/ColorDecisionList.h"
#include "support/OperationRunner.h"
#include "support/RawFrames.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <numeric>

using Kova::test::crcsOf;
using namespace KovaRaw;

namespace
{

// Decodes with a fresh decoder and copies the 16 bit picture into the plane, row, column form that
// the operations and checksums work on.
Kova::Image decoded(const KovaRawDecoderSettings& settings)
{
    static const Kova::test::RecordedFrame frame(2880, 1620);
    KovaRawImageDecoder decoder(settings);
    decoder.setNumCpus(3);
    RgbImageDataTpl<unsigned short> image;
    // An EXPECT, since googletest's ASSERT macros cannot be used in a function that returns a
    // value.
    EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
    return Kova::test::makeImage(3, image.height(), image.width(),
                                 [&](int plane, int y, int x) { return image.pix(plane, y, x); });
}

KovaRawDecoderSettings smallPicture(ColorSpace colorSpace)
{
    KovaRawDecoderSettings settings;
    settings.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
    settings.setDownscaleMode(SD_FROM_2880PX);
    settings.setColorSpace(colorSpace);
    return settings;
}

}

/// Where the grade is the last step, it can be applied afterwards to the picture without a look.
TEST(LookDecoding, GradesThePicture)
{
    // The saturation is 1.0 for the ORVEL look because there the SaturationMatrix node takes it
    // over and the grade itself leaves it out.
    const struct
    {
        ColorSpace colorSpace;
        LookMode mode;
        double saturation;
    } cases[] = {{KOVARAW_CS_VIDEO_REC709, KOVARAW_LOOK_ORVEL_VIDEO, 1.0},
                 {KOVARAW_CS_VIDEO_REC709, KOVARAW_LOOK_CDL_VIDEO, 0.7},
                 {KOVARAW_CS_NOLIC_CAMERA_NATIVE, KOVARAW_LOOK_CDL_NOLIC, 1.4}};
    for (const auto& c : cases) {
        KovaRawDecoderSettings settings = smallPicture(c.colorSpace);
        // Green slope, blue offset and red power are not sent, so the operation's defaults have to
        // equal the neutral 1.0, 0.0 and 1.0 given to the decoder below.
        Kova::test::OperationRunner<Kova::ColorDecisionList> grade;
        for (const auto& [name, number] : {std::pair("redSlope", 1.2),
                                           {"blueSlope", 0.9},
                                           {"redOffset", 0.05},
                                           {"greenOffset", -0.05},
                                           {"greenPower", 1.1},
                                           {"bluePower", 0.8},
                                           {"saturationParameter", c.saturation}})
            grade.send(name, number);
        grade.send("globalOffset", 256);
        grade.send("applySaturation", true);
        // Has to run before the look is put into the same settings object, or the grade would be
        // applied twice.
        const Kova::Image expected = grade.run(decoded(settings));

        settings.setCDLSlope(1.2, 1.0, 0.9);
        settings.setCDLOffset(0.05, -0.05, 0.0);
        settings.setCDLPower(1.0, 1.1, 0.8);
        settings.setCDLSaturationParameter(c.saturation);
        settings.setLookMode(c.mode);
        settings.applyLook(true);
        EXPECT_EQ(crcsOf(decoded(settings)), crcsOf(expected)) << c.mode;
    }
}

TEST(LookDecoding, PrinterLightsShiftTheCameraLook)
{
    KovaRawDecoderSettings settings = smallPicture(KOVARAW_CS_VIDEO_REC709);
    settings.setLookMode(KOVARAW_LOOK_ORVEL_VIDEO);
    settings.applyLook(true);
    // Mean sample value of a plane. The settings are captured by reference, so calls after
    // setPrinterLights decode with the lights.
    const auto brightness = [&](int plane) {
        const Kova::Image image = decoded(settings);
        double sum = 0;
        for (int y = 0; y < image.rows(); ++y)
            sum =
                std::accumulate(image.plane(plane).rowAddress(y), image.plane(plane).rowAddress(y) + image.cols(), sum);
        return sum / image.rows() / image.cols();
    };
    const double red = brightness(0);
    const double blue = brightness(2);
    settings.setPrinterLights(0.1, 0.0, -0.1);
    EXPECT_GT(brightness(0), red + 2000);
    EXPECT_LT(brightness(2), blue - 2000);
}
