/*
 * Checks which rule validate() reports for a given state of the settings. A case is a function
 * that changes default settings; resultOf() runs it, validates, and turns the answer into one
 * string, empty for valid settings. Since one error is reported at a time, cases that break
 * several rules also fix the order of the checks, and the small helpers satisfy rules that a case
 * isn't about. The last test covers a rule that an environment variable can lift, using child
 * processes.
 */
#include "KovaRaw/KovaRaw.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <string>

namespace KovaRaw
{
namespace
{

using Settings = KovaRawDecoderSettings;

// Temperature and tint are set together, so a legal 5600 keeps the temperature rule quiet. The
// final false stores the values without calculating gains; with true, an illegal temperature is
// refused by the setter itself instead of being left for validate().
void setTint(Settings& settings, double tint)
{
    settings.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 5600, tint, false);
}

// Version 1.0 rejects the default debayer mode, so the two change together; otherwise the debayer
// error could hide the rule under test.
void useVersion1(Settings& settings)
{
    settings.setProcessingSettingsVersion(1.0);
    settings.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
}

void applyLook(Settings& settings, LookMode mode)
{
    settings.setLookMode(mode);
    settings.applyLook(true);
}

std::string resultOf(const std::function<void(Settings&)>& change)
{
    Settings settings;
    change(settings);
    const ErrorValue error = settings.validate();
    const std::string prefix = "KOVARAW Decoder Settings: ", text = error.getMsg();
    if (!error.isError())
        return "";
    // With position 0, rfind() looks for a match at the start only. A missing prefix is reported
    // but doesn't end the function, and substr() throws if the text is shorter than the prefix.
    EXPECT_EQ(text.rfind(prefix, 0), 0u) << text;
    return std::to_string(error.getErrorCode()) + " " + text.substr(prefix.size());
}

}

TEST(SettingsValidation, NamesTheFirstBrokenRule)
{
    // A comparison such as nan < 0 is false, so a rule that merely looks for values outside the
    // range would let NaN pass. The cases with NaN guard against that. Their lambdas hold a
    // reference to this variable.
    const double nan = std::nan("");
    struct Case
    {
        std::function<void(Settings&)> change;
        const char* result;
    };
    const Case cases[] = {
        {[](Settings&) {}, ""},
        {[](Settings& s) { s.setColorEncodingRange(ColorEncodingRange(-1)); },
         "3100 no legal color encoding range set"},
        {[](Settings& s) { s.setColorSpace(ColorSpace(10)); }, "3100 color space not yet supported."},
        {[](Settings& s) { s.setMonochromeSensor(true); }, "3100 color space not supported for monochrome footage."},
        {[](Settings& s) {
             s.setProcessingSettingsVersion(3.0);
             s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_WIDE_GAMUT);
         },
         "3100 color space not supported in this processign version."},
        {[](Settings& s) {
             s.setColorSpace(KOVARAW_CS_NOLIC_FILM);
             applyLook(s, KOVARAW_LOOK_CDL_VIDEO);
         },
         "3100 look mode not supported for Nolic colour space."},
        {[](Settings& s) {
             s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES);
             applyLook(s, KOVARAW_LOOK_CDL_NOLIC);
         },
         "3100 look not supported for scene linear colour spaces."},

        {[](Settings& s) { s.setProcessingSettingsVersion(3.0); }, ""},
        {[](Settings& s) {
             s.setProcessingSettingsVersion(3.0);
             s.setDownscaleMode(TWO_K_1_78_FROM_3414PX);
         },
         "3600 downscale mode not supported in this processing version"},
        {[](Settings& s) { s.setDownsamplingSetting(1.41, 1.0, 100); }, "3100 illegal downscaling factor."},
        {[](Settings& s) {
             // The rule of the mode comes before the general one on pixel aspect: with the default
             // mode the same 1.5 gives error 3100, whose text shows it rounded to 2.
             s.setDownscaleMode(NATIVE_3414PX);
             s.setAnamorphFactor(1.5);
         },
         "3600 anamorphic desqueeze not yet supported for this downscale mode!"},
        {[](Settings& s) {
             s.setDownscaleMode(HD_1_78_FROM_2880PX);
             s.setAnamorphFactor(2.0);
         },
         "3600 anamorphic desqueeze of factor 2.0 not yet supported for this downscale mode!"},
        {[](Settings& s) { s.setDownscaleMode(FOUR_K_DCI_1_78_FROM_2880PX); },
         "3600 This downscale mode does only support anamorphic desqueeze of factor 1.3."},
        {[](Settings& s) {
             // Three cases walk through the rules of this mode: first the default factor is
             // refused, then with 1.3 the missing 4:3 flag, and with both set nothing.
             s.setDownscaleMode(FOUR_K_DCI_1_78_FROM_2880PX);
             s.setAnamorphFactor(1.3);
         },
         "3600 This downscale mode is only supported with 4:3 footage."},
        {[](Settings& s) {
             s.setDownscaleMode(FOUR_K_DCI_1_78_FROM_2880PX);
             s.setAnamorphFactor(1.3);
             s.setFourByThree(true);
         },
         ""},
        {[](Settings& s) {
             s.setDownscaleMode(QUAD_HD_FROM_2880PX);
             s.setAnamorphFactor(1.3);
         },
         "3600 This downscale mode does not support anamorphic desqueeze of factor 1.3."},
        {[](Settings& s) { s.setAnamorphFactor(1.5); },
         "3100 illegal value 2 for pixel aspect. Please use 1.0, 1.3 or 2.0"},

        {[](Settings& s) { s.setISO(3200); }, ""},
        {[](Settings& s) { s.setISO(-50); }, "3700 exposure index -50 out of range [50 ... 3200]"},
        {[](Settings& s) {
             // 3200 is legal by default, but version 1.0 lowers the limit to 1600.
             useVersion1(s);
             s.setISO(3200);
         },
         "3700 exposure index 3200 out of range [50 .. 1600]"},
        {[](Settings& s) { setTint(s, 12.0); }, ""},
        {[](Settings& s) { setTint(s, -12.5); },
         "3700 green magenta tint -12.500000 out of range [-12.0 ... 12.0] for camera ORVEL"},
        {[&](Settings& s) { s.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, nan, 0, false); },
         "3700 color temperature nan out of range [2000 ... 11000] for camera ORVEL"},
        {[](Settings& s) { s.setCameraType(KOVARAW_CAMERA_ZARN2); },
         "3700 processing version not available for camera Zarn1/Zarn2. Use 1.0."},
        {[](Settings& s) {
             // A tint of 9 is within the 12 allowed for ORVEL, but an unknown camera has a limit
             // of 8.
             s.setCameraType(CameraType(3));
             setTint(s, 9);
         },
         "3700 green magenta tint out of range [-8.0 ... 8.0] for unknown camera model"},

        {[](Settings& s) { s.setSharpness(-1); }, "3700 crispness value out of range [0 ... 300] i.e. [0.0 ... 3.0]"},
        {[&](Settings& s) { s.setColorBlending(nan); }, "3700 colour saturation value out of range [0.0 ... 1.0]"},
        {[](Settings& s) { s.setWhiteBalance(1, 16.5, -1, false); },
         "3700 white balance green factor 16.500000 out of range [0.0 ... 16.0]"},
        {[](Settings& s) {
             useVersion1(s);
             s.setColorSpace(KOVARAW_CS_NOLIC_FILM);
         },
         "3100 color space not available in this processing version. Please choose CameraNative, ITU709 or P3"},
        {[](Settings& s) { s.setProcessingSettingsVersion(1.0); },
         "3100 selected debayer mode is not supported for processing version 1.00. Please use version 3.0 and above"},

        {[](Settings& s) {
             // The sensor flag needs this colour space, or it is an error by itself.
             s.setMonochromeSensor(true);
             s.setColorSpace(KOVARAW_CS_VIDEO_MONOCHROME);
             s.setProxyMode(true);
         },
         "3100 proxy mode not supported for monochrome processing."},
        {[](Settings& s) {
             // Two proxy rules are broken here, and the one on the upscale mode is reported first.
             s.setMonochromeSensor(true);
             s.setColorSpace(KOVARAW_CS_VIDEO_MONOCHROME);
             s.setProxyMode(true);
             s.setDownscaleMode(FOUR_K_1_78_FROM_3414PX);
         },
         "3100 half size proxy mode not supported for this upscale mode."},
        {[](Settings& s) {
             s.setProxyMode(true);
             s.setProxyFactor(3);
         },
         "3100 illegal proxy factor. Must be 1 or 2!"},

        {[](Settings& s) {
             // A power of 0.4 is accepted for this look mode; KOVARAW_LOOK_ORVEL_VIDEO demands 0.5
             // to 2.0.
             applyLook(s, KOVARAW_LOOK_CDL_VIDEO);
             s.setCDLPower(1, 0.4, 1);
         },
         ""},
        {[&](Settings& s) {
             applyLook(s, KOVARAW_LOOK_CDL_VIDEO);
             s.setCDLSlope(1, 1, nan);
         },
         "3100 look, slope value to low. Only non negative values allowed!"},
        {[](Settings& s) {
             // The first value is too high and the second too low; the low one decides the text.
             applyLook(s, KOVARAW_LOOK_ORVEL_VIDEO);
             s.setCDLPower(2.5, 0.4, 1);
         },
         "3700 look, power value to low. Range is from 0.5 to 2.0!"},
        {[](Settings& s) {
             applyLook(s, KOVARAW_LOOK_ORVEL_VIDEO);
             s.setPrinterLights(0, 0, -1.5);
         },
         "3700 look, printer lights values (0.000000, 0.000000, -1.500000) out of range. Legal range is from -1.0 to "
         "1.0!"},
        {[](Settings& s) {
             applyLook(s, KOVARAW_LOOK_ORVEL_VIDEO);
             s.applyLookLUT(true);
         },
         "3400 no look LUT set! Please set LUT from file or check your metadata"},
        {[](Settings& s) { s.setNDFilter(0xFFFF); }, ""},
        {[](Settings& s) { s.setNDFilter(2); }, "3100 illegal value for ND Filter. Allowed values: 0, 1, 0xFFFF."},

        {[](Settings& s) { s.setBurntInWhiteBalance(1, 0, 1); },
         "3200 burnt in white balance (1.000000, 0.000000, 1.000000) is not positive"},
        {[](Settings& s) {
             // For monochrome footage, burnt-in gains of zero or infinity are no error, unlike the
             // zero in the case before.
             s.setBurntInWhiteBalance(0, 0, std::numeric_limits<double>::infinity());
             s.setMonochromeSensor(true);
             s.setColorSpace(KOVARAW_CS_VIDEO_MONOCHROME);
         },
         ""},
    };
    for (const Case& c : cases)
        EXPECT_EQ(resultOf(c.change), c.result);
}

TEST(SettingsValidation, TakesFactorZeroOnlyWhenTheEnvironmentAllowsIt)
{
    const auto withoutScaling = [](Settings& settings) { settings.setDownsamplingSetting(0.0, 1.0, 100); };
    // The answer is fixed for a process, so each value is read in a process of its own.
    const auto exitCode = [&](const char* value) {
        // Has to happen before the first validation of a zero factor in the process, because a
        // later change has no effect.
        setenv("KOVARAW_DOWNSCALE_CHECK", value, 1);
        // The exit status carries the result out of the child: 0 if the zero factor was accepted,
        // 1 if it was refused.
        std::exit(resultOf(withoutScaling).empty() ? 0 : 1);
    };
    EXPECT_EXIT(exitCode("off"), testing::ExitedWithCode(0), "");
    // The value has to match exactly: a trailing space keeps the rule in force.
    EXPECT_EXIT(exitCode("off "), testing::ExitedWithCode(1), "");
    // The parent asks last, since a child forked after that would begin with the parent's fixed
    // answer. setenv() in a child doesn't touch the parent's environment.
    EXPECT_EQ(resultOf(withoutScaling), "3100 illegal downscaling factor.");
}

}
