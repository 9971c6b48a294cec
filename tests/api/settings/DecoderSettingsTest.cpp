/*
 * Tests the decoder settings through their setters and getters: comparison, copying, ownership of
 * look data, loading a look from XML, refused values, values that follow from others, and the
 * printed report. Most tests begin with default-constructed settings, so the defaults are part of
 * what they expect. The last two tests cover the enumeration texts and the fractions belonging to
 * downscale modes and factors.
 */
#include "KovaRaw/KovaRaw.h"
#include "api/settings/DownscaleModes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <fstream>
#include <functional>
#include <string>
#include <tuple>

namespace KovaRaw
{
namespace
{

template <class Printable>
std::string printed(const Printable& printable)
{
    // Zero-filled, so the text is terminated. Output beyond the buffer size would be cut off.
    char text[8192] = {};
    std::FILE* stream = fmemopen(text, sizeof text, "w");
    printable.printSettings(stream);
    // The stream is buffered, so the text is complete only once it has been closed.
    std::fclose(stream);
    return text;
}

}

TEST(DecoderSettings, CompareEveryField)
{
    using Settings = KovaRawDecoderSettings;
    unsigned short lut[] = {1, 2, 3, 4, 5, 6};
    // Differs from lut in the last sample only, so the comparison has to look at the contents up
    // to the end.
    unsigned short otherLut[] = {1, 2, 3, 4, 5, 7};
    // Each entry must differ from the defaults and from all the others, so a new one needs a value
    // of its own. The same six samples appear as depth 2 with 3 channels and as depth 3 with 2,
    // which forces both numbers to be compared. An empty look file name must differ from none at
    // all. The last entry stands for the defaults.
    const std::function<void(Settings&)> changes[] = {
        [](Settings& s) { s.setColorEncodingRange(KOVARAW_RANGE_LEGAL); },
        [](Settings& s) { s.setColorSpace(KOVARAW_CS_VIDEO_P3); },
        [](Settings& s) { s.setAdoptedWhite(Illumination(1), 5600, 0, false); },
        [](Settings& s) { s.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 5601, 0, false); },
        [](Settings& s) { s.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 5600, 1, false); },
        [](Settings& s) { s.setCameraType(KOVARAW_CAMERA_ZARN1); },
        [](Settings& s) { s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_3_SW); },
        [](Settings& s) { s.setDownscaleMode(NATIVE_3414PX); },
        [](Settings& s) { s.setDownsamplingSetting(2.0, 1.0, 100); },
        [](Settings& s) { s.setLookMode(KOVARAW_LOOK_CDL_VIDEO); },
        [](Settings& s) { s.setIntegratedLookLut(KOVARAW_INTEGRATED_LUT_LCC); },
        [](Settings& s) { s.setISO(401); },
        [](Settings& s) { s.setProxyFactor(1); },
        [](Settings& s) { s.setSharpness(101); },
        [](Settings& s) { s.setAnamorphFactor(2.0); },
        [](Settings& s) { s.setColorBlending(0.9); },
        [](Settings& s) { s.setBurntInWhiteBalance(1, 1, 2); },
        [](Settings& s) { s.setWhiteBalance(0, 0, 1, false); },
        [](Settings& s) { s.setProcessingSettingsVersion(3.0); },
        [](Settings& s) { s.setProxyMode(true); },
        [](Settings& s) { s.setPrinterLights(0, 0, 1); },
        [](Settings& s) { s.setCDLSlope(1, 1, 2); },
        [](Settings& s) { s.setCDLOffset(0, 0, 1); },
        [](Settings& s) { s.setCDLPower(1, 1, 2); },
        [](Settings& s) { s.setCDLSaturationParameter(2); },
        [](Settings& s) { s.applyLook(true); },
        [](Settings& s) { s.setLookParameterFile("a.xml"); },
        [](Settings& s) { s.setLookParameterFile(""); },
        [](Settings& s) { s.applyLookLUT(true); },
        [&](Settings& s) { s.setLookLut(lut, 2, 3); },
        [&](Settings& s) { s.setLookLut(lut, 3, 2); },
        [&](Settings& s) { s.setLookLut(otherLut, 2, 3); },
        [](Settings& s) { s.setNDFilter(1); },
        [](Settings& s) { s.setFourByThree(true); },
        [](Settings& s) { s.setUpresEnhancementLevel(2); },
        [](Settings& s) { s.setMonochromeSensor(true); },
        [](Settings&) {},
    };
    for (std::size_t i = 0; i < std::size(changes); ++i) {
        // Covers each pair in both orders, so a one-sided comparison would fail too.
        for (std::size_t j = 0; j < std::size(changes); ++j) {
            Settings a, b;
            changes[i](a);
            changes[j](b);
            EXPECT_EQ(a == b, i == j) << i << " and " << j;
            // b still carries change j here, so assignment has to overwrite that field as well as
            // bring over change i.
            b = a;
            EXPECT_TRUE(b == a && Settings(a) == a) << i;
        }
    }
    Settings undefined;
    undefined.setISO(1);
    undefined.setColorBlending(std::nan(""));
    // NaN is unequal to itself, so the settings must differ even from themselves. A shortcut for
    // identical addresses or a bytewise comparison would break this.
    EXPECT_TRUE(undefined != undefined);
}

TEST(DecoderSettings, OwnTheirLookData)
{
    KovaRawDecoderSettings settings;
    const unsigned short lut[] = {7, 8, 9, 10};
    // Set first to show that a custom LUT replaces the integrated one: the getter gives NONE
    // afterwards.
    settings.setIntegratedLookLut(KOVARAW_INTEGRATED_LUT_LCC);
    EXPECT_FALSE(settings.setLookLut(lut, 4, 1).isError());
    EXPECT_EQ(settings.getIntegratedLookLut(), KOVARAW_INTEGRATED_LUT_NONE);
    // The source is the settings' own buffer, and the next line assigns the object to itself. Both
    // work only if old data outlives the copy. Of 7, 8, 9, 10 the first two remain.
    settings.setLookLut(settings.getLookLut(), 2, 1);
    settings = *&settings;
    EXPECT_EQ(settings.getLookLut()[1], 8);
    EXPECT_EQ(settings.getLookLutDepth(), 2);
    // Illegal channel counts are refused before anything changes, so the depth is still 2
    // afterwards.
    for (const int illegal : {0, -1})
        EXPECT_EQ(settings.setLookLut(lut, 1, illegal).getErrorCode(), 3600);
    EXPECT_EQ(settings.getLookLutDepth(), 2);
    // A null pointer is a valid way to remove the LUT. The depth becomes 0 whatever was passed.
    EXPECT_FALSE(settings.setLookLut(nullptr, 4096, 1).isError());
    EXPECT_EQ(settings.getLookLut(), nullptr);
    EXPECT_EQ(settings.getLookLutDepth(), 0);

    settings.setLookParameterFile("look.xml");
    // Passes the stored name back in, so the setter must cope with a pointer into its own string.
    settings.setLookParameterFile(settings.getLookParameterFile());
    EXPECT_STREQ(KovaRawDecoderSettings(settings).getLookParameterFile(), "look.xml");
    // Under version 3.0 a look file is refused, and a copy has no file name although look.xml was
    // set earlier.
    settings.setProcessingSettingsVersion(3.0);
    EXPECT_EQ(settings.setLookParameterFile("b").getErrorCode(), 3600);
    EXPECT_EQ(KovaRawDecoderSettings(settings).getLookParameterFile(), nullptr);
}

TEST(DecoderSettings, TakeTheLookFromAFile)
{
    const std::string path = testing::TempDir() + "kovaraw_settings_look.xml";
    const auto load = [&](KovaRawDecoderSettings& settings, const std::string& document) {
        // The temporary stream is destroyed at the end of this statement, which flushes and closes
        // the file before it is loaded.
        std::ofstream(path) << document;
        return settings.loadLookParameterFile(path.c_str());
    };
    KovaRawDecoderSettings settings;
    // The kovacam element may be nested. Its LUT is taken over and switched on without a call to
    // applyLookLUT, and its slope arrives in the CDL values.
    EXPECT_FALSE(load(settings, "<look><kovacam><ToneMapLut rows='2' cols='1'>5 6</ToneMapLut>"
                                "<SOPNode><Slope>1 1.5 2</Slope></SOPNode></kovacam></look>")
                     .isError());
    EXPECT_STREQ(settings.getLookParameterFile(), path.c_str());
    EXPECT_TRUE(settings.isLookLUTApplied());
    EXPECT_EQ(settings.getLookLutDepth(), 2);
    EXPECT_EQ(settings.getLookLut()[1], 6);
    double red = 0, green = 0, blue = 0;
    settings.getCDLSlope(red, green, blue);
    EXPECT_EQ(green, 1.5);

    // A document without a kovacam element fails and leaves the LUT loaded before in place.
    const ErrorValue error = load(settings, "<look/>");
    EXPECT_EQ(error.getErrorCode(), 3300);
    EXPECT_EQ(error.getMsg(), "Error loading look file " + path + ": Malformed XML: No <kovacam> element found");
    EXPECT_EQ(settings.getLookLutDepth(), 2);

    // Here kovacam is the root itself. Being empty it loads without error, but switches the LUT
    // off.
    EXPECT_FALSE(load(settings, "<kovacam/>").isError());
    EXPECT_FALSE(settings.isLookLUTApplied());
    settings.setProcessingSettingsVersion(3.0);
    // The file is the one just loaded successfully, so the refusal comes from the processing
    // version.
    EXPECT_EQ(settings.loadLookParameterFile(path.c_str()).getErrorCode(), 3600);
    std::remove(path.c_str());
}

TEST(DecoderSettings, RefuseSingleValuesAndFollowOthers)
{
    KovaRawDecoderSettings settings;
    EXPECT_FALSE(settings.setProxyFactor(3).isError());
    // A refused value leaves the old one standing: the factor stays 3 here, and the version below
    // stays at its default of 4.0.
    EXPECT_STREQ(settings.setProxyFactor(4).getMsg(), "Proxy factor of 4 not supported. Use value 1 or 2");
    EXPECT_EQ(settings.getProxyFactor(), 3);
    EXPECT_STREQ(settings.setProcessingSettingsVersion(2).getMsg(),
                 "Processing version 2.0 is not a valid processing version.");
    EXPECT_EQ(settings.getProcessingSettingsVersion(), 4.0);

    // Setting a mode also sets the factor. Different modes can share one, as both of these give
    // 1.5.
    settings.setDownscaleMode(HD_FROM_2880PX);
    EXPECT_EQ(settings.getDownscaleFactor(), 1.5);
    settings.setDownscaleMode(TWO_K_1_78_FROM_3414PX);
    EXPECT_EQ(settings.getDownscaleFactor(), 1.5);
    // The reverse direction: the factor selects the mode. Sharpness is kept in whole hundredths
    // and truncated, so 0.999 becomes 99, not 100.
    settings.setDownscaleSetting(3.75, 1.0, 0.999);
    EXPECT_EQ(settings.getDownscaleMode(), SD_FROM_2880PX);
    EXPECT_EQ(settings.getSharpness(), 99);
    // A factor of 0 selects no new mode, so the previous one stays. A sharpness of NaN is stored
    // as -1.
    settings.setDownscaleSetting(0.0, 1.0, std::nan(""));
    EXPECT_EQ(settings.getDownscaleMode(), SD_FROM_2880PX);
    EXPECT_EQ(settings.getSharpness(), -1);

    // This pair of functions takes and returns sharpness in hundredths, so 250 comes back
    // unchanged.
    settings.setDownsamplingSetting(1.5, 1.3, 250);
    double factor = 0, squeeze = 0, sharpness = 0;
    int hundredths = 0;
    EXPECT_FALSE(settings.getDownsamplingSetting(factor, squeeze, hundredths).isError());
    EXPECT_EQ(std::tuple(factor, squeeze, hundredths), std::tuple(1.5, 1.3, 250));
    // Written as 50 hundredths and read through the other getter as 0.5, since both interfaces
    // share one stored value.
    settings.setDownsamplingSetting(3.75, 2.0, 50);
    EXPECT_FALSE(settings.getDownscaleSetting(factor, squeeze, sharpness).isError());
    EXPECT_EQ(std::tuple(factor, squeeze, sharpness), std::tuple(3.75, 2.0, 0.5));

    settings.applyLook(true);
    // Setting the sensor type drops the look even when the argument is false. With true, the look
    // cannot be switched on again either.
    settings.setMonochromeSensor(false);
    EXPECT_FALSE(settings.isLookApplied());
    settings.setMonochromeSensor(true);
    EXPECT_EQ(settings.applyLook(true).getErrorCode(), 3600);
    EXPECT_FALSE(settings.isLookApplied());
}

TEST(DecoderSettings, ArePrinted)
{
    KovaRawDecoderSettings settings;
    // Compares the complete report, tabs included, so a changed default, label or line order shows
    // up here.
    EXPECT_EQ(printed(settings), "Cameratype:\t\t\t\t\t ORVEL\n"
                                 "Colorrange:\t\t\t\t\t fullRange\n"
                                 "Colorspace:\t\t\t\t\t Video - ITU709\n"
                                 "Illumination:\t\t\t\t\t planck\n"
                                 "DebayeringMode:\t\t\t\t\t QEN-3 HW\n"
                                 "ISO:\t\t\t\t\t\t 400\n"
                                 "Proxy factor:\t\t\t\t\t 2\n"
                                 "Downscale factor:\t\t\t\t 1.400000\n"
                                 "Downscale mode:\t\t\t\t\t TWO_K_FROM_2880PX\n"
                                 "Anamorph:\t\t\t\t\t 1.000000\n"
                                 "Crispness:\t\t\t\t\t 100\n"
                                 "Color blending:\t\t\t\t\t 1.000000\n"
                                 "Burnt in whitebalance:\t\t\t\t red: 1.000000, green: 1.000000, blue: 1.000000\n"
                                 "Desired whitebalance:\t\t\t\t red: 0.000000, green: 0.000000, blue: 0.000000\n"
                                 "Color temperature:\t\t\t\t 5600.000000\n"
                                 "Green/magenta tint:\t\t\t\t 0.000000\n"
                                 "Processing version:\t\t\t\t 4.0\n"
                                 "Running in high quality mode\n"
                                 "No look applied.\n"
                                 "No ND-filter used.\n");

    const unsigned short lut[] = {1, 2, 3, 4};
    settings.applyLook(true);
    settings.applyLookLUT(true);
    // Four samples in one channel. The report names the one at index 4 / 2 = 2, which is 3.
    settings.setLookLut(lut, 4, 1);
    // Neither this value nor the downscale mode set below has a text of its own, so the report
    // must fall back to its "unknown" wording.
    settings.setLookMode(LookMode(9));
    settings.setNDFilter(2);
    settings.setDownscaleMode(HD_2_39_FROM_2880PX);
    const std::string text = printed(settings);
    for (const char* line : {"Custom LUT used, channels 1, depth 4, middle sample 3.\nLook Mode: unknown look mode!\n",
                             "ND-filter lot:\t\t\t\t 2\n", "Downscale mode:\t\t\t\t\t Unknown Downscale mode!\n"})
        EXPECT_NE(text.find(line), std::string::npos) << line;

    KovaRawDecoder decoder;
    decoder.setup(settings);
    decoder.setNumCpus(3);
    const std::string banner = std::string("This is KOVARAW SDK ") + asText(getKovaRawSDKVersion()) + ", ";
    // The decoder prints its own line first and then exactly the text the settings print by
    // themselves.
    EXPECT_EQ(printed(decoder), banner + "configured to run on CPU with 3 CPU threads\nProcessing settings:\n" + text);
    // In an invalid render mode the report stops after the banner and one sentence, without the
    // settings.
    decoder.setRenderMode(KovaRawDecoder::RenderMode(7));
    EXPECT_EQ(printed(decoder), banner + "In an undefined configuration state!");
}

TEST(EnumTexts, EndWithTheirEnumeration)
{
    using namespace KovaRawUtils;
    EXPECT_STREQ(getColorEncodingRangeAsText(KOVARAW_RANGE_LEGAL), "legelRange");
    EXPECT_STREQ(getColorSpaceAsText(KOVARAW_CS_SCENE_LINEAR_CAMERA_NATIVE), "SceneLin. - Cam. Nat.");
    EXPECT_STREQ(getDownscaleModeAsText(QUAD_HD_FROM_2880PX), "QuadHD from 2880px");
    // Values beyond the enumeration, and negative ones, must give null instead of reading outside
    // a table. Callers therefore have to check the result before printing it.
    EXPECT_EQ(getDownscaleModeAsText(DownscaleMode(33)), nullptr);
    EXPECT_EQ(getCameraTypeAsText(CameraType(3)), nullptr);
    EXPECT_EQ(getCameraTypeAsText(CameraType(-1)), nullptr);
    // Searching backwards from position 0 can match only at the start, so this tests a prefix and
    // leaves the rest of the version text open.
    EXPECT_EQ(std::string(asText(getKovaRawSDKVersion())).rfind("4.5.0b3 CPU build 57550.26054 ", 0), 0u);
}

TEST(DownscaleRatios, AreFractionsOfModesAndFactors)
{
    using namespace KovaRawPrivate;
    int numerator = 0, denominator = 0;
    // The fraction is output size over input size, the inverse of the factor, and is not exact:
    // 32/45 corresponds to 1.40625. It turns 2880 pixels into exactly 2048.
    downscaleFactorRatio(1.4, numerator, denominator);
    EXPECT_EQ(std::pair(numerator, denominator), std::pair(32, 45));
    // 3414 * 24 / 41 is about 1998.
    downscaleModeRatio(TWO_K_DCI_1_85_FROM_3414PX, numerator, denominator);
    EXPECT_EQ(std::pair(numerator, denominator), std::pair(24, 41));
    // Factors are matched against known ones, not rounded to the nearest: 1.41 fails although 1.4
    // is accepted.
    EXPECT_STREQ(downscaleFactorRatio(1.41, numerator, denominator).getMsg(), "invalid downsampling factor 1.410000");
    EXPECT_STREQ(downscaleModeRatio(HD_2_39_FROM_2880PX, numerator, denominator).getMsg(),
                 "invalid downsampling mode 17");
}

}
